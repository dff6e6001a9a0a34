#pragma once

#include <Kavari/KeyValue.h>
#include <Kavari/ValueText.h>

/// What the values of a field look like as key/value settings, one form for each kind of type:
///
///     Read      changes `value` as the text and the key's bracket groups ask; false when they can't be read
///     List      adds the pairs that turn the default into the value
///     Describe  adds the pairs that tell the field's type
namespace Kavari {

namespace Settings {

/// The name of an enumeration's type as a link, under which its values are found.
VObj::CUnicodeString TypeLink(VObj::CUnicodeStringView typeName);
VObj::CUnicodeStringView Trim(VObj::CUnicodeStringView text);
/// The items of "a, b" or "{a, b}", trimmed; nothing when the braces don't match.
std::optional<VObj::CArray<VObj::CUnicodeString>> SplitSet(VObj::CUnicodeStringView text);
VObj::CUnicodeString Join(const VObj::CArray<VObj::CUnicodeString>& items);
/// Adds the pairs for the values added to and removed from a set.
void ListSetChanges(const VObj::CUnicodeString& key, const VObj::CUnicodeString& added,
                    const VObj::CUnicodeString& removed, CDebugOptionOutput& output);
void DescribeSet(const VObj::CUnicodeString& key, const VObj::CUnicodeString& itemType, CDebugOptionOutput& output);

template <VObj::NamedEnum T>
void AddType(CDebugOptionOutput& output) {
    auto& names = output.types[VObj::CUnicodeString(VObj::EnumInfo<T>::TypeName)];
    if (names.empty()) {
        for (const auto& entry : VObj::EnumInfo<T>::Names) {
            names.emplace_back(entry.name);
        }
    }
}

}  // namespace Settings

/// One value, written as its text.
template <class T>
struct TSettingForm {
    static bool Read(const CDebugOptionPathEntry&, VObj::CUnicodeStringView text, T& value) {
        const std::optional<T> read = TValueText<T>::Read(text);
        value = read.value_or(value);
        return read.has_value();
    }
    static void List(const VObj::CUnicodeString& key, const T& value, const T& defaultValue,
                     CDebugOptionOutput& output) {
        if (value == defaultValue) {
            return;
        }
        if constexpr (VObj::NamedEnum<T>) {
            if (VObj::EnumValueToName(value).empty()) {
                return;
            }
        }
        output.pairs.push_back({key, TValueText<T>::Write(value)});
    }
    static VObj::CUnicodeString TypeText(CDebugOptionOutput& output) {
        if constexpr (VObj::NamedEnum<T>) {
            Settings::AddType<T>(output);
            return Settings::TypeLink(TValueText<T>::TypeName);
        } else {
            return VObj::CUnicodeString(TValueText<T>::TypeName);
        }
    }
    static void Describe(const VObj::CUnicodeString& key, CDebugOptionOutput& output) {
        output.pairs.push_back({key, TypeText(output)});
    }
};

/// "null" stands for no value.
template <class T>
struct TSettingForm<VObj::COptional<T>> {
    static constexpr VObj::CUnicodeStringView Null = u"null";

    static bool Read(const CDebugOptionPathEntry& entry, VObj::CUnicodeStringView text, VObj::COptional<T>& value) {
        if (text == Null) {
            value.reset();
            return true;
        }
        T read = value.value_or(T{});
        if (!TSettingForm<T>::Read(entry, text, read)) {
            return false;
        }
        value = std::move(read);
        return true;
    }
    static void List(const VObj::CUnicodeString& key, const VObj::COptional<T>& value,
                     const VObj::COptional<T>& defaultValue, CDebugOptionOutput& output) {
        if (value == defaultValue) {
            return;
        }
        const VObj::CUnicodeString text = value ? TValueText<T>::Write(*value) : VObj::CUnicodeString(Null);
        if (!text.empty() || std::same_as<T, VObj::CUnicodeString>) {
            output.pairs.push_back({key, text});
        }
    }
    static void Describe(const VObj::CUnicodeString& key, CDebugOptionOutput& output) {
        output.pairs.push_back({key, TSettingForm<T>::TypeText(output) + u" | " + VObj::CUnicodeString(Null)});
    }
};

/// A list of names replaces the set; names in brackets are added with "true" and removed with
/// "false". "*" stands for every value that has a name.
template <VObj::NamedEnum T>
struct TSettingForm<VObj::CEnumSet<T>> {
    using Set = VObj::CEnumSet<T>;

    static bool Read(const CDebugOptionPathEntry& entry, VObj::CUnicodeStringView text, Set& value) {
        if (entry.groups.empty()) {
            const auto items = Settings::SplitSet(text);
            const Set named = items ? FromNames(*items) : Set();
            value = named.IsEmpty() ? value : named;
            return !named.IsEmpty();
        }
        const Set named = FromNames(entry.groups.front());
        const std::optional<bool> added = VObj::Value<bool>(text);
        if (entry.groups.size() > 1 || named.IsEmpty() || !added) {
            return false;
        }
        value = *added ? value | named : value - named;
        return true;
    }
    static void List(const VObj::CUnicodeString& key, const Set& value, const Set& defaultValue,
                     CDebugOptionOutput& output) {
        Settings::ListSetChanges(key, ToText(value - defaultValue), ToText(defaultValue - value), output);
    }
    static void Describe(const VObj::CUnicodeString& key, CDebugOptionOutput& output) {
        Settings::AddType<T>(output);
        Settings::DescribeSet(key, Settings::TypeLink(VObj::EnumInfo<T>::TypeName), output);
    }

    /// Members without a name are left out.
    static VObj::CUnicodeString ToText(const Set& value) {
        if (value == VObj::NamedValues<T>()) {
            return u"*";
        }
        VObj::CArray<VObj::CUnicodeString> names;
        value.ForEach([&](T member) {
            if (const auto name = VObj::EnumValueToName(member); !name.empty()) {
                names.emplace_back(name);
            }
        });
        return Settings::Join(names);
    }
    /// Items that name nothing are passed over.
    static Set FromNames(const VObj::CArray<VObj::CUnicodeString>& items) {
        Set value;
        for (const VObj::CUnicodeString& item : items) {
            if (item == u"*") {
                value = value | VObj::NamedValues<T>();
            } else if (const auto member = VObj::EnumNameToValue<T>(item)) {
                value.Add(*member);
            }
        }
        return value;
    }
};

}  // namespace Kavari
