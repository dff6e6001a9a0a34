#pragma once

#include <VObj/Archive/Archive.h>

#include <initializer_list>
#include <memory>

namespace Kavari {

/// Somebody at work on a document.
struct CBatchUser {
    VObj::CUnicodeString userName;
    VObj::CUnicodeString workstationName;
    /// Which opening of the document; its lock file has the same name.
    VObj::CUnicodeString sessionId;
    /// What a loaded event was made from: the next one with the same bytes is of the same user.
    VObj::CBytes storedForm = {};
};

/// Reads texts of a user, in the order in which they are stored. A user that was made from the same bytes stays: most
/// records are of the same one as the record before.
void LoadBatchUser(VObj::CArchive& archive, std::shared_ptr<const CBatchUser>& user,
                   std::initializer_list<VObj::CUnicodeString CBatchUser::*> texts);

/// Who did something to a page, or locked a part of the document, and when. `CBatchLocks::MakeEvent` makes those
/// of this moment. A small value: copies share the user.
class CBatchEvent {
public:
    /// Something that has not happened, as is an event without a time.
    CBatchEvent() = default;
    CBatchEvent(std::shared_ptr<const CBatchUser> eventUser, const VObj::CTime& eventTime)
        : user(std::move(eventUser)), time(eventTime) {}

    bool IsEmpty() const noexcept { return *this == CBatchEvent(); }
    /// With empty texts when nothing has happened.
    const CBatchUser& User() const noexcept;
    const VObj::CTime& Time() const noexcept { return time; }

    /// Pages don't care in which session something was done.
    friend bool operator==(const CBatchEvent& a, const CBatchEvent& b) noexcept;

    /// The form within a page's record. An event that is loaded over one of the same user keeps that user, so
    /// whoever loads many records does it into the same object and copies it.
    void Serialize(VObj::CArchive& archive);

private:
    /// Null for nobody. Without a time it is only kept for the next event that is loaded here.
    std::shared_ptr<const CBatchUser> user;
    VObj::CTime time;

    void Load(VObj::CArchive& archive);
};

}  // namespace Kavari
