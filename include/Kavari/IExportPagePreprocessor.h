#pragma once

#include <Kavari/IPortableDocumentManager.h>
#include <Kavari/IProcessingCallback.h>

/// PDF files in two stages: pages are prepared one by one, in other processes perhaps, and written later. Callbacks may
/// be null; `VObj::CUserException` tells that one wanted to stop.
namespace Kavari {

/// "Kavari.ExportPagePreprocessor": the first stage. It needs no document.
class IExportPagePreprocessor : public virtual VObj::IObject {
public:
    /// The parts are those of `IPortableDocumentManager::CreateExportPageParts`. The result is for
    /// `IDocumentExporter::ExportPreprocessedPdf`.
    virtual CPortablePart PreprocessPage(const CExportPageParts& parts, IProcessingCallback* callback) = 0;
};

/// "Kavari.ExportPdfFileMerger"
class IExportPdfFileMerger : public virtual VObj::IObject {
public:
    /// Makes one PDF file of several. The options, "Kavari.DocumentOptions", say how it is secured and so on.
    virtual void MergeToPdf(VObj::CUnicodeStringView path, const VObj::CArray<VObj::CUnicodeString>& files,
                            const CPortablePart& options, IProcessingCallback* callback) = 0;
};

}  // namespace Kavari
