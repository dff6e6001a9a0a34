#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

/// Where the engine's fonts come from.
namespace Fonts {

/// Gives fonts to whoever measures or draws text.
class IFontFactory : public virtual VObj::IObject {
public:
    /// Lets go of the font files, at the end of the factory's use.
    virtual void CloseFonts() = 0;
};

/// "FontSupport.FontServices".
class IFontServices : public virtual VObj::IObject {
public:
    /// The fonts in a folder.
    virtual VObj::CPtr<IFontFactory> CreateFactory(VObj::CUnicodeStringView folder) = 0;
};

/// "FontSupport.CacheFontServices": one object for the process, which keeps what it has learnt of
/// fonts.
class ICachedFontServices : public virtual VObj::IObject {
public:
    virtual VObj::CUnicodeString GetCacheFolder() const = 0;
    virtual void SetCacheFolder(VObj::CUnicodeStringView folder) = 0;
    /// Gives back the memory that the cache takes. The services stay usable.
    virtual void ReleaseCache() = 0;
    /// The fonts in a folder and, for those it lacks, the ones of another factory, which may be null.
    virtual VObj::CPtr<IFontFactory> CreateFactory(VObj::CUnicodeStringView folder, VObj::CPtr<IFontFactory> base) = 0;
};

}  // namespace Fonts
