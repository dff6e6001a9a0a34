#pragma once

#include <DocumentProcessing/Blocks.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/Layout/ILayout.h>

#include <unordered_map>

/// For other modules that work with layouts of the document-processing component, which they turn into those of pages
/// and back. Each object answers questions about its last translation; before the first one they are internal errors.
/// One thread at a time uses an object.
namespace Kavari::LayoutTranslate {

/// "Kavari.LayoutTranslate.DocumentProcessingToKavari"
class IDocumentProcessingToKavari : public virtual VObj::IObject {
public:
    /// Blocks that stay although the component's layout does not have them.
    virtual void SetBlocksToKeep(const VObj::CArray<CGuidBasedIdentifier>& ids) = 0;
    /// Has the page's layout follow the other one: blocks are known again by their identifiers.
    virtual void Translate(DocumentProcessing::ILayout& source, ILayout& target) = 0;

    virtual VObj::CPtr<ILayout> GetResultLayout() const = 0;
    virtual VObj::CPtr<DocumentProcessing::ILayout> GetSourceLayout() const = 0;
    /// The counterpart of a block; null when it has none.
    virtual DocumentProcessing::IBlock* FindSiblingBlock(const IBlock& block) const = 0;
    virtual IBlock* FindOwnBlock(const DocumentProcessing::IBlock& block) const = 0;
    /// Whether none of the blocks was there before.
    virtual bool AreAllBlocksNew() const = 0;

    /// What new blocks have as settings of their own; null for none.
    virtual void SetBlockTranslationContext(VObj::CPtr<IDocumentOptions> options) = 0;
};

/// "Kavari.LayoutTranslate.KavariToDocumentProcessing"
class IKavariToDocumentProcessing : public virtual VObj::IObject {
public:
    // What the blocks are read with. Each may be null; the parameters count more than the options.

    virtual void SetDocumentOptions(VObj::CPtr<IDocumentOptions> options) = 0;
    virtual void SetRecognizerParams(VObj::CPtr<Recognizer::IRecognizerParams> params) = 0;
    virtual void SetObjectsExtractionParams(VObj::CPtr<Lorvane::IObjectsExtractionParams> params) = 0;
    virtual void SetTextBlockParams(VObj::CPtr<DocumentProcessing::ITextBlockParams> params) = 0;
    virtual void SetBarcodeParams(VObj::CPtr<Barcodes::IBarcodeParameters> params) = 0;

    /// With parameters, the user's dictionaries and patterns that the texts are read with are files of this object:
    /// they are there until its next translation.
    virtual VObj::CPtr<DocumentProcessing::ILayout> Translate(ILayout& source) = 0;

    virtual VObj::CPtr<DocumentProcessing::ILayout> GetResultLayout() const = 0;
    virtual VObj::CPtr<ILayout> GetSourceLayout() const = 0;
    /// The counterpart of a block; null when it has none.
    virtual DocumentProcessing::IBlock* FindSiblingBlock(const IBlock& block) const = 0;
    virtual IBlock* FindOwnBlock(const DocumentProcessing::IBlock& block) const = 0;
    /// Blocks without a counterpart: the areas that are still to be analysed.
    virtual const std::unordered_map<const IBlock*, VObj::CPtr<const Image::IRegion>>& GetAutoAnalysisRegions()
        const = 0;
};

}  // namespace Kavari::LayoutTranslate
