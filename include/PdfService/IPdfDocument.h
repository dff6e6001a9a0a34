#pragma once

#include <AuxInfo/IDocumentAuxData.h>

#include <VObj/Files/MemoryFile.h>

/// PDF files, to be read.
namespace PdfService {

/// A file that lies in a PDF file.
class IPdfEmbeddedFile : public virtual VObj::IObject {
public:
    virtual const VObj::CUnicodeString& GetName() const = 0;
    virtual const VObj::CUnicodeString& GetDescription() const = 0;
    /// Its bytes, from their start. Unpacked at each call. Raises ERR_IMAGE_NOT_READABLE when they are damaged or
    /// beyond reason.
    virtual std::unique_ptr<VObj::CBaseFile> GetData() const = 0;
};

/// A page of an open document.
class IPdfPage : public virtual VObj::IObject {
public:
    virtual int32_t GetIndex() const = 0;
    /// How far the page is turned clockwise to be shown: 0, 90, 180 or 270.
    virtual int32_t GetRotation() const = 0;
    /// Those that a mark on the page stands for.
    virtual VObj::CArray<VObj::CPtr<IPdfEmbeddedFile>> GetAttachedFiles() = 0;
};

struct CPdfInformation {
    VObj::CUnicodeString author;
    VObj::CUnicodeString keywords;
    VObj::CUnicodeString subject;
    VObj::CUnicodeString title;
    VObj::CUnicodeString producer;
    VObj::CUnicodeString creator;
    /// As the file has them, "D:20240131120000Z" for instance.
    VObj::CUnicodeString creationDate;
    VObj::CUnicodeString modificationDate;
    /// Whatever else the file says of itself, by key.
    VObj::CMap<VObj::CUnicodeString, VObj::CUnicodeString> others;
};

/// Both are empty for a file without them.
struct CPdfIdentifiers {
    /// Of the file as it was first written; copies that were changed keep it.
    VObj::CBytes original;
    /// Tells such files apart.
    VObj::CBytes current;
};

enum class EPdfFieldKind : int32_t {
    Unknown = 0,
    PushButton = 1,
    CheckBox = 2,
    RadioButton = 3,
    Text = 4,
    Choice = 5,
    Signature = 6,
};
struct CPdfFormField {
    EPdfFieldKind kind{};
    VObj::CUnicodeString name;
    /// Only of a signature field; whether the signature is valid is another question.
    bool isSigned = false;
};

/// An open PDF file. It, its pages and embedded files are used by one thread at a time, and only as long as the file
/// that it was opened over.
class IPdfDocument : public virtual VObj::IObject {
public:
    virtual const VObj::CUnicodeString& GetPath() const = 0;
    virtual int32_t GetPageCount() const = 0;
    /// An index outside is an internal error.
    virtual VObj::CPtr<IPdfPage> GetPage(int32_t index) = 0;
    /// Lets go of what is kept for a page.
    virtual void ReleasePage(int32_t index) = 0;

    virtual CPdfInformation GetInformation() = 0;
    /// Each once, in the order of their first pages.
    virtual VObj::CArray<VObj::CUnicodeString> GetFontNames() = 0;
    virtual CPdfIdentifiers GetIdentifiers() = 0;
    /// Whether it is protected. No password is needed any more: what is open was opened with the right one.
    virtual bool IsProtected() = 0;
    /// Whether the document is a wrapper around its embedded files.
    virtual bool IsPortfolio() = 0;
    /// Those of the document as a whole, in the order of their names.
    virtual VObj::CArray<VObj::CPtr<IPdfEmbeddedFile>> GetEmbeddedFiles() = 0;
    virtual VObj::CArray<CPdfFormField> GetFormFields() = 0;
    /// New at each call; never null. It doesn't need the document.
    virtual VObj::CPtr<AuxInfo::IDocumentAuxData> GetAuxData() = 0;
};

}  // namespace PdfService
