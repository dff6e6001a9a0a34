#pragma once

#include <Kavari/FileFormats.h>
#include <Kavari/IDocumentPages.h>

#include <VObj/Files/MemoryFile.h>

namespace Kavari {

/// Hosts know the numbers.
///
///     Page       attached to one page of a PDF file, where a mark stands for it
///     Document   attached to a whole PDF file, or added by the user
///     Portfolio  attached to a PDF file that is only a wrapper around its attachments
VOBJ_ENUM(TPdfAttachmentKind, 3, Page, Document, Portfolio);

/// A file that belongs to a document's pages.
class IPdfAttachment : public virtual VObj::IObject {
public:
    virtual VObj::CUnicodeString GetDescription() const = 0;
    /// With its extension; never with a folder.
    virtual VObj::CUnicodeString GetName() const = 0;
    virtual TPdfAttachmentKind GetKind() const = 0;
    /// The user's file, or the PDF file that it lies in.
    virtual VObj::CUnicodeString GetFilePath() const = 0;
    /// What the file itself is. The first call looks into it.
    virtual TAttachmentFormat GetFileFormat() const = 0;

    // A file that is gone by now raises.

    virtual void SaveToFile(VObj::CUnicodeStringView path) const = 0;
    virtual void SaveToMemoryFile(VObj::CMemoryFile& file) const = 0;
};

using CPdfAttachmentsList = VObj::CArray<VObj::CPtr<const IPdfAttachment>>;

/// The files that were found in the PDF files of a document's pages, and then those that the user has added. An
/// attachment can be used for longer than it is in the list.
class IPdfAttachments : public IArray<const IPdfAttachment> {
public:
    /// The document remembers the path, not the file. Without a name it takes the file's own. A missing file raises.
    virtual void AddUserAttachment(VObj::CUnicodeStringView path, VObj::CUnicodeStringView name,
                                   VObj::CUnicodeStringView description) = 0;
    /// Also forgets which PDF files were looked into.
    virtual void RemoveAll() = 0;
    /// One that comes from a PDF file is found again when the document is opened next.
    virtual void RemoveAt(int32_t index) = 0;

    virtual CPdfAttachmentsList GetUserAttachments() const = 0;
    /// Those of the PDF file as a whole that the page comes from.
    virtual CPdfAttachmentsList GetSourceAttachments(const IDocumentPage& page) const = 0;
    virtual CPdfAttachmentsList GetPageAttachments(const IDocumentPage& page) const = 0;
};

}  // namespace Kavari
