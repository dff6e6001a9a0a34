#include "Imaging/Pix.h"

#include <VObj/Errors/ImageErrors.h>

#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>
#include <new>

namespace Image {

CPix Checked(PIX* made) {
    if (made == nullptr) {
        throw VObj::CMemoryException();
    }
    return CPix(made);
}

static int64_t GetBytesPerPixel(EColorType type) {
    return type == EColorType::Color ? 4 : 1;
}

void CheckSize(EColorType type, int64_t width, int64_t height, VObj::CUnicodeStringView name) {
    constexpr int64_t longestRow = int64_t{1} << 24;  // the library takes no longer one, and no more bytes than these
    const int64_t mostBytes = type == EColorType::Color ? INT32_MAX : int64_t{1} << 30;
    if (width <= 0 || height <= 0) {
        VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, name);
    }
    if (width >= longestRow || height > mostBytes / (width * GetBytesPerPixel(type))) {
        VObj::GenerateCheck(VObj::ERR_IMAGE_TOO_LARGE, name);
    }
}

void RaiseNotDecoded(EColorType type, VObj::CSize size, VObj::CUnicodeStringView name) {
    // What decoding takes at most: the rows as they are packed, and the pixels. The memory is not touched.
    const int64_t needed = 2 * GetBytesPerPixel(type) * size.width * size.height;
    void* const room = operator new(static_cast<std::size_t>(needed), std::nothrow);
    if (room == nullptr) {
        throw VObj::CMemoryException();
    }
    operator delete(room);
    VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, name);
}

CPix CreatePix(EColorType type, VObj::CSize size) {
    constexpr int32_t depths[] = {1, 8, 32};
    return Checked(pixCreate(size.width, size.height, depths[static_cast<std::size_t>(type)]));
}

CPix Copy(const PIX* pix) {
    return Checked(pixCopy(nullptr, CPixView(pix)));
}

void PackColors(const uint8_t* bytes, int32_t width, uint32_t* words) {
    for (int32_t x = 0; x < width; ++x, bytes += 3) {
        words[x] = uint32_t{bytes[0]} << 24 | uint32_t{bytes[1]} << 16 | uint32_t{bytes[2]} << 8;
    }
}

void UnpackColors(const uint32_t* words, int32_t width, uint8_t* bytes) {
    for (int32_t x = 0; x < width; ++x, bytes += 3) {
        bytes[0] = static_cast<uint8_t>(words[x] >> 24);
        bytes[1] = static_cast<uint8_t>(words[x] >> 16);
        bytes[2] = static_cast<uint8_t>(words[x] >> 8);
    }
}

EColorType FindType(std::span<const uint32_t> palette) {
    const auto isGray = [](uint32_t color) { return color >> 8 == (color >> 24) * 0x010101; };
    const auto isEnd = [](uint32_t color) { return color == 0 || color == 0xFFFFFF00; };
    return !std::ranges::all_of(palette, isGray)                        ? EColorType::Color
           : palette.size() == 2 && std::ranges::all_of(palette, isEnd) ? EColorType::BlackAndWhite
                                                                        : EColorType::Gray;
}

bool HasInk(const PIX* pix) {
    l_int32 isEmpty = 0;
    pixZero(CPixView(pix), &isEmpty);
    return isEmpty == 0;
}

EColorType GetType(const PIX* pix) {
    return GetPixels(pix).type;
}

VObj::CSize GetSize(const PIX* pix) {
    return GetPixels(pix).size;
}

CPix Simplify(CPix decoded) {
    if (pixGetColormap(decoded.get()) != nullptr) {
        decoded = Checked(pixRemoveColormap(decoded.get(), REMOVE_CMAP_BASED_ON_SRC));
    }
    if (pixGetDepth(decoded.get()) == 32 && pixGetSpp(decoded.get()) == 4) {
        decoded = Checked(pixAlphaBlendUniform(decoded.get(), 0xFFFFFF00));
    }
    const int32_t depth = pixGetDepth(decoded.get());
    if (depth != 1 && depth != 8 && depth != 32) {
        decoded = Checked(depth == 24 ? pixConvert24To32(decoded.get()) : pixConvertTo8(decoded.get(), 0));
    }
    pixSetSpp(decoded.get(), depth == 32 || depth == 24 ? 3 : 1);
    return decoded;
}

CPix Binarize(const PIX* pix, int32_t threshold) {
    if (GetType(pix) == EColorType::BlackAndWhite) {
        return Copy(pix);
    }
    const CPixView view(pix);
    const CPix gray = view.Own(pixConvertTo8(view, 0));
    return Checked(pixThresholdToBinary(gray.get(), threshold));
}

CPix Convert(const PIX* pix, EColorType type) {
    const CPixView view(pix);
    if (type == EColorType::Color) {
        return view.Own(pixConvertTo32(view));
    }
    if (type == EColorType::Gray || GetType(pix) == EColorType::BlackAndWhite) {
        return view.Own(type == EColorType::Gray ? pixConvertTo8(view, 0) : pixCopy(nullptr, view));
    }
    const CPix gray = view.Own(pixConvertTo8(view, 0));
    constexpr int32_t halfWindow = 25;
    constexpr int32_t tile = 300;  // larger ones take much memory at once, smaller ones overlap too much
    const VObj::CSize size = GetSize(pix);
    PIX* binary = nullptr;
    if (std::min(size.width, size.height) > 3 * halfWindow) {
        pixSauvolaBinarizeTiled(gray.get(), halfWindow, 0.35f, std::max(1, size.width / tile),
                                std::max(1, size.height / tile), nullptr, &binary);
        // An area without a lighter place in sight would come out white.
        constexpr int32_t surelyBlack = 64;
        const CPix dark = Checked(pixThresholdToBinary(gray.get(), surelyBlack));
        if (binary != nullptr) {
            pixOr(binary, binary, dark.get());
        }
    } else {
        binary = pixThresholdToBinary(gray.get(), 128);
    }
    CPix result = Checked(binary);
    pixCopyResolution(result.get(), view);
    return result;
}

/// A page of 35 MB is otherwise 8500 faults, each time anew.
static void* AllocatePixels(size_t size) {
    constexpr size_t largePage = 2 << 20;
    if (size < 2 * largePage) {
        return std::malloc(size);
    }
    const size_t rounded = (size + largePage - 1) / largePage * largePage;
    void* const block = std::aligned_alloc(largePage, rounded);
    if (block != nullptr) {
        madvise(block, rounded, MADV_HUGEPAGE);
    }
    return block;
}

void PrepareImageLibrary() {
    setMsgSeverity(L_SEVERITY_NONE);
    setPixMemoryManager(AllocatePixels, std::free);
}

}  // namespace Image
