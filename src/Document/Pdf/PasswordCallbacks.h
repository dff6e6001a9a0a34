#pragma once

#include "Document/Records/PageWarnings.h"

#include <Image/IImageFile.h>
#include <Kavari/IDocumentAddImagesCallback.h>
#include <PdfService/IPdfServices.h>

/// Whom the engine asks for the passwords of protected files, and tells what is wrong with PDF files. Each stands for
/// one file that is being opened. Passwords go no further than to the engine.
namespace Kavari {

/// Asks the host, until it gives up once. Without a callback nobody knows a password.
class CImagePasswordCallback final : public Image::IImagePasswordCallback, public PdfService::IPdfProcessingCallback {
public:
    CImagePasswordCallback(VObj::CUnicodeStringView openedFile,
                           VObj::CPtr<IDocumentAddImagesCallback> addImagesCallback)
        : fileName(openedFile), callback(std::move(addImagesCallback)) {}

    bool GetPassword(VObj::CUnicodeString& password, bool isRetry, int32_t attempt) override;
    bool CanRequestPassword() const override;

    /// Asks twice at most.
    VObj::COptional<VObj::CUnicodeString> GetPassword() override;
    bool ReportWarning(int32_t severity, VObj::CUnicodeStringView text) override;

    /// Empty when none was needed.
    const VObj::CUnicodeString& GetLastPassword() const noexcept { return lastPassword; }
    bool HasGivenUp() const noexcept { return hasGivenUp; }

private:
    const VObj::CUnicodeString fileName;
    const VObj::CPtr<IDocumentAddImagesCallback> callback;
    VObj::CUnicodeString lastPassword;
    bool hasGivenUp = false;
    int32_t pdfAttempts = 0;
};

/// Gives a password that is known already. It is given once: a wrong one is not tried again.
class COpenPDFPasswordCallback final : public Image::IImagePasswordCallback, public PdfService::IPdfProcessingCallback {
public:
    /// Problems go to the callback, which may be null.
    explicit COpenPDFPasswordCallback(VObj::CUnicodeStringView knownPassword,
                                      VObj::CPtr<IProcessingCallback> processingCallback = nullptr,
                                      CBatchPageErrorTranslator errorTranslator = {{}, {}})
        : password(knownPassword), callback(std::move(processingCallback)), translator(std::move(errorTranslator)) {}

    bool GetPassword(VObj::CUnicodeString& given, bool isRetry, int32_t attempt) override;
    bool CanRequestPassword() const override { return false; }

    VObj::COptional<VObj::CUnicodeString> GetPassword() override;
    bool ReportWarning(int32_t severity, VObj::CUnicodeStringView text) override;

private:
    const VObj::CUnicodeString password;
    const VObj::CPtr<IProcessingCallback> callback;
    const CBatchPageErrorTranslator translator;
    bool isGiven = false;
};

}  // namespace Kavari
