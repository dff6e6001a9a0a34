#pragma once

#include "OptionKernel/DebugOption/SettingForm.h"
#include "OptionKernel/OptionsObject.h"

#include <algorithm>

/// The settings that an option class says it has, with values to try.
namespace Tests {

/// A key such as "Operations[[TImageContentType](#timagecontenttype)\\+].GarbageSize" for all the items that its
/// brackets may name.
inline VObj::CUnicodeString WithAllItems(VObj::CUnicodeString key) {
    for (std::size_t start = key.find(u"[["); start != VObj::CUnicodeString::npos; start = key.find(u"[[")) {
        key.replace(start, key.find(u"+]", start) + 2 - start, u"[*]");
    }
    return key;
}

/// A setting, and texts of which at least one should change it.
struct CDescribedSetting {
    VObj::CUnicodeString key;
    /// Whether it has only the values that the texts name.
    bool isNamed = false;
    VObj::CArray<VObj::CUnicodeString> texts;
};

/// All settings but those of enumerations without names, by their keys.
inline VObj::CArray<CDescribedSetting> DescribeSettings(Kavari::COptionsObject& options) {
    const Kavari::CDebugOptionRequest request{.mode = Kavari::TDebugOptionMode::Describe, .value = {}, .path = {}};
    Kavari::CDebugOptionOutput output;
    output.keyPrefix = {u"Kavari", u"Tested"};
    options.Process(request, 0, output);
    std::ranges::sort(output.pairs, {}, &Kavari::CKeyValue::key);
    VObj::CArray<VObj::CUnicodeString> texts{u"7", u"1251", u"true", u"3/4", u"[5, 6]", u"[5, 6, 7, 8]"};
    for (const auto& [type, names] : output.types) {
        texts.insert(texts.end(), names.begin(), names.end());
    }
    VObj::CArray<CDescribedSetting> settings;
    for (const auto& [key, type] : output.pairs) {
        const auto enumeration = std::ranges::find_if(output.types, [&type](const auto& entry) {
            return type.starts_with(Kavari::Settings::TypeLink(entry.first));
        });
        const bool isEnumeration = enumeration != output.types.end();
        if (key.ends_with(u']') || (isEnumeration && enumeration->second.empty())) {
            continue;
        }
        CDescribedSetting& setting = settings.emplace_back();
        setting.key = WithAllItems(key);
        setting.isNamed = isEnumeration || type == u"bool";
        setting.texts = isEnumeration ? enumeration->second : texts;
        if (type == u"bool") {
            setting.texts = {u"false", u"true"};
        }
    }
    return settings;
}

}  // namespace Tests
