#include "OcrExport/Page/Lists.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace OcrExport {

namespace {

CListItem ReadMarker(VObj::CUnicodeStringView marker) {
    const auto isLetter = [](char16_t unit) { return (unit | 0x20) >= u'a' && (unit | 0x20) <= u'z'; };
    CListItem item;
    const auto [begin, end] = TextLayout::FindMarkerNumber(marker);
    const VObj::CUnicodeStringView value = marker.substr(begin, end - begin);
    const bool isNumber = !value.empty() && std::ranges::all_of(value, TextLayout::IsDigit);
    if (!isNumber && (value.size() != 1 || !isLetter(value[0]))) {
        item.after = marker;
        return item;
    }
    item.before = marker.substr(0, begin);
    item.after = marker.substr(end);
    item.numbering = isNumber          ? ENumbering::Numbers
                     : value[0] < u'a' ? ENumbering::CapitalLetters
                                       : ENumbering::SmallLetters;
    item.number = isNumber ? VObj::Value<int32_t>(value).value_or(1) : (value[0] | 0x20) - u'a' + 1;
    return item;
}

}  // namespace

VObj::CUnicodeString CListItem::MakeMarker() const {
    switch (numbering) {
        case ENumbering::Numbers:
            return before + VObj::UnicodeStr(number) + after;
        case ENumbering::SmallLetters:
            return before + static_cast<char16_t>(u'a' + number - 1) + after;
        case ENumbering::CapitalLetters:
            return before + static_cast<char16_t>(u'A' + number - 1) + after;
        default:
            return after;
    }
}

VObj::COptional<CListItem> CListReader::Next(const CParagraph& paragraph) {
    const int32_t level = paragraph.format.listLevel.value_or(-1);
    if (level < 0 || paragraph.runs.empty()) {
        return std::nullopt;
    }
    const VObj::CUnicodeString text = paragraph.GetText();
    const int32_t length = TextLayout::GetMarkerLength(text);
    if (length < 2 || length >= static_cast<int32_t>(text.size())) {
        return std::nullopt;
    }
    constexpr int32_t deepest = 8;
    CListItem item = ReadMarker(VObj::CUnicodeStringView(text).substr(0, static_cast<std::size_t>(length) - 1));
    item.level = std::min(level, deepest);
    item.markerLength = length;
    item.isBold = paragraph.runs.front().params.isBold;
    // Lists inside an item end with it.
    std::erase_if(open, [&](const auto& entry) { return std::get<0>(entry.first) > item.level; });
    const auto [last, isNew] = open.try_emplace({item.level, item.numbering, item.before, item.after});
    const bool goesOn = !isNew && (item.numbering == ENumbering::Bullets || item.number == last->second.number + 1);
    item.isFirst = !goesOn;
    item.list = goesOn ? last->second.list : static_cast<int32_t>(lists.size()) + 1;
    last->second = item;
    if (item.isFirst) {
        lists.push_back(item);
    }
    return item;
}

void RemoveBeginning(VObj::CArray<CRun>& runs, int32_t length) {
    auto left = static_cast<std::size_t>(length);
    for (CRun& run : runs) {
        const std::size_t taken = run.change != EChange::Deleted ? std::min(left, run.text.size()) : 0;
        run.text.erase(0, taken);
        left -= taken;
    }
    std::erase_if(runs, [](const CRun& run) { return run.text.empty(); });
}

}  // namespace OcrExport
