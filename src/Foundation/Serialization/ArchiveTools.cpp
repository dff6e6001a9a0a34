#include "Foundation/Serialization/ArchiveTools.h"

namespace Kavari {

void SerializeUtf8String(VObj::CArchive& archive, VObj::CUnicodeString& text) {
    if (archive.IsStoring()) {
        archive.Store(VObj::ToUtf8(text));
    } else {
        text = VObj::FromUtf8(archive.Load<VObj::CString>());
    }
}

}  // namespace Kavari
