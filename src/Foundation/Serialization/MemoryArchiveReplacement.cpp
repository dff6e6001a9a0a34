/// The stored form: the block's length as int32 and its bytes.

#include "Foundation/Serialization/MemoryArchiveReplacement.h"

namespace Kavari {

CMemoryArchiveReplacement::CMemoryArchiveReplacement(VObj::CArchive& outerArchive)
    : outer(outerArchive),
      file(outer.IsLoading() ? outer.Load<VObj::CBytes>() : VObj::CBytes(), outer.Name()),
      inner(file, outer.IsLoading() ? VObj::CArchive::EDirection::Loading : VObj::CArchive::EDirection::Storing) {}

void CMemoryArchiveReplacement::Close() {
    inner.Close();
    if (outer.IsStoring()) {
        outer.Store(file.Detach());
    }
}

}  // namespace Kavari
