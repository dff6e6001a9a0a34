#include "OcrExport/Files/PackedPicture.h"

#include "OcrExport/Page/PageColors.h"

#include <Image/IAlgorithm.h>

#include <VObj/Modules/ClassRegistry.h>

#include <cmath>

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

/// Whether anybody would miss the colours. Paper and ink of grey scans have a tint here and there.
bool NeedsColors(const Image::IImage& image) {
    const Image::CPixView picture(image.GetPixels());
    constexpr int32_t tint = 40;
    constexpr float least = 0.0002F;
    constexpr int32_t step = 4;
    float judged = 0;
    float colored = 0;
    pixColorFraction(picture, 0, 256, tint, step, &judged, &colored);
    return judged * colored > least || HasPaleGrounds(image);
}

const CChosenPicture& ChoosePicture(const CPage& page, Kavari::TPictureColourControlType wanted) {
    if (page.chosenPicture == nullptr || page.chosenPicture->wanted != wanted) {
        const auto image = ChooseColors(*page.picture, wanted);
        page.chosenPicture = std::make_shared<const CChosenPicture>(CChosenPicture{wanted, image, FindPaper(*image)});
    }
    return *page.chosenPicture;
}

/// What surrounds a drawing is the page's paper, which is white in a file: a drawing would else stand in a grey box.
void WhitenPaper(PIX* drawing, Kavari::CBlockColor paper) {
    constexpr int32_t grain = 10;
    constexpr int32_t count = 50;
    const int32_t right = pixGetWidth(drawing) - 1;
    const int32_t bottom = pixGetHeight(drawing) - 1;
    const auto isPaper = [&](int32_t fromX, int32_t fromY, int32_t toX, int32_t toY) {
        int32_t found = 0;
        for (int32_t i = 0; i < count; ++i) {
            const auto seen = GetColor(drawing, fromX + (toX - fromX) * i / count, fromY + (toY - fromY) * i / count);
            found += TextLayout::GetDistance(seen, paper) <= grain ? 1 : 0;
        }
        return found * 10 >= count * 9;
    };
    // Drawings may fill their places to the other sides.
    const bool endsOnPaper = isPaper(0, 0, right, 0) || isPaper(0, bottom, right, bottom) || isPaper(0, 0, 0, bottom) ||
                             isPaper(right, 0, right, bottom);
    if (paper == Kavari::WhiteColor || !paper.IsLight() || !endsOnPaper) {
        return;
    }
    const auto white = [](int32_t level) { return std::max(level - 4, 1); };  // with its grain
    if (pixGetDepth(drawing) == 32) {
        pixGlobalNormRGB(drawing, drawing, white(paper.Red()), white(paper.Green()), white(paper.Blue()), 255);
    } else if (pixGetDepth(drawing) == 8) {
        pixGammaTRC(drawing, drawing, 1, 0, white(paper.Luminance()));
    }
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

/// Takes away the ends of lines that run into a part of the page, where they stand on paper.
static void EraseEndsOfLines(const CPage& page, const VObj::CRect& part, double scale, PIX* cut) {
    const uint32_t white = pixGetDepth(cut) == 32 ? 0xFFFFFF00 : pixGetDepth(cut) == 8 ? 0xFF : 0;
    const auto scaled = [&](int32_t length) { return static_cast<int32_t>(std::lround(length * scale)); };
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        if (!Touches(line.rect, part) || part.IncludesRect(line.rect)) {
            return;
        }
        const VObj::CRect inside =
            ClipTo(cut, {scaled(line.rect.left - part.left), scaled(line.rect.top - part.top),
                         scaled(line.rect.right - part.left), scaled(line.rect.bottom - part.top)});
        TextLayout::CColorCounts counts;
        ForEachSample(inside, 20, 10, [&](int32_t x, int32_t y) { counts.Add(GetColor(cut, x, y)); });
        constexpr int32_t grain = 20;
        BOX box{inside.left, inside.top, inside.right - inside.left, inside.bottom - inside.top, 0};
        if (!inside.IsEmpty() && TextLayout::GetDistance(counts.GetMost(), Kavari::WhiteColor) < grain) {
            pixSetInRectArbitrary(cut, &box, white);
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
        if (page.ground == Kavari::NoColor) {
            WhitenPaper(cut.get(), paper);
        }
        EraseEndsOfLines(page, part, scale, cut.get());
    }
    return PackCut(cut.get(), image->GetColorType(), params);
}

}  // namespace OcrExport
