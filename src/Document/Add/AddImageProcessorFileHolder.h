#pragma once

#include "Document/Add/AddImagesHost.h"

namespace Kavari {

/// What a file turns out to be.
enum class TAddedFileKind : int32_t {
    Image = 0,
    Pdf = 1,
    /// All its pages make up one picture.
    SinglePageTiff = 2,
    /// A folder with a picture of this engine.
    ImageDocumentFolder = 3,
    /// A drawing, of which a PDF file was made.
    ConvertedSvg = 4,
};

/// A file on its way into a document: what it is, and which of its pages are wanted. It is open only while that is
/// found out, so that thousands may wait for their turn.
class CAddImageProcessorFileHolder {
public:
    /// A temporary file is the document's to take.
    CAddImageProcessorFileHolder(VObj::CUnicodeStringView filePath, bool isTemporaryFile)
        : path(filePath), isTemporary(isTemporaryFile) {}
    CAddImageProcessorFileHolder(const CAddImageProcessorFileHolder&) = delete;
    CAddImageProcessorFileHolder& operator=(const CAddImageProcessorFileHolder&) = delete;
    ~CAddImageProcessorFileHolder();

    /// Raises for what can't become pages. When the user won't give a password and cancels, that is the user's break.
    void Open(CAddImagesHost& host);
    /// Has the host choose among the pages, and gives them their ids. What it throws is no fault of the file.
    void AskForPages(CAddImagesHost& host);

    const VObj::CUnicodeString& GetPath() const noexcept { return path; }
    bool IsTemporary() const noexcept { return isTemporary; }
    /// The file to read: the PDF file that stands for a drawing, or the file itself.
    const VObj::CUnicodeString& GetOpenedPath() const noexcept { return convertedPath.empty() ? path : convertedPath; }
    TAddedFileKind GetKind() const noexcept { return kind; }
    bool IsPdfSource() const noexcept { return kind == TAddedFileKind::Pdf || kind == TAddedFileKind::ConvertedSvg; }
    Image::EFileFormat GetImageFormat() const noexcept { return format; }
    /// Empty when none was needed.
    const VObj::CUnicodeString& GetPassword() const noexcept { return password; }
    /// Their indexes in the file, ascending.
    const VObj::CArray<int32_t>& GetPages() const noexcept { return pages; }
    const VObj::CGuid& GetSourceGroupId() const noexcept { return sourceGroupId; }
    /// What a PDF file is known by in its pages.
    const VObj::CGuid& GetDocumentId() const noexcept { return documentId; }

private:
    const VObj::CUnicodeString path;
    const bool isTemporary;
    /// Empty unless the file is a drawing.
    VObj::CUnicodeString convertedPath;
    TAddedFileKind kind = TAddedFileKind::Image;
    Image::EFileFormat format = Image::EFileFormat::Unknown;
    VObj::CUnicodeString password;
    VObj::CArray<int32_t> pages;
    VObj::CGuid sourceGroupId;
    VObj::CGuid documentId;

    int32_t OpenImageFile(CAddImagesHost& host);
};

}  // namespace Kavari
