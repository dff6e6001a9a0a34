#pragma once

#include <DocumentProcessing/Blocks.h>
#include <Kavari/PropertySet.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>
#include <TextLayout/ITextVariantsStorage.h>

namespace Kavari {

class IDocumentPage;

/// What is known of a page, with the layout as the document-processing component has it. Null for what there is not.
struct CPageTechData {
    VObj::CPtr<DocumentProcessing::ILayout> layout;
    VObj::CPtr<TextLayout::ITextStorage> texts;
    VObj::CPtr<TextLayout::ITextVariantsStorage> textVariants;
    VObj::CPtr<IPropertySet> layoutProperties;
    VObj::CPtr<TextLayout::IPageStructure> structure;
    VObj::CPtr<IPropertySet> synthesisData;
};

/// "Kavari.DocumentPageTechDataAccess": pages for modules that work on layouts and texts in the engine's own form. Each
/// call locks the page, and raises what `IDocumentPages` does when others have it.
class IDocumentPageTechDataAccess : public virtual VObj::IObject {
public:
    /// Copies, empty where the page has nothing.
    virtual CPageTechData GetTechData(IDocumentPage& page) = 0;
    /// Replaces all of it, in one step that can be undone. There must be a layout. The objects are copied. Blocks with
    /// texts count as read with the document's options.
    virtual void SetTechData(IDocumentPage& page, const CPageTechData& data) = 0;
};

}  // namespace Kavari
