#pragma once

#include <Image/IImage.h>

#include <leptonica/allheaders.h>

#include <memory>

/// Pixels as the image library holds them. Its reference counts are not safe between threads, and functions that only
/// read an image may count one up; so pixels are shared by a pointer of ours, and each call works on a view.
namespace Image {

struct CPixDelete {
    void operator()(PIX* pix) const { pixDestroy(&pix); }
    void operator()(BOXA* boxes) const { boxaDestroy(&boxes); }
    void operator()(NUMA* numbers) const { numaDestroy(&numbers); }
};
using CPix = std::unique_ptr<PIX, CPixDelete>;
using CBoxes = std::unique_ptr<BOXA, CPixDelete>;
using CNumbers = std::unique_ptr<NUMA, CPixDelete>;
/// Of 1, 8 or 32 bits, without a palette; never changed.
using CSharedPix = std::shared_ptr<PIX>;

/// The same pixels under a header of their own. They must outlive it.
class CPixView {
public:
    explicit CPixView(const PIX* shared);
    CPixView(const CPixView&) = delete;
    CPixView& operator=(const CPixView&) = delete;
    ~CPixView();

    operator PIX*() const noexcept { return view; }
    /// What a function made of the view. Its answer is a copy when it had nothing to do and gave the view back.
    CPix Own(PIX* answer) const;

private:
    PIX* view;
};

/// Takes over what a function made. It answers null when memory is short; that is raised.
CPix Checked(PIX* made);

/// Raises ERR_IMAGE_TOO_LARGE for an image that would take 2 GB or more in colours.
void CheckSize(int64_t width, int64_t height, VObj::CUnicodeStringView name);
/// New pixels, all zero: white, or black when grey or coloured.
CPix CreatePix(EColorType type, VObj::CSize size);

EColorType GetType(const PIX* pix);
VObj::CSize GetSize(const PIX* pix);
/// Makes any decoded picture one of the three types. Transparent pixels lie on white.
CPix Simplify(CPix decoded);
/// Black and white by a level that follows the ground from place to place.
CPix Convert(const PIX* pix, EColorType type);
CPix Binarize(const PIX* pix, int32_t threshold);

CPixels GetPixels(const PIX* pix);

/// To be called once, before the first picture.
void PrepareImageLibrary();

}  // namespace Image
