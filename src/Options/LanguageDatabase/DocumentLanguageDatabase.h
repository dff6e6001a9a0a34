#pragma once

#include "Options/LanguageDatabase/FilteredLanguageDatabase.h"

#include <Kavari/NamedArchive.h>

namespace Kavari {

/// The language database of a document's options. It is made when somebody first needs it, and then has its files in
/// the options' folder.
class CDocumentLanguageDatabase {
public:
    explicit CDocumentLanguageDatabase(VObj::CUnicodeString optionsFolder) : folder(std::move(optionsFolder)) {}

    bool IsMade() const noexcept { return database != nullptr; }
    ILanguageDatabase& Get();
    /// Takes over what another one holds. One that has no folder holds nothing.
    void CopyFrom(const ILanguageDatabase& source);
    VObj::CPtr<ILanguageDatabase> MakeCopy(VObj::CUnicodeStringView folderOfCopy);
    void Reset();
    /// Takes notice of files that others have changed.
    void Refresh();

    // Without languages of the user there is nothing to store, and none of these makes the database.

    /// Does to the user's languages, name by name, what made `after` out of `before`.
    void Repeat(const CDocumentLanguageDatabase& before, const CDocumentLanguageDatabase& after);
    void Serialize(VObj::CArchive& archive);
    void Serialize(CArchiveNode& node);

private:
    const VObj::CUnicodeString folder;
    VObj::CPtr<CFilteredLanguageDatabase> database;

    template <class Archive, class Content>
    void Serialize(Archive& archive, bool hasLanguages, Content&& serializeContent);
};

}  // namespace Kavari
