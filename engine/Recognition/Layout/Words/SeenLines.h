#pragma once

#include "Recognition/Page/Pix.h"

/// The letters of a scan before it is read, put together into lines, which tell how large they are.
namespace Recognition {

struct CSeenLine {
    /// From left to right; there is at least one.
    VObj::CArray<VObj::CRect> letters;
    double size = 0;
    int32_t baseline = 0;
    /// How much room each letter takes if all take the same, as those of a typewriter or a till do; 0 if not.
    double pitch = 0;
    /// Whether all letters have one height: these may be capitals, digits or small ones.
    bool isEven = false;
    /// Whether it is only the bullet before a line.
    bool isBullet = false;

    explicit CSeenLine(VObj::CArray<VObj::CRect> own);
};

/// How many lines a page has at most, and how many points, commas and accents. More are a pattern.
constexpr std::size_t MostSeenLines = 20'000;

/// Lines with their sizes, from above to below; none if there are too many. They end at the upright lines.
VObj::CArray<CSeenLine> FindSeenLines(VObj::CArray<VObj::CRect> letters, const VObj::CArray<VObj::CRect>& uprightLines);

}  // namespace Recognition
