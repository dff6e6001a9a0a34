#include "Document/Image/PageProcessingData.h"
#include "Document/Image/PreparedImageInfo.h"
#include "Document/Image/SafeImageDocumentCreationParams.h"
#include "Document/Page/BatchPage.h"
#include "Document/Records/ImageModifications.h"
#include "support/Bytes.h"
#include "support/Expect.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>

namespace {

using namespace Kavari;
using Tests::MakePicture;
using Type = TDocumentPageDataType;

VObj::CBytes Store(CPreparedImageInfo& image) {
    VObj::CMemoryFile file;
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    archive.Serialize(image);
    archive.Close();
    return file.Detach();
}

TEST(CPreparedImages, AreStoredAsTasksExchangeThem) {
    CPreparedImageInfo image;
    const VObj::CBytes empty = Store(image);
    EXPECT_EQ(VObj::CBytes(empty.begin(), empty.begin() + 4), Tests::Bytes("00 01 00 01"));
    EXPECT_EQ(VObj::CBytes(empty.end() - 13, empty.end()), Tests::Bytes("00 01 00 01 00 01 01 00 00 00000000"));
    image.facts.content = CImageContent{TImageContentType::Document, TImageContentForm::Scan};
    const VObj::CBytes scan = Store(image);
    EXPECT_EQ(VObj::CBytes(scan.end() - 14, scan.end()), Tests::Bytes("00 00 00 02 03 00 01 01 00 00 00000000"));

    image.imageDocument = MakePicture();
    image.preview.image = MakePicture({7, 4})->GetImageDocument()->GetImage();
    image.textLayerType = 4;
    auto loaded = Tests::LoadFrom<CPreparedImageInfo>(Store(image));
    EXPECT_EQ(Store(loaded), Store(image));
    EXPECT_EQ(loaded.imageDocument->GetImageDocument()->GetSize(), (VObj::CSize{70, 40}));
}

class CPreparedFromPage : public testing::Test {
protected:
    Tests::CTestFolder folder;
    VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    VObj::CPtr<CBatchPage> page = Tests::AddPicturePage(*document, nullptr, MakePicture());

    CPreparedFromPage() {
        Tests::LockPages({page});
        page->Edit([](CBatchPageAttributes& record) { record.picture.auxData = {CGuidBasedIdentifier::Create(), 2}; });
    }
    ~CPreparedFromPage() override {
        Tests::UnlockPages({page});
        document->Close();
    }
};

TEST_F(CPreparedFromPage, AnEditOfTheGeometryLosesThePlaceInThePdfFile) {
    struct CCase {
        int32_t textLayerType;
        CImageModificationRecorder record;
        bool keepsAuxData;
    };
    const CCase cases[] = {
        {4, [](auto& history) { history.Add(CCropParameters(), true); }, false},
        {4, [](auto& history) { history.Add(TImageModificationKind::Invert, true, true); }, true},
        {0, {}, false},
    };
    for (const auto& [textLayerType, record, keepsAuxData] : cases) {
        const auto data = VObj::Make<CPageBasedProcessingData>(*page);
        CPreparedImageInfo image;
        image.InitFromPreprocessing(*data, MakePicture({20, 10}), {}, textLayerType, record);
        EXPECT_EQ(image.facts.auxData.IsEmpty(), !keepsAuxData);
        EXPECT_EQ(image.facts.format->size, (VObj::CSize{20, 10}));
        EXPECT_FALSE(image.facts.content);
    }
    CPreparedImageInfo prepared;
    prepared.InitFromPreprocessing(*VObj::Make<CPageBasedProcessingData>(*page), MakePicture(), {}, 0,
                                   [](auto& history) { history.Add(TImageModificationKind::Preprocess, true, true); });
    EXPECT_TRUE(prepared.facts.content);
}

TEST_F(CPreparedFromPage, ProcessingDataAreCopiesThatFollowThePicture) {
    Tests::AddBlock(*page, 1);
    const auto data = VObj::Make<CPageBasedProcessingData>(*page);
    const auto layout = data->GetItem<ILayout>(Type::Layout);
    EXPECT_EQ(layout, data->GetItem<ILayout>(Type::Layout));
    layout->GetRootContainer().DeleteAll();
    EXPECT_EQ(page->GetLayout()->GetRootContainer().GetCount(), 1);
    EXPECT_FALSE(data->GetItem<VObj::IObject>(Type::PageObjects));
    EXPECT_EQ(GetImageKey(*data), -1);

    CPreparedImageInfo image;
    image.InitFromPage(*data, {});
    data->SetProcessingValue(5);
    const auto same = CreateDataBasedProcessingDataCopy(*data, image);
    EXPECT_EQ(same->GetItem<ILayout>(Type::Layout), layout);
    EXPECT_EQ(same->GetProcessingValue(), 5);
    EXPECT_EQ(same->GetImageLoadData().GetImageDocument(document->GetOptions()), image.imageDocument);

    image.InitFromPage(*data, [](auto& history) { history.Add(CRotateParameters{90}, true); });
    const auto rotated = CreateDataBasedProcessingDataCopy(*data, image);
    EXPECT_FALSE(rotated->GetItem<ILayout>(Type::Layout) || rotated->HasSignificantBlocks());
    EXPECT_EQ(GetImageKey(*rotated), 0);
}

TEST_F(CPreparedFromPage, AnotherProcessFindsThePictureByTheStoredForm) {
    CImageLoadData data(*page, true);
    page->Save();
    VObj::CMemoryFile file;
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    archive.Serialize(data);
    archive.Close();
    auto loaded = Tests::LoadFrom<CImageLoadData>(file.Detach());
    const auto image = loaded.GetImageDocument(document->GetOptions());
    EXPECT_EQ(image->GetImageDocument()->GetSize(), (VObj::CSize{70, 40}));
    EXPECT_EQ(loaded.GetImageDocument(document->GetOptions()), image);
    EXPECT_TRUE(loaded.HasImageWithoutSource());
    EXPECT_FALSE(loaded.CanUseSourceFileDirectly());

    EXPECT_TRUE(ShouldWriteImageToDisk({2481, 3508}));
    EXPECT_FALSE(ShouldWriteImageToDisk({2480, 3508}) || ShouldWriteImageToDisk({2481, 3507}));
}

TEST_F(CPreparedFromPage, PictureIsMadeAnewOnlyWithoutForbiddenSteps) {
    const VObj::CPtr<IDocumentOptions> options(&document->GetOptions());
    const auto creator =
        VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator");
    using EStep = ImageDocument::EPreprocessing;
    ImageDocument::IDocumentCreationParams inverted;
    inverted.values.preprocessings.Add({}, {}, {.enabled = {EStep::Invert}, .disabled = {}});
    const auto picture = creator->Create(Tests::MakeSample(Image::EColorType::Gray), &inverted).front();
    const auto findParams = [&](VObj::CEnumSet<TImagePreprocessOperations> forbidden) {
        options->GetExportOptions()->GetPdfOptions()->SetForbiddenPreprocessings(forbidden);
        return CreateSafeImageDocumentCreationParams(options, *picture, {}, ETextLayerType::None,
                                                     TRotationType::Unknown);
    };
    using enum TImagePreprocessOperations;
    EXPECT_FALSE(findParams({CorrectResolution, CorrectSkew}));
    const auto params = findParams({CorrectResolution, Invert});
    ASSERT_TRUE(params);
    const auto* const steps =
        params->values.preprocessings.Find(ImageDocument::EContentForm::Photo, ImageDocument::EContentType::Receipt);
    EXPECT_TRUE(steps->disabled.Has(EStep::Invert) && !steps->enabled.Has(EStep::Invert));
}

}  // namespace
