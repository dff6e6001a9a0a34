#include "Document/Read/BatchPageDataTranslator.h"

#include "Document/Page/BatchPage.h"
#include "Document/Read/RecognitionStatus.h"
#include "Foundation/Interfaces/UndoGroup.h"

#include <Kavari/ILayoutOptions.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using Type = TDocumentPageDataType;
using VObj::Verify;

namespace {

/// A table keeps account of its cells.
IBlock& GetCounted(IBlock& block) {
    IBlock* const parent = block.GetParentBlock();
    return parent != nullptr && parent->GetType() == TBlockType::Table ? *parent : block;
}

}  // namespace

CBatchPageDataTranslator::CBatchPageDataTranslator(VObj::CPtr<IPageProcessingData> pageData,
                                                   VObj::CPtr<const IPageForParams> pageForParams,
                                                   CPageDataTypes takenData,
                                                   VObj::CPtr<TextLayout::IDocumentGlobalData> data)
    : source(std::move(pageData)), page(std::move(pageForParams)), taken(takenData), documentData(std::move(data)) {
    Verify(source && page);
}

VObj::CPtr<VObj::IObject> CBatchPageDataTranslator::FindItem(Type type) {
    VObj::CPtr<VObj::IObject>& item = items[type];
    if (!item) {
        item = MakeItem(type);
    }
    return item;
}

VObj::CPtr<VObj::IObject> CBatchPageDataTranslator::MakeItem(Type type) const {
    Verify(LayoutDataTypes.Has(type));
    VObj::CPtr<VObj::IObject> item = taken.Has(type) ? source->FindItem(type) : nullptr;
    const bool isNew = !item;
    if (isNew) {
        item = VObj::DoCreateObject(GetObjectItem(type).className);
    }
    if (type == Type::Layout && isNew) {
        const auto& format = source->GetAttributes().picture.format;
        Verify(format && format->size.width > 0 && format->size.height > 0);
        VObj::As<ILayout>(item)->GetRootContainer().SetRegion({{0, 0, format->size.width, format->size.height}});
    } else if (type == Type::TextStorage) {
        VObj::As<TextLayout::ITextStorage>(item)->SetPage(source->GetStoredPageId(),
                                                          documentData ? documentData->GetStyles() : nullptr);
    } else if (type == Type::PageStructure) {
        VObj::As<TextLayout::IPageStructure>(item)->SetPage(source->GetStoredPageId());
    }
    return item;
}

const CEngineToDPLayoutTranslator& CBatchPageDataTranslator::GetLayoutTranslator() {
    if (translator == nullptr) {
        auto made = std::make_unique<CEngineToDPLayoutTranslator>(CEngineToDPLayoutTranslator::CSettings{
            .documentOptions = VObj::CPtr<IDocumentOptions>(&source->GetDocumentOptions()),
            .debugOptions = VObj::CPtr<const IDocumentDebugOptions>(&source->GetDocumentDebugOptions()),
            .allowsOnlyPdfText = CTechnologyParamsCreator(page).MayUseOnlyPdfText(),
            .translatesTextOptions = taken.Has(Type::Layout),
            .passesTexts = taken.Has(Type::TextStorage),
            .getTextGraphicsType = [asked = page] { return asked->GetTextGraphicsType(); },
        });
        made->Run(*GetLayout());
        translator = std::move(made);
    }
    return *translator;
}

void CBatchPageDataTranslator::FetchLayout(const CPeerBlocks& processed, CBlockIds keptBlocks, bool refreshesAllTexts) {
    IDocumentOptions& options = source->GetDocumentOptions();
    const bool haveBlocksOptions =
        options.GetLayoutOptions()->GetAttributes().Has(TLayoutOptions::TuneNullableBlockOptions);
    const VObj::CPtr<ILayout> layout = GetLayout();
    const CUndoStackGroup undoGroup(layout->GetUndoManager());
    CDPToEngineLayoutTranslator back({
        .refreshesAllTexts = refreshesAllTexts,
        .takesTextGraphicsType = taken.Has(Type::Layout),
        .keptBlocks = std::move(keptBlocks),
        .prototypes = haveBlocksOptions ? VObj::CPtr<IDocumentOptions>(&options) : nullptr,
    });
    back.Run(*GetTranslatedLayout(), *layout);

    CBlockIds changed = back.GetChangedBlockIds();
    for (const auto& peer : processed) {
        if (const IBlock* const own = back.FindOwnBlock(*peer)) {
            changed.insert(own->GetId());
        }
    }
    CBlocksRecognitionStatusExpert::CBlocks blocks;
    for (const CGuidBasedIdentifier& id : changed) {
        IBlock& block = GetCounted(*layout->GetBlockById(id));
        if (IsRecognizableBlockType(block.GetType()) && std::ranges::find(blocks, &block) == blocks.end()) {
            blocks.push_back(&block);
        }
    }
    if (!blocks.empty()) {
        CBlocksRecognitionStatusExpert::UpdateRecognitionFlags(blocks);
        CBlocksRecognitionStatusExpert::UpdateSignatures(blocks, &options);
    }
}

/// Null for what the page does not have and nobody has asked for.
VObj::CPtr<VObj::IObject> CBatchPageDataTranslator::FindResult(Type type) {
    return items.contains(type) || (taken.Has(type) && source->FindItem(type)) ? FindItem(type) : nullptr;
}

CPageItemObjects CBatchPageDataTranslator::TakeResults(const CPeerBlocks& processed, CBlockIds keptBlocks) {
    FetchLayout(processed, std::move(keptBlocks), true);
    CPageItemObjects results;
    LayoutDataTypes.ForEach([&](Type type) { results[type] = FindResult(type); });
    return results;
}

void CBatchPageDataTranslator::StoreToPage(CBatchPage& storedPage) {
    Verify(storedPage.IsLockHeld() && (translator != nullptr || taken.Has(Type::Layout)));
    CUndoStackGroup undoGroup(storedPage.GetUndoManager());
    CBatchPageBulkUpdate update(storedPage);
    if (translator != nullptr) {
        CBlockIds keptBlocks;
        for (const IBlock* const block : GetLayout()->GetRootContainer().FindBlocks(
                 {TBlockSearchFlags::Custom, TBlockSearchFlags::IntoContainers})) {
            keptBlocks.insert(block->GetId());
        }
        FetchLayout({}, std::move(keptBlocks), false);
    }
    const auto texts = items.find(Type::TextStorage);
    const bool hasTexts =
        storedPage.GetAttributes().flags.Has(TPageFlag::HasTextStorage) ||
        (texts != items.end() && !VObj::As<TextLayout::ITextStorage>(texts->second)->GetElements().empty());
    if (!items.contains(Type::Layout) && !hasTexts) {
        return;  // the page is yet to be read, and whatever somebody asked for is empty
    }
    CBufferedPageItems stored;
    (TextDataTypes | CPageDataTypes{Type::Layout, Type::LayoutProperties}).ForEach([&](Type type) {
        if (items.contains(type) || !taken.Has(type)) {  // the page has all others as they are
            stored[type] = VObj::Make<CBufferedObject>(FindResult(type).Get());
        }
    });
    storedPage.SetItems(stored);
    update.Close();
    undoGroup.Close();
}

void CBatchPageDataTranslator::ReleaseItems() {
    translator.reset();
    items.clear();
}

}  // namespace Kavari
