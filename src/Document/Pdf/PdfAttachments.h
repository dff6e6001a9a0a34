#pragma once

#include "Document/Pdf/PdfAttachment.h"

#include <map>
#include <set>

namespace Kavari {

class CBatch;
class CBatchPage;

/// The attachments of a document. Its header keeps those that the user has added, and from which pages and PDF files
/// others are wanted. These are read by `Synchronize`, once for each session.
class CPdfAttachments final : public IPdfAttachments {
public:
    explicit CPdfAttachments(CBatch& owningDocument) : document(owningDocument) {}

    int32_t GetCount() const override;
    const IPdfAttachment* GetAt(int32_t index) const override;
    void AddUserAttachment(VObj::CUnicodeStringView path, VObj::CUnicodeStringView name,
                           VObj::CUnicodeStringView description) override;
    void RemoveAll() override;
    void RemoveAt(int32_t index) override;
    CPdfAttachmentsList GetUserAttachments() const override;
    CPdfAttachmentsList GetSourceAttachments(const IDocumentPage& page) const override;
    CPdfAttachmentsList GetPageAttachments(const IDocumentPage& page) const override;

    /// Looks into the PDF files that nobody has looked into yet. What can't be opened has no attachments. The callback,
    /// which may be null, hears what is wrong with them.
    void Synchronize(const VObj::CPtr<IProcessingCallback>& callback);

    // Called under the document's lock.

    /// The attachments of the page, and of the PDF file that it comes from, are wanted.
    void ExtractPageAttachments(const CBatchPage& page);
    /// The pages are deleted or no longer come from a PDF file.
    void OnPagesRemoved(const std::set<CPageId>& pages);
    void ChangeIds(const std::map<CPageId, CPageId>& newIds);
    void CopyFrom(const CPdfAttachments& other);
    void Serialize(VObj::CArchive& archive) override;

private:
    using CUserAttachments = VObj::CArray<VObj::CPtr<CPdfAttachmentAddedByUser>>;
    struct CSource {
        /// Where the PDF file was. It moves with a document that goes to disk, or when it is copied into one.
        VObj::CUnicodeString path;
        CPdfAttachmentsList attachments;
        std::map<CPageId, CPdfAttachmentsList> pages;
    };

    CBatch& document;
    CUserAttachments addedByUser;
    std::set<CPageId> examinedPages;
    std::set<VObj::CGuid> examinedSources;
    /// What was read in this session.
    std::map<VObj::CGuid, CSource> sources;
    /// Theirs is that of their first pages.
    VObj::CArray<VObj::CGuid> sourceOrder;

    /// Calls the function for each list of extracted ones, in the order of the indexes, until it answers true.
    template <class Self, class Visit>
    static bool VisitLists(Self& self, Visit&& visit);
    int32_t GetExtractedCount() const;
    const CSource* FindSource(const IDocumentPage& page) const;
};

}  // namespace Kavari
