#include "Imaging/FormFilter.h"

#include "Imaging/Geometry.h"
#include "Imaging/Painting.h"

#include <algorithm>

namespace Image {

namespace {

/// The form's ink at the places that it has on the page. Paper is never fed quite straight, so parts are placed one by
/// one.
CPix PlaceForm(PIX* ink, PIX* form, VObj::CPoint shift) {
    constexpr int32_t part = 512;
    constexpr int32_t furthest = 7;
    const CPix moved = CreatePix(EColorType::BlackAndWhite, GetSize(ink));
    pixRasterop(moved.get(), shift.x, shift.y, pixGetWidth(form), pixGetHeight(form), PIX_SRC, form, 0, 0);
    CPix placed = CreatePix(EColorType::BlackAndWhite, GetSize(ink));
    for (int32_t y = 0; y < pixGetHeight(ink); y += part) {
        for (int32_t x = 0; x < pixGetWidth(ink); x += part) {
            const VObj::CRect place = Clip({x, y, x + part, y + part}, GetSize(ink));
            const CPix here = Cut(ink, place, Kavari::WhiteColor).pix;
            const CPix there = Cut(moved.get(), place, Kavari::WhiteColor).pix;
            l_int32 inkArea = 0;
            l_int32 formArea = 0;
            l_int32 right = 0;
            l_int32 down = 0;
            pixCountPixels(here.get(), &inkArea, nullptr);
            pixCountPixels(there.get(), &formArea, nullptr);
            if (inkArea > 0 && formArea > 0) {
                pixBestCorrelation(here.get(), there.get(), inkArea, formArea, 0, 0, furthest, nullptr, &right, &down,
                                   nullptr, 0);
            }
            // With what lies beyond the part, which may have moved into it.
            pixRasterop(placed.get(), x, y, part, part, PIX_SRC, moved.get(), x - right, y - down);
        }
    }
    return placed;
}

/// What of the ink belongs to the form. Null when the two don't look alike.
CPix FindPrint(PIX* ink, PIX* form) {
    constexpr l_float32 leastLikeness = 0.1F;
    constexpr int32_t blur = 5;
    l_int32 right = 0;
    l_int32 down = 0;
    l_float32 likeness = 0;
    if (pixCompareWithTranslation(ink, form, 128, &right, &down, &likeness, 0) != 0 || likeness < leastLikeness) {
        return nullptr;
    }
    const CPix placed = PlaceForm(ink, form, {right, down});
    const CPix wide = Checked(pixDilateBrick(nullptr, placed.get(), blur, blur));
    CPix print = Checked(pixAnd(nullptr, ink, wide.get()));
    // Where an entry crosses a line of the form, it keeps what lies between its two halves.
    const CPix entries = Checked(pixSubtract(nullptr, ink, print.get()));
    const CPix solid =
        Checked(pixSelectBySize(entries.get(), blur, blur, 8, L_SELECT_IF_EITHER, L_SELECT_IF_GT, nullptr));
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, solid.get(), 3 * blur, 3 * blur));
    const CPix crossings = Checked(pixAnd(nullptr, joined.get(), print.get()));
    const CPix stroke = Checked(pixOpenBrick(nullptr, crossings.get(), 1, 2));
    pixSubtract(print.get(), print.get(), stroke.get());
    return print;
}

}  // namespace

CPix RemoveForm(const PIX* page, const VObj::CArray<VObj::CPtr<IRegion>>& regions, const PIX* form,
                const VObj::CArray<VObj::CPtr<IRegion>>& formRegions) {
    const VObj::CSize size = GetSize(page);
    const CPix ink = Convert(page, EColorType::BlackAndWhite);
    const CPix formInk = Convert(form, EColorType::BlackAndWhite);
    const CPix print = CreatePix(EColorType::BlackAndWhite, size);
    bool isFound = false;
    const auto compare = [&](const VObj::CRect& place, const VObj::CRect& formPlace) {
        const VObj::CRect inside = Clip(place, size);
        const VObj::CRect formInside = Clip(formPlace, GetSize(formInk.get()));
        if (inside.IsEmpty() || formInside.IsEmpty()) {
            return;
        }
        const CPix part = Cut(ink.get(), inside, Kavari::WhiteColor).pix;
        if (const CPix found = FindPrint(part.get(), Cut(formInk.get(), formInside, Kavari::WhiteColor).pix.get())) {
            pixRasterop(print.get(), inside.left, inside.top, pixGetWidth(found.get()), pixGetHeight(found.get()),
                        PIX_SRC | PIX_DST, found.get(), 0, 0);
            isFound = true;
        }
    };
    for (std::size_t i = 0; i < regions.size(); ++i) {
        compare(regions[i]->GetBoundingRect(), (i < formRegions.size() ? formRegions : regions)[i]->GetBoundingRect());
    }
    if (regions.empty()) {
        compare({0, 0, size.width, size.height}, {0, 0, size.width, size.height});
    }
    if (!isFound) {
        return nullptr;
    }
    CPix entries = Copy(page);
    if (GetType(page) == EColorType::BlackAndWhite) {
        pixSubtract(entries.get(), entries.get(), print.get());
    } else {
        constexpr int32_t edges = 5;
        const CPix wide = Checked(pixDilateBrick(nullptr, print.get(), edges, edges));
        const CPix rest = Checked(pixSubtract(nullptr, ink.get(), print.get()));
        pixSubtract(wide.get(), wide.get(), rest.get());
        pixSetMasked(entries.get(), wide.get(), ToPixel(GetGroundColor(page), GetType(page)));
    }
    return entries;
}

}  // namespace Image
