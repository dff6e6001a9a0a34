#include "Synthesis/TextSynthezer.h"

#include "Synthesis/PageReader.h"
#include "Synthesis/PageScales.h"
#include "Synthesis/PageWriter.h"

#include <TextLayout/StyleNames.h>

namespace Synthesis {

namespace {

using TextLayout::EStyleRole;
using TextLayout::IDocumentSupplier;
using TextLayout::IPageData;
using CPageIds = VObj::CArray<Kavari::CPageId>;

/// Those that can be supplied, in the order of the document.
CPageIds FindPages(IDocumentSupplier& document) {
    CPageIds pages = document.GetAllPageIds();
    const std::set<Kavari::CPageId> supplied = document.GetPageIds();
    std::erase_if(pages, [&](Kavari::CPageId id) { return !supplied.contains(id); });
    return pages;
}

/// What a document knows from pages that were synthesised before; nothing where all begin anew.
CKnownDocument FindKnown(TextLayout::IDocumentGlobalData& data) {
    CKnownDocument known;
    const auto styles = data.GetStyles();
    const auto add = [&](const TextLayout::CParagraphStyle& style) {
        known.classes.push_back({style.params.size / 20.0, Fonts::FindFaceOf(style.params.fontName),
                                 style.params.isBold, style.params.isItalic,
                                 style.role == EStyleRole::Heading ? std::max(style.level, 0) : 0, 0, true});
    };
    const auto body = styles->FindParagraphStyle(TextLayout::DefaultStyleId);
    if (body->params.size == 0) {
        return known;
    }
    add(*body);
    for (int32_t i = 0; i < styles->GetCount(); ++i) {
        const TextLayout::CParagraphStyle style = styles->GetAt(i);
        const bool hasOwnLetters = style.role == EStyleRole::Text || style.role == EStyleRole::Heading;
        if (style.id != body->id && hasOwnLetters && style.params.size > 0) {
            add(style);
        }
    }
    known.titles = data.GetRunningTitles();
    return known;
}

/// One run over the pages of a document.
class CSynthesis {
public:
    CSynthesis(IDocumentSupplier& synthesizedDocument, const CSynthesisParams& synthesisParams,
               const Ocr::CProgress& heardProgress)
        : document(synthesizedDocument),
          params(synthesisParams),
          progress(heardProgress),
          pages(FindPages(document)),
          data(document.GetGlobalDataForWrite()) {}

    void Run(const ISynthesisFontFactories& fonts) {
        const auto read = [this](std::size_t i, IPageData& page) { CPageReader(pages[i], page, facts).Read(); };
        if (pages.empty() || !ForEachPage(read)) {
            return;
        }
        FindNeighbours();
        const bool beginsAnew = pages.size() == document.GetAllPageIds().size();
        CKnownDocument known = beginsAnew ? CKnownDocument() : FindKnown(*data);
        GuessScales(facts, known.classes.empty() ? 0 : known.classes.front().size);
        const CFontChoice choice(fonts.documentFonts ? fonts.documentFonts->GetFamilies() : std::nullopt);
        CorrectSizes(facts, choice);
        const CDocumentPlan plan(facts, params, std::move(known), *data->GetStyles());
        if (plan.GetClasses().IsEmpty()) {  // there are no letters to be set in anything
            ForEachPage([this](std::size_t i, IPageData&) { document.WriteBackPage(pages[i]); });
            return;
        }
        const CLetterLooks looks(params, choice, facts, plan.GetClasses());
        CDocumentStyles styles(facts, plan, looks, *data->GetStyles(), beginsAnew);
        styles.StoreNew();
        data->SetRunningTitles(plan.GetTitles());
        document.CommitGlobalData();  // whatever happens now, no page is without its styles
        CPageWriter writer(facts, plan, looks, styles, params);
        const auto write = [&](std::size_t i, IPageData& page) {
            writer.Write(i, page);
            document.WriteBackPage(pages[i]);
        };
        if (ForEachPage(write)) {
            styles.DropUnused();
        }
    }

private:
    IDocumentSupplier& document;
    const CSynthesisParams& params;
    const Ocr::CProgress& progress;
    const CPageIds pages;
    const VObj::CPtr<TextLayout::IDocumentGlobalData> data;
    CDocumentFacts facts;
    std::size_t doneCount = 0;

    /// A page that was moved to the front while the pages were read has none.
    void FindNeighbours() {
        const CPageIds all = document.GetAllPageIds();
        auto expected = all.begin();
        for (std::size_t i = 0; i < pages.size(); ++i) {
            const auto page = std::find(expected, all.end(), pages[i]);
            facts.pages[i].followsLast = i > 0 && page == expected && page != all.end();
            expected = page == all.end() ? page : page + 1;
        }
    }
    /// Calls `work(index, page data)` with each page supplied; false when it was stopped before one.
    template <class Function>
    bool ForEachPage(Function&& work) {
        for (std::size_t i = 0; i < pages.size(); ++i) {
            const std::size_t percent = doneCount++ * 100 / (2 * pages.size());
            if (progress && !progress(static_cast<int32_t>(percent))) {
                return false;
            }
            document.SupplyPage(pages[i]);
            const VObj::CRollback release([&] { document.ReleasePage(pages[i]); });
            work(i, *document.GetSuppliedPageData(pages[i]));
        }
        return true;
    }
};

}  // namespace

void CTextSynthezer::Synthesize(IDocumentSupplier& document, const CSynthesisParams& params,
                                const ISynthesisFontFactories& fonts, const Ocr::CProgress& progress) {
    CSynthesis(document, params, progress).Run(fonts);
    document.CommitGlobalData();
}

}  // namespace Synthesis
