#include "OcrExport/Pdf/PdfPictures.h"

#include "OcrExport/Pdf/Jbig2Page.h"
#include "OcrExport/Pdf/PdfObjects.h"

#include <Image/IAlgorithm.h>
#include <Image/IImageFile.h>
#include <Image/TransformationParams.h>

#include <VObj/Modules/ClassRegistry.h>

namespace OcrExport {

namespace {

using Image::CPix;
using Kavari::TPdfExportOptions;
using Kavari::TPdfMrcExportOptions;

VObj::CBytes ToBytes(std::string_view text) {
    return {text.begin(), text.end()};
}

/// Big-endian, as PNG has its numbers.
uint32_t GetNumber(const VObj::CBytes& bytes, std::size_t at) {
    return uint32_t{bytes[at]} << 24 | uint32_t{bytes[at + 1]} << 16 | uint32_t{bytes[at + 2]} << 8 | bytes[at + 3];
}

/// What a PNG file has packed is just what the filter for it unpacks.
VObj::CBytes TakePngPixels(const VObj::CBytes& png) {
    constexpr uint32_t pixels = 0x49444154;  // "IDAT"
    VObj::CBytes packed;
    for (std::size_t at = 8; at + 12 <= png.size(); at += 12 + GetNumber(png, at)) {
        if (GetNumber(png, at + 4) == pixels) {
            const auto begin = png.begin() + static_cast<std::ptrdiff_t>(at) + 8;
            packed.insert(packed.end(), begin, begin + GetNumber(png, at));
        }
    }
    return packed;
}

/// The strip that a fax machine would send, out of the small TIFF file that the library makes.
VObj::CBytes EncodeFax(PIX* pix) {
    uint8_t* data = nullptr;
    std::size_t size = 0;
    if (pixWriteMemTiff(&data, &size, pix, IFF_TIFF_G4) != 0) {
        throw VObj::CMemoryException();
    }
    const std::unique_ptr<uint8_t, decltype(&std::free)> owned(data, &std::free);
    const auto number = [&](std::size_t at, std::size_t count) {
        VObj::Verify(at + count <= size);
        uint32_t value = 0;
        std::memcpy(&value, data + at, count);  // in the byte order of this machine
        return value;
    };
    constexpr uint32_t stripPlaces = 273;
    constexpr uint32_t stripSizes = 279;
    const std::size_t directory = number(4, 4);
    uint32_t place = 0;
    uint32_t length = 0;
    for (std::size_t i = 0; i < number(directory, 2); ++i) {
        const std::size_t entry = directory + 2 + 12 * i;
        const uint32_t tag = number(entry, 2);
        if (tag == stripPlaces || tag == stripSizes) {
            VObj::Verify(number(entry + 4, 4) == 1);
            constexpr uint32_t isShort = 3;
            (tag == stripPlaces ? place : length) = number(entry + 8, number(entry + 2, 2) == isShort ? 2 : 4);
        }
    }
    VObj::Verify(uint64_t{place} + length <= size);
    return {data + place, data + place + length};
}

CPix Sharpen(CPix picture) {
    constexpr int32_t halfWidth = 2;
    constexpr float strength = 0.4F;
    CPix sharp(pixGetDepth(picture.get()) == 1 ? nullptr : pixUnsharpMasking(picture.get(), halfWidth, strength));
    return sharp != nullptr ? std::move(sharp) : std::move(picture);
}

/// The picture shows the image.
void SmoothTexture(PIX* picture, const VObj::CPtr<Image::IImage>& image, const VObj::CRect& part) {
    const Image::ICutRectParams rect({part});
    const auto cut = VObj::CreateObject<Image::IImageTransformer>(u"Image.CutRectTransformer")->Transform(image, &rect);
    const auto smoother = VObj::CreateObject<Image::IImageTransformer>(u"Image.TextureSmoother");
    if (const auto smooth = smoother->Transform(cut.image, nullptr).image) {
        const Image::CPixView source(smooth->GetPixels());
        pixRasterop(picture, part.left, part.top, part.right - part.left, part.bottom - part.top, PIX_SRC, source, 0,
                    0);
    }
}

/// The letters of the page's texts, with their soft edges.
CPix FindLetters(const CPage& page) {
    constexpr int32_t edges = 5;
    const auto image = page.picture->GetImage(Image::EColorType::BlackAndWhite);
    const Image::CPixView ink(image->GetPixels());
    const CPix letters = Checked(pixCreateTemplate(ink));
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        const VObj::CRect rect = ClipTo(letters.get(), line.rect);
        pixRasterop(letters.get(), rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, PIX_SRC, ink,
                    rect.left, rect.top);
    });
    return Checked(pixDilateBrick(nullptr, letters.get(), edges, edges));
}

/// Woven paper and printed dots. A photo of such dots is little of a white page, so it is looked at by itself.
void SmoothTextures(PIX* picture, const VObj::CPtr<Image::IImage>& image, const CPage& page, bool findsPhotos) {
    const VObj::CSize size = image->GetSize();
    SmoothTexture(picture, image, {0, 0, size.width, size.height});
    const Image::CPixView source(image->GetPixels());
    pixCombineMasked(picture, source, FindLetters(page).get());
    for (const CBlock& block : page.blocks) {
        const VObj::CRect part = ClipTo(picture, block.onPicture);
        if (findsPhotos && block.content == EContent::Picture && !part.IsEmpty()) {
            SmoothTexture(picture, image, part);
        }
    }
}

}  // namespace

CPdfPictureDrawer::CPdfPictureDrawer(const CPage& sourcePage, const CPdfPageRules& pageRules, std::string& operators,
                                     VObj::CArray<CPdfPage::CPicture>& madePictures)
    : page(sourcePage), rules(pageRules), content(operators), pictures(madePictures) {
    using enum Kavari::TPdfExportPictureOptions;
    const Export::CImageProcessing& processing = rules.pictures.pictures.processing;
    const auto image = ChooseColors(*page.picture, processing.colors);
    const Image::CPixView source(image->GetPixels());
    picture = source.Own(pixCopy(nullptr, source));
    if (!processing.attributes.IsEmpty() && !IsBlackAndWhite()) {
        const bool findsPhotos = processing.attributes.Has(FindAndFilterTypographicRaster);
        if (findsPhotos || processing.attributes.Has(FilterBackgroundTextures)) {
            SmoothTextures(picture.get(), image, page, findsPhotos);
        }
    }
    if (rules.Has(TPdfExportOptions::SharpenImage)) {
        picture = Sharpen(std::move(picture));
    }
}

CPageLayers CPdfPictureDrawer::MakePageLayers() const {
    const Export::CPdfLayers& wanted = rules.pictures.layers;
    const auto toBlockColor = [](Kavari::CColor color) { return Kavari::CBlockColor{color.value}; };
    CLayerRules layerRules;
    layerRules.groundScale = wanted.backgroundDownsampling;
    layerRules.quality = std::clamp(wanted.jpegQuality + wanted.qualityAdjustment, 1, 100);
    layerRules.keepsGround = wanted.attributes.Has(TPdfMrcExportOptions::KeepBackground);
    if (wanted.backgroundColor) {
        layerRules.groundColor = toBlockColor(*wanted.backgroundColor);
    }
    if (wanted.attributes.Has(TPdfMrcExportOptions::MonochromeText)) {
        layerRules.textColor = toBlockColor(wanted.textColor);
    }
    if (!wanted.attributes.Has(TPdfMrcExportOptions::UseBWImageAsTextMask)) {
        return MakeLayers(page, picture.get(), layerRules);
    }
    const auto ink = page.picture->GetImage(Image::EColorType::BlackAndWhite);
    return MakeLayers(page, picture.get(), layerRules, Image::CPixView(ink->GetPixels()));
}

const CPageLayers& CPdfPictureDrawer::GetLayers() {
    if (!layers) {
        layers = MakePageLayers();
    }
    return *layers;
}

Kavari::CBlockColor CPdfPictureDrawer::GetLetterColor(const VObj::CRect& rect) {
    const CLetters* const found = FindLayerOf(GetLayers().letters, rect);
    return found != nullptr ? found->color : Kavari::BlackColor;
}

void CPdfPictureDrawer::DrawPage() {
    using enum Kavari::TExportPictureOptions;
    if (IsBlackAndWhite()) {
        Add(DrawLetters(GetLayers()), "L");
        return;
    }
    // Without letters to be found there may be some all the same, which a ground would blur.
    if (!rules.pictures.useMrc || !HasLetters(page) || !rules.pictures.pictures.attributes.Has(AllowLossQuality)) {
        Add(DrawWhole(), "G");
        return;
    }
    CDrawing ground = DrawGround(GetLayers());
    CDrawing letters = DrawLetters(GetLayers());
    if (rules.pictures.layers.strategy == Kavari::TPdfMrcApplyStrategy::Auto) {
        const auto measure = [](const CDrawing& drawing) {
            std::size_t size = 0;
            std::ranges::for_each(drawing, [&](const CStep& step) { size += step.picture.bytes.size(); });
            return size;
        };
        if (CDrawing whole = DrawWhole(); measure(whole) < measure(ground) + measure(letters)) {
            Add(std::move(whole), "G");
            return;
        }
    }
    Add(std::move(ground), "G");
    Add(std::move(letters), "L");
}

void CPdfPictureDrawer::DrawGround() {
    if (IsBlackAndWhite()) {
        CPix rest(pixCopy(nullptr, picture.get()));
        ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
            const VObj::CRect rect = ClipTo(rest.get(), line.rect);
            pixRasterop(rest.get(), rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, PIX_CLR,
                        nullptr, 0, 0);
        });
        CDrawing drawing;
        drawing.push_back(
            DrawLetters(rest.get(), {0, 0, pixGetWidth(rest.get()), pixGetHeight(rest.get())}, Kavari::BlackColor));
        Add(std::move(drawing), "G");
    } else {
        Add(HasLetters(page) ? DrawGround(GetLayers()) : DrawWhole(), "G");
    }
}

void CPdfPictureDrawer::DrawWord(const VObj::CRect& part) {
    if (const CLetters* const found = FindLayerOf(GetLayers().letters, part)) {
        const VObj::CRect inside = ClipTo(found->pixels.get(), part);
        const CPix letters = CutPicture(found->pixels.get(), inside, 1);
        CDrawing drawing;
        drawing.push_back(
            DrawLetters(letters.get(), inside, found->color.IsLight() ? Kavari::BlackColor : found->color));
        Add(std::move(drawing), "L");
    }
}

void CPdfPictureDrawer::DrawPart(const VObj::CRect& part) {
    if (!ClipTo(picture.get(), part).IsEmpty()) {
        CDrawing drawing;
        drawing.push_back(PackPart(part));
        Add(std::move(drawing), "G");
    }
}

/// A JPEG that came in stays as it is when nothing would change but its quality.
CPdfPictureDrawer::CDrawing CPdfPictureDrawer::DrawWhole() const {
    const Export::CPictureParams& params = rules.pictures.pictures;
    const bool isExact = !params.attributes.Has(Kavari::TExportPictureOptions::AllowLossQuality);
    const int32_t resolution = isExact ? page.resolution : ChooseResolution(params.resolution, page.resolution);
    const VObj::CRect whole{0, 0, pixGetWidth(picture.get()), pixGetHeight(picture.get())};
    CDrawing drawing;
    const auto image = page.picture->GetImage();
    if (const auto packed = VObj::As<Image::IPackedImage>(image);
        packed && !isExact && resolution == page.resolution &&
        Image::GetPixels(picture.get()).type == image->GetColorType() && !rules.Has(TPdfExportOptions::SharpenImage) &&
        params.processing.attributes.IsEmpty()) {
        if (const std::span<const uint8_t> jpeg = packed->GetJpeg(); !jpeg.empty()) {
            drawing.push_back(
                DrawColored({{jpeg.begin(), jpeg.end()}, "jpeg", image->GetSize(), image->GetColorType()}, whole));
            return drawing;
        }
    }
    const double scale = resolution / static_cast<double>(page.resolution);
    drawing.push_back(DrawColored(PackPicture(picture.get(), whole, scale, params), whole));
    return drawing;
}

CPdfPictureDrawer::CDrawing CPdfPictureDrawer::DrawGround(const CPageLayers& drawn) const {
    const VObj::CRect whole{0, 0, pixGetWidth(picture.get()), pixGetHeight(picture.get())};
    CDrawing drawing;
    if (!drawn.ground.bytes.empty()) {
        drawing.push_back(DrawColored(drawn.ground, whole));
    } else if (drawn.groundColor != Kavari::WhiteColor) {
        drawing.push_back({PdfText(PdfColor(drawn.groundColor), "rg 0 0 ", page.ToPoints(page.size.width), " ",
                                   page.ToPoints(page.size.height), " re f\n"),
                           {}});
    }
    if (!rules.pictures.layers.attributes.Has(TPdfMrcExportOptions::ProcessPicturesAsBackground)) {
        for (const CBlock& block : page.blocks) {  // pictures deserve better than the ground gets
            if (block.content == EContent::Picture && !ClipTo(picture.get(), block.onPicture).IsEmpty()) {
                drawing.push_back(PackPart(block.onPicture));
            }
        }
    }
    return drawing;
}

CPdfPictureDrawer::CDrawing CPdfPictureDrawer::DrawLetters(const CPageLayers& drawn) const {
    CDrawing drawing;
    for (const CLetters& letters : drawn.letters) {
        PIX* const pix = letters.pixels.get();
        drawing.push_back(DrawLetters(pix, {0, 0, pixGetWidth(pix), pixGetHeight(pix)}, letters.color));
    }
    return drawing;
}

CPdfPictureDrawer::CStep CPdfPictureDrawer::DrawLetters(PIX* letters, const VObj::CRect& part,
                                                        Kavari::CBlockColor color) const {
    using enum Kavari::TBlackAndWhitePictureFormat;
    const auto formats = rules.pictures.pictures.blackAndWhiteFormats;
    const bool isJbig2 = rules.hasJbig2 && (formats.Has(JBIG2) || formats.Has(JBIG2_Lossless));
    const VObj::CSize size = Image::GetPixels(letters).size;
    std::string entries =
        PdfText("/Width ", size.width, "/Height ", size.height, "/ImageMask true/BitsPerComponent 1/Filter/");
    entries += isJbig2 ? "JBIG2Decode"
                       : PdfText("CCITTFaxDecode/DecodeParms<</K -1/Columns ", size.width, "/Rows ", size.height, ">>");
    return Place(part, {std::move(entries), isJbig2 ? ToBytes(Jbig2::EncodePage(letters)) : EncodeFax(letters)},
                 PdfColor(color) + "rg ");
}

CPdfPictureDrawer::CStep CPdfPictureDrawer::Place(const VObj::CRect& part, CPdfPage::CPicture placed,
                                                  std::string_view before) const {
    return {PdfText(before, page.ToPoints(part.right - part.left), " 0 0 ", page.ToPoints(part.bottom - part.top), " ",
                    page.ToPoints(part.left), " ", page.ToPoints(page.size.height - part.bottom), " cm "),
            std::move(placed)};
}

CPdfPictureDrawer::CStep CPdfPictureDrawer::DrawColored(const CPackedPicture& packed, const VObj::CRect& part) const {
    const bool isGray = packed.color == Image::EColorType::Gray;
    const bool isJpeg = packed.type == "jpeg";
    std::string entries = PdfText("/Width ", packed.size.width, "/Height ", packed.size.height,
                                  "/BitsPerComponent 8/ColorSpace", isGray ? "/DeviceGray" : "/DeviceRGB");
    if (rules.Has(TPdfExportOptions::PictureInterpolation) && !rules.isArchive) {
        entries += "/Interpolate true";
    }
    if (isJpeg) {
        return Place(part, {entries + "/Filter/DCTDecode", packed.bytes});
    }
    entries += PdfText("/Filter/FlateDecode/DecodeParms<</Predictor 15/Colors ", isGray ? 1 : 3, "/Columns ",
                       packed.size.width, ">>");
    return Place(part, {std::move(entries), TakePngPixels(packed.bytes)});
}

CPdfPictureDrawer::CStep CPdfPictureDrawer::PackPart(const VObj::CRect& part) const {
    const VObj::CRect inside = ClipTo(picture.get(), part);
    if (IsBlackAndWhite()) {
        return DrawLetters(CutPicture(picture.get(), inside, 1).get(), inside, Kavari::BlackColor);
    }
    const Export::CPdfPictures& wanted = rules.pictures;
    const bool isGray = pixGetDepth(picture.get()) == 8;
    const Export::CResolution& own = isGray ? wanted.grayResolution : wanted.colorResolution;
    const bool isExact = !wanted.pictures.attributes.Has(Kavari::TExportPictureOptions::AllowLossQuality);
    const int32_t resolution =
        isExact ? page.resolution : ChooseResolution(own.value > 0 ? own : wanted.pictures.resolution, page.resolution);
    const double scale = resolution / static_cast<double>(page.resolution);
    return DrawColored(PackPicture(picture.get(), inside, scale, wanted.pictures), inside);
}

void CPdfPictureDrawer::Add(CDrawing drawing, std::string_view layer) {
    const bool isOptional = rules.Has(TPdfExportOptions::OptionalContentGroups) ||
                            rules.pictures.layers.attributes.Has(TPdfMrcExportOptions::AssignPdfLayersToMrcPlanes);
    content += isOptional ? PdfText("/OC/", layer, " BDC ") : "";
    for (CStep& step : drawing) {
        content += "q " + step.operators;
        if (!step.picture.bytes.empty()) {
            content += PdfText("/I", pictures.size(), " Do ");
            pictures.push_back(std::move(step.picture));
        }
        content += "Q\n";
    }
    content += isOptional ? "EMC\n" : "";
}

}  // namespace OcrExport
