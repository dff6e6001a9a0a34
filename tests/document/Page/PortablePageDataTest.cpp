#include "Document/Page/PortablePageData.h"

#include "Document/Storage/BatchPageStorageAuxData.h"
#include "Document/Storage/DocumentPageStoredData.h"
#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace {

using namespace Kavari;
using Tests::Bytes;
using VObj::CArchive;

VObj::CPtr<CBufferedObject> MakePart(std::string_view text) {
    VObj::CMemoryFile file(VObj::CBytes(text.begin(), text.end()));
    auto part = VObj::Make<CBufferedObject>();
    part->AttachData(file, u"Part");
    return part;
}

TEST(DocumentPageStoredData, StoredForm) {
    CDocumentPageStoredData data;
    EXPECT_EQ(Tests::Stored(data), Bytes("02 00 01 00"));

    const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    region->SetRect({0, 0, 10, 20});
    data.SetObject(region.Get());
    region->SetRect({0, 0, 1, 1});
    CDocumentPageStoredData loaded;
    VObj::LoadStoredBytes(loaded, VObj::StoredBytes(data), u"copy");
    EXPECT_EQ(loaded.GetObject()->GetBoundingRect(), VObj::CRect(0, 0, 10, 20));
    EXPECT_FALSE(loaded.GetSet());

    VObj::LoadStoredBytes(loaded, Bytes("01 00 00 00 04 05000000"), u"older");
    EXPECT_FALSE(loaded.GetObject());
    EXPECT_EQ(loaded.GetSet()->GetWords()[0], 5u);
    Tests::ExpectSurvivesDamage(data);
}

TEST(BatchPageStorageAuxData, KeepsEitherPart) {
    CBatchPageStorageAuxData data;
    data.SetPageAuxData(MakePart("page"));
    CBatchPageStorageAuxData loaded;
    loaded.SetAuxData(MakePart("old"), MakePart("old"));
    VObj::LoadStoredBytes(loaded, VObj::StoredBytes(data), u"copy");
    EXPECT_FALSE(loaded.GetDocumentAuxData());
    EXPECT_TRUE(loaded.GetPageAuxData()->IsEqual(*data.GetPageAuxData()));
    Tests::ExpectSurvivesDamage(data);
}

TEST(PortablePageData, StoredForm) {
    CPortablePageParts page;
    page.attributes = MakePart("record");
    page.auxDataIndex = 7;
    page.sourceImageIndex = 8;
    CPortablePageSource source;
    source.auxDataId = CGuidBasedIdentifier::Create();
    source.image = MakePart("scan");
    VObj::CMemoryFile file;
    CArchive storing(file, CArchive::EDirection::Storing);
    StorePortablePageData(storing, page, source);
    storing.Close();
    const VObj::CBytes stored = file.Bytes();

    const auto load = [](VObj::CBytes bytes, CPortablePageParts& loadedPage, CPortablePageSource& loadedSource) {
        VObj::CMemoryFile loadedFile(std::move(bytes));
        CArchive archive(loadedFile, CArchive::EDirection::Loading);
        return LoadPortablePageData(archive, loadedPage, loadedSource);
    };
    for (uint8_t version = 1; version <= 5; ++version) {
        SCOPED_TRACE(int{version});
        VObj::CBytes bytes = stored;
        bytes[0] = version;
        CPortablePageParts loadedPage;
        CPortablePageSource loadedSource;
        const bool isKnown = version >= 2 && version <= 4;
        ASSERT_EQ(load(bytes, loadedPage, loadedSource), isKnown);
        EXPECT_EQ(loadedPage.attributes && loadedPage.attributes->IsEqual(*page.attributes), isKnown);
        EXPECT_EQ(loadedPage.auxDataIndex, isKnown ? 7 : -1);
        EXPECT_EQ(loadedPage.sourceImageIndex, -1);
        EXPECT_EQ(loadedSource.auxDataId == source.auxDataId, isKnown && version >= 3);
        EXPECT_EQ(loadedSource.image && loadedSource.image->IsEqual(*source.image), version == 4);
    }

    CArchive wrong(file, CArchive::EDirection::Loading);
    EXPECT_INTERNAL_ERROR(StorePortablePageData(wrong, page, source));
    Tests::ExpectSurvivesDamage(stored, [](CArchive& archive) {
        CPortablePageParts damagedPage;
        CPortablePageSource damagedSource;
        LoadPortablePageData(archive, damagedPage, damagedSource);
    });
}

}  // namespace
