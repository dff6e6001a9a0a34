#pragma once

#include <VObj/Base/Enum.h>
#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace Kavari {

/// A word list is a text file with a word on each line, as word processors keep those that the user has added.
VOBJ_ENUM(TLanguageDictionaryKind, 4, Standard = 1, User, WordList);

/// A dictionary that a language is recognised with.
struct CLanguageDictionary {
    TLanguageDictionaryKind kind = TLanguageDictionaryKind::Standard;
    /// The compiled file of a user dictionary, or the word list.
    VObj::CUnicodeString filePath;
    /// From 1 to 100.
    int32_t weight = 100;
    bool isEnabled = true;

    /// The fields in this order.
    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.Serialize(kind, filePath, weight, isEnabled);
        archive.Check(kind != TLanguageDictionaryKind{} && weight >= 1 && weight <= 100);
    }
    friend bool operator==(const CLanguageDictionary&, const CLanguageDictionary&) = default;
};

struct CRecognitionLanguage {
    VObj::CUnicodeString name;
    /// That of the language library which it is, or which the user made it from.
    uint16_t languageId = 0;
    /// Every letter that texts in the language are written with.
    VObj::CUnicodeString alphabet;
    VObj::CArray<CLanguageDictionary> dictionaries;

    /// The fields in this order.
    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.Serialize(name, languageId, alphabet, dictionaries);
    }
    friend bool operator==(const CRecognitionLanguage&, const CRecognitionLanguage&) = default;
};

/// "TextLanguage": all that the recogniser has to know of the languages of one text. Its record holds
/// them whole, so it can be read without the language database.
class ITextLanguage : public virtual VObj::IObject {
public:
    virtual const VObj::CArray<CRecognitionLanguage>& GetLanguages() const = 0;
    virtual void SetLanguages(VObj::CArray<CRecognitionLanguage> languages) = 0;
};

}  // namespace Kavari
