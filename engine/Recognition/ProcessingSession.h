#pragma once

#include "Recognition/Report.h"
#include "Recognition/Texts/FileText.h"

#include <DocumentProcessing/IProcessingSession.h>
#include <ImageDocument/IImageDocument.h>
#include <Ocr/IRecognizerSession.h>

namespace Recognition {

/// What a session keeps of its page.
class CPage {
public:
    /// The source is the page of a PDF file, or null.
    CPage(VObj::CPtr<ImageDocument::IImageDocument> pageDocument, VObj::CPtr<VObj::IObject> pageSource,
          VObj::CPtr<Ocr::IRecognizerSession> pageRecognizer)
        : document(std::move(pageDocument)), source(std::move(pageSource)), recognizer(std::move(pageRecognizer)) {}

    const ImageDocument::IImageDocument& GetDocument() const { return *document; }
    Ocr::IRecognizerSession& GetRecognizer() const { return *recognizer; }
    const CCleanPage& GetClean();
    /// How many quarters clockwise set the page upright. That is told by the script of its text, so the languages
    /// matter; they do so for the first call.
    int32_t FindTurn(const Recognizer::CRecognizerParams& params);
    /// Upright and level. Nothing is looked for on a picture that was set upright before.
    const CStraightPage& GetStraight(const Recognizer::CRecognizerParams& params);
    /// Null for a page without one.
    const CFileText* GetFileText(const Recognizer::CRecognizerParams& params);
    /// As far as the page was prepared; it may lie on its side.
    CStraightPage GetPrepared();
    /// 0, Latin, to 13, or -1.
    int32_t GetScript();
    /// The same for texts whose languages are to be found out, or chosen from; -1 for all others.
    int32_t GetScriptFor(const Recognizer::CRecognizerParams& params, bool isFiltered = false);

private:
    const VObj::CPtr<ImageDocument::IImageDocument> document;
    const VObj::CPtr<VObj::IObject> source;
    const VObj::CPtr<Ocr::IRecognizerSession> recognizer;
    std::optional<CCleanPage> clean;
    std::optional<int32_t> quarters;
    std::optional<CStraightPage> straight;
    std::optional<std::optional<Ocr::COrientation>> orientation;
    /// Null once it turned out that there is none.
    std::optional<std::unique_ptr<const CFileText>> fileText;

    const std::optional<Ocr::COrientation>& GetOrientation();
    VObj::CPtr<AuxInfo::IPdfTextContent> GetTextLayer() const;
};

/// The blocks that were found last, with the engine that can go on to read them.
struct CFoundPage {
    struct CText {
        VObj::CGuid blockId;
        VObj::CArray<VObj::CRect> region;
        /// Where it stands among the found blocks.
        std::size_t index = 0;
    };
    VObj::CPtr<Ocr::IFoundBlocks> blocks;
    uint32_t paramsId = 0;
    VObj::CArray<CText> texts;
};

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
    CFoundPage found;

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
