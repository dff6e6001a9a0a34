#include "Document/Image/RunImageOperation.h"

#include "Document/Unavailable.h"

namespace Kavari {

VObj::CArray<CPreparedImageInfo> RunImageOperation(IPageProcessingData&, TImageOperation, const IImageOperationData*,
                                                   IProcessingCallback*) {
    RaiseUnavailable(u"edits of pictures");
}

}  // namespace Kavari
