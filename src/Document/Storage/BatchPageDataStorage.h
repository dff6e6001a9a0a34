#pragma once

#include "Document/Records/PageDataTypes.h"
#include "Foundation/Serialization/BufferedObject.h"

#include <map>

namespace Kavari {

struct CBatchPageAttributesBase;
struct CPageImage;
struct CPageImageDescription;

/// Items by their kinds, in stored form. Null, or an object that holds nothing, stands for an item that is not there.
using CBufferedPageItems = std::map<TDocumentPageDataType, VObj::CPtr<CBufferedObject>>;

/// Where the data of one page are kept. Each call goes to the disk, and what it writes is there as a whole when it
/// returns, or the old item still is.
///
/// Items travel in stored form, so that they can be moved about without their classes; the picture travels as
/// `CPageImage` (PageImage.h).
class IBatchPageDataStorage : public virtual VObj::IObject {
public:
    /// Null when the item is not there.
    virtual VObj::CPtr<CBufferedObject> GetItemBuffered(TDocumentPageDataType type) = 0;
    /// Stores the item, which must hold an object. Restore data and images are internal errors.
    virtual void SetItemBuffered(TDocumentPageDataType type, const CBufferedObject& item) = 0;
    /// Stores several items, or removes them. Those that are kept together for all pages change as one: whatever stops
    /// the call, the page has the old ones or the new.
    virtual void SetItemsBuffered(const CBufferedPageItems& items) = 0;

    /// The part of the page's record by which it can be found again without its document. Raises the file error when
    /// it is not there.
    virtual CBatchPageAttributesBase LoadRestoreAttributes() = 0;
    virtual void SaveRestoreAttributes(const CBatchPageAttributesBase& attributes) = 0;

    /// The picture must be there.
    virtual CPageImage LoadImage() = 0;
    /// Replaces the picture in one step. Of one that is stored here already, only the description is written.
    virtual void SaveImage(const CPageImage& image) = 0;
    /// Does not load the picture. Nothing for one of an older version, or when there is none.
    virtual VObj::COptional<CPageImageDescription> LoadImageDescription() = 0;
    /// Whether there is an image or not.
    virtual VObj::CUnicodeString GetImageFolderPath() const = 0;

    /// Makes the items here equal to those of the source; what is missing there is removed here. With `mayMove` those
    /// that lie in files on both sides are moved, and the source's folder goes with the last one; answers which. The
    /// others stay in the source, to be removed there. A process that is killed while it moves leaves a page in two
    /// halves, which a second attempt would not join: who cannot risk that copies, and removes the source later.
    virtual CPageDataTypes CopyFrom(IBatchPageDataStorage& source, CPageDataTypes types, bool mayMove) = 0;
    /// Removes the items that are there, and the page's folder with the last one.
    virtual void Remove(CPageDataTypes types) = 0;

    /// The item as a new object. One that is missing or of another class raises ERR_BAD_ARCHIVE with its stem.
    template <class T>
    VObj::CPtr<T> GetItem(TDocumentPageDataType type) {
        const VObj::CPtr<CBufferedObject> item = GetItemBuffered(type);
        VObj::CPtr<T> object = item ? VObj::As<T>(item->CreateObject()) : nullptr;
        if (!object) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, GetPageItem(type).stem);
        }
        return object;
    }
    void SetItem(TDocumentPageDataType type, const VObj::IObject& object) {
        SetItemBuffered(type, *VObj::Make<CBufferedObject>(&object));
    }
};

}  // namespace Kavari
