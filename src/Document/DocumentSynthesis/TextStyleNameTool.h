#pragma once

#include <Export/IExporter.h>
#include <Kavari/ITextStyleNameTool.h>

namespace Kavari {

/// Numbers the styles that have no name yet, from 1 on for each role and level, behind those that were numbered before.
void NameStyles(TextLayout::IStyleCollection& styles);

/// See ITextStyleNameTool.h. For exporters it finds styles by their ids, as long as a `CTextStyleNameToolStyles` lives.
class CTextStyleNameTool final : public ITextStyleNameTool, public Export::IStyleNameSupport {
public:
    VObj::CUnicodeString MakeStyleName(const TextLayout::CCharacterStyle& style,
                                       const TextLayout::CParagraphStyle& paragraphStyle) override;
    VObj::CUnicodeString GetStyleName(const TextLayout::CParagraphStyle& style) override;
    bool IsCustomStyle(const TextLayout::CParagraphStyle& style) override;

    VObj::CUnicodeString GetGeneratedStyleNameById(const VObj::CGuid& id) override;
    VObj::CUnicodeString GetStyleNameById(const VObj::CGuid& id) override;

private:
    friend class CTextStyleNameToolStyles;
    VObj::CPtr<TextLayout::IStyleCollection> styles;
};

/// Gives the tool the styles of a document for a scope.
class CTextStyleNameToolStyles {
public:
    CTextStyleNameToolStyles(VObj::CPtr<CTextStyleNameTool> usedTool, VObj::CPtr<TextLayout::IStyleCollection> styles);
    CTextStyleNameToolStyles(const CTextStyleNameToolStyles&) = delete;
    CTextStyleNameToolStyles& operator=(const CTextStyleNameToolStyles&) = delete;
    ~CTextStyleNameToolStyles() { tool->styles = nullptr; }

private:
    const VObj::CPtr<CTextStyleNameTool> tool;
};

}  // namespace Kavari
