#pragma once

#include "Recognition/Texts/ReadWord.h"

#include <functional>

namespace Recognition {

/// The large first letter of a chapter, which reaches down beside several lines. The engine leaves it out, so it reads
/// it alone.
struct CInitial {
    VObj::CRect rect;
    char16_t letter = 0;
    /// The next letter, in the first of these lines.
    VObj::CRect next;
};

/// The first letter of the first line that stands behind a large one; nothing unless several lines do, and the next one
/// begins below it.
VObj::COptional<VObj::CRect> FindLetterBehind(const VObj::CRect& initial, const VObj::CArray<VObj::CRect>& shapes);

/// Reads the grey picture of a letter; empty where that is not sure.
using CReadInitial = std::function<VObj::CUnicodeString(PIX*)>;

/// Those among the shapes of a grey page that can be read.
VObj::CArray<CInitial> FindInitials(PIX* page, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution,
                                    const CReadInitial& read);
/// The one that stands before a word; null without any.
const CInitial* FindInitialBefore(const VObj::CRect& word, const VObj::CArray<CInitial>& initials);
/// As high as the line that it belongs to.
CReadLetter GetLetter(const CInitial& initial);

}  // namespace Recognition
