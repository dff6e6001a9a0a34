/// The stored form:
///
///     version      0
///     file count   small value
///     for each file
///         path     UTF-8 string, relative to the folder, with "/"
///         size     int64
///         content

#include "Foundation/Serialization/ArchivedFolder.h"

#include "Foundation/Serialization/ArchiveTools.h"

#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <algorithm>
#include <filesystem>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

/// Passes a file's content on in pieces.
template <class Read, class Write>
void CopyContent(int64_t size, Read&& read, Write&& write) {
    constexpr int64_t largestPiece = 1 << 20;
    VObj::CBytes piece(static_cast<std::size_t>(std::min(size, largestPiece)));
    for (; size > 0; size -= std::ssize(piece)) {
        piece.resize(static_cast<std::size_t>(std::min(size, largestPiece)));
        read(piece.data(), piece.size());
        write(piece.data(), piece.size());
    }
}

/// Adds the paths of the files below `subfolder`, which is empty or ends with a separator.
void FindFiles(VObj::CUnicodeStringView folder, const VObj::CUnicodeString& subfolder, VObj::CUnicodeStringView mask,
               VObj::CArray<VObj::CUnicodeString>& paths) {
    const VObj::CUnicodeString place = FileSystem::MergePath(folder, subfolder);
    for (const FileSystem::CEntry& entry : FileSystem::List(place, mask)) {
        if (FileSystem::AccessFile(FileSystem::MergePath(place, entry.name))) {
            paths.push_back(subfolder + entry.name);
        }
    }
    for (const FileSystem::CEntry& entry : FileSystem::List(place)) {
        if (entry.isFolder) {
            FindFiles(folder, subfolder + entry.name + u"/", mask, paths);
        }
    }
}

void StoreFolder(VObj::CUnicodeStringView folder, VObj::CArchive& archive, VObj::CUnicodeStringView mask) {
    VObj::CArray<VObj::CUnicodeString> paths;
    if (FileSystem::AccessDir(folder)) {
        FindFiles(folder, {}, mask, paths);
    }
    archive.SerializeVersion(0);
    archive.WriteSmallValue(std::ssize(paths));
    for (const VObj::CUnicodeString& path : paths) {
        VObj::CFile file(FileSystem::MergePath(folder, path), VObj::EOpen::Read);
        const int64_t size = file.GetLength();
        archive.Store(VObj::ToUtf8(path));
        archive.Store(size);
        CopyContent(
            size, [&](void* piece, std::size_t count) { file.ReadExactly(piece, count); },
            [&](const void* piece, std::size_t count) { archive.Write(piece, count); });
    }
}

bool StaysInFolder(VObj::CUnicodeStringView folder, VObj::CUnicodeString path) {
    std::ranges::replace(path, u'\\', u'/');
    VObj::CUnicodeString place(folder);
    for (const VObj::CUnicodeString& part : VObj::SplitString(path, u"/", VObj::EEmptyParts::Keep)) {
        place = FileSystem::MergePath(place, part);
        std::error_code missing;
        if (!FileSystem::IsPlainName(part) ||
            std::filesystem::is_symlink(VObj::SystemCalls::NativePath(place), missing)) {
            return false;
        }
    }
    return true;
}

struct CStoredFile {
    VObj::CUnicodeString path;
    int64_t start = 0;
    int64_t size = 0;
};

/// Finds the files and leaves the archive behind the last one.
VObj::CArray<CStoredFile> FindStoredFiles(VObj::CUnicodeStringView folder, VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    VObj::CArray<CStoredFile> files;
    for (std::size_t left = archive.CheckCount(archive.ReadSmallValue(), 1); left > 0; --left) {
        CStoredFile& file = files.emplace_back();
        SerializeUtf8String(archive, file.path);
        archive.Check(StaysInFolder(folder, file.path));
        file.size = static_cast<int64_t>(archive.CheckCount(archive.Load<int64_t>(), 1));
        file.start = archive.Position();
        archive.Seek(file.start + file.size);
    }
    return files;
}

void LoadFolder(VObj::CUnicodeStringView folder, VObj::CArchive& archive) {
    const VObj::CArray<CStoredFile> storedFiles = FindStoredFiles(folder, archive);
    for (const CStoredFile& stored : storedFiles) {
        const VObj::CUnicodeString path = FileSystem::MergePath(folder, stored.path);
        FileSystem::MakeDir(FileSystem::GetDrivePath(path));
        VObj::CFile file(path, VObj::EOpen::Create);
        archive.Seek(stored.start);
        CopyContent(
            stored.size, [&](void* piece, std::size_t count) { archive.Read(piece, count); },
            [&](const void* piece, std::size_t count) { file.Write(piece, count); });
        file.Close();
    }
}

}  // namespace

void SerializeFolder(VObj::CUnicodeStringView folder, VObj::CArchive& archive, VObj::CUnicodeStringView mask) {
    if (archive.IsStoring()) {
        StoreFolder(folder, archive, mask);
    } else {
        LoadFolder(folder, archive);
    }
}

}  // namespace Kavari
