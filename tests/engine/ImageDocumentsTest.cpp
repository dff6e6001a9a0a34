#include "engine/DrawnPages.h"
#include "engine/Images.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <DocumentProcessing/IDocumentSaver.h>
#include <DocumentProcessing/IImageDocumentEditor.h>
#include <ImageDocument/Params.h>

#include <thread>

namespace ImageDocument {
namespace {

using enum Image::EColorType;
using CDocumentPtr = VObj::CPtr<IImageDocument>;

class ImageDocuments : public testing::Test {
protected:
    Tests::CTestFolder folder;
    const VObj::CPtr<IDocumentSaver> saver = VObj::CreateObject<IDocumentSaver>(u"DocumentProcessing.DocumentSaver");

    static CDocumentPtr MakeDocument(const VObj::CPtr<Image::IImage>& image) {
        const auto creator = VObj::CreateObject<IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator");
        return creator->Create(image, nullptr).front();
    }
    VObj::CPtr<IFolderDocumentStorage> OpenStorage(VObj::CUnicodeStringView name) const {
        auto storage = VObj::CreateObject<IFolderDocumentStorage>(u"DocumentProcessing.FolderDocumentStorage");
        storage->SetFolder(folder / name);
        return storage;
    }
    VObj::CBytes Store(const IImageDocument& document) const {
        VObj::CMemoryFile file(u"archive");
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        saver->Store(document, archive);
        archive.Close();
        return file.Detach();
    }
    CDocumentPtr Load(const VObj::CBytes& bytes) const {
        VObj::CMemoryFile file(bytes, u"archive");
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        return saver->Load(archive);
    }
    static void ExpectSame(const IImageDocument& a, const IImageDocument& b) {
        EXPECT_EQ(a.GetId(), b.GetId());
        EXPECT_EQ(a.GetResolution(), b.GetResolution());
        EXPECT_EQ(a.GetReport(), b.GetReport());
        EXPECT_EQ(a.GetSourceRect(), b.GetSourceRect());
        EXPECT_EQ(Tests::MeasureDifference(*a.GetImage(), *b.GetImage()), 0);
    }
};

TEST_F(ImageDocuments, KeptInArchivesAndFolders) {
    for (const Image::EColorType type : {BlackAndWhite, Gray, Color}) {
        const CDocumentPtr document = MakeDocument(Tests::MakeSample(type));
        const VObj::CBytes stored = Store(*document);
        ExpectSame(*Load(stored), *document);
        EXPECT_EQ(Store(*Load(stored)), stored);

        const auto storage = OpenStorage(u"Image");
        EXPECT_FALSE(saver->Holds(*storage, document->GetId()));
        saver->Save(*document, storage, 3);
        EXPECT_TRUE(saver->Holds(*storage, document->GetId()));
        const CDocumentPtr loaded = saver->Load(storage);
        VObj::FileSystem::DelTree(storage->GetFolder());
        ExpectSame(*loaded, *document);  // the folder is needed no more
        EXPECT_EQ(loaded->GetStorageLink()->GetFormat(), 3);
        loaded->GetStorageLink()->Forget();
        EXPECT_EQ(loaded->GetStorageLink(), nullptr);
    }
}

TEST_F(ImageDocuments, PageBytesLieBesideThePicture) {
    const CDocumentPtr document = MakeDocument(Tests::MakeSample(Gray));
    const auto storage = OpenStorage(u"Image");
    saver->Save(*document, storage, 0);
    EXPECT_EQ(saver->GetPageBytes(*storage), std::nullopt);
    for (const VObj::CBytes& bytes : {VObj::CBytes{1, 2, 3}, VObj::CBytes(5000, 7), VObj::CBytes{}}) {
        saver->SetPageBytes(*storage, bytes);
        EXPECT_EQ(saver->GetPageBytes(*storage), bytes);
        saver->Save(*document, storage, 0);  // it is there already
        EXPECT_EQ(saver->GetPageBytes(*storage), bytes);
        ExpectSame(*saver->Load(storage), *document);
    }
    saver->SetPageBytes(*storage, {1, 2, 3});
    {  // a process was killed while it wrote
        VObj::CFile file(folder / u"Image/image.dat", VObj::EOpen::Update);
        file.SetLength(file.GetLength() - 2);
    }
    EXPECT_EQ(saver->GetPageBytes(*storage), std::nullopt);
    ExpectSame(*saver->Load(storage), *document);
    saver->SetPageBytes(*storage, {4});
    EXPECT_EQ(saver->GetPageBytes(*storage), VObj::CBytes{4});

    VObj::CMemoryFile file(u"archive");
    VObj::CArchive storing(file, VObj::CArchive::EDirection::Storing);
    saver->StoreFile(*document, 0, storing);
    storing.Close();
    file.Seek(0);
    VObj::CArchive loading(file, VObj::CArchive::EDirection::Loading);
    ExpectSame(*saver->LoadFile(loading), *document);
}

TEST_F(ImageDocuments, JpegStaysAsItCame) {
    const auto services = Tests::GetImageServices();
    const auto writer = services->GetFormats()->FindFormat(Image::EFileFormat::Jpeg)->OpenWriter(folder / u"a.jpg");
    writer->AddPage(*Tests::MakeSample(Color, {900, 700}), nullptr);
    writer->Close();
    const auto jpeg = VObj::CFile(folder / u"a.jpg", VObj::EOpen::Read).ReadToEnd<VObj::CBytes>();
    const auto image = services->Open(folder / u"a.jpg", nullptr)->GetPageImage(0);
    const CDocumentPtr document = MakeDocument(image);
    const VObj::CBytes stored = Store(*document);
    EXPECT_NE(std::search(stored.begin(), stored.end(), jpeg.begin(), jpeg.end()), stored.end());
    // Grey is the same whether or not somebody wanted the colours first.
    const auto gray = document->GetImage(Gray);
    const CDocumentPtr loaded = Load(stored);
    loaded->GetImage(Color)->GetPixels();
    EXPECT_EQ(Tests::MeasureDifference(*gray, *loaded->GetImage(Gray)), 0);
}

TEST_F(ImageDocuments, UnequalResolutionsBecomeOne) {
    const auto services = Tests::GetImageServices();
    Tests::CSampleRows rows({60, 40});
    const auto fax =
        services->FromRows(*services->MakeInfo({60, 40}, 200, 100), static_cast<Image::IGrayImageFetcher&>(rows));
    const CDocumentPtr document = MakeDocument(fax);
    EXPECT_EQ(document->GetSize(), (VObj::CSize{60, 80}));
    EXPECT_EQ(document->GetResolution(), 200);
    EXPECT_EQ(document->GetSourceRect(), (VObj::CRect{0, 0, 60, 40}));
    EXPECT_EQ(document->GetCoordinatesConverter()->FromSource(VObj::CRect{10, 10, 20, 20}),
              (VObj::CRect{10, 20, 20, 40}));
}

TEST_F(ImageDocuments, CroppedToAnUprightRectangleItKeepsItsPixels) {
    const CDocumentPtr document = MakeDocument(Tests::MakeSample(Color));
    const CDocumentPtr cropped = VObj::CreateObject<IImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor")
                                     ->Project(document, {{{{5, 3}, {65, 3}, {65, 33}, {5, 33}}}});
    ASSERT_EQ(cropped->GetSize(), (VObj::CSize{60, 30}));
    for (const VObj::CPoint place : {VObj::CPoint{0, 0}, VObj::CPoint{31, 17}, VObj::CPoint{59, 29}}) {
        EXPECT_EQ(Tests::GetPixel(*cropped->GetImage(), place.x, place.y),
                  Tests::GetPixel(*document->GetImage(), place.x + 5, place.y + 3));
    }
}

TEST_F(ImageDocuments, PreparedAsWanted) {
    const auto create = [](const VObj::CPtr<Image::IImage>& image, const CPreprocessings& steps,
                           ESplitMode books = ESplitMode::None) {
        IDocumentCreationParams params;
        params.values.preprocessings.Add({}, {}, steps);
        params.values.bookPagesSplit.Add({}, {}, books);
        return VObj::CreateObject<IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")->Create(image, &params);
    };
    VObj::CEnumSet<EPreprocessing> all;
    for (int32_t i = 0; i < VObj::EnumInfo<EPreprocessing>::Count; ++i) {
        all.Add(static_cast<EPreprocessing>(i));
    }
    const auto page = Tests::MakeTextLines();
    const CDocumentPtr plain = create(page, {{}, all}).front();
    EXPECT_TRUE(plain->IsUnchanged() && plain->GetReport().steps.IsEmpty());

    const auto askew = VObj::CreateObject<IImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor")
                           ->Rotate(MakeDocument(page), {3, 1}, Kavari::CBlockColor::FromGray(245));
    VObj::CEnumSet<EPreprocessing> steps{EPreprocessing::CorrectSkew, EPreprocessing::CorrectColority};
    const CDocumentPtr leveled = create(askew->GetImage(), {steps, all}).front();
    EXPECT_EQ(leveled->GetReport().steps, steps);
    EXPECT_LT(leveled->GetReport().skewAngle, -2);
    EXPECT_EQ(leveled->GetColorType(), BlackAndWhite);
    EXPECT_FALSE(leveled->IsUnchanged());

    const auto pages = create(Tests::MakeTextLines(2), {{}, all}, ESplitMode::Given);
    ASSERT_EQ(pages.size(), 2U);
    EXPECT_NEAR(pages[0]->GetSourceRect().right, 1200, 150);
    EXPECT_EQ(pages[1]->GetSourceRect().right, 2400);
    EXPECT_EQ(create(page, {{}, all}, ESplitMode::Given).size(), 1U);

    IDocumentCreationParams turned;
    turned.values.preprocessings.Add({}, {}, {{}, all});
    turned.values.turn.Add({}, {}, EPageTurn::Clockwise);
    const auto upright =
        VObj::CreateObject<IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")->Create(page, &turned).front();
    EXPECT_EQ(upright->GetSize(), (VObj::CSize{1600, 1200}));
    EXPECT_EQ(upright->GetReport().turn, EPageTurn::Clockwise);
    EXPECT_FALSE(upright->GetReport().isUpright);  // whoever chose the turn may be wrong

    turned.values.turn = {};
    turned.values.sourceTurn.Add({}, {}, EPageTurn::Clockwise);
    const auto known =
        VObj::CreateObject<IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")->Create(page, &turned).front();
    const auto editor = VObj::CreateObject<IImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor");
    EXPECT_TRUE(editor->Invert(known)->GetReport().isUpright);
    EXPECT_FALSE(editor->Rotate(known, {90, 1}, Kavari::WhiteColor)->GetReport().isUpright);
}

/// Programs that know no resolution write that of a screen, and some one that leaves letters nobody could read.
TEST_F(ImageDocuments, PicturesWithoutResolutionHaveThatOfTheirLetters) {
    const struct {
        int32_t told;
        float scale;
        int32_t least;
        int32_t most;
    } cases[] = {{0, 3, 600, 1200}, {300, 3, 300, 300}, {1200, 1, 200, 400}, {72, 1, 200, 400}, {0, 0.6F, 100, 200}};
    for (const auto& [told, scale, least, most] : cases) {
        Tests::CDrawnPage page({1300, 600});
        page.Write(Tests::Story, 60, 100);
        page.Scale(scale);
        pixSetResolution(page.Get(), told, told);
        const VObj::CUnicodeString path = folder / u"small.png";
        ASSERT_EQ(pixWrite(VObj::ToUtf8(path).c_str(), page.Get(), IFF_PNG), 0);
        const auto file = Tests::GetImageServices()->Open(path, nullptr);
        IDocumentCreationParams params;
        params.values.preprocessings.Add({}, {}, {{EPreprocessing::CorrectResolution}, {}});
        const auto creator = VObj::CreateObject<IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator");
        const int32_t resolution = creator->Create(file->GetPageImage(0), &params).front()->GetResolution();
        EXPECT_TRUE(resolution >= least && resolution <= most) << told << ": " << resolution;
    }
}

TEST_F(ImageDocuments, SharedBetweenThreads) {
    const CDocumentPtr document = Load(Store(*MakeDocument(Tests::MakeSample(Color, {500, 400}))));
    std::vector<std::jthread> threads;
    std::atomic<int32_t> differences = 0;
    const auto expected = Tests::MakeSample(Color, {500, 400})->ConvertTo(Gray);
    for (int32_t i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            for (int32_t round = 0; round < 20; ++round) {
                differences += Tests::MeasureDifference(*document->GetImage()->ConvertTo(Gray), *expected);
                document->GetImage(BlackAndWhite)->GetPixels();
            }
        });
    }
    threads.clear();
    EXPECT_EQ(differences, 0);
}

TEST_F(ImageDocuments, DamagedDocuments) {
    testing::internal::CaptureStderr();  // the libraries behind some formats write there
    for (const Image::EColorType type : {BlackAndWhite, Gray}) {
        const VObj::CBytes stored = Store(*MakeDocument(Tests::MakeSample(type, {40, 30})));
        Tests::ExpectSurvivesDamage(stored, [&](VObj::CArchive& archive) {
            const CDocumentPtr document = saver->Load(archive);
            document->GetImage()->GetPixels();
        });
    }
    testing::internal::GetCapturedStderr();
}

}  // namespace
}  // namespace ImageDocument
