#include "OcrExport/Page/LettersOnGround.h"

namespace OcrExport {

using Kavari::CBlockColor;
using TextLayout::GetDistance;

template <class Change>
static void ForEachLook(CBlock& text, const Change& change) {
    for (CParagraph& paragraph : text.paragraphs) {
        std::ranges::for_each(paragraph.runs, [&](CRun& run) { change(run.params); });
        for (CLine& line : paragraph.lines) {
            TextLayout::TRuns<TextLayout::CCharParams> params;
            for (auto run : line.params.GetRuns()) {
                change(run.value);
                params.Append(run.end - run.begin, run.value);
            }
            line.params = std::move(params);
        }
    }
}

static void PutOnGround(CBlockColor ground, CBlockColor ofDoubts, TextLayout::CCharParams& params) {
    const bool isOther = params.backgroundColor != Kavari::NoColor &&
                         (params.backgroundColor == ofDoubts || IsOtherGround(params.backgroundColor, ground));
    params.backgroundColor = isOther ? params.backgroundColor : Kavari::NoColor;
    if (!ground.IsLight() && params.backgroundColor == Kavari::NoColor && params.textColor == Kavari::NoColor) {
        params.textColor = Kavari::WhiteColor;
    }
    if (params.backgroundColor == Kavari::NoColor && params.textColor != Kavari::NoColor &&
        GetDistance(params.textColor, ground) < OtherColor / 2) {
        params.backgroundColor = Kavari::WhiteColor;  // in a box of paper, or nobody could read it
    }
}

bool IsOtherGround(CBlockColor ofLetters, CBlockColor ground) {
    return GetDistance(ofLetters, ground) >= OtherColor && (ofLetters != Kavari::BlackColor || ground.IsLight());
}

void PutOnGround(CBlockColor ground, CBlockColor ofDoubts, CBlock& text) {
    ForEachLook(text, [&](TextLayout::CCharParams& params) { PutOnGround(ground, ofDoubts, params); });
}

void TakeGroundOff(CBlock& text) {
    ForEachLook(text, [](TextLayout::CCharParams& params) { params.backgroundColor = Kavari::NoColor; });
}

}  // namespace OcrExport
