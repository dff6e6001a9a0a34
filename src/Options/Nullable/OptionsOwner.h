#pragma once

#include <Kavari/GuidBasedIdentifier.h>

#include <VObj/Undo/Undo.h>

#include <functional>

/// Blocks and layouts, as the options that they set for themselves know them.
namespace Kavari {

class COptionsOwner;
class COwnedOptions;

/// The layout that owners are in. Undo events keep it and find an owner in it again, since a block may have been
/// deleted and made anew in the meantime.
class IOptionsOwnerLayout : public virtual VObj::IObject {
public:
    /// The block with the identifier, or the layout itself for none. A missing block is an internal error.
    virtual COptionsOwner& FindOptionsOwner(const CGuidBasedIdentifier& blockId) = 0;
};

struct COptionsOwnerPlace {
    VObj::CPtr<IOptionsOwnerLayout> layout;
    /// None for the layout itself.
    CGuidBasedIdentifier blockId;

    friend bool operator==(const COptionsOwnerPlace&, const COptionsOwnerPlace&) = default;
};

/// The base of whatever makes options with itself as their owner, each kind once. A host may hold the options longer
/// than the owner lives; they then belong to nobody.
class COptionsOwner {
public:
    COptionsOwner(const COptionsOwner&) = delete;
    COptionsOwner& operator=(const COptionsOwner&) = delete;

    /// Runs the change and announces it as one of the owner's own.
    virtual void ChangeOptions(const std::function<void()>& change) = 0;
    /// Null while changes aren't recorded.
    virtual Undo::IUndoManager* GetUndoStack() const = 0;
    /// Asked for only while changes are recorded.
    virtual COptionsOwnerPlace GetOptionsOwnerPlace() const = 0;

    /// Having none of the class is an internal error.
    template <class Options>
    Options& GetOwned() const;

protected:
    COptionsOwner() = default;
    virtual ~COptionsOwner();

private:
    COwnedOptions* first = nullptr;

    friend class COwnedOptions;
};

class COwnedOptions {
public:
    COwnedOptions(const COwnedOptions&) = delete;
    COwnedOptions& operator=(const COwnedOptions&) = delete;

protected:
    /// Without an owner nobody hears of changes, and none is recorded.
    explicit COwnedOptions(COptionsOwner* optionsOwner);
    virtual ~COwnedOptions();

    COptionsOwner* GetOwner() const noexcept { return owner; }

private:
    COptionsOwner* owner;
    COwnedOptions* next = nullptr;

    friend class COptionsOwner;
};

template <class Options>
Options& COptionsOwner::GetOwned() const {
    for (COwnedOptions* owned = first; owned != nullptr; owned = owned->next) {
        if (auto* const found = dynamic_cast<Options*>(owned)) {
            return *found;
        }
    }
    VObj::GenerateInternalError();
}

}  // namespace Kavari
