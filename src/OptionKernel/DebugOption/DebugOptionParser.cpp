#include "OptionKernel/DebugOption/DebugOptionParser.h"

#include "OptionKernel/DebugOption/SettingForm.h"

namespace Kavari {

namespace {

constexpr VObj::CUnicodeStringView Prefix = u"Kavari";

/// Reads "Name[a,b][c]"; nothing when the name is missing or a bracket stays open. Text after a
/// group is passed over.
std::optional<CDebugOptionPathEntry> ParseKeyPart(VObj::CUnicodeStringView part) {
    std::size_t open = part.find(u'[');
    CDebugOptionPathEntry entry{.name = VObj::CUnicodeString(Settings::Trim(part.substr(0, open))), .groups = {}};
    while (open != VObj::CUnicodeStringView::npos) {
        const std::size_t close = part.find(u']', open);
        if (close == VObj::CUnicodeStringView::npos) {
            return std::nullopt;
        }
        entry.groups.push_back(Settings::SplitItems(part.substr(open + 1, close - open - 1)));
        open = part.find(u'[', close);
    }
    return entry.name.empty() ? std::nullopt : std::optional(std::move(entry));
}

}  // namespace

CKeyValues CDebugOptionParser::ApplyKeyValues(const CKeyValues& pairs) const {
    CKeyValues unrecognised;
    for (const CKeyValue& pair : pairs) {
        if (pair.key.starts_with(Prefix) && !ProcessKeyValue(pair)) {
            unrecognised.push_back(pair);
        }
    }
    return unrecognised;
}

bool CDebugOptionParser::ProcessKeyValue(const CKeyValue& pair) const {
    const auto parts = VObj::SplitString(pair.key, u".");
    if (parts.size() < 2) {
        return false;
    }
    if (!VObj::EqualsNoCase(parts[0], Prefix) || !VObj::EqualsNoCase(parts[1], name)) {
        return true;
    }
    CDebugOptionRequest request{.mode = TDebugOptionMode::Set, .value = pair.value, .path = {}};
    for (std::size_t i = 2; i < parts.size(); ++i) {
        std::optional<CDebugOptionPathEntry> entry = ParseKeyPart(parts[i]);
        if (!entry) {
            return false;
        }
        request.path.push_back(std::move(*entry));
    }
    CDebugOptionOutput output;
    return root.Process(request, 0, output);
}

CKeyValues CDebugOptionParser::GetChangedKeyValues() const {
    const CDebugOptionRequest request{.mode = TDebugOptionMode::ListChanges, .value = {}, .path = {}};
    CDebugOptionOutput output;
    output.keyPrefix = {VObj::CUnicodeString(Prefix), name};
    root.Process(request, 0, output);
    return std::move(output.pairs);
}

}  // namespace Kavari
