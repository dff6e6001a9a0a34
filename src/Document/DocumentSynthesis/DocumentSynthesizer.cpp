#include "Document/DocumentSynthesis/DocumentSynthesizer.h"

#include "Document/Batch/BatchLock.h"
#include "Document/DocumentSynthesis/DocumentSupplier.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Records/PageEvents.h"
#include "Foundation/Messages.h"
#include "Foundation/Tools/PageRanges.h"
#include "Options/Translators/TechnologyParamsCreator.h"

#include <Fonts/IFontServices.h>
#include <Kavari/ErrorText.h>
#include <Kavari/ISynthesisOptions.h>
#include <Synthesis/ITextSynthezer.h>
#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/ITextStorage.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

/// Holds the pages that nobody else has, and answers them. The numbers of all others are added.
CBatchPagesArray LockFreePages(CBatch& document, const CDocumentPagesArray& pages, CBatchPagesLock& held,
                               VObj::CArray<int32_t>& lockedNumbers) {
    CBatchPagesArray free = MakeBatchPagesArray(pages);
    CBatchLock lock(document);
    RemoveDeletedPages(free);
    std::erase_if(free, [&](const auto& page) {
        const bool isLockedElsewhere = page->IsLocked() && !page->IsLockHeld();
        if (isLockedElsewhere) {
            lockedNumbers.push_back(page->GetIndex());
        }
        return isLockedElsewhere;
    });
    held.AddPages(free);
    lock.Unlock();
    return free;
}

/// Synthesised pages that follow another one than before: they may have gone on with its text. The fast mode leaves
/// texts alone.
CBatchPagesArray FindMovedPages(CBatch& document) {
    const auto attributes = document.GetOptions().GetSynthesisOptions()->GetAttributes();
    if (!attributes.Has(TSynthesisOptions::DetectOverflowingParagraphs) ||
        attributes.Has(TSynthesisOptions::FastMode)) {
        return {};
    }
    const std::set<CUniquePageId> moved = document.EntireDocumentData().SynthesisData().FindMovedPages();
    CBatchPagesArray found;
    std::ranges::copy_if(document.Pages().GetPages(), std::back_inserter(found), [&](const auto& page) {
        return !page->HasNoSynthesisEvent() && moved.contains(page->GetUniquePageId());
    });
    return found;
}

CDocumentPagesArray WithFreePages(CDocumentPagesArray pages, const CBatchPagesArray& added) {
    for (const VObj::CPtr<CBatchPage>& page : added) {
        const bool isFree = !page->IsLocked() || page->IsLockHeld();
        if (isFree &&
            std::ranges::find(pages, page.Get(), [](const auto& each) { return each.Get(); }) == pages.end()) {
            pages.push_back(page);
        }
    }
    return pages;
}

/// The styles that must not go, though a synthesis of the whole document drops those that no text has any more.
class CKeptStyles {
public:
    explicit CKeptStyles(CBatchDocumentData& data) : styles(data.GetGlobalData()->GetStyles()) {
        if (data.MustKeepStyles()) {
            for (int32_t i = 0; i < styles->GetCount(); ++i) {
                paragraphStyles.push_back(styles->GetAt(i));
            }
            characterStyles = styles->GetCharacterStyles();
        }
    }
    void AddDropped() {
        for (const TextLayout::CParagraphStyle& style : paragraphStyles) {
            if (!styles->FindParagraphStyle(style.id)) {
                styles->AddParagraphStyle(style);
            }
        }
        for (const TextLayout::CCharacterStyle& style : characterStyles) {
            if (!styles->FindCharacterStyle(style.id)) {
                styles->AddCharacterStyle(style);
            }
        }
    }

private:
    const VObj::CPtr<TextLayout::IStyleCollection> styles;
    VObj::CArray<TextLayout::CParagraphStyle> paragraphStyles;
    VObj::CArray<TextLayout::CCharacterStyle> characterStyles;
};

/// The document is one of these pages from now on. Moved ones that the run has not come to, or that somebody else has,
/// are left out, so that the next run finds them.
void NotePages(CBatchDocumentData& data, const CBatchPagesArray& moved) {
    std::set<CUniquePageId> left;
    for (const VObj::CPtr<CBatchPage>& page : moved) {
        if (page->GetAttributes().documentDataVersion != data.GetGlobalDataVersion()) {
            left.insert(page->GetUniquePageId());
        }
    }
    data.UpdateGlobalDataPages(left);
}

}  // namespace

bool LacksStyles(CBatchPage& page) {
    return page.GetAttributes().flags.Has(TPageFlag::HasTextStorage) &&
           page.GetItem<TextLayout::ITextStorage>(TDocumentPageDataType::TextStorage)->NeedsStyles();
}

CBatchPagesArray FindPagesToSynthesize(CBatch& document, const CBatchPagesArray& pages) {
    // Data that were lost begin anew, for no pages.
    const bool areLost = document.EntireDocumentData().SynthesisData().GetGlobalDataPages().empty();
    CBatchPagesArray found;
    for (const auto& page : pages) {
        if (page->IsDocumentSynthesisRequired()) {
            found.push_back(page);
        } else if (areLost) {
            if (LacksStyles(*page)) {
                found.push_back(page);
            }
            page->TrySaveAndUnload();  // memory is for few pages
        }
    }
    return found;
}

void CDocumentSynthesizer::Synthesize(const CDocumentPagesArray& pages, IProcessingCallback* callback) {
    CSynthesisStage stage(callback);
    const auto tryTo = [&stage](const auto& step) {
        try {
            return step();
        } catch (const VObj::CException& exception) {
            if (!stage.HasCallback()) {
                throw;
            }
            stage.Report(MakeErrorText(exception));
            return false;
        }
    };
    // Before the pages: whoever waits for others to end their synthesis keeps nobody from his pages.
    CEntireDocumentDataLock dataLock(document.GetEntireDocumentData());
    if (!tryTo([&] {
            return dataLock.WaitAndLock({TEntireDocumentDataPart::SynthesisData}, [&] { return stage.OnProgress(-1); });
        })) {
        return;
    }
    CBatchPagesLock held;
    VObj::CArray<int32_t> lockedNumbers;
    const CBatchPagesArray moved = FindMovedPages(document);
    const CBatchPagesArray free = LockFreePages(document, WithFreePages(pages, moved), held, lockedNumbers);
    if (!lockedNumbers.empty()) {
        CProcessingMessage message;
        message.text = MSG_KV_SOME_PAGES_ARE_LOCKED_SYNTHESIS.SubstParam(FormatPageRanges(std::move(lockedNumbers)));
        message.kind = EMessageKind::Warning;
        stage.Report(message);
    }
    CMultiUndoStackGroup undoGroups;
    for (const auto& page : free) {
        undoGroups.Add(page->GetUndoManager());
    }
    tryTo([&] {
        Run(free, moved, stage);
        return true;
    });
    undoGroups.Close();
    // Whoever sees the texts has to find their styles.
    VObj::WarnAndContinue([this] { document.EntireDocumentData().SynthesisData().Flush(); });
    held.Release();
    dataLock.Unlock();
}

/// In the fast mode pages keep the looks that recognition gave them; only the document counts as synthesised.
void CDocumentSynthesizer::Run(const CBatchPagesArray& pages, const CBatchPagesArray& moved, CSynthesisStage& stage) {
    IDocumentOptions& options = document.GetOptions();
    const auto attributes = options.GetSynthesisOptions()->GetAttributes();
    const bool isFast = attributes.Has(TSynthesisOptions::FastMode);
    const CTechnologyParamsCreator creator(
        VObj::CPtr<IDocumentOptions>(&options),
        VObj::CPtr<const IDocumentDebugOptions>(&document.GetDocumentDebugOptions()));
    const CPageHash hash = ComputeSynthesisHash(options);

    const auto supplier =
        VObj::Make<CDocumentSupplier>(document, isFast ? CBatchPagesArray() : pages, CDocumentSupplier::EAccess::Write,
                                      attributes.Has(TSynthesisOptions::KeepPagesInMemory));
    supplier->SetDocumentSynthesisHash(hash);
    const VObj::CRollback finishing([&] { NotePages(document.EntireDocumentData().SynthesisData(), moved); });
    const auto fonts = creator.CreateFontParams(MakeDocumentPagesArray(pages), document.GetPdfFontNames());
    const VObj::CRollback releasingFonts(
        [] { VObj::CreateObject<Fonts::ICachedFontServices>(u"FontSupport.CacheFontServices")->ReleaseCache(); });
    CKeptStyles kept(document.EntireDocumentData().SynthesisData());
    // Exported files have the fonts that are found here, so they are looked for whoever asks.
    VObj::CreateObject<Synthesis::ITextSynthezer>(u"Synthesis.TextSynthezer")
        ->Synthesize(*supplier, creator.CreateSynthesisParams(), *fonts,
                     [&](int32_t percent) { return stage.OnProgress(percent); });
    kept.AddDropped();
    if (isFast) {
        std::ranges::for_each(pages, [&](const auto& page) { page->SetDocumentSynthesisHash(hash); });
    }
}

}  // namespace Kavari
