#pragma once

#include <Kavari/SharedSets.h>

#include <VObj/Base/Object.h>

namespace Kavari {

class IDocumentSynthesisData;
class ITextDocumentData;

using CEntireDocumentDataParts = VObj::CEnumSet<TEntireDocumentDataPart>;

/// What a document keeps beside its pages: the data of its synthesis, such as styles, and its structured text.
/// One opening of the document at a time works on them, under a lock that the others see. The lock counts.
class IEntireDocumentData : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IDocumentSynthesisData> GetSynthesisData() = 0;
    virtual VObj::CPtr<ITextDocumentData> GetTextDocumentData() = 0;

    /// Loads the given parts, or for writing all of them. A lock for writing inside one for reading widens it.
    /// Raises ERR_KV_DOCUMENT_GLOBAL_DATA_STORAGE_IS_LOCKED when somebody else has the lock.
    virtual void Lock(bool forWriting, CEntireDocumentDataParts parts) = 0;
    /// False when somebody else has the lock.
    virtual bool TryLockForWrite(CEntireDocumentDataParts parts) = 0;
    /// Whether the lock is held here.
    virtual bool IsLocked() const = 0;
    /// The last one stores what has changed. A failure there is a warning: the lock is given back.
    virtual void Unlock() = 0;
};

}  // namespace Kavari
