/*
 * Puts the words of scans as hidden text into existing PDF files and checks where they land and
 * what becomes of older text, tags and pages. AddScan collects one word per page together with the
 * number of its page; Inject writes these texts and the source into a temporary folder, merges
 * them and answers the path of the result. Scans and rules therefore have to be set before Inject
 * is called. The tests then open the result for its letters or search it for operators and
 * objects.
 */
#include "engine/ExportedPdf.h"
#include "engine/PdfSamples.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <PdfService/IPdfTextLayers.h>

#include <cmath>
#include <numbers>
#include <regex>

namespace PdfService {
namespace {

using testing::HasSubstr;

/// A scan of 288 to 192 points.
constexpr VObj::CSize ScanSize{1200, 800};

class PdfTextLayers : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<Tests::CExportedDocument> scans = VObj::Make<Tests::CExportedDocument>();
    CTextLayerRules rules;

    /// One word, on the page as it was straightened.
    void AddScan(const char16_t* word, VObj::CPoint place, const VObj::CPtr<Image::ICoordinatesConverter>& converter) {
        auto& page = scans->AddPage(ScanSize);
        page.converter = converter;
        // The place is given as on the scan before straightening, and the tests expect the word
        // there again in the target.
        const VObj::CPoint straightened = converter->FromSource(place);
        page.AddText(1, {{word, straightened.x, straightened.y}});
        // Appends 0, 1, 2 and so on, so scan n belongs to page n unless a test replaces the list.
        rules.pages.push_back(static_cast<int32_t>(rules.pages.size()));
    }
    // Turns about the middle of the scan: the last entries of the first two rows make (600, 400)
    // map to itself, as 600c - 400s + (600 - 600c + 400s) = 600. With 0 degrees places do not
    // change.
    static VObj::CPtr<Image::ICoordinatesConverter> MakeTurn(double degrees) {
        const double angle = degrees * std::numbers::pi / 180;
        const double c = std::cos(angle);
        const double s = std::sin(angle);
        const double x = ScanSize.width / 2.0;
        const double y = ScanSize.height / 2.0;
        return VObj::CreateObject<Image::ICoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator")
            ->CreateProjection(ScanSize, {c, -s, x - c * x + s * y, s, c, y - s * x - c * y, 0, 0, 1});
    }

    /// Answers the path of the file with the texts.
    VObj::CUnicodeString Inject(const std::string& source) const {
        Tests::CExport texts;
        texts.params.attributes = {Kavari::TPdfExportOptions::PrepareForInject};
        texts.Run(*scans, folder / u"texts.pdf");
        Tests::WriteText(folder / u"source.pdf", source);
        const Tests::CReadBack sourceFile(folder / u"source.pdf");
        const Tests::CReadBack textFile(folder / u"texts.pdf");
        VObj::CFile target(folder / u"target.pdf", VObj::EOpen::Create);
        VObj::CreateObject<IPdfTextLayers>(u"PdfService.TextLayers")
            ->Inject(sourceFile.Get(), textFile.Get(), rules, target, [](int32_t) {});
        return folder / u"target.pdf";
    }
};

// Each page shows 288 by 192 points once crop, rotation and user unit are applied, as 2 * 144 by 2
// * 96 on the last one. The scan thus fits all of them, with 1200 / 288, about 4.17, pixels to a
// point.
TEST_F(PdfTextLayers, WordsLieWhereTheScanHasThem) {
    const std::string pages[] = {
        "/MediaBox [0 0 288 192]",
        "/MediaBox [100 -50 388 142]",
        "/MediaBox [0 0 500 500] /CropBox [50 60 338 252]",
        "/MediaBox [10 20 202 308] /Rotate 90",
        "/MediaBox [10 20 298 212] /Rotate 180",
        "/MediaBox [10 20 202 308] /Rotate -90",
        "/MediaBox [0 0 144 96] /UserUnit 2",
    };
    std::vector<Tests::CSamplePage> source;
    constexpr VObj::CPoint place{900, 600};
    for (const std::string& entries : pages) {
        AddScan(u"word", place, MakeTurn(source.size() % 2 == 0 ? 3 : 0));
        // The content shifts the origin and leaves a q without its Q; neither may move the new
        // text.
        source.push_back({"1 0 0 1 50 50 cm q", entries});
    }
    for (const bool fitsPages : {true, false}) {  // the sizes agree
        rules.fitsPages = fitsPages;
        const Tests::CReadBack target(Inject(Tests::MakePdf(source)));
        for (std::size_t i = 0; i < std::size(pages); ++i) {
            SCOPED_TRACE(pages[i]);
            const AuxInfo::CPdfText text = target.GetLetters(static_cast<int32_t>(i));
            ASSERT_EQ(text.letters.size(), 4u);
            // Pixels in a point, rounded down: edges may be off by about one point, the middle of
            // the line by two.
            constexpr int32_t point = 4;
            const VObj::CRect& first = text.letters.front().place;
            EXPECT_NEAR(first.left, place.x, point);
            EXPECT_NEAR(text.letters.back().place.right, place.x + 40, point);
            EXPECT_NEAR((first.top + first.bottom) / 2, place.y + 10, 2 * point);
        }
    }
}

TEST_F(PdfTextLayers, OnlyHiddenTextIsReplaced) {
    // 27 characters and six blanks make up the 33 bytes of the stream.
    const char* const form =
        "<< /Subtype /Form /BBox [0 0 999 999] /Length 33 >>\nstream\n"
        "BT /F 9 Tf 3 Tr (old) Tj ET      \nendstream";
    // Text is hidden by the mode 3 Tr, as on the first page, or by a picture painted over it
    // later, as on the third, where /I covers all of the 144 by 72 points. The first page shows
    // (old) once with each of Tj, ' and ".
    const std::vector<Tests::CSamplePage> source{
        {"BT /F 9 Tf 9 50 Td (a) Tj 3 Tr 0 -20 Td (old) Tj (old) ' 1 2(old)\" 0 Tr 0 -9 Td (b) Tj ET"},
        {"BT /F 9 Tf 9 50 Td 3 Tr (c) Tj 0 Tr (d) Tj ET"},  // "d" stands behind "c"
        {"BT /F 9 Tf 9 50 Td (old) Tj ET q 144 0 0 72 0 0 cm /I Do Q BT /F 9 Tf 9 50 Td (e) Tj ET"},
        {"q /Form Do Q BT /F 9 Tf 9 50 Td [(f) -1 (g)] TJ ET"},
    };
    for (std::size_t i = 0; i < source.size(); ++i) {
        AddScan(u"new", {100, 100}, MakeTurn(0));
    }
    const auto count = [](const std::string& text, std::string_view part) {
        int found = 0;
        for (std::size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) {
            ++found;
        }
        return found;
    };
    const std::string file = Tests::MakePdf(source, {}, {form});
    const std::string once = Tests::ReadText(Inject(file));
    // The second round starts from a file that already has the new layer. That layer is hidden
    // text too and gets replaced, so the counts stay the same.
    for (const std::string& input : {file, once}) {
        const std::string text = Tests::Unpack(Inject(input));
        EXPECT_EQ(count(text, "(old)"), 1);  // in the form, which all pages have, but only one has shown
        EXPECT_EQ(count(text, "<006E006500770020>Tj"), 4);
        // The operators ' and " also begin a new line, and " sets both spacings. These effects
        // have to outlive the removed strings, or (b) would move.
        EXPECT_THAT(text, HasSubstr("T* 1 Tw 2 Tc T* 0 Tr"));
        for (const char* const seen : {"(a)", "(b)", "(c) Tj 0 Tr (d)", "(e)", "[(f) -1 (g)]"}) {
            EXPECT_EQ(count(text, seen), 1) << seen;
        }
    }
    // Three on the first page, one on the third and one in the form.
    const int all = 5;
    rules.pagesKeepingTexts = {rules.pages.front()};
    EXPECT_THAT(count(Tests::Unpack(Inject(file)), "(old)"), testing::AllOf(testing::Gt(1), testing::Lt(all)));
    rules.pagesKeepingTexts = rules.pages;
    EXPECT_EQ(count(Tests::Unpack(Inject(file)), "(old)"), all);
}

// Each page gets a new paragraph in the structure, put before the first element of that page:
// text, figure, text, text, list.
TEST_F(PdfTextLayers, TaggedFilesTellOfTheTexts) {
    for (int i = 0; i < 3; ++i) {
        AddScan(u"word", {100, 100}, MakeTurn(0));
    }
    // The pages are the objects 10, 13 and 16; the second one has no tags.
    const std::vector<Tests::CSamplePage> source{
        {"/Figure <</MCID 0>> BDC EMC", "/MediaBox [0 0 144 72] /StructParents 5"},
        {},
        {"/LBody <</MCID 0>> BDC EMC", "/MediaBox [0 0 144 72] /StructParents 6"}};
    const std::vector<std::string> structure{
        "null",
        "<< /Type /StructTreeRoot /K 5 0 R /ParentTree << /Nums [5 [6 0 R] 6 [8 0 R]] >> >>",
        "<< /S /Document /P 4 0 R /K [6 0 R 7 0 R] >>",
        "<< /S /Figure /P 5 0 R /Pg 10 0 R /K 0 >>",
        "<< /S /L /P 5 0 R /K 8 0 R >>",
        "<< /S /LI /P 7 0 R /Pg 16 0 R /K 0 >>"};
    const std::string text = Tests::Unpack(Inject(Tests::MakePdf(source, "/StructTreeRoot 4 0 R", structure)));
    const auto find = [&](const std::string& pattern) {
        std::smatch found;
        EXPECT_TRUE(std::regex_search(text, found, std::regex(pattern))) << pattern;
        return found.size() > 1 ? found.str(1) : std::string();
    };
    const std::string figure = find("(\\d+) 0 obj\n<< /K 0 /P \\d+ 0 R /Pg \\d+ 0 R /S /Figure");
    const std::string list = find("(\\d+) 0 obj\n<< /K \\d+ 0 R /P \\d+ 0 R /S /L >>");
    const std::string own = "(?:\\d+) 0 R ";
    find("/K \\[ " + own + figure + " 0 R " + own + own + list + " 0 R \\]");
    // Mark 0 is taken on the first and third page, so their new text gets 1; the second page
    // begins with 0.
    find("/P <</MCID 1>> BDC q ");
    find("/P <</MCID 0>> BDC q ");
    // A mark is the index into its page's array, so the new element follows the old one. The
    // second page had no key and gets 7, the next after 5 and 6.
    find("/Nums \\[ 5 \\[ " + figure + " 0 R " + own + "\\] 6 \\[ " + own + own + "\\] 7 \\[ " + own + "\\]");
}

TEST_F(PdfTextLayers, TagsMayStandBesideMarks) {
    AddScan(u"word", {100, 100}, MakeTurn(0));
    const std::vector<Tests::CSamplePage> source{
        {"/Span <</MCID 0>> BDC EMC", "/MediaBox [0 0 144 72] /StructParents 5"}};
    const std::vector<std::string> structure{"null",
                                             "<< /Type /StructTreeRoot /K 5 0 R /ParentTree << /Nums [5 [5 0 R]] >> >>",
                                             "<< /S /Document /P 4 0 R /K << /Type /MCR /Pg 10 0 R /MCID 0 >> >>"};
    const std::string text = Tests::Unpack(Inject(Tests::MakePdf(source, "/StructTreeRoot 4 0 R", structure)));
    // The only child was a single dictionary; it becomes an array so that the new paragraph can
    // stand beside it.
    const std::regex both("/K \\[ \\d+ 0 R << /MCID 0 /Pg \\d+ 0 R /Type /MCR >> \\]");
    EXPECT_TRUE(std::regex_search(text, both));
}

TEST_F(PdfTextLayers, OtherPagesGoWithAllThatLeadsToThem) {
    AddScan(u"new", {100, 100}, MakeTurn(0));
    AddScan(u"new", {100, 100}, MakeTurn(0));
    // Replaces the 0 and 1 from AddScan: the two scans belong to the second and the fourth page.
    rules.pages = {1, 3};
    rules.deletesOtherPages = true;
    const std::vector<Tests::CSamplePage> source{{"%page0"}, {"%page1"}, {"%page2"}, {"%page3"}};
    // The second label range starts at page 3, which stays as the last of two, so its first number
    // 7 must survive.
    const Tests::CReadBack target(Inject(Tests::MakePdf(
        source, "/PageLabels << /Nums [0 << /S /r >> 3 << /S /D /St 7 >>] >> /OpenAction [10 0 R /Fit]")));
    EXPECT_EQ(target.Get().GetPageCount(), 2);
    EXPECT_THAT(target.GetText(1), HasSubstr("new"));
    EXPECT_THAT(Tests::ReadText(folder / u"target.pdf"), HasSubstr("/St 7"));
}

}  // namespace
}  // namespace PdfService
