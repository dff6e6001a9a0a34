#include "Document/Batch/BatchSourceImageLock.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

CBatchSourceImageLock::CBatchSourceImageLock(CBatch& imageDocument, const VObj::CGuid& imageId) {
    NotBuiltYet();
}

CBatchSourceImageLock::~CBatchSourceImageLock() {
    NotBuiltYet();
}

void CBatchSourceImageLock::Reset() {
    NotBuiltYet();
}

}  // namespace Kavari
