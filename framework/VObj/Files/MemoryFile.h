#pragma once

#include <VObj/Files/BaseFile.h>

#include <vector>

namespace VObj {

using CBytes = std::vector<uint8_t>;

/// A file whose content is a buffer. Its name is only for reports.
class VOBJ_API CMemoryFile final : public CBaseFile {
public:
    explicit CMemoryFile(CUnicodeString fileName = {}) : name(std::move(fileName)) {}
    explicit CMemoryFile(CBytes content, CUnicodeString fileName = {})
        : name(std::move(fileName)), bytes(std::move(content)) {}

    const CUnicodeString& GetFileName() const override { return name; }
    int64_t GetPosition() const override { return position; }
    void Seek(int64_t newPosition) override;
    int64_t GetLength() const override { return static_cast<int64_t>(bytes.size()); }
    void SetLength(int64_t length) override;
    std::size_t Read(void* buffer, std::size_t count) override;
    void Write(const void* source, std::size_t count) override;

    const CBytes& Bytes() const noexcept { return bytes; }
    /// Replaces the content; the position returns to the start.
    void Attach(CBytes content) noexcept;
    /// Hands the content over and leaves the file empty.
    CBytes Detach() noexcept;

private:
    CUnicodeString name;
    CBytes bytes;
    int64_t position = 0;
};

}  // namespace VObj
