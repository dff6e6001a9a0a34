#pragma once

#include "FontSupport/FontFaces.h"

#include <optional>

namespace Synthesis {

/// Scripts that texts are set in fonts of their own for.
enum class EScript { European, Chinese, Japanese, Korean, Hebrew, Thai, Armenian };

/// That of most letters. Signs that several languages share belong to the one given by its name in the language
/// database.
EScript FindScript(VObj::CUnicodeStringView text, VObj::CUnicodeStringView language);

/// A usual font with much wider or narrower letters than the first choice for its kind of face.
struct COtherFont {
    VObj::CUnicodeStringView name;
    /// How wide its small letters are, against those of the first choice.
    double width;
    /// How large letters are in it that are as high as those of the first choice.
    double size;
};

/// Chooses the fonts that texts are set in, by their names: exported files are read elsewhere.
class CFontChoice {
public:
    /// Without a list every font is allowed.
    explicit CFontChoice(std::optional<VObj::CArray<VObj::CUnicodeString>> allowedNames)
        : allowed(std::move(allowedNames)) {}

    VObj::CUnicodeString Choose(EScript script, TextLayout::EFace face) const;
    /// The one whose letters are about as wide, against those of the first choice; null if that is nearer, or none is
    /// allowed.
    const COtherFont* FindOtherFont(TextLayout::EFace face, double width) const;
    bool IsAllowed(VObj::CUnicodeStringView name) const;

private:
    const std::optional<VObj::CArray<VObj::CUnicodeString>> allowed;
};

}  // namespace Synthesis
