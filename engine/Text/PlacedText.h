#pragma once

#include <Image/IRegion.h>
#include <TextLayout/Paragraph.h>

#include <algorithm>
#include <functional>
#include <ranges>
#include <span>

/// Where the characters of a paragraph stand on their page, also those that somebody has typed, and what is left of it
/// when some of them are hidden.
namespace TextLayout {

/// What stands between two words of a line.
constexpr VObj::CUnicodeStringView Blanks = u" \t";
/// How texts mark a hyphen that only ends a line.
constexpr char16_t LineHyphen = u'\u00AC';

/// Whether a word follows that joins two, as in "Sonn- und Feiertage": the hyphen before it stays, and so does the
/// blank.
inline bool BeginsWithConjunction(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView conjunctions[] = {u"und ", u"oder ", u"bzw. ", u"sowie ", u"and ", u"or "};
    return std::ranges::any_of(conjunctions, [=](VObj::CUnicodeStringView each) { return text.starts_with(each); });
}

/// A paragraph in which each character has a place.
struct CPlacedText {
    CParagraph paragraph;
    VObj::CArray<CRecognizedChar> chars;

    void Append(const CPlacedText& other, int32_t from, int32_t to) {
        paragraph.Append(other.paragraph.Part(from, to));
        chars.insert(chars.end(), other.chars.begin() + from, other.chars.begin() + to);
    }
};

inline bool IsBlank(char16_t unit) {
    return Blanks.find(unit) != Blanks.npos;
}

inline bool IsPlaced(const CRecognizedChar& character) {
    return !character.rect.IsEmpty();
}

/// Gives characters without a place the room between their neighbours, blanks excepted. At the ends of the line they
/// take no more of it than others do.
inline void PlaceTypedChars(VObj::CUnicodeStringView text, std::span<CRecognizedChar> chars, const VObj::CRect& room) {
    const auto first = std::ranges::find_if(chars, IsPlaced);
    const auto last = std::ranges::find_if(std::views::reverse(chars), IsPlaced).base();
    const auto length = static_cast<int32_t>(last - first);
    const int32_t usualWidth = length > 0 ? ((last - 1)->rect.right - first->rect.left) / length : 0;
    for (std::size_t i = 0; i < chars.size(); ++i) {
        if (IsPlaced(chars[i]) || IsBlank(text[i])) {
            continue;
        }
        std::size_t begin = i;  // with the blanks before it
        while (begin > 0 && !IsPlaced(chars[begin - 1])) {
            --begin;
        }
        const auto end = static_cast<std::size_t>(
            std::find_if(chars.begin() + static_cast<std::ptrdiff_t>(i), chars.end(), IsPlaced) - chars.begin());
        const auto count = static_cast<int32_t>(end - begin);
        VObj::CRect free = room;
        if (begin > 0) {
            free = chars[begin - 1].rect;
            free.left = free.right;
            free.right = std::min(room.right, free.left + count * usualWidth);
        }
        if (end < chars.size()) {
            const VObj::CRect& next = chars[end].rect;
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

/// A line of which nothing was read has the room between those above and below it, or else that of the whole text.
inline void PlaceTypedLines(VObj::CUnicodeStringView text, std::span<CRecognizedChar> chars, const VObj::CRect& room) {
    int32_t top = room.top;
    for (std::size_t from = 0; from < text.size();) {
        const std::size_t end = std::min(text.find_first_of(u"\n\u2028", from), text.size());
        const auto line = chars.subspan(from, end - from);
        const auto below = chars.subspan(end);
        const auto next = std::ranges::find_if(below, IsPlaced);
        const int32_t bottom = next != below.end() ? next->rect.top : room.bottom;
        int32_t lineBottom = top;
        for (const CRecognizedChar& character : line) {
            lineBottom = std::max(lineBottom, character.rect.bottom);
        }
        PlaceTypedChars(text.substr(from, end - from), line,
                        top < bottom ? VObj::CRect{room.left, top, room.right, bottom} : room);
        top = lineBottom;
        from = end + 1;
    }
}

/// Up to where a word goes, or what stands between two. One that a hyphen has broken is whole, with the line's end
/// inside; Chinese and Japanese characters stand by themselves.
inline int32_t FindPieceEnd(VObj::CUnicodeStringView text, int32_t from) {
    constexpr VObj::CUnicodeStringView hyphens = u"-\u00AC\u00AD";
    const auto isBlank = [&](std::size_t i) {
        return IsBlank(text[i]) || (IsLineEnd(text[i]) && (i == 0 || hyphens.find(text[i - 1]) == hyphens.npos));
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

/// Characters that somebody has typed get places between their neighbours, within the room of the whole text.
inline CPlacedText PlaceText(const CParagraph& paragraph, const VObj::CRect& room) {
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
    PlaceTypedLines(paragraph.text, placed.chars, room);
    return placed;
}

/// The text without the words that have a hidden character, each with one blank beside it. Lines stay lines.
inline CPlacedText RemoveHidden(const CPlacedText& source, const std::function<bool(const VObj::CRect&)>& isHidden) {
    CPlacedText visible;
    visible.paragraph.format = source.paragraph.format;
    const VObj::CUnicodeString& text = source.paragraph.text;
    for (int32_t from = 0, to = 0; from < source.paragraph.GetLength(); from = to) {
        to = FindPieceEnd(text, from);
        if (std::none_of(source.chars.begin() + from, source.chars.begin() + to,
                         [&](const CRecognizedChar& character) { return isHidden(character.rect); })) {
            visible.Append(source, from, to);
            continue;
        }
        for (int32_t i = from; i < to; ++i) {
            if (IsLineEnd(text[static_cast<std::size_t>(i)])) {
                visible.Append(source, i, i + 1);
            }
        }
        if (to < source.paragraph.GetLength() && text[static_cast<std::size_t>(to)] == u' ') {
            ++to;
        } else if (visible.paragraph.text.ends_with(u' ')) {
            visible.paragraph = visible.paragraph.Part(0, visible.paragraph.GetLength() - 1);
            visible.chars.pop_back();
        }
    }
    return visible;
}

/// Whether one can't read a letter where these places are painted over: half of it or more. Only its middle counts,
/// since those of files are as high and as wide as their font allows.
inline bool IsPaintedOver(const VObj::CRect& letter, const Image::IRegion& places) {
    const int32_t width = (letter.right - letter.left) / 5;
    const int32_t height = (letter.bottom - letter.top) / 5;
    const VObj::CRect middle{letter.left + width, letter.top + height, letter.right - width, letter.bottom - height};
    const int64_t area = (int64_t{middle.right} - middle.left) * (int64_t{middle.bottom} - middle.top);
    return !letter.IsEmpty() && 2 * places.GetCommonArea(middle) >= area;
}

}  // namespace TextLayout
