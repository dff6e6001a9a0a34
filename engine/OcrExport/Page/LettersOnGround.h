#pragma once

#include "OcrExport/Page/PageColors.h"
#include "Text/Colors.h"

/// How letters look on a ground that isn't theirs alone, but that of a cell, a box or a page.
namespace OcrExport {

/// Grounds that look alike get one colour.
class CSharedColors {
public:
    Kavari::CBlockColor Share(Kavari::CBlockColor color) {
        constexpr int32_t tolerated = 12;
        const auto same = std::ranges::find_if(
            known, [&](Kavari::CBlockColor other) { return TextLayout::GetDistance(other, color) <= tolerated; });
        return same != known.end() ? *same : known.emplace_back(color);
    }

private:
    VObj::CArray<Kavari::CBlockColor> known;
};

/// A colour is another one from this distance on.
inline constexpr int32_t OtherColor = 64;

/// Whether letters have another ground than the place that they stand on. What is dark without a colour counts as
/// black.
bool IsOtherGround(Kavari::CBlockColor ofLetters, Kavari::CBlockColor ground);

/// Letters keep only a ground that is another one, or marks doubts. Those without a colour become white or black where
/// programs would choose the other one.
void PutOnGround(const CPageColors& colors, Kavari::CBlockColor ground, Kavari::CBlockColor ofDoubts, CBlock& text);

/// Letters on a drawing of several colours keep only a ground that marks doubts.
void PutOnDrawing(Kavari::CBlockColor ofDoubts, CBlock& text);

/// Gives a cell the ground that all its letters have, which then have none of their own.
void TakeGround(CTableCell& cell, Kavari::CBlockColor ofLetters);

}  // namespace OcrExport
