/*
 * Links options to their owner in an intrusive list, so that either side may be destroyed first.
 */
#include "Options/Nullable/OptionsOwner.h"

namespace Kavari {

COptionsOwner::~COptionsOwner() {
    for (COwnedOptions* owned = first; owned != nullptr; owned = owned->next) {
        owned->owner = nullptr;
    }
}

COwnedOptions::COwnedOptions(COptionsOwner* optionsOwner) : owner(optionsOwner) {
    if (owner != nullptr) {
        next = std::exchange(owner->first, this);
    }
}

COwnedOptions::~COwnedOptions() {
    if (owner != nullptr) {
        COwnedOptions** link = &owner->first;
        // Needs no null check: whatever has an owner is in its list.
        while (*link != this) {
            link = &(*link)->next;
        }
        *link = next;
    }
}

}  // namespace Kavari
