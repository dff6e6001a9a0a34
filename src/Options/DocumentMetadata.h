#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/IDocumentMetadata.h>

namespace Kavari {

struct CDocumentMetadataAuthorNames {
    VObj::CUnicodeString firstName;
    VObj::CUnicodeString middleName;
    VObj::CUnicodeString lastName;
    VObj::CUnicodeString nickName;

    void Serialize(VObj::CArchive& archive);
    void Serialize(CArchiveNode& node);
    friend bool operator==(const CDocumentMetadataAuthorNames&, const CDocumentMetadataAuthorNames&) = default;
};

/// The texts of an object whose changes are not announced, for KAVARI_OPTION_FIELD.
template <class Values>
class TPlainOptions {
protected:
    using CValues = Values;

    CValues values;

    static void Assign(VObj::CUnicodeString& field, const VObj::CUnicodeString& text) { field = text; }
};

class CDocumentMetadataAuthor final : public IDocumentMetadataAuthor,
                                      public ISerializable,
                                      private TPlainOptions<CDocumentMetadataAuthorNames> {
public:
    CDocumentMetadataAuthor() = default;
    explicit CDocumentMetadataAuthor(CDocumentMetadataAuthorNames names) { values = std::move(names); }

    KAVARI_OPTION_FIELD(FirstName, firstName)
    KAVARI_OPTION_FIELD(MiddleName, middleName)
    KAVARI_OPTION_FIELD(LastName, lastName)
    KAVARI_OPTION_FIELD(NickName, nickName)

    bool HasDisplayName() const override;
    bool IsEmpty() const override { return values == CDocumentMetadataAuthorNames(); }
    bool IsEqual(const IDocumentMetadataAuthor& other) const override;
    const CDocumentMetadataAuthorNames& GetNames() const noexcept { return values; }

    void Serialize(VObj::CArchive& archive) override { values.Serialize(archive); }
    void Serialize(CArchiveNode& node) override { values.Serialize(node); }
    bool IsDefault() const override { return false; }
};

class CDocumentMetadataAuthorCollection final : public IDocumentMetadataAuthorCollection, public ISerializable {
public:
    int32_t GetCount() const override { return static_cast<int32_t>(authors.size()); }
    IDocumentMetadataAuthor* GetAt(int32_t index) const override;
    void RemoveAt(int32_t index) override;
    void RemoveAll() override { authors.clear(); }
    IDocumentMetadataAuthor* AddNew() override;

    void Serialize(VObj::CArchive& archive) override;
    void Serialize(CArchiveNode& node) override;
    bool IsDefault() const override { return authors.empty(); }

private:
    VObj::CArray<VObj::CPtr<CDocumentMetadataAuthor>> authors;
};

struct CDocumentMetadataValues {
    VObj::CUnicodeString author;
    VObj::CUnicodeString title;
    VObj::CUnicodeString subject;
    VObj::CUnicodeString keywords;
    VObj::CUnicodeString producer;
    VObj::CUnicodeString creator;
    VObj::CUnicodeString creationDate;
    VObj::CUnicodeString modificationDate;
    IDocumentMetadata::Dictionary dictionary;
};

class CDocumentMetadata final : public IDocumentMetadata,
                                public ISerializable,
                                public IInternalOptionsReset,
                                private TPlainOptions<CDocumentMetadataValues> {
public:
    KAVARI_OPTION_FIELD(Title, title)
    KAVARI_OPTION_FIELD(Author, author)
    IDocumentMetadataAuthorCollection* GetAuthors() const override { return authors.Get(); }
    void SetAuthorText(VObj::CUnicodeStringView text) override;
    KAVARI_OPTION_FIELD(Subject, subject)
    KAVARI_OPTION_FIELD(Keywords, keywords)
    KAVARI_OPTION_FIELD(Producer, producer)
    KAVARI_OPTION_FIELD(Creator, creator)
    KAVARI_OPTION_FIELD(CreationDate, creationDate)
    KAVARI_OPTION_FIELD(ModificationDate, modificationDate)
    const Dictionary& GetDictionary() const override { return values.dictionary; }
    Dictionary& GetDictionary() override { return values.dictionary; }

    void ResetToDefaults() override;
    bool IsEmpty() const override { return IsDefault(); }
    bool IsDefault() const override;
    void Reset() override;

    void Serialize(VObj::CArchive& archive) override;
    void Serialize(CArchiveNode& node) override;

    /// Takes over what `source` has changed since it was like `before`: each text and each further entry counts by
    /// itself, the authors together.
    void CopyChanges(const IDocumentMetadata& before, const IDocumentMetadata& source);

    /// The authors as exported files show them, "Ann Lee; Bo". Where the list names none it is the author's text.
    static VObj::CUnicodeString GetAuthorText(const IDocumentMetadata& metadata);
    /// Takes what the metadata does not say yet from the information dictionary of a PDF file.
    static void FillFromPdfInfo(IDocumentMetadata& metadata, const Dictionary& pdfInfo);

private:
    const VObj::CPtr<CDocumentMetadataAuthorCollection> authors = VObj::Make<CDocumentMetadataAuthorCollection>();
};

/// "Ann Mary Lee ( Bo )"; what is missing is left out, but not the blanks before the middle and the last name.
VObj::CUnicodeString GetDisplayName(const IDocumentMetadataAuthor& author);

class CDocumentMetadataDateChecker final : public IDocumentMetadataDateChecker {
public:
    TMetadataDateCheck Check(VObj::CUnicodeStringView date, TDocumentMetadataWriteDate mode) override;
};

}  // namespace Kavari
