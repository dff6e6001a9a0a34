#include "engine/ExportedPdf.h"
#include "engine/ExportedScans.h"
#include "engine/Images.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/PassingFault.h"
#include "support/Warnings.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Errors/ExportErrors.h>

#include <random>

namespace OcrExport {
namespace {

using Kavari::TPdfEncryptionType;
using Kavari::TPdfExportMode;
using Kavari::TPdfExportOptions;
using testing::ElementsAre;
using testing::HasSubstr;
using Tests::AddUsualPage;
using Tests::CExport;
using Tests::CExportedDocument;
using Tests::CExportHost;
using Tests::CReadBack;
using Tests::GetSystemFonts;
using Tests::MakeDocument;
using Tests::MakeScan;
using Tests::PageSize;
using Tests::Paint;
using Tests::Unpack;
using Tests::WithLooks;

VObj::CPtr<Image::IImage> ShowPage(VObj::CUnicodeStringView path, int32_t page = 0) {
    const auto file = Tests::GetImageServices()->Open(path, nullptr);
    return VObj::As<Image::IPdfImageFile>(file)->Render(page, 300);
}

TEST(PdfExport, PagesLookAndReadAsTheyDid) {
    const struct {
        const char* name;
        Image::EColorType type;
        uint32_t paper;
        uint32_t first;
        uint32_t second;
        int32_t tolerance;
    } cases[] = {
        {"black and white", Image::EColorType::BlackAndWhite, 0xFFFFFF, 0x000000, 0x000000, 0},
        {"grey", Image::EColorType::Gray, 0xF0F0F0, 0x202020, 0x202020, 12},
        {"two colours", Image::EColorType::Color, 0xF8F0E0, 0x101010, 0xC01010, 24},
        {"light on dark", Image::EColorType::Color, 0x102040, 0xF8F8F8, 0xF8F8F8, 24},
    };
    const Tests::CTestFolder folder;
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage(PageSize);
        page.AddText(1, {{u"The first line has a word", 100, 100}});
        page.AddText(2, {{u"and the second another", 400, 500}});
        page.picture = MakeScan(test.type, {{100, 100, 25, test.first}, {400, 500, 22, test.second}}, test.paper);
        CExport pdf;
        pdf.Run(*document, folder / u"a.pdf");
        EXPECT_EQ(document->held, 0);
        EXPECT_GT(pdf.host.calls, 1);

        const auto seen = ShowPage(folder / u"a.pdf")->ConvertTo(Image::EColorType::Color);
        const auto scan = page.picture->GetImage(Image::EColorType::Color);
        ASSERT_EQ(seen->GetSize(), PageSize);
        for (const VObj::CPoint at : {VObj::CPoint{103, 110}, {403, 510}, {50, 50}, {1100, 700}, {300, 505}}) {
            const uint32_t wanted = Tests::GetPixel(*scan, at.x, at.y);
            const uint32_t found = Tests::GetPixel(*seen, at.x, at.y);
            for (int shift = 0; shift < 24; shift += 8) {
                EXPECT_NEAR(static_cast<int>(found >> shift & 0xFF), static_cast<int>(wanted >> shift & 0xFF),
                            test.tolerance)
                    << at.x << ", " << at.y;
            }
        }

        const CReadBack read(folder / u"a.pdf");
        EXPECT_THAT(read.GetText(), HasSubstr("The first line has a word"));
        EXPECT_THAT(read.GetText(), HasSubstr("and the second another"));
        const auto letters = read.GetLetters().letters;
        EXPECT_NEAR(letters.front().place.left, 100, 2);
        EXPECT_NEAR(letters.back().place.right, 620, 2);
    }
}

TEST(PdfExport, EachWordKeepsItsColor) {
    const std::vector<Tests::CInk> inks{{190, 100, 4, 0xC01010},  {100, 100, 23, 0x101010}, {100, 200, 23, 0x109020},
                                        {100, 300, 23, 0x1040D0}, {100, 400, 23, 0x901090}, {100, 500, 23, 0xF8F8F8},
                                        {100, 600, 23, 0xF8D000}};
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(PageSize);
    for (int32_t i = 1; i <= 6; ++i) {
        page.AddText(i, {{u"Pay this bill by Friday", 100, 100 * i}});
    }
    page.picture = MakeDocument(Paint(Image::EColorType::Color, PageSize, [&](int32_t x, int32_t y) {
        const auto ink = std::ranges::find_if(inks, [&](const Tests::CInk& one) { return one.Covers(x, y); });
        return ink != inks.end() ? ink->color : y < 450 ? 0xF8F0E0 : 0x102040;
    }));
    const Tests::CTestFolder folder;
    CExport pdf;
    pdf.Run(*document, folder / u"a.pdf");
    const auto seen = ShowPage(folder / u"a.pdf")->ConvertTo(Image::EColorType::Color);
    for (const Tests::CInk& ink : inks) {
        const uint32_t found = Tests::GetPixel(*seen, ink.left + 3, ink.top + 10);
        for (int shift = 0; shift < 24; shift += 8) {
            EXPECT_NEAR(static_cast<int>(found >> shift & 0xFF), static_cast<int>(ink.color >> shift & 0xFF), 8)
                << ink.left << ", " << ink.top;
        }
    }
}

TEST(PdfExport, StampsKeepTheirColorOnWords) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(PageSize);
    page.AddText(1, {{u"Pay this bill by Friday", 100, 100}});
    const Tests::CInk words{100, 100, 23, 0x101010};
    const auto isStamp = [](int32_t x, int32_t y) { return x + y >= 300 && x + y < 308 && y > 60 && y < 160; };
    page.picture = MakeDocument(Paint(Image::EColorType::Color, PageSize, [&](int32_t x, int32_t y) {
        return isStamp(x, y) ? 0xC01010 : words.Covers(x, y) ? words.color : 0xF8F0E0;
    }));
    const Tests::CTestFolder folder;
    CExport pdf;
    pdf.Run(*document, folder / u"a.pdf");
    const auto seen = ShowPage(folder / u"a.pdf")->ConvertTo(Image::EColorType::Color);
    for (const int32_t y : {105, 110, 115}) {
        EXPECT_NEAR(static_cast<int>(Tests::GetPixel(*seen, 304 - y, y) >> 16), 0xC0, 16);
    }
    EXPECT_NEAR(static_cast<int>(Tests::GetPixel(*seen, 103, 110) >> 16), 0x10, 16);
}

TEST(PdfExport, AnyTextCanBeFound) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(PageSize);
    const struct {
        const char16_t* text;
        /// Its letters from left to right.
        const char* seen;
    } lines[] = {{u"<b>&\" (a\\b)", "<b>&\" (a\\b)"},
                 {u"Größe Ж \u4E2D\u6587", "Größe Ж \u4E2D\u6587"},
                 {u"\U0001F600 emoji", "\U0001F600 emoji"},
                 {u"\u05E9\u05DC\u05D5\u05DD 123", "\u05DD\u05D5\u05DC\u05E9 123"},
                 {u"\u0627\u0644\u0633\u0644\u0627\u0645 45", "\u0645\u0627\u0644\u0633\u0644\u0627 45"}};
    int number = 0;
    for (const auto& line : lines) {
        ++number;
        page.AddText(number, {{line.text, 100, 100 * number}});
    }
    page.AddText(10, {{u"broken \x1 \xD800 text", 100, 700}});
    CExport pdf;
    pdf.Run(*document, folder / u"a.pdf");  // and without a picture it is blank
    const VObj::CString text = CReadBack(folder / u"a.pdf").GetText();
    for (const auto& line : lines) {
        EXPECT_THAT(text, HasSubstr(line.seen));
    }
    EXPECT_THAT(text, HasSubstr("broken"));
}

TEST(PdfExport, LinesOfDigitalPagesStayApart) {
    // Small letters are as high as tall ones there. Readers mix the lines if their letters are said to be larger.
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage(PageSize)
        .AddText(1, {{u"The committee met on Tuesday to discuss the plans", 100, 100},
                     {u"agreed that the old building can no longer be used", 100, 118},
                     {u"damage after the storms of last winter. Several of", 100, 136},
                     {u"different budgets were shown to those who had come", 100, 154}})
        ->SetHasFileFonts(true);
    CExport pdf;
    pdf.Run(*document, folder / u"a.pdf");
    EXPECT_EQ(CReadBack(folder / u"a.pdf").GetText(),
              "The committee met on Tuesday to discuss the plans agreed that the old building can no longer be used "
              "damage after the storms of last winter. Several of different budgets were shown to those who had come ");
}

/// What a person has typed, and what must not be read by anybody.
TEST(PdfExport, HiddenPartsAreGone) {
    class CHidden final : public Export::IPaintedOverRegionsCallback {
    public:
        VObj::CRect rect;
        VObj::CArray<VObj::CPtr<Image::IRegion>> GetRegions(int32_t) override {
            const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
            region->SetRect(rect);
            return {region};
        }
        Kavari::CBlockColor GetColor(int32_t) override { return Kavari::CBlockColor::FromChannels(0, 0, 200); }
        bool KeepsText(int32_t) override { return false; }
    };
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(PageSize);
    const auto text = page.AddParagraph(1, {{u"My secret is safe-", 100, 100}, {u"guarded here", 100, 140}});
    text->Replace(0, 3, 9, u"SECRET");
    page.picture = MakeScan(Image::EColorType::Color, {{100, 100, 18}, {100, 140, 12}});
    const auto hidden = VObj::Make<CHidden>();
    hidden->rect = {135, 40, 255, 125};
    CExport pdf;
    pdf.params.attributes.Add(TPdfExportOptions::DontCreateLinearizedPDF).Add(TPdfExportOptions::WriteTaggedPdf);
    pdf.Run(*document, folder / u"a.pdf", {pdf.host, nullptr, hidden.Get()});
    const std::string all = Unpack(folder / u"a.pdf");
    const auto has = [&](const char* codes) { return all.find(codes) != std::string::npos; };
    EXPECT_TRUE(has("<004D00790020>"));          // "My"
    EXPECT_TRUE(has("<00680065007200650020>"));  // "here"
    EXPECT_FALSE(has("005300450043"));           // "SEC"
    EXPECT_FALSE(has("007300650063"));           // "sec"
    EXPECT_FALSE(has("00670075"));               // "gu" of "safe-guarded"
    const auto seen = ShowPage(folder / u"a.pdf")->ConvertTo(Image::EColorType::Color);
    EXPECT_NEAR(static_cast<int>(Tests::GetPixel(*seen, 190, 80) & 0xFF), 200, 20);

    hidden->rect.right = PageSize.width + 1;
    CExportHost other;
    EXPECT_RAISES(pdf.Run(*document, folder / u"b.pdf", {other, nullptr, hidden.Get()}),
                  VObj::ERR_EXPORT_HIDDEN_OUTSIDE_PAGE);
    EXPECT_FALSE(VObj::FileSystem::AccessFile(folder / u"b.pdf"));
}

/// The bar is larger than the letters beside it.
TEST(PdfExport, LettersBesideABlackBarStay) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(PageSize);
    page.AddText(1, {{u"Katharina         was", 100, 100}});
    page.picture = MakeDocument(Paint(Image::EColorType::Gray, PageSize, [](int32_t x, int32_t y) {
        const bool isBar = x >= 195 && x < 275 && y >= 96 && y < 124;
        const bool isLetter = Tests::CInk{100, 100, 9}.Covers(x, y) || Tests::CInk{280, 100, 3}.Covers(x, y);
        return isBar || isLetter ? 0x000000U : 0xFFFFFFU;
    }));
    CExport pdf;
    pdf.Run(*document, folder / u"a.pdf");
    const auto seen = ShowPage(folder / u"a.pdf")->ConvertTo(Image::EColorType::Gray);
    const auto lightAt = [&](int32_t x) { return static_cast<int>(Tests::GetPixel(*seen, x, 110) & 0xFF); };
    for (const int32_t letter : {100, 180, 280, 290, 300}) {
        EXPECT_LT(lightAt(letter + 3), 80) << letter;
        EXPECT_GT(lightAt(letter + 8), 175) << letter;
    }
    EXPECT_LT(lightAt(250), 80);
}

TEST(PdfExport, WhatWasSeenRaisedIsNotRaisedAgain) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(PageSize);
    page.AddText(1, {{u"text 1", 100, 100}});
    TextLayout::CRecognizedText text = *page.texts->GetRecognizedText(Tests::IdOf(1));
    text.chars.back().rect = {150, 95, 156, 107};
    page.texts->SetRecognizedText(Tests::IdOf(1), text, Synthesis::TParagraphExtraction::SingleLines);
    TextLayout::CCharParams look;
    look.size = 200;
    look.isSuperscript = true;
    using enum TextLayout::ECharParam;
    Tests::FindText(*page.texts, 1)->SetCharParams(0, 0, 6, look, {Size});
    Tests::FindText(*page.texts, 1)->SetCharParams(0, 5, 6, look, {Superscript});
    CExport pdf;
    pdf.params.mode = TPdfExportMode::TextAndPictures;
    pdf.params.fonts = GetSystemFonts();
    pdf.Run(*document, folder / u"a.pdf");
    EXPECT_NEAR(CReadBack(folder / u"a.pdf").GetLetters().letters.back().place.bottom, 112, 5);
}

TEST(PdfExport, ImagesAreSavedWithoutALoss) {
    const Tests::CTestFolder folder;
    const auto format = Tests::GetImageServices()->GetFormats()->FindFormat(Image::EFileFormat::Pdf);
    ASSERT_TRUE(format->CanSave() && format->CanSaveSeveralPages());
    Image::CPdfImageMetadata metadata;
    metadata.author = u"An author";
    const auto writer = VObj::As<Image::IPdfImageFileFormat>(format)->OpenWriter(folder / u"a.pdf", metadata);
    std::mt19937 random(7);
    VObj::CArray<VObj::CPtr<Image::IImage>> images;
    for (int i = 0; i < 100; ++i) {
        // Shapes of all sizes, alike and not; the first two pages are blank and black.
        const uint32_t seed = random();
        const int32_t unit = 2 + i % 40;
        images.push_back(Paint(Image::EColorType::BlackAndWhite, {200 + i, 150 + 2 * i}, [&](int32_t x, int32_t y) {
            const uint32_t cell = static_cast<uint32_t>(x / unit * 31 + y / unit * 17) * 2654435761U ^ seed;
            const bool isInk = i == 1 || (i > 0 && cell % 3 == 0 && (x * y + static_cast<int32_t>(cell % 7)) % 11 != 0);
            return isInk ? 0x000000U : 0xFFFFFFU;
        }));
    }
    images.push_back(Tests::MakeSample(Image::EColorType::Gray, {300, 200}, 300));
    images.push_back(Tests::MakeSample(Image::EColorType::Color, {300, 200}, 300));
    for (const auto& image : images) {
        writer->AddPage(*image, nullptr);
    }
    EXPECT_FALSE(VObj::FileSystem::AccessFile(folder / u"a.pdf"));
    writer->Close();

    EXPECT_EQ(CReadBack(folder / u"a.pdf").Get().GetInformation().author, u"An author");
    const auto file = Tests::GetImageServices()->Open(folder / u"a.pdf", nullptr);
    ASSERT_EQ(file->GetPageCount(), std::ssize(images));
    for (int32_t i = 0; i < file->GetPageCount(); ++i) {
        const Image::IImage& image = *images[static_cast<std::size_t>(i)];
        const auto seen = file->GetPageImage(i)->ConvertTo(image.GetColorType());
        EXPECT_EQ(Tests::MeasureDifference(*seen, image), 0) << "page " << i;
    }
}

TEST(PdfExport, NothingIsLeftWhenItEndsHalfWay) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    AddUsualPage(*document, Image::EColorType::BlackAndWhite);
    AddUsualPage(*document, Image::EColorType::BlackAndWhite);
    // When the very last step fails, the new file is there, whole.
    const auto isWhole = [&] {
        const std::string text = Tests::ReadText(folder / u"a.pdf");
        return text == "old" || (text.starts_with("%PDF") && text.ends_with("%%EOF\n"));
    };
    const auto expectOld = [&] {
        EXPECT_TRUE(isWhole());
        EXPECT_EQ(VObj::FileSystem::List(folder.Path()).size(), 1U);
        EXPECT_EQ(document->held, 0);
    };
    Tests::WriteText(folder / u"a.pdf", "old");
    const auto exporter = VObj::CreateObject<Export::IExporter>(u"OCRExport.Exporter");
    exporter->SetParams(CExport().object);
    bool wasCancelled = true;
    for (int call = 1; wasCancelled && !HasFailure(); ++call) {
        CExportHost host;
        host.cancelAt = call;
        wasCancelled = !VObj::Swallow<VObj::CUserException>(
            [&] { exporter->Export(Export::EFormat::Pdf, *document, folder / u"a.pdf", {host}); });
        if (wasCancelled) {
            expectOld();
            EXPECT_EQ(Tests::ReadText(folder / u"a.pdf"), "old");
        } else {
            EXPECT_GT(call, 4);
        }
    }
    Tests::ForEveryFailure([&] { Tests::WriteText(folder / u"a.pdf", "old"); },
                           [&] {
                               CExportHost host;
                               exporter->Export(Export::EFormat::Pdf, *document, folder / u"a.pdf", {host});
                           },
                           [&](bool) { EXPECT_TRUE(isWhole()); });
    VObj::FileSystem::RemoveLeftovers(folder.Path());  // of a disk that refused to delete, too
    Tests::ForEveryPassingFault([&] { Tests::WriteText(folder / u"a.pdf", "old"); },
                                [&] {
                                    CExportHost host;
                                    exporter->Export(Export::EFormat::Pdf, *document, folder / u"a.pdf", {host});
                                },
                                [&](bool hasSucceeded) {
                                    if (!hasSucceeded) {
                                        expectOld();
                                    }
                                });
}

/// Runs tasks as another process would: what comes back is a copy.
class CExecutor final : public Export::IExportTaskExecutor {
public:
    explicit CExecutor(CExportedDocument& exported) : document(exported) {}

    void AddTask(VObj::CPtr<Export::IExportPageTask> task) override { tasks.push_back(std::move(task)); }
    /// The last one first.
    void CollectResults() override {
        class CRunning final : public Export::IExportPageTaskCallback {
            bool IsCancelled() override { return false; }
        } running;
        if (tasks.empty()) {
            return;
        }
        const auto task = tasks.back();
        tasks.pop_back();
        const auto copy = VObj::As<Export::IExportPageTask>(VObj::DuplicateObject(*task));
        try {
            copy->ProcessPage(*document.GetPageData(task->GetPageId()), running);
            VObj::CopyObject(*copy, *task);
            task->OnTaskEnded(Export::ETaskOutcome::Completed);
        } catch (const std::exception& failure) {
            Kavari::CErrorText error;
            error.text = VObj::FromUtf8(failure.what());
            task->SetTaskError(error);
            task->OnTaskEnded(Export::ETaskOutcome::Failed);
        }
    }
    void WaitForAllTasks() override {
        while (!tasks.empty()) {
            CollectResults();
        }
    }
    void WithdrawQueuedTasks() override {
        for (const auto& task : std::exchange(tasks, {})) {
            task->OnTaskEnded(Export::ETaskOutcome::Withdrawn);
        }
    }

private:
    CExportedDocument& document;
    VObj::CArray<VObj::CPtr<Export::IExportPageTask>> tasks;
};

TEST(PdfExport, EveryWayToAFileGivesTheSameBytes) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    for (int i = 0; i < 5; ++i) {
        AddUsualPage(*document);
    }
    const auto styles = document->global->GetStyles();
    TextLayout::CParagraphStyle heading;
    heading.id = Tests::IdOf(90);
    heading.role = TextLayout::EStyleRole::Heading;
    heading.level = 1;
    styles->AddParagraphStyle(heading);
    for (const auto& page : document->pages) {
        page->AddParagraph(5, {{u"A heading", 100, 300}}, WithLooks([&](auto& looks) { looks.style = heading.id; }));
    }
    CExport pdf;
    pdf.params.outline.mode = Kavari::TPdfExportOutlineCreationMode::UseHeadings;
    pdf.Run(*document, folder / u"plain.pdf");
    const std::string plain = Tests::ReadText(folder / u"plain.pdf");
    const auto expectSame = [&](const char* way) {
        EXPECT_TRUE(Tests::ReadText(folder / u"other.pdf") == plain) << way;
    };

    pdf.params.threadCount = 3;
    CExportHost host;
    pdf.Run(*document, folder / u"other.pdf", {host});
    expectSame("three threads");

    pdf.exporter->SetTaskExecutor(VObj::Make<CExecutor>(*document));
    CExportHost third;
    pdf.Run(*document, folder / u"other.pdf", {third});
    expectSame("other processes");
    pdf.exporter->SetTaskExecutor(nullptr);

    class CPrepared final : public Export::IProcessedExportTaskSupplier {
    public:
        VObj::CMap<Kavari::CPageId, VObj::CPtr<Export::IExportPageTask>> tasks;
        VObj::CArray<Kavari::CPageId> GetPageIds() override {
            VObj::CArray<Kavari::CPageId> ids;
            std::ranges::transform(tasks, std::back_inserter(ids), [](const auto& task) { return task.first; });
            return ids;
        }
        bool HasPage(Kavari::CPageId id) override { return tasks.contains(id); }
        VObj::CPtr<Export::IExportPageTask> GetPageTask(Kavari::CPageId id) override { return tasks.at(id); }
    } prepared;
    for (const Kavari::CPageId id : document->GetAllPageIds()) {
        CExportHost preparing;
        const auto task = pdf.exporter->PreparePage(*document->GetPageData(id), styles.Get(), preparing);
        prepared.tasks[id] = VObj::As<Export::IExportPageTask>(VObj::DuplicateObject(*task));
    }
    CExportHost fourth;
    pdf.exporter->ExportPreparedPages(folder / u"other.pdf", prepared, {fourth});
    expectSame("prepared before");

    // In batches, one of which fails and leaves no trace.
    const auto part = VObj::Make<CExportedDocument>();
    part->global = document->global;
    pdf.exporter->BeginDocument(folder / u"other.pdf");
    for (const std::size_t count : {2U, 1U, 2U}) {
        part->pages.assign(document->pages.begin(), document->pages.begin() + static_cast<std::ptrdiff_t>(count));
        CExportHost cancelling;
        cancelling.cancelAt = 2;
        EXPECT_THROW(pdf.exporter->AddPages(*part, {cancelling}), VObj::CUserException);
        CExportHost adding;
        pdf.exporter->AddPages(*part, {adding});
    }
    pdf.exporter->EndDocument();
    expectSame("in batches");
}

TEST(PdfExport, ProtectsAsItWasTold) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    AddUsualPage(*document, Image::EColorType::BlackAndWhite);
    for (const TPdfEncryptionType type : {TPdfEncryptionType::RC40, TPdfEncryptionType::RCArbitrary,
                                          TPdfEncryptionType::AES128, TPdfEncryptionType::AES256}) {
        SCOPED_TRACE(static_cast<int>(type));
        CExport pdf;
        pdf.params.security.type = type;
        pdf.params.security.userPassword.text = u"Größe";
        pdf.params.security.ownerPassword.text = u"owner";
        pdf.Run(*document, folder / u"a.pdf");
        EXPECT_FALSE(CReadBack(folder / u"a.pdf", u"wrong").IsOpen());
        for (const char16_t* const password : {u"Größe", u"owner"}) {
            const CReadBack read(folder / u"a.pdf", password);
            ASSERT_TRUE(read.IsOpen());
            EXPECT_TRUE(read.Get().IsProtected());
            EXPECT_THAT(read.GetText(), HasSubstr("The first line has a word"));
        }
    }

    // PDF/A allows no protection, which its reader must know.
    CExport pdf;
    pdf.params.security.type = TPdfEncryptionType::AES256;
    pdf.params.security.userPassword.text = u"user";
    pdf.params.pdfAVersion = Kavari::TPdfExportPdfAVersion::Ver2b;
    const Tests::CWarnings warnings;
    pdf.Run(*document, folder / u"a.pdf");
    EXPECT_THAT(warnings.texts, ElementsAre(HasSubstr("open to everybody")));
    EXPECT_FALSE(CReadBack(folder / u"a.pdf").Get().IsProtected());
}

TEST(PdfExport, RefusesWhatItCannotKeep) {
    using CChange = void (*)(Export::CPdfParams&);
    const Tests::CTestFolder folder;
    Tests::WriteText(folder / u"data.txt", "data");
    const struct {
        const char* name;
        CChange change;
        const VObj::CError& error = VObj::ERR_EXPORT_NOT_POSSIBLE;
    } cases[] = {
        {"files in PDF/A-2",
         [](auto& params) {
             params.pdfAVersion = Kavari::TPdfExportPdfAVersion::Ver2b;
             params.attachments.push_back({u"data.txt", {}, {}, {}});
         }},
        {"an invoice that is no PDF/A-3", [](auto& params) { params.invoice.emplace(); }},
        {"an invoice without its data",
         [](auto& params) {
             params.pdfAVersion = Kavari::TPdfExportPdfAVersion::Ver3b;
             params.invoice.emplace();
         }},
        {"layers in PDF/A-1",
         [](auto& params) {
             params.pdfAVersion = Kavari::TPdfExportPdfAVersion::Ver1b;
             params.attributes.Add(TPdfExportOptions::OptionalContentGroups);
         }},
        {"another version",
         [](auto& params) {
             params.pdfAVersion = Kavari::TPdfExportPdfAVersion::Ver1b;
             params.version = Kavari::TPdfExportPdfVersion::Ver17;
         }},
        {"metadata in the oldest version",
         [](auto& params) {
             params.version = Kavari::TPdfExportPdfVersion::Ver13;
             params.attributes.Add(TPdfExportOptions::WriteXmpMetadata);
         }},
        {"protection that is newer",
         [](auto& params) {
             params.version = Kavari::TPdfExportPdfVersion::Ver14;
             params.security.type = TPdfEncryptionType::AES256;
         }},
        {"texts without fonts", [](auto& params) { params.mode = TPdfExportMode::TextAndPictures; },
         VObj::ERR_EXPORT_NO_FONTS},
    };
    const auto document = VObj::Make<CExportedDocument>();
    AddUsualPage(*document, Image::EColorType::BlackAndWhite);
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        CExport pdf;
        test.change(pdf.params);
        EXPECT_RAISES(pdf.Run(*document, folder / u"a.pdf"), test.error);
        EXPECT_EQ(VObj::FileSystem::List(folder.Path()).size(), 1U);
    }
    CExport pdf;
    pdf.params.version = Kavari::TPdfExportPdfVersion(99);
    EXPECT_INTERNAL_ERROR(pdf.Run(*document, folder / u"a.pdf"));
}

TEST(PdfExport, WritesWhatTheOptionsAskFor) {
    const Tests::CTestFolder folder;
    Tests::WriteText(folder / u"data.xml", "<invoice/>");
    const auto document = VObj::Make<CExportedDocument>();
    AddUsualPage(*document);
    AddUsualPage(*document);
    const auto setRole = [&](int number, TextLayout::EStyleRole role, TextLayout::CParagraph& paragraph) {
        TextLayout::CParagraphStyle style;
        style.id = Tests::IdOf(90 + number);
        style.role = role;
        style.level = 2;
        document->global->GetStyles()->AddParagraphStyle(style);
        Tests::SetStyle(paragraph, style.id);
    };
    const auto addStyled = [&](int number, TextLayout::EStyleRole role, const Tests::CSampleLine& line) {
        document->pages[1]->AddParagraph(number, {line}, [&](auto& paragraph) { setRole(number, role, paragraph); });
    };
    addStyled(5, TextLayout::EStyleRole::Heading, {u"A heading www.example.org", 100, 400});
    addStyled(6, TextLayout::EStyleRole::PictureCaption, {u"A cat", 100, 710});
    document->pages[1]->AddPicture(7, {100, 500, 300, 700});
    document->pages[1]->AddTable(20, {700, 900}, {500, 550, 600}, {{{0, 0, 1, 1}, u"Sum"}, {{0, 1, 1, 2}, u"9"}});
    const auto cell = Tests::FindText(*document->pages[1]->texts, 21);
    TextLayout::CParagraph columnName = *cell->GetParagraphs().front();
    setRole(21, TextLayout::EStyleRole::TableHeading, columnName);
    cell->SetParagraphs({std::make_shared<TextLayout::CParagraph>(std::move(columnName))});
    CExport pdf;
    Export::CPdfParams& params = pdf.params;
    params.attributes.Add(TPdfExportOptions::DontCreateLinearizedPDF)
        .Add(TPdfExportOptions::SavePageLabels)
        .Add(TPdfExportOptions::SaveToPdfUA);
    params.pdfAVersion = Kavari::TPdfExportPdfAVersion::Ver3a;
    params.information.title = u"<Title> & more";
    params.outline.mode = Kavari::TPdfExportOutlineCreationMode::UseHeadings;
    params.attachments.push_back(
        {folder / u"data.xml", u"../bill.xml", u"The data", Export::EPdfRelationship::Alternative});
    params.invoice.emplace();
    params.paper.mode = Kavari::TPaperSizeExportMode::UserDefined;
    params.paper.size = {2 * 1440, 2 * 1440};  // the page is 4 inches wide
    pdf.Run(*document, folder / u"a.pdf");

    const std::string all = Unpack(folder / u"a.pdf");
    for (const char* const part :
         {"<pdfaid:part>3</pdfaid:part>", "<pdfaid:conformance>A</pdfaid:conformance>", "&lt;Title&gt; &amp; more",
          "<pdfuaid:part>1", "/S/H1", "/S/Link", "/RowSpan 1/Scope/Column>>", "/S/TH", "/S/TD",
          "/S/Figure/Alt<FEFF0041002000630061", "/URI(http://www.example.org)", "/AFRelationship/Alternative",
          "<zf:ConformanceLevel>BASIC", "/PageLabels<</Nums[0<</S/D/St 1>>]>>", "/Lang(en)",
          "/MediaBox[0 0 144 144]"}) {
        EXPECT_TRUE(all.find(part) != std::string::npos) << part;
    }
    const CReadBack read(folder / u"a.pdf");
    const auto outline = read.Get().GetAuxData()->GetDocumentOutline();
    ASSERT_EQ(outline->GetCount(), 1);
    EXPECT_EQ(outline->GetAt(0)->GetTitle(), u"A heading www.example.org");
    EXPECT_EQ(outline->GetAt(0)->GetPageIndex(), 1);
    const auto files = read.Get().GetEmbeddedFiles();
    ASSERT_EQ(files.size(), 1U);
    EXPECT_EQ(files[0]->GetName(), u"ZUGFeRD-invoice.xml");
    EXPECT_EQ(files[0]->GetData()->ReadToEnd<std::string>(), "<invoice/>");
    EXPECT_NEAR(read.GetLetters().letters.front().place.left, 50, 2);  // at half the size
}

TEST(PdfExport, ListsHaveTheirTags) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(PageSize);
    const auto text = page.AddText(1, {{u"1. one", 100, 100}, {u"a) inside", 120, 130}, {u"2. two", 100, 160}});
    TextLayout::CParagraphs paragraphs = text->GetParagraphs();
    for (std::size_t i = 0; i < paragraphs.size(); ++i) {
        TextLayout::CParagraph item = *paragraphs[i];
        item.format.listLevel = i == 1 ? 1 : 0;
        paragraphs[i] = std::make_shared<const TextLayout::CParagraph>(std::move(item));
    }
    text->SetParagraphs(paragraphs);
    CExport pdf;
    pdf.params.attributes.Add(TPdfExportOptions::DontCreateLinearizedPDF).Add(TPdfExportOptions::SaveToPdfUA);
    pdf.Run(*document, folder / u"a.pdf");
    const std::string all = Unpack(folder / u"a.pdf");
    const auto count = [&](const std::string& tag) {
        int found = 0;
        for (std::size_t at = all.find(tag); at != all.npos; at = all.find(tag, at + 1)) {
            ++found;
        }
        return found;
    };
    EXPECT_EQ(count("/S/L/"), 2);
    EXPECT_EQ(count("/S/LI/"), 3);
    EXPECT_EQ(count("/S/LBody/"), 3);
}

TEST(PdfExport, ShowsTextsInRealFonts) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(PageSize);
    page.AddParagraph(1, {{u"Office fit Жук \u05E9\u05DC\u05D5\u05DD", 100, 100}});
    page.AddParagraph(2, {{u"unsure", 100, 300}}, WithLooks([](auto& looks) { looks.isSuspicious = true; }));
    page.picture = MakeScan(Image::EColorType::Color, {{100, 100, 20}, {100, 300, 6, 0x800000}}, 0xE0E0E0);
    CExport pdf;
    pdf.params.fonts = GetSystemFonts();
    pdf.params.attributes.Add(TPdfExportOptions::ReplaceUncertainWordsWithImage);
    for (const TPdfExportMode mode : {TPdfExportMode::TextAndPictures, TPdfExportMode::TextOnImage}) {
        SCOPED_TRACE(static_cast<int>(mode));
        pdf.params.mode = mode;
        CExportHost host;
        pdf.Run(*document, folder / u"a.pdf", {host});
        EXPECT_TRUE(host.events.empty());
        const CReadBack read(folder / u"a.pdf");
        EXPECT_THAT(read.GetText(), HasSubstr("Office fit Жук \u05DD\u05D5\u05DC\u05E9"));
        EXPECT_THAT(read.Get().GetFontNames(), ElementsAre(u"LiberationSerif"));
        const auto seen = ShowPage(folder / u"a.pdf")->ConvertTo(Image::EColorType::Color);
        const bool isOnImage = mode == TPdfExportMode::TextOnImage;
        EXPECT_NEAR(static_cast<int>(Tests::GetPixel(*seen, 900, 600) & 0xFF), isOnImage ? 0xE0 : 0xFF, 8);
        EXPECT_NEAR(static_cast<int>(Tests::GetPixel(*seen, 103, 310) >> 16), 0x80, 24);  // cut out of the scan
    }
}

TEST(PdfExport, SingleLettersAreNotSqueezed) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage(PageSize).AddParagraph(1, {{u"a", 100, 100}});
    CExport pdf;
    pdf.params.fonts = GetSystemFonts();
    pdf.params.mode = TPdfExportMode::TextAndPictures;
    pdf.Run(*document, folder / u"a.pdf");
    const VObj::CRect place = CReadBack(folder / u"a.pdf").GetLetters().letters.front().place;
    EXPECT_GT(place.right - place.left, 13);  // it was 10 pixels wide, and would be 18
}

TEST(PdfExport, ColorsTextsAsItIsTold) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(PageSize);
    page.AddTable(10, {100, 500}, {100, 200}, {{{0, 0, 1, 1}, u"Cell"}});
    const auto text = Tests::FindText(*page.texts, 11);
    TextLayout::CParagraph paragraph = *text->GetParagraphs().front();
    TextLayout::CCharParams looks;
    looks.size = 200;
    looks.backgroundColor = {0x00FF00};
    paragraph.params = {};
    paragraph.params.Append(paragraph.GetLength(), looks);
    text->SetParagraphs({std::make_shared<TextLayout::CParagraph>(std::move(paragraph))});
    page.AddParagraph(1, {{u"Many red letters", 100, 300}});
    page.picture = MakeScan(Image::EColorType::Color, {{100, 300, 16, 0xC00000}}, 0xFFFFFF);

    const auto show = [&](TPdfExportMode mode, bool keepsColors) {
        CExport pdf;
        pdf.params.fonts = GetSystemFonts();
        pdf.params.mode = mode;
        pdf.params.attributes.Set(TPdfExportOptions::KeepTextAndBackgroundColor, keepsColors);
        pdf.Run(*document, folder / u"a.pdf");
        return ShowPage(folder / u"a.pdf")->ConvertTo(Image::EColorType::Color);
    };
    const auto shown = show(TPdfExportMode::TextAndPictures, true);
    EXPECT_EQ(Tests::GetPixel(*shown, 490, 190) & 0xFFFFFF, 0x00FF00u);
    EXPECT_LT(Tests::GetPixel(*shown, 500, 150) >> 8 & 0xFF, 0x80u);  // the table's line
    for (const bool keepsColors : {true, false}) {
        const auto seen = show(TPdfExportMode::TextOnImage, keepsColors);
        int redCount = 0;
        for (int i = 0; i < 300 * 50; ++i) {
            const uint32_t pixel = Tests::GetPixel(*seen, 100 + i % 300, 290 + i / 300);
            redCount += (pixel >> 16 & 0xFF) > (pixel >> 8 & 0xFF) + 80 ? 1 : 0;
        }
        EXPECT_EQ(redCount > 100, keepsColors) << redCount;
    }
}

TEST(PdfExport, TextsKeepTheirFaceInTheStandardFonts) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage(PageSize).AddParagraph(1, {{u"Some words", 100, 100}},
                                             WithLooks([](auto& looks) { looks.fontName = u"Arial"; }));
    CExport pdf;
    pdf.params.mode = TPdfExportMode::TextAndPictures;
    pdf.params.fonts = VObj::CreateObject<Fonts::ICachedFontServices>(u"FontSupport.CacheFontServices")
                           ->GetFactory(Fonts::EBuiltInFonts::PdfStandard);
    const Tests::CTestFolder folder;
    pdf.Run(*document, folder / u"a.pdf");
    EXPECT_THAT(Unpack(folder / u"a.pdf"), HasSubstr("+LiberationSans"));
}

/// No font has the last two letters.
TEST(PdfExport, TellsOfFontsOnceIfTheyOrSomeLettersAreMissing) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(PageSize);
    int number = 0;
    for (const char16_t* const name : {u"Liberation Serif", u"Nonsense"}) {
        for (const bool isBold : {false, true}) {
            ++number;
            const auto setFont = WithLooks([&](auto& looks) {
                looks.fontName = name;
                looks.isBold = isBold;
            });
            page.AddParagraph(number, {{u"Some words \u0378\u0379", 100, 100 * number}}, setFont);
        }
    }
    const auto allowed = VObj::CreateObject<Fonts::IFilteredFontFactory>(u"FontSupport.FilteredFontFactory");
    allowed->SetSource(GetSystemFonts());
    allowed->SetFontNames({u"Times New Roman"});
    CExport pdf;
    pdf.params.fonts = allowed;
    pdf.params.mode = TPdfExportMode::TextAndPictures;
    CExportHost host;
    const Tests::CTestFolder folder;
    pdf.Run(*document, folder / u"a.pdf", {host});
    using enum Export::EExportEvent;  // the other font stands in for an allowed name
    EXPECT_THAT(host.events, testing::UnorderedElementsAre(FontNotFound, FontLacksCharacters, FontLacksCharacters));
}

/// Pages without their texts. A place that matters lies where the ink is.
class CImagePages final : public Export::IPageDataSupplier {
public:
    explicit CImagePages(CExportedDocument& exported) : document(exported) {}
    VObj::CArray<Kavari::CPageId> GetAllPageIds() override { return document.GetAllPageIds(); }
    std::set<Kavari::CPageId> GetPageIds() override { return document.GetPageIds(); }
    void SupplyPage(Kavari::CPageId id) override { document.SupplyPage(id); }
    VObj::CPtr<TextLayout::IPageData> GetPageData(Kavari::CPageId id) override { return document.GetPageData(id); }
    VObj::CArray<Export::CImportantArea> GetImportantAreas(Kavari::CPageId) override { return areas; }
    void ReleasePage(Kavari::CPageId id) override { document.ReleasePage(id); }

    VObj::CArray<Export::CImportantArea> areas;

private:
    CExportedDocument& document;
};

TEST(PdfExport, ImagesStayLegibleWhereItMatters) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    AddUsualPage(*document);
    CImagePages pages(*document);
    pages.areas.push_back({{95, 95, 355, 125}, true});
    CExport pdf;
    pdf.exporter->ExportImages(pages, folder / u"a.pdf", {pdf.host});
    EXPECT_EQ(document->held, 0);
    EXPECT_EQ(CReadBack(folder / u"a.pdf").GetText(), "");
    const auto seen = ShowPage(folder / u"a.pdf")->ConvertTo(Image::EColorType::Gray);
    EXPECT_LT(Tests::GetPixel(*seen, 103, 110), 10U);   // a bar of six pixels
    EXPECT_GT(Tests::GetPixel(*seen, 108, 110), 200U);  // and the gap of four behind it
}

/// Woven paper, or a photo that is printed in dots on white.
TEST(PdfExport, SmoothsTexturesButNoLetters) {
    using enum Kavari::TPdfExportPictureOptions;
    const Tests::CTestFolder folder;
    const Tests::CInk ink{100, 100, 25};
    const VObj::CRect photo{100, 300, 300, 400};
    for (const auto option : {FilterBackgroundTextures, FindAndFilterTypographicRaster}) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage(PageSize);
        page.AddText(1, {{u"The first line has a word", 100, 100}});
        page.AddPicture(2, photo);
        page.picture = MakeDocument(Paint(Image::EColorType::Gray, PageSize, [&](int32_t x, int32_t y) {
            const bool isTextured = option == FilterBackgroundTextures || photo.IncludesRect({x, y, x, y});
            return ink.Covers(x, y) ? 0x202020U : isTextured && (x / 4 + y / 4) % 2 == 0 ? 0x707070U : 0xF8F8F8U;
        }));
        CExport pdf;
        pdf.params.pictures.pictures.attributes = {};  // a loss would smooth, too
        pdf.params.pictures.pictures.processing.attributes = {option};
        pdf.Run(*document, folder / u"a.pdf");
        const auto seen = ShowPage(folder / u"a.pdf")->ConvertTo(Image::EColorType::Gray);
        EXPECT_NEAR(Tests::GetPixel(*seen, 201, 350), Tests::GetPixel(*seen, 205, 350), 40);
        EXPECT_LT(Tests::GetPixel(*seen, 103, 105), 60U);   // a bar of six pixels
        EXPECT_GT(Tests::GetPixel(*seen, 108, 105), 180U);  // and the gap of four behind it
    }
}

TEST(PdfExport, KeepsTheJpegThatCameIn) {
    const Tests::CTestFolder folder;
    const auto jpeg = Tests::GetImageServices()->GetFormats()->FindFormat(Image::EFileFormat::Jpeg);
    const auto writer = jpeg->OpenWriter(folder / u"a.jpg");
    writer->AddPage(*Tests::MakeSample(Image::EColorType::Color, PageSize, 300), jpeg->CreateSaveParams(2).Get());
    writer->Close();
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage(PageSize).picture =
        MakeDocument(Tests::GetImageServices()->Open(folder / u"a.jpg", nullptr)->GetPageImage(0));
    CExport pdf;
    pdf.params.pictures.useMrc = false;
    pdf.params.pictures.pictures.resolution = {};
    pdf.Run(*document, folder / u"a.pdf");
    EXPECT_TRUE(Tests::ReadText(folder / u"a.pdf").find(Tests::ReadText(folder / u"a.jpg")) != std::string::npos);
}

TEST(PdfExport, MergesFiles) {
    const Tests::CTestFolder folder;
    const auto document = VObj::Make<CExportedDocument>();
    AddUsualPage(*document, Image::EColorType::BlackAndWhite);
    CExport pdf;
    pdf.params.attributes.Add(TPdfExportOptions::WriteTaggedPdf);
    pdf.params.outline.mode = Kavari::TPdfExportOutlineCreationMode::WriteExternalOutline;
    Export::CPdfOutlineNode& node = pdf.params.outline.nodes.emplace_back();
    node.caption = u"Begin";
    node.isBold = true;
    node.page = 0;
    Tests::WriteText(folder / u"data.xml", "<data/>");
    pdf.params.attachments.push_back({folder / u"data.xml", u"data.xml", u"", Export::EPdfRelationship::Data});
    pdf.params.information.title = u"A title";
    pdf.Run(*document, folder / u"a.pdf");
    CExportHost host;
    pdf.exporter->MergePreparedFiles(folder / u"b.pdf", {folder / u"a.pdf", folder / u"a.pdf"}, host);
    const CReadBack read(folder / u"b.pdf");
    EXPECT_EQ(read.Get().GetPageCount(), 2);
    EXPECT_THAT(read.GetText(1), HasSubstr("The first line has a word"));
    const auto outline = read.Get().GetAuxData()->GetDocumentOutline();
    ASSERT_EQ(outline->GetCount(), 2);
    EXPECT_EQ(outline->GetAt(1)->GetPageIndex(), 1);
    EXPECT_TRUE(outline->GetAt(1)->IsBold());
    EXPECT_EQ(read.Get().GetEmbeddedFiles().size(), 2u);
    CExportHost again;
    pdf.exporter->MergePreparedFiles(folder / u"c.pdf", {folder / u"b.pdf", folder / u"b.pdf"}, again);
    const std::string all = Unpack(folder / u"c.pdf");
    for (const char* const part : {"/StructTreeRoot", "/Marked true", "/ParentTreeNextKey 4", "/StructParents 3"}) {
        EXPECT_TRUE(all.find(part) != std::string::npos) << part;
    }
}

}  // namespace
}  // namespace OcrExport
