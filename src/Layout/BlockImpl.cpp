/// The stored form of a block:
///
///     version 0          of the record
///     version 0          of the header
///     kind               int32
///     identifier         version 0, 16 bytes
///     the kind's part    a version of its own, the common part, the rest
///
/// The common part:
///
///     version 1
///     region                            as "Image.Region" stores it
///     layer, colour, flags              32 bits each
///     properties                        names and values
///     recognised, out of date           a byte each
///     signature, secondary signature    16 bytes each
///     boolean attribute                 a byte, since version 1

#include "Layout/BlockImpl.h"

#include "Layout/Layout.h"
#include "Layout/Regions.h"
#include "Layout/Undo/BlockUndoEvents.h"

namespace Kavari {

using VObj::Verify;

namespace {

CCommonBlockFields GetFirstFields(TBlockType type) {
    CCommonBlockFields fields;
    fields.isRecognized = !IsRecognizableBlockType(type);
    fields.isOutOfDate = !fields.isRecognized;
    return fields;
}

/// What makes a search look into blocks of the kind; nothing for one without nested blocks.
VObj::COptional<TBlockSearchFlags> GetDescentFlag(TBlockType type) {
    switch (type) {
        case TBlockType::Text:
            return TBlockSearchFlags::IntoTextBlocks;
        case TBlockType::Table:
            return TBlockSearchFlags::IntoTableCells;
        case TBlockType::Container:
            return TBlockSearchFlags::IntoContainers;
        case TBlockType::CheckmarkGroup:
            return TBlockSearchFlags::IntoCheckmarkGroups;
        case TBlockType::SeparatorGroup:
            return TBlockSearchFlags::IntoSeparatorGroups;
        default:
            return std::nullopt;
    }
}

}  // namespace

CBlockImpl& GetImpl(IBlock& block) {
    auto* const impl = dynamic_cast<CBlockImpl*>(&block);
    Verify(impl != nullptr);
    return *impl;
}

CBlockFieldsBase::CBlockFieldsBase(CBlockImpl* block) : COwnedOptions(block) {}

CBlockImpl* CBlockFieldsBase::GetBlock() const noexcept {
    return static_cast<CBlockImpl*>(GetOwner());
}

Undo::IUndoManager* CBlockFieldsBase::GetUndoStack() const {
    return GetOwner() != nullptr ? GetOwner()->GetUndoStack() : nullptr;
}

CBlockImpl::CBlockImpl(TBlockType blockType, const CGuidBasedIdentifier& blockId)
    : ownType(blockType), ownId(blockId), ownRegion(CreateRegion()), common(this, GetFirstFields(blockType)) {}

CBlockImpl::~CBlockImpl() {
    if (ownLayout != nullptr) {
        ownLayout->GetIndex().Remove(*this);
    }
}

ILayout* CBlockImpl::GetLayout() const {
    return ownLayout;
}

// Fields

VObj::COptional<VObj::CUnicodeString> CBlockImpl::GetStringProperty(VObj::CUnicodeStringView name) const {
    const auto found = common->properties.find(name);
    return found != common->properties.end() ? VObj::COptional(found->second) : std::nullopt;
}

void CBlockImpl::SetStringProperty(VObj::CUnicodeStringView name, VObj::CUnicodeStringView value) {
    SetStringProperties({VObj::CUnicodeString(name)}, {VObj::CUnicodeString(value)});
}

void CBlockImpl::SetStringProperties(const VObj::CArray<VObj::CUnicodeString>& names,
                                     const VObj::CArray<VObj::CUnicodeString>& values) {
    Verify(names.size() == values.size());
    common.Edit(&CCommonBlockFields::properties, [&](auto& properties) {
        for (std::size_t i = 0; i < names.size(); ++i) {
            properties.insert_or_assign(names[i], values[i]);
        }
    });
}

void CBlockImpl::RemoveStringProperty(VObj::CUnicodeStringView name) {
    common.Edit(&CCommonBlockFields::properties,
                [removed = VObj::CUnicodeString(name)](auto& properties) { properties.erase(removed); });
}

void CBlockImpl::SetRecognized(bool isRecognized) {
    Verify(isRecognized || IsRecognizableBlockType(ownType));
    common.Set(&CCommonBlockFields::isRecognized, isRecognized);
}

void CBlockImpl::SetOutOfDate(bool isOutOfDate) {
    Verify(!isOutOfDate || IsRecognizableBlockType(ownType));
    common.Set(&CCommonBlockFields::isOutOfDate, isOutOfDate);
}

void CBlockImpl::ResetSignatures() {
    CBlockNotificationScope scope(this);
    SetSignature({});
    SetSecondarySignature({});
    scope.Close();
}

void CBlockImpl::RaiseOtherKind() {
    VObj::GenerateInternalError(std::source_location::current(), u"The block is of another kind, see IBlock::GetType.");
}

void CBlockImpl::VerifyIsFree(const CGuidBasedIdentifier& newId) const {
    Verify(ownLayout == nullptr || ownLayout->GetIndex().Find(newId) == nullptr);
}

void CBlockImpl::SetId(const CGuidBasedIdentifier& newId) {
    if (newId == ownId) {
        return;
    }
    VerifyIsFree(newId);
    CBlockNotifyHelper scope(this, TBlockChangeKind::Id);
    // A listener may have taken it.
    VerifyIsFree(newId);
    if (Undo::IUndoManager* const history = GetUndoStack()) {
        history->AddEvent(VObj::Make<CBlockIdUndoEvent>(*this, newId));
    }
    if (ownLayout != nullptr) {
        ownLayout->GetIndex().Remove(*this);
    }
    ownId = newId;
    if (ownLayout != nullptr) {
        ownLayout->GetIndex().Add(*this);
    }
    scope.Close();
}

// The tree

bool CBlockImpl::Contains(const CBlockImpl& other) const noexcept {
    const CBlockImpl* block = &other;
    while (block != nullptr && block != this) {
        block = block->parentBlock;
    }
    return block != nullptr;
}

void CBlockImpl::SetParent(CLayout* newLayout, CBlockImpl* newParent) {
    Verify(newParent == nullptr || newParent->ownLayout == newLayout);
    if (newLayout != ownLayout) {
        LeaveLayout();
        if (newLayout != nullptr) {
            try {
                EnterLayout(*newLayout);
            } catch (...) {
                LeaveLayout();
                parentBlock = nullptr;
                throw;
            }
        }
    }
    parentBlock = newParent;
}

void CBlockImpl::EnterLayout(CLayout& entered) {
    Verify(entered.GetIndex().Add(*this));
    ownLayout = &entered;
    for (std::size_t i = 0; i < GetNestedCount(); ++i) {
        GetNested(i).EnterLayout(entered);
    }
}

void CBlockImpl::LeaveLayout() noexcept {
    if (ownLayout != nullptr) {
        std::exchange(ownLayout, nullptr)->GetIndex().Remove(*this);
    }
    for (std::size_t i = 0; i < GetNestedCount(); ++i) {
        GetNested(i).LeaveLayout();
    }
}

VObj::CArray<IBlock*> CBlockImpl::FindBlocks(CBlockSearchMask wanted, const CBlockPredicate& isWanted) {
    VObj::CArray<IBlock*> found;
    Collect(wanted, isWanted, found);
    return found;
}

void CBlockImpl::Collect(CBlockSearchMask wanted, const CBlockPredicate& isWanted, VObj::CArray<IBlock*>& found) {
    const auto visit = [&] {
        if (wanted.Has(GetSearchFlag(ownType)) && (!isWanted || isWanted(*this))) {
            found.push_back(this);
        }
    };
    const bool areChildrenFirst = wanted.Has(TBlockSearchFlags::ChildrenFirst);
    if (!areChildrenFirst) {
        visit();
    }
    if (const auto descent = GetDescentFlag(ownType); descent && wanted.Has(*descent)) {
        for (std::size_t i = 0; i < GetNestedCount(); ++i) {
            GetNested(i).Collect(wanted, isWanted, found);
        }
    }
    if (areChildrenFirst) {
        visit();
    }
}

// The region

void CBlockImpl::SetRegion(const VObj::CArray<VObj::CRect>& rects) {
    const auto newRegion = CreateRegion();
    newRegion->SetRects(rects);
    ChangeRegion(newRegion);
}

bool CBlockImpl::IsRegionAcceptable(const Image::IRegion& newRegion) const {
    return !newRegion.IsEmpty() && (ownType != TBlockType::Table || newRegion.IsRectangle()) &&
           (!IsInCell() || newRegion.IsEqual(*ownRegion));
}

void CBlockImpl::ChangeRegion(VObj::CPtr<const Image::IRegion> newRegion) {
    if (IsInCell()) {
        // The table grows, but the block keeps the region that the table gives it.
        parentBlock->ExtendRegion(*newRegion);
        return;
    }
    CBlockEdit edit(*this);
    if (const auto previous = ReplaceRegion(std::move(newRegion), true)) {
        TellOfRegion(*previous);
    }
    edit.Close();
}

void CBlockImpl::TellOfRegion(const Image::IRegion& previous) {
    sender.SendRegionChanged(previous);
    if (parentBlock != nullptr) {
        parentBlock->ExtendRegion(*ownRegion);
    }
}

VObj::CPtr<const Image::IRegion> CBlockImpl::ReplaceRegion(VObj::CPtr<const Image::IRegion> newRegion,
                                                           bool isRecorded) {
    if (parentBlock != nullptr) {
        parentBlock->ExtendRegion(*newRegion);
    }
    if (ownRegion->IsEqual(*newRegion)) {
        return nullptr;
    }
    if (Undo::IUndoManager* const history = GetUndoStack(); isRecorded && history != nullptr) {
        history->AddEvent(VObj::Make<CBlockRegionUndoEvent>(*this));
    }
    return std::exchange(ownRegion, std::move(newRegion));
}

void CBlockImpl::ExtendRegion(const Image::IRegion& included) {
    if (!IsReplaying() && !IsInside(included, *ownRegion)) {
        const auto extended = ownRegion->Copy();
        extended->Unite(included);
        ChangeRegion(extended);
    }
}

// The stored form

void CBlockImpl::SerializeAll(VObj::CArchive& archive, EStoredTexts texts) {
    CBlockEdit edit(*this);
    archive.SerializeVersion(0);
    CBlockHeader header = CBlockHeader::Of(*this);
    archive.Serialize(header);
    if (archive.IsLoading()) {
        archive.Check(header.type == ownType);
        if (ownLayout != nullptr) {
            ownLayout->MakeRoom(header.id, *this, archive);
        }
        SetId(header.id);
    }
    SerializeKind(archive, texts);
    edit.Close();
}

void CBlockImpl::SerializeCommon(VObj::CArchive& archive) {
    CBlockNotificationScope scope(GetIfLoading(archive));
    const int32_t version = archive.SerializeVersion(1);
    if (archive.IsStoring()) {
        archive.Store(*ownRegion);
    } else {
        const auto loaded = CreateRegion();
        loaded->Serialize(archive);
        ChangeRegion(loaded);
    }
    common.Serialize(archive, version, [this](const CCommonBlockFields& loaded) {
        return IsRecognizableBlockType(ownType) || (loaded.isRecognized && !loaded.isOutOfDate);
    });
    scope.Close();
}

// What belongs to the block

void CBlockImpl::ChangeOptions(const std::function<void()>& change) {
    CBlockNotifyHelper scope(this, TBlockChangeKind::Data);
    change();
    scope.Close();
}

Undo::IUndoManager* CBlockImpl::GetUndoStack() const {
    return ownLayout != nullptr ? ownLayout->GetUndoManager() : nullptr;
}

bool CBlockImpl::IsReplaying() const {
    const Undo::IUndoManager* const history = GetUndoStack();
    return history != nullptr && (history->IsUndoing() || history->IsRedoing());
}

COptionsOwnerPlace CBlockImpl::GetOptionsOwnerPlace() const {
    return {VObj::CPtr<IOptionsOwnerLayout>(ownLayout), ownId};
}

}  // namespace Kavari
