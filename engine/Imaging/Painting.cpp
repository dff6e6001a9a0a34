#include "Imaging/Painting.h"

#include "Imaging/Geometry.h"

#include <algorithm>
#include <map>
#include <span>

namespace Image {

void Paint(PIX* pix, const CRegionFill& fill, const PIX* mask) {
    const VObj::CSize size = GetSize(pix);
    const uint32_t pixel = ToPixel(fill.color, GetType(pix));
    if (mask != nullptr) {
        const CPix area = MakeMask(*fill.region, size);
        const CPixView view(mask);
        pixAnd(area.get(), area.get(), view);
        if (GetType(pix) == EColorType::BlackAndWhite) {
            pixel != 0 ? pixOr(pix, pix, area.get()) : pixSubtract(pix, pix, area.get());
        } else {
            pixSetMasked(pix, area.get(), pixel);
        }
        return;
    }
    for (const VObj::CRect& whole : fill.region->GetRects()) {
        const VObj::CRect rect = Clip(whole, size);
        if (!rect.IsEmpty()) {
            Box box{rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, 1};
            pixSetInRectArbitrary(pix, &box, pixel);
        }
    }
}

CPix MakeMask(const IRegion& region, VObj::CSize size) {
    CPix mask = CreatePix(EColorType::BlackAndWhite, size);
    for (const VObj::CRect& whole : region.GetRects()) {
        const VObj::CRect rect = Clip(whole, size);
        pixRasterop(mask.get(), rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, PIX_SET, nullptr,
                    0, 0);
    }
    return mask;
}

void InvertMasked(PIX* pix, const PIX* mask) {
    const CPixView view(mask);
    if (GetType(pix) == EColorType::BlackAndWhite) {
        pixXor(pix, pix, view);
        return;
    }
    const CPix inverted = Checked(pixInvert(nullptr, pix));
    pixCombineMasked(pix, inverted.get(), view);
}

Kavari::CBlockColor GetGroundColor(const PIX* pix) {
    const VObj::CSize size = GetSize(pix);
    const VObj::CSize margin{size.width / 50, size.height / 50};  // beyond what scanners add at the edges
    return GetBorderColor(pix, {margin.width, margin.height, size.width - margin.width, size.height - margin.height});
}

Kavari::CBlockColor GetBorderColor(const PIX* pix, const VObj::CRect& area) {
    const VObj::CRect rect = Clip(area, GetSize(pix));
    if (rect.IsEmpty()) {
        return Kavari::WhiteColor;
    }
    // Paper is never of one colour: neighbouring ones are counted together, and their mean is the answer.
    struct CSum {
        uint32_t count = 0;
        uint64_t red = 0;
        uint64_t green = 0;
        uint64_t blue = 0;
    };
    std::map<uint32_t, CSum> sums;
    const VObj::CRect edges[] = {{rect.left, rect.top, rect.right, rect.top + 1},
                                 {rect.left, rect.bottom - 1, rect.right, rect.bottom},
                                 {rect.left, rect.top + 1, rect.left + 1, rect.bottom - 1},
                                 {rect.right - 1, rect.top + 1, rect.right, rect.bottom - 1}};
    for (const VObj::CRect& edge : edges) {
        if (edge.IsEmpty()) {
            continue;
        }
        const CPix line = Convert(Cut(pix, edge, Kavari::WhiteColor).pix.get(), EColorType::Color);
        const CPixels pixels = GetPixels(line.get());
        for (int32_t y = 0; y < pixels.size.height; ++y) {
            for (const uint32_t pixel : std::span(pixels.Row(y), static_cast<std::size_t>(pixels.size.width))) {
                CSum& sum = sums[pixel & 0xF0F0F000];
                ++sum.count;
                sum.red += pixel >> 24;
                sum.green += pixel >> 16 & 0xFF;
                sum.blue += pixel >> 8 & 0xFF;
            }
        }
    }
    const CSum& most = std::ranges::max_element(sums, {}, [](const auto& entry) { return entry.second.count; })->second;
    const auto mean = [&](uint64_t sum) { return static_cast<uint8_t>((sum + most.count / 2) / most.count); };
    return Kavari::CBlockColor::FromChannels(mean(most.red), mean(most.green), mean(most.blue));
}

}  // namespace Image
