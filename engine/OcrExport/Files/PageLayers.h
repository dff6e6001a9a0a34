#pragma once

#include "OcrExport/Files/LetterColors.h"

/// A page's picture in layers, as PDF and DjVu files keep it: the letters sharp and without a loss, each group of them
/// in its colour, over a ground that is blurred and small. A colour scan takes a twentieth of the space, and its text
/// stays as legible as it was.
namespace OcrExport {

struct CPageLayers {
    /// Empty for a page that is white, or of one colour.
    CPackedPicture ground;
    Kavari::CBlockColor groundColor = Kavari::WhiteColor;
    VObj::CArray<CLetters> letters;
};

struct CLayerRules {
    /// How many pixels become one of the ground, in each direction.
    int32_t groundScale = 3;
    int32_t quality = 40;
    /// Otherwise the ground has one colour: this one or, without one, its most frequent.
    bool keepsGround = true;
    VObj::COptional<Kavari::CBlockColor> groundColor;
    /// All letters have this colour; otherwise there are 16 at most.
    VObj::COptional<Kavari::CBlockColor> textColor;
};

/// Only what stands in texts and tables becomes letters; pictures stay in the ground. The picture is the page's, in
/// grey or colours, or what was made of it; one in black and white is all letters. `ink` tells which pixels are letters
/// where there are some; without it the picture does.
CPageLayers MakeLayers(const CPage& page, const PIX* picture, const CLayerRules& rules, const PIX* ink = nullptr);

}  // namespace OcrExport
