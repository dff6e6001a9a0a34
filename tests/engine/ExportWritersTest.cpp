#include "engine/ExportedFiles.h"
#include "engine/ExportedPages.h"
#include "engine/Images.h"
#include "support/CommaInNumbers.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Warnings.h"

#include <Export/BookParams.h>
#include <Export/ScanParams.h>
#include <Export/SheetParams.h>
#include <Export/TextParams.h>
#include <Export/WordParams.h>
#include <ImageDocument/IImageDocument.h>

#include <VObj/Errors/ExportErrors.h>

#include <libxml/xmlschemas.h>
#include <nlohmann/json.hpp>

#include <numeric>

namespace OcrExport {
namespace {

using Export::EFormat;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using Tests::CExportedDocument;
using Tests::CExportHost;
using Tests::CTestFolder;
using Tests::CXmlElement;
using Word = Kavari::TRtfExportPageFormat;

template <class Record>
VObj::CPtr<VObj::IObject> MakeParams(const std::function<void(Record&)>& change = [](Record&) {}) {
    Record record;
    change(record);
    return VObj::Make<VObj::TParams<Record>>(record);
}

void WriteAs(EFormat format, VObj::CPtr<VObj::IObject> params, CExportedDocument& document,
             VObj::CUnicodeStringView path, CExportHost& host,
             Export::IPaintedOverRegionsCallback* paintedOver = nullptr) {
    const auto exporter = VObj::CreateObject<Export::IExporter>(u"OCRExport.Exporter");
    exporter->SetParams(std::move(params));
    exporter->Export(format, document, path, {host, nullptr, paintedOver});
    EXPECT_EQ(document.held, 0);
}

/// A file that was just written, its parts by name; one that is no ZIP file is a part itself.
std::map<std::string, std::string> Write(EFormat format, VObj::CPtr<VObj::IObject> params, CExportedDocument& document,
                                         Export::IPaintedOverRegionsCallback* paintedOver = nullptr) {
    const CTestFolder folder;
    CExportHost host;
    WriteAs(format, std::move(params), document, folder / u"file", host, paintedOver);
    std::map<std::string, std::string> parts{{"file", Tests::ReadText(folder / u"file")}};
    if (parts["file"].starts_with("PK")) {
        parts = Tests::ReadZip(folder / u"file");
    } else if (parts["file"].starts_with("\xD0\xCF")) {
        parts["cells"] = Tests::ReadXls(parts["file"]);
        parts["pictures"] = Tests::ReadXlsPictures(parts["file"]);
    }
    if (VObj::FileSystem::AccessDir(folder / u"file_files")) {
        for (const auto& entry : VObj::FileSystem::List(folder / u"file_files")) {
            parts[VObj::ToUtf8(entry.name)] = Tests::ReadText((folder / u"file_files/") + entry.name);
        }
    }
    return parts;
}

struct CWrittenFormat {
    const char* name;
    EFormat format;
    /// The part that has the text; empty for one that is no XML.
    const char* part;
    std::function<VObj::CPtr<VObj::IObject>()> makeParams;
};

VObj::CPtr<VObj::IObject> MakeWordParams(Word layout) {
    return MakeParams<Export::CWordParams>([&](auto& params) {
        params.layout = layout;
        params.information.creationDate = params.information.modificationDate = u"D:20240131120000Z";
    });
}

VObj::CPtr<VObj::IObject> MakeBookParams(const std::function<void(Export::CBookParams&)>& change = {}) {
    return MakeParams<Export::CBookParams>([&](auto& params) {
        params.information.modificationDate = u"D:20240131120000Z";
        params.authors = {{u"Ann", u"", u"Other", u""}};
        if (change) {
            change(params);
        }
    });
}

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

VObj::CPtr<ImageDocument::IImageDocument> MakePicture(VObj::CSize size) {
    return VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
        ->Create(Tests::MakeSample(Image::EColorType::Color, size, 300), nullptr)
        .front();
}

VObj::CPtr<CExportedDocument> MakeStory() {
    auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"This should encour\u00AC", 100, 100}, {u"agement be.", 100, 130}});
    page.AddParagraph(2, {{u"<b>&\"}\\ \u05E9\u05DC\u05D5\u05DD \u0001x\xD800", 100, 200}}, [](auto& paragraph) {
        TextLayout::CCharParams looks = paragraph.params.At(0);
        looks.fontName = u"<b>&\"'}\\\u0001]]>";
        paragraph.params = {};
        paragraph.params.Append(paragraph.GetLength(), looks);
    });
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

    const CXmlElement docx = Tests::ReadXml(Write(EFormat::Docx, flowing(), *document)["word/document.xml"]);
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

TEST(ExportWriters, TablesHaveLinesIfTheyHadSomeOnThePage) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {100, 500}, {100, 300}, {{{0, 0, 1, 1}, u"text"}});
    const auto table = VObj::As<DocumentProcessing::ITableBlock>(page.layout->root->children.back());
    for (const bool hasLines : {true, false}) {
        table->SetColumnLineKind(0, 0, hasLines ? 0 : -1);
        const auto has = [&](EFormat format, const VObj::CPtr<VObj::IObject>& params, const char* part,
                             std::string_view line) {
            return Write(format, params, *document)[part].find(line) != std::string::npos;
        };
        EXPECT_EQ(has(EFormat::Docx, MakeWordParams(Word::Columns), "word/document.xml", "'single'"), hasLines);
        EXPECT_EQ(has(EFormat::Html, MakeParams<Export::CHtmlParams>(), "file", "border:1px"), hasLines);
        EXPECT_EQ(has(EFormat::Xlsx, MakeParams<Export::CSheetParams>(), "xl/styles.xml", "\"thin\""), hasLines);
    }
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

TEST(ExportWriters, TextsFlowAcrossPages) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"It was a won\u00AC", 100, 3000}});
    auto& second = document->AddPage();
    second.AddText(1, {{u"Page 2", 100, 50}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    second.AddParagraph(2, {{u"derful day.", 100, 200}}, [](auto& paragraph) { paragraph.format.goesOn = true; });
    const auto write = [&](const std::function<void(Export::CTextParams&)>& change) {
        return Write(EFormat::Text, MakeParams<Export::CTextParams>(change), *document)["file"];
    };
    using enum Kavari::TTextExportOptions;
    EXPECT_EQ(write([](auto& params) { params.attributes = {}; }), "It was a wonderful day.\n");
    EXPECT_EQ(write([](auto& params) { params.attributes = {KeepRunningTitles}; }),
              "Page 2\nIt was a wonderful day.\n");
    EXPECT_EQ(write([](auto& params) { params.attributes = {UsePageBreaks}; }), "It was a won-\n\fderful day.\n");

    document->pages[0]->AddText(3, {{u"Page 1", 100, 3400}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    EXPECT_EQ(write([](auto& params) { params.attributes = {KeepRunningTitles}; }),
              "Page 1\nPage 2\nIt was a wonderful day.\n");
    document->AddPage().AddParagraph(1, {{u"years ago.", 100, 200}},
                                     [](auto& paragraph) { paragraph.format.goesOn = true; });
    document->leftOut = {2};
    EXPECT_EQ(write([](auto& params) { params.attributes = {}; }), "It was a won-\nyears ago.\n");
}

TEST(ExportWriters, TextsFollowTheirOptions) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"Title", 300, 100}});
    page.AddParagraph(2, {{u"One line and", 100, 200}, {u"the \u20AC next.", 100, 230}});
    page.AddTable(10, {100, 300, 500}, {600, 650}, {{{0, 0, 1, 1}, u"a;b"}, {{1, 0, 2, 1}, u"say\"so\""}});
    using enum Kavari::TTextExportOptions;
    using Kavari::TExportTextEncodingType;
    using Kavari::TTextExportFormat;
    const struct {
        std::function<void(Export::CTextParams&)> change;
        std::string expected;
    } cases[] = {
        {[](auto&) {}, "Title\nOne line and\nthe € next.\na;b\tsay\"so\"\n"},
        {[](auto& params) {
             params.attributes = {ExportParagraphAsOneLine, InsertEmptyLineBetweenParagraphs};
         },
         "Title\n\nOne line and the € next.\n\na;b\tsay\"so\"\n"},
        {[](auto& params) {
             params.attributes = {WriteBomCharacter, FormatVisually};
         },
         "\xEF\xBB\xBF                    Title\nOne line and\nthe € next.\na;b\tsay\"so\"\n"},
        {[](auto& params) { params.attributes = {ExactCopy}; },
         "                    Title\n\n\nOne line and\nthe € next.\n\n\n\n\n\n a;b                 say\"so\"\n"},
        {[](auto& params) {
             params.encoding = TExportTextEncodingType::Simple;
             params.codePage = 28591;
         },
         "Title\nOne line and\nthe ? next.\na;b\tsay\"so\"\n"},
        {[](auto& params) {
             params.format = TTextExportFormat::CsvFullLayout;
             params.separator = u";";
         },
         "Title\r\nOne line and the € next.\r\n\"a;b\";\"say\"\"so\"\"\"\r\n"},
        {[](auto& params) {
             params.format = TTextExportFormat::CsvTablesOnly;
             params.separator = u",";
         },
         "a;b,\"say\"\"so\"\"\"\r\n"},
    };
    for (const auto& [change, expected] : cases) {
        Tests::CWarnings warnings;
        const auto params = MakeParams<Export::CTextParams>([&](auto& own) {
            own.attributes = {};
            change(own);
        });
        EXPECT_EQ(Write(EFormat::Text, params, *document)["file"], expected);
        EXPECT_EQ(warnings.texts.size(), expected.find('?') != std::string::npos ? 1u : 0u);
    }
}

TEST(ExportWriters, TextsAreAppendedInTheOldEncoding) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"\u00FCber", 100, 100}});
    using namespace std::string_literals;
    const std::pair<std::string, std::string> cases[] = {
        {"", "\xEF\xBB\xBF\u00FCber\n"},
        {"old\n", "old\n\u00FCber\n"},
        {"\xEF\xBB\xBFold", "\xEF\xBB\xBFold\n\u00FCber\n"},
        {"\xFF\xFEo\0\n\0"s, "\xFF\xFEo\0\n\0\xFC\0b\0e\0r\0\n\0"s},
    };
    for (const auto& [old, expected] : cases) {
        const CTestFolder folder;
        Tests::WriteText(folder / u"a.txt", old);
        CExportHost host;
        WriteAs(EFormat::Text, MakeParams<Export::CTextParams>([](auto& params) {
                    params.attributes.Add(Kavari::TTextExportOptions::AppendToEnd);
                }),
                *document, folder / u"a.txt", host);
        EXPECT_EQ(Tests::ReadText(folder / u"a.txt"), expected);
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
                                                             {u"12,34", ""},
                                                             {u"1,23,456", ""},
                                                             {u"1.", ""},
                                                             {u"-", ""},
                                                             {u"1,234,567", "1234567"},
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

TEST(ExportWriters, PaperIsAsWanted) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage({2480, 3508}).AddParagraph(1, {{u"upright", 200, 200}});
    document->AddPage({3508, 2480}).AddParagraph(1, {{u"wide", 200, 200}});
    using Mode = Kavari::TPaperSizeExportMode;
    using Orientation = Kavari::TExportPageOrientation;
    const struct {
        Export::CPaper paper;
        std::vector<std::string> expected;
    } cases[] = {
        {{Mode::ImageSize}, {"11904x16838", "16838x11904"}},
        {{Mode::AutoFlexible}, {"11909x16834", "16834x11909"}},
        {{Mode::UserDefined, {10000, 12000}}, {"10000x12000", "12000x10000"}},
        {{Mode::UserDefined, {10000, 12000}, {}, Orientation::Portrait}, {"10000x12000", "10000x12000"}},
        {{Mode::MaxImageSize}, {"16838x16838", "16838x16838"}},
        {{Mode::ImageSize, {}, {15000, 15000}}, {"15000x16838", "16838x15000"}},
        {{Mode::UserDefined, {20000, 40000}}, {"15840x31680", "31680x15840"}},
    };
    for (const auto& [paper, expected] : cases) {
        const auto params = MakeParams<Export::CWordParams>([&](auto& own) { own.paper = paper; });
        const CXmlElement docx = Tests::ReadXml(Write(EFormat::Docx, params, *document)["word/document.xml"]);
        std::vector<std::string> sizes;
        for (const CXmlElement* const size : docx.FindAll("w:pgSz")) {
            sizes.push_back(size->Get("w:w") + "x" + size->Get("w:h"));
        }
        EXPECT_EQ(sizes, expected);
        // All that has a place is still on its paper.
        for (const CXmlElement* const frame : docx.FindAll("w:framePr")) {
            EXPECT_LT(std::stoi(frame->Get("w:x")), 10000);
        }
    }
}

TEST(ExportWriters, BlankPagesStayPages) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage({1200, 1600}).AddParagraph(1, {{u"text", 100, 100}});
    document->AddPage({1600, 1200});
    const auto params = [] { return MakeWordParams(Word::PageLayout); };
    EXPECT_EQ(Tests::ReadXml(Write(EFormat::Docx, params(), *document)["word/document.xml"]).FindAll("w:pgSz").size(),
              2u);
    EXPECT_THAT(Write(EFormat::Odt, params(), *document)["content.xml"], HasSubstr("master-page-name='Page2'"));
}

TEST(ExportWriters, WhatBeginsAPageStandsBehindItsBreak) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"above", 200, 200}});
    auto& page = document->AddPage();
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 1, {200, 300, 900, 303});
    page.AddParagraph(2, {{u"below", 200, 400}});
    const auto params = [] { return MakeWordParams(Word::FormattedStream); };
    const auto order = [](const std::string& text, std::initializer_list<const char*> parts) {
        std::size_t last = 0;
        for (const char* const part : parts) {
            last = text.find(part, last);
            EXPECT_NE(last, text.npos) << part;
        }
    };
    // The border of a paragraph is drawn above a break in it.
    order(Write(EFormat::Docx, params(), *document)["word/document.xml"],
          {"above<", "w:type='page'/></w:r></w:p>", "<w:pBdr>", "below<"});
    order(Write(EFormat::Rtf, params(), *document)["file"], {"above}", "\\page\\par", "\\brdrt", "below}"});
    const auto hasBreak = [&](const char* border) {
        const CXmlElement odt = Tests::ReadXml(Write(EFormat::Odt, params(), *document)["content.xml"]);
        return std::ranges::any_of(odt.FindAll("style:paragraph-properties"), [&](const CXmlElement* properties) {
            return properties->Get("fo:break-before") == "page" && properties->Get("fo:border-top") == border;
        });
    };
    EXPECT_TRUE(hasBreak("0.75pt solid #000000"));
    EXPECT_FALSE(hasBreak(""));
}

TEST(ExportWriters, PagesWithColumnsAreAsLongAsTheyWere) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    constexpr int count = 30;
    for (int i = 0; i < count; ++i) {
        page.AddParagraph(i + 1, {{u"no letter hangs down so", 200, 300 + 90 * i}, {u"no line is", 200, 342 + 90 * i}});
    }
    page.AddParagraph(count + 1, {{u"an address, say", 1500, 3100}});
    const CXmlElement docx =
        Tests::ReadXml(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"]);
    int bottom = std::stoi(docx.FindAll("w:pgMar").at(0)->Get("w:top"));
    const auto distances = docx.FindAll("w:spacing");
    ASSERT_EQ(distances.size(), count + 1u);
    for (const CXmlElement* const distance : distances) {
        const int lines = distance != distances.back() ? 2 : 1;
        bottom += std::stoi(distance->Get("w:before")) + lines * std::stoi(distance->Get("w:line"));
    }
    const int baseline = (3100 + 20) * 1440 / 300;
    EXPECT_NEAR(bottom, baseline, 100);
    EXPECT_NEAR(std::stoi(docx.FindAll("w:ind").back()->Get("w:left")), (1500 - 200) * 1440 / 300, 20);
}

TEST(ExportWriters, TextsThatAreNoColumnsKeepTheirPlaces) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"left column", 200, 300}, {u"goes on", 200, 550}});
    page.AddParagraph(2, {{u"next column", 450, 300}, {u"goes on", 450, 550}});
    const auto frames = [&] {
        return Tests::ReadXml(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"])
            .FindAll("w:framePr")
            .size();
    };
    EXPECT_EQ(frames(), 0u);
    page.AddParagraph(3, {{u"a heading as wide as two of the columns", 200, 600}});
    page.AddParagraph(4, {{u"a column", 1400, 300}, {u"that reaches", 1400, 500}, {u"below it", 1400, 700}});
    EXPECT_EQ(frames(), 4u);
}

TEST(ExportWriters, TitlesInNarrowLettersStayOneLine) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"GRAMOPHONE", 200, 300}});
    const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Set(Kavari::TRtfExportOptions::KeepCharacterSpacing, true);
    });
    const CXmlElement docx = Tests::ReadXml(Write(EFormat::Docx, params, *document)["word/document.xml"]);
    EXPECT_NEAR(std::stoi(docx.FindAll("w:w").at(0)->Get("w:val")), 35, 5);
}

TEST(ExportWriters, LinesNeedNoMoreRoomThanOnThePage) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"the letters of this page", 200, 300}, {u"are narrow ones", 200, 350}});
    const auto fonts = VObj::CreateObject<Fonts::ICachedFontServices>(u"FontSupport.CacheFontServices")
                           ->GetFactory(Fonts::EBuiltInFonts::OfSystem);
    const auto word = MakeParams<Export::CWordParams>([&](auto& changed) {
        changed.attributes.Set(Kavari::TRtfExportOptions::KeepCharacterSpacing, true);
        changed.fonts = fonts;
    });
    const CXmlElement docx = Tests::ReadXml(Write(EFormat::Docx, word, *document)["word/document.xml"]);
    EXPECT_LT(std::stoi(docx.FindAll("w:w").at(0)->Get("w:val")), 90);
    const auto findSize = [&](const VObj::CPtr<Fonts::IFontFactory>& own) {
        const auto slides = MakeParams<Export::CSlideParams>([&](auto& changed) { changed.fonts = own; });
        const CXmlElement slide = Tests::ReadXml(Write(EFormat::Pptx, slides, *document)["ppt/slides/slide1.xml"]);
        return std::stoi(slide.FindAll("a:rPr").at(0)->Get("sz"));
    };
    EXPECT_LT(findSize(fonts), findSize(nullptr));
}

TEST(ExportWriters, HtmlHasATitleAndFontsForEveryMachine) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"The first line", 200, 300}});
    const std::string html = Write(EFormat::Html, MakeParams<Export::CHtmlParams>(), *document)["file"];
    EXPECT_THAT(html, HasSubstr("<title>The first line</title>"));
    EXPECT_THAT(html, testing::ContainsRegex("serif|monospace"));
}

TEST(ExportWriters, PlacedTextsRunAroundPictures) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"a text as wide as the page is, above the picture that", 200, 300},
                          {u"it runs", 200, 350},
                          {u"around", 200, 400}});
    page.AddPicture(2, {400, 340, 670, 600});
    const CXmlElement docx =
        Tests::ReadXml(Write(EFormat::Docx, MakeWordParams(Word::PageLayout), *document)["word/document.xml"]);
    const auto frames = docx.FindAll("w:framePr");
    ASSERT_EQ(frames.size(), 2u);
    EXPECT_LT(std::stoi(frames[1]->Get("w:w")), 1000);
    EXPECT_THAT(docx.text, HasSubstr("it runsaround"));
    const auto params = MakeParams<Export::CSlideParams>();
    EXPECT_EQ(Tests::ReadXml(Write(EFormat::Pptx, params, *document)["ppt/slides/slide1.xml"]).FindAll("p:sp").size(),
              2u);
}

TEST(ExportWriters, PageNumbersBelowTheTextAreFooters) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"text", 200, 300}});
    page.AddText(2, {{u"41", 1200, 3200}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    const auto params = [] { return MakeWordParams(Word::Columns); };
    EXPECT_EQ(Tests::ReadXml(Write(EFormat::Docx, params(), *document)["word/footer1.xml"]).text, "41");
    EXPECT_EQ(
        Tests::ReadXml(Write(EFormat::Odt, params(), *document)["styles.xml"]).FindAll("style:footer").at(0)->text,
        "41");
}

TEST(ExportWriters, TextRunsAroundPicturesBesideIt) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"a text as wide as the page is, with a last line", 200, 300}, {u"beside it", 200, 350}});
    page.AddPicture(2, {400, 340, 670, 600});
    page.AddParagraph(3, {{u"two lines that", 200, 400}, {u"are short", 200, 450}});
    page.AddPicture(4, {200, 700, 670, 900});
    for (const EFormat format : {EFormat::Docx, EFormat::Odt}) {
        auto parts = Write(format, MakeWordParams(Word::Columns), *document);
        const CXmlElement content =
            Tests::ReadXml(parts[format == EFormat::Docx ? "word/document.xml" : "content.xml"]);
        const bool isDocx = format == EFormat::Docx;
        EXPECT_EQ(content.FindAll(isDocx ? "wp:wrapSquare" : "draw:frame").size(), isDocx ? 1u : 2u);
        EXPECT_EQ(content.FindAll(isDocx ? "wp:inline" : "style:graphic-properties").size(), 1u);
        // What a picture holds on to finds no room beside it with an indent.
        const std::string& docx = parts["word/document.xml"];
        EXPECT_THAT(docx.substr(0, docx.find("<wp:anchor")), Not(HasSubstr("<w:ind ")));
    }
}

TEST(ExportWriters, WordsFarApartHaveTabsBetweenThem) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"White bread                    2.50", 200, 300}});
    const std::string position = std::to_string(35 * 10 * 1440 / 300);  // where the price ends
    const auto word = MakeWordParams(Word::Columns);
    const std::string docx = Write(EFormat::Docx, word, *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("<w:tabs><w:tab w:val='right' w:pos='" + position + "'/></w:tabs>"));
    EXPECT_THAT(docx, HasSubstr("White bread</w:t><w:tab/>"));
    EXPECT_THAT(Write(EFormat::Odt, word, *document)["content.xml"], HasSubstr("style:position='84pt'"));
    EXPECT_THAT(Write(EFormat::Rtf, word, *document)["file"], HasSubstr("\\tqr\\tx" + position + " "));
    EXPECT_THAT(Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)["ppt/slides/slide1.xml"],
                HasSubstr("<a:tabLst><a:tab pos='1066800' algn='r'/></a:tabLst>"));
}

TEST(ExportWriters, PicturesAtTheEndOfAPageStayOnIt) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"a text", 200, 300}});
    page.AddPicture(2, {200, 2000, 1200, 3500});
    const CXmlElement docx =
        Tests::ReadXml(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"]);
    EXPECT_EQ(docx.FindAll("wp:anchor").size(), 1u);
}

TEST(ExportWriters, SidewaysTextsAreNoColumns) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"an upright text", 200, 300}});
    TextLayout::CRecognizedText label;
    const VObj::CUnicodeStringView letters = u"from-below";
    label.AddLine({50, 300, 70, 400});
    label.AddWord(u"English");
    for (int i = 0; i < 10; ++i) {
        label.AddChar(letters.substr(static_cast<std::size_t>(i), 1),
                      {{50, 390 - 10 * i, 70, 400 - 10 * i}, 90, false});
    }
    page.AddBlock(u"DocumentProcessing.TextBlock", 2, {50, 300, 70, 400});
    page.texts->SetRecognizedText(Tests::IdOf(2), label, Synthesis::TParagraphExtraction::SingleLines);
    const auto params = [] { return MakeWordParams(Word::Columns); };
    const std::string docx = Write(EFormat::Docx, params(), *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("<w:textDirection w:val='btLr'/></w:tcPr>"));
    EXPECT_TRUE(Tests::ReadXml(docx).FindAll("w:cols").empty());
    EXPECT_THAT(Write(EFormat::Odt, params(), *document)["content.xml"], HasSubstr("writing-mode='bt-lr'"));
    EXPECT_THAT(Write(EFormat::Rtf, params(), *document)["file"], HasSubstr("\\cltxbtlr\\cellx"));
    EXPECT_THAT(Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)["ppt/slides/slide1.xml"],
                HasSubstr("vert='vert270'"));
}

TEST(ExportWriters, TextsFromTheRightBeginThere) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    const auto alignRight = [](TextLayout::CParagraph& paragraph) {
        paragraph.format.alignment = TextLayout::EAlignment::Right;
    };
    page.AddParagraph(1, {{u"\u05E9\u05DC\u05D5\u05DD \u05E9\u05DC\u05D5\u05DD", 1110, 100}}, alignRight);
    page.AddParagraph(2, {{u"\u05E9\u05DC\u05D5\u05DD", 1110, 200}}, alignRight);
    const auto params = [] { return MakeWordParams(Word::Columns); };
    const CXmlElement docx = Tests::ReadXml(Write(EFormat::Docx, params(), *document)["word/document.xml"]);
    // Word processors count from where lines begin.
    EXPECT_TRUE(docx.FindAll("w:jc").empty());
    EXPECT_NEAR(std::stoi(docx.FindAll("w:ind").back()->Get("w:left")), 50 * 1440 / 300, 70);
    const CXmlElement odt = Tests::ReadXml(Write(EFormat::Odt, params(), *document)["content.xml"]);
    EXPECT_EQ(odt.FindAll("style:paragraph-properties").back()->Get("fo:text-align"), "right");
}

/// A style of that role for the whole paragraph.
void SetStyle(TextLayout::CParagraph& paragraph, const VObj::CGuid& style) {
    TextLayout::CCharParams looks = paragraph.params.At(0);
    looks.style = style;
    paragraph.params = {};
    paragraph.params.Append(paragraph.GetLength(), looks);
}

/// Three chapters of a heading and a text; the second one is called "Two & more".
VObj::CPtr<CExportedDocument> MakeChapters() {
    auto document = VObj::Make<CExportedDocument>();
    TextLayout::CParagraphStyle heading;
    heading.id = Tests::IdOf(99);
    heading.name = u"Chapter";
    heading.role = TextLayout::EStyleRole::Heading;
    heading.level = 1;
    heading.params.size = 360;
    heading.params.isBold = true;
    document->global->GetStyles()->AddParagraphStyle(heading);
    auto& page = document->AddPage();
    for (int i = 0; i < 3; ++i) {
        page.AddParagraph(2 * i + 1,
                          {{i == 0   ? u"One"
                            : i == 1 ? u"Two & more"
                                     : u"Three",
                            100, 300 * i + 100}},
                          [&](auto& paragraph) { SetStyle(paragraph, heading.id); });
        page.AddParagraph(2 * i + 2, {{u"text", 100, 300 * i + 200}});
    }
    return document;
}

TEST(ExportWriters, HeadingsBelowAColumnBelongToTheTextBelow) {
    const auto document = MakeChapters();
    auto& page = document->AddPage();
    const auto column = page.AddText(1, {{u"left column", 200, 300}, {u"Heading", 200, 400}});
    TextLayout::CParagraph heading = *column->GetParagraphs()[1];
    SetStyle(heading, Tests::IdOf(99));
    column->SetParagraphs({column->GetParagraphs()[0], std::make_shared<TextLayout::CParagraph>(heading)});
    page.AddParagraph(2, {{u"right column", 600, 300}, {u"goes on", 600, 350}});
    page.AddParagraph(3, {{u"a text that is as wide as both of the columns", 200, 500}});
    EXPECT_THAT(Write(EFormat::Text, MakeParams<Export::CTextParams>(), *document)["file"],
                testing::ContainsRegex("left column\nright column.goes on\nHeading\na text"));
}

std::vector<std::string> GetTexts(const std::vector<const CXmlElement*>& elements) {
    std::vector<std::string> texts;
    std::ranges::transform(elements, std::back_inserter(texts), [](const auto* element) { return element->text; });
    return texts;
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

/// A running title, a list that begins with 3, and a note.
VObj::CPtr<CExportedDocument> MakeBook() {
    auto document = VObj::Make<CExportedDocument>();
    TextLayout::CParagraphStyle note;
    note.id = Tests::IdOf(90);
    note.role = TextLayout::EStyleRole::Footnote;
    document->global->GetStyles()->AddParagraphStyle(note);
    auto& page = document->AddPage();
    const VObj::CUnicodeString title = u"One" + VObj::CUnicodeString(87, u' ') + u"My book";
    page.AddText(1, {{title.c_str(), 300, 50}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    page.AddText(2, {{u"41", 2200, 50}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    const auto makeItem = [](TextLayout::CParagraph& paragraph) { paragraph.format.listLevel = 0; };
    page.AddParagraph(3, {{u"3. three", 200, 300}}, makeItem);
    page.AddParagraph(4, {{u"4. four", 200, 350}}, makeItem);
    page.AddParagraph(5, {{u"known7 facts", 200, 500}}, [](TextLayout::CParagraph& paragraph) {
        const TextLayout::CCharParams looks = paragraph.params.At(0);
        TextLayout::CCharParams raised = looks;
        raised.isSuperscript = true;
        paragraph.params = {};
        paragraph.params.Append(5, looks);
        paragraph.params.Append(1, raised);
        paragraph.params.Append(6, looks);
    });
    page.AddParagraph(6, {{u"7 to few", 200, 3000}}, [&](auto& paragraph) { SetStyle(paragraph, note.id); });
    page.structure = VObj::CreateObject<TextLayout::IPageStructure>(u"Text::PageStructure");
    page.structure->SetContent({{{{{{Tests::IdOf(6), {}}}}}}, {}, {}});
    return document;
}

TEST(ExportWriters, ListsNotesAndTitlesAreWhatWordProcessorsKnow) {
    const auto document = MakeBook();
    const auto params = [] { return MakeWordParams(Word::FormattedStream); };

    auto docx = Write(EFormat::Docx, params(), *document);
    const CXmlElement docxBody = Tests::ReadXml(docx["word/document.xml"]);
    EXPECT_EQ(docxBody.text, "threefourknown facts");
    EXPECT_EQ(docxBody.FindAll("w:numId").size(), 2u);
    EXPECT_EQ(docxBody.FindAll("w:footnoteReference").size(), 1u);
    EXPECT_EQ(Tests::ReadXml(docx["word/footnotes.xml"]).text, " to few");
    EXPECT_EQ(Tests::ReadXml(docx["word/header1.xml"]).text, "OneMy book41");
    const CXmlElement numbering = Tests::ReadXml(docx["word/numbering.xml"]);
    EXPECT_EQ(numbering.FindAll("w:start").at(0)->Get("w:val"), "3");
    EXPECT_EQ(numbering.FindAll("w:lvlText").at(0)->Get("w:val"), "%1.");

    auto odt = Write(EFormat::Odt, params(), *document);
    const CXmlElement odtBody = Tests::ReadXml(odt["content.xml"]);
    EXPECT_EQ(odtBody.text, "threefourknown1to fewfacts");
    EXPECT_EQ(odtBody.FindAll("text:list-level-style-number").at(0)->Get("text:start-value"), "3");
    EXPECT_EQ(odtBody.FindAll("text:note-body").at(0)->text, "to few");
    EXPECT_EQ(Tests::ReadXml(odt["styles.xml"]).FindAll("style:header").at(0)->text, "OneMy book");

    const std::string rtf = Write(EFormat::Rtf, params(), *document)["file"];
    for (const char* const part : {"{\\header ", "\\chpgn", "\\levelstartat3", "{\\listtext 4.\\tab}", "{\\footnote"}) {
        EXPECT_THAT(rtf, HasSubstr(part));
    }

    const CXmlElement html = Tests::ReadXml(Write(EFormat::Html, MakeParams<Export::CHtmlParams>(), *document)["file"]);
    EXPECT_EQ(html.FindAll("ol").at(0)->Get("start"), "3");
    EXPECT_THAT(GetTexts(html.FindAll("li")), ElementsAre("three\n", "four\n"));
    auto epub = Write(EFormat::Epub, MakeBookParams(), *document);
    const CXmlElement chapter = Tests::ReadXml(epub["chapter1.xhtml"]);
    EXPECT_EQ("#" + chapter.FindAll("aside").at(0)->Get("id"), chapter.FindAll("a").at(0)->Get("href"));
    const CXmlElement fb2 = Tests::ReadXml(Write(EFormat::FictionBook, MakeBookParams(), *document)["file"]);
    EXPECT_EQ(fb2.FindAll("body").at(1)->text, "\n\n7\nto few\n\n");

    // Where everything has its place, the page looks as it did.
    const CXmlElement copy =
        Tests::ReadXml(Write(EFormat::Docx, MakeWordParams(Word::PageLayout), *document)["word/document.xml"]);
    EXPECT_THAT(copy.text, HasSubstr("My book413. three4. fourknown7 facts7 to few"));
}

template <class Record>
using TChange = std::function<void(Record&)>;

/// Each change of the parameters must be seen in the file.
template <class Record>
void ExpectEffects(EFormat format, CExportedDocument& document, const TChange<Record>& usual,
                   const std::vector<TChange<Record>>& changes) {
    const auto before = Write(format, MakeParams(usual), document);
    for (std::size_t i = 0; i < changes.size(); ++i) {
        const auto params = MakeParams<Record>([&](Record& record) {
            usual(record);
            changes[i](record);
        });
        EXPECT_NE(Write(format, params, document), before) << VObj::ToUtf8(Record::ClassName) << " " << i;
    }
}

/// Turns a switch over.
template <class Record>
TChange<Record> Turn(auto attribute) {
    return [=](Record& params) { params.attributes.Set(attribute, !params.attributes.Has(attribute)); };
}

TEST(ExportWriters, EachOptionChangesTheFile) {
    const auto document = MakeBook();
    document->pages[0]->picture = MakePicture(document->pages[0]->size);
    document->pages[0]->AddPicture(20, {200, 1000, 600, 1400});
    TextLayout::CParagraphStyle heading;
    heading.id = Tests::IdOf(99);
    heading.role = TextLayout::EStyleRole::Heading;
    heading.level = 1;
    document->global->GetStyles()->AddParagraphStyle(heading);
    document->pages[0]->AddParagraph(21, {{u"Chapter", 200, 1500}},
                                     [&](auto& paragraph) { SetStyle(paragraph, heading.id); });
    document->pages[0]->AddParagraph(22, {{u"Bold and", 200, 1600}, {u"red", 200, 1650}}, [](auto& paragraph) {
        TextLayout::CCharParams looks = paragraph.params.At(0);
        looks.isBold = true;
        looks.textColor = {0xFF0000};
        looks.backgroundColor = {0xFFFF00};
        paragraph.params = {};
        paragraph.params.Append(paragraph.GetLength(), looks);
    });
    document->AddPage({2000, 2000}).AddParagraph(1, {{u"The end", 200, 200}});
    const auto setDates = [](auto& params) {
        params.information.creationDate = params.information.modificationDate = u"D:20240131120000Z";
    };

    using Html = Export::CHtmlParams;
    using EHtml = Kavari::THtmlExportOptions;
    ExpectEffects<Html>(EFormat::Html, *document, [](auto&) {},
                        {Turn<Html>(EHtml::KeepLines), Turn<Html>(EHtml::KeepTextAndBackgroundColor),
                         Turn<Html>(EHtml::KeepRunningTitles), Turn<Html>(EHtml::AllowCss),
                         Turn<Html>(EHtml::UseDocumentStructure), Turn<Html>(EHtml::SeparatePages),
                         Turn<Html>(EHtml::RestrtictedFontMode), Turn<Html>(EHtml::WriteNavigationReferences),
                         [](auto& params) { params.version = Kavari::THtmlExportVersion::Ver50; },
                         [](auto& params) { params.version = Kavari::THtmlExportVersion::Ver32; },
                         [](auto& params) { params.layout = Kavari::THtmlExportPageFormat::PlainText; },
                         [](auto& params) { params.partition = Kavari::THtmlExportPartitionMode::Heading1; },
                         [](auto& params) { params.fontSizes = Kavari::THtmlExportFontSizeMode::Standart; },
                         [](auto& params) { params.pictures.reset(); }});

    ExpectEffects<Html>(EFormat::Html, *document, Turn<Html>(EHtml::UseDocumentStructure),
                        {Turn<Html>(EHtml::WriteNavigationReferences),
                         [](auto& params) { params.partition = Kavari::THtmlExportPartitionMode::Heading1; }});
    ExpectEffects<Html>(EFormat::Html, *document, Turn<Html>(EHtml::AllowCss),
                        {[](auto& params) { params.fontSizes = Kavari::THtmlExportFontSizeMode::Absolute; }});

    using Book = Export::CBookParams;
    using Kavari::TFontMode;
    const std::vector<TChange<Book>> ofAllBooks = {Turn<Book>(Kavari::TEbookExportOptions::TreatFirstPageAsCover),
                                                   [](auto& params) { params.pictures.reset(); },
                                                   [](auto& params) { params.fonts = TFontMode::Plain; },
                                                   [](auto& params) {
                                                       params.authors = {{u"", u"", u"", u"Somebody"}};
                                                   },
                                                   [](auto& params) { params.information.title = u"Title"; },
                                                   [](auto& params) { params.information.subject = u"Subject"; },
                                                   [](auto& params) { params.information.keywords = u"Words"; },
                                                   [](auto& params) { params.information.producer = u"Maker"; }};
    ExpectEffects<Book>(EFormat::FictionBook, *document, setDates, ofAllBooks);
    ExpectEffects<Book>(EFormat::Epub, *document, setDates, ofAllBooks);
    const auto fonts = VObj::CreateObject<Fonts::ICachedFontServices>(u"FontSupport.CacheFontServices");
    ExpectEffects<Book>(
        EFormat::Epub, *document,
        [&](auto& params) {
            setDates(params);
            params.fonts = TFontMode::Full;
        },
        {[](auto& params) { params.fonts = TFontMode::Restricted; },
         [](auto& params) { params.version = Kavari::TEpubExportVersion::Ver201; },
         [](auto& params) { params.layout = Kavari::TEpubExportBookLayoutMode::Fixed; },
         [&](auto& params) { params.embeddedFonts = fonts->GetFactory(Fonts::EBuiltInFonts::OfSystem); }});

    using Slides = Export::CSlideParams;
    using ESlides = Kavari::TPptExportOptions;
    ExpectEffects<Slides>(EFormat::Pptx, *document, setDates,
                          {Turn<Slides>(ESlides::KeepLines), Turn<Slides>(ESlides::WrapTextInBlock),
                           Turn<Slides>(ESlides::KeepRunningTitles), Turn<Slides>(ESlides::KeepTextColor),
                           Turn<Slides>(ESlides::UsePageStructure), Turn<Slides>(ESlides::ImageOnly),
                           [](auto& params) { params.pictures.reset(); },
                           [](auto& params) { params.backgroundColors = Kavari::TBackgroundColorMode::DontSave; },
                           [](auto& params) { params.information.title = u"Title"; },
                           [](auto& params) {
                               params.paper = {Kavari::TPaperSizeExportMode::UserDefined, {12000, 9000}};
                           }});
}

TEST(ExportWriters, AddressesLeadToFilesOfAnyName) {
    const auto document = MakeBook();
    document->pages[0]->picture = MakePicture(document->pages[0]->size);
    document->pages[0]->AddPicture(20, {200, 1000, 600, 1400});
    const auto params = MakeParams<Export::CHtmlParams>([](auto& own) { own.sideFolder = u"100% \u00E4 #1_files"; });
    EXPECT_THAT(Write(EFormat::Html, params, *document)["file"],
                testing::HasSubstr("src='100%25%20%C3%A4%20%231_files/picture1."));
}

/// All that the options of word processors and spreadsheets act on.
VObj::CPtr<CExportedDocument> MakeRichBook() {
    const auto document = MakeBook();
    auto& page = *document->pages[0];
    page.picture = MakePicture(page.size);
    TextLayout::CParagraphStyle own;
    own.id = Tests::IdOf(99);
    own.name = u"Own";
    document->global->GetStyles()->AddParagraphStyle(own);
    page.AddParagraph(21, {{u"Two lines,", 200, 1500}, {u"not sure", 200, 1550}}, [&](auto& paragraph) {
        SetStyle(paragraph, own.id);
        TextLayout::CCharParams looks = paragraph.params.At(0);
        looks.isBold = looks.isItalic = looks.isUnderlined = looks.isStruckOut = looks.isSmallCapitals = true;
        looks.textColor = {0xFFFFFF};
        looks.backgroundColor = {0x800000};
        looks.spacing = 20;
        paragraph.params = {};
        paragraph.params.Append(15, looks);
        looks.isSuspicious = true;
        paragraph.params.Append(paragraph.GetLength() - 15, looks);
    });
    page.AddParagraph(22, {{u"soft\u00ADly www.example.org", 200, 1600}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 23, {200, 1623, 300, 1625});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 24, {200, 1800, 900, 1803});
    page.AddPicture(25, {200, 1900, 600, 2100});
    page.AddTable(30, {100, 300, 500}, {2200, 2250}, {{{0, 0, 1, 1}, u"1.5"}, {{1, 0, 2, 1}, u"x"}});
    page.AddParagraph(40, {{u"beside", 200, 2400}});
    page.AddParagraph(41, {{u"below", 220, 2500}});
    page.structure->SetContent({{{{{{Tests::IdOf(6), {}}}}}, {{{{Tests::IdOf(40), {}}}}}}, {}, {}});
    document->AddPage().AddParagraph(1, {{u"The end", 200, 200}});
    return document;
}

/// The changes of one switch each, but of those that others stand for when the file is written.
template <class Record, class Attribute>
std::vector<TChange<Record>> TurnEach(VObj::CEnumSet<Attribute> withoutEffect) {
    std::vector<TChange<Record>> changes;
    for (const auto& [value, name] : VObj::EnumInfo<Attribute>::Names) {
        if (!withoutEffect.Has(value)) {
            changes.push_back(Turn<Record>(value));
        }
    }
    return changes;
}

TEST(ExportWriters, EachOptionOfOfficeFilesChangesThem) {
    const auto document = MakeRichBook();
    using Words = Export::CWordParams;
    using Kavari::TFontFlagSaveMode;
    using Kavari::TRtfExportOptions;
    const auto setDates = [](auto& params) {
        params.information.creationDate = params.information.modificationDate = u"D:20240131120000Z";
    };
    auto ofWords = TurnEach<Words>(VObj::CEnumSet<TRtfExportOptions>{
        TRtfExportOptions::HighlightHyperlinks, TRtfExportOptions::KeepPictures,
        TRtfExportOptions::KeepLineNumbersEditableCopy, TRtfExportOptions::UseCustomMargins,
        TRtfExportOptions::IncreasePaperSizeToFitContent, TRtfExportOptions::SaveFontAttributesInPlainText,
        TRtfExportOptions::ForceSetMinPaperSize});
    const std::vector<TChange<Words>> others{
        [](auto& params) { params.keepsPageBreaks = false; },
        [](auto& params) { params.writesLinks = false; },
        [](auto& params) { params.hyperlinksColor = Kavari::CColor{0xFF0000}; },
        [](auto& params) { params.bold = TFontFlagSaveMode::Clear; },
        [](auto& params) { params.italic = TFontFlagSaveMode::Clear; },
        [](auto& params) { params.underlined = TFontFlagSaveMode::Clear; },
        [](auto& params) { params.strikeout = TFontFlagSaveMode::Clear; },
        [](auto& params) { params.smallCaps = TFontFlagSaveMode::Clear; },
        [](auto& params) { params.plainTextFont = u"Other"; },
        [](auto& params) { params.paper.mode = Kavari::TPaperSizeExportMode::AutoFixed; },
        [](auto& params) { params.margins.left = 2000; },
        [](auto& params) { params.pictures.reset(); },
        [](auto& params) { params.information.title = u"Title"; },
        [](auto& params) { params.information.creationDate = u"D:20230131120000Z"; }};
    ofWords.insert(ofWords.end(), others.begin(), others.end());
    for (const EFormat format : {EFormat::Docx, EFormat::Odt, EFormat::Rtf}) {
        ExpectEffects<Words>(
            format, *document,
            [&](auto& params) {
                setDates(params);
                params.layout = Word::FormattedStream;
            },
            ofWords);
    }

    using Sheets = Export::CSheetParams;
    using Kavari::TExcelExportOptions;
    auto ofSheets = TurnEach<Sheets>(VObj::CEnumSet<TExcelExportOptions>{
        TExcelExportOptions::KeepPictures, TExcelExportOptions::KeepRunningTitles,
        TExcelExportOptions::WriteSharedStringTable, TExcelExportOptions::ReduceGrid});
    const std::vector<TChange<Sheets>> ofBothSheets{
        [](auto& params) { params.format = Kavari::TExcelExportPageFormat::PlainText; },
        [](auto& params) { params.runningTitles = Kavari::TExcelRunningTitleMode::AsText; },
        [](auto& params) { params.runningTitles = Kavari::TExcelRunningTitleMode::None; },
        [](auto& params) { params.paperSize = Kavari::TXLSXPaperSize::A3; },
        [](auto& params) { params.orientation = Kavari::TExcelExportPageOrientation::Landscape; },
        [](auto& params) { params.information.title = u"Title"; }};
    ofSheets.insert(ofSheets.end(), ofBothSheets.begin(), ofBothSheets.end());
    for (const EFormat format : {EFormat::Xlsx, EFormat::Xls}) {
        ExpectEffects<Sheets>(format, *document, setDates, ofSheets);
        const auto keepLooks = [&](auto& params) {
            setDates(params);
            params.attributes.Add(TExcelExportOptions::RetainLayout).Add(TExcelExportOptions::KeepTextColor);
        };
        ExpectEffects<Sheets>(format, *document, keepLooks,
                              {Turn<Sheets>(TExcelExportOptions::ReduceGrid),
                               [](auto& params) { params.backgroundColors = Kavari::TBackgroundColorMode::DontSave; }});
    }
    ExpectEffects<Sheets>(EFormat::Xlsx, *document, setDates, {[](auto& params) { params.pictures.reset(); }});
}

TEST(ExportWriters, LightTextIsNotLostWithItsGround) {
    using enum Kavari::TBackgroundColorMode;
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"A head", 200, 200}}, [](auto& paragraph) {
        TextLayout::CCharParams looks = paragraph.params.At(0);
        looks.textColor = Kavari::WhiteColor;
        looks.backgroundColor = {0x800000};
        paragraph.params = {};
        paragraph.params.Append(paragraph.GetLength(), looks);
    });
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
    EXPECT_THAT(slide, HasSubstr("<a:p><a:pPr algn='ctr'/>"));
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

/// "A new word" came in the place of "An old word", on the first page.
TEST(ExportWriters, WordProcessorsShowWhatWasChanged) {
    class CChanges final : public Export::ITrackedChanges {
    public:
        VObj::CArray<Export::CTrackedChange> GetTrackedChanges(const Export::CTextPosition& from,
                                                               const Export::CTextPosition& to) override {
            asked.emplace_back(from, to);
            const auto at = [&](int32_t character) {
                Export::CTextPosition position = from;
                position.character = character;
                return position;
            };
            return asked.size() > 1
                       ? VObj::CArray<Export::CTrackedChange>{}
                       : VObj::CArray<Export::CTrackedChange>{{at(2), at(5), u"old"}, {at(10), at(10), u"s"}};
        }
        std::vector<std::pair<Export::CTextPosition, Export::CTextPosition>> asked;
    };
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"A new word", 100, 100}});
    page.AddTable(10, {100, 500, 900}, {600, 650}, {{{0, 0, 1, 1}, u"a"}, {{1, 0, 2, 1}, u"b"}});
    for (const EFormat format : {EFormat::Docx, EFormat::Odt}) {
        const CTestFolder folder;
        CExportHost host;
        CChanges changes;
        const auto exporter = VObj::CreateObject<Export::IExporter>(u"OCRExport.Exporter");
        exporter->SetParams(MakeParams<Export::CWordParams>([](auto& params) {
            params.layout = Word::FormattedStream;
            params.introPage = {{{u"What was changed", 9, u"Arial", 24, true}}, {}};
        }));
        exporter->Export(format, *document, folder / u"file", {host, nullptr, nullptr, &changes});
        auto parts = Tests::ReadZip(folder / u"file");
        if (format == EFormat::Odt) {
            EXPECT_TRUE(changes.asked.empty());
            EXPECT_THAT(Tests::ReadXml(parts["content.xml"]).text, HasSubstr("A new word"));
            continue;
        }
        const CXmlElement docx = Tests::ReadXml(parts["word/document.xml"]);
        EXPECT_EQ(docx.FindAll("w:p").at(0)->text, "What was changed");
        EXPECT_EQ(docx.FindAll("w:lang").at(0)->Get("w:val"), "en");
        EXPECT_EQ(docx.FindAll("w:p").at(2)->text, "A oldnew words");
        EXPECT_THAT(GetTexts(docx.FindAll("w:ins")), ElementsAre("new"));
        EXPECT_THAT(GetTexts(docx.FindAll("w:delText")), ElementsAre("old", "s"));
        ASSERT_EQ(changes.asked.size(), 3u);
        EXPECT_EQ(changes.asked[0].first, (Export::CTextPosition{{1}, 0, -1, 0, 0}));
        EXPECT_EQ(changes.asked[0].second.character, 10);
        EXPECT_EQ(changes.asked[2].first, (Export::CTextPosition{{1}, 1, 1, 0, 0}));
    }
}

TEST(ExportWriters, SeparatorsThatBelongToOthersAreLeftOut) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"underlined", 100, 100}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 2, {100, 123, 200, 125});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 3, {100, 400, 900, 403});
    page.AddTable(10, {100, 500}, {600, 650}, {{{0, 0, 1, 1}, u"cell"}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 4, {100, 620, 500, 623});
    using enum Kavari::TRtfExportOptions;
    for (const bool filters : {false, true}) {
        const auto params = MakeParams<Export::CWordParams>([&](auto& own) {
            own.attributes = {KeepSeparators};
            own.attributes.Set(FilterSeparators, filters);
        });
        const CXmlElement docx = Tests::ReadXml(Write(EFormat::Docx, params, *document)["word/document.xml"]);
        EXPECT_EQ(docx.FindAll("w:pBdr").size(), filters ? 1u : 3u);
    }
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

/// A word that a line's end breaks, doubtful letters, a table and a picture.
VObj::CPtr<CExportedDocument> MakeReadPage() {
    auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddParagraph(1, {{u"to encour\u00AC", 100, 100}, {u"age", 100, 130}}, [](auto& paragraph) {
        TextLayout::CCharParams looks = paragraph.params.At(0);
        paragraph.params = {};
        paragraph.params.Append(2, looks);
        looks.isBold = true;
        paragraph.params.Append(paragraph.GetLength() - 2, looks);
    });
    page.AddTable(10, {100, 300}, {600, 650}, {{{0, 0, 1, 1}, u"7"}});
    page.AddPicture(20, {100, 800, 300, 900});
    return document;
}

TEST(ExportWriters, TypedWordsStandBesideTheOthersOfTheirLine) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddText(1, {{u"some of the letters are long", 100, 100}})->Replace(0, 12, 28, u"");
    const auto place = [&](const char* word) {
        const CXmlElement alto =
            Tests::ReadXml(Write(EFormat::Alto, MakeParams<Export::CAltoParams>(), *document)["file"]);
        for (const CXmlElement* const element : alto.FindAll("String")) {
            if (element->Get("CONTENT") == word) {
                return element->Get("HPOS") + "+" + element->Get("WIDTH") + " at " + element->Get("VPOS");
            }
        }
        return std::string("none");
    };
    const auto text = Tests::FindText(*page.texts, 1);
    text->Replace(0, 12, 12, u"words");
    EXPECT_EQ(place("words"), "220+50 at 100");
    text->Replace(0, 0, 5, u"");
    text->Replace(0, 0, 0, u"6 ");
    EXPECT_EQ(place("6"), "130+10 at 100");

    TextLayout::CCharParams looks;
    looks.size = 240;  // 50 pixels
    TextLayout::CParagraph typed;
    typed.Append(u"below", looks);
    text->InsertParagraph(1, std::move(typed));
    EXPECT_EQ(place("below"), "100+125 at 132");
}

TEST(ExportWriters, AltoHasPlacesAsSmallAsWanted) {
    const auto document = MakeReadPage();
    const auto write = [&](const std::function<void(Export::CAltoParams&)>& change) {
        const std::string file = Write(
            EFormat::Alto, MakeParams<Export::CAltoParams>([&](auto& params) { change(params); }), *document)["file"];
        // Whatever is referred to is there.
        const CXmlElement alto = Tests::ReadXml(file).children.at(0);
        std::set<std::string> ids;
        for (const char* const name : {"TextStyle", "ParagraphStyle", "TextBlock", "ComposedBlock", "Illustration"}) {
            for (const CXmlElement* const element : alto.FindAll(name)) {
                EXPECT_TRUE(ids.insert(element->Get("ID")).second);
            }
        }
        for (const char* const name : {"TextLine", "String"}) {
            for (const CXmlElement* const element : alto.FindAll(name)) {
                EXPECT_TRUE(element->Get("STYLEREFS").empty() || ids.contains(element->Get("STYLEREFS")));
            }
        }
        return file;
    };
    using enum Kavari::TAltoExportOptions;
    using Kavari::TAltoExportCoordinatesParticularity;
    using Kavari::TAltoExportVersion;
    using Kavari::TAltoMeasurementUnit;
    using Kavari::TFontMode;
    const struct {
        std::function<void(Export::CAltoParams&)> change;
        std::vector<const char*> expected;
        const char* unexpected;
    } cases[] = {
        {[](auto& params) { params.fonts = TFontMode::Plain; },
         {"ns-v4#' SCHEMAVERSION='4.2'>", "<MeasurementUnit>pixel<",
          "<String HPOS='130' VPOS='100' WIDTH='60' HEIGHT='20' CONTENT='encour' SUBS_TYPE='HypPart1' "
          "SUBS_CONTENT='encourage'/>\n<HYP HPOS='190' VPOS='100' WIDTH='10' CONTENT='-'/>",
          "<SP HPOS='120' VPOS='100' WIDTH='10'/>", "CONTENT='age' SUBS_TYPE='HypPart2' SUBS_CONTENT='encourage'",
          "TYPE='table' HPOS='100' VPOS='600' WIDTH='200' HEIGHT='50'>",
          "<Illustration ID='block4' HPOS='100' VPOS='800' WIDTH='200' HEIGHT='100'>"},
         "STYLE"},
        {[](auto&) {}, {"<TextStyle ID='T2' FONTFAMILY='Times New Roman' FONTSIZE='10' FONTSTYLE='bold'/>"}, "WC="},
        {[](auto& params) { params.fonts = TFontMode::Restricted; }, {"CONTENT='encour' STYLE='bold'"}, "TextStyle"},
        {[](auto& params) {
             params.version = TAltoExportVersion::Ver20;
             params.particularity = TAltoExportCoordinatesParticularity::Chars;
         },
         {"ns-v2#'>"},
         "<Glyph"},
        {[](auto& params) {
             params.particularity = TAltoExportCoordinatesParticularity::Chars;
             params.attributes = {WriteWordConfidence};
         },
         {"<Glyph HPOS='110' VPOS='100' WIDTH='10' HEIGHT='20' CONTENT='o' GC='0.9'/>", "WC='0.9'"},
         "CONTENT='-' GC"},
        {[](auto& params) { params.particularity = TAltoExportCoordinatesParticularity::Lines; },
         {"<TextLine HPOS='100' VPOS='130'", "<String HPOS='100' VPOS='100' WIDTH='100' HEIGHT='20' CONTENT='encour'"},
         "HPOS='130'"},
        {[](auto& params) {
             params.particularity = TAltoExportCoordinatesParticularity::Page;
             params.unit = TAltoMeasurementUnit::Inch1200;
         },
         {"<MeasurementUnit>inch1200<", "<String HPOS='0' VPOS='0' WIDTH='4800' HEIGHT='6400'"},
         "HPOS='400'"},
        {[](auto& params) {
             params.attributes = {RetainParagraphProperties, ShrinkNestedRects};
             params.unit = TAltoMeasurementUnit::Mm10;
         },
         {"<ParagraphStyle ID='P1' ALIGN='Left' LEFT='0' FIRSTLINE='0'/>", "STYLEREFS='P1'>",
          "<TextBlock ID='block3' HPOS='89' VPOS='512' WIDTH='8' HEIGHT='17'>"},
         "WIDTH='169' HEIGHT='42'><TextLine"},
    };
    for (const auto& [change, expected, unexpected] : cases) {
        const std::string alto = write(change);
        for (const char* const part : expected) {
            EXPECT_THAT(alto, HasSubstr(part));
        }
        EXPECT_THAT(alto, Not(HasSubstr(unexpected)));
    }
}

/// The page was made from a scan of twice its resolution that stood askew.
TEST(ExportWriters, PlacesAreThoseOfTheScanIfWanted) {
    const auto document = MakeReadPage();
    document->pages[0]->converter =
        VObj::CreateObject<Image::ICoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator")
            ->CreateProjection({2500, 3300}, {0.5, 0.02, 0, -0.02, 0.5, 0, 0, 0, 1});
    using enum Kavari::TAltoExportOptions;
    const auto write = [&](VObj::CEnumSet<Kavari::TAltoExportOptions> attributes) {
        return Write(EFormat::Alto,
                     MakeParams<Export::CAltoParams>([&](auto& params) { params.attributes = attributes; }),
                     *document)["file"];
    };
    EXPECT_THAT(write({AllowNonrectangularPolygons}), Not(HasSubstr("Shape")));
    EXPECT_THAT(write({WriteOriginalImageCoordinates}), Not(HasSubstr("Shape")));
    const std::string alto = write({WriteOriginalImageCoordinates, AllowNonrectangularPolygons});
    EXPECT_THAT(alto, HasSubstr("WIDTH='2500' HEIGHT='3300'"));
    EXPECT_THAT(alto, HasSubstr("<Shape><Polygon POINTS='192,208 392,216 388,316 188,308'/></Shape>"));
}

/// What the published schema has against a file; nothing for a valid one.
std::string FindSchemaErrors(const std::string& xml) {
    const std::string schemaPath = VObj::ToUtf8(VObj::FileSystem::GetBinariesDir() + u"/Kavari.Pages.xsd");
    std::string errors;
    const auto take = [](void* text, xmlErrorPtr error) {
        *static_cast<std::string*>(text) += std::to_string(error->line) + ": " + error->message;
    };
    xmlSchemaParserCtxtPtr parser = xmlSchemaNewParserCtxt(schemaPath.c_str());
    xmlSchemaSetParserStructuredErrors(parser, take, &errors);
    xmlSchemaPtr schema = xmlSchemaParse(parser);
    xmlSchemaFreeParserCtxt(parser);
    if (schema == nullptr) {
        return "no schema: " + errors;
    }
    xmlSchemaValidCtxtPtr validation = xmlSchemaNewValidCtxt(schema);
    xmlSchemaSetValidStructuredErrors(validation, take, &errors);
    xmlDocPtr document = xmlReadMemory(xml.data(), static_cast<int>(xml.size()), nullptr, nullptr, 0);
    if (xmlSchemaValidateDoc(validation, document) != 0 && errors.empty()) {
        errors = "invalid";
    }
    xmlFreeDoc(document);
    xmlSchemaFreeValidCtxt(validation);
    xmlSchemaFree(schema);
    return errors;
}

TEST(ExportWriters, XmlTellsWhatItsSwitchesSay) {
    using Kavari::TXmlExportOptions;
    const auto document = MakeReadPage();
    auto& page = *document->pages[0];
    page.picture = MakePicture(page.size);
    page.converter = VObj::CreateObject<Image::ICoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator")
                         ->CreateProjection({2500, 3300}, {0.5, 0.02, 0, -0.02, 0.5, 0, 0, 0, 1});
    TextLayout::CParagraphStyle heading;
    heading.id = Tests::IdOf(99);
    heading.name = u"Chapter";
    heading.role = TextLayout::EStyleRole::Heading;
    heading.level = 1;
    document->global->GetStyles()->AddParagraphStyle(heading);
    page.AddParagraph(30, {{u"One\ttwo \u20AC?", 100, 1000}},
                      [&](auto& paragraph) { SetStyle(paragraph, heading.id); });
    page.variants->SetReadings(Tests::IdOf(30), {{{0, u"0", 60}, {8, u"C", 50}}, {{0, u"Ono", 40}}});

    const auto write = [&](VObj::CEnumSet<TXmlExportOptions> attributes) {
        const auto parts = Write(EFormat::Xml, MakeParams<Export::CXmlParams>([&](auto& params) {
                                     params.attributes = attributes;
                                     if (attributes.Has(TXmlExportOptions::KeepPictures)) {
                                         params.pictures = Export::CPictureParams();
                                     }
                                 }),
                                 *document);
        EXPECT_EQ(FindSchemaErrors(parts.at("file")), "");
        EXPECT_EQ(parts.size(), attributes.Has(TXmlExportOptions::KeepPictures) ? 2u : 1u);
        return parts.at("file");
    };
    const auto all = VObj::CEnumSet<TXmlExportOptions>::All();
    const std::string whole = write(all);
    for (const auto& [value, name] : VObj::EnumInfo<TXmlExportOptions>::Names) {
        auto others = all;
        others.Remove(value);
        EXPECT_EQ(write(others) == whole, value == TXmlExportOptions::WritePagesByElements) << VObj::ToUtf8(name);
    }
    EXPECT_THAT(whole, HasSubstr("<paragraph role='Heading' level='1' style='Chapter'>"));
    EXPECT_THAT(whole, HasSubstr("<line text='One&#9;two \u20AC?'"));
    EXPECT_THAT(whole, HasSubstr("<reading text='Ono' quality='40'/>"));
    EXPECT_THAT(write({}),
                HasSubstr("<line text='One    two \u20AC?' left='100' top='1000' right='200' bottom='1020'>\n"
                          "<word text='One' left='100' top='1000' right='130' bottom='1020'/>\n"));
}

TEST(ExportWriters, JsonTellsTheSame) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage({1200, 1600}).AddParagraph(1, {{u"\"a\"", 100, 100}});
    document->AddPage({600, 800});
    const auto write = [&](VObj::CEnumSet<Kavari::TJsonExportOptions> attributes) {
        return Write(EFormat::Json, MakeParams<Export::CJsonParams>([&](auto& params) {
                         params = {attributes, u"me", u"1"};
                     }),
                     *document)["file"];
    };
    using enum Kavari::TJsonExportOptions;
    const std::string pretty = write({PrettyPrintFormatting, WriteSymbolFormatting});
    EXPECT_THAT(pretty, HasSubstr(R"({"producer": "me", "version": "1", "pages": [
  {"number": 1, "width": 1200, "height": 1600, "resolution": 300, "blocks": [
    {"kind": "text", "left": 100, "top": 100, "right": 130, "bottom": 120, "paragraphs": [
      {"lines": [
        {"text": "\"a\"", "left": 100, "top": 100, "right": 130, "bottom": 120, "runs": [
          {"text": "\"a\"", "font": "Times New Roman", "size": 10}
        ], "words": [)"));
    EXPECT_THAT(pretty, HasSubstr(R"("height": 800, "resolution": 300, "blocks": []})"));
    const std::string compact = write({WriteSymbolFormatting});
    EXPECT_EQ(nlohmann::json::parse(pretty), nlohmann::json::parse(compact));
    EXPECT_LT(compact.size(), pretty.size());
    EXPECT_THAT(write({}), Not(HasSubstr("Times")));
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

}  // namespace
}  // namespace OcrExport
