#include "Foundation/Damage.h"

#include "Foundation/Messages.h"

namespace Kavari {

bool IsDamage(const VObj::CException& exception) {
    if (const auto* const file = dynamic_cast<const VObj::CFileException*>(&exception)) {
        return file->Cause() == VObj::EFileCause::EndOfFile;
    }
    const auto* const check = dynamic_cast<const VObj::CCheckException*>(&exception);
    return check != nullptr && (check->Is(VObj::ERR_BAD_ARCHIVE) || check->Is(ERR_KV_BAD_BATCH_HEADER));
}

}  // namespace Kavari
