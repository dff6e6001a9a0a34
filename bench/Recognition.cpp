/// Reading a page, against the recogniser alone over the same picture. Times are those of the processor for one thread.

#include "Bench.h"
#include "Scans.h"
#include "TextPages.h"
#include "engine/PdfSamples.h"

#include <Brisca/IPdfDocumentsCache.h>

#include <VObj/Files/File.h>

#include <omp.h>
#include <tesseract/baseapi.h>

#include <cstdio>
#include <functional>
#include <numbers>

namespace {

using namespace Bench;

/// The text of a page as its file tells it, against recognising the same picture.
void ReadDigitalPage(const std::vector<std::string>& lines, const VObj::CPtr<Ocr::IRecognizerSession>& recognizer) {
    // Starts at 70, 760 in points, and T* goes down by the leading of 15, so the third line lies
    // at 730. The lines go into PDF strings as they are, so they must not hold backslashes or
    // unpaired parentheses.
    std::string content = "BT /F 11 Tf 15 TL 70 760 Td ";
    for (const std::string& line : lines) {
        content += "(" + line + ") Tj T* ";
    }
    const std::string pdf = Tests::MakePdf({{content + "ET", "/MediaBox [0 0 595 842]"}});
    const CFolder folder;
    const VObj::CUnicodeString path = folder / u"a.pdf";
    // The file object is a temporary and gone at the end of this statement, before the path is
    // opened for reading.
    VObj::CFile(path, VObj::EOpen::Create).Write(pdf.data(), pdf.size());
    const auto image =
        VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")->Open(path, nullptr)->GetPageImage(0);
    const auto document =
        VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
            ->Create(image, nullptr)
            .front();
    const auto files = VObj::CreateObject<Brisca::IPdfDocumentsCache>(u"Brisca.BriscaPdfDocumentsCache");
    const auto source = files->GetDocumentAuxData(path, u"");
    std::string ours;
    std::string others;
    Bench::CTimes times;
    for (int32_t round = 0; round < 3; ++round) {
        // The third argument is all that differs between the two sides. It is made anew within the
        // timing, so that getting the text out of the file is paid for in each round.
        MeasureProcessor(times.ours,
                         [&] { ours = ReadOurWay(document, recognizer, source->MakePageAuxData(0, 300, nullptr)); });
        MeasureProcessor(times.others, [&] { others = ReadOurWay(document, recognizer); });
    }
    Bench::Report("Read a digital page / its picture", times, 0.33);
    std::printf("    wrong letters of a hundred %25.2f    %9.2f\n", CountErrors(ours, lines),
                CountErrors(others, lines));
}

const Bench::CSubject recognition("recognition", [] {
    // With no active level allowed, parallel regions run on the calling thread alone. Without
    // this, work done on other threads could escape a measure of one thread's time. It comes
    // before either engine is at work.
    omp_set_max_active_levels(0);
    const std::vector<std::string> lines = MakeText();
    const CPix clean = DrawPage(lines);
    const auto recognizer = VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession");
    tesseract::TessBaseAPI other;
    other.Init(nullptr, "eng", tesseract::OEM_LSTM_ONLY);
    other.SetPageSegMode(tesseract::PSM_AUTO);          // as its own program does
    ReadOurWay(MakeDocument(clean.get()), recognizer);  // both engines are ready now

    const struct {
        const char* name;
        // Has to return a picture of its own, since the caller destroys the result while the clean
        // page is needed again. That is why even the clean case makes a copy.
        std::function<PIX*(PIX*)> spoil;
        double wantedRatio;
        /// The recogniser alone gives up on such a page, which is quick. So it gets the clean one.
        bool isOtherClean = false;
    } pages[] = {
        {"Read a clean page", [](PIX* pix) { return pixCopy(nullptr, pix); }, 1.2},
        {"Read a page askew by 2.3 degrees / the same straight",
         [](PIX* pix) {
             // The angle is in radians, about 0.04 here. The zeros keep the picture at its size,
             // so corners turned out of it are lost and the gaps are filled with white.
             return pixRotate(pix, 2.3f * std::numbers::pi_v<float> / 180, L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, 0, 0);
         },
         1.4, true},
        {"Read a page on its side", [](PIX* pix) { return pixRotateOrth(pix, 1); }, 2},
        {"Read an inverted page", [](PIX* pix) { return pixInvert(nullptr, pix); }, 2},
        {"Read a page in uneven light",
         [](PIX* pix) {
             PIX* const dark = pixCopy(nullptr, pix);
             // Darkens the page in strips of 20 columns, from nothing at the left to nearly 170 at
             // the right. Halfway across the amount is 85, which turns white paper from 255 to
             // 170. Results below 0 become 0, so black ink stays black and the contrast shrinks.
             // The subtraction needs 8 bits per pixel in both pictures.
             for (int32_t x = 0; x < pixGetWidth(dark); x += 20) {
                 const CPix strip = Own(pixCreate(20, pixGetHeight(dark), 8));
                 pixSetAllArbitrary(strip.get(), static_cast<l_uint32>(x * 170 / pixGetWidth(dark)));
                 BOX place{x, 0, 20, pixGetHeight(dark), 0};
                 // The last strip may reach beyond the page. Clipping cuts it at the edge here,
                 // and so does the copying back.
                 const CPix part = Own(pixClipRectangle(dark, &place, nullptr));
                 const CPix darker = Own(pixSubtractGray(nullptr, part.get(), strip.get()));
                 pixRasterop(dark, x, 0, 20, pixGetHeight(dark), PIX_SRC, darker.get(), 0, 0);
             }
             return dark;
         },
         2},
    };
    for (const auto& [name, spoil, wantedRatio, isOtherClean] : pages) {
        const CPix page = Own(spoil(clean.get()));
        const auto document = MakeDocument(page.get());
        std::string ours;
        std::string others;
        Bench::CTimes times;
        for (int32_t round = 0; round < 3; ++round) {
            MeasureProcessor(times.ours, [&] { ours = ReadOurWay(document, recognizer); });
            MeasureProcessor(times.others, [&] {
                // Setting the picture drops the results of the round before. Without it the engine
                // would hand out the text it already has, and later rounds would measure nothing.
                other.SetImage(isOtherClean ? clean.get() : page.get());
                // Has to follow SetImage, which takes the resolution from the picture.
                other.SetSourceResolution(300);
                // The engine allocates the text with new[] and leaves it to the caller. Null, its
                // answer to a failure, counts as an empty text, so all letters are then wrong.
                const std::unique_ptr<char[]> text(other.GetUTF8Text());
                others = text ? text.get() : "";
            });
        }
        Bench::Report(name, times, wantedRatio);
        // For the page askew the second figure belongs to the clean page, as that is what the
        // other engine was given.
        std::printf("    wrong letters of a hundred %25.2f    %9.2f\n", CountErrors(ours, lines),
                    CountErrors(others, lines));
    }
    ReadDigitalPage(lines, recognizer);
});

}  // namespace
