#include "engine/DrawnPages.h"
#include "engine/WrittenFiles.h"
#include "support/CommaInNumbers.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"

#include <VObj/Errors/ExportErrors.h>

#include <nlohmann/json.hpp>

#include <numeric>

namespace OcrExport {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using Tests::CExportedDocument;
using Tests::CExportHost;
using Tests::CTestFolder;
using Tests::CXmlElement;
using Tests::EFormat;
using Tests::GetTexts;
using Tests::MakeBook;
using Tests::MakeBookParams;
using Tests::MakeChapters;
using Tests::MakeParams;
using Tests::MakePicture;
using Tests::MakeWordParams;
using Tests::WithLooks;
using Tests::Word;
using Tests::Write;
using Tests::WriteAs;
using Tests::WriteDocx;

struct CWrittenFormat {
    const char* name;
    EFormat format;
    /// The part that has the text; empty for one that is no XML.
    const char* part;
    std::function<VObj::CPtr<VObj::IObject>()> makeParams;
};

std::vector<CWrittenFormat> GetFormats() {
    std::vector<CWrittenFormat> formats;
    for (const Word layout : {Word::FormattedStream, Word::Columns, Word::PageLayout, Word::PlainText}) {
        const auto makeParams = [layout] { return MakeWordParams(layout); };
        formats.push_back({"DOCX", EFormat::Docx, "word/document.xml", makeParams});
        formats.push_back({"ODT", EFormat::Odt, "content.xml", makeParams});
        formats.push_back({"RTF", EFormat::Rtf, "", makeParams});
    }
    using Html = Kavari::THtmlExportPageFormat;
    for (const Html layout : {Html::FormattedStream, Html::PageLayout, Html::ExactCopy, Html::PlainText}) {
        formats.push_back({"HTML", EFormat::Html, "file", [layout] {
                               return MakeParams<Export::CHtmlParams>([&](auto& params) { params.layout = layout; });
                           }});
    }
    for (const bool retainsLayout : {false, true}) {
        formats.push_back({"XLSX", EFormat::Xlsx, "xl/worksheets/sheet1.xml", [retainsLayout] {
                               return MakeParams<Export::CSheetParams>([&](auto& params) {
                                   params.attributes.Set(Kavari::TExcelExportOptions::RetainLayout, retainsLayout);
                                   params.information.creationDate = u"D:20240131120000Z";
                               });
                           }});
    }
    formats.push_back({"XLS", EFormat::Xls, "cells", [] {
                           return MakeParams<Export::CSheetParams>(
                               [](auto& params) { params.information.creationDate = u"D:20240131120000Z"; });
                       }});
    formats.push_back({"TXT", EFormat::Text, "", [] { return MakeParams<Export::CTextParams>(); }});
    formats.push_back({"ALTO", EFormat::Alto, "file", [] { return MakeParams<Export::CAltoParams>(); }});
    formats.push_back({"XML", EFormat::Xml, "file", [] {
                           return MakeParams<Export::CXmlParams>([](auto& params) {
                               params.attributes = VObj::CEnumSet<Kavari::TXmlExportOptions>::All();
                               params.pictures = Export::CPictureParams();
                           });
                       }});
    formats.push_back({"JSON", EFormat::Json, "", [] { return MakeParams<Export::CJsonParams>(); }});
    formats.push_back({"XPS", EFormat::Xps, "Pages/1.fpage", [] {
                           return MakeParams<Export::CXpsParams>([](auto& params) {
                               params.information.creationDate = params.information.modificationDate = u"D:2024";
                           });
                       }});
    formats.push_back({"DjVu", EFormat::DjVu, "", [] { return MakeParams<Export::CDjvuParams>(); }});
    formats.push_back({"EPUB", EFormat::Epub, "chapter1.xhtml", [] { return MakeBookParams(); }});
    formats.push_back({"EPUB, fixed", EFormat::Epub, "page1.xhtml", [] {
                           return MakeBookParams(
                               [](auto& params) { params.layout = Kavari::TEpubExportBookLayoutMode::Fixed; });
                       }});
    formats.push_back({"FB2", EFormat::FictionBook, "file", [] { return MakeBookParams(); }});
    formats.push_back({"PPTX", EFormat::Pptx, "ppt/slides/slide1.xml", [] {
                           return MakeParams<Export::CSlideParams>([](auto& params) {
                               params.information.creationDate = params.information.modificationDate =
                                   u"D:20240131120000Z";
                           });
                       }});
    return formats;
}

std::string GetLines(const nlohmann::json& json) {
    std::string text;
    for (const auto& [name, value] : json.items()) {
        text += json.is_object() && json.contains("words") && name == "text" ? value.get<std::string>() : "";
        text += value.is_structured() ? GetLines(value) : "";
    }
    return text;
}

std::string ReadDjvuText(const std::string& djvu) {
    const CTestFolder folder;
    Tests::WriteText(folder / u"a.djvu", djvu);
    const std::string command = "djvutxt '" + VObj::ToUtf8(folder / u"a.djvu") + "'";
    const std::unique_ptr<FILE, decltype(&pclose)> output(popen(command.c_str(), "r"), &pclose);
    std::string text(100000, '\0');
    text.resize(fread(text.data(), 1, text.size(), output.get()));
    return text;
}

/// Some formats have their texts in attributes.
std::string GetText(const CWrittenFormat& format, const std::map<std::string, std::string>& parts) {
    if (format.format == EFormat::Json) {
        return GetLines(nlohmann::json::parse(parts.at("file")));
    }
    if (format.format == EFormat::DjVu) {
        return ReadDjvuText(parts.at("file"));
    }
    if (format.format == EFormat::Xls) {
        return parts.at(format.part);
    }
    if (*format.part == '\0') {
        return parts.at("file");
    }
    const CXmlElement content = Tests::ReadXml(parts.at(format.part));
    std::string text = content.text;
    for (const auto& [name, attribute] :
         {std::pair("String", "CONTENT"), {"HYP", "CONTENT"}, {"line", "text"}, {"Glyphs", "UnicodeString"}}) {
        for (const CXmlElement* const element : content.FindAll(name)) {
            text += element->Get(attribute);
        }
    }
    return text;
}

VObj::CPtr<CExportedDocument> MakeStory() {
    auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"This should encour\u00AC", 100, 100}, {u"agement be.", 100, 130}});
    page.AddParagraph(2, {{u"<b>&\"}\\ \u05E9\u05DC\u05D5\u05DD \u0001x\xD800", 100, 200}},
                      WithLooks([](auto& looks) { looks.fontName = u"<b>&\"'}\\\u0001]]>"; }));
    page.AddPicture(3, {100, 300, 400, 500});
    page.AddTable(10, {100, 300, 500, 700}, {600, 650, 700},
                  {{{0, 0, 2, 1}, u"wide"}, {{2, 0, 3, 2}, u"high"}, {{0, 1, 1, 2}, u"7"}, {{1, 1, 2, 2}, u""}});
    document->AddPage({1200, 1600});  // blank
    return document;
}

TEST(ExportWriters, KeepAnyTextAndEveryFileWellFormed) {
    const auto document = MakeStory();
    for (const CWrittenFormat& format : GetFormats()) {
        SCOPED_TRACE(format.name);
        const auto parts = Write(format.format, format.makeParams(), *document);
        const std::string text = GetText(format, parts);
        const bool keepsLines = text.find("encouragement") == std::string::npos;
        EXPECT_THAT(text, HasSubstr(keepsLines ? "encour-" : "encouragement"));
        EXPECT_THAT(text, HasSubstr(format.format == EFormat::Rtf ? "<b>&\"\\}\\\\" : "<b>&\"}\\"));
        EXPECT_THAT(text, HasSubstr(format.format == EFormat::Rtf ? "\\u1513?" : "\u05E9\u05DC\u05D5\u05DD"));
        EXPECT_THAT(text, HasSubstr("wide"));
        for (const auto& [name, content] : parts) {
            if (name.ends_with(".xml") || name.ends_with(".rels") || name.ends_with(".html")) {
                Tests::ReadXml(content);
            }
        }
    }
}

TEST(ExportWriters, TablesKeepTheirSpans) {
    const auto document = MakeStory();
    const auto flowing = [] { return MakeWordParams(Word::FormattedStream); };

    const CXmlElement docx = WriteDocx(*document, flowing());
    const auto docxCells = docx.FindAll("w:tc");
    ASSERT_EQ(docxCells.size(), 5u);
    EXPECT_EQ(docxCells[0]->FindAll("w:gridSpan").at(0)->Get("w:val"), "2");
    EXPECT_EQ(docxCells[1]->FindAll("w:vMerge").at(0)->Get("w:val"), "restart");
    EXPECT_EQ(docxCells[4]->FindAll("w:vMerge").at(0)->Get("w:val"), "continue");
    EXPECT_EQ(docx.FindAll("w:bidiVisual").at(0)->Get("w:val"), "off");

    const CXmlElement odt = Tests::ReadXml(Write(EFormat::Odt, flowing(), *document)["content.xml"]);
    const auto odtCells = odt.FindAll("table:table-cell");
    ASSERT_EQ(odtCells.size(), 4u);
    EXPECT_EQ(odtCells[0]->Get("table:number-columns-spanned"), "2");
    EXPECT_EQ(odtCells[1]->Get("table:number-rows-spanned"), "2");
    EXPECT_EQ(odt.FindAll("table:covered-table-cell").size(), 2u);

    const CXmlElement html = Tests::ReadXml(Write(EFormat::Html, MakeParams<Export::CHtmlParams>(), *document)["file"]);
    const auto htmlCells = html.FindAll("td");
    ASSERT_EQ(htmlCells.size(), 4u);
    EXPECT_EQ(htmlCells[0]->Get("colspan"), "2");
    EXPECT_EQ(htmlCells[1]->Get("rowspan"), "2");

    const CXmlElement pptx =
        Tests::ReadXml(Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)["ppt/slides/slide1.xml"]);
    const auto pptxCells = pptx.FindAll("a:tc");
    ASSERT_EQ(pptxCells.size(), 6u);
    EXPECT_EQ(pptxCells[0]->Get("gridSpan") + pptxCells[1]->Get("hMerge"), "21");
    EXPECT_EQ(pptxCells[2]->Get("rowSpan") + pptxCells[5]->Get("vMerge"), "21");

    const CXmlElement xlsx =
        Tests::ReadXml(Write(EFormat::Xlsx, MakeParams<Export::CSheetParams>(), *document)["xl/worksheets/sheet1.xml"]);
    std::vector<std::string> merged;
    std::ranges::transform(xlsx.FindAll("mergeCell"), std::back_inserter(merged),
                           [](const CXmlElement* cell) { return cell->Get("ref"); });
    EXPECT_THAT(merged, ElementsAre("A4:B4", "C4:C5"));

    EXPECT_THAT(Write(EFormat::Xls, MakeParams<Export::CSheetParams>(), *document)["cells"],
                HasSubstr("Sheet1 2,0: wide\nSheet1 2,2: high\nSheet1 3,0: 7\nSheet1 2,0 to 2,1\nSheet1 2,2 to 3,2\n"));
}

/// The page's texts may have an empty text there.
TEST(ExportWriters, CellsAreThePicturesThatTheLayoutHas) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.picture = MakePicture(page.size);
    page.AddTable(1, {100, 500, 900}, {100, 300}, {{{0, 0, 1, 1}, u"text"}, {{1, 0, 2, 1}, u""}});
    const auto table = VObj::As<DocumentProcessing::ITableBlock>(page.layout->root->children.back());
    table->SetGrid({500}, {});
    const auto countPictures = [&] {
        const auto params = MakeParams<Export::CHtmlParams>();
        return Tests::ReadXml(Write(EFormat::Html, params, *document)["file"]).FindAll("img").size();
    };
    EXPECT_EQ(countPictures(), 0u);
    for (int32_t column = 0; column < 2; ++column) {  // a text that was found counts more
        table->GetCell(column, 0).content =
            VObj::CreateObject<DocumentProcessing::IBlock>(u"DocumentProcessing.RasterPictureBlock");
    }
    EXPECT_EQ(countPictures(), 1u);
    const auto slide = Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)["ppt/slides/slide1.xml"];
    EXPECT_EQ(Tests::ReadXml(slide).FindAll("p:pic").size(), 1u);
}

TEST(ExportWriters, TablesHaveTheLinesOfTheirPage) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {100, 500}, {100, 300}, {{{0, 0, 1, 1}, u"text"}});
    const auto table = VObj::As<DocumentProcessing::ITableBlock>(page.layout->root->children.back());
    enum class ELines { All, Below, None };
    for (const ELines lines : {ELines::All, ELines::Below, ELines::None}) {
        const int32_t others = lines == ELines::All ? 0 : -1;
        table->SetColumnLineKind(0, 0, others);
        table->SetColumnLineKind(1, 0, others);
        table->SetRowLineKind(0, 0, others);
        table->SetRowLineKind(1, 0, lines == ELines::None ? -1 : 0);
        const auto has = [&](EFormat format, const VObj::CPtr<VObj::IObject>& params, const char* part,
                             std::string_view line) {
            return Write(format, params, *document)[part].find(line) != std::string::npos;
        };
        const VObj::CPtr<VObj::IObject> word = MakeWordParams(Word::Columns);
        const bool isBelow = lines == ELines::Below;
        EXPECT_EQ(has(EFormat::Docx, word, "word/document.xml", "'single'"), lines != ELines::None);
        EXPECT_EQ(has(EFormat::Docx, word, "word/document.xml", "<w:tcBorders><w:bottom w:val='single'"), isBelow);
        EXPECT_EQ(has(EFormat::Odt, word, "content.xml", "fo:border-top='none'"), lines != ELines::All);
        EXPECT_EQ(has(EFormat::Odt, word, "content.xml", "fo:border-bottom='none'"), lines == ELines::None);
        EXPECT_EQ(has(EFormat::Rtf, word, "file", "\\clbrdrt"), lines == ELines::All);
        EXPECT_EQ(has(EFormat::Rtf, word, "file", "\\clbrdrb"), lines != ELines::None);
        const auto slides = MakeParams<Export::CSlideParams>();
        EXPECT_EQ(has(EFormat::Pptx, slides, "ppt/slides/slide1.xml", "<a:lnT w='6350'><a:solidFill>"),
                  lines == ELines::All);
        EXPECT_EQ(has(EFormat::Pptx, slides, "ppt/slides/slide1.xml", "<a:lnB w='6350'><a:solidFill>"),
                  lines != ELines::None);
        const auto html = MakeParams<Export::CHtmlParams>();
        EXPECT_EQ(has(EFormat::Html, html, "file", "border:1px"), lines == ELines::All);
        EXPECT_EQ(has(EFormat::Html, html, "file", "border-bottom:1px"), isBelow);
        const auto sheet = MakeParams<Export::CSheetParams>();
        EXPECT_EQ(has(EFormat::Xlsx, sheet, "xl/styles.xml", "\"thin\""), lines == ELines::All);
    }
}

TEST(ExportWriters, LinesBesideMergedCellsEndWhereTheyDoOnTheirPage) {
    // A box to fill in stands below its name, which has more room.
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {100, 500, 900}, {100, 200, 300},
                  {{{0, 0, 2, 1}, u"name"}, {{0, 1, 1, 2}, u""}, {{1, 1, 2, 2}, u""}});
    const auto table = VObj::As<DocumentProcessing::ITableBlock>(page.layout->root->children.back());
    table->SetGrid({500}, {200});
    table->MergeCells({0, 0, 2, 1});
    table->SetRowLineKind(1, 1, -1);
    const CXmlElement docx =
        Tests::ReadXml(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"]);
    VObj::CArray<std::pair<std::size_t, std::size_t>> lines;
    for (const CXmlElement* const borders : docx.FindAll("w:tcBorders")) {
        lines.push_back({borders->FindAll("w:top").size(), borders->FindAll("w:bottom").size()});
    }
    EXPECT_EQ(lines, (VObj::CArray<std::pair<std::size_t, std::size_t>>{{1, 0}, {1, 1}, {0, 1}}));
}

/// Often those below the head differ from the others.
TEST(ExportWriters, LinesOfTablesLookAsOnTheirPageInWordProcessors) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {100, 300, 500}, {100, 200, 300, 400},
                  {{{0, 0, 1, 1}, u"Day"},
                   {{1, 0, 2, 1}, u"Place"},
                   {{0, 1, 1, 2}, u"Friday"},
                   {{1, 1, 2, 2}, u"Hall"},
                   {{0, 2, 1, 3}, u"Sunday"},
                   {{1, 2, 2, 3}, u"Barn"}});
    const auto table = VObj::As<DocumentProcessing::ITableBlock>(page.layout->root->children.back());
    table->SetGrid({300}, {200, 300});
    Tests::CDrawnPage picture(page.size);
    for (int32_t row = 0; row <= 3; ++row) {
        for (int32_t column = 0; column < 2; ++column) {
            table->SetRowLineKind(row, column, row > 0 ? 0 : -1);
        }
        for (int32_t column = 0; column <= 2 && row < 3; ++column) {
            table->SetColumnLineKind(column, row, -1);
        }
        const int32_t y = 100 * (row + 1);
        // A scan may have lost half of one.
        const VObj::CRect line = row == 1 ? VObj::CRect{300, y - 2, 800, y + 2} : VObj::CRect{100, y - 2, 800, y};
        if (row > 0) {
            picture.Fill(line, row == 1 ? 0 : 190);
        }
        if (row == 1) {
            picture.Color(line, Kavari::CBlockColor::FromChannels(0, 128, 64));
        }
    }
    page.picture = picture.MakeDocument();
    const VObj::CPtr<VObj::IObject> word = MakeWordParams(Word::Columns);
    const CXmlElement docx = WriteDocx(*document, word);
    VObj::CArray<std::string> below;
    for (const CXmlElement* const border : docx.FindAll("w:bottom")) {
        below.push_back(border->Get("w:val") + border->Get("w:sz") + border->Get("w:color"));
    }
    const std::string head = "single8008040";
    const std::string other = "single4BEBEBE";
    EXPECT_THAT(below, ElementsAre("none", head, head, other, other, other, other));
    EXPECT_THAT(Write(EFormat::Odt, word, *document)["content.xml"], HasSubstr("fo:border-bottom='1pt solid #008040'"));
    EXPECT_THAT(Write(EFormat::Rtf, word, *document)["file"], HasSubstr("\\clbrdrb\\brdrs\\brdrw20\\brdrcf"));
}

TEST(ExportWriters, ThinLinesBetweenColumnsStayThinBesideThickOnesBetweenRows) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(
        1, {100, 300, 500}, {100, 200, 300},
        {{{0, 0, 1, 1}, u"Day"}, {{1, 0, 2, 1}, u"Place"}, {{0, 1, 1, 2}, u"7 May"}, {{1, 1, 2, 2}, u"Mill"}});
    VObj::As<DocumentProcessing::ITableBlock>(page.layout->root->children.back())->SetGrid({300}, {200});
    Tests::CDrawnPage picture(page.size);
    for (const int32_t y : {100, 200, 300}) {
        picture.Fill({100, y - 5, 500, y + 5}, 0);
    }
    for (const int32_t x : {100, 300, 500}) {
        picture.Fill({x - 1, 100, x + 1, 300}, 0);
    }
    page.picture = picture.MakeDocument();
    const CXmlElement docx = WriteDocx(*document, MakeWordParams(Word::Columns));
    EXPECT_EQ(docx.FindAll("w:tblBorders").at(0)->FindAll("w:bottom").at(0)->Get("w:sz"), "18");
    std::set<std::string> between;
    for (const CXmlElement* const borders : docx.FindAll("w:tcBorders")) {
        between.insert(borders->FindAll("w:left").at(0)->Get("w:sz"));
    }
    EXPECT_THAT(between, ElementsAre("4"));
}

TEST(ExportWriters, SheetsHaveNoCommaInNumbersWhateverTheHostHas) {
    const auto document = MakeStory();
    const auto write = [&] { return Write(EFormat::Xlsx, MakeParams<Export::CSheetParams>(), *document); };
    const std::string sheet = write()["xl/worksheets/sheet1.xml"];
    EXPECT_THAT(sheet, testing::ContainsRegex("=\"[0-9]+\\.[0-9]"));
    const Tests::CCommaInNumbers comma;
    EXPECT_EQ(write()["xl/worksheets/sheet1.xml"], sheet);
}

TEST(ExportWriters, FailedExportsChangeNothing) {
    const auto document = MakeStory();
    for (const CWrittenFormat& format : GetFormats()) {
        SCOPED_TRACE(format.name);
        const CTestFolder folder;
        const VObj::CUnicodeString path = folder / u"file";
        Tests::WriteText(path, "old");
        for (int cancelAt = 1;; ++cancelAt) {
            CExportHost host;
            host.cancelAt = cancelAt;
            if (VObj::Swallow<VObj::CUserException>(
                    [&] { WriteAs(format.format, format.makeParams(), *document, path, host); })) {
                EXPECT_GT(cancelAt, 3);
                break;
            }
            ASSERT_EQ(Tests::ReadText(path), "old");
            ASSERT_EQ(VObj::FileSystem::List(folder.Path()).size(), 1u);
        }
        EXPECT_NE(Tests::ReadText(path), "old");
    }
    std::set<EFormat> tried{EFormat::DjVu};  // whose programs would take long
    for (const CWrittenFormat& format : GetFormats()) {
        if (!tried.insert(format.format).second) {
            continue;
        }
        SCOPED_TRACE(format.name);
        const CTestFolder folder;
        const VObj::CUnicodeString path = folder / u"file";
        CExportHost first;
        WriteAs(format.format, format.makeParams(), *document, path, first);
        const std::string whole = Tests::ReadText(path);
        Tests::ForEveryFailure(
            [&] {
                VObj::FileSystem::DelTree(folder / u"file_files");
                Tests::WriteText(path, "old");
            },
            [&] {
                CExportHost host;
                WriteAs(format.format, format.makeParams(), *document, path, host);
            },
            [&](bool hasSucceeded) {
                // Old or new, and whole. What fails last of all comes too late for the old file.
                const std::string content = Tests::ReadText(path);
                EXPECT_TRUE(content == whole || (content == "old" && !hasSucceeded));
            });
    }
}

TEST(ExportWriters, HiddenWordsAreInNoPart) {
    class CHiding final : public Export::IPaintedOverRegionsCallback {
    public:
        VObj::CArray<VObj::CPtr<Image::IRegion>> GetRegions(int32_t page) override {
            if (page != 0) {
                return {};
            }
            const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
            region->SetRects({{165, 205, 170, 210}});
            return {region};
        }
        Kavari::CBlockColor GetColor(int32_t) override { return Kavari::BlackColor; }
        bool KeepsText(int32_t) override { return false; }
    };
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"the secret word", 100, 200}});
    const auto hiding = VObj::Make<CHiding>();
    for (const CWrittenFormat& format : GetFormats()) {
        SCOPED_TRACE(format.name);
        for (const auto& [name, content] : Write(format.format, format.makeParams(), *document, hiding.Get())) {
            EXPECT_THAT(content, Not(HasSubstr("secret"))) << name;
        }
        EXPECT_THAT(GetText(format, Write(format.format, format.makeParams(), *document, hiding.Get())),
                    AllOf(HasSubstr("word"), Not(HasSubstr("secret"))));
    }
}

TEST(ExportWriters, EqualExportsAreEqualFiles) {
    const auto document = MakeStory();
    for (const CWrittenFormat& format : GetFormats()) {
        EXPECT_EQ(Write(format.format, format.makeParams(), *document),
                  Write(format.format, format.makeParams(), *document))
            << format.name;
    }
}

TEST(ExportWriters, CellsAreNumbersOnlyIfTheyLookTheSame) {
    const auto document = VObj::Make<CExportedDocument>();
    const std::pair<const char16_t*, const char*> texts[] = {{u"12", "12"},
                                                             {u"-1,234.50", "-1234.5"},
                                                             {u"12.5%", "0.125"},
                                                             {u"0.5", "0.5"},
                                                             {u"007", ""},
                                                             {u"1/2", ""},
                                                             {u"12,34", "12.34"},
                                                             {u"1.234,50", "1234.5"},
                                                             {u"12.05.14", ""},
                                                             {u"1,2", ""},
                                                             {u"21 %", "0.21"},
                                                             {u"1,23,456", ""},
                                                             {u"1.", ""},
                                                             {u"-", ""},
                                                             {u"1,234,567", "1234567"},
                                                             {u"$1,234.50", "1234.5"},
                                                             {u"\u20ac -9.32", "-9.32"},
                                                             {u"-9.32 \u20ac", "-9.32"},
                                                             {u"\u20ac", ""},
                                                             {u"$5$", ""},
                                                             {u"12345678901234567", ""}};
    auto& page = document->AddPage();
    int top = 100;
    int number = 0;
    for (const auto& [text, value] : texts) {
        page.AddParagraph(++number, {{text, 100, top += 50}});
    }
    const CXmlElement sheet =
        Tests::ReadXml(Write(EFormat::Xlsx, MakeParams<Export::CSheetParams>(), *document)["xl/worksheets/sheet1.xml"]);
    const auto cells = sheet.FindAll("c");
    ASSERT_EQ(cells.size(), std::size(texts));
    for (std::size_t i = 0; i < cells.size(); ++i) {
        const bool isNumber = *texts[i].second != '\0';
        EXPECT_EQ(cells[i]->text, isNumber ? texts[i].second : VObj::ToUtf8(texts[i].first));
        EXPECT_EQ(cells[i]->Get("t") == "inlineStr", !isNumber) << cells[i]->text;
    }
}

TEST(ExportWriters, RowsOfSheetsHaveRoomForTheLinesOfTheirCells) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {100, 300, 600}, {100, 200, 300},
                  {{{0, 0, 1, 1}, u""}, {{1, 0, 2, 1}, u"2008"}, {{0, 1, 1, 2}, u"Total"}, {{1, 1, 2, 2}, u"7"}});
    page.texts->SetRecognizedText(Tests::IdOf(2),
                                  Tests::Recognized({{u"Companies that", 110, 110}, {u"were analysed", 110, 150}}),
                                  Synthesis::TParagraphExtraction::SingleLines);
    const CXmlElement sheet =
        Tests::ReadXml(Write(EFormat::Xlsx, MakeParams<Export::CSheetParams>(), *document)["xl/worksheets/sheet1.xml"]);
    const auto rows = sheet.FindAll("row");
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_NEAR(std::stod(rows[0]->Get("ht")), 24, 1);
    EXPECT_EQ(rows[1]->Get("ht"), "");
}

TEST(ExportWriters, OldSpreadsheetsEndWhereTheirFormatDoes) {
    const auto document = VObj::Make<CExportedDocument>();
    VObj::CArray<int32_t> rows(70001);
    std::iota(rows.begin(), rows.end(), 100);
    document->AddPage().AddTable(10, {100, 300}, rows, {{{0, 0, 1, 70000}, u"high"}});
    document->AddPage().AddParagraph(1, {{u"next", 100, 100}});
    const CTestFolder folder;
    CExportHost host;
    WriteAs(EFormat::Xls, MakeParams<Export::CSheetParams>(), *document, folder / u"a", host);
    EXPECT_EQ(Tests::ReadXls(Tests::ReadText(folder / u"a")), "Sheet1 0,0: high\nSheet1 0,0 to 65535,0\n");
    EXPECT_THAT(host.events, ElementsAre(Export::EExportEvent::XlsRowsCut));

    // Long texts go on from one record to the next.
    const auto longTexts = VObj::Make<CExportedDocument>();
    VObj::CUnicodeString text;
    for (int i = 0; i < 5000; ++i) {
        text += u"word ";
    }
    longTexts->AddPage({300000, 1000}).AddParagraph(1, {{text.c_str(), 100, 100}});
    EXPECT_EQ(Write(EFormat::Xls, MakeParams<Export::CSheetParams>(), *longTexts)["cells"],
              "Sheet1 0,0: " + VObj::ToUtf8(text.substr(0, text.size() - 1)) + "\n");
}

TEST(ExportWriters, OldSpreadsheetsHavePicturesWhereLayoutsAreKept) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"text", 100, 100}});
    page.AddPicture(2, {100, 300, 400, 500});
    page.AddPicture(3, {500, 300, 700, 500});
    const auto params = [](bool keepsLayout) {
        return MakeParams<Export::CSheetParams>([&](auto& own) {
            own.attributes.Set(Kavari::TExcelExportOptions::RetainLayout, keepsLayout);
            own.pictures->jpegQuality = 100;
        });
    };
    const auto file = Write(EFormat::Xls, params(true), *document);
    EXPECT_EQ(file.at("pictures"), "2 of 2 are whole; 1,3 to 3,4; 4,3 to 5,4");
    EXPECT_EQ(file.at("cells"), "Page 1 1,1: text\nPage 1 3,1 to 3,2\n");
    EXPECT_EQ(Write(EFormat::Xls, params(false), *document).at("pictures"), "");
}

TEST(ExportWriters, HtmlHasATitleAndFontsForEveryMachine) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"The first line", 200, 300}});
    const std::string html = Write(EFormat::Html, MakeParams<Export::CHtmlParams>(), *document)["file"];
    EXPECT_THAT(html, HasSubstr("<title>The first line</title>"));
    EXPECT_THAT(html, testing::ContainsRegex("serif|monospace"));
}

TEST(ExportWriters, BooksAreSplitAtHeadings) {
    const auto document = MakeChapters();
    const auto parts = Write(EFormat::Html, MakeParams<Export::CHtmlParams>([](auto& params) {
                                 params.partition = Kavari::THtmlExportPartitionMode::Heading1;
                             }),
                             *document);
    ASSERT_EQ(parts.size(), 3u);
    std::vector<std::string> links;
    const CXmlElement first = Tests::ReadXml(parts.at("file"));
    for (const CXmlElement* const link : first.FindAll("a")) {
        links.push_back(link->Get("href") + " " + link->text);
    }
    EXPECT_THAT(links,
                ElementsAre("file_files/part2.html#heading2 Two & more", "file_files/part3.html#heading3 Three"));
    EXPECT_EQ(Tests::ReadXml(parts.at("part3.html")).FindAll("h1").at(0)->Get("id"), "heading3");

    auto epub = Write(EFormat::Epub, MakeBookParams(), *document);
    EXPECT_EQ(Tests::ReadXml(epub["book.opf"]).FindAll("itemref").size(), 3u);
    EXPECT_EQ(Tests::ReadXml(epub["chapter2.xhtml"]).FindAll("body").at(0)->text, "\nTwo & more\ntext\n");
    EXPECT_THAT(GetTexts(Tests::ReadXml(epub["contents.xhtml"]).FindAll("a")),
                ElementsAre("One", "Two & more", "Three"));
    epub = Write(EFormat::Epub,
                 MakeBookParams([](auto& params) { params.version = Kavari::TEpubExportVersion::Ver201; }), *document);
    EXPECT_EQ(Tests::ReadXml(epub["contents.ncx"]).FindAll("content").at(1)->Get("src"), "chapter2.xhtml#heading2");
    const CXmlElement fb2 = Tests::ReadXml(Write(EFormat::FictionBook, MakeBookParams(), *document)["file"]);
    EXPECT_THAT(GetTexts(fb2.FindAll("title")), ElementsAre("One", "Two & more", "Three"));

    // The same headings are named styles elsewhere. What looks otherwise than its style says so.
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::FormattedStream), *document);
    EXPECT_THAT(docx["word/document.xml"],
                testing::ContainsRegex("<w:pStyle w:val='Heading1'/>[^O]*<w:b w:val='0'/>[^O]*>One<"));
    EXPECT_THAT(docx["word/styles.xml"], testing::ContainsRegex("w:styleId='Heading1'>[^I]*<w:b/>[^I]*w:val='36'"));
}

TEST(ExportWriters, AddressesLeadToFilesOfAnyName) {
    const auto document = MakeBook();
    document->pages[0]->picture = MakePicture(document->pages[0]->size);
    document->pages[0]->AddPicture(20, {200, 1000, 600, 1400});
    const auto params = MakeParams<Export::CHtmlParams>([](auto& own) { own.sideFolder = u"100% \u00E4 #1_files"; });
    EXPECT_THAT(Write(EFormat::Html, params, *document)["file"],
                testing::HasSubstr("src='100%25%20%C3%A4%20%231_files/picture1."));
}

TEST(ExportWriters, LightTextIsNotLostWithItsGround) {
    using enum Kavari::TBackgroundColorMode;
    const auto document = VObj::Make<CExportedDocument>();
    const auto makeLight = WithLooks([](auto& looks) {
        looks.textColor = Kavari::WhiteColor;
        looks.backgroundColor = {0x800000};
    });
    document->AddPage().AddParagraph(1, {{u"A head", 200, 200}}, makeLight);
    const std::pair<Kavari::TBackgroundColorMode, std::vector<std::string>> cases[] = {
        {DontSave, {}}, {BlackWhite, {"FFFFFF", "000000"}}, {ColorForInverted, {"FFFFFF", "000080"}}};
    for (const auto& [mode, colors] : cases) {
        auto parts =
            Write(EFormat::Pptx,
                  MakeParams<Export::CSlideParams>([&](auto& params) { params.backgroundColors = mode; }), *document);
        const CXmlElement slide = Tests::ReadXml(parts["ppt/slides/slide1.xml"]);
        std::vector<std::string> found;
        for (const CXmlElement* const color : slide.FindAll("a:srgbClr")) {
            found.push_back(color->Get("val"));
        }
        EXPECT_EQ(found, colors) << static_cast<int>(mode);
    }
}

TEST(ExportWriters, CellsAreFilledWithTheGroundOfTheirLetters) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(10, {100, 500, 900}, {600, 650}, {{{0, 0, 1, 1}, u"all"}, {{1, 0, 2, 1}, u"the first word"}});
    for (const int number : {11, 12}) {
        const auto text = Tests::FindText(*page.texts, number);
        TextLayout::CParagraph paragraph = *text->GetParagraphs().front();
        paragraph.params = {};
        TextLayout::CCharParams looks;
        looks.backgroundColor = {0x800000};
        paragraph.params.Append(3, looks);
        paragraph.params.Append(paragraph.GetLength() - 3, {});
        paragraph.format.alignment = TextLayout::EAlignment::Center;
        text->SetParagraphs({std::make_shared<TextLayout::CParagraph>(std::move(paragraph))});
    }
    const auto word = MakeWordParams(Word::FormattedStream);
    const struct {
        EFormat format;
        VObj::CPtr<VObj::IObject> params;
        const char* part;
        const char* ofCell;
        const char* ofLetters;
    } cases[] = {
        {EFormat::Docx, word, "word/document.xml", "w:fill='000080'/></w:tcPr>", "w:fill='000080'/></w:rPr>"},
        {EFormat::Odt, word, "content.xml", "cell-properties fo:background-color='#000080'",
         "' fo:background-color='#000080'"},
        {EFormat::Rtf, word, "file", "\\clcbpat1", "\\chcbpat1"},
        {EFormat::Pptx, MakeParams<Export::CSlideParams>(), "ppt/slides/slide1.xml",
         "<a:solidFill><a:srgbClr val='000080'/></a:solidFill></a:tcPr>", "<a:highlight><a:srgbClr val='000080'/>"},
        {EFormat::Html, MakeParams<Export::CHtmlParams>(), "file", "vertical-align:top;background-color:#000080}",
         "pt;background-color:#000080}"},
    };
    for (const auto& test : cases) {
        const std::string text = Write(test.format, test.params, *document)[test.part];
        EXPECT_THAT(text, HasSubstr(test.ofCell));
        const std::size_t first = text.find(test.ofLetters);
        EXPECT_EQ(text.find(test.ofLetters, first + 1) == text.npos, first != text.npos) << test.ofLetters;
    }
    const std::string slide = Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)[cases[3].part];
    EXPECT_THAT(slide, HasSubstr("<a:p><a:pPr algn='ctr'>"));
}

/// Gives a page a picture of greys, which `levelAt` tells for each place.
template <class TPage, class Function>
static void Paint(TPage& page, const Function& levelAt) {
    struct CRows final : Image::IRGBImageFetcher {
        const Function& level;
        explicit CRows(const Function& own) : level(own) {}
        void Fetch(int32_t row, Image::IByteRowsSink& sink) override {
            int32_t place = 0;
            std::ranges::generate(sink.GetRowBuffer(row), [&] { return level(place++ / 3, row); });
        }
    } rows(levelAt);
    const auto services = Tests::GetImageServices();
    page.picture = VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
                       ->Create(services->FromRows(*services->MakeInfo(page.size, 300, 300), rows), nullptr)
                       .front();
}

TEST(ExportWriters, CellsHaveTheGroundsOfThePageButNoShadowsAndMarkers) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    // A head of two cells, one of them empty; a row with a marker behind its word; a row where a shadow is darkest; a
    // row that reaches further than its dark bar.
    page.AddTable(10, {200, 600, 1000}, {300, 400, 500, 600, 800},
                  {{{0, 0, 1, 1}, u"Head"},
                   {{1, 0, 2, 1}, u""},
                   {{0, 1, 1, 2}, u"marked"},
                   {{1, 1, 2, 2}, u""},
                   {{0, 2, 1, 3}, u"dark"},
                   {{1, 2, 2, 3}, u""},
                   {{0, 3, 2, 4}, u"on a bar"}});
    Paint(page, [](int32_t x, int32_t y) {
        const bool isHead = x >= 200 && x < 1000 && y >= 300 && y < 400;
        const bool isMarked = x >= 200 && x < 600 && y >= 425 && y < 475;
        const bool isBar = x >= 200 && x < 1000 && y >= 650 && y < 770;
        const int32_t shadow = x >= 200 && x < 1000 ? std::max(40 - std::abs(y - 550) / 10, 0) : 0;
        return static_cast<uint8_t>(isHead ? 200 : isMarked ? 180 : isBar ? 50 : y < 500 ? 250 : 250 - shadow);
    });
    const CXmlElement docx = WriteDocx(*document, MakeWordParams(Word::FormattedStream));
    std::vector<std::string> grounds;
    for (const CXmlElement* const shade : docx.FindAll("w:shd")) {
        grounds.push_back(shade->Get("w:fill"));
    }
    EXPECT_EQ(grounds, (std::vector<std::string>{"CCCCCC", "CCCCCC", "333333"}));
}

TEST(ExportWriters, PicturesBetweenTheTextsOfCellsAreNoGrounds) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    const VObj::CRect photo{300, 300, 900, 700};
    page.AddPicture(9, photo);
    page.AddTable(10, {200, 600, 1000}, {400, 500}, {{{0, 0, 1, 1}, u"be"}, {{1, 0, 2, 1}, u"in"}});
    Paint(page, [&](int32_t x, int32_t y) {
        return static_cast<uint8_t>(photo.IncludesRect({x, y, x + 1, y + 1}) ? 4 : 255);
    });
    EXPECT_TRUE(WriteDocx(*document, MakeWordParams(Word::FormattedStream)).FindAll("w:shd").empty());
}

TEST(ExportWriters, CellsWithWhiteLinesBetweenThemKeepTheirGrounds) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddTable(10, {200, 600, 1000}, {300, 400, 500},
                  {{{0, 0, 1, 1}, u"Yoga"}, {{1, 0, 2, 1}, u"Boxing"}, {{0, 1, 1, 2}, u"Dance"}, {{1, 1, 2, 2}, u""}});
    Paint(page, [](int32_t x, int32_t y) {
        const auto isBetween = [](int32_t place) { return (place + 8) % 100 < 16; };
        const bool isCell = x >= 200 && x < 1000 && y >= 300 && y < 500 && !isBetween(y);
        return static_cast<uint8_t>(isCell ? 220 : 250);
    });
    const CXmlElement docx = WriteDocx(*document, MakeWordParams(Word::FormattedStream));
    EXPECT_EQ(docx.FindAll("w:shd").size(), 4u);
}

TEST(ExportWriters, GroundsGoOnInCellsThatArePaleOrFullOfLetters) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddTable(10, {200, 400, 600, 1000}, {300, 400, 500, 600},
                  {{{0, 0, 1, 1}, u"Rate"},
                   {{1, 0, 2, 1}, u"5%"},
                   {{2, 0, 3, 1}, u""},
                   {{0, 1, 1, 2}, u"full"},
                   {{1, 1, 2, 2}, u"4%"},
                   {{2, 1, 3, 2}, u""},
                   {{0, 2, 1, 3}, u"paper"},
                   {{1, 2, 2, 3}, u""},
                   {{2, 2, 3, 3}, u""}});
    Paint(page, [](int32_t x, int32_t y) {
        const bool isCell = x >= 200 && x < 1000 && y >= 300 && y < 500;
        const bool isLetter = x >= 200 && x < 400 && y >= 400 && y < 500 && x % 25 < 8;
        return static_cast<uint8_t>(isLetter ? 40 : !isCell ? 237 : x >= 400 && x < 600 ? 230 : y < 400 ? 225 : 224);
    });
    const CXmlElement docx = WriteDocx(*document, MakeWordParams(Word::FormattedStream));
    std::vector<std::string> grounds;
    for (const CXmlElement* const shade : docx.FindAll("w:shd")) {
        grounds.push_back(shade->Get("w:fill"));
    }
    ASSERT_EQ(grounds.size(), 6u);
    EXPECT_EQ(grounds[3], grounds[0]);
    EXPECT_EQ(grounds[5], grounds[2]);
}

TEST(ExportWriters, BarsBehindTotalsMayBeginWithinACell) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddTable(10, {200, 800, 1000}, {300, 400}, {{{0, 0, 1, 1}, u""}, {{1, 0, 2, 1}, u"9.50"}});
    page.texts->SetRecognizedText(Tests::IdOf(11), Tests::Recognized({{u"Total", 600, 330}}),
                                  Synthesis::TParagraphExtraction::SingleLines);
    auto& table = dynamic_cast<DocumentProcessing::ITableBlock&>(*page.layout->root->children.front());
    table.AddColumnLine(800);
    for (int32_t line = 0; line < 3; ++line) {
        table.SetColumnLineKind(line, 0, -1);
    }
    const auto total = Tests::FindText(*page.texts, 11);
    TextLayout::CParagraph paragraph = *total->GetParagraphs().front();
    TextLayout::CCharParams looks;
    looks.backgroundColor = {0xC8C8C8};
    paragraph.params = {};
    paragraph.params.Append(paragraph.GetLength(), looks);
    total->SetParagraphs({std::make_shared<TextLayout::CParagraph>(std::move(paragraph))});
    Paint(page, [](int32_t x, int32_t y) {
        return static_cast<uint8_t>(x >= 580 && x < 1000 && y >= 300 && y < 400 ? 200 : 250);
    });
    const CXmlElement docx = WriteDocx(*document);
    const auto columns = docx.FindAll("w:gridCol");
    ASSERT_EQ(columns.size(), 3u);
    EXPECT_NEAR(std::stoi(columns[0]->Get("w:w")), 380 * 1440 / 300, 30);
    EXPECT_EQ(docx.FindAll("w:shd").size(), 2u);
}

TEST(ExportWriters, MarkedWordsThatFillTheirRowAreNoGroundOfIt) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddTable(10, {200, 400, 600}, {300, 330},
                  {{{0, 0, 1, 1}, u"Server"}, {{1, 0, 2, 1}, u": Heron 5.0 and above"}});
    auto& table = dynamic_cast<DocumentProcessing::ITableBlock&>(*page.layout->root->children.front());
    table.AddColumnLine(400);
    for (int32_t line = 0; line < 3; ++line) {
        table.SetColumnLineKind(line, 0, -1);
    }
    const auto text = Tests::FindText(*page.texts, 12);
    TextLayout::CParagraph paragraph = *text->GetParagraphs().front();
    TextLayout::CCharParams looks;
    paragraph.params = {};
    paragraph.params.Append(2, looks);
    looks.backgroundColor = {0xC8C8C8};
    paragraph.params.Append(paragraph.GetLength() - 2, looks);
    text->SetParagraphs({std::make_shared<TextLayout::CParagraph>(std::move(paragraph))});
    Paint(page, [](int32_t x, int32_t y) {
        return static_cast<uint8_t>(x >= 425 && x < 600 && y >= 300 && y < 330 ? 200 : 250);
    });
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_EQ(docx.FindAll("w:shd").size(), 1u);
    for (const CXmlElement* const cell : docx.FindAll("w:tcPr")) {
        EXPECT_TRUE(cell->FindAll("w:shd").empty());
    }
}

TEST(ExportWriters, TextsOnABarAreFilledUpToItsEnds) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 5, {200, 262, 260, 265});  // to write on
    page.AddText(1, {{u"a heading on a bar", 200, 300}, {u"the text below it", 200, 400}});
    page.AddParagraph(2, {{u"marked", 200, 600}});
    page.AddParagraph(3, {{u"in a shadow", 200, 900}});
    page.AddParagraph(4, {{u"on a bar that fades", 200, 1400}});
    Paint(page, [](int32_t x, int32_t y) {
        const bool isBar = x >= 180 && x < 1000 && y >= 280 && y < 340;
        const bool isMarked = x >= 198 && x < 262 && y >= 598 && y < 622;
        const bool isFading = x >= 180 && x < 1000 && y >= 1380 && y < 1440;
        return static_cast<uint8_t>(isBar      ? 200
                                    : isMarked ? 180
                                    : isFading ? 100 + 150 * std::max(x - 500, 0) / 500
                                               : 250 - std::max(40 - std::abs(y - 910) / 10, 0));
    });
    const CXmlElement docx = WriteDocx(*document);
    ASSERT_EQ(docx.FindAll("w:shd").size(), 2u);
    EXPECT_EQ(docx.FindAll("w:shd")[0]->Get("w:fill"), "CFCFCF");
    // 20 pixels are 5 points.
    const auto borders = docx.FindAll("w:pBdr");
    ASSERT_EQ(borders.size(), 3u);
    EXPECT_NEAR(std::stoi(borders[1]->FindAll("w:left")[0]->Get("w:space")), 5, 1);
}

TEST(ExportWriters, TablesOnABarAreAsLargeAsThat) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddTable(10, {200, 400, 600}, {300, 340}, {{{0, 0, 1, 1}, u"Paid"}, {{1, 0, 2, 1}, u"Due"}});
    page.AddParagraph(1, {{u"a text below the bar", 200, 600}});
    Paint(page, [](int32_t x, int32_t y) {
        return static_cast<uint8_t>(x >= 180 && x < 1000 && y >= 270 && y < 370 ? 60 : 250);
    });
    const CXmlElement docx = WriteDocx(*document);
    int32_t width = 0;
    for (const CXmlElement* const column : docx.FindAll("w:gridCol")) {
        width += std::stoi(column->Get("w:w"));
    }
    EXPECT_NEAR(width, 820 * 1440 / 300, 60);
}

TEST(ExportWriters, LogosOnABarAreWholeAndNoLargerThanOnThePage) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddParagraph(1, {{u"Skerry Line", 200, 300}});
    page.AddPicture(2, {870, 300, 930, 320});  // a part of it
    page.AddParagraph(3, {{u"a text below the bar", 200, 600}});
    Paint(page, [](int32_t x, int32_t y) {
        const bool isBar = x >= 180 && x < 1000 && y >= 260 && y < 360;
        const bool isLogo = x >= 850 && x < 950 && y >= 290 && y < 330;
        return static_cast<uint8_t>(isBar && !isLogo ? 60 : 250);
    });
    const auto pictures = WriteDocx(*document).FindAll("wp:extent");
    ASSERT_EQ(pictures.size(), 1u);
    constexpr int32_t unitsPerPixel = 3048;
    EXPECT_NEAR(std::stoi(pictures[0]->Get("cx")) / unitsPerPixel, 100, 12);
    EXPECT_NEAR(std::stoi(pictures[0]->Get("cy")) / unitsPerPixel, 40, 12);
}

/// Other letters take room from the gap, and need none behind the line.
TEST(ExportWriters, BarsWithWordsAtBothEndsAreNotLonger) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddParagraph(1, {{u"Mill                                                            Note", 200, 300}});
    page.AddParagraph(
        2, {{u"a text below the bar that reaches further to the right than the bar itself does.", 200, 600}});
    Paint(page, [](int32_t x, int32_t y) {
        return static_cast<uint8_t>(x >= 180 && x < 900 && y >= 280 && y < 340 ? 60 : 250);
    });
    const CXmlElement docx = WriteDocx(*document);
    const int32_t margin = std::stoi(docx.FindAll("w:pgMar").at(0)->Get("w:right"));
    EXPECT_NEAR(margin + std::stoi(docx.FindAll("w:ind").at(0)->Get("w:right")), (1200 - 900) * 1440 / 300, 48);
}

TEST(ExportWriters, ColumnsOnAGroundAreFilledFromTopToBottom) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddText(1, {{u"Address", 60, 200}, {u"2 Quay Street", 60, 240}});
    page.AddText(2, {{u"I have worked in mills and on farms", 500, 200}, {u"since I left school", 500, 240}});
    Paint(page, [](int32_t x, int32_t) {  // with a shadow along the right edge, and what lies beside the paper
        return static_cast<uint8_t>(x < 400 ? 100 : x < 1130 ? 250 - std::max(x - 1000, 0) / 2 : 0);
    });
    const struct {
        EFormat format;
        const char* part;
        const char* ground;
    } cases[] = {
        {EFormat::Docx, "word/document.xml", "<wp:extent cx='1219200' cy='4876800'/>"},
        {EFormat::Odt, "content.xml", "svg:width='96pt' svg:height='384pt'"},
        {EFormat::Rtf, "file", "\\picwgoal1920\\pichgoal7680"},
    };
    for (const auto& test : cases) {
        const std::string text = Write(test.format, MakeWordParams(Word::Columns), *document)[test.part];
        EXPECT_THAT(text, HasSubstr(test.ground));
        EXPECT_EQ(text.find(test.ground), text.rfind(test.ground));
    }
    EXPECT_EQ(WriteDocx(*document).FindAll("wp:extent").size(), 1u);
}

TEST(ExportWriters, BarsAcrossThePaperStayWholeBehindAPictureAndItsTitle) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddPicture(1, {60, 40, 200, 120});
    page.AddParagraph(2, {{u"Corner Slice", 60, 140}});
    page.AddParagraph(3, {{u"Open from Tuesday to Sunday", 60, 400}});
    Paint(page, [](int32_t, int32_t y) { return static_cast<uint8_t>(y < 220 ? 100 : 250); });
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_THAT(docx, testing::ContainsRegex("<wp:extent cx='3657600' cy='6[67][0-9]*'/>"));
    EXPECT_THAT(docx, testing::Not(HasSubstr("<w:shd ")));
    const std::string slide =
        Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)["ppt/slides/slide1.xml"];
    EXPECT_THAT(slide, testing::ContainsRegex("cx='3657600' cy='6[67][0-9]*'/></a:xfrm><a:prstGeom prst='rect'>"
                                              "<a:avLst/></a:prstGeom><a:solidFill>"));
}

TEST(ExportWriters, SlidesHaveTheGroundOfTheirPage) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 800});
    Paint(page, [](int32_t, int32_t) { return uint8_t{0x20}; });
    const auto makeLight = WithLooks([](auto& looks) {
        looks.textColor = Kavari::WhiteColor;
        looks.backgroundColor = {0x202020};
    });
    page.AddParagraph(1, {{u"light on dark", 100, 100}}, makeLight);
    const std::string slide =
        Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)["ppt/slides/slide1.xml"];
    EXPECT_THAT(slide, HasSubstr("<p:bg><p:bgPr><a:solidFill><a:srgbClr val='202020'/>"));
    EXPECT_THAT(slide, testing::Not(HasSubstr("<a:highlight>")));
}

TEST(ExportWriters, PhotographedSheetsHaveNoGroundOfTheirDesk) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddText(1, {{u"I have moved to another town", 400, 600}, {u"and ask for my letters", 400, 640}});
    Paint(page, [](int32_t x, int32_t y) {
        return static_cast<uint8_t>(x > 350 && x < 1100 && y > 500 && y < 1100 ? 250 : 40);
    });
    const std::string slide =
        Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)["ppt/slides/slide1.xml"];
    EXPECT_THAT(slide, testing::Not(HasSubstr("<p:bg>")));
}

TEST(ExportWriters, SlidesAreAsLargeAsTheLargestPage) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage({1500, 3000}).AddParagraph(1, {{u"small", 300, 600}});
    document->AddPage({3000, 1500});
    auto parts = Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document);
    const CXmlElement size = *Tests::ReadXml(parts["ppt/presentation.xml"]).FindAll("p:sldSz").at(0);
    EXPECT_EQ(size.Get("cx") + " " + size.Get("cy"), "9144000 9144000");
    // The page stands in the middle: 750 pixels were added on its left.
    const CXmlElement place = *Tests::ReadXml(parts["ppt/slides/slide1.xml"]).FindAll("a:off").at(0);
    EXPECT_EQ(place.Get("x"), std::to_string((300 + 750) * 914400 / 300));
}

TEST(ExportWriters, SelectionsHaveNothingElse) {
    class CHost final : public Kavari::IProcessingCallback {
        void ProcessMessages() override {}
        bool IsCancelled() override { return false; }
        void SetProgress(int32_t) override {}
        void ReportMessage(const Kavari::CProcessingMessage&) override {}
        void BeginStage() override {}
        void EndStage() override {}
    } host;
    const auto document = MakeStory();
    Tests::CExportedPage& page = *document->pages.front();
    const auto element = [&](int number) { return page.texts->FindElement(Tests::IdOf(number)); };
    const auto exporter = VObj::CreateObject<Export::IExporter>(u"OCRExport.Exporter");
    const auto select = [&](const VObj::CArray<Export::CClipboardItem>& items) {
        const CTestFolder folder;
        exporter->ExportToClipboard(Export::EClipboardFormat::Text, folder / u"a", *page.layout, host, items, 0);
        EXPECT_EQ(VObj::FileSystem::List(folder.Path()).size(), 1u);
        return Tests::ReadText(folder / u"a");
    };
    EXPECT_EQ(select({{element(1), 0, 5, 0, 11, {}}, {element(1), 0, 12, 0, 27, {}}}), "should\nencouragement");
    // The lower right part: what begins above goes on there.
    EXPECT_EQ(select({{element(10), 0, 0, 0, 0, {1, 1, 3, 2}}}), "\thigh");
    const auto table = VObj::As<DocumentProcessing::ITableBlock>(page.layout->root->children.back());
    table->AddColumnLine(300);
    table->GetCell(1, 0).content->id = Tests::IdOf(12);
    EXPECT_EQ(select({{element(12), 0, 0, 0, 2, {}}}), "hi");
    EXPECT_INTERNAL_ERROR(select({{element(1), 0, 5, 0, 99, {}}}));
}

TEST(ExportWriters, RefuseUnknownFormatsBeforeAllElse) {
    const auto document = MakeStory();
    const CTestFolder folder;
    CExportHost host;
    EXPECT_RAISES(WriteAs(EFormat(5), MakeParams<Export::CTextParams>(), *document, folder / u"a", host),
                  VObj::ERR_EXPORT_NOT_POSSIBLE);
    EXPECT_INTERNAL_ERROR(WriteAs(EFormat::Docx, MakeParams<Export::CTextParams>(), *document, folder / u"a", host));
    EXPECT_TRUE(VObj::FileSystem::List(folder.Path()).empty());
    EXPECT_EQ(host.calls, 0);
}

/// Stored options may hold any number.
TEST(ExportWriters, RefuseNumbersThatAreNoValues) {
    const auto document = MakeStory();
    EXPECT_INTERNAL_ERROR(Write(EFormat::Xlsx, MakeParams<Export::CSheetParams>([](auto& params) {
                                    params.paperSize = Kavari::TXLSXPaperSize(-1);
                                }),
                                *document));
    EXPECT_INTERNAL_ERROR(Write(EFormat::Alto, MakeParams<Export::CAltoParams>([](auto& params) {
                                    params.version = Kavari::TAltoExportVersion(99);
                                }),
                                *document));
}

}  // namespace
}  // namespace OcrExport
