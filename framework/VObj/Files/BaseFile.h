#pragma once

#include <VObj/Base/Text.h>

#include <algorithm>
#include <cstddef>
#include <utility>

namespace VObj {

/// Bytes with a position: on disk, in memory, or only counted and hashed. Every failure is a
/// `CFileException` that carries the file's name. A file is used by one thread at a time.
class VOBJ_API CBaseFile {
public:
    CBaseFile() = default;
    CBaseFile(const CBaseFile&) = delete;
    CBaseFile& operator=(const CBaseFile&) = delete;
    virtual ~CBaseFile();

    virtual const CUnicodeString& GetFileName() const = 0;
    virtual int64_t GetPosition() const = 0;
    /// Moves to a position from the start, which may lie beyond the end.
    virtual void Seek(int64_t position) = 0;
    virtual int64_t GetLength() const = 0;
    /// Cuts the file, or grows it with zeros. The position stays.
    virtual void SetLength(int64_t length) = 0;
    /// Reads up to `count` bytes; fewer only at the end of the file.
    virtual std::size_t Read(void* buffer, std::size_t count) = 0;
    virtual void Write(const void* bytes, std::size_t count) = 0;

    /// Reads exactly `count` bytes; an end before that raises `EFileCause::EndOfFile`.
    void ReadExactly(void* buffer, std::size_t count);
    /// What lies between the position and the end, as bytes or as a string.
    template <class Bytes>
    Bytes ReadToEnd() {
        Bytes bytes(static_cast<std::size_t>(std::max<int64_t>(GetLength() - GetPosition(), 0)), {});
        ReadExactly(bytes.data(), bytes.size());
        return bytes;
    }
};

/// Writes the rest of the first file to the second, each at its position.
VOBJ_API void CopyRest(CBaseFile& from, CBaseFile& to);

}  // namespace VObj
