/// The stored form of a block's children:
///
///     version 0
///     count          small value
///     for each child
///         header         see BlockImpl.cpp
///         the kind's part

#include "Layout/BlockCollection.h"

#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "Layout/Regions.h"
#include "Layout/Undo/BlockUndoEvents.h"

#include <algorithm>
#include <numeric>
#include <unordered_set>

namespace Kavari {

using VObj::Verify;

namespace {

using CIndices = VObj::CArray<int32_t>;

/// Blocks are searched, stored and destroyed by recursion.
constexpr int DeepestLevel = 100;

int GetLevel(const CBlockImpl& block) {
    int level = 0;
    for (const CBlockImpl* above = block.GetParent(); above != nullptr; above = above->GetParent()) {
        ++level;
    }
    return level;
}

/// How many levels there are below the block.
int GetHeight(const CBlockImpl& block) {
    int height = 0;
    for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
        height = std::max(height, 1 + GetHeight(block.GetNested(i)));
    }
    return height;
}

/// Whether neither the block nor what is nested in it has an identifier of the first index, or one twice.
bool HasOnlyNewIds(CBlockImpl& block, const CBlockIndex& taken, CBlockIndex& seen) {
    bool areNew = taken.Find(block.GetId()) == nullptr && seen.Add(block);
    for (std::size_t i = 0; areNew && i < block.GetNestedCount(); ++i) {
        areNew = HasOnlyNewIds(block.GetNested(i), taken, seen);
    }
    return areNew;
}

/// Whether each number from 0 up occurs once.
bool IsPermutation(const CIndices& indices) {
    CIndices sorted = indices;
    std::ranges::sort(sorted);
    int32_t next = 0;
    return std::ranges::all_of(sorted, [&](int32_t index) { return index == next++; });
}

}  // namespace

CBlockCollectionImpl::~CBlockCollectionImpl() {
    for (const auto& child : children) {
        child->SetParent(nullptr, nullptr);
    }
}

IBlock* CBlockCollectionImpl::GetAt(int32_t index) const {
    Verify(HasIndex(index));
    return children[static_cast<std::size_t>(index)].Get();
}

int32_t CBlockCollectionImpl::IndexOf(const CGuidBasedIdentifier& childId) const {
    const auto found = std::ranges::find_if(children, [&](const auto& child) { return child->GetId() == childId; });
    return found != children.end() ? static_cast<int32_t>(found - children.begin()) : -1;
}

int32_t CBlockCollectionImpl::FindChild(const CBlockImpl& child, int32_t guess) const {
    if (HasIndex(guess) && children[static_cast<std::size_t>(guess)] == &child) {
        return guess;
    }
    const auto found = std::ranges::find_if(children, [&](const auto& present) { return present == &child; });
    return static_cast<int32_t>(found - children.begin());
}

// Inserting

IBlock& CBlockCollectionImpl::InsertAt(const IBlock& block, int32_t index) {
    Verify(IsChildTypeAllowed(block.GetType()) && index >= 0 && index <= GetCount());
    CBlockEdit edit(*this);
    const VObj::CPtr<CBlockImpl> copy = CopyBlock(block);
    Attach(copy, std::min(index, GetCount()));
    edit.Close();
    return *copy;
}

void CBlockCollectionImpl::VerifyCanAttach(CBlockImpl& block) const {
    Verify(IsChildTypeAllowed(block.GetType()) && block.GetOwnLayout() == nullptr && block.GetParent() == nullptr);
    Verify(!block.Contains(*this) && GetLevel(*this) + 1 + GetHeight(block) <= DeepestLevel);
    if (GetOwnLayout() != nullptr) {
        CBlockIndex seen;
        Verify(HasOnlyNewIds(block, GetOwnLayout()->GetIndex(), seen));
    } else {
        Verify(!IsTaken(block.GetId()));
    }
}

bool CBlockCollectionImpl::IsTaken(const CGuidBasedIdentifier& id) const {
    return GetOwnLayout() != nullptr ? GetOwnLayout()->GetIndex().Find(id) != nullptr : IndexOf(id) >= 0;
}

void CBlockCollectionImpl::Attach(VObj::CPtr<CBlockImpl> block, int32_t index) {
    Verify(index >= 0 && index <= GetCount());
    VerifyCanAttach(*block);
    Insert(std::move(block), index);
}

void CBlockCollectionImpl::Insert(VObj::CPtr<CBlockImpl> block, int32_t index) {
    CBlockEdit edit(*this);
    const VObj::CPtr<const Image::IRegion> previousRegion = GrowAround(*block);
    index = std::min(index, GetCount());
    block->SetParent(GetOwnLayout(), this);
    VObj::CRollback detach([&] { block->SetParent(nullptr, nullptr); });
    children.insert(children.begin() + index, block);
    detach.Commit();
    if (Undo::IUndoManager* const history = GetUndoStack()) {
        history->AddEvent(VObj::Make<CCollectionInsertUndoEvent>(*this, index));
    }
    if (previousRegion) {
        TellOfRegion(*previousRegion);
    }
    if (HasChild(*block)) {
        Notify(&IBlockCollectionNotification::OnInserted, *this, CIndices{FindChild(*block, index)});
    }
    edit.Close();
}

/// Answers the previous region, which listeners are still to be told of, or null. They hear of it when the block is
/// there: whoever makes this one smaller again cuts the block, too.
VObj::CPtr<const Image::IRegion> CBlockCollectionImpl::GrowAround(const CBlockImpl& block) {
    if (IsReplaying() || IsInside(block.GetRegion(), GetRegion())) {
        return nullptr;
    }
    if (IsInCell()) {
        ExtendRegion(block.GetRegion());
        return nullptr;
    }
    if (GetParent() != nullptr) {
        // Those who hear of it may add others here.
        GetParent()->ExtendRegion(block.GetRegion());
    }
    const auto extended = GetRegion().Copy();
    extended->Unite(block.GetRegion());
    return ReplaceRegion(extended, true);
}

void CBlockCollectionImpl::CopyChildrenOf(const CBlockCollectionImpl& other) {
    const CChildren copied = other.children;
    // Otherwise the region would grow with each of them.
    SetRegion(CollectRects(copied));
    for (const auto& child : copied) {
        Insert(CopyBlock(*child), GetCount());
    }
}

// Deleting

void CBlockCollectionImpl::DeleteRange(const CIndices& indices) {
    CIndices descending = indices;
    std::ranges::sort(descending, std::greater());
    Verify(!descending.empty() && HasIndex(descending.front()) && HasIndex(descending.back()));
    Verify(std::ranges::adjacent_find(descending) == descending.end());

    CBlockEdit edit(*this);
    CChildren doomed;
    for (const int32_t index : descending) {
        doomed.push_back(children[static_cast<std::size_t>(index)]);
    }
    Notify(&IBlockCollectionNotification::OnBeforeDelete, *this, descending);
    for (const auto& child : doomed) {
        if (HasChild(*child) && IsGroupBlockType(child->GetType())) {
            child->AsBlockCollection().DeleteAll();
        }
    }
    DeleteEmptied(doomed, descending);
    edit.Close();
}

void CBlockCollectionImpl::DeleteEmptied(const CChildren& doomed, const CIndices& expectedIndices) {
    // Listeners may have deleted some and moved others.
    CIndices indices;
    for (std::size_t i = 0; i < doomed.size(); ++i) {
        if (HasChild(*doomed[i])) {
            indices.push_back(FindChild(*doomed[i], expectedIndices[i]));
        }
    }
    if (indices.empty()) {
        return;
    }
    std::ranges::sort(indices, std::greater());
    if (Undo::IUndoManager* const history = GetUndoStack()) {
        history->AddEvent(VObj::Make<CCollectionDeleteUndoEvent>(*this, indices));
    }
    VObj::CArray<VObj::CPtr<IBlock>> deleted;
    deleted.reserve(indices.size());
    for (const int32_t index : indices) {
        const auto child = children.begin() + index;
        (*child)->SetParent(nullptr, nullptr);
        deleted.push_back(std::move(*child));
        children.erase(child);
    }
    Notify(&IBlockCollectionNotification::OnDeleted, *this, indices, deleted);
}

void CBlockCollectionImpl::DeleteAll() {
    if (!children.empty()) {
        CIndices all(children.size());
        std::iota(all.rbegin(), all.rend(), 0);
        DeleteRange(all);
    }
}

// Reordering

void CBlockCollectionImpl::Reorder(const CIndices& permutation) {
    Verify(permutation.size() == children.size() && IsPermutation(permutation));
    CBlockEdit edit(*this);
    CChildren reordered(children.size());
    for (std::size_t i = 0; i < children.size(); ++i) {
        reordered[static_cast<std::size_t>(permutation[i])] = children[i];
    }
    if (Undo::IUndoManager* const history = GetUndoStack()) {
        history->AddEvent(VObj::Make<CCollectionRenumberUndoEvent>(*this, permutation));
    }
    children = std::move(reordered);
    Notify(&IBlockCollectionNotification::OnReordered, *this, permutation);
    edit.Close();
}

void CBlockCollectionImpl::Swap(int32_t one, int32_t other) {
    Verify(HasIndex(one) && HasIndex(other));
    CIndices permutation(children.size());
    std::iota(permutation.begin(), permutation.end(), 0);
    std::swap(permutation[static_cast<std::size_t>(one)], permutation[static_cast<std::size_t>(other)]);
    Reorder(permutation);
}

void CBlockCollectionImpl::PutFirst(std::span<const VObj::CPtr<CBlockImpl>> sorted) {
    std::unordered_map<const CBlockImpl*, std::size_t> places;
    for (const auto& child : sorted) {
        places.emplace(child.Get(), places.size());
    }
    CIndices order(children.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](int32_t index) {
        const auto found = places.find(children[static_cast<std::size_t>(index)].Get());
        return found != places.end() ? found->second : places.size();
    });
    if (!std::ranges::is_sorted(order)) {
        CIndices permutation(order.size());
        for (std::size_t i = 0; i < order.size(); ++i) {
            permutation[static_cast<std::size_t>(order[i])] = static_cast<int32_t>(i);
        }
        Reorder(permutation);
    }
}

// The region

void CBlockCollectionImpl::ChangeRegion(VObj::CPtr<const Image::IRegion> newRegion) {
    CBlockEdit edit(*this);
    // Undo brings back the children by themselves.
    if (!IsInCell() && !IsReplaying()) {
        CropToRegion(*newRegion);
        if (GetParent() != nullptr) {
            GetParent()->ExtendRegion(*newRegion);
        }
        // Listeners may have put others outside.
        newRegion = ExtendToChildren(newRegion);
    }
    CBlockImpl::ChangeRegion(std::move(newRegion));
    edit.Close();
}

CBlockCollectionImpl::CChildren CBlockCollectionImpl::GetChildrenOutside(const Image::IRegion& newRegion) const {
    CChildren outside;
    if (!IsInside(GetRegion(), newRegion)) {
        // All lie inside the present region, so few have to be looked at closely when little of it goes.
        const auto lost = GetRegion().Copy();
        lost->Subtract(newRegion);
        const VObj::CRect lostRect = lost->GetBoundingRect();
        const auto isTouched = [&](const VObj::CRect& rect) {
            return rect.left < lostRect.right && lostRect.left < rect.right && rect.top < lostRect.bottom &&
                   lostRect.top < rect.bottom;
        };
        std::ranges::copy_if(children, std::back_inserter(outside), [&](const auto& child) {
            return isTouched(child->GetRegion().GetBoundingRect()) && !IsInside(child->GetRegion(), newRegion);
        });
    }
    return outside;
}

VObj::CPtr<const Image::IRegion> CBlockCollectionImpl::ExtendToChildren(
    const VObj::CPtr<const Image::IRegion>& region) const {
    const CChildren outside = GetChildrenOutside(*region);
    if (outside.empty()) {
        return region;
    }
    const auto extended = CreateRegion();
    extended->SetRects(CollectRects(outside));
    extended->Unite(*region);
    return extended;
}

void CBlockCollectionImpl::CropToRegion(const Image::IRegion& newRegion) {
    CChildren emptied;
    for (const auto& child : GetChildrenOutside(newRegion)) {
        const auto inside = child->GetRegion().Copy();
        inside->Intersect(newRegion);
        if (inside->IsEmpty()) {
            emptied.push_back(child);
        } else if (HasChild(*child)) {
            child->ChangeRegion(inside);
        }
    }
    // Listeners may have deleted some meanwhile.
    CIndices indices;
    for (const auto& child : emptied) {
        if (HasChild(*child)) {
            indices.push_back(FindChild(*child));
        }
    }
    if (!indices.empty()) {
        DeleteRange(indices);
    }
}

VObj::CRect CBlockCollectionImpl::GetChildrenBoundingRect() const {
    const auto bounds = CreateRegion();
    VObj::CArray<VObj::CRect> rects;
    for (const auto& child : children) {
        rects.push_back(child->GetRegion().GetBoundingRect());
    }
    bounds->SetRects(rects);
    return bounds->GetBoundingRect();
}

// The stored form

void CBlockCollectionImpl::SerializeChildren(VObj::CArchive& archive, EStoredTexts texts) {
    archive.SerializeVersion(0);
    int32_t count = GetCount();
    archive.SerializeSmallValue(count);
    if (archive.IsStoring()) {
        for (const auto& child : children) {
            archive.Store(CBlockHeader::Of(*child));
            child->SerializeKind(archive, texts);
        }
        return;
    }
    CBlockEdit edit(*this);
    LoadChildren(archive, archive.CheckCount(count, CBlockHeader::Size), texts);
    edit.Close();
}

void CBlockCollectionImpl::LoadChildren(VObj::CArchive& archive, std::size_t count, EStoredTexts texts) {
    archive.Check(count == 0 || GetLevel(*this) < DeepestLevel);
    // Outside of a layout only the children themselves can be known. Here nobody lets go of them.
    const CChildren before = children;
    CBlockIndex ownIndex;
    if (GetOwnLayout() == nullptr) {
        for (const auto& child : before) {
            ownIndex.Add(*child);
        }
    }
    CChildren loaded;
    for (std::size_t i = 0; i < count; ++i) {
        const auto header = archive.Load<CBlockHeader>();
        loaded.push_back(TakeChild(header, ownIndex, archive));
        loaded.back()->SerializeKind(archive, texts);
    }
    if (children != loaded) {
        KeepOnly(loaded, archive);
    }
}

VObj::CPtr<CBlockImpl> CBlockCollectionImpl::TakeChild(const CBlockHeader& header, CBlockIndex& ownIndex,
                                                       const VObj::CArchive& archive) {
    archive.Check(IsChildTypeAllowed(header.type) && header.id != GetId());
    CLayout* const entered = GetOwnLayout();
    CBlockImpl* const known = (entered != nullptr ? entered->GetIndex() : ownIndex).Find(header.id);
    if (known != nullptr && HasChild(*known) && known->GetType() == header.type) {
        return VObj::CPtr<CBlockImpl>(known);
    }
    if (entered != nullptr) {
        entered->MakeRoom(header.id, *this, archive);
    } else if (known != nullptr) {
        ownIndex.Remove(*known);
        DeleteAt(FindChild(*known));
    }
    VObj::CPtr<CBlockImpl> child = CreateBlockImpl(header.type, header.id);
    Insert(child, GetCount());
    if (entered == nullptr) {
        ownIndex.Add(*child);
    }
    return child;
}

void CBlockCollectionImpl::KeepOnly(const CChildren& loaded, const VObj::CArchive& archive) {
    std::unordered_set<const CBlockImpl*> kept;
    for (const auto& child : loaded) {
        // A child that is gone has lost its identifier to another one, or a listener has deleted it.
        archive.Check(kept.insert(child.Get()).second && (HasChild(*child) || !IsTaken(child->GetId())));
    }
    CIndices others;
    for (int32_t i = 0; i < GetCount(); ++i) {
        if (!kept.contains(children[static_cast<std::size_t>(i)].Get())) {
            others.push_back(i);
        }
    }
    if (!others.empty()) {
        DeleteRange(others);
    }
    PutFirst(loaded);
}

}  // namespace Kavari
