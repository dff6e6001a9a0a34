#pragma once

#include <Kavari/IDocumentOptions.h>

namespace Kavari {

/// What a host may settle before the library starts: it registers a class whose name begins with
/// "Kavari.KavariInitParams" and that overrides what it wants to set. Each parameter is asked for
/// once, when it is first needed; one that is absent keeps the library's default. The engine options
/// begin with a parameter, so the class must not ask for them before it has given it.
class IKavariInitParams : public virtual VObj::IObject {
public:
    /// Of several such classes the one with the smallest order is asked, then the one whose name
    /// sorts first.
    virtual int32_t GetOrder() { return 100; }
    virtual VObj::COptional<VObj::CUnicodeString> GetMorphologyCacheFolder() { return {}; }
    virtual VObj::COptional<VObj::CUnicodeString> GetUserDictionariesFolder() { return {}; }
    virtual VObj::COptional<VObj::CUnicodeString> GetFontCacheFolder() { return {}; }
    /// Read by other modules of the engine.
    virtual VObj::COptional<int32_t> GetIntParameter() { return {}; }
    virtual VObj::COptional<VObj::CUnicodeString> GetExtraFontsFolder() { return {}; }
    /// The first attributes of the engine options.
    virtual VObj::COptional<VObj::CEnumSet<TKavariOptions>> GetFlagsParameter() { return {}; }
    virtual VObj::COptional<bool> GetPdfFlagA() { return {}; }
    virtual VObj::COptional<bool> GetPdfFlagB() { return {}; }
    /// May change any default of the whole options tree. Options made meanwhile take their defaults
    /// from the object as it is.
    virtual void AdjustDefaultDocumentOptions(IDocumentOptions& /*options*/) {}
};

}  // namespace Kavari
