#pragma once

#include <VObj/Archive/Archive.h>

#include <gtest/gtest.h>

#include <string>

/// Stored forms, written out and read.
namespace Tests {

/// Bytes written as in "01 FF" or "01FF", with texts in quotation marks.
inline VObj::CBytes Bytes(std::string_view text) {
    VObj::CBytes bytes;
    while (!text.empty()) {
        if (text[0] == '\'') {
            const std::size_t end = text.find('\'', 1);
            bytes.insert(bytes.end(), text.begin() + 1, text.begin() + static_cast<std::ptrdiff_t>(end));
            text.remove_prefix(end + 1);
        } else if (text[0] == ' ') {
            text.remove_prefix(1);
        } else {
            bytes.push_back(static_cast<uint8_t>(std::stoi(std::string(text.substr(0, 2)), nullptr, 16)));
            text.remove_prefix(2);
        }
    }
    return bytes;
}

/// The value that the bytes store, all of them.
template <class T>
T LoadFrom(const VObj::CBytes& bytes) {
    VObj::CMemoryFile file(bytes, u"file");
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    T value = archive.Load<T>();
    EXPECT_EQ(archive.Remaining(), 0);
    return value;
}

}  // namespace Tests
