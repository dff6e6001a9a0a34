#include "Document/Image/SourceImageFile.h"
#include "Document/Storage/FolderDocumentStorage.h"
#include "support/AddedFiles.h"
#include "support/Expect.h"
#include "support/KilledProcess.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"
#include "support/Warnings.h"

#include <Kavari/IImageOperationData.h>

#include <VObj/Errors/ImageErrors.h>

namespace {

using namespace Kavari;
using Image::EFileFormat;
using Tests::CAddingHost;
using Tests::SourcesOf;
using Tests::WriteImageFile;

class AddFiles : public testing::Test {
protected:
    AddFiles() {
        WriteImageFile(folder / u"a.png", EFileFormat::Png);
        WriteImageFile(folder / u"b.tif", EFileFormat::Tiff, 3);
    }

    const Tests::CTestFolder folder;
    const VObj::CUnicodeString a = folder / u"a.png";
    const VObj::CUnicodeString b = folder / u"b.tif";
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    const VObj::CPtr<CAddingHost> host = VObj::Make<CAddingHost>();

    CDocumentPagesArray Add(const VObj::CArray<VObj::CUnicodeString>& paths, const IDocumentPage* before = nullptr) {
        return document->GetProcessor().AddImageFiles(paths, host->GetParams(before));
    }
    std::size_t CountCopies() const { return VObj::FileSystem::List(folder / u"document", u"*.source").size(); }
    void SetMode(TSourceImageMode mode) {
        CDocumentSettings settings = document->GetSettings();
        settings.sourceImageMode = mode;
        document->SetSettings(settings);
    }
};

TEST_F(AddFiles, EachPageOfAFileBecomesOneAndShowsItsPicture) {
    const auto scans = Add({a, b});
    EXPECT_EQ(host->progress, "4/4 2/2");
    EXPECT_EQ(host->percent, 100);
    EXPECT_EQ(host->openStages, 0);
    Add({b, a}, scans.at(1).Get());
    EXPECT_EQ(SourcesOf(*document),
              "1:a.png[0] 2:b.tif[0] 3:b.tif[1] 4:b.tif[2] 5:a.png[0] 6:b.tif[0] 7:b.tif[1] 8:b.tif[2]");
    EXPECT_EQ(CountCopies(), 0);

    const auto page = VObj::As<CBatchPage>(scans.at(3));
    Tests::LockPages({page});
    EXPECT_EQ(Tests::GetPictureSize(*page), (VObj::CSize{62, 40}));
    EXPECT_EQ(page->GetAttributes().picture.sourceInfo->fileFormat, TSourceFileFormat::TiffGrayLzw);
    Tests::UnlockPages({page});
}

TEST_F(AddFiles, ACopyServesAllPagesOfTheSameContent) {
    SetMode(TSourceImageMode::CopyAll);
    const auto pages = Add({a, b, a, b});
    EXPECT_EQ(CountCopies(), 2);
    VObj::FileSystem::Copy(a, folder / u"same.png");
    Add({folder / u"same.png"});
    EXPECT_EQ(CountCopies(), 2);
    document->GetPages().DeletePages(pages);
    document->Close();
    document->Open(folder / u"document");
    EXPECT_EQ(CountCopies(), 1);
    const auto page = document->Pages().GetPages().at(0);
    Tests::LockPages({page});
    EXPECT_EQ(Tests::GetPictureSize(*page), (VObj::CSize{60, 40}));
    Tests::UnlockPages({page});
}

TEST_F(AddFiles, WhatCannotBeOpenedIsToldAndPassedOver) {
    Tests::WriteText(folder / u"text.png", "no picture");
    const VObj::CArray<VObj::CUnicodeString> paths{folder / u"text.png", a, folder / u"missing.tif", folder.Path(), b};
    Add(paths);
    EXPECT_EQ(SourcesOf(*document), "1:a.png[0] 2:b.tif[0] 3:b.tif[1] 4:b.tif[2]");
    ASSERT_EQ(host->errors.size(), 3);
    EXPECT_THAT(host->errors[0], testing::StartsWith("text.png: "));
    EXPECT_THAT(host->errors[1], testing::StartsWith("missing.tif: "));

    // Without anybody to tell, nothing is added.
    EXPECT_RAISES(document->GetProcessor().AddImageFiles({a, folder / u"text.png"}, {}), VObj::ERR_IMAGE_NOT_READABLE);
    EXPECT_THROW(document->GetProcessor().AddImageFiles({a, folder / u"missing.tif"}, {}), VObj::CException);
    EXPECT_EQ(document->GetPages().GetCount(), 4);
}

TEST_F(AddFiles, AFileThatGoesMeanwhileIsPassedOverToo) {
    for (const TSourceImageMode mode : {TSourceImageMode::CopyAll, document->GetSettings().sourceImageMode}) {
        SetMode(mode);
        WriteImageFile(folder / u"gone.png", EFileFormat::Png);
        host->errors.clear();
        host->onProgress = [&](int32_t) { VObj::FileSystem::RemoveIgnoreErrors(folder / u"gone.png"); };
        EXPECT_EQ(Add({a, folder / u"gone.png", b}).size(), 4u);
        EXPECT_EQ(host->errors.size(), 1u);
        EXPECT_EQ(host->percent, 100);
    }
}

TEST_F(AddFiles, ASourceThatWasReplacedByAShorterOneIsDamaged) {
    const auto page = VObj::As<CBatchPage>(Add({b}).at(2));
    WriteImageFile(b, EFileFormat::Tiff);
    Tests::LockPages({page});
    EXPECT_RAISES(Tests::GetPictureSize(*page), VObj::ERR_IMAGE_NOT_READABLE);
    Tests::UnlockPages({page});
}

TEST_F(AddFiles, TheHostChoosesPages) {
    host->selectPages = [&](VObj::CUnicodeStringView path, VObj::CArray<int32_t>& pages) {
        pages = path == b ? VObj::CArray<int32_t>{2, 0, 2} : VObj::CArray<int32_t>();
    };
    Add({a, b});
    EXPECT_EQ(SourcesOf(*document), "1:b.tif[0] 2:b.tif[2]");
    EXPECT_EQ(host->progress, "2/2 2/2");
}

TEST_F(AddFiles, CancellingLeavesWholePagesAndNoGap) {
    const auto old = Add({a, a});
    host->onProgress = [this](int32_t pagesDone) { host->isCancelled = pagesDone == 2; };
    EXPECT_EQ(Add({b, a, a}, old.at(1).Get()).size(), 2);
    EXPECT_EQ(SourcesOf(*document), "1:a.png[0] 2:b.tif[0] 3:b.tif[1] 4:a.png[0]");
    EXPECT_TRUE(Add({a}).empty());
    EXPECT_EQ(host->openStages, 0);
}

TEST_F(AddFiles, OthersGoOnWorkingMeanwhile) {
    const auto old = Add({a, a});
    const auto other = Tests::OpenDocument(folder / u"document");
    host->onProgress = [&](int32_t pagesDone) {
        EXPECT_TRUE(other->Synchronize());  // nobody holds the document
        if (pagesDone == 1) {
            other->GetPages().DeletePages({other->GetPages().FindPage(2)});  // the page just made
            other->GetPages().MovePages({other->GetPages().FindPage(1)}, nullptr);
        }
    };
    Add({b, a}, old.at(1).Get());
    EXPECT_EQ(document->GetPages().GetCount(), 5);
    document->GetPages().RenumberSequentially();
    EXPECT_EQ(SourcesOf(*document), "1:a.png[0] 2:b.tif[1] 3:b.tif[2] 4:a.png[0] 5:a.png[0]");
}

TEST_F(AddFiles, TemporaryFilesBecomeTheDocuments) {
    SetMode(TSourceImageMode::ReferToAll);
    const VObj::CUnicodeString scan = VObj::TempFile::NewInDir(folder.Path(), u"scan.", u"png");
    VObj::FileSystem::Copy(a, scan);
    const VObj::CGuid id = VObj::CGuid::Create();
    const auto pages = document->GetProcessor().AddImageFilesWithSource({scan}, u"Scanner 1", id, host->GetParams());
    EXPECT_FALSE(VObj::FileSystem::AccessFile(scan));
    EXPECT_EQ(CountCopies(), 1);
    EXPECT_EQ(pages.at(0)->GetCreateEvent()->GetCreationKind(), TPageCreationKind::NamedFile);
    EXPECT_EQ(pages.at(0)->GetCreateEvent()->GetSourceFilePath(), u"Scanner 1");
    EXPECT_EQ(pages.at(0)->GetGuid(), id);
    EXPECT_INTERNAL_ERROR(document->GetProcessor().AddImageFilesWithSource({a}, u"", id, {}));
}

TEST_F(AddFiles, WhatTheHostThrowsIsNoFaultOfAFile) {
    host->selectPages = [](VObj::CUnicodeStringView, VObj::CArray<int32_t>&) { throw std::runtime_error("host"); };
    EXPECT_THROW(Add({a, b}), VObj::CException);
    EXPECT_TRUE(host->errors.empty());
    EXPECT_EQ(document->GetPages().GetCount(), 0);
}

TEST_F(AddFiles, AFolderWithAPictureIsAPage) {
    const VObj::CUnicodeString saved = folder / u"saved";
    VObj::FileSystem::MakeDir(saved);
    SaveImageDocumentToFolder(*Tests::MakePicture({50, 30})->GetImageDocument(), 2, OpenFolderDocumentStorage(saved));
    const auto page = VObj::As<CBatchPage>(Add({saved}).at(0));
    VObj::FileSystem::DelTree(saved);
    EXPECT_EQ(page->GetCreateEvent()->GetCreationKind(), TPageCreationKind::ImageDocument);
    Tests::LockPages({page});
    EXPECT_EQ(Tests::GetPictureSize(*page), (VObj::CSize{50, 30}));
    Tests::UnlockPages({page});
}

TEST_F(AddFiles, BlocksDrawnOnAFaxStayWhenItIsPrepared) {
    const auto services = Tests::GetImageServices();
    const auto writer = services->GetFormats()->FindFormat(EFileFormat::Tiff)->OpenWriter(folder / u"fax.tif");
    Tests::CSampleRows rows({200, 100});
    const auto info = services->MakeInfo({200, 100}, 204, 102);
    writer->AddPage(*services->FromRows(*info, static_cast<Image::IGrayImageFetcher&>(rows)), nullptr);
    writer->Close();
    const auto page = VObj::As<CBatchPage>(Add({folder / u"fax.tif"}).at(0));
    Tests::LockPages({page});
    EXPECT_EQ(Tests::GetPictureSize(*page), (VObj::CSize{200, 200}));
    Tests::AddBlock(*page, 1);
    const CPreprocessImageOperationData wanted;
    page->ModifyImage(TImageOperation::Preprocess, &wanted);
    EXPECT_EQ(Tests::GetPictureSize(*page), (VObj::CSize{200, 200}));
    EXPECT_EQ(page->GetLayout()->GetRootContainer().GetCount(), 1);
    Tests::UnlockPages({page});
}

TEST_F(AddFiles, WhatAPageHasShownStaysWhenItsFileIsReplacedOrGone) {
    const auto page = VObj::As<CBatchPage>(Add({a}).at(0));
    const auto other = VObj::As<CBatchPage>(Add({a}).at(0));
    Tests::LockPages({page, other});
    EXPECT_EQ(Tests::GetPictureSize(*page), Tests::GetPictureSize(*other));
    Tests::UnlockPages({page, other});
    const auto prepare = [](const VObj::CPtr<CBatchPage>& prepared) {
        Tests::LockPages({prepared});
        const CPreprocessImageOperationData wanted;
        prepared->ModifyImage(TImageOperation::Preprocess, &wanted);
        EXPECT_EQ(Tests::GetPictureSize(*prepared), (VObj::CSize{60, 40}));
        Tests::UnlockPages({prepared});
    };
    const auto writer = Tests::GetImageServices()->GetFormats()->FindFormat(EFileFormat::Png)->OpenWriter(a);
    writer->AddPage(*Tests::MakeSample(Image::EColorType::Gray, {90, 50}), nullptr);
    writer->Close();
    const Tests::CWarnings warnings;
    prepare(page);
    VObj::FileSystem::Remove(a);
    prepare(other);
    EXPECT_TRUE(warnings.texts.empty());
}

TEST_F(AddFiles, PixelsInMemoryBecomePages) {
    const uint8_t colors[] = {1, 2, 3, 255, 255, 255, 0, 0, 4, 5, 6, 7, 8, 9};
    const CBitmapBits bits{.type = Image::EColorType::Color,
                           .size = {2, 2},
                           .stride = 8,
                           .horizontalResolution = 200,
                           .verticalResolution = 200,
                           .rows = colors};
    const auto page = VObj::As<CBatchPage>(document->GetProcessor().AddImageFromBuffer(bits, {}));
    Tests::LockPages({page});
    const auto image = page->GetImageDocument()->GetImageDocument()->GetImage();
    EXPECT_EQ(Tests::GetPixel(*image, 0, 0), 0x010203u);
    EXPECT_EQ(Tests::GetPixel(*image, 1, 1), 0x070809u);
    Tests::UnlockPages({page});

    const uint8_t marks[] = {0x7F, 0xFF};  // the leftmost pixel is black
    const auto marked = VObj::As<CBatchPage>(document->GetProcessor().AddImageFromBuffer(
        {.type = Image::EColorType::BlackAndWhite, .size = {9, 1}, .stride = 2, .rows = marks}, {}));
    Tests::LockPages({marked});
    const auto pixels = marked->GetImageDocument()->GetImageDocument()->GetImage()->GetPixels();
    EXPECT_EQ(Tests::GetPixel(pixels, 0, 0), 1u);
    EXPECT_EQ(Tests::GetPixel(pixels, 1, 0), 0u);
    Tests::UnlockPages({marked});

    CBitmapBits broken = bits;
    broken.size.height = -2;
    EXPECT_TRUE(document->GetProcessor().AddImageFromBuffer(broken, {}));
    broken.size.height = 3;
    EXPECT_INTERNAL_ERROR(document->GetProcessor().AddImageFromBuffer(broken, {}));
    broken = bits;
    broken.stride = 5;
    EXPECT_INTERNAL_ERROR(document->GetProcessor().AddImageFromBuffer(broken, {}));
    EXPECT_EQ(document->GetPages().GetCount(), 3);
    EXPECT_EQ(CountCopies(), 3);
}

TEST_F(AddFiles, KilledWhileAddingTheDocumentHasWholePages) {
    const VObj::CUnicodeString path = folder / u"killed";
    Tests::ForEveryKill(
        [&] {
            VObj::FileSystem::DelTree(path);
            const auto empty = Tests::MakeDocument();
            CDocumentSettings settings = empty->GetSettings();
            settings.sourceImageMode = TSourceImageMode::CopyAll;
            empty->SetSettings(settings);
            empty->Create(path);
            empty->Close();
        },
        [&] {
            const auto opened = Tests::MakeDocument();
            CDocumentSettings settings = opened->GetSettings();
            settings.sourceImageMode = TSourceImageMode::CopyAll;
            opened->SetSettings(settings);
            opened->Open(path);
            opened->GetProcessor().AddImageFiles({b}, {});
            opened->Close();
        },
        [&](bool hasSucceeded) {
            const auto opened = Tests::OpenDocument(path);
            const int32_t count = opened->GetPages().GetCount();
            EXPECT_TRUE(!hasSucceeded || count == 3);
            EXPECT_EQ(VObj::FileSystem::List(path, u"*.source").size(), count > 0 ? 1 : 0);
            for (const auto& page : opened->Pages().GetPages()) {
                Tests::LockPages({page});
                EXPECT_EQ(Tests::GetPictureSize(*page).height, 40);
                Tests::UnlockPages({page});
            }
            opened->Close();
        });
}

}  // namespace
