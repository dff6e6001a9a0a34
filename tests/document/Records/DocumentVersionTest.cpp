#include "Document/Records/DocumentVersion.h"
#include "Foundation/Messages.h"
#include "support/Damage.h"
#include "support/Expect.h"

namespace Kavari {
namespace {

using VObj::CArchive;

int32_t Load(const VObj::CBytes& bytes) {
    VObj::CMemoryFile file(bytes, u"header.bin");
    CArchive archive(file, CArchive::EDirection::Loading);
    const int32_t version = SerializeDocumentVersion(archive);
    EXPECT_EQ(archive.Remaining(), 0);
    return version;
}

TEST(DocumentVersion, IsWrittenWithTheVersionsOfAllComponents) {
    const VObj::CBytes current{96, 20, 20, 54, 0, 1, 1, 0, 3, 0, 1, 2, 1, 0, 3, 8, 0, 3, 7, 25, 21, 3};
    VObj::CMemoryFile file;
    CArchive archive(file, CArchive::EDirection::Storing);
    EXPECT_EQ(SerializeDocumentVersion(archive), 96);
    archive.Close();
    EXPECT_EQ(file.Bytes(), current);
    EXPECT_EQ(Load(current), 96);
    Tests::ExpectSurvivesDamage(current, [](CArchive& damaged) { SerializeDocumentVersion(damaged); });
}

TEST(DocumentVersion, ReadsWhatOlderBuildsWrote) {
    EXPECT_EQ(Load({92}), 92);
    EXPECT_EQ(Load({93, 2, 20, 53}), 93);
    EXPECT_EQ(Load({3}), 3);
}

TEST(DocumentVersion, RefusesOtherBuildsByName) {
    EXPECT_RAISES(Load({97}), VObj::ERR_BAD_ARCHIVE_VERSION);
    EXPECT_RAISES(Load({96, 2, 20, 55}), VObj::ERR_BAD_ARCHIVE_VERSION);
    EXPECT_RAISES(Load({96, 21}), VObj::ERR_BAD_ARCHIVE_VERSION);
    EXPECT_RAISES(Load({2}), ERR_KV_BATCH_NOT_SUPPORTED);
    EXPECT_RAISES(Load({255, 0xFF, 0xFF, 0xFF, 0xFF}), ERR_KV_BATCH_DAMAGED);
}

}  // namespace
}  // namespace Kavari
