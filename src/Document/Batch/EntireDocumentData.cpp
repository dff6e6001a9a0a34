#include "Document/Batch/EntireDocumentData.h"
#include "Document/Batch/BatchLock.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

VObj::CPtr<IDocumentSynthesisData> CEntireDocumentData::GetSynthesisData() {
    NotBuiltYet();
}

VObj::CPtr<ITextDocumentData> CEntireDocumentData::GetTextDocumentData() {
    NotBuiltYet();
}

void CEntireDocumentData::Lock(bool forWriting, CEntireDocumentDataParts parts) {
    NotBuiltYet();
}

bool CEntireDocumentData::TryLockForWrite(CEntireDocumentDataParts parts) {
    NotBuiltYet();
}

void CEntireDocumentData::Unlock() {
    NotBuiltYet();
}

VObj::CUnicodeString CEntireDocumentData::GetFolder(VObj::CUnicodeStringView workingFolder) {
    NotBuiltYet();
}

void CEntireDocumentData::CopyFrom(const CEntireDocumentData& source) {
    NotBuiltYet();
}

CEntireDocumentDataLock::~CEntireDocumentDataLock() {
    NotBuiltYet();
}

bool CEntireDocumentDataLock::TryLock(CEntireDocumentDataParts parts) {
    NotBuiltYet();
}

void CEntireDocumentDataLock::Unlock() {
    NotBuiltYet();
}

}  // namespace Kavari
