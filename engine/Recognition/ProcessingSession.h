#pragma once

#include "Recognition/Report.h"
#include "Recognition/SessionPage.h"

#include <DocumentProcessing/IProcessingSession.h>

namespace Recognition {

class CProcessingSession final : public DocumentProcessing::IProcessingSession {
public:
    using IBlock = DocumentProcessing::IBlock;
    using IProcessingCallback = DocumentProcessing::IProcessingCallback;
    using CExtractions = DocumentProcessing::CExtractions;
    using CAnalysisParams = DocumentProcessing::CAnalysisParams;
    using CDoublePageSplit = DocumentProcessing::CDoublePageSplit;
    using ETurn = DocumentProcessing::ETurn;
    using ILayout = DocumentProcessing::ILayout;

    CProcessingSession(VObj::CPtr<ImageDocument::IImageDocument> document, VObj::CPtr<VObj::IObject> auxData,
                       VObj::CPtr<Ocr::IRecognizerSession> recognizer);

    VObj::COptional<CDoublePageSplit> DetectDoublePageSplit(const CExtractions&,
                                                            const Lorvane::CDoublePageSplitDetectionParams&,
                                                            VObj::COptional<ETurn> turn,
                                                            IProcessingCallback* callback) override;
    std::array<VObj::CRect, 2> SplitDoublePageImage(const CDoublePageSplit& split, IProcessingCallback*) override;
    bool IsSplitOrderCorrect(VObj::COptional<ETurn> turn, const CExtractions&, CDoublePageSplit::EDirection direction,
                             IProcessingCallback*) override;
    int32_t EvaluateImage(const CExtractions&, IProcessingCallback* callback) override;
    VObj::COptional<ETurn> DetectOrientation(const CExtractions&, const Lorvane::COrientationDetectionParams& params,
                                             const Recognizer::CRecognizerParams& recognizerParams,
                                             IProcessingCallback* callback) override;
    int32_t EvaluateImageOperation(const CExtractions&, const Lorvane::CPageServices& services,
                                   IProcessingCallback* callback) override;

    void AnalyzePageLayout(const Image::IRegion* excluded, const CAnalysisParams& params, ILayout& layout,
                           IProcessingCallback* callback) override;
    void AnalyzeRegion(const IBlock& block, const CAnalysisParams& params, ILayout& layout,
                       IProcessingCallback* callback) override;
    void AnalyzeTable(const CAnalysisParams& params, DocumentProcessing::ITableBlock& table,
                      IProcessingCallback* callback) override;
    void DetectBarcodes(const Image::IRegion* region, const CExtractions&, const Barcodes::CBarcodeParameters& params,
                        ILayout& layout, TextLayout::IPageData* pageData, IProcessingCallback* callback) override;
    /// All tables are found in any case.
    void AnalyzePageLayoutWithExtraTables(const Image::IRegion* excluded, const CAnalysisParams& params, bool,
                                          ILayout& layout, IProcessingCallback* callback) override {
        AnalyzePageLayout(excluded, params, layout, callback);
    }

    void Recognize(const CExtractions&, const Lorvane::COrientationDetectionParams&,
                   const Synthesis::CSynthesisParams& synthesis, TextLayout::IPageData& pageData,
                   const VObj::CArray<VObj::CPtr<IBlock>>& blocks, IProcessingCallback* callback) override;

    VObj::CArray<VObj::CRect> FindBusinessCards(const CExtractions&, IProcessingCallback* callback) override;
    void LearnCheckmarks(IBlock& block, IProcessingCallback*) override;
    VObj::CPtr<Lorvane::IExtractedObjectsSet> ExtractObjects(const CExtractions&) override;
    int32_t DetectTextGraphicsType(const Lorvane::CPreprocessingExtractionParams&,
                                   const Lorvane::CTextTypeDetectionParams&, IProcessingCallback* callback) override;
    void DetectShadowRegion(const CAnalysisParams&, ILayout& layout, IProcessingCallback*) override;
    VObj::CArray<VObj::CPtr<Image::IRegion>> DetectPageRegion(const CAnalysisParams&, IProcessingCallback*) override;
    bool IsPageEmpty(const CExtractions&, const Lorvane::CEmptyPageDetectionParams& params,
                     IProcessingCallback* callback) override;

private:
    CPage page;

    void Analyze(const Image::IRegion* part, const Image::IRegion* excluded, const CAnalysisParams& params,
                 const VObj::CPtr<Kavari::IPropertySet>& properties, ILayout& layout, CReport& report);
    void Add(VObj::CArray<VObj::CPtr<IBlock>> blocks, ILayout& layout) const;
};

class CDocumentProcessing final : public DocumentProcessing::IDocumentProcessing {
public:
    VObj::CPtr<DocumentProcessing::IProcessingSession> CreateProcessingSession(
        VObj::CPtr<ImageDocument::IImageDocument> document, int32_t pageIndex, VObj::CPtr<VObj::IObject> auxData,
        VObj::CPtr<Ocr::IRecognizerSession> recognizer) override;
};

}  // namespace Recognition
