#pragma once

#include <VObj/Files/BaseFile.h>

#include <memory>
#include <vector>

struct z_stream_s;

/// Compressed data in a file, in the format of zlib.
namespace Zlib {

enum class EDirection { Reading, Writing };

/// Compresses what is written to a file, or expands what is read from it, from the file's position
/// on. The file must outlive the wrapper. Reading leaves it somewhere behind the compressed data.
class VOBJ_API CZlibFile final {
public:
    /// Level 1 is the fastest, 9 the smallest.
    CZlibFile(VObj::CBaseFile& file, EDirection direction, std::size_t bufferSize = 4096, int level = 1);
    CZlibFile(const CZlibFile&) = delete;
    CZlibFile& operator=(const CZlibFile&) = delete;
    /// Without `Finish`, what was written is not complete.
    ~CZlibFile();

    void Write(const void* bytes, std::size_t count);
    void Finish();

    /// Reads up to `count` bytes; fewer only at the end. Data that is damaged raises
    /// ERR_BAD_ARCHIVE with the file's name, data that is cut short a file error.
    std::size_t Read(void* buffer, std::size_t count);

private:
    VObj::CBaseFile& file;
    const EDirection direction;
    std::unique_ptr<z_stream_s> stream;
    std::vector<uint8_t> buffer;
    bool isAtEnd = false;

    void Deflate(int flush);
};

}  // namespace Zlib
