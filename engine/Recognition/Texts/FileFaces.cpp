#include "Recognition/Texts/FileFaces.h"

#include "FontSupport/FontFaces.h"
#include "Recognition/Page/Shapes.h"

#include <map>

namespace Recognition {

namespace {

using TextLayout::EFace;
using TextLayout::MedianOf;

/// Of letters that are narrow in most faces, of such that are wide, and of low ones.
constexpr std::u32string_view Narrow = U"il";
constexpr std::u32string_view Wide = U"mwM";
constexpr std::u32string_view Low = U"acemnorsuvwxz";

/// What the letters of a font look like, in pixels.
struct CFontLook {
    /// How much room they take in their line.
    VObj::CArray<int32_t> narrowRooms;
    VObj::CArray<int32_t> wideRooms;
    /// How wide the ink is of each of the narrow ones.
    std::map<char32_t, VObj::CArray<int32_t>> strokes;
    VObj::CArray<int32_t> heights;

    void Add(char32_t letter, const VObj::CRect& place, PIX* binary);
    /// What too few letters don't tell is `Serif`.
    EFace FindFace(bool isBold) const;
};

void CFontLook::Add(char32_t letter, const VObj::CRect& place, PIX* binary) {
    constexpr std::size_t enough = 40;
    const bool isNarrow = Narrow.find(letter) != Narrow.npos && narrowRooms.size() < enough;
    const bool isLow = Low.find(letter) != Low.npos && heights.size() < enough;
    const VObj::CRect ink = isNarrow || isLow ? FindInked(binary, place) : VObj::CRect();
    if (isNarrow && Width(ink) > 0) {
        narrowRooms.push_back(Width(place));
        strokes[letter].push_back(Width(ink));
    }
    if (isLow && Height(ink) > 0 && ink.top > place.top) {  // else a rule runs there
        heights.push_back(Height(ink));
    }
    if (Wide.find(letter) != Wide.npos && wideRooms.size() < enough) {
        wideRooms.push_back(Width(place));
    }
}

/// Letters that all take the same room are those of a typewriter. Else "i" and "l" are as wide as their serifs, or as
/// their strokes; one of them may have a bent foot. Some serifs are hardly wider than strokes are in bold letters.
EFace CFontLook::FindFace(bool isBold) const {
    constexpr std::size_t fewest = 8;
    if (narrowRooms.size() > 1 && !wideRooms.empty() && 10 * MedianOf(narrowRooms) > 9 * MedianOf(wideRooms)) {
        return EFace::Monospaced;
    }
    if (narrowRooms.size() < fewest) {
        return EFace::Serif;
    }
    int32_t width = INT32_MAX;
    for (const auto& [letter, widths] : strokes) {
        width = std::min(width, MedianOf(widths));
    }
    return width < (isBold ? 0.38 : 0.32) * MedianOf(heights) ? EFace::Sans : EFace::Serif;
}

}  // namespace

void NameFontsByLook(AuxInfo::IPdfTextContent& layer, const VObj::CArray<VObj::CRect>& places, PIX* binary) {
    const AuxInfo::CPdfText& text = layer.GetText();
    VObj::CArray<CFontLook> looks(text.fonts.size());
    for (std::size_t i = 0; i < text.letters.size(); ++i) {
        const int32_t middle = MiddleOf(places[i]).x;
        if (i > 0 && places[i - 1].left < middle && middle < places[i - 1].right) {
            continue;  // those of a text that runs upwards are all as wide as its line is high
        }
        looks[static_cast<std::size_t>(text.letters[i].font)].Add(text.letters[i].code, places[i], binary);
    }
    for (std::size_t i = 0; i < looks.size(); ++i) {
        const AuxInfo::CPdfFont& font = text.fonts[i];  // another one of its family may have named it by now
        const bool isTold =                             // by its name, or else by letters that don't lean
            font.name.empty() || font.isItalic || Fonts::FindFaceOf(font.name) != EFace::Serif ||
            Fonts::IsKnownForSerifs(font.name) || Fonts::IsScript(font.name);
        const EFace face = isTold ? EFace::Serif : looks[i].FindFace(font.isBold);
        if (face != EFace::Serif) {
            layer.SetFace(i, face);
        }
    }
}

}  // namespace Recognition
