/// A copy is a new document. It gets the data of the pages first, one page at a time, and then all the pages together;
/// so it is empty until it is whole.

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
#include "Document/Batch/DocumentFolder.h"
#include "Document/Pages/CopyPageProcessor.h"
#include "Document/Pages/PageSetProcessor.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/FileSystem.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::Verify;

namespace {

constexpr CPageSetResult Incomplete{TPageSetResult::Cancelled, TPageSetResult::PagesLeft};

}  // namespace

CPageSetResult CBatch::SaveCopyAs(VObj::CUnicodeStringView folder, IProcessingCallback* callback,
                                  IPageProcessingListener* listener, VObj::CPtr<IDocument>* copy) {
    return SaveCopy(folder, {}, callback, listener, copy);
}

CPageSetResult CBatch::SavePagesAs(VObj::CUnicodeStringView folder, const CDocumentPagesArray& copiedPages,
                                   IProcessingCallback* callback, IPageProcessingListener* listener,
                                   VObj::CPtr<IDocument>* copy) {
    return SaveCopy(folder, MakeBatchPagesArray(copiedPages), callback, listener, copy);
}

/// Copies all pages when none are given.
CPageSetResult CBatch::SaveCopy(VObj::CUnicodeStringView folder, CBatchPagesArray copiedPages,
                                IProcessingCallback* callback, IPageProcessingListener* listener,
                                VObj::CPtr<IDocument>* copy) {
    Verify(IsOpen() && (copy != nullptr || place.IsOnDisk()));
    const VObj::CUnicodeString path = FileSystem::CanonicalizePath(folder);
    Verify(FileSystem::CmpNames(path, place.folder) != 0);
    CBatchLock lock(*this);
    parts->pages->CheckOwnPages(copiedPages);
    RemoveDuplicatePages(copiedPages);
    parts->pages->CheckPagesNotLockedByOthers(parts->pages->GetPages());
    RemoveUnusedSourceImages();
    const auto newDocument = VObj::Make<CBatch>();
    newDocument->SetSettings(place.settings);
    newDocument->SetFlushingPolicy(place.IsOnDisk() ? TFlushingPolicy::OnDisk : flushingPolicy);
    const bool isFolderNew = !FileSystem::AccessDir(path);
    newDocument->Create(path, EOldDocument::Refused);
    newDocument->flushingPolicy = flushingPolicy;  // from now on: what is on disk stays there
    VObj::CRollback removing([&] {
        if (newDocument->IsOpen()) {
            newDocument->DeleteContent();
        }
        if (isFolderNew) {
            DocumentFolder::RemoveIfEmpty(path);
        }
    });
    const CPageSetResult result = newDocument->CopyContentFrom(*this, copiedPages, callback, listener);
    lock.Unlock();
    if (result.Intersects(Incomplete)) {
        return result;
    }
    if (copy != nullptr) {
        *copy = newDocument;
    } else {
        newDocument->Close();
    }
    removing.Commit();
    return result;
}

CPageSetResult CBatch::CopyContentFrom(CBatch& source, const CBatchPagesArray& copiedPages,
                                       IProcessingCallback* callback, IPageProcessingListener* listener) {
    CBatchFolderExclusiveOperation operation(*this);
    operation.Acquire();
    ReservePageIdsOf(source);
    CBatchLock lock(*this);
    const CBatchPagesArray& allPages = source.parts->pages->GetPages();
    const bool isWhole = copiedPages.empty() || copiedPages.size() == allPages.size();
    std::optional<CEntireDocumentDataLock> sharedData;
    if (isWhole) {  // somebody else who has them can't give them back while the pages are being copied
        sharedData.emplace(*source.parts->entireDocumentData, false, CEntireDocumentDataParts::All());
    }
    CCopyPageProcessor copier(source, *this);
    CPageSetProcessor run(source, copier, callback, listener);
    run.SetPages(isWhole ? allPages : copiedPages);
    CPageSetResult result = run.Process();
    if (result.Intersects(Incomplete)) {
        return result;
    }
    CBatchSourceImagesCollection::CIds sourceImages;
    for (const CBatchPageAttributes& record : copier.GetRecords()) {
        sourceImages.insert(record.sourceImage.id);
    }
    ChangeSourceImages().CopyFrom(source.parts->sourceImages, sourceImages);
    if (place.settings.sourceImageMode == TSourceImageMode::CopyAll) {
        ChangeSourceImages().MakeCopiesOfReferences();
    }
    parts->pages->AddCopiedPages(copier.GetRecords(), *source.parts->pages);
    if (isWhole) {
        CopyDocumentDataFrom(source);
    } else {
        std::ranges::for_each(parts->pages->GetPages(), [](const auto& page) { page->DeleteText(); });
    }
    source.parts->options->CopyTo(*parts->options, CDocumentOptionsParts::All(), COcrOptionsParts::All());
    VObj::CopyObject(*source.parts->debugOptions, *parts->debugOptions);
    SaveOptions();
    lock.Unlock();
    return result.Remove(TPageSetResult::NothingProcessed);
}

/// Data with these ids are nobody's, should the copy be cut short, and not of pages that the document has lost.
void CBatch::ReservePageIdsOf(const CBatch& source) {
    CBatchLock lock(*this);
    parts->pages->SkipIds({source.parts->pages->GetNextId().value});
    lock.Unlock();
}

/// What fits the pages only as long as there are all of them. The source's data are locked.
void CBatch::CopyDocumentDataFrom(CBatch& source) {
    const CEntireDocumentDataLock writing(*parts->entireDocumentData, true, CEntireDocumentDataParts::All());
    parts->entireDocumentData->CopyFrom(*source.parts->entireDocumentData);
    parts->sourcePdfs.CopyFrom(source.parts->sourcePdfs);
    if (source.parts->pageSessions) {
        const auto words = source.GetPageSessionHolder().GetRecognizerSessionHolder().GetDictionaryData();
        if (!words.empty()) {
            GetPageSessionHolder().GetRecognizerSessionHolder().ImportDictionaryData(words);
        }
    }
}

}  // namespace Kavari
