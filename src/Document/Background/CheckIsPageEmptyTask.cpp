#include "Document/Background/CheckIsPageEmptyTask.h"

#include "Document/Background/TaskCallbacks.h"
#include "Document/Read/PageQuestions.h"

namespace Kavari {

void CCheckIsPageEmptyTask::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    SerializePage(archive);
    archive.Serialize(isEmpty);
}

void CCheckIsPageEmptyTask::WorkOnPage(IGenericTaskCallback& callback) {
    isEmpty = CPageQuestions(GetPage(), GetContext().GetSessions(), VObj::Make<CGenericToProcessingCallback>(callback))
                  .IsPageEmpty();
}

}  // namespace Kavari
