#include "Export/FileExporter.h"

#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/DocumentSupplier.h"
#include "Document/DocumentSynthesis/PageDataSupplier.h"
#include "Document/DocumentSynthesis/TextStyleNameTool.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pdf/ErasedNames.h"
#include "Document/Pdf/PdfOutlineExtractor.h"
#include "Export/ExportPlan.h"
#include "Export/Params/ExportParamsCreator.h"
#include "Export/Params/FormatParams.h"
#include "Export/TrackedChanges.h"
#include "Library/DefaultOptions.h"
#include "Options/DocumentMetadata.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/Export/IPdfExternalOutline.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <optional>

namespace Kavari {

namespace {

VObj::CPtr<VObj::IObject> MakeFileParams(CBatch& document, const CBatchPagesArray& pages, VObj::CUnicodeStringView path,
                                         const CExportRequest& request, Export::IPaintedOverRegionsCallback* covers) {
    const auto options = WithoutErasedNames(*request.options, pages, covers);
    CExportInputs inputs{*options, document.GetDocumentDebugOptions(), pages};
    inputs.pdfFontNames = document.GetPdfFontNames();
    inputs.fileName = VObj::FileSystem::GetName(path);
    inputs.sideFolder = VObj::FileSystem::GetNameExt(GetSideFolder(path));
    inputs.covers = covers;
    inputs.callback = request.callback;
    inputs.introPage = request.introPage;
    return request.isOfPictures ? VObj::Make<Export::IPdfExportParams>(BuildImagePdfParams(inputs))
                                : CreateExportParams(request.format, inputs);
}

void ExportImages(CBatch& document, const CBatchPagesArray& pages, VObj::CUnicodeStringView path,
                  const CExportRequest& request, VObj::CPtr<VObj::IObject> params,
                  const Export::CExportSources& sources) {
    const auto exporter = VObj::CreateObject<Export::IPdfExporter>(u"OCRExport.PDFExporter");
    exporter->SetParams(std::move(params));
    exporter->SetTaskExecutor(request.executor);
    const auto supplier = VObj::Make<CPageDataSupplier>(document, pages, *request.options);
    exporter->ExportImages(*supplier, path, sources);
}

void ExportTexts(CBatch& document, const CBatchPagesArray& pages, VObj::CUnicodeStringView path,
                 const CExportRequest& request, VObj::CPtr<VObj::IObject> params,
                 const Export::CExportSources& sources) {
    using EAccess = CDocumentSupplier::EAccess;
    const IExportOptions& options = *request.options->GetExportOptions();
    const bool showsNoText = request.format == TDocumentExportFormat::Pdf &&
                             options.GetPdfOptions()->GetExportMode() == TPdfExportMode::ImageOnly;
    const auto supplier =
        VObj::Make<CDocumentSupplier>(document, pages, showsNoText ? EAccess::ReadFresh : EAccess::Read,
                                      options.GetAttributes().Has(TExportOptions::KeepPagesInMemory));
    const auto names = VObj::Make<CTextStyleNameTool>();
    const CTextStyleNameToolStyles namedStyles(names, supplier->GetGlobalData()->GetStyles());

    const auto exporter = VObj::CreateObject<Export::IExporter>(u"OCRExport.Exporter");
    exporter->SetParams(std::move(params));
    exporter->SetStyleNameSupport(names);
    exporter->SetTaskExecutor(request.executor);
    exporter->Export(GetExporterFormat(request.format), *supplier, path, sources);
}

/// Of the bookmarks that the host has set.
template <class Function>
void ForEachTitle(const IPdfExternalOutlineNodes& nodes, const Function& function) {
    for (int32_t i = 0; i < nodes.GetCount(); ++i) {
        IPdfExternalOutlineNode& node = *nodes.GetAt(i);
        VObj::CUnicodeString title(node.GetCaption());
        function(title);
        node.SetCaption(title);
        ForEachTitle(*node.GetChildren(), function);
    }
}

}  // namespace

VObj::CPtr<IDocumentOptions> WithoutErasedNames(IDocumentOptions& options, const CBatchPagesArray& pages,
                                                Export::IPaintedOverRegionsCallback* covers) {
    const IDocumentMetadata& known = *options.GetDocumentMetadata();
    const VObj::CUnicodeString author = CDocumentMetadata::GetAuthorText(known);
    VObj::CArray<VObj::CUnicodeString> texts{known.GetTitle(), author, known.GetSubject(), known.GetKeywords()};
    for (const auto& [name, text] : known.GetDictionary()) {
        texts.push_back(text);
    }
    const CErasedNames names(pages, VObj::JoinStrings(texts, u"\n"), covers, CErasedNames::EUnknown::AnyWord);
    if (names.IsEmpty() && options.GetExportOptions()->GetPdfOptions()->GetExternalOutline()->GetCount() == 0) {
        return VObj::CPtr<IDocumentOptions>(&options);
    }
    VObj::CPtr<IDocumentOptions> copy = MakeEmptyDocumentOptions();
    options.CopyTo(*copy, CDocumentOptionsParts::All(), COcrOptionsParts::All());
    IDocumentMetadata& shown = *copy->GetDocumentMetadata();
    const auto withoutNames = [&](const VObj::CUnicodeString& text) {
        return names.AreIn(text) ? VObj::CUnicodeString() : text;
    };
    shown.SetTitle(withoutNames(known.GetTitle()));
    shown.SetSubject(withoutNames(known.GetSubject()));
    shown.SetKeywords(withoutNames(known.GetKeywords()));
    if (names.AreIn(author)) {
        shown.SetAuthor({});
        shown.GetAuthors()->RemoveAll();
    }
    std::erase_if(shown.GetDictionary(), [&](const auto& entry) { return names.AreIn(entry.second); });
    const IPdfExternalOutlineNodes& bookmarks = *copy->GetExportOptions()->GetPdfOptions()->GetExternalOutline();
    HideErasedNames(pages, covers, [&](const auto& function) { ForEachTitle(bookmarks, function); });
    return copy;
}

bool IsImageOnlyPdf(TDocumentExportFormat format, const IExportOptions& options) {
    const IPdfExportOptions& pdf = *options.GetPdfOptions();
    return format == TDocumentExportFormat::Pdf && pdf.GetExportMode() == TPdfExportMode::ImageOnly &&
           !pdf.GetAttributes().Has(TPdfExportOptions::ProhibitUseImageOnlyExporter);
}

VObj::CPtr<VObj::IObject> MakePdfParams(CBatch& document, IDocumentOptions& options, const CBatchPagesArray& pages,
                                        VObj::CUnicodeStringView path, IProcessingCallback* callback) {
    const CExportRequest request{
        .format = TDocumentExportFormat::Pdf, .options = VObj::CPtr(&options), .callback = callback};
    return MakeFileParams(document, pages, path, request, nullptr);
}

VObj::CPtr<Export::IPdfExporter> MakePdfExporter(CBatch& document, const CBatchPagesArray& pages,
                                                 VObj::CUnicodeStringView path, IProcessingCallback* callback) {
    auto exporter = VObj::CreateObject<Export::IPdfExporter>(u"OCRExport.PDFExporter");
    exporter->SetParams(MakePdfParams(document, document.GetOptions(), pages, path, callback));
    return exporter;
}

void ExportToFile(CBatch& document, const CBatchPagesArray& pages, VObj::CUnicodeStringView path,
                  const CExportRequest& request, CExporterCallbackImpl& callback) {
    for (const auto& page : pages) {
        page->EnsureEntireDocumentDataVersion();
    }
    Export::CExportSources sources{callback};
    VObj::CPtr<CPaintedOverRegionsCallbackTranslator> paintedOver;
    if (request.paintedOver != nullptr) {
        paintedOver = VObj::Make<CPaintedOverRegionsCallbackTranslator>(*request.paintedOver);
        sources.paintedOver = paintedOver.Get();
    }
    VObj::CPtr<VObj::IObject> params = MakeFileParams(document, pages, path, request, sources.paintedOver);
    VObj::CPtr<CPdfOutlineExtractor> outline;
    if (request.format == TDocumentExportFormat::Pdf) {
        outline = VObj::Make<CPdfOutlineExtractor>(
            pages, document.GetPdfAttachments(request.callback),
            request.outlines != nullptr ? request.outlines : std::make_shared<CSourceOutlines>(), CBatchPagesArray(),
            paintedOver);
        sources.outline = outline.Get();
    }
    std::optional<CTrackChangesTranslator> changes;
    if (request.changes != nullptr) {
        sources.changes = &changes.emplace(*request.changes, document.Pages());
    }
    callback.CheckCancel();
    const bool isImageOnly =
        request.isOfPictures || IsImageOnlyPdf(request.format, *request.options->GetExportOptions());
    const auto write = isImageOnly ? ExportImages : ExportTexts;
    write(document, pages, path, request, std::move(params), sources);
}

}  // namespace Kavari
