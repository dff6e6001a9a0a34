#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

class CPageColors;

/// How a line is drawn.
struct CStroke {
    enum class EKind { Plain, Dashed, Double };
    /// In twentieths of a point.
    int32_t width = 15;
    Kavari::CBlockColor color = Kavari::BlackColor;
    EKind kind = EKind::Plain;

    /// Of all the lines that it consists of, with the gap between them.
    int32_t GetWholeWidth() const { return kind == EKind::Double ? 3 * width : width; }
};

/// The usual one where the page has no picture.
CStroke FindStroke(const CPage& page, const VObj::CRect& line);
/// How thick the lines around a place are if they are thicker than most, in pixels; else 0.
int32_t FindFrameThickness(const CPage& page, const VObj::CRect& frame);
/// That of the lines around a place.
CStroke FindFrameStroke(const CPage& page, const VObj::CRect& frame);

/// Removes what is no line, but the edge of a coloured bar or box, of which scans keep parts.
void RemoveGroundEdges(CPage& page);

/// Whether a line is longer than the words of a text that stand on it behind others, as a name behind "Name:".
bool IsFilledIn(const VObj::CRect& line, std::span<const CBlock> blocks);

/// Lines behind or between the words of a line of text are places to fill in, and become words without letters. Where
/// somebody has done so, what stands there is underlined and has such words beside it. Lines side by side, as above
/// names to sign, become a text of their own.
void WriteBlanks(CPage& page);

/// Underlines a part of a paragraph that is a single line, unless some of it is underlined.
void Underline(const VObj::CInterval& part, CParagraph& paragraph);

/// The places between four lines whose ends meet, below one of them. The highest comes first: lines may divide it.
VObj::CArray<VObj::CRect> FindFrames(const CPage& page, const CPageColors& colors, const VObj::CRect& top);

/// Makes one block of the texts in a box and answers it; null if they don't stand below each other, or anything else is
/// there. Lines below headings underline these, where there may be any.
CBlock* PutIntoFrame(CPage& page, const VObj::CRect& frame, bool mayHaveLines = false);

/// Whether something stands in a box, and none of that reaches out of it.
bool HoldsWhole(const CPage& page, const VObj::CRect& box);
/// Puts a box before the first of the blocks that stand in it.
CBlock& DrawBoxBehind(CPage& page, const VObj::CRect& frame);

/// Lines around texts become the frame of these: a box has one text block then, or none of it if it is empty. Those
/// around texts side by side become the outer borders of a table, and a box that lines divide is one. Those around a
/// part of a line are removed, and those around anything else become a box behind it. Answers the place of the frame
/// around all of the page, if there is one.
VObj::CRect TakeFrames(CPage& page, bool colorsCells, Kavari::CBlockColor groundOfDoubts);

/// Upright lines at the left of all texts beside them become the bars of these.
void TakeSideBars(CPage& page);

/// Other long upright lines, between the parts of a page, become stripes.
void TakeDividers(CPage& page);

}  // namespace OcrExport
