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

/// "FontSupport.FilteredFontFactory": the fonts of another factory that have one of the given names.
class IFilteredFontFactory : public IFontFactory {
public:
    virtual void SetSource(VObj::CPtr<IFontFactory> source) = 0;
    /// The form in which the factory compares a font's name.
    virtual VObj::CUnicodeString GetComparedName(VObj::CUnicodeStringView name) const = 0;
    virtual void SetFontNames(VObj::CArray<VObj::CUnicodeString> names) = 0;
};

/// "FontSupport.CompositeFontFactory": the fonts of several factories; the first one that has a font gives it.
class ICompositFontFactory : public IFontFactory {
public:
    virtual void AddFactory(VObj::CPtr<IFontFactory> factory) = 0;
};

/// "FontSupport.FontServices".
class IFontServices : public virtual VObj::IObject {
public:
    /// The fonts in a folder.
    virtual VObj::CPtr<IFontFactory> CreateFactory(VObj::CUnicodeStringView folder) = 0;
};

/// Fonts that lie in no folder of the user's.
enum class EBuiltInFonts : int32_t { OfSystem = 0, PdfStandard = 1 };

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
    virtual VObj::CPtr<IFontFactory> GetFactory(EBuiltInFonts fonts) = 0;
    /// The fonts that the cache knows of a folder, which itself is not read.
    virtual VObj::CPtr<IFontFactory> CreateCacheOnlyFactory(VObj::CUnicodeStringView folder) = 0;
};

}  // namespace Fonts
