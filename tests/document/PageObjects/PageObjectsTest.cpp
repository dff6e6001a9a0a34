#include "Document/PageObjects/PageObjects.h"
#include "support/Bytes.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <Image/IImageServices.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

/// What analysis has seen on a page, and how it is kept.
namespace {

using namespace Kavari;
using ObjectType = TExtractedObjectType;

VObj::CPtr<const Image::IRegion> RegionOf(const VObj::CRect& rect) {
    const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    region->SetRect(rect);
    return region;
}

/// With the region and, where it has one, the raster.
template <class Object>
VObj::CPtr<Object> MakeObject() {
    const auto object = VObj::Make<Object>();
    object->region = RegionOf({1, 2, 3, 4});
    if constexpr (requires { object->raster; }) {
        const auto raster = VObj::Make<CRasterProperties>();
        raster->values = {1, 2, 3, 4};
        raster->shortValues = {5, -6};
        object->raster = raster;
    }
    return object;
}

/// An object of each kind.
void Fill(CExtractedObjects& objects) {
    objects.resolution = 300;
    objects.pageRect = {0, 0, 100, 200};
    objects.kinds = VObj::NamedValues<ObjectType>();
    objects.horzBlackSeparators->Add(MakeObject<CBlackSeparator>());
    objects.vertBlackSeparators->Add(MakeObject<CBlackSeparator>());
    const auto dotted = MakeObject<CDottedSeparator>();
    dotted->vertical = true;
    dotted->dots->Add(MakeObject<CRasterComponent>());
    objects.horzDottedSeparators->Add(nullptr);
    objects.vertDottedSeparators->Add(dotted);
    objects.horzWhiteSeparators->Add(MakeObject<CWhiteSeparator>());
    const auto white = MakeObject<CWhiteSeparator>();
    white->vertical = white->secondary = true;
    objects.vertWhiteSeparators->Add(white);
    objects.invertedZones->Add(MakeObject<CInvertedZone>());
    objects.rasterComponents->Add(MakeObject<CRasterComponent>());
    objects.horzWordFragments->Add(MakeObject<CWordFragment>());
    const auto fragment = MakeObject<CWordFragment>();
    fragment->attributes.Add(static_cast<TWordFragmentAttribute>(9));
    objects.vertWordFragments->Add(fragment);
    objects.checkmarks->Add(MakeObject<CCheckmark>());
    objects.anchors->Add(MakeObject<CAnchor>());
    objects.faces->Add(MakeObject<CFace>());
}

VObj::CPtr<const Image::IImageInfo> MakeInfo() {
    return VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")->MakeInfo({100, 200}, 300, 300);
}

TEST(PageObjectsTest, HasNoneUntilAllAreThere) {
    CPageObjects page;
    EXPECT_FALSE(page.HasObjects());
    EXPECT_INTERNAL_ERROR(page.GetExtractedObjects());
    EXPECT_INTERNAL_ERROR(page.GetImageInfo());
    CExtractedObjects& objects = page.StartFilling();
    EXPECT_EQ(objects.GetResolution(), -1);
    objects.kinds = {ObjectType::RoundCheckmarks};
    EXPECT_EQ(objects.GetCheckmarks().GetCount(), 0);
    EXPECT_INTERNAL_ERROR(objects.GetFaces());
    page.Complete(MakeInfo());
    EXPECT_TRUE(page.HasObjects());
    EXPECT_EQ(page.GetImageInfo()->GetSize(), VObj::CSize({100, 200}));

    page.StartFilling();
    EXPECT_FALSE(page.HasObjects());
}

TEST(PageObjectsTest, AreKeptWithTheirPage) {
    const Tests::CTestFolder folder;
    const auto document = Tests::CreateDocument(folder.Path());
    const auto page = Tests::AddPage(*document);
    Tests::LockPages({page});
    EXPECT_FALSE(page->GetPageObjects()->HasObjects());
    const auto objects = VObj::Make<CPageObjects>();
    Fill(objects->StartFilling());
    objects->Complete(MakeInfo());
    page->SetItem(TDocumentPageDataType::PageObjects, objects.Get());
    Tests::UnlockPages({page});

    Tests::LockPages({page});
    const auto loaded = page->GetPageObjects();
    ASSERT_TRUE(loaded->HasObjects());
    EXPECT_TRUE(VObj::IsEqualBySerialization(*loaded, *objects));
    const IExtractedObjects& found = *loaded->GetExtractedObjects();
    EXPECT_EQ(found.GetHorzDottedSeparators().GetAt(0), nullptr);
    const IDottedSeparator& dotted = *found.GetVertDottedSeparators().GetAt(0);
    EXPECT_TRUE(dotted.IsVertical());
    EXPECT_EQ(dotted.GetSegments().GetAt(0)->GetRaster()->GetShortValueB(), -6);
    EXPECT_EQ(found.GetHorzWhiteSeparators().GetCount(), 1);
    ASSERT_EQ(found.GetVertWhiteSeparators().GetCount(), 1);
    EXPECT_TRUE(found.GetVertWhiteSeparators().GetAt(0)->IsSecondary());
    EXPECT_EQ(found.GetFaces().GetAt(0)->GetRegion()->GetBoundingRect(), VObj::CRect({1, 2, 3, 4}));
    EXPECT_EQ(found.GetAnchors().GetAt(0)->GetData(), -1024);
    EXPECT_EQ(found.GetCheckmarks().GetAt(0)->GetKind(), 2);
    Tests::UnlockPages({page});
}

/// Extracted objects without any, up to the list with the given content.
VObj::CBytes RecordOf(uint8_t version, std::string_view kinds, int listCount, std::string_view lastList = "") {
    VObj::CBytes bytes = Tests::Bytes("00 2C010000 00000000 00000000 64000000 C8000000 00 04 " + std::string(kinds));
    bytes.front() = version;
    const auto add = [&](const VObj::CBytes& list) { bytes.insert(bytes.end(), list.begin(), list.end()); };
    for (int i = 0; i < listCount; ++i) {
        add(Tests::Bytes("00 00000000"));
    }
    add(Tests::Bytes(lastList));
    return bytes;
}

TEST(PageObjectsTest, ReadsOlderRecords) {
    CExtractedObjects objects;
    Fill(objects);
    // Checkmarks of any shape, and a kind that there never was.
    VObj::LoadStoredBytes(objects, RecordOf(0, "01120000", 12), u"old");
    EXPECT_EQ(objects.GetExtractedKinds(),
              CExtractedObjectTypes({ObjectType::HorzBlackSeparators, ObjectType::RoundCheckmarks, ObjectType::SquareCheckmarks}));
    EXPECT_EQ(objects.GetResolution(), 300);
    EXPECT_EQ(objects.GetPageRect(), VObj::CRect({0, 0, 100, 200}));
    EXPECT_EQ(objects.GetHorzBlackSeparators().GetCount(), 0);
    EXPECT_EQ(objects.faces->GetCount(), 0);

    // The horizontal white separators twice.
    const std::string whites = "00 01000000 15 'Kavari.WhiteSeparator' 00 00 00 01";
    VObj::LoadStoredBytes(objects,
                          RecordOf(1, "0C000000", 4,
                                   whites + whites +
                                       "00 00000000 00 00000000 00 00000000"
                                       "00 00000000 00 00000000 00 00000000"),
                          u"old");
    ASSERT_EQ(objects.GetHorzWhiteSeparators().GetCount(), 1);
    EXPECT_EQ(objects.GetHorzWhiteSeparators().GetAt(0)->GetRegion(), nullptr);
    EXPECT_EQ(objects.GetVertWhiteSeparators().GetCount(), 0);
}

TEST(PageObjectsTest, RefusesDamagedRecords) {
    const VObj::CBytes records[] = {
        RecordOf(2, "01000000", 0, "00 FFFFFFFF"),
        RecordOf(2, "01000000", 0, "00 FFFFFF7F"),
        // An object of another kind.
        RecordOf(2, "01000000", 0, "00 01000000 0B 'Kavari.Face' 00 00"),
        // Neither there nor absent.
        RecordOf(2, "01000000", 0, "00 01000000 15 'Kavari.BlackSeparator' 00 00 00 02"),
    };
    for (const VObj::CBytes& record : records) {
        CExtractedObjects objects;
        EXPECT_RAISES(VObj::LoadStoredBytes(objects, record, u"page"), VObj::ERR_BAD_ARCHIVE);
    }
    CPageObjects page;
    EXPECT_RAISES(VObj::LoadStoredBytes(page, Tests::Bytes("02 01 00 00"), u"page"), VObj::ERR_BAD_ARCHIVE);
    EXPECT_FALSE(page.HasObjects());
}

}  // namespace
