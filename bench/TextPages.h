#pragma once

#include "engine/FakePageData.h"

#include <DocumentProcessing/IProcessingSession.h>
#include <Image/IImageServices.h>
#include <ImageDocument/IImageDocument.h>
#include <Ocr/IRecognizerSession.h>

#include <leptonica/allheaders.h>

#include <ctime>
#include <numeric>
#include <random>

/// Pages with a known text, read with the recogniser's own session.
namespace Bench {

using CPix = std::unique_ptr<PIX, void (*)(PIX*)>;

inline CPix Own(PIX* pix) {
    return {pix, [](PIX* owned) { pixDestroy(&owned); }};
}

/// About 3,000 letters of everyday words.
inline std::vector<std::string> MakeText() {
    constexpr const char* words[] = {"the",      "house",   "river",    "people", "would",  "carry",
                                     "their",    "water",   "under",    "bright", "window", "and",
                                     "children", "morning", "quickly",  "every",  "letter", "which",
                                     "travels",  "over",    "mountain", "paper",  "before", "summer"};
    std::mt19937 random(1);
    std::vector<std::string> lines(46);
    for (std::string& line : lines) {
        while (line.size() < 62) {
            line += (line.empty() ? "" : " ") + std::string(words[random() % std::size(words)]);
        }
    }
    return lines;
}

inline CPix DrawPage(const std::vector<std::string>& lines) {
    CPix page = Own(pixCreate(2480, 3508, 8));
    pixSetAllArbitrary(page.get(), 245);
    pixSetResolution(page.get(), 300, 300);
    L_BMF* font = bmfCreate(nullptr, 10);
    int32_t y = 300;
    for (const std::string& line : lines) {
        pixSetTextline(page.get(), font, line.c_str(), 20, 300, y, nullptr, nullptr);
        y += 62;
    }
    bmfDestroy(&font);
    return page;
}

inline std::string WithoutBlanks(std::string text) {
    std::erase_if(text, [](char letter) { return letter == ' ' || letter == '\n' || letter == '\f'; });
    return text;
}

/// How many of a hundred letters are wrong, missing or too many.
inline double CountErrors(const std::string& read, const std::vector<std::string>& lines) {
    const std::string wanted = WithoutBlanks(std::accumulate(lines.begin(), lines.end(), std::string()));
    const std::string found = WithoutBlanks(read);
    std::vector<std::size_t> costs(found.size() + 1);
    std::iota(costs.begin(), costs.end(), 0U);
    for (std::size_t i = 1; i <= wanted.size(); ++i) {
        std::size_t diagonal = std::exchange(costs[0], i);
        for (std::size_t j = 1; j <= found.size(); ++j) {
            const std::size_t replaced = diagonal + (wanted[i - 1] != found[j - 1] ? 1 : 0);
            diagonal = std::exchange(costs[j], std::min({replaced, costs[j] + 1, costs[j - 1] + 1}));
        }
    }
    return 100.0 * static_cast<double>(costs.back()) / static_cast<double>(wanted.size());
}

class CRows final : public Image::IGrayImageFetcher {
public:
    explicit CRows(PIX* source) : pix(source) {}
    void Fetch(int32_t row, Image::IByteRowsSink& sink) override {
        const l_uint32* const line = pixGetData(pix) + static_cast<std::ptrdiff_t>(row) * pixGetWpl(pix);
        const std::span<uint8_t> buffer = sink.GetRowBuffer(row);
        for (std::size_t x = 0; x < buffer.size(); ++x) {
            buffer[x] = static_cast<uint8_t>(255 - GET_DATA_BYTE(line, x));
        }
    }

private:
    PIX* const pix;
};

inline VObj::CPtr<ImageDocument::IImageDocument> MakeDocument(PIX* pix) {
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    CRows rows(pix);
    const auto image = services->FromRows(*services->MakeInfo({pixGetWidth(pix), pixGetHeight(pix)}, 300, 300), rows);
    return VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
        ->Create(image, nullptr)
        .front();
}

struct CReadPage {
    const VObj::CPtr<DocumentProcessing::ILayout> layout =
        VObj::CreateObject<DocumentProcessing::ILayout>(u"DocumentProcessing.Layout");
    const VObj::CPtr<Tests::CFakePageData> data = VObj::Make<Tests::CFakePageData>();

    std::string TextOf(const DocumentProcessing::IBlock& block) const {
        const auto read = data->GetTextStorage()->GetRecognizedText(block.id);
        return read ? VObj::ToUtf8(read->text) : "";
    }
};

/// The source is the page of a PDF file, or null.
inline CReadPage ReadPage(const VObj::CPtr<ImageDocument::IImageDocument>& document,
                          const VObj::CPtr<Ocr::IRecognizerSession>& recognizer,
                          const VObj::CPtr<VObj::IObject>& source = nullptr,
                          DocumentProcessing::CAnalysisParams params = {}) {
    const auto session =
        VObj::CreateObject<DocumentProcessing::IDocumentProcessing>(u"DocumentProcessing.DocumentProcessing")
            ->CreateProcessingSession(document, 0, source, recognizer);
    params.recognizer.languages = {{u"English", 0x0409, u"abc", {}}};
    params.recognizer.flags = {Recognizer::TRecognizerFlag::AlwaysTrustPdfText};
    CReadPage page;
    session->AnalyzePageLayout(nullptr, params, *page.layout, nullptr);
    session->Recognize({}, {}, {}, *page.data, page.layout->root->children, nullptr);
    return page;
}

inline std::string ReadOurWay(const VObj::CPtr<ImageDocument::IImageDocument>& document,
                              const VObj::CPtr<Ocr::IRecognizerSession>& recognizer,
                              const VObj::CPtr<VObj::IObject>& source = nullptr) {
    const CReadPage page = ReadPage(document, recognizer, source);
    std::string text;
    for (const auto& block : page.layout->root->children) {
        text += page.TextOf(*block);
    }
    return text;
}

/// In microseconds; the shorter one, as a busy machine only ever adds to them.
template <class Action>
void MeasureProcessor(double& shortest, Action&& action) {
    const std::clock_t start = std::clock();
    action();
    const double passed = 1e6 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    shortest = shortest == 0 ? passed : std::min(shortest, passed);
}

}  // namespace Bench
