#include "Recognition/Layout/LayoutFinder.h"
#include "Recognition/Page/Turns.h"

#include <algorithm>

/// What the layout finder does with scripts whose shapes don't tell the words. Square letters consist of many shapes
/// each, and may run downwards; others are joined or run to the left. So the recogniser tells where their lines lie.
namespace Recognition {

namespace {

/// As those of a file are, with the part of the line that is below its letters elsewhere.
CPiece MakeLine(const VObj::CRect& rect) {
    CPiece line;
    line.rect = rect;
    line.size = Height(rect);
    line.baseline = rect.bottom - line.size / 4;
    line.letterCount = std::max(Width(rect) / std::max(Height(rect), 1), 1);
    return line;
}

}  // namespace

/// The page without what was found before the texts, and without what lies outside the part.
CPix CLayoutFinder::Cover(const CThings& things, const Image::IRegion* part) const {
    CPix covered = Checked(pixCopy(nullptr, straight.pix.normalized.get()));
    for (const CPageItem& item : things.items) {
        Fill(covered.get(), item.rect, PIX_SET);
    }
    if (part != nullptr) {
        const CPix outside = Checked(pixCreateTemplate(straight.pix.binary.get()));
        pixSetAll(outside.get());
        for (const VObj::CRect& rect : part->GetRects()) {
            Fill(outside.get(), straight.placement.FromPicture(rect), PIX_CLR);
        }
        pixSetMasked(covered.get(), outside.get(), 255);
    }
    return covered;
}

CPieces CLayoutFinder::FindRecognizerLines(CThings& things, const VObj::CRect& searched,
                                           const Image::IRegion* part) const {
    Ocr::IRecognizerSession& recognizer = page.GetRecognizer();
    const CPix covered = Cover(things, part);
    Ocr::CPreparedPixels pixels{GetPixels(covered.get()), straight.resolution, page.GetScriptFor(params.recognizer)};
    pixels.isHorizontal = params.page.mixedDirections == Lorvane::TMixedDirections::CjkHorizontal;
    CPieces lines;
    for (const Ocr::CFoundText& text :
         recognizer.FindTexts(pixels, searched, recognizer.GetParamsId(params.recognizer))) {
        if (!text.runsDownwards && text.quarters == 0) {
            std::ranges::transform(text.lines, std::back_inserter(lines), MakeLine);
            continue;
        }
        const VObj::CPtr<DocumentProcessing::ITextBlock> block = maker.MakeText({text.rect});
        block->graphic.turn = ToTurn(straight.placement.GetQuarters() + text.quarters);
        block->direction = text.runsDownwards ? 1 : 0;
        things.Add({text.rect, CPageItem::EKind::Thing}, block);
    }
    for (std::size_t i = 0; i < lines.size(); ++i) {
        lines[i].order = i;
    }
    return lines;
}

}  // namespace Recognition
