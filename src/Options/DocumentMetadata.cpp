/// The binary forms, each beginning with the version 0. The named forms have the same fields in the same order.
///
///     metadata     author's text, authors (an object), title, subject, keywords, producer, creator, creation date,
///                  modification date; the dictionary: its count as int32, for each entry its name (8-bit) and text
///     authors      their count as int32, each an object
///     author       first name, middle name, last name, nickname

#include "Options/DocumentMetadata.h"

#include "Foundation/Tools/Changes.h"
#include "Library/DefaultOptions.h"

#include <Export/IPdfDateTimeHelper.h>

#include <VObj/Archive/StoredObjects.h>

#include <algorithm>

namespace Kavari {

namespace {

/// The texts, with their names in the information dictionary of PDF files.
struct CMetadataText {
    const char* pdfName;
    const VObj::CUnicodeString& (IDocumentMetadata::*get)() const;
    void (IDocumentMetadata::*set)(const VObj::CUnicodeString&);
};
using I = IDocumentMetadata;
constexpr CMetadataText Texts[] = {
    {"Author", &I::GetAuthor, &I::SetAuthor},
    {"Keywords", &I::GetKeywords, &I::SetKeywords},
    {"Subject", &I::GetSubject, &I::SetSubject},
    {"Title", &I::GetTitle, &I::SetTitle},
    {"Producer", &I::GetProducer, &I::SetProducer},
    {"Creator", &I::GetCreator, &I::SetCreator},
    {"CreationDate", &I::GetCreationDate, &I::SetCreationDate},
    {"ModDate", &I::GetModificationDate, &I::SetModificationDate},
};

}  // namespace

void CDocumentMetadataAuthorNames::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(firstName, middleName, lastName, nickName);
}

void CDocumentMetadataAuthorNames::Serialize(CArchiveNode& node) {
    node.SerializeVersion(0);
    node.SerializeValue(u"firstName", firstName);
    node.SerializeValue(u"middleName", middleName);
    node.SerializeValue(u"lastName", lastName);
    node.SerializeValue(u"nickName", nickName);
}

bool CDocumentMetadataAuthor::HasDisplayName() const {
    return !values.nickName.empty() || (!values.firstName.empty() && !values.lastName.empty());
}

bool CDocumentMetadataAuthor::IsEqual(const IDocumentMetadataAuthor& other) const {
    return values == CDocumentMetadataAuthorNames{other.GetFirstName(), other.GetMiddleName(), other.GetLastName(),
                                                  other.GetNickName()};
}

IDocumentMetadataAuthor* CDocumentMetadataAuthorCollection::GetAt(int32_t index) const {
    VObj::Verify(index >= 0 && index < GetCount());
    return authors[static_cast<std::size_t>(index)].Get();
}

void CDocumentMetadataAuthorCollection::RemoveAt(int32_t index) {
    VObj::Verify(index >= 0 && index < GetCount());
    authors.erase(authors.begin() + index);
}

IDocumentMetadataAuthor* CDocumentMetadataAuthorCollection::AddNew() {
    return authors.emplace_back(VObj::Make<CDocumentMetadataAuthor>()).Get();
}

void CDocumentMetadataAuthorCollection::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    auto stored = authors;
    archive.Serialize(stored);
    archive.Check(std::ranges::find(stored, nullptr) == stored.end());
    if (!archive.IsStoring()) {
        authors = std::move(stored);
    }
}

void CDocumentMetadataAuthorCollection::Serialize(CArchiveNode& node) {
    node.SerializeVersion(0);
    VObj::CArray<CDocumentMetadataAuthorNames> names;
    std::ranges::transform(authors, std::back_inserter(names), [](const auto& author) { return author->GetNames(); });
    node.SerializeValue(u"authors", names);
    if (!node.IsStoring()) {
        authors.clear();
        for (CDocumentMetadataAuthorNames& author : names) {
            authors.push_back(VObj::Make<CDocumentMetadataAuthor>(std::move(author)));
        }
    }
}

void CDocumentMetadata::SetAuthorText(VObj::CUnicodeStringView text) {
    authors->RemoveAll();
    const VObj::CUnicodeStringView name = VObj::Trim(text);
    if (!name.empty()) {
        const std::size_t end = std::min(name.find_first_of(VObj::WhiteSpace), name.size());
        IDocumentMetadataAuthor& author = *authors->AddNew();
        author.SetFirstName(VObj::CUnicodeString(name.substr(0, end)));
        author.SetLastName(VObj::CUnicodeString(VObj::Trim(name.substr(end))));
    }
}

void CDocumentMetadata::ResetToDefaults() {
    VObj::CopyObject(*DefaultDocumentOptions().GetDocumentMetadata(), *this);
}

bool CDocumentMetadata::IsDefault() const {
    return VObj::IsEqualBySerialization(*DefaultDocumentOptions().GetDocumentMetadata(), *this);
}

void CDocumentMetadata::Reset() {
    values = {};
    authors->RemoveAll();
}

void CDocumentMetadata::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    VObj::CPtr<CDocumentMetadataAuthorCollection> storedAuthors = authors;
    archive.Serialize(values.author, storedAuthors);
    archive.Check(storedAuthors != nullptr);
    *authors = *storedAuthors;  // whoever has the collection keeps it
    archive.Serialize(values.title, values.subject, values.keywords, values.producer, values.creator,
                      values.creationDate, values.modificationDate, values.dictionary);
}

void CDocumentMetadata::Serialize(CArchiveNode& node) {
    node.SerializeVersion(0);
    node.SerializeValue(u"author", values.author);
    node.SerializeObject(u"authors", *authors);
    node.SerializeValue(u"title", values.title);
    node.SerializeValue(u"subject", values.subject);
    node.SerializeValue(u"keywords", values.keywords);
    node.SerializeValue(u"producer", values.producer);
    node.SerializeValue(u"creator", values.creator);
    node.SerializeValue(u"creationDate", values.creationDate);
    node.SerializeValue(u"modificationDate", values.modificationDate);
    // PDF files may hold names that are no UTF-8, and some of those become the same text.
    VObj::CMap<VObj::CUnicodeString, VObj::CUnicodeString> texts;
    for (const auto& [name, text] : values.dictionary) {
        texts.emplace(VObj::FromUtf8(name), text);
    }
    if (node.SerializeValue(u"dictionary", texts) && !node.IsStoring()) {
        values.dictionary.clear();
        for (const auto& [name, text] : texts) {
            values.dictionary.emplace(VObj::ToUtf8(name), text);
        }
    }
}

void CDocumentMetadata::CopyChanges(const IDocumentMetadata& before, const IDocumentMetadata& source) {
    for (const CMetadataText& text : Texts) {
        if (const VObj::CUnicodeString& changed = (source.*text.get)(); changed != (before.*text.get)()) {
            (this->*text.set)(changed);
        }
    }
    if (!VObj::IsEqualBySerialization(*before.GetAuthors(), *source.GetAuthors())) {
        VObj::CopyObject(*source.GetAuthors(), *authors);
    }
    RepeatChanges(values.dictionary, before.GetDictionary(), source.GetDictionary());
}

VObj::CUnicodeString GetDisplayName(const IDocumentMetadataAuthor& author) {
    VObj::CUnicodeString name = author.GetFirstName();
    for (const VObj::CUnicodeString& next : {author.GetMiddleName(), author.GetLastName()}) {
        name += next.empty() ? next : u" " + next;
    }
    const VObj::CUnicodeString& nickName = author.GetNickName();
    return name.empty() ? nickName : nickName.empty() ? name : name + u" ( " + nickName + u" )";
}

VObj::CUnicodeString CDocumentMetadata::GetAuthorText(const IDocumentMetadata& metadata) {
    const IDocumentMetadataAuthorCollection& authors = *metadata.GetAuthors();
    VObj::CUnicodeString text;
    for (int32_t i = 0; i < authors.GetCount(); ++i) {
        const VObj::CUnicodeString name(VObj::Trim(GetDisplayName(*authors.GetAt(i))));
        text += (text.empty() || name.empty() ? u"" : u"; ") + name;
    }
    return text.empty() ? metadata.GetAuthor() : text;
}

void CDocumentMetadata::FillFromPdfInfo(IDocumentMetadata& metadata, const Dictionary& pdfInfo) {
    for (const CMetadataText& text : Texts) {
        const auto found = pdfInfo.find(text.pdfName);
        if (found != pdfInfo.end() && (metadata.*text.get)().empty()) {
            (metadata.*text.set)(found->second);
        }
    }
    if (metadata.GetDictionary().empty()) {
        metadata.GetDictionary() = pdfInfo;
    }
}

TMetadataDateCheck CDocumentMetadataDateChecker::Check(VObj::CUnicodeStringView date, TDocumentMetadataWriteDate mode) {
    using enum TMetadataDateCheck;
    switch (mode) {
        case TDocumentMetadataWriteDate::DontWrite:
        case TDocumentMetadataWriteDate::Current:
            return Acceptable;
        case TDocumentMetadataWriteDate::DocumentMetadata:
        case TDocumentMetadataWriteDate::DocumentMetadataOrCurrent:
            if (date.empty()) {
                return mode == TDocumentMetadataWriteDate::DocumentMetadata ? Missing : Acceptable;
            }
            return VObj::CreateObject<Export::IPdfDateTimeHelper>(u"Export.PdfDateTimeHelper")->IsDate(date)
                       ? Acceptable
                       : Invalid;
    }
    VObj::GenerateInternalError();
}

}  // namespace Kavari
