#include "OcrExport/Page/Tables.h"

#include <set>

namespace OcrExport {

Kavari::CBlockColor FindGround(std::span<const CParagraph> paragraphs, Kavari::CBlockColor ofDoubts) {
    std::set<Kavari::CBlockColor> grounds;
    for (const CParagraph& paragraph : paragraphs) {
        for (const CRun& run : paragraph.runs) {
            if (!VObj::Trim(run.text).empty()) {
                grounds.insert(run.params.backgroundColor);
            }
        }
    }
    return grounds.size() == 1 && *grounds.begin() != ofDoubts ? *grounds.begin() : Kavari::NoColor;
}

void TakeGround(CTableCell& cell, Kavari::CBlockColor ofDoubts) {
    cell.ground = FindGround(cell.content.paragraphs, ofDoubts);
    if (cell.ground == Kavari::NoColor) {
        return;
    }
    for (CParagraph& paragraph : cell.content.paragraphs) {
        for (CRun& run : paragraph.runs) {
            run.params.backgroundColor = Kavari::NoColor;
        }
        for (CLine& line : paragraph.lines) {
            TextLayout::TRuns<TextLayout::CCharParams> params;
            for (auto run : line.params.GetRuns()) {
                run.value.backgroundColor = Kavari::NoColor;
                params.Append(run.end - run.begin, run.value);
            }
            line.params = std::move(params);
        }
    }
}

}  // namespace OcrExport
