#pragma once

#include "engine/Images.h"

#include <ImageDocument/IImageDocument.h>

#include <leptonica/allheaders.h>

#include <cmath>
#include <map>
#include <numbers>

/// Pages with known texts, to be read.
namespace Tests {

inline constexpr const char* Story =
    "The old clock on the wall had stopped long ago.\n"
    "Nobody in the village knew how to mend it, and\n"
    "so the children learned to read the time from\n"
    "the shadow of the church tower in the square.\n"
    "When the summer came to an end, a stranger with\n"
    "a box of small brass wheels knocked at the door.";

/// White paper at 300 dpi, in grey. Letters are those that Leptonica has built in, so no fonts are needed.
class CDrawnPage {
public:
    explicit CDrawnPage(VObj::CSize size) : pix(pixCreate(size.width, size.height, 8)), font(bmfCreate(nullptr, 10)) {
        pixSetAllArbitrary(pix, 255);
        pixSetResolution(pix, 300, 300);
    }
    CDrawnPage(const CDrawnPage&) = delete;
    CDrawnPage& operator=(const CDrawnPage&) = delete;
    ~CDrawnPage() {
        pixDestroy(&pix);
        bmfDestroy(&font);
    }

    /// The lines of the text, from a place downwards.
    void Write(const VObj::CString& text, int x, int y, uint8_t light = 0) {
        constexpr int lineHeight = 60;
        for (std::size_t begin = 0; begin < text.size(); y += lineHeight) {
            const std::size_t end = std::min(text.find('\n', begin), text.size());
            pixSetTextline(pix, font, text.substr(begin, end - begin).c_str(), light, x, y, nullptr, nullptr);
            begin = end + 1;
        }
    }
    /// In letters that are larger by 40 %, or up to twice as large.
    void WriteHeading(const VObj::CString& text, int x, int y, uint8_t light = 0, int size = 14) {
        L_BMF* large = bmfCreate(nullptr, size);
        pixSetTextline(pix, large, text.c_str(), light, x, y, nullptr, nullptr);
        bmfDestroy(&large);
    }
    /// A line that ends at a place, as numbers below each other do.
    void WriteBefore(const VObj::CString& text, int right, int y) { Write(text, right - Measure(text), y); }
    /// How wide a line is.
    int Measure(const VObj::CString& text) const {
        l_int32 width = 0;
        bmfGetStringWidth(font, text.c_str(), &width);
        return width;
    }
    /// What is black there gets a colour.
    void Color(const VObj::CRect& rect, Kavari::CBlockColor color) { colors.emplace_back(rect, color); }
    /// Ink of a stamp or a pen, through which black letters show.
    void Stamp(const VObj::CRect& rect, Kavari::CBlockColor color) { stamps.emplace_back(rect, color); }
    void Fill(const VObj::CRect& rect, uint8_t light) {
        BOX box{rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, 0};
        pixSetInRectArbitrary(pix, &box, light);
    }
    /// As in round letters.
    void DrawRing(const VObj::CRect& rect, double stroke) {
        const double width = (rect.right - rect.left) / 2.0;
        const double height = (rect.bottom - rect.top) / 2.0;
        for (int y = rect.top; y < rect.bottom; ++y) {
            for (int x = rect.left; x < rect.right; ++x) {
                const double right = x + 0.5 - rect.left - width;
                const double down = y + 0.5 - rect.top - height;
                if (std::hypot(right / width, down / height) <= 1 &&
                    std::hypot(right / (width - stroke), down / (height - stroke)) > 1) {
                    pixSetPixel(pix, x, y, 0);
                }
            }
        }
    }
    /// A barcode: bars and gaps of two widths.
    void DrawCode39(std::string_view text, int x, int y) {
        const std::map<char, const char*> widths = {
            {'*', "131131311"}, {'K', "311111133"}, {'V', "133111113"}, {'7', "111311313"}, {'A', "311113113"}};
        for (const char symbol : text) {
            bool isBar = true;
            for (const char width : std::string_view(widths.at(symbol))) {
                const int pixels = (width - '0') * 4;
                Fill({x, y, x + pixels, y + 120}, isBar ? 0 : 255);
                x += pixels;
                isBar = !isBar;
            }
            x += 4;
        }
    }
    void Turn(int quarters) { Replace(pixRotateOrth(pix, quarters)); }
    void Skew(float degrees) {
        Replace(pixRotate(pix, degrees * std::numbers::pi_v<float> / 180, L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, 0, 0));
    }
    /// Makes upright strokes lean to the right, as in italics.
    void Lean(float degrees) {
        Replace(pixHShear(nullptr, pix, pixGetHeight(pix) / 2, degrees * std::numbers::pi_v<float> / 180,
                          L_BRING_IN_WHITE));
    }
    void Invert() { pixInvert(pix, pix); }
    void Scale(float factor) { Replace(pixScale(pix, factor, factor)); }
    /// Darkens the page towards the right, down to that share of the light.
    void Shade(double least) {
        for (int y = 0; y < pixGetHeight(pix); ++y) {
            for (int x = 0; x < pixGetWidth(pix); ++x) {
                l_uint32 light = 0;
                pixGetPixel(pix, x, y, &light);
                pixSetPixel(pix, x, y, static_cast<l_uint32>(light * (1 - (1 - least) * x / pixGetWidth(pix))));
            }
        }
    }

    PIX* Get() const { return pix; }
    VObj::CPtr<ImageDocument::IImageDocument> MakeDocument(int resolution = 300) const {
        CRows rows(*this);
        const auto services = GetImageServices();
        const auto info = services->MakeInfo({pixGetWidth(pix), pixGetHeight(pix)}, resolution, resolution);
        const auto image = IsColored() ? services->FromRows(*info, static_cast<Image::IRGBImageFetcher&>(rows))
                                       : services->FromRows(*info, static_cast<Image::IGrayImageFetcher&>(rows));
        return VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
            ->Create(image, nullptr)
            .front();
    }

private:
    class CRows final : public Image::IGrayImageFetcher, public Image::IRGBImageFetcher {
    public:
        explicit CRows(const CDrawnPage& drawnPage) : page(drawnPage) {}
        void Fetch(int32_t row, Image::IByteRowsSink& sink) override {
            const std::span<uint8_t> buffer = sink.GetRowBuffer(row);
            const std::size_t channels = page.IsColored() ? 3 : 1;
            for (std::size_t i = 0; i < buffer.size(); ++i) {
                const auto x = static_cast<int32_t>(i / channels);
                l_uint32 light = 0;
                pixGetPixel(page.pix, x, row, &light);
                const auto channelOf = [&](Kavari::CBlockColor color) {
                    return color.value >> (i % channels * 8) & 0xFF;
                };
                const uint32_t ink = channelOf(Find(page.colors, {x, row}, Kavari::BlackColor));
                const uint32_t stamp = channelOf(Find(page.stamps, {x, row}, Kavari::WhiteColor));
                buffer[i] = static_cast<uint8_t>(channels == 1 ? 255 - light * stamp / 255
                                                               : (ink + (255 - ink) * light / 255) * stamp / 255);
            }
        }

    private:
        const CDrawnPage& page;
    };

    PIX* pix;
    L_BMF* font;
    using CColors = std::vector<std::pair<VObj::CRect, Kavari::CBlockColor>>;
    CColors colors;
    CColors stamps;

    bool IsColored() const {
        const auto isGray = [](const auto& stamp) {
            return stamp.second == Kavari::CBlockColor::FromGray(stamp.second.value & 0xFF);
        };
        return !colors.empty() || !std::ranges::all_of(stamps, isGray);
    }
    static Kavari::CBlockColor Find(const CColors& colors, VObj::CPoint place, Kavari::CBlockColor usual) {
        for (const auto& [rect, color] : colors) {
            if (rect.IncludesRect({place.x, place.y, place.x + 1, place.y + 1})) {
                return color;
            }
        }
        return usual;
    }

    void Replace(PIX* changed) {
        pixDestroy(&pix);
        pix = changed;
    }
};

}  // namespace Tests
