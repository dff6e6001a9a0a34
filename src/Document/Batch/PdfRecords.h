#pragma once

#include <Kavari/PageIds.h>

/// What a document keeps of the PDF files that its pages come from.
namespace Kavari {

/// The names of the files' fonts, each with the ids of the pages that use it.
using CPdfFontNames = VObj::CMap<VObj::CUnicodeString, VObj::CArray<CPageId>>;

/// A file that the user has attached to the document ("Kavari.PdfAttachmentAddedByUser").
class CPdfAttachmentAddedByUser final : public virtual VObj::IObject {
public:
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(path, name, description);
    }

private:
    VObj::CUnicodeString path;
    VObj::CUnicodeString name;
    VObj::CUnicodeString description;
};

/// The user's attachments, and which pages and source files were searched for others. Those are found anew each time
/// the document is opened.
struct CPdfAttachmentsRecord {
    VObj::CArray<VObj::CPtr<CPdfAttachmentAddedByUser>> addedByUser;
    VObj::CArray<CPageId> examinedPages;
    VObj::CArray<VObj::CGuid> examinedSources;

    void Serialize(VObj::CArchive& archive);
};

}  // namespace Kavari
