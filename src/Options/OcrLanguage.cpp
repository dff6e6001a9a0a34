/*
 * Stores, loads and compares the two kinds of recognition language: a list of names, and a held
 * text language object. Each kind hands its own content as a callback to a shared frame, which
 * puts a version and a kind flag before it and the dictionaries after it. The frame exists once
 * for the binary archive and once for the node, and the same calls serve storing and loading, so
 * their order is the order of the record.
 */
#include "Options/OcrLanguage.h"

#include "Foundation/Serialization/BinaryItem.h"

#include <Kavari/ILanguageDatabase.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Kavari {

namespace {

using Names = IOcrLanguage::Names;

// Version 0 records end after the content; version 1 added the dictionaries.
constexpr int32_t Version = 1;

/// The recogniser takes these languages first.
bool IsFirst(VObj::CUnicodeStringView name) {
    constexpr VObj::CUnicodeStringView first[] = {u"Korean", u"KoreanHangul", u"ChineseTaiwan", u"ChinesePRC",
                                                  u"Japanese"};
    return std::ranges::find(first, name) != std::end(first);
}

/// Reads and writes what stands around the content of both kinds.
template <class Content>
void SerializeFrame(VObj::CArchive& archive, bool isOfDatabase, Names& dictionaries, Content&& content) {
    const int32_t version = archive.SerializeVersion(Version);
    // Starts as the kind of the object itself, so the check below can only fail when a record of
    // the other kind is loaded.
    bool isStoredOfDatabase = isOfDatabase;
    archive.Serialize(isStoredOfDatabase);
    archive.Check(isStoredOfDatabase == isOfDatabase);
    content();
    // Without the clearing, an object that held dictionaries before loading a version 0 record
    // would keep them.
    if (version == 0) {
        dictionaries.clear();
    } else {
        archive.Serialize(dictionaries);
    }
}

template <class Content>
void SerializeFrame(CArchiveNode& node, bool isOfDatabase, VObj::CUnicodeStringView dictionariesItem,
                    Names& dictionaries, Content&& content) {
    const int32_t version = node.SerializeVersion(Version);
    constexpr VObj::CUnicodeStringView kindItem = u"isLanguageDatabase";
    bool isStoredOfDatabase = isOfDatabase;
    node.SerializeValue(kindItem, isStoredOfDatabase);
    // The same check as in the binary frame, but the error carries the name of the item.
    if (isStoredOfDatabase != isOfDatabase) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, kindItem);
    }
    content();
    if (version == 0) {
        dictionaries.clear();
    } else {
        node.SerializeValue(dictionariesItem, dictionaries);
    }
}

}  // namespace

// Sorts by a pair whose first part is false for the languages to be taken first, and false sorts
// before true. So English, Japanese, ChinesePRC becomes ChinesePRC, Japanese, English. Within each
// group the name decides, not the position in the list of IsFirst. Duplicates stay.
CLanguageDatabaseOcrLanguage::CLanguageDatabaseOcrLanguage(Names languageNames) : names(std::move(languageNames)) {
    std::ranges::sort(names, {}, [](const VObj::CUnicodeString& name) {
        return std::pair(!IsFirst(name), VObj::CUnicodeStringView(name));
    });
}

// The names are compared in order. A loaded list is not sorted again, so the same names in another
// order make the languages unequal.
bool CLanguageDatabaseOcrLanguage::IsEqual(const IOcrLanguage& other) const {
    return other.IsLanguageDatabaseLanguage() && names == other.GetLanguageNames() &&
           dictionaries == other.GetDictionaries();
}

// A language without names counts as known.
bool CLanguageDatabaseOcrLanguage::AreLanguagesKnown(const ILanguageDatabase& database) const {
    return std::ranges::all_of(
        names, [&](const VObj::CUnicodeString& name) { return database.GetStdLanguages()->Find(name) >= 0; });
}

void CLanguageDatabaseOcrLanguage::Serialize(VObj::CArchive& archive) {
    SerializeFrame(archive, true, dictionaries, [&] { archive.Serialize(names); });
}

void CLanguageDatabaseOcrLanguage::Serialize(CArchiveNode& node) {
    SerializeFrame(node, true, u"dictionaries", dictionaries, [&] { node.SerializeValue(u"names", names); });
}

CTextLanguageOcrLanguage::CTextLanguageOcrLanguage()
    : CTextLanguageOcrLanguage(VObj::CreateObject<ITextLanguage>(u"TextLanguage")) {}

// The pointer must not be null, as the other methods dereference it without a check.
CTextLanguageOcrLanguage::CTextLanguageOcrLanguage(VObj::CPtr<ITextLanguage> heldLanguage)
    : textLanguage(std::move(heldLanguage)) {
    VObj::Verify(textLanguage != nullptr);
}

// Builds a new list on each call, in the order of the text language and without the sorting that
// the other kind does.
Names CTextLanguageOcrLanguage::GetLanguageNames() const {
    Names names;
    std::ranges::transform(textLanguage->GetLanguages(), std::back_inserter(names), &CRecognitionLanguage::name);
    return names;
}

int32_t CTextLanguageOcrLanguage::GetLanguageCount() const {
    return static_cast<int32_t>(textLanguage->GetLanguages().size());
}

bool CTextLanguageOcrLanguage::IsEqual(const IOcrLanguage& other) const {
    // The kind must be checked first, because AsTextLanguageLanguage raises an internal error on a
    // language made of names.
    if (other.IsLanguageDatabaseLanguage() || dictionaries != other.GetDictionaries()) {
        return false;
    }
    const ITextLanguage& otherLanguage = other.AsTextLanguageLanguage().GetTextLanguage();
    // Clones share the object, so comparing the pointers often spares the comparison of whole
    // records.
    return textLanguage == &otherLanguage || VObj::IsEqualBySerialization(*textLanguage, otherLanguage);
}

// A loaded text language is a new object, since clones share the old one.

void CTextLanguageOcrLanguage::Serialize(VObj::CArchive& archive) {
    SerializeFrame(archive, false, dictionaries, [&] {
        if (archive.IsLoading()) {
            textLanguage = VObj::CreateObject<ITextLanguage>(u"TextLanguage");
        }
        textLanguage->Serialize(archive);
    });
}

void CTextLanguageOcrLanguage::Serialize(CArchiveNode& node) {
    SerializeFrame(node, false, u"user", dictionaries, [&] {
        // Loading works on a local pointer, and the member is replaced only if the item was
        // exchanged. When storing, both point to the same object, so the assignment at the end
        // changes nothing.
        VObj::CPtr<ITextLanguage> language = textLanguage;
        if (!node.IsStoring()) {
            language = VObj::CreateObject<ITextLanguage>(u"TextLanguage");
        }
        CBinaryItem item{*language};
        if (node.SerializeValue(u"textLanguage", item)) {
            textLanguage = std::move(language);
        }
    });
}

}  // namespace Kavari
