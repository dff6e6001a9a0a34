#include "OcrExport/Files/PackedPicture.h"

#include <Image/IAlgorithm.h>

#include <VObj/Modules/ClassRegistry.h>

#include <array>
#include <cmath>
#include <ranges>

namespace OcrExport {

struct CChosenPicture {
    Kavari::TPictureColourControlType wanted;
    VObj::CPtr<Image::IImage> image;
    Kavari::CBlockColor paper;
};

namespace {

using Image::CPix;
using Image::EColorType;

template <class Write>
CPackedPicture PackAs(const char* type, PIX* pix, const Write& write) {
    uint8_t* data = nullptr;
    std::size_t size = 0;
    if (write(&data, &size) != 0) {
        throw VObj::CMemoryException();
    }
    const std::unique_ptr<uint8_t, decltype(&std::free)> owned(data, &std::free);
    const Image::CPixels pixels = Image::GetPixels(pix);
    return {VObj::CBytes(data, data + size), type, pixels.size, pixels.type, std::max(pixGetXRes(pix), 0)};
}

/// What most of the page has.
Kavari::CBlockColor FindPaper(const Image::IImage& image) {
    const Image::CPixView page(image.GetPixels());
    constexpr int32_t count = 50;
    const VObj::CSize size = image.GetSize();
    TextLayout::CColorCounts papers;
    ForEachSample({0, 0, size.width, size.height}, count, count,
                  [&](int32_t x, int32_t y) { papers.Add(GetColor(page, x, y)); });
    return papers.Get();
}

/// Whether a part of the page has a colour, as charts do, however pale. The paper itself may be yellow, and the edges
/// of scanned letters have tints, which even out.
bool HasPaleGrounds(const Image::IImage& image) {
    constexpr int32_t leastTint = 20;
    constexpr int32_t count = 50;
    const Image::CPixView page(image.GetPixels());
    const Kavari::CBlockColor paper = FindPaper(image);
    const VObj::CSize size = image.GetSize();
    int32_t colored = 0;
    ForEachSample({0, 0, size.width, size.height}, count, count, [&](int32_t x, int32_t y) {
        BOX around{x, y, 8, 8, 0};
        l_uint32 mean = 0;
        pixAverageInRectRGB(page, nullptr, &around, 1, &mean);
        const auto seen = Kavari::CBlockColor::FromChannels(mean >> 24, mean >> 16 & 0xFF, mean >> 8 & 0xFF);
        colored += TextLayout::GetTint(SeeOnWhite(seen, paper)) >= leastTint ? 1 : 0;
    });
    return colored * 100 >= count * count;
}

/// Whether anybody would miss the colours. Paper and ink of grey scans have a tint here and there, but no strong
/// colour, as a small part of a logo may have.
bool NeedsColors(const Image::IImage& image) {
    const Image::CPixView picture(image.GetPixels());
    const auto hasTints = [&](int32_t tint, float least) {
        constexpr int32_t step = 4;
        float judged = 0;
        float colored = 0;
        pixColorFraction(picture, 0, 256, tint, step, &judged, &colored);
        return judged * colored > least;
    };
    return hasTints(40, 0.0002F) || hasTints(120, 0.00002F) || HasPaleGrounds(image);
}

const CChosenPicture& ChoosePicture(const CPage& page, Kavari::TPictureColourControlType wanted) {
    if (page.chosenPicture == nullptr || page.chosenPicture->wanted != wanted) {
        const auto image = ChooseColors(*page.picture, wanted);
        page.chosenPicture = std::make_shared<const CChosenPicture>(CChosenPicture{wanted, image, FindPaper(*image)});
    }
    return *page.chosenPicture;
}

/// What is seen along the four edges of a drawing.
class CDrawingEdges {
public:
    explicit CDrawingEdges(PIX* drawing) {
        const VObj::CSize size = Image::GetPixels(drawing).size;
        const int32_t right = size.width - 1;
        const int32_t bottom = size.height - 1;
        constexpr int32_t count = 50;
        for (int32_t i = 0; i < count; ++i) {
            const int32_t x = right * i / count;
            const int32_t y = bottom * i / count;
            edges[0].push_back(GetColor(drawing, x, 0));
            edges[1].push_back(GetColor(drawing, x, bottom));
            edges[2].push_back(GetColor(drawing, 0, y));
            edges[3].push_back(GetColor(drawing, right, y));
        }
    }

    /// Whether one of them has this colour. Drawings may fill their places to the other sides.
    bool EndOn(Kavari::CBlockColor color) const {
        constexpr int32_t grain = 10;
        return std::ranges::any_of(edges, [&](const auto& edge) {
            const auto count = std::ranges::count_if(
                edge, [&](Kavari::CBlockColor seen) { return TextLayout::GetDistance(seen, color) <= grain; });
            return count * 10 >= std::ssize(edge) * 9;
        });
    }

    /// How a ground looks there that is written in a similar colour; black where it isn't seen.
    Kavari::CBlockColor Find(Kavari::CBlockColor ground) const {
        constexpr int32_t similar = 24;
        TextLayout::CColorCounts counts;
        for (const Kavari::CBlockColor seen : edges | std::views::join) {
            if (TextLayout::GetDistance(seen, ground) <= similar) {
                counts.Add(seen);
            }
        }
        return counts.Get();
    }

private:
    std::array<VObj::CArray<Kavari::CBlockColor>, 4> edges;
};

/// What surrounds a drawing is the page's paper, which is white in a file: a drawing would else stand in a grey box.
void WhitenPaper(PIX* drawing, const CDrawingEdges& edges, Kavari::CBlockColor paper) {
    if (paper == Kavari::WhiteColor || !paper.IsLight() || !edges.EndOn(paper)) {
        return;
    }
    const auto white = [](int32_t level) { return std::max(level - 4, 1); };  // with its grain
    if (pixGetDepth(drawing) == 32) {
        pixGlobalNormRGB(drawing, drawing, white(paper.Red()), white(paper.Green()), white(paper.Blue()), 255);
    } else if (pixGetDepth(drawing) == 8) {
        pixGammaTRC(drawing, drawing, 1, 0, white(paper.Luminance()));
    }
}

/// What a part of the page stands on, as it is written; no colour for the paper.
Kavari::CBlockColor FindGroundBehind(const CPage& page, const VObj::CRect& part) {
    const int32_t x = (part.left + part.right) / 2;
    const int32_t y = (part.top + part.bottom) / 2;
    Kavari::CBlockColor found = Kavari::NoColor;
    const auto look = [&](const VObj::CRect& place, Kavari::CBlockColor ground) {
        found = ground != Kavari::NoColor && Touches(place, {x, y, x + 1, y + 1}) ? ground : found;
    };
    std::ranges::for_each(page.grounds, [&](const CPageGround& each) { look(each.rect, each.color); });
    std::ranges::for_each(page.stripes, [&](const CPageGround& each) { look(each.rect, each.color); });
    for (const CBlock& block : page.blocks) {
        look(block.frame, block.ground);
        std::ranges::for_each(block.cells, [&](const CTableCell& cell) { look(cell.content.rect, cell.ground); });
    }
    return found;
}

/// The ground around a drawing is written as it would be on white paper, and the drawing has to go on with it. Answers
/// whether it stands on that. Edges of photos may be similar, but have other tints.
bool FitToGround(PIX* drawing, const CDrawingEdges& edges, Kavari::CBlockColor ground) {
    const Kavari::CBlockColor seen = ground != Kavari::NoColor ? edges.Find(ground) : Kavari::BlackColor;
    const double light = ground.Luminance() / std::max<double>(seen.Luminance(), 1);
    const auto isSame = [&](int32_t level, int32_t written) {
        constexpr double grain = 6;
        return std::abs(level * light - written) <= grain;
    };
    constexpr double leastLight = 0.98;
    constexpr double mostLight = 1.2;  // paper is hardly darker
    if (seen == Kavari::BlackColor || light < leastLight || light > mostLight || !isSame(seen.Red(), ground.Red()) ||
        !isSame(seen.Green(), ground.Green()) || !isSame(seen.Blue(), ground.Blue()) || !edges.EndOn(seen)) {
        return false;
    }
    if (pixGetDepth(drawing) > 1) {
        pixGammaTRC(drawing, drawing, 1, 0, static_cast<l_int32>(std::lround(255 / light)));
    }
    return true;
}

template <class Format>
CPackedPicture Pack(PIX* pix, VObj::CEnumSet<Format> allowed, const Export::CPictureParams& params) {
    if (allowed.Has(Format::Jpeg) && params.attributes.Has(Kavari::TExportPictureOptions::AllowLossQuality)) {
        return PackJpeg(pix, params.jpegQuality);
    }
    return PackPng(pix);
}

}  // namespace

CPackedPicture PackJpeg(PIX* pix, int32_t quality) {
    constexpr int32_t progressive = 1;
    return PackAs("jpeg", pix, [&](uint8_t** data, std::size_t* size) {
        return pixWriteMemJpeg(data, size, pix, std::clamp(quality, 1, 100), progressive);
    });
}

CPackedPicture PackPng(PIX* pix) {
    return PackAs("png", pix, [&](uint8_t** data, std::size_t* size) { return pixWriteMemPng(data, size, pix, 0); });
}

int32_t ChooseResolution(const Export::CResolution& wanted, int32_t own) {
    using enum Kavari::TResolutionType;
    if (wanted.value < 1 || wanted.type == Source) {
        return own;
    }
    switch (wanted.type) {
        case Exact:
            return wanted.value;
        case Proportional:
            return static_cast<int32_t>(std::max<int64_t>(int64_t{own} * wanted.value / 100, 1));
        default:
            return std::min(wanted.value, own);
    }
}

VObj::CPtr<Image::IImage> ChooseColors(const ImageDocument::IImageDocument& picture,
                                       Kavari::TPictureColourControlType colors) {
    using enum Kavari::TPictureColourControlType;
    const EColorType own = picture.GetColorType();
    switch (colors) {
        case ColorToGray:
            return picture.GetImage(std::min(own, EColorType::Gray));
        case ColorToBwBinary:
            return picture.GetImage(EColorType::BlackAndWhite);
        case ColorToBwDither:
            if (own != EColorType::BlackAndWhite) {
                const auto changed = VObj::CreateObject<Image::IImageTransformer>(u"Image.DitheringBinarizer")
                                         ->Transform(picture.GetImage(EColorType::Gray), nullptr);
                return changed.image != nullptr ? changed.image : picture.GetImage(EColorType::BlackAndWhite);
            }
            break;
        case Auto:
            if (own == EColorType::Color && !NeedsColors(*picture.GetImage())) {
                return picture.GetImage(EColorType::Gray);
            }
            break;
        default:
            break;
    }
    return picture.GetImage();
}

CPix CutPicture(const PIX* picture, const VObj::CRect& part, double scale) {
    const Image::CPixView source(picture);
    BOX box{part.left, part.top, part.right - part.left, part.bottom - part.top, 0};
    CPix cut = source.Own(pixClipRectangle(source, &box, nullptr));
    if (std::abs(scale - 1) < 0.01) {
        return cut;
    }
    const auto scaled = [&](int32_t length) { return std::max(static_cast<int32_t>(std::lround(length * scale)), 1); };
    return Checked(pixScaleToSize(cut.get(), scaled(box.w), scaled(box.h)));
}

/// Of a part that lies outside, a dot is left.
static CPix CutInside(const PIX* picture, const VObj::CRect& part, double scale) {
    const VObj::CRect inside = ClipTo(picture, part);
    return CutPicture(picture, inside.IsEmpty() ? VObj::CRect{0, 0, 1, 1} : inside, scale);
}

static CPackedPicture PackCut(PIX* cut, EColorType color, const Export::CPictureParams& params) {
    switch (color) {
        case EColorType::BlackAndWhite:
            return PackPng(cut);
        case EColorType::Gray:
            return Pack(cut, params.grayFormats, params);
        default:
            return Pack(cut, params.colorFormats, params);
    }
}

CPackedPicture PackPicture(const PIX* picture, const VObj::CRect& part, double scale,
                           const Export::CPictureParams& params) {
    const CPix cut = CutInside(picture, part, scale);
    return PackCut(cut.get(), Image::GetPixels(picture).type, params);
}

/// Takes away the ends of lines that run into a part of the page, where they stand on its ground.
static void EraseEndsOfLines(const CPage& page, const VObj::CRect& part, double scale, Kavari::CBlockColor ground,
                             PIX* cut) {
    const uint32_t empty = MakePixel(cut, ground);
    const auto scaled = [&](int32_t length) { return static_cast<int32_t>(std::lround(length * scale)); };
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock& text) {
        // Lines of files are as high as their font, and may reach into a sign above their letters.
        const bool mayBeHigher = text.hasFileFonts && ground != Kavari::WhiteColor;
        if (mayBeHigher || !Touches(line.rect, part) || part.IncludesRect(line.rect)) {
            return;
        }
        const VObj::CRect inside =
            ClipTo(cut, {scaled(line.rect.left - part.left), scaled(line.rect.top - part.top),
                         scaled(line.rect.right - part.left), scaled(line.rect.bottom - part.top)});
        TextLayout::CColorCounts counts;
        ForEachSample(inside, 20, 10, [&](int32_t x, int32_t y) { counts.Add(GetColor(cut, x, y)); });
        constexpr int32_t grain = 20;
        BOX box{inside.left, inside.top, inside.right - inside.left, inside.bottom - inside.top, 0};
        if (!inside.IsEmpty() && TextLayout::GetDistance(counts.GetMost(), ground) < grain) {
            pixSetInRectArbitrary(cut, &box, empty);
        }
    });
}

CPackedPicture PackPicture(const CPage& page, const VObj::CRect& part, const Export::CPictureParams& params) {
    const auto& [wanted, image, paper] = ChoosePicture(page, params.processing.colors);
    const bool isBlackAndWhite = image->GetColorType() == EColorType::BlackAndWhite;  // would lose its small letters
    const double scale =
        isBlackAndWhite ? 1
                        : ChooseResolution(params.resolution, page.resolution) / static_cast<double>(page.resolution);
    const Image::CPixView whole(image->GetPixels());
    const CPix cut = CutInside(whole, part, scale);
    const VObj::CSize size = Image::GetPixels(whole).size;
    if (ClipTo(whole, part) != VObj::CRect{0, 0, size.width, size.height}) {
        const CDrawingEdges edges(cut.get());
        const Kavari::CBlockColor ground = FindGroundBehind(page, part);
        const bool isOnGround = FitToGround(cut.get(), edges, ground);
        if (!isOnGround && page.ground == Kavari::NoColor) {
            WhitenPaper(cut.get(), edges, paper);
        }
        EraseEndsOfLines(page, part, scale, isOnGround ? ground : Kavari::WhiteColor, cut.get());
    }
    return PackCut(cut.get(), image->GetColorType(), params);
}

}  // namespace OcrExport
