#include "Document/DocumentSynthesis/PageDataSupplier.h"

#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pdf/PdfExportDataExtractor.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>

namespace Kavari {

CPageDataSupplier::CPageDataSupplier(CBatch& suppliedDocument, CBatchPagesArray suppliedPages,
                                     const IDocumentOptions& options)
    : document(suppliedDocument),
      pages(suppliedDocument, std::move(suppliedPages),
            options.GetExportOptions()->GetAttributes().Has(TExportOptions::KeepPagesInMemory)),
      collectsImportantAreas(
          options.GetExportOptions()->GetPdfOptions()->GetAttributes().Has(TPdfExportOptions::CollectPdfExportData)) {}

void CPageDataSupplier::SupplyPage(CPageId id) {
    pages.SupplyPage(id, {}, document.EntireDocumentData().SynthesisData().GetGlobalData());
}

VObj::CArray<Export::CImportantArea> CPageDataSupplier::GetImportantAreas(CPageId id) {
    if (!collectsImportantAreas) {
        return {};
    }
    CBatchPage& page = pages.GetPage(id);
    return CPdfExportDataExtractor(*page.GetLayout(), *page.GetTextStorage()).GetImportantAreas();
}

}  // namespace Kavari
