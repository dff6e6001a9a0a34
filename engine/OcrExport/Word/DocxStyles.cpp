#include "OcrExport/Page/OfficeFonts.h"
#include "OcrExport/Word/DocxMarkup.h"
#include "OcrExport/Word/DocxWriter.h"

/// The styles of DOCX files, and how they number their lists.
namespace OcrExport {

using Kavari::TRtfExportOptions;

std::string CDocxWriter::MakeStyle(const CParagraphLooks& looks) {
    if (looks.headingLevel > 0) {
        return Markup("<w:pStyle w:val='Heading", looks.headingLevel,
                      looks.endsColumn ? "'/><w:keepNext w:val='0'/>" : "'/>");
    }
    if (looks.style.IsNull()) {
        return "";
    }
    return Markup("<w:pStyle w:val='Style", GetStyleNumber(looks.style), "'/>");
}

/// Nearly white letters need the ground that they stand on, which a style doesn't give.
void CDocxWriter::TakeHeadingColor(const CParagraph& paragraph, const CParagraphLooks& looks) {
    if (looks.headingLevel > 0 && !paragraph.runs.empty()) {
        constexpr uint8_t nearlyWhite = 50;
        const Kavari::CBlockColor color = GetLooks(paragraph.runs.front()).textColor;
        headingColors.try_emplace(looks.headingLevel, color.Darkness() < nearlyWhite ? Kavari::NoColor : color);
    }
}

/// The face, size, weight and colour of the style that `MakeStyle` names.
TextLayout::CCharParams CDocxWriter::GetStyleLooks(int32_t headingLevel, const VObj::CGuid& id) const {
    using TextLayout::ECharParam;
    using TextLayout::EStyleRole;
    const TextLayout::IStyleCollection* const styles = GetTools().styles;
    TextLayout::CCharParams found;
    if (styles == nullptr || IsPlain() || !Has(TRtfExportOptions::WriteStyles)) {
        return found;
    }
    const bool isNamed = headingLevel == 0 && !id.IsNull();
    auto style = styles->FindParagraphStyle(isNamed ? id : styles->GetDefaultStyleId());
    for (int32_t i = 0; headingLevel > 0 && i < styles->GetCount(); ++i) {
        const TextLayout::CParagraphStyle heading = styles->GetAt(i);
        if (heading.role == EStyleRole::Heading && std::clamp(heading.level, 1, 9) == headingLevel) {
            style = heading;
            break;
        }
    }
    if (style) {
        found.Take(style->params, {ECharParam::FontName, ECharParam::Size, ECharParam::Bold, ECharParam::Italic});
        UseOfficeFont(found, allowedFonts);
        const auto color = headingColors.find(headingLevel);
        found.textColor = color != headingColors.end() ? color->second : Kavari::NoColor;
    }
    return found;
}

/// Headings have styles that word processors know, for their tables of contents.
std::string CDocxWriter::MakeStyleSheet() {
    const TextLayout::CCharParams usual = GetStyleLooks(0, {});
    // Programs that don't read alternatives find the usual font here.
    const VObj::CUnicodeString& font = usual.fontName.empty() ? GetParams().plainTextFont : usual.fontName;
    const auto makeLooks = [&](int32_t headingLevel, const VObj::CGuid& id) {
        return MakeRunProperties(GetStyleLooks(headingLevel, id), false, {}, usual);
    };
    std::string sheet =
        Markup("<w:docDefaults><w:rPrDefault><w:rPr>", MakeFontNames(font), "<w:sz w:val='20'/><w:szCs w:val='20'/>",
               MakeLanguage(FindLocale()),
               "</w:rPr></w:rPrDefault><w:pPrDefault><w:pPr><w:widowControl/></w:pPr></w:pPrDefault></w:docDefaults>"
               "<w:style w:type='paragraph' w:default='1' w:styleId='Normal'><w:name w:val='Normal'/>",
               MakeRunProperties(usual, false), "</w:style>");
    for (int32_t level = 1; level <= 9; ++level) {
        sheet += Markup("<w:style w:type='paragraph' w:styleId='Heading", level, "'><w:name w:val='heading ", level,
                        "'/><w:basedOn w:val='Normal'/><w:pPr><w:keepNext/><w:outlineLvl w:val='", level - 1,
                        "'/></w:pPr>", makeLooks(level, {}), "</w:style>");
    }
    for (const VObj::CGuid& id : GetNamedStyles()) {
        sheet += Markup("<w:style w:type='paragraph' w:customStyle='1' w:styleId='Style", GetStyleNumber(id),
                        "'><w:name w:val='", GetStyleName(id), "'/><w:basedOn w:val='Normal'/>", makeLooks(0, id),
                        "</w:style>");
    }
    sheet += notes.empty() ? ""
                           : "<w:style w:type='character' w:styleId='FootnoteReference'><w:name w:val='footnote "
                             "reference'/><w:rPr><w:vertAlign w:val='superscript'/></w:rPr></w:style>";
    return sheet;
}

/// Each list has a numbering of its own, so that it begins as it did on the page.
std::string CDocxWriter::MakeNumbering() const {
    const VObj::CArray<CListItem>& known = GetLists();
    std::string numbering;
    for (std::size_t i = 0; i < known.size(); ++i) {
        const CListItem& item = known[i];
        constexpr std::string_view formats[] = {"bullet", "decimal", "lowerLetter", "upperLetter"};
        const bool isBullet = item.numbering == ENumbering::Bullets;
        numbering += Markup("<w:abstractNum w:abstractNumId='", i, "'><w:lvl w:ilvl='", item.level,
                            "'><w:start w:val='", item.number, "'/><w:numFmt w:val='",
                            formats[static_cast<int32_t>(item.numbering)], "'/><w:lvlText w:val='",
                            VObj::CUnicodeStringView(item.before), isBullet ? "" : Markup("%", item.level + 1),
                            VObj::CUnicodeStringView(item.after), "'/><w:lvlJc w:val='left'/></w:lvl></w:abstractNum>");
    }
    for (std::size_t i = 0; i < known.size(); ++i) {
        numbering += Markup("<w:num w:numId='", i + 1, "'><w:abstractNumId w:val='", i, "'/></w:num>");
    }
    return numbering;
}

}  // namespace OcrExport
