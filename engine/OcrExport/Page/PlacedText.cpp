#include "OcrExport/Page/PlacedText.h"

#include "OcrExport/Page/FlowingText.h"

namespace OcrExport {

namespace {

using TextLayout::CRecognizedChar;
using VObj::CRect;

bool IsBlank(char16_t unit) {
    return Blanks.find(unit) != Blanks.npos;
}

/// Gives characters without a place the room between their neighbours, blanks excepted.
void PlaceTypedChars(VObj::CUnicodeStringView text, std::span<CRecognizedChar> chars, const CRect& room) {
    const auto isPlaced = [&](std::size_t i) { return !chars[i].rect.IsEmpty(); };
    for (std::size_t i = 0; i < chars.size(); ++i) {
        if (isPlaced(i) || IsBlank(text[i])) {
            continue;
        }
        std::size_t end = i;
        while (end < chars.size() && !isPlaced(end)) {
            ++end;
        }
        CRect free = room;
        if (i > 0) {
            free = chars[i - 1].rect;
            free.left = free.right;
            free.right = room.right;
        }
        if (end < chars.size()) {
            free = {free.left, chars[end].rect.top, chars[end].rect.left, chars[end].rect.bottom};
        }
        const auto count = static_cast<int32_t>(end - i);
        const int32_t width = std::max(free.right - free.left, count);
        for (int32_t k = 0; k < count; ++k) {
            chars[i + static_cast<std::size_t>(k)].rect = {free.left + width * k / count, free.top,
                                                           free.left + width * (k + 1) / count, free.bottom};
        }
        i = end;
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
