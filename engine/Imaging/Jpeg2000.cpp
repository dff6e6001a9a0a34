#include "Imaging/Jpeg2000.h"

#include "Imaging/NumberReader.h"

#include <VObj/Errors/Exceptions.h>

#include <openjpeg.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace Image {

namespace {

// A file is made of boxes: their length, type and content, which may be further boxes.

constexpr uint32_t HeaderBox = 0x6A703268;       // "jp2h"
constexpr uint32_t ResolutionsBox = 0x72657320;  // "res ", in the header
constexpr uint32_t CapturedBox = 0x72657363;     // "resc", among the resolutions: that of the scanner
constexpr uint32_t PixelsBox = 0x6A703263;       // "jp2c"
/// What the pixels begin with, which may also stand alone.
constexpr uint32_t StartWithSizes = 0xFF4FFF51;

constexpr double InchesPerMetre = 1 / 0.0254;

/// The content of the first such box, as far as it is there.
std::span<const uint8_t> FindBox(std::span<const uint8_t> boxes, uint32_t type) {
    while (boxes.size() >= 8) {
        const CNumberReader numbers(boxes, true);
        const bool isLong = numbers.At(0, 4) == 1;  // the length follows in 8 bytes
        const std::size_t head = isLong ? 16 : 8;
        const std::size_t length = numbers.At(isLong ? 12 : 0, 4);
        const std::size_t end = length == 0 ? boxes.size() : std::min(length, boxes.size());
        if (end < head) {
            break;
        }
        if (numbers.At(4, 4) == type) {
            return boxes.subspan(head, end - head);
        }
        boxes = boxes.subspan(end);
    }
    return {};
}

void ReadResolution(std::span<const uint8_t> jp2, CJpeg2000Header& header) {
    const CNumberReader box(FindBox(FindBox(FindBox(jp2, HeaderBox), ResolutionsBox), CapturedBox), true);
    // Pixels per metre as a fraction, and a power of ten.
    const auto perInch = [box](std::size_t fraction, std::size_t power) {
        const double perMetre = double(box.At(fraction, 2)) / std::max(box.At(fraction + 2, 2), 1U) *
                                std::pow(10, static_cast<int8_t>(box.At(power, 1)));
        constexpr double most = 1e6;
        return static_cast<int32_t>(std::min(perMetre / InchesPerMetre + 0.5, most));
    };
    header.verticalResolution = perInch(0, 8);
    header.horizontalResolution = perInch(4, 9);
}

template <auto Destroy>
struct TDeleter {
    void operator()(auto* object) const { Destroy(object); }
};
using CStream = std::unique_ptr<opj_stream_t, TDeleter<&opj_stream_destroy>>;
using CCodec = std::unique_ptr<opj_codec_t, TDeleter<&opj_destroy_codec>>;
using CLevels = std::unique_ptr<opj_image_t, TDeleter<&opj_image_destroy>>;

/// A file in memory, as the library reads it.
class CSource {
public:
    explicit CSource(std::span<const uint8_t> file) : bytes(file) {}

    CStream Open() {
        CStream stream(opj_stream_default_create(OPJ_TRUE));
        opj_stream_set_user_data(stream.get(), this, nullptr);
        opj_stream_set_user_data_length(stream.get(), bytes.size());
        opj_stream_set_read_function(stream.get(), [](void* buffer, OPJ_SIZE_T count, void* source) {
            return static_cast<CSource*>(source)->Read(buffer, count);
        });
        opj_stream_set_skip_function(stream.get(), [](OPJ_OFF_T count, void* source) {
            auto& self = *static_cast<CSource*>(source);
            return self.Seek(static_cast<OPJ_OFF_T>(self.next) + count) ? count : OPJ_OFF_T{-1};
        });
        opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T place, void* source) -> OPJ_BOOL {
            return static_cast<CSource*>(source)->Seek(place) ? OPJ_TRUE : OPJ_FALSE;
        });
        return stream;
    }

private:
    std::span<const uint8_t> bytes;
    std::size_t next = 0;

    OPJ_SIZE_T Read(void* buffer, OPJ_SIZE_T count) {
        constexpr auto atEnd = static_cast<OPJ_SIZE_T>(-1);
        const std::size_t length = std::min<std::size_t>(count, bytes.size() - next);
        std::memcpy(buffer, bytes.data() + next, length);
        next += length;
        return length > 0 ? length : atEnd;
    }
    bool Seek(OPJ_OFF_T place) {
        const bool isThere = place >= 0 && place <= std::ssize(bytes);
        next = isThere ? static_cast<std::size_t>(place) : next;
        return isThere;
    }
};

CLevels Read(std::span<const uint8_t> jp2) {
    constexpr uint8_t startOfPixels = 0xFF;  // without the boxes of a file
    CSource source(jp2);
    const CStream stream = source.Open();
    const CCodec codec(opj_create_decompress(jp2.front() == startOfPixels ? OPJ_CODEC_J2K : OPJ_CODEC_JP2));
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    opj_image_t* image = nullptr;
    const bool hasHeader =
        opj_setup_decoder(codec.get(), &parameters) != 0 && opj_read_header(stream.get(), codec.get(), &image) != 0;
    CLevels read(image);
    const bool isWhole = hasHeader && opj_decode(codec.get(), stream.get(), image) != 0 &&
                         opj_end_decompress(codec.get(), stream.get()) != 0;
    return isWhole ? std::move(read) : nullptr;
}

/// Whether there is a level of each kind for each pixel: light or three colours, and perhaps how much shows.
bool IsKnown(const opj_image_t& image) {
    const auto isLikeFirst = [&first = image.comps[0]](const opj_image_comp_t& levels) {
        return levels.data != nullptr && levels.w == first.w && levels.h == first.h;
    };
    return image.numcomps >= 1 && image.numcomps <= 4 && image.color_space != OPJ_CLRSPC_EYCC &&
           image.color_space != OPJ_CLRSPC_CMYK && std::all_of(image.comps, image.comps + image.numcomps, isLikeFirst);
}

/// From 0 to 255.
int32_t GetLevel(const opj_image_comp_t& levels, std::size_t at) {
    const int64_t highest = (int64_t{1} << levels.prec) - 1;
    const int64_t level = int64_t{levels.data[at]} + (levels.sgnd != 0 ? (highest + 1) / 2 : 0);
    return static_cast<int32_t>(std::clamp<int64_t>(level, 0, highest) * 255 / highest);
}

uint32_t GetColor(const opj_image_t& image, std::size_t at) {
    std::array<int32_t, 3> color{};  // red, green, blue
    for (std::size_t i = 0; i < color.size(); ++i) {
        color[i] = GetLevel(image.comps[image.numcomps < 3 ? 0 : i], at);
    }
    if (image.color_space == OPJ_CLRSPC_SYCC && image.numcomps >= 3) {  // light, and how blue and how red it is
        const double light = color[0];
        const double blue = color[1] - 128;
        const double red = color[2] - 128;
        const auto toLevel = [](double level) { return static_cast<int32_t>(std::clamp(level + 0.5, 0.0, 255.0)); };
        color = {toLevel(light + 1.402 * red), toLevel(light - 0.344 * blue - 0.714 * red),
                 toLevel(light + 1.772 * blue)};
    }
    const bool hasAlpha = image.numcomps % 2 == 0;
    uint32_t pixel = 0;
    composeRGBAPixel(color[0], color[1], color[2], hasAlpha ? GetLevel(image.comps[image.numcomps - 1], at) : 0,
                     &pixel);
    return pixel;
}

}  // namespace

CJpeg2000Header ReadJpeg2000Header(std::span<const uint8_t> jp2) {
    CJpeg2000Header header;
    ReadResolution(jp2, header);
    const bool isBare = CNumberReader(jp2, true).At(0, 4) == StartWithSizes;
    const CNumberReader pixels(isBare ? jp2 : FindBox(jp2, PixelsBox), true);
    if (pixels.At(0, 4) == StartWithSizes) {
        header.size = {static_cast<int32_t>(pixels.At(8, 4) - pixels.At(16, 4)),
                       static_cast<int32_t>(pixels.At(12, 4) - pixels.At(20, 4))};
        header.colorCount = static_cast<int32_t>(pixels.At(40, 2));
    }
    return header;
}

void AddResolution(VObj::CBytes& jp2, int32_t horizontal, int32_t vertical) {
    const std::span<const uint8_t> header = FindBox(jp2, HeaderBox);
    VObj::Verify(!header.empty());
    const auto toBytes = [](std::initializer_list<std::pair<uint32_t, int>> numbers) {
        VObj::CBytes bytes;
        for (auto [number, size] : numbers) {
            while (size > 0) {
                bytes.push_back(static_cast<uint8_t>(number >> 8 * --size));
            }
        }
        return bytes;
    };
    // In tens per metre, since two bytes are not enough for the finest scans.
    const auto inTens = [](int32_t perInch) {
        return static_cast<uint32_t>(std::clamp<int64_t>(std::lround(perInch * InchesPerMetre / 10), 0, UINT16_MAX));
    };
    const VObj::CBytes box = toBytes({{26, 4},
                                      {ResolutionsBox, 4},
                                      {18, 4},
                                      {CapturedBox, 4},
                                      {inTens(vertical), 2},
                                      {1, 2},
                                      {inTens(horizontal), 2},
                                      {1, 2},
                                      {1, 1},
                                      {1, 1}});
    const VObj::CBytes length = toBytes({{static_cast<uint32_t>(8 + header.size() + box.size()), 4}});
    const auto content = jp2.begin() + (header.data() - jp2.data());
    std::ranges::copy(length, content - 8);
    jp2.insert(content + std::ssize(header), box.begin(), box.end());
}

CPix DecodeJpeg2000(std::span<const uint8_t> jp2) {
    const CLevels image = Read(jp2);
    if (image == nullptr || !IsKnown(*image)) {
        return nullptr;
    }
    const VObj::CSize size{static_cast<int32_t>(image->comps[0].w), static_cast<int32_t>(image->comps[0].h)};
    const bool isGray = image->numcomps == 1;
    CPix pix = CreatePix(isGray ? EColorType::Gray : EColorType::Color, size);
    std::size_t at = 0;
    for (int32_t y = 0; y < size.height; ++y) {
        uint32_t* const row = GetRow(pix.get(), y);
        for (int32_t x = 0; x < size.width; ++x, ++at) {
            if (isGray) {
                SET_DATA_BYTE(row, x, GetLevel(image->comps[0], at));
            } else {
                row[x] = GetColor(*image, at);
            }
        }
    }
    pixSetSpp(pix.get(), isGray ? 1 : image->numcomps % 2 == 0 ? 4 : 3);
    return pix;
}

}  // namespace Image
