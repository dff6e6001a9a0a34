#include "engine/Images.h"
#include "support/Bytes.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/FullDisk.h"
#include "support/OtherProcess.h"
#include "support/PeakMemory.h"
#include "support/Warnings.h"

#include <DocumentProcessing/IDocumentSaver.h>
#include <DocumentProcessing/IImageDocumentEditor.h>
#include <Image/IImageTransformationServices.h>
#include <ImageDocument/IImageDocument.h>

#include <VObj/Errors/ImageErrors.h>
#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>

#include <leptonica/allheaders.h>

#include <fstream>

namespace Image {
namespace {

using enum EColorType;
using Tests::GetImageServices;
using Tests::MakeSample;
using Tests::MeasureDifference;

class ImageFiles : public testing::Test {
protected:
    Tests::CTestFolder folder;

    static VObj::CBytes ReadFile(VObj::CUnicodeStringView path) {
        VObj::CFile file(path, VObj::EOpen::Read);
        return file.ReadToEnd<VObj::CBytes>();
    }
    static void WriteFile(VObj::CUnicodeStringView path, const VObj::CBytes& bytes) {
        VObj::CFile file(path, VObj::EOpen::Create);
        file.Write(bytes.data(), bytes.size());
    }
};

VObj::CPtr<IImage> OpenImage(VObj::CUnicodeStringView path, int32_t page = 0) {
    return GetImageServices()->Open(path, nullptr)->GetPageImage(page);
}

void Save(const IImage& image, EFileFormat format, VObj::CUnicodeStringView path) {
    const auto writer = GetImageServices()->GetFormats()->FindFormat(format)->OpenWriter(path);
    writer->AddPage(image, nullptr);
    writer->Close();
}

TEST_F(ImageFiles, EachVariantIsReadAsItWasWritten) {
    struct CCase {
        EFileFormat format;
        int32_t variant;
        EColorType type;
        int32_t loss;
    };
    constexpr CCase cases[] = {
        {EFileFormat::Bmp, 1, BlackAndWhite, 0},  {EFileFormat::Bmp, 3, Gray, 0},
        {EFileFormat::Bmp, 6, Color, 0},          {EFileFormat::Gif, 1, BlackAndWhite, 0},
        {EFileFormat::Gif, 8, Gray, 0},           {EFileFormat::Png, 5, BlackAndWhite, 0},
        {EFileFormat::Png, 8, Gray, 0},           {EFileFormat::Png, 12, Color, 0},
        {EFileFormat::Jpeg, 1, Gray, 60},         {EFileFormat::Jpeg, 2, Color, 140},
        {EFileFormat::Jpeg2000, 1, Gray, 40},     {EFileFormat::Jpeg2000, 2, Color, 60},
        {EFileFormat::Tiff, 1, BlackAndWhite, 0}, {EFileFormat::Tiff, 3, BlackAndWhite, 0},
        {EFileFormat::Tiff, 4, BlackAndWhite, 0}, {EFileFormat::Tiff, 5, BlackAndWhite, 0},
        {EFileFormat::Tiff, 6, BlackAndWhite, 0}, {EFileFormat::Tiff, 7, BlackAndWhite, 0},
        {EFileFormat::Tiff, 8, Gray, 0},          {EFileFormat::Tiff, 9, Gray, 0},
        {EFileFormat::Tiff, 10, Gray, 60},        {EFileFormat::Tiff, 12, Gray, 0},
        {EFileFormat::Tiff, 13, Gray, 0},         {EFileFormat::Tiff, 14, Color, 0},
        {EFileFormat::Tiff, 15, Color, 0},        {EFileFormat::Tiff, 16, Color, 140},
        {EFileFormat::Tiff, 17, Color, 0},        {EFileFormat::Tiff, 18, Color, 0},
        {EFileFormat::Pcx, 1, BlackAndWhite, 0},  {EFileFormat::Pcx, 4, Gray, 0},
        {EFileFormat::Pcx, 5, Color, 0},          {EFileFormat::Dcx, 1, BlackAndWhite, 0},
        {EFileFormat::Dcx, 4, Gray, 0},           {EFileFormat::Dcx, 5, Color, 0},
        {EFileFormat::DjVu, 1, BlackAndWhite, 0}, {EFileFormat::DjVu, 2, Gray, 60},
        {EFileFormat::DjVu, 3, Color, 140},       {EFileFormat::Jbig2, -1, BlackAndWhite, 0},
    };
    const auto formats = GetImageServices()->GetFormats();
    for (const CCase& test : cases) {
        SCOPED_TRACE(testing::Message() << int(test.format) << " " << test.variant);
        const auto format = formats->FindFormat(test.format);
        ASSERT_TRUE(format->CanSave() && format->IsVariantSupported(test.variant));
        const VObj::CUnicodeString path = folder / u"image";
        const auto image = MakeSample(test.type);
        const auto writer = format->OpenWriter(path);
        writer->AddPage(*image, format->CreateSaveParams(test.variant).Get());
        writer->Close();

        const auto file = GetImageServices()->Open(path, nullptr);
        EXPECT_EQ(file->GetFormat(), test.format);
        const auto info = file->GetPageInfo(0);
        EXPECT_EQ(info->GetSize(), image->GetSize());
        EXPECT_EQ(info->GetHorizontalResolution(), test.format != EFileFormat::Gif ? 200 : 300);
        if (test.format == EFileFormat::Tiff) {
            EXPECT_EQ(int(VObj::As<ITiffImageInfo>(info)->GetCompression()), test.variant);
        }
        EXPECT_LE(MeasureDifference(*file->GetPageImage(0), *image), test.loss);
    }
}

TEST_F(ImageFiles, AFullDiskIsNamed) {
    for (const EFileFormat format : {EFileFormat::Bmp, EFileFormat::Jpeg, EFileFormat::Png, EFileFormat::Tiff}) {
        const Tests::CFullDisk full(folder.Path());
        try {
            Save(*MakeSample(Color), format, folder / u"image");
            ADD_FAILURE() << int(format);
        } catch (const VObj::CFileException& exception) {
            EXPECT_EQ(exception.Cause(), VObj::EFileCause::DiskFull) << int(format);
        }
    }
}

TEST_F(ImageFiles, SeveralPages) {
    const VObj::CPtr<IImage> pages[] = {MakeSample(BlackAndWhite), MakeSample(Gray, {10, 90}), MakeSample(Color)};
    for (const EFileFormat kind : {EFileFormat::Tiff, EFileFormat::Dcx}) {
        const auto format = GetImageServices()->GetFormats()->FindFormat(kind);
        const VObj::CUnicodeString path = folder / u"pages" + VObj::UnicodeStr(int(kind));
        {
            const auto writer = format->OpenWriter(path);
            for (const auto& page : pages) {
                writer->AddPage(*page, nullptr);
            }
            EXPECT_FALSE(VObj::FileSystem::AccessFile(path));  // nothing is there before it is whole
            writer->Close();
        }
        const auto file = GetImageServices()->Open(path, nullptr);
        ASSERT_EQ(file->GetPageCount(), 3);
        for (const int32_t page : {2, 0, 1}) {
            EXPECT_EQ(MeasureDifference(*file->GetPageImage(page), *pages[page]), 0) << page;
        }
    }
}

using CTiffTags = std::vector<std::pair<uint32_t, uint32_t>>;
/// A directory for each picture, without pixels.
VObj::CBytes MakeTiff(const std::vector<CTiffTags>& pictures) {
    VObj::CBytes file = Tests::Bytes("'II' 2A00 08000000");
    const auto add = [&](std::initializer_list<std::size_t> numbers) {
        for (const std::size_t number : numbers) {
            for (int shift = 0; shift < 32; shift += 8) {
                file.push_back(static_cast<uint8_t>(number >> shift));
            }
        }
    };
    constexpr std::size_t isLong = 4 << 16;
    for (const CTiffTags& tags : pictures) {
        file.insert(file.end(), {static_cast<uint8_t>(tags.size()), 0});
        for (const auto& [tag, value] : tags) {
            add({tag | isLong, 1, value});
        }
        add({&tags == &pictures.back() ? 0 : file.size() + 4});
    }
    return file;
}

/// A grey picture of one row. The kind tells whether it is a page (0, 2), a reduced copy (1) or a mask (4).
CTiffTags TiffRow(uint32_t kind, uint32_t width) {
    return {{254, kind}, {256, width}, {257, 1}, {258, 8}, {259, 1}, {262, 1}, {273, 2}, {278, 1}, {279, width}};
}

TEST_F(ImageFiles, ReducedCopiesInATiffAreNoPages) {
    struct CCase {
        std::vector<CTiffTags> parts;
        std::vector<int32_t> widths;
    };
    const CCase cases[] = {
        {{TiffRow(1, 5), TiffRow(0, 50), TiffRow(1, 6), TiffRow(2, 60), TiffRow(4, 60)}, {50, 60}},
        {{TiffRow(1, 5), TiffRow(1, 6)}, {5, 6}},
    };
    for (const CCase& test : cases) {
        WriteFile(folder / u"a.tif", MakeTiff(test.parts));
        const auto file = GetImageServices()->Open(folder / u"a.tif", nullptr);
        std::vector<int32_t> widths;
        for (int32_t page = 0; page < file->GetPageCount(); ++page) {
            widths.push_back(file->GetPageImage(page)->GetSize().width);
        }
        EXPECT_EQ(widths, test.widths);
    }
}

TEST_F(ImageFiles, TilesOfATiffAreJoined) {
    // Black and white, 18 x 17 pixels in tiles of 16 x 16: a frame along the edges of the page. A tile takes 32 bytes,
    // and its places stand behind them.
    constexpr uint32_t tiles = 8 + 2 + 9 * 12 + 4;
    VObj::CBytes file = MakeTiff({{{256, 18},
                                   {257, 17},
                                   {258, 1},
                                   {259, 1},
                                   {262, 0},
                                   {322, 16},
                                   {323, 16},
                                   {324, tiles + 4 * 32},
                                   {325, tiles + 4 * 32 + 16}}});
    ASSERT_EQ(file.size(), tiles);
    file[tiles - 4 - 2 * 12 + 4] = 4;  // of both there are four
    file[tiles - 4 - 12 + 4] = 4;
    const auto add = [&](std::initializer_list<uint16_t> rows, int count = 1) {
        for (int i = 0; i < count; ++i) {
            for (const uint16_t row : rows) {
                file.insert(file.end(), {static_cast<uint8_t>(row >> 8), static_cast<uint8_t>(row)});
            }
        }
    };
    add({0xFFFF});
    add({0x8000}, 15);
    add({0xC000});
    add({0x4000}, 15);
    add({0xFFFF});
    add({0}, 15);
    add({0xC000});
    add({0}, 15);
    for (const uint32_t number : {tiles, tiles + 32, tiles + 64, tiles + 96, 32U, 32U, 32U, 32U}) {
        file.insert(file.end(), {static_cast<uint8_t>(number), static_cast<uint8_t>(number >> 8), 0, 0});
    }
    WriteFile(folder / u"a.tif", file);
    const auto image = OpenImage(folder / u"a.tif");
    ASSERT_EQ(image->GetColorType(), BlackAndWhite);
    ASSERT_EQ(image->GetSize(), (VObj::CSize{18, 17}));
    for (int32_t y = 0; y < 17; ++y) {
        for (int32_t x = 0; x < 18; ++x) {
            EXPECT_EQ(Tests::GetPixel(*image, x, y), x % 17 == 0 || y % 16 == 0) << x << ' ' << y;
        }
    }
}

TEST_F(ImageFiles, ANoteAboutPdfMakesNoPdfFile) {
    VObj::CBytes file = MakeTiff({TiffRow(0, 5)});
    const VObj::CBytes note = Tests::Bytes("'%PDF-1.7'");
    file.insert(file.end(), note.begin(), note.end());
    WriteFile(folder / u"a.tif", file);
    EXPECT_EQ(GetImageServices()->Open(folder / u"a.tif", nullptr)->GetFormat(), EFileFormat::Tiff);
}

/// A picture of 16 x 16, red on its left and blue on its right.
VObj::CBytes MakeHdPhoto() {
    return Tests::Bytes(
        "4949BC012000000024C3DD6F034EFE4BB1853D77768DC90C0000000000000000080001BC0100100000000800000002BC0400"
        "010000000000000080BC0400010000001000000081BC0400010000001000000082BC0B0001000000E6FF474383BC0B000100"
        "0000E6FF4743C0BC04000100000086000000C1BC0400010000009000000000000000574D50484F544F001145C071000F000F"
        "7000C142C38C142C38C162E3800001000000080029FFFF00000101D19FF40000000102800000000000000000000000000000"
        "018412121C0000B0980000001000000001031611D56FBB044630880400638820A6422F32278122AF044620880400438820A4"
        "423F32378132AF011946004342211F911B8088A30031E1912F223880");
}

TEST_F(ImageFiles, HdPhoto) {
    const VObj::CUnicodeString path = folder / u"a.jxr";
    WriteFile(path, MakeHdPhoto());
    const auto image = OpenImage(path);
    EXPECT_EQ(image->GetSize(), (VObj::CSize{16, 16}));
    EXPECT_EQ(Tests::GetPixel(*image, 2, 8), 0xFF0000u);
    EXPECT_EQ(Tests::GetPixel(*image, 13, 8), 0x0000FFu);
}

TEST_F(ImageFiles, CameraTellsHowItWasHeld) {
    const auto format = GetImageServices()->GetFormats()->FindFormat(EFileFormat::Jpeg);
    const VObj::CUnicodeString path = folder / u"photo.jpg";
    const auto writer = format->OpenWriter(path);
    writer->AddPage(*MakeSample(Color), nullptr);
    writer->Close();
    VObj::CBytes bytes = ReadFile(path);
    const VObj::CBytes tags =
        Tests::Bytes("FFE1 0022 'Exif' 0000 'MM' 002A 00000008 0001 0112 0003 00000001 0006 0000 00000000");
    bytes.insert(bytes.begin() + 2, tags.begin(), tags.end());
    WriteFile(path, bytes);
    const auto file = GetImageServices()->Open(path, nullptr);
    EXPECT_EQ(file->GetPageInfo(0)->GetMetadata(u"exifOrientation"), 6);
    // Who changes the tones first still has a picture to set upright, also once it was stored.
    const auto document =
        VObj::CreateObject<ImageDocument::ILegacyDocumentTools>(u"DocumentProcessing.LegacyDocumentTools")
            ->Make(file->GetPageImage(0));
    const auto inverted =
        VObj::CreateObject<ImageDocument::IImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor")
            ->Invert(document);
    VObj::CMemoryFile stored;
    VObj::CArchive storing(stored, VObj::CArchive::EDirection::Storing);
    const auto saver = VObj::CreateObject<ImageDocument::IDocumentSaver>(u"DocumentProcessing.DocumentSaver");
    saver->Store(*inverted, storing);
    storing.Close();
    stored.Seek(0);
    VObj::CArchive loading(stored, VObj::CArchive::EDirection::Loading);
    EXPECT_EQ(saver->Load(loading)->GetImage()->GetInfo()->GetMetadata(u"exifOrientation"), 6);
}

std::string MakeZip(const std::vector<std::pair<std::string, std::string>>& files) {
    const auto number = [](std::size_t value, int size) {
        std::string bytes;
        for (int i = 0; i < size; ++i) {
            bytes += static_cast<char>(i < 8 ? value >> 8 * i : 0);
        }
        return bytes;
    };
    std::string zip;
    std::string directory;
    for (const auto& [name, content] : files) {
        uint32_t sum = ~0U;
        for (const char letter : content) {
            sum ^= static_cast<uint8_t>(letter);
            for (int bit = 0; bit < 8; ++bit) {
                sum = sum >> 1 ^ (sum % 2 != 0 ? 0xEDB88320 : 0);
            }
        }
        const std::string entry = number(20, 2) + number(0, 8) + number(~sum, 4) + number(content.size(), 4) +
                                  number(content.size(), 4) + number(name.size(), 2) + number(0, 2);
        directory += "PK\1\2" + number(20, 2) + entry + number(0, 10) + number(zip.size(), 4) + name;
        zip += "PK\3\4" + entry + name + content;
    }
    return zip + directory + "PK\5\6" + number(0, 4) + number(files.size(), 2) + number(files.size(), 2) +
           number(directory.size(), 4) + number(zip.size(), 4) + number(0, 2);
}

/// Two pages of 1 x 1/2 inches, blue on their left.
VObj::CBytes MakeXps() {
    const std::string schema = "xmlns='http://schemas.microsoft.com/xps/2005/06'";
    const std::string packages = "http://schemas.openxmlformats.org/package/2006/";
    const std::string zip = MakeZip(
        {{"[Content_Types].xml", "<Types xmlns='" + packages + "content-types'/>"},
         {"_rels/.rels", "<Relationships xmlns='" + packages +
                             "relationships'><Relationship Id='a' Target='/a.fdseq' "
                             "Type='http://schemas.microsoft.com/xps/2005/06/fixedrepresentation'/></Relationships>"},
         {"a.fdseq",
          "<FixedDocumentSequence " + schema + "><DocumentReference Source='/a.fdoc'/></FixedDocumentSequence>"},
         {"a.fdoc", "<FixedDocument " + schema +
                        "><PageContent Source='/1.fpage'/><PageContent Source='/1.fpage'/></FixedDocument>"},
         {"1.fpage", "<FixedPage " + schema +
                         " Width='96' Height='48' xml:lang='en'><Path Fill='#0000FF' Data='M 0,0 L 48,0 L 48,48 L 0,48 "
                         "Z'/></FixedPage>"}});
    return VObj::CBytes(zip.begin(), zip.end());
}

TEST_F(ImageFiles, XpsPagesAreDrawn) {
    const VObj::CUnicodeString path = folder / u"a.xps";
    WriteFile(path, MakeXps());
    auto file = GetImageServices()->Open(path, nullptr);
    EXPECT_EQ(file->GetFormat(), EFileFormat::Xps);
    ASSERT_EQ(file->GetPageCount(), 2);
    const auto page = file->GetPageImage(1);
    EXPECT_EQ(page->GetSize(), (VObj::CSize{300, 150}));
    EXPECT_EQ(Tests::GetPixel(*page, 75, 75), 0x0000FFu);
    EXPECT_EQ(Tests::GetPixel(*page, 225, 75), 0xFFFFFFu);
    // Other files in such a packing are none.
    file = nullptr;
    const std::string other = MakeZip({{"word/document.xml", "<document/>"}});
    WriteFile(path, VObj::CBytes(other.begin(), other.end()));
    EXPECT_RAISES(OpenImage(path), VObj::ERR_IMAGE_NOT_READABLE);
}

/// Formats that the page reader shows. Each damage costs a process.
TEST_F(ImageFiles, DamagedFilesOfTheReaderAreRefusedOrRead) {
    const VObj::CUnicodeString path = folder / u"image";
    VObj::CArray<VObj::CBytes> files{MakeHdPhoto(), MakeXps()};
    for (const EFileFormat kind : {EFileFormat::DjVu, EFileFormat::Jbig2}) {
        Save(*MakeSample(BlackAndWhite, {400, 300}), kind, path);
        files.push_back(ReadFile(path));
    }
    uint32_t random = 1;
    for (const VObj::CBytes& whole : files) {
        for (int32_t i = 0; i < 20; ++i) {
            VObj::CBytes damaged = whole;
            random = random * 1664525 + 1013904223;
            damaged[8 + (random >> 8) % (i < 10 ? 60 : damaged.size() - 8)] ^= static_cast<uint8_t>(1 << i % 8 | i);
            damaged.resize(i % 5 == 4 ? (random >> 8) % damaged.size() : damaged.size());
            WriteFile(path, damaged);
            VObj::Swallow<VObj::CCheckException>([&] { OpenImage(path)->GetPixels(); });
        }
    }
}

TEST_F(ImageFiles, BrokenLastRowsAreTolerated) {
    const auto format = GetImageServices()->GetFormats()->FindFormat(EFileFormat::Tiff);
    const auto image = MakeSample(BlackAndWhite, {400, 1000});
    for (const int32_t variant : {4, 5, 7}) {  // rows that stand on each other, and two kinds that do not
        const VObj::CUnicodeString path = folder / u"fax.tif";
        const auto writer = format->OpenWriter(path);
        writer->AddPage(*image, format->CreateSaveParams(variant).Get());
        writer->Close();
        VObj::CBytes bytes = ReadFile(path);
        // The rows lie behind the head of 8 bytes. What comes after half of them is lost.
        const auto directory = bytes[4] | bytes[5] << 8 | bytes[6] << 16;
        std::fill(bytes.begin() + 8 + (directory - 8) / 2, bytes.begin() + directory, 0);
        WriteFile(path, bytes);
        const auto file = VObj::As<ITiffImageFile>(GetImageServices()->Open(path, nullptr));
        EXPECT_RAISES(file->GetPageImage(0), VObj::ERR_IMAGE_NOT_READABLE);
        file->SetToleratedLines(900);
        const auto page = file->GetPageImage(0);
        EXPECT_EQ(Tests::GetPixel(*page, 10, 10), 1U);
        EXPECT_EQ(Tests::GetPixel(*page, 399, 999), 0U);
    }
}

TEST_F(ImageFiles, BitmapsInMemory) {
    // 3 x 2 pixels, the lower row first.
    const std::string head = "28000000 03000000 02000000 0100 ";
    const std::string resolution = "00000000 C41E0000 C41E0000 00000000 00000000 ";  // 200 to the inch
    const auto open = [](const std::string& dib) { return GetImageServices()->FromDib(Tests::Bytes(dib), 0, 0); };
    const auto colors = open(head + "1800 00000000 " + resolution +
                             "0000FF 00FF00 FF0000 000000 "
                             "FFFFFF 000000 102030 000000");
    EXPECT_EQ(colors->GetInfo()->GetHorizontalResolution(), 200);
    EXPECT_EQ(Tests::GetPixel(*colors, 0, 0), 0xFFFFFFU);
    EXPECT_EQ(Tests::GetPixel(*colors, 2, 0), 0x302010U);
    EXPECT_EQ(Tests::GetPixel(*colors, 0, 1), 0xFF0000U);
    const auto plain = open(head + "0100 00000000 " + resolution + "00000000 FFFFFF00 60000000 A0000000");
    EXPECT_EQ(plain->GetColorType(), BlackAndWhite);
    EXPECT_EQ(Tests::GetPixel(*plain, 0, 0), 0U);
    EXPECT_EQ(Tests::GetPixel(*plain, 1, 0), 1U);
    // Runs: three of the second colour, the row ends; one and two as they are, the image ends.
    const std::string palette = "00000000 808080 00 FFFFFF 00 404040 00";
    const auto runs =
        open("28000000 03000000 02000000 0100 0800 01000000 00000000 00000000 00000000 04000000 00000000 " + palette +
             " 0301 0000 0003 020301 00 0000 0001");
    EXPECT_EQ(runs->GetColorType(), Gray);
    EXPECT_EQ(Tests::GetPixel(*runs, 2, 1), 0x80U);
    EXPECT_EQ(Tests::GetPixel(*runs, 0, 0), 0xFFU);
    EXPECT_EQ(Tests::GetPixel(*runs, 1, 0), 0x40U);

    // More pixels than bytes, and a size that no memory holds.
    EXPECT_RAISES(open(head + "1800 00000000 " + resolution + "0000FF"), VObj::ERR_IMAGE_NOT_READABLE);
    EXPECT_RAISES(open("28000000 FFFFFF7F FFFFFF7F 0100 1800 00000000 " + resolution), VObj::ERR_IMAGE_TOO_LARGE);
    // 100 x 4,000,000 pixels that a few runs cannot fill.
    EXPECT_RAISES(open("28000000 64000000 00093D00 0100 0800 01000000 00000000 00000000 00000000 04000000 00000000 " +
                       palette + " 6401 0000 6401 0001"),
                  VObj::ERR_IMAGE_NOT_READABLE);
}

TEST_F(ImageFiles, WhatIsThereOfAJpegIsShown) {
    const VObj::CUnicodeString path = folder / u"a.jpg";
    const auto image = MakeSample(Color, {800, 600});
    Save(*image, EFileFormat::Jpeg, path);
    const VObj::CBytes whole = ReadFile(path);
    const auto expected = OpenImage(path);
    for (const std::size_t length : {whole.size() - 2, whole.size() / 2}) {
        WriteFile(path, VObj::CBytes(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length)));
        const Tests::CWarnings warnings;
        const auto page = OpenImage(path);
        EXPECT_EQ(warnings.texts.size(), 1);
        EXPECT_EQ(Tests::GetPixel(*page, 700, 100), Tests::GetPixel(*expected, 700, 100));
    }
    WriteFile(path, VObj::CBytes(whole.begin(), whole.begin() + 100));
    EXPECT_RAISES(OpenImage(path), VObj::ERR_IMAGE_NOT_READABLE);
}

/// 8 x 8 pixels in one colour, as printers have it.
TEST_F(ImageFiles, JpegInInks) {
    const VObj::CUnicodeString path = folder / u"a.jpg";
    VObj::CBytes bytes = Tests::Bytes("FFD8 FFEE 000E 'Adobe' 0064 0000 0000 00 FFDB 0043 00");
    bytes.resize(bytes.size() + 64, 1);
    const VObj::CBytes rest = Tests::Bytes(
        "FFC0 0014 08 0008 0008 04 431100 4D1100 591100 4B1100 FFC4 0014 00 01000000000000000000000000000000 0A "
        "FFC4 0014 10 01000000000000000000000000000000 00 FFDA 000E 04 4300 4D00 5900 4B00 003F00 4801DE1DE7F0 FFD9");
    bytes.insert(bytes.end(), rest.begin(), rest.end());
    WriteFile(path, bytes);
    const auto image = OpenImage(path);
    EXPECT_EQ(image->GetSize(), (VObj::CSize{8, 8}));
    EXPECT_EQ(Tests::GetPixel(*image, 3, 3), 0xC81E1Eu);
}

/// Each scan of a few bytes goes over the whole picture, so that a small file could take hours.
TEST_F(ImageFiles, JpegWithEndlessScansIsRefused) {
    const VObj::CUnicodeString path = folder / u"a.jpg";
    const VObj::CBytes onlyOnes(64, 1);
    for (const int32_t scans : {10, 1000}) {
        VObj::CBytes bytes = Tests::Bytes("FFD8 FFDB 0043 00");
        bytes.insert(bytes.end(), onlyOnes.begin(), onlyOnes.end());
        const auto add = [&](const std::string& more) {
            const VObj::CBytes added = Tests::Bytes(more);
            bytes.insert(bytes.end(), added.begin(), added.end());
        };
        add("FFC2 000B 08 0008 0008 01 011100");  // 8 x 8 pixels, refined from scan to scan
        add("FFC4 0014 00 01000000000000000000000000000000 00");
        add("FFC4 0014 10 01000000000000000000000000000000 00");
        add("FFDA 0008 01 0100 00 00 00 7F");
        for (int32_t i = 0; i < scans; ++i) {
            add("FFDA 0008 01 0100 01 01 00 7F");
        }
        add("FFD9");
        WriteFile(path, bytes);
        if (scans == 10) {
            EXPECT_EQ(OpenImage(path)->GetSize(), (VObj::CSize{8, 8}));
        } else {
            EXPECT_RAISES(OpenImage(path), VObj::ERR_IMAGE_NOT_READABLE);
        }
    }
}

/// A camera's notes may be longer than what is read of a file at first.
TEST_F(ImageFiles, PixelsMayStandFarBehind) {
    const VObj::CUnicodeString path = folder / u"a";
    const auto insert = [&](EFileFormat format, std::ptrdiff_t place, const std::string& head) {
        Save(*MakeSample(Color), format, path);
        VObj::CBytes bytes = ReadFile(path);
        for (int i = 0; i < 3; ++i) {
            VObj::CBytes notes = Tests::Bytes(head);
            notes.resize(notes.size() + 0x8000 - 2);
            bytes.insert(bytes.begin() + place, notes.begin(), notes.end());
        }
        WriteFile(path, bytes);
        return GetImageServices()->Open(path, nullptr)->GetPageInfo(0);
    };
    for (const auto& info :
         {insert(EFileFormat::Jpeg, 2, "FFEF 8000"), insert(EFileFormat::Png, 33, "00007FFA 'teXt'")}) {
        EXPECT_EQ(info->GetSize(), (VObj::CSize{70, 40}));
        EXPECT_EQ(info->GetHorizontalResolution(), 200);
    }
}

TEST_F(ImageFiles, StripsFitAsWell) {
    const auto services = VObj::CreateObject<IImageTransformationServices>(u"Image.ImageTransformationServices");
    for (const EColorType type : {BlackAndWhite, Gray, Color}) {
        for (const VObj::CSize size : {VObj::CSize{5, 3000}, VObj::CSize{3000, 5}, VObj::CSize{1, 20'000}}) {
            const auto fitted = services->Fit(MakeSample(type, size), {200, 200}).image;
            EXPECT_EQ(std::max(fitted->GetSize().width, fitted->GetSize().height), 200);
            const VObj::CPoint middle{fitted->GetSize().width / 2, fitted->GetSize().height / 2};
            EXPECT_NE(Tests::GetPixel(*fitted->ConvertTo(Gray), middle.x, middle.y), 255u);
        }
    }
}

/// Other programs choose a filter for each row.
TEST_F(ImageFiles, PngOfOtherPrograms) {
    for (const int depth : {8, 32}) {
        PIX* drawn = pixCreate(301, 200, depth);
        for (int y = 0; y < 200; ++y) {
            for (int x = 0; x < 301; ++x) {
                const int light = y < 50 ? x / 2 : y < 100 ? y + x / 3 : y < 150 ? x * y / 200 : x * 7919 * y % 251;
                pixSetPixel(drawn, x, y, depth == 8 ? light & 255 : (light & 255) << 24 | (x & 255) << 16 | y << 8);
            }
        }
        ASSERT_EQ(pixWrite(VObj::ToUtf8(folder / u"a.png").c_str(), drawn, IFF_PNG), 0);
        const auto image = OpenImage(folder / u"a.png");
        int32_t differences = 0;
        for (int y = 0; y < 200; ++y) {
            for (int x = 0; x < 301; ++x) {
                l_uint32 pixel = 0;
                pixGetPixel(drawn, x, y, &pixel);
                differences += Tests::GetPixel(*image, x, y) != (depth == 8 ? pixel : pixel >> 8);
            }
        }
        EXPECT_EQ(differences, 0);
        pixDestroy(&drawn);
    }
}

TEST_F(ImageFiles, APngEndsAtItsEndMark) {
    const VObj::CUnicodeString path = folder / u"a.png";
    const auto image = MakeSample(Color);
    Save(*image, EFileFormat::Png, path);
    const VObj::CBytes whole = ReadFile(path);
    const auto write = [&](VObj::CBytes bytes, const std::string& added, std::ptrdiff_t place) {
        const VObj::CBytes chunks = Tests::Bytes(added);
        bytes.insert(bytes.begin() + place, chunks.begin(), chunks.end());
        WriteFile(path, bytes);
    };
    // What follows is nobody's: here pixels that reach far beyond the file.
    write(whole, "7FFFFFFF 'IDAT' 00000000 00000000", std::ssize(whole));
    EXPECT_EQ(MeasureDifference(*OpenImage(path), *image), 0);
    // All pixels stand behind the end.
    const VObj::CBytes pixels = Tests::Bytes("'IDAT'");
    const auto start = std::ranges::search(whole, pixels).begin() - whole.begin() - 4;
    write(whole, "00000000 'IDAT' 35AF061E 00000000 'IEND' AE426082", start);
    testing::internal::CaptureStderr();  // the library complains there
    EXPECT_RAISES(OpenImage(path), VObj::ERR_IMAGE_NOT_READABLE);
    testing::internal::GetCapturedStderr();
    WriteFile(path, VObj::CBytes(whole.begin(), whole.end() - 12));
    EXPECT_RAISES(OpenImage(path), VObj::ERR_IMAGE_NOT_READABLE);
}

/// The library takes a grey picture with one transparent level for an empty one.
TEST_F(ImageFiles, ATransparentLevelHidesNoOther) {
    const VObj::CUnicodeString path = folder / u"a.png";
    for (const EColorType type : {BlackAndWhite, Gray}) {
        const auto image = MakeSample(type);
        Save(*image, EFileFormat::Png, path);
        VObj::CBytes bytes = ReadFile(path);
        const VObj::CBytes white =
            Tests::Bytes(type == Gray ? "00000002 'tRNS' 00FF 5B9122B5" : "00000002 'tRNS' 0001 0194FDAE");
        bytes.insert(bytes.begin() + 33, white.begin(), white.end());
        WriteFile(path, bytes);
        EXPECT_EQ(MeasureDifference(*OpenImage(path), *image), 0);
    }
}

/// As large as the picture, or larger: what others add to it.
TEST_F(ImageFiles, TheFirstPictureOfAGifCounts) {
    const VObj::CUnicodeString path = folder / u"a.gif";
    const auto image = MakeSample(Gray);
    Save(*image, EFileFormat::Gif, path);
    VObj::CBytes bytes = ReadFile(path);
    bytes[6] = bytes[8] = 99;  // the size of the whole
    WriteFile(path, bytes);
    EXPECT_EQ(MeasureDifference(*OpenImage(path), *image), 0);
}

TEST_F(ImageFiles, PortablePixmaps) {
    struct CCase {
        const char* content;
        EColorType type;
        uint32_t last;
    };
    // 10 x 2 pixels.
    constexpr CCase cases[] = {
        {"'P4 0010 0002 ' FF00 0040", BlackAndWhite, 1},
        {"'P4 # note' 0A '10 2 ' FF00 0040", BlackAndWhite, 1},
        {"'P5 10 2 255 aaaaaaaaaaaaaaaaaaa' 07", Gray, 7},
        {"'P6 10 2 255 aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa' 010203", Color, 0x010203},
    };
    for (const CCase& test : cases) {
        WriteFile(folder / u"a", Tests::Bytes(test.content));
        const auto image = OpenImage(folder / u"a");
        EXPECT_EQ(image->GetColorType(), test.type) << test.content;
        EXPECT_EQ(Tests::GetPixel(*image, 9, 1), test.last) << test.content;
        EXPECT_EQ(image->GetSize(), (VObj::CSize{10, 2}));
    }
}

TEST_F(ImageFiles, ResolutionsThatContradictEachOther) {
    struct CCase {
        VObj::CSize told;
        VObj::CSize taken;
    };
    constexpr CCase cases[] = {
        {{204, 98}, {204, 98}}, {{2, 40'000}, {300, 300}}, {{1, 600}, {600, 600}}, {{0, 150}, {150, 150}}};
    const VObj::CBytes dib = Tests::Bytes(
        "28000000 01000000 01000000 0100 1800 00000000 00000000 00000000 00000000 00000000 00000000 FFFFFF00");
    for (const CCase& test : cases) {
        const auto info = GetImageServices()->FromDib(dib, test.told.width, test.told.height)->GetInfo();
        EXPECT_EQ((VObj::CSize{info->GetHorizontalResolution(), info->GetVerticalResolution()}), test.taken);
    }
}

/// A sheet of paper stays as large as it is, while receipts and details are none.
TEST_F(ImageFiles, PagesWithoutAResolutionHaveTheSizeOfPaper) {
    const auto findResolution = [&](int32_t width, int32_t height) {
        VObj::CBytes bytes = Tests::Bytes("'P4 " + std::to_string(width) + " " + std::to_string(height) + " '");
        bytes.resize(bytes.size() + static_cast<std::size_t>((width + 7) / 8 * height));
        WriteFile(folder / u"a", bytes);
        return OpenImage(folder / u"a")->GetInfo()->GetHorizontalResolution();
    };
    EXPECT_EQ(findResolution(595, 842), 72);
    EXPECT_EQ(findResolution(1754, 1240), 150);
    EXPECT_EQ(findResolution(2550, 3300), 300);
    EXPECT_EQ(findResolution(920, 1929), 300);
}

TEST_F(ImageFiles, NoMemoryIsTakenForWhatIsNotThere) {
    const VObj::CUnicodeString path = folder / u"a";
    const int64_t before = Tests::GetPeakMemory();
    // A film, and pictures whose heads tell more than there is.
    WriteFile(path, Tests::Bytes("00000020 'ftypisom' 00000200 'isomiso2avc1mp41'"));
    VObj::CFile(path, VObj::EOpen::Update).SetLength(1'500'000'000);
    EXPECT_RAISES(OpenImage(path), VObj::ERR_IMAGE_NOT_READABLE);
    for (const char* const head : {"'P6 16000 16000 255 '", "'P5 16000 16000 65535 '", "'P1 16000 16000 '"}) {
        VObj::CBytes bytes = Tests::Bytes(head);
        bytes.resize(121);
        WriteFile(path, bytes);
        EXPECT_RAISES(OpenImage(path), VObj::ERR_IMAGE_NOT_READABLE);
    }
    for (const uint32_t compression : {5U, 7U, 8U}) {  // LZW, JPEG, ZIP
        CTiffTags page = TiffRow(0, 16'000);
        page[2].second = page[7].second = 16'000;
        page[4].second = compression;
        WriteFile(path, MakeTiff({page}));
        EXPECT_RAISES(OpenImage(path), VObj::ERR_IMAGE_NOT_READABLE);
    }
    EXPECT_LT(Tests::GetPeakMemory() - before, 50 << 20);
}

/// A0 at 600 dots per inch: 70 MB in black and white, 2 GB in colours.
TEST_F(ImageFiles, PlansInBlackAndWhiteAreNotTooLarge) {
    constexpr VObj::CSize plan{19'866, 28'087};
    const auto creator = VObj::CreateObject<IImagesCreator>(u"Image.ImagesCreator");
    Save(*creator->CreateImage(BlackAndWhite, plan, 600), EFileFormat::Tiff, folder / u"plan.tif");
    const auto image = OpenImage(folder / u"plan.tif");
    EXPECT_EQ(image->GetSize(), plan);
    EXPECT_EQ(image->GetColorType(), BlackAndWhite);
    EXPECT_RAISES(creator->CreateImage(Color, plan, 600), VObj::ERR_IMAGE_TOO_LARGE);
}

#ifndef __SANITIZE_ADDRESS__  // which takes far more addresses than memory
TEST_F(ImageFiles, TooLittleMemoryIsNoDamage) {
    const VObj::CUnicodeString path = folder / u"a";
    const auto image =
        VObj::CreateObject<IImagesCreator>(u"Image.ImagesCreator")->CreateImage(Color, {9000, 6000}, 300);
    for (const EFileFormat format : {EFileFormat::Png, EFileFormat::Jpeg}) {
        Save(*image, format, path);
        EXPECT_TRUE(Tests::COtherProcess([&] {
                        std::size_t pages = 0;
                        std::ifstream("/proc/self/statm") >> pages;
                        const rlim_t room = pages * 4096 + (100 << 20);
                        const rlimit limit{room, room};
                        setrlimit(RLIMIT_AS, &limit);
                        return !VObj::Swallow<VObj::CMemoryException>([&] { OpenImage(path)->GetPixels(); });
                    }).Wait());
    }
}
#endif

TEST_F(ImageFiles, ColorsOfDifferentSizeAreRefused) {
    const VObj::CUnicodeString path = folder / u"image.jp2";
    const auto writer = GetImageServices()->GetFormats()->FindFormat(EFileFormat::Jpeg2000)->OpenWriter(path);
    writer->AddPage(*MakeSample(Color, {700, 400}), nullptr);
    writer->Close();
    VObj::CBytes bytes = ReadFile(path);
    const VObj::CBytes sizes = Tests::Bytes("FF4F FF51");
    const auto start = std::ranges::search(bytes, sizes).begin();
    start[46] = 16;  // the second colour has every sixteenth pixel of a row
    WriteFile(path, bytes);
    EXPECT_RAISES(OpenImage(path)->GetPixels(), VObj::ERR_IMAGE_NOT_READABLE);
}

TEST_F(ImageFiles, Jpeg2000MayHaveMoreThan8Bits) {
    const VObj::CUnicodeString path = folder / u"image.j2k";
    WriteFile(path, Tests::Bytes("FF4F  FF51 0029 0000 00000004 00000002 00000000 00000000 00000004 00000002 00000000"
                                 "00000000 0001 0B0101  FF52 000C 00000001000004040001  FF5C 0004 4060"
                                 "FF90 000A 0000 0000001C 0001  FF93 DFE02C0798DB8B9FD9EE7B0C30C2  FFD9"));
    const VObj::CPtr<IImage> image = OpenImage(path);
    const CPixels pixels = image->GetPixels();
    ASSERT_EQ(pixels.type, Gray);
    ASSERT_EQ(pixels.size, (VObj::CSize{4, 2}));
    EXPECT_EQ(pixels.Row(0)[0], 0x003F7FFFu);
    EXPECT_EQ(pixels.Row(1)[0], 0xFF7F3F00u);
}

TEST_F(ImageFiles, Jpeg2000MayHaveLightAndTwoDifferences) {
    const VObj::CUnicodeString path = folder / u"image.jp2";
    Save(*VObj::CreateObject<IImagesCreator>(u"Image.ImagesCreator")->CreateImage(Color, {64, 64}, 300),
         EFileFormat::Jpeg2000, path);
    VObj::CBytes bytes = ReadFile(path);
    const VObj::CBytes colors = Tests::Bytes("636F6C72 01 00 00 00000010");  // red, green and blue
    const auto start = std::ranges::search(bytes, colors).begin();
    ASSERT_NE(start, bytes.end());
    start[10] = 18;
    WriteFile(path, bytes);
    EXPECT_EQ(OpenImage(path)->GetPixels().Row(9)[9] >> 8, 0xFF79FFu);  // three times 255
}

TEST_F(ImageFiles, DamagedFilesAreRefusedOrRead) {
    const VObj::CUnicodeString path = folder / u"image";
    testing::internal::CaptureStderr();  // the libraries behind some formats write there
    uint32_t random = 1;
    const Tests::CWarnings ignored;
    for (const EFileFormat kind : {EFileFormat::Bmp, EFileFormat::Gif, EFileFormat::Jpeg, EFileFormat::Jpeg2000,
                                   EFileFormat::Pcx, EFileFormat::Dcx, EFileFormat::Png, EFileFormat::Tiff}) {
        Save(*MakeSample(Color), kind, path);
        const VObj::CBytes whole = ReadFile(path);
        const auto read = [&](const VObj::CBytes& bytes) {
            WriteFile(path, bytes);
            try {
                OpenImage(path)->GetPixels();
            } catch (const VObj::CInternalError& error) {
                ADD_FAILURE() << int(kind) << ": " << error.what();
            } catch (const VObj::CException&) {  // refused
            }
        };
        for (int32_t i = 0; i < 150; ++i) {
            VObj::CBytes damaged = whole;
            random = random * 1664525 + 1013904223;
            const std::size_t at = i < 75 ? (random >> 8) % std::min<std::size_t>(whole.size(), 80)  // the head
                                          : (random >> 8) % whole.size();
            damaged[at] ^= static_cast<uint8_t>(1 << i % 8 | i);
            read(damaged);
        }
        for (std::size_t length = 0; length < whole.size(); length += whole.size() / 20 + 1) {
            read(VObj::CBytes(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length)));
        }
    }
    testing::internal::GetCapturedStderr();
    WriteFile(path, Tests::Bytes("'This is no image at all, only a text.'"));
    EXPECT_RAISES(OpenImage(path), VObj::ERR_IMAGE_NOT_READABLE);
}

}  // namespace
}  // namespace Image
