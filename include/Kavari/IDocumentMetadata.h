#pragma once

#include <Kavari/Array.h>
#include <Kavari/ExportEnums.h>
#include <Kavari/Options.h>

/// What a document says about itself, as exported files show it. One that says nothing takes over what the first PDF
/// file says that is added. Changes are not announced, and any text is taken.
namespace Kavari {

class IDocumentMetadataAuthor : public virtual VObj::IObject {
public:
    KAVARI_OPTION(VObj::CUnicodeString, FirstName);
    KAVARI_OPTION(VObj::CUnicodeString, MiddleName);
    KAVARI_OPTION(VObj::CUnicodeString, LastName);
    KAVARI_OPTION(VObj::CUnicodeString, NickName);

    /// Whether there is a nickname, or a first and a last name.
    virtual bool HasDisplayName() const = 0;
    virtual bool IsEmpty() const = 0;
    virtual bool IsEqual(const IDocumentMetadataAuthor& other) const = 0;
    bool IsDifferent(const IDocumentMetadataAuthor& other) const { return !IsEqual(other); }
};

class IDocumentMetadataAuthorCollection : public IArray<IDocumentMetadataAuthor> {
public:
    virtual void RemoveAt(int32_t index) = 0;
    virtual void RemoveAll() = 0;
    virtual IDocumentMetadataAuthor* AddNew() = 0;
};

class IDocumentMetadata : public virtual VObj::IObject {
public:
    /// Further entries by their names in the information dictionary of PDF files.
    using Dictionary = VObj::CMap<VObj::CString, VObj::CUnicodeString>;

    KAVARI_OPTION(VObj::CUnicodeString, Title);
    /// All authors as one text, which is shown where there is none in the list.
    KAVARI_OPTION(VObj::CUnicodeString, Author);
    virtual IDocumentMetadataAuthorCollection* GetAuthors() const = 0;
    /// Replaces the list by the one author whom the text names, first name first.
    virtual void SetAuthorText(VObj::CUnicodeStringView text) = 0;
    KAVARI_OPTION(VObj::CUnicodeString, Subject);
    KAVARI_OPTION(VObj::CUnicodeString, Keywords);
    KAVARI_OPTION(VObj::CUnicodeString, Producer);
    KAVARI_OPTION(VObj::CUnicodeString, Creator);
    // Dates as PDF files write them.
    KAVARI_OPTION(VObj::CUnicodeString, CreationDate);
    KAVARI_OPTION(VObj::CUnicodeString, ModificationDate);
    virtual const Dictionary& GetDictionary() const = 0;
    virtual Dictionary& GetDictionary() = 0;

    /// Takes everything from the host's default document options.
    virtual void ResetToDefaults() = 0;
    /// Whether there is nothing but what `ResetToDefaults` gives.
    virtual bool IsEmpty() const = 0;
};

enum class TMetadataDateCheck : int32_t { Missing, Invalid, Acceptable };

/// "Kavari.DocumentMetadataDateChecker"
class IDocumentMetadataDateChecker : public virtual VObj::IObject {
public:
    /// Whether the date of the metadata can be written as the mode asks.
    virtual TMetadataDateCheck Check(VObj::CUnicodeStringView date, TDocumentMetadataWriteDate mode) = 0;
};

}  // namespace Kavari
