#include "Drawings/DrawnPage.h"

namespace Drawings {

bool CDrawnPage::ReachesTable(const CPlace& drawing, const CPlace& more) const {
    effort.Add(tables.size());
    return std::ranges::any_of(tables, [&, whole = Widened(Joined(drawing, more), -1)](const CPlace& table) {
        return Touch(table, whole) && !Touch(table, Widened(drawing, -1));
    });
}

bool CDrawnPage::ReachesText(const CPlace& drawing, const CPlace& more) const {
    effort.Add(texts.GetLines().size());
    return std::ranges::any_of(texts.GetLines(), [&, whole = Joined(drawing, more)](const CPlace& line) {
        return Width(line) > CPageTexts::LongestLabel * Height(line) && !Holds(more, line) &&
               Touch(line, Widened(whole, -1)) && !Touch(line, Widened(drawing, -1));
    });
}

bool CDrawnPage::IsBehindText(const CDrawing& drawing) const {
    effort.Add(texts.GetLines().size());
    return texts.HoldText(drawing.place) ||
           (!drawing.isRaster && std::ranges::any_of(texts.GetLines(), [&](const CPlace& line) {
               return texts.RunsOverEdge(line, drawing.place);
           }));
}

}  // namespace Drawings
