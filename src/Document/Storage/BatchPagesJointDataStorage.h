#pragma once

#include "Document/Records/PageDataTypes.h"
#include "Foundation/Serialization/MultiFileDataAccessor.h"

#include <Kavari/PageIds.h>

#include <map>

namespace Kavari {

/// The items that are kept together for all pages of a document: a container for each kind in the folder "data", with
/// an entry for each page. The containers are open only during a call, but remember what they know of their files.
class CBatchPagesJointDataStorage final : public virtual VObj::IObject {
public:
    /// Asking for other kinds than these is an internal error.
    CBatchPagesJointDataStorage(VObj::CUnicodeString dataFolder, CPageDataTypes types)
        : folder(std::move(dataFolder)), kinds(StorageInternalDataTypesOf(types)) {}

    const VObj::CUnicodeString& GetFolder() const noexcept { return folder; }
    bool Has(TStorageInternalDataType type, CPageId page);
    /// The pages that have such an item, in no order.
    VObj::CArray<CPageId> FindPages(TStorageInternalDataType type);
    /// Null when the page has no such item.
    VObj::CPtr<CBufferedObject> Read(TStorageInternalDataType type, CPageId page);
    /// Makes the folder when it is missing.
    void Write(TStorageInternalDataType type, CPageId page, const CBufferedObject& item);
    /// Null removes an item.
    using CItems = std::map<TStorageInternalDataType, VObj::CPtr<CBufferedObject>>;
    /// Replaces several items of a page as one: whatever stops this, the page has all the old ones or all the new. If
    /// it had none, it may have the layout alone.
    void Write(CPageId page, const CItems& items);
    /// Has the several items that each of many pages gets be stored together, which takes less time:
    ///
    ///     CBatchPagesJointDataStorage::CTogether items(joint);
    ///     ...                // pages are stored
    ///     items.Store();     // here their items are
    ///
    /// Whoever asks this object for items meanwhile gets what was stored. Without `Store` the rest is forgotten.
    class CTogether {
    public:
        explicit CTogether(CBatchPagesJointDataStorage& jointStorage);
        CTogether(const CTogether&) = delete;
        CTogether& operator=(const CTogether&) = delete;
        ~CTogether();
        void Store();

    private:
        CBatchPagesJointDataStorage& storage;
    };

    /// Removes those that are there.
    void Delete(CPageId page, CStorageInternalDataTypes types);
    /// Removes all items of all pages, and the folder unless somebody keeps other files there.
    void DeleteAll();

    /// Brings all containers to rest and lets go of their files, so that the folder can be copied, moved or deleted.
    /// The next call opens them again. After a failure nothing is lost, and it may be called again.
    void Close();
    /// Brings closed containers to rest that others have changed, unless they are at work now. What a killed process
    /// removed from them is there until then.
    void CleanUp();

private:
    const VObj::CUnicodeString folder;
    const CStorageInternalDataTypes kinds;
    std::map<TStorageInternalDataType, CMultiFileFile> containers;

    struct CReplacement;
    /// Items that wait for the end of a `CTogether`.
    std::map<CPageId, CItems> gathered;
    bool isGathering = false;

    bool Open(CMultiFileDataAccessor& accessor, TStorageInternalDataType type, VObj::EOpen mode);
    VObj::COptional<uint32_t> FindStream(const CMultiFileDataAccessor& container, TStorageInternalDataType type,
                                         CPageId page);
    void StoreGathered();
    void Replace(CPageId page, const CItems& items);
    void Settle(const CReplacement& replacement, CStorageInternalDataTypes types);
    CReplacement FindReplacement(CPageId page, VObj::EOpen mode);
    void FinishReplacement(CPageId page, const CReplacement& replacement);
};

}  // namespace Kavari
