/*
 * Pins down the byte form of the records that go with image operations. `Store` and `Load` run the
 * same `SerializeImageOperationData` over a file in memory, once in each direction, so a record
 * can be sent round and its bytes compared. Fixed byte strings hold the layout itself, including
 * an older one that must still load.
 */
#include "Document/Edits/ImageOperationDataFactory.h"
#include "support/Bytes.h"
#include "support/Expect.h"

#include <VObj/Files/MemoryFile.h>

namespace {

using namespace Kavari;
using VObj::CArchive;
using Data = std::unique_ptr<IImageOperationData>;

VObj::CBytes Store(TImageOperation operation, Data& data) {
    VObj::CMemoryFile file;
    CArchive archive(file, CArchive::EDirection::Storing);
    SerializeImageOperationData(archive, operation, data);
    // The archive is closed before the bytes are taken, so that nothing it still holds back is
    // missing from them.
    archive.Close();
    return file.Detach();
}

void Load(const VObj::CBytes& bytes, TImageOperation operation, Data& data) {
    VObj::CMemoryFile file(bytes);
    CArchive archive(file, CArchive::EDirection::Loading);
    SerializeImageOperationData(archive, operation, data);
    // A reader that stops short would go unnoticed without this, as the values it did read may
    // well be right.
    EXPECT_EQ(archive.Remaining(), 0);
}

TEST(CImageOperationData, EveryOperationHasItsRecordOrNone) {
    constexpr VObj::CEnumSet<TImageOperation> plain = [] {
        VObj::CEnumSet<TImageOperation> operations;
        for (const int32_t number :
             {0, 1, 2, 4, 5, 6, 7, 9, 12, 20, 21, 23, 24, 25, 26, 27, 29, 30, 32, 33, 34, 36, 39}) {
            operations.Add(TImageOperation(number));
        }
        return operations;
    }();
    VObj::CEnumSet<TImageOperation>::All().ForEach([&](TImageOperation operation) {
        SCOPED_TRACE(int(operation));
        Data data = CImageOperationDataFactory::Create(operation);
        EXPECT_EQ(data == nullptr, plain.Has(operation));
        if (data) {
            // The automatic variant has no record type of its own: its record reports
            // `CorrectResolution`.
            const bool isAutomatic = operation == TImageOperation::CorrectResolutionAutomatically;
            EXPECT_EQ(data->GetOperationType(), isAutomatic ? TImageOperation::CorrectResolution : operation);
        }
        const VObj::CBytes bytes = Store(operation, data);
        // Loading starts from an unrelated record, so a loader that left `data` as it was would be
        // found out by the second `Store`.
        Data loaded = std::make_unique<CDeskewImageOperationData>();
        Load(bytes, operation, loaded);
        EXPECT_EQ(Store(operation, loaded), bytes);
    });
    EXPECT_INTERNAL_ERROR(CImageOperationDataFactory::Create(TImageOperation(46)));
}

TEST(CImageOperationData, RecordsAreStoredInTheOrderOfTheirFields) {
    auto marks = std::make_unique<CRemoveColorMarksImageOperationData>();
    marks->colorHues = {7};
    marks->useColorNames = false;
    EXPECT_INTERNAL_ERROR(marks->As<CCropImageOperationData>());
    Data data = std::move(marks);
    EXPECT_EQ(Store(TImageOperation::RemoveColorMarks, data),
              Tests::Bytes("01 00 00 04 00000000 01000000 07000000 FFFFFFFE 00"));

    // 2C010000 has its lowest byte first: 0x012C is 300, the resolution expected below.
    Load(Tests::Bytes("01 00 2C010000"), TImageOperation::CorrectResolution, data);
    EXPECT_EQ(data->As<CResolutionImageOperationData>().maxResolution, 300);

    // From when there were rectangles in place of regions.
    Load(Tests::Bytes("01 00 01000000 01000000 02000000 03000000 04000000 00 00000000"),
         TImageOperation::TemplateFilterFixedForms, data);
    // The four numbers of the old rectangle, 1 to 4, come back as the bounds of a single region.
    const auto& filter = data->As<CTemplateFilterFixedFormsOperationData>();
    ASSERT_EQ(filter.firstRegions.size(), 1u);
    EXPECT_EQ(filter.firstRegions[0]->GetBoundingRect(), (VObj::CRect{1, 2, 3, 4}));

    // The records above begin with 01; a 02 in that place is refused.
    EXPECT_RAISES(Load(Tests::Bytes("02"), TImageOperation::Crop, data), VObj::ERR_BAD_ARCHIVE);
    EXPECT_RAISES(Load(Tests::Bytes("01"), TImageOperation::DiscardToBlackAndWhite, data), VObj::ERR_BAD_ARCHIVE);
}

}  // namespace
