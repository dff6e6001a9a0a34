/// The stored form of "header.bin":
///
///     signature          "KVHDR16"
///     version            the document's and its components' (DocumentVersion.cpp)
///     source images      BatchSourceImages.cpp
///     locks              BatchLocks.cpp
///     pages              their numbers (PageNumbersManager.cpp) and records (BatchPagesPersistentData.cpp)
///     unused             bool; before version 80
///     PDF font names     a map from names to page ids
///     PDF attachments    PdfAttachments.cpp; this and the next from version 4 on
///     flushing policy    version 0, the policy, the count of pages; nothing depends on them: how long a document
///                        stays in memory is for each session to say, and this one is on disk
///     signature          again

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
#include "Document/Records/DocumentVersion.h"
#include "Library/KavariOptions.h"

#include <VObj/Files/FileSystem.h>

#include <algorithm>

namespace Kavari {

using VObj::CArchive;
using VObj::GenerateCheck;

namespace {

constexpr std::string_view Signature = "KVHDR16";

void SerializeSignature(CArchive& archive) {
    if (archive.IsStoring()) {
        archive.Write(Signature.data(), Signature.size());
        return;
    }
    std::array<char, Signature.size()> stored{};
    archive.Read(stored.data(), stored.size());
    if (!std::ranges::equal(stored, Signature)) {
        GenerateCheck(ERR_KV_BAD_BATCH_HEADER, archive.Name());
    }
}

bool IsOfThisVersion(VObj::CBaseFile& header) {
    const VObj::CRollback returning([&, position = header.GetPosition()] { header.Seek(position); });
    int32_t version = 0;
    VObj::Swallow<VObj::CException>([&] {
        header.Seek(0);
        CArchive archive(header, CArchive::EDirection::Loading);
        SerializeSignature(archive);
        version = SerializeDocumentVersion(archive);
    });
    return version == DocumentVersion;
}

/// Sets a flag for a scope.
class CFlagScope {
public:
    explicit CFlagScope(bool& changedFlag) : flag(changedFlag) { flag = true; }
    CFlagScope(const CFlagScope&) = delete;
    CFlagScope& operator=(const CFlagScope&) = delete;
    ~CFlagScope() { flag = false; }

private:
    bool& flag;
};

}  // namespace

void CBatch::Lock() {
    if (!LockFirst(EWait::AsLongAsWanted)) {
        headerState = EHeaderState::NotAccessible;
        GenerateCheck(ERR_CANT_ACCEESS_BATCH_HEADER, place.folder);
    }
}

bool CBatch::Synchronize() {
    VObj::Verify(state == EState::Ready && lockCount == 0);
    if (!LockFirst(EWait::No)) {
        return false;
    }
    CBatchLock lock(*this);
    Unlock();
    lock.Unlock();
    return true;
}

/// Takes a level. False when somebody else keeps the document.
bool CBatch::LockFirst(EWait wait) {
    VObj::Verify(IsOpen());
    if (isTakingHeader) {
        return false;  // somebody who was called to pass the time
    }
    if (parts->header) {
        parts->CheckProcess(place);
    }
    if (lockCount > 0) {
        ++lockCount;
        return true;
    }
    if (parts->header) {
        CheckSession();
        const CFlagScope taking(isTakingHeader);
        // Who has waited in vain does not wait again.
        const bool mayWait = wait == EWait::AsLongAsWanted && headerState == EHeaderState::Clean;
        if (!(mayWait ? parts->header->Take() : parts->header->TryTake())) {
            return false;
        }
    }
    ++lockCount;
    VObj::CRollback unlocking([this] {
        --lockCount;
        if (parts->header) {
            parts->header->GiveBack();
        }
    });
    if (parts->header) {
        ReadHeader();
        if (state == EState::Ready) {
            VObj::WarnAndContinue([this] { RestoreLostPages(); });
        }
    }
    parts->entireDocumentData->GiveBackOwedLock();
    unlocking.Commit();
    try {
        parts->pages->LockAndUnlockPages(CBatchPagesArray(), {});
    } catch (...) {
        // Whoever gave these locks back has heard of it.
    }
    return true;
}

void CBatch::CheckSession() {
    if (headerState == EHeaderState::Damaged || !parts->locks.IsSessionLockFileValid()) {
        headerState = EHeaderState::Damaged;
        GenerateCheck(ERR_KV_BATCH_DAMAGED, place.folder);
    }
}

void CBatch::Store() {
    VObj::Verify(lockCount > 0);
    if (lockCount > 1 || hasStoreFailed) {
        return;
    }
    if (parts->header) {
        parts->CheckProcess(place);
        VObj::CRollback forgetting([this] {
            hasStoreFailed = true;
            parts->pages->OnHeaderStoreFailed();
            ForgetHeader();
        });
        WriteHeader();
        forgetting.Commit();
    }
    parts->pages->OnHeaderStored();
}

void CBatch::Unlock() {
    VObj::Verify(lockCount > 0);
    if (lockCount == 1 && parts->header) {
        parts->header->GiveBack();
        if (std::exchange(hasStoreFailed, false)) {
            ReadHeaderAgain();
        }
    }
    if (--lockCount == 0) {
        // What a listener throws says nothing of the change that it hears of.
        VObj::WarnAndContinue([this] { parts->pages->GetNotifications().Flush(); });
    }
}

void CBatch::ReadHeader() {
    if (parts->header->IsKnown()) {
        headerState = EHeaderState::Clean;
        return;
    }
    if (parts->header->IsReplaced()) {
        ForgetHeader();
    }
    VObj::CRollback forgetting([this] { ForgetHeader(); });
    const CFlagScope reading(isReadingHeader);
    headerState = EHeaderState::NotAccessible;
    try {
        parts->header->Content().Seek(0);
        CArchive archive(parts->header->Content(), CArchive::EDirection::Loading);
        SerializeHeader(archive);
    } catch (const VObj::CCheckException& exception) {
        headerState = EHeaderState::Damaged;
        if (!IsDamage(exception) && IsHeaderOfThisVersion()) {
            GenerateCheck(ERR_KV_BAD_BATCH_HEADER, parts->header->Content().GetFileName());
        }
        if (exception.Is(VObj::ERR_BAD_ARCHIVE_VERSION)) {
            GenerateCheck(ERR_KV_BATCH_CREATED_BY_NEWER_PL_VERSION, parts->header->Content().GetFileName());
        }
        throw;
    } catch (const VObj::CFileException& exception) {
        if (exception.Cause() == VObj::EFileCause::EndOfFile) {
            headerState = EHeaderState::Damaged;
            GenerateCheck(ERR_KV_BAD_BATCH_HEADER, parts->header->Content().GetFileName());
        }
        throw;
    }
    headerState = EHeaderState::Clean;
    parts->header->SetKnown();
    forgetting.Commit();
}

/// Goes back to what others see, after a change that could not be stored. If that is not possible now, the next lock
/// does it.
void CBatch::ReadHeaderAgain() noexcept {
    VObj::WarnAndContinue([this] {
        if (parts->header->TryTake()) {
            const VObj::CRollback unlocking([this] { parts->header->GiveBack(); });
            ReadHeader();
        }
    });
}

void CBatch::WriteHeader() {
    parts->header->Content().Seek(0);
    CArchive archive(parts->header->Content(), CArchive::EDirection::Storing);
    SerializeHeader(archive);
    const int64_t end = archive.Position();
    archive.Close();
    parts->header->Content().SetLength(end);  // what lies behind would be copied at each checkpoint
    parts->header->Commit();
}

void CBatch::SerializeHeader(CArchive& archive) {
    SerializeSignature(archive);
    const int32_t version = SerializeDocumentVersion(archive);
    parts->isOfOldVersion = version != DocumentVersion;
    if (parts->isOfOldVersion) {
        if (IsHeaderOfThisVersion()) {
            GenerateCheck(ERR_KV_BAD_BATCH_HEADER, archive.Name());
        }
        CheckOldVersion();
    }
    parts->sourceImages.Serialize(archive);
    SerializeLocks(archive);
    parts->pages->SerializePages(archive, version);
    if (version < 80) {
        archive.Load<bool>();
    }
    parts->sourcePdfs.fontNames.Serialize(archive);
    if (version >= 4) {
        parts->sourcePdfs.attachments->Serialize(archive);
        archive.SerializeVersion(0);
        auto policy = TFlushingPolicy::OnDisk;
        int32_t pageCount = parts->pages->GetCount();
        archive.Serialize(policy, pageCount);
    }
    SerializeSignature(archive);
    if (parts->isOfOldVersion) {
        ForgetHeader();
    }
}

void CBatch::SerializeLocks(CArchive& archive) {
    for (const CPageId id : parts->locks.Serialize(archive)) {
        if (CBatchPage* const page = parts->pages->GetPageById(id)) {
            parts->pages->OnForeignLock(*page);
        }
    }
}

/// Whether a header that seems to be of another version is just damaged. What says so has no checksum, but a copy as
/// long as the file is at rest.
bool CBatch::IsHeaderOfThisVersion() {
    if (IsOfThisVersion(parts->header->Content())) {
        return true;
    }
    const VObj::CUnicodeString copyPath = CBatchHeaderFile::CopyPathIn(place.workingFolder);
    bool isCopyOfThisVersion = false;
    if (parts->header->IsAtRest() && VObj::FileSystem::AccessFile(copyPath)) {
        VObj::Swallow<VObj::CException>([&] {
            VObj::CFile copy(copyPath, VObj::EOpen::Read, VObj::EBelongs::ToFolder);
            isCopyOfThisVersion = IsOfThisVersion(copy);
        });
    }
    return isCopyOfThisVersion;
}

/// A document of another version is brought to this one, as long as nobody else has it open.
void CBatch::CheckOldVersion() {
    if (state != EState::Working) {
        GenerateCheck(ERR_KV_BATCH_DAMAGED, place.folder);
    }
    const CBatchFolderGuard guard(parts->folderLock);
    if (!parts->folderLock.IsNotConcurrentlyAccessed()) {
        GenerateCheck(ERR_KV_BATCH_USED_BY_OLDER_PL_VERSION, place.folder);
    }
    if (!GetKavariOptions()->GetAttributes().Has(TKavariOptions::AutomaticallyConvertOldBatches)) {
        GenerateCheck(ERR_KV_CONVERT_FROM_OLD_VERSION, place.folder);
    }
}

/// Has every table read or written as a whole next time.
void CBatch::ForgetHeader() {
    parts->sourceImages.ForgetFile();
    parts->locks.ForgetFile();
    parts->pages->ForgetFile();
    if (parts->header) {
        parts->header->Forget();
    }
}

}  // namespace Kavari
