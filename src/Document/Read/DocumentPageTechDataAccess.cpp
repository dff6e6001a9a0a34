#include "Document/Read/DocumentPageTechDataAccess.h"

#include "Document/Batch/Batch.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Read/BatchPageDataTranslator.h"
#include "Document/Read/PageForParams.h"
#include "Document/Read/RecognitionStatus.h"
#include "Layout/LayoutSupport.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

/// Blocks that come with a text count as read with the document's options, or the next recognition would read over it.
static void SignReadBlocks(ILayout& layout, TextLayout::ITextStorage& texts, IDocumentOptions& options) {
    const CBlockSearchMask kinds{TBlockSearchFlags::Text, TBlockSearchFlags::Table, TBlockSearchFlags::Barcode,
                                 TBlockSearchFlags::IntoContainers};
    const VObj::CArray<IBlock*> read = layout.GetRootContainer().FindBlocks(
        kinds, [&](const IBlock& block) { return texts.FindElement(block.GetId().Guid()) != nullptr; });
    CLayoutSupport support;
    for (IBlock* const block : read) {
        for (IBlock* const part : block->FindBlocks(GetAllBlockTypesAndSearchFlags())) {
            support.SetRecognized(*part, true);
            support.SetOutOfDate(*part, false);
        }
    }
    if (!read.empty()) {
        CBlocksRecognitionStatusExpert::UpdateSignatures(read, &options);
    }
}

CPageTechData CDocumentPageTechDataAccess::GetTechData(IDocumentPage& page) {
    using Type = TDocumentPageDataType;
    CBatchPage& own = AsBatchPage(page);
    const CBatchPagesLock lock(own);
    const auto data = VObj::Make<CPageBasedProcessingData>(own);
    CBatchPageDataTranslator translator(
        data, VObj::Make<CPageForParams>(data, dynamic_cast<CBatch&>(own.GetDocument()).GetPageSessionHolder()),
        LayoutDataTypes);
    return {translator.GetTranslatedLayout(),
            translator.GetItem<TextLayout::ITextStorage>(Type::TextStorage),
            translator.GetItem<TextLayout::ITextVariantsStorage>(Type::TextVariantsStorage),
            translator.GetItem<IPropertySet>(Type::LayoutProperties),
            translator.GetItem<TextLayout::IPageStructure>(Type::PageStructure),
            translator.GetItem<IPropertySet>(Type::DocumentSynthesisData)};
}

void CDocumentPageTechDataAccess::SetTechData(IDocumentPage& page, const CPageTechData& data) {
    VObj::Verify(static_cast<bool>(data.layout));
    CBatchPage& own = AsBatchPage(page);
    CBatchPagesLock lock(own);
    const auto layout = VObj::CreateObject<ILayout>(u"Kavari.Layout");
    CDPToEngineLayoutTranslator({}).Run(*data.layout, *layout);
    if (data.texts) {
        SignReadBlocks(*layout, *data.texts, own.GetDocument().GetOptions());
    }
    own.SetPageData({layout.Get(), data.texts.Get(), data.textVariants.Get(), data.layoutProperties.Get(),
                     data.structure.Get(), data.synthesisData.Get()});
    lock.Release();
}

}  // namespace Kavari
