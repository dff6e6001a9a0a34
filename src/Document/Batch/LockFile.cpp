#include "Document/Batch/LockFile.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

bool CLockFile::IsFree(VObj::CUnicodeStringView path) {
    NotBuiltYet();
}

bool CLockFile::Create(VObj::CUnicodeStringView path) {
    NotBuiltYet();
}

void CLockFile::Release() noexcept {
    NotBuiltYet();
}

bool CLockFile::IsInPlace() const {
    NotBuiltYet();
}

}  // namespace Kavari
