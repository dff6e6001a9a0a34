#pragma once

#include <Kavari/IBlockTextAccess.h>

namespace Kavari {

class CBlockTextAccess final : public IBlockTextAccess {
public:
    void Attach(VObj::CPtr<IBlock> attachedBlock, VObj::CPtr<IDocumentPage> attachedPage,
                EPageLocking pageLocking) override;
    IBlock& GetBlock() const override;
    IDocumentPage& GetPage() const override;
    VObj::CPtr<TextLayout::IText> GetText() override;
    VObj::CPtr<TextLayout::ITextBarcode> GetBarcodeText() override;
    VObj::COptional<TextLayout::CStructurePlace> GetStructureElement() override;

private:
    VObj::CPtr<IBlock> block;
    VObj::CPtr<IDocumentPage> page;
    EPageLocking locking = EPageLocking::ByEachCall;

    template <class Read>
    auto WithPage(Read&& read) const;
    template <class Element>
    VObj::CPtr<Element> FindElement(TBlockType type) const;
};

}  // namespace Kavari
