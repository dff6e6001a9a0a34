#include "Document/Batch/FolderRights.h"
#include "support/Files.h"

#include <sys/stat.h>

#include <filesystem>

namespace Kavari {
namespace {

using std::filesystem::perms;

perms RightsOf(const VObj::CUnicodeString& path) {
    return std::filesystem::status(VObj::ToUtf8(path)).permissions();
}

TEST(FolderRights, FolderDecidesWhoeverMakesTheFile) {
    const mode_t mask = umask(0077);
    const Tests::CTestFolder folder;
    std::filesystem::permissions(VObj::ToUtf8(folder.Path()), static_cast<perms>(0770));
    Tests::WriteText(folder / u"page", "");
    VObj::FileSystem::MakeDir(folder / u"data");
    umask(mask);
    ASSERT_EQ(RightsOf(folder / u"page"), static_cast<perms>(0600));

    TakeRightsOfFolder(folder / u"page");
    TakeRightsOfFolder(folder / u"data");
    EXPECT_EQ(RightsOf(folder / u"page"), static_cast<perms>(0660));
    EXPECT_EQ(RightsOf(folder / u"data"), static_cast<perms>(0770));
}

}  // namespace
}  // namespace Kavari
