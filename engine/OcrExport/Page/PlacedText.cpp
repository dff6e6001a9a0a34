#include "OcrExport/Page/PlacedText.h"

#include "OcrExport/Page/FlowingText.h"

namespace OcrExport {

namespace {

using TextLayout::CRecognizedChar;
using VObj::CRect;

bool IsBlank(char16_t unit) {
    return Blanks.find(unit) != Blanks.npos;
}

/// Gives characters without a place the room between their neighbours, blanks excepted. At the ends of the line they
/// take no more of it than others do.
void PlaceTypedChars(VObj::CUnicodeStringView text, std::span<CRecognizedChar> chars, const CRect& room) {
    const auto isPlaced = [](const CRecognizedChar& character) { return !character.rect.IsEmpty(); };
    const auto first = std::ranges::find_if(chars, isPlaced);
    const auto last = std::ranges::find_if(std::views::reverse(chars), isPlaced).base();
    const auto length = static_cast<int32_t>(last - first);
    const int32_t usualWidth = length > 0 ? ((last - 1)->rect.right - first->rect.left) / length : 0;
    for (std::size_t i = 0; i < chars.size(); ++i) {
        if (isPlaced(chars[i]) || IsBlank(text[i])) {
            continue;
        }
        std::size_t begin = i;  // with the blanks before it
        while (begin > 0 && !isPlaced(chars[begin - 1])) {
            --begin;
        }
        const auto end = static_cast<std::size_t>(
            std::find_if(chars.begin() + static_cast<std::ptrdiff_t>(i), chars.end(), isPlaced) - chars.begin());
        const auto count = static_cast<int32_t>(end - begin);
        CRect free = room;
        if (begin > 0) {
            free = chars[begin - 1].rect;
            free.left = free.right;
            free.right = std::min(room.right, free.left + count * usualWidth);
        }
        if (end < chars.size()) {
            const CRect& next = chars[end].rect;
            free = {begin > 0 ? free.left : std::max(room.left, next.left - count * usualWidth), next.top, next.left,
                    next.bottom};
        }
        const int32_t width = std::max(free.right - free.left, count);
        for (; i < end; ++i) {
            const auto place = static_cast<int32_t>(i - begin);
            chars[i].rect = {free.left + width * place / count, free.top, free.left + width * (place + 1) / count,
                             free.bottom};
        }
    }
}

/// Up to where a word goes, or what stands between two. One that a hyphen has broken is whole, with the line's end
/// inside; Chinese and Japanese characters stand by themselves.
int32_t FindPieceEnd(VObj::CUnicodeStringView text, int32_t from) {
    constexpr VObj::CUnicodeStringView hyphens = u"-\u00AC\u00AD";
    const auto isBlank = [&](std::size_t i) {
        return IsBlank(text[i]) ||
               (TextLayout::IsLineEnd(text[i]) && (i == 0 || hyphens.find(text[i - 1]) == hyphens.npos));
    };
    const auto isIdeograph = [&](std::size_t i) {
        return (text[i] >= u'\u2E80' && text[i] < u'\uA000') || (text[i] >= u'\uF900' && text[i] < u'\uFB00');
    };
    auto end = static_cast<std::size_t>(from) + 1;
    while (end < text.size() && isBlank(end) == isBlank(end - 1) && !isIdeograph(end) && !isIdeograph(end - 1)) {
        ++end;
    }
    return static_cast<int32_t>(end);
}

}  // namespace

CPlacedText PlaceText(const TextLayout::CParagraph& paragraph, const CRect& room) {
    constexpr CRecognizedChar typed{{}, 100, false};
    CPlacedText placed{paragraph, VObj::CArray<CRecognizedChar>(paragraph.text.size(), typed)};
    for (const auto& run : paragraph.places.GetRuns()) {
        for (int32_t i = run.begin; run.value.text != nullptr && i < run.end; ++i) {
            const auto source = static_cast<std::size_t>(run.value.position + i - run.begin);
            const char16_t unit = paragraph.text[static_cast<std::size_t>(i)];
            CRecognizedChar& character = placed.chars[static_cast<std::size_t>(i)];
            character.rect = run.value.text->chars[source].rect;
            if (unit == run.value.text->text[source] || unit == LineHyphen) {  // else somebody has corrected it
                character.confidence = run.value.text->chars[source].confidence;
            }
        }
    }
    for (const auto& run : paragraph.params.GetRuns()) {
        for (int32_t i = run.begin; i < run.end; ++i) {
            placed.chars[static_cast<std::size_t>(i)].isDoubtful = run.value.isSuspicious;
        }
    }
    const VObj::CUnicodeStringView text = paragraph.text;
    for (std::size_t from = 0; from < text.size();) {
        const auto end = static_cast<std::size_t>(
            std::find_if(text.begin() + static_cast<std::ptrdiff_t>(from), text.end(), TextLayout::IsLineEnd) -
            text.begin());
        PlaceTypedChars(text.substr(from, end - from), std::span(placed.chars).subspan(from, end - from), room);
        from = end + 1;
    }
    return placed;
}

CPlacedText RemoveHidden(CPlacedText source, const std::function<bool(const VObj::CRect&)>& isHidden) {
    CPlacedText visible;
    visible.paragraph.format = source.paragraph.format;
    const VObj::CUnicodeString& text = source.paragraph.text;
    for (int32_t from = 0; from < source.paragraph.GetLength();) {
        const int32_t to = FindPieceEnd(text, from);
        if (std::none_of(source.chars.begin() + from, source.chars.begin() + to,
                         [&](const CRecognizedChar& character) { return isHidden(character.rect); })) {
            visible.Append(source, from, to);
        } else {
            for (int32_t i = from; i < to; ++i) {
                if (TextLayout::IsLineEnd(text[static_cast<std::size_t>(i)])) {
                    visible.Append(source, i, i + 1);
                }
            }
        }
        from = to;
    }
    return visible;
}

}  // namespace OcrExport
