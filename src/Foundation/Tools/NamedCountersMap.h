#pragma once

#include <VObj/Base/Values.h>

namespace Kavari {

/// How much of one kind of work has been done.
struct CNamedCounters {
    int64_t first = 0;
    double second = 0;
    int32_t third = 0;
    /// Set once a value went below zero, as it does when it grows too large. Such counters stay as
    /// they are.
    bool isInvalid = false;

    friend bool operator==(const CNamedCounters&, const CNamedCounters&) = default;
};

/// The progress of background work: for each name a set of named counters.
class CNamedCountersMap {
public:
    using CCountersByName = VObj::CMap<VObj::CUnicodeString, CNamedCounters>;

    /// Adds another map's counters to those here.
    void Add(const CNamedCountersMap& other);
    /// Turns this earlier copy of a map into what the map has gained since. Names whose counters stood
    /// still remain, without them.
    void Difference(const CNamedCountersMap& current);
    void DeleteAll() noexcept { names.clear(); }

    friend bool operator==(const CNamedCountersMap&, const CNamedCountersMap&) = default;

    VObj::CMap<VObj::CUnicodeString, CCountersByName> names;
};

/// Leaves in a map only what was added to it during the scope.
class CNamedCountersScope {
public:
    explicit CNamedCountersScope(CNamedCountersMap& measuredMap) : target(measuredMap), snapshot(measuredMap) {}
    CNamedCountersScope(const CNamedCountersScope&) = delete;
    CNamedCountersScope& operator=(const CNamedCountersScope&) = delete;
    ~CNamedCountersScope();

private:
    CNamedCountersMap& target;
    CNamedCountersMap snapshot;
};

}  // namespace Kavari
