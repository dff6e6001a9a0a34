#pragma once

#include "Document/Batch/BatchFolderExclusiveLock.h"
#include "Document/Batch/BatchLocks.h"
#include "Document/Batch/BatchSourceImages.h"
#include "Document/Pages/PageArrays.h"

#include <Kavari/GenericNotifySource.h>
#include <Kavari/IDocument.h>
#include <Kavari/IDocumentDataSetter.h>

#include <VObj/Files/LoggedFile.h>

namespace Kavari {

class CBatchPages;
class CEntireDocumentData;
class CLazyPropertySet;
class CPageSessionHolder;
class IBatchPagesProcessQueue;
class IDocumentDebugOptions;
struct CSourcePdfs;

/// The document ("Kavari.Document", see IDocument.h).
///
/// Its parts exist while it is open. Their tables are one file, the header: the first level of the document's lock
/// reads it, the last one writes what has changed (BatchLock.h). Whoever has the header has the document to himself.
class CBatch final : public IDocument,
                     public ZAZariruz::IDocumentDataSetter,
                     public DAVovuvo::IDocumentDataSetter,
                     private IGenericNotifySink {
public:
    CBatch();
    ~CBatch() override;

    // What hosts see

    void Create(VObj::CUnicodeStringView folder) override;
    void Open(VObj::CUnicodeStringView folder) override;
    CPageSetResult SaveCopyAs(VObj::CUnicodeStringView folder, IProcessingCallback* callback,
                              IPageProcessingListener* listener, VObj::CPtr<IDocument>* copy) override;
    CPageSetResult SavePagesAs(VObj::CUnicodeStringView folder, const CDocumentPagesArray& copiedPages,
                               IProcessingCallback* callback, IPageProcessingListener* listener,
                               VObj::CPtr<IDocument>* copy) override;
    void Close() override;
    void Delete() override;
    bool Synchronize() override;
    void SaveOptions() override;
    const CGuidBasedIdentifier& GetIdentifier() const override { return identifier; }
    VObj::CUnicodeString GetFolder() const override { return place.workingFolder; }
    VObj::CUnicodeString GetPath() const override { return place.folder; }
    bool IsOpen() const override { return !place.folder.empty(); }
    VObj::CUnicodeString GetTempFolder() override;
    const CDocumentSettings& GetSettings() const override { return place.settings; }
    void SetSettings(const CDocumentSettings& settings) override;
    void SetSettingsFlags(VObj::CEnumSet<TDocumentSettingsFlag> flags) override;
    TFlushingPolicy GetFlushingPolicy() const override { return flushingPolicy; }
    void SetFlushingPolicy(TFlushingPolicy policy) override;
    IDocumentPages& GetPages() override;
    IDocumentOptions& GetOptions() override;
    IEntireDocumentData& GetEntireDocumentData() override;
    IPropertySet& GetUserProperties() override;
    IDocumentProcessor& GetProcessor() override;
    IDocumentCharRecognizer& GetCharRecognizer() override;
    IDocumentProcessesAdjuster& GetProcessesAdjuster() override;
    IDocumentExporter& GetExporter() override;
    IRecognizerSessionHolder& GetRecognizerSessionHolder() override;
    void SetRecognizerSessionHolder(IRecognizerSessionHolder& holder) override;
    VObj::CArray<VObj::CUnicodeString> GetPdfFontNames() const override;
    IPdfAttachments& GetPdfAttachments(IProcessingCallback* callback) override;
    void CopyReferencedSourceImages() override;
    bool IsDocumentSynthesisCurrent() override;

    // What readers of older documents set (IDocumentDataSetter.h, BatchOldData.cpp)

    void SetDocumentGlobalData(const TextLayout::IDocumentGlobalData& data, bool areCurrent) override;
    void SetSourceImages(const VObj::CArray<COldSourceImage>& images) override;
    void SetDocumentGlobalData(const TextLayout::IDocumentGlobalData& data, bool areCurrent,
                               int64_t legacyValue) override;
    void SetPdfFontNames(const VObj::CMap<CPageId, VObj::CArray<VObj::CUnicodeString>>& names) override;

    // The document's lock, one level at a time. `CBatchLock` holds it for a scope.

    /// The first level waits for whoever has the document, a minute at a time, and takes over what others changed.
    /// Raises ERR_CANT_ACCEESS_BATCH_HEADER when the document stays busy, ERR_KV_BATCH_DAMAGED once its header was
    /// found damaged.
    void Lock();
    /// On the last level, shows the others what has changed. When it could not be stored, this raises while the lock is
    /// still held, so that whoever made a change can take it back; what is not taken back is lost, but for the records
    /// of pages that are still held. On other levels it leaves all that to the last one.
    void Store();
    /// Gives a level back. The last one sends the notices that have waited.
    void Unlock();
    int32_t GetLockCount() const noexcept { return lockCount; }
    /// Whether the header is out of reach or damaged. Long work ends then.
    bool HasHeaderError() const noexcept { return headerState != EHeaderState::Clean; }
    /// Whether what others have done is being taken over.
    bool IsReadingHeader() const noexcept { return isReadingHeader; }

    /// Whether changes were lost since somebody last had the document to himself. Until then, what nothing names may be
    /// all that is left of a page.
    bool HasLostChanges() const;

    // The parts

    const CBatchPlace& GetPlace() const noexcept { return place; }
    CBatchPages& Pages() const;
    CEntireDocumentData& EntireDocumentData() const;
    const IDocumentDebugOptions& GetDocumentDebugOptions() const;
    const CBatchLocks& GetLocks() const;
    const CBatchSourceImagesCollection& GetSourceImages() const;
    const CSourcePdfs& GetSourcePdfs() const;
    /// The same to be changed. The document must be locked and its header not being read.
    CBatchLocks& ChangeLocks();
    CBatchSourceImagesCollection& ChangeSourceImages();
    CSourcePdfs& ChangeSourcePdfs();
    /// Removes the locks of all sessions that have ended. The document must be locked.
    void RemoveStaleLocks();
    /// Runs the clean-up of data that the header no longer names, once that is certain: until the next checkpoint a
    /// system that crashes may come back to a header that still does. Failures are warnings; a process that is killed
    /// leaves the data behind.
    void CleanUpLater(std::function<void()> cleanUp);
    /// Moves the document to disk if it is in memory and its policy no longer allows that. Called under the document's
    /// lock.
    void FlushIfNeeded();

    // What works on pages. All are made when they are first asked for.

    CPageSessionHolder& GetPageSessionHolder();
    // These two do nothing when no page was worked on yet.
    void ReleasePageSession(CPageId id);
    void OnPageProcessed();
    /// For tasks that run on the caller's thread, or in worker processes.
    VObj::CPtr<IBatchPagesProcessQueue> GetProcessQueue(bool usesWorkers);

    // The document's folder

    /// Makes this the only session that works in the folder, and removes the locks of dead ones. Waits and asks, and
    /// raises ERR_KV_BATCH_FOLDER_BUSY or ERR_KV_BATCH_FOLDER_CONCURENTLY_ACCESSED.
    void AcquireFolderExclusive();
    /// The same in one attempt; false when somebody else is there.
    bool TryAcquireFolderExclusive();
    void ReleaseFolderExclusive();

    /// Takes over what other sessions have said of the document in its metadata, unless this one has changed them
    /// itself. Called under the document's lock.
    void FollowStoredMetadata();

    /// Has the source images go that no page refers to and nobody holds. Called under the document's lock.
    void RemoveUnusedSourceImages();

    /// Gives every page the id of its place in the list, and its data the folder of that name.
    void RunSynchronizer();

private:
    enum class EState { Constructed, Working, Ready };
    enum class EHeaderState { Clean, NotAccessible, Damaged };
    enum class EWait { No, AsLongAsWanted };
    /// Everything that exists only while the document is open.
    struct CParts;

    const CGuidBasedIdentifier identifier = CGuidBasedIdentifier::Create();
    CBatchPlace place;
    TFlushingPolicy flushingPolicy = TFlushingPolicy::OnDisk;
    EState state = EState::Constructed;
    std::unique_ptr<CParts> parts;

    int32_t lockCount = 0;
    EHeaderState headerState = EHeaderState::Clean;
    bool isTakingHeader = false;
    bool isReadingHeader = false;
    bool hasStoreFailed = false;

    CParts& Parts() const;
    void Start(const VObj::CUnicodeString& folder, const VObj::CUnicodeString& workingFolder);
    void Reset();

    // BatchCopy.cpp
    CPageSetResult SaveCopy(VObj::CUnicodeStringView folder, CBatchPagesArray copiedPages,
                            IProcessingCallback* callback, IPageProcessingListener* listener,
                            VObj::CPtr<IDocument>* copy);
    CPageSetResult CopyContentFrom(CBatch& source, const CBatchPagesArray& copiedPages, IProcessingCallback* callback,
                                   IPageProcessingListener* listener);
    void ReservePageIdsOf(const CBatch& source);
    void CopyDocumentDataFrom(CBatch& source);
    // BatchLifecycle.cpp
    static void CheckDocumentIsIn(VObj::CUnicodeStringView folder);
    void OpenContent();
    void CloseContent();
    void BringToRest();
    enum class EOldDocument { Replaced, Refused };
    void Create(const VObj::CUnicodeString& path, EOldDocument oldDocument);
    void StoreNewHeader();
    void ReplaceOldDocument();
    void SettleFolder();
    void DeleteContent();
    // BatchConversion.cpp
    bool ConvertOldDocument(const VObj::CUnicodeString& folder);
    // BatchUserData.cpp
    void LoadUserData();
    void SaveUserData();
    void StoreOptions();
    void StoreUserProperties();
    // BatchFlushing.cpp
    VObj::CUnicodeString ChooseWorkingFolder(const VObj::CUnicodeString& path) const;
    void MoveToDisk();
    void StoreHeaderIn(const VObj::CUnicodeString& folder);
    // BatchRepair.cpp
    static bool HasTracesOfDocument(VObj::CUnicodeStringView folder);
    void RepairHeader();
    bool LoadHeaderCopy();
    void SettleUnnamedData();
    void RestoreLostPages();
    // BatchHeader.cpp
    bool LockFirst(EWait wait);
    void CheckSession();
    void ReadHeader();
    void ReadHeaderAgain() noexcept;
    void WriteHeader();
    void SerializeHeader(VObj::CArchive& archive);
    void SerializeLocks(VObj::CArchive& archive);
    void CheckOldVersion();
    void ForgetHeader();
    bool IsHeaderOfThisVersion();

    void OnBeforeChange(VObj::IObject& source) override;
    void OnAfterChange(VObj::IObject& source) override;
    void OnSourceDestroyed(VObj::IObject& source, int32_t index) override;
};

}  // namespace Kavari
