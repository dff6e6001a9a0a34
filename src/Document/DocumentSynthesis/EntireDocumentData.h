#pragma once

#include "Document/DocumentSynthesis/BatchDocumentData.h"
#include "Document/DocumentSynthesis/TextDocumentData.h"

#include <Kavari/IEntireDocumentData.h>

namespace Kavari {

class CBatch;

/// The document-wide data, in the folder "docdata" (IEntireDocumentData.h). Files there that nobody here works with are
/// kept, copied and moved as they are.
class CEntireDocumentData final : public IEntireDocumentData {
public:
    explicit CEntireDocumentData(CBatch& owningDocument)
        : document(owningDocument),
          synthesisData(VObj::Make<CBatchDocumentData>(owningDocument, *this)),
          textDocumentData(VObj::Make<CTextDocumentData>(*this)) {}

    VObj::CPtr<IDocumentSynthesisData> GetSynthesisData() override;
    VObj::CPtr<ITextDocumentData> GetTextDocumentData() override;
    void Lock(bool forWriting, CEntireDocumentDataParts parts) override;
    bool TryLockForWrite(CEntireDocumentDataParts parts) override;
    bool IsLocked() const override { return lockCount > 0; }
    void Unlock() override;
    bool IsLockedForWriting() const noexcept { return lockCount > 0 && isWriting; }

    CBatchDocumentData& SynthesisData() const noexcept { return *synthesisData; }
    CTextDocumentData& TextDocumentData() const noexcept { return *textDocumentData; }

    /// Gives back the lock that was kept because the document was busy. Called under the document's lock.
    void GiveBackOwedLock();

    /// "docdata" in the folder.
    static VObj::CUnicodeString GetFolder(VObj::CUnicodeStringView workingFolder);
    VObj::CUnicodeString GetFolder() const;
    /// Takes over the data of another document. This one is locked for writing, the other for reading.
    void CopyFrom(const CEntireDocumentData& source);

private:
    CBatch& document;
    const VObj::CPtr<CBatchDocumentData> synthesisData;
    const VObj::CPtr<CTextDocumentData> textDocumentData;
    int32_t lockCount = 0;
    bool isWriting = false;
    /// Under the lock that is held. A lock for something else may be widened to write.
    bool isSynthesisDataLoaded = false;
    /// The lock is still in the document's table, though nobody here needs it.
    bool isLockOwed = false;

    /// Gives one level back.
    void UnlockLevel();
};

/// Holds the lock of a document's data for a scope.
class CEntireDocumentDataLock {
public:
    /// Locks nothing yet.
    explicit CEntireDocumentDataLock(IEntireDocumentData& lockedData) : data(&lockedData) {}
    CEntireDocumentDataLock(IEntireDocumentData& lockedData, bool forWriting, CEntireDocumentDataParts parts)
        : data(&lockedData), isLocked(true) {
        data->Lock(forWriting, parts);
    }
    CEntireDocumentDataLock(const CEntireDocumentDataLock&) = delete;
    CEntireDocumentDataLock& operator=(const CEntireDocumentDataLock&) = delete;
    /// A failure to unlock is a warning.
    ~CEntireDocumentDataLock();

    /// For writing; false when somebody else has the lock.
    bool TryLock(CEntireDocumentDataParts parts);
    /// For writing. Others have it for as long as they synthesise, so it waits for them, half a minute at most. False
    /// when the host, who is asked between the pauses, doesn't want to go on.
    bool WaitAndLock(CEntireDocumentDataParts parts, const std::function<bool()>& goesOn);
    void Unlock();

private:
    VObj::CPtr<IEntireDocumentData> data;
    bool isLocked = false;
};

}  // namespace Kavari
