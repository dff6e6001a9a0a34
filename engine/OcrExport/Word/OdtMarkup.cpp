#include "OcrExport/Word/OdtMarkup.h"

#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/OfficeFonts.h"

namespace OcrExport {

using VObj::CRect;

std::string MakeOdtText(VObj::CUnicodeStringView text) {
    std::string elements;
    bool isBehindBlank = true;
    for (std::size_t from = 0; from < text.size();) {
        const std::size_t end = std::min(text.find_first_of(u"\n\t ", from), text.size());
        elements += Markup(text.substr(from, end - from));
        if (end < text.size()) {
            const bool isSingle = text[end] == u' ' && (end > from || !isBehindBlank);
            elements += text[end] == u'\n'   ? "<text:line-break/>"
                        : text[end] == u'\t' ? "<text:tab/>"
                        : isSingle           ? " "
                                             : "<text:s/>";
            isBehindBlank = true;
        }
        from = end + 1;
    }
    return elements;
}

std::string MakeStroke(const CStroke& stroke) {
    constexpr std::string_view kinds[] = {"pt solid #", "pt dashed #", "pt double #"};
    return Markup(stroke.GetWholeWidth() / 20.0, kinds[static_cast<std::size_t>(stroke.kind)], MakeColor(stroke.color));
}

std::string MakeGround(Kavari::CBlockColor color) {
    return color != Kavari::NoColor ? Markup(" fo:background-color='#", MakeColor(color), "'") : "";
}

/// Programs that read these files lack many fonts of offices and would take any in their place, even if others are
/// named behind them. So they get the common one.
static std::string MakeFamily(VObj::CUnicodeStringView name) {
    const VObj::CUnicodeStringView common = GetCommonFont(name);
    VObj::CUnicodeString family = u"'";
    for (const char16_t c : common.empty() ? name : common) {
        family += c == u';' ? u"', '" : c == u'\'' ? u"" : VObj::CUnicodeString(1, c);
    }
    return Markup(VObj::CUnicodeStringView(family + u"'"));
}

std::string MakeTextProperties(const TextLayout::CCharParams& params) {
    std::string properties;
    const auto add = [&](bool isSet, std::string_view attributes) { properties += isSet ? attributes : ""; };
    if (!params.fontName.empty()) {
        const std::string family = MakeFamily(params.fontName);
        properties += Markup(" fo:font-family='", family, "' style:font-family-asian='", family,
                             "' style:font-family-complex='", family, "'");
    }
    if (params.size > 0) {
        const std::string size = InPoints(params.size);
        properties += Markup(" fo:font-size='", size, "' style:font-size-asian='", size, "' style:font-size-complex='",
                             size, "'");
    }
    add(params.isBold, " fo:font-weight='bold' style:font-weight-complex='bold'");
    add(params.isItalic, " fo:font-style='italic' style:font-style-complex='italic'");
    add(params.isSmallCapitals, " fo:font-variant='small-caps'");
    add(params.isStruckOut, " style:text-line-through-style='solid'");
    add(params.isUnderlined,
        " style:text-underline-style='solid' style:text-underline-width='auto' "
        "style:text-underline-color='font-color'");
    add(params.isSubscript, " style:text-position='sub 58%'");
    add(params.isSuperscript && !params.isSubscript, " style:text-position='super 58%'");
    if (params.textColor != Kavari::NoColor) {
        properties += Markup(" fo:color='#", MakeColor(params.textColor), "'");
    }
    properties += MakeGround(params.backgroundColor);
    if (params.spacing != 0) {
        properties += Markup(" fo:letter-spacing='", InPoints(params.spacing), "'");
    }
    if (params.scaling != 1000) {
        properties += Markup(" style:text-scale='", std::clamp(params.scaling / 10, 1, 600), "%'");
    }
    return properties;
}

std::string MakeFrameLines(const VObj::COptional<CFrame>& frame) {
    std::string lines =
        frame ? Markup(frame->isBar ? " fo:border-left='" : " fo:border='", MakeStroke(frame->stroke), "'") : "";
    for (std::size_t i = 0; frame && i < CellSides.size(); ++i) {
        lines += Markup(" fo:padding-", CellSides[i], "='", InPoints(frame->GetDistances()[i]), "'");
    }
    return lines;
}

std::string MakeParagraphProperties(const CParagraphLooks& looks, bool isRightToLeft) {
    using TextLayout::EAlignment;
    // Not "start" and "end", which office programs take for left and right in any text.
    const std::string_view alignment = looks.isJustified                                         ? "justify"
                                       : looks.alignment == EAlignment::Center                   ? "center"
                                       : (looks.alignment == EAlignment::Right) != isRightToLeft ? "right"
                                                                                                 : "left";
    // Indents end at the lines around a paragraph, not at its text.
    const CRect inside = looks.frame ? looks.frame->distances : CRect();
    const int32_t line = looks.frame ? looks.frame->stroke.GetWholeWidth() : 0;
    return Markup(" fo:text-align='", alignment, "' fo:margin-left='", InPoints(looks.indent - inside.left - line),
                  "' fo:margin-right='", InPoints(looks.endIndent - inside.right - line), "' fo:text-indent='",
                  InPoints(looks.firstLineIndent), "' fo:margin-top='", InPoints(looks.spaceBefore),
                  "' fo:margin-bottom='", InPoints(looks.spaceAfter), "'",
                  looks.lineShare > 0      ? Markup(" fo:line-height='", looks.lineShare, "%'")
                  : looks.lineDistance > 0 ? Markup(" fo:line-height='", InPoints(looks.lineDistance), "'")
                                           : "",
                  isRightToLeft ? " style:writing-mode='rl-tb'" : "") +
           MakeFrameLines(looks.frame);
}

}  // namespace OcrExport
