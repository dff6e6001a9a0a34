#include "Document/DocumentSynthesis/TextStyleNameTool.h"

#include "Foundation/Messages.h"

#include <TextLayout/StyleNames.h>

#include <cmath>

namespace Kavari {

using TextLayout::CCharacterStyle;
using TextLayout::CCharParams;
using TextLayout::CParagraphStyle;
using TextLayout::ECharParam;
using VObj::CUnicodeString;
using VObj::UnicodeStr;
using VObj::Verify;

namespace {

/// In the order of `EStyleRole`.
const VObj::TMessage<0>* const RoleNames[] = {
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_TEXT,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_TABLE_TEXT,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_HEADING,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_TABLE_HEADING,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_PICTURE_CAPTION,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_TABLE_CAPTION,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_TABLE_OF_CONTENTS,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_FOOTNOTE,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_ENDNOTE,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_RUNNING_TITLE,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_GARBAGE,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_OTHER,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_BARCODE,
    &MSG_KV_FONT_STYLE_NAME_BY_ROLE_HEADING_NUMBER,
};

/// "Heading", "Heading (2)", "Heading 1" or "Heading 1 (2)".
CUnicodeString BuildStyleName(const CParagraphStyle& style, int32_t number) {
    const auto role = static_cast<std::size_t>(style.role);
    Verify(role < std::size(RoleNames) && number >= 1);
    const CUnicodeString name = RoleNames[role]->UnicodeStr();
    const CUnicodeString level = UnicodeStr(style.level);
    if (style.level < 0) {
        return number == 1 ? MSG_KV_FONT_STYLE_NAME_TEMPLATE_ROLE.SubstParam(name)
                           : MSG_KV_FONT_STYLE_NAME_TEMPLATE_ROLE_NUMBER.SubstParam(name, UnicodeStr(number));
    }
    return number == 1 ? MSG_KV_FONT_STYLE_NAME_TEMPLATE_ROLE_LEVEL.SubstParam(name, level)
                       : MSG_KV_FONT_STYLE_NAME_TEMPLATE_ROLE_LEVEL_NUMBER.SubstParam(name, level, UnicodeStr(number));
}

/// Points with one digit behind the point, if that is not 0.
CUnicodeString SizeText(int32_t size) {
    const int32_t tenths = static_cast<int32_t>(std::lround(size / 2.0));
    return UnicodeStr(tenths / 10) + (tenths % 10 != 0 ? u"." + UnicodeStr(tenths % 10) : CUnicodeString());
}

CUnicodeString NameChange(ECharParam field, const CCharParams& params) {
    const auto choose = [](bool isSet, const auto& set, const auto& notSet) {
        return isSet ? set.UnicodeStr() : notSet.UnicodeStr();
    };
    switch (field) {
        case ECharParam::FontName:
            return MSG_KV_FONT_STYLE_MODIFER_NAME.SubstParam(params.fontName);
        case ECharParam::Size:
            return MSG_KV_FONT_STYLE_MODIFER_SIZE.SubstParam(SizeText(params.size));
        case ECharParam::Bold:
            return choose(params.isBold, MSG_KV_FONT_STYLE_MODIFER_BOLD, MSG_KV_FONT_STYLE_MODIFER_NOT_BOLD);
        case ECharParam::Italic:
            return choose(params.isItalic, MSG_KV_FONT_STYLE_MODIFER_ITALIC, MSG_KV_FONT_STYLE_MODIFER_NOT_ITALIC);
        case ECharParam::SmallCapitals:
            return choose(params.isSmallCapitals, MSG_KV_FONT_STYLE_MODIFER_SMALL_CAPS,
                          MSG_KV_FONT_STYLE_MODIFER_NOT_SMALL_CAPS);
        case ECharParam::Spacing:
            return MSG_KV_FONT_STYLE_MODIFER_SPACING.SubstParam(
                UnicodeStr(static_cast<int32_t>(std::floor(params.spacing / 20.0))));
        case ECharParam::Scaling:
            return MSG_KV_FONT_STYLE_MODIFER_SCALING.SubstParam(UnicodeStr(params.scaling / 10));
        default:
            VObj::GenerateInternalError();
    }
}

}  // namespace

void NameStyles(TextLayout::IStyleCollection& styles) {
    std::map<std::pair<TextLayout::EStyleRole, int32_t>, int32_t> lastNumbers;
    for (int32_t i = 0; i < styles.GetCount(); ++i) {
        const CParagraphStyle style = styles.GetAt(i);
        if (const auto number = TextLayout::ParseStyleName(style.name)) {
            int32_t& last = lastNumbers[{style.role, style.level}];
            last = std::max(last, *number);
        }
    }
    for (int32_t i = 0; i < styles.GetCount(); ++i) {
        const CParagraphStyle style = styles.GetAt(i);
        if (style.name.empty()) {
            styles.SetStyleName(i, TextLayout::MakeStyleName(++lastNumbers[{style.role, style.level}]));
        }
    }
}

CUnicodeString CTextStyleNameTool::GetStyleName(const CParagraphStyle& style) {
    const auto number = TextLayout::ParseStyleName(style.name);
    return style.name.empty() || number ? BuildStyleName(style, number.value_or(0)) : style.name;
}

CUnicodeString CTextStyleNameTool::MakeStyleName(const CCharacterStyle& style, const CParagraphStyle& paragraphStyle) {
    using enum ECharParam;
    VObj::CArray<CUnicodeString> changes;
    for (const ECharParam field : {FontName, Size, Bold, Italic, SmallCapitals, Spacing, Scaling}) {
        if (!style.IsPlain() && style.overridden.Has(field) && !style.params.IsEqual(paragraphStyle.params, {field})) {
            changes.push_back(NameChange(field, style.params));
        }
    }
    const CUnicodeString name = GetStyleName(paragraphStyle);
    return changes.empty() ? name : name + u" + " + VObj::JoinStrings(changes, u",");
}

bool CTextStyleNameTool::IsCustomStyle(const CParagraphStyle& style) {
    return style.id != TextLayout::DefaultStyleId && !TextLayout::ParseStyleName(style.name);
}

CUnicodeString CTextStyleNameTool::GetGeneratedStyleNameById(const VObj::CGuid& id) {
    Verify(static_cast<bool>(styles));
    const auto style = styles->FindCharacterStyle(id);
    return style ? MakeStyleName(*style, *styles->FindParagraphStyle(style->paragraphStyle)) : id.UnicodeStr();
}

CUnicodeString CTextStyleNameTool::GetStyleNameById(const VObj::CGuid& id) {
    Verify(static_cast<bool>(styles));
    const auto style = styles->FindParagraphStyle(id);
    return style ? GetStyleName(*style) : id.UnicodeStr();
}

CTextStyleNameToolStyles::CTextStyleNameToolStyles(VObj::CPtr<CTextStyleNameTool> usedTool,
                                                   VObj::CPtr<TextLayout::IStyleCollection> styles)
    : tool(std::move(usedTool)) {
    Verify(static_cast<bool>(tool));
    tool->styles = std::move(styles);
}

}  // namespace Kavari
