#include "Export/InjectTextLayerProcessor.h"

#include "Document/Batch/Batch.h"
#include "Document/Page/BatchPage.h"
#include "Document/Page/ErasedWords.h"
#include "Document/Pages/PageLocks.h"
#include "Export/DocumentExport.h"
#include "Export/ExportPlan.h"
#include "Foundation/Messages.h"
#include "Foundation/Tools/PageRanges.h"
#include "Layout/Regions.h"
#include "Library/ProcessingStepScope.h"
#include "Library/StepCallback.h"

#include <ImageDocument/IImageDocument.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/IDocumentMetadata.h>
#include <Kavari/IImageDocumentContainer.h>
#include <PdfService/IPdfTextLayers.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Errors/ExportErrors.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

#include <set>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

/// The share of the progress that the export of the texts takes.
constexpr int32_t TextsShare = 70;

bool IsSameFile(VObj::CUnicodeStringView path, VObj::CUnicodeStringView other) {
    return FileSystem::AccessFile(path) && FileSystem::AccessFile(other) &&
           FileSystem::CmpNames(FileSystem::ResolveLinks(path), FileSystem::ResolveLinks(other)) == 0;
}

VObj::CPtr<IExportPagesSplit> MakeSingleFile() {
    return VObj::CreateObject<IExportPagesSplit>(u"Kavari.SingleFileSplit");
}

/// Whatever the document's options say of PDF files, only invisible text is written. A host may still change how texts
/// are read.
VObj::CPtr<IDocumentOptions> MakeOptionsForTexts(const IDocumentOptions& documentOptions,
                                                 VObj::CUnicodeStringView optionsText) {
    const auto copy = VObj::As<IDocumentOptions>(VObj::DuplicateObject(documentOptions));
    // Nobody sees them, and whether they name what is covered would be asked of each page.
    dynamic_cast<IInternalOptionsReset&>(*copy->GetDocumentMetadata()).Reset();
    const auto options = GetOptionsForExport(*copy, optionsText);
    IPdfExportOptions& pdf = *options->GetExportOptions()->GetPdfOptions();
    dynamic_cast<IInternalOptionsReset&>(pdf).Reset();
    pdf.SetExportMode(TPdfExportMode::ImageOnText);
    pdf.SetAttributes({TPdfExportOptions::PrepareForInject, TPdfExportOptions::UseAutoPageSizeAndMargins,
                       TPdfExportOptions::KeepRunningTitles, TPdfExportOptions::DontExportLink,
                       TPdfExportOptions::DontCreateLinearizedPDF});
    return options;
}

/// Text that pages of the source show themselves would be found and copied twice.
class CShownTexts final : public Export::IPaintedOverRegionsCallback {
public:
    explicit CShownTexts(const CBatchPagesArray& exportedPages) : pages(exportedPages) {}

    VObj::CArray<VObj::CPtr<Image::IRegion>> GetRegions(int32_t index) override {
        CBatchPage& page = *pages[static_cast<std::size_t>(index)];
        const auto picture = page.GetImageDocument()->GetImageDocument();
        VObj::CArray<VObj::CRect> places;
        VObj::WarnAndContinue([&] { places = FindShownLetters(page); });
        if (places.empty() || !picture) {
            return {};
        }
        for (VObj::CRect& place : places) {  // without what reaches into other lines
            const int32_t width = (place.right - place.left) / 4;
            const int32_t height = (place.bottom - place.top) / 4;
            place = {place.left + width, place.top + height, place.right - width, place.bottom - height};
        }
        const auto region = CreateRegion();
        region->SetRects(places);
        const VObj::CSize size = picture->GetSize();
        region->Intersect(*CreateRegion({0, 0, size.width, size.height}));
        return {region};
    }
    CBlockColor GetColor(int32_t) override { return WhiteColor; }
    bool KeepsText(int32_t) override { return false; }

private:
    const CBatchPagesArray& pages;
    /// The one that all pages come from. To open it for each would take most of the time.
    VObj::CPtr<AuxInfo::IDocumentAuxData> file;

    VObj::CArray<VObj::CRect> FindShownLetters(CBatchPage& page) {
        file = file ? file : page.GetStorageAuxData();
        if (!file || !page.HasAuxData()) {
            return {};
        }
        constexpr int32_t usualResolution = 300;
        const auto source = page.GetAttributes().picture.sourceInfo;
        const auto text =
            file->MakePageAuxData(page.GetAuxDataPageIndex(), source ? source->resolution.width : usualResolution,
                                  page.GetImageDocument()->GetCoordinatesConverter())
                ->GetTextLayer();
        return text ? text->GetShownLetters() : VObj::CArray<VObj::CRect>();
    }
};

void CheckAreDistinct(const VObj::CArray<int32_t>& pages) {
    std::set<int32_t> known;
    for (const int32_t page : pages) {
        if (!known.insert(page).second) {
            VObj::GenerateCheck(ERR_KV_INJECTTEXTPROC_PAGES_NOT_DISTINCT, VObj::UnicodeStr(page + 1));
        }
    }
}

}  // namespace

/// The file to be made. It takes its place when it is whole.
class CInjectTextLayerProcessor::CTarget {
public:
    CTarget(CBatch& document, CExportPlan plannedFile) : plan(std::move(plannedFile)), work(document, plan.files) {}

    VObj::CUnicodeString GetWorkPath() const { return work.GetWorkPath(plan.files.front()); }
    void MoveIntoPlace() {
        work.SetReady(plan.files.front());
        work.MoveIntoPlace();
    }

private:
    const CExportPlan plan;
    CFilesInWork work;
};

/// The temporary file with the texts.
class CInjectTextLayerProcessor::CTextFile {
public:
    explicit CTextFile(CBatch& document)
        : path(VObj::TempFile::NewInDir(document.GetTempFolder(), u"inject", u"pdf")) {}
    CTextFile(const CTextFile&) = delete;
    CTextFile& operator=(const CTextFile&) = delete;
    ~CTextFile() {
        VObj::WarnAndContinue([this] { VObj::TempFile::Delete(path); });
    }

    const VObj::CUnicodeString path;
};

void CInjectTextLayerProcessor::CheckSettings() const {
    if (settings.pdfAVersion) {
        VObj::GenerateCheck(VObj::ERR_EXPORT_NOT_POSSIBLE, u"PDF/A", u"a file that was there before can't become it.");
    }
}

void CInjectTextLayerProcessor::CheckSources(const CBatchPagesArray& pages) const {
    const auto& sources = document.GetSourceImages();
    const CBatchPage& first = *pages.front();
    for (const auto& page : pages) {
        const VObj::CUnicodeString number = VObj::UnicodeStr(page->GetIndex());
        const CBatchPageSourceImageRef& source = page->GetAttributes().sourceImage;
        const bool isKnown = !source.IsEmpty() && sources.Has(source.id);
        if (isKnown ? !sources.IsPdfSource(source.id) : page->GetTextLayerType() == 0) {
            VObj::GenerateCheck(ERR_KV_INJECTTEXTPROC_SOURCE_NOT_PDF, number);
        }
        if (!isKnown || !FileSystem::AccessFile(sources.GetFilePath(source.id))) {
            VObj::GenerateCheck(ERR_KV_INJECTTEXTPROC_NO_SOURCE_DATA, number);
        }
        if (FileSystem::CmpNames(sources.GetFilePath(source.id),
                                 sources.GetFilePath(first.GetAttributes().sourceImage.id)) != 0) {
            VObj::GenerateCheck(ERR_KV_INJECTTEXTPROC_PAGES_FROM_DIFFERENT_SOURCES, VObj::UnicodeStr(first.GetIndex()),
                                number);
        }
    }
}

TExportResult CInjectTextLayerProcessor::InjectTextLayer(const CDocumentPagesArray& pages,
                                                         VObj::CUnicodeStringView path) {
    if (pages.empty()) {
        return TExportResult::Exported;
    }
    CheckSettings();
    const CBatchPagesArray sorted = SortPagesForExport(document, pages);
    const CBatchPagesLock held(sorted);
    CheckSources(sorted);
    CSource source;
    source.isOwn = true;
    for (const auto& page : sorted) {
        source.pages.push_back(page->GetAttributes().sourceImage.pageIndex);
    }
    CheckAreDistinct(source.pages);
    CTarget target(document, PlanExport(document, *MakeSingleFile(), sorted, path));
    // When it is to be replaced itself, the document has a copy since then.
    const CBatchPageSourceImageRef& reference = sorted.front()->GetAttributes().sourceImage;
    source.path = document.GetSourceImages().GetFilePath(reference.id);
    source.password = reference.password;
    source.translator = sorted.front()->GetErrorTranslator();
    try {
        return Run(sorted, source, target);
    } catch (const VObj::CCheckException&) {
        source.translator.Rethrow();
    }
}

TExportResult CInjectTextLayerProcessor::InjectTextLayerToFile(const CDocumentPagesArray& pages,
                                                               const VObj::CArray<int32_t>& sourceIndexes,
                                                               VObj::CUnicodeStringView sourcePath,
                                                               VObj::CUnicodeStringView path) {
    VObj::Verify(pages.size() == sourceIndexes.size());
    if (pages.empty()) {
        return TExportResult::Exported;
    }
    CheckSettings();
    CheckAreDistinct(sourceIndexes);
    const CBatchPagesArray sorted = SortPagesForExport(document, pages);
    VObj::Verify(sorted.size() == pages.size());
    const CBatchPagesLock held(sorted);
    CSource source{VObj::CUnicodeString(sourcePath), {}, {}, settings.placesByImage};
    for (const auto& page : sorted) {
        const auto place = std::ranges::find(pages, VObj::CPtr<IDocumentPage>(page));
        source.pages.push_back(sourceIndexes[static_cast<std::size_t>(place - pages.begin())]);
        if (IsSameFile(path, page->GetCreateEvent()->GetSourceFilePath())) {
            VObj::GenerateCheck(ERR_KV_INJECTTEXTPROC_SAME_FILE_FOR_SAVE);
        }
    }
    if (IsSameFile(path, sourcePath)) {
        VObj::GenerateCheck(ERR_KV_INJECTTEXTPROC_SAME_FILE_FOR_SAVE);
    }
    CTarget target(document, PlanExport(document, *MakeSingleFile(), sorted, path));
    return Run(sorted, source, target);
}

TExportResult CInjectTextLayerProcessor::Run(const CBatchPagesArray& pages, const CSource& source,
                                             CTarget& target) const {
    const CProcessingStepScope step{VObj::CPtr(callback)};
    const VObj::CPtr<CPdfDocumentHolder> sourcePdf = Open(source);
    if (source.isOwn) {
        WarnOfErased(pages);
    }
    const CTextFile texts(document);
    const TExportResult result = ExportTexts(pages, source, texts.path);
    if (result != TExportResult::Exported) {
        return result;
    }
    if (!VObj::Swallow<VObj::CUserException>(
            [&] { Inject(*sourcePdf->GetDocument(), pages, source, texts.path, target.GetWorkPath()); })) {
        return TExportResult::Stopped;
    }
    sourcePdf->Close();  // it may be what is replaced
    target.MoveIntoPlace();
    return TExportResult::Exported;
}

void CInjectTextLayerProcessor::WarnOfErased(const CBatchPagesArray& pages) const {
    VObj::CArray<int32_t> numbers;
    for (const auto& page : pages) {
        if (!FindErasedPlaces(page->GetAttributes().picture.history)->IsEmpty()) {
            numbers.push_back(page->GetIndex());
        }
    }
    if (!numbers.empty()) {
        ReportWarning(callback, MSG_KV_INJECTTEXTPROC_SHOWS_ERASED.SubstParam(FormatPageRanges(std::move(numbers))));
    }
}

VObj::CPtr<CPdfDocumentHolder> CInjectTextLayerProcessor::Open(const CSource& source) const {
    auto holder = VObj::Make<CPdfDocumentHolder>();
    if (!holder->OpenWithPassword(source.path, source.password, VObj::CPtr(callback), source.translator)) {
        VObj::GenerateCheck(ERR_KV_INJECTTEXTPROC_SOURCE_NOT_OPEN, source.path);
    }
    for (const int32_t page : source.pages) {
        if (page < 0 || page >= holder->GetDocument()->GetPageCount()) {
            VObj::GenerateCheck(ERR_KV_INJECTTEXTPROC_NO_SUCH_PAGE, VObj::UnicodeStr(page + 1));
        }
    }
    if (std::ranges::any_of(holder->GetDocument()->GetFormFields(), &PdfService::CPdfFormField::isSigned)) {
        ReportWarning(callback, MSG_KV_INJECTTEXTPROC_SIGNATURE_ENDS.UnicodeStr());
    }
    return holder;
}

TExportResult CInjectTextLayerProcessor::ExportTexts(const CBatchPagesArray& pages, const CSource& source,
                                                     VObj::CUnicodeStringView path) const {
    const auto options = MakeOptionsForTexts(document.GetOptions(), settings.optionsText);
    const auto progress = callback != nullptr ? VObj::Make<CStepCallback>(VObj::CPtr(callback), 0, TextsShare)
                                              : VObj::CPtr<CStepCallback>();
    CExportRequest request{.format = TDocumentExportFormat::Pdf, .options = options};
    request.usesWorkers = settings.usesWorkers;
    request.callback = progress.Get();
    const auto shown = source.isOwn ? VObj::Make<CShownTexts>(pages) : VObj::CPtr<CShownTexts>();
    request.paintedOver = shown.Get();
    return CDocumentExport(document, std::move(request), {}).Run(pages, *MakeSingleFile(), path);
}

void CInjectTextLayerProcessor::Inject(PdfService::IPdfDocument& pdf, const CBatchPagesArray& pages,
                                       const CSource& source, VObj::CUnicodeStringView texts,
                                       VObj::CUnicodeStringView path) const {
    const auto textsPdf = VObj::Make<CPdfDocumentHolder>();
    VObj::Verify(textsPdf->OpenWithPassword(texts, {}, nullptr));
    PdfService::CTextLayerRules rules{source.pages, source.isOfPages, {}};
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (settings.keepsSourceText || !pages[i]->HasTexts()) {  // nothing takes the place of what was there
            rules.pagesKeepingTexts.push_back(source.pages[i]);
        }
    }
    rules.deletesOtherPages = settings.deletesOtherPages;
    VObj::CFile target(path, VObj::EOpen::Create);
    const auto progress = VObj::Make<CStepCallback>(VObj::CPtr(callback), TextsShare, 100);
    VObj::CreateObject<PdfService::IPdfTextLayers>(u"PdfService.TextLayers")
        ->Inject(pdf, *textsPdf->GetDocument(), rules, target, [&](int32_t percent) {
            progress->SetProgress(percent);
            if (progress->IsCancelled()) {
                VObj::ThrowUserException();
            }
        });
    target.Close();
}

}  // namespace Kavari
