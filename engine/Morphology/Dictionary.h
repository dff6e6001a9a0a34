#pragma once

#include <Morphology/IEngine.h>

#include <VObj/Archive/Archive.h>

namespace Morphology {

/// What a dictionary file holds.
struct CWordList {
    uint16_t language = 0;
    /// The words and their weights.
    VObj::CMap<VObj::CUnicodeString, int32_t> words;

    void Serialize(VObj::CArchive& archive);
    void Add(IEnumWordForms& forms, ICompilingErrorHandler& errors);
};

class CDictionary final : public IDictionary {
public:
    explicit CDictionary(VObj::CUnicodeStringView dictionaryPath);

    uint16_t GetLanguage() const noexcept { return content.language; }
    void AddWords(IEnumWordForms& words, ICompilingErrorHandler& errors) override;
    int32_t GetWeight(VObj::CUnicodeStringView word) const override;
    VObj::CPtr<IEnumWordForms> GetWords() const override;

private:
    VObj::CUnicodeString path;
    CWordList content;
};

/// Makes the file a dictionary of the words.
void CompileDictionary(uint16_t language, IEnumWordForms& words, VObj::CUnicodeStringView path,
                       ICompilingErrorHandler& errors);

}  // namespace Morphology
