#pragma once

#include "OptionKernel/DebugOption/SettingForm.h"

#include <Kavari/NamedArchive.h>

#include <algorithm>

/// How to write an option class. `CBarcodeBlockOptions` and `CSynthesisOptions` are finished ones.
///
/// 1. The interface, in include/Kavari, has a line KAVARI_OPTION(Type, Name) for each field and a getter for each
///    object inside it.
/// 2. The header has a record of the values that a new object holds, and the class:
///
///        struct CSampleOptionsValues {
///            VObj::CEnumSet<TSampleOptions> attributes;
///            int32_t quality = 50;
///        };
///
///        class CSampleOptions final : public TOptions<ISampleOptions, CSampleOptionsValues> {
///        public:
///            using TOptions::TOptions;
///            KAVARI_OPTION_FIELD(Attributes, attributes)
///            KAVARI_CHECKED_OPTION_FIELD(Quality, quality, value >= 0 && value <= 100)
///            IPaperOptions* GetPaperOptions() const override { return paperOptions.Get(); }
///
///        private:
///            VObj::CPtr<CPaperOptions> paperOptions = VObj::Make<CPaperOptions>(this);
///
///            const COptionTable& Table() const override;
///            const ISampleOptions* Defaults() const override;
///        };
///
/// 3. The source has a row for each field, in the order of the binary form, and says where the defaults are:
///
///        const COptionTable& CSampleOptions::Table() const {
///            static constexpr COptionField fields[] = {
///                KAVARI_FIELD(Attributes, attributes),
///                KAVARI_FIELD(Quality, quality).Since(3, EWhenAbsent::Default),
///                KAVARI_CHILD(PaperOptions, paperOptions),
///            };
///            static constexpr COptionTable table({.fields = fields, .binaryVersion = 3});
///            return table;
///        }
///
///        const ISampleOptions* CSampleOptions::Defaults() const {
///            return DefaultDocumentOptions().GetSampleOptions();
///        }
///
/// 4. A class that is made by name has its line in Registry.cpp: OptionClass<CSampleOptions>(u"Kavari.SampleOptions").
///
/// Copying, resetting, comparing, the binary form, the named form, the settings by pairs and the notices come with it.
/// What is peculiar to a field is said in its row (the functions of `COptionField`), and what is peculiar to the class
/// in the table (`COptionRules`) or by overriding `BuiltIn`, `Reset` or `AfterLoad`. A field may have a type of its own
/// that can be compared and has `Serialize` for both archives; SettingForm.h tells how such a type gets settings.
namespace Kavari {

struct COptionField;

/// Where values are copied from, or compared with: an object seen through the options interface of the class,
/// whatever its own class is, or else a record of values.
struct COptionSource {
    const void* options = nullptr;
    const void* values = nullptr;
};

/// The object that the table belongs to, seen through its options interface, and the record of its values.
struct COptionTarget {
    void* options;
    void* values;
};

/// Parts of an object, as a mask.
using OptionParts = uint32_t;
constexpr OptionParts AllParts = ~0u;

/// What a kind of field does in each operation; one object for each type of value. A field that none of the rows
/// below fits brings a kind of its own.
class IFieldKind {
public:
    /// Through the setter. `parts` are those of a child object.
    virtual void Copy(const COptionField&, const COptionSource&, void* /*options*/, OptionParts /*parts*/) const {}
    virtual bool IsEqual(const COptionField&, const void* /*options*/, const COptionSource&) const { return true; }
    /// Copies what the source has changed since it was like `before`; all else stays.
    virtual void CopyChanges(const COptionField& field, const COptionSource& before, const COptionSource& source,
                             void* options, OptionParts parts) const {
        if (!IsEqual(field, source.options, before)) {
            Copy(field, source, options, parts);
        }
    }
    // Both read and write the record itself.
    virtual void Serialize(const COptionField&, VObj::CArchive&, const COptionTarget&, OptionParts parts) const = 0;
    virtual void Serialize(const COptionField&, CArchiveNode&, const COptionTarget&, OptionParts parts) const = 0;
    /// Answers whether the request was for this field.
    virtual bool Process(const COptionField&, const CDebugOptionRequest&, std::size_t /*depth*/, CDebugOptionOutput&,
                         void* /*options*/, const COptionSource& /*defaults*/) const {
        return false;
    }

protected:
    ~IFieldKind() = default;
};

/// How a number is stored in the binary form.
enum class EBinaryForm : uint8_t { OwnWidth, SmallValue };
/// What a field becomes when the stored version lacks it.
enum class EWhenAbsent : uint8_t { Kept, Default, BuiltIn };
/// What `IsDefault` compares a field with.
enum class EDefaultTest : uint8_t { Default, BuiltIn, Nothing };

/// How a field stands in one of the two stored forms.
struct CStoredField {
    bool isStored = true;
    /// The versions that hold the field: from `since` to the one before `until`.
    int8_t since = 0;
    int8_t until = INT8_MAX;
    EWhenAbsent whenAbsent = EWhenAbsent::Kept;
    /// Versions below this one hold a value of another type in the field's place.
    int8_t oldBelow = 0;
};

namespace Detail {
/// Its address stands for the type.
template <class T>
inline constexpr char TypeTag = 0;
}  // namespace Detail

/// A row. KAVARI_FIELD and KAVARI_CHILD make the usual ones; the functions that follow tell what is peculiar.
struct COptionField {
    const IFieldKind* kind = nullptr;
    const char16_t* key = nullptr;
    /// Null: the key with a small first letter.
    const char16_t* item = nullptr;
    CStoredField binary;
    CStoredField named;
    EBinaryForm binaryForm = EBinaryForm::OwnWidth;
    EDefaultTest defaultTest = EDefaultTest::Default;
    bool isSetting = true;
    bool isCounted = false;
    uint8_t part = 0;
    uint8_t firstChildPart = 0;

    // Set by the row's maker, and by `Old` and `OnLoad`.
    const char* optionsType = nullptr;
    /// Stands for the member of the record or the class that the row is about.
    const char* memberTag = nullptr;
    /// How many members the record has, where the row is about one of them.
    int32_t recordSize = 0;
    bool hasSettingForm = true;
    const void* (*get)(const void* options, void* buffer) = nullptr;
    void (*set)(void* options, const void* value) = nullptr;
    void* (*member)(void* values) = nullptr;
    class COptionsObject* (*child)(void* options) = nullptr;
    const void* (*childOptions)(const void* options) = nullptr;
    bool (*mend)(void* value) = nullptr;
    void (*takeOld)(VObj::CArchive& archive, void* options) = nullptr;
    void (*takeOldNamed)(CArchiveNode& node, VObj::CUnicodeStringView item, void* options) = nullptr;

private:  // here, since clang has to know templates before constant expressions use them
    template <class T>
    constexpr COptionField With(T COptionField::*rule, std::type_identity_t<T> value) const {
        COptionField changed = *this;
        changed.*rule = value;
        return changed;
    }
    template <class T>
    constexpr COptionField With(CStoredField COptionField::*form, T CStoredField::*rule, T value) const {
        COptionField changed = *this;
        (changed.*form).*rule = value;
        return changed;
    }

public:
    /// For a field that does one of the operations in its own way: a kind derived from that of its type.
    constexpr COptionField Kind(const IFieldKind* own) const { return With(&COptionField::kind, own); }
    /// The key of the settings where it isn't the field's name.
    constexpr COptionField Key(const char16_t* name) const { return With(&COptionField::key, name); }
    /// Also for a value of a type without a form as a setting.
    constexpr COptionField NoKey() const { return With(&COptionField::isSetting, false); }
    /// The item of the named form where it isn't the key with a small first letter. With an empty name the value's
    /// own items stand among those of the object.
    constexpr COptionField Item(const char16_t* name) const { return With(&COptionField::item, name); }
    constexpr COptionField NotStored() const { return NotBinary().NotNamed(); }
    constexpr COptionField NotBinary() const { return With(&COptionField::binary, &CStoredField::isStored, false); }
    constexpr COptionField NotNamed() const { return With(&COptionField::named, &CStoredField::isStored, false); }
    /// The number takes as few bytes as it needs.
    constexpr COptionField Small() const { return With(&COptionField::binaryForm, EBinaryForm::SmallValue); }

    /// The first version that holds the field, and what it becomes when an older one is loaded.
    constexpr COptionField Since(int version, EWhenAbsent absent = EWhenAbsent::Kept) const {
        return SinceBinary(version, absent).SinceNamed(version, absent);
    }
    constexpr COptionField SinceBinary(int version, EWhenAbsent absent = EWhenAbsent::Kept) const {
        return With(&COptionField::binary, &CStoredField::since, Version(version))
            .With(&COptionField::binary, &CStoredField::whenAbsent, absent);
    }
    constexpr COptionField SinceNamed(int version, EWhenAbsent absent = EWhenAbsent::Kept) const {
        return With(&COptionField::named, &CStoredField::since, Version(version))
            .With(&COptionField::named, &CStoredField::whenAbsent, absent);
    }

    /// In versions below `version` the field had another type. `Take`, a function `void(IOptions&, T)`, sets the
    /// options as the old value asks; one that answers a bool refuses values that cannot be right. One that takes a
    /// pointer, `void(IOptions&, const T*)`, is called with null where the item of a named form is missing.
    template <auto Take>
    constexpr COptionField Old(int version) const {
        return OldBinary<Take>(version).template OldNamed<Take>(version);
    }
    template <auto Take>
    constexpr COptionField OldBinary(int version) const;
    template <auto Take>
    constexpr COptionField OldNamed(int version) const;

    /// `Mend`, a function `bool(T&)`, is called with each loaded value before the field takes it. It may change the
    /// value, or answer false for one that cannot be right.
    template <auto Mend>
    constexpr COptionField OnLoad() const;
    /// Refuses stored numbers beyond those of the enumeration. Setters and most records take any.
    constexpr COptionField Counted() const { return With(&COptionField::isCounted, true); }

    constexpr COptionField Test(EDefaultTest value) const { return With(&COptionField::defaultTest, value); }

    /// The part that the field belongs to, in a class whose parts are copied and stored alone.
    constexpr COptionField Part(auto value) const { return With(&COptionField::part, static_cast<uint8_t>(value)); }
    /// Where the parts of the child object begin among those that the operations of its owner name.
    constexpr COptionField ChildParts(int first) const {
        return With(&COptionField::firstChildPart, static_cast<uint8_t>(first));
    }

    VObj::CUnicodeString ItemName() const;

    static constexpr int8_t Version(int number) {
        return number >= 0 && number < INT8_MAX ? static_cast<int8_t>(number) : throw "no version of a record";
    }
};

namespace Detail {

/// The value that a function takes last, and the object before it, if any.
template <class>
struct TFunction;
template <class Result, class Argument>
struct TFunction<Result (*)(Argument)> {
    using Value = std::remove_cvref_t<Argument>;
};
template <class Result, class Options, class Argument>
struct TFunction<Result (*)(Options&, Argument)> {
    using Object = Options;
    using Value = std::remove_cvref_t<Argument>;
    static constexpr bool TakesNull = false;
};
template <class Result, class Options, class T>
struct TFunction<Result (*)(Options&, const T*)> {
    using Object = Options;
    using Value = T;
    static constexpr bool TakesNull = true;
};

/// Hands a value of an older type to the object; null for a missing one. Answers whether it can be right.
template <auto Take>
bool TakeOld(void* options, typename TFunction<decltype(Take)>::Value* value) {
    using Function = TFunction<decltype(Take)>;
    auto& object = *static_cast<typename Function::Object*>(options);
    const auto take = [&] {
        if constexpr (Function::TakesNull) {
            return Take(object, value);
        } else {
            return Take(object, std::move(*value));
        }
    };
    if (value == nullptr && !Function::TakesNull) {
        return true;
    }
    if constexpr (std::is_void_v<decltype(take())>) {
        take();
        return true;
    } else {
        return take();
    }
}

}  // namespace Detail

template <auto Take>
constexpr COptionField COptionField::OldBinary(int version) const {
    using Function = Detail::TFunction<decltype(Take)>;
    COptionField changed = With(&COptionField::binary, &CStoredField::oldBelow, Version(version));
    changed.takeOld = [](VObj::CArchive& archive, void* options) {
        auto value = archive.Load<typename Function::Value>();
        archive.Check(Detail::TakeOld<Take>(options, &value));
    };
    return optionsType == &Detail::TypeTag<typename Function::Object> ? changed : throw "another options interface";
}

template <auto Take>
constexpr COptionField COptionField::OldNamed(int version) const {
    using Function = Detail::TFunction<decltype(Take)>;
    COptionField changed = With(&COptionField::named, &CStoredField::oldBelow, Version(version));
    changed.takeOldNamed = [](CArchiveNode& node, VObj::CUnicodeStringView itemName, void* options) {
        typename Function::Value value{};
        if (!Detail::TakeOld<Take>(options, node.SerializeValue(itemName, value) ? &value : nullptr)) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, itemName);
        }
    };
    return optionsType == &Detail::TypeTag<typename Function::Object> ? changed : throw "another options interface";
}

template <auto Mend>
constexpr COptionField COptionField::OnLoad() const {
    return With(&COptionField::mend, [](void* value) {
        return Mend(*static_cast<typename Detail::TFunction<decltype(Mend)>::Value*>(value));
    });
}

struct COptionRules {
    std::span<const COptionField> fields;
    int32_t binaryVersion = 0;
    int32_t namedVersion = binaryVersion;
    /// The binary version that stored digests are made of (SignatureArchive.h). It never changes.
    int32_t signedVersion = binaryVersion;
    /// Binary records below this version are loaded over the defaults, and named ones where `resetsNamed` says so.
    int32_t resetBelow = 0;
    bool resetsNamed = false;
    /// Where an operation's order differs from that of the list: the indexes of the fields that take part in it.
    std::span<const uint8_t> copyOrder = {};
    std::span<const uint8_t> binaryOrder = {};
    std::span<const uint8_t> keyOrder = {};
    /// Whether copying and resetting open a change of their own around those of the fields.
    bool resetIsChange = true;
    /// Whether writing the named form counts as a change.
    bool namedStoreIsChange = false;
    /// Whether each member of the record must have a row.
    bool hasWholeRecord = true;
};

/// The rules of a class. A mistake that would lose values doesn't compile: the line that throws says what is wrong.
struct COptionTable : COptionRules {
    consteval COptionTable(const COptionRules& rules) : COptionRules(rules) {
        CheckOrders();
        for (std::size_t i = 0; i < fields.size(); ++i) {
            CheckField(fields[i]);
            for (std::size_t j = 0; j < i; ++j) {
                if (HaveSameName(fields[i], fields[j])) {
                    throw "two fields have the same key or item";
                }
#ifndef __SANITIZE_ADDRESS__  // which compares addresses only at run time
                if (fields[i].memberTag != nullptr && fields[i].memberTag == fields[j].memberTag) {
                    throw "two fields have the same member";
                }
#endif
            }
        }
        if (signedVersion > binaryVersion) {
            throw "signatures are made of a version that is yet to come";
        }
        if (resetBelow > binaryVersion) {
            throw "records are reset below a version that is yet to come";
        }
    }

private:
    template <class Predicate>
    constexpr bool IsOrder(std::span<const uint8_t> order, Predicate takesPart) const {
        bool isOrder = true;
        for (std::size_t i = 0; i < fields.size(); ++i) {
            const auto found = std::ranges::count(order, i);
            isOrder = isOrder && (found == 1 || (found == 0 && !takesPart(fields[i])));
        }
        return order.empty() || (isOrder && std::ranges::max(order) < fields.size());
    }
    constexpr void CheckOrders() const {
        const auto isStored = [](const COptionField& field) { return field.binary.isStored; };
        const auto isSetting = [](const COptionField& field) { return field.isSetting; };
        if (!IsOrder(copyOrder, [](const COptionField&) { return true; }) || !IsOrder(binaryOrder, isStored) ||
            !IsOrder(keyOrder, isSetting)) {
            throw "an order holds the index of each field once, but for those that don't take part";
        }
    }
    constexpr void CheckField(const COptionField& field) const {
        if (!IsKnown(field.binary, binaryVersion) || !IsKnown(field.named, namedVersion)) {
            throw "a field names a version that is yet to come: raise that of the table";
        }
        if (field.isSetting && !field.hasSettingForm) {
            throw "the type of a field has no form as a setting: give it one, or say NoKey() in the row";
        }
        const auto isMember = [](const COptionField& other) { return other.recordSize != 0; };
        if (hasWholeRecord && isMember(field) && field.recordSize != std::ranges::count_if(fields, isMember)) {
            throw "a member of the record has no field";
        }
    }
    static constexpr bool IsKnown(const CStoredField& form, int32_t version) {
        return form.since <= version && form.oldBelow <= version &&
               (form.until <= version || form.until == CStoredField().until);
    }
    static constexpr bool HaveSameName(const COptionField& a, const COptionField& b) {
        return (a.isSetting && b.isSetting && AreSame(a.key, b.key)) ||
               (a.named.isStored && b.named.isStored &&
                AreSame(a.item != nullptr ? a.item : a.key, b.item != nullptr ? b.item : b.key));
    }
    /// Compares two names without their case; missing and empty ones differ from all.
    static constexpr bool AreSame(const char16_t* a, const char16_t* b) {
        const VObj::CUnicodeStringView first(a != nullptr ? a : u"");
        const VObj::CUnicodeStringView second(b != nullptr ? b : u"");
        const auto lower = [](char16_t c) { return c >= u'A' && c <= u'Z' ? c + 32 : c; };
        return !first.empty() && std::ranges::equal(first, second, {}, lower, lower);
    }
};

struct CRecordVersion {
    int32_t stored;
    int32_t current;
    /// For signatures, which hold only those newer fields that differ from it.
    COptionSource newObject = {};
};

// For objects that are no option objects, but have a table.

/// What a record begins with.
CRecordVersion SerializeVersion(const COptionTable& table, VObj::CArchive& archive);
CRecordVersion SerializeVersion(const COptionTable& table, CArchiveNode& node);
/// Reads or writes one field as its row says; false when the stored version lacks it.
bool SerializeField(const COptionField& field, VObj::CArchive& archive, const CRecordVersion& version,
                    const COptionTarget& target, OptionParts parts = AllParts);
bool SerializeField(const COptionField& field, CArchiveNode& node, const CRecordVersion& version,
                    const COptionTarget& target, OptionParts parts = AllParts);
/// Runs a request over the fields; answers whether one of them handled it.
bool ProcessFields(const COptionTable& table, const CDebugOptionRequest& request, std::size_t depth,
                   CDebugOptionOutput& output, void* options, const COptionSource& defaults);

}  // namespace Kavari
