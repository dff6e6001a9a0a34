/// Work that goes from page to page. Each kind of it is a function for one page; what is around that, from the lock to
/// the messages that are kept with the page, is `CBatchPageProcessor`.

#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/ITextDocumentBuilder.h"
#include "Document/Edits/PictureAnalysis.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Pages/PageSetProcessor.h"
#include "Document/Pdf/PdfExportDataExtractor.h"
#include "Document/Processor/BatchProcessor.h"
#include "Document/Processor/BlocksLoader.h"
#include "Document/Processor/CheckmarkLearning.h"
#include "Document/Processor/PageLanguagesStatisticsCalculator.h"
#include "Document/Processor/PdfPageChecks.h"
#include "Document/Processor/ReplaceStylesProcessor.h"
#include "Document/Processor/SourceLanguages.h"
#include "Document/Read/PageQuestions.h"
#include "Layout/LayoutSupport.h"
#include "Library/KavariOptions.h"
#include "Library/ProcessingStepScope.h"

#include <Kavari/ILanguageDatabase.h>

namespace Kavari {

using CCallbackPtr = VObj::CPtr<IProcessingCallback>;

namespace {

// Lets a plain function serve as a page processor, so that a new kind of page work needs a lambda
// and no class of its own.
class CPageFunctionProcessor final : public CBatchPageProcessor {
public:
    using CWork = std::function<void(CBatchPage& page, const CCallbackPtr& callback)>;

    CPageFunctionProcessor(CBatch& processedDocument, CWork pageWork)
        : CBatchPageProcessor(processedDocument), work(std::move(pageWork)) {}

protected:
    // The base class sets the page and the callback before this is called. The callback comes as a
    // reference, which is why the work needn't check it for null.
    void ProcessPage() override { work(GetPage(), CCallbackPtr(&GetCallback())); }

private:
    const CWork work;
};

// The common way for function work and for processors with a class of their own, such as the one
// that replaces styles. The processor is only borrowed and has to outlive the run, which ends
// before this returns.
CPageSetResult RunProcessor(CBatch& document, CBatchPageProcessor& processor, const CDocumentPagesArray& pages,
                            IProcessingCallback* callback, IPageProcessingListener* listener) {
    CPageSetProcessor run(document, processor, callback, listener);
    run.SetPages(MakeBatchPagesArray(pages));
    return run.Process();
}

/// The standard languages with these ids, in their order.
VObj::CArray<VObj::CUnicodeString> GetLanguageNames(const VObj::CArray<uint16_t>& ids, const IStdLanguages& known) {
    // Names follow the order of `ids`, not that of the database: for the ids 9 and 7 the name for
    // 9 comes first even if the database lists 7 before it. An id without a language adds nothing,
    // and an id given twice adds its names twice.
    VObj::CArray<VObj::CUnicodeString> names;
    for (const uint16_t id : ids) {
        for (int32_t i = 0; i < known.GetCount(); ++i) {
            // The list can also hold languages of other kinds; the cast gives null for them and
            // they are passed over. The loop doesn't stop at a match, so several languages with
            // the same id are all taken.
            const auto* const language = dynamic_cast<const IStdSimpleLanguage*>(known.GetAt(i));
            if (language != nullptr && language->GetLanguageId() == id) {
                names.push_back(language->GetName());
            }
        }
    }
    return names;
}

// Opens the picture of the page anew for each question. The sessions come from the page's own
// document, as a free function has no processor to ask; the cast raises if that document is no
// `CBatch`.
CPageQuestions OpenPage(CBatchPage& page, const CCallbackPtr& callback) {
    return {OpenPagePicture(page), dynamic_cast<CBatch&>(page.GetDocument()).GetPageSessionHolder(), callback};
}

}  // namespace

CPageSetResult CBatchProcessor::Run(const CDocumentPagesArray& pages, IProcessingCallback* callback,
                                    IPageProcessingListener* listener, CPageWork work) {
    // The processor lives on this stack frame. Work that captures local variables of the caller by
    // reference is therefore fine, since it isn't called after `Run` has returned.
    CPageFunctionProcessor processor(document, std::move(work));
    return RunProcessor(document, processor, pages, callback, listener);
}

// The return type is deduced from the body, so this definition must stand above the callers, and
// only this source can use it.
template <class Question>
auto CBatchProcessor::Ask(IDocumentPage& page, IProcessingCallback* callback, IPageProcessingListener* listener,
                          Question question) {
    // The type follows from what the question returns: a question that answers with a bool gives
    // an optional bool. It stays empty if the question is never reached or raises before it has
    // answered.
    VObj::COptional<std::invoke_result_t<Question, CBatchPage&, const CCallbackPtr&>> answer;
    const CPageSetResult result =
        Run({VObj::CPtr<IDocumentPage>(&page)}, callback, listener,
            [&](CBatchPage& asked, const CCallbackPtr& usedCallback) { answer = question(asked, usedCallback); });
    // An answer that is already there is thrown away too, since a cancelled question may have
    // stopped halfway. This is checked before the locked pages, so cancelling is not treated as an
    // error.
    if (result.Has(TPageSetResult::Cancelled)) {
        return decltype(answer)();
    }
    // The only page asked about was left out because it is locked. That is an error for the
    // caller, not an empty answer.
    if (result.Has(TPageSetResult::PagesLeft)) {
        VObj::GenerateCheck(ERR_KV_SOME_PAGES_ARE_LOCKED, GetKavariOptions()->GetProgramName());
    }
    return answer;
}

// Blocks and texts

CPageSetResult CBatchProcessor::LoadBlocks(const CDocumentPagesArray& pages, const ILayout& layout,
                                           IProcessingCallback* callback, IPageProcessingListener* listener) {
    // Made once and used for all the pages of the run.
    const CBlocksLoader loader(layout);
    return Run(pages, callback, listener, [&](CBatchPage& page, const CCallbackPtr&) {
        // The order of the two conditions matters: the blocks must be loaded even when there is no
        // listener to be warned.
        if (loader.LoadInto(page) && listener != nullptr) {
            CProcessingMessage message;
            message.text = MSG_KV_BLOCKS_OUT_OF_LAYOUT.UnicodeStr();
            message.kind = EMessageKind::Warning;
            CallForeign([&] { listener->OnPageMessage(page, message); });
        }
    });
}

CPageSetResult CBatchProcessor::LoadBlocksFromFile(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path,
                                                   IProcessingCallback* callback, IPageProcessingListener* listener) {
    // The loaded layout is a temporary that lasts until the end of this statement, so it is there
    // for the whole run.
    return LoadBlocks(pages, *CLayoutSupport().LoadLayout(path), callback, listener);
}

void CBatchProcessor::SaveLayoutToFile(IDocumentPage& page, VObj::CUnicodeStringView path) {
    // Held until the file is written, so that the layout can't change meanwhile. No run is needed,
    // as the page is only read.
    const CDocumentPageLock lock{VObj::CPtr<IDocumentPage>(&page)};
    CLayoutSupport().SaveLayout(*page.GetLayout(), path);
}

CPageSetResult CBatchProcessor::DeleteText(const CDocumentPagesArray& pages, IProcessingCallback* callback,
                                           IPageProcessingListener* listener) {
    const auto result =
        Run(pages, callback, listener, [](CBatchPage& page, const CCallbackPtr&) { page.DeleteText(); });
    // Comes after the run, when the work on the pages is over. It is also done after a cancelled
    // run, because some pages may have lost their texts by then.
    ResetSynthesisUnlessLocked();
    return result;
}

CPageSetResult CBatchProcessor::DeleteLayout(const CDocumentPagesArray& pages, IProcessingCallback* callback,
                                             IPageProcessingListener* listener) {
    const auto result =
        Run(pages, callback, listener, [](CBatchPage& page, const CCallbackPtr&) { page.DeleteLayout(); });
    ResetSynthesisUnlessLocked();
    return result;
}

void CBatchProcessor::ResetSynthesisUnlessLocked() {
    // `ResetDocumentSynthesisIfIdle` insists on a lock count of zero. With the document locked the
    // reset is left out, and whether it succeeded otherwise is not asked: deleting doesn't depend
    // on it.
    if (document.GetLockCount() == 0) {
        ResetDocumentSynthesisIfIdle();
    }
}

CPageSetResult CBatchProcessor::ReplaceStyles(const CDocumentPagesArray& pages,
                                              const VObj::CMap<VObj::CGuid, VObj::CGuid>& replacements,
                                              IProcessingCallback* callback, IPageProcessingListener* listener) {
    // This work has its own processor class, so it goes to `RunProcessor` directly and not through
    // `Run`.
    CReplaceStylesProcessor processor(document, replacements);
    return RunProcessor(document, processor, pages, callback, listener);
}

CPageSetResult CBatchProcessor::LearnCheckmarks(IDocumentPage& page, IProcessingCallback* callback,
                                                IPageProcessingListener* listener) {
    // A set of one page, so that locks, messages and cancelling work as they do for many.
    return Run({VObj::CPtr<IDocumentPage>(&page)}, callback, listener,
               [&](CBatchPage& one, const CCallbackPtr& usedCallback) {
                   LearnPageCheckmarks(one, document.GetPageSessionHolder(), usedCallback);
               });
}

// Questions about many pages

TPagesAnswer<VObj::CArray<CPageTurn>> CBatchProcessor::CorrectOrientation(const CDocumentPagesArray& pages,
                                                                          IProcessingCallback* callback,
                                                                          IPageProcessingListener* listener) {
    VObj::CArray<CPageTurn> turns;
    const CPageSetResult result =
        Run(pages, callback, listener, [&](CBatchPage& page, const CCallbackPtr& usedCallback) {
            const auto data = OpenPagePicture(page);
            CPictureAnalysis analysis(*data, usedCallback, &document.GetPageSessionHolder());
            const auto turn = analysis.DetectOrientation();
            // Can be asked only after the detection. A turn from a cancelled analysis tells
            // nothing, so the page gets no entry.
            if (!analysis.IsCancelled()) {
                turns.push_back({VObj::CPtr<IDocumentPage>(&page), turn});
            }
        });
    return {result, std::move(turns)};
}

TPagesAnswer<VObj::CPtr<IDetectedTextLanguagesStatistics>> CBatchProcessor::CalculateLanguagesStatistics(
    const CDocumentPagesArray& pages, bool onlyDetected, IProcessingCallback* callback,
    IPageProcessingListener* listener) {
    // Gathers over all pages of the run; the statistics are taken from it only when the run is
    // over. After cancelling they cover the pages added until then.
    CPageLanguagesStatisticsCalculator calculator(VObj::CPtr<IDocumentOptions>(&document.GetOptions()), onlyDetected);
    const CPageSetResult result =
        Run(pages, callback, listener, [&](CBatchPage& page, const CCallbackPtr&) { calculator.AddPage(page); });
    return {result, calculator.GetStatistics()};
}

/// Whether a page has a text is found out once. As soon as one page decides for all, no other is looked at.
TPagesAnswer<bool> CBatchProcessor::CheckTextLayer(const CDocumentPagesArray& pages, TTextLayerCheck check,
                                                   IProcessingCallback* callback, IPageProcessingListener* listener) {
    // The start value is also the answer as long as no page has decided: true for `EveryPage`,
    // where one page can spoil it, and false otherwise, where one page is enough.
    const bool isForEveryPage = check == TTextLayerCheck::EveryPage;
    bool answer = isForEveryPage;
    const CPageSetResult result =
        Run(pages, callback, listener, [&](CBatchPage& page, const CCallbackPtr& usedCallback) {
            // Holds while nothing is decided. With `EveryPage` and pages that have, lack and have
            // a text, the second sets the answer to false, and the third is still visited by the
            // run but no longer examined.
            if (answer == isForEveryPage) {
                answer = false;  // also when the page can't be looked into
                // That the text layer is trusted is asked only for `EveryPage`; otherwise having
                // one is enough.
                answer = HasTextLayer(page, usedCallback) && (!isForEveryPage || IsTextLayerTrusted(page));
            }
        });
    return {result, answer};
}

void CBatchProcessor::BuildTextDocument(const CDocumentPagesArray& pages, IProcessingCallback* callback) {
    VObj::CreateObject<ITextDocumentBuilder>(u"Kavari.TextDocumentBuilder")
        ->Build(document, MakeBatchPagesArray(pages), CCallbackPtr(callback));
}

VObj::CArray<VObj::CUnicodeString> CBatchProcessor::DetectLanguages(const CDocumentPagesArray& pages,
                                                                    IProcessingCallback* callback) {
    const CBatchPagesArray asked = MakeBatchPagesArray(pages);
    // This work doesn't go through `Run`, so nobody locks the pages here. The check stands outside
    // the `try` block, so a caller that forgot the locks gets the error itself and not an empty
    // list.
    VObj::Verify(std::ranges::all_of(asked, [](const auto& page) { return page->IsLockHeld(); }));
    const CCallbackPtr host(callback);
    const CProcessingStepScope step(host);
    try {
        return GetLanguageNames(FindSourceLanguages(document, asked, host),
                                *document.GetOptions().GetLanguageDatabase()->GetStdLanguages());
    } catch (const VObj::CException& exception) {
        // The host may be null here, unlike in page work, and the error then goes out as a
        // warning. Either way the caller goes on with no languages.
        if (!host) {
            VObj::Warning(exception);
        } else {
            host->ReportMessage(MakeErrorText(exception));
        }
        return {};
    }
}

// Questions about one page

VObj::COptional<TTextGraphicsType> CBatchProcessor::DetectTextGraphics(IDocumentPage& page,
                                                                       IProcessingCallback* callback,
                                                                       IPageProcessingListener* listener) {
    return Ask(page, callback, listener, [](CBatchPage& asked, const CCallbackPtr& usedCallback) {
        return OpenPage(asked, usedCallback).DetectTextGraphicsType();
    });
}

VObj::COptional<bool> CBatchProcessor::CheckPageEmpty(IDocumentPage& page, IProcessingCallback* callback,
                                                      IPageProcessingListener* listener) {
    return Ask(page, callback, listener, [](CBatchPage& asked, const CCallbackPtr& usedCallback) {
        return OpenPage(asked, usedCallback).IsPageEmpty();
    });
}

VObj::COptional<bool> CBatchProcessor::CheckPdfDigitalSignature(IDocumentPage& page, IProcessingCallback* callback,
                                                                IPageProcessingListener* listener) {
    // The function already has the form of a question, page and callback, and needs no lambda
    // around it.
    return Ask(page, callback, listener, HasSignedPdfFile);
}

VObj::CArray<Export::CImportantArea> CBatchProcessor::GetPdfMrcData(IDocumentPage& page, IProcessingCallback* callback,
                                                                    IPageProcessingListener* listener) {
    const auto areas = Ask(page, callback, listener, [](CBatchPage& asked, const CCallbackPtr&) {
        return CPdfExportDataExtractor(*asked.GetLayout(), *asked.GetTextStorage()).GetImportantAreas();
    });
    // A cancelled question has no value and becomes an empty array, as the interface has no
    // optional here.
    return areas.value_or(VObj::CArray<Export::CImportantArea>());
}

VObj::CPtr<Image::IRegion> CBatchProcessor::DetectShadowRegion(IDocumentPage& page, IProcessingCallback* callback) {
    // No listener is offered by this method, so the run gets null for it.
    return Ask(page, callback, nullptr,
               [](CBatchPage& asked, const CCallbackPtr& usedCallback) {
                   return OpenPage(asked, usedCallback).DetectShadowRegion();
               })
        .value_or(nullptr);
}

}  // namespace Kavari
