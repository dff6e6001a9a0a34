#include "Document/Add/PreparedImageInfo.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

void CPreparedImageInfo::InitFromAttributes(const CBatchPageAttributes& attributes) {
    NotBuiltYet();
}

}  // namespace Kavari
