#include "Document/Batch/BatchSourceImages.h"
#include "Document/NotBuiltYet.h"
#include "Document/Page/BatchPageAttributes.h"

namespace Kavari {

VObj::CGuid CBatchSourceImagesCollection::AddFileCopy(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password,
                                                      bool isPdf, ESourceFile source) {
    NotBuiltYet();
}

VObj::CGuid CBatchSourceImagesCollection::AddFileReference(VObj::CUnicodeStringView path,
                                                           VObj::CUnicodeStringView password, bool isPdf) {
    NotBuiltYet();
}

VObj::CGuid CBatchSourceImagesCollection::FindExisting(VObj::CUnicodeStringView path) const {
    NotBuiltYet();
}

VObj::CUnicodeString CBatchSourceImagesCollection::GetPassword(const VObj::CGuid& id) const {
    NotBuiltYet();
}

VObj::CUnicodeString CBatchSourceImagesCollection::GetFilePath(const VObj::CGuid& id) const {
    NotBuiltYet();
}

bool CBatchSourceImagesCollection::IsReference(const VObj::CGuid& id) const {
    NotBuiltYet();
}

bool CBatchSourceImagesCollection::IsPdfSource(const VObj::CGuid& id) const {
    NotBuiltYet();
}

void CBatchSourceImagesCollection::MakeCopy(const VObj::CGuid& id) {
    NotBuiltYet();
}

void CBatchSourceImagesCollection::MakeCopiesOfReferences() {
    NotBuiltYet();
}

bool CBatchSourceImagesCollection::RegisterFromPage(const CBatchPageSourceImageRef& reference) {
    NotBuiltYet();
}

int32_t CBatchSourceImagesCollection::GetReferenceCount(const VObj::CGuid& id) const {
    NotBuiltYet();
}

void CBatchSourceImagesCollection::AddReference(const VObj::CGuid& id) {
    NotBuiltYet();
}

void CBatchSourceImagesCollection::RemoveReference(const VObj::CGuid& id) {
    NotBuiltYet();
}

VObj::CArray<VObj::CUnicodeString> CBatchSourceImagesCollection::RemoveUnreferenced(const CIds& usedByPages) {
    NotBuiltYet();
}

VObj::CArray<VObj::CUnicodeString> CBatchSourceImagesCollection::RemoveAll() {
    NotBuiltYet();
}

void CBatchSourceImagesCollection::CopyFrom(const CBatchSourceImagesCollection& source, const CIds& usedByPages) {
    NotBuiltYet();
}

void CBatchSourceImagesCollection::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

bool IsPdfFile(VObj::CUnicodeStringView path) {
    NotBuiltYet();
}

}  // namespace Kavari
