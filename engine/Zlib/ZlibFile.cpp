/*
 * Streams data through zlib between a caller and a file, with one buffer that holds compressed
 * bytes in either direction. When writing, Write and Finish feed Deflate, which empties the buffer
 * into the file; Finish has to be the last call. When reading, Read refills the buffer from the
 * file and expands straight into the caller's memory until zlib reports the end.
 */
#include <Zlib/ZlibFile.h>

#include <VObj/Errors/Exceptions.h>

#include <zlib.h>

#include <algorithm>
#include <limits>

namespace Zlib {

using VObj::Verify;

// make_unique zeroes the z_stream, which zlib needs: null allocator fields select its own
// allocator, and there is no input yet.
CZlibFile::CZlibFile(VObj::CBaseFile& usedFile, EDirection usedDirection, std::size_t bufferSize, int level)
    : file(usedFile), direction(usedDirection), stream(std::make_unique<z_stream>()), buffer(bufferSize) {
    // zlib counts in uInt, and an empty buffer could never make progress.
    Verify(bufferSize > 0 && bufferSize <= std::numeric_limits<uInt>::max());
    const int result = direction == EDirection::Writing ? deflateInit(stream.get(), level) : inflateInit(stream.get());
    if (result == Z_MEM_ERROR) {
        throw VObj::CMemoryException();
    }
    Verify(result == Z_OK);
}

CZlibFile::~CZlibFile() {
    if (direction == EDirection::Writing) {
        deflateEnd(stream.get());
    } else {
        inflateEnd(stream.get());
    }
}

void CZlibFile::Write(const void* bytes, std::size_t count) {
    Verify(direction == EDirection::Writing && !isAtEnd);
    auto* rest = static_cast<Bytef*>(const_cast<void*>(bytes));
    // Hands over at most what a uInt can count at a time, so larger sizes take several rounds.
    while (count > 0) {
        const std::size_t taken = std::min<std::size_t>(count, std::numeric_limits<uInt>::max());
        stream->next_in = rest;
        stream->avail_in = static_cast<uInt>(taken);
        Deflate(Z_NO_FLUSH);
        rest += taken;
        count -= taken;
    }
}

void CZlibFile::Finish() {
    Verify(direction == EDirection::Writing && !isAtEnd);
    Deflate(Z_FINISH);
    isAtEnd = true;
}

/// Compresses all that is waiting and writes what comes out.
void CZlibFile::Deflate(int flush) {
    // A full buffer may mean that more is waiting. With 4096 bytes of buffer, 10000 bytes of
    // output leave as 4096, 4096 and 1808. If the output ends exactly at a full buffer, one more
    // round writes nothing, and zlib's Z_BUF_ERROR for it is harmless.
    do {
        stream->next_out = buffer.data();
        stream->avail_out = static_cast<uInt>(buffer.size());
        Verify(deflate(stream.get(), flush) != Z_STREAM_ERROR);
        file.Write(buffer.data(), buffer.size() - stream->avail_out);
    } while (stream->avail_out == 0);
}

std::size_t CZlibFile::Read(void* destination, std::size_t count) {
    Verify(direction == EDirection::Reading);
    auto* const out = static_cast<Bytef*>(destination);
    std::size_t done = 0;
    while (done < count && !isAtEnd) {
        if (stream->avail_in == 0) {
            stream->next_in = buffer.data();
            stream->avail_in = static_cast<uInt>(file.Read(buffer.data(), buffer.size()));
        }
        const std::size_t wanted = std::min<std::size_t>(count - done, std::numeric_limits<uInt>::max());
        stream->next_out = out + done;
        stream->avail_out = static_cast<uInt>(wanted);
        const int result = inflate(stream.get(), Z_NO_FLUSH);
        done += wanted - stream->avail_out;
        // There is always room for output here, so no progress means that the file had no more
        // input before the stream's end.
        if (result == Z_BUF_ERROR) {
            throw VObj::CFileException(VObj::EFileCause::EndOfFile, 0, file.GetFileName());
        }
        if (result == Z_MEM_ERROR) {
            throw VObj::CMemoryException();
        }
        if (result != Z_OK && result != Z_STREAM_END) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, file.GetFileName());
        }
        isAtEnd = result == Z_STREAM_END;
    }
    return done;
}

}  // namespace Zlib
