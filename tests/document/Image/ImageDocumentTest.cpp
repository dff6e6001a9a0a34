#include "Document/Image/ImageDocumentContainer.h"
#include "Document/Image/ImagePreviewCreator.h"
#include "engine/PdfSamples.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/PicturePages.h"

#include <Image/IImageTransformationServices.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/MemoryFile.h>
#include <VObj/Undo/UndoManager.h>

namespace {

using namespace Kavari;
using Tests::GetImageServices;
using Tests::MakePicture;

class CImageDocuments : public testing::Test {
protected:
    Tests::CTestFolder folder;

    VObj::CPtr<CImageDocument> Keep(const CImageDocument& document) const {
        return document.KeepInFolder(2, folder.Path(), u"Test");
    }
    static VObj::CPtr<CImageDocument> Copy(const CImageDocument& document) {
        return VObj::As<CImageDocument>(VObj::DuplicateObject(document));
    }
};

TEST_F(CImageDocuments, FolderLivesAsLongAsItsHandles) {
    const auto picture = MakePicture();
    auto kept = Keep(*picture);
    const VObj::CUnicodeString path = kept->GetFolder();
    EXPECT_TRUE(VObj::FileSystem::GetNameExt(path).starts_with(u"Image.Test."));
    EXPECT_FALSE(kept->IsLoaded());

    auto shared = Keep(*kept);
    EXPECT_EQ(shared->GetFolder(), path);
    EXPECT_EQ(kept->GetImageDocument()->GetId(), picture->GetImageDocument()->GetId());
    kept = nullptr;
    EXPECT_EQ(shared->GetImageDocument()->GetSize(), picture->GetImageDocument()->GetSize());
    const auto image = shared->GetImageDocument();
    shared = nullptr;
    // The loaded picture still says where it is kept.
    ReleaseImageDocumentStorage(image);
    EXPECT_FALSE(VObj::FileSystem::AccessDir(path));
    EXPECT_EQ(image->GetImage()->GetPixels().size, image->GetSize());
}

TEST_F(CImageDocuments, ConverterLeadsFromThePagesSourceImage) {
    const auto creator =
        VObj::CreateObject<Image::ICoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator");
    const auto shift = creator->CreateProjection({200, 100}, {1, 0, -30, 0, 1, -20, 0, 0, 1});
    const CImageDocument empty;
    EXPECT_TRUE(empty.IsEmpty() && !empty.GetBaseConverter());

    const auto cut = VObj::Make<CImageDocument>(MakePicture()->GetImageDocument(), shift.Get());
    const auto kept = Keep(*cut);
    for (const auto& document : {cut, kept, Copy(*cut)}) {
        EXPECT_EQ(document->GetCoordinatesConverter()->ToSource(VObj::CPoint{1, 2}), (VObj::CPoint{31, 22}));
    }
    EXPECT_EQ(MakePicture()->GetCoordinatesConverter()->GetSourceSize(), (VObj::CSize{70, 40}));
}

TEST_F(CImageDocuments, StoredFormNamesAFolderThatTheReceiverMustAccept) {
    EXPECT_TRUE(Copy(CImageDocument())->IsEmpty());
    EXPECT_EQ(Copy(*MakePicture())->GetImageDocument()->GetSize(), (VObj::CSize{70, 40}));

    const auto kept = Keep(*MakePicture());
    const auto received = Copy(*kept);
    EXPECT_INTERNAL_ERROR(received->GetImageDocument());
    EXPECT_RAISES(received->AcceptFolder(folder / u"elsewhere"), VObj::ERR_BAD_ARCHIVE);
    received->AcceptFolder(folder.Path());
    EXPECT_EQ(received->GetImageDocument()->GetSize(), (VObj::CSize{70, 40}));
}

TEST_F(CImageDocuments, PermanentFolderOutlivesItsHandles) {
    auto kept = Keep(*MakePicture());
    const VObj::CUnicodeString path = kept->GetFolder();
    kept->MakeFolderPermanent();
    EXPECT_INTERNAL_ERROR(kept->MakeFolderPermanent());
    kept = nullptr;
    EXPECT_TRUE(VObj::FileSystem::AccessDir(path));
}

TEST_F(CImageDocuments, FullDiskCostsNothingButTheAttempt) {
    const auto picture = MakePicture();
    Tests::ForEveryFailure([] {}, [&] { Keep(*picture); },
                           [&](bool) {
                               // What could not be deleted at the time goes with the process.
                               for (const auto& entry : VObj::FileSystem::List(folder.Path())) {
                                   VObj::TempFile::DeleteDir(folder / entry.name);
                               }
                           });
    EXPECT_TRUE(picture->IsLoaded());
}

class CHeard final : public IImageDocumentContainerNotification {
public:
    explicit CHeard(CImageDocumentContainer& heardContainer) : container(heardContainer) {
        container.AddListener(*this, 0);
    }
    std::string text;
    bool refuses = false;

    void OnBeforeImageDocumentChange() override {
        text += container.GetDocument() ? "old " : "none ";
        if (refuses) {
            VObj::GenerateInternalError();
        }
    }
    void OnAfterImageDocumentChange() override { text += container.GetDocument() ? "new " : "gone "; }

private:
    CImageDocumentContainer& container;
};

TEST_F(CImageDocuments, ContainerTellsOfReplacementsWhichCanBeUndone) {
    const auto container = VObj::Make<CImageDocumentContainer>();
    const auto undo = VObj::Make<Undo::CUndoManager>();
    CHeard heard(*container);
    container->SetUndoManager(undo.Get());
    EXPECT_FALSE(container->GetImageDocument() || container->GetCoordinatesConverter());
    EXPECT_INTERNAL_ERROR(container->GetLoadedImageDocument());

    const auto first = MakePicture();
    container->SetDocument(first);
    container->SetDocument(first);
    EXPECT_EQ(heard.text, "none new ");
    container->SetImageDocument(first->GetImageDocument(), nullptr);
    EXPECT_EQ(heard.text, "none new old new ");
    heard.refuses = true;
    const auto second = container->GetDocument();
    EXPECT_INTERNAL_ERROR(container->SetDocument(nullptr));
    EXPECT_EQ(container->GetDocument(), second);

    heard.refuses = false;
    undo->Undo();
    EXPECT_EQ(container->GetDocument(), first);
    undo->Undo();
    EXPECT_FALSE(container->GetDocument());
    undo->Redo();
    undo->Redo();
    EXPECT_EQ(container->GetDocument(), second);
    container->ResetUndoManager();
}

TEST_F(CImageDocuments, PreviewsFitTheirSize) {
    struct CCase {
        VObj::CSize image;
        VObj::CSize box;
        VObj::CSize expected;
    };
    for (const auto& [image, box, expected] :
         {CCase{{400, 300}, {200, 200}, {200, 150}}, CCase{{300, 400}, {200, 200}, {150, 200}},
          CCase{{300, 300}, {200, 100}, {100, 100}}, CCase{{100, 50}, {200, 200}, {200, 100}},
          CCase{{100000, 3}, {200, 200}, {200, 1}}}) {
        EXPECT_EQ(Image::FitSize(image, box), expected);
    }
    const auto creator = VObj::CreateObject<IImagePreviewCreator>(u"Kavari.ImagePreviewCreator");
    const CPagePreview preview = creator->CreatePreviewOf(*MakePicture({700, 400})->GetImageDocument(), {70, 70});
    EXPECT_EQ(VObj::As<Image::IImage>(preview.image)->GetSize(), (VObj::CSize{70, 40}));
    const auto converter = VObj::As<Image::ICoordinatesConverter>(preview.companion);
    EXPECT_EQ(converter->FromSource(VObj::CRect{0, 0, 700, 400}), (VObj::CRect{0, 0, 70, 40}));
    EXPECT_INTERNAL_ERROR(creator->GetPageCount());
}

TEST_F(CImageDocuments, PreviewsFromFilesAreAsToldAndShowSquarePixels) {
    const auto services = GetImageServices();
    const auto writer = services->GetFormats()->FindFormat(Image::EFileFormat::Tiff)->OpenWriter(folder / u"fax.tif");
    Tests::CSampleRows rows({200, 100});
    const auto fax = services->MakeInfo({200, 100}, 204, 102);
    writer->AddPage(*services->FromRows(*fax, static_cast<Image::IGrayImageFetcher&>(rows)), nullptr);
    writer->Close();
    Tests::WriteText(folder / u"page.pdf", Tests::MakePdf({{"0 0 9 9 re f", "/MediaBox [0 0 52 225]"}}));
    const std::pair<const char16_t*, VObj::CSize> cases[] = {{u"fax.tif", {50, 50}}, {u"page.pdf", {12, 50}}};
    for (const auto& [name, size] : cases) {
        const auto creator = VObj::CreateObject<IImagePreviewCreator>(u"Kavari.ImagePreviewCreator");
        creator->Open(folder / name, {}, false);
        EXPECT_EQ(VObj::As<Image::IImage>(creator->CreatePagePreview(0, {50, 50}).image)->GetSize(), size);
        EXPECT_EQ(creator->GetPagePreviewSize(0, {50, 50}), size);
    }
}

}  // namespace
