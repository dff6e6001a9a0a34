#include "Document/Page/BatchPageAttributes.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

void CBatchPageImageFormat::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

void CBatchPageSourceImageRef::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

void CBatchPageAuxData::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

void CBatchPageSourceImageInfo::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

bool CBatchPageAttributesBase::AreFlagsConsistent() const noexcept {
    NotBuiltYet();
}

void CBatchPageAttributesBase::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

bool operator==(const CBatchPageAttributesBase& a, const CBatchPageAttributesBase& b) {
    NotBuiltYet();
}

CBatchPageAttributes::CBatchPageAttributes(CPageId newPageId) {
    NotBuiltYet();
}

void CBatchPageAttributes::ResetResults(bool andLayout) {
    NotBuiltYet();
}

void CBatchPageAttributes::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

bool operator==(const CBatchPageAttributes& a, const CBatchPageAttributes& b) {
    NotBuiltYet();
}

}  // namespace Kavari
