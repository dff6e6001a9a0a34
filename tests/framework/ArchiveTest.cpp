/*
 * Fixes the byte form of what an archive can store and checks how it treats data that breaks the
 * rules. Values go through helpers that store them into bytes or load them from bytes written as
 * hexadecimal text. Further tests move around in a file with different buffer sizes, nest objects
 * too deeply and damage a record of many fields. Classes that only these tests need are registered
 * with the module, since stored objects are found by name.
 */
#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/StoredNumber.h"
#include "support/Warnings.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ModuleClasses.h>

#include <limits>

namespace VObj {

// The sizes are chosen for the width of a set: 13 values fit into 4 bytes, 40 need 8 and 100 need
// 16.
enum class TFew { First, Last = 12 };
enum class TSome { First, Last = 39 };
enum class TMany { First, Last = 99 };
template <>
struct EnumInfo<TFew> {
    // One more than Last. Loading refuses an enum value from this number on.
    static constexpr int Count = 13;
};
template <>
struct EnumInfo<TSome> {
    static constexpr int Count = 40;
};
template <>
struct EnumInfo<TMany> {
    static constexpr int Count = 100;
};

namespace {

using Tests::Bytes;
using Tests::CStoredNumber;
using Tests::LoadFrom;
using EDirection = CArchive::EDirection;

/// A chain of objects, or a ring.
class CLink final : public virtual IObject {
public:
    // Each link stores the next one inside itself, so the length of the chain is the depth of
    // nesting.
    void Serialize(CArchive& archive) override { archive.Serialize(next); }

    CPtr<CLink> next;
};

class CNeverFromData final : public virtual IObject {
public:
    void Serialize(CArchive&) override {}
};

constinit const CClassEntry classes[] = {
    Creatable<CLink>(u"Test.Link"),
    Creatable<CNeverFromData>(u"Test.NeverFromData", EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(classes);

// Compares in both directions, because a change made to storing and loading alike would pass a
// mere round trip.
template <class T>
void ExpectForm(const T& value, std::string_view bytes) {
    SCOPED_TRACE(bytes);
    EXPECT_EQ(Tests::Stored(value), Bytes(bytes));
    EXPECT_EQ(LoadFrom<T>(Bytes(bytes)), value);
}

// Gives access to the short form of numbers; a plain int32_t takes four bytes.
struct CSmallValue {
    int32_t value = 0;
    void Serialize(CArchive& archive) { archive.SerializeSmallValue(value); }
    friend bool operator==(const CSmallValue&, const CSmallValue&) = default;
};

struct CObjectValue {
    CPtr<CStoredNumber> object;
    void Serialize(CArchive& archive) { archive.Serialize(object); }
    // Two loaded objects are never the same pointer, so numbers are compared when both exist.
    // Otherwise both must be null.
    friend bool operator==(const CObjectValue& a, const CObjectValue& b) {
        return a.object && b.object ? a.object->number == b.object->number : a.object == b.object;
    }
};

/// These forms are in the files of users. A line that fails means that they cannot be read any more.
TEST(Archive, FormsAreFrozen) {
    ExpectForm(true, "01");
    ExpectForm(uint8_t{200}, "C8");
    ExpectForm(uint16_t{0x1234}, "34 12");
    ExpectForm(int32_t{-2}, "FE FF FF FF");
    ExpectForm(int64_t{1} << 40, "00 00 00 00 00 01 00 00");
    ExpectForm(-1.5, "00 00 00 00 00 00 F8 BF");
    ExpectForm(TFew::Last, "0C 00 00 00");

    // Up to 253 the value is its own byte. FE announces two bytes and FF four, which negative
    // numbers need too. Hence 254 already takes three bytes.
    ExpectForm(CSmallValue{0}, "00");
    ExpectForm(CSmallValue{253}, "FD");
    ExpectForm(CSmallValue{254}, "FE FE 00");
    ExpectForm(CSmallValue{65535}, "FE FF FF");
    ExpectForm(CSmallValue{65536}, "FF 00 00 01 00");
    ExpectForm(CSmallValue{-1}, "FF FF FF FF FF");

    ExpectForm(CString("ab"), "02 'ab'");
    // Lengths of strings use the short form of numbers, so 254 letters need the longer prefix.
    ExpectForm(CString(254, 'x'), "FE FE 00 '" + CString(254, 'x') + "'");
    // The length counts UTF-16 units: the last character takes two, which makes four in all.
    ExpectForm(CUnicodeString(u"a\u0416\U0001F600"), "04 61 00 16 04 3D D8 00 DE");
    ExpectForm(CGuid{{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}},
               "01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10");
    ExpectForm(CTime{258}, "02 01 00 00 00 00 00 00");
    ExpectForm(rational(-3, 2), "FD FF FF FF 02 00 00 00");
    ExpectForm(CPoint{1, 2}, "01 00 00 00 02 00 00 00");
    ExpectForm(CSize{1, 2}, "01 00 00 00 02 00 00 00");
    ExpectForm(CInterval{1, 2}, "01 00 00 00 02 00 00 00");
    ExpectForm(CRect{1, 2, 3, 4}, "01 00 00 00 02 00 00 00 03 00 00 00 04 00 00 00");

    // After a zero byte comes the width in bytes, then one bit for each value. Last is bit 12
    // here, which is 0x10 in the second byte.
    ExpectForm(CEnumSet<TFew>{TFew::First, TFew::Last}, "00 04 01 10 00 00");
    ExpectForm(CEnumSet<TSome>{TSome::First, TSome::Last}, "00 08 01 00 00 00 80 00 00 00");
    ExpectForm(CEnumSet<TMany>{TMany::Last}, "00 10 00 00 00 00 00 00 00 00 00 00 00 00 08 00 00 00");
    // The second byte is 0 when a value follows and 1 when there is none.
    ExpectForm(COptional<uint8_t>(7), "00 00 07");
    ExpectForm(COptional<uint8_t>(), "00 01");
    // Counts of elements take four bytes, unlike the lengths of strings.
    ExpectForm(CBytes{8, 9}, "02 00 00 00 08 09");
    ExpectForm(CArray<CString>{"a", ""}, "02 00 00 00 01 'a' 00");
    ExpectForm(CMap<CString, uint8_t>{{"a", 1}, {"b", 2}}, "02 00 00 00 01 'a' 01 01 'b' 02");
    // An object is its class name followed by its own data, and an empty name stands for null.
    ExpectForm(CObjectValue{Make<CStoredNumber>(5)}, "0B 'Test.Number' 05 00 00 00");
    ExpectForm(CObjectValue{}, "00");
}

// A width other than the one written today is accepted as long as the values fit.
TEST(Archive, ReadsSetsOfEitherWidth) {
    EXPECT_EQ(LoadFrom<CEnumSet<TFew>>(Bytes("00 08 01 00 00 00 00 00 00 00")), CEnumSet<TFew>{TFew::First});
    EXPECT_EQ(LoadFrom<CEnumSet<TSome>>(Bytes("00 04 01 00 00 00")), CEnumSet<TSome>{TSome::First});
}

TEST(Archive, RefusesWhatCannotBeRight) {
    // The example serves only to name the type; its value is not used.
    const auto expectBad = [](auto example, std::string_view bytes) {
        SCOPED_TRACE(bytes);
        EXPECT_RAISES(LoadFrom<decltype(example)>(Bytes(bytes)), ERR_BAD_ARCHIVE);
    };
    expectBad(bool(), "02");
    expectBad(TFew(), "0D 00 00 00");
    expectBad(TFew(), "FF FF FF FF");
    expectBad(rational(), "01 00 00 00 00 00 00 00");
    expectBad(rational(), "01 00 00 00 FF FF FF FF");
    // Bit 32 is set, far beyond the 13 values. The next two lines fail by their width: 5 is none
    // that exists, and 8 bytes are too few for 100 values.
    expectBad(CEnumSet<TFew>(), "00 08 01 00 00 00 01 00 00 00");
    expectBad(CEnumSet<TFew>(), "00 05 01 00 00 00 00");
    expectBad(CEnumSet<TMany>(), "00 08 01 00 00 00 00 00 00 00");
    expectBad(CString(), "02 'a'");
    expectBad(CString(), "FF FF FF FF FF 'a'");
    expectBad(CUnicodeString(), "02 'abc'");
    expectBad(CBytes(), "FF FF FF FF");
    // Claims 2147483647 elements while the data holds only one.
    expectBad(CArray<int32_t>(), "FF FF FF 7F 00 00 00 00");
    // The same key twice cannot come from a map.
    expectBad(CMap<CString, uint8_t>(), "02 00 00 00 01 'a' 01 01 'a' 02");
    expectBad(CPtr<IObject>(), "07 'Unknown'");
    // The class exists but is registered as refused for stored data. In the next line the class
    // may be named, but is not the type the pointer needs.
    expectBad(CPtr<IObject>(), "12 'Test.NeverFromData'");
    expectBad(CPtr<CStoredNumber>(), "09 'Test.Link' 00");
    // A plain value that is cut short is an error of the file, not of the archive.
    EXPECT_THROW(LoadFrom<int32_t>(Bytes("01 02 03")), CFileException);
}

// Both limits are inclusive. A negative version counts as damage, unless the oldest allowed
// version is itself negative.
TEST(Archive, ChecksVersions) {
    const auto load = [](int32_t stored, int32_t current, int32_t oldest) {
        CMemoryFile file(Tests::Stored(CSmallValue{stored}));
        return CArchive(file, EDirection::Loading).SerializeVersion(current, oldest);
    };
    EXPECT_EQ(load(3, 4, 2), 3);
    EXPECT_EQ(load(-5, 4, std::numeric_limits<int32_t>::min()), -5);
    EXPECT_RAISES(load(5, 4, 2), ERR_BAD_ARCHIVE_VERSION);
    EXPECT_RAISES(load(1, 4, 2), ERR_BAD_ARCHIVE_VERSION);
    EXPECT_RAISES(load(-1, 4, 2), ERR_BAD_ARCHIVE);
}

TEST(Archive, WritesInPlaceAndReadsBackWithAnyBuffer) {
    // Sizes smaller than a single value force it to be split over several fills of the buffer. The
    // results must not depend on that.
    for (const std::size_t bufferSize : {1, 2, 3, 7, 4096}) {
        SCOPED_TRACE(bufferSize);
        CMemoryFile file(CBytes{1, 2, 3, 4, 5, 6});
        file.Seek(1);
        CArchive writer(file, EDirection::Storing, bufferSize);
        writer.Store(uint8_t{20});
        writer.Seek(1, CArchive::EOrigin::Current);
        writer.Store(uint16_t{0x5040});
        // The end is at 6, so this lands on 8. The bytes 6 and 7 in between become zeros, and the
        // length becomes 9.
        writer.Seek(2, CArchive::EOrigin::End);
        writer.Store(uint8_t{90});
        writer.Seek(0);
        writer.Store(uint8_t{10});
        EXPECT_EQ(writer.Length(), 9);
        writer.Close();
        EXPECT_EQ(file.Bytes(), (CBytes{10, 20, 3, 0x40, 0x50, 6, 0, 0, 90}));
        // The writer went back to 0 and wrote one byte, and the file is left where the writer
        // stood.
        EXPECT_EQ(file.GetPosition(), 1);

        CArchive reader(file, EDirection::Loading, bufferSize);
        // Reading starts at the file's position 1: the bytes 14 03 40 50, lowest first.
        EXPECT_EQ(reader.Load<int32_t>(), 0x50400314);
        reader.Seek(-3, CArchive::EOrigin::Current);
        EXPECT_EQ(reader.Load<uint8_t>(), 3);
        reader.Seek(-1, CArchive::EOrigin::End);
        EXPECT_EQ(reader.Remaining(), 1);
        // Position 10 lies behind the 9 bytes, and the next offset would overflow. Neither attempt
        // moves the reader, so the last byte can still be read afterwards.
        EXPECT_RAISES(reader.Seek(10), ERR_BAD_ARCHIVE);
        EXPECT_RAISES(reader.Seek(std::numeric_limits<int64_t>::max(), CArchive::EOrigin::End), ERR_BAD_ARCHIVE);
        EXPECT_EQ(reader.Load<uint8_t>(), 90);
        EXPECT_FALSE(reader.ReadIfNext(Bytes("5A")));
        reader.Seek(1);
        // A mismatch, even after a matching first byte, consumes nothing; the next line finds 14
        // again.
        EXPECT_FALSE(reader.ReadIfNext(Bytes("14 04")));
        EXPECT_TRUE(reader.ReadIfNext(Bytes("14")));
        // The comparison happens within the buffer, so three bytes cannot match when it holds
        // fewer.
        EXPECT_EQ(reader.ReadIfNext(Bytes("03 40 50")), bufferSize >= 3);
        reader.Seek(2);
        reader.Close();
        EXPECT_EQ(file.GetPosition(), 2);
    }
}

TEST(Archive, DropsWhatWasNotClosed) {
    CMemoryFile file;
    // Destroying the archive without Close writes nothing, so a half-finished object never reaches
    // the file.
    CArchive(file, EDirection::Storing).Store(int32_t{1});
    EXPECT_EQ(file.GetLength(), 0);
}

TEST(StoredObjects, AreRefusedWhenNestedTooDeeply) {
    constexpr int fine = 150;
    CPtr<CLink> chain;
    for (int i = 0; i < fine; ++i) {
        auto link = Make<CLink>();
        // Puts the new link in front: it takes over the old head as its next and becomes the head
        // itself.
        link->next = std::exchange(chain, link);
    }
    CBytes stored = StoredBytes(*chain);
    EXPECT_EQ(StoredBytes(*DuplicateObject(*chain)), stored);

    const CBytes link = Bytes("09 'Test.Link'");
    for (int i = 0; i < 100'000; ++i) {
        // Inserts before the final zero, the empty name that ends the chain, so the data stays
        // well formed and only its depth is wrong.
        stored.insert(stored.end() - 1, link.begin(), link.end());
    }
    EXPECT_RAISES(LoadStoredBytes(*Make<CLink>(), stored, u"file"), ERR_BAD_ARCHIVE);

    // A link that points to itself would be stored without end. The limit on depth turns this into
    // an internal error, since the data comes from the program.
    chain->next = chain;
    EXPECT_INTERNAL_ERROR(StoredBytes(*chain));
    // Opens the ring again, as the link would otherwise keep itself alive.
    chain->next = nullptr;
}

TEST(StoredObjects, NeedAClassThatDataMayName) {
    // Storing refuses what loading would refuse, so no file is written that cannot be read back.
    EXPECT_INTERNAL_ERROR(Tests::Stored(CPtr<IObject>(Make<Tests::CUnstorable>())));
    EXPECT_INTERNAL_ERROR(Tests::Stored(CPtr<IObject>(Make<CNeverFromData>())));

    // The class is known by name, but its module cannot be loaded. Asking about it gives a warning
    // and a plain no.
    RegisterDelayLoadedObjectModule(u"Test.Missing", u"/missing.so");
    const Tests::CWarnings warnings;
    EXPECT_FALSE(IsStorableClassName(u"Test.Missing"));
    EXPECT_EQ(warnings.texts.size(), 1);
}

/// One of each field that an archive knows.
struct CRecord {
    bool flag = true;
    TFew value = TFew::Last;
    CUnicodeString text = u"text";
    rational fraction{1, 2};
    CEnumSet<TSome> set{TSome::Last};
    COptional<CGuid> guid = CGuid{};
    CArray<CRect> rects{{}, {}};
    CMap<CString, CBytes> map{{"a", {1, 2}}, {"b", {}}};
    CPtr<IObject> object = Make<CStoredNumber>(1);

    // The order of the fields is the stored form, and the version has to come first.
    void Serialize(CArchive& archive) {
        archive.SerializeVersion(1);
        archive.Serialize(flag, value, text, fraction, set, guid, rects, map, object);
    }
};

TEST(Archive, SurvivesDamage) {
    // The fields are filled by default, so that damage meets real lengths, counts and class names.
    Tests::ExpectSurvivesDamage(CRecord());
}

}  // namespace
}  // namespace VObj
