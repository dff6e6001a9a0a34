#pragma once

#include "Document/Batch/Batch.h"

namespace Kavari {

/// Keeps a source image in its document, and the document alive, while no page refers to it yet, or the page that
/// did may come back. Movable.
class CBatchSourceImageLock {
public:
    CBatchSourceImageLock() = default;
    /// Returns when the others can see the reference.
    CBatchSourceImageLock(CBatch& imageDocument, const VObj::CGuid& imageId);
    CBatchSourceImageLock(CBatchSourceImageLock&&) noexcept = default;
    CBatchSourceImageLock& operator=(CBatchSourceImageLock&&) = delete;
    /// A failure to give the reference back is a warning.
    ~CBatchSourceImageLock();

    bool IsSet() const noexcept { return document != nullptr; }
    /// Gives the reference back.
    void Reset();

private:
    VObj::CPtr<CBatch> document;
    VObj::CGuid id;
};

}  // namespace Kavari
