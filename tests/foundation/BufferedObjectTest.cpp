#include "Foundation/Serialization/BufferedObject.h"
#include "support/Expect.h"
#include "support/StoredNumber.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {
namespace {

using Tests::CStoredNumber;
using VObj::CArchive;

TEST(BufferedObject, HoldsAnObjectAndMakesItLive) {
    const CBufferedObject empty;
    EXPECT_FALSE(empty.HasObject());
    EXPECT_INTERNAL_ERROR(empty.CreateObject());

    const CBufferedObject buffered(VObj::Make<CStoredNumber>(42).Get());
    EXPECT_EQ(buffered.GetDataSize(), 4);
    EXPECT_EQ(VObj::As<CStoredNumber>(buffered.CreateObject())->number, 42);
}

TEST(BufferedObject, KeepsItsContentWhenStoringFails) {
    CBufferedObject buffered(VObj::Make<CStoredNumber>(42).Get());
    EXPECT_INTERNAL_ERROR(buffered.SetObject(VObj::Make<Tests::CUnstorable>().Get()));
    EXPECT_EQ(VObj::As<CStoredNumber>(buffered.CreateObject())->number, 42);
}

TEST(BufferedObject, StoredFormIsReadSkippedAndChecked) {
    CBufferedObject buffered(VObj::Make<CStoredNumber>(42).Get());
    const VObj::CBytes stored = VObj::StoredBytes(buffered);
    const VObj::CBytes expected{12, 'T', 'e', 's', 't', '.', 'N', 'u', 'm', 'b', 'e', 'r', 0, 4, 0, 0, 0, 42, 0, 0, 0};
    EXPECT_EQ(VObj::CBytes(expected.begin() + 1, expected.begin() + 12),
              VObj::CBytes(stored.begin() + 1, stored.begin() + 12));

    CBufferedObject loaded;
    VObj::LoadStoredBytes(loaded, stored, u"stored");
    EXPECT_TRUE(loaded.IsEqual(buffered));

    VObj::CMemoryFile file(stored, u"stored");
    CArchive archive(file, CArchive::EDirection::Loading);
    CBufferedObject::Skip(archive);
    EXPECT_EQ(archive.Remaining(), 0);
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

}  // namespace
}  // namespace Kavari
