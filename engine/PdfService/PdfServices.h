#pragma once

#include "PdfService/IPdfReading.h"

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <array>
#include <string_view>

namespace PdfService {

class CPdfServices final : public IPdfServices {
public:
    /// A PDF file may begin with something else, as long as its header lies within the first 1024 bytes. An image file
    /// may name one there.
    bool IsPdf(VObj::CBaseFile& file) override {
        std::array<char, 1024> start{};
        file.Seek(0);
        const std::string_view head(start.data(), file.Read(start.data(), start.size()));
        constexpr std::string_view images[] = {{"II*\0", 4}, {"MM\0*", 4}, "\xFF\xD8\xFF", "\x89PNG", "GIF8"};
        const auto isBeginning = [head](std::string_view mark) { return head.starts_with(mark); };
        return head.find("%PDF-") != head.npos && std::ranges::none_of(images, isBeginning);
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
