#pragma once

#include <Kavari/ILanguageDatabase.h>

namespace Kavari {

/// Whether the recogniser has a model for the language here.
bool CanRecognize(uint16_t languageId);

/// A language of the language library, or one that the user made from such a language. Each has a dictionary.
class CSimpleLanguage final : public IStdSimpleLanguage, public IEditableDictionary {
public:
    CSimpleLanguage(VObj::CUnicodeStringView languageName, uint16_t languageId, bool isOfUser)
        : name(languageName), id(languageId), isUserLanguage(isOfUser) {}

    VObj::CUnicodeString GetName() const override { return name; }
    int32_t GetKind() const override;
    bool IsAvailable() const override { return CanRecognize(id); }
    bool IsBuiltIn() const override { return !isUserLanguage; }
    bool IsNatural() const override { return true; }
    bool IsCommon() const override;

    bool IsUserDictionary() const override { return isUserLanguage; }
    uint16_t GetLanguageId() const override { return id; }

private:
    const VObj::CUnicodeString name;
    const uint16_t id;
    const bool isUserLanguage;
};

class CGroupLanguage final : public IStdGroupLanguage {
public:
    using Names = VObj::CArray<VObj::CUnicodeString>;

    CGroupLanguage(VObj::CUnicodeStringView languageName, Names names, bool isOfUser)
        : name(languageName), memberNames(std::move(names)), isUserLanguage(isOfUser) {}

    VObj::CUnicodeString GetName() const override { return name; }
    int32_t GetKind() const override { return 0; }
    bool IsAvailable() const override;
    bool IsBuiltIn() const override { return !isUserLanguage; }
    Names GetMemberNames() const override { return memberNames; }

    /// The simple languages that the group stands for in the end.
    void SetLanguageIds(VObj::CArray<uint16_t> ids) { languageIds = std::move(ids); }

private:
    const VObj::CUnicodeString name;
    const Names memberNames;
    const bool isUserLanguage;
    VObj::CArray<uint16_t> languageIds;
};

/// The languages that the engine itself knows.
VObj::CArray<VObj::CPtr<IStdLanguage>> MakeBuiltInLanguages();

}  // namespace Kavari
