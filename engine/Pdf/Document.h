#pragma once

#include "Pdf/PdfFile.h"

#include <PdfService/IPageTypeDetector.h>

namespace PdfService {

/// An open PDF file, as others see it.
class CPdfDocument final : public IPdfDocument {
public:
    /// `newContent` holds the bytes of a document that is in no file yet.
    CPdfDocument(std::shared_ptr<CPdfFile> openFile, VObj::CBytes newContent)
        : pdf(std::move(openFile)), content(std::move(newContent)) {}

    const VObj::CUnicodeString& GetPath() const override { return pdf->GetPath(); }
    int32_t GetPageCount() const override { return pdf->GetPageCount(); }
    VObj::CPtr<IPdfPage> GetPage(int32_t index) override;
    void ReleasePage(int32_t index) override;

    CPdfInformation GetInformation() override;
    VObj::CArray<VObj::CUnicodeString> GetFontNames() override;
    CPdfIdentifiers GetIdentifiers() override;
    bool IsProtected() override { return pdf->GetStructure().isEncrypted(); }
    bool IsPortfolio() override;
    VObj::CArray<VObj::CPtr<IPdfEmbeddedFile>> GetEmbeddedFiles() override;
    VObj::CArray<CPdfFormField> GetFormFields() override;
    VObj::CPtr<AuxInfo::IDocumentAuxData> GetAuxData() override;

    const VObj::CBytes& GetNewContent() const { return content; }
    CPdfFile& GetFile() const { return *pdf; }

private:
    const std::shared_ptr<CPdfFile> pdf;
    const VObj::CBytes content;
};

class CPdfPage final : public IPdfPage {
public:
    CPdfPage(std::shared_ptr<CPdfFile> openFile, int32_t pageIndex)
        : pdf(std::move(openFile)), index(pageIndex), page(pdf->GetPage(index)) {}

    int32_t GetIndex() const override { return index; }
    int32_t GetRotation() const override;
    VObj::CArray<VObj::CPtr<IPdfEmbeddedFile>> GetAttachedFiles() override;

    CPdfFile& GetFile() const { return *pdf; }
    const QPDFObjectHandle& GetObject() const { return page; }

private:
    const std::shared_ptr<CPdfFile> pdf;
    const int32_t index;
    const QPDFObjectHandle page;
};

/// "PdfService.IPageTypeDetector"
class CPageTypeDetector final : public IPageTypeDetector {
public:
    EPdfPageType Classify(IPdfPage& page) override;
    int32_t GetRotation(IPdfPage& page) override;
};

}  // namespace PdfService
