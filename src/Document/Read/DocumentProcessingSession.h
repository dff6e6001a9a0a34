#pragma once

#include "Options/Translators/TechnologyParamsCreator.h"

#include <AuxInfo/IDocumentAuxData.h>

namespace Kavari {

/// The questions about one page's picture, each a fixed row of calls to the engine with its shares of the progress. The
/// picture stays prepared between them, so a page's session is worth keeping (PageSessionHolder.h). One thread at a
/// time uses it.
///
/// Callbacks may be null. Once a callback answers to stop, the job ends early; what it has added to a layout until then
/// stays there. What the engine raises passes through.
class CDocumentProcessingSession final : public VObj::IObject {
public:
    using CBlocks = VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>;
    using ICallback = DocumentProcessing::IProcessingCallback;

    /// What is known of the PDF page that the page was made from.
    struct CSourcePage {
        VObj::CPtr<AuxInfo::IDocumentAuxData> document;
        int32_t index = -1;
        VObj::CPtr<AuxInfo::IPageAuxData> page;
    };

    CDocumentProcessingSession(const VObj::CPtr<ImageDocument::IImageDocument>& image, CSourcePage usedSource,
                               const VObj::CPtr<Ocr::IRecognizerSession>& recognizer);
    /// Lets go of the PDF page.
    ~CDocumentProcessingSession() override;

    // Blocks

    /// Where to look, and how closely.
    struct CPageAnalysis {
        /// What lies there is no block; may be null.
        const Image::IRegion* excluded = nullptr;
        bool findsExtraTables = false;
        bool segmentsTables = false;
    };
    struct CAnalyzedPage {
        /// The new ones; none after a stop.
        CBlocks blocks;
        /// Null unless they were wanted.
        VObj::CPtr<Lorvane::IExtractedObjectsSet> objects;
    };
    /// Finds barcodes, then everything else. Barcodes stand at the end of the layout.
    CAnalyzedPage AnalyzePage(const CRecognitionTechnologyParams& params, const CPageAnalysis& analysis,
                              DocumentProcessing::ILayout& layout, TextLayout::IPageData* pageData,
                              const VObj::CPtr<ICallback>& callback);
    struct CAnalyzedRegions {
        /// The new ones.
        CBlocks blocks;
        /// Texts and tables that are no longer in the layout, since new ones were found in their places.
        CBlocks replaced;
    };
    /// Looks inside these blocks' regions, at least one.
    CAnalyzedRegions AnalyzeRegions(const CRecognitionTechnologyParams& params, const CBlocks& regions,
                                    DocumentProcessing::ILayout& layout, const VObj::CPtr<ICallback>& callback);
    void AnalyzeTable(const CRecognitionTechnologyParams& params, DocumentProcessing::ITableBlock& table,
                      const VObj::CPtr<ICallback>& callback);
    /// Finds barcodes alone, and answers the new ones.
    CBlocks AnalyzeLayoutOnly(const CRecognitionTechnologyParams& params, const Image::IRegion* excluded,
                              DocumentProcessing::ILayout& layout, TextLayout::IPageData* pageData,
                              const VObj::CPtr<ICallback>& callback);
    void Recognize(const CRecognitionTechnologyParams& params, TextLayout::IPageData& pageData, const CBlocks& blocks,
                   const VObj::CPtr<ICallback>& callback);
    /// The blocks at and below a block in which there may be something to recognise. A table stands for the texts in
    /// its cells, but not for the barcodes there.
    static CBlocks CollectLeafBlocks(DocumentProcessing::IBlock& block, bool withBarcodesInCells);
    void LearnCheckmarks(const CBlocks& blocks, const VObj::CPtr<ICallback>& callback);

    // The page as a whole

    VObj::CPtr<Image::IRegion> DetectPageRegion(const CRecognitionTechnologyParams& params,
                                                const VObj::CPtr<ICallback>& callback);
    /// False after a stop. With `checksBarcodes` a page with a barcode is not empty.
    bool IsPageEmpty(const CRecognitionTechnologyParams& params, const Lorvane::CEmptyPageDetectionParams& emptyPage,
                     bool checksBarcodes, const VObj::CPtr<ICallback>& callback);
    TTextGraphicsType DetectTextGraphicsType(const CAnalysisTechnologyParams& params,
                                             const VObj::CPtr<ICallback>& callback);
    /// What no shadow covers.
    VObj::CPtr<Image::IRegion> DetectShadowRegion(const CRecognitionTechnologyParams& params,
                                                  const VObj::CPtr<ICallback>& callback);

    /// For the other questions about the picture (PictureAnalysis.h).
    DocumentProcessing::IProcessingSession& GetSession() const noexcept { return *session; }

private:
    const CSourcePage source;
    const VObj::CPtr<ImageDocument::IImageDocument> image;
    const VObj::CPtr<DocumentProcessing::IProcessingSession> session;

    void FindBarcodes(const CRecognitionTechnologyParams& params, const Image::IRegion* excluded,
                      DocumentProcessing::ILayout& layout, TextLayout::IPageData* pageData, ICallback& callback);
    void FindBlocks(const CRecognitionTechnologyParams& params, const CPageAnalysis& analysis,
                    DocumentProcessing::ILayout& layout, ICallback& callback);
};

}  // namespace Kavari
