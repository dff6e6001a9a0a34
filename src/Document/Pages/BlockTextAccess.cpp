#include "Document/Pages/BlockTextAccess.h"

#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"

namespace Kavari {

using VObj::Verify;

void CBlockTextAccess::Attach(VObj::CPtr<IBlock> attachedBlock, VObj::CPtr<IDocumentPage> attachedPage,
                              EPageLocking pageLocking) {
    Verify(attachedBlock && attachedPage);
    block = std::move(attachedBlock);
    page = std::move(attachedPage);
    locking = pageLocking;
}

IBlock& CBlockTextAccess::GetBlock() const {
    Verify(static_cast<bool>(block));
    return *block;
}

IDocumentPage& CBlockTextAccess::GetPage() const {
    Verify(static_cast<bool>(page));
    return *page;
}

template <class Read>
auto CBlockTextAccess::WithPage(Read&& read) const {
    std::optional<CDocumentPageLock> lock;
    if (locking == EPageLocking::ByEachCall) {
        lock.emplace(VObj::CPtr<IDocumentPage>(&GetPage()));
    }
    return read(GetPage());
}

template <class Element>
VObj::CPtr<Element> CBlockTextAccess::FindElement(TBlockType type) const {
    Verify(GetBlock().GetType() == type);
    const VObj::CGuid id = GetBlock().GetId().Guid();
    if (id.IsNull()) {
        return nullptr;
    }
    return WithPage([&](IDocumentPage& held) { return VObj::As<Element>(held.GetTextStorage()->FindElement(id)); });
}

VObj::CPtr<TextLayout::IText> CBlockTextAccess::GetText() {
    return FindElement<TextLayout::IText>(TBlockType::Text);
}

VObj::CPtr<TextLayout::ITextBarcode> CBlockTextAccess::GetBarcodeText() {
    return FindElement<TextLayout::ITextBarcode>(TBlockType::Barcode);
}

VObj::COptional<TextLayout::CStructurePlace> CBlockTextAccess::GetStructureElement() {
    return WithPage([this](IDocumentPage& held) {
        Verify(static_cast<bool>(GetText()));
        return held.GetPageStructure()->Find(GetBlock().GetId().Guid());
    });
}

}  // namespace Kavari
