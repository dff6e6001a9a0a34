#include "Layout/BlockFactory.h"

#include "Foundation/ForeignCalls.h"
#include "Layout/Blocks/BarcodeBlock.h"
#include "Layout/Blocks/CheckmarkBlocks.h"
#include "Layout/Blocks/PlainBlocks.h"
#include "Layout/Blocks/TextBlock.h"
#include "Layout/Tables/TableBlock.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ModuleClasses.h>

#include <algorithm>

namespace Kavari {

namespace {

VObj::CPtr<CBlockImpl> MakeBlock(TBlockType type, const CGuidBasedIdentifier& id) {
    switch (type) {
        case TBlockType::Text:
            return VObj::Make<CTextBlock>(id);
        case TBlockType::RasterPicture:
            return VObj::Make<CRasterPictureBlock>(id);
        case TBlockType::VectorPicture:
            return VObj::Make<CVectorPictureBlock>(id);
        case TBlockType::Table:
            return VObj::Make<CTableBlock>(id);
        case TBlockType::Barcode:
            return VObj::Make<CBarcodeBlock>(id);
        case TBlockType::AutoAnalysis:
            return VObj::Make<CAutoAnalysisBlock>(id);
        case TBlockType::Container:
            return VObj::Make<CContainerBlock>(id);
        case TBlockType::Checkmark:
            return VObj::Make<CCheckmarkBlock>(id);
        case TBlockType::CheckmarkGroup:
            return VObj::Make<CCheckmarkGroupBlock>(id);
        case TBlockType::Separator:
            return VObj::Make<CSeparatorBlock>(id);
        case TBlockType::SeparatorGroup:
            return VObj::Make<CSeparatorGroupBlock>(id);
        case TBlockType::HandwrittenZone:
            return VObj::Make<CHandwrittenZoneBlock>(id);
        case TBlockType::Custom:
            return VObj::Make<CCustomBlock>(id);
        default:
            VObj::GenerateInternalError();
    }
}

}  // namespace

VObj::CPtr<CBlockImpl> CreateBlockImpl(TBlockType type, const CGuidBasedIdentifier& id) {
    return VObj::TSingleton<CBlockFactory>::GetInstance()->CreateImpl(type, id);
}

VObj::CPtr<CBlockImpl> CopyBlock(const IBlock& block) {
    // Those who hear of the new one may delete it.
    const VObj::CPtr<const IBlock> held(&block);
    VObj::CPtr<CBlockImpl> copy = CreateBlockImpl(block.GetType(), block.GetId());
    VObj::CopyObject(block, *copy);
    return copy;
}

VObj::CPtr<CBlockImpl> CBlockFactory::CreateImpl(TBlockType type, const CGuidBasedIdentifier& id) {
    VObj::CPtr<CBlockImpl> block = MakeBlock(type, id);
    TellListeners(*block);
    return block;
}

VObj::CArray<CBlockFactory::CListener>::iterator CBlockFactory::Find(const IBlockFactoryNotification& sink) {
    return std::ranges::find(listeners, &sink, &CListener::sink);
}

void CBlockFactory::AddListener(IBlockFactoryNotification& sink, int32_t priority) {
    const std::lock_guard guard(lock);
    VObj::Verify(Find(sink) == listeners.end());
    const auto isLower = [&](const CListener& present) { return present.priority < priority; };
    listeners.insert(std::ranges::find_if(listeners, isLower), {&sink, priority});
}

void CBlockFactory::RemoveListener(IBlockFactoryNotification& sink) {
    const std::lock_guard guard(lock);
    if (const auto found = Find(sink); found != listeners.end()) {
        listeners.erase(found);
    }
}

void CBlockFactory::TellListeners(IBlock& created) {
    std::unique_lock guard(lock);
    const auto told = listeners;
    for (const CListener& listener : told) {
        if (Find(*listener.sink) != listeners.end()) {
            guard.unlock();
            CallForeign([&] { listener.sink->OnBlockCreated(created); });
            guard.lock();
        }
    }
}

}  // namespace Kavari
