#include "Synthesis/LetterLooks.h"

#include "FontSupport/FontNames.h"

#include <cmath>

namespace Synthesis {

/// To half points, in twentieths of a point; sooner to whole ones, which are usual.
static int32_t RoundSize(double points) {
    const double whole = std::round(points);
    return static_cast<int32_t>(std::lround(std::abs(points - whole) < 0.3 ? whole * 20 : std::round(points * 2) * 10));
}

CLetterLooks::CLetterLooks(const CSynthesisParams& synthesisParams, const CFontChoice& fontChoice,
                           const CDocumentFacts& documentFacts, const CLetterClasses& letterClasses)
    : params(synthesisParams), fonts(fontChoice), facts(documentFacts), classes(letterClasses) {}

EFace CLetterLooks::ChooseFace(EFace found) const {
    using enum Kavari::TMonospaceDetectionMode;
    if (params.monospaceDetection == Monospace) {
        return EFace::Monospaced;
    }
    if (params.fontSearch == TFontSearch::None || !Wants(TFontFormatting::FontFamily)) {
        found = classes.GetBody().face;
    }
    const bool isUnwanted = (found == EFace::Monospaced && params.monospaceDetection != Auto) ||
                            (found == EFace::Sans && !Wants(TFontFormatting::Serifs));
    return isUnwanted ? EFace::Serif : found;
}

TextLayout::CCharParams CLetterLooks::Get(int32_t letterClass, EScript script) const {
    const CLetterClass& own = classes.Get()[static_cast<std::size_t>(letterClass)];
    const double size = Wants(TFontFormatting::FontSize) ? own.size : classes.GetBody().size;
    TextLayout::CCharParams look;
    const EFace face = ChooseFace(own.face);
    const COtherFont* const other = facts.otherFonts[static_cast<std::size_t>(face)];
    look.fontName = other != nullptr && script == EScript::European ? VObj::CUnicodeString(other->name)
                                                                    : fonts.Choose(script, face);
    look.size = RoundSize(size);
    look.isBold = own.isBold && Wants(TFontFormatting::Bold);
    look.isItalic = own.isItalic && Wants(TFontFormatting::Italic);
    return look;
}

VObj::CUnicodeString CLetterLooks::Replace(VObj::CUnicodeStringView fileFont, EScript script) const {
    VObj::CUnicodeString name = Fonts::GetFamilyName(fileFont);
    const EFace found = Fonts::FindFaceOf(fileFont);
    const EFace face = ChooseFace(found);
    const bool isAllowed = params.fontSearch == TFontSearch::ExactPdf || fonts.IsAllowed(name);
    return !name.empty() && face == found && isAllowed ? name : fonts.Choose(script, face);
}

}  // namespace Synthesis
