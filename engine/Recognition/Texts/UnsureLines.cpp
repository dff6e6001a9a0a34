/*
 * Picks the lines of a recognition result that hold at least one doubtful word, and cuts a line
 * out of a page so that it can be read by itself. The cutting drops what belongs to neighbouring
 * lines, trims the rest and enlarges it, while keeping track of where the piece lies on the page.
 */
#include "Recognition/Texts/UnsureLines.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

VObj::CArray<CUnsureLine> FindUnsureLines(const tesseract::ResultIterator& start, float unsure) {
    using tesseract::RIL_TEXTLINE;
    using tesseract::RIL_WORD;
    VObj::CArray<CUnsureLine> lines;
    VObj::CArray<float> words;
    // A copy is moved, so the iterator of the caller stays where it is.
    tesseract::ResultIterator place(start);
    for (bool isAny = !place.Empty(RIL_WORD); isAny; isAny = place.Next(RIL_WORD)) {
        words.push_back(place.Confidence(RIL_WORD));
        if (place.IsAtFinalElement(RIL_TEXTLINE, RIL_WORD)) {
            // One weak word is enough, though the mean is stored: with a limit of 60, words at 95,
            // 90 and 40 give a line at 75.
            if (std::ranges::min(words) < unsure) {
                VObj::CRect rect;
                place.BoundingBox(RIL_TEXTLINE, &rect.left, &rect.top, &rect.right, &rect.bottom);
                const float sum = std::accumulate(words.begin(), words.end(), 0.0f);
                // The engine hands over an array that the caller has to delete.
                const std::unique_ptr<const char[]> text(place.GetUTF8Text(RIL_TEXTLINE));
                lines.push_back({rect, static_cast<int32_t>(sum / static_cast<float>(words.size())),
                                 VObj::FromUtf8(text ? text.get() : "")});
            }
            words.clear();
        }
    }
    return lines;
}

CCoveredPage CutOutLine(const CCoveredPage& block, const VObj::CRect& line,
                        const VObj::CArray<TextLayout::CRecognizedLine>& lines, int32_t scale) {
    constexpr int32_t pale = 192;
    constexpr int32_t margin = 10;
    const VObj::CRect part = Widened(line, Height(line), Height(line));  // with all of its letters
    CPix pix = Checked(Cut(block.pix.get(), Moved(part, -block.part.left, -block.part.top)).release());
    // Shapes are measured from the corner of the cut piece, which is that of the part inside the
    // block; adding it leads back to the page.
    const VObj::CRect place = Common(part, block.part);
    VObj::CRect own;
    for (const VObj::CRect& shape : FindShapes(Checked(pixConvertTo1(pix.get(), pale)).get())) {
        const VObj::CRect onPage = Moved(shape, place.left, place.top);
        const bool isOfOther = std::ranges::any_of(lines, [&](const TextLayout::CRecognizedLine& other) {
            // Only lower lines can claim a shape, so the line doesn't lose its letters to itself
            // if it is in the list.
            return Height(other.rect) < Height(line) && CoversMost(other.rect, onPage);
        });
        if (isOfOther || !CoversMost(line, onPage)) {
            Clear(pix.get(), Widened(shape, 1, 1));
        } else {
            own = own.IsEmpty() ? shape : Joined(own, shape);
        }
    }
    if (own.IsEmpty()) {
        return {};
    }
    // Keeps the margin inside the piece, so that the place returned matches the pixels that are
    // cut.
    own = Common(Widened(own, margin, margin), BoundsOf(pix.get()));
    pix = Checked(pixScale(Cut(pix.get(), own).get(), static_cast<float>(scale), static_cast<float>(scale)));
    return {std::move(pix), Enlarged(Moved(own, place.left, place.top), scale), scale};
}

}  // namespace Recognition
