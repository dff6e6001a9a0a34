#pragma once

#include "Document/Batch/BatchPlace.h"

#include <VObj/Files/LoggedFile.h>

namespace Kavari {

/// "header.bin", which holds the tables of a document on disk. Whoever has taken it has the document to himself.
///
/// At each checkpoint the file gets a copy, "header.copy", to fall back on when it is damaged. On a full disk it goes
/// without: the copy's room is there for changes, so that pages can be read, and deleted to make more.
class CBatchHeaderFile {
public:
    /// `atCheckpoint` is called before the file on the disk comes to rely on the document's other files.
    CBatchHeaderFile(const CBatchPlace& documentPlace, std::function<void()> atCheckpoint);
    CBatchHeaderFile(const CBatchHeaderFile&) = delete;
    CBatchHeaderFile& operator=(const CBatchHeaderFile&) = delete;

    static VObj::CUnicodeString PathIn(VObj::CUnicodeStringView folder);
    static VObj::CUnicodeString CopyPathIn(VObj::CUnicodeStringView folder);
    /// Where the file is of a document that is being deleted.
    static VObj::CUnicodeString DeletedPathIn(VObj::CUnicodeStringView folder);

    /// Takes the file in one attempt; false when somebody else has it.
    bool TryTake();
    /// Waits for the file, a minute at a time; false when nobody wants to wait any longer.
    bool Take();
    /// Takes an empty file. An old one keeps its content until the first commit.
    void TakeNew();
    /// Gives the file back, without what was not committed.
    void GiveBack();
    /// Whether changes may have been lost since the document was last opened.
    bool LacksChanges() const;
    /// Whether some of them were committed. The others may be those that a session is about to make.
    bool HasLostCommits() const;
    /// Whether that is to be made up for with the next commit.
    bool LacksCommits() const noexcept { return file.HasLostCommits(); }
    /// Both bring the file to rest; see `VObj::CLoggedFile`.
    void BringToRest() { file.BringToRest(); }
    void Close();

    // What the document knows of the content: all of it, since it last read or wrote the file, or nothing. While the
    // content is only changed by others, the document needs to read no more than that.

    bool IsKnown() const noexcept { return revision == file.Revision(); }
    bool IsReplaced() const noexcept { return identity != file.Identity(); }
    void SetKnown();
    void Forget() noexcept { revision.reset(); }

    VObj::CBaseFile& Content() noexcept { return file; }
    /// Whether the file holds what its copy should, too.
    bool IsAtRest() const noexcept { return file.IsAtRest(); }
    void Commit();

    /// To be done once no crash can bring back a content from before the next commit, or from before now when the file
    /// is not taken.
    void CleanUpLater(std::function<void()> cleanUp);

private:
    using CCleanUps = VObj::CArray<std::function<void()>>;

    const CBatchPlace& place;
    const std::function<void()> onCheckpoint;
    VObj::CLoggedFile file;
    VObj::COptional<int64_t> identity;
    VObj::COptional<int64_t> revision;
    /// Of changes that are not committed yet, and of those that are.
    CCleanUps newCleanUps;
    CCleanUps cleanUps;

    void KeepCopy();
    void CleanUp();
};

}  // namespace Kavari
