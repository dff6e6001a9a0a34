#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/PageLocks.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/OperationListener.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"

#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/ITextDocumentOptions.h>
#include <Text/ITextDocument.h>

/// The structured text of a document, from its pages to whoever reads it.
namespace {

using namespace Kavari;

class TextDocumentBuilder : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");

    VObj::CPtr<CBatchPage> AddPage(const char16_t* text) const {
        const auto page = Tests::AddPage(*document);
        Tests::LockPages({page});
        Tests::AddTextBlock(*page, 1, text);
        Tests::UnlockPages({page});
        return page;
    }
    VObj::CString GetText() const {
        CEntireDocumentData& data = document->EntireDocumentData();
        const CEntireDocumentDataLock lock(data, false, {});
        VObj::CUnicodeString text = data.GetTextDocumentData()->GetTextDocument()->GetContent().text;
        std::ranges::replace(text, u'\u2029', u'|');
        return VObj::ToUtf8(text);
    }
};

TEST_F(TextDocumentBuilder, BuildsAndStoresTheText) {
    const auto first = AddPage(u"one page");
    const auto second = AddPage(u"another");
    document->GetProcessor().BuildTextDocument({second, first}, nullptr);
    EXPECT_EQ(GetText(), "one page|another|");
    {
        const CEntireDocumentDataLock lock(document->EntireDocumentData(), false, {});
        EXPECT_EQ(document->EntireDocumentData().TextDocumentData().GetPageIds().at(0), first->GetUniquePageId());
    }

    const auto callback = VObj::Make<Tests::CCancellingCallback>();
    callback->isCancelled = [] { return true; };
    EXPECT_THROW(document->GetProcessor().BuildTextDocument({first}, callback.Get()), VObj::CUserException);
    EXPECT_EQ(GetText(), "one page|another|");

    Tests::ForEveryFailure(
        [&] {
            document->GetProcessor().BuildTextDocument({first, second}, nullptr);
        },
        [&] { document->GetProcessor().BuildTextDocument({second}, nullptr); },
        [&](bool hasSucceeded) {
            const VObj::CString text = GetText();
            EXPECT_TRUE(text == "another|" || (!hasSucceeded && text == "one page|another|")) << text;
        });

    // The pages learn where their words are.
    document->GetOptions().GetTextDocumentOptions()->SetAttributes(
        {TTextDocumentOptions::RunLexicalAnalysis, TTextDocumentOptions::CreateGeometricDataForLexicalTokens});
    document->GetProcessor().BuildTextDocument({first}, nullptr);
    EXPECT_EQ(GetText(), "one page|");
    const auto texts = first->CopyItem<TextLayout::ITextStorage>(TDocumentPageDataType::TextStorage);
    EXPECT_EQ(texts->GetLexicalTokens().size(), 2U);
    EXPECT_EQ(Tests::TextsOf(*second), "another");

    // A page that nobody has looked at yet doesn't even have a size.
    CBatchLock lock(*document);
    const auto unread = document->Pages().CreatePage({}, {});
    lock.Unlock();
    document->GetProcessor().BuildTextDocument({first, unread}, nullptr);
    EXPECT_EQ(GetText(), "one page|");
}

TEST_F(TextDocumentBuilder, ForgetsWhatIsPaintedOver) {
    for (const bool isTurned : {false, true}) {
        const auto page = Tests::AddPicturePage(*document, nullptr, Tests::MakePicture({300, 300}));
        const CBatchPagesLock lock(*page);
        Tests::AddTextBlock(*page, 1, u"Ms Smith");
        document->GetProcessor().BuildTextDocument({page}, nullptr);
        if (isTurned) {
            page->ModifyImage(TImageOperation::RotateClockwise, nullptr);  // takes the page's own text
        }
        CEraseImageOperationData area;
        area.rect = {290, 290, 299, 299};
        page->ModifyImage(TImageOperation::Erase, &area);
        EXPECT_EQ(GetText(), isTurned ? "" : "Ms Smith|");
        area.rect = {0, 0, 290, 290};
        page->ModifyImage(TImageOperation::Erase, &area);
        EXPECT_EQ(GetText(), "");
        EXPECT_FALSE(document->EntireDocumentData().TextDocumentData().HasTextDocument());
    }
}

TEST_F(TextDocumentBuilder, ForgetsWhatIsPaintedOverOnceMore) {
    const auto page = Tests::AddPicturePage(*document, nullptr, Tests::MakePicture({300, 300}));
    const CBatchPagesLock lock(*page);
    Tests::AddTextBlock(*page, 1, u"Ms Smith");
    const auto manager = VObj::Make<Undo::CUndoManager>();
    page->SetUndoManager(manager.Get());
    CEraseImageOperationData area;
    area.rect = {0, 0, 290, 290};
    page->ModifyImage(TImageOperation::Erase, &area);
    manager->Undo();
    document->GetProcessor().BuildTextDocument({page}, nullptr);
    EXPECT_EQ(GetText(), "Ms Smith|");
    manager->Redo();
    EXPECT_EQ(GetText(), "");
    page->SetUndoManager(nullptr);
}

TEST_F(TextDocumentBuilder, LacksWhatIsPaintedOverWhileItIsBuilt) {
    bool isPainted = true;
    for (int paintAt = 0; isPainted; ++paintAt) {
        const auto page = Tests::AddPicturePage(*document, nullptr, Tests::MakePicture({300, 300}));
        {
            const CBatchPagesLock lock(*page);
            Tests::AddTextBlock(*page, 1, u"Ms Smith");
        }
        int calls = 0;
        isPainted = false;
        const auto callback = VObj::Make<Tests::CCancellingCallback>();
        callback->isCancelled = [&] {
            if (calls++ == paintAt) {
                const CBatchPagesLock lock(*page);
                CEraseImageOperationData area;
                area.rect = {0, 0, 290, 290};
                page->ModifyImage(TImageOperation::Erase, &area);
                isPainted = true;
            }
            return false;
        };
        document->GetProcessor().BuildTextDocument({page}, callback.Get());
        EXPECT_EQ(GetText(), isPainted ? "|" : "Ms Smith|") << paintAt;
    }
}

}  // namespace
