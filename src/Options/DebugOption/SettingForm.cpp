#include "Options/DebugOption/SettingForm.h"

namespace Kavari::Settings {

VObj::CUnicodeString TypeLink(VObj::CUnicodeStringView typeName) {
    const VObj::CUnicodeString name(typeName);
    VObj::CUnicodeString anchor = name;
    for (char16_t& c : anchor) {
        c = c >= u'A' && c <= u'Z' ? static_cast<char16_t>(c + 32) : c;
    }
    return u"[" + name + u"](#" + anchor + u")";
}

VObj::CUnicodeStringView Trim(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView blanks = u" \t\r\n";
    const std::size_t start = std::min(text.find_first_not_of(blanks), text.size());
    return text.substr(start, text.find_last_not_of(blanks) + 1 - start);
}

std::optional<VObj::CArray<VObj::CUnicodeString>> SplitSet(VObj::CUnicodeStringView text) {
    text = Trim(text);
    if (text.starts_with(u'{')) {
        if (!text.ends_with(u'}') || text.size() < 2) {
            return std::nullopt;
        }
        text = text.substr(1, text.size() - 2);
    }
    auto items = VObj::SplitString(text, u",");
    for (VObj::CUnicodeString& item : items) {
        item = VObj::CUnicodeString(Trim(item));
    }
    return items;
}

VObj::CUnicodeString Join(const VObj::CArray<VObj::CUnicodeString>& items) {
    VObj::CUnicodeString text;
    for (const VObj::CUnicodeString& item : items) {
        text += (text.empty() ? u"" : u",") + item;
    }
    return text;
}

void ListSetChanges(const VObj::CUnicodeString& key, const VObj::CUnicodeString& added,
                    const VObj::CUnicodeString& removed, CDebugOptionOutput& output) {
    if (!added.empty()) {
        output.pairs.push_back({key + u"[" + added + u"]", u"true"});
    }
    if (!removed.empty()) {
        output.pairs.push_back({key + u"[" + removed + u"]", u"false"});
    }
}

void DescribeSet(const VObj::CUnicodeString& key, const VObj::CUnicodeString& itemType, CDebugOptionOutput& output) {
    output.pairs.push_back({key, itemType + u"\\+"});
    output.pairs.push_back({key + u"[" + itemType + u"\\+]", u"true | false"});
}

}  // namespace Kavari::Settings
