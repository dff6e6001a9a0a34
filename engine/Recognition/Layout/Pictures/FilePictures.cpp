#include "Recognition/Layout/Pictures/FilePictures.h"

#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <algorithm>

namespace Recognition {

/// Whether a place holds nothing but lines of letters on plain paper, as when a part of a letter was scanned.
static bool IsScannedText(const CPagePix& page, int32_t paper, int32_t resolution, const VObj::CRect& place) {
    constexpr int32_t fewestLetters = 15;     // a logo has less
    constexpr int32_t fewestBesideSign = 80;  // which may have a motto, too
    constexpr int32_t shortestLine = 3;
    const CPix ink = Cut(page.binary.get(), place);
    const CPix gray = Cut(page.gray.get(), place);
    if (ink == nullptr || gray == nullptr) {
        return false;
    }
    const CPix tinted = Checked(pixThresholdToBinary(gray.get(), paper * 9 / 10));
    VObj::CArray<VObj::CRect> shapes = FindShapes(ink.get());
    std::erase_if(shapes, [&](const VObj::CRect& shape) { return Height(shape) < LeastLetterHeight(resolution); });
    const bool hasLargeOnes = std::ranges::any_of(
        shapes, [&](const VObj::CRect& shape) { return std::max(Width(shape), Height(shape)) > resolution / 2; });
    const auto count = std::ssize(shapes);
    VObj::CArray<int32_t> heights;
    std::ranges::transform(shapes, std::back_inserter(heights), Height);
    const int32_t usual = TextLayout::MedianOf(heights);
    const bool hasSign = std::ranges::any_of(heights, [=](int32_t height) { return height > 2 * usual; });
    int32_t letters = 0;
    for (const CShapeRow& row : hasLargeOnes ? VObj::CArray<CShapeRow>() : FindRows(std::move(shapes))) {
        letters += row.count >= shortestLine ? row.count : 0;
    }
    return letters >= (hasSign ? fewestBesideSign : fewestLetters) && letters * 10 >= count * 9 &&
           GetBlackShare(tinted.get()) < GetBlackShare(ink.get()) + 0.05f;
}

/// Whether something drawn along the head or foot of a page, from side to side, is only a coloured ground: nothing
/// stands out in it.
static bool IsPlainBand(const CPagePix& page, int32_t resolution, const VObj::CRect& place) {
    constexpr std::size_t fewest = 5;
    const VObj::CRect whole = BoundsOf(page.binary.get());
    const VObj::CRect reached = Widened(place, resolution / 30, resolution / 30);
    const CPix ink = Cut(page.binary.get(), place);
    return Height(place) * 3 < Height(whole) && reached.left <= whole.left && reached.right >= whole.right &&
           (reached.top <= whole.top || reached.bottom >= whole.bottom) && ink != nullptr &&
           FindShapes(ink.get()).size() < fewest;
}

bool HasOnlyLabels(const CFileText& file, const VObj::CRect& page) {
    const auto pictures = file.GetPictures();
    const VObj::CArray<VObj::CRect> words = file.GetWordPlaces();
    return pictures && !words.empty() && std::ranges::any_of(*pictures, [&](const AuxInfo::CPdfPicture& picture) {
               return !picture.isRaster && 2 * Area(picture.place) > Area(page) &&
                      std::ranges::all_of(words,
                                          [&](const VObj::CRect& word) { return CoversMost(picture.place, word); });
           });
}

VObj::COptional<VObj::CArray<VObj::CRect>> FindFilePictures(const CFileText& file, const CStraightPage& page) {
    const auto known = file.GetPictures();
    if (!known || file.GetLayer().IsHidden()) {
        return std::nullopt;
    }
    const VObj::CArray<VObj::CRect> words = file.GetWordPlaces();
    const int32_t paper = MeasurePaper(page.pix.gray.get());
    VObj::CArray<VObj::CRect> pictures;
    VObj::CArray<VObj::CRect> withoutText;  // that the file doesn't tell: a drawing whose labels it tells has no others
    for (const AuxInfo::CPdfPicture& picture : *known) {
        if (picture.isRaster ? IsScannedText(page.pix, paper, page.resolution, picture.place)
                             : IsPlainBand(page.pix, page.resolution, picture.place)) {
            continue;
        }
        // Thin lines at the edge of a drawing may be shown a pixel further out.
        pictures.push_back(picture.isRaster ? picture.place
                                            : Common(Widened(picture.place, 1, 1), BoundsOf(page.pix.binary.get())));
        const auto isLabel = [&](const VObj::CRect& word) { return picture.place.IncludesRect(word); };
        if (picture.isRaster || std::ranges::any_of(words, isLabel)) {
            withoutText.push_back(picture.place);
        }
    }
    const VObj::CRect whole = BoundsOf(page.pix.binary.get());
    return file.Knows(whole, withoutText) || HasOnlyLabels(file, whole) ? VObj::COptional(std::move(pictures))
                                                                        : std::nullopt;
}

CLinedTables FindTablesBeside(const VObj::CArray<VObj::CRect>& pictures, const CStraightPage& page,
                              const Lorvane::CTableAnalysisParams& params) {
    const CStraightPage drawn{
        {Checked(pixCopy(nullptr, page.pix.gray.get())), CPix(pixClone(page.pix.normalized.get())),
         Checked(pixCopy(nullptr, page.pix.binary.get()))},
        page.resolution,
        page.placement,
        page.invertedZones};
    for (const VObj::CRect& picture : pictures) {
        const VObj::CRect whole =
            Common(Widened(picture, 2, 2), BoundsOf(drawn.pix.gray.get()));  // with its soft edges
        l_uint32 ground = 0;
        pixGetPixel(drawn.pix.gray.get(), std::max(whole.left - 1, 0), std::max(whole.top - 1, 0), &ground);
        BOX box{whole.left, whole.top, Width(whole), Height(whole), 0};
        pixSetInRectArbitrary(drawn.pix.gray.get(), &box, ground);
        Fill(drawn.pix.binary.get(), whole, PIX_CLR);
    }
    CLinedTables found = FindLinedTables(drawn, {}, params, false);
    std::erase_if(found.tables, [&](const CTableGrid& table) {
        const VObj::CRect place = table.GetRect();
        const int32_t edge = -page.resolution / 60;  // they may touch
        return std::ranges::any_of(pictures, [&](const VObj::CRect& picture) {
            return !Common(place, Widened(picture, edge, edge)).IsEmpty() && !place.IncludesRect(picture);
        });
    });
    return found;
}

}  // namespace Recognition
