/*
 * Turns ZIP and XLS bytes into maps and short texts that a test can compare with what it expects.
 * ReadZip takes a path and loads the file itself, while the two XLS readers take bytes already in
 * memory and walk the same record chain from byte 512, one for cells and one for pictures. The
 * functions share no state; each has its own little-endian `number` helper, whose `at` throws when
 * a read runs past the end. Failed EXPECT checks are recorded without stopping the read.
 */
#pragma once

#include "support/Files.h"
#include "support/Xml.h"

#include <zlib.h>

#include <bit>

/// What exported files hold, read without the code that wrote them.
namespace Tests {

/// The files in a ZIP file, unpacked. Every entry must be whole.
inline std::map<std::string, std::string> ReadZip(VObj::CUnicodeStringView path) {
    const std::string bytes = ReadText(path);
    // Goes from the last byte down, so the bytes 34 12 give 0x1234.
    const auto number = [&](std::size_t at, std::size_t size) {
        std::size_t value = 0;
        for (std::size_t i = size; i > 0; --i) {
            value = value << 8 | static_cast<uint8_t>(bytes.at(at + i - 1));
        }
        return value;
    };
    std::map<std::string, std::string> files;
    // The directory is found from the back, since its closing record comes after all entries.
    const std::size_t end = bytes.rfind("PK\5\6");
    std::size_t entry = number(end + 16, 4);
    for (std::size_t left = number(end + 10, 2); left > 0; --left) {
        const std::size_t nameLength = number(entry + 28, 2);
        const std::string name = bytes.substr(entry + 46, nameLength);
        const std::size_t local = number(entry + 42, 4);
        // The local header has its own name and extra lengths, which can differ from those in the
        // directory, so the data's start must come from these.
        const std::size_t start = local + 30 + number(local + 26, 2) + number(local + 28, 2);
        const std::string packed = bytes.substr(start, number(entry + 20, 4));
        std::string content(number(entry + 24, 4), '\0');
        if (number(entry + 10, 2) == 0) {
            content = packed;
        } else {
            z_stream stream{};
            // Negative window bits mean raw deflate data, with no zlib header or checksum. The
            // output is sized beforehand, so one Z_FINISH call must reach the end.
            inflateInit2(&stream, -15);
            stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
            stream.avail_in = static_cast<uInt>(packed.size());
            stream.next_out = reinterpret_cast<Bytef*>(content.data());
            stream.avail_out = static_cast<uInt>(content.size());
            EXPECT_EQ(inflate(&stream, Z_FINISH), Z_STREAM_END) << name;
            inflateEnd(&stream);
        }
        // Covers stored entries too, which inflate never checks.
        EXPECT_EQ(crc32_z(0, reinterpret_cast<const Bytef*>(content.data()), content.size()), number(entry + 16, 4))
            << name;
        files[name] = std::move(content);
        entry += 46 + nameLength + number(entry + 30, 2) + number(entry + 32, 2);
    }
    return files;
}

/// What an XLS file has: a line for each cell with a value, as in "Sheet1 0,2: text", and for each merged range.
inline std::string ReadXls(const std::string& file) {
    const auto number = [&](std::size_t at, std::size_t size) {
        std::size_t value = 0;
        for (std::size_t i = size; i > 0; --i) {
            value = value << 8 | static_cast<uint8_t>(file.at(at + i - 1));
        }
        return value;
    };
    /// In a chain of records, where each but the first begins with a byte that says how wide units are.
    const auto readUnits = [&](std::size_t& at, std::size_t& recordEnd, std::size_t length) {
        VObj::CUnicodeString text;
        for (; length > 0; --length, at += 2) {
            // Text may break off between two units. With `at` 100 and a next record of 11 bytes,
            // `recordEnd` becomes 115 and reading resumes at 105, past the four header bytes and
            // the width byte.
            if (at == recordEnd) {
                EXPECT_EQ(number(at, 2), 0x3Cu);
                EXPECT_EQ(number(at + 4, 1), 1u);
                recordEnd = at + 4 + number(at + 2, 2);
                at += 5;
            }
            text += static_cast<char16_t>(number(at, 2));
        }
        return VObj::ToUtf8(text);
    };
    constexpr std::size_t book = 512;
    std::vector<std::string> texts;
    std::map<std::size_t, std::string> sheets;
    std::string sheet;
    std::string content;
    // The book's own part also ends with 0x0A, so that only counts from the last sheet's start
    // onwards. Testing for empty first keeps `rbegin` valid.
    for (std::size_t at = book; sheets.empty() || at < sheets.rbegin()->first || number(at, 2) != 0x0A;) {
        const std::size_t kind = number(at, 2);
        const std::size_t data = at + 4;
        std::size_t end = data + number(at + 2, 2);
        const auto place = [&](std::size_t row, std::size_t column) {
            return std::to_string(number(row, 2)) + "," + std::to_string(number(column, 2));
        };
        if (kind == 0x85) {
            std::size_t name = data + 8;
            // Offsets count from the book's start, so adding it gives the file position at which
            // the sheet's 0x809 record is later recognised.
            sheets[book + number(data, 4)] = readUnits(name, end, number(data + 6, 1));
        } else if (kind == 0x809) {
            sheet = sheets.contains(at) ? sheets.at(at) : "";
        } else if (kind == 0xFC) {
            std::size_t text = data + 8;
            for (std::size_t left = number(data, 4); left > 0; --left) {
                // A text that starts in a new record has its own width flag, so only the four
                // header bytes are skipped here.
                if (text == end) {
                    end = text + 4 + number(text + 2, 2);
                    text += 4;
                }
                const std::size_t length = number(text, 2);
                // Each font run takes four bytes after the units. Two units with two runs take 5 +
                // 4 + 8 = 17 bytes.
                const std::size_t fonts = (number(text + 2, 1) & 8) != 0 ? number(text + 3, 2) : 0;
                text += fonts > 0 ? 5 : 3;
                texts.push_back(readUnits(text, end, length));
                text += 4 * fonts;
            }
        } else if (kind == 0xFD) {
            content += sheet + " " + place(data, data + 2) + ": " + texts.at(number(data + 6, 4)) + "\n";
        } else if (kind == 0x203) {
            content += sheet + " " + place(data, data + 2) + ": " +
                       VObj::ToUtf8(VObj::UnicodeStr(std::bit_cast<double>(number(data + 6, 8)))) + "\n";
        } else if (kind == 0xE5) {
            // Both rows come before both columns: 0, 1, 2, 3 gives "0,2 to 1,3".
            for (std::size_t range = data + 2; range < end; range += 8) {
                content += sheet + " " + place(range, range + 4) + " to " + place(range + 2, range + 6) + "\n";
            }
        }
        // `readUnits` and the text loop move `end` forward, so records they have already consumed
        // aren't visited again.
        at = end;
    }
    return content;
}

/// The pictures of an XLS file: how many are whole files, and which cells they fill.
inline std::string ReadXlsPictures(const std::string& file) {
    const auto number = [](std::string_view bytes, std::size_t at, std::size_t size) {
        std::size_t value = 0;
        for (std::size_t i = size; i > 0; --i) {
            value = value << 8 | static_cast<uint8_t>(bytes.at(at + i - 1));
        }
        return value;
    };
    std::string book;
    std::string places;
    std::size_t last = 0;
    // After 0x0A only another 0x809 may follow, which stops the walk before any padding.
    for (std::size_t at = 512; at + 4 < file.size() && (last != 0x0A || number(file, at, 2) == 0x809);) {
        const std::size_t kind = number(file, at, 2);
        const std::string_view content = std::string_view(file).substr(at + 4, number(file, at + 2, 2));
        if (kind == 0xEB || (kind == 0x3C && last == 0xEB)) {
            book += content;
        } else if (kind == 0xEC) {
            // Counts back from the record's end: cell(24) reads the numbers 24 and 20 bytes before
            // it, cell(16) those 16 and 12 before.
            const auto cell = [&](std::size_t place) {
                return std::to_string(number(content, content.size() - place, 2)) + "," +
                       std::to_string(number(content, content.size() - place + 4, 2));
            };
            places += "; " + cell(24) + " to " + cell(16);
        }
        // Keeping `last` across 0x3C lets several in a row extend the same 0xEB record.
        last = kind == 0x3C ? last : kind;
        at += 4 + content.size();
    }
    if (book.empty()) {
        return {};
    }
    // The tree begins with some counts.
    std::size_t part = 16 + number(book, 12, 4);
    // The count sits above the low four bits: 0x2F gives 2.
    const std::size_t count = number(book, part, 2) >> 4;
    std::size_t whole = 0;
    for (part += 8; part < book.size(); part += 8 + number(book, part + 4, 4)) {
        // The picture follows 8 header bytes and 61 more, so a length of 1061 leaves 1000 bytes.
        const std::string_view picture = std::string_view(book).substr(part + 69, number(book, part + 4, 4) - 61);
        // Whole means having the JPEG start and end markers; nothing is decoded.
        whole += picture.starts_with("\xFF\xD8") && picture.ends_with("\xFF\xD9") ? 1U : 0U;
    }
    return std::to_string(whole) + " of " + std::to_string(count) + " are whole" + places;
}

}  // namespace Tests
