#pragma once

#include "Imaging/PixView.h"

#include <VObj/Errors/Exceptions.h>
#include <VObj/Errors/RecognitionErrors.h>

#include <numeric>
#include <span>

/// Pictures of pages and places on them.
namespace Recognition {

using Image::CBoxes;
using Image::CNumbers;
using Image::CPix;
using Image::CPixView;
using Image::GetPixels;

/// Takes what a function of the library made. It answers null when there is no memory or the picture cannot be worked
/// on.
inline CPix Checked(PIX* made) {
    if (made == nullptr) {
        VObj::GenerateCheck(VObj::ERR_RECOGNITION_FAILED);
    }
    return CPix(made);
}

inline VObj::CRect BoundsOf(PIX* pix) {
    return {0, 0, pixGetWidth(pix), pixGetHeight(pix)};
}

inline VObj::CRect ToRect(const BOX& box) {
    return {box.x, box.y, box.x + box.w, box.y + box.h};
}

inline int32_t Width(const VObj::CRect& rect) {
    return rect.right - rect.left;
}

inline int32_t Height(const VObj::CRect& rect) {
    return rect.bottom - rect.top;
}

inline VObj::CRect Common(const VObj::CRect& a, const VObj::CRect& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

inline VObj::CRect Joined(const VObj::CRect& a, const VObj::CRect& b) {
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

/// The smallest rectangle that holds all of some; there must be one.
inline VObj::CRect FrameOf(std::span<const VObj::CRect> rects) {
    return std::accumulate(rects.begin(), rects.end(), rects.front(), Joined);
}

inline VObj::CRect Widened(const VObj::CRect& rect, int32_t horizontally, int32_t vertically) {
    return {rect.left - horizontally, rect.top - vertically, rect.right + horizontally, rect.bottom + vertically};
}

inline VObj::CRect Moved(const VObj::CRect& rect, int32_t right, int32_t down) {
    return {rect.left + right, rect.top + down, rect.right + right, rect.bottom + down};
}

/// The same place on a picture that is so many times as large.
inline VObj::CRect Enlarged(const VObj::CRect& rect, int32_t scale) {
    return {rect.left * scale, rect.top * scale, rect.right * scale, rect.bottom * scale};
}

/// The smallest rectangle of pixels so many times as large that holds the one of the picture.
inline VObj::CRect Reduced(const VObj::CRect& rect, int32_t scale) {
    const auto up = [=](int32_t edge) { return edge / scale + (edge % scale > 0 ? 1 : 0); };
    return {rect.left / scale, rect.top / scale, up(rect.right), up(rect.bottom)};
}

inline VObj::CPoint MiddleOf(const VObj::CRect& rect) {
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

inline int64_t Area(const VObj::CRect& rect) {
    return rect.IsEmpty() ? 0 : int64_t{Width(rect)} * Height(rect);
}

/// More than half of it.
inline bool CoversMost(const VObj::CRect& cover, const VObj::CRect& rect) {
    return Area(Common(cover, rect)) * 2 > Area(rect);
}

inline l_uint32* GetRow(PIX* pix, int32_t y) {
    return pixGetData(pix) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(pix);
}

/// A part of the picture; null when the rectangle does not meet it.
inline CPix Cut(PIX* pix, const VObj::CRect& rect) {
    const VObj::CRect inside = Common(rect, BoundsOf(pix));
    if (inside.IsEmpty()) {
        return nullptr;
    }
    BOX box{inside.left, inside.top, Width(inside), Height(inside), 0};
    return Checked(pixClipRectangle(pix, &box, nullptr));
}

inline void Fill(PIX* pix, const VObj::CRect& rect, int32_t operation) {
    pixRasterop(pix, rect.left, rect.top, Width(rect), Height(rect), operation, nullptr, 0, 0);
}

/// Makes a place white, on a grey picture or a black and white one.
inline void Clear(PIX* pix, const VObj::CRect& place) {
    Fill(pix, place, pixGetDepth(pix) == 1 ? PIX_CLR : PIX_SET);
}

/// How many pixels of a place are black.
inline int64_t CountBlack(PIX* binary, const VObj::CRect& place) {
    const CPix cut = Cut(binary, place);
    l_int32 count = 0;
    return cut && pixCountPixels(cut.get(), &count, nullptr) == 0 ? count : 0;
}
/// The share of black pixels.
inline float GetBlackShare(PIX* binary) {
    l_float32 share = 0;
    pixForegroundFraction(binary, &share);
    return share;
}

}  // namespace Recognition
