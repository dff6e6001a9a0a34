#pragma once

#include "Document/Read/BatchPageDataTranslator.h"
#include "Document/Read/PageForParams.h"
#include "Document/Read/ProcessingCallbacks.h"

#include <Kavari/PageReadRequest.h>

namespace Kavari {

/// Analyses or recognises one page, one of the two for each object. It works on copies of the page's data and gives the
/// new ones to whoever has the page.
///
///     CDPLayoutProcessor processor(data, sessions, request);
///     if (processor.PrepareAnalysis()) {
///         processor.Analyze(callback);
///         ... processor.TakeResults() ...
///     }
///
/// What the engine raises passes through.
class CDPLayoutProcessor {
public:
    using CBlockIds = CPageReadRequest::CBlockIds;

    /// The sessions outlive this. The document's data give texts their styles, and may be null.
    CDPLayoutProcessor(VObj::CPtr<IPageProcessingData> pageData, CPageSessionHolder& sessions,
                       CPageReadRequest pageRequest,
                       VObj::CPtr<TextLayout::IDocumentGlobalData> documentData = nullptr);

    /// Answers whether there is anything to analyse.
    bool PrepareAnalysis();
    void Analyze(IDPLayoutProcessorCallback& callback);

    /// The skipped blocks stay as they are. Answers whether there is anything to recognise.
    bool PrepareRecognition(CBlockIds skippedBlocks);
    void Recognize(IDPLayoutProcessorCallback& callback);

    /// Whether somebody has stopped the work: part of it is missing then.
    bool IsCancelled() const noexcept { return isCancelled; }
    /// All data of the page's layout, where null stands for none.
    CPageItemObjects TakeResults();

    /// The data of the page that the work begins with.
    static CPageDataTypes GetTakenItems(const CPageReadRequest& request, bool isRecognition, bool hasSignificantBlocks,
                                        bool hasSkippedBlocks);

private:
    using CPeerBlocks = CDocumentProcessingSession::CBlocks;
    using CProgress = CMultiDPProcessingCallback;

    const VObj::CPtr<IPageProcessingData> data;
    const CPageReadRequest request;
    const VObj::CPtr<TextLayout::IDocumentGlobalData> documentData;
    const VObj::CPtr<const CPageForParams> pageForParams;
    CPageSessionHolder& sessions;

    // From the preparation on

    VObj::CPtr<CDocumentProcessingSession> session;
    std::unique_ptr<CBatchPageDataTranslator> translator;
    CRecognitionTechnologyParams params;
    std::unique_ptr<CDocumentProcessingTipsHandler> tips;
    CBlockIds skippedIds;

    /// What was read or analysed.
    CPeerBlocks processed;
    bool isCancelled = false;

    void Prepare(CPageDataTypes takenItems);
    bool HasOwnBlocks();
    template <class Work>
    void Run(IDPLayoutProcessorCallback& callback, Work&& work);

    struct CAnalysisWork {
        CPeerBlocks tables;
        /// Stand-ins for the areas, and the blocks that mark these.
        CPeerBlocks regions;
        VObj::CArray<IBlock*> markers;

        bool IsEmpty() const noexcept { return tables.empty() && regions.empty(); }
    };
    CAnalysisWork CollectAnalysisWork();
    void AnalyzeTables(const CPeerBlocks& tables, const VObj::CPtr<CProgress>& progress);
    void AnalyzeRegions(const CAnalysisWork& work, const VObj::CPtr<CProgress>& progress);
    void AnalyzeWholePage(const VObj::CPtr<CProgress>& progress);
    void ForgetWhatIsFoundAnew();
    void DetectPageRegion(const VObj::CPtr<CProgress>& progress);

    CPeerBlocks CollectBlocksToRecognize();
    /// Whether the blocks are all texts and tables of the page.
    bool AreAllTexts(const CPeerBlocks& blocks);
    bool IsMeant(const IBlock& block) const;
    bool IsExcluded(const Image::IRegion& region) const;
};

}  // namespace Kavari
