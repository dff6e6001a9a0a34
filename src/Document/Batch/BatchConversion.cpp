/// A folder with a document of an older product, which the file "_PLBatch.pac" tells, is made one of this product: the
/// old content moves into the folder "_TechBatch", and a new document beside it is filled from there.
///
/// "_PLBatch.pac" itself is copied when all else has been moved, and deleted when the new document is whole. So a
/// conversion that was cut short begins again.

#include "Document/Batch/Batch.h"
#include "Document/Batch/LockFile.h"
#include "Foundation/Messages.h"
#include "Tools/KavariOptions.h"

#include <Kavari/ITechBatch.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

constexpr const char16_t* ReaderClass = u"Kavari.TechBatch";
constexpr VObj::CUnicodeStringView Marker = u"_PLBatch.pac";
constexpr VObj::CUnicodeStringView OldContent = u"_TechBatch";
/// Held by whoever converts, all the while. The new document has a lock of its own for its folder.
constexpr VObj::CUnicodeStringView ConversionLock = u"_TechBatch.loc";

/// For what is moved: all but what tells of the conversion.
template <class Action>
void ForEachEntry(VObj::CUnicodeStringView folder, Action&& action) {
    for (const auto& [name, isFolder] : FileSystem::List(folder)) {
        if (name != Marker && name != OldContent && name != ConversionLock) {
            action(name, isFolder);
        }
    }
}

void MoveEntries(VObj::CUnicodeStringView from, VObj::CUnicodeStringView to) {
    ForEachEntry(from, [&](const VObj::CUnicodeString& name, bool isFolder) {
        const auto move = isFolder ? FileSystem::MoveTree : FileSystem::Move;
        move(FileSystem::MergePath(from, name), FileSystem::MergePath(to, name));
    });
}

void DeleteEntries(VObj::CUnicodeStringView folder) {
    ForEachEntry(folder, [&](const VObj::CUnicodeString& name, bool isFolder) {
        const auto remove = isFolder ? FileSystem::DelTree : FileSystem::Remove;
        remove(FileSystem::MergePath(folder, name));
    });
}

}  // namespace

/// False for a folder that needs no conversion, or may not have any.
bool CBatch::ConvertOldDocument(const VObj::CUnicodeString& folder) {
    const VObj::CUnicodeString marker = FileSystem::MergePath(folder, Marker);
    if (!GetKavariOptions()->GetAttributes().Has(TKavariOptions::AutomaticallyConvertTechBatches) ||
        !FileSystem::AccessFile(marker)) {
        return false;
    }
    if (!VObj::IsRegisteredClassName(ReaderClass)) {
        VObj::GenerateCheck(ERR_KV_BATCH_NOT_SUPPORTED);
    }
    CLockFile lock;
    if (!lock.Create(FileSystem::MergePath(folder, ConversionLock))) {
        VObj::GenerateCheck(ERR_KV_BATCH_FOLDER_BUSY, folder, GetKavariOptions()->GetProgramName());
    }
    if (!FileSystem::AccessFile(marker)) {
        return false;  // somebody has just done it
    }
    const auto reader = VObj::CreateObject<ITechBatch>(ReaderClass);
    const VObj::CUnicodeString oldContent = FileSystem::MergePath(folder, OldContent);
    const VObj::CUnicodeString markerCopy = FileSystem::MergePath(oldContent, Marker);
    const auto moveBack = [&] {
        MoveEntries(oldContent, folder);
        FileSystem::DelDir(oldContent);
    };
    if (!FileSystem::AccessFile(markerCopy)) {
        VObj::CRollback returning(moveBack);
        FileSystem::MakeDir(oldContent);
        MoveEntries(folder, oldContent);
        FileSystem::Copy(marker, markerCopy);
        returning.Commit();
    }
    // What is opened from disk stays there.
    const VObj::CRollback restoringPolicy(
        [this, policy = std::exchange(flushingPolicy, TFlushingPolicy::OnDisk)] { flushingPolicy = policy; });
    VObj::CRollback returning([&] {
        Reset();
        DeleteEntries(folder);
        FileSystem::Remove(markerCopy);
        moveBack();
    });
    Create(folder);
    reader->Convert(oldContent, *this);
    BringToRest();
    FileSystem::Remove(marker);
    returning.Commit();
    return true;
}

}  // namespace Kavari
