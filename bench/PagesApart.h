#pragma once

#include "Options/DocumentOptions.h"
#include "Options/Translators/PageAnalysisOptionsTranslator.h"
#include "TextPages.h"

#include <omp.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <span>
#include <thread>
#include <type_traits>
#include <vector>

/// Reading many pages as documents are read, many at once.
namespace Bench {

/// With the options that documents have. The source is the page of a PDF file, or null.
inline CReadPage ReadAsUsual(const VObj::CPtr<Image::IImage>& image,
                             const VObj::CPtr<VObj::IObject>& source = nullptr) {
    const auto document =
        VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
            ->Create(image, nullptr)
            .front();
    const Kavari::CPageAnalysisOptionsTranslator usual(VObj::Make<Kavari::CDocumentOptions>());
    DocumentProcessing::CAnalysisParams params;
    params.page = usual.CreatePageAnalysisParams({});
    params.tables = usual.CreateTableAnalysisParams();
    return ReadPage(document, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), source, params);
}

/// Each in a process of its own, so that none depends on those before it, and one that fails costs no other: its
/// result is as a new one. They are printed in their order.
template <class Result, class Measure, class Print>
std::vector<Result> MeasureApart(std::size_t count, Measure&& measure, Print&& print) {
    static_assert(std::is_trivially_copyable_v<Result>);
    void* const shared =
        mmap(nullptr, count * sizeof(Result), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    VObj::Verify(shared != MAP_FAILED);
    const std::span results(static_cast<Result*>(shared), count);
    std::ranges::fill(results, Result());
    std::vector<pid_t> processes;  // 0 for those that have ended
    std::size_t printed = 0;
    while (printed < count) {
        const auto running = processes.size() - static_cast<std::size_t>(std::ranges::count(processes, 0));
        if (processes.size() < count && running < std::thread::hardware_concurrency()) {
            const std::size_t next = processes.size();
            processes.push_back(fork());
            if (processes.back() == 0) {
                omp_set_max_active_levels(0);
                results[next] = measure(next);
                _exit(0);
            }
        } else {
            std::ranges::replace(processes, wait(nullptr), 0);
        }
        for (; printed < processes.size() && processes[printed] == 0; ++printed) {
            print(printed, results[printed]);
        }
    }
    std::vector<Result> all(results.begin(), results.end());
    munmap(shared, count * sizeof(Result));
    return all;
}

}  // namespace Bench
