#include "Library/KavariLibrary.h"

#include "Library/KavariActualInitParams.h"
#include "ServiceCalls.h"
#include "support/Expect.h"
#include "support/RegisteredClass.h"
#include "support/UserFolders.h"
#include "support/Warnings.h"

#include <Brisca/IGlobalParams.h>
#include <Image/IImageServices.h>
#include <Kavari/IDebugOptions.h>
#include <Kavari/IKavariInitParams.h>
#include <Kavari/IMorphologyHolder.h>

#include <VObj/Modules/Module.h>
#include <VObj/Setups/Setup.h>

#include <sys/stat.h>

namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Writes down what the services are asked, and makes one call fail if need be.
class CServiceLog final : public IServiceCallListener {
public:
    CServiceLog() { SetServiceCallListener(this); }
    ~CServiceLog() { SetServiceCallListener(nullptr); }

    void OnServiceCall(VObj::CUnicodeStringView call) override {
        calls.push_back(VObj::ToUtf8(call));
        VObj::Verify(calls.back() != failingCall);
    }
    std::vector<std::string> Take() { return std::exchange(calls, {}); }

    std::vector<std::string> calls;
    std::string failingCall;
};

constinit CServiceLog* currentLog = nullptr;

class CExtraFontsParams final : public IKavariInitParams {
public:
    /// A host may need the library to find out what it wants.
    CExtraFontsParams() { EnsureKavariLibrary(); }
    VObj::COptional<VObj::CUnicodeString> GetExtraFontsFolder() override { return u"/extra"; }
    VObj::COptional<bool> GetPdfFlagA() override { return false; }
};

class KavariLibrary : public testing::Test {
protected:
    KavariLibrary() {
        VObj::ReleaseModules();
        log.calls.clear();
        currentLog = &log;
    }
    ~KavariLibrary() override {
        VObj::ReleaseModules();
        SetBackgroundProcessesStop(nullptr);
        currentLog = nullptr;
    }

    std::vector<std::string> Start() {
        EnsureKavariLibrary();
        return log.Take();
    }
    std::vector<std::string> Stop() {
        VObj::ReleaseModules();
        return log.Take();
    }

    const Tests::CUserFolders folders;
    CServiceLog log;
    const VObj::CPtr<Brisca::IGlobalParams> pdfTools =
        VObj::CreateObject<Brisca::IGlobalParams>(u"Brisca.GlobalParams");
};

TEST_F(KavariLibrary, StartsAndStopsTheServicesInOrder) {
    SetBackgroundProcessesStop([] { currentLog->calls.emplace_back("background processes"); });
    for (int i = 0; i < 2; ++i) {
        EXPECT_THAT(Start(),
                    ElementsAre("MorphologyEngine.SetCacheFolder", "MorphologyEngine.SetUserDictionariesFolder",
                                "CacheFontServices.SetCacheFolder", "GlobalParams.SetMode", "GlobalParams.SetFlagA",
                                "GlobalParams.SetFlagB", "PdfImageFileFormat.SetCompatibilityFlags"));
        EXPECT_THAT(Start(), IsEmpty());
        EXPECT_THAT(Stop(),
                    ElementsAre("CacheFontServices.ReleaseCache", "MorphologyEngine.ShutDown", "background processes"));
    }
}

TEST_F(KavariLibrary, GivesExtraFontsToThePdfTools) {
    const Tests::CRegisteredClass host(VObj::Creatable<CExtraFontsParams>(u"Kavari.KavariInitParams"));
    EXPECT_THAT(Start(), ElementsAre("MorphologyEngine.SetCacheFolder", "MorphologyEngine.SetUserDictionariesFolder",
                                     "CacheFontServices.SetCacheFolder", "GlobalParams.SetMode",
                                     "GlobalParams.SetFontFolders", "CacheFontServices.CreateFactory",
                                     "GlobalParams.SetFontFactoryGetter", "GlobalParams.SetFlagA",
                                     "GlobalParams.SetFlagB", "PdfImageFileFormat.SetCompatibilityFlags"));
    EXPECT_THAT(pdfTools->GetFontFolders(), ElementsAre(u"/extra"));
    EXPECT_FALSE(pdfTools->GetFlagA());
    EXPECT_TRUE(pdfTools->GetFlagB());
    const auto getter = pdfTools->GetFontFactoryGetter();
    EXPECT_TRUE(getter->GetFontFactory());
    EXPECT_THAT(Stop(), ElementsAre("CacheFontServices.ReleaseCache", "GlobalParams.SetFontFactoryGetter",
                                    "FontFactory.CloseFonts", "MorphologyEngine.ShutDown"));
    EXPECT_FALSE(pdfTools->GetFontFactoryGetter());
    EXPECT_FALSE(getter->GetFontFactory());

    pdfTools->SetStandardFontsFolder(u"/standard");
    EXPECT_THAT(Start(),
                testing::IsSupersetOf({"FontServices.CreateFactory", "CacheFontServices.CreateFactory over another"}));
    pdfTools->SetStandardFontsFolder({});
}

/// Finds out what it wants with options of its own.
class CParamsWithOptions final : public IKavariInitParams {
public:
    static constinit inline const VObj::IObject* engineOptions = nullptr;

    CParamsWithOptions() { VObj::DoCreateObject(u"Kavari.SynthesisOptions"); }
    void AdjustDefaultDocumentOptions(IDocumentOptions&) override {
        engineOptions = VObj::DoCreateObject(u"Kavari.KavariOptions").Get();
    }
};

TEST_F(KavariLibrary, LetsTheHostsParametersUseOptions) {
    VObj::TSingleton<CKavariActualInitParams>::ReleaseInstance();
    const Tests::CRegisteredClass host(VObj::Creatable<CParamsWithOptions>(u"Kavari.KavariInitParams"));
    EXPECT_EQ(VObj::DoCreateObject(u"Kavari.KavariOptions"), CParamsWithOptions::engineOptions);
}

TEST_F(KavariLibrary, StartsAfreshAfterAFailure) {
    const Tests::CRegisteredClass host(VObj::Creatable<CExtraFontsParams>(u"Kavari.KavariInitParams"));
    log.failingCall = "GlobalParams.SetFlagB";
    EXPECT_INTERNAL_ERROR(EnsureKavariLibrary());
    EXPECT_FALSE(pdfTools->GetFontFactoryGetter());
    log.failingCall.clear();
    EnsureKavariLibrary();
    EXPECT_TRUE(pdfTools->GetFontFactoryGetter());
}

TEST_F(KavariLibrary, StartsWithoutAFolderToWriteIn) {
    const Tests::CVariable nowhere("XDG_DATA_HOME", u"/proc/nowhere");
    const Tests::CWarnings warnings;
    EXPECT_THAT(Start(), testing::Contains("MorphologyEngine.SetCacheFolder"));
    EXPECT_EQ(warnings.texts.size(), 1u);
}

TEST_F(KavariLibrary, StartsWithoutSetupsThatCannotBeRead) {
    const VObj::CUnicodeString path = VObj::GetSetupFileName();
    VObj::FileSystem::MakeDir(VObj::FileSystem::GetDrivePath(path));
    ASSERT_EQ(mkfifo(VObj::ToUtf8(path).c_str(), 0666), 0);
    const Tests::CWarnings warnings;
    Start();
    EXPECT_EQ(warnings.texts.size(), 1u);
    EXPECT_EQ(VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass")->GetPageCountInExportSplit(), 0);
}

TEST_F(KavariLibrary, StopsTheOtherServicesWhenOneFails) {
    SetBackgroundProcessesStop([] { currentLog->calls.emplace_back("background processes"); });
    const auto params = VObj::DoCreateObject(u"Kavari.KavariDefaultInitParams");
    Start();
    const auto holder = VObj::CreateObject<IMorphologyHolder>(u"Kavari.MorphologyHolder");
    holder->GetMorphologyEngine();
    Tests::CWarnings warnings;
    log.failingCall = "MorphologyEngine.ShutDown";
    EXPECT_THAT(Stop(),
                ElementsAre("CacheFontServices.ReleaseCache", "MorphologyEngine.ShutDown", "background processes"));
    EXPECT_EQ(warnings.texts.size(), 1u);
    EXPECT_INTERNAL_ERROR(holder->GetMorphologyEngine());
    EXPECT_NE(VObj::DoCreateObject(u"Kavari.KavariDefaultInitParams"), params);
}

TEST_F(KavariLibrary, ObeysTheDebugOptionsAndStoresThem) {
    const auto options = VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass");
    options->SetAttributes({TDebugOptions::DontSetPDFFormatCompatibilityFlags});
    EXPECT_THAT(Start(), testing::Not(testing::Contains("PdfImageFileFormat.SetCompatibilityFlags")));
    EXPECT_TRUE(options->GetAttributes().IsEmpty());
    options->SetTechFontSize(12);
    Stop();
    options->SetTechFontSize(14);
    Start();
    EXPECT_EQ(options->GetTechFontSize(), 12);
}

}  // namespace
}  // namespace Kavari
