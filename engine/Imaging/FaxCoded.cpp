#include "Imaging/FaxCoded.h"

#include "Imaging/TiffFile.h"

#include <algorithm>
#include <string_view>

namespace Image {

namespace {

class CBigEndianWriter {
public:
    CBigEndianWriter& Number(int64_t value, std::size_t size) {
        for (std::size_t i = size; i-- > 0;) {
            bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
        }
        return *this;
    }
    CBigEndianWriter& Text(std::string_view text) {
        bytes.insert(bytes.end(), text.begin(), text.end());
        return *this;
    }
    CBigEndianWriter& Bytes(const VObj::CBytes& added) {
        bytes.insert(bytes.end(), added.begin(), added.end());
        return *this;
    }
    VObj::CBytes Take() { return std::move(bytes); }

private:
    VObj::CBytes bytes;
};

int32_t GetResolution(const PIX* pix) {
    const int32_t known = pixGetXRes(const_cast<PIX*>(pix));
    return known > 0 ? known : 300;
}

}  // namespace

VObj::CBytes EncodeJbig2(const PIX* blackAndWhite) {
    const auto [width, height] = GetSize(blackAndWhite);
    const auto perMetre = static_cast<int64_t>(GetResolution(blackAndWhite) / 0.0254 + 0.5);
    CBigEndianWriter file;
    file.Text("\x97JB2\r\n\x1A\n").Number(1, 1).Number(1, 4);
    int32_t number = 0;
    const auto add = [&](int32_t type, int32_t page, const VObj::CBytes& content) {
        file.Number(number++, 4)
            .Number(type, 1)
            .Number(0, 1)
            .Number(page, 1)
            .Number(std::ssize(content), 4)
            .Bytes(content);
    };
    add(48, 1,
        CBigEndianWriter()
            .Number(width, 4)
            .Number(height, 4)
            .Number(perMetre, 4)
            .Number(perMetre, 4)
            .Number(0, 3)
            .Take());
    add(38, 1,
        CBigEndianWriter()
            .Number(width, 4)
            .Number(height, 4)
            .Number(0, 8)
            .Number(0, 1)
            .Number(1, 1)
            .Bytes(EncodeGroup4(blackAndWhite))
            .Take());
    add(49, 1, {});
    add(51, 0, {});
    return file.Take();
}

VObj::CBytes EncodeDjVu(const PIX* pix, int32_t quality) {
    const auto [width, height] = GetSize(pix);
    VObj::Verify(width <= UINT16_MAX && height <= UINT16_MAX);
    const int32_t resolution = std::clamp(GetResolution(pix), 25, 6000);
    const auto chunk = [](std::string_view name, const VObj::CBytes& content) {
        return CBigEndianWriter()
            .Text(name)
            .Number(std::ssize(content), 4)
            .Bytes(content)
            .Number(0, content.size() % 2)
            .Take();
    };
    const VObj::CBytes info = CBigEndianWriter()
                                  .Number(width, 2)
                                  .Number(height, 2)
                                  .Number(24, 1)
                                  .Number(0, 1)
                                  .Number(resolution % 256, 1)
                                  .Number(resolution / 256, 1)
                                  .Number(22, 1)
                                  .Number(1, 1)
                                  .Take();
    const VObj::CBytes picture = GetType(pix) == EColorType::BlackAndWhite
                                     ? chunk("Smmr", CBigEndianWriter()
                                                         .Text("MMR")
                                                         .Number(0, 1)
                                                         .Number(width, 2)
                                                         .Number(height, 2)
                                                         .Bytes(EncodeGroup4(pix))
                                                         .Take())
                                     : chunk("BGjp", Encode(pix, EFileFormat::Jpeg, quality));
    return CBigEndianWriter()
        .Text("AT&T")
        .Bytes(chunk("FORM", CBigEndianWriter().Text("DJVU").Bytes(chunk("INFO", info)).Bytes(picture).Take()))
        .Take();
}

}  // namespace Image
