#pragma once

#include "Document/Records/ImageModifications.h"

#include <Kavari/FileFormats.h>
#include <Kavari/GuidBasedIdentifier.h>
#include <Kavari/IImagePreprocessOperations.h>

namespace Kavari {

struct CBatchPageImageFormat {
    VObj::CSize size;
    /// -1 when it is not known.
    int32_t resolution = -1;
    /// 0 black and white, 1 grey, 2 colours.
    int32_t colorType = 2;

    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CBatchPageImageFormat&, const CBatchPageImageFormat&) = default;
};

/// The page's place in the files that the document's pages were made from.
struct CBatchPageSourceImageRef {
    VObj::CGuid id;
    /// -1 without a file.
    int32_t pageIndex = -1;
    /// Opens a PDF file. It must reach no message or trace.
    VObj::CUnicodeString password;

    bool IsEmpty() const noexcept { return id.IsNull() && pageIndex == -1; }
    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CBatchPageSourceImageRef&, const CBatchPageSourceImageRef&) = default;
};

/// The page's place in what a PDF file says of its text. Either both are there or none.
struct CBatchPageAuxData {
    CGuidBasedIdentifier documentId;
    int32_t pageIndex = -1;

    bool IsEmpty() const noexcept { return documentId.IsNull() || pageIndex == -1; }
    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CBatchPageAuxData&, const CBatchPageAuxData&) = default;
};

/// The file that the page was made from. What is not documented here is kept for who fills it.
struct CBatchPageSourceImageInfo {
    VObj::CSize size;
    VObj::CSize resolution;
    TSourceFileFormat fileFormat = TSourceFileFormat::Unknown;
    bool flagA = false;
    bool flagB = false;
    uint32_t value = 0;

    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CBatchPageSourceImageInfo&, const CBatchPageSourceImageInfo&) = default;
};

/// Where it is stored without the rest.
void SerializeImageContent(VObj::CArchive& archive, VObj::COptional<CImageContent>& content);

/// What is known of a page's picture without loading it. The page's record has it, and each picture that is made for a
/// page brings its own.
struct CPictureFacts {
    VObj::COptional<CBatchPageImageFormat> format;
    /// What was done to the picture.
    CBatchPageImageModifications history;
    CBatchPageAuxData auxData;
    VObj::COptional<CImageContent> content;
    VObj::COptional<CBatchPageSourceImageInfo> sourceInfo;

    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CPictureFacts&, const CPictureFacts&) = default;
};

}  // namespace Kavari
