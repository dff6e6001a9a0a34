#include "Export/DocumentExport.h"

#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/DocumentSynthesizer.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Pdf/PdfOutlineExtractor.h"
#include "Export/ExportPlan.h"
#include "Export/Params/FormatParams.h"
#include "Export/Task/ExportTaskExecutor.h"
#include "Foundation/Interfaces/UndoGroup.h"
#include "Foundation/Messages.h"
#include "Foundation/Tools/PageRanges.h"
#include "Library/DefaultOptions.h"
#include "Library/KavariOptions.h"
#include "Library/StepCallback.h"
#include "Options/Translators/SynthesisOptionsTranslator.h"

#include <Kavari/Export/ICsvExportOptions.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/Export/ITextExportOptions.h>
#include <Kavari/IDocumentDebugOptions.h>
#include <Kavari/IDocumentPageEvents.h>

#include <VObj/Modules/ClassRegistry.h>

#include <list>

namespace Kavari {

namespace {

/// The share of the progress that synthesis takes.
constexpr int32_t SynthesisShare = 5;
constexpr int32_t AllowedErrors = 10;

/// Synthesis always runs to its end: whoever wants to stop waits for it.
class CUncancelledCallback final : public IProcessingCallback {
public:
    explicit CUncancelledCallback(VObj::CPtr<IProcessingCallback> hostCallback) : host(std::move(hostCallback)) {}

    void ProcessMessages() override { host->ProcessMessages(); }
    bool IsCancelled() override { return false; }
    void SetProgress(int32_t percent) override { host->SetProgress(percent); }
    void ReportMessage(const CProcessingMessage& message) override { host->ReportMessage(message); }
    void BeginStage() override { host->BeginStage(); }
    void EndStage() override { host->EndStage(); }

private:
    const VObj::CPtr<IProcessingCallback> host;
};

VObj::CArray<int32_t> GetPageNumbers(const CBatchPagesArray& pages) {
    VObj::CArray<int32_t> numbers;
    std::ranges::transform(pages, std::back_inserter(numbers), [](const auto& page) { return page->GetIndex(); });
    return numbers;
}

bool ShowsPictures(TDocumentExportFormat format, const IExportOptions& options) {
    return (format == TDocumentExportFormat::Pdf &&
            !options.GetPdfOptions()->GetAttributes().Has(TPdfExportOptions::PrepareForInject)) ||
           format == TDocumentExportFormat::Djvu || format == TDocumentExportFormat::Xps;
}

bool MayFail() {
    return !GetKavariOptions()->GetAttributes().Has(TKavariOptions::DontFilterExceptionsInMultiFileExport);
}

/// Whatever goes wrong with a page's picture names the file that the user added.
void ExportAndNameSources(CBatch& document, const CBatchPagesArray& pages, VObj::CUnicodeStringView path,
                          const CExportRequest& request, CExporterCallbackImpl& callback) {
    try {
        ExportToFile(document, pages, path, request, callback);
    } catch (const VObj::CCheckException& exception) {
        const VObj::CUnicodeString text = exception.MessageText();
        const auto page = std::ranges::find_if(
            pages, [&](const auto& shown) { return shown->GetErrorTranslator().TranslateText(text) != text; });
        if (page == pages.end()) {
            throw;
        }
        (*page)->GetErrorTranslator().Rethrow();
    }
}

void SetExported(const CBatchPagesArray& pages) {
    CMultiUndoStackGroup undoGroups;
    for (const auto& page : pages) {
        undoGroups.Add(page->GetUndoManager());
        page->SetExportEvent(true);
    }
    undoGroups.Close();
}

}  // namespace

VObj::CPtr<IDocumentOptions> GetOptionsForExport(IDocumentOptions& options, VObj::CUnicodeStringView optionsText) {
    if (optionsText.empty()) {
        return VObj::CPtr<IDocumentOptions>(&options);
    }
    const auto modificator = VObj::As<IExportOptionsModificator>(GetKavariOptions()->GetAuxiliaryObject());
    VObj::Verify(static_cast<bool>(modificator));
    const VObj::CPtr<IDocumentOptions> copy = MakeEmptyDocumentOptions();
    options.CopyTo(*copy, CDocumentOptionsParts::All(), COcrOptionsParts::All());
    CallForeign([&] { modificator->Modify(*copy->GetExportOptions(), optionsText); });
    return copy;
}

CDocumentExport::CDocumentExport(CBatch& exportedDocument, CExportRequest exportRequest,
                                 VObj::CUnicodeStringView optionsText)
    : document(exportedDocument), request(std::move(exportRequest)) {
    if (!request.options) {
        request.options = GetOptionsForExport(document.GetOptions(), optionsText);
    }
}

TExportResult CDocumentExport::Run(const CBatchPagesArray& pages, IExportPagesSplit& split,
                                   VObj::CUnicodeStringView path) {
    if (pages.empty()) {
        VObj::GenerateCheck(ERR_KV_NO_VALID_PAGES_SELECTED);
    }
    const CBatchPagesLock held(pages);
    CheckTexts(pages);
    if (request.format == TDocumentExportFormat::Pdf) {
        Warn(GetPdfProtectionWarning(*request.options->GetExportOptions()->GetPdfOptions()));
    }
    // Whatever can't be done is found out before the work begins.
    const CExportPlan plan = PlanExport(document, split, pages, path);
    for (const CProcessingMessage& warning : plan.warnings) {
        Warn(warning.text);
    }
    CFilesInWork work(document, plan.files);
    const int32_t begin = Synthesize(pages);
    const auto callback = request.callback != nullptr
                              ? VObj::Make<CStepCallback>(VObj::CPtr(request.callback), begin, 100)
                              : VObj::CPtr<CStepCallback>();
    return WriteFiles(plan.files, plan.GetPageCount(), work, callback.Get());
}

void CDocumentExport::CheckTexts(const CBatchPagesArray& pages) {
    if (IsImageOnlyPdf(request.format, *request.options->GetExportOptions())) {
        return;
    }
    CBatchPagesArray unread;
    std::ranges::copy_if(pages, std::back_inserter(unread), [](const auto& page) { return !page->HasTexts(); });
    if (unread.size() == pages.size()) {
        if (!ShowsPictures(request.format, *request.options->GetExportOptions())) {
            VObj::GenerateCheck(ERR_KV_EXPORT_PAGES_NOT_RECOGNIZED);
        }
        Warn(MSG_KV_EXPORT_WITHOUT_TEXT.UnicodeStr());
    } else if (!unread.empty()) {
        Warn(MSG_KV_EXPORT_PAGES_WITHOUT_TEXT.SubstParam(FormatPageRanges(GetPageNumbers(unread))));
    }
}

int32_t CDocumentExport::Synthesize(const CBatchPagesArray& pages) const {
    const IExportOptions& options = *request.options->GetExportOptions();
    const bool showsNoText = request.format == TDocumentExportFormat::Pdf &&
                             options.GetPdfOptions()->GetExportMode() == TPdfExportMode::ImageOnly;
    if (showsNoText || options.GetAttributes().Has(TExportOptions::ForbidSynthesisBeforeExport)) {
        return 0;
    }
    const CBatchPagesArray old = FindPagesToSynthesize(document, pages);
    if (old.empty() && document.IsDocumentSynthesisCurrent()) {
        return 0;
    }
    std::list<CBatchPageBulkUpdate> bulkUpdates;
    for (const auto& page : old) {
        bulkUpdates.emplace_back(*page);
    }
    VObj::CPtr<IProcessingCallback> callback;
    if (request.callback != nullptr) {
        callback = VObj::Make<CUncancelledCallback>(
            VObj::Make<CStepCallback>(VObj::CPtr(request.callback), 0, SynthesisShare));
    }
    CDocumentSynthesizer(document).Synthesize(MakeDocumentPagesArray(old), callback.Get());
    for (CBatchPageBulkUpdate& update : bulkUpdates) {
        update.Close();
    }
    return SynthesisShare;
}

TExportResult CDocumentExport::WriteFiles(const VObj::CArray<CExportFile>& files, std::size_t pageCount,
                                          CFilesInWork& work, IProcessingCallback* callback) const {
    const VObj::CRollback releasingFonts(ReleaseCachedFonts);  // all files use them
    CExporterCallbackImpl exporterCallback(VObj::CPtr<IProcessingCallback>(callback),
                                           files.size() > 1 && MayFail() ? AllowedErrors : 0);
    exporterCallback.IgnoreEventsFor(*request.options->GetExportOptions());
    CExportRequest fileRequest = request;
    fileRequest.callback = callback;
    // Only texts in PDF files have work that can be done elsewhere.
    const bool hasWorkForOthers = request.format == TDocumentExportFormat::Pdf &&
                                  !IsImageOnlyPdf(request.format, *request.options->GetExportOptions());
    fileRequest.outlines = std::make_shared<CSourceOutlines>();
    CBatchPagesArray exported;
    bool isStopped = false;
    bool isIncomplete = false;
    std::size_t donePages = 0;
    for (const CExportFile& file : files) {
        const auto percent = [&](std::size_t pages) { return static_cast<int32_t>(pages * 100 / pageCount); };
        exporterCallback.BeginFile(FormatPageRanges(GetPageNumbers(file.pages)), percent(donePages),
                                   percent(donePages + file.pages.size()));
        donePages += file.pages.size();
        try {
            if (request.usesWorkers && hasWorkForOthers && !fileRequest.executor) {
                fileRequest.executor = VObj::Make<CExportTaskExecutor>(document, FindNextPages(files));
            }
            if (IsAppended()) {
                work.TakeOldContent(file);
            }
            ExportAndNameSources(document, file.pages, work.GetWorkPath(file), fileRequest, exporterCallback);
            work.SetReady(file);
            exported.insert(exported.end(), file.pages.begin(), file.pages.end());
        } catch (const VObj::CUserException&) {
            isStopped = true;
        } catch (const VObj::CException& exception) {
            using EAfterError = CExporterCallbackImpl::EAfterError;
            const EAfterError next = exporterCallback.OnError(exception);
            if (next == EAfterError::Raise) {
                throw;
            }
            isStopped = next == EAfterError::Stop;
            isIncomplete = true;
        }
        if (isStopped) {
            break;
        }
    }
    if (isStopped && !document.GetDocumentDebugOptions().GetAttributes().Has(
                         TDocumentDebugOptions::DontDeleteExportResultsOnCancel)) {
        return TExportResult::Stopped;
    }
    work.MoveIntoPlace();
    SetExported(exported);
    return isStopped ? TExportResult::Stopped : isIncomplete ? TExportResult::Incomplete : TExportResult::Exported;
}

CBatchPagesArray CDocumentExport::FindNextPages(const VObj::CArray<CExportFile>& files) const {
    CBatchPagesArray pages;
    if (files.size() > 1 && request.paintedOver == nullptr) {
        for (const CExportFile& file : files) {
            pages.insert(pages.end(), file.pages.begin(), file.pages.end());
        }
    }
    return pages;
}

bool CDocumentExport::IsAppended() const {
    const IExportOptions& options = *request.options->GetExportOptions();
    return (request.format == TDocumentExportFormat::Text &&
            options.GetTextOptions()->GetAttributes().Has(TTextExportOptions::AppendToEnd)) ||
           (request.format == TDocumentExportFormat::Csv &&
            options.GetCsvOptions()->GetAttributes().Has(TCsvExportOptions::AppendToEnd));
}

void ReportWarning(IProcessingCallback* callback, VObj::CUnicodeString text) {
    if (callback != nullptr && !text.empty()) {
        CProcessingMessage warning;
        warning.text = std::move(text);
        warning.kind = EMessageKind::Warning;
        CallForeign([&] { callback->ReportMessage(warning); });
    }
}

}  // namespace Kavari
