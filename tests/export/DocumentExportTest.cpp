#include "engine/ExportedPdf.h"
#include "engine/PdfSamples.h"
#include "support/AddedFiles.h"
#include "support/Expect.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"

#include "Document/Background/BackgroundProcessesManager.h"
#include "Document/Pages/PageLocks.h"
#include "Foundation/Messages.h"

#include <Export/IExporter.h>
#include <Kavari/Export/ICsvExportOptions.h>
#include <Kavari/Export/IDocumentMetadataWritingOptions.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/Export/IPdfExternalOutline.h>
#include <Kavari/Export/IPictureParamsConverter.h>
#include <Kavari/Export/IRtfExportOptions.h>
#include <Kavari/Export/ITextExportOptions.h>
#include <Kavari/IClipboardExporter.h>
#include <Kavari/IDocumentExporter.h>
#include <Kavari/IDocumentMetadata.h>
#include <Kavari/IDocumentPageEvents.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/IIncrementalPdfExporter.h>
#include <Kavari/IKavariOptions.h>
#include <Kavari/ISynthesisOptions.h>

#include <array>
#include <filesystem>

namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using EFormat = TDocumentExportFormat;
using ESplit = TExportPagesSplitKind;

/// Hears of everything, and can stop at a certain call.
class CExportHost final : public IProcessingCallback {
public:
    void ProcessMessages() override {}
    bool IsCancelled() override {
        onQuestion();
        return callsLeft >= 0 && callsLeft-- == 0;
    }
    void SetProgress(int32_t value) override {
        EXPECT_GE(value, percent);
        percent = value;
    }
    void ReportMessage(const CProcessingMessage& message) override { messages += VObj::ToUtf8(message.text) + "\n"; }
    void BeginStage() override {}
    void EndStage() override {}

    /// -1: never stops.
    int callsLeft = -1;
    std::function<void()> onQuestion = [] {};
    int32_t percent = 0;
    std::string messages;
};

class DocumentExport : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString out = folder / u"out";
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    VObj::CPtr<CExportHost> host = VObj::Make<CExportHost>();
    CDocumentPagesArray pages;

    DocumentExport() { VObj::FileSystem::MakeDir(out); }

    void AddPage(const char16_t* text) {
        const auto page = Tests::AddPage(*document);
        const CBatchPagesLock lock(*page);
        if (text != nullptr) {
            Tests::AddTextBlock(*page, 1, text);
        }
        pages.push_back(page);
    }
    TExportResult Export(EFormat format, VObj::CUnicodeStringView name, ESplit split = ESplit::SingleFile,
                         bool usesWorkers = false) {
        host->percent = 0;
        return document->GetExporter().Export(pages, format, {},
                                              {out + u"/" + VObj::CUnicodeString(name), split, nullptr}, usesWorkers,
                                              host.Get(), nullptr);
    }
    IExportOptions& Options() { return *document->GetOptions().GetExportOptions(); }
    std::string Read(VObj::CUnicodeStringView name) const {
        return Tests::ReadText(out + u"/" + VObj::CUnicodeString(name));
    }
    std::vector<std::string> List() const {
        std::vector<std::string> names;
        for (const auto& entry : VObj::FileSystem::List(out)) {
            names.push_back(VObj::ToUtf8(entry.name));
        }
        return names;
    }
};

TEST_F(DocumentExport, MakesAFileOfEachFormat) {
    AddPage(u"Hello & goodbye");
    constexpr std::pair<EFormat, const char16_t*> formats[] = {
        {EFormat::Rtf_A, u"a.rtf"}, {EFormat::Rtf_C, u"a.docx"}, {EFormat::XL_B, u"a.xlsx"},
        {EFormat::Pdf, u"a.pdf"},   {EFormat::Text, u"a.txt"},   {EFormat::Csv, u"a.csv"},
        {EFormat::Html, u"a.html"}, {EFormat::Rtf_D, u"a.odt"},  {EFormat::Alto, u"a.alto.xml"},
        {EFormat::Xml, u"a.xml"},   {EFormat::Json, u"a.json"},  {EFormat::XL_A, u"a.xls"},
        {EFormat::Djvu, u"a.djvu"}, {EFormat::Xps, u"a.xps"},    {EFormat::Epub, u"a.epub"},
        {EFormat::Ebook, u"a.fb2"}, {EFormat::Ppt, u"a.pptx"},
    };
    for (const auto& [format, name] : formats) {
        EXPECT_EQ(Export(format, name), TExportResult::Exported) << VObj::ToUtf8(name) << host->messages;
        EXPECT_GT(Read(name).size(), 10u);
        EXPECT_EQ(host->percent, 100);
    }
    EXPECT_THAT(Read(u"a.txt"), HasSubstr("Hello & goodbye"));
    EXPECT_THAT(Read(u"a.html"), HasSubstr("Hello &amp; goodbye"));
    EXPECT_NE(pages[0]->GetExportEvent()->GetTime(), VObj::CTime());
}

TEST_F(DocumentExport, MakesLinksOfAddressesWhenTheyAreWanted) {
    AddPage(u"See www.example.com for more.");
    ISynthesisOptions& options = *document->GetOptions().GetSynthesisOptions();
    constexpr std::tuple<EFormat, const char16_t*, const char*> formats[] = {
        {EFormat::Html, u"a.html", "href='http"},
        {EFormat::Ebook, u"a.fb2", "href='http"},
        {EFormat::Rtf_A, u"a.rtf", "HYPERLINK"},
    };
    for (const bool areWanted : {true, false}) {
        options.SetAttributes(
            VObj::CEnumSet(options.GetAttributes()).Set(TSynthesisOptions::DetectHyperlinks, areWanted));
        for (const auto& [format, name, link] : formats) {
            Export(format, name);
            EXPECT_EQ(Read(name).find(link) != std::string::npos, areWanted) << VObj::ToUtf8(name);
        }
    }
}

TEST_F(DocumentExport, DividesPagesAndKeepsTheirOrder) {
    AddPage(u"one");
    AddPage(u"two");
    std::swap(pages[0], pages[1]);
    Export(EFormat::Text, u"all.txt");
    const std::string all = Read(u"all.txt");
    EXPECT_LT(all.find("one"), all.find("two"));
    Export(EFormat::Text, u"t.txt", ESplit::FilePerPage);
    EXPECT_THAT(List(), ElementsAre("all.txt", "t - 0001.txt", "t - 0002.txt"));
    EXPECT_THAT(Read(u"t - 0002.txt"), HasSubstr("two"));

    Options().GetTextOptions()->SetAttributes({TTextExportOptions::AppendToEnd});
    pages.pop_back();
    Export(EFormat::Text, u"all.txt");
    EXPECT_THAT(Read(u"all.txt"), HasSubstr(all));
    EXPECT_GT(Read(u"all.txt").size(), all.size());
}

TEST_F(DocumentExport, APageThatIsLostCostsNoOtherFile) {
    for (int i = 0; i < 3; ++i) {
        pages.push_back(
            Tests::AddPicturePage(*document, Tests::MakeSample(Image::EColorType::Gray, {70, 40 + i}, 300).Get()));
    }
    Tests::WriteText(AsBatchPage(*pages[1]).GetSourceImagePath(), "no picture");
    Options().GetPdfOptions()->SetExportMode(TPdfExportMode::ImageOnly);
    EXPECT_EQ(Export(EFormat::Pdf, u"a.pdf", ESplit::FilePerPage), TExportResult::Incomplete);
    EXPECT_THAT(host->messages, HasSubstr("/home/user/scan.png\" is damaged"));
    EXPECT_THAT(List(), ElementsAre("a - 0001.pdf", "a - 0003.pdf"));
    for (const auto& page : pages) {
        EXPECT_EQ(page->GetExportEvent()->GetTime() != VObj::CTime(), page != pages[1]);
    }
}

/// At whatever call the user stops, the old file is there as it was, or the new one whole.
TEST_F(DocumentExport, LeavesEverythingAsItWasWhenItIsStopped) {
    AddPage(u"one");
    AddPage(u"two");
    Tests::WriteText(out + u"/a.txt", "old");
    host->callsLeft = 0;
    int stops = 0;
    for (int calls = 0; calls < 100 && Export(EFormat::Text, u"a.txt") == TExportResult::Stopped;
         host->callsLeft = ++calls) {
        EXPECT_EQ(Read(u"a.txt"), "old");
        EXPECT_THAT(List(), ElementsAre("a.txt"));
        ASSERT_FALSE(pages[0]->IsLocked());
        ++stops;
    }
    EXPECT_GT(stops, 1);
    EXPECT_THAT(Read(u"a.txt"), HasSubstr("two"));
}

TEST_F(DocumentExport, StopsWhenItsWorkersAreLetGo) {
    AddPage(u"one");
    AddPage(u"two");
    const VObj::CRollback stopping([] { GetBackgroundProcessesManager()->StopAll(); });
    host->onQuestion = [this] { document->GetProcessesAdjuster().LetGo(); };
    EXPECT_EQ(Export(EFormat::Pdf, u"a.pdf", ESplit::SingleFile, true), TExportResult::Stopped);
    EXPECT_EQ(host->messages, "");
    EXPECT_THAT(List(), IsEmpty());
}

/// They begin with the pages of the next files before these are asked for.
TEST_F(DocumentExport, WorkersMakeTheSameFiles) {
    const VObj::CRollback stopping([] { GetBackgroundProcessesManager()->StopAll(); });
    for (const char16_t* const text : {u"one", u"two", u"three"}) {
        AddPage(text);
    }
    auto& dates = *Options().GetPdfOptions()->GetDocumentMetadataWritingOptions();
    dates.SetWriteCreationDate(TDocumentMetadataWriteDate::DontWrite);
    dates.SetWriteModificationDate(TDocumentMetadataWriteDate::DontWrite);
    const auto exportAll = [&](bool usesWorkers) {
        EXPECT_EQ(Export(EFormat::Pdf, u"a.pdf", ESplit::FilePerPage, usesWorkers), TExportResult::Exported);
        return std::array{Read(u"a - 0001.pdf"), Read(u"a - 0002.pdf"), Read(u"a - 0003.pdf")};
    };
    const auto made = exportAll(false);
    EXPECT_NE(made[1], made[2]);
    EXPECT_TRUE(exportAll(true) == made);
}

/// As the page's own file had them, but for what somebody has painted over, or as they were read on a scan.
TEST_F(DocumentExport, KeepsTheWordsInPictures) {
    const VObj::CRollback stopping([] { GetBackgroundProcessesManager()->StopAll(); });
    Tests::WriteText(folder / u"chart.pdf", Tests::MakePdf({{"BT /F 12 Tf 9 30 Td (Rent paid) Tj ET"}}));
    pages = document->GetProcessor().AddImageFiles({folder / u"chart.pdf"}, {});
    {
        const CDocumentPageLock lock(pages);
        CEraseImageOperationData bar;
        bar.rect = pages[0]->GetSourceAuxData()->GetTextLayer()->GetShownLetters().back();
        pages[0]->ModifyImage(TImageOperation::Erase, &bar);
        Tests::AddBlock(*pages[0], 1, TBlockType::RasterPicture).SetRegion({{0, 0, 300, 300}});
    }
    for (const auto mode : {TPdfExportMode::ImageOnText, TPdfExportMode::TextAndPictures}) {
        Options().GetPdfOptions()->SetExportMode(mode);
        for (const bool usesWorkers : {false, true}) {
            EXPECT_EQ(Export(EFormat::Pdf, u"a.pdf", ESplit::SingleFile, usesWorkers), TExportResult::Exported);
            const std::string file = Tests::Unpack(out + u"/a.pdf");
            EXPECT_THAT(file, HasSubstr("<00520065006E00740020>"));  // "Rent "
            EXPECT_THAT(file, Not(HasSubstr("<0070")));              // "paid"
        }
    }
    AddPage(u"text");  // or there would be none to export
    {
        const CDocumentPageLock lock(pages);
        Tests::AddBlock(*pages[1], 2, TBlockType::RasterPicture);
        pages[1]->GetTextStorage()->SetRecognizedText(Tests::IdOf(2), Tests::Recognized({{u"Ships", 10, 40}}),
                                                      Synthesis::TParagraphExtraction::SingleLines);
    }
    for (const auto& [format, name] : {std::pair(EFormat::Text, u"a.txt"), std::pair(EFormat::Xml, u"a.xml"),
                                       std::pair(EFormat::Json, u"a.json"), std::pair(EFormat::Alto, u"a.alto.xml")}) {
        EXPECT_EQ(Export(format, name), TExportResult::Exported);
        EXPECT_THAT(Read(name), AllOf(HasSubstr("Rent"), HasSubstr("Ships"), Not(HasSubstr("paid"))));
    }
}

/// Titles and bookmarks come from the file, where the word still stands.
TEST_F(DocumentExport, TitlesDontNameWhatWasPaintedOver) {
    Tests::WriteText(
        folder / u"Who paid.pdf",
        Tests::MakePdf({{"BT /F 12 Tf 9 30 Td (Rent paid) Tj ET"}, {"0 0 9 9 re f"}}, "/Outlines 3 0 R",
                       {"<< /First 4 0 R /Last 5 0 R >>", "<< /Title (The rent) /Parent 3 0 R /Next 5 0 R >>",
                        "<< /Title (Who paid) /Parent 3 0 R /Prev 4 0 R >>"}));
    pages = document->GetProcessor().AddImageFiles({folder / u"Who paid.pdf"}, {});
    document->GetOptions().GetDocumentMetadata()->SetTitle(u"Never PAID");
    document->GetOptions().GetDocumentMetadata()->SetSubject(u"Rent");
    {
        const CDocumentPageLock lock(pages);
        CEraseImageOperationData bar;
        bar.rect = pages[0]->GetSourceAuxData()->GetTextLayer()->GetShownLetters().back();
        pages[0]->ModifyImage(TImageOperation::Erase, &bar);
    }
    Options().GetPdfOptions()->SetOutlineCreationMode(TPdfExportOutlineCreationMode::WriteSourcePdfFileOutline);
    EXPECT_EQ(Export(EFormat::Pdf, u"a.pdf", ESplit::FilePerPage), TExportResult::Exported);
    for (const char16_t* const name : {u"/a - 0001.pdf", u"/a - 0002.pdf"}) {
        const std::string file = Tests::Unpack(out + name);
        EXPECT_THAT(file, HasSubstr("/Subject <feff00520065006e0074>"));                // "Rent"
        EXPECT_THAT(file, HasSubstr("/Title <feff005400680065002000720065006e0074>"));  // "The rent"
        EXPECT_THAT(file, Not(HasSubstr("0070006100690064")));                          // "paid"
        EXPECT_THAT(file, Not(HasSubstr("0050004100490044")));                          // "PAID"
    }
    Options().GetPdfOptions()->SetOutlineCreationMode(TPdfExportOutlineCreationMode::UseSourceFileNamesAndHeadings);
    EXPECT_EQ(Export(EFormat::Pdf, u"b.pdf"), TExportResult::Exported);
    std::string file = Tests::Unpack(out + u"/b.pdf");
    EXPECT_THAT(file, HasSubstr("/Title <feff2026>"));
    EXPECT_THAT(file, Not(HasSubstr("0070006100690064")));
    Options().GetPdfOptions()->SetOutlineCreationMode(TPdfExportOutlineCreationMode::WriteExternalOutline);
    for (const char16_t* const caption : {u"Rent", u"Is paid"}) {
        IPdfExternalOutlineNode& bookmark = *Options().GetPdfOptions()->GetExternalOutline()->AddNew();
        bookmark.SetCaption(caption);
        bookmark.SetPage(*pages[0]);
    }
    EXPECT_EQ(Export(EFormat::Pdf, u"c.pdf"), TExportResult::Exported);
    file = Tests::Unpack(out + u"/c.pdf");
    EXPECT_THAT(file, HasSubstr("/Title <feff00520065006e0074>"));
    EXPECT_THAT(file, HasSubstr("/Title <feff2026>"));
    EXPECT_THAT(file, Not(HasSubstr("0070006100690064")));
}

/// Nobody knows what stood below a bar. Whoever cleans a scan keeps his titles.
TEST_F(DocumentExport, TitlesOfScansWithBarsSayWhatCanBeRead) {
    pages = {Tests::AddPicturePage(*document, nullptr, Tests::MakePicture({400, 300}))};
    document->GetOptions().GetDocumentMetadata()->SetTitle(u"Smith");
    document->GetOptions().GetDocumentMetadata()->SetSubject(u"Brown");
    CModifyRegionsImageOperationData bar;
    const auto place = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    place->SetRect({200, 200, 220, 210});
    {
        const CDocumentPageLock lock(pages);
        Tests::AddTextBlock(*pages[0], 1, u"Brown");
    }
    for (const CBlockColor color : {WhiteColor, BlackColor}) {
        bar.modification = VObj::CreateObject<Image::IImageModification>(u"Image.ImageModification");
        bar.modification->values.fills.push_back({place, color});
        {
            const CDocumentPageLock lock(pages);
            pages[0]->ModifyImage(TImageOperation::ModifyRegions, &bar);
        }
        EXPECT_EQ(Export(EFormat::Pdf, u"a.pdf"), TExportResult::Exported);
        const std::string file = Tests::Unpack(out + u"/a.pdf");
        EXPECT_EQ(file.find("0053006d006900740068") != std::string::npos, color == WhiteColor);  // "Smith"
        EXPECT_THAT(file, HasSubstr("/Subject <feff00420072006f0077006e>"));                     // "Brown"
    }
}

TEST_F(DocumentExport, TitlesDontNameWhatTheHostCovers) {
    class CCover final : public Export::IPaintedOverRegionsCallback {
    public:
        std::vector<int32_t> asked;

        VObj::CArray<VObj::CPtr<Image::IRegion>> GetRegions(int32_t page) override {
            asked.push_back(page);
            const auto whole = VObj::CreateObject<Image::IRegion>(u"Image.Region");
            whole->SetRect({0, 0, 1000, 800});
            return page == 0 ? VObj::CArray<VObj::CPtr<Image::IRegion>>{whole}
                             : VObj::CArray<VObj::CPtr<Image::IRegion>>();
        }
        CBlockColor GetColor(int32_t) override { return BlackColor; }
        bool KeepsText(int32_t) override { return false; }
    };
    AddPage(u"Smith, \u00C9MILE, Wal\u00AC\nter and Brown");
    AddPage(u"Brown");
    document->GetOptions().GetDocumentMetadata()->SetTitle(u"The Smiths");
    document->GetOptions().GetDocumentMetadata()->SetAuthor(u"\u00C9mile");
    document->GetOptions().GetDocumentMetadata()->SetKeywords(u"Walter");
    document->GetOptions().GetDocumentMetadata()->SetSubject(u"Brown");
    const auto cover = VObj::Make<CCover>();
    for (const bool isCovered : {false, true}) {
        host->percent = 0;
        document->GetExporter().Export(pages, EFormat::Pdf, {}, {out + u"/a.pdf", ESplit::SingleFile, nullptr}, false,
                                       host.Get(), isCovered ? cover.Get() : nullptr);
        const std::string file = Tests::Unpack(out + u"/a.pdf");
        for (const char* const name : {"0053006d0069007400680073", "00c9006d0069006c0065",
                                       "00570061006c007400650072"}) {  // "Smiths", "Émile", "Walter"
            EXPECT_EQ(file.find(name) != std::string::npos, !isCovered) << name;
        }
        EXPECT_THAT(file, HasSubstr("/Subject <feff00420072006f0077006e>"));  // "Brown"
    }
    EXPECT_THAT(cover->asked, testing::ElementsAre(0, 1));
}

TEST_F(DocumentExport, SaysWhatWasNeverRecognised) {
    AddPage(nullptr);
    EXPECT_RAISES(Export(EFormat::Text, u"a.txt"), ERR_KV_EXPORT_PAGES_NOT_RECOGNIZED);
    EXPECT_THAT(List(), IsEmpty());
    AddPage(u"text");
    EXPECT_EQ(Export(EFormat::Text, u"a.txt"), TExportResult::Exported);
    EXPECT_THAT(host->messages, HasSubstr("never recognised and have no text: 1."));
    host->messages.clear();
    Export(EFormat::Pdf, u"a.pdf");
    Export(EFormat::Pdf, u"a.pdf");  // also of pages that were synthesised
    EXPECT_EQ(std::ranges::count(host->messages, '\n'), 2) << host->messages;
}

TEST_F(DocumentExport, RefusesOptionsThatContradictEachOther) {
    AddPage(u"text");
    using Option = TPdfExportOptions;
    IPdfExportOptions& pdf = *Options().GetPdfOptions();
    const auto attributes = pdf.GetAttributes();
    pdf.SetAttributes(attributes | VObj::CEnumSet{Option::ZUGFeRDCompliance});
    EXPECT_EQ(Export(EFormat::Pdf, u"a.pdf"), TExportResult::Stopped);
    EXPECT_THAT(host->messages, HasSubstr("PDF/A-3"));
    EXPECT_THAT(List(), IsEmpty());

    // An archive can't be protected: whoever wants both hears of it.
    pdf.SetAttributes(attributes | VObj::CEnumSet{Option::SaveToPdfA});
    pdf.GetSecuritySettings()->SetEncryptionType(TPdfEncryptionType::AES256);
    pdf.GetSecuritySettings()->SetUserPassword(u"secret");
    EXPECT_EQ(Export(EFormat::Pdf, u"a.pdf"), TExportResult::Exported);
    EXPECT_THAT(host->messages, HasSubstr("open to everybody"));
    EXPECT_EQ(Read(u"a.pdf").find("/Encrypt"), std::string::npos);
}

/// Changes the options of one export, and remembers what it was given.
class COwnOptions final : public IExportOptionsModificator {
public:
    VObj::CEnumSet<TPdfExportPictureOptions> pictures;

    void Modify(IExportOptions& options, VObj::CUnicodeStringView text) override {
        pictures = options.GetPdfOptions()->GetPictureOptions()->GetAttributes();
        options.GetCsvOptions()->SetTabSeparator(text.front());
        options.GetPdfOptions()->SetExportMode(TPdfExportMode::ImageOnly);
        options.GetPdfOptions()->SetMrcMode(TPdfExportMrcMode::Disable);
    }
};

TEST_F(DocumentExport, HostsChangeTheOptionsOfOneExportAlone) {
    AddPage(u"a;b");
    Options().GetPdfOptions()->GetPictureOptions()->SetAttributes({TPdfExportPictureOptions::FilterBackgroundTextures});
    const auto own = VObj::Make<COwnOptions>();
    const auto engine = VObj::CreateObject<IKavariOptions>(u"Kavari.KavariOptions");
    engine->SetAuxiliaryObject(own);
    const VObj::CRollback releasing([&] { engine->SetAuxiliaryObject(nullptr); });
    document->GetExporter().Export(pages, EFormat::Csv, u";", {out + u"/a.csv", ESplit::SingleFile, nullptr}, false,
                                   host.Get(), nullptr);
    EXPECT_THAT(Read(u"a.csv"), HasSubstr("\"a;b\""));
    EXPECT_EQ(own->pictures, Options().GetPdfOptions()->GetPictureOptions()->GetAttributes());
    EXPECT_EQ(Options().GetCsvOptions()->GetTabSeparator(), u',');
    for (const auto* const given : std::initializer_list<const IExportOptions*>{nullptr, &Options()}) {
        EXPECT_TRUE(document->GetExporter().IsImageOnlyPdfExport(EFormat::Pdf, u";", given));
        EXPECT_FALSE(document->GetExporter().IsImageOnlyPdfExport(EFormat::Pdf, {}, given));
    }
}

TEST_F(DocumentExport, HostsTurnOptionsIntoParametersOfPictures) {
    const auto converter = VObj::CreateObject<IPictureParamsConverter>(u"Kavari.PictureParamsConverter");
    Export::IPictureExportParams pictures;
    Options().GetRtfOptions()->GetPictureOptions()->SetJpegQuality(40);
    converter->FillPictureExportParams(pictures, *Options().GetRtfOptions()->GetPictureOptions(), EFormat::Rtf_C);
    EXPECT_EQ(pictures.values.jpegQuality, 40);
    Export::IPdfPicturesParams layers;
    converter->FillFromPdfOptions(layers, *Options().GetPdfOptions());
    EXPECT_TRUE(layers.values.useMrc);
}

TEST_F(DocumentExport, GivesClipboardsWhatIsSelected) {
    AddPage(u"one two three");
    const CDocumentPageLock lock(pages[0]);
    const auto text = pages[0]->GetTextStorage()->FindElement(Tests::IdOf(1));
    const auto exporter = VObj::CreateObject<IClipboardExporter>(u"Kavari.ClipboardExporter");
    EXPECT_INTERNAL_ERROR(exporter->Prepare({}, *pages[0]->GetLayout(), host, 0));
    exporter->Prepare({{text, 0, 4, 0, 7, {}}}, *pages[0]->GetLayout(), host, 0);
    const auto get = [&](TClipboardDataKind kind) {
        const VObj::CBytes data = exporter->GetClipboardData(kind);
        return std::string(data.begin(), data.end());
    };
    EXPECT_EQ(get(TClipboardDataKind::Text), std::string("two\0", 4));
    EXPECT_EQ(get(TClipboardDataKind::UnicodeText), std::string("t\0w\0o\0\0\0", 8));
    EXPECT_THAT(get(TClipboardDataKind::Rtf), AllOf(testing::StartsWith("{\\rtf"), HasSubstr("two")));
    EXPECT_THAT(get(TClipboardDataKind::Html), AllOf(HasSubstr("two"), Not(HasSubstr("three"))));
    host->callsLeft = 0;
    EXPECT_EQ(get(TClipboardDataKind::Html), "");
}

TEST_F(DocumentExport, GrowsAPdfFileBatchByBatch) {
    AddPage(u"one");
    AddPage(u"two");
    Export(EFormat::Text, u"a.txt");  // synthesises them
    IIncrementalPdfExporter& exporter = document->GetExporter().GetIncrementalPdfExporter();
    exporter.Start(VObj::FromUtf8(std::filesystem::relative(VObj::ToUtf8(out + u"/a.pdf")).string()));
    EXPECT_INTERNAL_ERROR(exporter.Start(out + u"/b.pdf"));
    host->percent = 0;
    exporter.AddPages({pages[0]}, host.Get());
    EXPECT_FALSE(VObj::FileSystem::AccessFile(out + u"/a.pdf"));
    {  // as somebody else may at any time
        const CBatchPagesLock lock(AsBatchPage(*pages[1]));
        Tests::FindText(*pages[1]->GetTextStorage(), 1)->Replace(0, 0, 1, u"T");
    }
    exporter.AddPages({pages[1]}, nullptr);
    exporter.Finish();
    EXPECT_EQ(Tests::GetImageServices()->Open(out + u"/a.pdf", nullptr)->GetPageCount(), 2);
    EXPECT_THAT(List(), ElementsAre("a.pdf", "a.txt"));

    {
        const auto another = VObj::CreateObject<IDocumentExporter>(u"Kavari.DocumentExporter");
        another->SetDocument(*document);
        IIncrementalPdfExporter& unfinished = another->GetIncrementalPdfExporter();
        unfinished.Start(out + u"/a.pdf");
        unfinished.AddPages({pages[0]}, nullptr);
        host->callsLeft = host->percent = 0;
        EXPECT_THROW(unfinished.AddPages({pages[1]}, host.Get()), VObj::CUserException);
    }
    EXPECT_EQ(Tests::GetImageServices()->Open(out + u"/a.pdf", nullptr)->GetPageCount(), 2);

    exporter.Start(out + u"/none.pdf");
    exporter.Finish();
    exporter.Start(out + u"/none.pdf");
    host->callsLeft = host->percent = 0;
    EXPECT_THROW(exporter.AddPages({pages[0]}, host.Get()), VObj::CUserException);
    exporter.Finish();
    EXPECT_EQ(exporter.GetState(), TIncrementalExportState::Finished);
    EXPECT_THAT(List(), ElementsAre("a.pdf", "a.txt"));
}

TEST_F(DocumentExport, APdfFileInPartsLacksWhatIsPaintedOverBeforeItsEnd) {
    const auto addPage = [&](const char16_t* name) {
        pages.push_back(Tests::AddPicturePage(*document, nullptr, Tests::MakePicture({300, 300})));
        const CDocumentPageLock lock(pages.back());
        Tests::AddTextBlock(*pages.back(), 1, name);
    };
    addPage(u"Smith");
    addPage(u"Brown");
    document->GetOptions().GetDocumentMetadata()->SetTitle(u"Smith");
    document->GetOptions().GetDocumentMetadata()->SetSubject(u"Brown");
    CModifyRegionsImageOperationData bar;
    bar.modification = VObj::CreateObject<Image::IImageModification>(u"Image.ImageModification");
    const auto place = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    place->SetRect({0, 0, 290, 290});
    bar.modification->values.fills.push_back({place, BlackColor});
    IIncrementalPdfExporter& exporter = document->GetExporter().GetIncrementalPdfExporter();
    const auto write = [&](const auto& change) {
        exporter.Start(out + u"/a.pdf");
        exporter.AddPages({pages[0]}, nullptr);
        exporter.AddPages({pages[1]}, nullptr);
        change();
        exporter.Finish();
    };
    write([&] {
        const CDocumentPageLock lock(pages[0]);
        pages[0]->ModifyImage(TImageOperation::ModifyRegions, &bar);
    });
    {
        const Tests::CReadBack file(out + u"/a.pdf");
        EXPECT_EQ(file.GetText(0) + file.GetText(1), "Brown ");
        EXPECT_EQ(file.Get().GetInformation().title, u"");
        EXPECT_EQ(file.Get().GetInformation().subject, u"Brown");
    }
    write([&] { document->GetPages().DeletePages({pages[0]}); });
    EXPECT_EQ(Tests::CReadBack(out + u"/a.pdf").Get().GetInformation().title, u"");
    pages.erase(pages.begin());
    addPage(u"Green");
    const auto paintAndDelete = [&] {
        const CDocumentPageLock lock(pages[1]);
        pages[1]->ModifyImage(TImageOperation::ModifyRegions, &bar);
        document->GetPages().DeletePages({pages[0]});
    };
    EXPECT_RAISES(write(paintAndDelete), ERR_KV_SOME_PAGES_ARE_DELETED);
}

}  // namespace
}  // namespace Kavari
