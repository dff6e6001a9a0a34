#include "Foundation/Tools/NamedCountersMap.h"

#include <VObj/Errors/Exceptions.h>

namespace Kavari {

namespace {

/// A sum that is too large becomes negative, and so invalid.
template <class T>
T WrappingSum(T a, T b) {
    T sum;
    __builtin_add_overflow(a, b, &sum);
    return sum;
}

template <class T>
T WrappingDifference(T a, T b) {
    T difference;
    __builtin_sub_overflow(a, b, &difference);
    return difference;
}

CNamedCounters Checked(CNamedCounters counters) {
    counters.isInvalid = counters.first < 0 || counters.second < 0 || counters.third < 0;
    return counters;
}

CNamedCounters operator+(const CNamedCounters& a, const CNamedCounters& b) {
    return Checked({WrappingSum(a.first, b.first), a.second + b.second, WrappingSum(a.third, b.third)});
}

CNamedCounters operator-(const CNamedCounters& a, const CNamedCounters& b) {
    return Checked({WrappingDifference(a.first, b.first), a.second - b.second, WrappingDifference(a.third, b.third)});
}

CNamedCountersMap::CCountersByName Gained(const CNamedCountersMap::CCountersByName& earlier,
                                          const CNamedCountersMap::CCountersByName& current) {
    CNamedCountersMap::CCountersByName gained;
    for (const auto& [name, counters] : current) {
        const auto found = earlier.find(name);
        if (found == earlier.end()) {
            gained.emplace(name, counters);
        } else if (found->second.isInvalid) {
            gained.emplace(name, found->second);
        } else if (found->second.third != counters.third) {
            gained.emplace(name, counters - found->second);
        }
    }
    return gained;
}

}  // namespace

void CNamedCountersMap::Add(const CNamedCountersMap& other) {
    for (const auto& [name, otherCounters] : other.names) {
        CCountersByName& present = names[name];
        for (const auto& [counterName, counters] : otherCounters) {
            const auto [place, isNew] = present.try_emplace(counterName, counters);
            if (!isNew && !place->second.isInvalid) {
                place->second = place->second + counters;
            }
        }
    }
}

void CNamedCountersMap::Difference(const CNamedCountersMap& current) {
    VObj::CMap<VObj::CUnicodeString, CCountersByName> gained;
    for (const auto& [name, counters] : current.names) {
        gained.emplace(name, Gained(names[name], counters));
    }
    names = std::move(gained);
}

CNamedCountersScope::~CNamedCountersScope() {
    VObj::WarnAndContinue([this] {
        snapshot.Difference(target);
        target = std::move(snapshot);
    });
}

}  // namespace Kavari
