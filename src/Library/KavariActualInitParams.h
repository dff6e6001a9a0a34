#pragma once

#include <Kavari/IKavariInitParams.h>

#include <mutex>

namespace Kavari {

/// The initialisation parameters as the library uses them ("Kavari.KavariDefaultInitParams"), one
/// object for the process. Each is resolved when it is first needed: the built-in value, or the
/// host's if it gives one. May be used from any thread.
class CKavariActualInitParams final : public IKavariInitParams {
public:
    VObj::COptional<VObj::CUnicodeString> GetMorphologyCacheFolder() override;
    VObj::COptional<VObj::CUnicodeString> GetUserDictionariesFolder() override;
    VObj::COptional<VObj::CUnicodeString> GetFontCacheFolder() override;
    VObj::COptional<int32_t> GetIntParameter() override;
    VObj::COptional<VObj::CUnicodeString> GetExtraFontsFolder() override;
    VObj::COptional<VObj::CEnumSet<TKavariOptions>> GetFlagsParameter() override;
    VObj::COptional<bool> GetPdfFlagA() override;
    VObj::COptional<bool> GetPdfFlagB() override;

    /// The defaults of every option class. They live as long as this object.
    IDocumentOptions& GetDefaultDocumentOptions();

    /// Stores every parameter, resolved; a loaded object asks no host.
    void Serialize(VObj::CArchive& archive) override;

private:
    struct CValues {
        VObj::COptional<VObj::CUnicodeString> morphologyCacheFolder;
        VObj::COptional<VObj::CUnicodeString> userDictionariesFolder;
        VObj::COptional<VObj::CUnicodeString> fontCacheFolder;
        VObj::COptional<int32_t> intParameter;
        VObj::COptional<VObj::CUnicodeString> extraFontsFolder;
        VObj::COptional<VObj::CEnumSet<TKavariOptions>> flags;
        VObj::COptional<bool> pdfFlagA;
        VObj::COptional<bool> pdfFlagB;
    };

    std::mutex valuesMutex;
    CValues values;
    bool isLoaded = false;
    /// A lock of its own: making the options resolves other parameters.
    std::recursive_mutex optionsMutex;
    VObj::CPtr<IDocumentOptions> documentOptions;
    /// The object that is being made, which is the answer to whoever asks for defaults meanwhile.
    VObj::CPtr<IDocumentOptions> unfinishedOptions;

    template <class T>
    T Resolve(T CValues::*parameter, T (IKavariInitParams::*getter)(), typename T::value_type (*builtIn)());
};

}  // namespace Kavari
