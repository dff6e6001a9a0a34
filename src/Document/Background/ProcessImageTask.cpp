/*
 * Runs an image operation on one page and keeps the resulting pictures and messages until they are
 * fetched. SetOperation comes first, WorkOnPage fills the results, and TakeResults hands them over
 * once the task is done or cancelled.
 */
#include "Document/Background/ProcessImageTask.h"

#include "Document/Background/TaskCallbacks.h"
#include "Document/Edits/ImageOperationDataFactory.h"
#include "Document/Edits/RunImageOperation.h"

namespace Kavari {

using VObj::Verify;

void CProcessImageTask::SetOperation(TImageOperation operation, std::unique_ptr<IImageOperationData> parameters) {
    Verify(state == TGenericTaskState::Created);
    imageOperation = operation;
    operationData = std::move(parameters);
}

VObj::CArray<CPreparedImageInfo> CProcessImageTask::TakeResults() {
    Verify(state == TGenericTaskState::Done || state == TGenericTaskState::Cancelled);
    for (CPreparedImageInfo& result : results) {
        ReceivePicture(result);
    }
    // Leaves the task without results, so a second call returns none.
    return std::exchange(results, {});
}

void CProcessImageTask::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    SerializePage(archive);
    archive.Serialize(results, imageOperation);
    // Follows the operation, which on loading must be known to tell what kind of parameters to
    // read.
    SerializeImageOperationData(archive, imageOperation, operationData);
    SerializeErrorTexts(archive, messages);
}

void CProcessImageTask::WorkOnPage(IGenericTaskCallback& callback) {
    const auto host = VObj::Make<CGenericToProcessingCallback>(callback);
    results = RunImageOperation(*GetPage(), imageOperation, operationData.get(), host.Get());
    messages = host->GetMessages();
    // Several pictures count as a change in any case; a single one does if its history has new
    // active modifications.
    const bool isUnchanged =
        results.size() == 1 && !CBatchPageImageModificationsExpert::HasNewActiveModifications(
                                   GetPage()->GetAttributes().picture.history, results.front().facts.history);
    if (isUnchanged) {
        // The empty document tells ApplyPreparedImage to update the facts and leave the picture
        // alone. Nothing has to be sent through the disk then.
        results.front().imageDocument = VObj::Make<CImageDocument>();
        return;
    }
    for (CPreparedImageInfo& result : results) {
        SendPicture(result, u"ProcessImage");
    }
}

}  // namespace Kavari
