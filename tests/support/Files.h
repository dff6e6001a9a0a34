#pragma once

#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>

#include <gtest/gtest.h>

namespace Tests {

/// A new folder that goes with the test.
class CTestFolder {
public:
    explicit CTestFolder(VObj::CUnicodeStringView parent = VObj::FromUtf8(testing::TempDir()))
        : path(VObj::TempFile::NewDirInDir(parent, u"kavari-test.")) {}
    CTestFolder(const CTestFolder&) = delete;
    CTestFolder& operator=(const CTestFolder&) = delete;
    ~CTestFolder() { EXPECT_NO_THROW(VObj::TempFile::DeleteDir(path)); }

    const VObj::CUnicodeString& Path() const noexcept { return path; }
    VObj::CUnicodeString operator/(VObj::CUnicodeStringView name) const {
        return VObj::FileSystem::MergePath(path, name);
    }

private:
    VObj::CUnicodeString path;
};

inline void WriteText(VObj::CUnicodeStringView path, std::string_view text) {
    VObj::CFile file(path, VObj::EOpen::Create);
    file.Write(text.data(), text.size());
}

inline std::string ReadText(VObj::CUnicodeStringView path) {
    VObj::CFile file(path, VObj::EOpen::Read);
    std::string text(static_cast<std::size_t>(file.GetLength()), '\0');
    file.ReadExactly(text.data(), text.size());
    return text;
}

/// Of the files and folders in a folder.
inline std::vector<std::string> NamesIn(VObj::CUnicodeStringView folder) {
    std::vector<std::string> names;
    for (const auto& entry : VObj::FileSystem::List(folder)) {
        names.push_back(VObj::ToUtf8(entry.name));
    }
    return names;
}

}  // namespace Tests
