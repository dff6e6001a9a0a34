#include "Document/Pages/BatchPagesPersistentData.h"
#include "Document/NotBuiltYet.h"
#include "Document/Pages/BatchPages.h"

namespace Kavari {

void CBatchPagesPersistentData::AddPage(CBatchPage& page) {
    NotBuiltYet();
}

void CBatchPagesPersistentData::RemovePage(CBatchPage& page) {
    NotBuiltYet();
}

void CBatchPagesPersistentData::MarkPageChanged(const CBatchPage& page) {
    NotBuiltYet();
}

void CBatchPagesPersistentData::Reset() {
    NotBuiltYet();
}

void CBatchPagesPersistentData::Serialize(VObj::CArchive& archive, int32_t documentVersion) {
    NotBuiltYet();
}

void CBatchPagesPersistentData::ForgetFile() {
    NotBuiltYet();
}

}  // namespace Kavari
