#pragma once

#include "Document/Image/PageProcessingData.h"
#include "Layout/Translators/DPToEngineLayoutTranslator.h"
#include "Layout/Translators/EngineToDPLayoutTranslator.h"
#include "Options/Translators/TechnologyParamsCreator.h"

#include <TextLayout/IDocumentGlobalData.h>

namespace Kavari {

/// What analysis and recognition of a page work on: its data, and its layout as the document-processing component knows
/// it. They begin as the page has them, or empty. The page itself stays as it is until the results are put into it.
class CBatchPageDataTranslator {
public:
    using CPeerBlocks = VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>;
    using CBlockIds = CDPToEngineLayoutTranslator::CBlockIds;

    /// Both are of the same page. The taken data begin as it has them. The document's data give new texts their styles,
    /// and may be null.
    CBatchPageDataTranslator(VObj::CPtr<IPageProcessingData> pageData, VObj::CPtr<const IPageForParams> pageForParams,
                             CPageDataTypes takenData,
                             VObj::CPtr<TextLayout::IDocumentGlobalData> documentData = nullptr);

    /// The picture and the options are there.
    IPageProcessingData& GetSource() const { return *source; }
    /// One of the kinds of `LayoutDataTypes`: the same object each time, until `ReleaseItems`. Never null.
    template <class T>
    VObj::CPtr<T> GetItem(TDocumentPageDataType type) {
        const auto item = VObj::As<T>(FindItem(type));
        VObj::Verify(static_cast<bool>(item));
        return item;
    }
    VObj::CPtr<ILayout> GetLayout() { return GetItem<ILayout>(TDocumentPageDataType::Layout); }
    VObj::CPtr<DocumentProcessing::ILayout> GetTranslatedLayout() { return GetLayoutTranslator().GetLayout(); }
    /// Which blocks of the two layouts belong together.
    const CEngineToDPLayoutTranslator& GetLayoutTranslator();

    /// When the work is done: has the layout follow the component's, and gives all data, where null stands for none.
    /// The processed blocks are those that were read or analysed; with them and with those that have changed, the
    /// layout notes down what it was recognised with. The kept blocks stay although the component does not have them.
    CPageItemObjects TakeResults(const CPeerBlocks& processed, CBlockIds keptBlocks);
    /// Puts the results into the page, which must be held, in one step of undo. Blocks that did not move keep what they
    /// know of their texts.
    void StoreToPage(CBatchPage& page);
    /// The next call begins anew.
    void ReleaseItems();

private:
    const VObj::CPtr<IPageProcessingData> source;
    const VObj::CPtr<const IPageForParams> page;
    const CPageDataTypes taken;
    const VObj::CPtr<TextLayout::IDocumentGlobalData> documentData;
    CPageItemObjects items;
    /// Null until it is needed.
    std::unique_ptr<CEngineToDPLayoutTranslator> translator;

    VObj::CPtr<VObj::IObject> FindItem(TDocumentPageDataType type);
    VObj::CPtr<VObj::IObject> MakeItem(TDocumentPageDataType type) const;
    VObj::CPtr<VObj::IObject> FindResult(TDocumentPageDataType type);
    void FetchLayout(const CPeerBlocks& processed, CBlockIds keptBlocks, bool refreshesAllTexts);
};

}  // namespace Kavari
