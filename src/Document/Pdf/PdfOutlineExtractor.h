#pragma once

#include "Document/Pages/PageArrays.h"

#include <AuxInfo/IDocumentAuxData.h>
#include <Export/IExporter.h>
#include <Kavari/GuidBasedIdentifier.h>
#include <Kavari/IPdfAttachments.h>

#include <map>
#include <memory>

namespace Kavari {

/// The bookmarks of PDF files that pages come from, each file's looked for once: for all extractors of an export.
class CSourceOutlines {
public:
    /// Null for a file without any, or that can't be read: then there is one warning. The page must be held.
    VObj::CPtr<AuxInfo::IPdfSourceOutline> Find(CBatchPage& page);

private:
    std::map<CGuidBasedIdentifier, VObj::CPtr<AuxInfo::IPdfSourceOutline>> outlines;
};

/// Bookmarks and attached files of the PDF files that exported pages come from. Both are looked for once, when they are
/// first asked for. The pages must be held then.
class CPdfOutlineExtractor final : public Export::IPdfOutlineExtractor {
public:
    /// The pages as they are exported, at least one, and those that the file has already. The attachments are those of
    /// their document, which outlives this. Bookmarks don't name what was painted over, or what the host covers of the
    /// exported pages; it may be null.
    CPdfOutlineExtractor(CBatchPagesArray exportedPages, const IPdfAttachments& documentAttachments,
                         std::shared_ptr<CSourceOutlines> sharedOutlines = std::make_shared<CSourceOutlines>(),
                         CBatchPagesArray earlierPages = {},
                         VObj::CPtr<Export::IPaintedOverRegionsCallback> hostCovers = nullptr);

    /// Those of one file after the other, as the pages come from them. A bookmark leads to the exported page that was
    /// its own, the last one if it was exported twice, or nowhere.
    VObj::CArray<Export::CPdfOutlineNode> GetOutline() override;
    /// Of the files as a whole.
    VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>> GetEmbeddedFiles() override;
    /// By the place of the exported page.
    VObj::CMap<int32_t, VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>>> GetPageEmbeddedFiles() override;

private:
    using CFiles = VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>>;
    struct CEmbeddedFiles {
        CFiles ofSources;
        VObj::CMap<int32_t, CFiles> ofPages;
    };
    /// From the places of pages in their file to those in the export.
    using CPlaces = std::map<int32_t, int32_t>;

    const CBatchPagesArray pages;
    const CBatchPagesArray earlier;
    const IPdfAttachments& attachments;
    const std::shared_ptr<CSourceOutlines> sources;
    const VObj::CPtr<Export::IPaintedOverRegionsCallback> covers;
    VObj::COptional<VObj::CArray<Export::CPdfOutlineNode>> outline;
    VObj::COptional<CEmbeddedFiles> embeddedFiles;

    const CEmbeddedFiles& FindEmbeddedFiles();
};

}  // namespace Kavari
