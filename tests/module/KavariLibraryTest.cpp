#include "support/Expect.h"
#include "support/UserFolders.h"

#include <Kavari/IDebugOptions.h>
#include <Kavari/IMorphologyHolder.h>

#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/Module.h>

namespace Tests {
namespace {

/// A host that starts the library's services early.
class LibraryHost : public testing::Test {
protected:
    LibraryHost() { VObj::LoadModule(u"Kavari.Document.so"); }
    ~LibraryHost() override { VObj::UnloadModule(u"Kavari.Document.so"); }

    const CUserFolders folders;
};

TEST_F(LibraryHost, StartsTheServicesAndStopsThem) {
    for (int i = 0; i < 2; ++i) {
        const auto holder = VObj::CreateObject<Kavari::IMorphologyHolder>(u"Kavari.MorphologyHolder");
        EXPECT_INTERNAL_ERROR(holder->GetMorphologyEngine());
        VObj::DoCreateObject(u"Kavari.KavariLibrary");
        EXPECT_EQ(holder->GetUserDictionariesFolder(), folders.folder / u"data/Kavari/UserDictionaries");
        VObj::ReleaseModules();
    }
    VObj::DoCreateObject(u"Kavari.KavariLibrary");
}

TEST_F(LibraryHost, MayEndWhileTheServicesRun) {
    const auto start = [] {
        VObj::DoCreateObject(u"Kavari.KavariLibrary");
        return VObj::CreateObject<Kavari::IDebugOptions>(u"Kavari.DebugOptionsClass");
    };
    const auto hostMain = [&start] {
        start()->SetTechFontSize(12);
        return 0;
    };
    EXPECT_EXIT(std::exit(hostMain()), testing::ExitedWithCode(0), "^$");
    EXPECT_EQ(start()->GetTechFontSize(), 12);
}

}  // namespace
}  // namespace Tests
