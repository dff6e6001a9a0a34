#pragma once

#include <DocumentProcessing/Blocks.h>
#include <DocumentProcessing/IProcessingCallback.h>
#include <Lorvane/IExtractedObjects.h>
#include <Lorvane/Params.h>
#include <Synthesis/Params.h>

namespace ImageDocument {
class IImageDocument;
}
namespace Ocr {
class IRecognizerSession;
}
namespace TextLayout {
class IPageData;
}

/// Analysis and recognition of pages.
namespace DocumentProcessing {

/// How objects are looked for on the image: for the steps that prepare it, and for analysis itself.
struct CExtractions {
    Lorvane::CPreprocessingExtractionParams preprocessing;
    Lorvane::CObjectsExtractionParams objects;
};

/// What analysis of blocks goes by. Each text block that it makes gets a copy of what concerns reading.
struct CAnalysisParams {
    CExtractions extractions;
    Lorvane::CPageAnalysisParams page;
    Lorvane::CTableAnalysisParams tables;
    Recognizer::CRecognizerParams recognizer;
};

/// Two pages on one image. They lie side by side, or one above the other on an image that is turned.
struct CDoublePageSplit {
    enum class EDirection : int32_t { SideBySide = 0, OneAboveOther = 1 };
    EDirection direction{};
    /// The empty strip between them, from left to right or from top to bottom.
    int32_t begin = 0;
    int32_t end = 0;
};

/// The work on the picture of one page. What is found out of it is kept for later calls, so the first one takes most of
/// the time. One thread at a time. A callback may be null.
class IProcessingSession : public virtual VObj::IObject {
public:
    /// Nothing for a single page. The turn is that of the page, when it is known.
    virtual VObj::COptional<CDoublePageSplit> DetectDoublePageSplit(
        const CExtractions& extractions, const Lorvane::CDoublePageSplitDetectionParams& params,
        VObj::COptional<ETurn> turn, IProcessingCallback* callback) = 0;
    /// The places of both pages on the image, from left to right or from top to bottom.
    virtual std::array<VObj::CRect, 2> SplitDoublePageImage(const CDoublePageSplit& split,
                                                            IProcessingCallback* callback) = 0;
    /// Whether the first of these places is the page that is read first.
    virtual bool IsSplitOrderCorrect(VObj::COptional<ETurn> turn, const CExtractions& extractions,
                                     CDoublePageSplit::EDirection direction, IProcessingCallback* callback) = 0;
    /// 1 when the image is light on dark, else 0.
    virtual int32_t EvaluateImage(const CExtractions& extractions, IProcessingCallback* callback) = 0;
    /// The turn that sets the page upright; nothing when it cannot be told.
    virtual VObj::COptional<ETurn> DetectOrientation(const CExtractions& extractions,
                                                     const Lorvane::COrientationDetectionParams& orientation,
                                                     const Recognizer::CRecognizerParams& recognizer,
                                                     IProcessingCallback* callback) = 0;
    /// The resolution that the image seems to have, within those of the page services; -1 when it cannot be told.
    virtual int32_t EvaluateImageOperation(const CExtractions& extractions, const Lorvane::CPageServices& services,
                                           IProcessingCallback* callback) = 0;

    // Analysis adds blocks at the end of the layout's root, in reading order, and makes its region cover them. What
    // lies in an excluded region, which may be null, is no block and part of none.

    virtual void AnalyzePageLayout(const Image::IRegion* excluded, const CAnalysisParams& params, ILayout& layout,
                                   IProcessingCallback* callback) = 0;
    /// Looks only inside the region of a block, which itself is left as it is.
    virtual void AnalyzeRegion(const IBlock& block, const CAnalysisParams& params, ILayout& layout,
                               IProcessingCallback* callback) = 0;
    /// Gives the table a new grid and new cells, without texts.
    virtual void AnalyzeTable(const CAnalysisParams& params, ITableBlock& table, IProcessingCallback* callback) = 0;
    /// Searches the region, or the whole page when it is null. With page data the texts of the barcodes go there as
    /// well.
    virtual void DetectBarcodes(const Image::IRegion* region, const CExtractions& extractions,
                                const Barcodes::CBarcodeParameters& params, ILayout& layout,
                                TextLayout::IPageData* pageData, IProcessingCallback* callback) = 0;
    virtual void AnalyzePageLayoutWithExtraTables(const Image::IRegion* excluded, const CAnalysisParams& params,
                                                  bool segmentTables, ILayout& layout,
                                                  IProcessingCallback* callback) = 0;

    /// Reads text blocks, tables and barcodes, each with its own parameters. The texts go to the page data's text
    /// storage under the ids of the blocks, which must have some; the blocks are marked as read. A block that the
    /// callback stops keeps the text that it had.
    virtual void Recognize(const CExtractions& extractions, const Lorvane::COrientationDetectionParams& orientation,
                           const Synthesis::CSynthesisParams& synthesis, TextLayout::IPageData& pageData,
                           const VObj::CArray<VObj::CPtr<IBlock>>& blocks, IProcessingCallback* callback) = 0;

    virtual VObj::CArray<VObj::CRect> FindBusinessCards(const CExtractions& extractions,
                                                        IProcessingCallback* callback) = 0;
    /// Learns what set and empty marks of the block look like.
    virtual void LearnCheckmarks(IBlock& block, IProcessingCallback* callback) = 0;
    virtual VObj::CPtr<Lorvane::IExtractedObjectsSet> ExtractObjects(const CExtractions& extractions) = 0;
    /// The page's script: 0, Latin, to 14, any; -1 when it cannot be told.
    virtual int32_t DetectTextGraphicsType(const Lorvane::CPreprocessingExtractionParams& extraction,
                                           const Lorvane::CTextTypeDetectionParams& params,
                                           IProcessingCallback* callback) = 0;
    /// Makes the region of the new layout's root what no shadow covers.
    virtual void DetectShadowRegion(const CAnalysisParams& params, ILayout& layout, IProcessingCallback* callback) = 0;
    /// Where the page lies on the image: exactly one region.
    virtual VObj::CArray<VObj::CPtr<Image::IRegion>> DetectPageRegion(const CAnalysisParams& params,
                                                                      IProcessingCallback* callback) = 0;
    virtual bool IsPageEmpty(const CExtractions& extractions, const Lorvane::CEmptyPageDetectionParams& params,
                             IProcessingCallback* callback) = 0;
};

/// "DocumentProcessing.DocumentProcessing"
class IDocumentProcessing : public virtual VObj::IObject {
public:
    /// The session keeps the document, and the recogniser session, from which it borrows engines. The page of a source
    /// PDF may be null.
    virtual VObj::CPtr<IProcessingSession> CreateProcessingSession(VObj::CPtr<ImageDocument::IImageDocument> document,
                                                                   int32_t pageIndex, VObj::CPtr<VObj::IObject> auxData,
                                                                   VObj::CPtr<Ocr::IRecognizerSession> recognizer) = 0;
};

}  // namespace DocumentProcessing
