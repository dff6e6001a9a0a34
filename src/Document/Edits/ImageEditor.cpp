/*
 * Runs an edit on a page's picture and turns the outcome into prepared image data with a history
 * entry. Run fetches the picture, lets Make apply the edit, stops if the host has cancelled, and
 * passes the result to Prepare. Whether something changed is decided by comparing pointers, so an
 * edit with nothing to do must give back the very document it received. The page itself isn't
 * replaced here; the caller gets the results.
 */
#include "Document/Edits/ImageEditor.h"

#include "Document/Image/ImagePreviewCreator.h"
#include "Document/Image/PageProcessingData.h"
#include "Foundation/Messages.h"
#include "Library/ProcessingStepScope.h"

#include <Kavari/IImagePreprocessOptions.h>

#include <VObj/Errors/ImageErrors.h>

namespace Kavari {

CImageEdit::CRecorder Recolored(TImageModificationKind kind) {
    return [kind](CBatchPageImageModifications& history, const CEditedImage& edited) {
        history.Add(kind, edited.isChanged, true);
    };
}

CImageEdit::CRecorder Moved(TImageModificationKind kind) {
    return [kind](CBatchPageImageModifications& history, const CEditedImage& edited) {
        history.Add(kind, edited.isChanged, !edited.isChanged);
    };
}

// Hands back the same document, so Run takes the picture as unchanged and Prepare keeps the page's
// own.
CImageEdit NothingFound(CImageModificationRecorder record) {
    return {.make = [](const CImageDocumentPtr& document) { return document; },
            .record = [record = std::move(record)](CBatchPageImageModifications& history,
                                                   const CEditedImage&) { record(history); }};
}

CImageDocumentPtr CImageEditor::GetDocument() const {
    return page.GetImageLoadData().GetImageDocument(page.GetDocumentOptions())->GetImageDocument();
}

CImageResults CImageEditor::Run(const CImageEdit& edit) const {
    const CProcessingStepScope step(callback);
    const CImageDocumentPtr old = GetDocument();
    const CImageDocumentPtr made = Make(edit, old);
    // Comes before Prepare, so a cancelled edit yields no result and no history entry.
    if (step.IsCancelled()) {
        return {};
    }
    // Refers to a document that `made` or `old` keeps alive. The recorder below captures this by
    // reference, so it must be called before Run returns.
    const CEditedImage edited{made && made != old, made ? *made : *old};
    return {Prepare(made, [&](CBatchPageImageModifications& history) { edit.record(history, edited); })};
}

CImageDocumentPtr CImageEditor::Make(const CImageEdit& edit, const CImageDocumentPtr& document) const {
    // Relies on EColorType rising with the number of colours: an edit that needs Color is refused
    // for Gray too, and its `make` isn't called.
    if (document->GetColorType() < edit.neededColors) {
        Tell(MSG_KV_CANNOT_PROCESS_BW_PAGE);
        return nullptr;
    }
    CImageDocumentPtr made;
    try {
        made = edit.make(document);
    } catch (const VObj::CCheckException& exception) {
        // Only this error means that the edit can't be done; it ends in the same warning as a null
        // result. Others go on to the caller.
        if (!exception.Is(VObj::ERR_IMAGE_CHANGE_NOT_AVAILABLE)) {
            throw;
        }
    }
    if (!made) {
        Tell(VObj::ERR_IMAGE_CHANGE_NOT_AVAILABLE);
    }
    return made;
}

void CImageEditor::Tell(const VObj::CMessage& message) const {
    if (callback) {
        CProcessingMessage warning;
        warning.text = message.UnicodeStr();
        warning.kind = EMessageKind::Warning;
        callback->ReportMessage(warning);
    }
}

CPreparedImageInfo CImageEditor::Prepare(const CImageDocumentPtr& document,
                                         const CImageModificationRecorder& record) const {
    const VObj::CPtr<CImageDocument> old = page.GetImageLoadData().GetImageDocument(page.GetDocumentOptions());
    CPreparedImageInfo prepared;
    // Null and the page's own document take the same path, so a failed edit still gets its history
    // entry.
    if (!document || document == old->GetImageDocument()) {
        prepared.InitFromPage(page, record);
    } else {
        // The new picture keeps the old one's base converter and the page's text layer type, which
        // the edit's result doesn't carry.
        prepared.InitFromPreprocessing(page, VObj::Make<CImageDocument>(document, old->GetBaseConverter().Get()),
                                       CreateWantedPreview(page.GetDocumentOptions(), *document),
                                       page.GetAttributes().createEvent.textLayerType, record);
    }
    return prepared;
}

CPagePreview CreateWantedPreview(const IDocumentOptions& options, const ImageDocument::IImageDocument& document) {
    const IImagePreprocessOptions& preprocessing = *options.GetPreprocessOptions();
    return preprocessing.GetAttributes().Has(TImagePreprocessOptions::CreatePreview)
               ? VObj::Make<CImagePreviewCreator>()->CreatePreviewOf(document, preprocessing.GetPreviewSize())
               : CPagePreview();
}

}  // namespace Kavari
