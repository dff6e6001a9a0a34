#pragma once

#include "PdfService/IPdfReading.h"

#include <VObj/Modules/ClassRegistry.h>

#include <array>
#include <string_view>

namespace PdfService {

class CPdfServices final : public IPdfServices {
public:
    /// A PDF file may begin with something else, as long as its header lies within the first 1024 bytes.
    bool IsPdf(VObj::CBaseFile& file) override {
        std::array<char, 1024> start{};
        file.Seek(0);
        const std::size_t size = file.Read(start.data(), start.size());
        return std::string_view(start.data(), size).find("%PDF-") != std::string_view::npos;
    }
    VObj::CPtr<IPdfDocument> OpenDocument(VObj::CBaseFile& file,
                                          const VObj::CPtr<IPdfProcessingCallback>& callback) override {
        return IsPdf(file) ? GetReading()->OpenDocument(file, callback) : nullptr;
    }
    VObj::CPtr<IPdfDocument> LoadSvg(VObj::CUnicodeStringView path) override { return GetReading()->LoadSvg(path); }
    void Save(IPdfDocument& document, VObj::CBaseFile& target) override { GetReading()->Save(document, target); }

private:
    static VObj::CPtr<IPdfReading> GetReading() { return VObj::CreateObject<IPdfReading>(u"PdfService.Reading"); }
};

}  // namespace PdfService
