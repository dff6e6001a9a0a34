#pragma once

#include "Foundation/Interfaces/GenericNotifySourceImpl.h"

#include <Kavari/NamedArchive.h>

/// Change notices of a tree of option objects.
///
/// A change of an object is also a change of every object above it. Listeners hear of it once for
/// each outermost change: before it from the top of the tree down, after it from the object up. A
/// tree is used by one thread at a time.
namespace Kavari {

class COptionsNotify : public CGenericNotifySourceImpl {
public:
    /// The parent, if any, learns of all changes. Either may go first.
    explicit COptionsNotify(COptionsNotify* notifyParent);
    ~COptionsNotify() override;

    COptionsNotify* GetNotifyParent() const noexcept { return parent; }

private:
    COptionsNotify* parent;
    VObj::CArray<COptionsNotify*> children;
    int32_t openChanges = 0;

    friend class COptionsNotifySender;
    /// Opens a change. When a listener throws, nothing is left open.
    void BeginChange();
    /// Closes a change. What a listener throws is only a warning.
    void EndChange(bool notify) noexcept;
};

/// The scope of one change. When an exception is in flight at its end, no after-change notice is sent.
class COptionsNotifySender {
public:
    explicit COptionsNotifySender(COptionsNotify& changedOwner) : COptionsNotifySender(&changedOwner) {}
    /// Loading changes the owner, storing does not.
    COptionsNotifySender(COptionsNotify& changedOwner, const VObj::CArchive& archive)
        : COptionsNotifySender(archive.IsLoading() ? &changedOwner : nullptr) {}
    COptionsNotifySender(COptionsNotify& changedOwner, const CArchiveNode& node)
        : COptionsNotifySender(node.IsStoring() ? nullptr : &changedOwner) {}
    COptionsNotifySender(const COptionsNotifySender&) = delete;
    COptionsNotifySender& operator=(const COptionsNotifySender&) = delete;
    ~COptionsNotifySender() {
        if (owner != nullptr) {
            owner->EndChange(std::uncaught_exceptions() == 0);
        }
    }

private:
    COptionsNotify* owner;

    explicit COptionsNotifySender(COptionsNotify* changedOwner) : owner(changedOwner) {
        if (owner != nullptr) {
            owner->BeginChange();
        }
    }
};

}  // namespace Kavari
