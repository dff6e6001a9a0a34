#include "Foundation/Serialization/ChangeTree.h"
#include "Foundation/Serialization/FastSerializeHelper.h"
#include "support/Expect.h"

namespace Kavari {
namespace {

using VObj::CArchive;
using VObj::CBytes;
using VObj::CMemoryFile;
using EContent = CFastSerializeHelper::EContent;
using EGrowth = CFastSerializeHelper::EGrowth;

/// A table of bytes behind a change record, and one byte behind both.
struct CTable {
    CFastSerializeHelper record{1};
    CBytes bytes{};
    EGrowth growth = EGrowth::Exact;

    /// How the body was asked to serialise.
    EContent Serialize(CMemoryFile& file, CArchive::EDirection direction, int64_t position = 0) {
        EContent asked = EContent::Unchanged;
        file.Seek(position);
        CArchive archive(file, direction);
        record.Serialize(archive, growth, [&](EContent content) {
            asked = content;
            archive.Serialize(bytes);
        });
        uint8_t end = 0xEE;
        archive.Serialize(end);
        EXPECT_EQ(end, 0xEE);
        archive.Close();
        return asked;
    }
    EContent Store(CMemoryFile& file, int64_t position = 0) {
        return Serialize(file, CArchive::EDirection::Storing, position);
    }
    EContent Load(CMemoryFile& file) { return Serialize(file, CArchive::EDirection::Loading); }
};

TEST(FastSerializeHelper, WritesAndReadsOnlyWhatChanged) {
    CMemoryFile file;
    CTable writer;
    CTable reader;
    writer.bytes = {5, 6};
    EXPECT_EQ(writer.Store(file), EContent::Moved);
    EXPECT_EQ(file.Bytes(), (CBytes{0, 14, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 5, 6, 0xEE}));
    EXPECT_EQ(reader.Load(file), EContent::Changed);
    EXPECT_EQ(reader.bytes, writer.bytes);

    EXPECT_EQ(writer.Store(file), EContent::Unchanged);
    EXPECT_EQ(reader.Load(file), EContent::Unchanged);

    writer.bytes = {7};
    writer.record.MarkChanged();
    EXPECT_EQ(writer.Store(file), EContent::Changed);
    // The room stays, with what stood in it.
    EXPECT_EQ(file.Bytes(), (CBytes{0, 14, 0, 0, 0, 2, 0, 0, 0, 1, 0, 0, 0, 7, 6, 0xEE}));
    EXPECT_EQ(reader.Load(file), EContent::Changed);

    writer.record.ForgetPlace();
    EXPECT_EQ(writer.Store(file), EContent::Moved);
    EXPECT_EQ(reader.Load(file), EContent::Changed);
    EXPECT_EQ(writer.Store(file, 3), EContent::Moved);
}

TEST(FastSerializeHelper, KeepsRoom) {
    CMemoryFile file;
    CTable doubling{.bytes = CBytes(8), .growth = EGrowth::Doubling};
    doubling.Store(file);
    EXPECT_EQ(file.GetLength(), 1 + 32 + 1);

    CTable roomy{.record = CFastSerializeHelper(100)};
    file.SetLength(0);
    roomy.Store(file);
    EXPECT_EQ(file.GetLength(), 1 + 100 + 1);
}

/// Numbers in the slots of a tree.
struct CNumbers {
    CChangeTree tree{2, 16, 8};
    std::vector<int32_t> numbers;
    std::vector<int> visited;
    std::size_t length = 1;

    void Append(int32_t number) {
        numbers.push_back(number);
        tree.Append();
    }
    std::vector<int> Serialize(CMemoryFile& file, CArchive::EDirection direction, bool writeAll = false) {
        visited.clear();
        file.Seek(0);
        CArchive archive(file, direction);
        tree.Serialize(archive, writeAll, [&](int index) {
            visited.push_back(index);
            numbers.resize(static_cast<std::size_t>(tree.Count()));
            for (std::size_t i = 0; i < length; ++i) {
                archive.Serialize(numbers[static_cast<std::size_t>(index)]);
            }
        });
        archive.Close();
        EXPECT_FALSE(tree.IsChanged());
        return visited;
    }
    std::vector<int> Store(CMemoryFile& file) { return Serialize(file, CArchive::EDirection::Storing); }
    std::vector<int> Load(CMemoryFile& file) { return Serialize(file, CArchive::EDirection::Loading); }
};

TEST(ChangeTree, FindsTheChangedRecord) {
    CMemoryFile file;
    CNumbers writer;
    CNumbers reader;
    for (int i = 0; i < 10; ++i) {
        writer.Append(i);
    }
    EXPECT_EQ(writer.Store(file).size(), 10u);
    EXPECT_EQ(reader.Load(file).size(), 10u);
    EXPECT_EQ(reader.numbers, writer.numbers);
    const CBytes before = file.Bytes();

    writer.numbers[5] = 55;
    writer.tree.MarkChanged(5);
    EXPECT_EQ(writer.Store(file), std::vector{5});
    std::vector<std::size_t> changedBytes;
    for (std::size_t i = 0; i < before.size(); ++i) {
        if (before[i] != file.Bytes()[i]) {
            changedBytes.push_back(i - 8);
        }
    }
    // The counters below slots 0 and 2, and slot 5 with its counter and number.
    EXPECT_EQ(changedBytes, (std::vector<std::size_t>{0 * 16 + 4, 2 * 16 + 4, 5 * 16, 5 * 16 + 8}));
    EXPECT_EQ(reader.Load(file), std::vector{5});
    EXPECT_EQ(reader.numbers, writer.numbers);
    EXPECT_EQ(reader.Load(file), std::vector<int>{});
}

TEST(ChangeTree, WidensItsSlots) {
    CMemoryFile file;
    CNumbers writer;
    CNumbers reader;
    for (int i = 0; i < 3; ++i) {
        writer.Append(i);
    }
    writer.Store(file);
    reader.Load(file);
    writer.length = reader.length = 3;  // 20 bytes with the counters
    writer.tree.MarkChanged(1);
    writer.Store(file);
    EXPECT_EQ(file.GetLength(), 4 + 4 + 3 * 24);
    EXPECT_EQ(reader.Load(file).size(), 3u);
    EXPECT_EQ(reader.numbers, writer.numbers);
}

}  // namespace
}  // namespace Kavari
