/// The pages of a document, with records of about 600 bytes, against a table of an SQLite database. Both make every
/// change permanent by itself, against a killed process but not against a loss of power.

#include "Bench.h"
#include "Database.h"
#include "Document/Batch/BatchLock.h"
#include "Document/Page/PageCreateData.h"
#include "Document/Pages/BatchPages.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>

#include <malloc.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <memory>

namespace {

using namespace Kavari;
using CClock = std::chrono::steady_clock;

// Size of a record in the SQLite table, meant to equal about what a page of the document takes.
constexpr int RecordSize = 600;
constexpr int Few = 100;
constexpr int Many = 10000;

// A document that is opened if its folder exists and created otherwise, so the same class serves
// to fill a document, to open it again and to edit it from several processes. The destructor
// closes it.
class CEditedPages {
public:
    explicit CEditedPages(const VObj::CUnicodeString& folder) {
        if (VObj::FileSystem::AccessDir(folder)) {
            document->Open(folder);
        } else {
            document->Create(folder);
        }
    }
    CEditedPages(const CEditedPages&) = delete;
    CEditedPages& operator=(const CEditedPages&) = delete;
    ~CEditedPages() { Close(); }

    void Close() {
        // Allows closing early, as the subject does with its large document; the destructor then
        // finds nothing left to do.
        if (document->IsOpen()) {
            document->Close();
        }
    }

    void Add(int count) {
        CPageCreateData data;
        // As UTF-16, 290 characters take 580 bytes, which brings a page close to RecordSize.
        data.sourceName = VObj::CUnicodeString(290, u's');
        for (int i = 0; i < count; ++i) {
            // The lock is taken anew for each page and not once around the loop, which makes every
            // page a change by itself.
            CBatchLock lock(*document);
            document->Pages().CreatePage({}, data);
            lock.Unlock();
        }
    }
    /// Reads what a list of pages shows.
    void ReadAll() const {
        std::size_t length = 0;
        for (const auto& page : document->Pages().GetPages()) {
            length += page->GetAttributes().createEvent.sourceFilePath.size() + page->GetLabel().size();
        }
        // Uses the sum, so that the reading cannot be left out as work without effect. It also
        // fails for a document without pages.
        VObj::Verify(length > 0);
    }
    void Edit(int index, int value) {
        const CBatchPagesArray page{document->Pages().GetPages()[static_cast<std::size_t>(index)]};
        // A page is locked for its change and unlocked right after it, so one call is one complete
        // edit. The first argument names the pages to lock, the second those to unlock.
        document->Pages().LockAndUnlockPages(page, CBatchPagesArray());
        page.front()->SetLabel(VObj::UnicodeStr(value));
        document->Pages().LockAndUnlockPages(CBatchPagesArray(), page);
    }
    VObj::CUnicodeString LabelOf(int index) const {
        return document->Pages().GetPages()[static_cast<std::size_t>(index)]->GetLabel();
    }
    int Count() const { return document->Pages().GetCount(); }

private:
    VObj::CPtr<CBatch> document = VObj::Make<CBatch>();
};

class CTable {
public:
    explicit CTable(const VObj::CUnicodeString& path) : database(path) {
        // The table may exist already, because the race for opening constructs this class on the
        // same file again in each round.
        database.Run("CREATE TABLE IF NOT EXISTS pages (page INTEGER PRIMARY KEY, record BLOB)");
        store = Bench::CStatement(database, "INSERT OR REPLACE INTO pages VALUES (?, ?)");
    }

    void Store(int page) {
        store.Bind(1, page);
        store.Bind(2, VObj::CBytes(RecordSize, static_cast<uint8_t>(page)));
        store.Step();
    }
    void ReadAll() {
        Bench::CStatement load(database, "SELECT record FROM pages");
        std::size_t length = 0;
        // Step answers false behind the last row, which ends the loop.
        while (load.Step()) {
            length += load.Bytes(0).size();
        }
        VObj::Verify(length > 0);
    }

private:
    Bench::CDatabase database;
    Bench::CStatement store;
};

/// How several processes do that edit pages of one document at once.
struct CShared {
    // Each process writes only its own entry, so no lock is needed. The parent reads them after
    // all have ended.
    struct CProcess {
        int edits = 0;
        double longestEdit = 0;
    };
    // A fixed array, not a vector: the entries themselves must lie in the shared memory. Its size
    // is the largest processCount that EditTogether can take.
    std::array<CProcess, 8> processes;
};

void EditUntil(CClock::time_point end, CEditedPages& pages, int page, CShared::CProcess& process) {
    for (auto start = CClock::now(); start < end;) {
        // The label is the number of the edit, counted from 1. After the last edit it equals the
        // count, which EditTogether relies on to see that no edit is lost.
        pages.Edit(page, process.edits + 1);
        ++process.edits;
        const auto now = CClock::now();
        process.longestEdit = std::max(process.longestEdit, std::chrono::duration<double>(now - start).count());
        // The end of one edit is the start of the next, so the time between them is not lost. The
        // clock is looked at only between edits, so the last one may finish after the end.
        start = now;
    }
}

/// Answers the time of an edit when each process has a page for itself.
double EditTogether(const VObj::CUnicodeString& folder, int processCount, std::chrono::seconds duration) {
    // Shared and anonymous: the children inherit this very memory and the parent sees what they
    // count. Ordinary memory would be copied by fork, and the counts would stay with the children.
    void* const memory = mmap(nullptr, sizeof(CShared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    auto& shared = *new (memory) CShared;
    // Fixed before the first fork, so that all processes stop at the same moment. Opening the
    // document is part of the duration.
    const auto end = CClock::now() + duration;
    std::vector<pid_t> ids;
    for (int i = 0; i < processCount; ++i) {
        ids.push_back(fork());
        if (ids.back() == 0) {
            {
                // The inner block closes the document before _exit, which runs no destructors.
                // Leaving by _exit also keeps the child from destroying its copies of the parent's
                // objects.
                CEditedPages pages(folder);
                EditUntil(end, pages, i, shared.processes[static_cast<std::size_t>(i)]);
            }
            _exit(EXIT_SUCCESS);
        }
    }
    for (const pid_t id : ids) {
        int status = 0;
        // All children must have ended before the counts and labels are compared. A child that
        // crashed or failed has a status other than 0.
        waitpid(id, &status, 0);
        VObj::Verify(status == 0);
    }
    // Opened only now, so the labels are those that the children left in the folder.
    const CEditedPages pages(folder);
    int edits = 0;
    double longestEdit = 0;
    for (int i = 0; i < processCount; ++i) {
        const CShared::CProcess& process = shared.processes[static_cast<std::size_t>(i)];
        VObj::Verify(pages.LabelOf(i) == VObj::UnicodeStr(process.edits));  // none is lost
        edits += process.edits;
        longestEdit = std::max(longestEdit, process.longestEdit);
    }
    munmap(memory, sizeof(CShared));
    std::printf("%d processes: %d edits, the longest took %.3f s\n", processCount, edits, longestEdit);
    // Wall time divided by the edits of all processes together: 30 s with 100,000 edits give 300
    // microseconds, even if a single edit took longer while others ran beside it.
    return std::chrono::duration<double, std::micro>(duration).count() / edits;
}

std::size_t UsedMemory() {
    const struct mallinfo2 info = mallinfo2();
    // Bytes handed out by malloc from its heaps, plus those in blocks that it mapped separately.
    // Memory obtained in other ways is not included.
    return info.uordblks + info.hblkhd;
}

const Bench::CSubject documents("documents", [] {
    const VObj::CUnicodeString folder = VObj::TempFile::NewDirInDir(u"/tmp", u"kavari-bench.");
    {
        // One small document for each round, because 100 pages double it: each goes from 100 to
        // 200 pages once. The large one takes all ten rounds and goes from 10,000 to 11,000.
        std::vector<std::unique_ptr<CEditedPages>> few;
        constexpr int rounds = 10;
        for (int i = 0; i < rounds; ++i) {
            few.push_back(std::make_unique<CEditedPages>(folder + u"/few" + VObj::UnicodeStr(i)));
            few.back()->Add(Few);
        }
        // Taken after the small documents are filled, so the difference shows the large one alone.
        const std::size_t memoryBefore = UsedMemory();
        CEditedPages many(folder + u"/many");
        many.Add(Many);
        std::printf("%d pages take %zu MB\n", Many, (UsedMemory() - memoryBefore) >> 20);
        Bench::Report("Add a page, 10,000 pages against 100",
                      Bench::Race(
                          rounds, Few, [&](int) { many.Add(Few); },
                          [&](int round) { few[static_cast<std::size_t>(round)]->Add(Few); }),
                      1.5);

        CTable table(folder + u"/table");
        // The table gets as many rows as the document has pages by now, 11,000 after the race
        // above.
        for (int page = 0; page < many.Count(); ++page) {
            table.Store(page);
        }
        Bench::Report("Edit a page, against SQLite",
                      Bench::Race(
                          100, 100,
                          [&](int round) {
                              for (int i = 0; i < 100; ++i) {
                                  // Round 42 edits pages 4,200 to 4,299, so the 100 rounds change
                                  // each of the first 10,000 pages once.
                                  many.Edit(round * 100 + i, i);
                              }
                          },
                          [&](int round) {
                              for (int i = 0; i < 100; ++i) {
                                  table.Store(round * 100 + i);
                              }
                          }),
                      5);
        // Ends the editing object, so that the rounds below open the folder afresh.
        many.Close();
        std::vector<std::unique_ptr<CEditedPages>> opened;  // closed when nobody looks at the time
        Bench::Report("Open and read 10,000 pages, against SQLite",
                      Bench::Race(
                          rounds, 1,
                          [&](int) {
                              opened.push_back(std::make_unique<CEditedPages>(folder + u"/many"));
                              opened.back()->ReadAll();
                          },
                          [&](int) { CTable(folder + u"/table").ReadAll(); }),
                      5);
        // Closes these documents before the forks, so that no child inherits an open document of
        // the folder it is about to open itself.
        opened.clear();
        const double alone = EditTogether(folder + u"/many", 1, std::chrono::seconds(5));
        // Eight processes run for longer than the single one. That does not distort the
        // comparison, since both results are times of one edit.
        const double together = EditTogether(folder + u"/many", 8, std::chrono::seconds(30));
        // Here the other figure is our own with one process, so the ratio shows what sharing a
        // document costs.
        Bench::Report("Edit a page, eight processes against one", {together, alone}, 3);
    }
    // Stands outside the block, after the documents and the table are closed.
    VObj::TempFile::DeleteDir(folder);
});

}  // namespace
