#include "Document/Processor/BatchProcessor.h"

#include "Document/Add/PageCreateData.h"
#include "Document/Batch/BatchLock.h"
#include "Document/Pages/BatchPages.h"
#include "Foundation/ForeignCalls.h"
#include "Tools/ProcessingStepScope.h"

#include <VObj/Files/FileSystem.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

CDocumentPagesArray CBatchProcessor::AddImageFiles(const VObj::CArray<VObj::CUnicodeString>& paths,
                                                   VObj::CPtr<IProcessingCallback> callback,
                                                   const IDocumentPage* before) {
    VObj::Verify(document.IsOpen());
    for (const VObj::CUnicodeString& path : paths) {
        if (!FileSystem::AccessFile(path)) {
            throw VObj::CFileException(VObj::EFileCause::FileNotFound, VObj::OsError::FileNotFound, path);
        }
    }
    CDocumentPagesArray added;
    const CProcessingStepScope step(callback);
    while (added.size() < paths.size() && !step.IsCancelled()) {
        CBatchLock lock(document);
        const VObj::COptional<int32_t> number = FindPlace(before, added);
        if (number && document.Pages().FindPage(*number)) {
            document.Pages().ReserveNumbers(*number, static_cast<int32_t>(paths.size() - added.size()));
        }
        added.push_back(AddFile(FileSystem::CanonicalizePath(paths[added.size()]), number));
        lock.Unlock();
        if (callback) {
            CallForeign([&] { callback->SetProgress(static_cast<int32_t>(100 * added.size() / paths.size())); });
        }
    }
    return added;
}

/// The number for the next page, or none for the end. Others may have deleted pages since the last one was added.
VObj::COptional<int32_t> CBatchProcessor::FindPlace(const IDocumentPage* before,
                                                    const CDocumentPagesArray& added) const {
    if (before == nullptr) {
        return {};
    }
    const auto last = std::find_if(added.rbegin(), added.rend(), [](const auto& page) { return !page->IsDeleted(); });
    if (last != added.rend()) {
        return (*last)->GetIndex() + 1;
    }
    document.Pages().CheckOwnPage(*before);
    return before->GetIndex();
}

VObj::CPtr<IDocumentPage> CBatchProcessor::AddFile(const VObj::CUnicodeString& path,
                                                   const VObj::COptional<int32_t>& number) {
    CPageCreateData data;
    data.creationKind = TPageCreationKind::File;
    data.sourceName = path;
    data.indexInSource = 0;
    data.sourceGroupId = VObj::CGuid::Create();
    data.sourceImage = {AddSourceImage(path), data.indexInSource, {}};
    return document.Pages().CreatePage(number, data);
}

VObj::CGuid CBatchProcessor::AddSourceImage(VObj::CUnicodeStringView path) {
    CBatchSourceImagesCollection& images = document.ChangeSourceImages();
    const TSourceImageMode mode = document.GetSettings().sourceImageMode;
    const bool isPdf = IsPdfFile(path);
    const bool isCopied = mode == TSourceImageMode::CopyAll || (mode == TSourceImageMode::CopyPdfOnly && isPdf);
    if (!isCopied) {
        return images.AddFileReference(path, {}, isPdf);
    }
    const VObj::CGuid existing = images.FindExisting(path);
    return existing.IsNull() ? images.AddFileCopy(path, {}, isPdf, ESourceFile::Copy) : existing;
}

}  // namespace Kavari
