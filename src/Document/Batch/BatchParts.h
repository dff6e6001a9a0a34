#pragma once

#include "Document/Background/InprocProcessQueue.h"
#include "Document/Background/OutprocProcessQueue.h"
#include "Document/Batch/Batch.h"
#include "Document/Batch/BatchHeaderFile.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Pdf/SourcePdfs.h"
#include "Document/Processor/BatchProcessor.h"
#include "Document/Read/BatchCharRecognizer.h"
#include "Document/Read/PageSessionHolder.h"
#include "Foundation/Damage.h"
#include "Foundation/Serialization/LazyPropertySet.h"
#include "Library/DocumentDebugOptions.h"
#include "Options/DocumentOptions.h"

#include <Kavari/IDocumentExporter.h>

#include <unistd.h>

/// For the sources of `CBatch` alone.
namespace Kavari {

struct CBatch::CParts {
    explicit CParts(CBatch& document);

    void MakeHeader(const CBatchPlace& place);
    /// False in a process that was forked since the document was opened. It has no part in the session: all that is
    /// left to do for the document is its parent's.
    bool IsOfThisProcess() const noexcept { return process == getpid(); }
    /// Raises in such a process.
    void CheckProcess(const CBatchPlace& place) const;

    const pid_t process = getpid();
    CBatchLocks locks;
    CBatchSourceImagesCollection sourceImages;
    CBatchFolderExclusiveLock folderLock;
    VObj::CPtr<CBatchPages> pages;
    VObj::CPtr<CDocumentOptions> options;
    VObj::CPtr<CDocumentDebugOptions> debugOptions;
    VObj::CPtr<CEntireDocumentData> entireDocumentData;
    VObj::CPtr<CLazyPropertySet> userProperties;
    // As this session last read or wrote them.
    VObj::CPtr<CDocumentOptions> storedOptions;
    CLazyPropertySet storedUserProperties;
    VObj::CPtr<CBatchProcessor> processor;
    CSourcePdfs sourcePdfs;
    // Null until they are needed.
    VObj::CPtr<CPageSessionHolder> pageSessions;
    VObj::CPtr<CBatchCharRecognizer> charRecognizer;
    VObj::CPtr<CBatchPagesInprocProcessQueue> ownQueue;
    VObj::CPtr<CBatchPagesOutprocProcessQueue> workerQueue;
    /// The header has to be stored as one of this version before anybody else reads it.
    bool isOfOldVersion = false;
    /// Null for a document in memory...
    std::unique_ptr<CBatchHeaderFile> header;
    /// ... whose folder is held instead, so that no other one uses it.
    VObj::CFile memoryFolder;
    /// A layer above documents, so it goes first. Null until it is needed.
    VObj::CPtr<IDocumentExporter> exporter;
};

}  // namespace Kavari
