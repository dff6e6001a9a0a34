#include "Recognition/PageSides.h"

#include "Recognition/Texts/ReadText.h"

#include <algorithm>

namespace Recognition {

/// The same on a page whose rows are columns.
static VObj::CRect Transposed(const VObj::CRect& rect) {
    return {rect.top, rect.left, rect.bottom, rect.right};
}

static VObj::CArray<VObj::CRect> Transposed(VObj::CArray<VObj::CRect> rects) {
    std::ranges::transform(rects, rects.begin(), [](const VObj::CRect& rect) { return Transposed(rect); });
    return rects;
}

CPageSides::CPageSides(const CStraightPage& lyingPage, Ocr::IRecognizerSession& recognizerSession)
    : page(lyingPage), session(recognizerSession), letters(FindShapes(page.pix.binary.get())) {
    std::erase_if(letters, [&](const VObj::CRect& shape) {
        const int32_t size = std::max(Width(shape), Height(shape));
        return size < LeastLetterHeight(page.resolution) || size > page.resolution / 2;
    });
    levelLetters = CountInWords(letters);
    uprightLetters = CountInWords(Transposed(letters));
}

/// Without rules of dashes and the like. Only their beginnings, which are read in a part of the time.
VObj::CArray<VObj::CRect> CPageSides::FindLongestLines(bool areLevel) const {
    constexpr std::size_t most = 6;
    constexpr int32_t enoughOfLine = 25;  // by its height
    VObj::CArray<VObj::CRect> shapes = areLevel ? letters : Transposed(letters);
    std::erase_if(shapes, [&](const VObj::CRect& shape) { return Height(shape) < LeastLetterHeight(page.resolution); });
    VObj::CArray<CShapeRow> rows = FindRows(std::move(shapes));
    std::ranges::stable_sort(rows, std::ranges::greater(), &CShapeRow::count);
    rows.resize(std::min(rows.size(), most));
    VObj::CArray<VObj::CRect> lines;
    for (const CShapeRow& row : rows) {
        VObj::CRect line = Widened(row.rect, Height(row.rect) / 4, Height(row.rect) / 4);
        line.right = std::min(line.right, line.left + enoughOfLine * Height(row.rect));
        lines.push_back(areLevel ? line : Transposed(line));
    }
    return lines;
}

/// Whether more than signs and short numbers were read, which look like others from the other side.
static bool HasWords(const TextLayout::CRecognizedText& text) {
    constexpr std::ptrdiff_t shortest = 5;
    const std::ptrdiff_t letters = std::ranges::count_if(text.text, IsLetterOrDigit);
    const std::ptrdiff_t blanks = std::ranges::count(text.text, u' ');
    return letters >= shortest && letters * 2 > std::ssize(text.text) - blanks;
}

double CPageSides::Rate(const VObj::CArray<VObj::CRect>& lines, int32_t quarters, uint32_t paramsId) const {
    constexpr int32_t enoughToTell = 3;
    double sum = 0;
    int32_t count = 0;
    for (const VObj::CRect& line : lines) {
        const CPix turned = Checked(pixRotateOrth(Cut(page.pix.normalized.get(), line).get(), quarters));
        const auto text = session.Read({Image::GetPixels(turned.get()), page.resolution, -1}, {BoundsOf(turned.get())},
                                       paramsId, false, {});
        if (text && HasWords(*text)) {
            sum += RateUpright(*text);
            if (++count == enoughToTell) {
                break;
            }
        }
    }
    return sum / std::max(count, 1);
}

VObj::COptional<int32_t> CPageSides::FindQuarters(const VObj::CArray<Kavari::CRecognitionLanguage>& languages) const {
    constexpr int32_t fewest = 15;
    if (std::max(levelLetters, uprightLetters) < fewest) {
        return std::nullopt;
    }
    Recognizer::CRecognizerParams plain;
    plain.languages = languages;
    const uint32_t id = session.GetParamsId(plain);
    VObj::COptional<int32_t> found;
    double best = 0;
    // Few pages lie otherwise than they are to be read. Charts have upright labels that are read as well as level
    // lines.
    constexpr double surerThanAsItStands = 7;
    constexpr double surerThanLevel = 10;
    for (const bool areLevel : {true, false}) {
        const int32_t own = areLevel ? levelLetters : uprightLetters;
        const int32_t others = areLevel ? uprightLetters : levelLetters;
        if (own * 3 < others * 2) {
            continue;
        }
        const VObj::CArray<VObj::CRect> lines = FindLongestLines(areLevel);
        for (const int32_t quarters : {areLevel ? 0 : 1, areLevel ? 2 : 3}) {
            const double rate = Rate(lines, quarters, id);
            const double least = !found                       ? 0
                                 : *found % 2 != quarters % 2 ? surerThanLevel
                                 : *found == 0                ? surerThanAsItStands
                                                              : 0;
            if (rate > best + least) {
                best = rate;
                found = quarters;
            }
        }
    }
    return found;
}

}  // namespace Recognition
