/*
 * Turns raw pixel rows in memory into an image. CreateImageFromBits checks the sizes against the
 * memory it was given, then passes a CBitmapReader to the image service, which fetches the rows
 * through it. Black-and-white rows go out as runs, the others as bytes. The checks have to come
 * first, because GetRow itself looks only at the row number.
 */
#include "Document/Add/BitmapBits.h"

#include "Foundation/Image/RLEImageData.h"

#include <Image/IImageServices.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <limits>

namespace Kavari {

using VObj::Verify;

namespace {

// Leaves out any padding in the stride. Black and white packs 8 pixels into a byte, rounded up: a
// width of 10 gives 17 / 8 = 2. The 64-bit width keeps the product by 3 from overflowing.
int64_t GetBytesPerRow(const CBitmapBits& bits) {
    const int64_t width = bits.size.width;
    switch (bits.type) {
        case Image::EColorType::BlackAndWhite:
            return (width + 7) / 8;
        case Image::EColorType::Gray:
            return width;
        default:
            return width * 3;
    }
}

/// Hands over one row at a time, straight from the host's memory.
class CBitmapReader final : public Image::IRLEImageFetcher,
                            public Image::IGrayImageFetcher,
                            public Image::IRGBImageFetcher {
public:
    explicit CBitmapReader(const CBitmapBits& readBits) : bits(readBits) {}

    void Fetch(int32_t row, Image::IRLEImageFetcher::ISink& sink) override {
        CRunRows runs;
        ConvertBitsToRuns(GetRow(row), bits.size.width, runs, false, 1, 1);
        sink.PutRow(row, runs);
    }
    // Serves both the gray and the RGB interface, whose Fetch has the same signature.
    void Fetch(int32_t row, Image::IByteRowsSink& sink) override {
        const std::span<const uint8_t> bytes = GetRow(row);
        const std::span<uint8_t> buffer = sink.GetRowBuffer(row);
        Verify(buffer.size() == bytes.size());
        // Gray values are inverted on the way: 0 becomes 255 and 200 becomes 55.
        if (bits.type == Image::EColorType::Gray) {
            std::ranges::transform(bytes, buffer.begin(), std::bit_not<uint8_t>());
        } else {
            std::ranges::copy(bytes, buffer.begin());
        }
    }

private:
    const CBitmapBits& bits;

    std::span<const uint8_t> GetRow(int32_t row) const {
        Verify(row >= 0 && row < bits.size.height);
        return bits.rows.subspan(static_cast<std::size_t>(row * bits.stride),
                                 static_cast<std::size_t>(GetBytesPerRow(bits)));
    }
};

}  // namespace

VObj::CPtr<Image::IImage> CreateImageFromBits(const CBitmapBits& givenBits) {
    CBitmapBits bits = givenBits;
    // The absolute value of the smallest int32_t does not fit into that type.
    Verify(bits.size.height > std::numeric_limits<int32_t>::min());
    bits.size.height = std::abs(bits.size.height);
    const int64_t bytesPerRow = GetBytesPerRow(bits);
    const auto available = static_cast<int64_t>(bits.rows.size());
    Verify(bits.size.width >= 1 && bits.size.height >= 1 && bits.stride >= bytesPerRow && bytesPerRow <= available);
    // The last row needs no padding. Gray with width 10, stride 12 and height 3 needs 2 * 12 + 10
    // = 34 bytes; with 33, 23 / 12 = 1 is below 2 and the check fails. Dividing avoids a product
    // that could overflow.
    Verify(bits.size.height - 1 <= (available - bytesPerRow) / bits.stride);
    Verify(bits.horizontalResolution >= 0 && bits.verticalResolution >= 0);
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    const auto info = services->MakeInfo(bits.size, bits.horizontalResolution, bits.verticalResolution);
    // Refers to the local `bits`, so the rows have to be fetched before this function returns.
    CBitmapReader reader(bits);
    switch (bits.type) {
        case Image::EColorType::BlackAndWhite:
            return services->FromRows(*info, static_cast<Image::IRLEImageFetcher&>(reader));
        case Image::EColorType::Gray:
            return services->FromRows(*info, static_cast<Image::IGrayImageFetcher&>(reader));
        default:
            return services->FromRows(*info, static_cast<Image::IRGBImageFetcher&>(reader));
    }
}

}  // namespace Kavari
