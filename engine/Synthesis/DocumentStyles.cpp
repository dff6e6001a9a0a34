#include "Synthesis/DocumentStyles.h"

#include <TextLayout/StyleNames.h>

#include <cmath>

namespace Synthesis {

using TextLayout::CCharacterStyle;
using TextLayout::CCharParams;
using TextLayout::CCharParamSet;
using TextLayout::CParagraphFormat;
using TextLayout::CParagraphStyle;
using TextLayout::ECharParam;
using TextLayout::EStyleRole;

namespace {

template <class Counts>
auto FindMost(const Counts& counts) {
    return std::ranges::max_element(counts, {}, [](const auto& entry) { return entry.second; })->first;
}

template <class Style>
const Style* FindStyle(const VObj::CArray<Style>& styles, const VObj::CGuid& id) {
    const auto found = std::ranges::find(styles, id, &Style::id);
    return found != styles.end() ? &*found : nullptr;
}

/// Whether somebody has named it.
bool IsNamed(const CParagraphStyle& style) {
    return !style.name.empty() && !TextLayout::ParseStyleName(style.name);
}

}  // namespace

CDocumentStyles::CDocumentStyles(const CDocumentFacts& documentFacts, const CDocumentPlan& documentPlan,
                                 const CLetterLooks& letterLooks, TextLayout::IStyleCollection& documentStyles,
                                 bool documentBeginsAnew)
    : facts(documentFacts),
      plan(documentPlan),
      looks(letterLooks),
      collection(documentStyles),
      beginsAnew(documentBeginsAnew),
      oldCharacterStyles(documentStyles.GetCharacterStyles()),
      styleOf(facts.paragraphs.size()) {
    for (int32_t i = 0; i < collection.GetCount(); ++i) {
        oldStyles.push_back(collection.GetAt(i));
    }
    const CGroupKey body{EStyleRole::Text, -1, plan.GetClasses().GetBodyIndex()};
    std::map<CGroupKey, CGroup> groups = GroupParagraphs();
    MakeStyle(body, groups[body]);
    groups.erase(body);
    for (const auto& [key, group] : groups) {
        MakeStyle(key, group);
    }
    TakeOverIds();
    std::ranges::for_each(styles, [this](const CParagraphStyle& style) { AddCharacterStyles(style); });
}

std::map<CDocumentStyles::CGroupKey, CDocumentStyles::CGroup> CDocumentStyles::GroupParagraphs() const {
    std::map<CGroupKey, CGroup> groups;
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        CGroup& group = groups[FindGroup(i)];
        group.paragraphs.push_back(i);
        if (plan.Get(i).role != EStyleRole::Text && !plan.Get(i).chosenStyle.IsNull()) {
            group.chosenStyle = plan.Get(i).chosenStyle;
            continue;
        }
        if (plan.GetClasses().GetClassOf(i) >= 0) {
            const CLetterFacts& letters = facts.paragraphs[i].letters;
            group.letters[{plan.GetClasses().GetClassOf(i), letters.script, letters.fileFont}] += letters.count;
        }
        CParagraphFormat format = plan.Get(i).format;
        format.listLevel.reset();
        format.goesOn = false;
        group.formats[format] += std::ssize(facts.paragraphs[i].lines) - 1;  // a single line tells little
    }
    return groups;
}

/// Rare letters get no style of their own, and neither do those that only are bolder or more slanted than the usual
/// ones.
CDocumentStyles::CGroupKey CDocumentStyles::FindGroup(std::size_t paragraph) const {
    const CParagraphPlan& own = plan.Get(paragraph);
    const CLetterClasses& classes = plan.GetClasses();
    if (own.role != EStyleRole::Text) {
        return {own.role, own.level, -1};
    }
    const CLetterClass* const letters = classes.Find(paragraph);
    const bool isOwn =
        letters != nullptr && (letters->isKnown || letters->letterCount * 100 >= classes.CountLetters()) &&
        (letters->face != classes.GetBody().face || std::abs(letters->size / classes.GetBody().size - 1) >= 0.07);
    return {own.role, -1, isOwn ? classes.GetClassOf(paragraph) : classes.GetBodyIndex()};
}

void CDocumentStyles::MakeStyle(const CGroupKey& key, const CGroup& group) {
    CParagraphStyle style;
    style.role = key.role;
    style.level = key.level;
    if (!group.letters.empty()) {
        const auto& [letterClass, script, fileFont] = FindMost(group.letters);
        style.params = looks.Get(key.letterClass >= 0 ? key.letterClass : letterClass, script);
        if (!fileFont.empty()) {
            style.params.fontName = looks.Replace(fileFont, script);
        }
    } else if (!group.chosenStyle.IsNull()) {
        style = *FindStyle(oldStyles, group.chosenStyle);
    } else {
        style.params = looks.Get(plan.GetClasses().GetBodyIndex(), EScript::European);
    }
    if (!group.formats.empty()) {
        style.format = FindMost(group.formats);
    }
    for (const std::size_t paragraph : group.paragraphs) {
        styleOf[paragraph] = static_cast<int32_t>(styles.size());
    }
    styles.push_back(std::move(style));
}

/// Whether a document that goes on may use an old style where it would make this one.
bool CDocumentStyles::IsLike(const CParagraphStyle& style, const CParagraphStyle& old) const {
    const bool isSameLook = old.params.fontName == style.params.fontName &&
                            std::abs(old.params.size - style.params.size) <= 10 &&
                            old.params.isBold == style.params.isBold && old.params.isItalic == style.params.isItalic;
    return old.role == style.role && old.level == style.level && (style.role != EStyleRole::Text || isSameLook);
}

/// An old style that is as good as this one, which a document that begins anew can't use twice.
const CParagraphStyle* CDocumentStyles::FindEqual(const CParagraphStyle& style,
                                                  const std::set<VObj::CGuid>& taken) const {
    const auto isEqual = [&](const CParagraphStyle& old) {
        return beginsAnew ? !taken.contains(old.id) && old.role == style.role && old.level == style.level &&
                                old.params == style.params && old.format == style.format
                          : IsLike(style, old);
    };
    const auto found = std::ranges::find_if(oldStyles, isEqual);
    return found != oldStyles.end() ? &*found : nullptr;
}

/// Whether these have the style, or letters that differ from it.
bool CDocumentStyles::IsAmong(const std::set<VObj::CGuid>& usedStyles, const CParagraphStyle& old) const {
    return std::ranges::any_of(usedStyles, [&](const VObj::CGuid& id) {
        const CCharacterStyle* const style = FindStyle(oldCharacterStyles, id);
        return id == old.id || (style != nullptr && style->paragraphStyle == old.id);
    });
}

/// Whether it is not only for letters that somebody has given it.
bool CDocumentStyles::IsOurs(const CParagraphStyle& old) const {
    return IsAmong(facts.stylesFound, old) || !IsAmong(facts.stylesByHand, old);
}

/// An old style that was for the same, with letters of the nearest size.
const CParagraphStyle* CDocumentStyles::FindNearest(const CParagraphStyle& style,
                                                    const std::set<VObj::CGuid>& taken) const {
    const auto distance = [&](const CParagraphStyle& old) { return std::abs(old.params.size - style.params.size); };
    const CParagraphStyle* nearest = nullptr;
    for (const CParagraphStyle& old : oldStyles) {
        const bool isForTheSame = !taken.contains(old.id) && old.role == style.role && old.level == style.level;
        if (isForTheSame && (nearest == nullptr || distance(old) < distance(*nearest)) && IsOurs(old) &&
            (!IsNamed(old) || IsLike(style, old))) {
            nearest = &old;
        }
    }
    return nearest;
}

void CDocumentStyles::TakeOverIds() {
    const CParagraphStyle& plain = *FindStyle(oldStyles, TextLayout::DefaultStyleId);
    if (beginsAnew || plain.params.size == 0) {
        styles.front().id = plain.id;
        styles.front().name = plain.name;
    } else {
        styles.front() = plain;
    }
    const std::span others = std::span(styles).subspan(1);
    std::set<VObj::CGuid> taken{plain.id};
    std::ranges::transform(others, std::inserter(taken, taken.end()), &CParagraphStyle::id);  // the chosen ones
    for (CParagraphStyle& style : others) {
        const CParagraphStyle* const equal = style.id.IsNull() ? FindEqual(style, taken) : nullptr;
        if (equal != nullptr) {
            style = *equal;
            taken.insert(style.id);
        }
    }
    for (CParagraphStyle& style : others) {
        if (!style.id.IsNull()) {
            continue;
        }
        const CParagraphStyle* const nearest = beginsAnew ? FindNearest(style, taken) : nullptr;
        if (nearest != nullptr && IsNamed(*nearest)) {
            style = *nearest;  // whoever has named it wants it as it is
        } else {
            style.id = nearest != nullptr ? nearest->id : VObj::CGuid::Create();
            style.name = nearest != nullptr ? nearest->name : VObj::CUnicodeString();
        }
        taken.insert(style.id);
    }
}

/// One for each way in which single words may differ.
void CDocumentStyles::AddCharacterStyles(const CParagraphStyle& style) {
    for (const CCharParamSet overridden : {CCharParamSet{ECharParam::Bold}, CCharParamSet{ECharParam::Italic},
                                           CCharParamSet{ECharParam::Bold, ECharParam::Italic}}) {
        CCharacterStyle changed{{}, style.id, style.params, overridden};
        changed.params.isBold ^= overridden.Has(ECharParam::Bold);
        changed.params.isItalic ^= overridden.Has(ECharParam::Italic);
        const auto old = std::ranges::find_if(oldCharacterStyles, [&](const CCharacterStyle& each) {
            return each.paragraphStyle == style.id && each.overridden == overridden &&
                   each.params.IsEqual(changed.params, overridden);
        });
        changed.id = old != oldCharacterStyles.end() ? old->id : VObj::CGuid::Create();
        if (FindStyle(characterStyles, changed.id) == nullptr) {
            characterStyles.push_back(std::move(changed));
        }
    }
}

VObj::CGuid CDocumentStyles::Use(const CParagraphStyle& style, bool isBold, bool isItalic) {
    CCharParamSet overridden;
    overridden.Set(ECharParam::Bold, isBold != style.params.isBold);
    overridden.Set(ECharParam::Italic, isItalic != style.params.isItalic);
    if (overridden.IsEmpty()) {
        return style.id;
    }
    const auto found = std::ranges::find_if(characterStyles, [&](const CCharacterStyle& each) {
        return each.paragraphStyle == style.id && each.overridden == overridden;
    });
    used.insert(found->id);
    return found->id;
}

/// Whether a document that begins anew keeps a style that it has no use for.
bool CDocumentStyles::IsKept(const CParagraphStyle& old) const {
    return IsNamed(old) || IsAmong(facts.stylesByHand, old);
}

void CDocumentStyles::StoreNew() {
    Store([](const CParagraphStyle&) { return true; }, [](const CCharacterStyle&) { return true; });
}

void CDocumentStyles::DropUnused() {
    Store([this](const CParagraphStyle& old) { return !beginsAnew || IsKept(old); },
          [this](const CCharacterStyle& style) {
              const bool wasThere = FindStyle(oldCharacterStyles, style.id) != nullptr;
              return used.contains(style.id) || facts.stylesByHand.contains(style.id) || (wasThere && !beginsAnew);
          });
}

template <class IsKeptStyle, class IsKeptCharacterStyle>
void CDocumentStyles::Store(IsKeptStyle&& isKept, IsKeptCharacterStyle&& isCharacterStyleKept) {
    CStyles all;
    VObj::CArray<CCharacterStyle> allCharacterStyles;
    const auto add = [&](const CParagraphStyle& style) {
        if (FindStyle(all, style.id) == nullptr) {
            all.push_back(style);
            // Whoever commits the styles names them.
            const auto stored = collection.FindParagraphStyle(style.id);
            all.back().name = stored ? stored->name : style.name;
        }
    };
    const auto addCharacterStyle = [&](const CCharacterStyle& style) {
        if (FindStyle(allCharacterStyles, style.id) == nullptr && FindStyle(all, style.paragraphStyle) != nullptr &&
            isCharacterStyleKept(style)) {
            allCharacterStyles.push_back(style);
        }
    };
    if (!beginsAnew) {  // the order stays
        for (const CParagraphStyle& old : oldStyles) {
            const CParagraphStyle* const changed = FindStyle(styles, old.id);
            add(changed != nullptr ? *changed : old);
        }
        std::ranges::for_each(oldCharacterStyles, addCharacterStyle);
    }
    std::ranges::for_each(styles, add);
    for (const CParagraphStyle& old : oldStyles) {
        if (isKept(old)) {
            add(old);
        }
    }
    std::ranges::for_each(characterStyles, addCharacterStyle);
    std::ranges::for_each(oldCharacterStyles, addCharacterStyle);
    collection.SetStyles(std::move(all), std::move(allCharacterStyles));
}

}  // namespace Synthesis
