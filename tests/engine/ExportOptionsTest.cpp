#include "engine/WrittenFiles.h"

namespace OcrExport {
namespace {

using Tests::CExportedDocument;
using Tests::EFormat;
using Tests::MakeBook;
using Tests::MakeParams;
using Tests::MakePicture;
using Tests::SetStyle;
using Tests::WithLooks;
using Tests::Word;
using Tests::Write;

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

/// Two files of the same are then equal.
constexpr auto SetDates = [](auto& params) {
    params.information.creationDate = params.information.modificationDate = u"D:20240131120000Z";
};

/// Turns a switch over.
template <class Record>
TChange<Record> Turn(auto attribute) {
    return [=](Record& params) { params.attributes.Set(attribute, !params.attributes.Has(attribute)); };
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

TEST(ExportOptions, EachOptionChangesTheFile) {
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
    const auto makeRed = WithLooks([](auto& looks) {
        looks.isBold = true;
        looks.textColor = {0xFF0000};
        looks.backgroundColor = {0xFFFF00};
    });
    document->pages[0]->AddParagraph(22, {{u"Bold and", 200, 1600}, {u"red", 200, 1650}}, makeRed);
    document->AddPage({2000, 2000}).AddParagraph(1, {{u"The end", 200, 200}});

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
    ExpectEffects<Book>(EFormat::FictionBook, *document, SetDates, ofAllBooks);
    ExpectEffects<Book>(EFormat::Epub, *document, SetDates, ofAllBooks);
    const auto fonts = VObj::CreateObject<Fonts::ICachedFontServices>(u"FontSupport.CacheFontServices");
    ExpectEffects<Book>(
        EFormat::Epub, *document,
        [](auto& params) {
            SetDates(params);
            params.fonts = TFontMode::Full;
        },
        {[](auto& params) { params.fonts = TFontMode::Restricted; },
         [](auto& params) { params.version = Kavari::TEpubExportVersion::Ver201; },
         [](auto& params) { params.layout = Kavari::TEpubExportBookLayoutMode::Fixed; },
         [&](auto& params) { params.embeddedFonts = fonts->GetFactory(Fonts::EBuiltInFonts::OfSystem); }});

    using Slides = Export::CSlideParams;
    using ESlides = Kavari::TPptExportOptions;
    ExpectEffects<Slides>(EFormat::Pptx, *document, SetDates,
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

TEST(ExportOptions, EachOptionOfOfficeFilesChangesThem) {
    const auto document = MakeRichBook();
    using Words = Export::CWordParams;
    using Kavari::TFontFlagSaveMode;
    using Kavari::TRtfExportOptions;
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
        [](auto& params) { params.paper.mode = Kavari::TPaperSizeExportMode::ShadowRect; },
        [](auto& params) { params.margins.left = 2000; },
        [](auto& params) { params.pictures.reset(); },
        [](auto& params) { params.information.title = u"Title"; },
        [](auto& params) { params.information.creationDate = u"D:20230131120000Z"; }};
    ofWords.insert(ofWords.end(), others.begin(), others.end());
    for (const EFormat format : {EFormat::Docx, EFormat::Odt, EFormat::Rtf}) {
        ExpectEffects<Words>(
            format, *document,
            [](auto& params) {
                SetDates(params);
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
        ExpectEffects<Sheets>(format, *document, SetDates, ofSheets);
        const auto keepLooks = [](auto& params) {
            SetDates(params);
            params.attributes.Add(TExcelExportOptions::RetainLayout).Add(TExcelExportOptions::KeepTextColor);
        };
        ExpectEffects<Sheets>(format, *document, keepLooks,
                              {Turn<Sheets>(TExcelExportOptions::ReduceGrid),
                               [](auto& params) { params.backgroundColors = Kavari::TBackgroundColorMode::DontSave; }});
    }
    ExpectEffects<Sheets>(EFormat::Xlsx, *document, SetDates, {[](auto& params) { params.pictures.reset(); }});
}

}  // namespace
}  // namespace OcrExport
