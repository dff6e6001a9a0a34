#include "Document/DocumentSynthesis/DocumentSupplier.h"

#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/DocumentSynthesis/TextStyleNameTool.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using Type = TDocumentPageDataType;
using VObj::Verify;

CDocumentSupplier::CDocumentSupplier(CBatch& suppliedDocument, CBatchPagesArray suppliedPages, EAccess supplierAccess,
                                     bool keepsPagesInMemory)
    : document(suppliedDocument),
      access(supplierAccess),
      pages(suppliedDocument, std::move(suppliedPages), keepsPagesInMemory) {
    Verify(access != EAccess::Write || document.EntireDocumentData().IsLockedForWriting());
    if (access == EAccess::ReadFresh) {
        freshData = VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData");
    }
}

VObj::CPtr<TextLayout::IDocumentGlobalData> CDocumentSupplier::GetGlobalDataForWrite() {
    Verify(!IsReadOnly() && document.EntireDocumentData().IsLockedForWriting());
    return GetGlobalData();
}

VObj::CPtr<TextLayout::IDocumentGlobalData> CDocumentSupplier::GetGlobalData() {
    return freshData ? freshData : document.EntireDocumentData().SynthesisData().GetGlobalData();
}

void CDocumentSupplier::SupplyPage(CPageId id) {
    CPageDataTypes taken;
    if (access != EAccess::ReadFresh) {
        taken = {Type::Layout, Type::TextStorage, Type::TextVariantsStorage, Type::PageStructure};
        taken.Set(Type::LayoutProperties, access == EAccess::Write);
    }
    pages.SupplyPage(id, taken, GetGlobalData());
}

/// The hash comes last: changed texts take it from the page.
void CDocumentSupplier::WriteBackPage(CPageId id) {
    Verify(!IsReadOnly());
    CBatchPage& page = pages.GetPage(id);
    CUndoStackGroup undoGroup(page.GetUndoManager());
    pages.GetTranslator(id).StoreToPage(page);
    const int32_t version = document.EntireDocumentData().SynthesisData().GetGlobalDataVersion();
    page.Edit([&](CBatchPageAttributes& record) { record.documentDataVersion = version; });
    if (synthesisHash != CPageHash()) {
        page.SetDocumentSynthesisHash(synthesisHash);
    }
    undoGroup.Close();
    if (!pages.KeepsPagesInMemory()) {
        page.Save();
    }
}

void CDocumentSupplier::CommitGlobalData() {
    NameStyles(*GetGlobalDataForWrite()->GetStyles());
    if (!pages.KeepsPagesInMemory()) {
        document.EntireDocumentData().SynthesisData().Flush();
    }
}

}  // namespace Kavari
