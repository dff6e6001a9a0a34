#pragma once

#include "Document/Records/PageWarnings.h"

#include <Kavari/IProcessingCallback.h>
#include <PdfService/IPdfServices.h>

#include <VObj/Files/File.h>

namespace Kavari {

/// Keeps one PDF file open, so that whoever works on its pages one after the other opens it once. One thread at a time
/// uses it.
class CPdfDocumentHolder final : public virtual VObj::IObject {
public:
    ~CPdfDocumentHolder() override;

    // Answer whether the document is open now: not when there is no such file, when it is no PDF file, and when the
    // password is missing or wrong. A document that is open already stays so, whatever the password: to check one,
    // take a new holder. Another one is closed first.

    bool Open(VObj::CUnicodeStringView newPath, const VObj::CPtr<PdfService::IPdfProcessingCallback>& callback);
    /// Problems with the file go to the callback, which may be null. For a document's copy of the user's file, the
    /// translator names that one.
    bool OpenWithPassword(VObj::CUnicodeStringView newPath, VObj::CUnicodeStringView password,
                          const VObj::CPtr<IProcessingCallback>& callback,
                          const CBatchPageErrorTranslator& translator = {{}, {}});
    void Close();

    /// Null while none is open. It ends with `Close` and with the next other file.
    const VObj::CPtr<PdfService::IPdfDocument>& GetDocument() const noexcept { return document; }

private:
    VObj::CFile file;
    /// Empty while no document is open.
    VObj::CUnicodeString path;
    VObj::CPtr<PdfService::IPdfDocument> document;
};

/// Closes what a holder has open at the end of a scope.
class CPdfDocumentCloseGuard {
public:
    explicit CPdfDocumentCloseGuard(VObj::CPtr<CPdfDocumentHolder> guardedHolder) : holder(std::move(guardedHolder)) {
        VObj::Verify(static_cast<bool>(holder));
    }
    CPdfDocumentCloseGuard(const CPdfDocumentCloseGuard&) = delete;
    CPdfDocumentCloseGuard& operator=(const CPdfDocumentCloseGuard&) = delete;
    ~CPdfDocumentCloseGuard() {
        VObj::WarnAndContinue([this] { holder->Close(); });
    }

private:
    const VObj::CPtr<CPdfDocumentHolder> holder;
};

}  // namespace Kavari
