/*
 * Keeps the recognition languages of a text as one list, which is replaced as a whole.
 */
#pragma once

#include <Kavari/ITextLanguage.h>

#include <VObj/Archive/Archive.h>

namespace Kavari {

class CTextLanguage final : public ITextLanguage {
public:
    // The list itself and no copy, so a later SetLanguages shows through the reference.
    const VObj::CArray<CRecognitionLanguage>& GetLanguages() const override { return languages; }
    void SetLanguages(VObj::CArray<CRecognitionLanguage> value) override { languages = std::move(value); }

    /// Version 0, the languages.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(languages);
    }

private:
    VObj::CArray<CRecognitionLanguage> languages;
};

}  // namespace Kavari
