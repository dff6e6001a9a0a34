#include "OcrExport/Word/DocxMarkup.h"

#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/OfficeFonts.h"

namespace OcrExport {

using DocumentProcessing::ETurn;
using VObj::CRect;

std::string MakeFrame(const CRect& place) {
    return Markup("<w:framePr w:w='", place.right - place.left,
                  "' w:wrap='around' w:vAnchor='page' w:hAnchor='page' w:x='", std::max(place.left, 1), "' w:y='",
                  std::max(place.top, 1), "'/>");
}

/// Cells have the lines of their table, unless these are others. One over several rows has none between these, but some
/// programs look for all of its lines in the first one.
static std::string MakeBorders(const CTableCell& cell, const CTableLooks& looks, const CCellPart& part) {
    std::string borders;
    for (std::size_t i = 0; i < cell.borders.size(); ++i) {
        const bool isInside = !part.isFirst && (i == TopSide || (i == BottomSide && !part.isLast));
        const bool isUsual = looks.hasLines && &looks.lines.Get(cell, i) == &looks.lines.usual;
        const VObj::COptional<CStroke> line = looks.FindLine(cell, i);
        borders += line && !isInside && !isUsual ? MakeStroke(CellSides[i], *line) : "";
    }
    return borders.empty() ? "" : "<w:tcBorders>" + borders + "</w:tcBorders>";
}

std::string MakeStroke(std::string_view side, const CStroke& stroke, int32_t distance) {
    constexpr std::string_view kinds[] = {"single", "dashed", "double"};
    return Markup("<w:", side, " w:val='", kinds[static_cast<std::size_t>(stroke.kind)], "' w:sz='",
                  std::clamp(stroke.width * 2 / 5, 2, 96), "' w:space='", distance / 20, "' w:color='",
                  stroke.color != Kavari::BlackColor ? MakeColor(stroke.color) : "auto", "'/>");
}

std::string MakeFrameLines(const VObj::COptional<CFrame>& frame, std::string_view element,
                           std::string_view attributes) {
    std::string lines;
    for (std::size_t i = 0; frame && i < CellSides.size(); ++i) {
        if (!frame->isBar || i == LeftSide) {
            lines += MakeStroke(CellSides[i], frame->stroke, std::min(frame->GetDistances()[i], CFrame::MostDistance));
        }
    }
    return frame ? Markup("<w:", element, attributes, ">", lines, "</w:", element, ">") : "";
}

std::string MakeAlignment(const CParagraphLooks& looks) {
    using TextLayout::EAlignment;
    return looks.isJustified                       ? "<w:jc w:val='both'/>"
           : looks.alignment == EAlignment::Center ? "<w:jc w:val='center'/>"
           : looks.alignment == EAlignment::Right  ? "<w:jc w:val='right'/>"
                                                   : "";
}

std::string MakeShade(Kavari::CBlockColor ground) {
    return ground != Kavari::NoColor ? Markup("<w:shd w:val='clear' w:color='auto' w:fill='", MakeColor(ground), "'/>")
                                     : "";
}

std::string MakeFontNames(VObj::CUnicodeStringView name) {
    return Markup("<w:rFonts w:ascii='", name, "' w:hAnsi='", name, "' w:eastAsia='", name, "' w:cs='", name, "'/>");
}

std::string MakeFontEntry(VObj::CUnicodeStringView name) {
    constexpr std::string_view families[] = {"roman", "swiss", "modern"};
    const TextLayout::EFace face = Fonts::FindFaceOf(name);
    return Markup("<w:font w:name='", name, "'><w:family w:val='",
                  Fonts::IsScript(name) ? "script" : families[static_cast<std::size_t>(face)], "'/><w:pitch w:val='",
                  face == TextLayout::EFace::Monospaced ? "fixed" : "variable", "'/></w:font>");
}

/// Programs that know `w15` have the fonts of offices. Others would take any for those that they lack, so they are told
/// which.
static std::string MakeChoice(const std::string& ofOffices, const std::string& ofOthers) {
    return ofOffices == ofOthers
               ? ofOffices
               : Markup("<mc:AlternateContent><mc:Choice Requires='w15'>", ofOffices, "</mc:Choice><mc:Fallback>",
                        ofOthers, "</mc:Fallback></mc:AlternateContent>");
}

static std::string MakeFonts(VObj::CUnicodeStringView name) {
    const VObj::CUnicodeStringView common = GetStretchedFont(name).name;
    return MakeChoice(MakeFontNames(name), MakeFontNames(common.empty() ? name : common));
}

/// How wide letters are, per cent.
static std::string MakeScaling(const TextLayout::CCharParams& params, const TextLayout::CCharParams& style) {
    const auto shareOf = [](VObj::CUnicodeStringView fontName, bool isBold) {
        const CStretchedFont font = GetStretchedFont(fontName);
        return isBold ? font.boldWidth : font.width;
    };
    const VObj::CUnicodeString& font = params.fontName.empty() ? style.fontName : params.fontName;
    const auto make = [](int32_t scaling, int32_t usual) {
        return scaling != usual ? Markup("<w:w w:val='", std::clamp(scaling, 1, 600), "'/>") : "";
    };
    const int32_t own = params.scaling / 10;
    return MakeChoice(make(own, 100),
                      make(own * shareOf(font, params.isBold) / 100, shareOf(style.fontName, style.isBold)));
}

std::string MakeRunProperties(const TextLayout::CCharParams& params, bool isRightToLeft, std::string_view language,
                              const TextLayout::CCharParams& style) {
    std::string properties;
    const auto add = [&](bool isSet, std::string_view element) { properties += isSet ? element : ""; };
    if (!params.fontName.empty() && params.fontName != style.fontName) {
        properties += MakeFonts(params.fontName);
    }
    add(params.isBold != style.isBold, params.isBold ? "<w:b/><w:bCs/>" : "<w:b w:val='0'/><w:bCs w:val='0'/>");
    add(params.isItalic != style.isItalic, params.isItalic ? "<w:i/><w:iCs/>" : "<w:i w:val='0'/><w:iCs w:val='0'/>");
    add(params.isSmallCapitals, "<w:smallCaps/>");
    add(params.isStruckOut, "<w:strike/>");
    if (params.textColor != style.textColor) {
        properties += Markup("<w:color w:val='",
                             params.textColor != Kavari::NoColor ? MakeColor(params.textColor) : "auto", "'/>");
    }
    if (params.spacing != 0) {
        properties += Markup("<w:spacing w:val='", params.spacing, "'/>");
    }
    properties += MakeScaling(params, style);
    if (params.size > 0 && params.size != style.size) {
        const int32_t halfPoints = std::max(params.size / 10, 2);
        properties += Markup("<w:sz w:val='", halfPoints, "'/><w:szCs w:val='", halfPoints, "'/>");
    }
    add(params.isUnderlined, "<w:u w:val='single'/>");
    properties += MakeShade(params.backgroundColor);
    add(params.isSubscript, "<w:vertAlign w:val='subscript'/>");
    add(params.isSuperscript && !params.isSubscript, "<w:vertAlign w:val='superscript'/>");
    add(isRightToLeft, "<w:rtl/>");
    add(!language.empty(), Markup("<w:lang w:val='", language, "'/>"));
    return properties.empty() ? "" : "<w:rPr>" + properties + "</w:rPr>";
}

std::string MakeLanguage(const VObj::COptional<CLocale>& locale) {
    std::string language;
    for (const char* const script : {"val", "eastAsia", "bidi"}) {
        language += locale ? Markup(" w:", script, "='", locale->language, "-", locale->country, "'") : "";
    }
    return language.empty() ? language : "<w:lang" + language + "/>";
}

std::string MakeRunText(VObj::CUnicodeStringView text, std::string_view element) {
    std::string elements;
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t end = std::min(text.find_first_of(u"\n\t\u00AD", from), text.size());
        if (end > from) {
            elements +=
                Markup("<", element, " xml:space='preserve'>", text.substr(from, end - from), "</", element, ">");
        }
        if (end < text.size()) {
            elements += text[end] == u'\n' ? "<w:br/>" : text[end] == u'\t' ? "<w:tab/>" : "<w:softHyphen/>";
        }
        from = end + 1;
    }
    return elements;
}

std::string MakeTabs(const VObj::CArray<CTabStop>& tabs) {
    std::string stops;
    for (const CTabStop& tab : tabs) {
        stops +=
            Markup("<w:tab w:val='", tab.kind, tab.hasDots ? "' w:leader='dot" : "", "' w:pos='", tab.position, "'/>");
    }
    return stops.empty() ? stops : "<w:tabs>" + stops + "</w:tabs>";
}

std::string MakeRoom(const CParagraphLooks& looks) {
    std::string room = Markup("<w:spacing w:before='", looks.spaceBefore, "' w:after='", looks.spaceAfter, "'");
    room += looks.lineShare > 0      ? Markup(" w:line='", looks.lineShare * 240 / 100, "' w:lineRule='auto'/>")
            : looks.lineDistance > 0 ? Markup(" w:line='", looks.lineDistance, "' w:lineRule='exact'/>")
                                     : "/>";
    if (looks.indent != 0 || looks.firstLineIndent != 0 || looks.endIndent != 0) {
        room += Markup("<w:ind w:left='", looks.indent, "' w:right='", looks.endIndent,
                       looks.firstLineIndent < 0 ? "' w:hanging='" : "' w:firstLine='", std::abs(looks.firstLineIndent),
                       "'/>");
    }
    return room;
}

std::string MakeTableProperties(const CTableLooks& looks, int32_t leftMargin) {
    std::string properties = "<w:tblPr>";
    if (looks.place) {
        // Some programs forget the places of low tables, unless they are counted from the margin: to the text in them.
        const int32_t left = looks.place->left + looks.padding - leftMargin;
        properties += Markup("<w:tblpPr w:vertAnchor='page' w:horzAnchor='margin' w:tblpX='", left != 0 ? left : 1,
                             "' w:tblpY='", std::max(looks.place->top, 1), "'/>");
    }
    // Columns are told from left to right. Unless that is said, some programs turn the tables of texts from the right.
    properties += "<w:bidiVisual w:val='off'/><w:tblW w:w='0' w:type='auto'/>";
    properties += looks.left != 0 ? Markup("<w:tblInd w:w='", looks.left, "' w:type='dxa'/>") : "";
    properties += "<w:tblBorders>";
    for (const char* const side : {"top", "left", "bottom", "right", "insideH", "insideV"}) {
        properties += looks.hasLines ? MakeStroke(side, looks.lines.usual) : Markup("<w:", side, " w:val='none'/>");
    }
    properties +=
        Markup("</w:tblBorders><w:tblLayout w:type='fixed'/><w:tblCellMar><w:left w:w='", looks.padding,
               "' w:type='dxa'/><w:right w:w='", looks.padding, "' w:type='dxa'/></w:tblCellMar></w:tblPr><w:tblGrid>");
    for (const int32_t width : looks.widths) {
        properties += Markup("<w:gridCol w:w='", width, "'/>");
    }
    return properties + "</w:tblGrid>";
}

std::string MakeCellProperties(const CTableCell& cell, const CTableLooks& looks, int32_t width, int32_t columnCount,
                               const CCellPart& part) {
    std::string properties = Markup("<w:tcPr><w:tcW w:w='", width, "' w:type='dxa'/>");
    properties += columnCount > 1 ? Markup("<w:gridSpan w:val='", columnCount, "'/>") : "";
    properties += cell.GetRowCount() <= 1 ? ""
                  : part.isFirst          ? "<w:vMerge w:val='restart'/>"
                                          : "<w:vMerge w:val='continue'/>";
    properties += MakeBorders(cell, looks, part);
    properties += MakeShade(cell.ground);
    properties += cell.content.turn == ETurn::Clockwise          ? "<w:textDirection w:val='btLr'/>"
                  : cell.content.turn == ETurn::CounterClockwise ? "<w:textDirection w:val='tbRl'/>"
                                                                 : "";
    return properties + "</w:tcPr>";
}

}  // namespace OcrExport
