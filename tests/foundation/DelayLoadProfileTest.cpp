#include "Foundation/DelayLoadProfile.h"
#include "support/Expect.h"
#include "support/Warnings.h"

#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/Module.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using VObj::DelayLoad::CModuleInfo;
using VObj::DelayLoad::CProfile;

VObj::CBytes Store(CProfile profile) {
    VObj::CMemoryFile file;
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    archive.Serialize(profile);
    archive.Close();
    return file.Detach();
}

CProfile Load(VObj::CBytes bytes) {
    VObj::CMemoryFile file(std::move(bytes), u"host.dlp");
    return VObj::CArchive(file, VObj::CArchive::EDirection::Loading).Load<CProfile>();
}

TEST(DelayLoadProfile, KeepsItsFormat) {
    const VObj::CBytes stored{'D', 'L', 'P', 'F', 1, 7,   0, 0, 0, 1, 0, 0, 0,        // value, module count
                              0,   1,   'm', 0,   9, 0,   0, 0,                       // name, flags
                              1,   0,   0,   0,   1, 'a', 0, 1, 0, 0, 0, 1, 'b', 0};  // the two lists
    const CProfile profile = Load(stored);
    EXPECT_EQ(profile.value, 7);
    ASSERT_EQ(profile.modules.size(), 1u);
    EXPECT_EQ(profile.modules[0].name, u"m");
    EXPECT_EQ(profile.modules[0].objectNames, VObj::CArray<VObj::CUnicodeString>{u"a"});
    EXPECT_EQ(Store(profile), stored);

    const CProfile oldest = Load({'D', 'L', 'P', 'F', 0, 0, 0, 0, 0});
    EXPECT_EQ(oldest.value, 0);
    EXPECT_EQ(Store(oldest), (VObj::CBytes{'D', 'L', 'P', 'F', 1, 0, 0, 0, 0, 0, 0, 0, 0}));

    EXPECT_RAISES(Load({'D', 'L', 'P', 'f', 0, 0, 0, 0, 0}), VObj::ERR_BAD_ARCHIVE);
    EXPECT_RAISES(Load({'D', 'L', 'P', 'F', 0, 255, 255, 255, 255}), VObj::ERR_BAD_ARCHIVE);
}

bool IsLoaded(VObj::CUnicodeStringView name) {
    const auto names = VObj::GetRegisteredClassesNames();
    return std::ranges::find(names, name) != names.end();
}

TEST(DelayLoadProfile, LoadsModulesNowOrWhenTheyAreNeeded) {
    const CProfile profile{
        .modules = {
            {.name = u"Ordered.so", .objectNames = {u"Ordered.Gamma"}},
            {.name = u"Failing.so", .flags = CModuleInfo::Preload},
            {.name = u"Missing.so", .flags = CModuleInfo::Optional, .objectNames = {u"Missing.Class"}},
            {.name = u"Outdated.so",
             .flags = CModuleInfo::Preload | CModuleInfo::Disabled,
             .objectNames = {u"Outdated.Class"}},
        }};
    const Tests::CWarnings warnings;

    Kavari::ApplyDelayLoadProfile(profile, false);
    EXPECT_THAT(warnings.texts, ElementsAre(HasSubstr("Failing.so")));
    EXPECT_FALSE(VObj::IsRegisteredClassName(u"Missing.Class"));
    EXPECT_FALSE(VObj::IsRegisteredClassName(u"Outdated.Class"));
    EXPECT_TRUE(VObj::IsRegisteredClassName(u"Ordered.Gamma"));
    EXPECT_FALSE(IsLoaded(u"Ordered.Gamma"));
    EXPECT_NE(VObj::GetRegisteredCreateFunction(u"Ordered.Gamma"), nullptr);
    EXPECT_TRUE(IsLoaded(u"Ordered.Gamma"));
    VObj::UnloadModule(u"Ordered.so");
    EXPECT_FALSE(IsLoaded(u"Ordered.Gamma"));

    Kavari::ApplyDelayLoadProfile(profile, true);
    EXPECT_EQ(warnings.texts.size(), 2u);
    EXPECT_TRUE(IsLoaded(u"Ordered.Gamma"));
    VObj::UnloadModule(u"Ordered.so");
}

}  // namespace
