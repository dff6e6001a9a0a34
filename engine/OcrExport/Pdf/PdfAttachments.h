#pragma once

#include "OcrExport/Pdf/PdfObjects.h"

#include <Export/PdfParams.h>
#include <PdfService/IPdfDocument.h>

namespace OcrExport {

/// Files that lie in a PDF file.
class CPdfAttachments {
public:
    explicit CPdfAttachments(CPdfObjects& fileObjects) : objects(fileObjects) {}

    /// Answers the file's object. Names lose their folders, and a second one of the same name gets a number.
    int32_t Add(const Export::CPdfAttachment& attachment, VObj::CBaseFile& content, std::string_view date);
    /// One of a source; it belongs to the document, or only to a mark on a page.
    int32_t Add(const PdfService::IPdfEmbeddedFile& file, bool belongsToDocument);
    /// The entries of the catalogue.
    std::string Finish(bool hasRelationships) const;

    std::size_t GetCount() const { return added.size(); }
    void ReturnTo(std::size_t count) { added.resize(count); }

private:
    struct CAdded {
        VObj::CUnicodeString name;
        int32_t id = 0;
    };
    CPdfObjects& objects;
    VObj::CArray<CAdded> added;

    int32_t Write(VObj::CUnicodeStringView name, VObj::CUnicodeStringView description,
                  Export::EPdfRelationship relationship, VObj::CBaseFile& content, std::string_view date);
    VObj::CUnicodeString MakeUnique(VObj::CUnicodeStringView path) const;
};

}  // namespace OcrExport
