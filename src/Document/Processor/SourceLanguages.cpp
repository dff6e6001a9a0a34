#include "Document/Processor/SourceLanguages.h"

#include "Document/Batch/Batch.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pdf/SourcePdfs.h"

#include <PdfService/ILanguageFinder.h>

#include <VObj/Modules/ClassRegistry.h>

#include <set>

namespace Kavari {

namespace {

struct CSourceFile {
    VObj::CUnicodeString path;
    VObj::CUnicodeString password;
    CBatchPageErrorTranslator translator;
    std::set<int32_t> pages;
};

/// In the order of their first pages.
VObj::CArray<CSourceFile> CollectSourceFiles(const CBatchPagesArray& pages) {
    VObj::CArray<CSourceFile> files;
    VObj::CMap<VObj::CUnicodeString, std::size_t> places;
    for (const auto& page : pages) {
        VObj::CUnicodeString path = page->GetSourceImagePath();
        const CBatchPageSourceImageRef& source = page->GetAttributes().sourceImage;
        if (path.empty() || source.pageIndex < 0) {
            continue;
        }
        const auto [place, isNew] = places.try_emplace(path, files.size());
        if (isNew) {
            files.push_back({std::move(path), source.password, page->GetErrorTranslator(), {}});
        }
        files[place->second].pages.insert(source.pageIndex);
    }
    return files;
}

class CLanguageLengths {
public:
    void Add(const VObj::CArray<PdfService::CLanguageShare>& shares) {
        for (const PdfService::CLanguageShare& share : shares) {
            lengths[share.languageId] += share.length;
            total += share.length;
        }
    }
    /// Single words often look like another language.
    VObj::CArray<uint16_t> GetFrequent() const {
        constexpr int64_t leastPercent = 5;
        VObj::CArray<std::pair<uint16_t, int64_t>> frequent;
        std::ranges::copy_if(lengths, std::back_inserter(frequent),
                             [this](const auto& entry) { return entry.second * 100 >= total * leastPercent; });
        std::ranges::stable_sort(frequent, std::ranges::greater(), &std::pair<uint16_t, int64_t>::second);
        VObj::CArray<uint16_t> ids;
        std::ranges::transform(frequent, std::back_inserter(ids), &std::pair<uint16_t, int64_t>::first);
        return ids;
    }

private:
    VObj::CMap<uint16_t, int64_t> lengths;
    int64_t total = 0;
};

}  // namespace

VObj::CArray<uint16_t> FindSourceLanguages(CBatch& document, const CBatchPagesArray& pages,
                                           const VObj::CPtr<IProcessingCallback>& callback) {
    const VObj::CArray<CSourceFile> files = CollectSourceFiles(pages);
    const VObj::CPtr<CPdfDocumentHolder>& holder = document.GetSourcePdfs().openFile;
    const CPdfDocumentCloseGuard guard(holder);
    const auto isStoppedAt = [&](std::size_t filesDone) {
        if (!callback) {
            return false;
        }
        callback->SetProgress(files.empty() ? 100 : static_cast<int32_t>((filesDone * 200 / files.size() + 1) / 2));
        callback->ProcessMessages();
        return callback->IsCancelled();
    };
    const auto finder = VObj::CreateObject<PdfService::ILanguageFinder>(u"Export.PdfLanguageFinder");
    CLanguageLengths lengths;
    for (std::size_t i = 0; i < files.size(); ++i) {
        if (isStoppedAt(i)) {
            return {};
        }
        if (!holder->OpenWithPassword(files[i].path, files[i].password, callback, files[i].translator)) {
            continue;
        }
        const VObj::CPtr<PdfService::IPdfDocument>& file = holder->GetDocument();
        const auto end = files[i].pages.lower_bound(file->GetPageCount());  // the file may be another by now
        lengths.Add(finder->FindLanguages(*file, {files[i].pages.begin(), end}));
    }
    return isStoppedAt(files.size()) ? VObj::CArray<uint16_t>() : lengths.GetFrequent();
}

}  // namespace Kavari
