#include "Bench.h"
#include "Scans.h"

#include <DocumentProcessing/IImageDocumentEditor.h>
#include <Image/ColorParams.h>
#include <Image/IImageTransformationServices.h>

#include <cmath>

/// Edits of a page in colours, A4 at 300 dots per inch, that has all the faults they mend.
namespace {

using ImageDocument::IImageDocument;
using VObj::CreateObject;
using CDocumentPtr = VObj::CPtr<IImageDocument>;

/// Text on a photographed page: its lines bend, its right side lies in the shadow, and there is a red stamp on it.
class CPhotograph final : public Image::IRGBImageFetcher {
public:
    void Fetch(int32_t row, Image::IByteRowsSink& sink) override {
        const std::span<uint8_t> pixels = sink.GetRowBuffer(row);
        for (std::size_t i = 0; i < pixels.size(); ++i) {
            const auto x = static_cast<int32_t>(i / 3);
            const int32_t y = row + static_cast<int32_t>(40 * std::sin(x / 800.));
            const bool isInk =
                y % 60 < 26 && x % 23 < 8 && x / 23 % 7 != 0 && x > 250 && x < 2200 && y > 250 && y < 3300;
            const bool isStamp = std::abs(std::hypot(x - 1200, row - 1700) - 400) < 20;
            random = i % 3 == 0 ? random * 1664525 + 1013904223 : random;
            const uint32_t light = (isInk ? 30 : isStamp && i % 3 != 0 ? 70 : 220) + (random >> 27);
            pixels[i] = static_cast<uint8_t>(light * static_cast<uint32_t>(4000 - x) / 4000);
        }
    }

private:
    uint32_t random = 1;
};

void MeasureEdits() {
    const auto services = CreateObject<Image::IImageServices>(u"Image.ImageServices");
    const auto editor = CreateObject<ImageDocument::IImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor");
    CPhotograph rows;
    const auto image = services->FromRows(*services->MakeInfo(Bench::CScan::Size, 300, 300), rows);
    const CDocumentPtr page =
        CreateObject<ImageDocument::ILegacyDocumentTools>(u"DocumentProcessing.LegacyDocumentTools")->Make(image);
    const auto measure = [](const char* name, double limit, auto&& edit) {
        constexpr int rounds = 3;
        const Bench::CTimes times = Bench::Race(
            rounds, 1, [&](int) { edit(); }, [](int) {});
        Bench::Report(name, {times.ours, limit}, 1);
    };
    const auto transform = [&](const char* name, const char16_t* transformer, const VObj::IObject* params = nullptr) {
        measure(name, 300'000, [&] { CreateObject<Image::IImageTransformer>(transformer)->Transform(image, params); });
    };
    const Image::IColorFiltrationParams red;
    const Image::IDenoiseParams specks;
    const Image::IAveragingParams square;
    transform("Even light / 300 ms", u"Image.BrightnessEqualizationTransformer");
    transform("Dark letters / 300 ms", u"Image.LocalContrastTransformer");
    transform("No red stamp / 300 ms", u"Image.ColorFiltrationTransformer", &red);
    transform("No specks / 300 ms", u"Image.DenoiseTransformer", &specks);
    transform("No texture / 300 ms", u"Image.TextureSmoother");
    transform("Smooth / 300 ms", u"Image.AveragingTransformer", &square);
    measure("No shadows / 300 ms", 300'000, [&] { editor->CorrectShadowsHighlights(page); });
    measure("White paper / 300 ms", 300'000, [&] { editor->ApplyLocalContrast(page, {}); });
    measure("No grain / 300 ms", 300'000, [&] { editor->ApplySigmaFilter(page, {}); });
    measure("No movement / 300 ms", 300'000, [&] { editor->RemoveMotionBlur(page, *page->GetWholeRegion()); });
    measure("No scanner shadow / 300 ms", 300'000, [&] { editor->RemoveScannerShadow(page); });
    measure("Level / 300 ms", 300'000,
            [&] { editor->Deskew(page, {ImageDocument::ESkewSearch::HorizontalSeparators}, Kavari::WhiteColor); });
    measure("Turned by 3 degrees / 300 ms", 300'000, [&] { editor->Rotate(page, {3, 1}, Kavari::WhiteColor); });
    measure("Cropped / 300 ms", 300'000, [&] { editor->CropAutomatically(page, Kavari::WhiteColor); });
    const Image::IColorityLayersSplittingParams marks(
        {.colors = {Kavari::TImagePreprocessColorName::Red}, .isEnabled = true});
    const auto edits = CreateObject<Image::IImageTransformationServices>(u"Image.ImageTransformationServices");
    measure("Marks on a layer / 300 ms", 300'000, [&] { edits->SplitColorLayers(image, marks); });
    const auto forms =
        CreateObject<ImageDocument::IFixedFormsTemplateFilter>(u"ImageDocument.FixedFormsTemplateFilter");
    const CDocumentPtr form = editor->Rotate(page, {3, 10}, Kavari::WhiteColor);  // no paper is fed quite straight
    measure("Entries without their form / 300 ms", 300'000, [&] { forms->Filter(*page, {}, *form, {}); });
    measure("Straight lines / 1 s", 1'000'000, [&] { editor->StraightenLines(page, Kavari::BlackColor); });
}

}  // namespace

static Bench::CSubject pictureEdits("edits", MeasureEdits);
