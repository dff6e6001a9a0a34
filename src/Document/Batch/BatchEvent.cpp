#include "Document/Batch/BatchEvent.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

const CBatchUser& CBatchEvent::User() const noexcept {
    NotBuiltYet();
}

bool operator==(const CBatchEvent& a, const CBatchEvent& b) noexcept {
    NotBuiltYet();
}

void CBatchEvent::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

}  // namespace Kavari
