/*
 * Checks two kinds of property set against one shared list of expectations, then pins down what is
 * special to each. The tests fill a set, turn it into bytes, sometimes alter those bytes, and load
 * or copy them into another set, so equal bytes serve as proof that two sets agree. Values whose
 * class cannot be made travel through the same steps as raw data and must come out unchanged.
 * Classes registered inside a test, and the static version number of one of them, are shared state
 * that the order of steps within a test depends on.
 */
#include "Foundation/Interfaces/PropertySetImpl.h"
#include "Foundation/Serialization/LazyPropertySet.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/RegisteredClass.h"
#include "support/StoredNumber.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {
namespace {

using testing::ElementsAre;
using Tests::CStoredNumber;
using VObj::CBytes;
using VObj::CPtr;
using VObj::CUnicodeString;
using VObj::IObject;
using VObj::Make;

/// Can be made by its name, but has no stored form.
class CNamedOnly final : public virtual IObject {};

/// Counts up with each version of its program.
class CVersioned final : public virtual IObject {
public:
    // Static, so that one test can store as version 1 and then load as a program that knows only
    // version 0.
    static inline int32_t version = 0;

    void Serialize(VObj::CArchive& archive) override { archive.SerializeVersion(version); }
};

/// A set whose value "unknown" belongs to a class that is not registered.
template <class Set>
CPtr<Set> LoadWithUnknownClass() {
    CBytes stored = VObj::StoredBytes([] {
        Set set;
        set.SetProperty(u"unknown", Make<CStoredNumber>(5));
        return set;
    }());
    const std::string_view name = "Test.Number";
    // The class name lies in the data as single bytes. Changing one letter keeps its length, so
    // the length in front of it stays right and only the lookup of "Xest.Number" fails.
    const auto found = std::search(stored.begin(), stored.end(), name.begin(), name.end());
    *found = 'X';
    auto set = Make<Set>();
    VObj::LoadStoredBytes(*set, stored, u"file");
    return set;
}

// Expects a live CStoredNumber under the name. Tests for absent or unreadable values call
// GetProperty themselves.
int32_t NumberIn(IPropertySet& set, VObj::CUnicodeStringView name) {
    return VObj::As<CStoredNumber>(set.GetProperty(name))->number;
}

template <class Set>
class PropertySets : public testing::Test {};
using Implementations = testing::Types<CPropertySetImpl, CLazyPropertySet>;
// Every TYPED_TEST below runs once for each of the two classes, so an expectation placed there
// binds both.
TYPED_TEST_SUITE(PropertySets, Implementations);

TYPED_TEST(PropertySets, HoldValuesByName) {
    TypeParam set;
    EXPECT_FALSE(set.HasProperties());
    for (const auto name : {u"a", u"b", u"c"}) {
        set.SetProperty(name, Make<CStoredNumber>(1));
    }
    // Setting a name again replaces its value; the list of names must not grow.
    set.SetProperty(u"b", Make<CStoredNumber>(2));
    EXPECT_THAT(set.GetPropertyNames(), ElementsAre(u"a", u"b", u"c"));
    EXPECT_EQ(NumberIn(set, u"b"), 2);
    // Names are told apart by case.
    EXPECT_EQ(set.GetProperty(u"B"), nullptr);

    // A null value removes the name, and for a name that was never there it adds nothing. An empty
    // name is an error of the caller.
    set.SetProperty(u"a", nullptr);
    set.SetProperty(u"none", nullptr);
    EXPECT_THAT(set.GetPropertyNames(), ElementsAre(u"b", u"c"));
    EXPECT_INTERNAL_ERROR(set.SetProperty(u"", Make<CStoredNumber>()));
    set.RemoveAll();
    EXPECT_FALSE(set.HasProperties());
}

TYPED_TEST(PropertySets, KeepValuesOfUnknownClasses) {
    const auto set = LoadWithUnknownClass<TypeParam>();
    EXPECT_TRUE(set->HasProperties());
    // The set counts the value as present, yet cannot make an object of it. GetPropertyData is the
    // way to reach it.
    EXPECT_EQ(set->GetProperty(u"unknown"), nullptr);
    const CBytes stored = VObj::StoredBytes(*set);

    // Sends the unread data through both classes, so CopyFrom must hand it on unchanged whichever
    // kind of set is the source.
    CPropertySetImpl plain;
    CLazyPropertySet lazy;
    plain.CopyFrom(*set);
    lazy.CopyFrom(*set);
    TypeParam copy;
    copy.CopyFrom(plain);
    EXPECT_EQ(VObj::StoredBytes(copy), stored);
    copy.CopyFrom(lazy);
    EXPECT_EQ(VObj::StoredBytes(copy), stored);

    const auto data = copy.GetPropertyData(u"unknown");
    ASSERT_TRUE(data);
    EXPECT_EQ(data->className, u"Xest.Number");
    EXPECT_EQ(data->bytes, (CBytes{5, 0, 0, 0}));
    // A live value takes the place of the kept data, so the raw form is gone afterwards.
    copy.SetProperty(u"unknown", Make<CStoredNumber>(6));
    EXPECT_FALSE(copy.GetPropertyData(u"unknown"));
    EXPECT_EQ(NumberIn(copy, u"unknown"), 6);
}

TYPED_TEST(PropertySets, CopyWhatCanBeStored) {
    TypeParam set;
    set.SetProperty(u"number", Make<CStoredNumber>(1));
    set.SetProperty(u"unstorable", Make<Tests::CUnstorable>());
    // Being registered is not enough to be stored: this class has a name, yet its value is left
    // out of copies and files just like the unstorable one.
    const Tests::CRegisteredClass named(VObj::Creatable<CNamedOnly>(u"Test.NamedOnly"));
    set.SetProperty(u"named", Make<CNamedOnly>());
    // Copying a set onto itself must change nothing. Going through the stored form here would lose
    // the unstorable value, as the copy into another set below does.
    set.CopyFrom(set);
    EXPECT_TRUE(set.GetProperty(u"unstorable"));

    TypeParam copy;
    copy.SetProperty(u"old", Make<CStoredNumber>(1));
    // The copy replaces the former content, so "old" disappears. Its number is an object of its
    // own: setting it to 2 leaves 1 in the source.
    copy.CopyFrom(set);
    EXPECT_THAT(copy.GetPropertyNames(), ElementsAre(u"number"));
    VObj::As<CStoredNumber>(copy.GetProperty(u"number"))->number = 2;
    EXPECT_EQ(NumberIn(set, u"number"), 1);

    // Storing skips the same two values silently instead of failing.
    const auto loaded = Make<TypeParam>();
    VObj::LoadStoredBytes(*loaded, VObj::StoredBytes(set), u"file");
    EXPECT_THAT(loaded->GetPropertyNames(), ElementsAre(u"number"));
}

TYPED_TEST(PropertySets, SurviveDamage) {
    TypeParam set;
    // Puts kept raw data and a live value side by side, so that damage can hit either kind.
    set.CopyFrom(*LoadWithUnknownClass<TypeParam>());
    set.SetProperty(u"number", Make<CStoredNumber>(1));
    Tests::ExpectSurvivesDamage(set);
}

TYPED_TEST(PropertySets, KeepTheirValuesWhenLoadingFails) {
    TypeParam set;
    set.SetProperty(u"number", Make<CStoredNumber>(1));
    CBytes stored = VObj::StoredBytes(set);
    // One missing byte at the end makes loading fail after most of the data has been read. The set
    // must still hold what it held before.
    stored.pop_back();
    EXPECT_ANY_THROW(VObj::LoadStoredBytes(set, stored, u"file"));
    EXPECT_EQ(NumberIn(set, u"number"), 1);
}

TYPED_TEST(PropertySets, KeepValuesOfNewerVersions) {
    const Tests::CRegisteredClass versioned(VObj::Creatable<CVersioned>(u"Test.Versioned"));
    TypeParam set;
    set.SetProperty(u"newer", Make<CVersioned>());
    set.SetProperty(u"number", Make<CStoredNumber>(1));
    // Stored as version 1 and loaded as version 0, the value is refused by SerializeVersion. That
    // must not cost the value next to it, and storing again must give back the newer data byte for
    // byte.
    CVersioned::version = 1;
    const CBytes stored = VObj::StoredBytes(set);
    CVersioned::version = 0;

    TypeParam loaded;
    VObj::LoadStoredBytes(loaded, stored, u"file");
    EXPECT_EQ(NumberIn(loaded, u"number"), 1);
    EXPECT_EQ(loaded.GetProperty(u"newer"), nullptr);
    EXPECT_TRUE(loaded.GetPropertyData(u"newer"));
    EXPECT_EQ(VObj::StoredBytes(loaded), stored);
}

TEST(PropertySet, FormIsFrozen) {
    CPropertySetImpl set;
    // The first byte is the version. No count follows: the list ends with an empty name, here the
    // single 0, which is why a property cannot have one.
    EXPECT_EQ(VObj::StoredBytes(set), (CBytes{1, 0}));
    // After the version come the name as one UTF-16 unit, the class name with its length 11, the
    // size 4, the number itself and the closing empty name.
    set.SetProperty(u"a", Make<CStoredNumber>(1));
    EXPECT_EQ(VObj::StoredBytes(set),
              (CBytes{1, 1, 'a', 0, 11, 'T', 'e', 's', 't', '.', 'N', 'u', 'm', 'b', 'e', 'r', 4, 1, 0, 0, 0, 0}));
}

TEST(PropertySet, ReadsClassNumbersOfVersion0) {
    // Version 0 has a number in place of the class name. 0x0A becomes a name ending in "0A", while
    // 255 announces a GUID of 16 bytes. Each value here has the size 0.
    CBytes stored{0, 1, 'a', 0, 0x0A, 0, 1, 'b', 0, 255};
    for (uint8_t i = 1; i <= 16; ++i) {
        stored.push_back(i);
    }
    stored.insert(stored.end(), {0, 0});
    CPropertySetImpl set;
    VObj::LoadStoredBytes(set, stored, u"file");
    EXPECT_EQ(set.GetPropertyData(u"a")->className, u"Vesk5StdPropertyClass0A");
    // The first three groups of the GUID are little-endian, so the bytes 1, 2, 3, 4 read as
    // 04030201; the rest keep their order.
    EXPECT_EQ(set.GetPropertyData(u"b")->className, u"{04030201-0605-0807-090A-0B0C0D0E0F10}");
}

TEST(LazyPropertySet, MakesValuesLiveWhenAskedFor) {
    const auto value = Make<CStoredNumber>(1);
    CLazyPropertySet set;
    set.SetProperty(u"a", value);
    CBytes stored = VObj::StoredBytes(set);
    // The 50 bytes end with the size of the value in four bytes and the value in four more. The
    // steps below rely on this layout.
    EXPECT_EQ(stored.size(), 1 + 4 + 3 + 1 + 21 + 1 + 11 + 4 + 4);
    EXPECT_EQ(set.GetProperty(u"a"), value);

    // A value that is too short is no trouble until somebody wants it.
    stored.pop_back();
    // With 49 bytes left, index 42 is the low byte of the size. Lowering it from 4 to 3 matches
    // the removed byte, so the set as a whole is still well formed.
    stored[stored.size() - 7] = 3;
    CLazyPropertySet loaded;
    VObj::LoadStoredBytes(loaded, stored, u"file");
    CLazyPropertySet copy;
    copy.CopyFrom(loaded);
    EXPECT_THAT(copy.GetPropertyNames(), ElementsAre(u"a"));
    // Loading, copying and listing names never looked into the value; GetProperty is the first to
    // do so. Its failure leaves the data as it was, so storing still works.
    EXPECT_THROW(copy.GetProperty(u"a"), VObj::CFileException);
    EXPECT_EQ(VObj::StoredBytes(copy), stored);
}

TEST(LazyPropertySet, RepeatsWhatWasDoneToAnother) {
    const auto before = LoadWithUnknownClass<CLazyPropertySet>();
    CLazyPropertySet after;
    after.CopyFrom(*before);
    after.SetProperty(u"new", Make<CStoredNumber>(1));
    CLazyPropertySet set;
    set.SetProperty(u"own", Make<CStoredNumber>(2));
    // Applies only the difference between the two sets. "unknown" is in both and is therefore not
    // added, and "own" is in neither and stays.
    set.Repeat(*before, after);
    EXPECT_THAT(set.GetPropertyNames(), ElementsAre(u"new", u"own"));
    // Measured against an empty set, everything in the second one is new, including the value that
    // has no live object.
    set.Repeat({}, after);
    EXPECT_THAT(set.GetPropertyNames(), ElementsAre(u"new", u"own", u"unknown"));
    EXPECT_TRUE(set.GetPropertyData(u"unknown"));
    // With the arguments swapped a difference is undone: first "new" goes, then "unknown".
    set.Repeat(after, *before);
    set.Repeat(*before, {});
    EXPECT_THAT(set.GetPropertyNames(), ElementsAre(u"own"));
}

TEST(LazyPropertySet, DropsNamesWithoutAValue) {
    CLazyPropertySet set;
    // The data holds a count of 1, the name "a" and an empty class name, which means a null
    // object. Such a name must not count as a property.
    VObj::LoadStoredBytes(set, CBytes{0, 1, 0, 0, 0, 1, 'a', 0, 0}, u"file");
    EXPECT_FALSE(set.HasProperties());
}

}  // namespace
}  // namespace Kavari
