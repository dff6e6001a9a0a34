#include "engine/Images.h"
#include "support/Bytes.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <VObj/Errors/ImageErrors.h>
#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>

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
        const bool tellsResolution = test.format != EFileFormat::Gif && test.format != EFileFormat::Jpeg2000;
        EXPECT_EQ(info->GetHorizontalResolution(), tellsResolution ? 200 : 300);
        if (test.format == EFileFormat::Tiff) {
            EXPECT_EQ(int(VObj::As<ITiffImageInfo>(info)->GetCompression()), test.variant);
        }
        EXPECT_LE(MeasureDifference(*file->GetPageImage(0), *image), test.loss);
    }
}

TEST_F(ImageFiles, SeveralPages) {
    const auto format = GetImageServices()->GetFormats()->FindFormat(EFileFormat::Tiff);
    const VObj::CUnicodeString path = folder / u"pages.tif";
    const VObj::CPtr<IImage> pages[] = {MakeSample(BlackAndWhite), MakeSample(Gray, {10, 90}), MakeSample(Color)};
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
    EXPECT_EQ(GetImageServices()->Open(path, nullptr)->GetPageInfo(0)->GetMetadata(u"exifOrientation"), 6);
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

TEST_F(ImageFiles, DamagedFilesAreRefusedOrRead) {
    const auto formats = GetImageServices()->GetFormats();
    const VObj::CUnicodeString path = folder / u"image";
    testing::internal::CaptureStderr();  // the libraries behind some formats write there
    uint32_t random = 1;
    for (const EFileFormat kind : {EFileFormat::Bmp, EFileFormat::Gif, EFileFormat::Jpeg, EFileFormat::Jpeg2000,
                                   EFileFormat::Png, EFileFormat::Tiff}) {
        const auto writer = formats->FindFormat(kind)->OpenWriter(path);
        writer->AddPage(*MakeSample(Color), nullptr);
        writer->Close();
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
