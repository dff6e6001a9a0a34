#include "OcrExport/Scans/DjvuWriter.h"

#include "OcrExport/Files/Markup.h"

#include <VObj/Files/File.h>

#include <cmath>

namespace OcrExport {

namespace {

using Image::CPix;
using Image::EColorType;
using ELayers = Kavari::TDjVuExportMultiLayerMode;

constexpr int32_t MostGroundScale = 12;

VObj::CString ToText(int32_t number) {
    return std::to_string(number);
}

/// As the programs read pictures: plain pixels with a short head.
VObj::CString MakePlainFile(PIX* picture) {
    uint8_t* data = nullptr;
    std::size_t size = 0;
    if (pixWriteMemPnm(&data, &size, picture) != 0) {
        throw VObj::CMemoryException();
    }
    const std::unique_ptr<uint8_t, decltype(&std::free)> owned(data, &std::free);
    return {data, data + size};
}

CPix MakeBlank(VObj::CSize size) {
    return Checked(pixCreate(size.width, size.height, 1));
}

int32_t CountPixels(const CLetters& letters) {
    int32_t count = 0;
    pixCountPixels(letters.pixels.get(), &count, nullptr);
    return count;
}

/// The page's text as `djvused` reads it: lists of places, counted from the lower left corner, and what stands there.
class CTextZones {
public:
    explicit CTextZones(const CPage& textPage) : page(textPage) {
        zones = Markup("(page 0 0 ", page.size.width, " ", page.size.height);
        ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) { AddLine(line); });
        zones += isEmpty ? " \"\")" : ")";
    }

    const std::string& Get() const noexcept { return zones; }

private:
    const CPage& page;
    std::string zones;
    bool isEmpty = true;

    void AddLine(const CLine& line) {
        isEmpty = false;
        zones += Begin("line", line.rect);
        for (const CWord& word : line.words) {
            zones += Begin("word", word.rect) + " \"";
            for (const char character : VObj::ToUtf8(CleanText(line.GetText(word)))) {
                zones += character == '"' || character == '\\' ? "\\" : "";
                zones += character;
            }
            zones += "\")";
        }
        zones += ")";
    }
    std::string Begin(std::string_view kind, const VObj::CRect& rect) const {
        const auto x = [&](int32_t place) { return std::clamp(place, 0, page.size.width); };
        const auto y = [&](int32_t place) { return std::clamp(page.size.height - place, 0, page.size.height); };
        return Markup("\n(", kind, " ", x(rect.left), " ", y(rect.bottom), " ", x(rect.right), " ", y(rect.top));
    }
};

}  // namespace

CReadingRules CDjvuWriter::GetReadingRules(const Params&) {
    CReadingRules rules;
    rules.findsLinks = false;
    return rules;
}

CDjvuWriter::CDjvuWriter(const Params& djvuParams, const CWriterTools& writerTools)
    : params(djvuParams),
      tools(writerTools),
      programs(u"djvulibre-bin", {"c44", "cjb2", "djvuextract", "djvumake", "djvused", "djvm"},
               tools.file.GetFileName()) {}

int32_t CDjvuWriter::GetGroundScale(const CPage& page) const {
    const int32_t wanted = ChooseResolution(params.pictures.resolution, page.resolution);
    return std::clamp(static_cast<int32_t>(std::lround(double(page.resolution) / wanted)), 1, MostGroundScale);
}

CDjvuWriter::CParts CDjvuWriter::MakeWholeParts(const CPage& page, const PIX* picture) const {
    const Image::CPixView source(picture);
    if (pixGetDepth(source) == 1) {
        return {.letters = source.Own(pixCopy(nullptr, source))};
    }
    const VObj::CSize size = Image::GetPixels(picture).size;
    const int32_t scale = GetGroundScale(page);
    const auto shrink = [&](int32_t length) { return (length + scale - 1) / scale; };
    const CPix ground = source.Own(scale == 1 ? pixCopy(nullptr, source)
                                              : pixScaleToSize(source, shrink(size.width), shrink(size.height)));
    return {MakeBlank(size), "#000000", MakePlainFile(ground.get())};
}

CDjvuWriter::CParts CDjvuWriter::MakeLayeredParts(const CPage& page, const PIX* picture) const {
    const bool hasPictures =
        std::ranges::any_of(page.blocks, [](const CBlock& block) { return block.content == EContent::Picture; });
    CLayerRules rules;
    rules.groundScale = std::max(GetGroundScale(page), hasPictures ? 2 : 3);  // pictures deserve better than paper
    rules.quality = 100;                                                      // it is packed anew
    CPageLayers layers = MakeLayers(page, picture, rules);
    if (layers.letters.empty()) {
        return MakeWholeParts(page, picture);
    }
    std::ranges::sort(layers.letters, std::ranges::greater(), CountPixels);
    if (params.layers == ELayers::TwoLayers && layers.letters.size() > 1) {
        // Letters of other colours than most stay in the ground.
        const CLetters most = std::move(layers.letters.front());
        rules.textColor = most.color;
        layers = MakeLayers(page, picture, rules, most.pixels.get());
    }
    CParts parts{
        MakeBlank(Image::GetPixels(picture).size), {}, {layers.ground.bytes.begin(), layers.ground.bytes.end()}};
    for (const CLetters& letters : layers.letters) {
        pixOr(parts.letters.get(), parts.letters.get(), letters.pixels.get());
    }
    const CLetters& usual = layers.letters.front();
    parts.colors = "#" + MakeColor(usual.color);
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        const CLetters* const own = FindLayerOf(layers.letters, line.rect);
        if (own != nullptr && own != &usual) {
            const VObj::CRect rect = ClipTo(picture, line.rect);
            parts.colors +=
                Markup("#", std::string_view(MakeColor(own->color)), ":", rect.left, ",",
                       page.size.height - rect.bottom, ",", rect.right - rect.left, ",", rect.bottom - rect.top);
        }
    });
    return parts;
}

CDjvuWriter::CParts CDjvuWriter::MakeParts(const CPage& page) const {
    if (page.picture == nullptr) {
        return {.letters = MakeBlank(page.size)};
    }
    const auto image = ChooseColors(*page.picture, params.pictures.processing.colors);
    const Image::CPixView picture(image->GetPixels());
    const EColorType colors = image->GetColorType();
    const bool wantsLayers =
        params.layers == ELayers::Auto ? colors == EColorType::Color : params.layers != ELayers::None;
    const bool mayLoseQuality = params.pictures.attributes.Has(Kavari::TExportPictureOptions::AllowLossQuality);
    return wantsLayers && mayLoseQuality && colors != EColorType::BlackAndWhite && HasLetters(page)
               ? MakeLayeredParts(page, picture)
               : MakeWholeParts(page, picture);
}

void CDjvuWriter::PackGround(const VObj::CString& picture) const {
    // The format counts in steps of refinement: 74 give a rough picture, 100 a good one.
    const int32_t slices = 50 + std::clamp(params.pictures.jpegQuality, 1, 100) / 2;
    programs.Write("ground", picture);
    programs.Run("c44", {"-slice", ToText(slices), "ground", "ground.djvu"});
    programs.Run("djvuextract", {"ground.djvu", "BG44=ground.iw4"});
}

void CDjvuWriter::AddPage(const CPage& page) {
    const CParts parts = MakeParts(page);
    programs.Write("letters", MakePlainFile(parts.letters.get()));
    programs.Run("cjb2", {"letters", "letters.djvu"});

    constexpr int32_t leastResolution = 25;
    constexpr int32_t mostResolution = 6000;
    const VObj::CString file = ToText(++pageCount) + ".djvu";
    VObj::CArray<VObj::CString> arguments{file,
                                          "INFO=" + ToText(pixGetWidth(parts.letters.get())) + "," +
                                              ToText(pixGetHeight(parts.letters.get())) + "," +
                                              ToText(std::clamp(page.resolution, leastResolution, mostResolution)),
                                          "Sjbz=letters.djvu"};
    if (!parts.ground.empty()) {
        PackGround(parts.ground);
        arguments.push_back("FGbz=" + parts.colors);
        arguments.emplace_back("BG44=ground.iw4");
    }
    programs.Run("djvumake", std::move(arguments));
    if (params.mode == Kavari::TDjVuExportFileMode::ImageOnText && HasLetters(page)) {
        programs.Write("text", CTextZones(page).Get());
        programs.Run("djvused", {file, "-e", "select 1; set-txt text; save"});
    }
}

void CDjvuWriter::Finish() {
    VObj::CArray<VObj::CString> arguments{"-c", "all.djvu"};
    for (int32_t page = 1; page <= pageCount; ++page) {
        arguments.push_back(ToText(page) + ".djvu");
    }
    programs.Run("djvm", std::move(arguments));
    VObj::CFile all(programs.GetPath("all.djvu"), VObj::EOpen::Read);
    VObj::CopyRest(all, tools.file);
}

}  // namespace OcrExport
