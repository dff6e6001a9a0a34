#pragma once

#include <Image/IImageFileFormat.h>
#include <Kavari/IDocumentPageEvents.h>
#include <Kavari/IProcessingCallback.h>

namespace Kavari {

/// A page that is about to be made.
struct CAddPageInfo {
    /// The user's file; empty for a picture from memory.
    VObj::CUnicodeString path;
    /// From 0.
    int32_t indexInSource = 0;
    CSourceImageParams sourceImageParams;
    Image::EFileFormat imageFormat = Image::EFileFormat::Unknown;
};

/// The host's say while files become pages. It is called on the host's thread; what it throws ends the work.
class IDocumentAddImagesCallback : public virtual VObj::IObject {
public:
    virtual void OnProgress(int32_t pagesDone, int32_t pageCount, int32_t filesDone, int32_t fileCount) = 0;
    /// The file could not be added, and is passed over; or, when the message is a warning, something is wrong with it.
    /// The name is empty for a temporary file.
    virtual void OnFileError(VObj::CUnicodeStringView fileName, const CProcessingMessage& message) = 0;

    /// False gives up on the file. `attempt` counts from 0; `isRetry` tells that the last password was wrong.
    virtual bool RequestPassword(VObj::CUnicodeStringView fileName, VObj::CUnicodeString& password, bool isRetry,
                                 int32_t attempt) = 0;
    /// Whether it makes sense to ask at all.
    virtual bool CanRequestPassword(VObj::CUnicodeStringView) const { return true; }
    /// The indexes of the file's pages. Those that are taken out are not added.
    virtual void SelectPages(VObj::CUnicodeStringView, VObj::CUnicodeStringView /*password*/,
                             VObj::CArray<int32_t>& /*pages*/) {}

    /// How the page's image is to be saved; nothing for the way that the document's settings give.
    virtual VObj::COptional<int32_t> GetStorageMode(const CAddPageInfo&) { return std::nullopt; }
    /// What the PDF file is to be known by in the pages made from it; a null one for a new id.
    virtual VObj::CGuid GetDocumentId(VObj::CUnicodeStringView) { return {}; }
    /// The pages of the file will have this id in common.
    virtual void OnSourceGroupCreated(VObj::CUnicodeStringView, const VObj::CGuid&) {}
    /// How pages name the file that they were made from.
    virtual VObj::CUnicodeString GetSourceName(VObj::CUnicodeStringView path) { return VObj::CUnicodeString(path); }
};

}  // namespace Kavari
