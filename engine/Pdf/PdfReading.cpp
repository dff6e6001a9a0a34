#include "Pdf/PdfReading.h"

#include "Pdf/Document.h"
#include "Pdf/PageReader.h"

#include <VObj/Files/File.h>

namespace PdfService {

VObj::CPtr<IPdfDocument> CPdfReading::OpenDocument(VObj::CBaseFile& file,
                                                   const VObj::CPtr<IPdfProcessingCallback>& callback) {
    const auto askForPassword = [&]() -> VObj::COptional<VObj::CUnicodeString> {
        return callback && !callback->IsCanceled() ? callback->GetPassword() : std::nullopt;
    };
    std::shared_ptr<CPdfFile> pdf;
    try {
        pdf = std::make_shared<CPdfFile>(file, askForPassword);
    } catch (const VObj::CCheckException& failure) {
        if (failure.Is(VObj::ERR_IMAGE_NOT_READABLE) || failure.Is(VObj::ERR_IMAGE_PASSWORD_NEEDED)) {
            return nullptr;
        }
        throw;
    }
    if (callback && pdf->IsPartlyDamaged()) {
        constexpr int32_t warning = 2;
        const VObj::CCheckException damage(VObj::ERR_IMAGE_PARTLY_DAMAGED, pdf->GetPath(), {}, {});
        callback->ReportWarning(warning, damage.MessageText());
    }
    return VObj::Make<CPdfDocument>(std::move(pdf), VObj::CBytes());
}

VObj::CPtr<IPdfDocument> CPdfReading::LoadSvg(VObj::CUnicodeStringView path) {
    VObj::CFile file(path, VObj::EOpen::Read);
    const CDescriptor content = OpenContent(file);
    PdfReader::CRequest request{};
    request.task = PdfReader::ETask::ConvertSvg;
    VObj::COptional<VObj::CBytes> converted = CPageReader(content).Ask(request);
    if (!converted) {
        VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, path);
    }
    VObj::CMemoryFile asPdf(*converted, VObj::CUnicodeString(path));
    return VObj::Make<CPdfDocument>(std::make_shared<CPdfFile>(asPdf, CPasswordSource([] { return std::nullopt; })),
                                    std::move(*converted));
}

void CPdfReading::Save(IPdfDocument& document, VObj::CBaseFile& target) {
    const auto* const own = dynamic_cast<const CPdfDocument*>(&document);
    VObj::Verify(own != nullptr && !own->GetNewContent().empty());
    target.Write(own->GetNewContent().data(), own->GetNewContent().size());
}

}  // namespace PdfService
