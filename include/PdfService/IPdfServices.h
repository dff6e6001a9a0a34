#pragma once

#include <PdfService/IPdfDocument.h>

namespace PdfService {

/// Whom the services ask and tell while they open a document.
class IPdfProcessingCallback : public virtual VObj::IObject {
public:
    /// The next password to try; nothing gives up. It is asked until one fits or one comes for the second time.
    virtual VObj::COptional<VObj::CUnicodeString> GetPassword() = 0;
    /// Something is wrong with the file, but it can be read. The services' own reports are of severity 2; their answer
    /// is of no interest.
    virtual bool ReportWarning(int32_t severity, VObj::CUnicodeStringView text) = 0;
    /// The same with the kind of the problem; 0 is a file whose two halves contradict each other.
    virtual bool ReportProblem(int32_t severity, int32_t kind, VObj::CUnicodeStringView text) {
        VObj::CUnicodeString message = kind == 0 ? u"CET_IncorrectDoublePdf" : u"";
        return ReportWarning(severity, message.append(text));
    }
    virtual bool IsCanceled() { return false; }
};

/// "PdfService.IPdfServices", one object for the process. Any thread may use it.
class IPdfServices : public virtual VObj::IObject {
public:
    /// Whether the file's content says that it is a PDF file.
    virtual bool IsPdf(VObj::CBaseFile& file) = 0;
    /// Null for whatever cannot be opened: a damaged file, a wrong or refused password. The callback may be null.
    /// The document reads the file for as long as it lives; nobody else may use the file meanwhile.
    virtual VObj::CPtr<IPdfDocument> OpenDocument(VObj::CBaseFile& file,
                                                  const VObj::CPtr<IPdfProcessingCallback>& callback) = 0;

    /// A drawing as a document of one page. Raises ERR_IMAGE_NOT_READABLE for what is none. No other file is read,
    /// whatever the drawing refers to.
    virtual VObj::CPtr<IPdfDocument> LoadSvg(VObj::CUnicodeStringView path) = 0;
    /// Writes a document that `LoadSvg` made. Any other is an internal error, before anything is written.
    virtual void Save(IPdfDocument& document, VObj::CBaseFile& target) = 0;
};

}  // namespace PdfService
