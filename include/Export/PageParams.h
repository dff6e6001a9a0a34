#pragma once

#include <Export/Fields.h>
#include <Kavari/ExportEnums.h>

/// What several formats are told alike.
namespace Export {

/// Lengths are twentieths of a point.
struct CPaper {
    Kavari::TPaperSizeExportMode mode = Kavari::TPaperSizeExportMode::ImageSize;
    /// For `UserDefined`.
    VObj::CSize size = {};
    /// No page is smaller; 0 by 0 sets no limit.
    VObj::CSize minSize = {};
    Kavari::TExportPageOrientation orientation = Kavari::TExportPageOrientation::Auto;

    void Serialize(auto& archive) {
        Fields(archive)(u"mode", mode)(u"size", size)(u"minSize", minSize)(u"orientation", orientation);
    }
    friend bool operator==(const CPaper&, const CPaper&) = default;
};

/// What a file says of its document. An empty text isn't written.
struct CDocumentInformation {
    VObj::CUnicodeString title;
    VObj::CUnicodeString author;
    VObj::CUnicodeString subject;
    VObj::CUnicodeString keywords;
    VObj::CUnicodeString creator;
    VObj::CUnicodeString producer;
    // As PDF files write them. An empty one stands for the time of the export, none for no date at all.
    VObj::COptional<VObj::CUnicodeString> creationDate = VObj::CUnicodeString();
    VObj::COptional<VObj::CUnicodeString> modificationDate = VObj::CUnicodeString();
    Kavari::TPdfExportTimeZone timeZone = Kavari::TPdfExportTimeZone::UTC;
    /// Further entries by their names in PDF files.
    VObj::CMap<VObj::CUnicodeString, VObj::CUnicodeString> others;

    void Serialize(auto& archive) {
        Fields(archive)(u"title", title)(u"author", author)(u"subject", subject)(u"keywords", keywords)(
            u"creator", creator)(u"producer", producer)(u"creationDate", creationDate)(
            u"modificationDate", modificationDate)(u"timeZone", timeZone)(u"others", others);
    }
    friend bool operator==(const CDocumentInformation&, const CDocumentInformation&) = default;
};

}  // namespace Export
