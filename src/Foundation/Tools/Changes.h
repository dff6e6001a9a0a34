#pragma once

#include <VObj/Base/Values.h>

#include <functional>

namespace Kavari {

/// What made `after` out of `before`, which are names with their values: `take` gets each name that is new or has
/// another value, in their order, and then those that are gone, with null.
template <class Values, class Take, class IsEqual = std::equal_to<>>
void ForEachChange(const Values& before, const Values& after, Take&& take, IsEqual isEqual = {}) {
    using CName = std::remove_cvref_t<decltype(before.begin()->first)>;
    using CValue = std::remove_cvref_t<decltype(before.begin()->second)>;
    VObj::CMap<CName, const CValue*> gone;
    for (const auto& [name, value] : before) {
        gone.emplace(name, &value);
    }
    for (const auto& [name, value] : after) {
        const auto old = gone.find(name);
        if (old == gone.end() || !isEqual(*old->second, value)) {
            take(name, &value);
        }
        if (old != gone.end()) {
            gone.erase(old);
        }
    }
    for (const auto& [name, value] : gone) {
        take(name, static_cast<const CValue*>(nullptr));
    }
}

/// Does to the map, name by name, what made `after` out of `before`.
template <class Map, class IsEqual = std::equal_to<>>
void RepeatChanges(Map& map, const Map& before, const Map& after, IsEqual isEqual = {}) {
    const auto take = [&map](const typename Map::key_type& name, const typename Map::mapped_type* value) {
        if (value != nullptr) {
            map.insert_or_assign(name, *value);
        } else {
            map.erase(name);
        }
    };
    ForEachChange(before, after, take, isEqual);
}

}  // namespace Kavari
