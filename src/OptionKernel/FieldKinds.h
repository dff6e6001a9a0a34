#pragma once

#include "OptionKernel/OptionTable.h"

#include <functional>

/// The kinds of fields, and the rows that are made of them.
namespace Kavari {

namespace Detail {

template <class T>
inline constexpr bool IsOptionalEnum = false;
template <class T>
inline constexpr bool IsOptionalEnum<VObj::COptional<T>> = std::is_enum_v<T>;

template <class T>
inline constexpr bool IsEnumSet = false;
template <class T>
inline constexpr bool IsEnumSet<VObj::CEnumSet<T>> = true;

/// A value in its record. What is loaded replaces it only when it is whole and can be right. Several threads may store
/// the same record, as they do the defaults.
template <class T>
struct TStoredValue {
    static T& Get(const COptionField& field, void* values) { return *static_cast<T*>(field.member(values)); }

    static void Serialize(const COptionField& field, VObj::CArchive& archive, void* values) {
        T value = Get(field, values);
        SerializeNumber(field, archive, value);
        if (!archive.IsStoring()) {
            archive.Check(field.mend == nullptr || field.mend(&value));
            Get(field, values) = std::move(value);
        }
    }

    static void Serialize(const COptionField& field, CArchiveNode& node, void* values) {
        T& member = Get(field, values);
        const VObj::CUnicodeString item = field.ItemName();
        if (node.IsStoring()) {
            node.SerializeValue(item, member);
            return;
        }
        T loaded = member;
        if (node.SerializeValue(item, loaded)) {
            if (field.mend != nullptr && !field.mend(&loaded)) {
                VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, item);
            }
            member = std::move(loaded);
        }
    }

private:
    /// Enumerations are stored as numbers, and these in the form that the row says; all else in its own.
    template <class Value>
    static void SerializeNumber(const COptionField& field, VObj::CArchive& archive, Value& value) {
        if constexpr (std::is_enum_v<Value>) {
            auto number = static_cast<int32_t>(value);
            SerializeNumber(field, archive, number);
            archive.Check(!field.isCounted || (number >= 0 && number < VObj::EnumInfo<Value>::Count));
            value = static_cast<Value>(number);
        } else if constexpr (IsOptionalEnum<Value>) {
            VObj::COptional<int32_t> number;
            if (value) {
                number = static_cast<int32_t>(*value);
            }
            archive.Serialize(number);
            value = number ? Value(static_cast<typename Value::value_type>(*number)) : std::nullopt;
        } else if constexpr (std::same_as<Value, int32_t>) {
            field.binaryForm == EBinaryForm::SmallValue ? archive.SerializeSmallValue(value) : archive.Serialize(value);
        } else {
            archive.Serialize(value);
        }
    }
};

}  // namespace Detail

/// A value that is stored and nothing else.
template <class T>
class TStoredField final : public IFieldKind {
public:
    static const TStoredField Instance;

    void Serialize(const COptionField& field, VObj::CArchive& archive, const COptionTarget& target,
                   OptionParts) const override {
        Detail::TStoredValue<T>::Serialize(field, archive, target.values);
    }
    void Serialize(const COptionField& field, CArchiveNode& node, const COptionTarget& target,
                   OptionParts) const override {
        Detail::TStoredValue<T>::Serialize(field, node, target.values);
    }
};
template <class T>
inline constexpr TStoredField<T> TStoredField<T>::Instance{};

/// A value with a getter and a setter.
template <class T>
class TValueField : public IFieldKind {
public:
    static const TValueField Instance;

    void Serialize(const COptionField& field, VObj::CArchive& archive, const COptionTarget& target,
                   OptionParts) const override {
        Detail::TStoredValue<T>::Serialize(field, archive, target.values);
    }
    void Serialize(const COptionField& field, CArchiveNode& node, const COptionTarget& target,
                   OptionParts) const override {
        Detail::TStoredValue<T>::Serialize(field, node, target.values);
    }
    void Copy(const COptionField& field, const COptionSource& source, void* options, OptionParts) const override {
        T buffer{};
        field.set(options, &Get(field, source, buffer));
    }
    bool IsEqual(const COptionField& field, const void* options, const COptionSource& source) const override {
        T buffer{};
        T sourceBuffer{};
        return Get(field, {.options = options}, buffer) == Get(field, source, sourceBuffer);
    }
    /// Each member of a set is a switch that counts by itself.
    void CopyChanges(const COptionField& field, const COptionSource& before, const COptionSource& source, void* options,
                     OptionParts parts) const override {
        if constexpr (Detail::IsEnumSet<T>) {
            T buffers[3];
            const T& old = Get(field, before, buffers[0]);
            const T& changed = Get(field, source, buffers[1]);
            const T value = (Get(field, {.options = options}, buffers[2]) - (old - changed)) | (changed - old);
            field.set(options, &value);
        } else {
            IFieldKind::CopyChanges(field, before, source, options, parts);
        }
    }
    bool Process(const COptionField& field, const CDebugOptionRequest& request, std::size_t depth,
                 CDebugOptionOutput& output, void* options, const COptionSource& defaults) const override {
        if constexpr (HasSettingForm<T> || HasInnerSettings<T>) {
            const bool isListed = request.mode == TDebugOptionMode::ListChanges;
            if (isListed && !request.isWhole && IsEqual(field, options, defaults)) {
                return true;  // most fields, which need no copy then
            }
            T buffer{};
            T value = Get(field, {.options = options}, buffer);
            const T& defaultValue = isListed ? Get(field, defaults, buffer) : value;
            const bool isHandled = Settings::Process(field.key, request, depth, output, value, defaultValue);
            if (isHandled && request.mode == TDebugOptionMode::Set) {
                field.set(options, &value);
            }
            return isHandled;
        } else {
            return false;
        }
    }

protected:
    ~TValueField() = default;

private:
    /// `buffer` holds the value when the getter doesn't give a reference.
    static const T& Get(const COptionField& field, const COptionSource& source, T& buffer) {
        return source.options != nullptr ? *static_cast<const T*>(field.get(source.options, &buffer))
                                         : Detail::TStoredValue<T>::Get(field, const_cast<void*>(source.values));
    }
};
template <class T>
inline constexpr TValueField<T> TValueField<T>::Instance{};

/// A value that older versions stored and this one reads over. In signatures of these versions it is as in a new
/// object.
template <class T>
class TDroppedField final : public IFieldKind {
public:
    static const TDroppedField Instance;

    void Serialize(const COptionField&, VObj::CArchive& archive, const COptionTarget&, OptionParts) const override {
        archive.IsStoring() ? archive.Store(T{}) : static_cast<void>(archive.Load<T>());
    }
    void Serialize(const COptionField&, CArchiveNode&, const COptionTarget&, OptionParts) const override {}
};
template <class T>
inline constexpr TDroppedField<T> TDroppedField<T>::Instance{};

/// An option object that belongs to the owner. Its key must match exactly.
class CChildField final : public IFieldKind {
public:
    static const CChildField Instance;

    void Copy(const COptionField& field, const COptionSource& source, void* options, OptionParts parts) const override;
    bool IsEqual(const COptionField& field, const void* options, const COptionSource& source) const override;
    void CopyChanges(const COptionField& field, const COptionSource& before, const COptionSource& source, void* options,
                     OptionParts parts) const override;
    void Serialize(const COptionField& field, VObj::CArchive& archive, const COptionTarget& target,
                   OptionParts parts) const override;
    void Serialize(const COptionField& field, CArchiveNode& node, const COptionTarget& target,
                   OptionParts parts) const override;
    bool Process(const COptionField& field, const CDebugOptionRequest& request, std::size_t depth,
                 CDebugOptionOutput& output, void* options, const COptionSource& defaults) const override;
};
inline constexpr CChildField CChildField::Instance{};

namespace Detail {

/// Its address stands for the member.
template <auto Member>
inline constexpr char MemberTag = 0;

/// Becomes any member of the record, but none of its bases: their own members are given in their place.
template <class Record>
struct TAnyMember {
    template <class T>
    requires(!std::is_base_of_v<T, Record>) operator T() const;
};

/// Whether the record can be made of so many members. The empty braces are for a base that has none.
template <class Record, class... Members>
concept HasMembers = requires {
    Record{Members()...};
}
|| requires {
    Record{{}, Members()...};
};

/// How many members the record has, with those of its bases.
template <class Record, class... Members>
consteval int32_t CountMembers() {
    if constexpr (HasMembers<Record, Members..., TAnyMember<Record>>) {
        return CountMembers<Record, Members..., TAnyMember<Record>>();
    } else {
        return sizeof...(Members);
    }
}

template <class>
struct TMember;
template <class C, class Held>
struct TMember<VObj::CPtr<Held> C::*> {
    using Class = C;
    using Object = Held;
};

}  // namespace Detail

/// Makes the rows of a class with the options interface `Options` and the record `Values`. Getters and setters are
/// member functions of the interface, or functions that take it first; a member may be a function of the record.
template <class Options, class Values>
struct TOptionFields {
    template <auto Member, auto Getter, auto Setter>
    static constexpr COptionField Value(const char16_t* key) {
        using T = std::remove_cvref_t<std::invoke_result_t<decltype(Member), Values&>>;
        COptionField field;
        field.kind = &TValueField<T>::Instance;
        field.key = key;
        field.hasSettingForm = HasSettingForm<T> || HasInnerSettings<T>;
        field.optionsType = &Detail::TypeTag<Options>;
        field.memberTag = &Detail::MemberTag<Member>;
        field.recordSize = Detail::CountMembers<Values>();
        field.get = [](const void* options, void* buffer) -> const void* {
            const auto& object = *static_cast<const Options*>(options);
            if constexpr (std::same_as<std::invoke_result_t<decltype(Getter), const Options&>, const T&>) {
                return &std::invoke(Getter, object);
            } else {
                *static_cast<T*>(buffer) = std::invoke(Getter, object);
                return buffer;
            }
        };
        field.set = [](void* options, const void* value) {
            std::invoke(Setter, *static_cast<Options*>(options), *static_cast<const T*>(value));
        };
        field.member = [](void* values) -> void* { return &std::invoke(Member, *static_cast<Values*>(values)); };
        return field;
    }

    /// `Member` is where the class holds the object, `Getter` gives it out.
    template <auto Member, auto Getter>
    static constexpr COptionField Child(const char16_t* key) {
        using Owner = typename Detail::TMember<decltype(Member)>::Class;
        using Object = typename Detail::TMember<decltype(Member)>::Object;
        using Interface = std::remove_pointer_t<std::invoke_result_t<decltype(Getter), const Options&>>;
        static_assert(std::same_as<std::remove_const_t<Interface>, typename Object::IInterface>);
        COptionField field;
        field.kind = &CChildField::Instance;
        field.key = key;
        field.memberTag = &Detail::MemberTag<Member>;
        field.child = [](void* options) -> COptionsObject* {
            return (static_cast<Owner*>(static_cast<Options*>(options))->*Member).Get();
        };
        field.childOptions = [](const void* options) -> const void* {
            return std::invoke(Getter, *static_cast<const Options*>(options));
        };
        return field;
    }

    /// Fields that are stored as one value: they form a base of the record, and the rows of the fields themselves
    /// are not stored.
    template <class Group>
    requires std::derived_from<Values, Group>
    static constexpr COptionField Stored(const char16_t* item) {
        COptionField field;
        field.kind = &TStoredField<Group>::Instance;
        field.item = item;
        field.isSetting = false;
        field.memberTag = &Detail::TypeTag<Group>;
        field.member = [](void* values) -> void* { return static_cast<Group*>(static_cast<Values*>(values)); };
        return field;
    }

    /// A value that only the binary form of the versions from `since` to the one before `until` holds.
    template <class T>
    static constexpr COptionField Dropped(int since, int until) {
        COptionField field;
        field.kind = &TDroppedField<T>::Instance;
        field.isSetting = false;
        field.named.isStored = false;
        field.binary = {.since = COptionField::Version(since), .until = COptionField::Version(until)};
        return field;
    }
};

/// For `OnLoad`: brings a number into the range that its setter demands.
template <int32_t Least, int32_t Most = INT32_MAX>
bool Clamp(int32_t& value) {
    value = std::clamp(value, Least, Most);
    return true;
}

}  // namespace Kavari

/// The row of a field with `GetName`, `SetName` and a member of the record, and that of a child object with `GetName`
/// and a member of the class. For use in member functions of classes made from `TOptions`.
#define KAVARI_FIELD(Name, memberName) \
    CFields::template Value<&CValues::memberName, &IInterface::Get##Name, &IInterface::Set##Name>(u"" #Name)
#define KAVARI_CHILD(Name, memberName) \
    CFields::template Child<&std::remove_cvref_t<decltype(*this)>::memberName, &IInterface::Get##Name>(u"" #Name)
