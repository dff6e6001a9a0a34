#include "Document/Read/LayoutProcessor.h"

#include "Document/Page/OcrLanguagesStorage.h"
#include "Document/PageObjects/PageObjectsTranslator.h"
#include "Document/Read/PageDataImpl.h"
#include "Document/Read/RecognitionStatus.h"
#include "Document/Storage/DocumentPageStoredData.h"
#include "Layout/Translators/DPLayoutIterator.h"
#include "Library/KavariOptions.h"

#include <Kavari/IOcrOptions.h>
#include <Kavari/IPageAnalysisOptions.h>
#include <TextLayout/ITextStorage.h>

namespace Kavari {

using Type = TDocumentPageDataType;
using VObj::Verify;

namespace {

using IPeerBlock = DocumentProcessing::IBlock;
using IPeerTable = DocumentProcessing::ITableBlock;

VObj::CArray<IBlock*> FindBlocksOf(ILayout& layout, CBlockSearchMask kinds) {
    return layout.GetRootContainer().FindBlocks(kinds | CBlockSearchMask{TBlockSearchFlags::IntoContainers});
}

/// The engine looks only at the region of a block.
VObj::CPtr<IPeerBlock> MakeAreaBlock(const Image::IRegion& region) {
    auto block = VObj::CreateObject<IPeerBlock>(u"DocumentProcessing.ContainerBlock");
    block->region = region.Copy();
    return block;
}

}  // namespace

CDPLayoutProcessor::CDPLayoutProcessor(VObj::CPtr<IPageProcessingData> pageData, CPageSessionHolder& pageSessions,
                                       CPageReadRequest pageRequest,
                                       VObj::CPtr<TextLayout::IDocumentGlobalData> globalData)
    : data(std::move(pageData)),
      request(std::move(pageRequest)),
      documentData(std::move(globalData)),
      pageForParams(VObj::Make<CPageForParams>(data, pageSessions)),
      sessions(pageSessions) {
    Verify(request.blockIds.empty() || !request.analyzesAnew);
}

CPageDataTypes CDPLayoutProcessor::GetTakenItems(const CPageReadRequest& request, bool isRecognition,
                                                 bool hasSignificantBlocks, bool hasSkippedBlocks) {
    const bool isWholePage = request.blockIds.empty();
    if ((isWholePage && !hasSignificantBlocks) || (!isRecognition && request.analyzesAnew)) {
        return {};
    }
    const bool readsAllAnew = isRecognition && request.recognizesAnew && isWholePage && !hasSkippedBlocks;
    return readsAllAnew ? CPageDataTypes{Type::Layout, Type::LayoutProperties, Type::PageObjects} : LayoutDataTypes;
}

void CDPLayoutProcessor::Prepare(CPageDataTypes takenItems) {
    Verify(!translator);
    const auto picture = data->GetImageLoadData().GetImageDocument(data->GetDocumentOptions());
    translator = std::make_unique<CBatchPageDataTranslator>(data, pageForParams, takenItems, documentData);
    params = CTechnologyParamsCreator(pageForParams).CreateRecognitionParams();
    const CPictureFacts& facts = data->GetAttributes().picture;
    tips = std::make_unique<CDocumentProcessingTipsHandler>(
        facts.content ? facts.content->form : TImageContentForm::Unknown,
        facts.sourceInfo ? facts.sourceInfo->fileFormat : TSourceFileFormat::Unknown,
        picture->GetImageDocument()->IsUnchanged(), params.analysis.recognizer);
}

/// What is worth keeping, beside blocks that only hosts understand and those that have no area yet.
bool CDPLayoutProcessor::HasOwnBlocks() {
    const auto kinds = GetKavariOptions()->GetSignificantBlocks().Remove(TBlockType::Custom);
    const auto isOwn = [&](const IBlock& block) { return kinds.Has(block.GetType()) && !block.GetRegion().IsEmpty(); };
    const VObj::CPtr<ILayout> layout = translator->GetLayout();
    return !layout->GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags(), isOwn).empty();
}

template <class Work>
void CDPLayoutProcessor::Run(IDPLayoutProcessorCallback& callback, Work&& work) {
    Verify(translator && processed.empty());
    session = sessions.GetPageSession(*data);  // which opens the page's PDF file: too much for a page that is done
    const CDPLayoutProcessorCallbackCaller caller(*tips, callback);
    const auto progress = VObj::Make<CProgress>(caller.GetCallback());
    work(progress);
    isCancelled = progress->IsCancelled();
    if (!isCancelled) {
        caller.GetCallback()->OnProgress(100);
    }
}

// Analysis

bool CDPLayoutProcessor::PrepareAnalysis() {
    const bool hasSignificantBlocks = data->HasSignificantBlocks();
    Prepare(GetTakenItems(request, false, hasSignificantBlocks, false));
    if (!request.blockIds.empty() && request.mode != TPageReadMode::DetectBarcodes) {
        return !CollectAnalysisWork().IsEmpty();
    }
    return request.analyzesAnew || !hasSignificantBlocks || request.mode != TPageReadMode::Recognize ||
           !HasOwnBlocks() || !CollectAnalysisWork().IsEmpty();
}

void CDPLayoutProcessor::Analyze(IDPLayoutProcessorCallback& callback) {
    if (request.mode == TPageReadMode::DetectBarcodes) {
        Run(callback, [this](const VObj::CPtr<CProgress>& progress) {
            CPageDataImpl page(*translator);
            progress->SetRange(100);
            processed = session->AnalyzeLayoutOnly(params, request.excludedArea.Get(),
                                                   *translator->GetTranslatedLayout(), &page, progress);
        });
        return;
    }
    Run(callback, [this](const VObj::CPtr<CProgress>& progress) {
        const CAnalysisWork work = request.analyzesAnew ? CAnalysisWork() : CollectAnalysisWork();
        if (!work.tables.empty()) {
            progress->SetRange(work.regions.empty() ? 100 : 20);
            AnalyzeTables(work.tables, progress);
        }
        if (!work.regions.empty() && !progress->IsCancelled()) {
            progress->SetRange(work.tables.empty() ? 100 : 80);
            AnalyzeRegions(work, progress);
        }
        if (work.IsEmpty() && request.blockIds.empty()) {
            progress->SetRange(100);
            AnalyzeWholePage(progress);
        }
        DetectPageRegion(progress);
    });
}

CDPLayoutProcessor::CAnalysisWork CDPLayoutProcessor::CollectAnalysisWork() {
    CAnalysisWork work;
    const auto& layouts = translator->GetLayoutTranslator();
    for (IBlock* const table : FindBlocksOf(*translator->GetLayout(), {TBlockSearchFlags::Table})) {
        auto* const peer = dynamic_cast<IPeerTable*>(layouts.FindTranslatedBlock(*table));
        // One that was never divided is still to be analysed, unless it was read as it is.
        const bool isUndivided =
            peer != nullptr && peer->GetCells().size() == 1 && (!table->IsRecognized() || table->IsOutOfDate());
        if (peer != nullptr && IsMeant(*table) && !IsExcluded(table->GetRegion()) &&
            (isUndivided || request.mode == TPageReadMode::AnalyzeWithTables)) {
            work.tables.emplace_back(peer);
        }
    }
    const auto& areas = layouts.GetAutoAnalysisRegions();
    for (IBlock* const marker : FindBlocksOf(*translator->GetLayout(), {TBlockSearchFlags::AutoAnalysis})) {
        const auto area = areas.find(marker);
        if (area != areas.end() && IsMeant(*marker) && !IsExcluded(*area->second)) {
            work.markers.push_back(marker);
            work.regions.push_back(MakeAreaBlock(*area->second));
        }
    }
    return work;
}

/// New cells have new texts.
void CDPLayoutProcessor::AnalyzeTables(const CPeerBlocks& tables, const VObj::CPtr<CProgress>& progress) {
    const auto texts = translator->GetItem<TextLayout::ITextStorage>(Type::TextStorage);
    const auto step = VObj::Make<CProgress>(progress);
    for (const auto& block : tables) {
        const auto table = VObj::As<IPeerTable>(block);
        VObj::CArray<VObj::CGuid> oldCells;
        for (const auto& cell : table->GetCells()) {
            oldCells.push_back(cell.content->id);
        }
        step->SetRange(100 / static_cast<int32_t>(tables.size()));
        session->AnalyzeTable(params, *table, step);
        if (step->IsCancelled()) {
            return;
        }
        for (const VObj::CGuid& cell : oldCells) {
            texts->RemoveElement(cell);
        }
    }
    step->SetRange(0);
    step->OnProgress(100);
    processed.insert(processed.end(), tables.begin(), tables.end());
}

/// The markers have done their work.
void CDPLayoutProcessor::AnalyzeRegions(const CAnalysisWork& work, const VObj::CPtr<CProgress>& progress) {
    const auto analyzed = session->AnalyzeRegions(params, work.regions, *translator->GetTranslatedLayout(), progress);
    if (progress->IsCancelled()) {
        return;
    }
    processed.insert(processed.end(), analyzed.blocks.begin(), analyzed.blocks.end());
    for (const auto& block : analyzed.replaced) {
        translator->GetItem<TextLayout::ITextStorage>(Type::TextStorage)->RemoveElement(block->id);
    }
    for (IBlock* const marker : work.markers) {
        IBlockCollection& siblings = marker->GetParentBlock()->AsBlockCollection();
        siblings.DeleteAt(siblings.IndexOf(marker->GetId()));
    }
}

void CDPLayoutProcessor::AnalyzeWholePage(const VObj::CPtr<CProgress>& progress) {
    const auto attributes = data->GetDocumentOptions().GetPageAnalysisOptions()->GetAttributes();
    const auto layout = translator->GetTranslatedLayout();
    if (!progress->OnProgress(-1)) {
        return;
    }
    ForgetWhatIsFoundAnew();
    CPageDataImpl page(*translator);
    auto analyzed =
        session->AnalyzePage(params,
                             {.excluded = request.excludedArea.Get(),
                              .findsExtraTables = attributes.Has(TPageAnalysisOptions::AnalyzePageWithExtraTables),
                              .segmentsTables = attributes.Has(TPageAnalysisOptions::EnableTableLogicalSegmentation)},
                             *layout, &page, progress);
    if (analyzed.objects) {
        TranslatePageObjects(*analyzed.objects, params.extractedObjectTypesToTranslate, request.excludedArea.Get(),
                             *translator->GetItem<IPageObjects>(Type::PageObjects));
    }
    processed = std::move(analyzed.blocks);
}

/// Barcodes stay, with their texts, when only the other blocks are looked for, and the other blocks when only barcodes
/// are.
void CDPLayoutProcessor::ForgetWhatIsFoundAnew() {
    if (!params.analyzeLayout) {
        return;
    }
    const auto texts = translator->GetItem<TextLayout::ITextStorage>(Type::TextStorage);
    VObj::CMap<VObj::CGuid, VObj::CUnicodeString> barcodes;
    for (const auto& element : texts->GetElements()) {
        if (const auto barcode = VObj::As<TextLayout::ITextBarcode>(element); barcode && !params.detectBarcodes) {
            barcodes[barcode->GetId()] = barcode->GetText();
        }
    }
    texts->Clear();
    for (const auto& [id, text] : barcodes) {
        texts->SetBarcodeText(id, text);
    }
    if (params.detectBarcodes) {
        translator->GetTranslatedLayout()->root->children.clear();
    }
}

void CDPLayoutProcessor::DetectPageRegion(const VObj::CPtr<CProgress>& progress) {
    const auto stored = translator->GetItem<CDocumentPageStoredData>(Type::PageStoredData);
    if (params.detectPageRegion && !stored->GetObject() && !progress->IsCancelled()) {
        progress->SetRange(0);
        stored->SetObject(session->DetectPageRegion(params, progress).Get());
    }
}

// Recognition

bool CDPLayoutProcessor::PrepareRecognition(CBlockIds skippedBlocks) {
    skippedIds = std::move(skippedBlocks);
    const bool hasSignificantBlocks = data->HasSignificantBlocks();
    Prepare(GetTakenItems(request, true, hasSignificantBlocks, !skippedIds.empty()));
    const bool mayBeDone = !request.blockIds.empty() || (hasSignificantBlocks && !request.recognizesAnew);
    return !mayBeDone || !CollectBlocksToRecognize().empty();
}

void CDPLayoutProcessor::Recognize(IDPLayoutProcessorCallback& callback) {
    Run(callback, [this](const VObj::CPtr<CProgress>& progress) {
        CPeerBlocks blocks = CollectBlocksToRecognize();
        if (data->GetDocumentOptions().GetOcrOptions()->GetAttributes().Has(
                TOcrOptions::CollectOcrLanguagesStatistics)) {
            const auto languages = translator->GetItem<COcrLanguagesStorage>(Type::OcrLanguagesStorage);
            AreAllTexts(blocks) ? languages->Fill(blocks) : languages->Add(blocks);
        }
        if (!blocks.empty()) {
            CPageDataImpl page(*translator);
            progress->SetRange(100);
            session->Recognize(params, page, blocks, progress);
            processed = std::move(blocks);
        }
        DetectPageRegion(progress);
    });
}

bool CDPLayoutProcessor::AreAllTexts(const CPeerBlocks& blocks) {
    const CDPLayoutIterator texts({TDPLayoutFlags::Text, TDPLayoutFlags::Table, TDPLayoutFlags::IntoContainers});
    return std::ranges::all_of(texts.CollectBlocks(*translator->GetTranslatedLayout()->root),
                               [&](const auto& block) { return std::ranges::find(blocks, block) != blocks.end(); });
}

CDPLayoutProcessor::CPeerBlocks CDPLayoutProcessor::CollectBlocksToRecognize() {
    CBlockSearchMask kinds =
        GetAllBlockTypesAndSearchFlags() -
        CBlockSearchMask{TBlockSearchFlags::Container, TBlockSearchFlags::Custom, TBlockSearchFlags::IntoTableCells};
    if (!params.recognizeBarcodes) {
        kinds.Remove(TBlockSearchFlags::Barcode);
    }
    ILayout& layout = *translator->GetLayout();
    VObj::CArray<IBlock*> wanted = layout.GetRootContainer().FindBlocks(
        kinds, [this](IBlock& block) { return IsMeant(block) && !skippedIds.contains(block.GetId()); });
    if (!request.recognizesAnew && !wanted.empty()) {
        CBlocksRecognitionStatusExpert::FilterBlocksToRecognize(wanted, &data->GetDocumentOptions());
    }
    CPeerBlocks blocks;
    for (IBlock* const block : wanted) {
        auto* const peer = translator->GetLayoutTranslator().FindTranslatedBlock(*block);
        if (peer == nullptr || (block->GetType() == TBlockType::Barcode && !params.recognizeBarcodes)) {
            continue;
        }
        if (block->GetParentBlock()->GetType() == TBlockType::Table) {
            blocks.emplace_back(peer);  // also a picture, with which its table is up to date again
        } else {
            const CPeerBlocks leaves = CDocumentProcessingSession::CollectLeafBlocks(*peer, params.recognizeBarcodes);
            blocks.insert(blocks.end(), leaves.begin(), leaves.end());
        }
    }
    return blocks;
}

// Both

bool CDPLayoutProcessor::IsMeant(const IBlock& block) const {
    return request.blockIds.empty() || request.blockIds.contains(block.GetId());
}

bool CDPLayoutProcessor::IsExcluded(const Image::IRegion& region) const {
    return request.excludedArea && !request.excludedArea->IsEmpty() && request.excludedArea->Includes(region);
}

/// Blocks that only hosts understand stay, and the areas that are still to be analysed.
CPageItemObjects CDPLayoutProcessor::TakeResults() {
    Verify(translator != nullptr);
    CBlockIds kept;
    for (const IBlock* const block :
         FindBlocksOf(*translator->GetLayout(), {TBlockSearchFlags::Custom, TBlockSearchFlags::AutoAnalysis})) {
        kept.insert(block->GetId());
    }
    translator->GetItem<TextLayout::ITextStorage>(Type::TextStorage);  // without texts no block counts as recognised
    return translator->TakeResults(processed, std::move(kept));
}

}  // namespace Kavari
