#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

#include <optional>
#include <set>
#include <string>

/// Where the engine's fonts come from.
namespace Fonts {

struct CFontStyle {
    bool isBold = false;
    bool isItalic = false;

    friend auto operator<=>(const CFontStyle&, const CFontStyle&) = default;
};

/// What its maker allows to be done with a font in documents.
enum class EEmbedding { Part, WholeOnly, Forbidden };

/// All lengths of fonts are thousandths of their size.
struct CFontMetrics {
    double ascent = 0;
    /// Below the baseline, so it is negative.
    double descent = 0;
    double capHeight = 0;
    /// Between lines, beside the two.
    double lineGap = 0;
};

/// A letter, or several, as drawn.
struct CGlyph {
    uint32_t number = 0;
    /// Where its text begins, in UTF-16 units. Glyphs that share a place share their text.
    int32_t place = 0;
    double advance = 0;
    /// From where it would stand by the advances before it.
    double x = 0;
    double y = 0;
};

/// A part of a font, for one document. The glyphs keep their numbers.
struct CFontPart {
    /// A whole OpenType file.
    std::string file;
    /// The table "CFF ", which PDF files take instead of the file; empty for TrueType outlines.
    std::string outlines;
};

/// A font that can be measured and drawn. It never changes, so any thread may use it, also after its factory was closed.
class IFont : public virtual VObj::IObject {
public:
    /// The name that was asked for; the font may be another one whose letters are as wide.
    virtual VObj::CUnicodeString GetName() const = 0;
    /// The name that its file gives it.
    virtual std::string GetPostScriptName() const = 0;
    virtual bool HasCharacter(char32_t character) const = 0;
    virtual CFontMetrics GetMetrics() const = 0;
    virtual double GetWidth(uint32_t glyph) const = 0;
    /// Text of one direction and one script. The glyphs stand from left to right.
    virtual VObj::CArray<CGlyph> Shape(VObj::CUnicodeStringView text) const = 0;
    virtual EEmbedding GetEmbedding() const = 0;
    /// Raises an error for a font that must not be embedded. One that may only be embedded whole is given whole.
    virtual CFontPart TakePart(const std::set<uint32_t>& glyphs) const = 0;
    /// The same for programs that shape texts by themselves: a whole OpenType file with all that becomes of these
    /// characters. The glyphs have new numbers.
    virtual std::string TakeTextPart(const std::set<char32_t>& characters) const = 0;
};

/// Gives fonts to whoever measures or draws text.
class IFontFactory : public virtual VObj::IObject {
public:
    /// The names of its fonts, in their order. None when any font may be used, whether or not it lies on this machine:
    /// for whoever only names fonts. Those that stand in for others are not counted.
    virtual std::optional<VObj::CArray<VObj::CUnicodeString>> GetFamilies() = 0;
    /// The family in the style that comes nearest, or another one whose letters are as wide. Null without either.
    virtual VObj::CPtr<IFont> FindFont(VObj::CUnicodeStringView name, CFontStyle style) = 0;
    /// A font for a character that the wanted one hasn't got. Null: no font has it.
    virtual VObj::CPtr<IFont> FindFontFor(char32_t character, CFontStyle style) = 0;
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
