#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Names as formulas have them, in the sentences around these: a letter with a smaller one below its line, or a figure.
class CSymbolFinder {
public:
    /// The shapes of a text.
    explicit CSymbolFinder(VObj::CArray<VObj::CRect> textShapes);

    struct CSymbol {
        /// Without parts of the line below.
        VObj::CRect rect;
        VObj::CRect lowered;
    };
    /// That in the place of a word, if it is one.
    VObj::COptional<CSymbol> Find(const VObj::CRect& word) const;
    /// A letter in the place of a word, if that is one and reaches below its line.
    VObj::COptional<VObj::CRect> FindLowLetter(const VObj::CRect& word) const;
    /// Letters of a line in the gap between two of its words.
    VObj::COptional<VObj::CRect> FindBetween(const VObj::CRect& gap) const;

private:
    using CShapes = VObj::CArray<VObj::CRect>;
    struct CLineBeside {
        int32_t baseline = 0;
        /// That of letters such as "x".
        int32_t height = 0;
    };

    /// From left to right.
    CShapes shapes;
    int32_t usual = 0;

    CShapes FindIn(const VObj::CRect& place) const;
    VObj::COptional<CLineBeside> FindLineBeside(const VObj::CRect& word) const;
};

}  // namespace Recognition
