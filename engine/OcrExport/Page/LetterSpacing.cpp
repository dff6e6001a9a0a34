#include "OcrExport/Page/LetterSpacing.h"

#include "FontSupport/FontFaces.h"

#include <TextLayout/Letters.h>

#include <cmath>
#include <map>
#include <numeric>

namespace OcrExport {

namespace {

using TextLayout::CPlacedText;

/// How far letters stand apart without any spacing, and from where on there is some; in parts of their size.
struct CUsualRoom {
    double room = 0;
    double least = 0;
};

/// Files tell the whole room of each letter, scans only its ink.
constexpr CUsualRoom OfFiles{0, 0.03};
constexpr CUsualRoom OfInk{0.09, 0.18};

/// A size, and whether letters are bold: a title may have its text behind it.
using CLook = std::pair<int32_t, bool>;

/// Between the letters of words, by their looks; in twentieths of a point.
std::map<CLook, VObj::CArray<double>> FindRooms(const CPlacedText& text, bool hasFileFonts, int32_t resolution) {
    const int32_t rounded = hasFileFonts ? 1 : 0;  // places of files are a point wider
    // On scans narrow letters, marks and figures may have as much room beside them.
    const auto isCounted = [=](char16_t unit) {
        return hasFileFonts ? !TextLayout::IsBlank(unit) && !TextLayout::IsLineEnd(unit) : TextLayout::IsCapital(unit);
    };
    std::map<CLook, VObj::CArray<double>> rooms;
    for (const auto& run : text.paragraph.params.GetRuns()) {
        for (auto i = static_cast<std::size_t>(std::max(run.begin, 1)); i < static_cast<std::size_t>(run.end); ++i) {
            const VObj::CRect& last = text.chars[i - 1].rect;
            const VObj::CRect& next = text.chars[i].rect;
            if (!last.IsEmpty() && !next.IsEmpty() && isCounted(text.paragraph.text[i - 1]) &&
                isCounted(text.paragraph.text[i])) {
                rooms[{run.value.size, run.value.isBold}].push_back((next.left - last.right + rounded) * 1440.0 /
                                                                    resolution);
            }
        }
    }
    return rooms;
}

/// That of most letters: pairs as "AV" and "rt" stand nearer or further apart. Scans have few points between two
/// letters, so their median would be too coarse.
double GetUsual(VObj::CArray<double>& rooms) {
    std::ranges::sort(rooms);
    const std::ptrdiff_t quarter = std::ssize(rooms) / 4;
    return std::accumulate(rooms.begin() + quarter, rooms.end() - quarter, 0.0) /
           static_cast<double>(std::ssize(rooms) - 2 * quarter);
}

}  // namespace

void SpaceLetters(CPlacedText& text, bool hasFileFonts, int32_t resolution) {
    constexpr std::size_t enough = 3;
    const CUsualRoom& usual = hasFileFonts ? OfFiles : OfInk;
    std::map<CLook, int32_t> spacings;
    for (auto& [look, rooms] : FindRooms(text, hasFileFonts, resolution)) {
        const int32_t size = look.first;
        const double room = rooms.size() >= enough ? GetUsual(rooms) : 0;
        if (room > usual.least * size) {
            spacings[look] = static_cast<int32_t>(std::lround(room - usual.room * size));
        }
    }
    if (spacings.empty()) {
        return;
    }
    TextLayout::TRuns<TextLayout::CCharParams> params;
    for (const auto& run : text.paragraph.params.GetRuns()) {
        TextLayout::CCharParams looks = run.value;
        const auto found = spacings.find({looks.size, looks.isBold});
        const bool isTyped = Fonts::FindFaceOf(looks.fontName) == TextLayout::EFace::Monospaced;
        if (found != spacings.end() && !isTyped && !looks.byHand.Has(TextLayout::ECharParam::Spacing)) {
            looks.spacing = found->second;
        }
        params.Append(run.end - run.begin, looks);
    }
    text.paragraph.params = std::move(params);
}

}  // namespace OcrExport
