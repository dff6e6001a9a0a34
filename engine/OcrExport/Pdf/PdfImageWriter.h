#pragma once

#include "OcrExport/Pdf/PdfWriter.h"

#include <Image/IImageFileFormat.h>

#include <VObj/Files/ReplacedFile.h>

namespace OcrExport {

/// Saves images as the pages of a PDF file.
class CPdfImageWriter final : public Image::IPdfFileWriter {
public:
    void Open(VObj::CUnicodeStringView path, const Image::CPdfImageMetadata& metadata) override;
    void AddPage(const Image::IImage& image, const Image::IImageSaveParams* params) override;
    void Close() override;

private:
    struct CFile {
        CFile(VObj::CUnicodeStringView path, const Image::CPdfImageMetadata& metadata);

        const CPdfRules rules;
        VObj::CReplacedFile target;
        CPdfWriter writer;
    };
    std::unique_ptr<CFile> file;
};

}  // namespace OcrExport
