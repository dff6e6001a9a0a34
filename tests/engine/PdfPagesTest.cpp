#include "engine/Images.h"
#include "engine/PdfSamples.h"
#include "support/CommaInNumbers.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/OtherProcess.h"

#include <PdfService/IPdfServices.h>

#include <VObj/Errors/ImageErrors.h>
#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>

#include <sys/stat.h>

#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

namespace PdfService {
namespace {

using Image::EColorType;
using Tests::GetPixel;

class PdfPages : public testing::Test {
protected:
    Tests::CTestFolder folder;

    VObj::CUnicodeString Write(VObj::CUnicodeStringView name, const std::string& bytes) const {
        VObj::CFile(folder / name, VObj::EOpen::Create).Write(bytes.data(), bytes.size());
        return folder / name;
    }
    VObj::CPtr<Image::IPdfImageFile> Open(const std::string& bytes) const {
        return VObj::As<Image::IPdfImageFile>(Tests::GetImageServices()->Open(Write(u"a.pdf", bytes), nullptr));
    }
    VObj::CPtr<Image::IPdfImageFile> Open(const Tests::CSamplePage& page) const { return Open(Tests::MakePdf({page})); }
};

/// A grey picture whose pixels are all different, over a whole page of 144 x 72 points.
Tests::CSamplePage MakeScan(const std::string& entries = {}, const std::string& decoding = {}) {
    std::string pixels;
    for (int i = 0; i < 16 * 8; ++i) {
        pixels += static_cast<char>(2 * i);
    }
    return {.content = "144 0 0 72 0 0 cm /I Do",
            .entries = "/MediaBox [0 0 144 72] " + entries,
            .pictureEntries = "/Width 16 /Height 8 /ColorSpace /DeviceGray /BitsPerComponent 8 " + decoding,
            .pictureData = pixels};
}

std::vector<uint32_t> GetCorners(const Image::IImage& image) {
    const VObj::CSize size = image.GetSize();
    return {GetPixel(image, 0, 0), GetPixel(image, size.width - 1, 0), GetPixel(image, 0, size.height - 1),
            GetPixel(image, size.width - 1, size.height - 1)};
}

TEST_F(PdfPages, AScanHasThePixelsThatWereScanned) {
    struct CCase {
        std::string entries;
        std::string decoding;
        VObj::CSize size;
        std::vector<uint32_t> corners;
    };
    const CCase cases[] = {
        {"", "", {16, 8}, {0, 30, 224, 254}},
        {"/Rotate 90", "", {8, 16}, {224, 0, 254, 30}},
        {"/CropBox [18 9 144 72]", "", {14, 7}, {4, 30, 196, 222}},
        {"", "/Decode [1 0]", {16, 8}, {255, 225, 31, 1}},  // the reader's work
    };
    for (const CCase& test : cases) {
        SCOPED_TRACE(test.entries + test.decoding);
        const auto file = Open(MakeScan(test.entries, test.decoding));
        const auto info = file->GetPageInfo(0);
        const auto image = file->GetPageImage(0);
        EXPECT_EQ(image->GetColorType(), EColorType::Gray);
        EXPECT_EQ(info->GetSize(), test.size);
        EXPECT_EQ(info->GetHorizontalResolution(), 8);
        EXPECT_EQ(image->GetSize(), test.size);
        EXPECT_EQ(GetCorners(*image), test.corners);
    }
}

TEST_F(PdfPages, AHostMayHaveACommaInNumbers) {
    const Tests::CCommaInNumbers comma;
    const auto scan = Open(MakeScan("", "/Decode [1 0]"))->GetPageImage(0);
    EXPECT_EQ(GetCorners(*scan), (std::vector<uint32_t>{255, 225, 31, 1}));
    const std::string text = "BT /F 40 Tf 10 20 Td (Text) Tj ET";
    EXPECT_EQ(Open({text, "/MediaBox [0 0 144.96 72]"})->GetPageImage(0)->GetSize(), (VObj::CSize{604, 300}));
}

TEST_F(PdfPages, PackedScansAreUnpackedLikeImageFiles) {
    struct CCase {
        Image::EFileFormat format;
        EColorType type;
        std::string entries;
    };
    const CCase cases[] = {
        {Image::EFileFormat::Jpeg, EColorType::Color, "/ColorSpace /DeviceRGB /Filter /DCTDecode"},
        {Image::EFileFormat::Jpeg, EColorType::Gray, "/ColorSpace /DeviceGray /Filter [/DCTDecode]"},
        {Image::EFileFormat::Jpeg2000, EColorType::Gray, "/ColorSpace /DeviceGray /Filter /JPXDecode"},
    };
    for (const CCase& test : cases) {
        SCOPED_TRACE(test.entries);
        const VObj::CUnicodeString path = folder / u"picture";
        const auto services = Tests::GetImageServices();
        const auto writer = services->GetFormats()->FindFormat(test.format)->OpenWriter(path);
        writer->AddPage(*Tests::MakeSample(test.type, {160, 80}), nullptr);
        writer->Close();
        const std::string packed = VObj::CFile(path, VObj::EOpen::Read).ReadToEnd<std::string>();
        const auto page = Open({.content = "144 0 0 72 0 0 cm /I Do",
                                .pictureEntries = "/Width 160 /Height 80 /BitsPerComponent 8 " + test.entries,
                                .pictureData = packed})
                              ->GetPageImage(0);
        EXPECT_EQ(
            Tests::MeasureDifference(*page, *services->Open(path, nullptr)->GetPageImage(0)->ConvertTo(test.type)), 0);
        if (test.format == Image::EFileFormat::Jpeg2000) {  // whose levels may stand for colours
            const auto green = Open({.content = "144 0 0 72 0 0 cm /I Do",
                                     .pictureEntries = "/Width 160 /Height 80 /BitsPerComponent 8 /Filter /JPXDecode "
                                                       "/ColorSpace [/Indexed /DeviceRGB 0 <00FF00>]",
                                     .pictureData = packed})
                                   ->GetPageImage(0);
            EXPECT_EQ(GetPixel(*green, 80, 40), 0x00FF00u);
        }
    }
}

TEST_F(PdfPages, RowsAreUnpackedHoweverTheyWerePrepared) {
    struct CCase {
        std::string packing;
        std::string data;
    };
    const CCase cases[] = {
        {"/Filter [/ASCIIHexDecode /LZWDecode]",
         "800006464814120705841912cc885432170d884220f1383412210f8c43a19128ac7001178d4823b148f48a33108080>"},
        {"/Filter [/ASCIIHexDecode /FlateDecode] /DecodeParms [null << /Predictor 15 /Columns 16 >>]",
         "78da6360304a41418c294646739011d31c34c09ce2edcd808c58e6a0696148997602053132a01b9a820600dfda2f7c>"}};
    for (const CCase& test : cases) {
        SCOPED_TRACE(test.packing);
        auto page = MakeScan({}, test.packing);
        page.pictureData = test.data;
        const auto image = Open(page)->GetPageImage(0);
        ASSERT_EQ(image->GetSize(), (VObj::CSize{16, 8}));
        for (int32_t i = 0; i < 16 * 8; ++i) {
            const int32_t x = i % 16;
            const int32_t y = i / 16;
            ASSERT_EQ(GetPixel(*image, x, y), static_cast<uint32_t>(x % 3 * 50 + y % 2 * 100)) << x << ' ' << y;
        }
    }
}

TEST_F(PdfPages, PixelsOfFaxesBecomeSquare) {
    auto page = MakeScan("/CropBox [0 0 144 36]");
    page.content = "144 0 0 36 0 0 cm /I Do";
    const auto file = Open(page);
    const auto image = file->GetPageImage(0);
    EXPECT_EQ(image->GetSize(), (VObj::CSize{32, 8}));
    EXPECT_EQ(image->GetInfo()->GetHorizontalResolution(), 16);
    EXPECT_EQ(image->GetInfo()->GetVerticalResolution(), 16);
    for (const VObj::CSize limit : {VObj::CSize{50, 50}, VObj::CSize{15, 15}}) {
        EXPECT_EQ(file->GetSizeToFit(0, limit), file->RenderToFit(0, limit)->GetSize());
    }
}

TEST_F(PdfPages, OtherPagesAreShown) {
    const std::string text = "BT /F 40 Tf 10 20 Td (Text) Tj ET ";
    const auto grey = Open({text, "/MediaBox [0 0 144 72] /Rotate 90 /UserUnit 2"})->GetPageImage(0);
    EXPECT_EQ(grey->GetColorType(), EColorType::Gray);
    EXPECT_EQ(grey->GetSize(), (VObj::CSize{600, 1200}));
    EXPECT_EQ(grey->GetInfo()->GetVerticalResolution(), 300);

    const auto file =
        Open({text + "1 0 0 rg 72 0 72 72 re f",
              "/MediaBox [0 0 144 72] /Annots [<< /Subtype /Square /Rect [0 0 72 72] /AP << /N 3 0 R >> >>]"});
    const auto page = file->GetPageImage(0);
    EXPECT_EQ(page->GetColorType(), EColorType::Color);
    EXPECT_EQ(GetPixel(*page, 500, 150), 0xFF0000u);

    const auto small = file->RenderToFit(0, {50, 50});
    EXPECT_EQ(small->GetSize(), (VObj::CSize{50, 25}));
    EXPECT_EQ(GetPixel(*small, 40, 12), 0xFF0000u);
}

/// Whoever takes a part of a font often leaves out what its hints call.
TEST_F(PdfPages, LettersAreSeenWhateverTheirHintsLack) {
    std::ifstream file("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", std::ios::binary);
    std::string font{std::istreambuf_iterator<char>(file), {}};
    font.at(font.find("fpgm")) = 'x';
    const Tests::CSamplePage page{.content = "BT /F 60 Tf 10 10 Td (HHHH) Tj ET",
                                  .font =
                                      "/Subtype /TrueType /BaseFont /ABCDEF+Part /Encoding /WinAnsiEncoding "
                                      "/FirstChar 72 /LastChar 72 /Widths [752] /FontDescriptor 4 0 R"};
    const auto image =
        Open(Tests::MakePdf({page}, {},
                            {"null",
                             "<< /Type /FontDescriptor /FontName /ABCDEF+Part /Flags 32 /Ascent 928 /Descent -236 "
                             "/FontFile2 5 0 R >>",
                             "<< /Length " + std::to_string(font.size()) + " >>\nstream\n" + font + "\nendstream"}))
            ->GetPageImage(0);
    const VObj::CSize size = image->GetSize();
    bool isSeen = false;
    for (int32_t x = 0; x < size.width; ++x) {
        isSeen |= GetPixel(*image, x, size.height / 2) == 0;
    }
    EXPECT_TRUE(isSeen);
}

TEST_F(PdfPages, MarksCanBeLeftOut) {
    const std::string mark =
        "<< /Subtype /Form /BBox [0 0 72 72] /Length 25 >>\nstream\n0 0 1 rg 0 0 72 72 re f   \nendstream";
    const auto file = Open(Tests::MakePdf(
        {{"", "/MediaBox [0 0 144 72] /Annots [<< /Subtype /Stamp /F 4 /Rect [0 0 72 72] /AP << /N 3 0 R >> >>]"}}, {},
        {mark}));
    EXPECT_EQ(GetPixel(*file->Render(0, 72), 30, 30), 0x0000FFu);
    file->SetWithoutAnnotations(true);
    EXPECT_EQ(GetPixel(*file->Render(0, 72), 30, 30), 0xFFu);  // and all grey
    file->SetWithoutAnnotations(false);
    EXPECT_EQ(GetPixel(*file->Render(0, 72), 30, 30), 0x0000FFu);
}

TEST_F(PdfPages, AScanWithoutItsMarksHasThePixelsThatWereScanned) {
    const auto file = Open(MakeScan("/Annots [<< /Subtype /Square /F 4 /Rect [0 0 9 9] >>]"));
    EXPECT_EQ(file->GetPageInfo(0)->GetSize(), (VObj::CSize{600, 300}));
    file->SetWithoutAnnotations(true);
    EXPECT_EQ(GetCorners(*file->GetPageImage(0)), (std::vector<uint32_t>{0, 30, 224, 254}));
}

TEST_F(PdfPages, AnEmptyCropBoxHidesNothing) {
    const Tests::CSamplePage empty{"0 0 1 rg 0 0 72 72 re f", "/MediaBox [0 0 144 72] /CropBox [0 0 0 0]"};
    const auto page = Open(empty)->GetPageImage(0);
    EXPECT_EQ(page->GetSize(), (VObj::CSize{600, 300}));
    EXPECT_EQ(GetPixel(*page, 150, 150), 0x0000FFu);
}

TEST_F(PdfPages, ALongFileIsOpenedOnce) {
    const std::vector<Tests::CSamplePage> pages(5000, {""});
    const std::string bytes = Tests::MakePdf(pages);
    const auto open = [&] {
        const std::clock_t start = std::clock();  // what others do on the machine doesn't count
        EXPECT_TRUE(Tests::GetImageServices()->Open(folder / u"a.pdf", nullptr)->GetPageInfo(4999));
        return std::clock() - start;
    };
    Write(u"a.pdf", bytes);
    const auto first = open();
    EXPECT_LT(open(), first / 4);
    // Another one in its place is not taken for it.
    Write(u"a.pdf", Tests::MakePdf({pages.begin(), pages.begin() + 200}));
    EXPECT_EQ(Tests::GetImageServices()->Open(folder / u"a.pdf", nullptr)->GetPageCount(), 200);
    Tests::GetImageServices()->ReleaseMemory();
}

/// Asks nobody.
class CKnownPassword final : public Image::IImagePasswordCallback {
public:
    bool GetPassword(VObj::CUnicodeString& password, bool, int32_t) override {
        ++requests;
        password = u"wrong" + VObj::UnicodeStr(requests);
        return true;
    }
    bool CanRequestPassword() const override { return false; }

    int32_t requests = 0;
};

TEST_F(PdfPages, AWrongPasswordIsAskedForAgainOnlyWhereSomebodyCanAnswer) {
    const auto callback = VObj::Make<CKnownPassword>();
    const VObj::CUnicodeString path = Write(u"a.pdf", Tests::MakeProtectedPdf());
    EXPECT_RAISES(Tests::GetImageServices()->Open(path, callback), VObj::ERR_IMAGE_PASSWORD_NEEDED);
    EXPECT_EQ(callback->requests, 1);
}

/// What a page shows may stand in its parents, and what it leads to may be a chain that no stack is long enough for.
TEST_F(PdfPages, OnlyWhatCanBeSeenIsTakenFromThem) {
    constexpr int chain = 8;
    constexpr int chainLength = 50'000;
    Tests::CPdfWriter file;
    file.Add("<< /Type /Catalog /Pages 2 0 R /AcroForm 2 0 R >>");
    file.Add(
        "<< /Type /Pages /Count 2 /Kids [3 0 R 4 0 R] /MediaBox [0 0 144 72] /Rotate 90 "
        "/Resources << /XObject << /I 7 0 R >> >> >>");
    file.Add("<< /Type /Page /Parent 2 0 R /Contents 5 0 R /Chain 8 0 R /Resources << /XObject << /I 6 0 R >> >> >>");
    file.Add("<< /Type /Page /Parent 2 0 R /Contents 5 0 R >>");
    file.AddStream("", "144 0 0 72 0 0 cm /I Do");
    const std::string picture = "/Subtype /Image /Width 2 /Height 1 /BitsPerComponent 8 /ColorSpace ";
    file.AddStream(picture + "/DeviceRGB", std::string("\0\0\xFF\xFF\0\0", 6));
    file.AddStream(picture + "[/Indexed /DeviceRGB 1 <00FF00FF0000>] /Chain 8 0 R", std::string("\0\1", 2));
    for (int i = chain; i < chain + chainLength; ++i) {
        file.Add("<< /Next " + std::to_string(i + 1) + " 0 R >>");
    }
    const auto opened = Open(file.Write(""));
    opened->SetWithoutAnnotations(true);
    const auto withoutMarks = opened->Render(0, 72);
    EXPECT_EQ(withoutMarks->GetSize(), (VObj::CSize{72, 144}));
    EXPECT_EQ(GetPixel(*withoutMarks, 30, 10), 0x0000FFu);
    EXPECT_EQ(GetPixel(*withoutMarks, 30, 130), 0xFF0000u);
    EXPECT_EQ(GetPixel(*opened->GetPageImage(1), 0, 0), 0x00FF00u);
}

TEST_F(PdfPages, DrawingsBecomePdfFilesWithoutReadingOthers) {
    const auto services = VObj::CreateObject<IPdfServices>(u"PdfService.IPdfServices");
    const VObj::CUnicodeString secret = folder / u"secret.png";
    const auto writer =
        Tests::GetImageServices()->GetFormats()->FindFormat(Image::EFileFormat::Png)->OpenWriter(secret);
    writer->AddPage(*Tests::MakeSample(EColorType::Color), nullptr);
    writer->Close();
    const VObj::CUnicodeString drawing =
        Write(u"a.svg",
              "<svg xmlns='http://www.w3.org/2000/svg' xmlns:x='http://www.w3.org/1999/xlink' width='96' "
              "height='48'><rect width='48' height='48' fill='#0f0'/><image x='48' width='48' height='48' "
              "x:href='" +
                  VObj::ToUtf8(secret) + "'/></svg>");
    const VObj::CPtr<IPdfDocument> document = services->LoadSvg(drawing);
    EXPECT_EQ(document->GetPageCount(), 1);
    {
        VObj::CFile target(folder / u"b.pdf", VObj::EOpen::Create);
        services->Save(*document, target);
    }
    const auto image = Tests::GetImageServices()->Open(folder / u"b.pdf", nullptr)->GetPageImage(0);
    EXPECT_EQ(image->GetSize(), (VObj::CSize{300, 150}));
    EXPECT_EQ(GetPixel(*image, 75, 75), 0x00FF00u);
    EXPECT_EQ(GetPixel(*image, 225, 75), 0xFFFFFFu);
    EXPECT_RAISES(services->LoadSvg(Write(u"c.svg", "<svg")), VObj::ERR_IMAGE_NOT_READABLE);

    VObj::CFile file(folder / u"b.pdf", VObj::EOpen::Read);
    VObj::CMemoryFile target;
    EXPECT_INTERNAL_ERROR(services->Save(*services->OpenDocument(file, nullptr), target));
}

/// Forms that show each other a billion times. The first also shows one that shows itself.
std::string MakeEndlessPdf() {
    const auto form = [](const std::string& resources, const std::string& operators) {
        std::string content;
        for (int i = 0; i < 1000; ++i) {
            content += operators;
        }
        return "<< /Subtype /Form /BBox [0 0 99 99] /Resources << /XObject << " + resources + " >> >> /Length " +
               std::to_string(content.size()) + " >>\nstream\n" + content + "\nendstream";
    };
    return Tests::MakePdf({{"/Form Do"}, MakeScan()}, {},
                          {form("/N 4 0 R /Ring 6 0 R", "/Ring Do /N Do "), form("/N 5 0 R", "/N Do "),
                           form("", "0 0 9 9 re f "), form("/Ring 6 0 R", "/Ring Do ")});
}

class CTimeLimit {
public:
    CTimeLimit() { setenv("KAVARI_PDF_SECONDS", "1", 1); }
    ~CTimeLimit() { unsetenv("KAVARI_PDF_SECONDS"); }
};

TEST_F(PdfPages, AnEndlessPageIsAnErrorAndTheOthersAreNot) {
    const auto file = Open(MakeEndlessPdf());
    {
        const CTimeLimit limit;
        EXPECT_RAISES(file->GetPageImage(0), VObj::ERR_IMAGE_NOT_READABLE);
    }
    EXPECT_EQ(file->GetPageImage(1)->GetSize(), (VObj::CSize{16, 8}));
    EXPECT_EQ(file->Render(1, 72)->GetSize(), (VObj::CSize{144, 72}));
}

TEST_F(PdfPages, SizesThatCannotBeTrueAreSurvived) {
    auto page = MakeScan();
    page.pictureEntries = "/Width 60000 /Height 60000 /ColorSpace /DeviceRGB /BitsPerComponent 8";
    VObj::Swallow<VObj::CCheckException>([&] {
        const CTimeLimit limit;
        Open(page)->GetPageImage(0);
    });
    // Said to be larger than it is: what is there can be seen.
    page.pictureEntries = "/Width 16 /Height 12 /ColorSpace /DeviceGray /BitsPerComponent 8";
    EXPECT_TRUE(Open(page)->GetPageImage(0));

    const auto large = Open(Tests::CSamplePage{"", "/MediaBox [0 0 14400 14400]"})->GetPageInfo(0);
    EXPECT_LE(int64_t{large->GetSize().width} * large->GetSize().height, 100'000'000);
    EXPECT_LT(large->GetHorizontalResolution(), 300);
    EXPECT_EQ(large->GetMetadata(u"wasPDFResolutionDecreased"), 1);
}

TEST_F(PdfPages, DamagedFilesAreErrorsOrPages) {
    const CTimeLimit limit;
    const std::string whole = Tests::MakePdf({{"BT /F 40 Tf 10 20 Td (Text) Tj ET"}, MakeScan()});
    std::minstd_rand random(1);
    for (int attempt = 0; attempt < 40; ++attempt) {
        std::string bytes = whole;
        for (int change = 0; change < 1 + attempt % 8; ++change) {
            bytes[random() % bytes.size()] = static_cast<char>(random());
        }
        bytes.resize(attempt % 3 == 0 ? random() % bytes.size() : bytes.size());
        VObj::Swallow<VObj::CCheckException>([&] {
            const auto file = Tests::GetImageServices()->Open(Write(u"a.pdf", bytes), nullptr);
            for (int32_t page = 0; page < file->GetPageCount(); ++page) {
                VObj::Swallow<VObj::CCheckException>([&] { file->GetPageImage(page); });
            }
        });
    }
}

struct CProcess {
    std::string name;
    char state = 'Z';
    int parent = 0;
};
CProcess Look(int id) {
    std::ifstream file("/proc/" + std::to_string(id) + "/stat");
    CProcess process;
    int number = 0;
    file >> number >> process.name >> process.state >> process.parent;
    return process;
}
/// The page reader that a child of this process has started; 0 for none.
int FindReaderOfChild() {
    for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
        const int id = std::atoi(entry.path().filename().c_str());
        const CProcess process = id > 0 ? Look(id) : CProcess();
        if (process.name == "(kavari-pdf)" && Look(process.parent).parent == getpid()) {
            return id;
        }
    }
    return 0;
}
template <class Condition>
bool WaitFor(std::chrono::milliseconds limit, Condition&& condition) {
    const auto end = std::chrono::steady_clock::now() + limit;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end) {
            return false;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return true;
}

/// All else is closed.
void KeepSockets() {
    constexpr int most = 100;
    for (int i = STDERR_FILENO + 1; i < most; ++i) {
        struct stat file {};
        if (fstat(i, &file) == 0 && !S_ISSOCK(file.st_mode)) {
            close(i);
        }
    }
}

TEST_F(PdfPages, ABusyReaderEndsWithTheProcessThatAskedIt) {
    int reader = 0;
    {
        const VObj::CUnicodeString path = Write(u"a.pdf", MakeEndlessPdf());
        const Tests::COtherProcess host([&] {
            const auto file = VObj::As<Image::IPdfImageFile>(Tests::GetImageServices()->Open(path, nullptr));
            file->Render(1, 72);
            if (fork() == 0) {
                KeepSockets();
                alarm(60);
                while (VObj::FileSystem::AccessFile(path)) {  // until the test is over
                    usleep(10'000);
                }
                _exit(EXIT_SUCCESS);
            }
            return static_cast<bool>(file->GetPageImage(0));
        });
        EXPECT_TRUE(WaitFor(std::chrono::seconds(60), [&] { return (reader = FindReaderOfChild()) != 0; }));
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
    }
    ASSERT_NE(reader, 0);
    EXPECT_TRUE(WaitFor(std::chrono::seconds(30), [&] { return Look(reader).state == 'Z'; }));
}

TEST_F(PdfPages, AForkedProcessLeavesTheReaderAlone) {
    auto file = Open(MakeScan());
    file->Render(0, 72);
    EXPECT_TRUE(Tests::COtherProcess([&] {
                    file->SetWithoutAnnotations(true);
                    const bool isShown = file->Render(0, 72)->GetSize() == VObj::CSize{144, 72};
                    file = nullptr;
                    return isShown;
                }).Wait());
    EXPECT_EQ(file->Render(0, 72)->GetSize(), (VObj::CSize{144, 72}));
}

}  // namespace
}  // namespace PdfService
