#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Read/LayoutProcessor.h"
#include "Layout/LayoutSupport.h"
#include "engine/DrawnPages.h"
#include "support/Expect.h"
#include "support/PicturePages.h"

#include <TextLayout/ITextStorage.h>

namespace Kavari {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using Type = TDocumentPageDataType;

/// Listens to the work on a page, and can stop it.
class CReader final : public IDPLayoutProcessorCallback {
public:
    int32_t progress = 0;
    bool isCancelled = false;
    VObj::CArray<CDocumentProcessingTip> tips;

    void ProcessMessages() override {}
    bool IsCancelled() override { return isCancelled; }
    void SetProgress(int32_t percent) override {
        EXPECT_GE(percent, progress);
        progress = percent;
    }
    void AddTip(CDocumentProcessingTip tip) override { tips.push_back(std::move(tip)); }
    void AddText(VObj::CUnicodeStringView) override {}
    void OnProcessRect(int32_t, const VObj::CRect&) override {}
    void OnUserPatternChanged() override {}
};

VObj::CPtr<CImageDocument> DrawText() {
    Tests::CDrawnPage drawn({1200, 900});
    drawn.Write("The old clock on the wall had\nstopped long ago and nobody\nknew how to mend it again.", 100, 120);
    return VObj::Make<CImageDocument>(drawn.MakeDocument(), nullptr);
}

std::string TextOf(CBatchPage& page) {
    std::string text;
    for (const auto& element : page.GetTextStorage()->GetElements()) {
        if (const auto part = VObj::As<TextLayout::IText>(element)) {
            for (const auto& paragraph : part->GetParagraphs()) {
                text += VObj::ToUtf8(paragraph->text) + "\n";
            }
        }
    }
    return text;
}

struct ReadPages : testing::Test {
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    const VObj::CPtr<CBatchPage> page = Tests::AddPicturePage(*document, nullptr, DrawText());
    const VObj::CPtr<CPageSessionHolder> sessions =
        VObj::Make<CPageSessionHolder>(GetRecognizerSessionParams(document->GetOptions()));
    CBatchPagesLock lock{*page};
    CReader reader;

    CDPLayoutProcessor Process(CPageReadRequest request) {
        return {VObj::Make<CPageBasedProcessingData>(*page), *sessions, std::move(request)};
    }
    void Store(CDPLayoutProcessor& processor, bool isRecognized) {
        CBufferedPageItems items;
        for (const auto& [type, item] : processor.TakeResults()) {
            items[type] = VObj::Make<CBufferedObject>(item.Get());
        }
        page->SetBufferedData(items);
        CPageRecognitionResult result{.blockTypes = GetLayoutBlockTypes(*page->GetLayout())};
        result.isRecognized = isRecognized;
        result.firstValue[0] = isRecognized;
        page->ApplyRecognitionResult(result, false);
    }
    bool Analyze(CPageReadRequest request = {}) {
        CDPLayoutProcessor processor = Process(request);
        if (!processor.PrepareAnalysis()) {
            return false;
        }
        reader.progress = 0;
        processor.Analyze(reader);
        Store(processor, false);
        return true;
    }
    bool Recognize(CPageReadRequest request = {}) {
        CDPLayoutProcessor processor = Process(request);
        if (!processor.PrepareRecognition({})) {
            return false;
        }
        reader.progress = 0;
        processor.Recognize(reader);
        Store(processor, true);
        return true;
    }
};

TEST_F(ReadPages, FindBlocksAndReadThemOnce) {
    ASSERT_TRUE(Analyze());
    EXPECT_EQ(reader.progress, 100);
    EXPECT_TRUE(page->HasSignificantBlocks());
    EXPECT_EQ(TextOf(*page), "");

    ASSERT_TRUE(Recognize());
    EXPECT_EQ(reader.progress, 100);
    EXPECT_THAT(TextOf(*page), HasSubstr("stopped long ago and nobody"));

    EXPECT_FALSE(Analyze());
    EXPECT_FALSE(Recognize());
    EXPECT_TRUE(Recognize({.recognizesAnew = true}));
    EXPECT_TRUE(Analyze({.analyzesAnew = true}));
    EXPECT_EQ(TextOf(*page), "");
}

}  // namespace
}  // namespace Kavari
