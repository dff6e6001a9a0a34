#include "Foundation/Tools/NamedCountersMap.h"
#include "support/Expect.h"

#include <limits>

namespace Kavari {
namespace {

CNamedCountersMap MapWith(const CNamedCounters& counters) {
    CNamedCountersMap map;
    map.names[u"a"][u"x"] = counters;
    return map;
}

TEST(NamedCountersMap, AddsCountersUntilOneIsInvalid) {
    CNamedCountersMap map = MapWith({2, 1.0, 3});
    map.Add(MapWith({1, 0.5, 1}));
    EXPECT_EQ(map, MapWith({3, 1.5, 4}));
    map.names[u"b"];
    map.Add(CNamedCountersMap(map));
    EXPECT_EQ(map.names[u"a"], MapWith({6, 3.0, 8}).names[u"a"]);

    const int64_t most = std::numeric_limits<int64_t>::max();
    map = MapWith({most, 0, 0});
    map.Add(MapWith({1, 0, 0}));
    EXPECT_TRUE(map.names[u"a"][u"x"].isInvalid);
    const CNamedCountersMap invalid = map;
    map.Add(MapWith({most, 0, 0}));
    EXPECT_EQ(map, invalid);
}

TEST(NamedCountersMap, TellsWhatWasGained) {
    CNamedCountersMap earlier;
    earlier.names[u"gone"][u"x"] = {1, 1, 1};
    earlier.names[u"a"] = {
        {u"same third", {1, 1, 1}}, {u"grown", {1, 1, 1}}, {u"shrunk", {5, 1, 1}}, {u"bad", {-1, 0, 0, true}}};
    CNamedCountersMap current;
    current.names[u"a"] = {{u"same third", {9, 9, 1}},
                           {u"grown", {3, 4, 5}},
                           {u"shrunk", {1, 1, 2}},
                           {u"bad", {7, 7, 7}},
                           {u"new", {1, 2, 3}}};
    current.names[u"new"][u"x"] = {1, 2, 3};

    CNamedCountersMap expected;
    expected.names[u"a"] = {
        {u"grown", {2, 3, 4}}, {u"shrunk", {-4, 0, 1, true}}, {u"bad", {-1, 0, 0, true}}, {u"new", {1, 2, 3}}};
    expected.names[u"new"][u"x"] = {1, 2, 3};
    earlier.Difference(current);
    EXPECT_EQ(earlier, expected);
}

TEST(NamedCountersMap, ScopeLeavesWhatWasAddedInIt) {
    CNamedCountersMap map = MapWith({2, 1.0, 3});
    { const CNamedCountersScope untouched(map); }
    CNamedCountersMap emptied;
    emptied.names[u"a"];
    EXPECT_EQ(map, emptied);

    map = MapWith({2, 1.0, 3});
    {
        const CNamedCountersScope scope(map);
        map.Add(MapWith({1, 0.5, 1}));
    }
    EXPECT_EQ(map, MapWith({1, 0.5, 1}));
}

}  // namespace
}  // namespace Kavari
