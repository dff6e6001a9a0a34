#pragma once

#include "Recognition/Page/Pix.h"

#include <Ocr/IRecognizerSession.h>

#include <functional>
#include <set>

namespace Recognition {

/// Whether two things have most of their height in common.
bool StandBeside(const VObj::CRect& a, const VObj::CRect& b);
bool IsMostlyOfDigits(VObj::CUnicodeStringView text);

/// Layout analysis takes the numbers at the ends of the rows of receipts, price lists and contents for columns of their
/// own, or loses them. A reader wants them in their rows.
class CTextRows {
public:
    /// Tells what stands in some lines.
    using CRead = std::function<VObj::CUnicodeString(const VObj::CArray<VObj::CRect>& lines)>;

    /// Letters that are in none of the blocks are lost.
    CTextRows(VObj::CArray<Ocr::CFoundBlock>& foundBlocks, const VObj::CArray<VObj::CRect>& lostLetters, PIX* binary);

    /// Widens the lines of the blocks. Nothing may stand between a text and its numbers but paper.
    void JoinNumbers(const VObj::CArray<VObj::CRect>& obstacles, const CRead& read);

    /// The blocks that got longer lines, and those that became parts of them.
    bool IsChanged(std::size_t block) const { return changed.contains(block); }
    bool IsJoined(std::size_t block) const { return joined.contains(block); }

private:
    /// A line of one of the blocks.
    struct CRow {
        std::size_t block = 0;
        std::size_t line = 0;
        bool operator==(const CRow&) const = default;
    };
    struct CPiece {
        VObj::CRect rect;
        /// None for lost letters.
        VObj::COptional<std::size_t> block;
        /// The one that it may belong to.
        VObj::COptional<CRow> row;
    };
    VObj::CArray<Ocr::CFoundBlock>& blocks;
    VObj::CArray<CPiece> pieces;
    std::set<std::size_t> changed;
    /// With the text that each is a part of.
    VObj::CMap<std::size_t, std::size_t> joined;

    void FindRowOf(CPiece& piece, const VObj::CArray<VObj::CRect>& obstacles);
    bool IsMostlyInRows(std::size_t block) const;
    VObj::CArray<VObj::CRect> GetEnds(std::size_t text) const;
    void Join(std::size_t text);
    void KeepLoneNumbers();
};

}  // namespace Recognition
