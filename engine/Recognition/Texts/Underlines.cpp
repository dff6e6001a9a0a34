#include "Recognition/Texts/Underlines.h"

#include "Text/LineLooks.h"

#include <algorithm>
#include <numeric>

namespace Recognition {

namespace {

using TextLayout::CRecognizedLine;
using TextLayout::CRecognizedText;
using TextLayout::CRecognizedWord;

/// A word on the straight page.
struct CUnderlinedWord {
    CRecognizedWord* word = nullptr;
    /// Where its letters and digits stand: a comma behind them is rarely underlined. All of it for "$" or "&".
    VObj::CRect rect;
    VObj::CRect rectWithMarks;
    int32_t letterCount = 0;
};

/// A level line on the page.
struct CStroke {
    int32_t left = 0;
    int32_t right = 0;
    int32_t bottom = 0;
    /// Of all its points, since it may be a little askew.
    int32_t highest = 0;
    int32_t lowest = 0;
    /// How long its parts are between gaps, on average of all its points.
    double solid = 0;
    /// How much of it touches nothing above and below.
    double free = 0;
};

/// Finds the thin level lines right below the letters of one line of text.
class CStrokeFinder {
public:
    /// Lines begin between the top and the bottom.
    CStrokeFinder(PIX* binary, int32_t letterSize, int32_t top, int32_t bottom)
        : pix(binary),
          width(pixGetWidth(binary)),
          height(pixGetHeight(binary)),
          size(letterSize),
          first(std::max(top, 0)),
          last(std::min(bottom, height - 1)) {}

    /// Also the feet of letters, which may stand above the line that is looked for.
    VObj::CArray<CStroke> Find(int32_t left, int32_t right) const {
        const int32_t near = std::max(size / 24, 1);
        VObj::CArray<CStroke> found;
        for (int32_t x = std::max(left, 0); x < std::min(right, width); ++x) {
            for (int32_t y = first; y <= last; ++y) {
                const auto isKnown = [&](const CStroke& stroke) {
                    return x < stroke.right && y >= stroke.highest - near && y <= stroke.lowest + near;
                };
                if (IsBlack(x, y) && IsThin(x, y) && std::ranges::none_of(found, isKnown)) {
                    found.push_back(Follow(x, y));
                }
            }
        }
        return found;
    }

    /// Whether something upright begins at the end of a line, as at the corner of a frame: no letter is that tall.
    bool IsCorner(int32_t x, int32_t y) const {
        const int32_t reach = std::max(size / 16, 2);
        for (int32_t at = x - reach; at <= x + reach; ++at) {
            int32_t top = y;
            while (IsBlack(at, top)) {
                --top;
            }
            int32_t bottom = y;
            while (IsBlack(at, bottom)) {
                ++bottom;
            }
            if (std::max(y - top, bottom - y) > size * 11 / 10) {
                return true;
            }
        }
        return false;
    }

private:
    PIX* pix;
    int32_t width;
    int32_t height;
    int32_t size;
    int32_t first;
    int32_t last;

    bool IsBlack(int32_t x, int32_t y) const {
        return x >= 0 && y >= 0 && x < width && y < height && GET_DATA_BIT(GetRow(pix, y), x) != 0;
    }
    /// Whether what is black there is as thin as a line.
    bool IsThin(int32_t x, int32_t y) const {
        const int32_t thickest = std::max(size / 7, 3);
        int32_t top = y;
        int32_t bottom = y + 1;
        while (bottom - top <= thickest && IsBlack(x, top - 1)) {
            --top;
        }
        while (bottom - top <= thickest && IsBlack(x, bottom)) {
            ++bottom;
        }
        return bottom - top <= thickest;
    }
    /// The next point of a line that may be a little askew; -1 without one.
    int32_t Step(int32_t x, int32_t y) const {
        return IsBlack(x, y) ? y : IsBlack(x, y + 1) ? y + 1 : IsBlack(x, y - 1) ? y - 1 : -1;
    }
    /// Many programs leave gaps where letters reach below the line. Behind one there may be the edge of a cell, too.
    CStroke Follow(int32_t x, int32_t y) const {
        const int32_t widestGap = size / 4;
        CStroke stroke{x, x, y, y, y};
        while (Step(stroke.left - 1, y) >= 0) {
            --stroke.left;
        }
        double squares = 0;
        int32_t black = 0;
        int32_t thin = 0;
        int32_t run = 0;
        for (int32_t at = stroke.left; at < width && at - stroke.right <= widestGap; ++at) {
            const int32_t next = Step(at, y);
            if (next < 0) {
                squares += double(run) * run;
                run = 0;
                continue;
            }
            if (run == 0 && at > stroke.right && IsCorner(at, next)) {
                break;
            }
            ++run;
            ++black;
            stroke.right = at + 1;
            if (IsThin(at, next)) {
                ++thin;
                y = next;
                stroke.highest = std::min(stroke.highest, y);
                stroke.lowest = std::max(stroke.lowest, y);
            }
        }
        squares += double(run) * run;
        stroke.bottom = y;
        stroke.solid = squares / std::max(black, 1);
        stroke.free = double(thin) / std::max(stroke.right - stroke.left, 1);
        return stroke;
    }
};

VObj::CArray<CUnderlinedWord> FindWords(const CRecognizedText& placed, const CRecognizedLine& line,
                                        CRecognizedText& text) {
    VObj::CArray<CUnderlinedWord> words;
    const auto first = std::ranges::upper_bound(text.words, line.begin, {}, &CRecognizedWord::end);
    for (auto word = first; word != text.words.end() && word->begin < line.end; ++word) {
        CUnderlinedWord found{&*word, {}, {}, 0};
        for (int32_t at = std::max(found.word->begin, line.begin); at < std::min(found.word->end, line.end); ++at) {
            const VObj::CRect& rect = placed.chars[static_cast<std::size_t>(at)].rect;
            const auto add = [&](VObj::CRect& whole) { whole = whole.IsEmpty() ? rect : Joined(whole, rect); };
            if (!rect.IsEmpty()) {
                add(found.rectWithMarks);
            }
            if (!rect.IsEmpty() && !TextLayout::IsMark(text.text[static_cast<std::size_t>(at)])) {
                ++found.letterCount;
                add(found.rect);
            }
        }
        found.rect = found.rect.IsEmpty() ? found.rectWithMarks : found.rect;
        if (!found.rect.IsEmpty()) {
            words.push_back(found);
        }
    }
    return words;
}

/// A line that is wider than its words belongs to a table, a letterhead or a place to fill in.
void MarkWords(const CStroke& stroke, int32_t size, const VObj::CArray<CUnderlinedWord>& words,
               bool TextLayout::CWordLook::*hasLine) {
    const int32_t tolerance = size * 3 / 5;
    VObj::CArray<CUnderlinedWord> above;
    std::ranges::copy_if(words, std::back_inserter(above), [&](const CUnderlinedWord& word) {
        const int32_t common = std::min(word.rect.right, stroke.right) - std::max(word.rect.left, stroke.left);
        return common * 3 > Width(word.rect) * 2;
    });
    const auto letterCount = [](int32_t count, const CUnderlinedWord& word) { return count + word.letterCount; };
    const bool isOneLetter = std::accumulate(above.begin(), above.end(), 0, letterCount) < 2;  // the foot of "g"
    if (above.empty() || isOneLetter) {
        return;
    }
    const CUnderlinedWord& first = above.front();
    const CUnderlinedWord& last = above.back();
    if (stroke.left >= first.rectWithMarks.left - tolerance && stroke.left <= first.rect.left + tolerance &&
        stroke.right >= last.rect.right - tolerance && stroke.right <= last.rectWithMarks.right + tolerance) {
        for (CRecognizedWord* word = first.word; word <= last.word; ++word) {  // with the dashes between them
            word->look.*hasLine = true;
        }
    }
}

/// On a scan the lines through words are known: other things join its letters, too, as smears do those of a short word.
void FindStruckOut(const CStraightPage& page, bool isFromFile, int32_t size, int32_t baseline,
                   VObj::CArray<CUnderlinedWord> words) {
    const int32_t top = baseline - size / 2;
    const int32_t bottom = baseline - size / 6;
    // The line below the raised mark of a note is as high.
    std::erase_if(words, [=](const CUnderlinedWord& word) { return word.rect.bottom <= bottom; });
    if (words.empty()) {
        return;
    }
    VObj::CArray<CStroke> strokes;
    if (isFromFile) {
        const CStrokeFinder finder(page.pix.binary.get(), size, top, bottom);
        strokes = finder.Find(words.front().rect.left - size, words.back().rect.right + size);
        std::erase_if(strokes,
                      [](const CStroke& stroke) { return stroke.solid <= 0.9 * (stroke.right - stroke.left); });
    }
    for (const VObj::CRect& strike : page.strikes) {
        const bool isSure =
            Width(strike) > 4 * size ||
            std::ranges::count_if(words, [&](const CUnderlinedWord& word) {
                return CoversMost({strike.left, word.rect.top, strike.right, word.rect.bottom}, word.rect);
            }) > 1;
        if (isSure && strike.bottom > top && strike.top < bottom) {
            strokes.push_back({.left = strike.left, .right = strike.right});
        }
    }
    for (const CStroke& stroke : strokes) {
        if (stroke.right - stroke.left > 2 * size) {
            MarkWords(stroke, size, words, &TextLayout::CWordLook::isStruckOut);
        }
    }
}

}  // namespace

void FindUnderlines(const CStraightPage& page, bool isFromFile, CRecognizedText& text) {
    if (TextLayout::IsMostlyRightToLeft(text.text)) {  // whose letters are joined by such lines
        return;
    }
    CRecognizedText placed = text;
    for (TextLayout::CRecognizedChar& character : placed.chars) {
        character.rect = character.rect.IsEmpty() ? character.rect : page.placement.FromPicture(character.rect);
    }
    for (const CRecognizedLine& line : placed.lines) {
        const VObj::CArray<CUnderlinedWord> words = FindWords(placed, line, text);
        TextLayout::CLook look;
        look.Add(placed, line.begin, line.end);
        const double tall = look.GetHeights().GetTall();
        const auto size = static_cast<int32_t>(isFromFile ? tall * 0.88 : tall * 1.4);
        if (words.empty() || size < 8) {
            continue;
        }
        const int32_t baseline = look.GetBaseline() - (isFromFile ? size / 4 : 0);
        const int32_t lowest =
            isFromFile ? look.GetBaseline() + size / 8 : baseline + size / 4;  // rules are further below
        // The letters of many fonts reach less far down than files say, so that lines seem to stand higher.
        const int32_t highest = isFromFile ? baseline - size / 16 : baseline + size / 24;
        const CStrokeFinder finder(page.pix.binary.get(), size, highest, lowest);
        for (const CStroke& stroke : finder.Find(words.front().rect.left - size, words.back().rect.right + size)) {
            const int32_t length = stroke.right - stroke.left;
            if (length * 2 > size && stroke.solid > std::min(0.9 * size, 0.9 * length) && stroke.free > 0.5 &&
                !finder.IsCorner(stroke.left, stroke.bottom) && !finder.IsCorner(stroke.right - 1, stroke.bottom)) {
                MarkWords(stroke, size, words, &TextLayout::CWordLook::isUnderlined);
            }
        }
        FindStruckOut(page, isFromFile, size, baseline, words);
    }
}

}  // namespace Recognition
