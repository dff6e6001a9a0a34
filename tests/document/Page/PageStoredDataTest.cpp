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

}  // namespace
