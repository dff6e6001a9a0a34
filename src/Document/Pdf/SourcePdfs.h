#pragma once

#include "Document/Pdf/PdfAttachments.h"
#include "Document/Pdf/PdfDocumentHolder.h"
#include "Document/Pdf/PdfFontNames.h"

namespace Kavari {

/// What a document knows of the PDF files that its pages come from. It is changed under the document's lock.
struct CSourcePdfs {
    explicit CSourcePdfs(CBatch& document) : attachments(VObj::Make<CPdfAttachments>(document)) {}

    /// Keeps such a file open for whoever works on its pages. `CPdfDocumentCloseGuard` ends that.
    const VObj::CPtr<CPdfDocumentHolder> openFile = VObj::Make<CPdfDocumentHolder>();
    CPdfFontNamesHolder fontNames;
    const VObj::CPtr<CPdfAttachments> attachments;

    /// The pages are deleted, or no longer refer to their PDF files.
    void RemovePages(const std::set<CPageId>& pages) {
        fontNames.RemovePages(pages);
        attachments->OnPagesRemoved(pages);
    }
    /// Pages have got other ids.
    void ChangeIds(const std::map<CPageId, CPageId>& newIds) {
        fontNames.ChangeIds(newIds);
        attachments->ChangeIds(newIds);
    }
    /// The other document has the same pages.
    void CopyFrom(const CSourcePdfs& other) {
        fontNames = other.fontNames;
        attachments->CopyFrom(*other.attachments);
    }
};

}  // namespace Kavari
