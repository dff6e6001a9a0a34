#pragma once

#include "Recognition/Page/Pix.h"

#include <Image/ICoordinatesConverter.h>

namespace Recognition {

/// The picture of a page in three forms. They have the same size and may have pixels in common with those of other
/// pages, so they are not to be painted on.
struct CPagePix {
    /// Dark letters on light paper, without what lay around the paper.
    CPix gray;
    /// Grey letters on pure white, for the recogniser.
    CPix normalized;
    CPix binary;
};

/// How the pixels of a picture became those of its page.
struct CPageScale {
    /// How many became one, each way: more than 1 where the picture is too large to be read.
    int32_t joined = 1;
    /// How many one became, each way: more than 1 where the letters are too small to be read.
    int32_t parts = 1;
};

struct CCleanPage {
    CPagePix pix;
    CPageScale scale;
    int32_t resolution = 0;
    /// Dark grounds whose light letters became dark ones on paper.
    VObj::CArray<VObj::CRect> invertedZones;
    /// Those that are photos.
    VObj::CArray<VObj::CRect> titledPhotos;
    /// Codes of small squares, be they read or not.
    VObj::CArray<VObj::CRect> codes;
    /// Dark grounds that were grains, which may have eaten into their letters.
    VObj::CArray<VObj::CRect> grainyGrounds;
    /// Whether the picture had no greys, so that pale print became dots.
    bool isBlackAndWhite = false;
    /// Whether the picture had light letters on dark ground.
    bool isInverted = false;
    /// Whether there is nothing like a letter.
    bool isEmpty = false;
};

/// Takes away what disturbs reading: uneven light, stains, letters that show through, inverted zones, specks. The
/// picture is grey. Around a digital page there is nothing: what is dark at its edge are pictures. A page whose letters
/// are less tall than is readable, as on screenshots, becomes twice as large.
CCleanPage CleanPage(const Image::CPixels& picture, int32_t resolution, bool isDigital, int32_t readable);

/// The grey picture of a sheet without the desk that it was photographed on. Null where it reaches a corner of the
/// picture, or letters stand around it: then it is a light box on a printed page.
CPix WithoutSurroundings(const Image::CPixels& gray, const Image::CQuad& sheet, int32_t resolution);

/// The other two forms of a grey page that was cleaned and then changed. The parts are those of its scale.
void Normalize(CPagePix& pix, int32_t resolution, int32_t parts, const VObj::CArray<VObj::CRect>& invertedZones);

/// The lightness of the paper: four fifths of the page are darker, or as light.
int32_t MeasurePaper(PIX* gray);

}  // namespace Recognition
