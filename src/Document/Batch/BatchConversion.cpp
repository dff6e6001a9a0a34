/// A folder with a document of an older product, which the file "_PLBatch.pac" tells, is made one of this product: all
/// that is there moves into the folder "_TechBatch", "_PLBatch.pac" last, and a new document beside it is filled from
/// there.
///
/// Whatever stops a conversion, the next Open goes on with it. These tell how far it came:
///
///     _TechBatch.pending   there from before the first move until the new document is whole
///     _PLBatch.pac         outside until all has moved; then the new document is begun anew

#include "Document/Batch/BatchHeaderFile.h"
#include "Document/Batch/BatchParts.h"
#include "Document/Batch/DocumentFolder.h"
#include "Document/Batch/LockFile.h"
#include "Library/KavariOptions.h"

#include <Kavari/ITechBatch.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::CUnicodeString;

namespace {

constexpr const char16_t* ReaderClass = u"Kavari.TechBatch";
constinit const VObj::TError<1> OldMarker{
    u"ERR_OLD_MARKER", u"The folder \"%0\" holds the file \"_PLBatch.pac\" of an older product beside a document."};

/// The document of an older product, where it lies and where it moves.
class COldDocument {
public:
    explicit COldDocument(CUnicodeString documentFolder) : folder(std::move(documentFolder)) {}

    const CUnicodeString& GetContentFolder() const noexcept { return content; }
    CUnicodeString GetLockPath() const { return content + u".loc"; }
    /// Whether a conversion has begun.
    bool IsPending() const { return FileSystem::AccessFile(pending); }
    bool IsToBeConverted() const { return IsPending() || (IsMarkerOutside() && !HasNewDocument()); }
    bool IsMarkerOutside() const { return FileSystem::AccessFile(marker); }

    /// Raises if somebody else's content is where the old document is to go.
    void CheckPlace() const {
        if (!IsPending() && FileSystem::AccessDir(content) && !FileSystem::List(content).empty()) {
            RaiseExists(content);
        }
    }
    void MoveAway() const {
        WritePending();
        if (IsMarkerOutside()) {
            FileSystem::MakeDir(content, VObj::EBelongs::ToFolder);
            MoveEntries(folder, content);
            Move(folder, content, FileSystem::GetNameExt(marker));
        }
    }
    /// The marker comes first: from then on, nothing outside is of the new document.
    void MoveBack() const {
        WritePending();
        if (!IsMarkerOutside()) {
            DeleteNewDocument();
            Move(content, folder, FileSystem::GetNameExt(marker));
        }
        if (FileSystem::AccessDir(content)) {
            MoveEntries(content, folder);
            FileSystem::DelDir(content);
        }
        RemovePending();
    }
    /// From now on the new document is the one that counts.
    void RemovePending() const {
        FileSystem::Remove(pending);
        VObj::SystemCalls::SyncFolderOf(pending);
    }

private:
    const CUnicodeString folder;
    const CUnicodeString marker = FileSystem::MergePath(folder, u"_PLBatch.pac");
    const CUnicodeString content = FileSystem::MergePath(folder, u"_TechBatch");
    const CUnicodeString pending = content + u".pending";

    bool HasNewDocument() const {
        return FileSystem::AccessFile(CBatchHeaderFile::PathIn(folder)) ||
               FileSystem::AccessFile(CBatchHeaderFile::CopyPathIn(folder));
    }
    void WritePending() const {
        VObj::CFile file(pending, VObj::EOpen::UpdateOrCreate, VObj::EBelongs::ToFolder);
        file.Flush();
        VObj::SystemCalls::SyncFolderOf(pending);
    }
    void DeleteNewDocument() const {
        if (const CUnicodeString header = CBatchHeaderFile::PathIn(folder); FileSystem::AccessFile(header)) {
            VObj::CLoggedFile::Remove(header);
        }
        FileSystem::RemoveIgnoreErrors(CBatchHeaderFile::CopyPathIn(folder));
        DocumentFolder::RemoveContent(folder);
        FileSystem::DelTree(FileSystem::MergePath(folder, u"temp"));
    }

    [[noreturn]] static void RaiseExists(const CUnicodeString& path) {
        throw VObj::CFileException(VObj::EFileCause::Generic, VObj::OsError::FileExists, path);
    }
    /// Never replaces anything.
    static void Move(const CUnicodeString& from, const CUnicodeString& to, const CUnicodeString& name) {
        const CUnicodeString source = FileSystem::MergePath(from, name);
        const CUnicodeString target = FileSystem::MergePath(to, name);
        if (FileSystem::GetEntryType(target) != FileSystem::EEntryType::None) {
            RaiseExists(target);
        }
        FileSystem::AccessDir(source) ? FileSystem::MoveTree(source, target) : FileSystem::Move(source, target);
        VObj::SystemCalls::SyncFolderOf(target);
        VObj::SystemCalls::SyncFolderOf(source);
    }
    /// All but the marker and what tells of the conversion.
    void MoveEntries(const CUnicodeString& from, const CUnicodeString& to) const {
        for (const auto& [name, isFolder] : FileSystem::List(from)) {
            const CUnicodeString own = FileSystem::MergePath(folder, name);
            if (own != marker && own != content && own != pending && own != GetLockPath()) {
                Move(from, to, name);
            }
        }
    }
};

}  // namespace

/// False for a folder that needs no conversion, or may not have any.
bool CBatch::ConvertOldDocument(const CUnicodeString& folder) {
    const COldDocument old(folder);
    const bool isAllowed = GetKavariOptions()->GetAttributes().Has(TKavariOptions::AutomaticallyConvertTechBatches);
    if (!old.IsPending() && (!isAllowed || !old.IsMarkerOutside())) {
        return false;
    }
    if (!old.IsToBeConverted()) {
        VObj::WarnAndContinue([&] { VObj::GenerateCheck(OldMarker, folder); });
        return false;
    }
    if (!VObj::IsRegisteredClassName(ReaderClass)) {
        VObj::GenerateCheck(ERR_KV_BATCH_NOT_SUPPORTED);
    }
    CLockFile lock;
    if (!lock.Create(old.GetLockPath())) {
        VObj::GenerateCheck(ERR_KV_BATCH_FOLDER_BUSY, folder, GetKavariOptions()->GetProgramName());
    }
    if (!old.IsToBeConverted()) {
        return false;  // somebody has just done it
    }
    old.CheckPlace();
    const auto reader = VObj::CreateObject<ITechBatch>(ReaderClass);
    // What is opened from disk stays there.
    const VObj::CRollback restoringPolicy(
        [this, policy = std::exchange(flushingPolicy, TFlushingPolicy::OnDisk)] { flushingPolicy = policy; });
    VObj::CRollback returning([&] {
        Reset();
        old.MoveBack();
    });
    old.MoveAway();
    Create(folder);
    reader->Convert(old.GetContentFolder(), *this);
    BringToRest();
    old.RemovePending();
    returning.Commit();
    return true;
}

}  // namespace Kavari
