#include "Export/ExporterCallback.h"

#include "Foundation/ForeignCalls.h"
#include "Foundation/Messages.h"

#include <Kavari/ErrorText.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>

namespace Kavari {

static VObj::CUnicodeString GetEventText(Export::EExportEvent event, VObj::CUnicodeStringView text) {
    switch (event) {
        case Export::EExportEvent::RtfPageTooBig:
            return MSG_EXP_EVENT_RTF_PAGE_TOO_BIG.UnicodeStr();
        case Export::EExportEvent::PdfBadPageSize:
            return MSG_EXP_EVENT_PDF_BAD_PAGE_SIZE.UnicodeStr();
        case Export::EExportEvent::FontNotFound:
            return MSG_EXP_FONT_FACE_NOT_FOUND.SubstParam(text);
        case Export::EExportEvent::FontLacksCharacters:
            return MSG_EXP_EVENT_PDF_FONT_NOT_CONTAIN_ALL_REQUIRED_CHARS.SubstParam(text);
        case Export::EExportEvent::FontNotEmbeddable:
            return MSG_EXP_PDF_FONT_EMBEDDING_PROHIBITED.SubstParam(text);
        case Export::EExportEvent::NoTitle:
            return MSG_EXP_EVENT_PDF_NO_TITLE.UnicodeStr();
        case Export::EExportEvent::NoLanguage:
            return MSG_EXP_EVENT_PDF_NO_LANGUAGE.UnicodeStr();
        case Export::EExportEvent::NoAuthors:
            return MSG_EXP_EBOOK_NO_AUTHORS_PROVIDED.UnicodeStr();
        case Export::EExportEvent::XlsRowsCut:
            return MSG_EXP_XLS_TOO_MANY_ROWS_TABLE_TRUNCATED.UnicodeStr();
        case Export::EExportEvent::XlsxRowsCut:
            return MSG_EXP_XLSX_TOO_MANY_ROWS_TABLE_TRUNCATED.UnicodeStr();
    }
    VObj::GenerateInternalError();
}

/// An error that concerns the pages of one file, not the disk or the machine.
static bool IsOfOneFile(const VObj::CException& exception) {
    const auto* const ofFile = dynamic_cast<const VObj::CFileException*>(&exception);
    return dynamic_cast<const VObj::CCheckException*>(&exception) != nullptr ||
           dynamic_cast<const VObj::CInternalError*>(&exception) != nullptr ||
           (ofFile != nullptr && ofFile->Cause() == VObj::EFileCause::SharingViolation);
}

void CExporterCallbackImpl::BeginFile(VObj::CUnicodeString pageNumbers, int32_t from, int32_t to) {
    VObj::Verify(0 <= from && from <= to && to <= 100);
    filePages = std::move(pageNumbers);
    begin = from;
    end = to;
}

void CExporterCallbackImpl::IgnoreEventsFor(const IExportOptions& options) {
    const IPdfExportOptions& pdf = *options.GetPdfOptions();
    if (pdf.GetAttributes().Has(TPdfExportOptions::SaveToPdfUA) && pdf.GetExportMode() == TPdfExportMode::ImageOnly) {
        ignoredEvents.push_back(Export::EExportEvent::NoLanguage);
    }
}

void CExporterCallbackImpl::CheckCancel() const {
    const bool isCancelled = callback && CallForeign([this] {
                                 callback->ProcessMessages();
                                 return callback->IsCancelled();
                             });
    if (isCancelled) {
        VObj::ThrowUserException();
    }
}

void CExporterCallbackImpl::OnProgress(uint32_t percent) {
    VObj::Verify(percent <= 100);
    if (callback) {
        const int32_t reached = begin + ((end - begin) * static_cast<int32_t>(percent) + 50) / 100;
        CallForeign([&] { callback->SetProgress(reached); });
    }
    CheckCancel();
}

void CExporterCallbackImpl::OnEvent(Export::EExportEvent event, VObj::CUnicodeStringView text) {
    if (std::ranges::count(ignoredEvents, event) == 0) {
        CProcessingMessage message;
        message.text = GetEventText(event, text);
        message.kind = EMessageKind::Warning;
        Report(message);
    }
}

CExporterCallbackImpl::EAfterError CExporterCallbackImpl::OnError(const VObj::CException& exception) {
    if (!callback) {
        return EAfterError::Raise;
    }
    CProcessingMessage message = MakeErrorText(exception);
    if (errorsLeft == 0 || !IsOfOneFile(exception)) {
        Report(message);
        return EAfterError::Stop;
    }
    message.text = MSG_KV_SOME_PAGES_WAS_SKIPPED.SubstParam(filePages, message.text);
    Report(message);
    if (--errorsLeft > 0) {
        return EAfterError::GoOn;
    }
    CProcessingMessage last;
    last.text = MSG_KV_TOO_MANY_EXPORT_ERRORS.UnicodeStr();
    Report(last);
    return EAfterError::Stop;
}

void CExporterCallbackImpl::Report(const CProcessingMessage& message) const {
    if (callback) {
        CallForeign([&] { callback->ReportMessage(message); });
    }
}

const CPaintedOverRegionsCallbackTranslator::CAnswer& CPaintedOverRegionsCallbackTranslator::Ask(int32_t page) {
    auto answer = answers.find(page);
    if (answer == answers.end()) {
        CAnswer given;
        CallForeign([&] {
            given.regions = callback.GetRegions(page);
            if (!given.regions.empty()) {
                given.color = callback.GetColor(page);
                given.keepsText = callback.KeepsText(page);
            }
        });
        answer = answers.emplace(page, std::move(given)).first;
    }
    return answer->second;
}

}  // namespace Kavari
