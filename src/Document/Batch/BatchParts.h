#pragma once

#include "Document/Batch/Batch.h"
#include "Document/Batch/BatchHeaderFile.h"
#include "Document/Batch/EntireDocumentData.h"
#include "Document/Batch/PdfRecords.h"
#include "Document/Pages/BatchPages.h"
#include "Foundation/Serialization/LazyPropertySet.h"
#include "Foundation/Tools/Hashes.h"
#include "Tools/DocumentDebugOptions.h"

#include <Kavari/IDocumentOptions.h>

/// For the sources of `CBatch` alone.
namespace Kavari {

struct CBatch::CParts {
    explicit CParts(CBatch& document);

    void MakeHeader(const CBatchPlace& place);

    CBatchLocks locks;
    CBatchSourceImagesCollection sourceImages;
    CBatchFolderExclusiveLock folderLock;
    VObj::CPtr<CBatchPages> pages;
    VObj::CPtr<IDocumentOptions> options;
    VObj::CPtr<CDocumentDebugOptions> debugOptions;
    VObj::CPtr<CEntireDocumentData> entireDocumentData;
    VObj::CPtr<CLazyPropertySet> userProperties;
    /// Of what "user.bin" held when this session last read or wrote it.
    VeskTools::CMD5Context::Hash storedUserProperties{};
    CPdfFontNames pdfFontNames;
    CPdfAttachmentsRecord pdfAttachments;
    /// Null for a document in memory.
    std::unique_ptr<CBatchHeaderFile> header;
};

}  // namespace Kavari
