#pragma once

#include <Kavari/KeyValue.h>
#include <Kavari/OptionalEnumSet.h>
#include <Kavari/ValueText.h>

namespace Kavari {

/// What the values of a field look like as key/value settings, one form for each kind of type:
///
///     Read      changes `value` as the text and the key's groups in brackets ask; false when they can't be read
///     List      adds the pairs that turn the default into the value, which differs from it
///     Describe  adds the pairs that tell the field's type
///
/// A type without a form has no settings. One that has settings of its own inside offers, in place of a form,
/// `bool Process(request, depth, output, defaultValue)`, as option objects do.
template <class T>
struct TSettingForm;

template <class T>
concept HasSettingForm = requires {
    &TSettingForm<T>::Read;
};
template <class T>
concept HasInnerSettings = requires(T& value, const CDebugOptionRequest& request, std::size_t depth,
                                    CDebugOptionOutput& output) {
    { value.Process(request, depth, output, value) } -> std::same_as<bool>;
};

namespace Settings {

/// Whether the key ends with this name, in any case.
bool IsLastName(const CDebugOptionRequest& request, std::size_t depth, VObj::CUnicodeStringView name);
/// The key of a value of the object that is being processed.
VObj::CUnicodeString KeyPath(const CDebugOptionOutput& output, VObj::CUnicodeStringView name);

/// Runs a request over what stands under a name, which must match exactly: `process` is called with the next depth.
template <class Function>
bool Descend(VObj::CUnicodeStringView name, const CDebugOptionRequest& request, std::size_t depth,
             CDebugOptionOutput& output, Function&& process) {
    if (request.mode == TDebugOptionMode::Set) {
        return depth + 1 < request.path.size() && request.path[depth].name == name && process(depth + 1);
    }
    output.keyPrefix.emplace_back(name);
    process(depth + 1);
    output.keyPrefix.pop_back();
    return true;
}

/// Runs a request over one value; answers whether it was handled. `defaultValue` matters to listings only.
template <class T>
bool Process(VObj::CUnicodeStringView name, const CDebugOptionRequest& request, std::size_t depth,
             CDebugOptionOutput& output, T& value, const T& defaultValue) {
    if constexpr (HasInnerSettings<T>) {
        return Descend(name, request, depth, output,
                       [&](std::size_t nextDepth) { return value.Process(request, nextDepth, output, defaultValue); });
    } else {
        if (request.mode == TDebugOptionMode::Set) {
            return IsLastName(request, depth, name) && TSettingForm<T>::Read(request.path[depth], request.value, value);
        }
        if (request.mode == TDebugOptionMode::Describe) {
            TSettingForm<T>::Describe(KeyPath(output, name), output);
        } else if (request.isWhole) {
            TSettingForm<T>::List(KeyPath(output, name), value, T{}, output);
        } else if (!(value == defaultValue)) {
            TSettingForm<T>::List(KeyPath(output, name), value, defaultValue, output);
        }
        return true;
    }
}

using CNames = VObj::CArray<VObj::CUnicodeString>;

using VObj::Trim;
/// The items of "a, b", trimmed, without the empty ones.
CNames SplitItems(VObj::CUnicodeStringView text);

/// What a setting asks of a value that holds several items.
enum class EItemsAction { Replace, Add, Remove, Unspecify };
struct CItemsSetting {
    EItemsAction action;
    CNames items;
};
/// Items as the text, "a, b" or "{a, b}", replace what the value holds. With items in the key's brackets the text
/// is "true" to add them, "false" to remove them, or "null". Nothing for anything else.
std::optional<CItemsSetting> ReadItemsSetting(const CDebugOptionPathEntry& entry, VObj::CUnicodeStringView text);
/// Adds a pair with the items in the key's brackets, unless there are none.
void ListItems(const VObj::CUnicodeString& key, const VObj::CUnicodeString& items, VObj::CUnicodeStringView text,
               CDebugOptionOutput& output);
void DescribeItems(const VObj::CUnicodeString& key, const VObj::CUnicodeString& itemType,
                   VObj::CUnicodeStringView texts, CDebugOptionOutput& output);

/// The name of an enumeration's type as a link, under which its values are found.
VObj::CUnicodeString TypeLink(VObj::CUnicodeStringView typeName);

/// The type's text. An enumeration's names are added to the types that the output explains.
template <class T>
VObj::CUnicodeString TypeText(CDebugOptionOutput& output) {
    if constexpr (VObj::NamedEnum<T>) {
        auto& names = output.types[VObj::CUnicodeString(VObj::EnumInfo<T>::TypeName)];
        if (names.empty()) {
            for (const auto& entry : VObj::EnumInfo<T>::Names) {
                names.emplace_back(entry.name);
            }
        }
        return TypeLink(VObj::EnumInfo<T>::TypeName);
    } else {
        return VObj::CUnicodeString(TValueText<T>::TypeName);
    }
}

/// The names of a set's members, "*" for all that have one. Members without a name are left out.
template <VObj::NamedEnum T>
VObj::CUnicodeString ToText(const VObj::CEnumSet<T>& value) {
    if (!value.IsEmpty() && value == VObj::NamedValues<T>()) {
        return u"*";
    }
    CNames names;
    value.ForEach([&](T member) {
        if (const auto name = VObj::EnumValueToName(member); !name.empty()) {
            names.emplace_back(name);
        }
    });
    return VObj::JoinStrings(names, u",");
}

/// Items that name nothing are passed over.
template <VObj::NamedEnum T>
VObj::CEnumSet<T> FromNames(const CNames& items) {
    VObj::CEnumSet<T> value;
    for (const VObj::CUnicodeString& item : items) {
        if (item == u"*") {
            value = value | VObj::NamedValues<T>();
        } else if (const auto member = VObj::EnumNameToValue<T>(item)) {
            value.Add(*member);
        }
    }
    return value;
}

constexpr VObj::CUnicodeStringView Null = u"null";

}  // namespace Settings

/// A single value is written as its text. One without a name can't be listed.
template <class T>
requires requires {
    TValueText<T>::TypeName;
}
struct TSettingForm<T> {
    static bool Read(const CDebugOptionPathEntry&, VObj::CUnicodeStringView text, T& value) {
        const std::optional<T> read = TValueText<T>::Read(text);
        value = read.value_or(value);
        return read.has_value();
    }
    static void List(const VObj::CUnicodeString& key, const T& value, const T&, CDebugOptionOutput& output) {
        const VObj::CUnicodeString text = TValueText<T>::Write(value);
        if (!VObj::NamedEnum<T> || !text.empty()) {
            output.pairs.push_back({key, text});
        }
    }
    static void Describe(const VObj::CUnicodeString& key, CDebugOptionOutput& output) {
        output.pairs.push_back({key, Settings::TypeText<T>(output)});
    }
};

template <VObj::NamedEnum T>
struct TSettingForm<VObj::CEnumSet<T>> {
    using Set = VObj::CEnumSet<T>;

    static bool Read(const CDebugOptionPathEntry& entry, VObj::CUnicodeStringView text, Set& value) {
        using Settings::EItemsAction;
        const auto setting = Settings::ReadItemsSetting(entry, text);
        const Set members = setting ? Settings::FromNames<T>(setting->items) : Set();
        if (members.IsEmpty() || setting->action == EItemsAction::Unspecify) {
            return false;
        }
        value = setting->action == EItemsAction::Replace ? members
                : setting->action == EItemsAction::Add   ? value | members
                                                         : value - members;
        return true;
    }
    static void List(const VObj::CUnicodeString& key, const Set& value, const Set& defaultValue,
                     CDebugOptionOutput& output) {
        Settings::ListItems(key, Settings::ToText(value - defaultValue), u"true", output);
        Settings::ListItems(key, Settings::ToText(defaultValue - value), u"false", output);
    }
    static void Describe(const VObj::CUnicodeString& key, CDebugOptionOutput& output) {
        Settings::DescribeItems(key, Settings::TypeText<T>(output), u"true | false", output);
    }
};

/// Switches may be left unspecified with "null". A whole list specifies all of them.
template <VObj::NamedEnum T>
struct TSettingForm<COptionalEnumSet<T>> {
    using Set = VObj::CEnumSet<T>;

    static bool Read(const CDebugOptionPathEntry& entry, VObj::CUnicodeStringView text, COptionalEnumSet<T>& value) {
        using Settings::EItemsAction;
        const auto setting = Settings::ReadItemsSetting(entry, text);
        const Set members = setting ? Settings::FromNames<T>(setting->items) : Set();
        if (members.IsEmpty()) {
            return false;
        }
        if (setting->action == EItemsAction::Replace) {
            value = {members, Set::All()};
        } else if (setting->action == EItemsAction::Unspecify) {
            value.specified = value.specified - members;
        } else {
            members.ForEach([&](T member) { value.Specify(member, setting->action == EItemsAction::Add); });
        }
        return true;
    }
    static void List(const VObj::CUnicodeString& key, const COptionalEnumSet<T>& value,
                     const COptionalEnumSet<T>& defaultValue, CDebugOptionOutput& output) {
        const auto on = [](const COptionalEnumSet<T>& set) { return set.specified & set.values; };
        const auto off = [](const COptionalEnumSet<T>& set) { return set.specified - set.values; };
        Settings::ListItems(key, Settings::ToText(defaultValue.specified - value.specified), Settings::Null, output);
        Settings::ListItems(key, Settings::ToText(on(value) - on(defaultValue)), u"true", output);
        Settings::ListItems(key, Settings::ToText(off(value) - off(defaultValue)), u"false", output);
    }
    static void Describe(const VObj::CUnicodeString& key, CDebugOptionOutput& output) {
        Settings::DescribeItems(key, Settings::TypeText<T>(output), u"true | false | null", output);
    }
};

/// "null" stands for no value.
template <HasSettingForm T>
struct TSettingForm<VObj::COptional<T>> {
    static bool Read(const CDebugOptionPathEntry& entry, VObj::CUnicodeStringView text, VObj::COptional<T>& value) {
        if (text == Settings::Null) {
            value.reset();
            return true;
        }
        T read{};
        const bool isRead = TSettingForm<T>::Read(entry, text, read);
        if (isRead) {
            value = std::move(read);
        }
        return isRead;
    }
    static void List(const VObj::CUnicodeString& key, const VObj::COptional<T>& value, const VObj::COptional<T>&,
                     CDebugOptionOutput& output) {
        const VObj::CUnicodeString text = value ? TValueText<T>::Write(*value) : VObj::CUnicodeString(Settings::Null);
        if (!VObj::NamedEnum<T> || !text.empty()) {
            output.pairs.push_back({key, text});
        }
    }
    static void Describe(const VObj::CUnicodeString& key, CDebugOptionOutput& output) {
        output.pairs.push_back({key, Settings::TypeText<T>(output) + u" | " + VObj::CUnicodeString(Settings::Null)});
    }
};

/// The set as a whole may be "null". Items in brackets change what it holds, if anything.
template <VObj::NamedEnum T>
struct TSettingForm<VObj::COptional<VObj::CEnumSet<T>>> {
    using Set = VObj::CEnumSet<T>;

    static bool Read(const CDebugOptionPathEntry& entry, VObj::CUnicodeStringView text, VObj::COptional<Set>& value) {
        if (entry.groups.empty() && text == Settings::Null) {
            value.reset();
            return true;
        }
        Set read = value.value_or(Set());
        const bool isRead = TSettingForm<Set>::Read(entry, text, read);
        if (isRead) {
            value = read;
        }
        return isRead;
    }
    static void List(const VObj::CUnicodeString& key, const VObj::COptional<Set>& value, const VObj::COptional<Set>&,
                     CDebugOptionOutput& output) {
        const VObj::CUnicodeString text = value ? Settings::ToText(*value) : VObj::CUnicodeString(Settings::Null);
        if (text.empty()) {
            Settings::ListItems(key, u"*", u"false", output);  // no text stands for an empty set
        } else {
            output.pairs.push_back({key, text});
        }
    }
    static void Describe(const VObj::CUnicodeString& key, CDebugOptionOutput& output) {
        TSettingForm<Set>::Describe(key, output);
        output.pairs[output.pairs.size() - 2].value += u" | " + VObj::CUnicodeString(Settings::Null);
    }
};

/// A list of names, in which a name may stand more than once.
template <>
struct TSettingForm<Settings::CNames> {
    using CNames = Settings::CNames;

    static bool Read(const CDebugOptionPathEntry& entry, VObj::CUnicodeStringView text, CNames& value);
    /// Names that only the whole list can carry make it listed whole; one that nothing can carry is left out.
    static void List(const VObj::CUnicodeString& key, const CNames& value, const CNames& defaultValue,
                     CDebugOptionOutput& output);
    static void Describe(const VObj::CUnicodeString& key, CDebugOptionOutput& output);
};

}  // namespace Kavari
