#pragma once

#include "Options/UserFiles/FileSet.h"
#include "Options/UserFiles/PrivateFolder.h"

#include <Kavari/IUserPatterns.h>

namespace Kavari {

class CUserPatterns final : public IUserPatterns {
public:
    /// "Kavari.UserPatterns"
    CUserPatterns();
    explicit CUserPatterns(VObj::CUnicodeString folder);

    int32_t GetCount() const override { return static_cast<int32_t>(names.size()); }
    VObj::CUnicodeString GetName(int32_t index) const override;
    int32_t Find(VObj::CUnicodeStringView name) const override;
    VObj::CUnicodeString GetFilePath(VObj::CUnicodeStringView name) const override { return files.GetPath(name); }
    void Refresh() override { names = files.GetNames(); }

    void Add(VObj::CUnicodeStringView name) override;
    void Rename(VObj::CUnicodeStringView name, VObj::CUnicodeStringView newName) override;
    void Delete(VObj::CUnicodeStringView name) override;
    void RemoveAll() override;
    bool LoadPattern(VObj::IObject& trainer, VObj::CUnicodeStringView name) override;
    void CopyChanges(const CUserPatterns& before, const CUserPatterns& source) {
        files.Repeat(before.files, source.files);
        Refresh();
    }

    void Serialize(VObj::CArchive& archive) override;

private:
    const VObj::COptional<CPrivateFolder> ownFolder;
    const CFileSet files;
    CFileSet::CNames names;

    /// A new name without the white space around it, which must not be empty or taken.
    VObj::CUnicodeString NewName(VObj::CUnicodeStringView name) const;
    /// An unknown name is an internal error.
    VObj::CUnicodeString& KnownName(VObj::CUnicodeStringView name);
};

}  // namespace Kavari
