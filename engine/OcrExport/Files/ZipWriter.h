#pragma once

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/BaseFile.h>

#include <zlib.h>

#include <cerrno>

#include <memory>

/// ZIP files, which office and book formats are. Texts grow in memory, packed, while pages arrive; pictures go to the
/// file at once. So memory holds some kilobytes a page, however long a document is.
namespace OcrExport {

/// A text of the file that isn't finished yet.
class CZipText {
public:
    CZipText() {
        constexpr int withoutHeader = -15;
        constexpr int usualMemory = 8;
        if (deflateInit2(stream.get(), 6, Z_DEFLATED, withoutHeader, usualMemory, Z_DEFAULT_STRATEGY) != Z_OK) {
            throw VObj::CMemoryException();
        }
    }
    CZipText(const CZipText&) = delete;
    CZipText& operator=(const CZipText&) = delete;
    ~CZipText() { deflateEnd(stream.get()); }

    CZipText& operator<<(std::string_view text) {
        Pack(text, Z_NO_FLUSH);
        return *this;
    }
    /// Puts another text before this one: a beginning that is known last.
    void Prepend(CZipText& head) {
        head.Pack({}, Z_FULL_FLUSH);
        packed.insert(0, head.packed);
        checksum = static_cast<uint32_t>(crc32_combine(head.checksum, checksum, static_cast<z_off_t>(length)));
        length += head.length;
    }

private:
    friend class CZipWriter;

    const std::unique_ptr<z_stream> stream = std::make_unique<z_stream>();
    std::string packed;
    uint32_t checksum = 0;
    std::size_t length = 0;

    void Pack(std::string_view text, int flush) {
        if (!text.empty()) {  // else it would begin anew
            checksum =
                static_cast<uint32_t>(crc32_z(checksum, reinterpret_cast<const Bytef*>(text.data()), text.size()));
        }
        length += text.size();
        stream->next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
        stream->avail_in = static_cast<uInt>(text.size());
        do {
            char buffer[16384];
            stream->next_out = reinterpret_cast<Bytef*>(buffer);
            stream->avail_out = sizeof(buffer);
            deflate(stream.get(), flush);
            packed.append(buffer, sizeof(buffer) - stream->avail_out);
        } while (stream->avail_out == 0);
    }
};

class CZipWriter {
public:
    explicit CZipWriter(VObj::CBaseFile& target) : file(target) {}

    /// Ends the text.
    void Add(std::string_view name, CZipText& text) {
        text.Pack({}, Z_FINISH);
        constexpr uint32_t deflated = 8;
        Add(name, text.packed, {deflated, text.checksum, text.length});
    }
    void AddText(std::string_view name, std::string_view content) {
        CZipText text;
        Add(name, text << content);
    }
    /// As it is: a picture, which is packed already, or what readers look for at a fixed place.
    void AddPlain(std::string_view name, std::string_view bytes) {
        const auto checksum = crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
        Add(name, bytes, {0, static_cast<uint32_t>(checksum), bytes.size()});
    }
    /// The names, lengths and checksums of all that was added.
    std::string_view GetDirectory() const noexcept { return directory; }
    void Finish() {
        const uint64_t end = position;
        Write(directory);
        Write("PK\5\6" + std::string(4, '\0') + Number(count, 2) + Number(count, 2) + Number(directory.size(), 4) +
              Number(end, 4) + Number(0, 2));
    }

private:
    struct CEntry {
        uint32_t method;
        uint32_t checksum;
        uint64_t length;
    };

    VObj::CBaseFile& file;
    std::string directory;
    uint64_t position = 0;
    uint64_t count = 0;

    static std::string Number(uint64_t value, std::size_t size) {
        std::string bytes(size, '\0');
        for (char& byte : bytes) {
            byte = static_cast<char>(value);
            value >>= 8;
        }
        return bytes;
    }
    void Write(std::string_view bytes) {
        file.Write(bytes.data(), bytes.size());
        position += bytes.size();
    }
    void Add(std::string_view name, std::string_view body, const CEntry& entry) {
        // Beyond these the format has other fields, which not every office program reads.
        constexpr uint64_t mostBytes = 0xFFFFFFFF;
        if (position + body.size() + directory.size() > mostBytes || entry.length > mostBytes || count >= 0xFFFF) {
            throw VObj::CFileException::FromErrno(EFBIG, file.GetFileName());
        }
        constexpr uint32_t utf8Names = 0x800;
        constexpr uint32_t earliestDate = 0x21;
        const std::string head = Number(20, 2) + Number(utf8Names, 2) + Number(entry.method, 2) + Number(0, 2) +
                                 Number(earliestDate, 2) + Number(entry.checksum, 4) + Number(body.size(), 4) +
                                 Number(entry.length, 4) + Number(name.size(), 2) + Number(0, 2);
        directory.append("PK\1\2").append(Number(20, 2)).append(head).append(10, '\0');
        directory.append(Number(position, 4)).append(name);
        ++count;
        Write("PK\3\4" + head + std::string(name));
        Write(body);
    }
};

}  // namespace OcrExport
