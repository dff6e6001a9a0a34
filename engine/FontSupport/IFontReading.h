#pragma once

#include <Fonts/IFontServices.h>

namespace Fonts {

/// A font as it was found.
class IFoundFont : public IFont {
public:
    /// Whether it has another name than was asked for.
    virtual bool IsStandIn() const = 0;
};

/// The fonts below a folder, as they were when it was opened. The same question gets the same font object. Any thread
/// may use it.
class IFontFolder : public virtual VObj::IObject {
public:
    /// The names of its fonts, in their order.
    virtual VObj::CArray<VObj::CUnicodeString> GetFamilies() const = 0;
    /// The font is called by the name that was asked for; the family is what it is looked up by.
    virtual VObj::CPtr<IFont> FindFont(VObj::CUnicodeStringView name, VObj::CUnicodeStringView family,
                                       CFontStyle style) = 0;
    virtual VObj::CPtr<IFont> FindFontFor(char32_t character, CFontStyle style) = 0;
};

/// "FontSupport.FontReading": opens font files. It lies in a module of its own, which is opened when a font is first
/// needed.
class IFontReading : public virtual VObj::IObject {
public:
    /// Without a folder, the fonts that are installed. What is learnt of them is kept in the cache folder, which is
    /// made if need be; without one, where all programs of the user keep it.
    virtual VObj::CPtr<IFontFolder> OpenFolder(VObj::CUnicodeStringView folder,
                                               VObj::CUnicodeStringView cacheFolder) = 0;
};

}  // namespace Fonts
