#pragma once

#include "engine/ExportedPages.h"
#include "engine/Images.h"

/// Pages with pictures on which something stands where their texts say.
namespace Tests {

constexpr VObj::CSize PageSize{1200, 800};

using CPainter = std::function<uint32_t(int32_t x, int32_t y)>;

/// Colours are 0xRRGGBB.
inline VObj::CPtr<Image::IImage> Paint(Image::EColorType type, VObj::CSize size, const CPainter& painter) {
    class CRows final : public Image::IRGBImageFetcher {
    public:
        explicit CRows(const CPainter& rowPainter) : paint(rowPainter) {}
        void Fetch(int32_t row, Image::IByteRowsSink& sink) override {
            const std::span<uint8_t> pixels = sink.GetRowBuffer(row);
            for (std::size_t i = 0; i < pixels.size(); i += 3) {
                const uint32_t color = paint(static_cast<int32_t>(i / 3), row);
                pixels[i] = static_cast<uint8_t>(color >> 16);
                pixels[i + 1] = static_cast<uint8_t>(color >> 8);
                pixels[i + 2] = static_cast<uint8_t>(color);
            }
        }

    private:
        const CPainter& paint;
    } rows(painter);
    const auto services = GetImageServices();
    return services->FromRows(*services->MakeInfo(size, 300, 300), rows)->ConvertTo(type);
}

inline VObj::CPtr<ImageDocument::IImageDocument> MakeDocument(const VObj::CPtr<Image::IImage>& image) {
    return VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
        ->Create(image, nullptr)
        .front();
}

/// Letters as the samples have them, 10 wide and 20 high: each is a bar with a blank edge.
struct CInk {
    int32_t left = 100;
    int32_t top = 100;
    int32_t letters = 30;
    uint32_t color = 0x000000;

    bool Covers(int32_t x, int32_t y) const {
        return x >= left && x < left + 10 * letters && y >= top && y < top + 20 && (x - left) % 10 < 6;
    }
};

inline VObj::CPtr<ImageDocument::IImageDocument> MakeScan(Image::EColorType type, const std::vector<CInk>& inks,
                                                          uint32_t paper = 0xFFFFFF) {
    return MakeDocument(Paint(type, PageSize, [&](int32_t x, int32_t y) {
        const auto ink = std::ranges::find_if(inks, [&](const CInk& one) { return one.Covers(x, y); });
        return ink != inks.end() ? ink->color : paper;
    }));
}

/// A page with two lines of text and its scan.
inline void AddUsualPage(CExportedDocument& document, Image::EColorType type = Image::EColorType::Color) {
    auto& page = document.AddPage(PageSize);
    page.AddText(1, {{u"The first line has a word", 100, 100}, {u"and the second another", 100, 200}});
    page.picture = MakeScan(type, {{100, 100, 25}, {100, 200, 22}});
}

}  // namespace Tests
