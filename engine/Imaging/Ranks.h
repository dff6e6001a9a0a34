#pragma once

#include <VObj/Base/Values.h>

#include <algorithm>

namespace Image {

/// The value that has this share of all others below it. There must be some.
template <class T>
T GetRank(VObj::CArray<T> values, double share) {
    const auto place = values.begin() + static_cast<std::ptrdiff_t>(static_cast<double>(values.size() - 1) * share);
    std::ranges::nth_element(values, place);
    return *place;
}

}  // namespace Image
