#pragma once

#include <Kavari/IDocumentProcessor.h>

namespace Kavari {

/// The host of one call that adds pages: both its callbacks, each of which may be missing.
class CAddImagesHost {
public:
    explicit CAddImagesHost(const CAddImagesParams& params)
        : callback(params.callback), addImagesCallback(params.addImagesCallback) {}

    const VObj::CPtr<IProcessingCallback>& GetCallback() const noexcept { return callback; }
    const VObj::CPtr<IDocumentAddImagesCallback>& GetAddImagesCallback() const noexcept { return addImagesCallback; }

    /// Lets the host go on with its own work. Once it has cancelled the work, that stays so.
    bool IsCancelled();

    struct CProgress {
        int32_t pagesDone = 0;
        int32_t pageCount = 0;
        int32_t filesDone = 0;
        int32_t fileCount = 0;
    };
    void ReportProgress(const CProgress& progress);
    /// Reports the exception that is being handled, or throws it again when nobody listens. `openedPath` is the file
    /// that it may speak of in the place of the host's.
    void ReportFileError(VObj::CUnicodeStringView path, bool isTemporary, VObj::CUnicodeStringView openedPath);

    void SelectPages(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, VObj::CArray<int32_t>& pages);
    VObj::COptional<int32_t> GetStorageMode(const CAddPageInfo& page);
    /// A new id when the host has none.
    VObj::CGuid GetDocumentId(VObj::CUnicodeStringView path);
    /// A new id, which the host hears of.
    VObj::CGuid CreateSourceGroup(VObj::CUnicodeStringView path);
    VObj::CUnicodeString GetSourceName(VObj::CUnicodeStringView path);

private:
    const VObj::CPtr<IProcessingCallback> callback;
    const VObj::CPtr<IDocumentAddImagesCallback> addImagesCallback;
    bool isCancelled = false;
};

}  // namespace Kavari
