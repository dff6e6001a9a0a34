#pragma once

#include "Options/UserFiles/FileSet.h"

#include <Kavari/IUserDictionaries.h>

namespace Kavari {

class CUserDictionaries final : public IUserDictionaries {
public:
    /// Keeps the dictionaries in a folder of their own below the given one.
    explicit CUserDictionaries(VObj::CUnicodeStringView folder);

    VObj::CUnicodeString CreateDictionary(VObj::CUnicodeStringView requestedName, VObj::CUnicodeStringView wordListPath,
                                          uint16_t languageId) override;
    VObj::CUnicodeString ImportDictionary(VObj::CUnicodeStringView requestedName,
                                          VObj::CUnicodeStringView dictionaryPath) override;
    VObj::CArray<VObj::CUnicodeString> GetDictionaryNames() const override { return files.GetNames(); }
    VObj::CUnicodeString GetDictionaryPath(VObj::CUnicodeStringView name) const override;
    bool HasDictionaries() const override { return !files.GetNames().empty(); }
    void RemoveAll() override { files.RemoveAll(); }
    void CopyChanges(const CUserDictionaries& before, const CUserDictionaries& source) {
        files.Repeat(before.files, source.files);
    }

    void Serialize(VObj::CArchive& archive) override;

private:
    const CFileSet files;
};

}  // namespace Kavari
