#include "support/AddedFiles.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"

#include "Foundation/Messages.h"

#include <Export/IExporter.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/IDocumentExporter.h>
#include <Kavari/IDocumentMetadata.h>
#include <Kavari/IDocumentOptions.h>

#include <VObj/Errors/ExportErrors.h>

#include <sys/stat.h>

namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using ESplit = TExportPagesSplitKind;

constexpr auto BlackAndWhitePng = TImageSaveFormat::PngBlackAndWhite;
constexpr auto GrayPng = TImageSaveFormat::PngGray;
constexpr auto GrayTiff = TImageSaveFormat::TiffGrayZip;

/// Hides some rectangles of the first page of each file.
class CHiddenRects final : public Export::IPaintedOverRegionsCallback {
public:
    explicit CHiddenRects(VObj::CArray<VObj::CRect> hiddenRects) : rects(std::move(hiddenRects)) {}

    VObj::CArray<VObj::CPtr<Image::IRegion>> GetRegions(int32_t page) override {
        if (page != 0) {
            return {};
        }
        const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
        region->SetRects(rects);
        return {region};
    }
    CBlockColor GetColor(int32_t) override { return CBlockColor::FromChannels(255, 0, 0); }
    bool KeepsText(int32_t) override { return false; }

private:
    const VObj::CArray<VObj::CRect> rects;
};

class ImageExport : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString out = folder / u"out";
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    const VObj::CPtr<Tests::CAddingHost> host = VObj::Make<Tests::CAddingHost>();
    CDocumentPagesArray pages;

    ImageExport() { VObj::FileSystem::MakeDir(out); }

    void AddFile(VObj::CUnicodeStringView name, int32_t pageCount = 1) {
        const VObj::CUnicodeString path = folder / name;
        VObj::FileSystem::MakeDir(VObj::FileSystem::GetDrivePath(path));
        Tests::WriteImageFile(path, Image::EFileFormat::Tiff, pageCount);
        for (auto& page : document->GetProcessor().AddImageFiles({path}, host->GetParams())) {
            pages.push_back(std::move(page));
        }
    }
    auto Export(TImageSaveFormat format, VObj::CUnicodeStringView path, ESplit split = ESplit::SingleFile,
                Export::IPaintedOverRegionsCallback* hidden = nullptr) {
        return document->GetExporter().ExportPagesAsImages(pages, format, {VObj::CUnicodeString(path), split, nullptr},
                                                           host.Get(), hidden);
    }
    /// What lies in the folder, by its names.
    static std::vector<std::string> List(VObj::CUnicodeStringView path) {
        std::vector<std::string> names;
        for (const auto& entry : VObj::FileSystem::List(path)) {
            names.push_back(VObj::ToUtf8(entry.name));
        }
        return names;
    }
    static VObj::CPtr<Image::IImage> Open(VObj::CUnicodeStringView path, int32_t page = 0) {
        return Tests::GetImageServices()->Open(path, nullptr)->GetPageImage(page);
    }
};

TEST_F(ImageExport, WritesThePagesInTheirOrder) {
    AddFile(u"a.tif", 3);
    std::swap(pages[0], pages[2]);
    pages.push_back(pages[0]);
    EXPECT_TRUE(Export(GrayTiff, out + u"/all.tif").IsEmpty());
    for (int32_t page = 0; page < 3; ++page) {
        EXPECT_EQ(Open(out + u"/all.tif", page)->GetSize().width, 60 + page);
    }
    EXPECT_TRUE(Export(GrayPng, out + u"/p.png", ESplit::FilePerPage).IsEmpty());
    EXPECT_THAT(List(out), ElementsAre("all.tif", "p - 0001.png", "p - 0002.png", "p - 0003.png"));
    EXPECT_EQ(host->percent, 100);

    EXPECT_RAISES(Export(GrayPng, out + u"/one.png"), ERR_KV_FILE_FORMAT_HOLDS_ONE_PAGE);
    EXPECT_RAISES(Export(TImageSaveFormat{99}, out + u"/one.png"), ERR_KV_FILE_FORMAT_IS_NOT_AVAILABLE);
    pages.clear();
    EXPECT_RAISES(Export(GrayPng, out + u"/one.png"), ERR_KV_NO_VALID_PAGES_SELECTED);
    EXPECT_EQ(List(out).size(), 4u);
}

TEST_F(ImageExport, NoFileTakesThePlaceOfAnother) {
    AddFile(u"a/1.tif");
    AddFile(u"b/1.TIF");
    const std::string source = Tests::ReadText(folder / u"a/1.tif");
    Export(GrayTiff, out + u"/x.tif", ESplit::WithImageFileNames);
    EXPECT_THAT(List(out), ElementsAre("1 - 2.tif", "1.tif"));

    // Beside the sources
    Export(GrayTiff, u"x.tif", ESplit::WithImageFileNames);
    EXPECT_EQ(Tests::ReadText(folder / u"a/1.tif"), source);
    EXPECT_THAT(List(folder / u"a"), ElementsAre("1 - 2.tif", "1.tif"));

    // A file that the user has named himself is replaced, and the pages still
    // have their image.
    pages.resize(1);
    Export(BlackAndWhitePng, folder / u"a/1.tif");
    EXPECT_EQ(Open(folder / u"a/1.tif")->GetColorType(), Image::EColorType::BlackAndWhite);
    EXPECT_TRUE(Export(GrayTiff, out + u"/again.tif").IsEmpty());
}

TEST_F(ImageExport, LeavesOldFilesAsTheyWereUnlessAllIsWell) {
    AddFile(u"a.tif", 3);
    const auto prepare = [&] {
        VObj::FileSystem::DelTree(out);
        VObj::FileSystem::MakeDir(out);
        Tests::WriteText(out + u"/p - 0001.png", "old");
        Tests::WriteText(out + u"/p - 0003.png", "old");
        chmod(VObj::ToUtf8(out + u"/p - 0003.png").c_str(), 0640);
    };
    const auto isOld = [&](const char16_t* name) { return Tests::ReadText(out + name) == "old"; };

    prepare();
    host->isCancelled = true;
    EXPECT_TRUE(Export(GrayPng, out + u"/p.png", ESplit::FilePerPage).Has(TImageExportResult::Cancelled));
    host->isCancelled = false;
    EXPECT_TRUE(isOld(u"/p - 0001.png"));
    EXPECT_THAT(List(out), ElementsAre("p - 0001.png", "p - 0003.png"));

    int32_t ends = 0;
    host->onPercent = [&](int32_t percent) {
        if (percent == 100 && ++ends == 2) {  // the last that the host hears
            throw std::runtime_error("host");
        }
    };
    EXPECT_ANY_THROW(Export(GrayPng, out + u"/p.png", ESplit::FilePerPage));
    host->onPercent = [](int32_t) {};
    EXPECT_TRUE(isOld(u"/p - 0001.png"));
    EXPECT_THAT(List(out), ElementsAre("p - 0001.png", "p - 0003.png"));

    Tests::ForEveryFailure(
        prepare, [&] { Export(GrayPng, out + u"/p.png", ESplit::FilePerPage); },
        [&](bool hasSucceeded) {
            // Each is the old one or the new one, whole.
            for (const char16_t* const name : {u"/p - 0001.png", u"/p - 0003.png"}) {
                EXPECT_TRUE((!hasSucceeded && isOld(name)) || Open(out + name));
            }
        });
    struct stat status {};
    stat(VObj::ToUtf8(out + u"/p - 0003.png").c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
    EXPECT_THAT(List(out), ElementsAre("p - 0001.png", "p - 0002.png", "p - 0003.png"));
}

TEST_F(ImageExport, RefusesTargetsThatCantBeReplaced) {
    AddFile(u"a.tif");
    VObj::FileSystem::MakeDir(out + u"/folder.png");
    Tests::WriteText(out + u"/protected.png", "old");
    VObj::FileSystem::SetReadOnly(out + u"/protected.png", true);
    const VObj::CFile used(out + u"/used.png", VObj::EOpen::Create);
    for (const char16_t* const name : {u"/folder.png", u"/protected.png", u"/used.png", u"/missing/a.png"}) {
        EXPECT_THROW(Export(GrayPng, out + name), VObj::CFileException);
    }
    EXPECT_RAISES(Export(GrayPng, folder / u"document/a.png"), ERR_KV_EXPORT_INTO_DOCUMENT);
    EXPECT_THAT(List(out), ElementsAre("folder.png", "protected.png", "used.png"));
}

TEST_F(ImageExport, PdfFilesMayBeMadeAsThoseOfDocuments) {
    constexpr auto pdf = TImageSaveFormat::Pdf;
    AddFile(u"a.tif", 2);
    document->GetOptions().GetDocumentMetadata()->SetTitle(u"Scans");
    const auto attributes = document->GetOptions().GetExportOptions()->GetAttributes();
    for (const bool usesExporter : {false, true}) {
        document->GetOptions().GetExportOptions()->SetAttributes(
            VObj::CEnumSet(attributes).Set(TExportOptions::WriteToFilePdfImagesUsingExporter, usesExporter));
        EXPECT_TRUE(Export(pdf, out + u"/a.pdf").IsEmpty());
        EXPECT_EQ(Tests::GetImageServices()->Open(out + u"/a.pdf", nullptr)->GetPageCount(), 2);
        EXPECT_EQ(Tests::ReadText(out + u"/a.pdf").find("/Linearized") != std::string::npos, usesExporter);
    }
    const auto hidden = VObj::Make<CHiddenRects>(VObj::CArray<VObj::CRect>{{50, 0, 61, 10}});
    EXPECT_RAISES(Export(pdf, out + u"/b.pdf", ESplit::SingleFile, hidden.Get()), VObj::ERR_EXPORT_HIDDEN_OUTSIDE_PAGE);
    host->isCancelled = true;
    EXPECT_TRUE(Export(pdf, out + u"/b.pdf").Has(TImageExportResult::Cancelled));
    EXPECT_THAT(List(out), ElementsAre("a.pdf"));
}

TEST_F(ImageExport, WhatIsHiddenIsGone) {
    AddFile(u"a.tif", 2);
    const auto hidden = VObj::Make<CHiddenRects>(VObj::CArray<VObj::CRect>{{50, 0, 60, 10}, {0, 30, 5, 40}});
    Export(GrayTiff, out + u"/a.tif", ESplit::SingleFile, hidden.Get());
    const auto first = Open(out + u"/a.tif");
    const auto second = Open(out + u"/a.tif", 1);
    constexpr uint32_t redAsGray = 76;
    for (const VObj::CPoint place : {VObj::CPoint{50, 0}, {59, 9}, {0, 39}}) {
        EXPECT_EQ(Tests::GetPixel(*first, place.x, place.y), redAsGray);
        EXPECT_NE(Tests::GetPixel(*second, place.x, place.y), redAsGray);
    }
    const auto outside = VObj::Make<CHiddenRects>(VObj::CArray<VObj::CRect>{{50, 0, 61, 10}});
    EXPECT_RAISES(Export(GrayTiff, out + u"/b.tif", ESplit::SingleFile, outside.Get()),
                  VObj::ERR_EXPORT_HIDDEN_OUTSIDE_PAGE);
    EXPECT_THAT(List(out), ElementsAre("a.tif"));
}

}  // namespace
}  // namespace Kavari
