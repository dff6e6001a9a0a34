#include "engine/PdfSamples.h"
#include "support/AddedFiles.h"
#include "support/Expect.h"
#include "support/Warnings.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IJpegExportOptions.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IDocumentSupport.h>
#include <Kavari/IImageFormatsInfo.h>
#include <Kavari/INullableBlockOptions.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/IOcrOptions.h>

namespace {

using namespace Kavari;

VObj::CPtr<IDocumentSupport> GetSupport() {
    return VObj::CreateObject<IDocumentSupport>(u"Kavari.DocumentSupport");
}

TEST(AddSupport, FilesAreLookedIntoBeforeTheyAreAdded) {
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString scan = folder / u"scan.tif";
    const VObj::CUnicodeString text = folder / u"text.pdf";
    const VObj::CUnicodeString secret = folder / u"secret.pdf";
    Tests::WriteImageFile(scan, Image::EFileFormat::Tiff, 2);
    Tests::WriteText(text, Tests::MakePdf({{""}, {"BT /F 12 Tf (text) Tj ET"}}, "/Collection << >>"));
    Tests::WriteText(secret, Tests::MakeProtectedPdf());

    const auto support = GetSupport();
    const auto host = VObj::Make<Tests::CAddingHost>();
    EXPECT_EQ(support->GetImageFilePageCount(scan, {}, host), 2);
    EXPECT_EQ(support->GetImageFilePageCount(folder / u"none.tif", u"My scan", host), 0);
    EXPECT_THAT(host->errors, testing::ElementsAre(testing::HasSubstr("My scan")));
    EXPECT_TRUE(support->DetectPdfPageTypes(text, host));
    EXPECT_TRUE(support->QueryPdfDocumentFlag(text, host));
    EXPECT_FALSE(support->DetectPdfPageTypes(scan, host));
    EXPECT_TRUE(support->CheckPdfPassword(text, nullptr));
    EXPECT_FALSE(support->CheckPdfPassword(secret, nullptr));
    host->password = u"Gr\u00F6\u00DFe";
    EXPECT_TRUE(support->CheckPdfPassword(secret, host));
}

TEST(AddSupport, AFolderIsEmptiedWhenNobodyHasItsDocumentOpen) {
    const Tests::CTestFolder folder;
    const auto support = GetSupport();
    const auto document = Tests::CreateDocument(folder / u"document");
    const auto page = Tests::AddPage(*document);
    EXPECT_EQ(support->GetPageFolder(*page), folder / u"document/0001");
    EXPECT_THROW(support->DeleteFolderContents(folder / u"document"), VObj::CFileException);
    document->Synchronize();
    EXPECT_EQ(document->GetPages().GetCount(), 1);
    document->Close();
    support->DeleteFolderContents(folder / u"document");
    EXPECT_TRUE(VObj::FileSystem::List(folder / u"document").empty());
}

TEST(AddSupport, ScriptsFollowFromLanguages) {
    const auto support = GetSupport();
    using enum TTextGraphicsType;
    EXPECT_EQ(support->CombineTextGraphicsTypes({Latin, Latin}), Latin);
    EXPECT_EQ(support->CombineTextGraphicsTypes({Latin, Cyrillic}), Unknown);
    const auto options = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    EXPECT_EQ(support->GetTextGraphicsTypeForOcrOptions(*options->GetOcrOptions()), Latin);
    const auto block = VObj::CreateObject<INullableOcrOptions>(u"Kavari.NullableOcrOptions");
    const auto russian =
        VObj::CreateObject<IOcrLanguageCreator>(u"Kavari.OcrLanguageCreator")->CreateFromNames({u"Russian"});
    russian->GetDictionariesRef() = {u"of some document"};
    block->SetLanguage(russian.Get());
    const Tests::CWarnings warnings;
    EXPECT_EQ(support->GetTextGraphicsTypeForBlock(*block), Cyrillic);
    EXPECT_TRUE(warnings.texts.empty());
    EXPECT_TRUE(support->AreOcrLanguagesAvailable(*options));
}

TEST(AddSupport, SaveFormatsSayHowTheEngineWritesThem) {
    const Tests::CTestFolder folder;
    const auto formats = VObj::CreateObject<IImageFormatsInfo>(u"Kavari.ImageFormatsInfo");
    EXPECT_TRUE(formats->IsOpenFormat(Image::EFileFormat::Pdf));
    EXPECT_TRUE(formats->IsOpenFormat(Image::EFileFormat::Xps));
    EXPECT_EQ(formats->FindSaveFormat(TImageSaveFormat::TiffGrayLossless), -1);  // which the engine lacks
    EXPECT_FALSE(formats->GetFormatDescriptor(TImageSaveFormat{43}));
    constexpr auto pdf = TImageSaveFormat::Pdf;  // takes images as they are
    EXPECT_INTERNAL_ERROR(formats->GetSaveFormatColorType(pdf));
    const auto colors = Tests::MakeSample(Image::EColorType::Color);
    for (int32_t index = 0; index < formats->GetSaveFormatCount(); ++index) {
        const TImageSaveFormat format = formats->GetSaveFormat(index);
        const CImageFormatInfo info = formats->GetSaveFormatInfo(index);
        SCOPED_TRACE(VObj::ToUtf8(info.description));
        const VObj::CUnicodeString path = folder / (u"page." + info.extensions.at(0));
        const auto writer = formats->GetFormatDescriptor(format)->OpenWriter(path);
        const auto image = formats->ConvertImageFor(format, *colors);
        writer->AddPage(*image, formats->GetSaveFormatFor(format, nullptr).Get());
        writer->Close();
        const auto written = Tests::GetImageServices()->Open(path, nullptr)->GetPageImage(0);
        EXPECT_EQ(written->GetColorType(),
                  format == pdf ? Image::EColorType::Color : formats->GetSaveFormatColorType(format));
    }
}

TEST(AddSupport, JpegFilesHaveTheNearestQuality) {
    const auto formats = VObj::CreateObject<IImageFormatsInfo>(u"Kavari.ImageFormatsInfo");
    const auto options = VObj::CreateObject<IExportOptions>(u"Kavari.ExportOptions");
    for (const auto& [wanted, used] : {std::pair{-5, 1}, {0, 1}, {33, 33}, {1000, 100}}) {
        options->GetJpegOptions()->SetJpegQuality(wanted);
        EXPECT_EQ(formats->GetSaveFormatFor(TImageSaveFormat::JpegGray, options.Get())->GetQuality(), used);
    }
}

}  // namespace
