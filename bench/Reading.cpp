/// Reading the pages of documents, here and in worker processes, against the recogniser's own session over the same
/// pictures.

#include "Bench.h"
#include "Document/Batch/BatchLock.h"
#include "Document/Image/ImageLoadData.h"
#include "Document/Page/PageCreateData.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Pages/PageLocks.h"
#include "Scans.h"
#include "TextPages.h"

#include <Kavari/IBackgroundProcessesManager.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImageDocumentContainer.h>
#include <Kavari/Layout/ILayout.h>

#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <functional>
#include <thread>

namespace {

using namespace Bench;
using namespace Kavari;

// Sets the number of workers and of forked processes alike, so both sides share the machine in the
// same way. The titles of the reports spell the number out.
constexpr int32_t WorkerCount = 8;

class CListener final : public IDocumentOperationListener {
public:
    void OnCountsChanged(const CDocumentOperationCounts&) override {}
    void OnPageStarted(IDocumentPage&) override {}
    void OnPageFinished(IDocumentPage&) override {}
    void OnPageMessage(IDocumentPage&, const CProcessingMessage& message, int32_t) override {
        // Errors are printed, as a page that could not be read would otherwise show up as a quick
        // one.
        if (message.kind == EMessageKind::Error) {
            std::printf("%s\n", VObj::ToUtf8(message.text).c_str());
        }
    }
    void OnPageProcessRect(IDocumentPage&, int32_t, const VObj::CRect&) override {}
    void OnPageProgress(IDocumentPage&, int32_t) override {}
};

/// Answers for how many microseconds the operation was at work in this process.
double Read(CBatch& document, const CPageReadRequest& request, bool usesWorkers) {
    const auto operation = document.GetProcessor().CreateRecognizeAnalyzeOperation(request, nullptr);
    operation->AddPages(document.GetPages().GetAllPages());
    std::chrono::duration<double, std::micro> busy{};
    // Adds the time of one step to the sum and passes on the step's answer. Whatever happens
    // between the steps, such as the sleep below, stays out of the sum.
    const auto measure = [&](auto&& step) {
        const auto start = std::chrono::steady_clock::now();
        const bool isIdle = step();
        busy += std::chrono::steady_clock::now() - start;
        return isIdle;
    };
    measure([&] {
        operation->Start({.listener = VObj::Make<CListener>(), .usesWorkers = usesWorkers});
        return true;
    });
    while (!operation->IsCompleted()) {
        // The step comes first in the condition, so it runs in every turn. A sleep follows if it
        // reports idleness and workers do the reading; without them the next step comes at once.
        // The 5 ms are missing from the answer of this function, but not from a MeasureTime around
        // it.
        if (measure([&] { return operation->Process(); }) && usesWorkers) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }
    operation->Stop();
    return busy.count();
}

std::string GetText(CBatchPage& page) {
    const CBatchPagesLock lock(page);
    std::string text;
    for (const IBlock* const block :
         page.GetLayout()->GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags())) {
        // Blocks without recognised text, such as pictures, add nothing.
        if (const auto read = page.GetTextStorage()->GetRecognizedText(block->GetId().Guid())) {
            text += VObj::ToUtf8(read->text);
        }
    }
    return text;
}

/// A document with as many pages, which goes with this object. On the disk most of the time is that of the disk.
struct CPages {
    CPages(PIX* drawn, int32_t count) {
        // The flags are set before the document is created. All its pages are then made from the
        // one image, so that they cost the same to read.
        document->SetSettingsFlags({TDocumentSettingsFlag::SingleUser});
        document->Create(folder.path);
        const auto image = MakeDocument(drawn)->GetImage();
        for (int32_t i = 0; i < count; ++i) {
            CPageCreateData data;
            data.preparedImage.imageDocument = MakeImageDocument(image);
            data.preparedImage.facts.format = GetImageFormat(*data.preparedImage.imageDocument->GetImageDocument());
            CBatchLock lock(*document);
            document->Pages().CreatePage({}, data);
            lock.Unlock();
        }
    }
    // The body of the destructor runs before the members go, so the document is closed while its
    // folder still exists.
    ~CPages() { document->Close(); }

    // Declared before the document and therefore destroyed after it, which deletes the directory
    // last.
    const CFolder folder;
    const VObj::CPtr<CBatch> document = VObj::Make<CBatch>();
};

// Time on the clock and not of the processor, since the work lies in other processes.
double MeasureTime(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count();
}

/// The recogniser alone, in as many processes.
void ReadInProcesses(const VObj::CPtr<ImageDocument::IImageDocument>& picture, int32_t pagesOfEach) {
    for (int32_t i = 0; i < WorkerCount; ++i) {
        // Each child makes its own session after the fork, so the time for that counts too. It has
        // to end with _exit: otherwise it would go on with the loop, fork children of its own and
        // then run the rest of the bench.
        if (fork() == 0) {
            const auto recognizer = VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession");
            for (int32_t page = 0; page < pagesOfEach; ++page) {
                ReadOurWay(picture, recognizer);
            }
            _exit(0);
        }
    }
    // Waits until no child is left, when wait answers -1. It takes any child of this process, so
    // nothing else may be running as one at this point.
    while (wait(nullptr) > 0) {
    }
}

const CSubject reading("reading", [] {
    const std::vector<std::string> lines = MakeText();
    const CPix drawn = DrawPage(lines);

    const CPages one(drawn.get(), 1);
    Read(*one.document, {}, false);  // prepares the picture
    const auto page = one.document->Pages().GetPages().front();
    VObj::CPtr<ImageDocument::IImageDocument> prepared;
    {
        // The lock is needed to ask the page for its picture. The pointer keeps the picture for
        // use after the lock is gone.
        const CBatchPagesLock lock(*page);
        prepared = page->GetImageDocument()->GetImageDocument();
    }
    const auto recognizer = VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession");
    std::string read;
    CTimes times;
    for (int32_t round = 0; round < 3; ++round) {
        // The page was read once above, so the request has to ask for both steps again. The other
        // side gets the picture that this first reading prepared, which leaves the document's own
        // work as the difference.
        MeasureProcessor(times.ours,
                         [&] { Read(*one.document, {.analyzesAnew = true, .recognizesAnew = true}, false); });
        MeasureProcessor(times.others, [&] { read = ReadOurWay(prepared, recognizer); });
    }
    Report("Read a page in a document / by the recogniser alone", times, 1.02);
    // Our text is taken from the document's page, the other from the last round of the recogniser.
    std::printf("    wrong letters of a hundred %25.2f    %9.2f\n", CountErrors(GetText(*page), lines),
                CountErrors(read, lines));

    constexpr int32_t pagesOfEach = 6;
    const CPages large(drawn.get(), WorkerCount * pagesOfEach);
    // All 8 processes read 6 pages, so the time on the clock is divided by 48. As they run side by
    // side, a page seems to take less than it does in a single process.
    times.others = MeasureTime([&] { ReadInProcesses(prepared, pagesOfEach); }) / (WorkerCount * pagesOfEach);
    const auto workers = VObj::CreateObject<IBackgroundProcessesManager>(u"Kavari.BackgroundProcessesManager");
    workers->SetProcessCount(WorkerCount);
    times.ours = MeasureTime([&] { Read(*large.document, {}, true); }) / (WorkerCount * pagesOfEach);
    Report("A page by 8 workers / by 8 processes of the recogniser", times, 1.1);

    constexpr int32_t smallCount = 10'000;
    // An empty white picture of 60 by 40 leaves next to nothing to recognise, so what remains is
    // the handling of pages.
    const CPix small = Own(pixCreate(60, 40, 8));
    pixSetAllArbitrary(small.get(), 255);
    const CPages many(small.get(), smallCount);
    // Takes the answer of Read, which leaves out the sleeping and the workers' own time. There is
    // no rival here: 2000 microseconds stand in as a fixed limit.
    times = {Read(*many.document, {}, true) / smallCount, 2000};
    Report("What a page of 10,000 costs this process / 2 ms", times, 1);
    workers->StopAll();
});

}  // namespace
