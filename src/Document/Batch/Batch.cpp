#include "Document/Batch/Batch.h"

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
#include "Document/Batch/BatchSynchronizer.h"
#include "Library/KavariLibrary.h"

#include <VObj/Files/FileSystem.h>

namespace Kavari {

using VObj::Verify;

static constinit const VObj::TError<1> ForkedProcess{
    u"ERR_FORKED_PROCESS",
    u"The document \"%0\" was opened before this process was forked from another one. Open it here as well."};

CBatch::CParts::CParts(CBatch& document)
    : locks(document.place),
      sourceImages(document.place, locks),
      folderLock(document.place, locks),
      pages(VObj::Make<CBatchPages>(document)),
      options(VObj::Make<CDocumentOptions>()),
      debugOptions(VObj::Make<CDocumentDebugOptions>()),
      entireDocumentData(VObj::Make<CEntireDocumentData>(document)),
      userProperties(VObj::Make<CLazyPropertySet>()),
      processor(VObj::Make<CBatchProcessor>(document)),
      sourcePdfs(document) {
    options->ResetToDefaults();
    debugOptions->ResetToDefaults();
    if (document.place.IsOnDisk()) {
        MakeHeader(document.place);
    } else {
        memoryFolder.Open(document.place.workingFolder, VObj::EOpen::Read);
    }
}

void CBatch::CParts::MakeHeader(const CBatchPlace& place) {
    header = std::make_unique<CBatchHeaderFile>(place, [this] {
        sourceImages.BringToRest();
        pages->CloseJointStorage();
    });
}

void CBatch::CParts::CheckProcess(const CBatchPlace& place) const {
    if (!IsOfThisProcess()) {
        VObj::GenerateCheck(ForkedProcess, place.folder);
    }
}

CBatch::CBatch() {
    EnsureKavariLibrary();
}

CBatch::~CBatch() {
    if (state == EState::Ready) {
        VObj::WarnAndContinue([this] { Close(); });
    }
    if (IsOpen()) {
        VObj::WarnAndContinue([this] { Reset(); });
    }
}

CBatch::CParts& CBatch::Parts() const {
    Verify(parts != nullptr, u"The document isn't open.");
    return *parts;
}

/// Makes what exists while the document is open.
void CBatch::Start(const VObj::CUnicodeString& folder, const VObj::CUnicodeString& workingFolder) {
    state = EState::Working;
    place.folder = folder;
    place.workingFolder = workingFolder;
    parts = std::make_unique<CParts>(*this);
    parts->options->AddListener(*this, 0);
    parts->locks.OpenSession();
}

/// Lets go of all that and is as good as new. The listeners hear of it when it is done.
void CBatch::Reset() {
    if (parts) {
        parts->pages->DetachAllPages();
    }
    const std::unique_ptr<CParts> closing = std::move(parts);
    if (closing) {
        closing->options->RemoveListener(*this);
        closing->header.reset();
        if (closing->locks.HasSession()) {
            closing->locks.CloseSession();
        }
        if (!closing->IsOfThisProcess()) {
            closing->memoryFolder.Abandon();
        } else if (closing->memoryFolder.IsOpen()) {
            closing->memoryFolder.Close();
            VObj::WarnAndContinue([this] { VObj::FileSystem::DelTree(place.workingFolder); });
        }
    }
    place.folder.clear();
    place.workingFolder.clear();
    state = EState::Constructed;
    headerState = EHeaderState::Clean;
    lockCount = 0;
    if (closing) {
        VObj::WarnAndContinue([&] { closing->pages->GetNotifications().Flush(); });
    }
}

VObj::CUnicodeString CBatch::GetTempFolder() {
    Verify(IsOpen());
    const VObj::CUnicodeString folder = VObj::FileSystem::MergePath(place.workingFolder, u"temp");
    VObj::FileSystem::MakeDir(folder, VObj::EBelongs::ToFolder);
    return folder;
}

void CBatch::SetSettings(const CDocumentSettings& settings) {
    const auto isForOneUser = [](const CDocumentSettings& some) {
        return some.flags.Has(TDocumentSettingsFlag::SingleUser);
    };
    Verify(state == EState::Constructed || isForOneUser(settings) == isForOneUser(place.settings));
    const bool mustCopy = settings.sourceImageMode == TSourceImageMode::CopyAll &&
                          place.settings.sourceImageMode != TSourceImageMode::CopyAll;
    place.settings = settings;
    if (mustCopy && IsOpen()) {
        CopyReferencedSourceImages();
    }
}

void CBatch::SetSettingsFlags(VObj::CEnumSet<TDocumentSettingsFlag> flags) {
    CDocumentSettings settings = place.settings;
    settings.flags = flags;
    SetSettings(settings);
}

void CBatch::CopyReferencedSourceImages() {
    CBatchLock lock(*this);
    ChangeSourceImages().MakeCopiesOfReferences();
    lock.Unlock();
}

VObj::CArray<VObj::CUnicodeString> CBatch::GetPdfFontNames() const {
    return GetSourcePdfs().fontNames.GetNames();
}

IPdfAttachments& CBatch::GetPdfAttachments(IProcessingCallback* callback) {
    CPdfAttachments& attachments = *GetSourcePdfs().attachments;
    attachments.Synchronize(VObj::CPtr<IProcessingCallback>(callback));
    return attachments;
}

bool CBatch::IsDocumentSynthesisCurrent() {
    CBatchDocumentData& data = EntireDocumentData().SynthesisData();
    data.Refresh();  // somebody else may have synthesised the pages
    const CBatchPagesArray& pages = Pages().GetPages();
    return std::ranges::none_of(pages, [](const auto& page) { return page->IsDocumentSynthesisRequired(); }) &&
           data.AreGlobalDataPagesCurrent();
}

// The parts

IDocumentPages& CBatch::GetPages() {
    return Pages();
}

CBatchPages& CBatch::Pages() const {
    return *Parts().pages;
}

IDocumentOptions& CBatch::GetOptions() {
    return *Parts().options;
}

IEntireDocumentData& CBatch::GetEntireDocumentData() {
    return EntireDocumentData();
}

CEntireDocumentData& CBatch::EntireDocumentData() const {
    return *Parts().entireDocumentData;
}

IPropertySet& CBatch::GetUserProperties() {
    return *Parts().userProperties;
}

IDocumentProcessor& CBatch::GetProcessor() {
    return *Parts().processor;
}

const IDocumentDebugOptions& CBatch::GetDocumentDebugOptions() const {
    return *Parts().debugOptions;
}

const CBatchLocks& CBatch::GetLocks() const {
    return Parts().locks;
}

const CBatchSourceImagesCollection& CBatch::GetSourceImages() const {
    return Parts().sourceImages;
}

const CSourcePdfs& CBatch::GetSourcePdfs() const {
    return Parts().sourcePdfs;
}

CBatchLocks& CBatch::ChangeLocks() {
    Verify(lockCount > 0 && !isReadingHeader);
    return Parts().locks;
}

CBatchSourceImagesCollection& CBatch::ChangeSourceImages() {
    Verify(lockCount > 0 && !isReadingHeader);
    return Parts().sourceImages;
}

CSourcePdfs& CBatch::ChangeSourcePdfs() {
    Verify(lockCount > 0 && !isReadingHeader);
    return Parts().sourcePdfs;
}

void CBatch::RemoveStaleLocks() {
    for (const CPageId id : ChangeLocks().RemoveStaleLocks()) {
        if (CBatchPage* const page = parts->pages->GetPageById(id)) {
            VObj::WarnAndContinue([&] { parts->pages->FollowStoredItems(*page); });
        }
    }
}

void CBatch::CleanUpLater(std::function<void()> cleanUp) {
    if (Parts().header) {
        parts->header->CleanUpLater(std::move(cleanUp));
    } else {
        VObj::WarnAndContinue(cleanUp);
    }
}

// What works on pages

CPageSessionHolder& CBatch::GetPageSessionHolder() {
    if (!Parts().pageSessions) {
        parts->pageSessions = VObj::Make<CPageSessionHolder>(GetRecognizerSessionParams(*parts->options));
    }
    return *parts->pageSessions;
}

void CBatch::ReleasePageSession(CPageId id) {
    if (Parts().pageSessions) {
        parts->pageSessions->ReleasePageSession(id);
    }
}

void CBatch::OnPageProcessed() {
    if (Parts().pageSessions) {
        parts->pageSessions->OnPageProcessed();
    }
}

IDocumentCharRecognizer& CBatch::GetCharRecognizer() {
    if (!Parts().charRecognizer) {
        parts->charRecognizer = VObj::Make<CBatchCharRecognizer>(*this);
    }
    return *parts->charRecognizer;
}

IDocumentExporter& CBatch::GetExporter() {
    if (!Parts().exporter) {
        auto exporter = VObj::CreateObject<IDocumentExporter>(u"Kavari.DocumentExporter");
        exporter->SetDocument(*this);
        parts->exporter = std::move(exporter);
    }
    return *parts->exporter;
}

IRecognizerSessionHolder& CBatch::GetRecognizerSessionHolder() {
    return GetPageSessionHolder().GetRecognizerSessionHolder();
}

void CBatch::SetRecognizerSessionHolder(IRecognizerSessionHolder& holder) {
    GetPageSessionHolder().SetRecognizerSessionHolder(dynamic_cast<CRecognizerSessionHolder&>(holder));
}

VObj::CPtr<IBatchPagesProcessQueue> CBatch::GetProcessQueue(bool usesWorkers) {
    if (usesWorkers) {
        GetProcessesAdjuster();
        return parts->workerQueue;
    }
    if (!Parts().ownQueue) {
        parts->ownQueue = VObj::Make<CBatchPagesInprocProcessQueue>();
    }
    return parts->ownQueue;
}

IDocumentProcessesAdjuster& CBatch::GetProcessesAdjuster() {
    if (!Parts().workerQueue) {
        parts->workerQueue = VObj::Make<CBatchPagesOutprocProcessQueue>();
    }
    return *parts->workerQueue;
}

// The folder

void CBatch::AcquireFolderExclusive() {
    CBatchFolderGuard guard(Parts().folderLock);
    parts->folderLock.CheckNotConcurrentlyAccessed();
    CBatchLock lock(*this);
    RemoveStaleLocks();
    lock.Unlock();
    parts->folderLock.Enter();
}

bool CBatch::TryAcquireFolderExclusive() {
    if (!Parts().folderLock.TryEnter()) {
        return false;
    }
    const VObj::CRollback leaving([this] { parts->folderLock.Leave(); });
    const bool isAlone = parts->folderLock.IsNotConcurrentlyAccessed();
    if (isAlone) {
        AcquireFolderExclusive();
    }
    return isAlone;
}

void CBatch::ReleaseFolderExclusive() {
    Parts().folderLock.Leave();
}

void CBatch::RunSynchronizer() {
    {
        const CBatchLock lock(*this);
        if (CBatchSynchronizer(*this).IsSynchronized()) {
            return;
        }
    }
    CBatchFolderExclusiveOperation operation(*this);
    operation.Acquire();
    // Before, so that data of deleted pages go which others would lie over; afterwards, so that no crash brings the old
    // ids back.
    BringToRest();
    CBatchSynchronizer(*this).SynchronizeStorages();
    BringToRest();
}

// What the options tell

void CBatch::OnBeforeChange(VObj::IObject&) {}

void CBatch::OnAfterChange(VObj::IObject&) {
    const bool wantsAnotherRecognizer =
        Parts().pageSessions && parts->pageSessions->GetParams() != GetRecognizerSessionParams(*parts->options);
    if (wantsAnotherRecognizer) {
        // The words that somebody has registered are known to the next one, too.
        const CRecognizerDictionaries words = parts->pageSessions->GetRecognizerSessionHolder().GetDictionaryData();
        parts->pageSessions = nullptr;
        if (!words.empty()) {
            GetPageSessionHolder().GetRecognizerSessionHolder().ImportDictionaryData(words);
        }
    }
}

void CBatch::OnSourceDestroyed(VObj::IObject&, int32_t) {}

}  // namespace Kavari
