/*
 * Runs one image operation on each page and puts the results into the document. CreatePageTask
 * lets the provider fill in the parameters for the page and notes in `keptPages` whether a split
 * is to leave the page as it is. ApplyTaskResult reads that note when the task is back, makes new
 * pages of the surplus pictures and gives the page its own.
 */
#include "Document/Background/ProcessImageOperation.h"

#include "Document/Background/PagePictures.h"
#include "Document/Background/ProcessImageTask.h"
#include "Document/Edits/ImageOperationDataFactory.h"

namespace Kavari {

using Flag = TDocumentOperationFlag;

namespace {

/// The remark on a corrected resolution has been taken care of.
void ForgetResolutionRemark(CBatchPage& page) {
    const CBatchPageImageModifications& history = page.GetAttributes().picture.history;
    // Leaves early so that the record isn't edited when no correction is in force.
    if (!CBatchPageImageModificationsExpert(history).HasActiveModification(TImageModificationKind::CorrectResolution)) {
        return;
    }
    page.Edit([](CBatchPageAttributes& record) {
        const auto remark =
            std::ranges::find_if(record.warnings, [](const auto& warning) { return warning->IsResolutionCorrected(); });
        if (remark != record.warnings.end()) {
            record.warnings.erase(remark);
        }
    });
}

}  // namespace

CBatchProcessImageOperation::CBatchProcessImageOperation(CBatch& processedDocument, CBatchOperations& ownOperations,
                                                         TImageOperation operation,
                                                         VObj::CPtr<IImageOperationDataProvider> parametersProvider)
    : CBatchOperation(processedDocument, ownOperations, EDocumentData::NotNeeded),
      imageOperation(operation),
      provider(std::move(parametersProvider)) {}

VObj::CPtr<IGenericTask> CBatchProcessImageOperation::CreatePageTask(CBatchPage& page) {
    std::unique_ptr<IImageOperationData> parameters = CImageOperationDataFactory::Create(imageOperation);
    // A provider that declines a page leaves it without a task. It isn't asked when the operation
    // has no parameters.
    if (provider && parameters != nullptr && !provider->FillParameters(page, *parameters)) {
        return nullptr;
    }
    // The kind is tested first, as the parameters can be read as those of a split only then.
    if (imageOperation == TImageOperation::Split && parameters->As<CSplitImageOperationData>().newPagePerRect) {
        keptPages.insert(page.GetId());
    }
    auto task = VObj::Make<CProcessImageTask>();
    task->SetOperation(imageOperation, std::move(parameters));
    task->SetPage(page, UsesWorkers());
    return task;
}

void CBatchProcessImageOperation::ApplyTaskResult(IGenericTask& task, CBatchPage& page, CPagesMessages& messages) {
    auto& done = dynamic_cast<CProcessImageTask&>(task);
    for (const CProcessingMessage& message : done.GetMessages()) {
        messages[page.GetId()].messages.push_back({message});
    }
    const VObj::CArray<CPreparedImageInfo> pictures = done.TakeResults();
    // Erased before the early return, so that no mark stays behind when the task brings no
    // pictures.
    const bool keepsPicture = keptPages.erase(page.GetId()) > 0;
    if (pictures.empty()) {
        return;
    }
    CUndoStackGroup group(page);
    const bool isUnchanged = pictures.size() == 1 && pictures.front().imageDocument->IsEmpty();
    // The flag can be lost here but not gained: it stays as long as each result is a single
    // picture with an empty image document. After one changed page, a later unchanged one doesn't
    // bring it back.
    SetFlag(Flag::NothingChanged, isUnchanged && GetOperationFlags().Has(Flag::NothingChanged));
    // Of three pictures, a page that keeps its own yields three new pages. Otherwise the first is
    // for the page itself and the other two become new pages.
    const auto rest = std::span<const CPreparedImageInfo>(pictures).subspan(keepsPicture ? 0 : 1);
    if (!rest.empty()) {
        for (const auto& created : CreatePagesFromPreparedImages(GetDocument(), page, rest)) {
            AddCreatedPage(*created);
        }
    }
    if (!keepsPicture) {
        // More than one picture means that the page was split, and its old picture is now spread
        // over several pages.
        ApplyPreparedImage(page, pictures.front(), pictures.size() > 1);
        ForgetResolutionRemark(page);
    }
    group.Close();
}

}  // namespace Kavari
