/*
 * Checks how the results of analysis and recognition travel from the translated working data of a
 * page back to the page. The fixture makes a document with one picture page and holds a lock on
 * it, and the helpers do the work of recognition on the translated objects. Results then take one
 * of two ways: TakeResults hands them out as separate items, which the page can receive as
 * buffered data, or StoreToPage writes them directly as one undoable step.
 */
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Read/BatchPageDataTranslator.h"
#include "Layout/LayoutSupport.h"
#include "support/Expect.h"
#include "support/PicturePages.h"

#include <TextLayout/ITextStorage.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

namespace DP = DocumentProcessing;
using Type = TDocumentPageDataType;

// Forwards the two sets of options from the processing data and answers the other questions with
// fixed values, without looking at the page.
class CPageForParams final : public IPageForParams {
public:
    explicit CPageForParams(IPageProcessingData& pageData) : data(&pageData) {}

    VObj::CPtr<IDocumentOptions> GetDocumentOptions() const override {
        return VObj::CPtr<IDocumentOptions>(&data->GetDocumentOptions());
    }
    VObj::CPtr<const IDocumentDebugOptions> GetDocumentDebugOptions() const override {
        return VObj::CPtr<const IDocumentDebugOptions>(&data->GetDocumentDebugOptions());
    }
    bool HasAuxData() const override { return false; }
    VObj::COptional<CImageContent> GetImageContent() const override { return {}; }
    CImageMeasures GetImageMeasures() const override { return {}; }
    TTextGraphicsType GetTextGraphicsType() const override { return TTextGraphicsType::Latin; }

private:
    const VObj::CPtr<IPageProcessingData> data;
};

struct TranslatedPageData : testing::Test {
    // The order of these members matters: each is made from the one before it, and destruction
    // runs the other way, so the lock is released before the page, the document and the folder go.
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    const VObj::CPtr<CBatchPage> page = Tests::AddPicturePage(*document, nullptr, Tests::MakePicture({70, 40}));
    CBatchPagesLock lock{*page};

    // The parameters are built on the same data object that the translator gets, so both see the
    // same options. An empty set takes nothing over from the page, as for a page that is worked on
    // for the first time.
    CBatchPageDataTranslator Translate(CPageDataTypes taken) {
        const auto data = VObj::Make<CPageBasedProcessingData>(*page);
        return {data, VObj::Make<CPageForParams>(*data), taken};
    }
    /// What analysis and recognition do: a text block with a text.
    static VObj::CPtr<DP::IBlock> AddText(CBatchPageDataTranslator& translator, const VObj::CRect& rect) {
        const auto text = VObj::CreateObject<DP::ITextBlock>(u"DocumentProcessing.TextBlock");
        // This one identifier names the block, its text and the entry in the text storage. The
        // tests rely on that when they look up all of them by text->id.
        text->id = VObj::CGuid::Create();
        text->region->SetRect(rect);
        translator.GetTranslatedLayout()->root->children.push_back(text);
        Read(translator, *text);
        return text;
    }
    // Marks the block as recognized and puts an entry for it into the text storage. Both are
    // needed, since the tests check the state of the block and the stored text separately.
    static void Read(CBatchPageDataTranslator& translator, DP::ITextBlock& text) {
        text.text->status = Ocr::ERecognitionStatus::Recognized;
        text.text->textId = text.id;
        translator.GetItem<TextLayout::ITextStorage>(Type::TextStorage)->SetRecognizedText(text.id, {}, {});
    }
    // Wraps the items under their types in the form that SetBufferedData takes.
    static CBufferedPageItems Buffer(const CPageItemObjects& items) {
        CBufferedPageItems buffered;
        for (const auto& [type, item] : items) {
            buffered[type] = VObj::Make<CBufferedObject>(item.Get());
        }
        return buffered;
    }
};

TEST_F(TranslatedPageData, GoToThePageWhenTheWorkIsDone) {
    CBatchPageDataTranslator first = Translate({});
    EXPECT_EQ(first.GetLayout()->GetRegion().GetBoundingRect(), (VObj::CRect{0, 0, 70, 40}));
    const auto text = AddText(first, {5, 5, 30, 20});
    // The work so far has touched only the translated layout. The page gets the block with
    // SetBufferedData.
    EXPECT_FALSE(page->HasSignificantBlocks());
    page->SetBufferedData(Buffer(first.TakeResults({}, {})));
    const CGuidBasedIdentifier id(text->id);
    ASSERT_NE(page->GetLayout()->GetBlockById(id), nullptr);
    EXPECT_TRUE(page->GetLayout()->GetBlockById(id)->IsRecognized());
    EXPECT_FALSE(page->GetLayout()->GetBlockById(id)->IsOutOfDate());
    EXPECT_NE(page->GetTextStorage()->FindElement(text->id), nullptr);

    // A block that is read again does not move, but is noted down. Another one comes into the page at once.
    ResetLayoutRecognition(*page->GetLayout());
    CBatchPageDataTranslator second = Translate(LayoutDataTypes);
    // The way from an engine block to its translated counterpart, which is the object that has to
    // be changed for the result to show it.
    DP::IBlock& again = *second.GetLayoutTranslator().FindTranslatedBlock(*second.GetLayout()->GetBlockById(id));
    Read(second, dynamic_cast<DP::ITextBlock&>(again));
    // The block that was read again is named here, because its place in the layout gives no sign
    // of the change.
    const CPageItemObjects items = second.TakeResults({VObj::CPtr<DP::IBlock>(&again)}, {});
    EXPECT_TRUE(VObj::As<ILayout>(items.at(Type::Layout))->GetBlockById(id)->IsRecognized());
    EXPECT_NE(VObj::As<TextLayout::ITextStorage>(items.at(Type::TextStorage))->FindElement(text->id), nullptr);
    // No text variants were made, and the item for them is null.
    EXPECT_EQ(items.at(Type::TextVariantsStorage), nullptr);
    // The layout among the items is not that of the page, which remains unread until the items are
    // handed to it.
    EXPECT_FALSE(page->GetLayout()->GetBlockById(id)->IsRecognized());
}

TEST_F(TranslatedPageData, AreStoredInOneStep) {
    const auto history = VObj::Make<Undo::CUndoManager>();
    page->SetUndoManager(history.Get());
    CBatchPageDataTranslator translator = Translate({});
    // Nothing has been translated at this point, so there is nothing to store, and the call fails.
    // After AddText the same translator can store.
    EXPECT_INTERNAL_ERROR(translator.StoreToPage(*page));
    const auto text = AddText(translator, {5, 5, 30, 20});
    translator.StoreToPage(*page);
    EXPECT_NE(page->GetLayout()->GetBlockById(CGuidBasedIdentifier(text->id)), nullptr);
    EXPECT_NE(page->GetTextStorage()->FindElement(text->id), nullptr);
    // One Undo has to take back both the block and its text, and the check for an empty history
    // shows that they were not two steps.
    history->Undo();
    EXPECT_EQ(page->GetLayout()->GetRootContainer().GetCount(), 0);
    EXPECT_EQ(page->GetTextStorage()->FindElement(text->id), nullptr);
    EXPECT_FALSE(history->CanUndo());
    page->ResetUndoManager();
}

}  // namespace
}  // namespace Kavari
