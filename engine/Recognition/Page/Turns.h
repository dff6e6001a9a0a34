#pragma once

#include <DocumentProcessing/Blocks.h>

/// Turns as blocks and callers know them, and as quarters clockwise.
namespace Recognition {

inline DocumentProcessing::ETurn ToTurn(int32_t quarters) {
    using enum DocumentProcessing::ETurn;
    constexpr DocumentProcessing::ETurn turns[] = {None, Clockwise, UpsideDown, CounterClockwise};
    return turns[quarters % 4];
}

inline int32_t ToQuarters(DocumentProcessing::ETurn turn, int32_t unknown) {
    for (int32_t quarters = 0; quarters < 4; ++quarters) {
        if (ToTurn(quarters) == turn) {
            return quarters;
        }
    }
    return unknown;
}

}  // namespace Recognition
