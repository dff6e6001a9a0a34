#include "Library/KavariLibrary.h"

#include "Foundation/Core/SehException.h"
#include "Foundation/Module.h"
#include "Library/KavariActualInitParams.h"
#include "Library/MorphologyHolder.h"

#include <Brisca/IGlobalParams.h>
#include <Image/IImageServices.h>
#include <Kavari/IDebugOptions.h>

#include <VObj/Modules/ModuleClasses.h>

#include <atomic>

namespace Kavari {

/// Gives the PDF tools the extra fonts for as long as the library has them.
class CFontFactoryGetter final : public Brisca::IFontFactoryGetter {
public:
    explicit CFontFactoryGetter(VObj::CPtr<Fonts::IFontFactory> fonts) : fontFactory(std::move(fonts)) {}

    VObj::CPtr<Fonts::IFontFactory> GetFontFactory() override { return fontFactory; }
    void Clear() noexcept { fontFactory = nullptr; }

private:
    VObj::CPtr<Fonts::IFontFactory> fontFactory;
};

namespace {

constexpr const char16_t* CachedFontServices = u"FontSupport.CacheFontServices";
constexpr const char16_t* PdfTools = u"Brisca.GlobalParams";
constexpr uint32_t PdfCompatibilityFlags = 3;

constinit std::atomic<void (*)()> stopBackgroundProcesses = nullptr;

/// Held while this thread starts or stops the services. What they or the host ask of the library
/// meanwhile must not start them once more.
class CBusyScope {
public:
    CBusyScope() = default;
    CBusyScope(const CBusyScope&) = delete;
    CBusyScope& operator=(const CBusyScope&) = delete;
    ~CBusyScope() { isBusy = wasBusy; }

    static bool IsBusy() noexcept { return isBusy; }

private:
    static constinit thread_local bool isBusy;
    const bool wasBusy = std::exchange(isBusy, true);
};
constinit thread_local bool CBusyScope::isBusy = false;

VObj::CPtr<IDebugOptions> DebugOptions() {
    return VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass");
}

/// A resolved parameter always has a value.
template <class T>
T Required(VObj::COptional<T> parameter) {
    VObj::Verify(parameter.has_value());
    return std::move(*parameter);
}

void StartMorphology(CKavariActualInitParams& params) {
    const auto holder = VObj::CreateObject<CMorphologyHolder>(u"Kavari.MorphologyHolder");
    holder->InitMorphologyEngine(Required(params.GetMorphologyCacheFolder()));
    holder->SetUserDictionariesFolder(Required(params.GetUserDictionariesFolder()));
}

void SetPdfCompatibility() {
    const auto images = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    if (const auto format = images->GetFormats()->FindFormat(Image::EFileFormat::Pdf)) {
        VObj::As<Image::IPdfImageFileFormat>(format)->SetCompatibilityFlags(PdfCompatibilityFlags);
    }
}

bool IsRegistered(const char16_t* service) {
    return VObj::GetRegisteredCreateFunction(service) != nullptr;
}

void StopFontCache() {
    if (IsRegistered(CachedFontServices)) {
        VObj::CreateObject<Fonts::ICachedFontServices>(CachedFontServices)->ReleaseCache();
    }
}

void StopMorphology() {
    if (IsRegistered(u"MorphologyEngine.5")) {
        const auto holder = VObj::CreateObject<CMorphologyHolder>(u"Kavari.MorphologyHolder");
        const VObj::CPtr<Morphology::IEngine> engine(&holder->GetMorphologyEngine());
        holder->ReleaseMorphologyEngine();  // one that fails to stop is not used again either
        engine->ShutDown();
    }
}

void StopBackgroundProcesses() {
    if (const auto stop = stopBackgroundProcesses.load()) {
        stop();
    }
}

/// One step fails without keeping the others from running.
template <class Step>
void RunShutdownStep(Step step) noexcept {
    VObj::WarnAndContinue([&step] { Ravik::CallGuarded(step); });
}

}  // namespace

void EnsureKavariLibrary() {
    if (!CBusyScope::IsBusy()) {
        VObj::TSingleton<CKavariLibrary>::GetInstance();
    }
}

void SetBackgroundProcessesStop(void (*stop)()) noexcept {
    stopBackgroundProcesses.store(stop);
}

CKavariLibrary::CKavariLibrary() {
    VObj::Verify(!CBusyScope::IsBusy());
    const CBusyScope busy;
    AddModuleResources();
    const auto params = VObj::CreateObject<CKavariActualInitParams>(u"Kavari.KavariDefaultInitParams");
    StartMorphology(*params);
    VObj::CreateObject<Fonts::ICachedFontServices>(CachedFontServices)
        ->SetCacheFolder(Required(params->GetFontCacheFolder()));

    const auto pdfTools = VObj::CreateObject<Brisca::IGlobalParams>(PdfTools);
    pdfTools->SetMode(0);
    VObj::CRollback withoutExtraFonts([this] { RemoveExtraFonts(); });
    AddExtraFonts(Required(params->GetExtraFontsFolder()), *pdfTools);
    pdfTools->SetFlagA(Required(params->GetPdfFlagA()));
    pdfTools->SetFlagB(Required(params->GetPdfFlagB()));

    if (!DebugOptions()->GetAttributes().Has(TDebugOptions::DontSetPDFFormatCompatibilityFlags)) {
        SetPdfCompatibility();
    }
    VObj::WarnAndContinue([] { DebugOptions()->ReadSetups(); });  // few need them, and nobody to open a document
    withoutExtraFonts.Commit();
}

CKavariLibrary::~CKavariLibrary() {
    const CBusyScope busy;
    RunShutdownStep([] { DebugOptions()->WriteSetups(); });
    RunShutdownStep(StopFontCache);
    RunShutdownStep([this] { RemoveExtraFonts(); });
    RunShutdownStep(StopMorphology);
    RunShutdownStep(StopBackgroundProcesses);
    RunShutdownStep(VObj::TSingleton<CKavariActualInitParams>::ReleaseInstance);
}

void CKavariLibrary::AddExtraFonts(VObj::CUnicodeString folder, Brisca::IGlobalParams& pdfTools) {
    if (folder.empty()) {
        return;
    }
    pdfTools.SetFontFolders({folder});
    const VObj::CUnicodeString standardFonts = pdfTools.GetStandardFontsFolder();
    const auto services = VObj::CreateObject<Fonts::IFontServices>(u"FontSupport.FontServices");
    const auto base = standardFonts.empty() ? nullptr : services->CreateFactory(standardFonts);
    extraFonts = VObj::CreateObject<Fonts::ICachedFontServices>(CachedFontServices)->CreateFactory(folder, base);
    extraFontsGetter = VObj::Make<CFontFactoryGetter>(extraFonts);
    pdfTools.SetFontFactoryGetter(extraFontsGetter);
}

void CKavariLibrary::RemoveExtraFonts() {
    if (!IsRegistered(PdfTools)) {
        return;
    }
    if (extraFontsGetter) {
        VObj::CreateObject<Brisca::IGlobalParams>(PdfTools)->SetFontFactoryGetter(nullptr);
        extraFontsGetter->Clear();
        extraFontsGetter = nullptr;
    }
    if (extraFonts) {
        extraFonts->CloseFonts();
        extraFonts = nullptr;
    }
}

}  // namespace Kavari
