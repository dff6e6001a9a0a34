#include "Document/Read/DocumentPageTechDataAccess.h"

#include "Document/Batch/Batch.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Read/BatchPageDataTranslator.h"
#include "Document/Read/PageForParams.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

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
    own.SetPageData({layout.Get(), data.texts.Get(), data.textVariants.Get(), data.layoutProperties.Get(),
                     data.structure.Get(), data.synthesisData.Get()});
    lock.Release();
}

}  // namespace Kavari
