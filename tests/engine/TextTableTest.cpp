#include "TextSamples.h"

#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

namespace TextLayout {
namespace {

using Synthesis::TParagraphExtraction;
using ::testing::ElementsAre;
using Tests::IdOf;
using Tests::Recognized;
using Tests::TextOf;

/// Two rows and two columns under the id 1: the upper cells are 2 and 3, the lower one is 4 and goes across.
class TextTable : public ::testing::Test {
protected:
    const VObj::CPtr<ITextStorage> storage = Tests::MakeTextStorage();
    VObj::CPtr<ITextTable> table;

    void SetUp() override {
        storage->SetRecognizedText(IdOf(2), Recognized({{u"a"}, {u"b", 0, 30}}), TParagraphExtraction::SingleLines);
        storage->SetTable(
            IdOf(1),
            {{0, 100, 200}, {0, 50, 100}, {{{0, 1, 2, 2}, IdOf(4)}, {{0, 0, 1, 1}, IdOf(2)}, {{1, 0, 2, 1}, IdOf(3)}}});
        storage->SetRecognizedText(IdOf(4), Recognized({{u"left", 10, 60}, {u"right", 110, 60}, {u"low", 10, 80}}),
                                   TParagraphExtraction::Normal);
        table = VObj::As<ITextTable>(storage->FindElement(IdOf(1)));
    }
    int ContentAt(int column, int row) {
        const int32_t cell = table->FindCell({column, row});
        return cell < 0 ? -1 : table->GetGrid().cells[static_cast<std::size_t>(cell)].content.bytes[0];
    }
};

TEST_F(TextTable, CellsFollowTheBoundaries) {
    table->InsertColumnBoundary(0, 30);
    EXPECT_THAT(table->GetGrid().columns, ElementsAre(0, 30, 100, 200));
    EXPECT_THAT((std::array{ContentAt(0, 0), ContentAt(1, 0), ContentAt(2, 0), ContentAt(2, 1)}),
                ElementsAre(2, 2, 3, 4));
    EXPECT_FALSE(table->DeleteColumnBoundary(2)) << "a cell ends there";
    EXPECT_FALSE(table->DeleteColumnBoundary(0));
    EXPECT_TRUE(table->DeleteColumnBoundary(1));
    EXPECT_THAT(table->GetGrid().columns, ElementsAre(0, 100, 200));
    table->InsertRowBoundary(1, 70);
    EXPECT_THAT((std::array{ContentAt(0, 2), ContentAt(0, 3), ContentAt(2, 0)}), ElementsAre(4, -1, -1));
    EXPECT_INTERNAL_ERROR(table->InsertColumnBoundary(2, 200));
    EXPECT_INTERNAL_ERROR(table->InsertColumnBoundary(0, 101));
}

TEST_F(TextTable, MergedCellsKeepTheirTextsAndWhereTheyWereRead) {
    EXPECT_INTERNAL_ERROR(table->MergeCells({0, 0, 1, 2}, IdOf(5))) << "cuts a cell";
    EXPECT_INTERNAL_ERROR(table->MergeCells({0, 0, 2, 1}, IdOf(4))) << "another cell's text";
    table->MergeCells({0, 0, 2, 2}, IdOf(5));
    EXPECT_EQ(TextOf(*storage, 5), "a|b|left|right|low");
    EXPECT_EQ(TextOf(*storage, 2), "none");
    EXPECT_NE(storage->GetRecognizedText(IdOf(2)), nullptr);
    EXPECT_NE(storage->GetRecognizedText(IdOf(4)), nullptr);
    EXPECT_EQ(storage->GetElements().size(), 2u);

    const auto copy = VObj::As<ITextStorage>(VObj::DuplicateObject(*storage));
    EXPECT_EQ(*copy->GetRecognizedText(IdOf(4)), *storage->GetRecognizedText(IdOf(4)));
}

TEST_F(TextTable, LinesOfSplitCellsGoWhereTheyStand) {
    table->SplitCellByColumn(table->FindCell({0, 1}), 1, IdOf(5), IdOf(6));
    EXPECT_EQ(TextOf(*storage, 5), "left|low");
    EXPECT_EQ(TextOf(*storage, 6), "right");
    EXPECT_EQ(TextOf(*storage, 4), "none");
    EXPECT_EQ(ContentAt(1, 1), 6);

    table->InsertRowBoundary(1, 75);
    table->SplitCellByRow(table->FindCell({0, 1}), 2, IdOf(7), IdOf(8));
    EXPECT_EQ(TextOf(*storage, 7) + " " + TextOf(*storage, 8), "left low");
    EXPECT_INTERNAL_ERROR(table->SplitCellByRow(table->FindCell({0, 1}), 2, IdOf(9), IdOf(10)));
}

TEST_F(TextTable, EveryCellShowsSomethingWhateverIsRemoved) {
    storage->RemoveElement(IdOf(2));
    EXPECT_EQ(TextOf(*storage, 2), "");
    table->SetContent(table->FindCell({0, 0}), IdOf(9));
    storage->RemoveElement(IdOf(2));
    EXPECT_EQ(TextOf(*storage, 2) + TextOf(*storage, 9), "none");
    EXPECT_INTERNAL_ERROR(table->SetContent(0, IdOf(3))) << "shown elsewhere";
    EXPECT_INTERNAL_ERROR(table->SetContent(0, IdOf(1))) << "a table";

    storage->RemoveElement(IdOf(1));
    EXPECT_TRUE(storage->GetElements().empty());
}

TEST_F(TextTable, RefusesGridsThatDontFitTogether) {
    const VObj::CBytes before = VObj::StoredBytes(*storage);
    const std::pair<const char*, CTextTableGrid> grids[] = {
        {"no column", {{0}, {0, 1}, {}}},
        {"a gap", {{0, 1, 2}, {0, 1}, {{{0, 0, 1, 1}, IdOf(7)}}}},
        {"an overlap", {{0, 1, 2}, {0, 1}, {{{0, 0, 2, 1}, IdOf(7)}, {{1, 0, 2, 1}, IdOf(8)}}}},
        {"outside", {{0, 1}, {0, 1}, {{{0, 0, 1, 2}, IdOf(7)}}}},
        {"one text in two cells", {{0, 1, 2}, {0, 1}, {{{0, 0, 1, 1}, IdOf(7)}, {{1, 0, 2, 1}, IdOf(7)}}}},
        {"backwards", {{1, 0}, {0, 1}, {{{0, 0, 1, 1}, IdOf(7)}}}},
        {"a cell without an id", {{0, 1}, {0, 1}, {{{0, 0, 1, 1}, {}}}}},
    };
    for (const auto& [fault, grid] : grids) {
        EXPECT_INTERNAL_ERROR(storage->SetTable(IdOf(6), grid)) << fault;
    }
    EXPECT_EQ(VObj::StoredBytes(*storage), before);
}

TEST_F(TextTable, OneUndoTakesBackAWholeEdit) {
    const VObj::CBytes before = VObj::StoredBytes(*storage);
    const auto manager = VObj::Make<Undo::CUndoManager>();
    storage->SetUndoManager(manager.Get());
    const auto expectUndone = [&](const char* edit) {
        manager->Undo();
        EXPECT_EQ(VObj::StoredBytes(*storage), before) << edit;
        EXPECT_FALSE(manager->CanUndo()) << edit;
    };
    table->MergeCells({0, 0, 2, 2}, IdOf(5));
    expectUndone("merge");
    table->SplitCellByColumn(2, 1, IdOf(5), IdOf(6));
    expectUndone("split");
    storage->SetTable(IdOf(1), {{0, 9}, {0, 9}, {{{0, 0, 1, 1}, IdOf(7)}}});
    expectUndone("another table");
    storage->RemoveElement(IdOf(1));
    expectUndone("removal");
    storage->ResetUndoManager();
}

}  // namespace
}  // namespace TextLayout
