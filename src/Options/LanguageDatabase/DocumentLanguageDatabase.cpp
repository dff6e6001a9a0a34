/// The binary record:
///
///     version          0
///     has languages    bool
///     languages        if there are any: the database's own record
///
/// The named form has the items "hasUserLanguages" and "languageDatabase".

#include "Options/LanguageDatabase/DocumentLanguageDatabase.h"

#include "Foundation/Serialization/BinaryItem.h"
#include "Library/KavariOptions.h"

namespace Kavari {

namespace {

void UseWordCustomDictionary(ILanguageDatabase& database) {
    const VObj::CUnicodeString path = GetKavariOptions()->GetWordCustomDictionaryPath();
    // An empty path leaves the database's own setting alone.
    if (!path.empty()) {
        database.SetWordCustomDictionaryPath(path);
    }
}

VObj::CPtr<CFilteredLanguageDatabase> MakeDatabase(VObj::CUnicodeStringView folder) {
    auto database = VObj::Make<CFilteredLanguageDatabase>();
    database->SetFolder(folder);
    UseWordCustomDictionary(*database);
    return database;
}

}  // namespace

ILanguageDatabase& CDocumentLanguageDatabase::Get() {
    // Made once and then kept, so references handed out stay good as long as this object lives.
    if (!database) {
        database = MakeDatabase(folder);
    }
    return *database;
}

void CDocumentLanguageDatabase::CopyFrom(const ILanguageDatabase& source) {
    // Reset doesn't make a database, so copying from an empty source does nothing when there is
    // none yet.
    if (source.GetFolder().empty()) {
        Reset();
    } else {
        VObj::CopyObject(source, Get());
    }
}

VObj::CPtr<ILanguageDatabase> CDocumentLanguageDatabase::MakeCopy(VObj::CUnicodeStringView folderOfCopy) {
    VObj::Verify(!folderOfCopy.empty());
    const auto copy = MakeDatabase(folderOfCopy);
    VObj::CopyObject(Get(), *copy);
    return copy;
}

void CDocumentLanguageDatabase::Reset() {
    if (database) {
        database->Reset();
    }
}

void CDocumentLanguageDatabase::Refresh() {
    if (database) {
        database->Refresh();
    }
}

void CDocumentLanguageDatabase::Repeat(const CDocumentLanguageDatabase& before,
                                       const CDocumentLanguageDatabase& after) {
    const auto languagesOf = [](const CDocumentLanguageDatabase& some) {
        return some.database ? some.database->GetUserLanguages() : CFilteredLanguageDatabase::CUserLanguages();
    };
    const auto old = languagesOf(before);
    const auto changed = languagesOf(after);
    // Only when both lists are empty is nothing made; a language removed between them must be
    // removed here too, so an empty `after` alone isn't enough to stop.
    if (!old.empty() || !changed.empty()) {
        Get();
        database->Repeat(old, changed);
    }
}

void CDocumentLanguageDatabase::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    // When storing, a true flag proves that the database exists. When loading, the value read
    // replaces it, and the shared template makes the database before the content is read.
    bool hasLanguages = database && database->HasUserLanguages();
    archive.Serialize(hasLanguages);
    Serialize(archive, hasLanguages, [&] { database->Serialize(archive); });
}

void CDocumentLanguageDatabase::Serialize(CArchiveNode& node) {
    bool hasLanguages = database && database->HasUserLanguages();
    // When SerializeValue answers false, nothing more is read and the present languages stay,
    // without a reset.
    if (node.SerializeValue(u"hasUserLanguages", hasLanguages)) {
        Serialize(node, hasLanguages, [&] {
            CBinaryItem item{*database};
            node.SerializeValue(u"languageDatabase", item);
        });
    }
}

template <class Archive, class Content>
void CDocumentLanguageDatabase::Serialize(Archive& archive, bool hasLanguages, Content&& serializeContent) {
    const bool isLoading = !archive.IsStoring();
    if (hasLanguages) {
        // Get comes first on loading, since the content step uses `database` directly. One made
        // earlier but without a folder gets that of the options before its languages are read.
        if (isLoading && Get().GetFolder().empty()) {
            database->SetFolder(folder);
        }
        serializeContent();
    } else if (isLoading) {
        Reset();
    }
    // Done last, so that a path from the options replaces what the record or the reset has left.
    if (isLoading && database) {
        UseWordCustomDictionary(*database);
    }
}

}  // namespace Kavari
