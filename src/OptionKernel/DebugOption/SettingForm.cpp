#include "OptionKernel/DebugOption/SettingForm.h"

#include <VObj/Errors/Exceptions.h>

#include <functional>

namespace Kavari {

namespace Settings {

bool IsLastName(const CDebugOptionRequest& request, std::size_t depth, VObj::CUnicodeStringView name) {
    return depth + 1 == request.path.size() && VObj::EqualsNoCase(request.path[depth].name, name);
}

VObj::CUnicodeString KeyPath(const CDebugOptionOutput& output, VObj::CUnicodeStringView name) {
    VObj::CUnicodeString path;
    for (const VObj::CUnicodeString& part : output.keyPrefix) {
        path += part + u".";
    }
    return path.append(name);
}

CNames SplitItems(VObj::CUnicodeStringView text) {
    CNames items = VObj::SplitString(text, u",");
    for (VObj::CUnicodeString& item : items) {
        item = VObj::CUnicodeString(Trim(item));
    }
    std::erase(items, VObj::CUnicodeString());
    return items;
}

std::optional<CItemsSetting> ReadItemsSetting(const CDebugOptionPathEntry& entry, VObj::CUnicodeStringView text) {
    if (entry.groups.size() == 1) {
        const std::optional<bool> isAdded = VObj::Value<bool>(text);
        if (!isAdded && text != Null) {
            return std::nullopt;
        }
        const EItemsAction action = !isAdded   ? EItemsAction::Unspecify
                                    : *isAdded ? EItemsAction::Add
                                               : EItemsAction::Remove;
        return CItemsSetting{action, entry.groups.front()};
    }
    text = Trim(text);
    const bool isInBraces = text.starts_with(u'{');
    if (!entry.groups.empty() || (isInBraces && !text.ends_with(u'}'))) {
        return std::nullopt;
    }
    return CItemsSetting{EItemsAction::Replace, SplitItems(isInBraces ? text.substr(1, text.size() - 2) : text)};
}

void ListItems(const VObj::CUnicodeString& key, const VObj::CUnicodeString& items, VObj::CUnicodeStringView text,
               CDebugOptionOutput& output) {
    if (!items.empty()) {
        output.pairs.push_back({key + u"[" + items + u"]", VObj::CUnicodeString(text)});
    }
}

void DescribeItems(const VObj::CUnicodeString& key, const VObj::CUnicodeString& itemType,
                   VObj::CUnicodeStringView texts, CDebugOptionOutput& output) {
    output.pairs.push_back({key, itemType + u"\\+"});
    output.pairs.push_back({key + u"[" + itemType + u"\\+]", VObj::CUnicodeString(texts)});
}

VObj::CUnicodeString TypeLink(VObj::CUnicodeStringView typeName) {
    const VObj::CUnicodeString name(typeName);
    VObj::CUnicodeString anchor = name;
    for (char16_t& c : anchor) {
        c = c >= u'A' && c <= u'Z' ? static_cast<char16_t>(c + 32) : c;
    }
    return u"[" + name + u"](#" + anchor + u")";
}

namespace {

/// The names of one list that another lacks.
CNames Difference(const CNames& names, const CNames& others) {
    CNames difference;
    std::ranges::copy_if(names, std::back_inserter(difference), [&others](const VObj::CUnicodeString& name) {
        return std::ranges::find(others, name) == others.end();
    });
    return difference;
}

/// Whether the name comes back as it is from a list of names.
bool IsItem(const VObj::CUnicodeString& name) {
    return SplitItems(name) == CNames{name};
}

/// Whether the name can also stand in a key's brackets.
bool IsKeyItem(const VObj::CUnicodeString& name) {
    return IsItem(name) && name.find_first_of(u".[]") == VObj::CUnicodeString::npos;
}

}  // namespace

}  // namespace Settings

bool TSettingForm<Settings::CNames>::Read(const CDebugOptionPathEntry& entry, VObj::CUnicodeStringView text,
                                          CNames& value) {
    const auto setting = Settings::ReadItemsSetting(entry, text);
    if (!setting || setting->items.empty() || setting->action == Settings::EItemsAction::Unspecify) {
        return false;
    }
    if (setting->action == Settings::EItemsAction::Replace) {
        value = setting->items;
    } else if (setting->action == Settings::EItemsAction::Add) {
        value.insert(value.end(), setting->items.begin(), setting->items.end());
    } else {
        for (const VObj::CUnicodeString& name : setting->items) {
            if (const auto found = std::ranges::find(value, name); found != value.end()) {
                value.erase(found);
            }
        }
    }
    return true;
}

void TSettingForm<Settings::CNames>::List(const VObj::CUnicodeString& key, const CNames& value,
                                          const CNames& defaultValue, CDebugOptionOutput& output) {
    const CNames added = Settings::Difference(value, defaultValue);
    const CNames removed = Settings::Difference(defaultValue, value);
    if (std::ranges::all_of(added, Settings::IsKeyItem) && std::ranges::all_of(removed, Settings::IsKeyItem)) {
        Settings::ListItems(key, VObj::JoinStrings(added, u","), u"true", output);
        Settings::ListItems(key, VObj::JoinStrings(removed, u","), u"false", output);
        return;
    }
    CNames carried = value;
    if (std::erase_if(carried, std::not_fn(Settings::IsItem)) > 0) {
        VObj::Trace(u"A name that no setting can carry was left out of " + key);
    }
    if (!carried.empty()) {
        output.pairs.push_back({key, VObj::CUnicodeString(u"{").append(VObj::JoinStrings(carried, u",")) + u"}"});
    }
}

void TSettingForm<Settings::CNames>::Describe(const VObj::CUnicodeString& key, CDebugOptionOutput& output) {
    Settings::DescribeItems(key, Settings::TypeText<VObj::CUnicodeString>(output), u"true | false", output);
}

}  // namespace Kavari
