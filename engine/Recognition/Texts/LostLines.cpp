#include "Recognition/Texts/LostLines.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/ReadWord.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <ranges>

namespace Recognition {

/// Where two lines meet that the engine has taken for one, of which it then reads hardly more than the letters of one:
/// where the fewest letters cross. Nothing if it has read most letters, or if there are no two lines.
static VObj::COptional<int32_t> FindMeetingLines(const TextLayout::CRecognizedText& text,
                                                 const TextLayout::CRecognizedLine& line,
                                                 const VObj::CArray<VObj::CRect>& letters) {
    constexpr std::ptrdiff_t fewest = 10;
    VObj::CArray<VObj::CRect> own;
    std::ranges::copy_if(letters, std::back_inserter(own), [&](const VObj::CRect& letter) {
        const auto hasLetter = [&](const TextLayout::CRecognizedLine& each) { return CoversMost(each.rect, letter); };
        return hasLetter(line) && std::ranges::count_if(text.lines, hasLetter) == 1;  // lines that slope share some
    });
    const auto readCount = std::count_if(text.text.begin() + line.begin, text.text.begin() + line.end,
                                         [](char16_t letter) { return letter > u' '; });
    if (std::ssize(own) < 2 * fewest || std::ssize(own) * 2 < readCount * 3) {
        return std::nullopt;
    }
    const auto countCrossing = [&](int32_t y) {
        return std::ranges::count_if(own, [=](const VObj::CRect& each) { return each.top < y && each.bottom > y; });
    };
    const int32_t quarter = Height(line.rect) / 4;
    const auto heights = std::views::iota(line.rect.top + quarter, line.rect.bottom - quarter + 1);
    const int32_t cut = *std::ranges::min_element(heights, {}, countCrossing);
    VObj::CArray<VObj::CRect> above;
    VObj::CArray<VObj::CRect> below;
    std::ranges::copy_if(own, std::back_inserter(above), [=](const VObj::CRect& each) { return each.bottom <= cut; });
    std::ranges::copy_if(own, std::back_inserter(below), [=](const VObj::CRect& each) { return each.top >= cut; });
    if (std::min(std::ssize(above), std::ssize(below)) < fewest || countCrossing(cut) * 8 > std::ssize(own)) {
        return std::nullopt;
    }
    // One line that slopes has its beginning below its end.
    const int32_t common =
        std::min(FrameOf(above).right, FrameOf(below).right) - std::max(FrameOf(above).left, FrameOf(below).left);
    const bool areLines = common * 3 > Width(line.rect) * 2;
    return areLines ? VObj::COptional<int32_t>(cut) : std::nullopt;
}

VObj::CArray<int32_t> DivideAtLostLines(PIX* ink, const TextLayout::CRecognizedText& text, int32_t resolution) {
    constexpr int32_t fewestLetters = 4;
    VObj::CArray<VObj::CRect> lines;
    std::ranges::transform(text.lines, std::back_inserter(lines), &TextLayout::CRecognizedLine::rect);
    std::ranges::sort(lines, {}, &VObj::CRect::top);
    const int32_t height = pixGetHeight(ink);
    lines.push_back({0, height, 0, height});
    VObj::CArray<VObj::CRect> letters = FindShapes(ink);
    std::erase_if(letters, [=](const VObj::CRect& shape) {
        return Height(shape) < LeastLetterHeight(resolution) || Width(shape) >= 3 * Height(shape);
    });
    VObj::CArray<int32_t> cuts;
    int32_t above = 0;  // where the lines above end
    for (const VObj::CRect& line : lines) {
        int32_t count = 0;
        int32_t top = height;
        int32_t bottom = 0;
        for (const VObj::CRect& letter : letters) {
            if (letter.top >= above && letter.bottom <= line.top) {
                ++count;
                top = std::min(top, letter.top);
                bottom = std::max(bottom, letter.bottom);
            }
        }
        if (count >= fewestLetters && above > 0) {
            cuts.push_back((above + top) / 2);
        }
        if (count >= fewestLetters && line.top < height) {
            cuts.push_back((bottom + line.top) / 2);
        }
        above = std::max(above, line.bottom);
    }
    for (const TextLayout::CRecognizedLine& line : text.lines) {
        if (const VObj::COptional<int32_t> cut = FindMeetingLines(text, line, letters)) {
            cuts.push_back(*cut);
        }
    }
    std::ranges::sort(cuts);
    return cuts;
}

/// Whether all there is are three equal points that stand close beside each other.
static bool AreThreePoints(const VObj::CArray<VObj::CRect>& shapes, int32_t lineHeight) {
    constexpr std::size_t count = 3;
    constexpr int32_t least = 3;
    const int32_t size = Height(shapes.front());
    const auto isPoint = [&](const VObj::CRect& shape) {
        return std::abs(Height(shape) - size) * 3 <= size && std::abs(Width(shape) - size) * 3 <= size &&
               std::abs(shape.bottom - shapes.front().bottom) * 3 <= size;
    };
    if (shapes.size() != count || size < least || size * 4 > lineHeight || !std::ranges::all_of(shapes, isPoint)) {
        return false;
    }
    const int32_t step = shapes[1].left - shapes[0].left;
    return step < lineHeight && std::abs(shapes[2].left - shapes[1].left - step) * 4 <= step;
}

/// How high most lines are.
static int32_t GetUsualHeight(const TextLayout::CRecognizedText& text) {
    VObj::CArray<int32_t> heights;
    std::ranges::transform(text.lines, std::back_inserter(heights),
                           [](const TextLayout::CRecognizedLine& line) { return Height(line.rect); });
    return TextLayout::MedianOf(std::move(heights));
}

static bool IsInLine(const VObj::CRect& shape, const TextLayout::CRecognizedText& text) {
    return std::ranges::any_of(text.lines, [&](const TextLayout::CRecognizedLine& line) {
        return MiddleOf(shape).y >= line.rect.top && MiddleOf(shape).y < line.rect.bottom;
    });
}

static bool IsFlat(const VObj::CRect& shape) {
    return Width(shape) * 2 >= Height(shape) * 3;
}

VObj::CArray<VObj::CRect> FindLinesOfSigns(PIX* ink, const TextLayout::CRecognizedText& text) {
    constexpr std::size_t mostSigns = 3;
    const int32_t height = GetUsualHeight(text);
    VObj::CArray<VObj::CRect> shapes = FindShapes(ink);
    std::erase_if(shapes, [&](const VObj::CRect& shape) { return IsInLine(shape, text); });
    std::ranges::sort(shapes, {}, &VObj::CRect::top);
    VObj::CArray<VObj::CRect> found;
    for (auto first = shapes.begin(); first != shapes.end();) {
        VObj::CRect frame = *first;
        auto end = first + 1;
        for (; end != shapes.end() && end->top < frame.bottom; ++end) {
            frame = Joined(frame, *end);
        }
        VObj::CArray<VObj::CRect> line(first, end);
        std::ranges::sort(line, {}, &VObj::CRect::left);
        const auto isSign = [&](const VObj::CRect& shape) {
            return Height(shape) * 3 > 2 * height && Height(shape) * 2 < 3 * height && Width(shape) < height;
        };
        const bool hasSign = std::ranges::any_of(line, isSign);
        const bool areSigns = line.size() <= mostSigns && hasSign;
        const bool mayBeNumber = line.size() > 2 && hasSign && IsFlat(line.front()) && IsFlat(line.back());  // dashes
        if ((Width(frame) < 2 * height && (areSigns || AreThreePoints(line, height))) ||
            (Width(frame) < 5 * height && mayBeNumber)) {
            found.push_back(frame);
        }
        first = end;
    }
    return found;
}

/// In the order of their lines.
static void InsertLine(const TextLayout::CRecognizedText& line, TextLayout::CRecognizedText& text) {
    TextLayout::CRecognizedText whole;
    bool isAdded = false;
    for (const TextLayout::CRecognizedLine& each : text.lines) {
        if (!isAdded && each.rect.top > line.lines.front().rect.top) {
            AddText(line, whole);
            isAdded = true;
        }
        AddLine(text, each, whole);
    }
    if (!isAdded) {
        AddText(line, whole);
    }
    text = std::move(whole);
}

void AddLostLines(const TextLayout::CRecognizedText& whole, TextLayout::CRecognizedText& text) {
    for (const TextLayout::CRecognizedLine& line : whole.lines) {
        const auto meets = [&](const TextLayout::CRecognizedLine& other) {
            return !Common(line.rect, other.rect).IsEmpty();
        };
        TextLayout::CRecognizedText own;
        AddLine(whole, line, own);
        if (std::ranges::none_of(text.lines, meets) && GetConfidence(own) >= LegibleConfidence) {
            InsertLine(own, text);
        }
    }
}

static TextLayout::CRecognizedText MakeThreePoints(const VObj::CRect& place, const VObj::CUnicodeString& language) {
    TextLayout::CRecognizedText points;
    points.AddLine(place);
    points.AddWord(language);
    for (int32_t i = 0; i < 3; ++i) {
        points.AddChar(u".", {{place.left + Width(place) * i / 3, place.top, place.left + Width(place) * (i + 1) / 3,
                               place.bottom},
                              SeenConfidence,
                              false});
    }
    return points;
}

bool ReadLinesOfSigns(const VObj::CArray<VObj::CRect>& lines, const CReadAlone& read,
                      TextLayout::CRecognizedText& text) {
    constexpr VObj::CUnicodeStringView signs = u"{}[](),;";
    constexpr VObj::CUnicodeStringView signsOfNumber = u"-\u2013 0123456789";
    // Of a lone "}" the engine is hardly ever sure, but code has one for each "{".
    const int32_t sure = text.text.find(u'{') != text.text.npos ? 20 : 75;
    const int32_t usual = GetUsualHeight(text);  // before lines of points are there
    for (const VObj::CRect& line : lines) {
        if (text.words.empty() || IsInLine(line, text)) {
            continue;
        }
        if (Height(line) * 2 < usual) {
            InsertLine(MakeThreePoints(line, text.languages.front()), text);
            continue;
        }
        for (const int32_t scale : {2, 1}) {
            const VObj::COptional<CLoneReading> own = read(line, scale);
            if (!own) {
                return false;
            }
            if (own->confidence >= sure && own->text.lines.size() == 1 &&
                (own->text.text.find_first_not_of(signs) == own->text.text.npos ||
                 (IsFlat(own->text.chars.front().rect) &&
                  own->text.text.find_first_not_of(signsOfNumber) == own->text.text.npos))) {
                TextLayout::CRecognizedText found = own->text;
                MapRects(found, [=](const VObj::CRect& rect) { return Reduced(rect, scale); });
                InsertLine(found, text);
                break;
            }
        }
    }
    return true;
}

}  // namespace Recognition
