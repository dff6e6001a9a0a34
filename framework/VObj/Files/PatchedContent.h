#pragma once

#include <VObj/Files/File.h>

#include <array>
#include <map>
#include <span>

namespace VObj {

/// The content of a file with changes that only memory holds so far, in blocks. The file must be
/// open while it is used.
class CPatchedContent {
public:
    static constexpr int64_t BlockSize = 4096;

    explicit CPatchedContent(CFile& patchedFile) : file(patchedFile) {}

    /// Forgets all changes: the content is the file's first `newLength` bytes.
    void Restart(int64_t newLength);

    int64_t GetLength() const noexcept { return length; }
    /// Cuts the content, or grows it with zeros.
    void SetLength(int64_t newLength);
    std::size_t Read(int64_t position, void* buffer, std::size_t count);
    /// The bytes must lie within the length and one block.
    void Write(int64_t position, std::span<const uint8_t> bytes);

    /// Brings all changes to the file.
    void Store();

private:
    using CBlock = std::array<uint8_t, BlockSize>;

    CFile& file;
    std::map<int64_t, CBlock> blocks;
    int64_t length = 0;
    /// What the file holds beyond this is no longer, or never was, part of the content.
    int64_t valid = 0;

    void ReadFile(int64_t position, uint8_t* buffer, int64_t count);
};

}  // namespace VObj
