/*
 * Lets callers translate layouts in either direction and then ask how blocks correspond. The
 * setters only store what they get; Translate makes a translator from it and runs it. The getters
 * and finders pass their question to that translator through Last, so they need a Translate before
 * them and speak of the latest one.
 */
#pragma once

#include "Layout/Translators/DPToEngineLayoutTranslator.h"
#include "Layout/Translators/EngineToDPLayoutTranslator.h"

#include <Kavari/Layout/ILayoutTranslators.h>

#include <memory>

namespace Kavari::LayoutTranslate {

// Writes into a layout that the caller provides, whereas the other direction makes a new one.
class CDocumentProcessingToKavari final : public IDocumentProcessingToKavari {
public:
    // Replaces the identifiers given before instead of adding to them; an empty array leaves none.
    void SetBlocksToKeep(const VObj::CArray<CGuidBasedIdentifier>& ids) override {
        keptBlocks = {ids.begin(), ids.end()};
    }
    void Translate(DocumentProcessing::ILayout& source, ILayout& target) override;
    VObj::CPtr<ILayout> GetResultLayout() const override { return Last().GetLayout(); }
    VObj::CPtr<DocumentProcessing::ILayout> GetSourceLayout() const override { return Last().GetSourceLayout(); }
    DocumentProcessing::IBlock* FindSiblingBlock(const IBlock& block) const override {
        return Last().FindSiblingBlock(block);
    }
    IBlock* FindOwnBlock(const DocumentProcessing::IBlock& block) const override { return Last().FindOwnBlock(block); }
    bool AreAllBlocksNew() const override { return Last().IsWhollyNew(); }
    // Has an effect from the next Translate on, since a translator gets its settings when it is
    // made.
    void SetBlockTranslationContext(VObj::CPtr<IDocumentOptions> options) override { prototypes = std::move(options); }

private:
    CDPToEngineLayoutTranslator::CBlockIds keptBlocks;
    VObj::CPtr<IDocumentOptions> prototypes;
    // Null until the first Translate, then replaced by each further one.
    std::unique_ptr<CDPToEngineLayoutTranslator> translator;

    // Fails the check when nothing has been translated yet, rather than reading through null.
    const CDPToEngineLayoutTranslator& Last() const {
        VObj::Verify(translator != nullptr);
        return *translator;
    }
};

// The parameters may each be left unset: a null one reaches the translator as an empty optional.
class CKavariToDocumentProcessing final : public IKavariToDocumentProcessing {
public:
    void SetDocumentOptions(VObj::CPtr<IDocumentOptions> options) override { documentOptions = std::move(options); }
    // Only the pointer is kept. The values are copied in Translate, so changes made to the object
    // until then still count.
    void SetRecognizerParams(VObj::CPtr<Recognizer::IRecognizerParams> params) override {
        recognizerParams = std::move(params);
    }
    void SetObjectsExtractionParams(VObj::CPtr<Lorvane::IObjectsExtractionParams> params) override {
        extractionParams = std::move(params);
    }
    void SetTextBlockParams(VObj::CPtr<DocumentProcessing::ITextBlockParams> params) override {
        textBlockParams = std::move(params);
    }
    void SetBarcodeParams(VObj::CPtr<Barcodes::IBarcodeParameters> params) override {
        barcodeParams = std::move(params);
    }
    VObj::CPtr<DocumentProcessing::ILayout> Translate(ILayout& source) override;
    VObj::CPtr<DocumentProcessing::ILayout> GetResultLayout() const override { return Last().GetLayout(); }
    VObj::CPtr<ILayout> GetSourceLayout() const override { return Last().GetSourceLayout(); }
    DocumentProcessing::IBlock* FindSiblingBlock(const IBlock& block) const override {
        return Last().FindTranslatedBlock(block);
    }
    IBlock* FindOwnBlock(const DocumentProcessing::IBlock& block) const override {
        return Last().FindSourceBlock(block);
    }
    // The reference leads into the current translator, so it is valid until the next Translate or
    // the end of this object. Copy the map to keep it longer.
    const CEngineToDPLayoutTranslator::CBlockRegions& GetAutoAnalysisRegions() const override {
        return Last().GetAutoAnalysisRegions();
    }

private:
    VObj::CPtr<IDocumentOptions> documentOptions;
    VObj::CPtr<Recognizer::IRecognizerParams> recognizerParams;
    VObj::CPtr<Lorvane::IObjectsExtractionParams> extractionParams;
    VObj::CPtr<DocumentProcessing::ITextBlockParams> textBlockParams;
    VObj::CPtr<Barcodes::IBarcodeParameters> barcodeParams;
    // Owns the block pairs and regions of the latest run, which is why it outlives Translate.
    std::unique_ptr<CEngineToDPLayoutTranslator> translator;

    const CEngineToDPLayoutTranslator& Last() const {
        VObj::Verify(translator != nullptr);
        return *translator;
    }
};

}  // namespace Kavari::LayoutTranslate
