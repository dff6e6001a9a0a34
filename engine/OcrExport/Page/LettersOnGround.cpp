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

/// Whether the letters on a ground are lighter than that.
static bool AreLight(const CPageColors& colors, CBlockColor ground, const CBlock& text) {
    constexpr int32_t least = 40;
    int32_t lighter = 0;
    int32_t darker = 0;
    ForEachLine(std::span(&text, 1), [&](const CLine& line, const CBlock&) {
        ForEachSample(line.rect, 80, 10, [&](int32_t x, int32_t y) {
            const int32_t contrast = colors.Get(x, y).Luminance() - ground.Luminance();
            lighter += contrast > least ? 1 : 0;
            darker += contrast < -least ? 1 : 0;
        });
    });
    return lighter != darker ? lighter > darker : !ground.IsLight();
}

static void PutOnGround(CBlockColor ground, CBlockColor ofDoubts, bool areLight, TextLayout::CCharParams& params) {
    const bool isOther = params.backgroundColor != Kavari::NoColor &&
                         (params.backgroundColor == ofDoubts || IsOtherGround(params.backgroundColor, ground));
    params.backgroundColor = isOther ? params.backgroundColor : Kavari::NoColor;
    if ((areLight || !ground.IsLight()) && params.backgroundColor == Kavari::NoColor &&
        params.textColor == Kavari::NoColor) {
        params.textColor = areLight ? Kavari::WhiteColor : Kavari::BlackColor;
    }
    if (params.backgroundColor == Kavari::NoColor && params.textColor != Kavari::NoColor &&
        GetDistance(params.textColor, ground) < OtherColor / 2) {
        params.backgroundColor = Kavari::WhiteColor;  // in a box of paper, or nobody could read it
    }
}

bool IsOtherGround(CBlockColor ofLetters, CBlockColor ground) {
    return GetDistance(ofLetters, ground) >= OtherColor && (ofLetters != Kavari::BlackColor || ground.IsLight());
}

void PutOnGround(const CPageColors& colors, CBlockColor ground, CBlockColor ofDoubts, CBlock& text) {
    const bool areLight = AreLight(colors, ground, text);
    ForEachLook(text, [&](TextLayout::CCharParams& params) { PutOnGround(ground, ofDoubts, areLight, params); });
}

void PutOnDrawing(CBlockColor ofDoubts, CBlock& text) {
    ForEachLook(text, [&](TextLayout::CCharParams& params) {
        const CBlockColor ground =
            std::exchange(params.backgroundColor, params.backgroundColor == ofDoubts ? ofDoubts : Kavari::NoColor);
        if (params.textColor == Kavari::NoColor && ground != Kavari::NoColor && !ground.IsLight()) {
            params.textColor = Kavari::WhiteColor;
        }
    });
}

void TakeGround(CTableCell& cell, CBlockColor ofLetters) {
    cell.ground = ofLetters;
    if (ofLetters != Kavari::NoColor) {
        ForEachLook(cell.content, [](TextLayout::CCharParams& params) { params.backgroundColor = Kavari::NoColor; });
    }
}

}  // namespace OcrExport
