#include "Brisca/PdfText.h"
#include "engine/DrawnPages.h"
#include "engine/FakePageData.h"
#include "engine/PdfSamples.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <Brisca/IPdfDocumentsCache.h>
#include <DocumentProcessing/IProcessingSession.h>
#include <Ocr/IRecognizerSession.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/File.h>

#include <array>
#include <chrono>

/// Pages of PDF files whose text is known: it is taken from the file, unless one sees something else.
namespace DocumentProcessing {
namespace {

using Recognizer::TRecognizerFlag;

const VObj::CString Story =
    "The old clock on the wall had stopped long ago.\n"
    "Nobody in the village knew how to mend it, and\n"
    "so the children learned to read the time from\n"
    "the shadow of the church tower in the square.";

class DigitalPages : public testing::Test {
protected:
    static constexpr const char* Page = "/MediaBox [0 0 480 300]";
    /// With a note, which looks as the first further object says.
    static constexpr const char* PageWithNote =
        "/MediaBox [0 0 480 300] /Annots [<< /Subtype /FreeText /F 4 /Rect [0 0 480 300] /AP << /N 3 0 R >> >>]";

    Tests::CTestFolder folder;
    const VObj::CPtr<Brisca::IPdfDocumentsCache> files =
        VObj::CreateObject<Brisca::IPdfDocumentsCache>(u"Brisca.BriscaPdfDocumentsCache");
    CAnalysisParams params;
    VObj::CPtr<Tests::CFakePageData> data;
    VObj::CPtr<ILayout> layout;

    void SetUp() override {
        params.recognizer.languages = {
            {u"English", 0x0409, u"abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ", {}}};
    }

    static VObj::CString Write(const VObj::CString& text, int x, int y, int size = 12) {
        VObj::CString content = "BT /F " + std::to_string(size) + " Tf " + std::to_string(size * 3 / 2) + " TL " +
                                std::to_string(x) + " " + std::to_string(y) + " Td ";
        for (std::size_t begin = 0; begin < text.size();) {
            const std::size_t end = std::min(text.find('\n', begin), text.size());
            content += "(" + text.substr(begin, end - begin) + ") Tj T* ";
            begin = end + 1;
        }
        return content + "ET ";
    }

    VObj::CPtr<ImageDocument::IImageDocument> Open(const std::string& pdf) const {
        const VObj::CUnicodeString path = folder / u"a.pdf";
        VObj::CFile(path, VObj::EOpen::Create).Write(pdf.data(), pdf.size());
        const auto image = Tests::GetImageServices()->Open(path, nullptr)->GetPageImage(0);
        return VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
            ->Create(image, nullptr)
            .front();
    }
    VObj::CPtr<AuxInfo::IPageAuxData> GetSource(const ImageDocument::IImageDocument& picture) const {
        return files->GetDocumentAuxData(folder / u"a.pdf", u"")->MakePageAuxData(0, picture.GetResolution(), nullptr);
    }

    static VObj::CPtr<IProcessingSession> MakeSession(const VObj::CPtr<ImageDocument::IImageDocument>& picture,
                                                      const VObj::CPtr<AuxInfo::IPageAuxData>& source) {
        return VObj::CreateObject<IDocumentProcessing>(u"DocumentProcessing.DocumentProcessing")
            ->CreateProcessingSession(picture, 0, source,
                                      VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"));
    }

    /// All texts of the page, cells included.
    VObj::CString Read(const VObj::CPtr<ImageDocument::IImageDocument>& picture,
                       const VObj::CPtr<AuxInfo::IPageAuxData>& source) {
        const auto session = MakeSession(picture, source);
        data = VObj::Make<Tests::CFakePageData>();
        layout = VObj::CreateObject<ILayout>(u"DocumentProcessing.Layout");
        session->AnalyzePageLayout(nullptr, params, *layout, nullptr);
        session->Recognize({}, {}, {}, *data, layout->root->children, nullptr);
        VObj::CString all;
        const auto add = [&](const VObj::CGuid& id) {
            if (const auto text = data->texts->GetRecognizedText(id)) {
                all += (all.empty() ? "" : "\n") + VObj::ToUtf8(text->text);
            }
        };
        for (const VObj::CPtr<IBlock>& block : layout->root->children) {
            if (const auto table = VObj::As<ITableBlock>(block)) {
                std::ranges::for_each(table->GetCells(), add, [](const CTableCell& cell) { return cell.content->id; });
            } else {
                add(block->id);
            }
        }
        return all;
    }
    VObj::CString Read(const Tests::CSamplePage& page, const std::vector<std::string>& objects = {}) {
        const auto picture = Open(Tests::MakePdf({page}, {}, objects));
        return Read(picture, GetSource(*picture));
    }
};

TEST_F(DigitalPages, HaveTheVeryTextOfTheirFile) {
    // The umlauts are none of the language's, the ligature is one letter of the font, and the page number stands so
    // much alone that analysis takes it for dirt.
    const VObj::CString table =
        "q 1 0 0 1 40 40 cm 0 0 300 .5 re 0 24 300 .5 re 0 48 300 .5 re "
        "0 0 .5 48 re 150 0 .5 48 re 300 0 .5 48 re f Q " +
        Write("Z\374rich", 50, 72) + Write("K\366ln", 200, 72) + Write("3 \200", 50, 48) + Write("12", 200, 48);
    for (const char* const turn : {"", " /Rotate 90"}) {
        SCOPED_TRACE(turn);
        const VObj::CString text =
            Read({.content = Write("M\374ller of\001ce\n" + Story, 60, 260) + table + Write("7", 230, 12),
                  .entries = Page + VObj::CString(turn),
                  .font = "/Subtype /Type1 /BaseFont /ABCDEF+Helvetica /Encoding << /BaseEncoding /WinAnsiEncoding "
                          "/Differences [1 /fi] >>"});
        // Cells are counted as the picture lies.
        EXPECT_EQ(text, "M\u00FCller office\n" + Story +
                            (*turn == 0 ? "\nZ\u00FCrich\nK\u00F6ln\n3 \u20AC\n12\n7"
                                        : "\n3 \u20AC\nZ\u00FCrich\n12\nK\u00F6ln\n7"));
        const auto first = VObj::As<TextLayout::IText>(data->texts->FindElement(layout->root->children.front()->id));
        ASSERT_TRUE(first);
        EXPECT_TRUE(first->HasFileFonts());
        const TextLayout::CCharParams letters = first->GetParagraphs().front()->params.At(3);
        EXPECT_EQ(letters.fontName, u"Helvetica");
        EXPECT_EQ(letters.size, 240);
    }
}

TEST_F(DigitalPages, AreDividedAsOneReadsThem) {
    // An address beside a large word, names with their values, a table without lines, and a list with drawn bullets.
    const VObj::CString bullets = "50 101.5 3.5 3.5 re 50 86.5 3.5 3.5 re f ";
    EXPECT_EQ(Read({.content = Write("INVOICE", 40, 262, 24) + Write("Brown Tools\nMill Lane", 340, 275, 10) +
                               Write("Number\nDate", 40, 215, 10) + Write("4170\n17 April", 120, 215, 10) +
                               Write("Article\nHammer\nWood screws", 40, 170, 10) +
                               Write("Count\n2\n100", 200, 170, 10) + Write("Price\n12.90\n3.50", 320, 170, 10) +
                               bullets + Write("Please pay soon\nCome again", 60, 100, 10),
                    .entries = Page}),
              "INVOICE\nBrown Tools\nMill Lane\nNumber 4170\nDate 17 April\n"
              "Article\nCount\nPrice\nHammer\n2\n12.90\nWood screws\n100\n3.50\n"
              "\u2022 Please pay soon\n\u2022 Come again");
}

TEST_F(DigitalPages, AreReadWhateverTheirDesign) {
    // Spaced letters, one that is as high as two lines, and a text that runs upwards at the edge.
    const std::size_t third = Story.find("\nso");
    EXPECT_EQ(Read({.content = "BT 6 Tc /F 14 Tf 60 265 Td (TRAINS AND VALLEYS) Tj 0 Tc ET " + Write("T", 60, 202, 37) +
                               Write(Story.substr(1, third - 1), 86, 220) + Write(Story.substr(third + 1), 60, 184) +
                               "BT /F 10 Tf 0 1 -1 0 30 60 Tm (Part 3 of a story) Tj ET ",
                    .entries = Page}),
              "TRAINS AND VALLEYS\n" + Story + "\nPart 3 of a story");
}

TEST_F(DigitalPages, KeepTheLinesOfLettersInOrder) {
    // The frames of a date and of the line below it touch.
    const VObj::CString letter = "Your order of apple trees\nDear Mrs Smith,";
    EXPECT_EQ(Read({.content = Write("Oxford, 14 March", 330, 270) + Write(letter, 60, 259) + Write(Story, 60, 223),
                    .entries = Page}),
              "Oxford, 14 March\n" + letter + "\n" + Story);
}

TEST_F(DigitalPages, HaveTitlesAndNumbersApartFromTheirText) {
    Read({.content = Write("Annual report", 200, 270, 10) + Write(Story, 60, 240) + Write("Page 12", 220, 156, 10),
          .entries = Page});
    EXPECT_EQ(layout->root->children.size(), 3u);
}

TEST_F(DigitalPages, AreReadColumnByColumn) {
    // Two columns that stand hardly further apart than words.
    const VObj::CString other =
        "When the summer came to an end, a stranger with\n"
        "a box of small brass wheels knocked at the door.";
    EXPECT_EQ(Read({.content = Write(Story, 40, 260, 8) + Write(other + "\n" + other, 223, 260, 8), .entries = Page}),
              Story + "\n" + other + "\n" + other);
    // The font has much room above and below its letters.
    EXPECT_EQ(Read({.content = Write(Story, 40, 260, 8) + Write(other + "\n" + other, 223, 260, 8),
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /ABCDEF+Own /Encoding /WinAnsiEncoding /FontDescriptor << /Type "
                            "/FontDescriptor /FontName /ABCDEF+Own /Flags 32 /Ascent 1190 /Descent -530 >>"}),
              Story + "\n" + other + "\n" + other);
    // Room that both happen to have at one height divides neither.
    EXPECT_EQ(Read({.content = Write(Story, 40, 260, 8) + Write(Story, 40, 190, 8) + Write(other, 250, 260, 8) +
                               Write(other, 250, 190, 8),
                    .entries = Page}),
              Story + "\n" + Story + "\n" + other + "\n" + other);

    // Three of them are no table where their lines stand at one height.
    const VObj::CString narrow =
        "the old clock stopped long\nago and nobody in the town\nknew how to mend it, while\n"
        "all children learned to go\nby the shadow of the tower";
    EXPECT_EQ(Read({.content = Write(narrow, 40, 260, 8) + Write(narrow, 160, 260, 8) + Write(narrow, 280, 260, 8),
                    .entries = Page}),
              narrow + "\n" + narrow + "\n" + narrow);

    // A directory: its names and numbers are no table, and don't look as if the page stood on its side.
    VObj::CString content;
    VObj::CString expected;
    for (int column = 0; column < 3; ++column) {
        VObj::CString names;
        VObj::CString numbers;
        for (int row = 0; row < 30; ++row) {
            const VObj::CString name =
                VObj::CString(1, static_cast<char>('A' + row % 26)) + (row % 2 != 0 ? "bel" : "olte");
            const VObj::CString number = std::to_string(20 + row) + " 4" + std::to_string(column) + " 92";
            names += name + "\n";
            numbers += number + "\n";
            expected += (expected.empty() ? "" : "\n") + name + " " + number;
        }
        content += Write(names, 30 + 145 * column, 285, 6) + Write(numbers, 110 + 145 * column, 285, 6);
    }
    EXPECT_EQ(Read({.content = content, .entries = Page}), expected);
}

TEST_F(DigitalPages, HaveNoPairsOfSentencesInTheirColumns) {
    const auto write = [](const VObj::CString& text, int x, int y) { return Write(text, x, y, 10); };
    const VObj::CString left = "The key of the tower can be had by all\nwho ask for it at the mill, for example:";
    const VObj::CString right = "He had 12 of them, and all were of brass\nand shone like the sun in the 3 windows.";
    const VObj::CString text = Read(
        {.content = write("The old clock had stopped long ago and\nnobody knew how to mend it any more.", 30, 280) +
                    write(left, 30, 230) + write("on Sundays before noon.", 30, 197) +
                    write("When summer came to an end a stranger\nwith a box of wheels knocked at a door.", 250, 273) +
                    write(right, 250, 230) + write("Then he went home.", 250, 193),
         .entries = Page});
    EXPECT_THAT(text, testing::AllOf(testing::HasSubstr(left), testing::HasSubstr(right)));

    // All lines stand beside each other, and nothing else is near.
    const VObj::CString story = "The old clock had stopped long ago and\nnobody knew how to mend it any more.";
    EXPECT_EQ(Read({.content = write(story, 30, 280) + write(right, 250, 280), .entries = Page}), story + "\n" + right);
}

TEST_F(DigitalPages, HaveNoPairsOfATitleAndALineBesideIt) {
    const VObj::CString left = "Nobody in the village knew how to\nmend it, and so the clock stood still.";
    const VObj::CString title = "Who will judge the\nlarge marrows?";
    const VObj::CString right = "From 11 May the mill will be open\nuntil half past 6 in the evening.";
    const VObj::CString text =
        Read({.content = Write(left, 30, 270, 10) + Write(title, 30, 230, 11) + Write(left, 30, 190, 10) +
                         Write(left, 250, 274, 10) + Write(right, 250, 230, 10) + Write(left, 250, 186, 10),
              .entries = Page});
    EXPECT_EQ(text, left + "\n" + title + "\n" + left + "\n" + left + "\n" + right + "\n" + left);
}

TEST_F(DigitalPages, KeepSmallLinesBesideALargeTitleApart) {
    EXPECT_EQ(Read({.content = Write("The Bridge Gazette", 30, 250, 24) + Write("No. 87, May 2026", 305, 262, 7) +
                               Write("Free to every household", 280, 251, 7),
                    .entries = Page}),
              "The Bridge Gazette\nNo. 87, May 2026\nFree to every household");
}

TEST_F(DigitalPages, KeepTheLastLineOfATextAboveColumns) {
    Read({.content = Write(Story + "\nby noon.", 60, 260) + Write("Anna Smith\nTenant", 60, 156) +
                     Write("Thomas Brown\nLandlord", 250, 156),
          .entries = Page});
    EXPECT_EQ(data->texts->GetRecognizedText(layout->root->children.front()->id)->text,
              VObj::FromUtf8(Story + "\nby noon."));
}

TEST_F(DigitalPages, KeepTheLinesOfATitleTogetherAboveColumns) {
    const VObj::CString column =
        "The gates of the farm opened\nat ten on Sunday, and soon\nthe meadow was full of cars.\n"
        "Many people had come to see\nwhere their milk comes from.";
    Read({.content = Write("Three hundred visitors and one", 30, 270, 24) + Write("escaped pig", 30, 240, 24) +
                     Write(column, 30, 205) + Write(column, 250, 205),
          .entries = Page});
    EXPECT_EQ(data->texts->GetRecognizedText(layout->root->children.front()->id)->text,
              u"Three hundred visitors and one\nescaped pig");
}

TEST_F(DigitalPages, KeepTheRowsOfTheirTables) {
    // The cells are centred in their height.
    VObj::CString content;
    VObj::CString expected;
    for (int row = 0; row < 4; ++row) {
        const int y = 260 - 35 * row;
        const VObj::CString hour = std::to_string(8 + row) + ":15";
        content += Write(hour, 40, y - 8) + Write("Nobody in the\nold village", 75, y) + Write("Room 4", 200, y - 8);
        expected += (row > 0 ? "\n" : "") + hour + "\nNobody in the\nold village\nRoom 4";
    }
    EXPECT_EQ(Read({.content = content, .entries = Page}), expected);
}

TEST_F(DigitalPages, KeepPricesBesideTheirDishes) {
    EXPECT_EQ(
        Read({.content = Write("Onion soup", 60, 260) + Write("7.50", 300, 260) +
                         Write("with bread from the old mill", 60, 247, 8) + Write("Fish of the harbour", 60, 230) +
                         Write("8.00", 300, 230) + Write("with small potatoes", 60, 217, 8) +
                         Write("Apple cake", 60, 200) + Write("6.50", 300, 200),
              .entries = Page}),
        "Onion soup 7.50\nwith bread from the old mill\nFish of the harbour 8.00\nwith small potatoes\n"
        "Apple cake 6.50");
}

TEST_F(DigitalPages, KeepYearsInTheLinesOfTheirJobs) {
    const auto item = [](const char* text, int y) { return Write("-", 72, y) + Write(text, 90, y); };
    EXPECT_EQ(Read({.content = Write("Joiner in Hereford", 60, 260) + Write("2018 to now", 340, 260) +
                               item("Leads a workshop of four", 242) + item("Made the stairs of the mill", 224) +
                               item("Trained all apprentices", 206) + Write("Joiner in Brecon", 60, 180) +
                               Write("2012 to 2018", 336, 180) + item("Built ninety houses", 162),
                    .entries = Page}),
              "Joiner in Hereford 2018 to now\n- Leads a workshop of four\n- Made the stairs of the mill\n"
              "- Trained all apprentices\nJoiner in Brecon 2012 to 2018\n- Built ninety houses");
}

TEST_F(DigitalPages, KeepTimesBeforeWhatHappens) {
    const VObj::CString visit = "Opening of the mill\nby the oldest miller\nof the whole valley";
    EXPECT_EQ(Read({.content = Write("09:30", 60, 260) + Write(visit, 140, 260) + Write("11:00", 60, 200) +
                               Write("Lunch\nin the garden", 140, 200),
                    .entries = Page}),
              "09:30\n" + visit + "\n11:00\nLunch\nin the garden");
    EXPECT_EQ(layout->root->children.size(), 1u);
}

TEST_F(DigitalPages, HaveTablesAsTheirFilesWriteThem) {
    // The first cell reaches up to the next one, and a column of words ends the rows. On the page as it lies, the
    // letters stand on their side.
    const VObj::CString table = Write("Wash and cut, with a free cup of tea", 60, 225) + Write("short hair", 266, 225) +
                                Write("Fringe", 60, 207) + Write("any", 266, 207) + Write("Colour", 60, 189) +
                                Write("by appointment", 266, 189);
    for (const VObj::CString turn : {"", "0 1 -1 0 300 0 cm "}) {
        SCOPED_TRACE(turn);
        EXPECT_EQ(Read({.content = turn + Write("Prices of this spring", 60, 250) + table +
                                   Write("All prices are\nwithout tax.", 60, 160),
                        .entries = turn.empty() ? Page : "/MediaBox [0 0 300 480] /Rotate 90"}),
                  "Prices of this spring\nWash and cut, with a free cup of tea\nshort hair\nFringe\nany\nColour\n"
                  "by appointment\nAll prices are\nwithout tax.");
        EXPECT_EQ(layout->root->children.size(), 3u);
    }

    // Numbers stand at the right of their cells, as close to the names as words do, and their head at the left.
    EXPECT_EQ(Read({.content = Write("No.", 40, 260) + Write("Name", 96, 260) + Write("Town", 200, 260) +
                               Write("Since", 320, 260) + Write("100", 70, 242) + Write("Abbott", 96, 242) +
                               Write("Marsh End", 200, 242) + Write("2017", 320, 242) + Write("101", 70, 224) +
                               Write("Hoffman", 96, 224) + Write("Aldbury", 200, 224) + Write("2020", 320, 224),
                    .entries = Page}),
              "No.\nName\nTown\nSince\n100\nAbbott\nMarsh End\n2017\n101\nHoffman\nAldbury\n2020");

    // Small notes stand below the names, and what follows the table has other columns.
    EXPECT_EQ(Read({.content = Write("Item", 40, 260, 8) + Write("Count", 250, 260, 8) + Write("Price", 320, 260, 8) +
                               Write("Server", 40, 242) + Write("in May", 40, 231, 8) + Write("1", 250, 242) +
                               Write("149.00", 320, 242) + Write("Storage", 40, 210) + Write("in June", 40, 199, 8) +
                               Write("3", 250, 210) + Write("112.50", 320, 210),
                    .entries = Page}),
              "Item\nCount\nPrice\nServer\nin May\n1\n149.00\nStorage\nin June\n3\n112.50");
    EXPECT_EQ(layout->root->children.size(), 1u);

    // The line below the last row touches it.
    EXPECT_EQ(
        Read({.content = Write("Thomas Morley", 60, 260) + Write("1557", 300, 260) + Write("Joseph Haydn", 60, 246) +
                         Write("1732", 300, 246) + Write("Mass in D minor", 60, 235),
              .entries = Page}),
        "Thomas Morley\n1557\nJoseph Haydn\n1732\nMass in D minor");
}

TEST_F(DigitalPages, HaveWholeTablesWhoseHeadsAreWrittenLast) {
    const auto row = [](const char* name, const char* sum, const char* share, int y) {
        return Write(name, 60, y) + Write(sum, 180, y) + Write(share, 280, y);
    };
    Read({.content = row("North", "120", "3.4", 184) + row("South", "188", "2.9", 168) +
                     row("East", "240", "5.1", 152) + Write(Story, 60, 100) + row("Place", "Sum", "Share", 200),
          .entries = Page});
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 12u);
}

TEST_F(DigitalPages, HaveNotesRightBelowTheLastLineOfATableOutsideIt) {
    const auto row = [](const char* name, const char* sum, const char* share, int y) {
        return Write(name, 60, y) + Write(sum, 180, y) + Write(share, 280, y);
    };
    const VObj::CString text = Read({.content = row("Place", "Sum", "Share", 240) + row("North", "120", "3.4", 220) +
                                                row("South", "188", "2.9", 200) + Write("East\n* in pounds", 60, 180) +
                                                Write("240", 180, 180) + Write("5.1", 280, 180) +
                                                "58 234 260 1 re f 58 176 260 1 re f " + Write(Story, 60, 100),
                                     .entries = Page});
    EXPECT_THAT(text, testing::HasSubstr("East\n240\n5.1\n* in pounds\n"));
}

TEST_F(DigitalPages, HaveRowsOnceWhoseLastCellsAreWrittenFirst) {
    const auto row = [](const char* name, const char* sum, const char* share, const char* rest, int y) {
        return Write(name, 60, y) + Write(sum, 180, y) + Write(share, 280, y) + Write(rest, 360, y);
    };
    const VObj::CString noted =  // where one reads line by line, the raised figure ends the table
        Write("Elm", 60, 204) + Write("128", 180, 204) + Write("2", 200, 208, 7) + Write("5.2", 280, 204) +
        Write("124", 360, 204);
    EXPECT_EQ(
        Read({.content = row("Place", "Sum", "Share", "Rest", 276) + row("Ash", "107", "1.3", "31", 258) +
                         Write("-", 180, 240) + Write("-", 280, 240) + Write("Birch", 60, 240) + Write("62", 360, 240) +
                         row("Cedar", "121", "3.9", "93", 222) + noted + row("Fir", "135", "6.5", "155", 186),
              .entries = Page}),
        "Place\nSum\nShare\nRest\nAsh\n107\n1.3\n31\nBirch\n-\n-\n62\nCedar\n121\n3.9\n93\nElm\n128 2\n5.2\n124\n"
        "Fir\n135\n6.5\n155");
    EXPECT_EQ(layout->root->children.size(), 1u);
}

TEST_F(DigitalPages, HaveTheItemsOfBillsThatAreWrittenUpwards) {
    const auto item = [](const char* name, const char* price, const char* sum, int y) {
        return Write("in a box", 60, y - 16) + Write(name, 60, y) + Write(price, 220, y) + Write(sum, 360, y);
    };
    Read({.content = item("Spoons", "1.50", "9.00", 150) + item("Cups", "3.00", "6.00", 190) +
                     item("Plates", "4.00", "8.00", 230) + Write("Article", 60, 270) + Write("Price", 220, 270) +
                     Write("Sum", 360, 270),
          .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 12u);
}

TEST_F(DigitalPages, HaveARowForEachItemOfABill) {
    // All lines are equally far apart. What follows the items is written in smaller letters.
    const auto item = [](const char* number, const char* name, const char* sum, int y) {
        return Write(number, 40, y) + Write(sum, 360, y) + Write(name, 100, y) + Write("for one month", 100, y - 18) +
               Write("in advance", 100, y - 36);
    };
    Read({.content = Write("No.", 40, 270) + Write("What you have", 100, 270) + Write("Amount", 360, 270) +
                     item("1", "Garden", "12.50", 240) + item("2", "Parking place", "37.00", 186) +
                     Write("Total", 300, 132) + Write("49.50", 360, 132) + Write("Brook End", 40, 100, 8) +
                     Write("Bank of Barton", 180, 100, 8),
          .entries = Page});
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetRowCount(), 4);
}

TEST_F(DigitalPages, HaveAmountsOfItemsApartFromTextsThatReachUpToThem) {
    const auto item = [](const char* name, const char* sum, int y) { return Write(name, 40, y) + Write(sum, 400, y); };
    Read({.content = item("Apples", "4.50", 180) + Write("3 boxes", 211, 180) + Write("1.50", 317, 180) +
                     item("Old clocks", "2,345.50", 210) + Write("by the dozen $ 2,345.50", 222, 210) +
                     item("Garden chairs", "87.50", 240) + Write("7", 211, 240) + Write("12.50", 310, 240) +
                     item("Article", "Sum", 270) + Write("Pieces", 211, 270) + Write("Price", 313, 270),
          .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 16u);
}

TEST_F(DigitalPages, HaveTheSecondLineOfTheOnlyItemOfABill) {
    for (const auto& [y, rest] : {std::pair(222, 0u), {205, 1u}}) {
        Read({.content = Write("Article", 40, 270) + Write("Pieces", 200, 270) + Write("Price", 280, 270) +
                         Write("Sum", 360, 270) + Write("Garden chairs", 40, 240) + Write("7", 200, 240) +
                         Write("12.50", 280, 240) + Write("87.50", 360, 240) + Write("of wood", 40, y),
              .entries = Page});
        EXPECT_TRUE(VObj::As<ITableBlock>(layout->root->children.front()));
        EXPECT_EQ(layout->root->children.size(), 1 + rest) << y;
    }
}

TEST_F(DigitalPages, HaveHeadingsRightBelowTheItemsOfABillOutsideIt) {
    const auto item = [](const char* name, const char* count, const char* price, const char* sum, int y) {
        return Write(name, 40, y) + Write(count, 200, y) + Write(price, 280, y) + Write(sum, 360, y);
    };
    const VObj::CString bill = item("Article", "Pieces", "Price", "Sum", 270) +
                               item("Chairs", "7", "12.50", "87.50", 250) + item("Cups", "2", "3.00", "6.00", 230);
    EXPECT_THAT(Read({.content = bill + Write("How to pay", 200, 200, 16), .entries = Page}),
                testing::EndsWith("\n2\n3.00\n6.00\nHow to pay"));
    EXPECT_THAT(Read({.content = bill + Write("of glass", 200, 200), .entries = Page}),
                testing::EndsWith("\n2\nof glass\n3.00\n6.00"));
}

TEST_F(DigitalPages, HaveNamesThatStandCloseTogetherFurtherAboveTheirTables) {
    const auto row = [](const char* name, const char* price, const char* sum, int y) {
        return Write(name, 60, y) + Write(price, 200, y) + Write("7%", 300, y) + Write(sum, 340, y);
    };
    EXPECT_EQ(Read({.content = Write("Article", 60, 270) + Write("Price", 200, 270) + Write("Tax Amount", 300, 270) +
                               row("Cups", "3.00", "6.00", 226) + row("Plates", "4.00", "8.00", 208),
                    .entries = Page}),
              "Article\nPrice\nTax\nAmount\nCups\n3.00\n7%\n6.00\nPlates\n4.00\n7%\n8.00");
}

TEST_F(DigitalPages, LoseNoRowsOfTablesThatOneSeesInParts) {
    const auto numbers = [](const char* sum, const char* share, const char* rest, int y) {
        return Write(sum, 180, y) + Write(share, 260, y) + Write(rest, 340, y);
    };
    const VObj::CString text =
        Read({.content = numbers("1,120", "13.4", "177", 184) + numbers("188", "2.9", "64", 168) +
                         numbers("240", "5.1", "59", 152) + numbers("97", "0.25", "8", 120) + Write("North", 60, 184) +
                         Write("South", 60, 168) + Write("East", 60, 152) + Write("West", 60, 120) +
                         Write("Place", 60, 200) + numbers("Sum", "Share", "Rest", 200) +
                         Write("counted in the spring of this year", 120, 136),
              .entries = Page});
    for (const char* const word : {"97", "0.25", "spring"}) {
        EXPECT_THAT(text, testing::HasSubstr(word));
    }
}

TEST_F(DigitalPages, KeepTheHeadsOfTheirTables) {
    // The first column has none, and the text below begins where that column does.
    const VObj::CString text = "We take it from your account in January, as usual.";
    EXPECT_EQ(Read({.content = Write("before", 200, 260) + Write("now", 300, 260) + Write("Premium", 60, 243) +
                               Write("412.70", 200, 243) + Write("427.54", 300, 243) + Write("Tax", 60, 229) +
                               Write("67.44", 200, 229) + Write("69.86", 300, 229) + Write(text, 60, 201),
                    .entries = Page}),
              "before\nnow\nPremium\n412.70\n427.54\nTax\n67.44\n69.86\n" + text);
    EXPECT_EQ(layout->root->children.size(), 2u);
}

TEST_F(DigitalPages, KeepTheLastLineOfTheirTables) {
    VObj::CString content;
    for (int row = 0; row < 4; ++row) {
        const int y = 260 - 24 * row;
        content += Write("Spade", 60, y) + Write("each", 200, y) + Write("12.50", 320, y) + "56 " +
                   std::to_string(y - 9) + " m 360 " + std::to_string(y - 9) + " l S ";
    }
    Read({.content = content, .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    EXPECT_GE(table->GetRowLineKind(table->GetRowCount(), 0), 0);
}

TEST_F(DigitalPages, KeepLinesBelowTheirTablesThatReachFurther) {
    Read({.content = Write("Barley\nOats\nSpelt", 60, 260) + Write("412.70\n67.44\n12.50", 200, 260) +
                     "40 219 400 .6 re f " + Write("Printed in the harbour", 60, 206, 10),
          .entries = Page});
    EXPECT_EQ(std::ranges::count(layout->root->children, EBlockKind::Separator, &IBlock::GetKind), 1);
}

TEST_F(DigitalPages, KeepHeadingsBetweenTheRowsOfTheirTables) {
    EXPECT_EQ(
        Read({.content = Write("before", 200, 260) + Write("now", 300, 260) + Write("Income", 60, 244) +
                         Write("Tickets", 60, 230) + Write("4,312", 200, 230) + Write("4,400", 300, 230) +
                         Write("Raffles", 60, 216) + Write("968", 200, 216) + Write("900", 300, 216) +
                         Write("Spending on concerts", 60, 193) + Write("Hall", 60, 179) + Write("1,690", 200, 179) +
                         Write("1,820", 300, 179),
              .entries = Page}),
        "before\nnow\nIncome\nTickets\n4,312\n4,400\nRaffles\n968\n900\nSpending on concerts\nHall\n1,690\n1,820");
    EXPECT_EQ(layout->root->children.size(), 1u);
}

TEST_F(DigitalPages, HaveValuesApartFromNamesThatReachUpToThem) {
    EXPECT_EQ(
        Read({.content = Write("Marital status:", 72, 260) + Write("single", 207, 260) +
                         Write("Place of birth:", 72, 246) + Write("unknown", 207, 246) + Write("Children:", 72, 232) +
                         Write("none", 207, 232) + Write("Hours of all these days:", 72, 218) + Write("two", 207, 218),
              .entries = Page}),
        "Marital status:\nsingle\nPlace of birth:\nunknown\nChildren:\nnone\nHours of all these days:\ntwo");
}

TEST_F(DigitalPages, KeepCellsOfTypewritersWhole) {
    const VObj::CString text = "Payment is due 30 days from the date of each invoice.";
    EXPECT_EQ(
        Read({.content = Write("01/10\n03/10\n08/10", 40, 260, 10) +
                         Write("Balance forward\nInvoice 88214\nInvoice 88307", 100, 260, 10) +
                         Write("1,204.18\n1,522.58\n1,618.70", 300, 260, 10) + Write(text, 40, 190, 10),
              .entries = Page,
              .font = "/Subtype /Type1 /BaseFont /Courier"}),
        "01/10\nBalance forward\n1,204.18\n03/10\nInvoice 88214\n1,522.58\n08/10\nInvoice 88307\n1,618.70\n" + text);
}

TEST_F(DigitalPages, HaveColumnsThatOnlySomeRowsHave) {
    // Six rows; the first two have two columns more than the others, and a cell reaches over the last two.
    VObj::CString lines =
        "50 280 m 410 280 l 50 256 m 410 256 l 50 232 m 410 232 l 50 182 m 410 182 l 50 132 m 410 "
        "132 l 130 82 m 410 82 l 50 32 m 410 32 l 50 280 m 50 32 l 130 280 m 130 32 l 410 280 m "
        "410 32 l 220 280 m 220 232 l 290 280 m 290 232 l S ";
    EXPECT_EQ(
        Read({.content = lines + Write("Name", 55, 264) + Write("Anna Berg", 135, 264) + Write("Born", 225, 264) +
                         Write("May 1997", 295, 264) + Write("Town", 55, 240) + Write("Marsh End", 135, 240) +
                         Write("Status", 225, 240) + Write("single", 295, 240) + Write("School", 55, 203) +
                         Write("Four years at the school\nnear the old harbour", 135, 212) + Write("Skills", 55, 153) +
                         Write("Spreadsheets and\nthree languages", 135, 162) + Write("Work", 55, 78) +
                         Write("Two years at the mill,\nwhere nobody else was", 135, 112) +
                         Write("A summer in the tower", 135, 60),
              .entries = Page}),
        "Name\nAnna Berg\nBorn\nMay 1997\nTown\nMarsh End\nStatus\nsingle\nSchool\n"
        "Four years at the school\nnear the old harbour\nSkills\nSpreadsheets and\nthree languages\nWork\n"
        "Two years at the mill,\nwhere nobody else was\nA summer in the tower");
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 15u);
}

TEST_F(DigitalPages, HaveSignsOfCurrenciesInTheCellsOfTheirNumbers) {
    EXPECT_EQ(Read({.content = Write("Sales", 60, 260) + Write("$", 180, 260) + Write("9,120", 240, 260) +
                               Write("$", 300, 260) + Write("12,300", 354, 260) + Write("Rent", 60, 244) +
                               Write("$", 180, 244) + Write("\\(24,000\\)", 244, 244) + Write("$", 300, 244) +
                               Write("\\(26,500\\)", 354, 244),
                    .entries = Page}),
              "Sales\n$ 9,120\n$ 12,300\nRent\n$ (24,000)\n$ (26,500)");
}

TEST_F(DigitalPages, HaveBalancesWithTheirHeads) {
    // A name of many lines ends a little lower than the others, each kind of rows stands further in, and the last
    // number of a row is written first.
    VObj::CString content = Write("Stock", 200, 236, 8) +
                            "BT /F 8 Tf 8 TL 270 264 Td (Gains) Tj T* (and) Tj T* "
                            "(losses) Tj T* (so far) Tj ET " +
                            Write("Total", 350, 236, 8);
    VObj::CString expected = "Stock\nGains\nand\nlosses\nso far\nTotal";
    const std::array names{"Mills", "Barley", "Summer", "Farms", "Apples", "Autumn", "Boats", "Ferry", "Winter"};
    for (std::size_t row = 0; row < names.size(); ++row) {
        const int y = 220 - 14 * static_cast<int>(row);
        content += Write(names[row], 60 + 12 * static_cast<int>(row % 3), y, 8) + Write("4,120", 350, y, 8) +
                   Write("3,000", 200, y, 8) + Write("1,120", 270, y, 8);
        expected += VObj::CString("\n") + names[row] + "\n3,000\n1,120\n4,120";
    }
    EXPECT_EQ(Read({.content = content, .entries = Page}), expected);
    EXPECT_EQ(layout->root->children.size(), 1u);
}

TEST_F(DigitalPages, HaveNoColumnsWhereStrokesOfLettersLookLikeLines) {
    VObj::CString content = "40 280 m 40 184 l 200 280 m 200 184 l 360 280 m 360 184 l 66 280 m 66 232 l ";
    for (int row = 0; row < 5; ++row) {
        const VObj::CString y = std::to_string(280 - 24 * row);
        content += "40 " + y + " m 360 " + y + " l S ";
        content += row < 4 ? Write("Millstones", 46, 264 - 24 * row) + Write("12.50", 300, 264 - 24 * row) : "";
    }
    Read({.content = content, .entries = Page});
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 2);
}

TEST_F(DigitalPages, HaveNoTextInTablesThatStandsBelow) {
    const VObj::CString text = "All in tons, as they were weighed in the harbour";
    EXPECT_EQ(
        Read({.content = Write("North", 60, 260) + Write("120", 180, 260) + Write("14", 300, 260) +
                         Write("South", 60, 244) + Write("88", 180, 244) + Write("9", 300, 244) + Write(text, 60, 228),
              .entries = Page}),
        "North\n120\n14\nSouth\n88\n9\n" + text);
    EXPECT_EQ(layout->root->children.size(), 2u);
}

TEST_F(DigitalPages, HaveRowsWhereNoLinesDivideThem) {
    // Only the head has a line below it, and every second row a ground. The bullets are drawn.
    for (const bool hasBullets : {false, true}) {
        VObj::CString content =
            ".8 .9 1 rg 50 250 300 18 re 50 214 300 18 re 50 178 300 18 re f 0 g "
            "50 268 m 350 268 l 50 250 m 350 250 l 50 178 m 350 178 l "
            "50 268 m 50 178 l 150 268 m 150 178 l 250 268 m 250 178 l 350 268 m 350 178 l S ";
        VObj::CString expected;
        for (int row = 0; row < 5; ++row) {
            const int line = 255 - 18 * row;
            for (int column = 0; column < 3; ++column) {
                const VObj::CString cell =
                    VObj::CString(1, static_cast<char>('A' + row)) + "bel " + std::to_string(column);
                const bool isItem = hasBullets && column == 0;
                content += Write(cell, 100 * column + (isItem ? 68 : 55), line, 10);
                content += isItem ? "59 " + std::to_string(line + 2) + " 3 3 re f " : "";
                expected += (expected.empty() ? "" : "\n") + VObj::CString(isItem ? "\u2022 " : "") + cell;
            }
        }
        EXPECT_EQ(Read({.content = content, .entries = Page}), expected);
        EXPECT_EQ(layout->root->children.size(), 1u);
    }
}

TEST_F(DigitalPages, HaveTablesOfASingleRowWhoseTextsStandInTheMiddle) {
    EXPECT_EQ(Read({.content = Write(Story, 60, 280) +
                               "60 130 m 360 130 l 60 200 m 360 200 l "
                               "60 130 m 60 200 l 160 130 m 160 200 l 260 130 m 260 200 l 360 130 m 360 200 l S " +
                               Write("Country of final\n   destination", 75, 182, 8) + Write("Carrier", 197, 182, 8) +
                               Write("Weight", 297, 182, 8),
                    .entries = Page}),
              Story + "\nCountry of final\ndestination\nCarrier\nWeight");
    EXPECT_TRUE(VObj::As<ITableBlock>(layout->root->children.back()));
}

/// As the last one of a table, overleaf.
TEST_F(DigitalPages, HaveTablesOfASingleRowWithAnEmptyCell) {
    Read({.content = "60 130 m 360 130 l 60 155 m 360 155 l 60 130 m 60 155 l 160 130 m 160 155 l 260 130 m 260 155 l "
                     "360 130 m 360 155 l S " +
                     Write("Options", 164, 138) + Write("none", 264, 138),
          .entries = Page});
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 3);
}

/// A logo may stand above it without a line between them.
TEST_F(DigitalPages, HaveWholeTextsInCellsThatAreWiderThanThoseAbove) {
    EXPECT_EQ(Read({.content = "40 60 400 220 re S 160 280 m 160 220 l 160 250 m 440 250 l 160 220 m 440 220 l "
                               "300 280 m 300 220 l 40 80 m 440 80 l S " +
                               Write("Harbour", 60, 255) + Write("Plan", 170, 260) + Write("Page 1", 310, 260) +
                               Write("Draft", 170, 230) + Write("May", 310, 230) + Write(Story, 60, 180) +
                               Write("Form 7", 60, 66),
                    .entries = Page}),
              "Harbour\nPlan\nPage 1\nDraft\nMay\n" + Story + "\nForm 7");
}

TEST_F(DigitalPages, HaveTheCellsOfOneRowAboveTextsThatGoOverItsLines) {
    Read({.content = "40 280 m 440 280 l 40 250 m 440 250 l 40 220 m 440 220 l 40 190 m 440 190 l "
                     "40 280 m 40 190 l 180 280 m 180 190 l 310 280 m 310 250 l 440 280 m 440 190 l S " +
                     Write("Parcel 0417", 46, 262, 10) + Write("Bill 118340", 186, 262, 10) +
                     Write("Area 0003", 316, 262, 10) + Write("Nora Hill", 46, 232, 10) +
                     Write("3316 Brass Lane in the old village", 186, 232, 10) + Write("Owner", 46, 202, 10) +
                     Write("The last plot behind the clock tower", 186, 202, 10),
          .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 7u);
}

TEST_F(DigitalPages, HaveParagraphsInCellsWhoseLinesHadRoom) {
    Read({.content = "40 280 m 440 280 l 40 230 m 440 230 l 40 180 m 440 180 l "
                     "40 280 m 40 180 l 140 280 m 140 180 l 440 280 m 440 180 l S " +
                     Write("Clock tour", 46, 266, 10) + Write("Tower of the mill: 210 EUR", 226, 268, 10) +
                     Write("Old clock and all of its wheels: 370 EUR", 196, 254, 10) + Write("Repairs", 46, 216, 10) +
                     Write("The old clock on the wall had stopped too long ago, and Mrs", 146, 218, 10) +
                     Write("Brandt of the mill mended it at last.", 146, 204, 10),
          .entries = Page,
          .font = "/Subtype /Type1 /BaseFont /Helvetica"});
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    for (const int row : {0, 1}) {
        const auto text = VObj::As<TextLayout::IText>(data->texts->FindElement(table->GetCell(1, row).content->id));
        EXPECT_EQ(text->GetParagraphs().size(), row == 0 ? 2u : 1u);
    }
}

TEST_F(DigitalPages, HaveWholeCellsWhoseLinesAreStretched) {
    const auto row = [](const char* number, const char* date, int y) {
        return Write(number, 60, y) + Write(date, 130, y);
    };
    // The words of their first lines stand as far apart as cells may.
    const auto stretch = [](const char* text, double room, int y) {
        return "q BT /F 12 Tf " + std::to_string(room) + " Tw 220 " + std::to_string(y) + " Td (" + text +
               ") Tj ET Q ";
    };
    Read({.content = row("4-2002", "5-16-2002", 270) + Write("Lands included", 220, 270) +
                     row("1-2003", "1-13-2003", 240) + stretch("Lands, and part of a mill", 5.9, 240) +
                     Write("medical center and the house", 220, 225) + Write("for discovery", 220, 210) +
                     row("6-2003", "4-15-2003", 180) + stretch("Property of the old mill", 8.5, 180) +
                     Write("makers in the town of Liberty", 220, 165) + row("1-2004", "2-5-2004", 135) +
                     stretch("The lands of the mill", 11.5, 135) + Write("for discovery only", 220, 120),
          .entries = Page,
          .font = "/Subtype /Type1 /BaseFont /Helvetica"});
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 3);
    EXPECT_EQ(table->GetRowCount(), 4);
}

TEST_F(DigitalPages, HaveNoRowsThatEndAtUnderlinedWords) {
    VObj::CString content =
        "40 280 m 440 280 l 40 230 m 440 230 l 40 180 m 440 180 l "
        "40 280 m 40 180 l 250 280 m 250 180 l 440 280 m 440 180 l S ";
    for (const int y : {266, 216}) {
        const VObj::CString line = std::to_string(y - 2);
        content += Write("Materials: paper and paint", 46, y, 10) +
                   Write("Goals for development: sees\nall colours", 256, y, 10) + "0.5 w 46 " + line + " m 86 " +
                   line + " l 256 " + line + " m 357 " + line + " l S ";
    }
    Read({.content = content, .entries = Page, .font = "/Subtype /Type1 /BaseFont /Helvetica"});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetRowCount(), 2);
}

TEST_F(DigitalPages, HaveAllCellsOfTablesWithLinesBetweenGroups) {
    // They are written group by group.
    std::array<VObj::CString, 3> groups;
    VObj::CString expected = "Place\nMen\nWomen";
    for (int row = 0; row < 8; ++row) {
        const int y = 250 - 15 * row;
        groups[0] += Write("Barton", 44, y, 10);
        expected += "\nBarton";
        for (const int x : {125, 170, 215, 265, 310, 355}) {
            const VObj::CString number = std::to_string(1000 + row * 400 + x);
            groups[x < 260 ? 1 : 2] += Write(number, x, y, 10);
            expected += "\n" + number;
        }
    }
    EXPECT_EQ(Read({.content = "40 280 m 400 280 l 40 262 m 400 262 l 40 130 m 400 130 l 40 280 m 40 130 l "
                               "120 280 m 120 130 l 260 280 m 260 130 l 400 280 m 400 130 l S " +
                               Write("Place", 44, 268, 10) + Write("Men", 180, 268, 10) + Write("Women", 310, 268, 10) +
                               groups[0] + groups[1] + groups[2],
                    .entries = Page}),
              expected);
}

TEST_F(DigitalPages, HaveWholeNamesWhoseNumbersStandBesideTheirLastLine) {
    const char* const names[] = {"Barton......", "Ashford.....", "Fishing harbour", "and docks...", "Norton......"};
    VObj::CString content =
        "40 280 m 400 280 l 40 262 m 400 262 l 40 180 m 400 180 l 40 280 m 40 180 l "
        "125 280 m 125 180 l 215 280 m 215 180 l 305 280 m 305 180 l 400 280 m 400 180 l S " +
        Write("Place", 44, 268, 10) + Write("Men", 130, 268, 10) + Write("Women", 220, 268, 10) +
        Write("Boats", 310, 268, 10);
    VObj::CString expected = "Place\nMen\nWomen\nBoats";
    int y = 250;
    for (const VObj::CString name : names) {
        content += Write(name, 44, y, 10);
        expected += "\n" + name;
        for (const int x : {130, 220, 310}) {
            const VObj::CString number = std::to_string(1000 + y + x);
            content += name.back() == '.' ? Write(number, x, y, 10) : "";
            expected += name.back() == '.' ? "\n" + number : "";
        }
        y -= 14;
    }
    EXPECT_EQ(Read({.content = content, .entries = Page}), expected);
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetRowCount(), 5);
}

TEST_F(DigitalPages, HaveCellsWhoseNumbersStandAsCloseAsWords) {
    // In the last but one row there is as little room between two numbers as between words.
    const auto row = [](const char* name, const char* first, const char* second, const char* change, int y) {
        const auto endAt = [=](const VObj::CString& text, int x) {
            return Write(text, x - 5 * static_cast<int>(text.size()), y, 10);
        };
        return endAt(name, 110) + endAt(first, 160) + endAt(second, 210) + endAt(change, 238);
    };
    Read({.content = row("", "2016", "2017", "+/-", 250) + row("Theft", "16", "25", "36", 234) +
                     row("Fire", "29", "26", "11", 218) + row("Storm", "20", "29", "31", 202) +
                     row("Flood", "20", "17", "77", 186) + row("Frost", "31", "1", "-1000", 170) +
                     row("Sum", "7", "13", "46", 154),
          .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 4);
    EXPECT_EQ(table->GetCells().size(), 28u);
}

TEST_F(DigitalPages, HaveTheRowsAndColumnsOfATableThatStandsInASingleDrawnOne) {
    // Lines only stand around groups of rows, and before a text beside them all.
    VObj::CString content =
        "40 280 m 400 280 l 40 264 m 330 264 l 40 200 m 330 200 l 40 136 m 400 136 l 40 280 m 40 136 l "
        "330 280 m 330 136 l 400 280 m 400 136 l S " +
        Write("before", 195, 269, 10) + Write("now", 270, 269, 10) + Write("Seen on\nthe map", 340, 240, 10);
    for (int row = 0; row < 10; ++row) {
        const int y = 253 - row * 12 - (row > 4 ? 4 : 0);
        const bool isHeading = row % 5 == 0;
        content += Write(isHeading ? "Grain and straw" : "Barton", isHeading ? 44 : 52, y, 10);
        content += isHeading ? "" : Write("12.5", 200, y, 10) + Write("13.1", 270, y, 10);
    }
    Read({.content = content, .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 4);
    EXPECT_EQ(table->GetRowCount(), 11);
}

TEST_F(DigitalPages, HaveHeadsOverTheColumnsOfFramesWithLinesBetweenRows) {
    // No line divides the columns, and the first name goes over two of them.
    VObj::CString content = "40 280 m 40 136 l 300 280 m 300 136 l " + Write("Grain in all years", 150, 269, 10);
    for (int row = 0; row < 7; ++row) {
        const int y = 280 - 24 * row;
        content += "40 " + std::to_string(y) + " m 300 " + std::to_string(y) + " l S ";
        if (row > 1) {
            content += Write("Barton", 44, y + 9, 10) + Write("12.5", 150, y + 9, 10) + Write("13.1", 220, y + 9, 10);
        }
    }
    Read({.content = content, .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 3);
}

TEST_F(DigitalPages, HaveAllThatStandsBetweenTheLinesOfTheirTables) {
    // The names of the first rows are written as a column, a heading stands in the middle, and the sum lies apart. Its
    // name has a wide blank.
    VObj::CString content =
        "40 280 m 400 280 l 160 264 m 270 264 l 290 264 m 400 264 l 40 248 m 400 248 l 40 110 m "
        "400 110 l S " +
        Write("Men", 205, 269, 10) + Write("Women", 330, 269, 10) + Write("Place", 44, 253, 10) +
        Write("Barton\nBarton\nBarton", 44, 236, 10);
    const auto writeAcross = [&](const std::array<VObj::CString, 4>& texts, int y) {
        for (std::size_t i = 0; i < texts.size(); ++i) {
            content += Write(texts[i], 180 + 65 * static_cast<int>(i), y, 10);
        }
    };
    writeAcross({"Old", "Young", "Old", "Young"}, 253);
    for (const int y : {236, 221, 206, 176, 161}) {
        content += y < 200 ? Write("Barton", 44, y, 10) : "";
        writeAcross({"12.5", "13.1", "14.2", "15.3"}, y);
    }
    content += Write("Per cent", 270, 191, 10) + Write("Sum", 44, 118, 10) + Write("of all", 71, 118, 10);
    writeAcross({"62.5", "65.5", "71.0", "76.5"}, 118);
    Read({.content = Write("Table 4. Grain in all years and places", 40, 286, 10) + content, .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 2u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.back());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 5);
    EXPECT_EQ(table->GetRowCount(), 9);
    EXPECT_EQ(table->GetCell(0, 0).place, (VObj::CRect{0, 0, 1, 2}));
    EXPECT_EQ(table->GetCell(1, 0).place, (VObj::CRect{1, 0, 3, 1}));
    EXPECT_EQ(table->GetCell(3, 0).place, (VObj::CRect{3, 0, 5, 1}));
}

TEST_F(DigitalPages, HaveNamesOverSeveralColumnsWhoseLettersTouchTheLineBelow) {
    // The tail of a letter seems to go on in the line between two columns.
    VObj::CString content =
        "40 280 m 360 280 l 120 262 m 360 262 l 40 280 m 40 160 l 120 280 m 120 160 l 200 262 m "
        "200 160 l 280 262 m 280 160 l 360 280 m 360 160 l ";
    for (int y = 240; y >= 160; y -= 20) {
        content += "40 " + std::to_string(y) + " m 360 " + std::to_string(y) + " l ";
    }
    content += "S " + Write("Place", 44, 250) + Write("Frequency of storms", 176, 265, 14);
    for (const int x : {124, 204, 284}) {
        content += Write("In June", x, 247);
        for (int y = 226; y > 160; y -= 20) {
            content += Write("12.5", x, y) + (x == 124 ? Write("Barton", 44, y) : "");
        }
    }
    Read({.content = content, .entries = Page});
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCell(1, 0).place, (VObj::CRect{1, 0, 4, 1}));
}

TEST_F(DigitalPages, HaveTheCellsOfTablesThatOnlyGroundsTell) {
    // The names of rows are light on the same dark ground as the head, which lies a little above them. Its last names
    // have two lines, and a heading stands on a bar of its own.
    const auto fill = [](const char* color, int x, int y, int width, int height) {
        return VObj::CString(color) + " rg " + std::to_string(x) + " " + std::to_string(y) + " " +
               std::to_string(width) + " " + std::to_string(height) + " re f ";
    };
    VObj::CString content = fill(".1 .2 .4", 40, 226, 100, 50) + fill(".1 .2 .4", 141, 256, 201, 20);
    VObj::CString light = Write("Place", 44, 246, 10) + Write("Grain in tons", 205, 262, 10);
    for (const int x : {141, 242}) {
        content += fill(".1 .2 .4", x, 226, 100, 29);
        light += Write("All the\nyears", x + 4, 245, 9);
    }
    content += fill(".7 .7 .7", 40, 206, 302, 17) + "0 g " + Write("North", 44, 210, 10);
    for (int y = 185; y > 100; y -= 20) {
        content +=
            fill(".1 .2 .4", 40, y, 100, 19) + fill(".8 .9 1", 141, y, 100, 19) + fill(".6 .7 .9", 242, y, 100, 19);
        content += "0 g " + Write("12.5", 180, y + 6, 10) + Write("13.1", 280, y + 6, 10);
        light += Write("Barton Mills", 44, y + 6, 10);
    }
    Read({.content = content + "1 g " + light, .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 3);
    EXPECT_EQ(table->GetRowCount(), 8);
    EXPECT_EQ(table->GetCell(0, 0).place, (VObj::CRect{0, 0, 1, 2}));
    EXPECT_EQ(table->GetCell(1, 0).place, (VObj::CRect{1, 0, 3, 1}));
    EXPECT_EQ(table->GetCell(0, 2).place, (VObj::CRect{0, 2, 3, 3}));
}

TEST_F(DigitalPages, AreReadTileByTile) {
    EXPECT_EQ(Read({.content = Write("48,210", 40, 240, 24) + Write("loans", 40, 222, 10) +
                               Write("1,356", 180, 240, 24) + Write("new readers", 180, 222, 10) +
                               Write("92.5", 320, 240, 24) + Write("returned in time", 320, 222, 10),
                    .entries = Page}),
              "48,210\nloans\n1,356\nnew readers\n92.5\nreturned in time");
}

TEST_F(DigitalPages, KeepTheirLinesWhole) {
    // A line that was stretched to the width of its column, and small marks far before the texts of a list.
    const VObj::CString column =
        "BT /F 12 Tf 60 260 Td (The last one was) Tj 0 -15 Td [(broken) -2000 (in) -2000 (winter.)] TJ 0 -15 Td "
        "(About sixty people) Tj ET ";
    const VObj::CString items = Write("-", 60, 193, 5) + Write("tested in spring", 85, 190) + Write("-", 60, 175, 5) +
                                Write("free for pupils", 85, 172) + Write("-", 85, 157, 5) +
                                Write("and teachers", 110, 154);
    const VObj::CString notes =
        Write("1", 60, 100, 8) + Write("Not in May.", 72, 100, 8) + Write("2", 60, 88, 8) + Write("By bus.", 72, 88, 8);
    EXPECT_EQ(Read({.content = column + items + notes, .entries = Page}),
              "The last one was\nbroken in winter.\nAbout sixty people\n- tested in spring\n- free for pupils\n"
              "- and teachers\n1 Not in May.\n2 By bus.");
}

TEST_F(DigitalPages, HaveNarrowBlanksBehindCommas) {
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + "BT /F 12 Tf 60 100 Td [(Nobody knew,) -105 (why.)] TJ ET ",
                    .entries = Page}),
              Story + "\nNobody knew, why.");
}

TEST_F(DigitalPages, KeepTheirLinesWholeBesideLoweredLetters) {
    const VObj::CString above = "Nobody in the village knew version and all that it has.";
    const VObj::CString below = "or how to mend it, but everybody had an idea.";
    const VObj::CString line =
        "BT /F 12 Tf 60 260 Td (Nobody in the village knew version 2) Tj /F 11 Tf -3 Ts [70 (m)] TJ "
        "/F 12 Tf 0 Ts [-320 (of the clock)] TJ ET ";
    EXPECT_EQ(Read({.content = line + Write(below, 60, 245) + Write(above, 60, 275), .entries = Page}),
              above + "\nNobody in the village knew version 2m of the clock\n" + below);
    const VObj::CString formula =  // the font of some of its letters seems to stand higher
        "BT /F 12 Tf 60 260 Td (Nobody in the village knew HAuCl) Tj /F 8 Tf -3 Ts (4) Tj /F 12 Tf 2.4 Ts (-3H) Tj "
        "/F 8 Tf -3 Ts (2) Tj /F 12 Tf 0 Ts (O of the clock) Tj ET ";
    EXPECT_THAT(Read({.content = formula + Write(below, 60, 245) + Write(above, 60, 275), .entries = Page}),
                testing::ContainsRegex("village knew HAuCl *4 *-3H *2 *O of the clock"));
}

TEST_F(DigitalPages, KeepWordsInOrderBesideALargeInitial) {
    EXPECT_EQ(
        Read({.content = Write("T", 60, 226, 52) + Write("he old clock on the wall had stopped", 96, 252, 12) +
                         Write("long ago, and nobody in the village", 96, 238, 12) +
                         Write("knew how to mend it any more.", 96, 224, 12),
              .entries = Page}),
        "The old clock on the wall had stopped\nlong ago, and nobody in the village\nknew how to mend it any more.");
    const auto text = VObj::As<TextLayout::IText>(data->texts->FindElement(layout->root->children.front()->id));
    EXPECT_EQ(text->GetParagraphs().size(), 1u);
    // Nor does a name in the margin belong to it.
    EXPECT_EQ(Read({.content = Write("A. Miller", 20, 252, 9) + Write("T", 100, 226, 52) +
                               Write("he old clock on the wall had stopped", 136, 250, 12) +
                               Write("long ago, and nobody in the village", 136, 236, 12) +
                               Write("knew how to mend it any more.", 136, 222, 12),
                    .entries = Page}),
              "A. Miller\nThe old clock on the wall had stopped\nlong ago, and nobody in the village\n"
              "knew how to mend it any more.");
    // Alone it has no lines beside it.
    EXPECT_EQ(Read({.content = Write("7", 60, 100, 52) + Write(Story, 60, 260), .entries = Page}), Story + "\n7");
    // The number of a step isn't a part of its first word, and a circle around one takes no text along.
    EXPECT_THAT(Read({.content = Write(Story, 60, 130) + Write("1", 60, 235, 26) +
                                 Write("Hold the bracket against the wall\nand mark both of its holes.", 90, 247, 10),
                      .entries = Page}),
                testing::HasSubstr("1 Hold the bracket"));
    const std::string disc =
        "76 208 m 76 212.4 72.4 216 68 216 c 63.6 216 60 212.4 60 208 c 60 203.6 63.6 200 68 200 c "
        "72.4 200 76 203.6 76 208 c f 1 g ";
    EXPECT_THAT(
        Read({.content = disc + Write("2", 66, 205, 8) + "0 g " +
                         Write("Push the shade onto the rod until it clicks.", 82, 205, 10) + Write(Story, 60, 150),
              .entries = Page}),
        testing::HasSubstr("Push the shade onto the rod until it clicks."));
}

TEST_F(DigitalPages, MayHaveTwoBlanksBehindASentence) {
    const VObj::CString list = Write("a", 70, 230) + Write("Match any letter", 110, 230) + Write("b", 70, 215) +
                               Write("Match a number", 110, 215) + Write("c", 70, 200) +
                               Write("Match nothing", 110, 200);
    Read({.content = Write("All signs are told here.", 60, 260) + Write("For more", 206, 260) +
                     Write("signs ask at the mill, or at the tower.", 60, 245) + list,
          .entries = Page});
    const auto text = VObj::As<TextLayout::IText>(data->texts->FindElement(layout->root->children.front()->id));
    ASSERT_EQ(text->GetParagraphs().size(), 1u);
    EXPECT_EQ(text->GetParagraphs().front()->GetLineCount(), 2);
    // Nor are two such lines a table with a text of many lines between them.
    const VObj::CString stretched =
        "BT /F 12 Tf 60 260 Td 15 TL [(Rain fell.) -1100 (Nobody in the village had)] TJ T* (seen it so high, and "
        "the old mill stood in water) Tj T* (up to its windows. The miller took all his sacks) Tj T* (to the tower, "
        "where they stayed till the spring) Tj T* [(had gone.) -1100 (When the summer came it was all)] TJ T* "
        "(forgotten, but for a line on the wall.) Tj ET ";
    Read({.content = stretched, .entries = Page});
    EXPECT_EQ(layout->root->children.size(), 1u);
}

TEST_F(DigitalPages, HaveNotesApartFromTheirNumbers) {
    const VObj::CString note = "BT /F 28 Tf 60 100 Td 16 Ts (12) Tj 0 Ts /F 40 Tf [-80 (The mill)] TJ ET ";
    EXPECT_EQ(Read({.content = note, .entries = Page}), "12 The mill");
    // Their numbers may be hardly smaller, and stand further off.
    const VObj::CString notes =
        "BT /F 10.2 Tf 60 100 Td 5 Ts (1) Tj 0 Ts /F 12 Tf [-950 (www.example.org)] TJ ET "
        "BT /F 10.2 Tf 60 80 Td 5 Ts (2) Tj 0 Ts /F 12 Tf [-500 (www.example.com)] TJ ET ";
    EXPECT_EQ(Read({.content = notes, .entries = Page}), "1 www.example.org\n2 www.example.com");
}

TEST_F(DigitalPages, HaveTheTitlesOfAxesAtTheirSide) {
    const auto picture = Open(Tests::MakePdf({{.content = Write("20\n10", 80, 200) + Write("5\n0", 240, 200) +
                                                          "BT /F 10 Tf 0 1 -1 0 60 150 Tm (Sacks) Tj ET "
                                                          "BT /F 10 Tf 0 1 -1 0 270 150 Tm (Carts) Tj ET ",
                                               .entries = Page}}));
    VObj::CUnicodeString all;
    for (const auto& element : GetSource(*picture)->MakeText(72)->GetElements()) {
        for (const auto& paragraph : VObj::As<TextLayout::IText>(element)->GetParagraphs()) {
            all += paragraph->text + u" ";
        }
    }
    std::ranges::replace(all, u'\n', u' ');
    EXPECT_EQ(VObj::ToUtf8(all), "Sacks 20 5 10 0 Carts ");
}

TEST_F(DigitalPages, KnowBulletsThatAreLetters) {
    // Word writes them in a font of their own, here one of another size.
    EXPECT_EQ(Read({.content = Write("o", 60, 260, 9) + Write("bread and cheese", 85, 260) + Write("o", 60, 242, 9) +
                               Write("some apples", 85, 242),
                    .entries = Page}),
              "\u2022 bread and cheese\n\u2022 some apples");
}

TEST_F(DigitalPages, HaveParagraphsThatReferToNotes) {
    // The fonts of TeX say that their letters are lower than their size.
    Read({.content = Write("The old clock on the wall had stopped long", 60, 260) +
                     "BT /F 12 Tf 60 245 Td (ago, when the tower burnt) Tj /F 7 Tf 5 Ts (1) Tj 0 Ts /F 12 Tf (, and "
                     "nobody in the) Tj ET " +
                     Write("village knew how to mend it, but everybody", 60, 230) + Write("had an idea.", 60, 215),
          .entries = Page,
          .font = "/Subtype /TrueType /BaseFont /Helvetica /FontDescriptor << /Type /FontDescriptor /FontName "
                  "/Helvetica /Flags 32 /Ascent 694 /Descent -194 >>"});
    const auto text = VObj::As<TextLayout::IText>(data->texts->FindElement(layout->root->children.front()->id));
    ASSERT_EQ(text->GetParagraphs().size(), 1u);
    EXPECT_THAT(VObj::ToUtf8(text->GetParagraphs().front()->text), testing::HasSubstr("burnt1, and"));
}

/// The letters of some fonts are so much lower than their size that one could doubt it, in one line more than in the
/// next, and powers stand as high as the line above.
TEST_F(DigitalPages, HaveWholeParagraphsWhoseLettersAreLow) {
    const char* const lines[] = {
        "The old clock on the wall had stopped long",
        "ago, when the tower of 400 ft) Tj /F 5.6 Tf 3.2 Ts (3) Tj 0 Ts /F 7 Tf ( burnt, and nobody",
        "in the village knew how to mend it, but every-",
        "body in all of the houses had an idea, and told",
        "it to all of the others who stood in the square",
        "below, and did nothing else in all of that year."};
    VObj::CString content = "BT /F 7 Tf 10.5 TL 60 260 Td ";
    for (const char* const line : lines) {
        content += VObj::CString("(") + line + ") Tj T* ";
    }
    Read({.content = content + "ET ", .entries = Page, .font = "/Subtype /Type1 /BaseFont /Courier"});
    const auto text = VObj::As<TextLayout::IText>(data->texts->FindElement(layout->root->children.front()->id));
    ASSERT_EQ(text->GetParagraphs().size(), 1u);
    EXPECT_THAT(VObj::ToUtf8(text->GetParagraphs().front()->text), testing::HasSubstr("400 ft3 burnt"));
}

TEST_F(DigitalPages, HaveTheBulletsOfListsThatAreWrittenBeforeTheTexts) {
    VObj::CString bullets;
    VObj::CString texts;
    VObj::CString expected;
    for (int item = 0; item < 5; ++item) {
        const VObj::CString line = "Nobody in the village knew how to mend it";
        bullets += Write("-", 60, 260 - 45 * item);
        texts += Write(line + "\nor why it stopped.", 78, 260 - 45 * item);
        expected += (item > 0 ? "\n- " : "- ") + line + "\nor why it stopped.";
    }
    EXPECT_EQ(Read({.content = bullets + texts, .entries = Page}), expected);
}

TEST_F(DigitalPages, HaveWholeItemsBehindTheBulletsOfOtherFonts) {
    VObj::CString content;
    for (const int y : {260, 215, 170}) {
        content += "BT /Signs 12 Tf 60 " + std::to_string(y) + " Td (-) Tj ET " +
                   Write("Nobody in the village knew how to mend\nit or why it stopped.", 78, y);
    }
    for (const char* const heights : {"/Ascent 2000 /Descent -700", "/Ascent 500 /Descent -400"}) {
        SCOPED_TRACE(heights);
        Read({.content = content,
              .entries = Page,
              .font = "/Subtype /Type1 /BaseFont /Helvetica >> /Signs << /Type /Font /Subtype /TrueType /BaseFont "
                      "/Signs /FontDescriptor << /Type /FontDescriptor /FontName /Signs /Flags 32 " +
                      VObj::CString(heights) + " >>"});
        const auto text = VObj::As<TextLayout::IText>(data->texts->FindElement(layout->root->children.front()->id));
        EXPECT_EQ(text->GetParagraphs().size(), 3u);
    }
}

TEST_F(DigitalPages, HaveTheTextOfProgramsLineByLine) {
    const VObj::CString program =
        "RCSF  706701   skip if ready\n"
        "RCRA  706712   read data into AC\n"
        "               and clear the flag\n"
        "RCLD  706724   +------+\n"
        "               | done |\n"
        "               +------+";
    VObj::CString typed = Write(program, 60, 160, 10);
    typed.replace(typed.find("/F "), 3, "/T ");
    const Tests::CSamplePage page = {
        .content = Write(Story, 60, 260) + typed,
        .entries = Page,
        .font = "/Subtype /Type1 /BaseFont /Helvetica >> /T << /Type /Font /Subtype /Type1 /BaseFont /Courier"};
    const VObj::CString text = Read(page);
    EXPECT_THAT(text,
                testing::HasSubstr("\nRCRA 706712 read data into AC\nand clear the flag\nRCLD 706724 +------+\n"));
    ASSERT_EQ(layout->root->children.size(), 2u);
    const auto own = VObj::As<TextLayout::IText>(data->texts->FindElement(layout->root->children.back()->id));
    ASSERT_TRUE(own);
    EXPECT_EQ(own->GetParagraphs().size(), 6u);
    // A picture beside its shorter lines is still there.
    Tests::CSamplePage pictured = page;
    pictured.content += "q 36 0 0 36 210 88 cm /I Do Q";
    pictured.pictureData = "\x60";
    EXPECT_EQ(Read(pictured), text);
    ASSERT_EQ(layout->root->children.size(), 3u);
    EXPECT_EQ(layout->root->children.back()->GetKind(), EBlockKind::RasterPicture);
    // Where all of a page was typed, such columns are a table.
    Tests::CSamplePage letter = page;
    letter.content = Write("Bread   2.50\nMilk    1.25\nApples  3.75\nCheese  4.00", 60, 160, 10);
    letter.font = "/Subtype /Type1 /BaseFont /Courier";
    Read(letter);
    EXPECT_TRUE(VObj::As<ITableBlock>(layout->root->children.front()));
}

TEST_F(DigitalPages, KeepTypedWordsInLinesOfOtherFonts) {
    // Their font tells another height, so that they seem to stand a little above the others.
    VObj::CString typed = Write("Shift-5   5", 60, 180);
    typed.replace(typed.find("/F "), 3, "/T ");
    const auto describe = [](const VObj::CString& name, const VObj::CString& edges) {
        return "/Subtype /Type1 /BaseFont /" + name + " /FontDescriptor << /Type /FontDescriptor /FontName /" + name +
               " /Flags 32 /ItalicAngle 0 /CapHeight 600 /StemV 80 /FontBBox [0 -250 1000 900] " + edges + " >>";
    };
    const VObj::CString text =
        Read({.content = Write("Rest between your fights, and press", 60, 198) + typed + Write("or", 114, 180) +
                         Write("to do so for a while.", 143, 180) + Write("Then go on as you did before.", 60, 162),
              .entries = Page,
              .font = describe("Palladio", "/Ascent 715 /Descent -282") + " >> /T << /Type /Font " +
                      describe("Courier", "/Ascent 624 /Descent -126")});
    EXPECT_THAT(text, testing::HasSubstr("press\nShift-5 or 5 to do so for a while.\nThen"));
    EXPECT_EQ(layout->root->children.size(), 1u);
}

TEST_F(DigitalPages, HaveWholeCellsInTypedTablesBesideOtherFonts) {
    VObj::CString typed = Write(
        "1 - 2 years    0.0287   6,493\n"
        "3 - 5 years    0.0419   9,483\n"
        "6 - 8 years    0.0920   8,834\n"
        "7 - 9 years    0.1418   3,113",
        60, 160, 10);
    for (std::size_t at = typed.find("/F "); at != VObj::CString::npos; at = typed.find("/F ")) {
        typed.replace(at, 3, "/T ");
    }
    Read({.content = Write("All that we know of them so far", 60, 260) + typed,
          .entries = Page,
          .font = "/Subtype /Type1 /BaseFont /Helvetica >> /T << /Type /Font /Subtype /Type1 /BaseFont /Courier"});
    const auto table = VObj::As<ITableBlock>(layout->root->children.back());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 3);
}

TEST_F(DigitalPages, HaveTypedNumbersInCellsOfTheirOwnWhereSomeAreOneBlankApart) {
    // Lines only divide the two columns in the middle from the others.
    const VObj::CString content =
        "60 276 m 320 276 l 60 258 m 320 258 l 60 140 m 320 140 l 100 276 m 100 140 l "
        "235 276 m 235 140 l S " +
        Write(
            "Age           Men      Women        All\n"
            "1-2       586,688    568,738  1,155,426\n"
            "3-5       867,692    576,723  1,444,415\n"
            "6-11    1,808,033  1,401,349  3,209,382\n"
            "12-19  13,340,788 14,032,118 27,372,906\n"
            "20-29  15,492,738 15,745,424 31,238,162\n"
            "30-39  12,895,086 12,644,242 25,539,328\n"
            "40-49   8,551,440  9,112,707 17,664,147\n"
            "50-59     740,932    915,681  1,656,613",
            62, 264, 10);
    Read({.content = content, .entries = Page, .font = "/Subtype /Type1 /BaseFont /Courier"});
    const auto table = VObj::As<ITableBlock>(layout->root->children.back());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 36u);
}

TEST_F(DigitalPages, HaveLargeBulletsBeforeTheirOwnLines) {
    EXPECT_EQ(Read({.content = Write("\\267", 60, 200, 20) + Write("bread and cheese", 75, 200, 10) +
                               Write("from the mill", 75, 189, 10) + Write("\\267", 60, 178, 20) +
                               Write("some apples", 75, 178, 10),
                    .entries = Page}),
              "\u2022 bread and cheese\nfrom the mill\n\u2022 some apples");
}

TEST_F(DigitalPages, HaveListsBesideEachOther) {
    const char* const lists[2][5] = {{"Clothes", "scarf and shirt", "warm jumpers", "trousers", "coat"},
                                     {"At night", "sleeping bag", "mat", "torch", "one soft toy"}};
    VObj::CString content;
    VObj::CString expected;
    for (int row = 0; row < 5; ++row) {  // written row by row
        for (int list = 0; list < 2; ++list) {
            const int x = 60 + 180 * list;
            const int y = 260 - 15 * row;
            content += row > 0 ? Write("-", x, y) + Write(lists[list][row], x + 15, y) : Write(lists[list][row], x, y);
        }
    }
    for (const auto& list : lists) {
        for (const char* const line : list) {
            expected += (expected.empty() ? "" : "\n") + VObj::CString(line == list[0] ? "" : "- ") + line;
        }
    }
    EXPECT_EQ(Read({.content = content, .entries = Page}), expected);
}

TEST_F(DigitalPages, HaveListsBesideEachOtherWhoseItemsHaveSeveralLines) {
    VObj::CString content;
    VObj::CString expected;
    for (const int x : {40, 250}) {
        for (int line = 0; line < 8; ++line) {
            const bool isItem = line % 2 == (x > 100 && line > 3 ? 1 : 0);
            const VObj::CString text = isItem ? "What the children saw" : "from the tower";
            content += (isItem ? Write("-", x, 260 - 14 * line, 10) : "") + Write(text, x + 15, 260 - 14 * line, 10);
            expected += (expected.empty() ? "" : "\n") + VObj::CString(isItem ? "- " : "") + text;
        }
    }
    EXPECT_EQ(Read({.content = content, .entries = Page}), expected);
}

TEST_F(DigitalPages, HaveListsWhoseItemsHaveParagraphs) {
    Read({.content = Write("1.", 60, 260) + Write("Tell them early.", 85, 260) +
                     Write("Children notice more than we think.", 85, 238) + Write("2.", 60, 216) +
                     Write("Let them pack their own box.", 85, 216) + Write("It will hold strange things.", 85, 194) +
                     Write("2.1", 85, 172) + Write("Write their name on it.", 120, 172),
          .entries = Page});
    EXPECT_EQ(layout->root->children.size(), 1u);
    EXPECT_NE(layout->root->children.front()->GetKind(), EBlockKind::Table);
    // Times may look like the numbers of clauses.
    Read({.content = Write("9.30", 60, 260) + Write("Doors open", 140, 260) + Write("10.15", 60, 242) +
                     Write("Tour of the mill", 140, 242) + Write("11.30", 60, 224) + Write("Free talks", 140, 224),
          .entries = Page});
    EXPECT_EQ(layout->root->children.front()->GetKind(), EBlockKind::Table);
}

TEST_F(DigitalPages, HaveClausesWithRomanNumbersInNoTable) {
    const auto clause = [](const char* number, const char* text, int x, int y) {
        return Write(number, x, y) + Write(text, x + 30, y);
    };
    Read({.content = clause("IV", "Tools", 60, 270) + Write("Hammers and nails are in the mill.", 90, 248) +
                     clause("V", "Repairs", 60, 226) + Write("Each wheel is mended at once.", 90, 204) +
                     clause("VI", "Visitors", 60, 182) + clause("VI.A.", "They may see the clock.", 90, 160) +
                     clause("(ii)", "They may not touch it.", 90, 138),
          .entries = Page});
    EXPECT_TRUE(std::ranges::none_of(
        layout->root->children, [](const VObj::CPtr<IBlock>& block) { return block->GetKind() == EBlockKind::Table; }));
}

TEST_F(DigitalPages, KeepSumsInTheirTables) {
    // Its name stands as close to the sum as words do.
    EXPECT_EQ(Read({.content = Write("Hammer\nSaw\nNails", 60, 260) + Write("2\n1\n90", 200, 260) +
                               Write("12.90", 310, 260) + Write("113.50", 303, 242) + Write("9.20", 317, 224) +
                               Write("Total", 268, 206) + Write("135.60", 303, 206),
                    .entries = Page}),
              "Hammer\n2\n12.90\nSaw\n1\n113.50\nNails\n90\n9.20\nTotal\n135.60");
    EXPECT_EQ(layout->root->children.size(), 1u);

    // It is longer than the prices above it, and begins below the numbers beside these.
    const auto row = [](const char* name, const char* count, const char* price, const char* sum, int y) {
        return Write(name, 60, y) + Write(count, 200, y) + Write(price, 246, y) + Write(sum, 330, y);
    };
    EXPECT_EQ(Read({.content = row("Hammer", "12", "6.45", "77.40", 260) + row("Saw", "10", "9.50", "95.00", 242) +
                               row("Nails", "90", "0.10", "9.00", 224) + Write("Sum with tax", 205, 206) +
                               Write("181.40", 330, 206),
                    .entries = Page}),
              "Hammer\n12\n6.45\n77.40\nSaw\n10\n9.50\n95.00\nNails\n90\n0.10\n9.00\nSum with tax\n181.40");
    EXPECT_EQ(layout->root->children.size(), 1u);

    // It begins nearly where the text below the table does, as its letters differ from those above.
    const auto pair = [](const char* name, const char* price, int x, int y) {
        return Write(name, x, y) + Write(price, 310, y);
    };
    EXPECT_EQ(Read({.content = pair("Hammer", "12.90", 64, 260) + pair("Saw", "13.50", 64, 242) +
                               pair("Nails", "19.20", 64, 224) + pair("Total", "45.60", 63, 206) +
                               Write("Please pay it soon.", 60, 184),
                    .entries = Page}),
              "Hammer\n12.90\nSaw\n13.50\nNails\n19.20\nTotal\n45.60\nPlease pay it soon.");
    EXPECT_EQ(layout->root->children.size(), 2u);
}

TEST_F(DigitalPages, HaveNoTablesOfTextsThatStandSideBySide) {
    // An address beside what a letter is about: only some of their lines stand at one height.
    const VObj::CString address = "Julia Brandt\nLime Street 14\n22307 Hamburg";
    EXPECT_EQ(
        Read({.content = Write(address, 40, 260) + Write("Telephone", 250, 260, 10) + Write("040 555", 330, 260, 10) +
                         Write("Writer", 250, 237, 10) + Write("Tim Berger", 330, 237, 10) +
                         Write("Date", 250, 214, 10) + Write("4 March", 330, 214, 10),
              .entries = Page}),
        address + "\nTelephone\n040 555\nWriter\nTim Berger\nDate\n4 March");
    EXPECT_EQ(layout->root->children.size(), 2u);

    // Addresses whose lines stand at the same heights, as far as they go.
    const VObj::CString sender = "Brandt Ltd.\nLime Street 14\nHamburg\nGermany";
    const VObj::CString receiver = "Tim Berger\nOld Lane 2\nBremen";
    const VObj::CString bill = "Bill no. 24\n4 March 2017\nto be paid soon";
    EXPECT_EQ(Read({.content = Write(sender, 40, 260, 10) + Write(receiver, 170, 260, 10) + Write(bill, 300, 260, 10),
                    .entries = Page}),
              sender + "\n" + receiver + "\n" + bill);

    // A table in the second column of a text.
    const VObj::CString table = Write("North\nSouth\nEast", 270, 242, 8) + Write("120\n88\n240", 330, 242, 8) +
                                Write("3.4\n2.9\n5.1", 390, 242, 8);
    EXPECT_EQ(Read({.content = Write(Story + "\n" + Story, 40, 266, 8) + table, .entries = Page}),
              Story + "\n" + Story + "\nNorth\n120\n3.4\nSouth\n88\n2.9\nEast\n240\n5.1");
}

TEST_F(DigitalPages, HaveNoTablesOfLinesWhoseWordsTabsSetApart) {
    VObj::CString content = Write("The old clock on the wall had stopped long ago, and all", 60, 270);
    int y = 252;
    for (const auto& [first, rest] : {std::pair("of the people", "asked whether anybody could"),
                                      std::pair("mend it, or had", "seen the wheels of the tower"),
                                      std::pair("in the old box", "that the miller kept at home")}) {
        content += Write(first, 60, y) + Write(rest, 180, y);
        y -= 18;
    }
    Read({.content = content + Write("for many years before the village had burnt down again", 60, y),
          .entries = Page,
          .font = "/Subtype /Type1 /BaseFont /Helvetica"});
    for (const VObj::CPtr<IBlock>& block : layout->root->children) {
        EXPECT_EQ(block->GetKind(), EBlockKind::Text);
    }
}

TEST_F(DigitalPages, HaveNoTablesOfQuestionsWithTheirAnswers) {
    const VObj::CString text =
        Read({.content = Write("Do you have an illness that matters?", 40, 200) + Write("yes", 256, 200) +
                         Write("no", 292, 200) + Write("Do you need glasses?", 40, 178) + Write("yes", 172, 178) +
                         Write("no", 208, 178) + Write(Story, 40, 130),
              .entries = Page});
    for (const VObj::CPtr<IBlock>& block : layout->root->children) {
        EXPECT_EQ(block->GetKind(), EBlockKind::Text);
    }
    EXPECT_THAT(text, testing::ContainsRegex("matters\\?.yes.no\nDo you need glasses\\?.yes.no\n"));
}

TEST_F(DigitalPages, KeepThePointsBeforePageNumbers) {
    const VObj::CString points(60, '.');
    const VObj::CString contents = "The tower" + points + "12\nThe village" + points + "14\nThe clock" + points + "23";
    EXPECT_EQ(Read({.content = Write(contents, 60, 260), .entries = Page}), contents);
}

TEST_F(DigitalPages, HaveTheDotsThatAreDrawnBeforePrices) {
    VObj::CString content = Write(Story, 60, 280);
    int y = 150;
    for (const auto& [dish, left, price] :
         {std::tuple("Soup", 92, "4.50"), std::tuple("Bread with butter", 156, "2.20")}) {
        content += Write(dish, 60, y) + Write(price, 300, y);
        for (int x = 2 * left; x < 2 * 296; x += 3) {
            content += std::to_string(x / 2) + (x % 2 == 0 ? " " : ".5 ") + std::to_string(y + 1) + " .75 .75 re f ";
        }
        y -= 20;
    }
    EXPECT_THAT(Read({.content = content, .entries = Page}),
                testing::ContainsRegex("Soup ?\\.{20,} ?4.50\nBread with butter ?\\.{20,} ?2.20"));
}

TEST_F(DigitalPages, HaveTheLinesThatAreDrawnToWriteOnInTexts) {
    const VObj::CString content = Write("We shall answer within", 60, 200) + Write("days after your letter", 260, 200) +
                                  Write("was received by us, unless it is lost on its way here.", 60, 186) +
                                  "180 199 74 .5 re f " + Write(Story, 60, 150);
    EXPECT_THAT(Read({.content = content, .entries = Page}), testing::ContainsRegex("within _{8,} days after"));
    const VObj::CString questions = Write("How much", 60, 260) + "120 259 24 .5 re f " +
                                    Write("would it be?", 147, 260) + "60 219 24 .5 re f " +
                                    Write("/5 points", 86, 220) + Write("The planet", 60, 180) + "124 179 60 .5 re f " +
                                    Write("Mars", 140, 182, 9) + Write("is red.", 188, 180);
    const VObj::CString read = Read({.content = questions, .entries = Page});
    EXPECT_THAT(read, testing::ContainsRegex("How much _{5,} would it be"));
    EXPECT_THAT(read, testing::ContainsRegex("_{5,} ?/5 points"));
    EXPECT_THAT(read, testing::HasSubstr("Mars"));  // stands where one was to write
}

TEST_F(DigitalPages, HaveSmallDrawingsInTheLinesOfTheirNames) {
    const VObj::CString dots =
        ".1 .5 .5 rg 103 200 m 109 200 l 112 204 l 106 209 l 100 205 l h f "
        ".8 .4 .3 rg 153 200 m 159 200 l 162 204 l 156 209 l 150 205 l h f 0 g ";
    EXPECT_EQ(Read({.content = Write("Colors:", 60, 201, 10) + Write("Teal", 116, 201, 10) +
                               Write("Clay", 166, 201, 10) + dots + Write(Story, 60, 170),
                    .entries = Page}),
              "Colors: \uFFFC Teal \uFFFC Clay\n" + Story);
}

TEST_F(DigitalPages, HaveTheLettersOfTheirFileOnDarkGrounds) {
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + ".7 g 60 152 30 9 re 91 152 30 9 re f 0 g " +
                               Write("N", 71, 153, 10) + Write("N", 102, 153, 10),
                    .entries = Page}),
              Story + "\nN N");
}

TEST_F(DigitalPages, HaveNoTextThatOneDoesNotSee) {
    const VObj::CString word = Write("Secret", 60, 150);
    const VObj::CString box = " 50 140 80 30 re f ";
    const struct {
        VObj::CString content;
        bool isSeen;
    } cases[] = {
        {"1 g " + word, false},
        {"/DeviceRGB cs 1 1 1 scn " + word, false},
        {"/Inks cs /DeviceGray CS 1 1 1 scn " + word, true},  // as much as there can be of each
        {".2 g" + box + "1 g " + word, true},
        {".2 g" + box + "1 g" + box + word, false},
        {"3 Tr " + Write("hidden words", 60, 260) + "0 Tr 1 g " + Write("white words", 60, 100), false},
        {word + ".8 g" + box, false},
        {Write("words below three cells", 60, 100) + ".8 g 50 90 40 30 re 90.1 90 60 30 re f 150 90 200 30 re f ",
         false},
        {word + ".8 g 50 140 20 30 re f ", true},                                  // a part of it
        {word + "q 0 0 m 60 0 l 0 60 l W n .8 g" + box + "Q ", true},              // only elsewhere
        {word + "q BT /F 9 Tf 7 Tr 60 20 Td ( ) Tj ET .8 g" + box + "Q ", true}};  // only in letters
    for (const auto& [content, isSeen] : cases) {
        SCOPED_TRACE(content);
        const VObj::CString text = Read({.content = Write(Story, 60, 260) + content, .entries = Page});
        EXPECT_EQ(text, isSeen ? Story + "\nSecret" : Story);
    }
    // Most letters are so wide that the last ones would be seen.
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) +
                               "BT /Narrow 12 Tf 60 150 Td (illillillillill) Tj ET .8 g 50 140 70 30 re f ",
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /Helvetica >> /Narrow 3 0 R /Other << /Type /Font"},
                   {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 105 /LastChar 108 "
                    "/Widths [222 222 500 222] >>"}),
              Story);
}

TEST_F(DigitalPages, HaveSignsThatAreWrittenWithALineBelow) {
    const VObj::CString text = Story + "\nmink > bald eagle, loon < osprey";
    const VObj::CString lines = "88.7 186.5 7 .5 re f 60 170 90 .5 re f ";  // and one below a text
    EXPECT_EQ(Read({.content = Write(text, 60, 260) + lines, .entries = Page}),
              Story + "\nmink \u2265 bald eagle, loon < osprey");
}

TEST_F(DigitalPages, KeepFewWordsOnTiledGrounds) {
    params.recognizer.flags = {TRecognizerFlag::AlwaysTrustPdfText};  // on such a ground one reads less
    const std::string spot = "0.5 g 8 2 m 14 8 l 8 14 l 2 8 l f";
    EXPECT_EQ(
        Read({.content = "/Pattern cs /Tiles scn 0 0 480 300 re f 0 g " + Write("Bring your own lunch", 60, 150),
              .entries = Page},
             {"<< /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 20 20] /XStep 20 /YStep 20 /Resources << >> "
              "/Length " +
              std::to_string(spot.size()) + " >>\nstream\n" + spot + "\nendstream"}),
        "Bring your own lunch");
}

TEST_F(DigitalPages, MayHaveLettersBelowEachOther) {
    const VObj::CString name = "/BaseFont /Helvetica ";
    const auto write = [](const char* codes, int x, int y) {
        return "BT /F 12 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td <" + codes + "> Tj ET ";
    };
    // The second column stands beside both parts of the first one.
    EXPECT_EQ(Read({.content = write("53E4304466428A08", 220, 260) + write("53E466428A08", 220, 180) +
                               write("306F58C1306E4E0A30676B62307E3063305F", 200, 260),
                    .entries = Page,
                    .font = "/Subtype /Type0 /Encoding /Identity-V " + name +
                            "/DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 " + name +
                            "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) >> >>]"}),
              "古い時計 古時計\nは壁の上で止まった");
}

TEST_F(DigitalPages, HaveTheTicksOfTheirForms) {
    // The buttons leave it to their field's value which one is chosen.
    const VObj::CString box = "<< /Subtype /Widget /FT /Btn /Rect ";
    params.page.suppressCheckmarks = true;  // these would be blocks of their own
    EXPECT_EQ(
        Read({.content = Write(Story, 60, 260) + "60 150 9 9 re 130 150 9 9 re 60 132 9 9 re 130 132 9 9 re S " +
                         Write("Friends", 75, 151, 10) + Write("x", 132, 152, 10) + Write("Family", 145, 151, 10) +
                         Write("Adults", 75, 133, 10) + Write("Children", 145, 133, 10),
              .entries = Page + VObj::CString(" /Annots [") + box + "[60 150 69 159] /AS /Off >> " + box +
                         "[130 150 139 159] /AS /Yes >> " + box +
                         "[60 132 69 141] /V /Two /AP << /N << /One << >> >> >> >> " + box +
                         "[130 132 139 141] /V /Two /AP << /N << /Two << >> >> >> >>]"}),
        Story + "\n\u2610 Friends \u2612 Family\n\u2610 Adults \u2612 Children");
    const VObj::CString button = "<< /Subtype /Widget /FT /Btn /Ff 49152 /Rect ";
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + "63 153 3 3 re 133 153 3 3 re f " +
                               Write("Friends", 75, 151, 10) + Write("Family", 145, 151, 10),
                    .entries = Page + VObj::CString(" /Annots [") + button + "[60 150 69 159] /AS /Off >> " + button +
                               "[130 150 139 159] /AS /Yes /MK << /CA (l) >> >>]"}),
              Story + "\n\u25EF Friends \u25C9 Family");
}

/// What is shown of a note.
static std::string MakeNote(const std::string& content) {
    return "<< /Subtype /Form /BBox [0 0 480 300] /Resources << /Font << /F << /Type /Font /Subtype /Type1 "
           "/BaseFont /Helvetica >> >> >> /Length " +
           std::to_string(content.size()) + " >>\nstream\n" + content + "\nendstream";
}

TEST_F(DigitalPages, MayHaveAllTheirTextInNotes) {
    const VObj::CString text = "Order lI1O0-S5B8";
    const VObj::CString content = Write(text, 60, 260);
    EXPECT_EQ(Read({.content = "", .entries = PageWithNote}, {MakeNote(content)}), text);
}

TEST_F(DigitalPages, HaveThePicturesOfStampsAndButtons) {
    const auto countPictures = [&](const std::string& kind) {
        Read({.content = Write(Story, 60, 260),
              .entries = std::string(Page) +
                         " /Annots [<< /Subtype /Widget /F 4 /Rect [100 40 160 100] /AP << /N 3 0 R >> " + kind +
                         " >>]"},
             {"<< /Subtype /Form /BBox [0 0 60 60] /Resources << /XObject << /I 4 0 R >> >> /Length 26 >>\nstream\n"
              "q 60 0 0 60 0 0 cm /I Do Q\nendstream",
              "<< /Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray /Length 1 "
              ">>\nstream\n\x60\nendstream"});
        return std::ranges::count_if(layout->root->children,
                                     [](const auto& block) { return block->GetKind() == EBlockKind::RasterPicture; });
    };
    EXPECT_EQ(countPictures("/FT /Btn /Ff 65536"), 1);
    EXPECT_EQ(countPictures("/FT /Tx"), 0);  // a place to fill in
}

TEST_F(DigitalPages, HaveTheSealsOfWhoSignedThem) {
    // Letters are drawn with it.
    const std::string seal =
        "30 20 m 60 20 60 60 30 60 c 0 60 0 20 30 20 c f 5 2 m 5 16 l 8 16 l 12 6 l 16 16 l 19 16 l 19 2 l 16 2 l 16 "
        "12 l 12 2 l 8 12 l 8 2 l f 25 2 m 25 16 l 28 16 l 28 2 l f 34 2 m 34 16 l 42 16 l 42 13 l 37 13 l 37 2 l f ";
    EXPECT_EQ(Read({.content = Write(Story, 60, 260),
                    .entries = std::string(Page) + " /Annots [<< /Subtype /Widget /FT /Sig /F 4 /Rect [100 40 220 160] "
                                                   "/AP << /N 3 0 R >> >>]"},
                   {"<< /Subtype /Form /BBox [0 0 60 60] /Length " + std::to_string(seal.size()) + " >>\nstream\n" +
                    seal + "\nendstream"}),
              Story);
    EXPECT_EQ(std::ranges::count_if(layout->root->children,
                                    [](const auto& block) { return block->GetKind() == EBlockKind::RasterPicture; }),
              1);
}

TEST_F(DigitalPages, HaveTheTicksThatAreOnlyDrawn) {
    params.page.suppressCheckmarks = true;
    // One is crossed out by lines, one by a letter, one filled. A number stands in a box, others in a row of them. The
    // sides of one are drawn by themselves.
    const VObj::CString boxes =
        "60 150 9 9 re 130 150 9 9 re 60 132 9 9 re 60 114 9 9 re "
        "130 132 m 139 132 l 130 141 m 139 141 l 130 132 m 130 141 l 139 132 m 139 141 l ";
    const VObj::CString row = "160 114 9 9 re 170 114 9 9 re 180 114 9 9 re S ";
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + boxes + row + "131 151 m 138 158 l 131 158 m 138 151 l S " +
                               "61 133 7 7 re f " + Write("Friends", 75, 151, 10) + Write("Family", 145, 151, 10) +
                               Write("Adults", 75, 133, 10) + Write("x", 132, 134, 8) +
                               Write("Children", 145, 133, 10) + Write("7", 63, 115, 8) + Write("Number", 75, 115, 10),
                    .entries = Page}),
              Story + "\n\u2610 Friends \u2612 Family\n\u2612 Adults \u2612 Children\n7 Number");
}

TEST_F(DigitalPages, HaveTheBoxesAloneInTheirColumn) {
    params.page.suppressCheckmarks = true;
    // As in a table, far from what they are for. A box without another above or below it is none of these.
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + "70 150 9 9 re 70 130 9 9 re 70 110 9 9 re 90 80 9 9 re S " +
                               Write("Children", 130, 151, 10) + Write("Youth", 130, 131, 10) +
                               Write("Adults", 130, 111, 10) + Write("Guests", 130, 81, 10),
                    .entries = Page}),
              Story + "\n\u2610 Children\n\u2610 Youth\n\u2610 Adults\nGuests");
}

/// As wide as the letters beside it are high.
static std::string DrawCircle(int x, int y) {
    return "q 1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) +
           " cm 10 5 m 10 7.76 7.76 10 5 10 c 2.24 10 0 7.76 0 5 c 0 2.24 2.24 0 5 0 c 7.76 0 10 2.24 10 5 c h S Q ";
}

TEST_F(DigitalPages, HaveTheCirclesToTickOfTheirAnswers) {
    // Beside them, and in the rows of a table. A disc lies in one.
    std::string content = Write(Story, 60, 260) + DrawCircle(60, 170) + Write("monthly", 75, 171, 10) +
                          DrawCircle(130, 170) + Write("yearly", 145, 171, 10) + "q 6 w 1 J 135 175 m 135 175 l S Q " +
                          Write("good", 196, 130, 10) + Write("bad", 256, 130, 10);
    int y = 110;
    for (const char* question : {"Rooms", "Meals", "Staff"}) {
        content += Write(question, 60, y, 10) + DrawCircle(200, y - 1) + DrawCircle(260, y - 1);
        y -= 20;
    }
    EXPECT_EQ(Read({.content = content, .entries = Page}),
              Story +
                  "\n\u25EF monthly \u25C9 yearly\ngood\nbad\nRooms\n\u25EF\n\u25EF\nMeals\n\u25EF\n\u25EF\nStaff\n"
                  "\u25EF\n\u25EF");
}

TEST_F(DigitalPages, HaveNoTablesWhereLinesAreToBeFilledIn) {
    std::string content = Write(Story, 60, 260);
    for (const int y : {160, 140, 120}) {
        const VObj::CString level = " " + std::to_string(y - 3) + " ";
        content += Write("Name", 60, y, 10) + Write("Telephone", 220, y, 10) + "92" + level + "m 210" + level +
                   "l 272" + level + "m 400" + level + "l S ";
    }
    EXPECT_EQ(Read({.content = content, .entries = Page}), Story + "\nName Telephone\nName Telephone\nName Telephone");
}

TEST_F(DigitalPages, HaveLettersInBoxesBeforeAnswersAndNoTableOfThem) {
    params.page.suppressCheckmarks = true;
    std::string content = Write(Story, 60, 260);
    std::string text = Story;
    int y = 150;
    for (const auto& [letter, answer] :
         {std::pair("A", "The Soviet Union launches Salyut"), std::pair("B", "The first commercial flight takes off"),
          std::pair("C", "Death of Louis Armstrong"), std::pair("D", "Apollo lands on the Moon")}) {
        const std::string place = std::to_string(y - 3);
        content += "58 " + place + " 12 12 re S " + Write(letter, 60, y, 10) + Write(answer, 75, y, 10);
        text += std::string("\n") + letter + " " + answer;
        y -= 16;
    }
    EXPECT_EQ(Read({.content = content, .entries = Page}), text);
}

TEST_F(DigitalPages, HaveTheirTextOnceInsideTheRemainsOfAFrame) {
    const VObj::CString pieces = "30 262 5 25 re 30 162 5 25 re 400 112 5 32 re 30 112 5 4 re f ";
    EXPECT_EQ(Read({.content = pieces + Write(Story, 60, 250), .entries = Page}), Story);
}

TEST_F(DigitalPages, AreRecognisedWhereTheFileHasNothing) {
    Tests::CDrawnPage drawn({1000, 120});
    drawn.Write("A letter from the village", 100, 75);
    std::string pixels;
    for (int y = 0; y < 120; ++y) {
        for (int x = 0; x < 1000; ++x) {
            l_uint32 light = 0;
            pixGetPixel(drawn.Get(), x, y, &light);
            pixels += static_cast<char>(light);
        }
    }
    const auto picture =
        Open(Tests::MakePdf({{.content = Write(Story, 60, 260) + "q 240 0 0 28.8 60 60 cm /I Do Q",
                              .entries = Page,
                              .pictureEntries = "/Width 1000 /Height 120 /ColorSpace /DeviceGray /BitsPerComponent 8",
                              .pictureData = pixels}},
                            {}, {}));
    EXPECT_EQ(Read(picture, GetSource(*picture)), Story + "\nA letter from the village");

    const auto upperHalf = VObj::CreateObject<ITextBlock>(u"DocumentProcessing.TextBlock");
    upperHalf->region->SetRect({0, 0, picture->GetSize().width, picture->GetSize().height / 2});
    layout = VObj::CreateObject<ILayout>(u"DocumentProcessing.Layout");
    MakeSession(picture, GetSource(*picture))->AnalyzeRegion(*upperHalf, params, *layout, nullptr);
    EXPECT_EQ(layout->root->children.size(), 1u);
}

/// Pages that hold the story and something that is drawn below it.
class DrawingsOnDigitalPages : public DigitalPages {
protected:
    /// The pictures that are found beside the story, in points.
    VObj::CArray<VObj::CRect> FindPictures(const VObj::CString& drawn, const VObj::CString& entries = {},
                                           const VObj::CString& texts = {}) {
        EXPECT_EQ(Read({.content = Write(Story, 60, 280) + drawn, .entries = Page + entries, .pictureData = "\xF6"}),
                  Story + texts);
        VObj::CArray<VObj::CRect> pictures;
        for (const VObj::CPtr<IBlock>& block : layout->root->children) {
            if (block->GetKind() == EBlockKind::RasterPicture) {
                const VObj::CRect place = block->region->GetBoundingRect();
                const auto toPoints = [](int32_t pixels) { return (pixels * 72 + 150) / 300; };
                pictures.push_back(
                    {toPoints(place.left), toPoints(place.top), toPoints(place.right), toPoints(place.bottom)});
            } else {
                EXPECT_NE(block->GetKind(), EBlockKind::Table);
            }
        }
        return pictures;
    }
};

TEST_F(DrawingsOnDigitalPages, AreWholeWithTheirLabels) {
    const VObj::CString bars = "0 G .9 .95 1 rg 110 60 20 70 re f 150 60 20 90 re f 190 60 20 40 re f 0 g ";
    const VObj::CString labels = Write("North", 108, 48, 8) + Write("South", 148, 48, 8) + Write("East", 192, 48, 8) +
                                 Write("20", 88, 126, 8) + Write("Visitors of the museum", 112, 160, 10);
    const VObj::CString axes = "100 60 m 100 155 l 100 60 m 230 60 l S ";
    const VObj::CString scales =
        "110 70 m 110 190 l 110 70 m 340 70 l 106 90 m 110 90 l 106 130 m 110 130 l 106 170 m 110 170 l 150 66 m 150 "
        "70 l 220 66 m 220 70 l 290 66 m 290 70 l 110 80 m 200 150 l 330 90 l S ";
    VObj::CString strokes;
    for (int i = 0; i < 200; ++i) {
        const int x = 100 + i % 20 * 8;
        const int y = 60 + i / 20 * 8;
        strokes += std::to_string(x) + " " + std::to_string(y) + " m " + std::to_string(x + 3) + " " +
                   std::to_string(y + 3) + " l S ";
    }
    VObj::CString code = "218 60 2 40 re f ";
    for (int i = 0; i < 30; ++i) {
        code += std::to_string(100 + 4 * i) + " 60 " + (i % 3 == 0 ? "3" : "1") + " 40 re f ";
    }
    VObj::CString keys;
    for (int i = 0; i < 9; ++i) {
        const int x = 100 + i % 3 * 40;
        const int y = 50 + i / 3 * 30;
        keys +=
            std::to_string(x) + " " + std::to_string(y) + " 30 20 re S " + Write(std::to_string(i + 1), x + 12, y + 6);
    }
    VObj::CString crossword = "0 g 100 40 100 100 re f 1 g .5 w 0 G ";
    int top = 120;
    for (const VObj::CString row : {"0123", "02", "01234", "13", "134"}) {
        for (const char column : row) {
            crossword += std::to_string(100 + 20 * (column - '0')) + " " + std::to_string(top) + " 20 20 re B ";
        }
        top -= 20;
    }
    const VObj::CString story =
        "Whoever lives in the village comes to the square\nin spring, says what he wants to be done, and\nhears what "
        "all "
        "of the others have to say to that";
    VObj::CString flowChart = "240 130 m 240 105 l S 95 84 m 95 105 l 385 105 l 385 84 l S 240 105 m 240 84 l S ";
    for (const auto& [x, y] : {std::pair(30, 40), std::pair(175, 40), std::pair(320, 40), std::pair(175, 130)}) {
        flowChart += std::to_string(x) + " " + std::to_string(y) + " 130 44 re S " + Write(story, x + 5, y + 30, 5);
    }
    const struct {
        const char* name;
        VObj::CString drawn;
        VObj::CRect place;
        VObj::CString entries = {};
    } cases[] = {
        {"keys", keys, {100, 170, 210, 250}},
        {"a shelf",
         ".5 w 100 60 120 5 re 100 90 120 5 re 100 120 120 5 re 110 50 5 90 re 200 50 5 90 re S ",
         {100, 160, 220, 250}},
        {"a crossword", crossword + "0 g " + Write("1", 102, 133, 5), {100, 160, 200, 260}},
        {"thick lines on a larger scale",
         "/Thick gs q 2 0 0 2 0 0 cm 60 30 m 80 60 l 100 30 l S Q ",
         {112, 172, 208, 248}},
        {"a room with a door", "100 40 160 100 re S 100 90 m 160 90 l 190 90 m 260 90 l S ", {100, 160, 260, 260}},
        {"years on a line",
         "80 80 m 380 80 l 100 76 m 100 84 l 220 76 m 220 84 l 340 76 m 340 84 l S " + Write("1998", 88, 88) +
             Write("2004", 208, 88) + Write("2011", 328, 88),
         {80, 202, 380, 225}},
        {"bars below each other, with their names",
         ".9 .5 .1 rg 120 60 100 12 re f 120 80 60 12 re f 120 100 140 12 re f 0 g " + Write("Tea", 97, 62, 10) +
             Write("Milk", 97, 82, 10) + Write("Juice", 91, 102, 10),
         {91, 188, 260, 240}},
        {"a curve on a grid of the thinnest lines, with its name and a scale",
         "0 w 100 60 m 260 60 l 100 80 m 260 80 l 100 100 m 260 100 l 100 120 m 260 120 l S 1 w 100 56 m 180 90 l 260 "
         "70 l S .2 .4 .8 rg 275 88 6 6 re f 0 g " +
             Write("Rain", 286, 88, 8) + Write("30\n20\n10\n00", 88, 96, 8),
         {88, 180, 303, 244}},
        {"a curve on a grid below the lines of a table",
         "80 160 m 280 160 l 80 148 m 280 148 l 80 136 m 280 136 l S .5 w 100 60 m 260 60 l 100 80 m 260 80 l 100 100 "
         "m 260 100 l 100 120 m 260 120 l S 100 56 m 180 90 l 260 70 l S ",
         {100, 180, 260, 244}},
        {"a chart on a white ground", "1 g 80 40 170 140 re f 0 g " + bars + axes + labels, {88, 130, 230, 254}},
        {"a clipped chart", "q 80 40 170 140 re W n " + bars + axes + labels + " Q", {88, 130, 230, 254}},
        {"a chart behind a clip without a path", "W n " + bars + axes + labels, {88, 130, 230, 254}},
        {"a chart on a page that lies on its side",
         "1 g 80 40 170 140 re f 0 g " + bars + axes + labels,
         {46, 88, 170, 230},
         " /Rotate 90"},
        {"a chart on a page of which a part is shown",
         "1 g 80 40 170 140 re f 0 g " + bars + axes + labels,
         {48, 130, 190, 254},
         " /CropBox [40 10 480 300]"},
        {"bars without a scale",
         bars + Write("North", 108, 48, 8) + Write("South", 148, 48, 8) + Write("East", 192, 48, 8),
         {108, 150, 210, 254}},
        {"bars with their numbers inside, on upright lines",
         ".8 g 100 60 120 14 re f 100 85 60 14 re f 100 110 30 14 re f 0 g 100 55 m 100 130 l 180 55 m 180 130 l 260 "
         "55 m 260 130 l S " +
             Write("90", 205, 63, 8) + Write("45", 145, 88, 8) + Write("22", 115, 113, 8),
         {100, 170, 260, 245}},
        {"bars in a frame of four lines",
         bars + "70 40 m 260 40 l S 70 170 m 260 170 l S 70 40 m 70 170 l S 260 40 m 260 170 l S ",
         {70, 130, 260, 260}},
        {"a fence and its length",
         "100 60 12 70 re 120 60 12 70 re 140 60 12 70 re 160 60 12 70 re 100 75 m 172 75 l 100 115 m 172 115 l 100 45 "
         "m 172 45 l S ",
         {100, 170, 172, 255}},
        {"desks and a blackboard",
         "100 40 40 16 re 160 40 40 16 re 220 40 40 16 re 100 66 40 16 re 160 66 40 16 re 220 66 40 16 re 100 92 40 16 "
         "re 160 92 40 16 re 220 92 40 16 re 100 127 160 20 re S ",
         {100, 153, 260, 260}},
        {"a white sign on a coloured ground",
         ".8 .1 .1 rg 100 60 60 60 re f 1 g 115 75 m 130 105 l 145 75 l h f 0 g ",
         {100, 180, 160, 240}},
        {"a barcode", code, {100, 200, 220, 240}},
        {"lines without a ground",
         "100 60 m 160 150 l 220 60 l S 100 60 m 220 60 l S " + Write("Roof", 225, 58, 8),
         {100, 150, 241, 243}},
        {"lines whose ends are described when they are there",
         "0 0 m 100 60 m 160 150 l 220 60 l 1 J S ",
         {100, 150, 220, 240}},
        {"boxes that lines lead to",
         "60 40 80 20 re 200 40 80 20 re 130 120 80 20 re S 170 120 m 170 90 l S 100 60 m 100 90 l 240 90 l 240 60 l "
         "S " +
             Write("Sales", 70, 46, 8) + Write("Office", 210, 46, 8) + Write("Board", 140, 126, 8),
         {60, 160, 280, 260}},
        {"boxes full of text with lines between them", flowChart, {30, 126, 450, 260}},
        {"dots on a clipped ground",
         "q 100 40 140 120 re W n 110 50 m 110 52 112 52 112 50 c f 230 150 m 230 152 232 152 232 150 c f Q "
         "q 80 30 170 140 re W n 100 40 140 120 re S Q ",
         {100, 140, 240, 260}},
        {"a clipped ground with a legend far beside it",
         "q 100 40 140 120 re W n 110 50 m 110 52 112 52 112 50 c f 230 150 m 230 152 232 152 232 150 c f Q "
         "q 80 30 170 140 re W n 100 40 140 120 re S Q 292 96 8 8 re f " +
             Write("Exit", 304, 97, 8),
         {100, 140, 318, 260}},
        {"many strokes around a label",
         strokes + "1 g 150 90 40 14 re f 0 g " + Write("Wind", 156, 93, 10),
         {100, 165, 255, 240}},
        {"a weight on a beam between two boxes, and its lengths",
         "100 100 m 260 100 l S 150 100 m 160 84 l 140 84 l h f 90 60 20 20 re 250 60 20 20 re S 100 100 m 100 80 l "
         "260 100 m 260 80 l S 100 112 m 260 112 l 100 110 m 100 114 l 150 110 m 150 114 l 152 110 m 152 114 l 260 110 "
         "m 260 114 l S ",
         {90, 186, 270, 240}},
        {"a small sign on its box",
         ".2 g 100 60 80 72 re f 1 .8 0 rg 130 80 m 140 110 l 150 80 l h f ",
         {100, 168, 180, 240}},
        {"a box with two dots, and a cable to another one",
         "q 80 30 200 130 re W n 100 80 60 44 re S 113 98 m 113 108 123 108 123 98 c f 137 98 m 137 108 147 108 147 98 "
         "c f 160 100 m 185 100 185 70 210 70 c S .9 g 210 60 26 20 re f 0 g 210 60 26 20 re S Q ",
         {100, 176, 236, 240}},
        {"a roof below the last line of a table, and the moon beside it",
         "40 146 m 400 146 l S 100 60 m 150 130 l 200 60 l h S 222 100 m 222 112 234 112 234 100 c f ",
         {100, 170, 234, 240}},
        {"a sail with names far beside it",
         "100 60 m 140 140 l 180 60 l h f 236 110 6 6 re f 236 94 6 6 re f " + Write("Wind", 247, 110, 8) +
             Write("Sun", 247, 94, 8),
         {100, 160, 265, 240}},
        {"a car on the edge of a street",
         ".9 g 100 70 200 70 re f 0 g 240 58 m 250 80 l 260 58 l h f " + Write("Lane", 130, 110, 8),
         {100, 160, 300, 242}},
        {"tables in a frame, one of them on a ground of its own",
         "60 30 340 125 re S 90 100 m 105 130 l 120 100 l h S 170 100 m 185 130 l 200 100 l h S 260 100 m 275 130 l "
         "290 100 l h S q 320 50 50 36 re W n 320 50 m 345 86 l 370 50 l h S Q " +
             Write("Door", 63, 92, 8),
         {60, 145, 400, 270}},
        {"bars with slanted names below",
         bars + "BT /F 8 Tf .7 .7 -.7 .7 90 20 Tm (November) Tj .7 .7 -.7 .7 130 20 Tm (December) Tj ET ",
         {84, 150, 210, 280}},
        {"a curve on a ground of its own, with its scale and their titles on a larger one",
         "q 60 20 240 150 re W n q 100 60 180 90 re W n 100 60 m 180 150 l 280 80 l S Q " + Write("5", 120, 48, 8) +
             Write("10", 180, 48, 8) + Write("15", 240, 48, 8) + Write("Hours", 178, 30, 8) + Write("km", 70, 100, 8) +
             Write("How far we went in the first hours of our way", 90, 157, 8) + "Q ",
         {70, 135, 280, 272}},
        {"a disc and, far beside it, a frame with what its colours stand for",
         "150 60 m 177 60 200 83 200 110 c 200 137 177 160 150 160 c 123 160 100 137 100 110 c 100 83 123 60 150 60 c "
         "f 290 80 60 50 re S 296 114 6 6 re f 296 100 6 6 re f 296 86 6 6 re f " +
             Write("Wind", 306, 114, 8) + Write("Water", 306, 100, 8) + Write("Sun and gas", 306, 86, 6),
         {100, 140, 350, 240}},
        {"a curve in a frame with the title of its axis, and its own in two lines that hardly differ",
         "60 20 m 360 20 l 360 210 l 60 210 l 60 20 l S 110 60 m 180 130 l 320 80 l S BT /F 8 Tf 0 1 -1 0 85 70 Tm "
         "(Visitors) Tj ET " +
             Write("Visitors of the old gardens in the city of ours", 120, 190, 8) +
             Write("Visitor of the old gardens in the city of ours", 122, 180, 8) + Write("20", 93, 80, 8),
         {60, 90, 360, 280}},
        {"a curve in a frame that the bar above it touches, with its title and source",
         ".9 g 40 210 400 4 re f 0 g 60 20 m 360 20 l S 360 20 m 360 210 l S 360 210 m 60 210 l S 60 210 m 60 20 l S "
         "90 60 m 180 160 l 340 80 l S " +
             Write("Visitors by year", 170, 190, 8) + Write("Source: the old gardens", 66, 28, 8),
         {60, 90, 360, 280}},
        {"a map in pixels with its scale",
         "q 150 0 0 90 100 60 cm /I Do Q " + Write("10", 120, 49, 8) + Write("20", 170, 49, 8) +
             Write("30", 220, 49, 8) + Write("Miles", 163, 35, 8),
         {100, 150, 250, 267}},
        {"a curve whose framed legend reaches beyond it",
         "100 60 m 100 140 l 100 60 m 260 60 l 100 70 m 180 90 l 260 130 l 250 146 46 12 re 255 152 m 268 152 l S " +
             Write("20", 88, 120, 8) + Write("10", 88, 90, 8) + Write("May", 100, 48, 8) + Write("June", 170, 48, 8) +
             Write("July", 245, 48, 8) + Write("Rain", 272, 149, 8),
         {88, 142, 296, 254}},
        {"a photo between axes, with a note in two lines on it",
         "q 300 0 0 130 100 40 cm /I Do Q 100 40 m 100 168 l 100 40 m 398 40 l S BT /F 8 Tf 0 1 -1 0 94 90 Tm (Risk) "
         "Tj ET " +
             Write("Whoever comes here first has to wait for all others\nbefore there is anything for anybody to eat",
                   120, 120, 8) +
             Write("Low", 120, 30, 8) + Write("Middle", 220, 30, 8) + Write("High", 350, 30, 8),
         {88, 130, 400, 272}},
        {"a curve between two scales, with long names of its colours",
         scales + Write("Visitors of the museum in the years before it was closed\nVisitors of the old gardens and of "
                        "the castle in them",
                        120, 170, 7),
         {106, 110, 340, 234}},
        {"a curve between two scales, on a ground that also has its source",
         ".9 g 60 20 300 190 re f 0 g " + scales +
             Write("Source: what all of the visitors told us in the last summer\nWhoever had been here before is not "
                   "counted another time",
                   110, 45, 7),
         {60, 90, 360, 280}},
        {"a disc with names at its edge, close below each other",
         "150 60 m 177 60 200 83 200 110 c 200 137 177 160 150 160 c 123 160 100 137 100 110 c 100 83 123 60 150 60 c "
         "f " +
             Write("Scientists\n2%", 170, 145, 8) + Write("Coaches\n7%", 186, 127, 8),
         {100, 140, 217, 240}},
        {"boxes and lines in a frame of its own that nobody sees",
         "q 90 30 200 115 re W n 100 60 6 70 re f 250 60 6 70 re f 112 132 132 10 re S 100 50 m 256 50 l 100 45 m 100 "
         "55 l 178 45 m 178 50 l 256 45 m 256 55 l S Q " +
             Write("60 cm", 165, 54, 8),
         {100, 158, 256, 255}},
        {"a sign as low as a line in such a frame",
         "q 90 40 60 40 re W n 100 60 m 120 60 l 100 55 m 100 65 l 106 57 m 106 63 l S Q",
         {100, 235, 120, 245}},
        {"a stamp that is turned a little",
         "q .99 .139 -.139 .99 100 60 cm 0 10 m 0 40 140 40 140 10 c 140 -20 0 -20 0 10 c h S BT /F 14 Tf 15 6 Td "
         "(PAID BY CARD) Tj ET Q",
         {99, 197, 241, 245}},
        {"a badge as low as a line", "q 60 0 0 10 100 60 cm /I Do Q", {100, 230, 160, 240}},
        {"an ornament beside a text", "q 10 0 0 130 40 50 cm /I Do Q", {40, 120, 50, 250}},
        {"a pale photo", "q 150 0 0 100 100 40 cm /I Do Q", {100, 160, 250, 260}},
        {"a photo in its frame on rays that run behind the texts",
         "q 60 0 0 60 100 40 cm /I Do Q 98 38 64 64 re S .97 G 130 70 m 30 295 l S 130 70 m 470 290 l S",
         {98, 198, 162, 262}},
        {"a photo in strips", "q 150 0 0 50 100 40 cm /I Do Q q 150 0 0 50 100 90 cm /I Do Q", {100, 160, 250, 260}},
        {"a photo from side to side that is drawn twice",
         "q 480 0 0 125 0 20 cm /I Do Q q 480 0 0 125 0 20 cm /I Do Q",
         {0, 155, 480, 280}},
        {"a curve on a page whose ground came in strips",
         "q 480 0 0 40 0 0 cm /I Do Q q 480 0 0 120 0 40 cm /I Do Q q 480 0 0 140 0 160 cm /I Do Q " +
             Write(Story, 60, 280) + "100 60 m 160 140 l 220 60 l S",
         {100, 160, 220, 240}},
    };
    for (const auto& [name, drawn, place, entries] : cases) {
        SCOPED_TRACE(name);
        const VObj::CArray<VObj::CRect> pictures = FindPictures(drawn, entries);
        ASSERT_EQ(pictures.size(), 1u);
        constexpr int32_t near = 4;
        for (const auto edge : {&VObj::CRect::left, &VObj::CRect::top, &VObj::CRect::right, &VObj::CRect::bottom}) {
            EXPECT_NEAR(pictures.front().*edge, place.*edge, near);
        }
    }
}

TEST_F(DrawingsOnDigitalPages, MayBeChartsThatTakeTheirPage) {
    VObj::CString chart = "125 130 m 125 170 l S 355 130 m 355 170 l S 220 80 m 260 80 l S ";
    for (const auto& [x, y] : {std::pair(30, 30), std::pair(260, 30), std::pair(30, 170), std::pair(260, 170)}) {
        chart += std::to_string(x) + " " + std::to_string(y) + " 190 100 re S " +
                 Write("Ask the\nneighbours", x + 9, y + 50);
    }
    EXPECT_EQ(Read({.content = chart, .entries = Page}), "");
    ASSERT_EQ(layout->root->children.size(), 1u);
    EXPECT_EQ(layout->root->children.front()->GetKind(), EBlockKind::RasterPicture);
}

TEST_F(DrawingsOnDigitalPages, LeaveOutTextsOnTheSameGround) {
    const VObj::CString drawing = "q 80 50 170 90 re W n 100 60 m 160 130 l 220 60 l S Q ";
    const struct {
        const char* name;
        VObj::CString drawn;
        VObj::CString texts;
    } cases[] = {
        {"a card", "70 20 190 160 re S " + drawing + Write("Visitors", 80, 160) + Write("More than last year", 80, 30),
         "\nVisitors\nMore than last year"},
        {"a printed sheet",
         "q 70 40 190 170 re W n " + Write("May\nJune\nJuly", 80, 195, 10) + Write("120\n180\n150", 200, 195, 10) +
             "Q 80 50 170 90 re S " + drawing,
         "\nMay 120\nJune 180\nJuly 150"},
        {"a sheet with a text whose last line is short",
         "q 60 20 260 190 re W n Q 70 60 m 160 145 l 300 60 l h S " +
             Write("We wrote down all that we saw there in spring, day by day, and the whole summer,\nto the end", 80,
                   190, 6),
         "\nWe wrote down all that we saw there in spring, day by day, and the whole summer,\nto the end"},
        {"a name beside a logo",
         "q 60 40 300 60 re W n Q 70 45 m 90 95 l 110 45 l h f " + Write("Greenleaf", 120, 60, 18), "\nGreenleaf"},
        {"a name beside a logo that ends with a dot",
         "60 45 m 80 95 l 110 45 l 60 45 l 104 85 m 108 85 l 108 60 l S 107 66 4 4 re f " +
             Write("Greenleaf", 120, 60, 18),
         "\nGreenleaf"},
        {"lines that go on behind a seal",
         "200 60 m 200 87 222 110 250 110 c 278 110 300 87 300 60 c 300 33 278 10 250 10 c 222 10 200 33 200 60 c S "
         "40 78 140 .5 re f 320 78 140 .5 re f " +
             Write("Anna Brown", 82, 66, 10) + Write("Mayor", 95, 51, 10) + Write("TOWN\nHALL", 236, 67, 10) +
             Write("Certificate no. 17", 350, 66, 10) + Write("Valid until April", 354, 51, 10),
         "\nAnna Brown Certificate no. 17\nMayor Valid until April"},
        {"a headline on the ground of a poster",
         ".9 .8 .3 rg 60 20 300 190 re f .8 .1 .1 rg 80 15 m 150 140 l 220 15 l h f 240 15 m 290 100 l 340 15 l h f 0 "
         "g " +
             Write("Summer", 90, 155, 32),
         "\nSummer"},
        {"no ground, but a heading right above",
         "100 60 m 160 145 l 220 60 l h S " + Write("Roof", 152, 80, 7) + Write("The house", 130, 149), "\nThe house"},
        {"no ground, but a list right below",
         "100 60 m 160 145 l 220 60 l h S 90 44 3 3 re f 90 28 3 3 re f " + Write("One roof\nTwo walls", 100, 42, 10),
         "\n\u2022 One roof\n\u2022 Two walls"},
        {"no ground, but a caption right below",
         "100 60 m 160 145 l 220 60 l h S " + Write("Fig. 1: the roof", 130, 49, 8), "\nFig. 1: the roof"},
    };
    for (const auto& [name, drawn, texts] : cases) {
        SCOPED_TRACE(name);
        const VObj::CArray<VObj::CRect> pictures = FindPictures(drawn, {}, texts);
        ASSERT_EQ(pictures.size(), 1u);
        EXPECT_GT(pictures.front().top, 145);
    }
}

TEST_F(DrawingsOnDigitalPages, LeaveOutTextsBetweenAPhotoAndACurveThatTouchesIt) {
    const VObj::CString text =
        "When the summer came to an end, a stranger with wheels\nknocked at the door of the tower, and nobody in the "
        "house\nknew how to open it before he had gone on to the square.";
    const VObj::CArray<VObj::CRect> pictures = FindPictures(
        "q 50 0 0 275 5 20 cm /I Do Q 55 30 m 120 50 l 200 25 l S " + Write(text, 60, 190), {}, "\n" + text);
    ASSERT_EQ(pictures.size(), 1u);
    EXPECT_NEAR(pictures.front().right, 55, 3);
}

TEST_F(DrawingsOnDigitalPages, HaveTheTitlesOfTheirScales) {
    const VObj::CString caption = "Figure 1: how long the string is and its time";
    const VObj::CArray<VObj::CRect> pictures = FindPictures(
        "100 100 160 60 re S 100 120 m 260 120 l 100 140 m 260 140 l S 100 96 m 180 130 l 260 110 l S 60 126 m 66 130 "
        "l 60 134 l S " +
            Write("30\n20\n10\n00", 86, 136, 8) + Write("10", 116, 88, 8) + Write("20", 176, 88, 8) +
            Write("30", 236, 88, 8) + Write("Length", 168, 72, 8) + Write(caption, 112, 56, 11),
        {}, "\n" + caption);
    ASSERT_EQ(pictures.size(), 1u);
    EXPECT_NEAR(pictures.front().left, 60, 3);
    EXPECT_NEAR(pictures.front().bottom, 230, 3);
}

TEST_F(DrawingsOnDigitalPages, LeaveTheTextsOnGroundsAlone) {
    const VObj::CString icon = ".8 .8 1 rg 60 150 360 24 re f .2 .4 .7 rg 64 152 m 74 172 l 84 152 l h f 0 g ";
    const auto icons =
        FindPictures(icon + Write("Tip", 90, 158) + Write("Press the key to draw a square, and let", 90, 142) +
                         Write("it go when you are done with that.", 90, 126),
                     {}, "\nTip\nPress the key to draw a square, and let\nit go when you are done with that.");
    ASSERT_EQ(icons.size(), 1u);
    EXPECT_NEAR(icons.front().right, 84, 2);

    VObj::CString gradient;
    for (int i = 0; i < 30; ++i) {
        gradient += "." + std::to_string(99 - i) + " 1 .9 rg 60 40 " + std::to_string(360 - 12 * i) + " 90 re f ";
    }
    EXPECT_EQ(FindPictures(gradient + "0 g " + Write("Cars and boats", 200, 110), {}, "\nCars and boats").size(), 0u);
}

TEST_F(DrawingsOnDigitalPages, StandApartFromTablesAndOtherPictures) {
    const VObj::CString drawing = " m 160 140 l 220 100 l S ";
    const VObj::CString table =
        "60 92 m 360 92 l 60 72 m 360 72 l 60 52 m 360 52 l 60 92 m 60 52 l 200 92 m 200 52 l 360 92 m 360 52 l S " +
        Write("Part", 70, 78) + Write("Number of pieces", 210, 78) + Write("Board", 70, 58) + Write("Four", 210, 58);
    Read({.content = Write(Story, 60, 280) + "100 100" + drawing + table, .entries = Page});
    const auto count = [&](EBlockKind kind) {
        return std::ranges::count(layout->root->children, kind, [](const auto& block) { return block->GetKind(); });
    };
    EXPECT_EQ(count(EBlockKind::RasterPicture), 1);
    EXPECT_EQ(count(EBlockKind::Table), 1);

    const VObj::CString arrowInTable =  // with thick lines between its rows
        "60 100 300 4 re f 60 70 300 4 re f 60 40 300 4 re f 60 104 m 60 40 l 200 104 m 200 40 l 360 104 m 360 40 l "
        "S " +
        Write("Part", 70, 82) + Write("Number", 210, 82) + Write("Board", 70, 52) + Write("Four", 210, 52) +
        "300 78 m 330 96 l S ";
    Read({.content = Write(Story, 60, 280) + arrowInTable, .entries = Page});
    EXPECT_EQ(count(EBlockKind::Table), 1);

    const VObj::CString signs = "100 100 m 120 140 l 140 100 l h S 100 52 m 120 92 l 140 52 l h S ";
    EXPECT_EQ(FindPictures(signs).size(), 2u);

    const VObj::CString charts =
        "100 60 10 40 re 114 60 10 50 re 128 60 10 30 re f 165 60 10 20 re 179 60 10 60 re 193 60 10 30 re f ";
    EXPECT_EQ(FindPictures(charts).size(), 2u);

    const VObj::CString withNames =
        "60 60 m 100 140 l 140 60 l h f 150 100 6 6 re f 220 60 m 260 140 l 300 60 l h f " + Write("Wind", 160, 100, 8);
    EXPECT_EQ(FindPictures(withNames).size(), 2u);

    const VObj::CString onGrounds =
        "q 60 120 300 90 re W n 60 120 m 200 210 l 360 120 l S Q q 60 40 130 60 re W n 60 40 m 90 100 l 120 40 l h f "
        "140 80 6 6 re f 140 60 6 6 re f " +
        Write("Wind", 150, 80, 8) + Write("Rain", 150, 60, 8) + "Q ";
    EXPECT_EQ(FindPictures(onGrounds).size(), 2u);

    const VObj::CString frames =
        "60 60 120 120 re 194 60 120 120 re S 80 80 m 120 160 l 160 80 l S 214 80 m 254 160 l 294 80 l S ";
    EXPECT_EQ(FindPictures(frames).size(), 2u);

    VObj::CString framedCharts;
    for (const int y : {30, 105}) {
        const auto to = [y](int more) { return std::to_string(y + more); };
        framedCharts += "250 " + to(0) + " 150 72 re S 280 " + to(20) + " m 320 " + to(60) + " l 390 " + to(30) +
                        " l S " + Write("20", 262, y + 50, 8) + Write("10", 262, y + 25, 8) +
                        Write("May", 280, y + 6, 8) + Write("June", 330, y + 6, 8) + Write("July", 370, y + 6, 8) +
                        Write("Tea", 228, y + 40, 10);
    }
    const auto besideNames = FindPictures(framedCharts, {}, "\nTea\nTea");
    ASSERT_EQ(besideNames.size(), 2u);
    EXPECT_NEAR(besideNames.front().left, 250, 2);

    const VObj::CString ringOverText = "4 w 200 190 m 320 190 l 310 292 l 210 292 l h S ";
    const auto besideRing = FindPictures(ringOverText + "332 220 m 347 250 l 362 220 l h f ");
    ASSERT_EQ(besideRing.size(), 1u);
    EXPECT_GT(besideRing.front().left, 325);
}

TEST_F(DrawingsOnDigitalPages, HaveAllOfTheirFrames) {
    const VObj::CString framesThatTouch =
        "60 180 m 300 180 l 60 60 m 300 60 l 60 180 m 60 60 l 180 180 m 180 60 l 300 180 m 300 60 l S 90 90 m 160 150 "
        "l S 210 90 m 280 150 l S " +
        Write("20", 64, 130, 8) + Write("20", 184, 130, 8) + Write("Ships", 110, 166, 8) + Write("Boats", 230, 166, 8);
    const VObj::CString frameAroundBox =
        "60 10 340 170 re S 220 26 170 149 re S 230 94 m 236 97 l S 320 106 m 326 109 l S 220 134 m 342 134 l 216 28 m "
        "390 28 l 300 163 m 300 159 l 235 159 m 235 26 l S " +
        Write("1", 220, 125) + Write("2", 302, 50);
    VObj::CString uprightLabels = "60 10 340 170 re S 100 66 m 100 174 l 119 76 m 119 116 l 96 105 m 142 105 l S ";
    const std::tuple<int, int, const char*> names[] = {{145, 38, "of"},  {168, 26, "Neighbours"}, {188, 34, "Wind"},
                                                       {208, 36, "Sea"}, {230, 38, "A"},          {293, 34, "Harbour"}};
    for (const auto& [x, y, name] : names) {
        uprightLabels +=
            "BT /F 6 Tf 0 1 -1 0 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + name + ") Tj ET ";
    }
    const VObj::CString lineAlongPage =
        "50 10 m 50 290 l S 60 12 m 66 20 l S 70 12 m 76 20 l S 26 10 24 24 re f .9 g 70 74 330 106 re f 0 g 110 90 m "
        "330 160 l S " +
        Write("A", 75, 160);
    const std::pair<VObj::CString, VObj::CArray<VObj::CRect>> cases[] = {
        {framesThatTouch, {{60, 120, 180, 240}, {180, 120, 300, 240}}},
        {frameAroundBox, {{60, 120, 400, 290}}},
        {uprightLabels, {{60, 120, 400, 290}}},
        {lineAlongPage, {{70, 120, 400, 226}, {26, 266, 76, 290}}}};
    for (const auto& [drawn, frames] : cases) {
        SCOPED_TRACE(drawn);
        const VObj::CArray<VObj::CRect> pictures = FindPictures(drawn);
        ASSERT_EQ(pictures.size(), frames.size());
        for (std::size_t i = 0; i < frames.size(); ++i) {
            EXPECT_NEAR(pictures[i].left, frames[i].left, 2);
            EXPECT_NEAR(pictures[i].top, frames[i].top, 2);
            EXPECT_NEAR(pictures[i].right, frames[i].right, 2);
            EXPECT_NEAR(pictures[i].bottom, frames[i].bottom, 2);
        }
    }
}

TEST_F(DrawingsOnDigitalPages, MayBeLogosOfLines) {
    const VObj::CString frame = "2 w 60 150 32 32 re S ";
    const auto pictures = FindPictures(frame + "76 150 m 76 182 l 60 166 m 92 166 l S");
    ASSERT_EQ(pictures.size(), 1u);
    EXPECT_TRUE(pictures.front().IncludesRect({61, 119, 91, 149}));
    EXPECT_TRUE(FindPictures(frame).empty());  // a box to tick
    const VObj::CString panes = "1 g 65 155 9 9 re f 78 155 9 9 re f 65 168 9 9 re f 78 168 9 9 re f 0 g ";
    EXPECT_EQ(FindPictures(".2 .5 .3 rg 60 150 32 32 re f " + panes).size(), 1u);
}

TEST_F(DrawingsOnDigitalPages, MayBeLogosOfBoxesAboveTheText) {
    const VObj::CString sign = ".2 .5 .3 rg 400 276 14 14 re f 416 276 14 14 re f 400 260 14 14 re f 0 g ";
    EXPECT_EQ(FindPictures(sign).size(), 1u);
    EXPECT_TRUE(FindPictures(".8 .9 1 rg 380 270 60 18 re f 0 g ").empty());  // a field to fill in
    const VObj::CString cells = ".8 .9 1 rg 380 270 20 18 re f 400 270 50 18 re f 0 g " + Write("May", 405, 275);
    Read({.content = cells + Write(Story, 60, 240), .entries = Page});
    for (const VObj::CPtr<IBlock>& block : layout->root->children) {
        EXPECT_NE(block->GetKind(), EBlockKind::RasterPicture);
    }
}

TEST_F(DrawingsOnDigitalPages, StandBesideNamesAndEachOther) {
    const VObj::CString wheel =
        "2 w 120 110 m 120 126.6 106.6 140 90 140 c 73.4 140 60 126.6 60 110 c 60 93.4 73.4 80 90 80 c 106.6 80 120 "
        "93.4 120 110 c S 98 110 m 120 110 l 60 110 m 82 110 l 84 104 12 12 re S ";
    const auto logo = FindPictures(wheel + Write("Wheels of Hexham", 134, 104, 16), {}, "\nWheels of Hexham");
    ASSERT_EQ(logo.size(), 1u);
    EXPECT_LT(logo.front().right, 130);
    VObj::CString boards;
    for (int i = 0; i < 50; i += 2) {
        const int x = i % 5 * 12;
        const int y = i / 5 % 5 * 12 + 50;
        boards += std::to_string(x + (i < 25 ? 60 : 300)) + " " + std::to_string(y) + " 12 12 re f ";
    }
    EXPECT_EQ(FindPictures(boards).size(), 2u);
}

TEST_F(DrawingsOnDigitalPages, AreNotWhatBelongsToTexts) {
    for (const VObj::CString drawn : {
             "60 190 m 400 190 l S 60 277 100 1 re f",                       // a rule, and underlined words
             "4 4 472 292 re S",                                             // a frame around the page
             ".2 .6 .9 rg 0 0 m 0 30 l 160 40 320 20 480 30 c 480 0 l h f",  // a wave along its foot
             "50 220 m 54 220 l 400 220 m 404 220 l 50 220 m 50 224 l 404 220 m 404 224 l 50 296 m 54 296 l 400 296 m "
             "404 296 l 50 296 m 50 292 l 404 296 m 404 292 l 54 220 m 400 220 l 54 296 m 400 296 l S",  // one in parts
             "",                                                                                         // nothing
         }) {
        SCOPED_TRACE(drawn);
        EXPECT_TRUE(FindPictures(drawn).empty());
    }
    // Grounds with round corners, and a circle behind the lines.
    for (const VObj::CString ground :
         {"1 .95 .8 rg 50 225 m 50 294 l 50 296 52 298 54 298 c 400 298 l 402 298 404 296 404 "
          "294 c 404 225 l f 0 g ",
          ".9 1 .9 rg 200 150 m 200 340 340 340 340 150 c f 0 g "}) {
        SCOPED_TRACE(ground);
        EXPECT_EQ(Read({.content = ground + Write(Story, 60, 280), .entries = Page}), Story);
        EXPECT_EQ(layout->root->children.size(), 1u);
    }
    const VObj::CString cells =
        ".8 .9 1 rg 60 100 60 20 re f 120 100 60 20 re f 180 100 60 20 re f 240 100 60 20 re f ";
    EXPECT_TRUE(FindPictures(cells + "0 g " + Write("Monday", 65, 106), {}, "\nMonday").empty());
    const VObj::CString band = "q 480 0 0 45 0 250 cm /I Do Q " + Write("The village clock", 60, 264, 24);
    EXPECT_EQ(Read({.content = band + Write(Story, 60, 220), .entries = Page, .pictureData = "\x90"}),
              "The village clock\n" + Story);
}

TEST_F(DrawingsOnDigitalPages, LeaveOutTextsOfColumnsAndDashedFrames) {
    // A photo, a few words and bars that tell how well somebody knows a language.
    const VObj::CString column =
        ".2 .3 .4 rg 340 0 140 300 re f q 90 0 0 90 365 195 cm /I Do Q .9 .6 .3 rg "
        "360 120 100 4 re f 360 90 70 4 re f 360 60 30 4 re f 1 g ";
    Read({.content = Write(Story, 40, 280, 10) + column + Write("German", 360, 128, 10) +
                     Write("Spanish", 360, 98, 10) + Write("Welsh", 360, 68, 10),
          .entries = Page,
          .pictureData = "\xF6"});
    for (const VObj::CPtr<IBlock>& block : layout->root->children) {
        if (block->GetKind() == EBlockKind::RasterPicture) {
            EXPECT_LT(block->region->GetBoundingRect().bottom, 120 * 300 / 72);
        }
    }
    VObj::CString frame =
        "2.25 w 60 134 m 60 138 62 140 66 140 c S 404 140 m 408 140 410 138 410 134 c S "
        "60 36 m 60 32 62 30 66 30 c S 404 30 m 408 30 410 32 410 36 c S ";
    for (int x = 70; x < 400; x += 8) {
        frame += std::to_string(x) + " 140 m " + std::to_string(x + 5) + " 140 l S ";
        frame += std::to_string(x) + " 30 m " + std::to_string(x + 5) + " 30 l S ";
    }
    for (int y = 40; y < 128; y += 8) {
        frame += "60 " + std::to_string(y) + " m 60 " + std::to_string(y + 5) + " l S ";
        frame += "410 " + std::to_string(y) + " m 410 " + std::to_string(y + 5) + " l S ";
    }
    EXPECT_TRUE(FindPictures("q 50 20 370 130 re W n " + frame + "Q " + Write("Yes, I shall come", 80, 100), {},
                             "\nYes, I shall come")
                    .empty());
}

TEST_F(DrawingsOnDigitalPages, AreNotTheEmptyCellsOfTables) {
    // The head says "S" in one column, and every second row below it has a ground.
    VObj::CString content = Write("S", 175, 188, 10);
    for (int row = 0; row < 5; ++row) {
        for (int column = 0; column < 5; ++column) {
            const VObj::CString place = std::to_string(60 + 70 * column) + " " + std::to_string(180 - 20 * row);
            content =
                (row % 2 == 0 ? ".8 .9 1 rg " + place + " 70 20 re f 0 g " : "") + content +
                (row > 0 ? Write("07" + std::to_string(10 * row + column), 70 + 70 * column, 186 - 20 * row, 10) : "");
        }
    }
    const VObj::CString text = Read({.content = Write(Story, 60, 280) + content, .entries = Page});
    EXPECT_NE(text.find("\nS\n"), VObj::CString::npos);
    for (const VObj::CPtr<IBlock>& block : layout->root->children) {
        EXPECT_NE(block->GetKind(), EBlockKind::RasterPicture);
    }
}

TEST_F(DrawingsOnDigitalPages, AreNotTheCellsOfTablesWhoseLastSideIsDrawnByClosingThem) {
    // Some cells of the last row have an edge of their own.
    VObj::CString content =
        "60 140 m 410 140 l 60 120 m 410 120 l 60 100 m 410 100 l 60 80 m 410 80 l 60 60 m 130 60 "
        "l 340 60 m 410 60 l 60 60 m 60 140 l 410 60 m 410 140 l ";
    for (const VObj::CString x : {"130", "200", "270", "340"}) {
        content += x + " 80 m " + x + " 140 l ";
    }
    content +=
        "S 130 80 m 130 60 l 200 60 l 200 80 l s 200 80 m 200 60 l 270 60 l 270 80 l s "
        "270 80 m 270 60 l 340 60 l 340 80 l s ";
    for (int cell = 0; cell < 20; ++cell) {
        if (cell != 1 && cell != 3) {
            content += Write(std::to_string(cell + 10), 90 + 70 * (cell % 5), 66 + 20 * (cell / 5), 10);
        }
    }
    Read({.content = Write(Story, 60, 280) + content, .entries = Page});
    const auto table = VObj::As<ITableBlock>(layout->root->children.back());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 20u);
    for (const CTableCell& cell : table->GetCells()) {
        EXPECT_EQ(cell.content->GetKind(), EBlockKind::Text);
    }
}

TEST_F(DrawingsOnDigitalPages, AreNotTheFieldsOfForms) {
    // It seems to lie deeper than the page.
    EXPECT_TRUE(FindPictures("0 g 60 60 m 60 80 l 260 80 l 259 79 l 61 79 l 61 61 l h f .5 g 260 80 m 260 60 l 60 60 l "
                             "61 61 l 259 61 l 259 79 l h f 0 g " +
                                 Write("Ada Brown", 64, 66, 10),
                             {}, "\nAda Brown")
                    .empty());
    // Lines that end anywhere.
    VObj::CString form = "60 20 m 60 180 l S ";
    for (int row = 0; row < 8; ++row) {
        const int y = 30 + 18 * row;
        form += "60 " + std::to_string(y - 3) + " m " + std::to_string(200 + 20 * row) + " " + std::to_string(y - 3) +
                " l S " + Write("name of the child", 64, y, 8) + Write("day and place of birth", 260, y, 8);
    }
    const VObj::CString text = Read({.content = Write(Story, 60, 280) + form, .entries = Page});
    EXPECT_NE(text.find("name of the child"), VObj::CString::npos);
    EXPECT_NE(text.find("day and place of birth"), VObj::CString::npos);
}

TEST_F(DrawingsOnDigitalPages, AreNotLinesOfFineDots) {
    VObj::CString form;
    for (const int y : {200, 170, 140}) {
        for (int i = 0; i < 700; ++i) {
            form += std::to_string(60 + 0.4 * i) + " " + std::to_string(y) + " .1 1.1 re ";
        }
        form += "f " + Write("Name:", 60, y + 8, 10);
    }
    Read({.content = Write(Story, 60, 280) + form, .entries = Page});
    const auto count = [&](EBlockKind kind) {
        return std::ranges::count(layout->root->children, kind, [](const auto& block) { return block->GetKind(); });
    };
    EXPECT_EQ(count(EBlockKind::RasterPicture), 0);
    EXPECT_EQ(count(EBlockKind::Separator), 3);
}

TEST_F(DrawingsOnDigitalPages, AreNotTablesWithLowRows) {
    // Each cell has edges of its own. Those of every second row are as short as the marks of a scale.
    VObj::CString cells = ".5 w ";
    int y = 60;
    for (int row = 0; row < 6; ++row) {
        const int next = y + (row % 2 == 0 ? 10 : 20);
        for (int column = 0; column < 4; ++column) {
            const int x = 60 + 80 * column;
            cells += std::to_string(x) + " " + std::to_string(y) + " m " + std::to_string(x) + " " +
                     std::to_string(next) + " l " + std::to_string(x) + " " + std::to_string(y) + " m " +
                     std::to_string(x + 80) + " " + std::to_string(y) + " l S " +
                     Write(std::to_string(10 * row + column + 10), x + 30, y + 2, 8);
        }
        cells += "380 " + std::to_string(y) + " m 380 " + std::to_string(next) + " l S ";
        y = next;
    }
    cells += "60 150 m 380 150 l S ";
    Read({.content = Write(Story, 60, 280) + cells, .entries = Page});
    const auto table = VObj::As<ITableBlock>(layout->root->children.back());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 24u);
}

TEST_F(DrawingsOnDigitalPages, AreNotTablesWithRoundCorners) {
    VObj::CString content =
        "60 66 m 60 62 62 60 66 60 c 374 60 l 378 60 380 62 380 66 c 380 134 l S 380 134 m 380 138 378 140 374 140 c "
        "66 140 l 62 140 60 138 60 134 c 60 66 l S 60 80 m 380 80 l 60 100 m 380 100 l 60 120 m 380 120 l S ";
    VObj::CString text;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            const VObj::CString cell = std::to_string(10 * row + column + 10);
            content += Write(cell, 80 + 80 * column, 126 - 20 * row, 8);
            text += cell + " ";
        }
    }
    VObj::CString read = Read({.content = Write(Story, 60, 280) + content, .entries = Page});
    std::ranges::replace(read, '\n', ' ');
    EXPECT_NE((read + " ").find(text), VObj::CString::npos);
}

TEST_F(DrawingsOnDigitalPages, AreNotCellsWithNumbers) {
    // Below a head over two columns cells are shorter than that, as the bars of a chart are.
    VObj::CString content = ".8 .9 1 rg 200 130 162 14 re f 0 g " + Write("Pupils", 260, 134, 8);
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 2; ++column) {
            const VObj::CString place = std::to_string(200 + 82 * column) + " " + std::to_string(114 - 16 * row);
            content = ".8 .9 1 rg " + place + " 80 14 re f 0 g " + content +
                      Write(std::to_string(17 * row + column + 12), 230 + 82 * column, 118 - 16 * row, 8);
        }
    }
    Read({.content = Write(Story, 60, 280) + content, .entries = Page});
    for (const VObj::CPtr<IBlock>& block : layout->root->children) {
        EXPECT_NE(block->GetKind(), EBlockKind::RasterPicture);
    }
}

TEST_F(DrawingsOnDigitalPages, HaveTextsThatGoRoundThem) {
    EXPECT_EQ(Read({.content = "q 150 0 0 90 60 190 cm /I Do Q " + Write(Story, 225, 270) +
                               Write("All this is long ago.\nYours, Ada", 60, 172),
                    .entries = Page,
                    .pictureData = "\x60"}),
              Story + "\nAll this is long ago.\nYours, Ada");
    // Some lines begin in an empty corner of its frame.
    EXPECT_EQ(Read({.content = "q 150 0 0 90 60 190 cm /I Do Q " + Write(Story, 185, 265),
                    .entries = Page,
                    .pictureData = "\xC0"}),
              Story);
}

TEST_F(DrawingsOnDigitalPages, StandInTheCellsOfTables) {
    Read(
        {.content = Write(Story, 60, 280) +
                    "q .5 w 60 40 m 360 40 l 60 110 m 360 110 l 60 180 m 360 180 l 60 40 m 60 180 l 160 40 m 160 180 l "
                    "360 40 m 360 180 l S Q q 80 0 0 50 70 50 cm /I Do Q 80 125 m 110 170 l 140 125 l h S " +
                    Write("Roof", 102, 130, 8) + Write("Honey from the mill", 170, 140) + Write("Wooden toys", 170, 70),
         .entries = Page,
         .pictureData = "\x60"});
    const auto table = VObj::As<ITableBlock>(layout->root->children.back());
    ASSERT_TRUE(table);
    ASSERT_EQ(table->GetCells().size(), 4u);
    EXPECT_EQ(table->GetCells()[0].content->GetKind(), EBlockKind::RasterPicture);
    EXPECT_EQ(table->GetCells()[1].content->GetKind(), EBlockKind::Text);
}

TEST_F(DrawingsOnDigitalPages, StandInTheCellsOfTheirTexts) {
    const VObj::CString sign = VObj::ToUtf8(VObj::CUnicodeString(1, TextLayout::SmallPicture));
    EXPECT_EQ(
        Read({.content =
                  Write(Story, 60, 280) +
                  "q .5 w 60 40 m 360 40 l 60 110 m 360 110 l 60 180 m 360 180 l 60 40 m 60 180 l 160 40 m 160 180 l "
                  "360 40 m 360 180 l S Q q 80 0 0 40 70 134 cm /I Do Q 230 46 m 260 88 l 290 46 l h S " +
                  Write("Roof", 252, 52, 8) + Write("Honey", 70, 118) + Write("from the mill", 170, 140) +
                  Write("House", 70, 70) + Write("to be built", 170, 95),
              .entries = Page,
              .pictureData = "\x60"}),
        Story + "\n" + sign + "\nHoney\nfrom the mill\nHouse\nto be built\n" + sign);
}

/// A story in a font that says this of its letters.
class PagesWithLetterMaps : public DigitalPages {
protected:
    VObj::CString ReadWithMap(const std::string& letters, const VObj::CString& content = Write(Story, 60, 260)) {
        const std::string map = "1 begincodespacerange <00> <ff> endcodespacerange " + letters;
        return Read(
            {.content = content, .entries = Page, .font = "/Subtype /Type1 /BaseFont /Helvetica /ToUnicode 4 0 R"},
            {"null", "<< /Length " + std::to_string(map.size()) + " >>\nstream\n" + map + "\nendstream"});
    }
};

TEST_F(PagesWithLetterMaps, DontBelieveExchangedLetters) {
    // Each small letter claims to be the next one.
    const std::string map = "2 beginbfrange <20> <60> <0020> <61> <7a> <0062> endbfrange";
    EXPECT_EQ(ReadWithMap(map), Story);
    params.recognizer.flags = {TRecognizerFlag::UseOnlyPdfText};
    EXPECT_THAT(ReadWithMap(map), testing::StartsWith("Tif pme dmpdl"));
    params.extractions.objects.xInfoMode = Kavari::TObjectsExtractionXInfoMode::OnlyRasterInfo;
    EXPECT_EQ(ReadWithMap(map), Story);
}

TEST_F(PagesWithLetterMaps, HaveNoControlCharactersAndUsualBullets) {
    // The only "v" claims to be the one that commands of terminals begin with.
    VObj::CString expected = Story;
    expected.replace(expected.find('v'), 1, "\uFFFD");
    EXPECT_EQ(ReadWithMap("3 beginbfrange <20> <75> <0020> <76> <76> <001b> <77> <7a> <0077> endbfrange"), expected);
    // Or a bullet in a font of signs.
    expected.replace(expected.find("\uFFFD"), 3, "\u2022");
    EXPECT_EQ(ReadWithMap("3 beginbfrange <20> <75> <0020> <76> <76> <f0b7> <77> <7a> <0077> endbfrange"), expected);
}

TEST_F(PagesWithLetterMaps, HaveBulletsOfFontsThatDontTellTheirLetters) {
    for (const VObj::CString code : {"0088", "D800DCB0", "DA00DCB0"}) {
        EXPECT_EQ(ReadWithMap("2 beginbfrange <20> <79> <0020> <7a> <7a> <" + code + "> endbfrange",
                              Write(Story, 60, 280) + Write("z", 60, 160, 9) + Write("bread and cheese", 85, 160) +
                                  Write("z", 60, 142, 9) + Write("some apples", 85, 142)),
                  Story + "\n\u2022 bread and cheese\n\u2022 some apples");
    }
    // One may be alone, if its script is none of the page's.
    EXPECT_EQ(ReadWithMap("2 beginbfrange <20> <79> <0020> <7a> <7a> <ff72> endbfrange",
                          Write(Story, 60, 280) + Write("z", 60, 160, 9) + Write("bread and cheese", 85, 160)),
              Story + "\n\u2022 bread and cheese");
}

TEST_F(PagesWithLetterMaps, HaveAllLettersThatTheNamesOfGlyphsTell) {
    // The map has only the last letter of ligatures, and no minus. Where it tells more than a name, it is right.
    const std::string map =
        "1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <04> <00660074> endbfchar "
        "3 beginbfrange <01> <01> <0068> <02> <02> <0069> <20> <7a> <0020> endbfrange";
    const std::string font =
        "/Subtype /Type1 /BaseFont /ABCDEF+Helvetica /ToUnicode 4 0 R /Encoding << /BaseEncoding /WinAnsiEncoding "
        "/Differences [1 /T_h /f_i /C0 /f_t] >>";
    EXPECT_EQ(Read({.content = Write(Story + "\n\001e of\002ce is o\004en at \0037 degrees", 60, 260),
                    .entries = Page,
                    .font = font},
                   {"null", "<< /Length " + std::to_string(map.size()) + " >>\nstream\n" + map + "\nendstream"}),
              Story + "\nThe office is often at \u22127 degrees");
}

TEST_F(PagesWithLetterMaps, HaveLigaturesThatOnlyTheirWidthTells) {
    // "F" and "H" claim to be an "i" and an "h", but are twice as wide. So are small capitals, which other letters
    // have.
    const std::string map =
        "1 begincodespacerange <0000> <ffff> endcodespacerange 1 beginbfrange <0020> <007a> <0020> endbfrange "
        "2 beginbfchar <0046> <0069> <0048> <0068> endbfchar";
    const std::string capitals = " 3 beginbfchar <0041> <0061> <0043> <0063> <0044> <0064> endbfchar";
    std::string codes;
    for (const char letter : std::string("He Frst house in this village")) {
        constexpr std::string_view digits = "0123456789abcdef";
        codes +=
            {'0', '0', digits[static_cast<std::size_t>(letter / 16)], digits[static_cast<std::size_t>(letter % 16)]};
    }
    params.recognizer.flags = {TRecognizerFlag::AlwaysTrustPdfText};
    for (const auto& [letters, text] : {std::pair(map, "The first house in this village"),
                                        std::pair(map + capitals, "he irst house in this village")}) {
        EXPECT_EQ(
            Read({.content = "BT /F 12 Tf 60 260 Td <" + codes + "> Tj ET",
                  .entries = Page,
                  .font = "/Subtype /Type0 /Encoding /Identity-H /BaseFont /Helvetica /ToUnicode 4 0 R "
                          "/DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Helvetica /DW 500 "
                          "/W [70 [500] 72 [1000] 104 [500 230]] "
                          "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) >> >>]"},
                 {"null", "<< /Length " + std::to_string(letters.size()) + " >>\nstream\n" + letters + "\nendstream"}),
            text);
    }
}

TEST_F(PagesWithLetterMaps, HaveBlanksAndHyphensThatClaimToBeTheirNumbers) {
    const std::string text = "Old-fashioned clocks of this village had stopped long before";
    std::string signs;
    std::string widths;
    std::string map = "1 begincodespacerange <00> <ff> endcodespacerange ";
    std::string codes;
    const auto toHex = [](std::size_t number) {
        constexpr std::string_view digits = "0123456789abcdef";
        return std::string{digits[number / 16], digits[number % 16]};
    };
    for (const char letter : text) {
        const std::size_t place = std::min(signs.find(letter), signs.size());
        const std::string code = toHex(33 + place);
        codes += code;
        if (place == signs.size()) {
            const bool isUnknown = letter == ' ' || letter == '-';
            signs += letter;
            widths += letter == ' ' ? "226 " : letter == '-' ? "306 " : "500 ";
            map += "1 beginbfchar <" + code + "> <00" + (isUnknown ? code : toHex(static_cast<std::size_t>(letter))) +
                   "> endbfchar ";
        }
    }
    params.recognizer.flags = {TRecognizerFlag::AlwaysTrustPdfText};
    const auto read = [&](const std::string& shown, const std::string& letters) {
        return Read(
            {.content = "BT /F 12 Tf 30 260 Td " + shown + " Tj ET",
             .entries = Page,
             .font = "/Subtype /TrueType /BaseFont /Helvetica /ToUnicode 4 0 R /FirstChar 33 /Widths [" + widths + "]"},
            {"null", "<< /Length " + std::to_string(letters.size()) + " >>\nstream\n" + letters + "\nendstream"});
    };
    EXPECT_EQ(read("<" + codes + ">", map), text);
    // Usual codes stand for themselves.
    widths.clear();
    for (char letter = '!'; letter <= 'z'; ++letter) {
        widths += letter == 'l' ? "226 " : "500 ";
    }
    EXPECT_EQ(read("(village)",
                   "1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfrange <21> <7a> <0021> "
                   "endbfrange"),
              "village");
}

TEST_F(DigitalPages, HaveTheSignsOfJournalsWhoseNamesAreNumbers) {
    EXPECT_EQ(Read({.content = Write(Story + "\nA bell\0014\002m wide\003high", 60, 260),
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /Helvetica /Encoding << /BaseEncoding /WinAnsiEncoding "
                            "/Differences [1 /H11349 /H9262 /H20841] >>"}),
              Story + "\nA bell\u22644\u03BCm wide|high");
}

TEST_F(PagesWithLetterMaps, HaveTheSignsOfTexWhoseNamesOnlyTheirFontsTell) {
    // "Q", "Z" and "X" are their codes. The last one strikes out what follows it.
    VObj::CString names =
        "%!\n/Encoding 256 array\ndup 61 /equal put\ndup 81 /angbracketleft put\ndup 90 /angbracketright put\n"
        "dup 88 /negationslash put\n";
    VObj::CString widths;
    for (char letter = 'A'; letter <= 'z'; ++letter) {
        const bool isLetter = letter < 'Q' || letter == 'T' || letter >= 'a';
        names += isLetter ? "dup " + std::to_string(letter) + " /" + letter + " put\n" : "";
        widths += "500 ";
    }
    const VObj::CString compact =
        "01000401000101010246000101010D1C004E0F1C0055101C005A11000301010F1E2B616E67627261636B65746C656674616E"
        "67627261636B657472696768746E65676174696F6E736C6173680000000187018801890003515A580004";
    const VObj::CString ink = "60 258 50 .5 re f";  // there is no font that draws them
    params.recognizer.flags = {TRecognizerFlag::AlwaysTrustPdfText};
    for (const auto& [kind, program] :
         {std::pair("/FontFile", names + "readonly def"), std::pair("/FontFile3", compact + ">")}) {
        const VObj::CString entries =
            kind == VObj::CString("/FontFile") ? "" : "/Subtype /Type1C /Filter /ASCIIHexDecode";
        SCOPED_TRACE(kind);
        EXPECT_EQ(
            Read({.content = Write("QaZX=b", 60, 260) + ink,
                  .entries = Page,
                  .font = "/Subtype /Type1 /BaseFont /Signs /FirstChar 61 /Widths [500 0 0 0 " + widths +
                          "] /FontDescriptor << /Type /FontDescriptor /Flags 4 " + VObj::CString(kind) + " 4 0 R >>"},
                 {"null", "<< /Length " + std::to_string(program.size()) + " " + entries + " >>\nstream\n" + program +
                              "\nendstream"}),
            "\u27E8a\u27E9\u2260b");
    }
}

TEST_F(DigitalPages, HavePicturesOfIconsThatAreLettersToReaders) {
    // "Q", "X" and "Z" are their codes. Their font here doesn't draw them.
    const VObj::CString ink = "60 100 6 6 re f";
    VObj::CString widths;
    for (char letter = ' '; letter <= 'z'; ++letter) {
        widths += "500 ";
    }
    for (const auto& [letters, text] :
         {std::pair("Q 03131 465488", "\uFFFC 03131 465488"),
          std::pair("QXQZ 03131 465488", "QXQZ 03131 465488")}) {  // a script whose letters have names of their own
        EXPECT_EQ(Read({.content = Write(Story, 60, 260) + Write(letters, 60, 100) + ink,
                        .entries = Page,
                        .font = "/Subtype /Type1 /BaseFont /Helvetica /FirstChar 32 /Widths [" + widths +
                                "] /Encoding << /BaseEncoding /WinAnsiEncoding /Differences [81 /Telefon 88 /facebook "
                                "90 /home] >>"}),
                  Story + "\n" + text);
    }
}

TEST_F(DigitalPages, HavePicturesOfSignsThatNobodyCanDecode) {
    const std::string map =
        "1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <51> <0001> endbfchar";  // "Q"
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + Write("Q 03131 465488", 60, 100),
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /Helvetica /ToUnicode 4 0 R"},
                   {"null", "<< /Length " + std::to_string(map.size()) + " >>\nstream\n" + map + "\nendstream"}),
              Story + "\n\uFFFC 03131 465488");
}

TEST_F(DigitalPages, HaveTheSignOfACopyrightThatIsALetterInACircle) {
    const VObj::CString circle = "BT /F 18 Tf 56.5 158 Td (\001) Tj ET ";
    std::string widths = "700";
    for (char letter = 2; letter < 127; ++letter) {
        widths += " 500";
    }
    const VObj::CString note = Write("lI1O0-S5B8", 60, 60);  // which nobody could read without the file
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + Write("c", 60, 160, 9) + circle + Write("2009", 76, 160, 9),
                    .entries = PageWithNote,
                    .font = "/Subtype /Type1 /BaseFont /Helvetica /FirstChar 1 /LastChar 126 /Widths [" + widths +
                            "] /Encoding << /BaseEncoding /WinAnsiEncoding /Differences [1 /circlecopyrt] >>"},
                   {MakeNote(note)}),
              Story + "\n\u00A9 2009\nlI1O0-S5B8");
}

TEST_F(PagesWithLetterMaps, HaveWholeWordsWhereHyphensAreSoftAndHaveNoWidth) {
    VObj::CString widths;
    for (int code = 32; code < 256; ++code) {
        widths += code == 0xAD ? "0 " : "500 ";
    }
    const std::string map = "1 beginbfrange <20> <7e> <0020> endbfrange 1 beginbfchar <AD> <00AD> endbfchar";
    EXPECT_EQ(Read({.content = Write("The tower stands be\\255\nside the old village.", 60, 200),
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /Helvetica /ToUnicode 4 0 R /Encoding /WinAnsiEncoding "
                            "/FirstChar 32 /LastChar 255 /Widths [" +
                            widths + "]"},
                   {"null", "<< /Length " + std::to_string(map.size()) + " >>\nstream\n" + map + "\nendstream"}),
              "The tower stands be\u00AD\nside the old village.");
}

TEST_F(PagesWithLetterMaps, HaveTheCapitalsThatOneSees) {
    const std::string map =
        "2 beginbfrange <20> <53> <0020> <55> <7a> <0055> endbfrange 1 beginbfchar <54> <0074> "
        "endbfchar";
    EXPECT_EQ(Read({.content = Write(Story + "\nTABLE 2", 60, 260),
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /Helvetica /ToUnicode 4 0 R /Encoding /WinAnsiEncoding"},
                   {"null", "<< /Length " + std::to_string(map.size()) + " >>\nstream\n" + map + "\nendstream"}),
              Story + "\nTABLE 2");
}

TEST_F(PagesWithLetterMaps, HaveSignsThatTheirTextTells) {
    // The first one is before a unit, the second one shares its glyph with a letter.
    EXPECT_EQ(ReadWithMap("2 beginbfrange <20> <79> <0020> <7a> <7a> <0001> endbfrange 1 beginbfchar <51> <0007004F> "
                          "endbfchar",
                          Write(Story + "\nQnly 18 zg/kg were found", 60, 260)),
              Story + "\nOnly 18 \u00B5g/kg were found");
}

TEST_F(PagesWithLetterMaps, HaveDegreesThatAreRaisedRings) {
    EXPECT_EQ(ReadWithMap("2 beginbfrange <20> <79> <0020> <7a> <7a> <25e6> endbfrange",
                          Write(Story, 60, 260) +
                              "BT /F 12 Tf 60 190 Td (Bake it at 180) Tj /F 8 Tf 4 Ts (z) Tj 0 Ts /F 12 Tf ( for an "
                              "hour) Tj ET "),
              Story + "\nBake it at 180\u00B0 for an hour");
}

TEST_F(PagesWithLetterMaps, KeepTheMarksOfListsThatRunToTheLeft) {
    // One is drawn, the other one a small letter that is written first.
    EXPECT_EQ(ReadWithMap("2 beginbfrange <20> <60> <0020> <61> <7a> <05d0> endbfrange",
                          Write("abc dec", 200, 190) + "250 193 3.5 3.5 re f " + Write("-", 260, 175, 6) +
                              Write("bbc ded", 200, 172)),
              "\u2022 \u05D2\u05D4\u05D3 \u05D2\u05D1\u05D0\n- \u05D3\u05D4\u05D3 \u05D2\u05D1\u05D1");
}

TEST_F(DigitalPages, ShowFormulasThatNoTextCanShow) {
    // A simple one stays a text, and so does a line with a word that is underlined.
    const VObj::CString fraction = Write("y =", 170, 160) + Write("a + b", 197, 168) + "196 163.5 29 .6 re f " +
                                   Write("c", 209, 151) + Write("(17)", 300, 160);
    const VObj::CString others =
        Write("x=5", 170, 110) + Write("The village is proud of it.", 60, 60) + "83 58 30 .6 re f ";
    const auto picture =
        Open(Tests::MakePdf({{.content = Write(Story, 60, 260) + fraction + others, .entries = Page}}));
    for (const bool isScan : {false, true}) {
        SCOPED_TRACE(isScan ? "scan" : "file");
        EXPECT_EQ(Read(picture, isScan ? nullptr : GetSource(*picture)), Story + "\nx=5\nThe village is proud of it.");
        const auto formula = std::ranges::find(layout->root->children, EBlockKind::RasterPicture, &IBlock::GetKind);
        ASSERT_NE(formula, layout->root->children.end());
        const VObj::CRect place = (*formula)->region->GetBoundingRect();
        const int32_t resolution = picture->GetResolution();
        EXPECT_LT(place.left, 171 * resolution / 72);
        EXPECT_GT(place.right, 320 * resolution / 72);
        EXPECT_LT(place.top, (300 - 176) * resolution / 72);
        EXPECT_GT(place.bottom, (300 - 152) * resolution / 72);
    }
}

TEST_F(DigitalPages, KeepLinesWithFractionsInTextsThatAreSetIn) {
    const VObj::CString text = Write(
        "Whoever walks through the village is\ntold that     of all stone buildings\nwere built before the tower was "
        "made",
        90, 160);
    const VObj::CString fraction = Write("12", 162, 147, 7) + "162 145.5 12 .6 re f " + Write("17", 162, 139, 7);
    const auto picture = Open(Tests::MakePdf({{.content = Write(Story, 60, 260) + text + fraction,
                                               .entries = Page,
                                               .font = "/Subtype /Type1 /BaseFont /Courier-Bold"}}));
    for (const bool isScan : {false, true}) {
        SCOPED_TRACE(isScan ? "scan" : "file");
        EXPECT_THAT(Read(picture, isScan ? nullptr : GetSource(*picture)),
                    testing::HasSubstr("of all stone buildings"));
        EXPECT_EQ(std::ranges::count(layout->root->children, EBlockKind::RasterPicture, &IBlock::GetKind), 0);
    }
}

TEST_F(DigitalPages, ShowFormulasWithAllTheirParts) {
    const VObj::CString sum = Write("n", 203, 168, 7) + "1.2 w 212 165 m 200 165 l 206 157 l 200 149 l 212 149 l S " +
                              Write("i=1", 201, 140, 7);
    const VObj::CString fraction =
        Write("a", 240, 161) + Write("2", 247, 167, 7) + "234 157 20 .6 re f " + Write("b", 241, 146);
    const VObj::CString formula =
        Write("y =", 175, 153) + sum + Write("x +", 216, 153) + fraction + Write("(17)", 300, 153);
    const VObj::CString below = Write("This is the next text of the page.", 60, 124);
    const auto picture = Open(Tests::MakePdf({{.content = Write(Story, 60, 260) + formula + below, .entries = Page}}));
    for (const bool isScan : {false, true}) {
        SCOPED_TRACE(isScan ? "scan" : "file");
        EXPECT_EQ(Read(picture, isScan ? nullptr : GetSource(*picture)),
                  Story + "\nThis is the next text of the page.");
        const auto seen = std::ranges::find(layout->root->children, EBlockKind::RasterPicture, &IBlock::GetKind);
        ASSERT_NE(seen, layout->root->children.end());
        const VObj::CRect place = (*seen)->region->GetBoundingRect();
        const int32_t resolution = picture->GetResolution();
        EXPECT_LT(place.top, (300 - 171) * resolution / 72);
        EXPECT_GT(place.bottom, (300 - 141) * resolution / 72);
    }
}

TEST_F(DigitalPages, HaveTheSignsThatAreDrawnInTheirLines) {
    const VObj::CString sign = "1 w 157 158 m 150 155 l 157 152 l S 150 150 m 157 150 l S ";
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + Write("All houses with", 60, 150) + sign +
                               Write("20 windows are old", 165, 150),
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /Helvetica"}),
              Story + "\nAll houses with \u2264 20 windows are old");
}

TEST_F(DigitalPages, TellWhatIsStruckOutOrUnderlined) {
    const VObj::CString text = "The price is ninety euros for all members\nso - it (99%) stays until the $ 20 come";
    // The line below "members" ends right before the edge of a cell, and the others are as low and as high
    // as in any file.
    EXPECT_EQ(
        Read({.content = Write(text, 60, 200, 18) + "0.8 w 158 205 m 256 205 l S 310 197 m 385 197 l S 387 196 m 387 "
                                                    "222 l S 60 168.3 m 157 168.3 l S 277 171.2 m 312 171.2 l S",
              .entries = Page,
              .font = "/Subtype /Type1 /BaseFont /Helvetica"}),
        text);
    const auto read = data->texts->GetRecognizedText(layout->root->children.front()->id);
    const auto collect = [&](bool TextLayout::CWordLook::*hasLine) {
        VObj::CUnicodeString words;
        for (const TextLayout::CRecognizedWord& word : read->words) {
            const auto begin = static_cast<std::size_t>(word.begin);
            words += word.look.*hasLine ? read->text.substr(begin, static_cast<std::size_t>(word.end) - begin) : u"";
        }
        return words;
    };
    EXPECT_EQ(collect(&TextLayout::CWordLook::isStruckOut), u"ninetyeuros");
    EXPECT_EQ(collect(&TextLayout::CWordLook::isUnderlined), u"membersso-it(99%)$20");
}

TEST_F(DigitalPages, HaveTheColorsOfLettersOnGroundsThatChange) {
    VObj::CString sky;
    for (int i = 0; i < 100; ++i) {
        sky += std::to_string(0.6 + i * 0.002) + " 0.8 0.9 rg 0 " + std::to_string(100 + i) + " 480 1.2 re f ";
    }
    const VObj::CString markedInPart = "1 0.9 0 rg 50 110 145 70 re f ";
    for (const VObj::CString& ground : {sky, markedInPart}) {
        SCOPED_TRACE(ground);
        Read({.content = ground + "0 0 0.4 rg " + Write("MILLION", 60, 130, 60), .entries = Page});
        const auto read = data->texts->GetRecognizedText(layout->root->children.front()->id);
        ASSERT_TRUE(read && !read->words.empty());
        EXPECT_TRUE(read->words.front().look.colors.ground.IsLight());
        EXPECT_FALSE(read->words.front().look.colors.ink.IsLight());
    }
}

TEST_F(DigitalPages, HaveTheSignsOfFormulas) {
    const std::string map =
        "1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfrange <20> <7a> <f020> endbfrange";
    EXPECT_EQ(Read({.content = Write("a+b=c", 60, 260),
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /ABCDEF+SymbolMT /ToUnicode 4 0 R"},
                   {"null", "<< /Length " + std::to_string(map.size()) + " >>\nstream\n" + map + "\nendstream"}),
              "\u03B1+\u03B2=\u03C7");
    params.recognizer.flags = {TRecognizerFlag::AlwaysTrustPdfText};
    // Of signs of several fonts only the width tells which one it is.
    const std::string shared =
        "1 begincodespacerange <00> <ff> endcodespacerange 5 beginbfchar <70> <f070> <71> <f0a7> <72> <f0fc> <73> "
        "<f076> <74> <f0a3> endbfchar";
    EXPECT_EQ(Read({.content = Write("pqrst", 60, 260),
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /ABCDEF+OpenSymbolNew /ToUnicode 4 0 R /FirstChar 112 "
                            "/LastChar 116 /Widths [549 461 828 890 795]"},
                   {"null", "<< /Length " + std::to_string(shared.size()) + " >>\nstream\n" + shared + "\nendstream"}),
              "\u03C0\u25AA\u2713\u2756\u2264");
    for (const auto& [font, letter, sign] : {std::tuple{"TeX-feymr10", "e", "\u20AC"},
                                             {"ChemBats", "e", "\u2264"},
                                             {"AdvMacMthSyN", "\xFE", "+"},
                                             {"MSAM10", "X", "\u2713"},
                                             {"Dingbats", "+", "\u261E"},
                                             {"Wingdings-Regular", "v", "\u2756"},
                                             {"MarVoSym", "T", "\uFFFC"}}) {
        EXPECT_EQ(Read({.content = Write(letter, 60, 260),
                        .entries = Page,
                        .font = "/Subtype /Type1 /Encoding /WinAnsiEncoding /BaseFont /ABCDEF+" + std::string(font)}),
                  sign);
    }
}

TEST_F(DigitalPages, HaveLettersWhoseAccentsAreSignsOfTheirOwn) {
    // One before its letter, one behind.
    const VObj::CString words = "BT /F 12 Tf 60 150 Td [(Imi) -111 (\001) 444 (e sa) 445 (\001)] TJ ET ";
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + words,
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /Helvetica /Encoding << /BaseEncoding /WinAnsiEncoding "
                            "/Differences [1 /ogonek] >>"}),
              Story + "\nImi\u0119 s\u0105");
}

/// One reads capitals where all letters of a line are as high.
TEST_F(DigitalPages, HaveSmallLettersWithTheShapeOfCapitals) {
    const VObj::CString words = "xxxxx xxxxxx xxx\nxx xxxxxxx xxxxx\nxxxx xxx xxxxxx\nxxxxxx xxxx xxxxx";
    EXPECT_EQ(Read({.content = Write(words, 60, 260), .entries = Page}), words);
}

TEST_F(DigitalPages, HaveQuotationMarksThatAreTypedAsTwoSigns) {
    EXPECT_EQ(Read({.content = Write(Story + "\nWe call it ``old'' since 5'' are gone.", 60, 260), .entries = Page}),
              Story + "\nWe call it \u201Cold\u201D since 5\u2019\u2019 are gone.");
}

TEST_F(DigitalPages, HaveSignsInTheFontsOfTheirTexts) {
    const auto picture =
        Open(Tests::MakePdf({{.content = "BT /F 12 Tf 60 200 Td (about ) Tj /G 12 Tf (=) Tj /F 12 Tf (5) Tj ET",
                              .entries = Page,
                              .font = "/Subtype /Type1 /BaseFont /ABCDEF+Helvetica >> /G << /Type /Font /Subtype "
                                      "/Type1 /BaseFont /ABCDEF+Signs"}}));
    const auto layer = VObj::As<AuxInfo::IPdfTextContent>(GetSource(*picture)->GetTextLayer());
    const VObj::CArray<AuxInfo::CPdfLetter>& letters = layer->GetText().letters;
    ASSERT_EQ(letters.size(), 7u);
    EXPECT_EQ(letters[5].font, letters[0].font);
}

TEST_F(DigitalPages, HaveTextsOnceThatAreSetTwice) {
    // The second time without its last point.
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + "1 0 0 1 .4 0 cm " +
                               Write("The old clock on the wall had stopped long ago", 60, 260),
                    .entries = Page}),
              Story);
}

TEST_F(DigitalPages, KnowTheirLettersWhoseFontSaysThatTheyAreLowOrHigh) {
    for (const std::string heights : {"/Ascent 190 /Descent -60", "/Ascent 1850 /Descent -430"}) {
        EXPECT_EQ(Read({.content = Write("M\374ller\n" + Story, 60, 260),
                        .entries = Page,
                        .font = "/Subtype /Type1 /BaseFont /ABCDEF+Own /Encoding /WinAnsiEncoding /FontDescriptor << "
                                "/Type /FontDescriptor /FontName /ABCDEF+Own /Flags 32 " +
                                heights + " >>"}),
                  "M\u00FCller\n" + Story);
    }
}

TEST_F(DigitalPages, HaveNoSignsThatProgramsSetForThemselves) {
    const std::string map =
        "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 2 beginbfrange <07> <07> <0007> <20> <7E> <0020> "
        "endbfrange endcmap";
    EXPECT_EQ(Read({.content = Write("\007", 60, 260) + Write(Story, 60, 260),
                    .entries = Page,
                    .font = "/Subtype /Type1 /BaseFont /ABCDEF+Helvetica /ToUnicode 3 0 R"},
                   {"<< /Length " + std::to_string(map.size()) + " >>\nstream\n" + map + "\nendstream"}),
              Story);
}

TEST_F(DigitalPages, BelieveWhatOneSeesMoreThanWhatItIsSaidToBe) {
    const auto say = [](const std::string& text, const std::string& shown) {
        return "/Span << /MCID 0 /ActualText (" + text + ") >> BDC " + shown + " EMC ";
    };
    EXPECT_EQ(
        Read({.content = say("Other words than those that one sees there", Write(Story, 60, 260)), .entries = Page}),
        Story);
    // As letters that are cast in one piece.
    EXPECT_EQ(Read({.content = Write(Story, 60, 260) + say("ffi", Write("M", 60, 100)), .entries = Page}),
              Story + "\nffi");
}

TEST_F(DigitalPages, MayBeginPartsThatNeverEnd) {
    std::string content;
    for (int32_t i = 0; i < 2000; ++i) {
        content += "/P BMC ";
    }
    const auto page = Open(Tests::MakePdf({{.content = content + Write(Story, 60, 260), .entries = Page}}));
    EXPECT_TRUE(GetSource(*page)->GetTextLayer());
}

TEST_F(DigitalPages, KnowTheFontsOfLettersThatAreDrawings) {
    const auto stream = [](const std::string& bytes) {
        return "<< /Length " + std::to_string(bytes.size()) + " >>\nstream\n" + bytes + "\nendstream";
    };
    struct CCase {
        std::string letters;  // what "A", "B" and so on show
        std::string widths;
        VObj::CUnicodeString font;
        std::string facts;  // that the file tells of it
    };
    for (const CCase& each :
         {CCase{"<56FE>", "1", u"", ""}, CCase{"<0020> <006E> <0061> <0074>", ".25 .5 .44 .28", u"Times New Roman", ""},
          CCase{"<0020> <006E> <0061> <0074>", ".28 .56 .56 .28", u"Arial", ""},
          CCase{"<0020> <006E> <0061> <0074>", ".25 .5 .44 .28", u"LinBiolinumOB",
                "/FontDescriptor << /FontName /ABCDEF+LinBiolinumOB /FontWeight 700 /Flags 68 >>"}}) {
        const auto picture = Open(Tests::MakePdf(
            {{.content = "BT /F 12 Tf 60 200 Td (" + std::string(each.font.empty() ? "AAAA" : "BCDBCD") + ") Tj ET",
              .entries = Page,
              .font = "/Subtype /Type3 /FontBBox [0 0 1 1] /FontMatrix [1 0 0 1 0 0] /CharProcs << /g 4 0 R >> "
                      "/Encoding << /Differences [65 /g /g /g /g] >> /FirstChar 65 /LastChar 68 /Widths [" +
                      each.widths + "] /ToUnicode 5 0 R " + each.facts}},
            {},
            {"null", stream("1 0 d0 .1 0 .8 .8 re f"),
             stream("/CIDInit /ProcSet findresource begin 12 dict begin begincmap 1 begincodespacerange <00> <FF> "
                    "endcodespacerange 1 beginbfrange <41> <44> [" +
                    each.letters + "] endbfrange endcmap end end")}));
        const auto layer = VObj::As<AuxInfo::IPdfTextContent>(GetSource(*picture)->GetTextLayer());
        ASSERT_TRUE(layer);
        const AuxInfo::CPdfText& text = layer->GetText();
        ASSERT_GE(text.letters.size(), 4u);
        const AuxInfo::CPdfFont& font = text.fonts.at(static_cast<std::size_t>(text.letters[0].font));
        EXPECT_NEAR(font.size, 240, 2);
        EXPECT_EQ(font.name, each.font);
        EXPECT_EQ(font.isBold, !each.facts.empty());
        EXPECT_EQ(font.isItalic, !each.facts.empty());
        const VObj::CRect& place = text.letters[0].place;
        EXPECT_LT(place.bottom - place.top, (each.font.empty() ? 3 : 6) * (place.right - place.left) / 2);
    }
}

TEST_F(DigitalPages, KnowLettersWhoseFontOnlyNumbersThem) {
    struct CCase {
        std::string text;
        VObj::CUnicodeString letters;
        /// Those of "aceimnorst".
        std::array<int, 10> widths;
        bool isBold;
        bool isItalic;
    };
    // Both encodings, the newer one also without its letters with accents.
    for (const CCase& each :
         {CCase{"time \023of\034ce\024 \351",
                u"time\u00ABoffice\u00BB\u00E9",
                {559, 511, 527, 319, 958, 639, 575, 474, 454, 447},
                true,
                false},
          CCase{"time o\036ce", u"timeoffice", {511, 460, 460, 307, 818, 562, 511, 422, 409, 332}, false, true},
          CCase{"time o\016ce", u"timeoffice", {500, 444, 444, 278, 833, 556, 500, 392, 394, 389}, false, false}}) {
        std::string names;
        for (const char letter : each.text) {
            const std::string code = std::to_string(static_cast<uint8_t>(letter));
            names += letter == ' ' ? "" : code + " /a" + code + ' ';
        }
        std::string widths;
        for (int code = 0; code < 256; ++code) {
            const std::size_t place = std::string_view("aceimnorst").find(static_cast<char>(code));
            widths += std::to_string(place < each.widths.size() ? each.widths[place] : 500) + ' ';
        }
        const std::string glyph = "500 0 100 0 400 400 d1 100 0 300 400 re f";
        const auto picture = Open(Tests::MakePdf(
            {{.content = "BT /F 12 Tf 60 200 Td (" + each.text + ") Tj ET",
              .entries = Page,
              .font = "/Subtype /Type3 /FontBBox [0 0 1000 1000] /FontMatrix [.001 0 0 .001 0 0] /CharProcs << /a101 4 "
                      "0 R >> /Encoding << /Differences [" +
                      names + "] >> /FirstChar 0 /LastChar 255 /Widths [" + widths + "]"}},
            {}, {"null", "<< /Length " + std::to_string(glyph.size()) + " >>\nstream\n" + glyph + "\nendstream"}));
        const auto layer = VObj::As<AuxInfo::IPdfTextContent>(GetSource(*picture)->GetTextLayer());
        ASSERT_TRUE(layer);
        EXPECT_TRUE(layer->IsReadable());
        const AuxInfo::CPdfText& text = layer->GetText();
        VObj::CUnicodeString letters;
        for (const AuxInfo::CPdfLetter& letter : text.letters) {
            letters += static_cast<char16_t>(letter.code);
        }
        EXPECT_EQ(letters, each.letters);
        const AuxInfo::CPdfFont& font = text.fonts.at(static_cast<std::size_t>(text.letters.at(0).font));
        EXPECT_EQ(font.isBold, each.isBold);
        EXPECT_EQ(font.isItalic, each.isItalic);
    }
}

/// A font that isn't there is shown as the file says that it looks.
TEST_F(DigitalPages, HaveTheFacesThatOneSeesWhateverTheNamesOfTheirFonts) {
    const auto getFont = [&](const VObj::CString& content, const std::string& font) {
        Read({.content = content, .entries = Page, .font = font});
        const auto text = VObj::As<TextLayout::IText>(data->texts->FindElement(layout->root->children.front()->id));
        return text->GetParagraphs().front()->params.At(0).fontName;
    };
    const std::string unknown =
        "/Subtype /TrueType /BaseFont /NobodyKnows /FontDescriptor << /Type /FontDescriptor /FontName /NobodyKnows ";
    for (const auto& [font, name] : {std::pair{unknown + "/Flags 32 >>", u"Arial"},
                                     {unknown + "/Flags 33 >>", u"Courier New"},
                                     {std::string("/Subtype /Type1 /BaseFont /Times-Roman"), u"Times-Roman"}}) {
        EXPECT_EQ(getFont(Write(Story, 60, 260), font), name);
    }
    // A few letters of a typewriter tell it, but not those of a text that runs upwards.
    EXPECT_EQ(getFont(Write("a small mill", 60, 260), unknown + "/Flags 33 >>"), u"Courier New");
    EXPECT_NE(getFont("BT /F 10 Tf 0 1 -1 0 60 60 Tm (a small mill) Tj ET ", unknown + "/Flags 32 >>"), u"Courier New");
}

TEST_F(DigitalPages, HaveBoldAndLeaningLettersWhereTheirFontHasNone) {
    const auto getLooks = [&](const VObj::CString& content, const VObj::CString& font) {
        Read({.content = content, .entries = Page, .font = "/Subtype /Type1 /BaseFont /ABCDEF+" + font});
        std::string looks;
        for (const VObj::CPtr<IBlock>& block : layout->root->children) {
            const auto text = VObj::As<TextLayout::IText>(data->texts->FindElement(block->id));
            for (const auto& paragraph : text->GetParagraphs()) {
                EXPECT_EQ(paragraph->params.GetRuns().size(), 1u);
                const TextLayout::CCharParams look = paragraph->params.At(0);
                looks += look.isBold && look.isItalic ? 'B' : look.isBold ? 'b' : look.isItalic ? 'i' : '-';
                looks += look.isSmallCapitals ? "c" : "";
            }
        }
        return looks;
    };
    EXPECT_EQ(getLooks(Write(Story, 60, 260) + "2 Tr .5 w " + Write("Nobody learned to mend the clock.", 60, 120) +
                           "0 Tr " + Write("The children knew it.", 60, 90) +
                           "BT /F 12 Tf 1 0 .3 1 60 60 Tm (It was not broken at all.) Tj ET ",
                       "Helvetica"),
              "-b-i");
    for (const auto& [font, looks] : {std::pair{"MyriadPro-BoldIt", "B"},
                                      {"GaramondNo8-Ita", "i"},
                                      {"CMB10", "b"},
                                      {"CMSSDC10", "b"},
                                      {"SFSX1200", "b"},
                                      {"SFSO1200", "B"},
                                      {"SFSI1200", "i"},
                                      {"Lato-SmallCaps", "-c"},
                                      {"Lato /Encoding << /Differences [97 /a.sc /b.sc] >>", "-c"},
                                      {"Lato /Encoding << /Differences [97 /a 128 /a.sc] >>", "-"},
                                      {"HelveticaNeueLTStd-BdCn", "b"},
                                      {"SFRM1200", "-"}}) {
        EXPECT_EQ(getLooks(Write(Story, 60, 260), font), looks) << font;
    }
    VObj::CString title = Write("The clock of the village", 60, 290);
    title.replace(title.find("/F "), 3, "/T ");
    EXPECT_EQ(getLooks(title + Write(Story, 60, 240),
                       "LinTown >> /T << /Type /Font /Subtype /Type1 /BaseFont /ABCDEF+LinTownB"),
              "b-");
    // Medium letters are only bold among thinner ones.
    for (const auto& [fonts, looks] : {std::pair{"Lin-Light >> /T << /BaseFont /Lin-Medium", "b-"},
                                       {"Lin-Medium >> /T << /BaseFont /Lin-Light", "--"}}) {
        EXPECT_EQ(getLooks(title + Write(Story, 60, 240), VObj::CString(fonts) + " /Type /Font /Subtype /Type1"),
                  looks);
    }
    VObj::CString below = Write("hazelnuts and a cream of green chives", 60, 246, 11);
    below.replace(below.find("/F "), 3, "/T ");
    EXPECT_EQ(getLooks(Write("Velvet soup of green pumpkins", 60, 260) + below,
                       "Lin >> /T << /Type /Font /Subtype /Type1 /BaseFont /Lin-Italic"),
              "-i");
}

TEST_F(DigitalPages, HaveTheLinesOfTheirTables) {
    // There is one below the head, and another above the sum.
    Read({.content = "60 251 240 .5 re 60 216 240 .5 re f " + Write("Article\nHammer\nSaw\nBoth", 60, 256) +
                     Write("Count\n2\n1\n3", 160, 256) + Write("Price\n9.50\n7.00\n26.00", 220, 256),
          .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    VObj::CArray<int32_t> rows;
    for (int32_t row = 0; row <= table->GetRowCount(); ++row) {
        rows.push_back(table->GetRowLineKind(row, 1));
    }
    EXPECT_EQ(rows, (VObj::CArray<int32_t>{-1, 0, -1, 0, -1}));
    EXPECT_EQ(table->GetColumnLineKind(1, 1), -1);
    EXPECT_NEAR(table->region->GetBoundingRect().right, 300 * 300 / 72, 5);  // where they end
}

TEST_F(DigitalPages, HaveLinesBetweenCellsThatMeetThickOnes) {
    Read({.content = "2.5 w 40 170 400 110 re S 40 255 m 440 255 l 40 212 m 440 212 l 173 255 m 173 212 l "
                     "306 255 m 306 212 l 140 212 m 140 170 l 240 212 m 240 170 l 340 212 m 340 170 l S " +
                     Write("For the office only", 180, 264) + Write("Harbour\nNorth", 46, 240, 10) +
                     Write("Ship\nMary", 180, 240, 10) + Write("Kind\nFreight", 312, 240, 10) +
                     Write("Grain\nNone", 46, 197, 10) + Write("Oats\nSome", 146, 197, 10) +
                     Write("Salt\nMuch", 246, 197, 10) + Write("Date\nJune", 346, 197, 10),
          .entries = Page});
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_GE(table->GetCells().size(), 8u);
    for (const CTableCell& cell : table->GetCells()) {
        EXPECT_EQ(table->GetColumnLineKind(cell.place.left, cell.place.top), 0);
    }
}

/// Only they have lines: names stand beside them.
TEST_F(DigitalPages, HaveTablesOfBoxesToFillInThatStandApart) {
    Read({.content = "120 230 110 24 re 300 230 130 24 re 120 190 110 32 re 300 208 130 14 re 300 190 130 14 re S " +
                     Write("Visitor", 50, 238) + Write("Host", 240, 238) + Write("Address", 50, 203) +
                     Write("Phone", 240, 211, 10) + Write("Room", 240, 193, 10) + Write("Anna Brown", 126, 238),
          .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    ASSERT_EQ(table->GetColumnCount(), 4);
    VObj::CString names;
    for (const CTableCell& cell : table->GetCells()) {
        const auto text = data->texts->GetRecognizedText(cell.content->id);
        const bool hasLine = table->GetRowLineKind(cell.place.top, cell.place.left) >= 0;
        names += !text || text->text.empty() || hasLine ? "" : VObj::ToUtf8(text->text) + " ";
    }
    EXPECT_EQ(names, "Visitor Host Address Phone Room ");
    const CTableCell& address = table->GetCell(1, 2);
    EXPECT_EQ(address.place.bottom, table->GetRowCount());
}

TEST_F(DigitalPages, HaveWholeBoxesRightBelowTheirTables) {
    Read({.content = "52 190 244 20 re S " + Write("Barley\nOats\nSpelt", 60, 256) +
                     Write("412.70\n67.44\n12.50", 160, 256) + Write("41.70\n7.44\n2.50", 260, 256) +
                     Write("Text of the notice", 60, 196),
          .entries = Page});
    ASSERT_TRUE(VObj::As<ITableBlock>(layout->root->children.front()));
    EXPECT_EQ(std::ranges::count(layout->root->children, EBlockKind::Separator, &IBlock::GetKind), 2);
}

TEST_F(DigitalPages, HaveRowsOfNumbersThatAreWrittenColumnByColumn) {
    VObj::CString content = Write("Grain in all years", 180, 285, 9);
    const auto write = [&](std::initializer_list<const char*> texts, int y) {
        int x = 40;
        for (const char* const text : texts) {
            content += Write(text, x, y, 9);
            x += x == 40 ? 60 : 50;
        }
    };
    write({"Place", "All", "Month", "Men", "Cats", "Girls", "Boys", "Sum"}, 268);
    for (const int y : {250, 203, 156}) {
        write({"Barton", "44\n45\n46", "July\nMay\nJune", "17\n18\n19", "*\n*\n15", "61\n63\n65", "11\n13\n15",
               "70\n71\n72"},
              y);
    }
    Read({.content = content, .entries = Page});
    const auto table = VObj::As<ITableBlock>(layout->root->children.back());
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetRowCount(), 10);
}

TEST_F(DigitalPages, HaveNoFramesOfLinks) {
    Read({.content = "0 1 1 RG 59 253 92 13 re S " + Write("post@harbour.io", 60, 256),
          .entries = Page,
          .font = "/Subtype /Type1 /BaseFont /Helvetica"});
    EXPECT_EQ(layout->root->children.size(), 1u);
}

TEST_F(DigitalPages, HavePaleLinesAroundTheirTexts) {
    Read({.content = ".84 G 50 220 300 60 re S " + Write("Please tell us what you think.", 60, 250), .entries = Page});
    EXPECT_EQ(std::ranges::count(layout->root->children, EBlockKind::Separator, &IBlock::GetKind), 2);
}

TEST_F(DigitalPages, HaveTablesAsLargeAsWhatIsDrawnBehindThem) {
    const auto pixels = [](int points) { return points * 300 / 72; };
    VObj::CString content = "40 160 380 100 re S ";  // around rows of 25, which have a ground by turns
    for (const int y : {235, 185}) {
        content += ".85 g 40 " + std::to_string(y) + " 380 25 re f 0 g ";
    }
    for (int row = 0; row < 4; ++row) {
        const int y = 246 - 25 * row;
        content += Write("Spade", 60, y) + Write("each", 200, y) + Write("12.50", 320, y);
    }
    Read({.content = content, .entries = Page});
    ASSERT_EQ(layout->root->children.size(), 1u);
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    const VObj::CRect place = table->region->GetBoundingRect();
    constexpr int32_t near = 9;
    EXPECT_NEAR(place.left, pixels(40), near);
    EXPECT_NEAR(place.right, pixels(420), near);
    for (int row = 0; row <= 4; ++row) {
        EXPECT_NEAR(table->GetRowLine(row), pixels(300 - 260 + 25 * row), near);
    }
    EXPECT_EQ(table->GetRowLineKind(0, 0), 0);
    EXPECT_EQ(table->GetRowLineKind(1, 0), -1);
    EXPECT_EQ(table->GetColumnLineKind(0, 0), 0);
    EXPECT_EQ(table->GetColumnLineKind(1, 0), -1);
}

TEST_F(DigitalPages, HaveTablesThatEndAtTheirLastLineAndNotAtTheGroundAboveIt) {
    VObj::CString content = "40 158 380 1 re f ";
    for (int row = 0; row < 4; ++row) {
        const int y = 246 - 25 * row;
        content += row % 2 != 0 ? ".9 g 40 " + std::to_string(y - 11) + " 380 25 re f 0 g " : "";
        content += Write("Spade", 60, y) + Write("each", 200, y) + Write("12.50", 320, y);
    }
    Read({.content = content, .entries = Page});
    const auto table = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(table);
    EXPECT_NEAR(table->GetRowLine(table->GetRowCount()), (300 - 158.5) * 300 / 72, 3);
    EXPECT_EQ(table->GetRowLineKind(table->GetRowCount(), 0), 0);
}

TEST_F(DigitalPages, HaveNoLinesInTablesWhereNoneAreDrawn) {
    // Around the head and the other rows, and between the columns.
    VObj::CString drawn = "40 160 380 100 re S 40 235 m 420 235 l S 180 160 m 180 260 l S 300 160 m 300 260 l S ";
    for (int row = 0; row < 5; ++row) {
        const int y = 244 - 17 * row;
        drawn += Write("Spade", 60, y) + Write("each", 200, y) + Write("12.50", 320, y);
    }
    Read({.content = drawn, .entries = Page});
    const auto lined = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(lined);
    ASSERT_EQ(lined->GetRowCount(), 5);
    EXPECT_EQ(lined->GetRowLineKind(1, 1), 0);
    EXPECT_EQ(lined->GetRowLineKind(2, 1), -1);
    EXPECT_EQ(lined->GetColumnLineKind(1, 2), 0);
    // Others are open at their sides.
    VObj::CString open = "180 160 m 180 260 l S ";
    for (int row = 0; row < 5; ++row) {
        const VObj::CString y = std::to_string(260 - 25 * row);
        open += "40 " + y + " m 420 " + y + " l S ";
        open += row < 4 ? Write("Spade", 60, 244 - 25 * row) + Write("each", 200, 244 - 25 * row) : "";
    }
    Read({.content = open, .entries = Page});
    const auto sideless = VObj::As<ITableBlock>(layout->root->children.front());
    ASSERT_TRUE(sideless);
    ASSERT_EQ(sideless->GetColumnCount(), 2);
    EXPECT_EQ(sideless->GetColumnLineKind(0, 1), -1);
    EXPECT_EQ(sideless->GetColumnLineKind(1, 1), 0);
    EXPECT_EQ(sideless->GetColumnLineKind(2, 1), -1);
    // Boxes to tick stand below each other, too.
    VObj::CString boxes;
    for (int row = 0; row < 3; ++row) {
        const int y = 244 - 13 * row;
        boxes += "60 " + std::to_string(y - 1) + " 10 10 re S 120 " + std::to_string(y - 1) + " 10 10 re S " +
                 Write("Yes", 74, y) + Write("No", 134, y) + Write("Is there a garden?", 200, y);
    }
    Read({.content = boxes, .entries = Page});
    for (const VObj::CPtr<IBlock>& block : layout->root->children) {
        if (const auto table = VObj::As<ITableBlock>(block)) {
            for (int32_t line = 0; line <= table->GetColumnCount(); ++line) {
                EXPECT_EQ(table->GetColumnLineKind(line, 0), -1);
            }
        }
    }
}

TEST_F(DigitalPages, HaveNoStampsInTheirText) {
    for (const std::string stamp :
         {"/F 60 Tf .77 .64 -.64 .77 120 90 Tm (DRAFT) Tj",
          "/F 9 Tf .87 .5 -.5 .87 60 220 Tm (Copy for somebody) Tj .87 .5 -.5 .87 160 210 Tm (once) Tj"}) {
        EXPECT_EQ(Read({.content = ".8 g BT " + stamp + " ET 0 g " + Write(Story, 60, 260), .entries = Page}), Story);
    }
}

/// Letters of files are higher than one sees them, so a bar that is as high as a word covers less than half of them.
TEST_F(DigitalPages, HaveNoTextWhereTheyWerePaintedOver) {
    const auto picture = Open(Tests::MakePdf({{.content = Write("one two three", 60, 260), .entries = Page}}));
    const auto source = GetSource(*picture);
    VObj::CRect bar = source->GetTextLayer()->GetShownLetters().at(4);  // half of "two"
    const int32_t height = bar.bottom - bar.top;
    bar = {bar.left, bar.top + height * 2 / 5, bar.right, bar.bottom - height / 5};
    const auto places = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    places->SetRect(bar);
    const auto visible = source->WithoutTextIn(places);
    EXPECT_EQ(visible->GetTextLayer()->GetShownLetters().size(), 8u);
    const auto stored = VObj::As<AuxInfo::IPageAuxData>(VObj::DuplicateObject(*visible));
    EXPECT_EQ(stored->GetTextLayer()->GetShownLetters().size(), 8u);
}

TEST_F(DigitalPages, HaveNoPictureThatWasPaintedOver) {
    const auto picture = Open(Tests::MakePdf(
        {{.content = Write("one two three", 60, 260) + "q 150 0 0 100 60 40 cm /I Do Q q 150 0 0 100 260 40 cm /I Do Q",
          .entries = Page}}));
    const auto source = GetSource(*picture);
    const auto findPictures = [](const AuxInfo::IPageAuxData& page) {
        return VObj::As<AuxInfo::IPdfTextContent>(page.GetTextLayer())->GetText().pictures.value();
    };
    const VObj::CArray<AuxInfo::CPdfPicture> all = findPictures(*source);
    ASSERT_EQ(all.size(), 2u);
    const auto places = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    VObj::CRect half = all[1].place;
    half.right = (half.left + half.right) / 2;
    places->SetRects({all[0].place, half});
    const VObj::CArray<AuxInfo::CPdfPicture> left = findPictures(*source->WithoutTextIn(places));
    ASSERT_EQ(left.size(), 1u);
    EXPECT_EQ(left[0].place, all[1].place);
}

TEST_F(DigitalPages, HaveSmallPicturesInTheirLinesOfText) {
    VObj::CString drawn = Write(Story, 60, 260) + Write("Press the button with", 60, 120) +
                          Write("to mend it.", 196, 120) + "q 9 0 0 9 180 119 cm /I Do Q ";
    const VObj::CUnicodeString sign(1, TextLayout::SmallPicture);
    const VObj::CString inLine = "with " + VObj::ToUtf8(sign) + " to mend it.";
    for (const char* const frame : {"", "179 118 11 11 re S ", "178.2 117.2 12.6 12.6 re S "}) {
        EXPECT_THAT(Read({.content = drawn + frame, .entries = Page, .pictureData = "\x60"}),
                    testing::HasSubstr(inLine));
    }
    // Buttons may be wider than signs, and higher than their line.
    EXPECT_THAT(Read({.content = Write(Story, 60, 260) + Write("Press the button with", 60, 120) +
                                 Write("to mend it.", 207, 120) + "q 40 0 0 14 164 120 cm /I Do Q ",
                      .entries = Page,
                      .pictureData = "\x60"}),
                testing::HasSubstr(inLine));
    // What stands by itself is no word, nor are the parts of a pattern.
    drawn += "q 9 0 0 9 180 60 cm /I Do Q q 9 0 0 9 189 119 cm /I Do Q ";
    EXPECT_THAT(Read({.content = drawn, .entries = Page, .pictureData = "\x60"}),
                testing::Not(testing::HasSubstr(VObj::ToUtf8(sign))));
}

/// Those of a list look alike.
TEST_F(DigitalPages, HaveIconsBeforeTheirLinesButBulletsOfLists) {
    const auto readBehind = [&](std::initializer_list<int> widths) {
        VObj::CString drawn = Write(Story, 60, 260);
        int y = 180;
        for (const int width : widths) {
            drawn += Write("clocks and wheels", 80, y) + "q 1 0 0 1 68 " + std::to_string(y) + " cm -" +
                     std::to_string(width) + " 0 m 0 9 l " + std::to_string(width) + " 0 l h f Q ";
            y -= 20;
        }
        return Read({.content = drawn, .entries = Page});
    };
    const VObj::CString sign = VObj::ToUtf8(VObj::CUnicodeString(1, TextLayout::SmallPicture));
    const VObj::CString line = sign + " clocks and wheels";
    EXPECT_THAT(readBehind({3, 4, 5}), testing::HasSubstr(line + "\n" + line + "\n" + line));
    EXPECT_THAT(readBehind({4, 4, 4}), testing::Not(testing::HasSubstr(sign)));
}

/// A sign with a name and a motto stays as it looks, a paragraph that was scanned is text.
TEST_F(DigitalPages, HaveLogosWithNamesAsPictures) {
    const auto readWithPicture = [this](const VObj::CString& written, bool hasSign) {
        const VObj::CSize size{1200, 300};
        Tests::CDrawnPage drawn(size);
        drawn.Write(written, 200, 50);
        if (hasSign) {
            drawn.Fill({30, 40, 150, 160}, 0);
        }
        VObj::CString pixels;
        for (int y = 0; y < size.height; ++y) {
            for (int x = 0; x < size.width; ++x) {
                l_uint32 light = 0;
                pixGetPixel(drawn.Get(), x, y, &light);
                pixels += static_cast<char>(light);
            }
        }
        return Read({.content = Write(Story, 60, 260) + "q 288 0 0 72 60 60 cm /I Do Q",
                     .entries = Page,
                     .pictureEntries = "/Width 1200 /Height 300 /ColorSpace /DeviceGray /BitsPerComponent 8",
                     .pictureData = pixels});
    };
    EXPECT_EQ(readWithPicture("Keystone Clocks\nWheels and hands for every tower", true), Story);
    const VObj::CString scanned = "When the summer came to an end\na stranger knocked at the door";
    EXPECT_EQ(readWithPicture(scanned, false), Story + "\n" + scanned);
}

/// As plans and maps do. Labels must not be looked for among all of them for each sign.
TEST_F(DigitalPages, HavePicturesAmongManyTexts) {
    VObj::CString drawn;
    for (int i = 0; i < 1200; ++i) {
        const int x = 20 + i % 40 * 60;
        const int y = 20 + i / 40 * 60;
        drawn += Write("a", x, y);
        if (i % 12 == 0) {
            drawn += "q 1 0 0 1 " + std::to_string(x + 25) + " " + std::to_string(y) + " cm 0 0 m 8 16 l 16 0 l h S Q ";
        }
    }
    const auto picture = Open(Tests::MakePdf({{.content = drawn, .entries = "/MediaBox [0 0 2400 1800]"}}));
    const auto layer = VObj::As<AuxInfo::IPdfTextContent>(GetSource(*picture)->GetTextLayer());
    const auto& pictures = layer->GetText().pictures;
    ASSERT_TRUE(pictures);
    EXPECT_EQ(pictures->size(), 100u);
}

/// A sheet with all its rows on one page has tiny letters.
TEST_F(DigitalPages, HaveAllWordsOfLargeTables) {
    constexpr int rows = 250;
    constexpr int columns = 64;
    VObj::CString drawn;
    for (int column = 0; column < columns; ++column) {
        VObj::CString cells;
        for (int row = 0; row < rows; ++row) {
            cells += "cell\n";
        }
        drawn += Write(cells, 5 + 7 * column, 290, 1);
    }
    const auto picture = Open(Tests::MakePdf({{.content = drawn, .entries = Page}}));
    const auto layer = VObj::As<AuxInfo::IPdfTextContent>(GetSource(*picture)->GetTextLayer());
    const AuxInfo::CPdfText& text = layer->GetText();
    ASSERT_EQ(text.letters.size(), 4u * rows * columns);
    EXPECT_NEAR(text.letters.back().place.bottom, (300 - 290 + rows) * picture->GetResolution() / 72, 5);
    EXPECT_TRUE(text.pictures);
}

/// That may take long.
TEST_F(DigitalPages, AskTheirFileForItsTextOnce) {
    class CSource final : public AuxInfo::IPageAuxData {
    public:
        explicit CSource(VObj::CPtr<AuxInfo::IPageAuxData> pageSource) : source(std::move(pageSource)) {}
        int32_t GetPageIndex() const override { return source->GetPageIndex(); }
        VObj::CPtr<AuxInfo::IPdfTextLayer> GetTextLayer() const override {
            ++asked;
            return source->GetTextLayer();
        }
        VObj::CPtr<AuxInfo::IPageAuxData> WithoutTextIn(VObj::CPtr<const Image::IRegion> places) const override {
            return source->WithoutTextIn(std::move(places));
        }
        VObj::CPtr<TextLayout::ITextStorage> MakeText(int32_t resolution) const override {
            return source->MakeText(resolution);
        }
        void Serialize(VObj::CArchive& archive) override { source->Serialize(archive); }

        mutable int32_t asked = 0;

    private:
        const VObj::CPtr<AuxInfo::IPageAuxData> source;
    };
    const auto picture = Open(Tests::MakePdf({{.content = Write(Story, 60, 260), .entries = Page}}));
    const auto source = VObj::Make<CSource>(GetSource(*picture));
    EXPECT_EQ(Read(picture, source), Story);
    EXPECT_EQ(source->asked, 1);
}

/// Pages that somebody has made to be read for hours.
TEST_F(DigitalPages, TakeSecondsAtMost) {
    const auto repeat = [](const VObj::CString& text, int count) {
        VObj::CString all;
        for (int i = 0; i < count; ++i) {
            all += text;
        }
        return all;
    };
    const struct {
        const char* name;
        VObj::CString drawn;
    } cases[] = {
        {"a long path that clips again and again", repeat("9 9 m ", 100'000) + repeat("W ", 1'000'000) + "n "},
    };
    for (const auto& [name, drawn] : cases) {
        SCOPED_TRACE(name);
        const auto picture = Open(Tests::MakePdf({{.content = Write(Story, 60, 260) + drawn, .entries = Page}}));
        const auto begin = std::chrono::steady_clock::now();
        EXPECT_TRUE(GetSource(*picture)->GetTextLayer());
        EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(30));
    }
}

TEST_F(DigitalPages, KeepTheirTextWhenTheFileIsGone) {
    const auto picture =
        Open(Tests::MakePdf({{.content = Write("M\374ller", 60, 260),
                              .entries = Page,
                              .font = "/Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding"}}));
    const VObj::CBytes stored = VObj::StoredBytes(*GetSource(*picture));
    files->Clear();
    VObj::CFile(folder / u"a.pdf", VObj::EOpen::Create);

    const auto part = VObj::CreateObject<AuxInfo::IPageAuxData>(u"Brisca.PageAuxData");
    VObj::LoadStoredBytes(*part, stored, u"part");
    const auto file = VObj::CreateObject<AuxInfo::IDocumentAuxData>(u"Brisca.DocumentAuxData");
    file->SetPage(0, part);
    EXPECT_EQ(Read(picture, file->MakePageAuxData(0, picture->GetResolution(), nullptr)), "M\u00FCller");
    const auto text = part->MakeText(300);
    ASSERT_EQ(text->GetElements().size(), 1u);
    EXPECT_EQ(VObj::As<TextLayout::IText>(text->GetElements()[0])->GetParagraphs()[0]->text, u"M\u00FCller");
    Tests::ExpectSurvivesDamage(stored, [&](VObj::CArchive& archive) { part->Serialize(archive); });

    VObj::LoadStoredBytes(*part, VObj::CBytes{0, 0, 0, 0, 0, 44, 1, 0, 0}, u"first form");
    EXPECT_FALSE(part->GetTextLayer());
    // The second form had no pictures, here none: a version, whether there are any, their count.
    VObj::CBytes withoutPictures(stored.begin(), stored.end() - 3);
    withoutPictures.front() = 1;
    VObj::LoadStoredBytes(*part, withoutPictures, u"second form");
    EXPECT_TRUE(part->GetTextLayer());
}

}  // namespace
}  // namespace DocumentProcessing
