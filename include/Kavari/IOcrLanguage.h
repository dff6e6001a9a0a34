#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace Kavari {

class CArchiveNode;
class ILanguageDatabase;
class ILanguageDatabaseOcrLanguage;
class ITextLanguage;
class ITextLanguageOcrLanguage;

/// The language that a text is recognised in: names from the language database, which are recognised
/// together, or one text language that holds all by itself. Options copy what they are given, and
/// what they give out does not change.
class IOcrLanguage : public virtual VObj::IObject {
public:
    using Names = VObj::CArray<VObj::CUnicodeString>;

    virtual Names GetLanguageNames() const = 0;
    virtual int32_t GetLanguageCount() const = 0;

    /// The document's user dictionaries that are used with the language. One that the document lacks is a warning.
    virtual const Names& GetDictionaries() const = 0;
    virtual Names& GetDictionariesRef() = 0;
    void ClearDictionaries() { GetDictionariesRef().clear(); }

    virtual VObj::CPtr<IOcrLanguage> Clone() const = 0;
    /// Languages of different kinds are never equal. Names and dictionaries are compared in their order.
    virtual bool IsEqual(const IOcrLanguage& other) const = 0;

    virtual bool IsLanguageDatabaseLanguage() const = 0;
    // Asking for the other kind is an internal error.
    virtual const ILanguageDatabaseOcrLanguage& AsLanguageDatabaseLanguage() const = 0;
    virtual const ITextLanguageOcrLanguage& AsTextLanguageLanguage() const = 0;
};

class ILanguageDatabaseOcrLanguage : public IOcrLanguage {
public:
    virtual bool AreLanguagesKnown(const ILanguageDatabase& database) const = 0;
};

class ITextLanguageOcrLanguage : public IOcrLanguage {
public:
    virtual const ITextLanguage& GetTextLanguage() const = 0;
};

/// "Kavari.OcrLanguageCreator"
class IOcrLanguageCreator : public virtual VObj::IObject {
public:
    /// The names are put in the order in which the recogniser takes them.
    virtual VObj::CPtr<IOcrLanguage> CreateFromNames(IOcrLanguage::Names names) = 0;
    /// The language holds the very object, which the caller leaves alone from then on.
    virtual VObj::CPtr<IOcrLanguage> CreateFromTextLanguage(VObj::CPtr<ITextLanguage> textLanguage) = 0;

    // Write the language, which must be there, or replace it by the stored one of either kind.
    virtual void SerializeNamed(CArchiveNode& node, VObj::CPtr<const IOcrLanguage>& language) = 0;
    virtual void SerializeBinary(VObj::CArchive& archive, VObj::CPtr<const IOcrLanguage>& language) = 0;
};

}  // namespace Kavari
