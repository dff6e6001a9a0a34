#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

namespace Brisca {
class IGlobalParams;
}
namespace Fonts {
class IFontFactory;
}

namespace Kavari {

/// Starts the engine's shared services unless they run. To be called by whatever is about to read the
/// initialisation parameters or the default options. The services run until the module is asked to
/// release its singletons; the next call starts them again.
void EnsureKavariLibrary();

/// Whoever starts background processes says here how they are stopped; the library's end does it.
void SetBackgroundProcessesStop(void (*stop)()) noexcept;

class CFontFactoryGetter;

/// The library root ("Kavari.KavariLibrary"), one object for the process: its constructor starts the
/// engine's shared services and its destructor stops them. It has no operations of its own.
class CKavariLibrary final : public virtual VObj::IObject {
public:
    CKavariLibrary();
    ~CKavariLibrary() override;

private:
    /// Both are null without a folder of extra fonts.
    VObj::CPtr<Fonts::IFontFactory> extraFonts;
    VObj::CPtr<CFontFactoryGetter> extraFontsGetter;

    void AddExtraFonts(VObj::CUnicodeString folder, Brisca::IGlobalParams& pdfTools);
    void RemoveExtraFonts();
};

}  // namespace Kavari
