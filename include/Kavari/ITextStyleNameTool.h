#pragma once

#include <TextLayout/IDocumentGlobalData.h>

namespace Kavari {

/// "Kavari.TextStyleNameTool": what users see as the names of styles, such as "Heading 1" and "Body text + bold".
class ITextStyleNameTool : public virtual VObj::IObject {
public:
    /// That of the paragraph style, with what is different.
    virtual VObj::CUnicodeString MakeStyleName(const TextLayout::CCharacterStyle& style,
                                               const TextLayout::CParagraphStyle& paragraphStyle) = 0;
    /// The one that somebody has given, or what the style is for. A style must have been named once, which synthesis
    /// does.
    virtual VObj::CUnicodeString GetStyleName(const TextLayout::CParagraphStyle& style) = 0;
    /// Whether somebody has named it.
    virtual bool IsCustomStyle(const TextLayout::CParagraphStyle& style) = 0;
};

}  // namespace Kavari
