#pragma once

#include <VObj/Files/FileSystem.h>

#include <functional>

/// A document's folder, by the names in it:
///
///     header.bin               the document's tables (BatchHeader.cpp); there is a document as long as this is there
///     header.bin.changes       what was committed since the last checkpoint (LoggedFile.cpp)
///     header.bin.changes.damaged   the same, found damaged; it goes to "restore" with the next Open
///     header.copy              the header at the last checkpoint
///     header.deleted           the header of a document that is being deleted
///     header.coming, .moved    a document on its way here (IncomingDocument.h)
///     options.bin, .xml, .json, user.bin   what hosts keep (BatchUserData.cpp)
///     options.json.damaged, .damaged2, ...   options that could not be read when others took their place
///     GUID.source              the images that pages were made from (BatchSourceImages.cpp)
///     PLFolder.loc, GUID.loc   lock files: of whoever has the folder, and of each session
///     data                     page items that are kept together, a container for each kind
///     0001, 0002, ...          a folder for each page (BatchPageFileDataStorage.cpp)
///     docdata                  data of the document as a whole
///     temp, restore            scratch space, and damaged data that were set aside
///     auxData                  what older versions knew of PDF files (OldAuxData.cpp)
///     _PLBatch.pac, _TechBatch, _TechBatch.pending   a document of an older product (BatchConversion.cpp)
///
/// All else in the folder, and what lies beside a document's files in "data" and in pages' folders, is the user's.
namespace Kavari::DocumentFolder {

/// Whether the entry of the folder is part of what `ListContent` answers, or holds some of it.
bool IsContent(const VObj::FileSystem::CEntry& entry);
/// Raises ERR_KV_BATCH_DAMAGED when a link, a pipe or the like is in the place of one of the document's own entries:
/// whoever uses it would change what lies elsewhere. The folder may be missing.
void CheckEntries(VObj::CUnicodeStringView folder);

/// What makes up the document beside its header: files, and folders that are its as a whole, by their paths from the
/// folder. Lock files, scratch space and data that were set aside are left out.
VObj::CArray<VObj::FileSystem::CEntry> ListContent(VObj::CUnicodeStringView folder);
/// Deletes that, with folders that are empty then.
void RemoveContent(VObj::CUnicodeStringView folder);

// Deleting. Whoever does it has the folder to himself, but others may wait there with lock files of their own.

/// From now on there is no document, whatever happens. A file that somebody has open raises the sharing violation, and
/// nothing has changed then.
void MarkDeleted(VObj::CUnicodeStringView folder);
/// Deletes all that is in the folder, but for lock files that are held.
void Empty(VObj::CUnicodeStringView folder);
/// Whether there is nothing at the path, or no more than lock files in the folder.
bool IsEmpty(VObj::CUnicodeStringView folder);
/// Deletes what a killed process has left of a deleted document, but nothing of the user's.
void FinishDeletion(VObj::CUnicodeStringView folder);

/// Makes the folder and puts a first file into it: until then, somebody who leaves a deleted document may remove it.
void MakeAndEnter(VObj::CUnicodeStringView folder, const std::function<void()>& enter);
/// Whoever is the last to leave a deleted document removes its folder, with a link that leads to it. One that holds
/// anything stays.
void RemoveIfEmpty(VObj::CUnicodeStringView folder) noexcept;

}  // namespace Kavari::DocumentFolder
