#pragma once

#include "Drawings/Legends.h"

namespace Drawings {

/// Tells the labels of a drawing from the texts around it: names, the numbers and titles of scales, legends.
class CLabelFinder {
public:
    /// Both must live as long as this does.
    CLabelFinder(const CDrawnPage& drawnPage, const CLegends& pageLegends) : page(drawnPage), legends(pageLegends) {}

    /// The drawing is one of these, and grows by its labels.
    void AddTo(CDrawing& drawing, const std::vector<CDrawing>& drawings) const;

private:
    const CDrawnPage& page;
    const CLegends& legends;

    bool IsNearest(const CDrawing& drawing, const CPlace& place, const std::vector<CDrawing>& drawings) const;
    bool IsLargerThanLabels(const CPageTexts::CText& text, const CPlace& drawing) const;
    bool IsCaption(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) const;
    bool IsRowOfTable(const CPageTexts::CText& text, const CPlace& core) const;
    bool IsHeading(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) const;
    bool IsInScale(const CPlace& text, const CPlace& core) const;
    bool IsNumberOfAxis(const CPageTexts::CText& text, const CPlace& core) const;
    bool IsNamesOfAxis(const CPageTexts::CText& text, const CPlace& core) const;
    bool IsTitleOfScale(const CPlace& text, const CPlace& core) const;
    bool HasTitle(const CPlace& drawing, const CPlace& core) const;
    bool MayBeLabel(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) const;
    bool BelongsToText(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) const;
    bool IsCutOff(const CPlace& text, const CPlace& drawing) const;
    bool IsLabel(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) const;
    bool HasScale(const CPlace& drawing) const;
    std::vector<CPageTexts::CText> FindLabels(const CDrawing& whole, const CPlace& core,
                                              const std::vector<CDrawing>& drawings) const;
};

}  // namespace Drawings
