#pragma once

#include <Kavari/Layout/NotifySource.h>

#include <VObj/Base/Text.h>

namespace TextLayout {
class IDocumentGlobalData;
}

namespace Kavari {

class IDocumentSynthesisData;

/// Hears that the global data are those of another session now, or have been stored.
class IDocumentSynthesisDataNotification {
public:
    virtual ~IDocumentSynthesisDataNotification() = default;

    virtual void OnGlobalDataChanged(IDocumentSynthesisData& data) = 0;
};

/// The names of styles that somebody has deleted, compared exactly. Whoever makes styles may ask before he brings one
/// back.
class IDeletedStylesStorage : public virtual VObj::IObject {
public:
    virtual bool IsStyleDeleted(VObj::CUnicodeStringView name) const = 0;
    virtual void AddDeletedStyle(VObj::CUnicodeStringView name) = 0;
};

/// What the texts of all pages of a document share: their styles. The lock is that of all document-wide data
/// (`IEntireDocumentData`) and counts along with it.
class IDocumentSynthesisData : public virtual INotifySource<IDocumentSynthesisDataNotification> {
public:
    /// The same object as long as the document is open; its content changes when others have stored theirs. To be
    /// changed under the lock for writing.
    virtual VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalData() = 0;
    /// The same for whoever relies on its staying as it is: the data must be locked here.
    virtual VObj::CPtr<const TextLayout::IDocumentGlobalData> GetConstGlobalData() = 0;
    /// These two are the same for the deleted styles.
    virtual VObj::CPtr<IDeletedStylesStorage> GetDeletedStyles() = 0;
    virtual VObj::CPtr<const IDeletedStylesStorage> GetConstDeletedStyles() = 0;

    virtual void LockDocumentData(bool forWriting) = 0;
    /// False when somebody else has the lock.
    virtual bool TryLockDocumentDataForWrite() = 0;
    /// Whether any session of the document has the lock.
    virtual bool IsDocumentDataLocked() const = 0;
    virtual void UnlockDocumentData() = 0;
};

}  // namespace Kavari
