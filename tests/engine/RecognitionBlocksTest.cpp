#include "engine/ReadPages.h"
#include "support/Damage.h"
#include "support/Expect.h"

#include <DocumentProcessing/Blocks.h>
#include <DocumentProcessing/ILanguageServices.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Errors/RecognitionErrors.h>
#include <Wendeq/Languages.h>

namespace DocumentProcessing {
namespace {

using testing::ElementsAre;

VObj::CArray<VObj::CRect> PlacesOf(const ITableBlock& table) {
    VObj::CArray<VObj::CRect> places;
    for (const CTableCell& cell : table.GetCells()) {
        places.push_back(cell.place);
    }
    return places;
}

TEST(RecognitionBlocks, TablesDivideAndJoinTheirCells) {
    const auto table = MakeBlock<ITableBlock>(u"DocumentProcessing.TableBlock", {10, 20, 110, 80});
    EXPECT_THAT(PlacesOf(*table), ElementsAre(VObj::CRect{0, 0, 1, 1}));
    const VObj::CGuid first = table->GetCell(0, 0).content->id;
    EXPECT_FALSE(first.IsNull());
    table->AddColumnLine(50);
    table->SetColumnLineKind(1, 0, 2);
    table->AddRowLine(40);
    table->AddRowLine(30);
    EXPECT_EQ(table->GetCells().size(), 6u);
    EXPECT_EQ(table->GetCell(0, 0).content->id, first);
    EXPECT_EQ(table->GetRowLine(1), 30);
    EXPECT_EQ(table->GetRowLine(3), 80);
    EXPECT_EQ(table->GetColumnLineKind(1, 2), 2);
    EXPECT_EQ(table->GetCell(1, 2).content->region->GetBoundingRect(), (VObj::CRect{50, 40, 110, 80}));

    const VObj::CGuid last = table->GetCell(1, 2).content->id;
    table->MergeCells({0, 0, 2, 2});
    EXPECT_THAT(PlacesOf(*table),
                ElementsAre(VObj::CRect{0, 0, 2, 2}, VObj::CRect{0, 2, 1, 3}, VObj::CRect{1, 2, 2, 3}));
    EXPECT_EQ(table->GetCell(1, 1).content->id, first);
    table->AddColumnLine(70);
    EXPECT_THAT(PlacesOf(*table), ElementsAre(VObj::CRect{0, 0, 2, 2}, VObj::CRect{2, 0, 3, 2}, VObj::CRect{0, 2, 1, 3},
                                              VObj::CRect{1, 2, 2, 3}, VObj::CRect{2, 2, 3, 3}));
    EXPECT_EQ(table->GetCell(1, 2).content->id, last);

    EXPECT_INTERNAL_ERROR(table->MergeCells({1, 1, 3, 3}));
    EXPECT_INTERNAL_ERROR(table->AddRowLine(30));
    EXPECT_INTERNAL_ERROR(table->AddColumnLine(110));
    EXPECT_INTERNAL_ERROR(table->GetCell(3, 0));
    EXPECT_INTERNAL_ERROR(table->SetGrid({60, 50}, {}));
    EXPECT_EQ(table->GetCells().size(), 5u);
}

TEST(RecognitionBlocks, LayoutsSurviveStorage) {
    const auto layout = VObj::CreateObject<ILayout>(u"DocumentProcessing.Layout");
    const auto text = MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", {0, 0, 10, 10});
    text->graphic.turn = ETurn::Clockwise;
    text->attributeC = 7;
    text->handwritten.push_back({text->region->Copy(), VObj::CreateObject<Ocr::IRecognizerText>(u"RecognizerText")});
    const auto barcode = MakeBlock<IBarcodeBlock>(u"DocumentProcessing.BarcodeBlock", {0, 20, 10, 30});
    barcode->symbols = {{u'1', 0, 1}};
    const auto table = MakeBlock<ITableBlock>(u"DocumentProcessing.TableBlock", {0, 40, 100, 100});
    table->AddRowLine(70);
    const auto group = MakeBlock<IGroupCheckmarkBlock>(u"DocumentProcessing.GroupCheckmarkBlock", {0, 110, 10, 120});
    group->children = {MakeBlock<ICheckmarkBlock>(u"DocumentProcessing.CheckmarkBlock", {0, 110, 10, 120})};
    const auto box = MakeBlock<ISeparatorsBoxBlock>(u"DocumentProcessing.SeparatorsBoxBlock", {0, 130, 10, 140});
    box->children = {MakeBlock<ISeparatorBlock>(u"DocumentProcessing.SeparatorBlock", {0, 130, 10, 140})};
    layout->root->children = {
        text,
        barcode,
        table,
        group,
        box,
        MakeBlock<IRasterPictureBlock>(u"DocumentProcessing.RasterPictureBlock", {20, 0, 30, 10}),
        MakeBlock<IVectorPictureBlock>(u"DocumentProcessing.VectorPictureBlock", {40, 0, 50, 10}),
    };

    const auto copy = VObj::As<ILayout>(VObj::DuplicateObject(*layout));
    EXPECT_TRUE(VObj::IsEqualBySerialization(*copy, *layout));
    EXPECT_EQ(VObj::As<ITextBlock>(copy->root->children[0])->graphic.turn, ETurn::Clockwise);
    EXPECT_EQ(VObj::As<ITableBlock>(copy->root->children[2])->GetRowCount(), 2);

    for (const VObj::CPtr<IBlock>& block : layout->root->children) {
        const auto load = [&](VObj::CArchive& archive) {
            const VObj::CPtr<VObj::IObject> loaded = VObj::DoCreateObject(VObj::GetObjectClassName(*block));
            loaded->Serialize(archive);
            VObj::StoredBytes(*loaded);
        };
        Tests::ExpectSurvivesDamage(VObj::StoredBytes(*block), load);
    }
}

TEST(RecognitionBlocks, LanguagesTellTheirScripts) {
    const auto services = VObj::CreateObject<ILanguageServices>(u"DocumentProcessing.LanguageServices");
    Recognizer::CRecognizerParams params;
    for (const char16_t* const name : {u"English", u"Vietnamese", u"Ukrainian", u"Greek", u"Hebrew", u"Japanese",
                                       u"ChinesePRC", u"Korean", u"Hindi", u"Polish"}) {
        const uint16_t id = Wendeq::Languages::GetId(name);
        VObj::CUnicodeString alphabet = Wendeq::Languages::GetAlphabet(id).GetCharacters() + u"abc";
        params.languages.push_back({name, id, std::move(alphabet), {}});
    }
    EXPECT_THAT(services->GetTextGraphicsTypes(params), ElementsAre(0, 10, 1, 2, 8, 4, 5, 6, 14, 0));
    EXPECT_EQ(services->ChooseTextGraphicsType({2, 2}), 2);
    EXPECT_EQ(services->ChooseTextGraphicsType({2, 0}), -1);
    EXPECT_EQ(services->ChooseTextGraphicsType({}), -1);
}

}  // namespace
}  // namespace DocumentProcessing
