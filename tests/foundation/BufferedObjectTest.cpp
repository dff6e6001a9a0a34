#include "Foundation/Serialization/BufferedObject.h"
#include "support/AllocationLimit.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/StoredNumber.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {
namespace {

using Tests::CStoredNumber;
using VObj::CArchive;

int32_t NumberIn(const CBufferedObject& buffered) {
    return VObj::As<CStoredNumber>(buffered.CreateObject())->number;
}

TEST(BufferedObject, HoldsAnObjectAndMakesItLive) {
    CBufferedObject buffered;
    EXPECT_FALSE(buffered.HasObject());
    EXPECT_INTERNAL_ERROR(buffered.CreateObject());

    buffered.SetObject(VObj::Make<CStoredNumber>(42).Get());
    EXPECT_EQ(buffered.GetClassName(), u"Test.Number");
    EXPECT_EQ(buffered.GetDataSize(), 4);
    EXPECT_EQ(NumberIn(buffered), 42);

    buffered.SetObject(nullptr);
    EXPECT_TRUE(buffered.IsEqual(CBufferedObject()));
}

TEST(BufferedObject, KeepsItsContentWhenAChangeFails) {
    CBufferedObject buffered(VObj::Make<CStoredNumber>(42).Get());
    EXPECT_INTERNAL_ERROR(buffered.SetObject(VObj::Make<Tests::CUnstorable>().Get()));

    VObj::CMemoryFile file(VObj::CBytes(1 << 20));
    EXPECT_RAISES(buffered.ReadDataFromFile(file, (1 << 20) + 1, u"Test.Number"), VObj::ERR_BAD_ARCHIVE);
    EXPECT_THROW(
        {
            const Tests::CAllocationLimit limit(1 << 19);
            buffered.ReadDataFromFile(file, 1 << 20, u"Test.Number");
        },
        VObj::CMemoryException);
    EXPECT_EQ(NumberIn(buffered), 42);
}

TEST(BufferedObject, MovesItsBytesThroughFiles) {
    const CBufferedObject buffered(VObj::Make<CStoredNumber>(42).Get());
    VObj::CMemoryFile file(VObj::CBytes{1});
    file.Seek(1);
    buffered.WriteDataToFile(file);
    EXPECT_EQ(file.Bytes(), (VObj::CBytes{1, 42, 0, 0, 0}));

    CBufferedObject read;
    file.Seek(1);
    read.ReadDataFromFile(file, 4, u"Test.Number");
    EXPECT_TRUE(read.IsEqual(buffered));
    read.ReadDataFromFile(file, 0, u"Test.Number");
    EXPECT_EQ(read.GetDataSize(), 0);
    EXPECT_FALSE(read.IsEqual(buffered));

    VObj::CMemoryFile content(VObj::CBytes{42, 0, 0, 0});
    read.AttachData(content, u"Test.Number");
    EXPECT_TRUE(read.IsEqual(buffered));
    EXPECT_EQ(content.GetLength(), 0);
}

TEST(BufferedObject, StoredFormIsReadAndSkipped) {
    const CBufferedObject buffered(VObj::Make<CStoredNumber>(42).Get());
    const CBufferedObject empty;
    for (const CBufferedObject* object : {&buffered, &empty}) {
        const VObj::CBytes stored = Tests::Stored(*object);
        CBufferedObject loaded;
        VObj::LoadStoredBytes(loaded, stored, u"stored");
        EXPECT_TRUE(loaded.IsEqual(*object));

        VObj::CMemoryFile file(stored);
        CArchive archive(file, CArchive::EDirection::Loading);
        CBufferedObject::Skip(archive);
        EXPECT_EQ(archive.Remaining(), 0);
    }
    const VObj::CBytes form{11, 'T', 'e', 's', 't', '.', 'N', 'u', 'm', 'b', 'e', 'r', 4, 0, 0, 0, 42, 0, 0, 0};
    EXPECT_EQ(Tests::Stored(buffered), form);
    EXPECT_EQ(Tests::Stored(empty), VObj::CBytes{0});
    Tests::ExpectSurvivesDamage(buffered);
    Tests::ExpectSurvivesDamage(form, [](CArchive& archive) { CBufferedObject::Skip(archive); });
}

TEST(BufferedObject, NamesTheClassWhoseBytesAreTooShort) {
    CBufferedObject buffered;
    VObj::CMemoryFile nothing;
    buffered.AttachData(nothing, u"Test.Number");
    try {
        buffered.CreateObject();
        FAIL();
    } catch (const VObj::CFileException& exception) {
        EXPECT_EQ(exception.FileName(), u"<Test.Number>");
    }
}

/// Counts how often it is loaded.
class CCountingLoads final : public virtual VObj::IObject {
public:
    void Serialize(CArchive& archive) override {
        archive.Serialize(number);
        loads += archive.IsLoading() ? 1 : 0;
    }

    int32_t number = 0;
    int loads = 0;
};

TEST(BufferedObject, CopiesOnlyWhatDiffers) {
    CCountingLoads source;
    CCountingLoads target;
    CopyObjectIfDifferent(source, target);
    EXPECT_EQ(target.loads, 0);
    source.number = 7;
    CopyObjectIfDifferent(source, target);
    EXPECT_EQ(target.loads, 1);
    EXPECT_EQ(target.number, 7);
}

}  // namespace
}  // namespace Kavari
