#include "Pdf/EmbeddedFile.h"

#include "Pdf/Unpacked.h"

#include <qpdf/QPDFFileSpecObjectHelper.hh>

namespace PdfService {

namespace {

class CPdfEmbeddedFile final : public IPdfEmbeddedFile {
public:
    CPdfEmbeddedFile(std::shared_ptr<CPdfFile> openFile, QPDFFileSpecObjectHelper specification)
        : pdf(std::move(openFile)),
          data(specification.getEmbeddedFileStream()),
          name(VObj::FromUtf8(specification.getFilename())),
          description(VObj::FromUtf8(specification.getDescription())) {}

    const VObj::CUnicodeString& GetName() const override { return name; }
    const VObj::CUnicodeString& GetDescription() const override { return description; }

    std::unique_ptr<VObj::CBaseFile> GetData() const override {
        constexpr std::size_t mostBytes = std::size_t{1} << 30;
        VObj::CBytes bytes;
        if (!pdf->Read([&] { return Unpack(data, mostBytes, bytes); })) {
            VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, name);
        }
        return std::make_unique<VObj::CMemoryFile>(std::move(bytes), name);
    }

private:
    const std::shared_ptr<CPdfFile> pdf;
    const QPDFObjectHandle data;
    const VObj::CUnicodeString name;
    const VObj::CUnicodeString description;
};

}  // namespace

VObj::CPtr<IPdfEmbeddedFile> MakeEmbeddedFile(const std::shared_ptr<CPdfFile>& pdf, QPDFObjectHandle specification) {
    if (!specification.isDictionary()) {
        return nullptr;
    }
    QPDFFileSpecObjectHelper helper(specification);
    return helper.getEmbeddedFileStream().isStream() ? VObj::Make<CPdfEmbeddedFile>(pdf, helper) : nullptr;
}

VObj::CUnicodeString GetText(QPDFObjectHandle text) {
    return text.isString() ? VObj::FromUtf8(text.getUTF8Value()) : VObj::CUnicodeString();
}

}  // namespace PdfService
