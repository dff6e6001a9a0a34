/*
 * Cuts a page's picture into parts and sets pages upright, noting each change in the history of
 * what comes out. The double page and orientation edits share CorrectPages and differ only in its
 * flags; the manual split and the business cards share PreparePart. Where places have to be found,
 * the analysis comes first and the cutting follows as a step of its own. Once a cancellation is
 * noticed the edit returns nothing, not even the parts that are ready.
 */
#include "Document/Edits/PageSplits.h"

#include "Document/Edits/ImageOperationQueue.h"
#include "Document/Edits/ImageTools.h"
#include "Document/Edits/PictureAnalysis.h"
#include "Document/Image/PageProcessingData.h"

namespace Kavari::ImageEdits {

using CHistory = CBatchPageImageModifications;
using DocumentProcessing::ETurn;

namespace {

/// How the history and the editor count a turn.
struct CTurn {
    // Goes into the history. An unknown turn has -1 here, which keeps it apart from 0 for a page
    // that is upright already.
    int32_t code;
    // Degrees for the editor's Rotate, positive for clockwise.
    int32_t angle;
};
CTurn Convert(ETurn turn) {
    switch (turn) {
        case ETurn::None:
            return {0, 0};
        case ETurn::Clockwise:
            return {1, 90};
        case ETurn::CounterClockwise:
            return {2, -90};
        case ETurn::UpsideDown:
            return {3, 180};
        case ETurn::Unknown:
            break;
    }
    return {-1, 0};
}

VObj::CRect GetWholeRect(const ImageDocument::IImageDocument& document) {
    const auto [width, height] = document.GetSize();
    return {0, 0, width, height};
}

// The flags decide what is done and also what is recorded: an edit that was asked for leaves its
// entry even when it found nothing to change.
struct CWanted {
    bool split = false;
    bool turn = false;
};

/// Both pages of a double page, or a single one, are turned alike. Which of them is which depends on the turn, so a
/// page whose turn can't be told is not split.
CImageResults CorrectPages(CImageEditor& editor, CWanted wanted) {
    CPictureAnalysis analysis(editor.GetPage(), editor.GetCallback());
    // Asked even when only a split is wanted, because SplitDoublePage needs the turn.
    const VObj::COptional<ETurn> found = analysis.DetectOrientation();
    VObj::CArray<VObj::CRect> pages;
    if (wanted.split && found && !analysis.IsCancelled()) {
        pages = analysis.SplitDoublePage(found);
    }
    // Opened only now, since each question of the analysis opens a step of its own on the same
    // callback.
    const CProcessingStepScope step(editor.GetCallback());
    // Not wanted gives code 0 and angle 0; wanted but not found gives -1 and 0; a clockwise turn
    // gives 1 and 90.
    const CTurn turn = Convert(wanted.turn ? found.value_or(ETurn::Unknown) : ETurn::None);
    const bool isSplit = !pages.empty();
    const CImageDocumentPtr document = editor.GetDocument();
    CImageResults results;
    // A page that is not split still passes through the loop once, so that it gets a result and
    // its history entries.
    for (const VObj::CRect& rect : isSplit ? pages : VObj::CArray<VObj::CRect>{GetWholeRect(*document)}) {
        // The loop runs at least once, so a cancellation during the analysis is caught here too.
        if (analysis.IsCancelled() || step.IsCancelled()) {
            return {};
        }
        // The rectangles hold for the picture as it lay before the turn, so the cut has to come
        // first.
        const CImageDocumentPtr page = isSplit ? GetDocumentEditor()->Cut(document, rect) : document;
        results.push_back(
            editor.Prepare(GetDocumentEditor()->Rotate(page, turn.angle, BlackColor), [&](CHistory& history) {
                if (wanted.turn) {
                    history.AddCorrectOrientation(turn.code, turn.angle != 0);
                }
                // When no double page was found, the entry has an empty rectangle and false.
                if (wanted.split) {
                    history.Add(CSplitParameters{isSplit ? rect : VObj::CRect{}, TSplitKind::DualPage}, isSplit);
                }
            }));
    }
    return results;
}

CPreparedImageInfo PreparePart(CImageEditor& editor, const CImageDocumentPtr& document, const VObj::CRect& rect,
                               TSplitKind kind) {
    return editor.Prepare(GetDocumentEditor()->Cut(document, rect), [&](CHistory& history) {
        history.Add(CSplitParameters{rect, kind}, true);
    });
}

/// A card as it was cut out stays so when the host doesn't let it be finished.
void Straighten(IPageProcessingData& page, CPreparedImageInfo& card) {
    // The entry below holds only a pointer to this, so it has to outlive the run.
    const CDeskewImageOperationData byText;
    // The copy is built on the card, so both operations see the card and not the page; the
    // orientation is looked for on the straightened picture.
    const auto results =
        RunImageOperations(*CreateDataBasedProcessingDataCopy(page, card),
                           {{TImageOperation::Deskew, &byText}, {TImageOperation::CorrectOrientation, nullptr}}, {});
    if (!results.empty()) {
        card = results.front();
    }
}

}  // namespace

CImageResults Split(CImageEditor& editor, const CSplitImageOperationData& params) {
    // Without rectangles the result would be empty, just as after a cancellation.
    VObj::Verify(!params.rects.empty());
    const CProcessingStepScope step(editor.GetCallback());
    // Every part is cut from this one document, so rectangles may overlap and an earlier cut
    // doesn't shift a later one.
    const CImageDocumentPtr document = editor.GetDocument();
    CImageResults results;
    for (const VObj::CRect& rect : params.rects) {
        step.ProcessMessages();
        if (step.IsCancelled()) {
            return {};
        }
        results.push_back(PreparePart(editor, document, rect, TSplitKind::Manual));
    }
    return results;
}

// The turn is found but neither applied nor recorded: the pages stay as they lie.
CImageResults SplitDoublePage(CImageEditor& editor) {
    return CorrectPages(editor, {.split = true});
}

CImageResults CorrectOrientation(CImageEditor& editor) {
    return CorrectPages(editor, {.turn = true});
}

CImageResults CorrectOrientationAndSplitDoublePage(CImageEditor& editor) {
    return CorrectPages(editor, {.split = true, .turn = true});
}

CImageResults SplitBusinessCards(CImageEditor& editor) {
    CPictureAnalysis analysis(editor.GetPage(), editor.GetCallback());
    const VObj::CArray<VObj::CRect> cards = analysis.FindBusinessCards();
    // Has to come before the test for no cards, or a stopped search would be recorded as one that
    // found nothing.
    if (analysis.IsCancelled()) {
        return {};
    }
    if (cards.empty()) {
        return editor.Run(NothingFound([](CHistory& history) {
            history.Add(CSplitParameters{{}, TSplitKind::BusinessCards}, false);
        }));
    }
    const CProcessingStepScope step(editor.GetCallback());
    const CImageDocumentPtr document = editor.GetDocument();
    // The page itself is cut by its whole rectangle and so gets the same kind of entry as the
    // cards. Three cards make four results.
    CImageResults results{PreparePart(editor, document, GetWholeRect(*document), TSplitKind::BusinessCards)};
    for (const VObj::CRect& rect : cards) {
        step.ProcessMessages();
        if (step.IsCancelled()) {
            return {};
        }
        results.push_back(PreparePart(editor, document, rect, TSplitKind::BusinessCards));
        Straighten(editor.GetPage(), results.back());
    }
    return results;
}

}  // namespace Kavari::ImageEdits
