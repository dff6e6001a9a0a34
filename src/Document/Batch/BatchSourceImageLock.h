#pragma once

#include "Document/Batch/Batch.h"

namespace Kavari {

/// Keeps a source image in its document, and the document alive, while no page refers to it yet, or the page that
/// did may come back. It ends with the document's session. Movable.
class CBatchSourceImageLock {
public:
    CBatchSourceImageLock() = default;
    /// Returns when the others can see the reference, or will when the caller gives back the document's lock.
    CBatchSourceImageLock(CBatch& imageDocument, const VObj::CGuid& imageId);
    CBatchSourceImageLock(CBatchSourceImageLock&&) noexcept = default;
    CBatchSourceImageLock& operator=(CBatchSourceImageLock&&) = delete;
    /// A failure to tell the others is a warning.
    ~CBatchSourceImageLock();

    bool IsSet() const noexcept { return static_cast<bool>(document); }
    /// Gives the reference back. When this raises, the others hear of it with the next change.
    void Reset();

private:
    VObj::CPtr<CBatch> document;
    VObj::CGuid id;
    VObj::CUnicodeString session;
};

}  // namespace Kavari
