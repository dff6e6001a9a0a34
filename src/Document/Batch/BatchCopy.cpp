#include "Document/Batch/Batch.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

CPageSetResult CBatch::SaveCopyAs(VObj::CUnicodeStringView folder, IProcessingCallback* callback,
                                  IPageProcessingListener* listener, VObj::CPtr<IDocument>* copy) {
    NotBuiltYet();
}

CPageSetResult CBatch::SavePagesAs(VObj::CUnicodeStringView folder, const CDocumentPagesArray& copiedPages,
                                   IProcessingCallback* callback, IPageProcessingListener* listener,
                                   VObj::CPtr<IDocument>* copy) {
    NotBuiltYet();
}

}  // namespace Kavari
