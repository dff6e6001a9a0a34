#include "Pictures.h"

#include <memory>

#define INITGUID  // its numbers of pixel formats are defined here
#include <JXRGlue.h>

/// The library's header defines macros named min and max, so this file is compiled by itself.
namespace PdfReader {

namespace {

struct CReleaseJxr {
    template <class T>
    void operator()(T* made) const {
        made->Release(&made);
    }
};
template <class T>
using TJxrPtr = std::unique_ptr<T, CReleaseJxr>;

class CHdPhoto {
public:
    explicit CHdPhoto(const std::string& path) {
        // By name the library would open a file only if that ends as such names do.
        PKFactory* streams = nullptr;
        WMPStream* stream = nullptr;
        PKCodecFactory* codecs = nullptr;
        void* made = nullptr;
        if (PKCreateFactory(&streams, PK_SDK_VERSION) != WMP_errSuccess ||
            PKCreateCodecFactory(&codecs, WMP_SDK_VERSION) != WMP_errSuccess) {
            return;
        }
        const TJxrPtr<PKFactory> files(streams);
        factory.reset(codecs);
        if (files->CreateStreamFromFilename(&stream, path.c_str(), "rb") != WMP_errSuccess) {
            return;
        }
        if (factory->CreateCodec(&IID_PKImageWmpDecode, &made) != WMP_errSuccess) {
            stream->Close(&stream);
            return;
        }
        decoder.reset(static_cast<PKImageDecode*>(made));
        const bool isOpen = decoder->Initialize(decoder.get(), stream) == WMP_errSuccess;
        decoder->fStreamOwner = TRUE;
        if (!isOpen) {
            decoder.reset();
        }
    }

    CPictureSize Measure() const {
        CPictureSize size{};
        if (decoder) {
            Float across = 0;
            Float down = 0;
            decoder->GetSize(decoder.get(), &size.width, &size.height);
            decoder->GetResolution(decoder.get(), &across, &down);
            size.resolution = static_cast<int32_t>(across + 0.5F);
        }
        return size;
    }

    std::string Show() const {
        const CPictureSize size = Measure();
        std::size_t head = 0;
        std::string shown = MakePnm(size, false, head);
        PKFormatConverter* made = nullptr;
        if (shown.empty() || factory->CreateFormatConverter(&made) != WMP_errSuccess) {
            return {};
        }
        const TJxrPtr<PKFormatConverter> converter(made);
        char redFirst[] = ".pnm";
        const PKRect whole{0, 0, size.width, size.height};
        const bool isShown = converter->Initialize(converter.get(), decoder.get(), redFirst,
                                                   GUID_PKPixelFormat24bppRGB) == WMP_errSuccess &&
                             converter->Copy(converter.get(), &whole, reinterpret_cast<U8*>(shown.data() + head),
                                             static_cast<U32>(size.width) * 3) == WMP_errSuccess;
        return isShown ? shown : std::string();
    }

private:
    TJxrPtr<PKCodecFactory> factory;
    TJxrPtr<PKImageDecode> decoder;
};

}  // namespace

std::vector<CPictureSize> MeasureHdPhoto(const std::string& path) {
    const CPictureSize size = CHdPhoto(path).Measure();
    return size.width > 0 ? std::vector{size} : std::vector<CPictureSize>();
}

std::string ShowHdPhoto(const std::string& path) {
    return CHdPhoto(path).Show();
}

}  // namespace PdfReader
