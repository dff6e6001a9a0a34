#include "engine/WrittenFiles.h"
#include "support/Warnings.h"

#include <gmock/gmock.h>
#include <libxml/xmlschemas.h>
#include <nlohmann/json.hpp>

namespace OcrExport {
namespace {

using testing::HasSubstr;
using testing::Not;
using Tests::CExportedDocument;
using Tests::CExportHost;
using Tests::CTestFolder;
using Tests::CXmlElement;
using Tests::EFormat;
using Tests::MakeParams;
using Tests::MakePicture;
using Tests::SetStyle;
using Tests::Write;
using Tests::WriteAs;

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

TEST(DataExport, TextsFlowAcrossPages) {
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

TEST(DataExport, DashesAtTheEndOfLinesKeepTheirBlankWhereTheyHaveOne) {
    const auto params = MakeParams<Export::CTextParams>(
        [](auto& own) { own.attributes = {Kavari::TTextExportOptions::ExportParagraphAsOneLine}; });
    for (const auto& [lines, line] :
         {std::pair(u"An Sonn-\nund Feiertagen gilt das", "An Sonn- und Feiertagen gilt das\n"),
          {u"Call 206\u2013\n3195 today", "Call 206\u20133195 today\n"},
          {u"Come and/\nor call", "Come and/or call\n"},
          {u"Come once\u2014\nor call", "Come once\u2014or call\n"},
          {u"Come once\n\u2014or call", "Come once\u2014or call\n"},
          {u"Come once \u2014\nor call", "Come once \u2014 or call\n"}}) {
        const auto document = VObj::Make<CExportedDocument>();
        document->AddPage().AddParagraph(1, {{lines, 100, 3000}});
        EXPECT_EQ(Write(EFormat::Text, params, *document)["file"], line);
    }
}

TEST(DataExport, RowsThatRunToTheLeftAreWrittenAsTheyAreRead) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddTable(10, {100, 300, 500, 700}, {600, 650, 700},
                                 {{{0, 0, 1, 1}, u"140"},
                                  {{1, 0, 3, 1}, u"\u05D9\u05D5\u05DC\u05D9"},
                                  {{0, 1, 1, 2}, u"95"},
                                  {{1, 1, 2, 2}, u"b"},
                                  {{2, 1, 3, 2}, u"\u05D9\u05D5\u05E0\u05D9"}});
    const auto params = MakeParams<Export::CTextParams>([](auto& own) { own.attributes = {}; });
    EXPECT_EQ(Write(EFormat::Text, params, *document)["file"], "יולי\t\t140\nיוני\tb\t95\n");
}

TEST(DataExport, TextsFollowTheirOptions) {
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
        {[](auto& params) {
             params.format = TTextExportFormat::CsvTablesOnly;
             params.separator = u"\x1F";
         },
         "a;b\x1F\"say\"\"so\"\"\"\r\n"},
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

/// Whoever opens the scan of a stranger in a program for sheets runs nothing.
TEST(DataExport, FormulasOnAPageAreTextsInCsvFiles) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddTable(10, {100, 300, 500}, {600, 650, 700},
                                 {{{0, 0, 1, 1}, u"=WEBSERVICE(\"x\")"},
                                  {{1, 0, 2, 1}, u"-SUM(A1)"},
                                  {{0, 1, 1, 2}, u"-12.50"},
                                  {{1, 1, 2, 2}, u"@A1"}});
    const auto params = MakeParams<Export::CTextParams>([](auto& own) {
        own.attributes = {};
        own.format = Kavari::TTextExportFormat::CsvTablesOnly;
        own.separator = u",";
    });
    EXPECT_EQ(Write(EFormat::Text, params, *document)["file"],
              "\" =WEBSERVICE(\"\"x\"\")\", -SUM(A1)\r\n-12.50, @A1\r\n");
}

TEST(DataExport, TextsAreAppendedInTheOldEncoding) {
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

TEST(DataExport, TypedWordsStandBesideTheOthersOfTheirLine) {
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

TEST(DataExport, AltoHasPlacesAsSmallAsWanted) {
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
TEST(DataExport, PlacesAreThoseOfTheScanIfWanted) {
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

TEST(DataExport, XmlTellsWhatItsSwitchesSay) {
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

TEST(DataExport, JsonTellsTheSame) {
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

}  // namespace
}  // namespace OcrExport
