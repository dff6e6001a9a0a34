#pragma once

#include "Drawings/DrawnPage.h"

namespace Drawings {

/// Small marks on a page with a name on the right of each, which tell what the colours of a drawing stand for.
class CLegends {
public:
    /// The page must live as long as this does.
    explicit CLegends(const CDrawnPage& drawnPage);

    const std::vector<CPageTexts::CText>& GetTexts() const { return legends; }
    /// Whether there are only marks with their names in a box.
    bool AreAll(const CPlace& box) const;
    /// Names of what is drawn stand beside it or below each other within its height, or in a row within its width; the
    /// larger it is, the further away.
    bool MayBelongTo(const CPlace& drawing, const CPlace& legend) const;

private:
    const CDrawnPage& page;
    std::vector<CPageTexts::CText> legends;

    double GetBegin(const CPlace& line, const CPlace& shape) const;
    bool IsPartOfLarger(const CDrawnShape& shape) const;
};

}  // namespace Drawings
