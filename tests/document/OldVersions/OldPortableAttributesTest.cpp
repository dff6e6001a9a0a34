#include "Document/OldVersions/PortablePageAttributesV0.h"
#include "Foundation/Tools/ValuePairs.h"
#include "support/RecordWriter.h"

#include <gtest/gtest.h>

namespace Kavari {
namespace {

/// The page's errors and warnings.
VObj::CBytes StoreMessages(CBatchPageAttributes record) {
    VObj::CMemoryFile file;
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    archive.Serialize(record.errors, record.warnings);
    archive.Close();
    return file.Detach();
}

VObj::CBytes WritePortableAttributes(int creationKind) {
    const auto eventOf = [](int64_t time) {
        return CBatchEvent{std::make_shared<const CBatchUser>(CBatchUser{u"somebody", u"here", u"session"}), {time}};
    };
    Tests::CRecordWriter record;
    record.Put(eventOf(1), eventOf(2), eventOf(3), eventOf(4));
    record.Small(0, creationKind).Put(VObj::CString("/scan.tif")).Small(2).Put(CNumberPair{3, 7}, eventOf(5));
    record.Put(eventOf(6), eventOf(7), CDocumentSynthesisEvent());
    const CBatchPageAttributes empty;
    return record.Add(StoreMessages(empty)).Text(u"label").Put(10, 1).Finish();
}

TEST(OldPortableAttributesTest, AreReadWhenTheyAreAllThereIs) {
    const auto read = [](VObj::CBytes bytes, CBatchPageAttributes& record) {
        VObj::CMemoryFile file(std::move(bytes));
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        const bool isRead = ReadPortablePageAttributesV0(archive, record);
        EXPECT_EQ(archive.Position(), isRead ? archive.Length() : 0);
        return isRead;
    };
    CBatchPageAttributes record;
    ASSERT_TRUE(read(WritePortableAttributes(6), record));
    EXPECT_EQ(record.recognitionEvent.event.Time(), VObj::CTime{1});
    EXPECT_EQ(record.exportEvent.Time(), VObj::CTime{4});
    EXPECT_EQ(record.createEvent.event.Time(), VObj::CTime{5});
    EXPECT_EQ(record.createEvent.sourceFilePath, u"/scan.tif");
    EXPECT_EQ(record.createEvent.sourceImageParams.type, static_cast<TImageContentType>(3));
    // There is no such form.
    EXPECT_EQ(record.createEvent.sourceImageParams.form, std::nullopt);
    EXPECT_EQ(record.markEvent.Time(), VObj::CTime{7});
    EXPECT_EQ(record.charCount, 10);

    CBatchPageAttributes untouched;
    VObj::CBytes longer = WritePortableAttributes(6);
    longer.push_back(0);
    EXPECT_FALSE(read(longer, untouched));
    EXPECT_FALSE(read(WritePortableAttributes(7), untouched));
    EXPECT_TRUE(untouched.label.empty());
}

}  // namespace
}  // namespace Kavari
