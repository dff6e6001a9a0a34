#pragma once

#include "Options/DebugOption/SettingForm.h"

#include <Kavari/NamedArchive.h>

/// The kernel of the option classes. A class lists its fields once:
///
///     static constexpr COptionField fields[] = {
///         KAVARI_FIELD(Attributes, attributes),
///         KAVARI_FIELD(PagePoolSize, pagePoolSize),
///         KAVARI_FIELD(DetectWordBackgroundColor, detectWordBackgroundColor).Since(3),
///     };
///
/// and its table of rules. Copying, resetting, comparing, the binary form, the named form and the
/// key/value settings all walk that list (OptionsObject.cpp). Whatever is peculiar to a field stands
/// in its row; what is peculiar to the class stands in the table or in a hook of the class.
namespace Kavari {

class COptionsObject;
struct COptionField;

/// A field's behaviour in each operation, one object for each type of value. `options` is an object
/// seen through the class's options interface, possibly of another implementation; `values` is the
/// record that holds the fields of this one.
class IFieldKind {
public:
    /// Copies the field through the source's getter and the target's setter.
    virtual void Copy(const COptionField& field, const void* source, void* options) const = 0;
    /// Gives the field its built-in value through the setter.
    virtual void Reset(const COptionField& field, const void* builtInValues, void* options) const = 0;
    virtual bool IsEqual(const COptionField& field, const void* options, const void* others) const = 0;
    virtual bool IsBuiltIn(const COptionField& field, const void* options, const void* builtInValues) const = 0;
    virtual void Serialize(const COptionField& field, VObj::CArchive& archive, void* options, void* values) const = 0;
    virtual void Serialize(const COptionField& field, CArchiveNode& node, void* options, void* values) const = 0;
    /// Answers whether the request was for this field. `defaults` is null unless changes are listed.
    virtual bool Process(const COptionField& field, const CDebugOptionRequest& request, std::size_t depth,
                         CDebugOptionOutput& output, void* options, const void* defaults) const = 0;

protected:
    ~IFieldKind() = default;
};

/// How an integer or enumeration is stored in the binary form.
enum class EBinaryForm : uint8_t { FourBytes, SmallValue };
/// What a field becomes when the stored version lacks it.
enum class EWhenAbsent : uint8_t { Kept, Default, BuiltIn };
/// What `IsDefault` compares a field with.
enum class EDefaultTest : uint8_t { Default, BuiltIn, Nothing };

struct COptionField {
    const IFieldKind* kind = nullptr;
    /// Null: no setting of its own.
    const char16_t* key = nullptr;
    /// Null: the key with a small first letter.
    const char16_t* item = nullptr;
    bool isStored = true;
    bool isNamed = true;

    EBinaryForm binaryForm = EBinaryForm::FourBytes;
    EWhenAbsent whenAbsent = EWhenAbsent::Kept;
    EDefaultTest defaultTest = EDefaultTest::Default;
    int8_t sinceBinary = 0;
    int8_t sinceNamed = 0;
    /// The part of the class that the field belongs to, where parts are copied and stored alone.
    uint8_t part = 0;
    /// Records below this version hold the field in an older form, which these read instead.
    int8_t oldBelow = 0;
    void (*readOld)(VObj::CArchive& archive, int32_t version, COptionsObject& object) = nullptr;
    void (*readOldNamed)(CArchiveNode& node, int32_t version, COptionsObject& object) = nullptr;

    // Set by the row's maker.
    void (*get)(const void* options, void* value) = nullptr;
    void (*set)(void* options, const void* value) = nullptr;
    void* (*member)(void* values) = nullptr;
    COptionsObject* (*child)(const void* options) = nullptr;

    constexpr COptionField Item(const char16_t* name) const { return With(&COptionField::item, name); }
    constexpr COptionField NoItem() const { return With(&COptionField::isNamed, false); }
    constexpr COptionField NoKey() const { return With(&COptionField::key, nullptr); }
    constexpr COptionField NotStored() const { return With(&COptionField::isStored, false); }
    constexpr COptionField Small() const { return With(&COptionField::binaryForm, EBinaryForm::SmallValue); }
    constexpr COptionField Part(auto value) const { return With(&COptionField::part, static_cast<uint8_t>(value)); }
    constexpr COptionField Test(EDefaultTest value) const { return With(&COptionField::defaultTest, value); }
    constexpr COptionField Since(int version, EWhenAbsent absent = EWhenAbsent::Kept) const {
        return SinceBinary(version, absent).SinceNamed(version, absent);
    }
    constexpr COptionField SinceBinary(int version, EWhenAbsent absent = EWhenAbsent::Kept) const {
        return With(&COptionField::sinceBinary, static_cast<int8_t>(version)).With(&COptionField::whenAbsent, absent);
    }
    constexpr COptionField SinceNamed(int version, EWhenAbsent absent = EWhenAbsent::Kept) const {
        return With(&COptionField::sinceNamed, static_cast<int8_t>(version)).With(&COptionField::whenAbsent, absent);
    }
    constexpr COptionField Old(int below, decltype(readOld) reader, decltype(readOldNamed) namedReader) const {
        return With(&COptionField::oldBelow, static_cast<int8_t>(below))
            .With(&COptionField::readOld, reader)
            .With(&COptionField::readOldNamed, namedReader);
    }

    VObj::CUnicodeString ItemName() const;

private:
    template <class T>
    constexpr COptionField With(T COptionField::*rule, T value) const {
        COptionField changed = *this;
        changed.*rule = value;
        return changed;
    }
    constexpr COptionField With(const char16_t* COptionField::*rule, std::nullptr_t) const {
        COptionField changed = *this;
        changed.*rule = nullptr;
        return changed;
    }
};

struct COptionTable {
    std::span<const COptionField> fields;
    int32_t binaryVersion = 0;
    int32_t namedVersion = binaryVersion;
    /// Records below this version are loaded over the defaults.
    int32_t resetBelow = 0;
    /// Where an operation's order differs from that of the list: the fields' indexes.
    std::span<const uint8_t> copyOrder = {};
    std::span<const uint8_t> binaryOrder = {};
    std::span<const uint8_t> keyOrder = {};
    /// Whether resetting opens a change of its own around those of the fields.
    bool resetIsChange = true;
    /// Whether writing the named form counts as a change.
    bool namedStoreIsChange = false;
};

/// The set of all parts, as most operations use it.
constexpr uint32_t AllParts = ~0u;

/// Single values, sets and optional values.
template <class T>
class TValueField final : public IFieldKind {
public:
    static const TValueField Instance;

    void Copy(const COptionField& field, const void* source, void* options) const override {
        const T value = Get(field, source);
        field.set(options, &value);
    }
    void Reset(const COptionField& field, const void* builtInValues, void* options) const override {
        field.set(options, &Member(field, builtInValues));
    }
    bool IsEqual(const COptionField& field, const void* options, const void* others) const override {
        return Get(field, options) == Get(field, others);
    }
    bool IsBuiltIn(const COptionField& field, const void* options, const void* builtInValues) const override {
        return Get(field, options) == Member(field, builtInValues);
    }
    void Serialize(const COptionField& field, VObj::CArchive& archive, void*, void* values) const override {
        SerializeStored(archive, Member(field, values), field.binaryForm);
    }
    void Serialize(const COptionField& field, CArchiveNode& node, void*, void* values) const override {
        node.SerializeValue(field.ItemName(), Member(field, values));
    }
    bool Process(const COptionField& field, const CDebugOptionRequest& request, std::size_t depth,
                 CDebugOptionOutput& output, void* options, const void* defaults) const override;

private:
    static T Get(const COptionField& field, const void* options) {
        T value{};
        field.get(options, &value);
        return value;
    }
    static T& Member(const COptionField& field, void* values) { return *static_cast<T*>(field.member(values)); }
    static const T& Member(const COptionField& field, const void* values) {
        return Member(field, const_cast<void*>(values));
    }

    /// Setters take any number for an enumeration, so loading does as well.
    template <class Value>
    static void SerializeStored(VObj::CArchive& archive, Value& value, EBinaryForm form) {
        if constexpr (std::is_enum_v<Value> || std::same_as<Value, int32_t>) {
            auto number = static_cast<int32_t>(value);
            if (form == EBinaryForm::SmallValue) {
                archive.SerializeSmallValue(number);
            } else {
                archive.Serialize(number);
            }
            value = static_cast<Value>(number);
        } else {
            archive.Serialize(value);
        }
    }
    template <class Value>
    static void SerializeStored(VObj::CArchive& archive, VObj::COptional<Value>& value, EBinaryForm form) {
        archive.SerializeVersion(0);
        bool isAbsent = !value.has_value();
        archive.Serialize(isAbsent);
        if (isAbsent) {
            value.reset();
        } else {
            SerializeStored(archive, archive.IsLoading() ? value.emplace() : *value, form);
        }
    }
};
template <class T>
inline constexpr TValueField<T> TValueField<T>::Instance{};

/// An option object that the owner holds. Its key is matched exactly.
class CChildField final : public IFieldKind {
public:
    static const CChildField Instance;

    void Copy(const COptionField& field, const void* source, void* options) const override;
    void Reset(const COptionField& field, const void* builtInValues, void* options) const override;
    bool IsEqual(const COptionField& field, const void* options, const void* others) const override;
    bool IsBuiltIn(const COptionField& field, const void* options, const void* builtInValues) const override;
    void Serialize(const COptionField& field, VObj::CArchive& archive, void* options, void* values) const override;
    void Serialize(const COptionField& field, CArchiveNode& node, void* options, void* values) const override;
    bool Process(const COptionField& field, const CDebugOptionRequest& request, std::size_t depth,
                 CDebugOptionOutput& output, void* options, const void* defaults) const override;
};
inline constexpr CChildField CChildField::Instance{};

/// The key of a field of the object that is being processed.
VObj::CUnicodeString MakeKeyPath(const CDebugOptionOutput& output, VObj::CUnicodeStringView name);
/// Whether the request's last path entry names the field.
bool IsSettingFor(const CDebugOptionRequest& request, std::size_t depth, VObj::CUnicodeStringView name);
/// Passes a request on to a child object under its key.
bool ProcessChild(VObj::CUnicodeStringView key, const CDebugOptionRequest& request, std::size_t depth,
                  CDebugOptionOutput& output, IDebugOptionObject& child);

template <class T>
bool TValueField<T>::Process(const COptionField& field, const CDebugOptionRequest& request, std::size_t depth,
                             CDebugOptionOutput& output, void* options, const void* defaults) const {
    if (request.mode == TDebugOptionMode::Set) {
        T value = Get(field, options);
        const bool isRead =
            IsSettingFor(request, depth, field.key) && TSettingForm<T>::Read(request.path[depth], request.value, value);
        if (isRead) {
            field.set(options, &value);
        }
        return isRead;
    }
    const VObj::CUnicodeString key = MakeKeyPath(output, field.key);
    if (request.mode == TDebugOptionMode::Describe) {
        TSettingForm<T>::Describe(key, output);
    } else {
        TSettingForm<T>::List(key, Get(field, options), Get(field, defaults), output);
    }
    return true;
}

/// Makes the rows of a class with the options interface `Options` and the record `Values`.
template <class Options, class Values>
struct TOptionFields {
    template <auto Member, auto Getter, auto Setter>
    static constexpr COptionField Value(const char16_t* key) {
        using T = std::remove_cvref_t<decltype(std::declval<Values&>().*Member)>;
        COptionField field;
        field.kind = &TValueField<T>::Instance;
        field.key = key;
        field.get = [](const void* options, void* value) {
            *static_cast<T*>(value) = (static_cast<const Options*>(options)->*Getter)();
        };
        field.set = [](void* options, const void* value) {
            (static_cast<Options*>(options)->*Setter)(*static_cast<const T*>(value));
        };
        field.member = [](void* values) -> void* { return &(static_cast<Values*>(values)->*Member); };
        return field;
    }

    /// `Child` is the class's member that holds the object.
    template <class Class, auto Child>
    static constexpr COptionField ChildObject(const char16_t* key) {
        COptionField field;
        field.kind = &CChildField::Instance;
        field.key = key;
        field.child = [](const void* options) -> COptionsObject* {
            return (static_cast<const Class*>(static_cast<const Options*>(options))->*Child).Get();
        };
        return field;
    }
};

}  // namespace Kavari

/// A row for the field with `GetName` and `SetName` and its member in the record of values. For use
/// in member functions of classes made from `TOptions`.
#define KAVARI_FIELD(Name, memberName) \
    CFields::template Value<&CValues::memberName, &IInterface::Get##Name, &IInterface::Set##Name>(u"" #Name)
/// A row for a child object that the class holds in `memberName`.
#define KAVARI_CHILD(Class, Name, memberName) CFields::template ChildObject<Class, &Class::memberName>(u"" #Name)
