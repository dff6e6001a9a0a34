/*
 * Declares the module's side of font reading: CFontReading makes a CFontFolder, which holds a
 * fontconfig configuration for one folder and the fonts opened from it so far.
 */
#pragma once

#include "Fonts/Font.h"

#include <fontconfig/fontconfig.h>

#include <map>
#include <mutex>

namespace Fonts {

/// "FontSupport.FontReading"
class CFontReading final : public IFontReading {
public:
    VObj::CPtr<IFontFolder> OpenFolder(VObj::CUnicodeStringView folder, VObj::CUnicodeStringView cacheFolder) override;
};

class CFontFolder final : public IFontFolder {
public:
    CFontFolder(VObj::CUnicodeStringView folder, VObj::CUnicodeStringView cacheFolder);

    VObj::CArray<VObj::CUnicodeString> GetFamilies() const override;
    VObj::CPtr<IFont> FindFont(VObj::CUnicodeStringView name, VObj::CUnicodeStringView family,
                               CFontStyle style) override;
    VObj::CPtr<IFont> FindFontFor(char32_t character, CFontStyle style) override;

private:
    template <class T, auto Destroy>
    using TOwned = std::unique_ptr<T, TDestroyer<Destroy>>;
    using CPattern = TOwned<FcPattern, FcPatternDestroy>;

    // Set up in the constructor and only read afterwards, so searching it needs no lock.
    const TOwned<FcConfig, FcConfigDestroy> config;
    // Protects byName and byFile.
    std::mutex guard;
    /// Null where there is none.
    std::map<std::pair<VObj::CUnicodeString, CFontStyle>, VObj::CPtr<IFont>> byName;
    // Fonts found for a character, by file and fontconfig index. They bear their own family name,
    // so a font that byName holds under an asked name is a separate object, even if it comes from
    // the same file.
    std::map<std::pair<std::string, unsigned>, VObj::CPtr<IFont>> byFile;

    static CPattern MakePattern(CFontStyle style);
    /// The font that comes nearest, if it has the character.
    CPattern Match(FcPattern& wanted, char32_t character) const;
    VObj::CPtr<IFont> FindNew(VObj::CUnicodeStringView name, const std::string& family, CFontStyle style) const;
};

}  // namespace Fonts
