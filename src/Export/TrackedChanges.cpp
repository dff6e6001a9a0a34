#include "Export/TrackedChanges.h"

#include "Document/Pages/BatchPages.h"
#include "Foundation/ForeignCalls.h"
#include "Library/LanguageConstants.h"

namespace Kavari {

void CTrackChangesIntroPage::SetFont(VObj::CUnicodeStringView name, int32_t size) {
    fontName = name;
    fontSize = size;
}

void CTrackChangesIntroPage::AddBreak() {
    paragraphs.resize(std::max<std::size_t>(paragraphs.size(), 1) + 1);
}

void CTrackChangesIntroPage::AddLine(VObj::CUnicodeStringView text, VObj::CEnumSet<TIntroLineStyle> styles) {
    VObj::Verify(!text.empty());
    paragraphs.resize(std::max<std::size_t>(paragraphs.size(), 1));
    Export::CIntroRun& run = paragraphs.back().emplace_back();
    run.text = text;
    run.isBold = styles.Has(TIntroLineStyle::Bold);
}

VObj::CArray<Export::CIntroParagraph> CTrackChangesIntroPage::GetParagraphs() const {
    VObj::CArray<Export::CIntroParagraph> result = paragraphs;
    for (Export::CIntroParagraph& paragraph : result) {
        for (Export::CIntroRun& run : paragraph) {
            run.fontName = fontName;
            run.fontSize = 2 * fontSize;
            run.languageId = languageId.value_or(GetDefaultLanguageId());
        }
    }
    return result;
}

VObj::CArray<Export::CTrackedChange> CTrackChangesTranslator::GetTrackedChanges(const Export::CTextPosition& from,
                                                                                const Export::CTextPosition& to) {
    Check(from);
    Check(to);
    auto changes = CallForeign([&] { return source.GetTrackedChanges(from, to); });
    for (const Export::CTrackedChange& change : changes) {
        Check(change.begin);
        Check(change.end);
    }
    return changes;
}

void CTrackChangesTranslator::Check(const Export::CTextPosition& position) const {
    VObj::Verify(position != Export::CTextPosition{.page = position.page} &&
                 pages.GetPageById(position.page) != nullptr);
}

}  // namespace Kavari
