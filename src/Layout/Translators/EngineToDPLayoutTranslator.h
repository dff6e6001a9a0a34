#pragma once

#include "Layout/Translators/BlockPairs.h"
#include "Options/Translators/ObjectsExtractionOptionsTranslator.h"

namespace Kavari {

/// Hands the layout of a page to the document-processing component: a new layout of its own kind, where each block has
/// its counterpart with the same identifier. Areas that are still to be analysed have none, but are listed; custom
/// blocks and those without an area are left out. What comes back goes into the page's layout through
/// `CDPToEngineLayoutTranslator`. In both names, "engine" is this library.
///
/// The layout is only read, and must not change meanwhile.
class CEngineToDPLayoutTranslator {
public:
    struct CSettings {
        /// How blocks are read, under what they set for themselves; may be null. They also say whether blocks are
        /// numbered in the user's order.
        VObj::CPtr<IDocumentOptions> documentOptions = nullptr;
        /// Needed with document options.
        VObj::CPtr<const IDocumentDebugOptions> debugOptions = nullptr;
        /// Whether nothing but the text of a PDF page may be used, where the options say so.
        bool allowsOnlyPdfText = false;
        /// Whether text blocks get parameters from the options.
        bool translatesTextOptions = true;
        /// Whether what is known of recognised texts goes along.
        bool passesTexts = true;
        /// Asked for the script of blocks that the options leave open; may be empty.
        TextGraphicsTypeCallback getTextGraphicsType = {};

        // What the parameters of all blocks begin with

        VObj::COptional<Recognizer::CRecognizerParams> recognizerParams = {};
        VObj::COptional<Lorvane::CObjectsExtractionParams> extractionParams = {};
        VObj::COptional<DocumentProcessing::CTextBlockParams> textBlockParams = {};
        VObj::COptional<Barcodes::CBarcodeParameters> barcodeParams = {};
    };
    using CBlockRegions = std::unordered_map<const IBlock*, VObj::CPtr<const Image::IRegion>>;

    explicit CEngineToDPLayoutTranslator(CSettings translatorSettings) : settings(std::move(translatorSettings)) {}

    /// A new layout each time.
    VObj::CPtr<DocumentProcessing::ILayout> Run(ILayout& layout);

    // About the last run

    /// Null before the first one.
    VObj::CPtr<DocumentProcessing::ILayout> GetLayout() const { return result; }
    VObj::CPtr<ILayout> GetSourceLayout() const { return source; }
    /// The counterpart of a block; null when it has none.
    DocumentProcessing::IBlock* FindTranslatedBlock(const IBlock& block) const { return pairs.FindPeer(block); }
    IBlock* FindSourceBlock(const DocumentProcessing::IBlock& block) const { return pairs.FindOwn(block); }
    /// The areas that are still to be analysed.
    const CBlockRegions& GetAutoAnalysisRegions() const { return autoAnalysisRegions; }

private:
    const CSettings settings;
    VObj::CPtr<ILayout> source;
    VObj::CPtr<DocumentProcessing::ILayout> result;
    CBlockPairs pairs;
    CBlockRegions autoAnalysisRegions;

    class CRun;
    bool AreBlocksNumbered(ILayout& layout) const;
};

}  // namespace Kavari
