#pragma once

#include "Pdf/PageBox.h"

#include <cstddef>
#include <optional>
#include <vector>

namespace PdfService {

struct CShownPiece;

/// Which texts of a page one sees, while it is painted from below to above: none that something covers later, and none
/// that is white on white. Places are those of the page before it is turned.
class CSeenTexts {
public:
    struct CText {
        /// What can still be seen of it; about, since nobody has asked its font how wide it is.
        CBox place;
        std::size_t length = 0;
        /// Null when nobody wants to know.
        CShownPiece* piece = nullptr;
        /// Nothing for one that goes on where the last one has ended.
        std::optional<std::size_t> begin = std::nullopt;
    };
    void Add(const CText& text) { texts.push_back(text); }
    /// Whether something coloured lies behind a place, or might.
    bool IsOnColor(const CBox& place);

    struct CPaint {
        CBox place;
        bool isWhite = false;
        /// Whether nothing can be seen any longer of what lies below its place.
        bool hidesAll = false;
    };
    /// Gives the texts that are no longer seen.
    std::vector<CText> Paint(const CPaint& paint);
    /// The same when the whole page is painted over.
    std::vector<CText> PaintPage();

private:
    std::vector<CText> texts;
    std::vector<CPaint> paints;
    std::size_t steps = 0;

    /// False for a page that paints so much that all of it counts as seen.
    bool Allows(std::size_t moreSteps);
};

}  // namespace PdfService
