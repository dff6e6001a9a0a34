#pragma once

#include "Recognition/Layout/Tables.h"

namespace Recognition {

/// What stands on a page whose file tells its words.
struct CFileItem {
    enum class EKind {
        Word,
        /// A picture, a table that is known already and so on. No text runs across it.
        Thing,
        /// A line that is drawn between texts.
        Rule,
    };

    /// That of a word reaches from the highest to the lowest letter of its font, as files have it.
    VObj::CRect rect;
    EKind kind = EKind::Word;
    /// Of all kinds, and those that are digits.
    int32_t letterCount = 0;
    int32_t digitCount = 0;
    /// Whether it may begin an item of a list.
    bool isMarker = false;
    /// Whether it announces what stands beside it, as "Date:" does, or "--help".
    bool isLabel = false;
};

/// A text, a table or one of the things.
struct CFileBlock {
    VObj::CRect rect;
    VObj::COptional<CTableGrid> table;
    /// Where it stands among the items.
    VObj::COptional<std::size_t> thing;
};

/// Puts words together that one reads together, told by their places and sizes alone: lines whole, texts that stand
/// side by side apart, tables without lines as tables. Answers in reading order.
VObj::CArray<CFileBlock> DivideIntoBlocks(const VObj::CArray<CFileItem>& items, bool isRightToLeft);

}  // namespace Recognition
