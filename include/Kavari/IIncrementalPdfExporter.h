#pragma once

#include <Kavari/IDocumentPages.h>

namespace Kavari {

/// Hosts know the numbers.
VOBJ_ENUM(TIncrementalExportState, 3, Created, Started, Finished);

/// Writes a PDF file some pages at a time, so that a host can export them as they become ready. The file takes its
/// place in `Finish`; until then, what was there before stays. A document that is closed finishes it, unless pages
/// could not be added, or were painted over since.
class IIncrementalPdfExporter : public virtual VObj::IObject {
public:
    /// An internal error while a file is being written; after `Finish`, a new one can be started.
    virtual void Start(VObj::CUnicodeStringView path) = 0;
    /// Pages of the document, in the order in which they are to stand. Unless the file holds images only, they must be
    /// recognised; those that aren't synthesised, or were edited since, are now. The callback may be null. After a
    /// failure none of them is in the file; where they don't come in the order of their numbers, some of the first may
    /// be.
    virtual void AddPages(const CDocumentPagesArray& pages, IProcessingCallback* callback) = 0;
    /// Without any pages there is no file. Once something was painted over on a page that is in the file already, all
    /// pages are written anew, as `AddPages` does it, and none of them may have been deleted. After a failure nothing
    /// has changed, and a new file can be started.
    virtual void Finish() = 0;
    virtual TIncrementalExportState GetState() const = 0;
};

}  // namespace Kavari
