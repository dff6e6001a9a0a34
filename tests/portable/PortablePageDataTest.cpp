#include "Portable/PortablePageData.h"

#include "Foundation/Serialization/BufferedObject.h"
#include "support/Damage.h"
#include "support/Expect.h"

#include <VObj/Files/MemoryFile.h>

namespace {

using namespace Kavari;
using VObj::CArchive;

CPortablePart MakePart(std::string_view text) {
    VObj::CMemoryFile file(VObj::CBytes(text.begin(), text.end()));
    auto part = VObj::Make<CBufferedObject>();
    part->AttachData(file, u"Part");
    return part;
}

bool IsEqual(const CPortablePart& a, const CPortablePart& b) {
    const auto first = VObj::As<CBufferedObject>(a);
    return first && first->IsEqual(*VObj::As<CBufferedObject>(b));
}

TEST(PortablePageData, StoredForm) {
    CPortableDocumentPage page;
    page.attributes = MakePart("record");
    page.documentAuxDataIndex = 7;
    page.sourceImageIndex = 8;
    CPortablePageSource source;
    source.auxDataId = CGuidBasedIdentifier::Create();
    source.image = MakePart("scan");
    VObj::CMemoryFile file;
    CArchive storing(file, CArchive::EDirection::Storing);
    StorePortablePageData(storing, page, source);
    storing.Close();
    const VObj::CBytes stored = file.Bytes();

    const auto load = [](VObj::CBytes bytes, CPortableDocumentPage& loadedPage, CPortablePageSource& loadedSource) {
        VObj::CMemoryFile loadedFile(std::move(bytes));
        CArchive archive(loadedFile, CArchive::EDirection::Loading);
        return LoadPortablePageData(archive, loadedPage, loadedSource);
    };
    for (uint8_t version = 1; version <= 5; ++version) {
        SCOPED_TRACE(int{version});
        VObj::CBytes bytes = stored;
        bytes[0] = version;
        CPortableDocumentPage loadedPage;
        CPortablePageSource loadedSource;
        const bool isKnown = version >= 2 && version <= 4;
        ASSERT_EQ(load(bytes, loadedPage, loadedSource), isKnown);
        EXPECT_EQ(IsEqual(loadedPage.attributes, page.attributes), isKnown);
        EXPECT_EQ(loadedPage.documentAuxDataIndex, isKnown ? 7 : -1);
        EXPECT_EQ(loadedPage.sourceImageIndex, -1);
        EXPECT_EQ(loadedSource.auxDataId == source.auxDataId, isKnown && version >= 3);
        EXPECT_EQ(IsEqual(loadedSource.image, source.image), version == 4);
    }

    CArchive wrong(file, CArchive::EDirection::Loading);
    EXPECT_INTERNAL_ERROR(StorePortablePageData(wrong, page, source));
    Tests::ExpectSurvivesDamage(stored, [](CArchive& archive) {
        CPortableDocumentPage damagedPage;
        CPortablePageSource damagedSource;
        LoadPortablePageData(archive, damagedPage, damagedSource);
    });
}

}  // namespace
