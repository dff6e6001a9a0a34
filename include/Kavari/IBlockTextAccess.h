#pragma once

#include <Kavari/IDocumentPage.h>
#include <Kavari/Layout/IBlock.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>

namespace Kavari {

enum class EPageLocking {
    /// The caller holds the page.
    ByCaller,
    /// Each call locks the page for itself. What it gives out is then as it was found: edits of it reach no page.
    ByEachCall,
};

/// "Kavari.BlockTextAccess": the text of one block of a page. To be attached first.
class IBlockTextAccess : public virtual VObj::IObject {
public:
    virtual void Attach(VObj::CPtr<IBlock> block, VObj::CPtr<IDocumentPage> page, EPageLocking locking) = 0;
    virtual IBlock& GetBlock() const = 0;
    virtual IDocumentPage& GetPage() const = 0;

    // Null for a block without a text. One of another kind is an internal error.

    virtual VObj::CPtr<TextLayout::IText> GetText() = 0;
    virtual VObj::CPtr<TextLayout::ITextBarcode> GetBarcodeText() = 0;
    /// Where the block's text, which must be there, stands in the page's structure; nothing for one in the main flow.
    virtual VObj::COptional<TextLayout::CStructurePlace> GetStructureElement() = 0;
};

}  // namespace Kavari
