/// The stored form:
///
///     version         0
///     room            int32, the bytes from here to the end of the room
///     change counter  int32, from 1
///     table           the owner's, followed by whatever the file held there before

#include "Foundation/Serialization/FastSerializeHelper.h"

namespace Kavari {

CFastSerializeHelper::EContent CFastSerializeHelper::Begin(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    const int64_t position = archive.Position();
    const bool isMoved = archive.IsStoring() && position != start;
    int32_t counter = isMoved || (archive.IsStoring() && isChanged) ? NextChange(changeCounter) : changeCounter;
    archive.Serialize(room, counter);
    archive.Check(counter > 0);

    const bool hasChanged = isChanged || counter != changeCounter;
    start = position;
    changeCounter = counter;
    isChanged = false;
    return isMoved ? EContent::Moved : hasChanged ? EContent::Changed : EContent::Unchanged;
}

void CFastSerializeHelper::End(VObj::CArchive& archive, EGrowth growth) {
    const int64_t used = archive.Position() - start;
    if (used > room) {
        archive.Check(archive.IsStoring());
        int64_t needed = used;
        if (growth == EGrowth::Doubling) {
            for (needed = room; needed < used;) {
                needed *= 2;
            }
        }
        VObj::Verify(needed <= std::numeric_limits<int32_t>::max());
        room = static_cast<int32_t>(needed);
        archive.Seek(start);
        archive.Store(room);
    }
    archive.Seek(start + room);
}

}  // namespace Kavari
