#pragma once

#include "Document/Read/PageDataImpl.h"
#include "Document/Read/PageForParams.h"
#include "Document/Records/PageEvents.h"

#include <Export/IExporter.h>
#include <Kavari/IExportPagePreprocessor.h>

/// PDF files in two stages:
///
///     ExportPagePreprocessor.h    prepares one page, without its document
///     ExportTaskSupplier.h        gives the prepared pages to the exporter
///     ExportPdfFileMerger.h       makes one file of several
namespace Kavari {

/// A prepared page. Hosts keep such pages.
class CExportPagePreprocessedData final : public VObj::IObject {
public:
    static constexpr const char16_t* ClassName = u"Kavari.ExportPagePreprocessedData";

    CExportPagePreprocessedData() = default;
    CExportPagePreprocessedData(VObj::CPtr<Export::IExportPageTask> preparedPage, const CPageHash& contentHash)
        : task(std::move(preparedPage)), hash(contentHash) {
        VObj::Verify(static_cast<bool>(task));
    }

    /// Null in an empty one.
    const VObj::CPtr<Export::IExportPageTask>& GetTask() const noexcept { return task; }
    /// See `ComputeContentHash`; zeros when nobody knows what the page was then.
    const CPageHash& GetContentHash() const noexcept { return hash; }
    /// The task, an object, and the hash, which the first ones lack.
    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::CPtr<Export::IExportPageTask> task;
    CPageHash hash{};
};

/// Another one once the page's picture has changed, or what was found on it.
CPageHash ComputeContentHash(const CPortablePart& attributes, const CPortablePart& ocrData);

/// The parts of a page as objects to work on.
class CExportPageWork {
protected:
    explicit CExportPageWork(const CExportPageParts& parts);

    CPageDataImpl::CSourceReader MakeSourceReader(const CPortablePart& sourceImage) const;

    const VObj::CPtr<IPageProcessingData> source;
    const VObj::CPtr<CPageSessionHolder> sessions;
    CBatchPageDataTranslator pageTranslator;
};

/// A page without its document, as exporters read it. It keeps all that it gives out.
class CExportPageDataImpl final : private CExportPageWork, public CPageDataImpl {
public:
    explicit CExportPageDataImpl(const CExportPageParts& parts)
        : CExportPageWork(parts), CPageDataImpl(pageTranslator, sessions.Get(), MakeSourceReader(parts.sourceImage)) {}

    IDocumentOptions& GetOptions() const { return source->GetDocumentOptions(); }
};

class CExportPagePreprocessor final : public IExportPagePreprocessor {
public:
    CPortablePart PreprocessPage(const CExportPageParts& parts, IProcessingCallback* callback) override;
};

/// For files that are not written from the pages of a document. The options are used at once.
VObj::CPtr<Export::IPdfExporter> MakePdfExporter(const IDocumentOptions& options, IProcessingCallback* callback);

}  // namespace Kavari
