/// Pages on their way to another document, in a package of the example host, against copies of the document's folder.
/// Both have reached the disk in the end.

#include "Bench.h"
#include "Host.h"
#include "ReadDocuments.h"

#include <VObj/Files/SystemCalls.h>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

namespace {

using namespace Kavari;

constexpr int ManyPages = 1000;
constexpr int FewPages = 10;

// Opening and closing the document are within this function, so they count in the race and in the
// memory.
void Pack(const VObj::CUnicodeString& folder, const VObj::CUnicodeString& package) {
    const auto document = VObj::Make<CBatch>();
    document->Open(folder);
    Host::Pack(*document, document->GetPages().GetAllPages(), package);
    document->Close();
}

// Creates the document it unpacks into, so callers name a new folder for each call: after the
// round in the race, after the package in the memory run.
void Unpack(const VObj::CUnicodeString& package, const VObj::CUnicodeString& folder) {
    const auto document = VObj::Make<CBatch>();
    document->Create(folder);
    Host::Unpack(*document, package);
    document->Close();
}

/// The most that a process of its own takes for the work, in KB.
template <class Work>
double MeasureMemory(Work&& work) {
    // The peak of a process never goes down again, so work measured in this one would hide
    // whatever came after it with a smaller peak.
    const pid_t child = fork();
    if (child == 0) {
        work();
        // Leaves without exit handlers, static destructors or a flush of the output buffers, all
        // of which the child has inherited and the parent still needs to run for itself.
        _exit(EXIT_SUCCESS);
    }
    int status = 0;
    rusage usage{};
    // Gives the usage of this one child, where the total for all children would keep the largest
    // of them.
    wait4(child, &status, 0, &usage);
    VObj::Verify(status == 0);
    return static_cast<double>(usage.ru_maxrss);
}

const Bench::CSubject portable("portable", [] {
    // Not in memory, the default of CFolder, because the time to reach the disk is part of the
    // races.
    const Bench::CFolder folder(u"/tmp");
    const VObj::CUnicodeString few = folder / u"few";
    const VObj::CUnicodeString many = folder / u"many";
    // The documents stay in the folder when the child ends, while the memory it took to make 1,000
    // pages goes with it. The figure returned is not needed.
    MeasureMemory([&] {  // a process is given what its parent ever took
        const auto scan = Bench::DrawScan(Image::EColorType::BlackAndWhite);
        Bench::MakeReadDocument(few, FewPages, scan);
        Bench::MakeReadDocument(many, ManyPages, scan);
    });
    // A copy needs a name not yet taken. Round 0 makes "copy0" in the pack race, and "copy3" in
    // the unpack race, which adds the 3 rounds to its number.
    const auto copyFolder = [&](int round) {
        const VObj::CUnicodeString copy = u"copy" + VObj::UnicodeStr(round);
        std::filesystem::copy(folder.Native(u"many"), folder.Native(copy), std::filesystem::copy_options::recursive);
        VObj::SystemCalls::SyncFileSystemOf(folder / copy);
    };
    const auto memory = [&](const VObj::CUnicodeString& document, VObj::CUnicodeStringView name) {
        const VObj::CUnicodeString package = folder / name;
        return MeasureMemory([&] {
            Pack(document, package);
            Unpack(package, package + u".unpacked");
        });
    };
    // A hundred times the pages may take half as much memory again, which fails if the pages are
    // held together rather than passed on one by one.
    Bench::Report("Memory for 1,000 packed pages, against 10", {memory(many, u"m"), memory(few, u"f")}, 1.5);
    constexpr int rounds = 3;
    // The pack race writes this package and the unpack race reads it, so they have to run in this
    // order.
    const VObj::CUnicodeString package = folder / u"package";
    Bench::Report("Pack a page, against copying its document",
                  Bench::Race(
                      rounds, ManyPages, [&](int) { Pack(many, package); }, copyFolder),
                  2);
    Bench::Report("Unpack a page, against copying its document",
                  Bench::Race(
                      rounds, ManyPages, [&](int round) { Unpack(package, folder / VObj::UnicodeStr(round)); },
                      [&](int round) { copyFolder(rounds + round); }),
                  2);
});

}  // namespace
