#include "Export/PagesSplits.h"

#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageArrays.h"
#include "Foundation/Messages.h"
#include "Foundation/Tools/PageRanges.h"

#include <Kavari/IDebugOptions.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <map>

namespace Kavari {

namespace {

/// "/folder/name.pdf" becomes "/folder/name - 3.pdf".
VObj::CUnicodeString AddToName(VObj::CUnicodeStringView path, VObj::CUnicodeStringView number) {
    return VObj::FileSystem::GetDrivePath(path) + VObj::FileSystem::GetName(path) + u" - " +
           VObj::CUnicodeString(number) + VObj::FileSystem::GetExt(path);
}

VObj::CUnicodeString MakePageNumber(const IDocumentPage& page) {
    constexpr std::size_t usualLength = 4;
    const VObj::CUnicodeString number = VObj::UnicodeStr(page.GetIndex());
    return VObj::CUnicodeString(usualLength - std::min(usualLength, number.size()), u'0') + number;
}

void AddWarning(CPagesSplit& split, const VObj::TMessage<1>& message, const VObj::CArray<int32_t>& pageNumbers) {
    if (!pageNumbers.empty()) {
        CProcessingMessage warning;
        warning.text = message.SubstParam(FormatPageRanges(pageNumbers));
        warning.kind = EMessageKind::Warning;
        split.warnings.push_back(std::move(warning));
    }
}

/// Where the file for the pages from that source goes. The source's path may come from another computer: its folder
/// counts only where the file is really there.
VObj::CUnicodeString MakePathAfter(VObj::CUnicodeStringView source, VObj::CUnicodeStringView path) {
    VObj::CUnicodeString folder = VObj::FileSystem::GetDrivePath(path);
    if (folder.empty() && VObj::FileSystem::AccessFile(source)) {
        folder = VObj::FileSystem::GetDrivePath(source);
    }
    const VObj::CUnicodeString name = VObj::FileSystem::GetName(source) + VObj::FileSystem::GetExt(path);
    return folder + (VObj::FileSystem::IsPlainName(name) ? name : VObj::FileSystem::GetNameExt(path));
}

}  // namespace

CPagesSplit CSingleFileSplit::Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) {
    CPagesSplit split;
    if (!pages.empty()) {
        split.files.push_back({VObj::CUnicodeString(path), pages});
    }
    return split;
}

CPagesSplit CFilePerPageSplit::Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) {
    const int32_t following =
        VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass")->GetPageCountInExportSplit();
    const std::size_t length = 1 + static_cast<std::size_t>(std::max(following, 0));
    CPagesSplit split;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const auto first = pages.begin() + static_cast<std::ptrdiff_t>(i);
        const auto last = first + static_cast<std::ptrdiff_t>(std::min(length, pages.size() - i));
        split.files.push_back(
            {pages.size() == 1 ? VObj::CUnicodeString(path) : AddToName(path, MakePageNumber(**first)),
             CDocumentPagesArray(first, last)});
    }
    return split;
}

CPagesSplit CFileOnBlankPageSplit::Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) {
    CPagesSplit split;
    VObj::CArray<int32_t> unknownPages;
    bool beginsFile = true;
    for (const auto& page : pages) {
        const bool isKnown = AsBatchPage(*page).HasTexts();
        if (!isKnown) {
            unknownPages.push_back(page->GetIndex());
        }
        if (!isKnown || !page->HasSignificantBlocks()) {
            beginsFile = true;
            continue;
        }
        if (std::exchange(beginsFile, false)) {
            split.files.push_back({AddToName(path, VObj::UnicodeStr(split.files.size() + 1)), {}});
        }
        split.files.back().pages.push_back(page);
    }
    AddWarning(split, MSG_KV_PAGES_NOT_RECOGNIZED_IN_NO_FILE, unknownPages);
    return split;
}

CPagesSplit CWithImageFileNamesSplit::Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) {
    CPagesSplit split;
    VObj::CArray<int32_t> pagesWithoutSource;
    std::map<VObj::CUnicodeString, std::size_t> filesBySource;
    for (const auto& page : pages) {
        VObj::CUnicodeString source = page->GetCreateEvent()->GetSourceFilePath();
        if (source.empty()) {
            source = MSG_KV_SCREENSHOT_IMAGE_NAME.SubstParam(VObj::UnicodeStr(page->GetIndex()));
            pagesWithoutSource.push_back(page->GetIndex());
        }
        const auto [file, isNew] = filesBySource.try_emplace(std::move(source), split.files.size());
        if (isNew) {
            split.files.push_back({MakePathAfter(file->first, path), {}});
        }
        split.files[file->second].pages.push_back(page);
    }
    AddWarning(split, MSG_KV_PAGE_WITHOUT_SOURCE_NAME, pagesWithoutSource);
    return split;
}

}  // namespace Kavari
