#pragma once

#include <Image/IImageServices.h>

#include <VObj/Modules/ClassRegistry.h>

#include <gtest/gtest.h>

/// Small pictures for tests. What they are made of shows in each corner, so that a turn or a shift is noticed.
namespace Tests {

inline VObj::CPtr<Image::IImageServices> GetImageServices() {
    return VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
}

/// Lighter to the right, with a black square in the upper left corner and a white one in the lower right.
class CSampleRows final : public Image::IRGBImageFetcher, public Image::IGrayImageFetcher {
public:
    explicit CSampleRows(VObj::CSize sampleSize) : size(sampleSize) {}

    uint8_t GetLight(int32_t x, int32_t y) const {
        const bool isUpperLeft = x < size.width / 4 && y < size.height / 4;
        const bool isLowerRight = x >= size.width * 3 / 4 && y >= size.height * 3 / 4;
        return static_cast<uint8_t>(isUpperLeft ? 0 : isLowerRight ? 255 : 60 + x * 120 / size.width);
    }
    void Fetch(int32_t row, Image::IByteRowsSink& sink) override {
        const std::span<uint8_t> buffer = sink.GetRowBuffer(row);
        const bool isGray = buffer.size() == static_cast<std::size_t>(size.width);
        for (int32_t x = 0; x < size.width; ++x) {
            const uint8_t light = GetLight(x, row);
            if (isGray) {
                buffer[static_cast<std::size_t>(x)] = 255 - light;
                continue;
            }
            uint8_t* const pixel = buffer.data() + 3 * x;
            pixel[0] = light;
            pixel[1] = light / 2;
            pixel[2] = static_cast<uint8_t>(row * 255 / size.height);
        }
    }

private:
    VObj::CSize size;
};

inline VObj::CPtr<Image::IImage> MakeSample(Image::EColorType type, VObj::CSize size = {70, 40},
                                            int32_t resolution = 200) {
    const auto services = GetImageServices();
    const auto info = services->MakeInfo(size, resolution, resolution);
    CSampleRows rows(size);
    if (type == Image::EColorType::Color) {
        return services->FromRows(*info, static_cast<Image::IRGBImageFetcher&>(rows));
    }
    const auto gray = services->FromRows(*info, static_cast<Image::IGrayImageFetcher&>(rows));
    return gray->ConvertTo(type);
}

/// A pixel as its type holds it: 1 is black, a level of grey, or 0xRRGGBB.
inline uint32_t GetPixel(const Image::CPixels& pixels, int32_t x, int32_t y) {
    const uint32_t* const row = pixels.Row(y);
    switch (pixels.type) {
        case Image::EColorType::BlackAndWhite:
            return row[x / 32] >> (31 - x % 32) & 1;
        case Image::EColorType::Gray:
            return row[x / 4] >> (24 - x % 4 * 8) & 0xFF;
        default:
            return row[x] >> 8;
    }
}
inline uint32_t GetPixel(const Image::IImage& image, int32_t x, int32_t y) {
    return GetPixel(image.GetPixels(), x, y);
}

/// The largest difference of two channels anywhere; 256 for images of different size or type.
inline int32_t MeasureDifference(const Image::IImage& a, const Image::IImage& b) {
    const Image::CPixels first = a.GetPixels();
    const Image::CPixels second = b.GetPixels();
    if (first.type != second.type || first.size != second.size) {
        return 256;
    }
    int32_t most = 0;
    for (int32_t y = 0; y < first.size.height; ++y) {
        for (int32_t x = 0; x < first.size.width; ++x) {
            const uint32_t one = GetPixel(first, x, y);
            const uint32_t other = GetPixel(second, x, y);
            for (int32_t shift = 0; shift < 24; shift += 8) {
                most = std::max(most, std::abs(static_cast<int32_t>(one >> shift & 0xFF) -
                                               static_cast<int32_t>(other >> shift & 0xFF)));
            }
        }
    }
    return most;
}

/// Lines of bars that look like text from afar, in as many columns as pages lie side by side. Every `step`th pixel of
/// them is shown.
inline VObj::CPtr<Image::IImage> MakeTextLines(int32_t pages = 1, int32_t step = 1) {
    struct CLines final : public Image::IGrayImageFetcher {
        int32_t step = 1;

        void Fetch(int32_t shownRow, Image::IByteRowsSink& sink) override {
            const std::span<uint8_t> pixels = sink.GetRowBuffer(shownRow);
            const int32_t row = shownRow * step;
            for (std::size_t i = 0; i < pixels.size(); ++i) {
                const std::size_t x = i * static_cast<std::size_t>(step) % 1200;
                const bool isInText = x > 150 && x < 1050 && row > 150 && row < 1450;
                pixels[i] = isInText && row % 50 < 22 && x % 17 < 9 && x / 17 % 7 != 0 ? 230 : 10;
            }
        }
    } lines;
    lines.step = step;
    const auto services = GetImageServices();
    return services->FromRows(*services->MakeInfo({1200 * pages / step, 1600 / step}, 150 / step, 150 / step), lines);
}

}  // namespace Tests
