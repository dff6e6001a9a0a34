#pragma once

#include "Document/Records/PageDataTypes.h"
#include "Document/Records/PageEvents.h"
#include "Document/Records/PageWarnings.h"
#include "Document/Records/PictureFacts.h"

#include <Kavari/PageIds.h>

/// The record of a page: all that is known of it without loading its data. Plain values: a change copies the page's
/// record, changes the copy and gives it to the page (`CBatchPage::SetAttributes`). Copying is cheap.
namespace Kavari {

/// The part that is also stored with the page's data, to find the page again when its document's header is lost.
struct CBatchPageAttributesBase {
    CPageFlags flags;
    /// In the page's layout.
    VObj::CEnumSet<TBlockType> blockTypes;
    CPageErrors errors;
    CPageWarnings warnings;
    CBatchPageCreateEvent createEvent;
    VObj::CUnicodeString label;
    CBatchPageSourceImageRef sourceImage;
    CPictureFacts picture;
    VObj::COptional<bool> isEmptyPage;

    /// A page has no text without a layout, no structure without a text, and no synthesis data without a structure.
    bool AreFlagsConsistent() const noexcept;

    /// Loading replaces all fields. Flags that contradict each other raise ERR_BAD_ARCHIVE.
    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CBatchPageAttributesBase&, const CBatchPageAttributesBase&) = default;
};

struct CBatchPageAttributes : CBatchPageAttributesBase {
    CPageId pageId;
    CStoredPageId storedId;
    /// For good, wherever the page is copied to.
    CUniquePageId uniqueId;
    /// Shared by the pages that were made from one source.
    VObj::CGuid guid;

    CBatchEvent imageChangeEvent;
    CBatchEvent editEvent;
    CBatchPageRecognitionEvent recognitionEvent;
    CBatchEvent exportEvent;
    CBatchEvent layoutChangeEvent;
    CBatchEvent markEvent;
    CDocumentSynthesisEvent synthesisEvent;

    int32_t charCount = 0;
    int32_t suspiciousCharCount = 0;
    /// Of the document-wide data that the page's text was made with.
    int32_t documentDataVersion = 0;

    /// An empty record, to be loaded.
    CBatchPageAttributes() = default;
    /// The record of a new page, with a unique id of its own.
    explicit CBatchPageAttributes(CPageId newPageId);

    /// Removes what recognition and synthesis found: their events, the counts, errors and warnings, but not the remark
    /// on a corrected resolution. With `andLayout` the layout goes too, and all that was found with it.
    void ResetResults(bool andLayout);
    /// The same, but the items and what the synthesis made stay.
    void ResetFindings();

    /// The same as for the first part. Many records are best loaded into the same object, each then copied: texts that
    /// they share are not read anew.
    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CBatchPageAttributes&, const CBatchPageAttributes&) = default;
};

}  // namespace Kavari
