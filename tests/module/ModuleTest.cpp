#include "module/Journal.h"
#include "support/Expect.h"
#include "support/Output.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/Module.h>
#include <VObj/Modules/ModuleMain.h>
#include <VObj/Modules/Resources.h>

#include <dlfcn.h>

#include <barrier>
#include <cstdlib>

namespace Tests {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class CJournal final : public IJournal {
public:
    void Write(const VObj::CUnicodeString& entry) override {
        if (std::exchange(refusesNext, false)) {
            VObj::GenerateInternalError();
        }
        VObj::Trace(entry);
        entries.push_back(VObj::ToUtf8(entry));
    }

    std::vector<VObj::CString> entries;
    bool refusesNext = false;
};

constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<CJournal>(u"Test.Journal"),
};
VOBJ_MODULE_CLASSES(classes);

bool IsInMemory(const char* file) {
    const VObj::CString path = VObj::ToUtf8(VObj::FileSystem::GetBinariesDir()) + "/" + file;
    void* const library = dlopen(path.c_str(), RTLD_NOW | RTLD_NOLOAD);
    return library != nullptr && dlclose(library) == 0;
}

class Module : public testing::Test {
protected:
    ~Module() override { VObj::TSingleton<CJournal>::ReleaseInstance(); }

    const VObj::CPtr<CJournal> journal = VObj::CreateObject<CJournal>(u"Test.Journal");
};

TEST_F(Module, TheLibraryLoadsAndLeavesAgainAndAgain) {
    const auto namesBefore = VObj::GetRegisteredClassesNames();
    for (int i = 0; i < 3; ++i) {
        VObj::LoadModule(u"Kavari.Document.so");
        VObj::LoadModule(u"Kavari.Document.so");
        VObj::UnloadModule(u"Kavari.Document.so");
        EXPECT_TRUE(VObj::DoCreateObject(u"Kavari.BufferedObject"));
        VObj::UnloadModule(u"Kavari.Document.so");
        EXPECT_EQ(VObj::GetRegisteredClassesNames(), namesBefore);
        EXPECT_FALSE(IsInMemory("Kavari.Document.so"));
        EXPECT_FALSE(IsInMemory("libKavariEngine.so"));
    }
    const VObj::CUnicodeString resources = VObj::FileSystem::GetResourcesDir();
    EXPECT_THAT(VObj::GetResourcePrefixes(), ElementsAre(resources + u"/TechResources", resources + u"/MorphoRes"));
    EXPECT_INTERNAL_ERROR(VObj::UnloadModule(u"Kavari.Document.so"));
    EXPECT_INTERNAL_ERROR(VObj::DoCreateObject(u"Kavari.BufferedObject"));
}

TEST_F(Module, AFailedStartupLeavesNothing) {
    const struct {
        const char16_t* file;
        const char* reason;
    } modules[] = {
        {u"Outdated.so", "Internal error"}, {u"Clashing.so", "Internal error"}, {u"Failing.so", "its settings"},
        {u"Missing.so", "cannot open"},     {u"NoModule.so", "no module"},
    };
    const auto namesBefore = VObj::GetRegisteredClassesNames();
    for (const auto& [file, reason] : modules) {
        const VObj::CString name = VObj::ToUtf8(file);
        SCOPED_TRACE(name);
        try {
            VObj::LoadModule(file);
            ADD_FAILURE() << "loaded";
        } catch (const VObj::CCheckException& exception) {
            EXPECT_TRUE(exception.Is(VObj::ERR_MODULE_NOT_LOADED));
            EXPECT_THAT(exception.what(), HasSubstr(reason));
        }
        EXPECT_FALSE(IsInMemory(name.c_str()));
        EXPECT_EQ(VObj::GetRegisteredClassesNames(), namesBefore);
    }
    EXPECT_THAT(journal->entries, ElementsAre("+Failing.Class", "-Failing.Class"));
}

TEST_F(Module, ASingletonIsMadeOnceAndWhenItFailedAgain) {
    VObj::LoadModule(u"Ordered.so");
    EXPECT_FALSE(VObj::IsStorableClassName(u"Ordered.Beta"));
    journal->refusesNext = true;
    EXPECT_INTERNAL_ERROR(VObj::DoCreateObject(u"Ordered.Beta"));

    constexpr int count = 4;
    std::barrier start(count);
    VObj::CPtr<VObj::IObject> seen[count];
    {
        std::vector<std::jthread> threads;
        for (auto& object : seen) {
            threads.emplace_back([&] {
                start.arrive_and_wait();
                object = VObj::DoCreateObject(u"Ordered.Beta");
            });
        }
    }
    EXPECT_THAT(seen, testing::Each(seen[0]));

    std::ranges::fill(seen, nullptr);
    VObj::ReleaseModules();
    VObj::ReleaseModules();
    VObj::DoCreateObject(u"Ordered.Beta");
    VObj::UnloadModule(u"Ordered.so");
    EXPECT_THAT(journal->entries, ElementsAre("+Ordered.Beta", "-Ordered.Beta", "+Ordered.Beta", "-Ordered.Beta"));
}

TEST_F(Module, SingletonsGoInTheReverseOrderOfTheFolders) {
    VObj::LoadModule(u"Ordered.so");
    for (const auto* name : {u"Ordered.Alpha2", u"Ordered.Gamma", u"Ordered.Beta", u"Ordered.Alpha1"}) {
        VObj::DoCreateObject(name);
    }
    journal->entries.clear();
    VObj::UnloadModule(u"Ordered.so");
    // Beta goes when modules are asked to release, which comes first.
    EXPECT_THAT(journal->entries, ElementsAre("-Ordered.Beta", "-Ordered.Gamma", "-Ordered.Alpha2", "-Ordered.Alpha1"));
}

TEST_F(Module, AHostMayJustEnd) {
    const auto hostMain = [] {
        VObj::LoadModule(u"Kavari.Document.so");
        VObj::LoadModule(u"Ordered.so");
        VObj::DoCreateObject(u"Ordered.Alpha1");
        VObj::DoCreateObject(u"Ordered.Beta");
        return 0;
    };
    EXPECT_EXIT(std::exit(hostMain()), testing::ExitedWithCode(0), "-Ordered.Beta\n.*-Ordered.Alpha1\n");
}

TEST(ModuleFile, ExportsItsMarkAndRegistersNoDestructors) {
    const VObj::CString listSymbols = "nm -D --format=just-symbols Kavari.Document.so ";
    EXPECT_EQ(OutputOf(listSymbols + "--defined-only"), "__VeskObjUsed\n");
    const VObj::CString imported = OutputOf(listSymbols + "--undefined-only");
    EXPECT_THAT(imported, HasSubstr("VObj"));
    EXPECT_THAT(imported, testing::Not(HasSubstr("__cxa_atexit")));
    EXPECT_THAT(imported, testing::Not(HasSubstr("__cxa_thread_atexit")));
}

}  // namespace

}  // namespace Tests

VOBJ_MODULE();
