#include "Options/OptionsObject.h"

namespace Kavari {

namespace {

/// Calls the function with each field of the parts, in the given order or that of the list.
template <class Function>
void ForEachField(const COptionTable& table, std::span<const uint8_t> order, uint32_t parts, Function&& function) {
    for (std::size_t i = 0; i < table.fields.size(); ++i) {
        const COptionField& field = table.fields[order.empty() ? i : order[i]];
        if ((parts >> field.part & 1) != 0) {
            function(field);
        }
    }
}

}  // namespace

VObj::CUnicodeString COptionField::ItemName() const {
    VObj::CUnicodeString name(item != nullptr ? item : key);
    if (item == nullptr && !name.empty() && name.front() >= u'A' && name.front() <= u'Z') {
        name.front() = static_cast<char16_t>(name.front() + 32);
    }
    return name;
}

VObj::CUnicodeString MakeKeyPath(const CDebugOptionOutput& output, VObj::CUnicodeStringView name) {
    VObj::CUnicodeString path;
    for (const VObj::CUnicodeString& part : output.keyPrefix) {
        path += part + u".";
    }
    return path + VObj::CUnicodeString(name);
}

bool IsSettingFor(const CDebugOptionRequest& request, std::size_t depth, VObj::CUnicodeStringView name) {
    return depth + 1 == request.path.size() && VObj::EqualsNoCase(request.path[depth].name, name);
}

bool ProcessChild(VObj::CUnicodeStringView key, const CDebugOptionRequest& request, std::size_t depth,
                  CDebugOptionOutput& output, IDebugOptionObject& child) {
    if (request.mode == TDebugOptionMode::Set) {
        return depth + 1 < request.path.size() && request.path[depth].name == key &&
               child.Process(request, depth + 1, output);
    }
    output.keyPrefix.emplace_back(key);
    child.Process(request, depth + 1, output);
    output.keyPrefix.pop_back();
    return true;
}

void CChildField::Copy(const COptionField& field, const void*, void* options) const {
    field.child(options)->ResetPartsToDefaults(AllParts);
}

void CChildField::Reset(const COptionField& field, const void*, void* options) const {
    field.child(options)->Reset();
}

bool CChildField::IsEqual(const COptionField& field, const void* options, const void*) const {
    return field.child(options)->IsDefault();
}

bool CChildField::IsBuiltIn(const COptionField& field, const void* options, const void*) const {
    return field.child(options)->IsDefault();
}

void CChildField::Serialize(const COptionField& field, VObj::CArchive& archive, void* options, void*) const {
    field.child(options)->Serialize(archive);
}

void CChildField::Serialize(const COptionField& field, CArchiveNode& node, void* options, void*) const {
    node.SerializeObject(field.ItemName(), *field.child(options));
}

bool CChildField::Process(const COptionField& field, const CDebugOptionRequest& request, std::size_t depth,
                          CDebugOptionOutput& output, void* options, const void*) const {
    return ProcessChild(field.key, request, depth, output, *field.child(options));
}

void COptionsObject::CopyFields(const void* source, uint32_t parts) {
    std::optional<COptionsNotifySender> change;
    if (Table().resetIsChange) {
        change.emplace(*this);
    }
    ForEachField(Table(), Table().copyOrder, parts,
                 [&](const COptionField& field) { field.kind->Copy(field, source, Options()); });
}

void COptionsObject::ResetPartsToDefaults(uint32_t parts) {
    CopyFields(DefaultOptions(), parts);
}

void COptionsObject::Reset() {
    std::optional<COptionsNotifySender> change;
    if (Table().resetIsChange) {
        change.emplace(*this);
    }
    ForEachField(Table(), Table().copyOrder, AllParts,
                 [&](const COptionField& field) { field.kind->Reset(field, BuiltInValues(), Options()); });
}

bool COptionsObject::AreFieldsEqual(const void* other) const {
    return std::ranges::all_of(Table().fields,
                               [&](const COptionField& field) { return field.kind->IsEqual(field, Options(), other); });
}

bool COptionsObject::IsDefault() const {
    const void* const defaults = DefaultOptions();
    return std::ranges::all_of(Table().fields,
                               [&](const COptionField& field) { return IsFieldDefault(field, defaults); });
}

bool COptionsObject::IsFieldDefault(const COptionField& field, const void* defaults) const {
    switch (field.defaultTest) {
        case EDefaultTest::BuiltIn:
            return field.kind->IsBuiltIn(field, Options(), BuiltInValues());
        case EDefaultTest::Nothing:
            return true;
        case EDefaultTest::Default:
            break;
    }
    return field.kind->IsEqual(field, Options(), defaults);
}

void COptionsObject::FillAbsent(const COptionField& field) {
    if (field.whenAbsent == EWhenAbsent::Default) {
        field.kind->Copy(field, DefaultOptions(), Options());
    } else if (field.whenAbsent == EWhenAbsent::BuiltIn) {
        field.kind->Reset(field, BuiltInValues(), Options());
    }
}

template <class Archive>
void COptionsObject::LoadOrStore(const COptionField& field, Archive& archive, int32_t version, int32_t since) {
    if (version < field.oldBelow) {
        if constexpr (std::same_as<Archive, VObj::CArchive>) {
            field.readOld(archive, version, *this);
        } else {
            field.readOldNamed(archive, version, *this);
        }
    } else if (version < since) {
        FillAbsent(field);
    } else {
        field.kind->Serialize(field, archive, Options(), Values());
    }
}

void COptionsObject::SerializeParts(VObj::CArchive& archive, uint32_t parts) {
    const COptionsNotifySender change(*this, archive);
    const int32_t version = archive.SerializeVersion(Table().binaryVersion);
    if (version < Table().resetBelow) {
        ResetPartsToDefaults(parts);
    }
    ForEachField(Table(), Table().binaryOrder, parts, [&](const COptionField& field) {
        if (field.isStored) {
            LoadOrStore(field, archive, version, field.sinceBinary);
        }
    });
    if (archive.IsLoading()) {
        AfterLoad(version, EStoredForm::Binary);
    }
}

void COptionsObject::SerializeParts(CArchiveNode& node, uint32_t parts) {
    std::optional<COptionsNotifySender> change;
    if (!node.IsStoring() || Table().namedStoreIsChange) {
        change.emplace(*this);
    }
    const int32_t version = node.SerializeVersion(Table().namedVersion);
    if (version < Table().resetBelow) {
        ResetPartsToDefaults(parts);
    }
    ForEachField(Table(), {}, parts, [&](const COptionField& field) {
        if (field.isNamed) {
            LoadOrStore(field, node, version, field.sinceNamed);
        }
    });
    if (!node.IsStoring()) {
        AfterLoad(version, EStoredForm::Named);
    }
}

bool COptionsObject::Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output) {
    const void* const defaults = request.mode == TDebugOptionMode::ListChanges ? DefaultOptions() : nullptr;
    bool isHandled = false;
    ForEachField(Table(), Table().keyOrder, AllParts, [&](const COptionField& field) {
        if (field.key != nullptr) {
            isHandled = field.kind->Process(field, request, depth, output, Options(), defaults) || isHandled;
        }
    });
    return isHandled;
}

}  // namespace Kavari
