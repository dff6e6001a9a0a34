#pragma once

#include "LanguageDatabase/HostFaces.h"

#include <Kavari/ILanguageDatabase.h>

namespace Kavari {

/// The languages of the language library, and behind them those of the user. It needs no files: its record holds all
/// that the user added.
class CLanguageDatabase final : public ILanguageDatabase,
                                public IStdLanguages,
                                public CListenedObject,
                                public CPropertyHolder {
public:
    using Names = VObj::CArray<VObj::CUnicodeString>;

    CLanguageDatabase();

    IStdLanguages* GetStdLanguages() const override { return const_cast<CLanguageDatabase*>(this); }
    IEditableDictionaries* GetEditableDictionaries() const override;
    VObj::CPtr<ITextLanguage> CreateTextLanguage(const Names& names, bool addLatinCharacters) override;
    /// They stand between commas.
    Names SplitLanguageNames(VObj::CUnicodeStringView text) const override;
    bool HasUserLanguages() const override { return !userLanguages.empty(); }
    bool AreUserLanguagesProhibited() const override { return false; }
    VObj::CUnicodeString GetFolder() const override { return folder; }
    void SetFolder(VObj::CUnicodeStringView value) override { folder = value; }
    Names GetFileNames() const override { return {}; }
    void SetWordCustomDictionaryPath(VObj::CUnicodeStringView path) override { wordListPath = path; }
    void Reset() override;
    void Refresh() override {}
    /// Version 0, the user's languages. Whoever loads announces it.
    void Serialize(VObj::CArchive& archive) override;

    int32_t GetCount() const override { return static_cast<int32_t>(languages.size()); }
    IStdLanguage* GetAt(int32_t index) const override;
    int32_t Find(VObj::CUnicodeStringView name) const override;
    int32_t Add(const CUserLanguage& language) override;
    void RemoveAt(int32_t index) override;
    void Replace(int32_t index, const CUserLanguage& language) override;

private:
    VObj::CUnicodeString folder;
    /// Empty for none.
    VObj::CUnicodeString wordListPath;
    VObj::CArray<CUserLanguage> userLanguages;
    VObj::CArray<VObj::CPtr<IStdLanguage>> languages;
    const std::size_t builtInCount;
    VObj::CPtr<class CEditableDictionaries> dictionaries;

    static bool IsValid(const CUserLanguage& language);
    std::size_t UserIndex(int32_t index) const;
    VObj::CArray<const IStdSimpleLanguage*> FindSimpleLanguages(Names names) const;
    void ShowUserLanguages();
};

}  // namespace Kavari
