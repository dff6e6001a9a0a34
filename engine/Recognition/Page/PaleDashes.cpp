#include "Recognition/Page/PaleDashes.h"

#include "Recognition/Page/Shapes.h"

namespace Recognition {

/// Whether a shape stands in the middle of a line's height behind a letter, with room around it. Parts of broken lines
/// follow each other, those of broken letters are close to others, and underlines have letters above them.
static bool IsBehindWord(const VObj::CRect& dash, PIX* binary, int32_t resolution) {
    const int32_t near = resolution / 8;
    const int32_t line = resolution / 20;
    const int32_t room = resolution / 50;
    const VObj::CRect before =
        FindInked(binary, {dash.left - near, dash.top - line, dash.left - 1, dash.bottom + line});
    return before.top + resolution / 100 < dash.top && before.bottom > dash.bottom + resolution / 100 &&
           CountBlack(binary, Widened(dash, room, line)) == CountBlack(binary, dash);
}

void DarkenPaleDashes(PIX* even, PIX* binary, int32_t level, int32_t paper, int32_t resolution) {
    const int32_t shortest = resolution / 16;
    const int32_t longest = resolution / 4;
    const int32_t thickest = resolution / 60;
    const CPix pale = Checked(pixThresholdToBinary(even, level + (paper - level) * 2 / 5));
    const CPix dashes = Checked(pixSeedfillBinary(nullptr, FindBricks(pale.get(), shortest, 1).get(), pale.get(), 8));
    for (const VObj::CRect& dash : FindShapes(dashes.get())) {
        if (Height(dash) <= thickest && Width(dash) <= longest && IsBehindWord(dash, binary, resolution)) {
            Fill(binary, dash, PIX_SET);
            Fill(even, dash, PIX_CLR);
        }
    }
}

}  // namespace Recognition
