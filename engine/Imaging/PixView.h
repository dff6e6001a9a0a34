#pragma once

#include <Image/IImage.h>

#include <VObj/Errors/Exceptions.h>

#include <leptonica/allheaders.h>

#include <memory>

/// Pictures as Leptonica holds them, for all modules that work on pixels.
namespace Image {

struct CPixDelete {
    void operator()(PIX* pix) const { pixDestroy(&pix); }
    void operator()(BOXA* boxes) const { boxaDestroy(&boxes); }
    void operator()(NUMA* numbers) const { numaDestroy(&numbers); }
    void operator()(PTA* points) const { ptaDestroy(&points); }
};
using CPix = std::unique_ptr<PIX, CPixDelete>;
using CBoxes = std::unique_ptr<BOXA, CPixDelete>;
using CNumbers = std::unique_ptr<NUMA, CPixDelete>;
using CPoints = std::unique_ptr<PTA, CPixDelete>;

/// Of 1, 8 or 32 bits. They stay the picture's.
inline CPixels GetPixels(const PIX* pix) {
    auto* const source = const_cast<PIX*>(pix);
    const int32_t depth = pixGetDepth(source);
    const auto type = depth == 1 ? EColorType::BlackAndWhite : depth == 8 ? EColorType::Gray : EColorType::Color;
    return {type, {pixGetWidth(source), pixGetHeight(source)}, pixGetWpl(source), pixGetData(source)};
}

/// Another's pixels under a header of their own, for reading. The library's reference counts are not safe between
/// threads, and functions that only read a picture may count one up; so each call works on a view. The pixels must
/// outlive it. A function that has nothing to do may hand the view itself back.
class CPixView {
public:
    explicit CPixView(const CPixels& pixels) {
        constexpr int32_t depths[] = {1, 8, 32};
        view = pixCreateHeader(pixels.size.width, pixels.size.height, depths[static_cast<std::size_t>(pixels.type)]);
        if (view == nullptr) {
            throw VObj::CMemoryException();
        }
        pixSetWpl(view, pixels.wordsPerRow);
        pixSetData(view, const_cast<uint32_t*>(pixels.words));
    }
    /// With the resolution.
    explicit CPixView(const PIX* shared) : CPixView(GetPixels(shared)) {
        pixCopyResolution(view, const_cast<PIX*>(shared));
    }
    CPixView(const CPixView&) = delete;
    CPixView& operator=(const CPixView&) = delete;
    ~CPixView() {
        pixSetData(view, nullptr);
        pixDestroy(&view);
    }

    operator PIX*() const noexcept { return view; }
    /// What a function made of the view, or a copy when it gave the view back.
    CPix Own(PIX* answer) const {
        CPix made(answer);
        if (answer == view) {
            made.reset(pixCopy(nullptr, view));  // and the view loses its second count
        }
        if (made == nullptr) {
            throw VObj::CMemoryException();
        }
        return made;
    }

private:
    PIX* view = nullptr;
};

}  // namespace Image
