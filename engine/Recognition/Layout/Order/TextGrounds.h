#pragma once

#include "Recognition/Layout/Order/BlockDivision.h"

/// Side columns and boxes have grounds of their own, and texts that have nothing to do with those beside them.
namespace Recognition {

/// Those of some coloured places that have such a text among the words of a page, the smallest first. The rows of a
/// table go on beside its coloured cells.
VObj::CArray<VObj::CRect> FindTextGrounds(VObj::CArray<VObj::CRect> places, const CPieces& words);

/// Takes what lies on a ground out of some pieces.
CPieces TakeFrom(CPieces& pieces, const VObj::CRect& ground);

/// As DivideIntoBlocks, and each ground by itself.
VObj::CArray<CDividedBlock> DivideOnGrounds(CPieces pieces, const VObj::CArray<VObj::CRect>& grounds,
                                            const CDivision& how);

}  // namespace Recognition
