/// The stored form:
///
///     version       0
///     workstation   UTF-8 string, empty when nothing has happened; nothing follows then
///     user          UTF-8 string
///     session       UTF-8 string
///     time

#include "Document/Records/BatchEvent.h"

#include "Foundation/Core/Lasting.h"
#include "Foundation/Serialization/ArchiveTools.h"

namespace Kavari {

void LoadBatchUser(VObj::CArchive& archive, std::shared_ptr<const CBatchUser>& user,
                   std::initializer_list<VObj::CUnicodeString CBatchUser::*> texts) {
    if (user != nullptr && !user->storedForm.empty() && archive.ReadIfNext(user->storedForm)) {
        return;
    }
    const auto loaded = std::make_shared<CBatchUser>();
    const int64_t start = archive.Position();
    for (const auto text : texts) {
        SerializeUtf8String(archive, (*loaded).*text);
    }
    const int64_t size = archive.Position() - start;
    archive.Seek(start);
    loaded->storedForm = archive.ReadBytes(size);
    user = loaded;
}

const CBatchUser& CBatchEvent::User() const noexcept {
    static const TLasting<CBatchUser> nobody;
    return user != nullptr && !time.IsNull() ? *user : *nobody;
}

bool operator==(const CBatchEvent& a, const CBatchEvent& b) noexcept {
    const CBatchUser& userOfA = a.User();
    const CBatchUser& userOfB = b.User();
    return a.time == b.time && (&userOfA == &userOfB || (userOfA.userName == userOfB.userName &&
                                                         userOfA.workstationName == userOfB.workstationName));
}

void CBatchEvent::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    if (archive.IsLoading()) {
        Load(archive);
        return;
    }
    archive.Store(VObj::ToUtf8(User().workstationName));
    if (!User().workstationName.empty()) {
        archive.Store(VObj::ToUtf8(User().userName));
        archive.Store(VObj::ToUtf8(User().sessionId));
        archive.Store(time);
    }
}

void CBatchEvent::Load(VObj::CArchive& archive) {
    time = {};
    constexpr uint8_t nobody[]{0};
    if (archive.ReadIfNext(nobody)) {
        return;
    }
    LoadBatchUser(archive, user, {&CBatchUser::workstationName, &CBatchUser::userName, &CBatchUser::sessionId});
    archive.Serialize(time);
}

}  // namespace Kavari
