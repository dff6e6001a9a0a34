#pragma once

#include "Document/Pdf/PdfDocumentHolder.h"

#include <Kavari/IPdfAttachments.h>

#include <mutex>

namespace Kavari {

/// A file that the user has added ("Kavari.PdfAttachmentAddedByUser").
class CPdfAttachmentAddedByUser final : public IPdfAttachment {
public:
    CPdfAttachmentAddedByUser() = default;
    /// As `IPdfAttachments::AddUserAttachment`.
    CPdfAttachmentAddedByUser(VObj::CUnicodeStringView filePath, VObj::CUnicodeStringView fileName,
                              VObj::CUnicodeStringView fileDescription);

    VObj::CUnicodeString GetDescription() const override { return description; }
    VObj::CUnicodeString GetName() const override { return name; }
    TPdfAttachmentKind GetKind() const override { return TPdfAttachmentKind::Document; }
    VObj::CUnicodeString GetFilePath() const override { return path; }
    TAttachmentFormat GetFileFormat() const override { return TAttachmentFormat::Other; }
    void SaveToFile(VObj::CUnicodeStringView target) const override;
    void SaveToMemoryFile(VObj::CMemoryFile& file) const override;

    /// Version 0, the three texts.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(path, name, description);
    }
    bool IsEqual(const CPdfAttachmentAddedByUser& other) const {
        return path == other.path && name == other.name && description == other.description;
    }

private:
    VObj::CUnicodeString path;
    VObj::CUnicodeString name;
    VObj::CUnicodeString description;
};

/// Where an attachment lies in a PDF file.
struct CPdfAttachmentPlace {
    VObj::CUnicodeString path;
    VObj::CUnicodeString password;
    /// -1 for one of the whole file.
    int32_t page = -1;
    std::size_t index = 0;
};

/// A file in a PDF file. It knows where it lies and opens the PDF file when its bytes are wanted: thousands of them
/// keep no file open.
class CPdfAttachmentExtracted final : public IPdfAttachment {
public:
    CPdfAttachmentExtracted(CPdfAttachmentPlace filePlace, TPdfAttachmentKind fileKind,
                            const PdfService::IPdfEmbeddedFile& file);

    VObj::CUnicodeString GetDescription() const override { return description; }
    VObj::CUnicodeString GetName() const override { return name; }
    TPdfAttachmentKind GetKind() const override { return kind; }
    VObj::CUnicodeString GetFilePath() const override { return place.path; }
    TAttachmentFormat GetFileFormat() const override;
    void SaveToFile(VObj::CUnicodeStringView target) const override;
    void SaveToMemoryFile(VObj::CMemoryFile& file) const override;

private:
    const CPdfAttachmentPlace place;
    const TPdfAttachmentKind kind;
    const VObj::CUnicodeString name;
    const VObj::CUnicodeString description;
    mutable std::once_flag isFormatKnown;
    mutable TAttachmentFormat format{};

    void Write(VObj::CBaseFile& target) const;
    TAttachmentFormat DetectFormat() const;
};

/// The attachments of an open PDF file as a whole, or those of one of its pages.
CPdfAttachmentsList ExtractPdfAttachments(PdfService::IPdfDocument& document, const CPdfAttachmentPlace& place);

}  // namespace Kavari
