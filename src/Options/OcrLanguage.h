#pragma once

#include <Kavari/IOcrLanguage.h>
#include <Kavari/ITextLanguage.h>
#include <Kavari/NamedArchive.h>

/// The languages that options hold. Both classes store:
///
///     version 1, a byte that is 1 for names and 0 for a text language
///     the names, or the text language's own record
///     since 1  the names of the user dictionaries
namespace Kavari {

/// What the two kinds have in common.
template <class Interface>
class TOcrLanguage : public Interface, public ISerializable {
public:
    using Names = IOcrLanguage::Names;

    const Names& GetDictionaries() const override { return dictionaries; }
    Names& GetDictionariesRef() override { return dictionaries; }
    /// A stored language is always written.
    bool IsDefault() const override { return false; }

protected:
    Names dictionaries;
};

/// "Kavari.LanguageDatabaseOcrLanguage"
class CLanguageDatabaseOcrLanguage final : public TOcrLanguage<ILanguageDatabaseOcrLanguage> {
public:
    /// Names in the order in which the recogniser takes them; a loaded language keeps that of its record.
    explicit CLanguageDatabaseOcrLanguage(Names languageNames = {});

    Names GetLanguageNames() const override { return names; }
    int32_t GetLanguageCount() const override { return static_cast<int32_t>(names.size()); }
    VObj::CPtr<IOcrLanguage> Clone() const override { return VObj::Make<CLanguageDatabaseOcrLanguage>(*this); }
    bool IsEqual(const IOcrLanguage& other) const override;
    bool IsLanguageDatabaseLanguage() const override { return true; }
    const ILanguageDatabaseOcrLanguage& AsLanguageDatabaseLanguage() const override { return *this; }
    const ITextLanguageOcrLanguage& AsTextLanguageLanguage() const override { VObj::GenerateInternalError(); }
    bool AreLanguagesKnown(const ILanguageDatabase& database) const override;

    void Serialize(VObj::CArchive& archive) override;
    void Serialize(CArchiveNode& node) override;

private:
    Names names;
};

/// "Kavari.TextLanguageOcrLanguage". Clones share the text language, which nobody changes.
class CTextLanguageOcrLanguage final : public TOcrLanguage<ITextLanguageOcrLanguage> {
public:
    /// Without languages.
    CTextLanguageOcrLanguage();
    explicit CTextLanguageOcrLanguage(VObj::CPtr<ITextLanguage> heldLanguage);

    Names GetLanguageNames() const override;
    int32_t GetLanguageCount() const override;
    VObj::CPtr<IOcrLanguage> Clone() const override { return VObj::Make<CTextLanguageOcrLanguage>(*this); }
    bool IsEqual(const IOcrLanguage& other) const override;
    bool IsLanguageDatabaseLanguage() const override { return false; }
    const ILanguageDatabaseOcrLanguage& AsLanguageDatabaseLanguage() const override { VObj::GenerateInternalError(); }
    const ITextLanguageOcrLanguage& AsTextLanguageLanguage() const override { return *this; }
    const ITextLanguage& GetTextLanguage() const override { return *textLanguage; }

    void Serialize(VObj::CArchive& archive) override;
    void Serialize(CArchiveNode& node) override;

private:
    VObj::CPtr<ITextLanguage> textLanguage;
};

}  // namespace Kavari
