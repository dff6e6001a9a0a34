#include "Library/KavariActualInitParams.h"

#include "Library/DefaultOptions.h"
#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/RegisteredClass.h"
#include "support/StoredNumber.h"

#include <Kavari/ITextDocumentOptions.h>
#include <Kw/TaskProcessorHost.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/FileSystem.h>

#include <thread>

namespace Kavari {
namespace {

using testing::ElementsAre;
using Tests::CRegisteredClass;
using VObj::Creatable;

/// Gives its own class's name as a folder, which shows who was asked.
template <int Number, int Order>
class TNamedParams final : public IKavariInitParams {
public:
    int32_t GetOrder() override { return Order; }
    VObj::COptional<VObj::CUnicodeString> GetMorphologyCacheFolder() override {
        return VObj::GetObjectClassName(*this);
    }
};

VObj::CUnicodeString AskedFolder() {
    return *VObj::Make<CKavariActualInitParams>()->GetMorphologyCacheFolder();
}

TEST(KavariActualInitParams, AskOneHostClass) {
    const CRegisteredClass first(Creatable<TNamedParams<1, 100>>(u"Kavari.KavariInitParamsB"));
    const CRegisteredClass other(Creatable<TNamedParams<2, -1>>(u"kavari.kavariinitparams"));
    EXPECT_EQ(AskedFolder(), u"Kavari.KavariInitParamsB");
    const CRegisteredClass sortedBefore(Creatable<TNamedParams<3, 100>>(u"Kavari.KavariInitParams"));
    EXPECT_EQ(AskedFolder(), u"Kavari.KavariInitParams");
    const CRegisteredClass smallerOrder(Creatable<TNamedParams<4, 50>>(u"Kavari.KavariInitParamsC"));
    EXPECT_EQ(AskedFolder(), u"Kavari.KavariInitParamsC");

    const CRegisteredClass wrong(Creatable<Tests::CUnstorable>(u"Kavari.KavariInitParamsWrong"));
    EXPECT_INTERNAL_ERROR(AskedFolder());
}

TEST(KavariActualInitParams, HaveBuiltInValuesWhereTheHostGivesNone) {
    const auto params = VObj::Make<CKavariActualInitParams>();
    {
        const CRegisteredClass host(Creatable<TNamedParams<1, 0>>(u"Kavari.KavariInitParams"));
        EXPECT_EQ(params->GetMorphologyCacheFolder(), u"Kavari.KavariInitParams");
        EXPECT_EQ(params->GetExtraFontsFolder(), u"");
    }
    EXPECT_EQ(params->GetMorphologyCacheFolder(), u"Kavari.KavariInitParams");
    using enum VObj::FileSystem::EApplicationData;
    EXPECT_EQ(params->GetUserDictionariesFolder(),
              VObj::FileSystem::GetApplicationDataPath(Kept) + u"/UserDictionaries");
    EXPECT_EQ(params->GetFontCacheFolder(), VObj::FileSystem::GetApplicationDataPath(Cached) + u"/FontCache");
    EXPECT_EQ(params->GetIntParameter(), 1);
    EXPECT_EQ(params->GetFlagsParameter(),
              (VObj::CEnumSet{TKavariOptions::AutomaticallyConvertOldBatches, TKavariOptions::NoLanguageRestrictions}));
    EXPECT_EQ(params->GetPdfFlagA(), true);
    EXPECT_EQ(params->GetPdfFlagB(), true);
}

std::vector<std::string> taskHostLog;

class CTaskHost final : public Kw::ITaskProcessorHost {
public:
    void OnHostClassNeeded(VObj::CUnicodeStringView modulePath, VObj::CUnicodeStringView className) override {
        EXPECT_TRUE(VObj::FileSystem::AccessFile(modulePath));
        taskHostLog.push_back(VObj::ToUtf8(className));
    }
};

class CLoggedParams final : public IKavariInitParams {
public:
    CLoggedParams() { taskHostLog.emplace_back("created"); }
};

TEST(KavariActualInitParams, TellTheTaskHostBeforeTheyCreateAHostClass) {
    taskHostLog.clear();
    const CRegisteredClass taskHost(Creatable<CTaskHost>(u"Kw.TaskProcessorHost"));
    const CRegisteredClass host(Creatable<CLoggedParams>(u"Kavari.KavariInitParams"));
    VObj::Make<CKavariActualInitParams>()->GetIntParameter();
    EXPECT_THAT(taskHostLog, ElementsAre("Kavari.KavariInitParams", "created"));
}

/// Fails the first time, and needs the library itself while it adjusts the default options.
class CAdjustingParams final : public IKavariInitParams {
public:
    static constinit inline int failures = 0;

    void AdjustDefaultDocumentOptions(IDocumentOptions& options) override {
        options.GetTextDocumentOptions()->SetAlternativesQuality(
            options.GetTextDocumentOptions()->GetAlternativesQuality() + 1);
        VObj::Verify(failures-- <= 0);
        EXPECT_EQ(&DefaultDocumentOptions(), &options);
        // Another thread makes the engine options meanwhile.
        std::jthread([] {
            VObj::CreateObject<IKavariInitParams>(u"Kavari.KavariDefaultInitParams")->GetFlagsParameter();
        }).join();
    }
};

class DefaultOptions : public testing::Test {
protected:
    DefaultOptions() {
        Tests::ResetDefaultDocumentOptions();
        VObj::TSingleton<CKavariActualInitParams>::ReleaseInstance();
    }
    ~DefaultOptions() override { VObj::TSingleton<CKavariActualInitParams>::ReleaseInstance(); }
};

TEST_F(DefaultOptions, AreAdjustedByTheHostAndMadeOnce) {
    const CRegisteredClass host(Creatable<CAdjustingParams>(u"Kavari.KavariInitParams"));
    CAdjustingParams::failures = 1;
    EXPECT_INTERNAL_ERROR(DefaultDocumentOptions());
    const IDocumentOptions& options = DefaultDocumentOptions();
    EXPECT_EQ(options.GetTextDocumentOptions()->GetAlternativesQuality(), 51);
    EXPECT_EQ(&DefaultDocumentOptions(), &options);
}

TEST_F(DefaultOptions, TravelWithAllOtherParametersToAnotherProcess) {
    const auto params = VObj::Make<CKavariActualInitParams>();
    params->GetDefaultDocumentOptions().SetRecognizerThreadsCount(3);
    const auto loaded = VObj::Make<CKavariActualInitParams>();
    VObj::CopyObject(*params, *loaded);

    const CRegisteredClass host(Creatable<TNamedParams<1, 0>>(u"Kavari.KavariInitParams"));
    EXPECT_EQ(loaded->GetMorphologyCacheFolder(), params->GetMorphologyCacheFolder());
    EXPECT_EQ(loaded->GetDefaultDocumentOptions().GetRecognizerThreadsCount(), 3);
    EXPECT_TRUE(VObj::IsEqualBySerialization(*loaded, *params));
    const std::size_t optionsSize = VObj::StoredBytes(loaded->GetDefaultDocumentOptions()).size();
    Tests::ExpectSurvivesDamage(*loaded, VObj::StoredBytes(*loaded).size() - optionsSize);
}

}  // namespace
}  // namespace Kavari
