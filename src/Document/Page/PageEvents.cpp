#include "Document/Page/PageEvents.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

void CBatchPageRecognitionEvent::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

void CBatchPageCreateEvent::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

void CDocumentSynthesisEvent::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

CPageHash ComputeSynthesisHash(const IDocumentOptions& options) {
    NotBuiltYet();
}

}  // namespace Kavari
