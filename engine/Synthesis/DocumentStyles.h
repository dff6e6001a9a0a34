#pragma once

#include "Synthesis/DocumentPlan.h"
#include "Synthesis/LetterLooks.h"

#include <map>

namespace Synthesis {

/// The styles that a document gets: one for each role and level, and for texts one for each size and face that is not
/// rare. They take over ids and names of the styles that were there, so what users have named stays, and so does a
/// document that has not changed.
class CDocumentStyles {
public:
    /// A document that begins anew drops what was there, except for what somebody has named or formatted by hand.
    /// Otherwise only styles are added that it lacks.
    CDocumentStyles(const CDocumentFacts& documentFacts, const CDocumentPlan& documentPlan,
                    const CLetterLooks& letterLooks, TextLayout::IStyleCollection& documentStyles,
                    bool documentBeginsAnew);

    const TextLayout::CParagraphStyle& GetStyleOf(std::size_t paragraph) const {
        return styles[static_cast<std::size_t>(styleOf[paragraph])];
    }
    const TextLayout::CParagraphStyle& GetBodyStyle() const { return styles.front(); }
    /// The style of letters that differ from those of a paragraph style in these two ways. It counts as used from now
    /// on.
    VObj::CGuid Use(const TextLayout::CParagraphStyle& style, bool isBold, bool isItalic);

    /// One that somebody has given letters by hand; nothing when it is gone.
    VObj::COptional<TextLayout::CCharacterStyle> FindChosen(const VObj::CGuid& id) const {
        return collection.FindCharacterStyle(id);
    }

    /// Puts all that pages may use beside the styles that were there.
    void StoreNew();
    /// Drops what no page uses any more.
    void DropUnused();

private:
    /// Its paragraphs share a style.
    struct CGroupKey {
        TextLayout::EStyleRole role;
        int32_t level;
        /// -1 where the letters don't matter.
        int32_t letterClass;

        friend auto operator<=>(const CGroupKey&, const CGroupKey&) = default;
    };
    /// How often its letters and formats occur.
    struct CGroup {
        /// By class, script and the font of a page's own file.
        std::map<std::tuple<int32_t, EScript, VObj::CUnicodeString>, int64_t> letters;
        std::map<TextLayout::CParagraphFormat, int64_t> formats;
        VObj::CArray<std::size_t> paragraphs;
        /// Of paragraphs that are what somebody has said. How they look on paper says nothing of others.
        VObj::CGuid chosenStyle;
    };
    using CStyles = VObj::CArray<TextLayout::CParagraphStyle>;

    const CDocumentFacts& facts;
    const CDocumentPlan& plan;
    const CLetterLooks& looks;
    TextLayout::IStyleCollection& collection;
    const bool beginsAnew;
    CStyles oldStyles;
    const VObj::CArray<TextLayout::CCharacterStyle> oldCharacterStyles;

    /// The body's comes first.
    CStyles styles;
    VObj::CArray<int32_t> styleOf;
    VObj::CArray<TextLayout::CCharacterStyle> characterStyles;
    std::set<VObj::CGuid> used;

    CGroupKey FindGroup(std::size_t paragraph) const;
    std::map<CGroupKey, CGroup> GroupParagraphs() const;
    void MakeStyle(const CGroupKey& key, const CGroup& group);
    bool IsLike(const TextLayout::CParagraphStyle& style, const TextLayout::CParagraphStyle& old) const;
    const TextLayout::CParagraphStyle* FindEqual(const TextLayout::CParagraphStyle& style,
                                                 const std::set<VObj::CGuid>& taken) const;
    const TextLayout::CParagraphStyle* FindNearest(const TextLayout::CParagraphStyle& style,
                                                   const std::set<VObj::CGuid>& taken) const;
    bool IsAmong(const std::set<VObj::CGuid>& usedStyles, const TextLayout::CParagraphStyle& old) const;
    bool IsOurs(const TextLayout::CParagraphStyle& old) const;
    void TakeOverIds();
    void AddCharacterStyles(const TextLayout::CParagraphStyle& style);
    bool IsKept(const TextLayout::CParagraphStyle& old) const;
    template <class IsKeptStyle, class IsKeptCharacterStyle>
    void Store(IsKeptStyle&& isKept, IsKeptCharacterStyle&& isCharacterStyleKept);
};

}  // namespace Synthesis
