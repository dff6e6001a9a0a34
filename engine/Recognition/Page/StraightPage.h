#pragma once

#include "Recognition/Page/CleanPage.h"
#include "Recognition/Page/LetterBoxes.h"

namespace Recognition {

/// Where a page that was turned and straightened lies on its picture.
class CPlacement {
public:
    CPlacement() = default;
    /// Quarters are counted clockwise, the angle after them is in radians. The size is that of the scaled picture.
    CPlacement(VObj::CSize pictureSize, int32_t turnedQuarters, double turnedAngle, VObj::CSize straightSize,
               CPageScale pictureScale = {});
    /// That of the page when it is only turned.
    CPlacement Turned(int32_t otherQuarters) const { return {picture, otherQuarters, 0, {}, scale}; }

    int32_t GetQuarters() const { return quarters; }
    /// The smallest rectangle on the picture that holds the one on the page; for a table, whose lines are level there,
    /// too, one of the same size.
    VObj::CRect ToPicture(const VObj::CRect& rect, bool isTable = false) const;
    /// Whether a rectangle on the page lies wholly at the edge of the picture, which is as wide as given.
    bool IsAtEdge(const VObj::CRect& rect, int32_t width) const;
    /// Whether it reaches the edge of the picture, or nearly does.
    bool ReachesEdge(const VObj::CRect& rect) const;
    /// The reverse of `ToPicture`. A rectangle that it gave becomes what it was, up to a pixel of the picture.
    VObj::CRect FromPicture(const VObj::CRect& rect) const;
    /// The reverse for a cell.
    VObj::CRect FromPicture(const VObj::CRect& cell, const VObj::CRect& table) const;

private:
    VObj::CSize picture;
    int32_t quarters = 0;
    double angle = 0;
    VObj::CSize straight;
    CPageScale scale;

    VObj::CSize GetUprightSize() const;
    VObj::CRect ToScaledPicture(const VObj::CRect& rect, bool isTable) const;
    VObj::CRect ToUpright(const VObj::CRect& rect) const;
};

struct CStraightPage {
    CPagePix pix;
    int32_t resolution = 0;
    CPlacement placement;
    /// Dark grounds whose light letters became dark ones on paper.
    VObj::CArray<VObj::CRect> invertedZones = {};
    /// Those that are photos.
    VObj::CArray<VObj::CRect> titledPhotos = {};
    /// Codes of small squares, be they read or not.
    VObj::CArray<VObj::CRect> codes = {};
    /// Dark grounds that were grains, which may have eaten into their letters.
    VObj::CArray<VObj::CRect> grainyGrounds = {};
    /// Their lines are dashed, and gone at their sides.
    VObj::CArray<VObj::CRect> dashedBoxes = {};
    /// Where there was something beside all texts, such as punched holes.
    VObj::CArray<VObj::CRect> scraps = {};
    /// Lines through words. They are gone between letters.
    VObj::CArray<VObj::CRect> strikes = {};
    /// Their lines are gone.
    VObj::CArray<CLetterBoxes> letterBoxes = {};
    /// Whether the picture had no greys, so that pale print became dots.
    bool isBlackAndWhite = false;
};

/// Makes the lines of a picture level, as its ink tells. Answers by which angle it was turned, in radians.
double MakeLevel(CPix& gray, PIX* ink);

/// How many quarters clockwise set the page upright, told by its letters, which must be Latin or Greek. Nothing when
/// there are too few of them, or they lie on curved lines.
VObj::COptional<int32_t> FindQuarters(const CCleanPage& page);

/// Sets a page upright and makes its lines level. The page is left with its black-and-white form alone.
CStraightPage StraightenPage(CCleanPage& page, int32_t quarters);

}  // namespace Recognition
