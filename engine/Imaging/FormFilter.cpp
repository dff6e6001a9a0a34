#include "Imaging/FormFilter.h"

#include "Imaging/Document.h"
#include "Imaging/Painting.h"

#include <algorithm>

namespace Image {

namespace {

/// What is one pixel wide or high has no half.
bool CanHalve(PIX* pix) {
    return std::min(pixGetWidth(pix), pixGetHeight(pix)) > 1;
}

CPix Halve(PIX* blackAndWhite) {
    constexpr int32_t anyBlack = 1;  // lines may be thin
    return Checked(pixReduceRankBinary2(blackAndWhite, anyBlack, nullptr));
}

/// By how much the form must be moved to lie on the ink: first roughly, with both that many times made smaller.
VObj::CPoint FindShift(PIX* ink, PIX* form, int32_t halvings) {
    VObj::CPoint shift;
    int32_t furthest = 4;
    if (halvings > 0 && CanHalve(ink)) {
        const VObj::CPoint rough = FindShift(Halve(ink).get(), Halve(form).get(), halvings - 1);
        shift = {2 * rough.x, 2 * rough.y};
        furthest = 1;
    }
    l_int32 inkArea = 0;
    l_int32 formArea = 0;
    pixCountPixels(ink, &inkArea, nullptr);
    pixCountPixels(form, &formArea, nullptr);
    if (inkArea > 0 && formArea > 0) {
        pixBestCorrelation(ink, form, inkArea, formArea, shift.x, shift.y, furthest, nullptr, &shift.x, &shift.y,
                           nullptr, 0);
    }
    return shift;
}

/// The form's ink at the places that it has on the page. Paper is never fed quite straight, so parts are placed one by
/// one.
CPix PlaceForm(PIX* ink, PIX* form, VObj::CPoint shift) {
    constexpr int32_t part = 512;
    const CPix moved = CreatePix(EColorType::BlackAndWhite, GetSize(ink));
    pixRasterop(moved.get(), shift.x, shift.y, pixGetWidth(form), pixGetHeight(form), PIX_SRC, form, 0, 0);
    CPix placed = CreatePix(EColorType::BlackAndWhite, GetSize(ink));
    for (int32_t y = 0; y < pixGetHeight(ink); y += part) {
        for (int32_t x = 0; x < pixGetWidth(ink); x += part) {
            const VObj::CRect place = Clip({x, y, x + part, y + part}, GetSize(ink));
            const CPix here = Cut(ink, place, Kavari::WhiteColor).pix;
            const CPix there = Cut(moved.get(), place, Kavari::WhiteColor).pix;
            const auto [right, down] = FindShift(here.get(), there.get(), 2);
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
    if (!CanHalve(ink) || !CanHalve(form) ||
        pixCompareWithTranslation(Halve(ink).get(), Halve(form).get(), 128, &right, &down, &likeness, 0) != 0 ||
        likeness < leastLikeness) {
        return nullptr;
    }
    const CPix placed = PlaceForm(ink, form, {2 * right, 2 * down});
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

/// Ink that belongs to the form becomes paper, with its soft edges.
CPix Erase(const PIX* pix, const PIX* ink, PIX* print) {
    CPix clean = Copy(pix);
    if (GetType(pix) == EColorType::BlackAndWhite) {
        pixSubtract(clean.get(), clean.get(), print);
        return clean;
    }
    constexpr int32_t edges = 5;
    const CPix wide = Checked(pixDilateBrick(nullptr, print, edges, edges));
    const CPix rest = Checked(pixSubtract(nullptr, CPixView(ink), print));
    pixSubtract(wide.get(), wide.get(), rest.get());
    pixSetMasked(clean.get(), wide.get(), ToPixel(GetGroundColor(pix), GetType(pix)));
    return clean;
}

/// A page in black and white, and what of it counts: everything when there are no regions.
struct CFormPage {
    CSharedPix ink;
    const VObj::CArray<VObj::CPtr<IRegion>>& regions;
};

/// The print on the filled form. Null when nothing was alike.
CPix FindPrint(const CFormPage& filled, const CFormPage& empty) {
    const VObj::CSize size = GetSize(filled.ink.get());
    CPix print = CreatePix(EColorType::BlackAndWhite, size);
    bool isFound = false;
    const auto compare = [&](const VObj::CRect& place, const VObj::CRect& formPlace) {
        const VObj::CRect inside = Clip(place, size);
        const VObj::CRect formInside = Clip(formPlace, GetSize(empty.ink.get()));
        if (inside.IsEmpty() || formInside.IsEmpty()) {
            return;
        }
        const CPix part = Cut(filled.ink.get(), inside, Kavari::WhiteColor).pix;
        const CPix form = Cut(empty.ink.get(), formInside, Kavari::WhiteColor).pix;
        if (const CPix found = FindPrint(part.get(), form.get())) {
            pixRasterop(print.get(), inside.left, inside.top, pixGetWidth(found.get()), pixGetHeight(found.get()),
                        PIX_SRC | PIX_DST, found.get(), 0, 0);
            isFound = true;
        }
    };
    for (std::size_t i = 0; i < filled.regions.size(); ++i) {
        const auto& others = i < empty.regions.size() ? empty.regions : filled.regions;
        compare(filled.regions[i]->GetBoundingRect(), others[i]->GetBoundingRect());
    }
    if (filled.regions.empty()) {
        const VObj::CRect whole{0, 0, size.width, size.height};
        compare(whole, whole);
    }
    return isFound ? std::move(print) : nullptr;
}

}  // namespace

}  // namespace Image

namespace ImageDocument {

VObj::CPtr<IImageDocument> CFixedFormsTemplateFilter::Filter(const IImageDocument& document, const CRegions& regions,
                                                             const IImageDocument& formTemplate,
                                                             const CRegions& templateRegions) {
    const Image::CSharedPix ink = Image::GetPix(*document.GetImage(Image::EColorType::BlackAndWhite));
    const Image::CSharedPix formInk = Image::GetPix(*formTemplate.GetImage(Image::EColorType::BlackAndWhite));
    const Image::CPix print = Image::FindPrint({ink, regions}, {formInk, templateRegions});
    if (print == nullptr) {
        return nullptr;
    }
    Image::CPix entries = Image::Erase(Image::GetPix(*document.GetImage()).get(), ink.get(), print.get());
    return MakeRecolored(document, Image::MakeImage(std::move(entries), document.GetResolution()));
}

}  // namespace ImageDocument
