#pragma once

#include "Recognition/Layout/Words/Pieces.h"

#include <functional>

namespace Recognition {

/// Texts that stand side by side, with what is above and below both.
struct CColumns {
    CPieces above;
    CPieces left;
    CPieces right;
    CPieces below;
};

/// Looks for the free room that most texts stand at both sides of. Some rooms may not be wanted; what is asked gets the
/// texts at both sides, once for each room. Takes a time that grows with the square of their number.
VObj::COptional<CColumns> FindColumns(const CPieces& pieces, const std::function<bool(const CColumns&)>& isWanted = {});

}  // namespace Recognition
