#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Where a word's letters begin on the page's image, and where they go from there. Seen upright, `up` is up.
struct CWordRun {
    VObj::CPoint start;
    VObj::CPoint along;
    VObj::CPoint up;
    int32_t length = 0;
};

inline CWordRun FindWordRun(const CWord& word, DocumentProcessing::ETurn turn) {
    using DocumentProcessing::ETurn;
    const VObj::CRect& rect = word.rect;
    switch (turn) {
        case ETurn::Clockwise:
            return {{rect.right, rect.bottom}, {0, -1}, {-1, 0}, rect.bottom - rect.top};
        case ETurn::CounterClockwise:
            return {{rect.left, rect.top}, {0, 1}, {1, 0}, rect.bottom - rect.top};
        case ETurn::UpsideDown:
            return {{rect.right, rect.top}, {-1, 0}, {0, 1}, rect.right - rect.left};
        default:
            return {{rect.left, word.baseline}, {1, 0}, {0, -1}, rect.right - rect.left};
    }
}

/// The same in points from the page's lower left corner.
struct CWordPlace {
    double x = 0;
    double y = 0;
    double width = 0;
};

inline CWordPlace FindWordPlace(const CPage& page, const CWord& word, DocumentProcessing::ETurn turn) {
    const CWordRun run = FindWordRun(word, turn);
    return {page.ToPoints(run.start.x), page.ToPoints(page.size.height - run.start.y), page.ToPoints(run.length)};
}

}  // namespace OcrExport
