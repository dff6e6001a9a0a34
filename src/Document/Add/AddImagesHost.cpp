#include "Document/Add/AddImagesHost.h"

#include "Document/Records/PageWarnings.h"
#include "Foundation/ForeignCalls.h"

#include <Kavari/ErrorText.h>

namespace Kavari {

bool CAddImagesHost::IsCancelled() {
    if (!isCancelled && callback) {
        isCancelled = CallForeign([this] {
            callback->ProcessMessages();
            return callback->IsCancelled();
        });
    }
    return isCancelled;
}

void CAddImagesHost::ReportProgress(const CProgress& progress) {
    if (addImagesCallback) {
        CallForeign([&] {
            addImagesCallback->OnProgress(progress.pagesDone, progress.pageCount, progress.filesDone,
                                          progress.fileCount);
        });
    }
    if (callback && progress.pageCount > 0) {
        const int64_t percent = (int64_t{200} * progress.pagesDone / progress.pageCount + 1) / 2;
        CallForeign([&] { callback->SetProgress(static_cast<int32_t>(percent)); });
    }
}

void CAddImagesHost::ReportFileError(VObj::CUnicodeStringView path, bool isTemporary,
                                     VObj::CUnicodeStringView openedPath) {
    if (!addImagesCallback) {
        throw;
    }
    try {
        throw;
    } catch (const VObj::CException& exception) {
        const CBatchPageErrorTranslator translator(VObj::CUnicodeString(openedPath), GetSourceName(path));
        const CErrorText error = translator.Translate(MakeErrorText(exception));
        CallForeign([&] { addImagesCallback->OnFileError(isTemporary ? u"" : path, error); });
    }
}

void CAddImagesHost::SelectPages(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password,
                                 VObj::CArray<int32_t>& pages) {
    if (addImagesCallback) {
        const auto count = static_cast<int32_t>(pages.size());
        CallForeign([&] { addImagesCallback->SelectPages(path, password, pages); });
        std::ranges::sort(pages);
        const auto repeated = std::ranges::unique(pages);
        pages.erase(repeated.begin(), repeated.end());
        VObj::Verify(pages.empty() || (pages.front() >= 0 && pages.back() < count));
    }
}

VObj::COptional<int32_t> CAddImagesHost::GetStorageMode(const CAddPageInfo& page) {
    return addImagesCallback ? CallForeign([&] { return addImagesCallback->GetStorageMode(page); }) : std::nullopt;
}

VObj::CGuid CAddImagesHost::GetDocumentId(VObj::CUnicodeStringView path) {
    VObj::CGuid id;
    if (addImagesCallback) {
        id = CallForeign([&] { return addImagesCallback->GetDocumentId(path); });
    }
    return id.IsNull() ? VObj::CGuid::Create() : id;
}

VObj::CGuid CAddImagesHost::CreateSourceGroup(VObj::CUnicodeStringView path) {
    const VObj::CGuid id = VObj::CGuid::Create();
    if (addImagesCallback) {
        CallForeign([&] { addImagesCallback->OnSourceGroupCreated(path, id); });
    }
    return id;
}

VObj::CUnicodeString CAddImagesHost::GetSourceName(VObj::CUnicodeStringView path) {
    return addImagesCallback ? CallForeign([&] { return addImagesCallback->GetSourceName(path); })
                             : VObj::CUnicodeString(path);
}

}  // namespace Kavari
