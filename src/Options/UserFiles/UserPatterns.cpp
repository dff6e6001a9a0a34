/// The stored form:
///
///     version         0
///     pattern count   small value
///     for each pattern
///         name        string, that of its file without ".ptn"
///         size        int32
///         content     what the recogniser's pattern stores

#include "Options/UserFiles/UserPatterns.h"

#include <Ocr/IUserPattern.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

constexpr const char16_t* Extension = u".ptn";

VObj::CPtr<Ocr::IUserPattern> MakePattern() {
    return VObj::CreateObject<Ocr::IUserPattern>(u"Ocr.UserPattern");
}

void WritePattern(const Ocr::IUserPattern& pattern, const VObj::CUnicodeString& path) {
    VObj::CReplacedFile file(path);
    VObj::CArchive archive(file.Content(), VObj::CArchive::EDirection::Storing);
    archive.Store(pattern);
    archive.Close();
    file.Commit();
}

VObj::CBytes ReadFile(const VObj::CUnicodeString& path) {
    return VObj::CFile(path, VObj::EOpen::Read).ReadToEnd<VObj::CBytes>();
}

/// Reads one pattern into a file of the set.
void LoadPatternFile(VObj::CArchive& archive, const CFileSet& files) {
    const auto name = archive.Load<VObj::CUnicodeString>();
    archive.Check(FileSystem::IsPlainName(name) && !FileSystem::AccessFile(files.GetPath(name)));
    const auto content = archive.Load<VObj::CBytes>();
    files.Add(name, CFileSet::EWhenTaken::Refuse, [&content](const VObj::CUnicodeString& path) {
        VObj::CFile file(path, VObj::EOpen::Update);
        file.Write(content.data(), content.size());
        file.Close();
    });
}

}  // namespace

CUserPatterns::CUserPatterns() : ownFolder(std::in_place, u"tmp"), files(ownFolder->Path(), Extension) {}

CUserPatterns::CUserPatterns(VObj::CUnicodeString folder) : files(std::move(folder), Extension) {}

VObj::CUnicodeString CUserPatterns::GetName(int32_t index) const {
    VObj::Verify(index >= 0 && index < GetCount());
    return names[static_cast<std::size_t>(index)];
}

int32_t CUserPatterns::Find(VObj::CUnicodeStringView name) const {
    const auto found = std::ranges::find_if(names, [wanted = VObj::Trim(name)](const VObj::CUnicodeString& held) {
        return VObj::EqualsNoCase(held, wanted);
    });
    return found != names.end() ? static_cast<int32_t>(found - names.begin()) : -1;
}

VObj::CUnicodeString CUserPatterns::NewName(VObj::CUnicodeStringView name) const {
    const VObj::CUnicodeStringView trimmed = VObj::Trim(name);
    VObj::Verify(!trimmed.empty() && Find(trimmed) < 0);
    return VObj::CUnicodeString(trimmed);
}

VObj::CUnicodeString& CUserPatterns::KnownName(VObj::CUnicodeStringView name) {
    const int32_t index = Find(name);
    VObj::Verify(index >= 0);
    return names[static_cast<std::size_t>(index)];
}

void CUserPatterns::Add(VObj::CUnicodeStringView name) {
    names.push_back(files.Add(NewName(name), CFileSet::EWhenTaken::Refuse,
                              [](const VObj::CUnicodeString& path) { WritePattern(*MakePattern(), path); }));
}

void CUserPatterns::Rename(VObj::CUnicodeStringView name, VObj::CUnicodeStringView newName) {
    VObj::CUnicodeString& held = KnownName(name);
    if (VObj::Trim(name) != VObj::Trim(newName)) {
        held = files.Add(NewName(newName), CFileSet::EWhenTaken::Refuse,
                         [&](const VObj::CUnicodeString& path) { FileSystem::Move(GetFilePath(held), path); });
    }
}

void CUserPatterns::Delete(VObj::CUnicodeStringView name) {
    VObj::CUnicodeString& held = KnownName(name);
    if (const VObj::CUnicodeString path = GetFilePath(held); FileSystem::AccessFile(path)) {
        FileSystem::Remove(path);
    }
    names.erase(names.begin() + (&held - names.data()));
}

void CUserPatterns::RemoveAll() {
    files.RemoveAll();
    names.clear();
}

bool CUserPatterns::LoadPattern(VObj::IObject& trainer, VObj::CUnicodeStringView name) {
    const VObj::CUnicodeString path = GetFilePath(name);
    const VObj::CPtr<Ocr::IUserPattern> pattern = MakePattern();
    VObj::LoadStoredBytes(*pattern, ReadFile(path), path);
    const bool isChanged = pattern->Update(trainer) && pattern->IsTrained();
    if (isChanged) {
        WritePattern(*pattern, path);
    }
    return isChanged;
}

void CUserPatterns::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    if (archive.IsStoring()) {
        const CFileSet::CNames stored = files.GetNames();
        archive.WriteSmallValue(std::ssize(stored));
        for (const VObj::CUnicodeString& name : stored) {
            archive.Store(name);
            archive.Store(ReadFile(GetFilePath(name)));
        }
        return;
    }
    files.Load(archive, [&archive](const VObj::CUnicodeString& folder) {
        const CFileSet loaded(folder, Extension);
        for (std::size_t left = archive.CheckCount(archive.ReadSmallValue(), 1); left > 0; --left) {
            LoadPatternFile(archive, loaded);
        }
    });
    Refresh();
}

}  // namespace Kavari
