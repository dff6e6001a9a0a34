#include "Options/UserFiles/FileSet.h"

#include "Foundation/Tools/Changes.h"

#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

CFileSet::CNames CFileSet::GetNames() const {
    CNames names;
    if (FileSystem::AccessDir(folder)) {
        for (const FileSystem::CEntry& entry : FileSystem::List(folder, u"?*" + extension)) {
            if (!entry.isFolder) {
                names.push_back(entry.name.substr(0, entry.name.size() - extension.size()));
            }
        }
    }
    return names;
}

VObj::CUnicodeString CFileSet::GetPath(VObj::CUnicodeStringView name) const {
    VObj::Verify(!folder.empty());
    VObj::CUnicodeString path = folder + u"/" + VObj::CUnicodeString(name) + extension;
    if (!FileSystem::IsPlainName(name)) {
        throw VObj::CFileException(VObj::EFileCause::PathNotFound, VObj::OsError::PathNotFound, path);
    }
    return path;
}

bool CFileSet::Reserve(VObj::CUnicodeStringView name, EWhenTaken whenTaken) const {
    const VObj::CUnicodeString path = GetPath(name);
    FileSystem::MakeDir(folder);
    try {
        VObj::CFile(path, VObj::EOpen::CreateNew).Close();
        return true;
    } catch (const VObj::CFileException& exception) {
        if (whenTaken == EWhenTaken::Refuse || exception.OsError() != VObj::OsError::FileExists) {
            throw;
        }
        return false;
    }
}

VObj::CUnicodeString CFileSet::Add(VObj::CUnicodeStringView requestedName, EWhenTaken whenTaken,
                                   const CFill& fill) const {
    VObj::CUnicodeString name(requestedName);
    for (int32_t number = 1; !Reserve(name, whenTaken); ++number) {
        name = VObj::CUnicodeString(requestedName) + u"#" + VObj::UnicodeStr(number);
    }
    VObj::CRollback removing([this, &name] { FileSystem::Remove(GetPath(name)); });
    fill(GetPath(name));
    removing.Commit();
    return name;
}

void CFileSet::Load(VObj::CArchive& archive, const CFill& read) const {
    VObj::Verify(!folder.empty());
    Replace([&](const VObj::CUnicodeString& newFolder) {
        read(newFolder);
        const std::size_t count = FileSystem::AccessDir(newFolder) ? FileSystem::List(newFolder).size() : 0;
        archive.Check(CFileSet(newFolder, extension).GetNames().size() == count);
    });
}

void CFileSet::RemoveAll() const {
    Replace([](const VObj::CUnicodeString&) {});
}

void CFileSet::Repeat(const CFileSet& before, const CFileSet& after) const {
    const auto read = [](const CFileSet& set) {
        VObj::CMap<VObj::CUnicodeString, VObj::CBytes> contents;
        for (const VObj::CUnicodeString& name : set.GetNames()) {
            contents.emplace(name, VObj::CFile(set.GetPath(name), VObj::EOpen::Read).ReadToEnd<VObj::CBytes>());
        }
        return contents;
    };
    ForEachChange(read(before), read(after), [&](const VObj::CUnicodeString& name, const VObj::CBytes* content) {
        if (const VObj::CUnicodeString path = GetPath(name); FileSystem::AccessFile(path)) {
            FileSystem::Remove(path);
        }
        if (content != nullptr) {
            Add(name, EWhenTaken::Refuse,
                [&](const VObj::CUnicodeString& path) { FileSystem::Copy(after.GetPath(name), path); });
        }
    });
}

void CFileSet::Replace(const CFill& fill) const {
    // Beside the folder: there a file is moved by changing its name.
    const VObj::CUnicodeString sideFolder = folder + u"." + VObj::CGuid::Create().UnicodeStr();
    const CFileSet added(sideFolder + u"/new", extension);
    const CFileSet removed(sideFolder + u"/old", extension);
    VObj::CArray<std::pair<VObj::CUnicodeString, VObj::CUnicodeString>> moves;
    const VObj::CRollback cleaning([&] {
        for (; !moves.empty(); moves.pop_back()) {
            FileSystem::Move(moves.back().second, moves.back().first);
        }
        FileSystem::DelTree(sideFolder);
    });
    const auto moveAll = [&moves](const CFileSet& from, const CFileSet& to) {
        for (const VObj::CUnicodeString& name : from.GetNames()) {
            FileSystem::MakeDir(to.folder);
            FileSystem::Move(from.GetPath(name), to.GetPath(name));
            moves.emplace_back(from.GetPath(name), to.GetPath(name));
        }
    };

    fill(added.folder);
    moveAll(*this, removed);
    moveAll(added, *this);
    moves.clear();
}

}  // namespace Kavari
