#include "Foundation/Damage.h"

#include "Foundation/Messages.h"

#include <VObj/Files/File.h>

namespace Kavari {

bool IsDamage(const VObj::CException& exception) {
    if (const auto* const file = dynamic_cast<const VObj::CFileException*>(&exception)) {
        return file->Cause() == VObj::EFileCause::EndOfFile;
    }
    const auto* const check = dynamic_cast<const VObj::CCheckException*>(&exception);
    return check != nullptr && (check->Is(VObj::ERR_BAD_ARCHIVE) || check->Is(ERR_KV_BAD_BATCH_HEADER));
}

VObj::CUnicodeString KeepCopyAsDamaged(VObj::CBaseFile& file) {
    VObj::CFile copy;
    copy.OpenUnnamed(file.GetFileName(), VObj::EBelongs::ToFolder);
    VObj::CRollback deleting([&] { copy.Delete(); });
    file.Seek(0);
    CopyRest(file, copy);
    copy.Flush();
    KeepAsDamaged(file.GetFileName(), [&](const auto& path) { return copy.TakeName(path, false); });
    deleting.Commit();
    return copy.GetFileName();
}

}  // namespace Kavari
