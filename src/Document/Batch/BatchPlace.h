#pragma once

#include <Kavari/IDocument.h>

namespace Kavari {

/// Where an open document is and who may come by. The document keeps this up to date for its parts, which hold
/// a reference to it.
struct CBatchPlace {
    /// As the document was created or opened.
    VObj::CUnicodeString folder;
    /// Where its files are now: the same folder, or one in memory.
    VObj::CUnicodeString workingFolder;
    CDocumentSettings settings;

    bool IsOnDisk() const noexcept { return workingFolder == folder; }
    /// Whether others may have the document open as well. Only then are there lock files.
    bool IsShared() const noexcept { return IsOnDisk() && !settings.flags.Has(TDocumentSettingsFlag::SingleUser); }
};

}  // namespace Kavari
