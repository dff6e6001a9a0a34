#include "Layout/BlockNotifications.h"

#include "Layout/BlockImpl.h"

namespace Kavari {

CBlockScope::CBlockScope(CBlockImpl* changedBlock, EType scopeType, TBlockChangeKind changeKind)
    : block(changedBlock),
      undoGroup(changedBlock != nullptr ? changedBlock->GetUndoStack() : nullptr),
      type(scopeType),
      kind(changeKind) {
    if (block) {
        block->GetNotificationSender().Open(*this);
    }
}

CBlockScope::~CBlockScope() {
    VObj::WarnAndContinue([this] { Close(); });
}

void CBlockScope::Close() {
    if (const auto closed = std::exchange(block, nullptr)) {
        closed->GetNotificationSender().Close(*this);
        undoGroup.Close();
    }
}

// A listener may change the block in any notice. What is pending is therefore looked at anew after each.

void CBlockNotificationSender::Open(CBlockScope& scope) {
    using EType = CBlockScope::EType;
    VObj::Verify(innermost == nullptr || innermost->type != EType::Data);
    if (scope.type == EType::Data) {
        if (!CBlockChangeKinds{scope.kind}.Includes(pendingChanges)) {
            SendPendingChanges();
        }
        if (!pendingChanges.Has(scope.kind)) {
            SendPendingStructure();
            Notify(&IBlockNotification::OnBeforeChange, WithStructure({scope.kind}));
        }
    } else if (scope.type == EType::Structure) {
        const bool isInner = innermost != nullptr && innermost->type == EType::Structure;
        if (!isInner && !isStructurePending) {
            SendPendingChanges();
            Notify(&IBlockNotification::OnBeforeStructureChange);
        }
    }
    scope.outer = std::exchange(innermost, &scope);
}

void CBlockNotificationSender::Close(const CBlockScope& scope) {
    using EType = CBlockScope::EType;
    VObj::Verify(innermost == &scope);
    innermost = scope.outer;
    if (scope.type == EType::Data) {
        pendingChanges.Add(scope.kind);
    } else if (scope.type == EType::Structure) {
        if (innermost != nullptr && innermost->type == EType::Structure) {
            return;
        }
        isStructurePending = true;
    }
    if (!HasOpen(EType::General)) {
        SendPendingChanges();
        SendPendingStructure();
    }
}

void CBlockNotificationSender::SendRegionChanged(const Image::IRegion& previous) {
    VObj::Verify(innermost == nullptr || innermost->type != CBlockScope::EType::Data);
    SendPendingChanges();
    SendPendingStructure();
    Notify(&IBlockNotification::OnRegionChanged, previous);
}

bool CBlockNotificationSender::HasOpen(CBlockScope::EType type) const noexcept {
    const CBlockScope* scope = innermost;
    while (scope != nullptr && scope->type != type) {
        scope = scope->outer;
    }
    return scope != nullptr;
}

CBlockChangeKinds CBlockNotificationSender::WithStructure(CBlockChangeKinds kinds) const {
    return kinds.Set(TBlockChangeKind::Structure, isStructurePending || HasOpen(CBlockScope::EType::Structure));
}

void CBlockNotificationSender::SendPendingChanges() {
    if (!pendingChanges.IsEmpty()) {
        Notify(&IBlockNotification::OnChanged, WithStructure(std::exchange(pendingChanges, {})));
    }
}

void CBlockNotificationSender::SendPendingStructure() {
    if (std::exchange(isStructurePending, false)) {
        Notify(&IBlockNotification::OnStructureChanged);
    }
}

}  // namespace Kavari
