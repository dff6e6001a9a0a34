#include "Imaging/Jpeg.h"

#include <VObj/Errors/Exceptions.h>

#include <csetjmp>
#include <cstdio>  // the next one needs it

#include <jerror.h>
#include <jpeglib.h>

namespace Image {

namespace {

/// The library leaves a call that failed by a jump, which no destructor may be in the way of.
class CJpegReader {
public:
    explicit CJpegReader(std::span<const uint8_t> jpeg) {
        decoder.err = jpeg_std_error(&errors.base);
        errors.base.error_exit = [](j_common_ptr source) {
            std::longjmp(reinterpret_cast<CErrors*>(source->err)->place, 1);
        };
        errors.base.output_message = [](j_common_ptr) {};
        progress.progress_monitor = [](j_common_ptr source) {
            constexpr int mostScans = 100;  // each goes over the whole picture; files have about ten
            if (reinterpret_cast<j_decompress_ptr>(source)->input_scan_number > mostScans) {
                source->err->error_exit(source);
            }
        };
        isOpen = Try([&] {
            jpeg_create_decompress(&decoder);
            decoder.progress = &progress;
            jpeg_mem_src(&decoder, jpeg.data(), static_cast<unsigned long>(jpeg.size()));
            jpeg_read_header(&decoder, TRUE);
        });
    }
    CJpegReader(const CJpegReader&) = delete;
    CJpegReader& operator=(const CJpegReader&) = delete;
    ~CJpegReader() { jpeg_destroy_decompress(&decoder); }

    /// False when the call failed. The step must hold nothing that needs a destructor.
    template <class Step>
    bool Try(const Step& step) {
        if (setjmp(errors.place) == 0) {
            step();
            return true;
        }
        if (errors.base.msg_code == JERR_OUT_OF_MEMORY) {
            throw VObj::CMemoryException();
        }
        return false;
    }

    bool IsOpen() const { return isOpen; }
    jpeg_decompress_struct& Get() { return decoder; }
    bool HasWarnings() const { return errors.base.num_warnings > 0; }

private:
    struct CErrors {
        jpeg_error_mgr base{};  // the library knows only this part
        std::jmp_buf place{};
    };
    CErrors errors;
    jpeg_progress_mgr progress{};
    jpeg_decompress_struct decoder{};
    bool isOpen = false;
};

/// Makes a row of four inks one of red, green and blue. Some files tell how much of each is missing, and have a mark
/// for it.
void MixInks(uint8_t* row, uint32_t width, bool areMissing) {
    const auto getLight = [=](uint8_t ink) { return areMissing ? ink : 255 - ink; };
    for (uint32_t x = 0; x < width; ++x) {
        const uint8_t* const inks = row + 4 * x;
        const int32_t paper = getLight(inks[3]);
        for (uint32_t channel = 0; channel < 3; ++channel) {
            row[3 * x + channel] = static_cast<uint8_t>(getLight(inks[channel]) * paper / 255);
        }
    }
}

/// Rows of bytes as pixels hold them.
void PutRow(const uint8_t* bytes, int32_t y, PIX* pix) {
    uint32_t* const row = pixGetData(pix) + std::ptrdiff_t{y} * pixGetWpl(pix);
    const int32_t width = pixGetWidth(pix);
    if (pixGetDepth(pix) == 32) {
        PackColors(bytes, width, row);
        return;
    }
    for (int32_t x = 0; x < width; ++x) {
        SET_DATA_BYTE(row, x, bytes[x]);
    }
}

}  // namespace

std::optional<CJpegHeader> ReadJpegHeader(std::span<const uint8_t> jpeg) {
    CJpegReader reader(jpeg);
    if (!reader.IsOpen()) {
        return std::nullopt;
    }
    const jpeg_decompress_struct& decoder = reader.Get();
    constexpr int perInch = 1;
    constexpr int perCentimeter = 2;
    const double unit = decoder.density_unit == perInch ? 1 : decoder.density_unit == perCentimeter ? 2.54 : 0;
    return CJpegHeader{{static_cast<int32_t>(decoder.image_width), static_cast<int32_t>(decoder.image_height)},
                       decoder.num_components,
                       static_cast<int32_t>(decoder.X_density * unit + 0.5),
                       static_cast<int32_t>(decoder.Y_density * unit + 0.5)};
}

CJpegPicture ReadJpeg(std::span<const uint8_t> jpeg, EColorType type, int32_t reduction) {
    CJpegReader reader(jpeg);
    jpeg_decompress_struct& decoder = reader.Get();
    const bool isStarted = reader.IsOpen() && reader.Try([&] {
        decoder.out_color_space = decoder.num_components == 4 ? JCS_CMYK
                                  : type == EColorType::Color ? JCS_RGB
                                                              : JCS_GRAYSCALE;
        decoder.scale_denom = static_cast<unsigned>(reduction);
        jpeg_start_decompress(&decoder);
    });
    if (!isStarted) {
        return {};
    }
    CPix pix =
        CreatePix(type, {static_cast<int32_t>(decoder.output_width), static_cast<int32_t>(decoder.output_height)});
    std::vector<uint8_t> row(std::size_t{decoder.output_width} * static_cast<std::size_t>(decoder.output_components));
    uint8_t* const place = row.data();
    PIX* const target = pix.get();
    const bool isWhole = reader.Try([&] {
        while (decoder.output_scanline < decoder.output_height) {
            JSAMPROW rows[] = {place};
            jpeg_read_scanlines(&decoder, rows, 1);
            if (decoder.out_color_space == JCS_CMYK) {
                MixInks(place, decoder.output_width, decoder.saw_Adobe_marker != 0);
            }
            PutRow(place, static_cast<int32_t>(decoder.output_scanline) - 1, target);
        }
        jpeg_finish_decompress(&decoder);
    });
    return {std::move(pix), !isWhole || reader.HasWarnings()};
}

}  // namespace Image
