#include "Recognition/ProcessingSession.h"

#include "Recognition/BlockReader.h"
#include "Recognition/Layout/LayoutFinder.h"
#include "Recognition/Layout/Marks/Barcodes.h"
#include "Recognition/Layout/Marks/BusinessCards.h"
#include "Recognition/Layout/Marks/Checkmarks.h"
#include "Recognition/Layout/Pictures/Pictures.h"
#include "Recognition/Page/PageResolution.h"
#include "Recognition/Page/Shapes.h"
#include "Recognition/Page/Turns.h"

#include <Image/ICrop.h>
#include <TextLayout/IPageData.h>
#include <TextLayout/ITextStorage.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Recognition {

namespace {

using DocumentProcessing::ETurn;
using DocumentProcessing::IBlock;

VObj::CRect WithoutMargins(const VObj::CRect& page, const Lorvane::CRestrictionRect& margins, int32_t resolution) {
    const auto toPixels = [&](const VObj::rational& inches) {
        return static_cast<int32_t>(int64_t{inches.Numerator()} * resolution / inches.Denominator());
    };
    return {page.left + toPixels(margins.left), page.top + toPixels(margins.top), page.right - toPixels(margins.right),
            page.bottom - toPixels(margins.bottom)};
}

VObj::CPtr<Image::IRegion> MakeRegion(const VObj::CRect& rect) {
    const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    region->SetRect(rect);
    return region;
}

/// In strips of some rows.
VObj::CPtr<Image::IRegion> MakeRegion(const Image::CQuad& quad) {
    constexpr int32_t rows = 8;
    const auto [top, bottom] = std::ranges::minmax(quad, {}, &VObj::CPoint::y);
    VObj::CArray<VObj::CRect> strips;
    for (int32_t y = top.y; y < bottom.y; y += rows) {
        const double middle = y + rows / 2.0;
        VObj::CRect strip{INT32_MAX, y, INT32_MIN, std::min(y + rows, bottom.y)};
        for (std::size_t i = 0; i < quad.size(); ++i) {
            const VObj::CPoint from = quad[i];
            const VObj::CPoint to = quad[(i + 1) % quad.size()];
            if ((from.y <= middle) != (to.y <= middle)) {
                const double x = from.x + (middle - from.y) / (to.y - from.y) * (to.x - from.x);
                strip.left = std::min(strip.left, static_cast<int32_t>(x));
                strip.right = std::max(strip.right, static_cast<int32_t>(x));
            }
        }
        strips.push_back(strip);
    }
    const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    region->SetRects(strips);
    return region;
}

}  // namespace

CProcessingSession::CProcessingSession(VObj::CPtr<ImageDocument::IImageDocument> document,
                                       VObj::CPtr<VObj::IObject> auxData,
                                       VObj::CPtr<Ocr::IRecognizerSession> recognizer)
    : page(std::move(document), std::move(auxData), std::move(recognizer)) {}

VObj::COptional<CProcessingSession::CDoublePageSplit> CProcessingSession::DetectDoublePageSplit(
    const CExtractions&, const Lorvane::CDoublePageSplitDetectionParams&, VObj::COptional<ETurn> turn,
    IProcessingCallback* callback) {
    CReport report(callback);
    const CStraightPage& straight = page.GetStraight({});
    const int32_t quarters = ToQuarters(turn.value_or(ETurn::Unknown), straight.placement.GetQuarters());
    const int32_t missing = (quarters - straight.placement.GetQuarters() + 4) % 4;
    const CPix upright = Checked(pixRotateOrth(straight.pix.binary.get(), missing));
    const VObj::CInterval gutter = FindGutter(upright.get());
    if (!report.GoOn(100) || gutter.begin == gutter.end) {
        return std::nullopt;
    }
    const CPlacement placement = straight.placement.Turned(quarters);
    const VObj::CRect strip = placement.ToPicture({gutter.begin, 0, gutter.end, pixGetHeight(upright.get())});
    return quarters % 2 == 0 ? CDoublePageSplit{CDoublePageSplit::EDirection::SideBySide, strip.left, strip.right}
                             : CDoublePageSplit{CDoublePageSplit::EDirection::OneAboveOther, strip.top, strip.bottom};
}

std::array<VObj::CRect, 2> CProcessingSession::SplitDoublePageImage(const CDoublePageSplit& split,
                                                                    IProcessingCallback*) {
    const VObj::CSize size = page.GetDocument().GetSize();
    const int32_t middle = (split.begin + split.end) / 2;
    if (split.direction == CDoublePageSplit::EDirection::SideBySide) {
        return {{{0, 0, middle, size.height}, {middle, 0, size.width, size.height}}};
    }
    return {{{0, 0, size.width, middle}, {0, middle, size.width, size.height}}};
}

/// The left page is read first. On a picture that is to be turned clockwise it lies below the other one.
bool CProcessingSession::IsSplitOrderCorrect(VObj::COptional<ETurn> turn, const CExtractions&,
                                             CDoublePageSplit::EDirection, IProcessingCallback*) {
    const int32_t quarters = ToQuarters(turn.value_or(ETurn::Unknown), page.GetStraight({}).placement.GetQuarters());
    return quarters == 0 || quarters == 3;
}

int32_t CProcessingSession::EvaluateImage(const CExtractions&, IProcessingCallback* callback) {
    CReport report(callback);
    const int32_t answer = page.GetClean().isInverted ? 1 : 0;
    report.GoOn(100);
    return answer;
}

VObj::COptional<ETurn> CProcessingSession::DetectOrientation(const CExtractions&,
                                                             const Lorvane::COrientationDetectionParams& params,
                                                             const Recognizer::CRecognizerParams& recognizerParams,
                                                             IProcessingCallback* callback) {
    CReport report(callback);
    if (page.GetClean().isEmpty || !report.GoOn(50)) {
        return std::nullopt;
    }
    const ETurn turn = ToTurn(page.FindTurn(recognizerParams));
    report.GoOn(100);
    const bool isProhibited = (turn == ETurn::Clockwise && params.prohibitClockwise) ||
                              (turn == ETurn::CounterClockwise && params.prohibitCounterClockwise) ||
                              (turn == ETurn::UpsideDown && params.prohibitUpsideDown);
    return isProhibited ? std::nullopt : VObj::COptional<ETurn>(turn);
}

void CProcessingSession::AnalyzePageLayout(const Image::IRegion* excluded, const CAnalysisParams& params,
                                           ILayout& layout, IProcessingCallback* callback) {
    CReport report(callback);
    Analyze(nullptr, excluded, params, nullptr, layout, report);
}

void CProcessingSession::AnalyzeRegion(const IBlock& block, const CAnalysisParams& params, ILayout& layout,
                                       IProcessingCallback* callback) {
    CReport report(callback);
    Analyze(block.region.Get(), nullptr, params, block.properties, layout, report);
}

void CProcessingSession::Analyze(const Image::IRegion* part, const Image::IRegion* excluded,
                                 const CAnalysisParams& params, const VObj::CPtr<Kavari::IPropertySet>& properties,
                                 ILayout& layout, CReport& report) {
    report.BeginStage(100);
    CLayoutFinder finder(page, params, report);
    CLayoutFinder::CBlocks blocks = finder.Find(part, excluded);
    if (report.IsStopped()) {
        return;
    }
    for (const VObj::CPtr<IBlock>& block : blocks) {
        if (properties && block->GetKind() == DocumentProcessing::EBlockKind::Text) {
            block->properties = VObj::As<Kavari::IPropertySet>(VObj::DuplicateObject(*properties));
        }
    }
    if (blocks.empty()) {
        report.Tip(DocumentProcessing::ETip::NoBlocksToRecognize);
    }
    Add(std::move(blocks), layout);
}

void CProcessingSession::Add(CLayoutFinder::CBlocks blocks, ILayout& layout) const {
    const VObj::CPtr<Image::IRegion> whole = page.GetDocument().GetWholeRegion();
    if (!layout.root->region->Includes(*whole)) {
        layout.root->region = MakeRegion(Joined(whole->GetBoundingRect(), layout.root->region->GetBoundingRect()));
    }
    std::ranges::move(blocks, std::back_inserter(layout.root->children));
}

void CProcessingSession::AnalyzeTable(const CAnalysisParams& params, DocumentProcessing::ITableBlock& table,
                                      IProcessingCallback* callback) {
    CReport report(callback);
    const CStraightPage& straight = page.GetStraight(params.recognizer);
    if (report.GoOn(50)) {
        const VObj::CRect place = straight.placement.FromPicture(table.region->GetBoundingRect());
        CBlockMaker(page, params, report)
            .SetGrid(table, FindGrid(straight.pix.binary.get(), place, straight.resolution, params.tables));
        if (table.GetCells().size() == 1) {
            report.Tip(DocumentProcessing::ETip::TableNotAnalyzed);
        }
        report.GoOn(100);
    }
}

void CProcessingSession::DetectBarcodes(const Image::IRegion* region, const CExtractions&,
                                        const Barcodes::CBarcodeParameters& params, ILayout& layout,
                                        TextLayout::IPageData* pageData, IProcessingCallback* callback) {
    CReport report(callback);
    const CStraightPage prepared = page.GetPrepared();
    const VObj::CRect part = region != nullptr ? prepared.placement.FromPicture(region->GetBoundingRect())
                                               : BoundsOf(prepared.pix.binary.get());
    if (!report.GoOn(10)) {
        return;
    }
    CLayoutFinder::CBlocks blocks;
    for (const CBarcode& code : FindBarcodes(prepared, part, params)) {
        const auto block = VObj::CreateObject<DocumentProcessing::IBarcodeBlock>(u"DocumentProcessing.BarcodeBlock");
        block->id = VObj::CGuid::Create();
        block->region = MakeRegion(prepared.placement.ToPicture(code.place));
        if (region != nullptr && !region->Includes(*block->region)) {
            continue;
        }
        SetContent(*block, code);
        block->params = params;
        block->graphic.turn = ToTurn(code.quarters + prepared.placement.GetQuarters());
        blocks.push_back(block);
    }
    if (!report.GoOn(100)) {
        return;
    }
    if (pageData != nullptr) {
        for (const VObj::CPtr<IBlock>& block : blocks) {
            const auto& barcode = dynamic_cast<const DocumentProcessing::IBarcodeBlock&>(*block);
            pageData->GetTextStorage()->SetBarcodeText(barcode.id, GetText(barcode));
        }
    }
    Add(std::move(blocks), layout);
}

void CProcessingSession::Recognize(const CExtractions&, const Lorvane::COrientationDetectionParams&,
                                   const Synthesis::CSynthesisParams& synthesis, TextLayout::IPageData& pageData,
                                   const VObj::CArray<VObj::CPtr<IBlock>>& blocks, IProcessingCallback* callback) {
    CReport report(callback);
    CBlockReader reader(page, report);
    reader.Add(blocks);
    reader.TakeFileText();
    reader.AddLabels(pageData);
    reader.Read();
    reader.GiveTips();
    reader.Store(pageData, synthesis.paragraphExtraction);
}

VObj::CPtr<Lorvane::IExtractedObjectsSet> CProcessingSession::ExtractObjects(const CExtractions&) {
    const auto set = VObj::Make<Lorvane::IExtractedObjectsSet>();
    set->images[0] = page.GetDocument().GetImage();
    set->objects = VObj::Make<Lorvane::IExtractedObjects>();
    const CStraightPage prepared = page.GetPrepared();
    const int32_t least = prepared.resolution / 2;
    const auto addLines = [&](int32_t width, int32_t height) {
        for (const VObj::CRect& line : FindShapes(FindBricks(prepared.pix.binary.get(), width, height).get())) {
            Lorvane::CBlackSeparator separator;
            separator.bounds = prepared.placement.ToPicture(line);
            separator.isVertical = Height(separator.bounds) > Width(separator.bounds);
            (separator.isVertical ? set->objects->verticalBlackSeparators : set->objects->horizontalBlackSeparators)
                .push_back(std::move(separator));
        }
    };
    addLines(least, 1);
    addLines(1, least);
    return set;
}

int32_t CProcessingSession::DetectTextGraphicsType(const Lorvane::CPreprocessingExtractionParams&,
                                                   const Lorvane::CTextTypeDetectionParams&,
                                                   IProcessingCallback* callback) {
    CReport report(callback);
    const int32_t script = page.GetClean().isEmpty || !report.GoOn(20) ? -1 : page.GetScript();
    report.GoOn(100);
    return script;
}

int32_t CProcessingSession::EvaluateImageOperation(const CExtractions&, const Lorvane::CPageServices& services,
                                                   IProcessingCallback* callback) {
    CReport report(callback);
    const VObj::CInterval allowed = services.resolutions.value_or(VObj::CInterval{40, 1200});
    const int32_t resolution = GuessResolution(page.GetClean(), page.GetDocument().GetSize(), allowed);
    report.GoOn(100);
    return resolution;
}

VObj::CArray<VObj::CRect> CProcessingSession::FindBusinessCards(const CExtractions&, IProcessingCallback* callback) {
    CReport report(callback);
    const ImageDocument::IImageDocument& document = page.GetDocument();
    const VObj::CPtr<Image::IImage> gray = document.GetImage(Image::EColorType::Gray);
    VObj::CArray<VObj::CRect> cards =
        Recognition::FindBusinessCards(CPixView(gray->GetPixels()), document.GetResolution());
    report.GoOn(100);
    return cards;
}

void CProcessingSession::LearnCheckmarks(IBlock& block, IProcessingCallback*) {
    if (auto* const mark = dynamic_cast<DocumentProcessing::ICheckmarkBlock*>(&block)) {
        const CStraightPage prepared = page.GetPrepared();
        LearnCheckmark(prepared.pix.binary.get(), prepared.placement.FromPicture(mark->region->GetBoundingRect()),
                       *mark);
    }
}

void CProcessingSession::DetectShadowRegion(const CAnalysisParams&, ILayout& layout, IProcessingCallback*) {
    const VObj::CPtr<Image::IRegion> light = page.GetDocument().GetWholeRegion()->Copy();
    const auto shadows = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    shadows->SetRects(VObj::CreateObject<Image::ICrop>(u"Image.Crop")->FindShadows(*page.GetDocument().GetImage()));
    light->Subtract(*shadows);
    layout.root->region = light;
}

VObj::CArray<VObj::CPtr<Image::IRegion>> CProcessingSession::DetectPageRegion(const CAnalysisParams&,
                                                                              IProcessingCallback*) {
    const auto sheet = VObj::CreateObject<Image::ICrop>(u"Image.Crop")->FindSheet(*page.GetDocument().GetImage());
    return {sheet ? MakeRegion(*sheet) : page.GetDocument().GetWholeRegion()->Copy()};
}

bool CProcessingSession::IsPageEmpty(const CExtractions&, const Lorvane::CEmptyPageDetectionParams& params,
                                     IProcessingCallback* callback) {
    CReport report(callback);
    PIX* const binary = page.GetClean().pix.binary.get();
    const int32_t resolution = page.GetClean().resolution;
    const CPix inside = params.margins ? Cut(binary, WithoutMargins(BoundsOf(binary), *params.margins, resolution))
                                       : CPix(pixClone(binary));
    if (!report.GoOn(50) || inside == nullptr) {
        return inside == nullptr;
    }
    const auto isWithin = [](double value, int32_t limit) { return limit < 0 || value <= limit; };
    const int32_t letters = CountSignLetters(inside.get(), resolution);
    bool isEmpty = isWithin(double{GetBlackShare(inside.get())} * 100, params.maxBlackPercentage) &&
                   isWithin(letters, params.maxAlphabetLetters);
    if (isEmpty && params.maxTextObjects >= 0) {
        const int32_t join = std::max(resolution / 30, 3);  // what joins the letters of a word
        const CPix words = Checked(pixCloseSafeBrick(nullptr, inside.get(), join, join));
        isEmpty = CountSignLetters(words.get(), resolution) <= params.maxTextObjects;
    }
    if (params.maxBlackPercentage < 0 && params.maxAlphabetLetters < 0 && params.maxTextObjects < 0) {
        isEmpty = letters == 0;
    }
    report.GoOn(100);
    return isEmpty;
}

VObj::CPtr<DocumentProcessing::IProcessingSession> CDocumentProcessing::CreateProcessingSession(
    VObj::CPtr<ImageDocument::IImageDocument> document, int32_t, VObj::CPtr<VObj::IObject> auxData,
    VObj::CPtr<Ocr::IRecognizerSession> recognizer) {
    VObj::Verify(document && recognizer);
    return VObj::Make<CProcessingSession>(std::move(document), std::move(auxData), std::move(recognizer));
}

}  // namespace Recognition
