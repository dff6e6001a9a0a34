/*
 * Finds installed fonts, or those below a folder, with fontconfig and opens them as CFont. The
 * constructor builds a private configuration from rules made here, so the process's default one is
 * neither used nor changed. A lookup makes a pattern from the style, adds a family or a character,
 * and lets Match find the nearest font. Since fontconfig comes up with some font for nearly any
 * wish, each result is checked before it is opened. Opened fonts are remembered, by name or by
 * file, so that the same question gets the same object.
 */
#include "Fonts/FontFolder.h"

#include <VObj/Errors/Exceptions.h>

#include <algorithm>

namespace Fonts {

namespace {

const FcChar8* ToBytes(const std::string& text) {
    return reinterpret_cast<const FcChar8*>(text.c_str());
}

// The text belongs to the pattern and is copied here. Empty if there is no value at that place,
// which is how GetFamilyNames notices the end.
std::string GetText(const FcPattern& pattern, const char* name, int place = 0) {
    FcChar8* text = nullptr;
    return FcPatternGetString(&pattern, name, place, &text) == FcResultMatch ? reinterpret_cast<const char*>(text) : "";
}

/// In the file's own order; a font may have a name for each language, and others for its style.
std::vector<std::string> GetFamilyNames(const FcPattern& pattern) {
    std::vector<std::string> names;
    for (std::string name = GetText(pattern, FC_FAMILY); !name.empty();
         name = GetText(pattern, FC_FAMILY, static_cast<int>(names.size()))) {
        names.push_back(std::move(name));
    }
    return names;
}

// The path goes into XML text, where an ampersand or a less-than sign as in "R&D" would break the
// rules for the whole folder.
std::string Escaped(VObj::CUnicodeStringView path) {
    std::string escaped;
    for (const char character : VObj::ToUtf8(path)) {
        escaped += character == '&' ? "&amp;" : character == '<' ? "&lt;" : std::string(1, character);
    }
    return escaped;
}

/// The machine's own rules aren't read: they find a font for every name, and nobody could tell whether it is a good
/// one. Of them all, only the table of fonts with letters of the same width counts.
std::string MakeRules(VObj::CUnicodeStringView folder, VObj::CUnicodeStringView cacheFolder) {
    const std::string folders = !folder.empty() ? "<dir>" + Escaped(folder) + "</dir>"
                                                : "<dir>/usr/share/fonts</dir><dir>/usr/local/share/fonts</dir>"
                                                  "<dir prefix=\"xdg\">fonts</dir><dir>~/.fonts</dir>";
    const std::string cache = !cacheFolder.empty() ? "<cachedir>" + Escaped(cacheFolder) + "</cachedir>"
                                                   : "<cachedir prefix=\"xdg\">fontconfig</cachedir>";
    // If the file of metric aliases is missing, it is skipped, and a family other than Verdana is
    // then found under its own names alone. Type 1 and bitmap fonts are rejected here, so that
    // they can't win a match and then be turned down by CFont::Open.
    return "<?xml version=\"1.0\"?><fontconfig>" + folders +
           "<include ignore_missing=\"yes\">/usr/share/fontconfig/conf.avail/30-metric-aliases.conf</include>"
           "<alias binding=\"same\"><family>Verdana</family><accept><family>DejaVu Sans</family></accept></alias>"
           "<selectfont><rejectfont><pattern><patelt name=\"fontformat\"><string>Type 1</string></patelt></pattern>"
           "<pattern><patelt name=\"scalable\"><bool>false</bool></patelt></pattern></rejectfont></selectfont>" +
           cache + "</fontconfig>";
}

// Case is ignored, but blanks count: "DejaVuSans" isn't "DejaVu Sans". An empty list has nothing
// in common with another.
bool HaveCommonName(const std::vector<std::string>& a, const std::vector<std::string>& b) {
    return std::ranges::any_of(a, [&](const std::string& name) {
        return std::ranges::any_of(
            b, [&](const std::string& other) { return FcStrCmpIgnoreCase(ToBytes(name), ToBytes(other)) == 0; });
    });
}

VObj::CPtr<CFont> OpenFont(const FcPattern& found, VObj::CUnicodeStringView name, bool isStandIn) {
    int index = 0;
    FcPatternGetInteger(&found, FC_INDEX, 0, &index);
    // An index of 0x20001 thus opens face 1 of the file.
    constexpr int indexInFile = 0xFFFF;  // the rest tells a variant of a variable font
    return CFont::Open(GetText(found, FC_FILE), static_cast<unsigned>(index & indexInFile), name, isStandIn);
}

}  // namespace

VObj::CPtr<IFontFolder> CFontReading::OpenFolder(VObj::CUnicodeStringView folder,
                                                 VObj::CUnicodeStringView cacheFolder) {
    return VObj::Make<CFontFolder>(folder, cacheFolder);
}

/// A folder that isn't there is one without fonts.
CFontFolder::CFontFolder(VObj::CUnicodeStringView folder, VObj::CUnicodeStringView cacheFolder)
    : config(FcConfigCreate()) {
    const std::string rules = MakeRules(folder, cacheFolder);
    // The rules name the folders that FcConfigBuildFonts scans, so they must be loaded before it
    // runs.
    VObj::Verify(config && FcConfigParseAndLoadFromMemory(config.get(), ToBytes(rules), FcTrue));
    if (!FcConfigBuildFonts(config.get())) {
        throw VObj::CMemoryException();
    }
}

VObj::CArray<VObj::CUnicodeString> CFontFolder::GetFamilies() const {
    VObj::CArray<VObj::CUnicodeString> families;
    // The set belongs to the configuration and must not be destroyed here.
    const FcFontSet* const fonts = FcConfigGetFonts(config.get(), FcSetSystem);
    for (int i = 0; fonts != nullptr && i < fonts->nfont; ++i) {
        families.push_back(VObj::FromUtf8(GetText(*fonts->fonts[i], FC_FAMILY)));
    }
    // std::ranges::unique drops equal neighbours only, so the names have to be sorted first.
    std::ranges::sort(families);
    const auto equal = std::ranges::unique(families);
    families.erase(equal.begin(), equal.end());
    return families;
}

VObj::CPtr<IFont> CFontFolder::FindFont(VObj::CUnicodeStringView name, VObj::CUnicodeStringView family,
                                        CFontStyle style) {
    // Held during the search as well, so that two threads with the same question get one object.
    // The family isn't part of the key: it has to follow from the name, or the family of the first
    // call would decide for later ones.
    const std::lock_guard lock(guard);
    const auto [place, isNew] = byName.try_emplace({VObj::CUnicodeString(name), style});
    if (isNew) {
        place->second = FindNew(name, VObj::ToUtf8(family), style);
    }
    return place->second;
}

VObj::CPtr<IFont> CFontFolder::FindNew(VObj::CUnicodeStringView name, const std::string& family,
                                       CFontStyle style) const {
    const CPattern wanted = MakePattern(style);
    FcPatternAddString(wanted.get(), FC_FAMILY, ToBytes(family));
    FcConfigSubstitute(config.get(), wanted.get(), FcMatchPattern);
    // By now the pattern names the families that are as wide, too. What is found beside them is any font.
    const std::vector<std::string> fitting = GetFamilyNames(*wanted);
    const CPattern found = Match(*wanted, U' ');
    const auto names = found ? GetFamilyNames(*found) : std::vector<std::string>();
    return HaveCommonName(names, fitting) ? OpenFont(*found, name, !HaveCommonName(names, {family})) : nullptr;
}

VObj::CPtr<IFont> CFontFolder::FindFontFor(char32_t character, CFontStyle style) {
    const CPattern wanted = MakePattern(style);
    const TOwned<FcCharSet, FcCharSetDestroy> characters(FcCharSetCreate());
    FcCharSetAddChar(characters.get(), character);
    // The pattern keeps its own hold on the set, so `characters` may be destroyed at the end.
    FcPatternAddCharSet(wanted.get(), FC_CHARSET, characters.get());
    const CPattern found = Match(*wanted, character);
    if (!found) {
        return nullptr;
    }
    int index = 0;
    FcPatternGetInteger(found.get(), FC_INDEX, 0, &index);
    // The search above works on its own pattern and only reads the configuration; the guard is
    // needed for the map alone.
    const std::lock_guard lock(guard);
    // Different characters and styles may lead to the same file and index, and then share one font
    // object. The index is used in full here, so variants of one face have entries of their own.
    const auto [place, isNew] = byFile.try_emplace({GetText(*found, FC_FILE), static_cast<unsigned>(index)});
    if (isNew) {
        // No name was asked for, so the font goes by its own first family name and stands in for
        // nothing.
        place->second = OpenFont(*found, VObj::FromUtf8(GetText(*found, FC_FAMILY)), false);
    }
    return place->second;
}

CFontFolder::CPattern CFontFolder::MakePattern(CFontStyle style) {
    CPattern pattern(FcPatternCreate());
    // Weight and slant are wishes: a folder without a bold font may answer with a regular one.
    FcPatternAddInteger(pattern.get(), FC_WEIGHT, style.isBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(pattern.get(), FC_SLANT, style.isItalic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    return pattern;
}

CFontFolder::CPattern CFontFolder::Match(FcPattern& wanted, char32_t character) const {
    // fontconfig expects the defaults to be filled in before a match, and after FcConfigSubstitute
    // where that is used. This changes the caller's pattern.
    FcDefaultSubstitute(&wanted);
    FcResult result = FcResultNoMatch;
    CPattern found(FcFontMatch(config.get(), &wanted, &result));
    // Points into `found` and is released with it.
    FcCharSet* characters = nullptr;
    const bool fits = found && FcPatternGetCharSet(found.get(), FC_CHARSET, 0, &characters) == FcResultMatch &&
                      FcCharSetHasChar(characters, character);
    return fits ? std::move(found) : nullptr;
}

}  // namespace Fonts
