#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace Kavari {

enum class TLanguageDictionaryKind : int32_t { Standard = 1, User = 2 };

/// A dictionary that a language is recognised with.
struct CLanguageDictionary {
    TLanguageDictionaryKind kind = TLanguageDictionaryKind::Standard;
    /// The compiled file of a user dictionary.
    VObj::CUnicodeString filePath;
    /// From 1 to 100.
    int32_t weight = 100;
    bool isEnabled = true;

    friend bool operator==(const CLanguageDictionary&, const CLanguageDictionary&) = default;
};

struct CRecognitionLanguage {
    VObj::CUnicodeString name;
    /// Every character that texts in the language are written with.
    VObj::CUnicodeString alphabet;
    VObj::CArray<CLanguageDictionary> dictionaries;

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
