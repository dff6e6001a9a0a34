/*
 * Supplies the benches with pictures and with places to put them. CScan computes its rows when
 * they are fetched and keeps nothing but the state of its noise, so the same picture comes out
 * again if a new object is asked for the same rows in the same order. Write stores such a picture
 * in a CFolder, whose directory goes when the object does.
 */
#pragma once

#include <Image/IImageServices.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

#include <string>

/// Scanned pages, A4 at 300 dots per inch.
namespace Bench {

/// Text on paper, with a scanner's noise.
class CScan final : public Image::IRGBImageFetcher, public Image::IGrayImageFetcher {
public:
    void Fetch(int32_t row, Image::IByteRowsSink& sink) override {
        const std::span<uint8_t> pixels = sink.GetRowBuffer(row);
        // The length of the buffer tells the format: 2480 bytes are a grey row, 7440 a colour one
        // with three bytes to a pixel.
        const bool isGray = pixels.size() == static_cast<std::size_t>(Size.width);
        for (std::size_t i = 0; i < pixels.size(); ++i) {
            const std::size_t x = isGray ? i : i / 3;
            // Ink is 8 of every 23 columns and 26 of every 60 rows, within the margins. In row 300
            // column 253 is ink, as 253 % 23 is 0, and column 261 is paper.
            const bool isInk = row % 60 < 26 && x % 23 < 8 && x > 250 && x < 2200 && row > 250 && row < 3300;
            random = random * 1664525 + 1013904223;
            // Adds two numbers from 0 to 7, so paper reaches at most 249 and fits a byte. They
            // come from the top bits, because the low bits of such a generator repeat quickly.
            const uint32_t light = (isInk ? 30 : 235) + (random >> 29) + (random >> 26 & 7);
            // Grey rows are stored inverted, with 0 for white.
            pixels[i] = static_cast<uint8_t>(isGray ? 255 - light : light);
        }
    }

    static constexpr VObj::CSize Size{2480, 3508};

private:
    uint32_t random = 1;
};

/// In memory, unless it is made elsewhere. It goes with this object.
struct CFolder {
    explicit CFolder(VObj::CUnicodeStringView parent = VObj::FileSystem::GetVirtualRootDir())
        : path(VObj::TempFile::NewDirInDir(parent, u"kavari-bench.")) {}
    // A copy would delete the same directory a second time.
    CFolder(const CFolder&) = delete;
    CFolder& operator=(const CFolder&) = delete;
    ~CFolder() { VObj::TempFile::DeleteDir(path); }
    VObj::CUnicodeString operator/(VObj::CUnicodeStringView name) const {
        return VObj::FileSystem::MergePath(path, name);
    }
    /// As other libraries take it.
    std::string Native(VObj::CUnicodeStringView name) const { return VObj::ToUtf8(*this / name); }

    const VObj::CUnicodeString path;
};

inline void Write(const Image::IImage& image, Image::EFileFormat format, const VObj::CUnicodeString& path) {
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    const auto writer = services->GetFormats()->FindFormat(format)->OpenWriter(path);
    writer->AddPage(image, nullptr);
    writer->Close();
}

}  // namespace Bench
