#pragma once

#include <Kavari/ListenerList.h>
#include "Foundation/ForeignCalls.h"
#include "Foundation/Interfaces/UndoGroup.h"

#include <Kavari/Layout/IBlock.h>

/// How the listeners of a block hear of its changes. Every change is made inside a scope, which tells them before and
/// after it:
///
///     CBlockNotifyHelper scope(&block, TBlockChangeKind::Data);
///     ... record the change for undo and make it ...
///     scope.Close();
///
/// An operation that changes several things of a block opens a `CBlockNotificationScope` around all of them: changes of
/// one kind are then told as one, before the first and after the last. Scopes nest, but nothing nests in a change of
/// data. Whatever is changed until a scope closes, by listeners too, is one step of undo.
namespace Kavari {

class CBlockImpl;
class CBlockNotificationSender;

/// The base of the scopes, which are made on the stack only. It keeps the block alive. `Close` raises what a listener
/// throws; in a scope that ends without it the same becomes a warning. A scope without a block does nothing.
class CBlockScope {
public:
    CBlockScope(const CBlockScope&) = delete;
    CBlockScope& operator=(const CBlockScope&) = delete;

    void Close();

protected:
    enum class EType { General, Data, Structure };

    CBlockScope(CBlockImpl* changedBlock, EType scopeType, TBlockChangeKind changeKind = TBlockChangeKind::Data);
    ~CBlockScope();

private:
    friend CBlockNotificationSender;

    VObj::CPtr<CBlockImpl> block;
    CUndoStackGroup undoGroup;
    const EType type;
    const TBlockChangeKind kind;
    /// The scope of the same block around this one.
    CBlockScope* outer = nullptr;
};

/// Makes one change of several.
class CBlockNotificationScope final : public CBlockScope {
public:
    explicit CBlockNotificationScope(CBlockImpl* changedBlock) : CBlockScope(changedBlock, EType::General) {}
};

/// Around a change of one kind.
class CBlockNotifyHelper final : public CBlockScope {
public:
    CBlockNotifyHelper(CBlockImpl* changedBlock, TBlockChangeKind changeKind)
        : CBlockScope(changedBlock, EType::Data, changeKind) {}
};

/// Around an edit of a table that changes its grid. Those inside another one are not told apart.
class CBlockStructureChangeScope final : public CBlockScope {
public:
    explicit CBlockStructureChangeScope(CBlockImpl* changedBlock) : CBlockScope(changedBlock, EType::Structure) {}
};

/// The listeners of one block, and what they are still to be told.
class CBlockNotificationSender {
public:
    explicit CBlockNotificationSender(IBlock& changingBlock) : source(changingBlock) {}

    void AddListener(IBlockNotification& sink, int32_t priority) { listeners.Add(sink, priority); }
    void RemoveListener(IBlockNotification& sink) { listeners.Remove(sink); }

    /// Called right after the region was replaced. Listeners hear of it at once, whatever scopes are open.
    void SendRegionChanged(const Image::IRegion& previous);

private:
    friend CBlockScope;

    IBlock& source;
    CListenerList<IBlockNotification, ESendMode::Snapshot> listeners;
    CBlockScope* innermost = nullptr;
    // What has happened inside a general scope that is still open
    CBlockChangeKinds pendingChanges;
    bool isStructurePending = false;

    void Open(CBlockScope& scope);
    void Close(const CBlockScope& scope);
    bool HasOpen(CBlockScope::EType type) const noexcept;
    CBlockChangeKinds WithStructure(CBlockChangeKinds kinds) const;
    void SendPendingChanges();
    void SendPendingStructure();
    template <class... Parameters, class... Arguments>
    void Notify(void (IBlockNotification::*notice)(IBlock&, Parameters...), const Arguments&... arguments) {
        CallForeign([&] { listeners.Send([&](IBlockNotification& sink) { (sink.*notice)(source, arguments...); }); });
    }
};

}  // namespace Kavari
