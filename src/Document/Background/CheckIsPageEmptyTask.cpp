#include "Document/Background/CheckIsPageEmptyTask.h"

#include "Document/Background/TaskCallbacks.h"
#include "Document/Image/Operations/DocumentProcessingCallback.h"
#include "Document/Read/PageForParams.h"

#include <Kavari/IEmptyPageDetectionOptions.h>

namespace Kavari {

void CCheckIsPageEmptyTask::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    SerializePage(archive);
    archive.Serialize(isEmpty);
}

void CCheckIsPageEmptyTask::WorkOnPage(IGenericTaskCallback& callback) {
    CPageSessionHolder& sessions = GetContext().GetSessions();
    const CTechnologyParamsCreator params(VObj::Make<CPageForParams>(GetPage(), sessions));
    const bool checksBarcodes = GetContext().GetOptions()->GetEmptyPageDetectionOptions()->GetAttributes().Has(
        TEmptyPageDetectionOptions::CheckBarcodes);
    isEmpty =
        sessions.GetPageSession(*GetPage())
            ->IsPageEmpty(params.CreateRecognitionParams(), params.CreateEmptyPageDetectionParams(), checksBarcodes,
                          VObj::Make<CDocumentProcessingCallback>(VObj::Make<CGenericToProcessingCallback>(callback)));
}

}  // namespace Kavari
