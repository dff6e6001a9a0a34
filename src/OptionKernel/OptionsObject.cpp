#include "OptionKernel/OptionsObject.h"

#include "OptionKernel/SignatureArchive.h"

namespace Kavari {

namespace {

/// Calls the function with each field, in the given order or that of the list.
template <class Function>
void ForEachField(const COptionTable& table, std::span<const uint8_t> order, Function&& function) {
    const std::size_t count = order.empty() ? table.fields.size() : order.size();
    for (std::size_t i = 0; i < count; ++i) {
        function(table.fields[order.empty() ? i : order[i]]);
    }
}

bool HasPart(OptionParts parts, const COptionField& field) {
    return (parts >> field.part & 1) != 0;
}

OptionParts ChildParts(OptionParts parts, const COptionField& field) {
    return field.firstChildPart != 0 ? parts >> field.firstChildPart : AllParts;
}

/// The same child of the object that the owner's values are taken from.
COptionSource ChildSource(const COptionField& field, const COptionSource& source) {
    const COptionSource child{.options = field.childOptions(source.options)};
    VObj::Verify(child.options != nullptr);
    return child;
}

void TakeOld(const COptionField& field, VObj::CArchive& archive, void* options) {
    field.takeOld(archive, options);
}
void TakeOld(const COptionField& field, CArchiveNode& node, void* options) {
    field.takeOldNamed(node, field.ItemName(), options);
}

template <class Archive>
bool SerializeAs(const CStoredField& rules, const COptionField& field, Archive& archive, const CRecordVersion& version,
                 const COptionTarget& target, OptionParts parts) {
    const bool isOld = version.stored < version.current;
    if (isOld && version.stored < rules.oldBelow) {
        TakeOld(field, archive, target.options);
    } else if (isOld && version.stored < rules.since) {
        return false;
    } else if (rules.isStored && version.stored < rules.until) {
        field.kind->Serialize(field, archive, target, parts);
    }
    return true;
}

/// A newer field has its name before it: two of them may have the same value.
void StoreSigned(const COptionField& field, VObj::CArchive& archive, const CRecordVersion& version,
                 const COptionTarget& target, OptionParts parts) {
    const bool isNewer = version.stored < field.binary.since;
    if (!field.binary.isStored || version.stored >= field.binary.until ||
        (isNewer && field.kind->IsEqual(field, target.options, version.newObject))) {
        return;
    }
    if (isNewer) {
        archive.Store(field.ItemName());
    }
    field.kind->Serialize(field, archive, target, parts);
}

}  // namespace

VObj::CUnicodeString COptionField::ItemName() const {
    VObj::CUnicodeString name(item != nullptr ? item : key);
    if (item == nullptr && name.front() >= u'A' && name.front() <= u'Z') {
        name.front() = static_cast<char16_t>(name.front() + 32);
    }
    return name;
}

// A record of values has no children: theirs are reset, or compared with new ones.

void CChildField::Copy(const COptionField& field, const COptionSource& source, void* options, OptionParts parts) const {
    COptionsObject& child = *field.child(options);
    if (source.options == nullptr) {
        child.Reset();
    } else if (source.options != options) {  // the default object is its own default
        child.CopyParts(ChildSource(field, source), parts);
    }
}

bool CChildField::IsEqual(const COptionField& field, const void* options, const COptionSource& source) const {
    const COptionsObject& child = *field.child(const_cast<void*>(options));
    return source.options != nullptr ? child.IsLike(ChildSource(field, source)) : child.IsNew();
}

void CChildField::CopyChanges(const COptionField& field, const COptionSource& before, const COptionSource& source,
                              void* options, OptionParts parts) const {
    field.child(options)->CopyChanges(ChildSource(field, before), ChildSource(field, source), parts);
}

void CChildField::Serialize(const COptionField& field, VObj::CArchive& archive, const COptionTarget& target,
                            OptionParts parts) const {
    field.child(target.options)->SerializeParts(archive, parts);
}

void CChildField::Serialize(const COptionField& field, CArchiveNode& node, const COptionTarget& target,
                            OptionParts parts) const {
    struct CParts {
        COptionsObject& object;
        OptionParts parts;
        void Serialize(CArchiveNode& childNode) { object.SerializeParts(childNode, parts); }
    };
    CParts child{*field.child(target.options), parts};
    node.SerializeValue(field.ItemName(), child);
}

bool CChildField::Process(const COptionField& field, const CDebugOptionRequest& request, std::size_t depth,
                          CDebugOptionOutput& output, void* options, const COptionSource& defaults) const {
    return Settings::Descend(field.key, request, depth, output, [&](std::size_t nextDepth) {
        COptionsObject& child = *field.child(options);
        return defaults.options != nullptr
                   ? child.ProcessFields(request, nextDepth, output, ChildSource(field, defaults))
                   : child.Process(request, nextDepth, output);
    });
}

CRecordVersion SerializeVersion(const COptionTable& table, VObj::CArchive& archive) {
    return {archive.SerializeVersion(IsForSignature(archive) ? table.signedVersion : table.binaryVersion),
            table.binaryVersion};
}

CRecordVersion SerializeVersion(const COptionTable& table, CArchiveNode& node) {
    return {node.SerializeVersion(table.namedVersion), table.namedVersion};
}

bool SerializeField(const COptionField& field, VObj::CArchive& archive, const CRecordVersion& version,
                    const COptionTarget& target, OptionParts parts) {
    if (archive.IsStoring() && version.stored < version.current) {
        StoreSigned(field, archive, version, target, parts);
        return true;
    }
    return SerializeAs(field.binary, field, archive, version, target, parts);
}

bool SerializeField(const COptionField& field, CArchiveNode& node, const CRecordVersion& version,
                    const COptionTarget& target, OptionParts parts) {
    return SerializeAs(field.named, field, node, version, target, parts);
}

bool ProcessFields(const COptionTable& table, const CDebugOptionRequest& request, std::size_t depth,
                   CDebugOptionOutput& output, void* options, const COptionSource& defaults) {
    bool isHandled = false;
    ForEachField(table, table.keyOrder, [&](const COptionField& field) {
        if (field.isSetting) {
            isHandled = field.kind->Process(field, request, depth, output, options, defaults) || isHandled;
        }
    });
    return isHandled;
}

void COptionsObject::CopyParts(const COptionSource& source, OptionParts parts) {
    std::optional<COptionsNotifySender> change;
    if (Table().resetIsChange) {
        change.emplace(*this);
    }
    ForEachField(Table(), Table().copyOrder, [&](const COptionField& field) {
        if (HasPart(parts, field)) {
            field.kind->Copy(field, source, Target().options, ChildParts(parts, field));
        }
    });
}

void COptionsObject::CopyChanges(const COptionSource& before, const COptionSource& source, OptionParts parts) {
    const COptionsNotifySender change(*this);
    ForEachField(Table(), Table().copyOrder, [&](const COptionField& field) {
        if (HasPart(parts, field)) {
            field.kind->CopyChanges(field, before, source, Target().options, ChildParts(parts, field));
        }
    });
}

void COptionsObject::Reset() {
    CopyParts({.values = BuiltInValues().get()}, AllParts);
}

bool COptionsObject::AreFieldsEqual(const COptionSource& other) const {
    return std::ranges::all_of(Table().fields,
                               [&](const COptionField& field) { return field.kind->IsEqual(field, Options(), other); });
}

bool COptionsObject::IsLike(const COptionSource& defaults) const {
    return std::ranges::all_of(Table().fields, [&](const COptionField& field) {
        if (field.defaultTest == EDefaultTest::BuiltIn) {
            return field.kind->IsEqual(field, Options(), {.values = BuiltInValues().get()});
        }
        return field.defaultTest == EDefaultTest::Nothing || field.kind->IsEqual(field, Options(), defaults);
    });
}

template <class Archive>
void COptionsObject::SerializeFields(Archive& archive, OptionParts parts, EStoredForm form) {
    const COptionTable& table = Table();
    const bool isBinary = form == EStoredForm::Binary;
    CRecordVersion version = SerializeVersion(table, archive);
    const bool isOld = version.stored < version.current;
    const std::shared_ptr<const void> builtIn = isOld ? BuiltInValues() : nullptr;
    version.newObject = {.values = builtIn.get()};
    const COptionSource defaults = isOld && !archive.IsStoring() ? DefaultSource() : COptionSource();
    if (isOld && !archive.IsStoring() && version.stored < table.resetBelow && (isBinary || table.resetsNamed)) {
        CopyParts(defaults, parts);
    }
    ForEachField(table, isBinary ? table.binaryOrder : std::span<const uint8_t>(), [&](const COptionField& field) {
        const OptionParts childParts = ChildParts(parts, field);
        if (!HasPart(parts, field) || SerializeField(field, archive, version, Target(), childParts)) {
            return;
        }
        const EWhenAbsent whenAbsent = (isBinary ? field.binary : field.named).whenAbsent;
        if (whenAbsent == EWhenAbsent::Default) {
            field.kind->Copy(field, defaults, Target().options, childParts);
        } else if (whenAbsent == EWhenAbsent::BuiltIn) {
            field.kind->Copy(field, version.newObject, Target().options, childParts);
        }
    });
    if (!archive.IsStoring()) {
        AfterLoad(version.stored, form);
    }
}

void COptionsObject::SerializeParts(VObj::CArchive& archive, OptionParts parts) {
    const COptionsNotifySender change(*this, archive);
    SerializeFields(archive, parts, EStoredForm::Binary);
}

void COptionsObject::SerializeParts(CArchiveNode& node, OptionParts parts) {
    std::optional<COptionsNotifySender> change;
    if (!node.IsStoring() || Table().namedStoreIsChange) {
        change.emplace(*this);
    }
    SerializeFields(node, parts, EStoredForm::Named);
}

bool COptionsObject::Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output) {
    const bool isListed = request.mode == TDebugOptionMode::ListChanges;
    return ProcessFields(request, depth, output, isListed ? DefaultSource() : COptionSource());
}

bool COptionsObject::ProcessFields(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output,
                                   const COptionSource& defaults) {
    return Kavari::ProcessFields(Table(), request, depth, output, Target().options, defaults);
}

}  // namespace Kavari
