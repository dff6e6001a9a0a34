/*
 * Prepares and applies the undoing of deleted and reordered children. Deleted blocks are stored as
 * bytes and made anew from them.
 */
#include "Layout/Undo/BlockUndoEvents.h"

#include "Layout/BlockFactory.h"

#include <ranges>

namespace Kavari {

// Must run before the deletion, as it reads the blocks at their old indices.
CCollectionDeleteUndoEvent::CCollectionDeleteUndoEvent(const CBlockCollectionImpl& collection,
                                                       VObj::CArray<int32_t> deletedIndices)
    : CCollectionUndoEvent(collection), indices(std::move(deletedIndices)) {
    VObj::CMemoryFile file(u"<deleted blocks>");
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    // The indices descend, so this stores the blocks in ascending order, the order in which Apply
    // reads them.
    for (const int32_t index : indices | std::views::reverse) {
        CBlockImpl& block = collection.GetNested(static_cast<std::size_t>(index));
        archive.Store(CBlockHeader::Of(block));
        block.SerializeKind(archive, EStoredTexts::Included);
    }
    archive.Close();
    blocks = file.Detach();
}

void CCollectionDeleteUndoEvent::Apply() {
    CBlockCollectionImpl& collection = GetCollection();
    CBlockEdit edit(collection);
    VObj::CMemoryFile file(blocks, u"<deleted blocks>");
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    // Ascending, so each index is right when its turn comes. If 2 and 5 were deleted from six
    // children, four remain: 2 goes in first, and then 5 is the end. Starting with 5 would be
    // beyond it.
    for (const int32_t index : indices | std::views::reverse) {
        const auto header = archive.Load<CBlockHeader>();
        const VObj::CPtr<CBlockImpl> block = CreateBlockImpl(header.type, header.id);
        // Has to read just what the constructor stored, texts included, or the next header would
        // be read from the wrong place.
        block->SerializeKind(archive, EStoredTexts::Included);
        collection.Attach(block, index);
    }
    edit.Close();
}

CCollectionRenumberUndoEvent::CCollectionRenumberUndoEvent(const CBlockCollectionImpl& collection,
                                                           const VObj::CArray<int32_t>& permutation)
    : CCollectionUndoEvent(collection), inverse(permutation.size()) {
    // Needs each index from 0 to size - 1 exactly once. For 2, 0, 1 the inverse is 1, 2, 0.
    for (std::size_t i = 0; i < permutation.size(); ++i) {
        inverse[static_cast<std::size_t>(permutation[i])] = static_cast<int32_t>(i);
    }
}

}  // namespace Kavari
