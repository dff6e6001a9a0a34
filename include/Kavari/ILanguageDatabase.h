#pragma once

#include <Kavari/Array.h>

#include <VObj/Base/Values.h>

/// The languages that the recogniser knows.
namespace Kavari {

class ITextLanguage;

/// A simple language or a group of others.
class IStdLanguage : public virtual VObj::IObject {
public:
    virtual VObj::CUnicodeString GetName() const = 0;
    /// Its place when a language is chosen for the user: 1 comes first, 2 next, 3 only where there is
    /// no other; 0 and those above are never chosen.
    virtual int32_t GetKind() const = 0;
    /// Whether texts in it can be recognised here.
    virtual bool IsAvailable() const = 0;
    /// False for a language that the user made.
    virtual bool IsBuiltIn() const = 0;
};

class IStdSimpleLanguage : public IStdLanguage {
public:
    virtual uint16_t GetLanguageId() const = 0;
    /// Whether people speak it; there are also languages of formulas, codes and the like.
    virtual bool IsNatural() const = 0;
    /// False for a variant that is recognised only where somebody asks for it.
    virtual bool IsCommon() const = 0;
};

class IStdGroupLanguage : public IStdLanguage {
public:
    virtual VObj::CArray<VObj::CUnicodeString> GetMemberNames() const = 0;
};

/// A language as the user defines it.
struct CUserLanguage {
    VObj::CUnicodeString name;
    /// The language whose letters and dictionary it has, unless it has members.
    uint16_t languageId = 0;
    VObj::CArray<VObj::CUnicodeString> memberNames;

    /// The fields in this order.
    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.Serialize(name, languageId, memberNames);
    }
};

class IStdLanguages : public IArray<IStdLanguage> {
public:
    /// -1 when there is none of that very name.
    virtual int32_t Find(VObj::CUnicodeStringView name) const = 0;

    // Changing a built-in language, and a name that is empty or taken, are internal errors.

    /// Answers where the language stands; -1 when it is not among those shown.
    virtual int32_t Add(const CUserLanguage& language) = 0;
    virtual void RemoveAt(int32_t index) = 0;
    virtual void Replace(int32_t index, const CUserLanguage& language) = 0;
};

/// A dictionary that words can be added to.
class IEditableDictionary : public virtual VObj::IObject {
public:
    virtual bool IsUserDictionary() const = 0;
    virtual uint16_t GetLanguageId() const = 0;
};
using IEditableDictionaries = IArray<const IEditableDictionary>;

/// "LanguageDatabase". Its record holds what the user added. The object is also an
/// `IGenericNotifySource` and an `IPropertySet`. That of a document shows only the languages that the
/// engine options allow.
class ILanguageDatabase : public virtual VObj::IObject {
public:
    virtual IStdLanguages* GetStdLanguages() const = 0;
    virtual IEditableDictionaries* GetEditableDictionaries() const = 0;

    /// Takes the languages with their alphabets and dictionaries. Unknown names raise
    /// ERR_KV_LANGUAGE_NOT_SUPPORTED.
    virtual VObj::CPtr<ITextLanguage> CreateTextLanguage(const VObj::CArray<VObj::CUnicodeString>& names,
                                                         bool addLatinCharacters) = 0;
    /// Takes apart the names of languages that stand in one text, as older records hold them.
    virtual VObj::CArray<VObj::CUnicodeString> SplitLanguageNames(VObj::CUnicodeStringView text) const = 0;

    virtual bool HasUserLanguages() const = 0;
    virtual bool AreUserLanguagesProhibited() const = 0;

    /// Where the user's languages and dictionaries are kept; empty at first.
    virtual VObj::CUnicodeString GetFolder() const = 0;
    virtual void SetFolder(VObj::CUnicodeStringView folder) = 0;
    virtual VObj::CArray<VObj::CUnicodeString> GetFileNames() const = 0;
    /// The user's word list of another program, which is used as well.
    virtual void SetWordCustomDictionaryPath(VObj::CUnicodeStringView path) = 0;

    /// Drops what the user added.
    virtual void Reset() = 0;
    /// Takes notice of files that were changed by others.
    virtual void Refresh() = 0;
};

}  // namespace Kavari
