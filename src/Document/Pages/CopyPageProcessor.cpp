#include "Document/Pages/CopyPageProcessor.h"

#include "Document/Batch/Batch.h"
#include "Document/Pages/BatchPages.h"

namespace Kavari {

void CCopyPageProcessor::ProcessPage() {
    VObj::CRollback stopping([this] { SetState(TPageProcessingState::NotProcessable); });
    const auto storage = target.Pages().CreatePageStorage(GetPage().GetId(), GetPage().GetStorageMode());
    records.push_back(GetPage().CopyTo(*storage));
    stopping.Commit();
}

}  // namespace Kavari
