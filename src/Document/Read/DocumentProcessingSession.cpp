#include "Document/Read/DocumentProcessingSession.h"

#include "Document/Read/ProcessingCallbacks.h"
#include "Layout/Regions.h"
#include "Layout/Translators/DPLayoutIterator.h"
#include "Library/KavariOptions.h"
#include "Options/Translators/OcrOptionsTranslator.h"
#include "Options/Translators/RecognitionValues.h"

#include <ImageDocument/IImageDocument.h>
#include <Ocr/IRecognizerSession.h>

#include <ranges>
#include <unordered_set>

namespace Kavari {

using DocumentProcessing::EBlockKind;
using IPeerBlock = DocumentProcessing::IBlock;
using IPeerLayout = DocumentProcessing::ILayout;
using VObj::Verify;

namespace {

using CBlocks = CDocumentProcessingSession::CBlocks;
using CListener = CMultiDPProcessingCallback;

CBlocks CollectPageBlocks(IPeerBlock& root) {
    using enum TDPLayoutFlags;
    return CDPLayoutIterator({RasterPicture, VectorPicture, Text, Table, Barcode, Separator, Checkmark, CheckmarkGroup,
                              SeparatorGroup, IntoContainers, IntoCheckmarkGroups, IntoSeparatorGroups})
        .CollectBlocks(root);
}

/// The blocks that a layout has before something is looked for. They stay as they are.
class CKnownBlocks {
public:
    explicit CKnownBlocks(IPeerBlock& root) : blocks(CollectPageBlocks(root)) {
        for (const auto& block : blocks) {
            places.insert(block.Get());
        }
    }
    bool Has(const VObj::CPtr<IPeerBlock>& block) const { return places.contains(block.Get()); }
    CBlocks CollectOthers(IPeerBlock& root) const {
        CBlocks found = CollectPageBlocks(root);
        std::erase_if(found, [this](const auto& block) { return Has(block); });
        return found;
    }

private:
    const CBlocks blocks;
    std::unordered_set<const IPeerBlock*> places;
};

CBlocks CollectBarcodes(IPeerBlock& root) {
    return CDPLayoutIterator({TDPLayoutFlags::Barcode, TDPLayoutFlags::IntoContainers}).CollectBlocks(root);
}

/// Where no other blocks are to be found. The region may be null.
VObj::CPtr<Image::IRegion> GetTakenPlaces(const Image::IRegion* excluded, const CBlocks& blocks) {
    auto taken = CreateRegion();
    if (excluded != nullptr) {
        taken->Unite(*excluded);
    }
    for (const auto& block : blocks) {
        taken->Unite(*block->region);
    }
    return taken;
}

/// With the containers that become empty.
template <class Predicate>
void RemoveBlocks(DocumentProcessing::IBlockGroup& group, const Predicate& isUnwanted) {
    std::erase_if(group.children, [&](const VObj::CPtr<IPeerBlock>& child) {
        const auto container = VObj::As<DocumentProcessing::IContainerBlock>(child);
        if (!container || container->children.empty()) {
            return isUnwanted(child);
        }
        RemoveBlocks(*container, isUnwanted);
        return container->children.empty();
    });
}

bool IsText(const VObj::CPtr<IPeerBlock>& block) {
    return block->GetKind() == EBlockKind::Text;
}
bool IsTextOrTable(const VObj::CPtr<IPeerBlock>& block) {
    return IsText(block) || block->GetKind() == EBlockKind::Table;
}

/// How much of the one lies in the other, from 0 to 1.
double GetShareInside(const Image::IRegion& region, const Image::IRegion& area) {
    const auto getSize = [](const Image::IRegion& measured) {
        int64_t size = 0;
        for (const VObj::CRect& rect : measured.GetRects()) {
            size += GetArea(rect);
        }
        return static_cast<double>(size);
    };
    const auto inside = region.Copy();
    inside->Intersect(area);
    return inside->IsEmpty() ? 0 : getSize(*inside) / getSize(region);
}

/// Old texts give way where new ones were found. Pictures stay.
CBlocks ReplaceTexts(const CBlocks& regions, const CBlocks& found, IPeerLayout& layout) {
    const auto area = CreateRegion();
    for (const auto& region : regions) {
        if (std::ranges::any_of(found, [&](const auto& block) {
                return IsTextOrTable(block) && GetShareInside(*block->region, *region->region) > 0;
            })) {
            area->Unite(*region->region);
        }
    }
    CBlocks replaced;
    RemoveBlocks(*layout.root, [&](const auto& block) {
        const bool isReplaced = IsTextOrTable(block) && std::ranges::find(found, block) == found.end() &&
                                GetShareInside(*block->region, *area) > 0.5;
        if (isReplaced) {
            replaced.push_back(block);
        }
        return isReplaced;
    });
    return replaced;
}

VObj::CPtr<IPeerLayout> CreateEmptyLayout() {
    return VObj::CreateObject<IPeerLayout>(u"DocumentProcessing.Layout");
}

/// Tells the engine how much it may keep between pages.
void ApplyMemoryPolicy() {
    const auto policy = GetKavariOptions()->GetMemoryConsumptionPolicy();
    if (policy) {
        constexpr double factors[] = {0.0, 0.25, 1.0, 4.0};
        VObj::CreateObject<Ocr::IRecognizerInfo>(u"TypographicRecognizerInfo")
            ->SetCacheFactor(factors[static_cast<std::size_t>(*policy)]);
    }
}

VObj::CPtr<DocumentProcessing::IProcessingSession> OpenEngineSession(
    const VObj::CPtr<ImageDocument::IImageDocument>& image, const CDocumentProcessingSession::CSourcePage& source,
    const VObj::CPtr<Ocr::IRecognizerSession>& recognizer) {
    Verify(image && recognizer);
    return VObj::CreateObject<DocumentProcessing::IDocumentProcessing>(u"DocumentProcessing.DocumentProcessing")
        ->CreateProcessingSession(image, source.index, source.page, recognizer);
}

}  // namespace

CDocumentProcessingSession::CDocumentProcessingSession(const VObj::CPtr<ImageDocument::IImageDocument>& usedImage,
                                                       CSourcePage usedSource,
                                                       const VObj::CPtr<Ocr::IRecognizerSession>& recognizer)
    : source(std::move(usedSource)), image(usedImage), session(OpenEngineSession(image, source, recognizer)) {
    ApplyMemoryPolicy();
}

CDocumentProcessingSession::~CDocumentProcessingSession() {
    if (source.document) {
        VObj::WarnAndContinue([this] { source.document->ReleasePage(source.index); });
    }
}

// Blocks

CDocumentProcessingSession::CAnalyzedPage CDocumentProcessingSession::AnalyzePage(
    const CRecognitionTechnologyParams& params, const CPageAnalysis& analysis, IPeerLayout& layout,
    TextLayout::IPageData* pageData, const VObj::CPtr<ICallback>& callback) {
    const CKnownBlocks before(*layout.root);
    const auto progress = VObj::Make<CListener>(callback);
    const auto finishStage = [&] { return !progress->IsCancelled() && progress->OnProgress(100); };
    if (params.detectBarcodes) {
        progress->SetRange(25);
        FindBarcodes(params, analysis.excluded, layout, pageData, *progress);
        if (!finishStage()) {
            return {};
        }
    }
    if (params.analyzeLayout) {
        progress->SetRange(50);
        FindBlocks(params, analysis, layout, *progress);
        if (!finishStage()) {
            return {};
        }
    }
    CAnalyzedPage page;
    if (params.savePageObjects) {
        progress->SetRange(25);
        page.objects = session->ExtractObjects(params.analysis.extractions);
        finishStage();
    }
    page.blocks = before.CollectOthers(*layout.root);
    return page;
}

/// Adds those that the layout does not have yet. Their texts are only wanted when barcodes are to be recognised as
/// well.
void CDocumentProcessingSession::FindBarcodes(const CRecognitionTechnologyParams& params,
                                              const Image::IRegion* excluded, IPeerLayout& layout,
                                              TextLayout::IPageData* pageData, ICallback& callback) {
    const CBlocks known = CollectBarcodes(*layout.root);
    const VObj::CPtr<Image::IRegion> taken = GetTakenPlaces(excluded, known);
    VObj::CPtr<Image::IRegion> searched;
    if (!taken->IsEmpty()) {
        searched = image->GetWholeRegion()->Copy();
        searched->Subtract(*taken);
    }
    session->DetectBarcodes(searched.Get(), params.analysis.extractions, params.barcodes, layout,
                            params.recognizeBarcodes ? pageData : nullptr, &callback);
    if (!params.recognizeBarcodes) {
        for (const auto& barcode : CollectBarcodes(*layout.root) | std::views::drop(known.size())) {
            VObj::As<DocumentProcessing::IBarcodeBlock>(barcode)->symbols.clear();
        }
    }
}

/// Barcodes are set aside meanwhile, and their places count as taken.
void CDocumentProcessingSession::FindBlocks(const CRecognitionTechnologyParams& params, const CPageAnalysis& analysis,
                                            IPeerLayout& layout, ICallback& callback) {
    const CBlocks barcodes = CollectBarcodes(*layout.root);
    const VObj::CPtr<Image::IRegion> taken = GetTakenPlaces(analysis.excluded, barcodes);
    layout.root->children.clear();
    const VObj::CRollback putBack([&] {
        auto& children = layout.root->children;
        children.insert(children.end(), barcodes.begin(), barcodes.end());
    });

    const Image::IRegion* const excluded = taken->IsEmpty() ? nullptr : taken.Get();
    if (analysis.findsExtraTables) {
        session->AnalyzePageLayoutWithExtraTables(excluded, params.analysis, analysis.segmentsTables, layout,
                                                  &callback);
    } else {
        session->AnalyzePageLayout(excluded, params.analysis, layout, &callback);
    }
    if (!params.detectText) {
        RemoveBlocks(*layout.root, IsText);
    }
    if (excluded != nullptr && !layout.root->region->Includes(*taken)) {
        taken->Unite(*layout.root->region);
        layout.root->region->SetRect(taken->GetBoundingRect());
    }
}

CDocumentProcessingSession::CAnalyzedRegions CDocumentProcessingSession::AnalyzeRegions(
    const CRecognitionTechnologyParams& params, const CBlocks& regions, IPeerLayout& layout,
    const VObj::CPtr<ICallback>& callback) {
    Verify(!regions.empty());
    const CKnownBlocks before(*layout.root);
    const auto progress = VObj::Make<CListener>(callback);
    const auto count = static_cast<int32_t>(regions.size());
    for (const auto& region : regions) {
        progress->SetRange(100 / count);
        session->AnalyzeRegion(*region, params.analysis, layout, progress.Get());
        if (progress->IsCancelled()) {
            break;
        }
    }
    if (!params.detectText) {
        RemoveBlocks(*layout.root, [&](const auto& block) { return IsText(block) && !before.Has(block); });
    }
    CAnalyzedRegions analyzed{.blocks = before.CollectOthers(*layout.root), .replaced = {}};
    if (params.detectText && !progress->IsCancelled()) {
        analyzed.replaced = ReplaceTexts(regions, analyzed.blocks, layout);
    }
    if (count > 100 && !progress->IsCancelled() && callback) {
        callback->OnProgress(100);
    }
    return analyzed;
}

void CDocumentProcessingSession::AnalyzeTable(const CRecognitionTechnologyParams& params,
                                              DocumentProcessing::ITableBlock& table,
                                              const VObj::CPtr<ICallback>& callback) {
    session->AnalyzeTable(params.analysis, table, callback.Get());
}

CBlocks CDocumentProcessingSession::AnalyzeLayoutOnly(const CRecognitionTechnologyParams& params,
                                                      const Image::IRegion* excluded, IPeerLayout& layout,
                                                      TextLayout::IPageData* pageData,
                                                      const VObj::CPtr<ICallback>& callback) {
    const CKnownBlocks before(*layout.root);
    const auto progress = VObj::Make<CListener>(callback);
    if (params.detectBarcodes) {
        progress->SetRange(25);
        FindBarcodes(params, excluded, layout, pageData, *progress);
        if (!progress->IsCancelled()) {
            progress->OnProgress(100);
        }
    }
    return before.CollectOthers(*layout.root);
}

void CDocumentProcessingSession::Recognize(const CRecognitionTechnologyParams& params, TextLayout::IPageData& pageData,
                                           const CBlocks& blocks, const VObj::CPtr<ICallback>& callback) {
    session->Recognize(params.analysis.extractions, params.orientation, params.synthesis, pageData, blocks,
                       callback.Get());
}

CBlocks CDocumentProcessingSession::CollectLeafBlocks(IPeerBlock& block, bool withBarcodesInCells) {
    using enum TDPLayoutFlags;
    CBlocks blocks;
    // They come first: a block is read once, and a table counts for all of its cells.
    if (withBarcodesInCells && block.GetKind() == DocumentProcessing::EBlockKind::Table) {
        blocks = CDPLayoutIterator({Barcode, IntoTableCells}).CollectBlocks(block);
    }
    const CBlocks others =
        CDPLayoutIterator({Text, Table, Barcode, Checkmark, IntoContainers, IntoCheckmarkGroups}).CollectBlocks(block);
    blocks.insert(blocks.end(), others.begin(), others.end());
    return blocks;
}

void CDocumentProcessingSession::LearnCheckmarks(const CBlocks& blocks, const VObj::CPtr<ICallback>& callback) {
    for (const auto& block : blocks) {
        session->LearnCheckmarks(*block, callback.Get());
    }
}

// The page as a whole

VObj::CPtr<Image::IRegion> CDocumentProcessingSession::DetectPageRegion(const CRecognitionTechnologyParams& params,
                                                                        const VObj::CPtr<ICallback>& callback) {
    auto regions = session->DetectPageRegion(params.analysis, callback.Get());
    Verify(regions.size() == 1);
    return regions.front();
}

bool CDocumentProcessingSession::IsPageEmpty(const CRecognitionTechnologyParams& params,
                                             const Lorvane::CEmptyPageDetectionParams& emptyPage, bool checksBarcodes,
                                             const VObj::CPtr<ICallback>& callback) {
    const auto progress = VObj::Make<CListener>(callback);
    progress->SetRange(50);
    bool isEmpty = session->IsPageEmpty(params.analysis.extractions, emptyPage, progress.Get());
    if (isEmpty && checksBarcodes && !progress->IsCancelled()) {
        progress->SetRange(50);
        const auto layout = CreateEmptyLayout();
        session->DetectBarcodes(nullptr, params.analysis.extractions, params.barcodes, *layout, nullptr,
                                progress.Get());
        isEmpty = CollectBarcodes(*layout->root).empty();
    }
    if (progress->IsCancelled()) {
        return false;
    }
    if (callback) {
        callback->OnProgress(100);
    }
    return isEmpty;
}

TTextGraphicsType CDocumentProcessingSession::DetectTextGraphicsType(const CAnalysisTechnologyParams& params,
                                                                     const VObj::CPtr<ICallback>& callback) {
    return ToTextGraphicsType(session->DetectTextGraphicsType(
        params.extractions.preprocessing, CreateTextTypeDetectionParams(params.recognizer), callback.Get()));
}

VObj::CPtr<Image::IRegion> CDocumentProcessingSession::DetectShadowRegion(const CRecognitionTechnologyParams& params,
                                                                          const VObj::CPtr<ICallback>& callback) {
    const auto layout = CreateEmptyLayout();
    session->DetectShadowRegion(params.analysis, *layout, callback.Get());
    return layout->root->region;
}

}  // namespace Kavari
