#include "Export/TwoStage/ExportPdfFileMerger.h"

#include "Export/ExporterCallback.h"
#include "Export/TwoStage/ExportPagePreprocessor.h"
#include "Portable/PortablePart.h"

#include <Kavari/IDocumentOptions.h>

namespace Kavari {

void CExportPdfFileMerger::MergeToPdf(VObj::CUnicodeStringView path, const VObj::CArray<VObj::CUnicodeString>& files,
                                      const CPortablePart& options, IProcessingCallback* callback) {
    VObj::Verify(!path.empty() && !files.empty());
    const auto documentOptions = OpenPart<IDocumentOptions>(options, u"Kavari.DocumentOptions");
    CExporterCallbackImpl exporterCallback(VObj::CPtr<IProcessingCallback>(callback), 0);
    MakePdfExporter(*documentOptions, callback)->MergePreparedFiles(path, files, exporterCallback);
}

}  // namespace Kavari
