#pragma once

#include "Options/Nullable/OptionsOwner.h"

namespace Kavari {

template <class Override>
class TNullableOptions;

/// A change of what a block or a layout sets for itself: the whole record as it was before.
template <class Override>
class TNullableOptionsUndoEvent final : public Undo::IUndoEvent {
public:
    TNullableOptionsUndoEvent(COptionsOwnerPlace ownerPlace, const Override& recordBefore)
        : place(std::move(ownerPlace)), record(recordBefore) {}

    void Apply() override {
        const COptionsOwner& owner = place.layout->FindOptionsOwner(place.blockId);
        owner.GetOwned<TNullableOptions<Override>>().Change(record);
    }

    /// Changes of the same options in a row are undone as one.
    bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) override {
        const auto* const other = dynamic_cast<const TNullableOptionsUndoEvent*>(&following);
        if (!isAllowed || other == nullptr || !(other->place == place)) {
            return false;
        }
        merged = VObj::CPtr<IUndoEvent>(this);
        return true;
    }

private:
    const COptionsOwnerPlace place;
    const Override record;
};

}  // namespace Kavari
