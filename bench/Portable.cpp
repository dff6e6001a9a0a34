/// Pages on their way to another document, in a package of the example host, against copies of the document's folder.
/// Both have reached the disk in the end.

#include "Bench.h"
#include "Document/Image/ImageLoadData.h"
#include "Document/Pages/PageLocks.h"
#include "Host.h"
#include "Scans.h"
#include "support/PageTexts.h"

#include <VObj/Files/SystemCalls.h>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

namespace {

using namespace Kavari;

constexpr int ManyPages = 1000;
constexpr int FewPages = 10;

/// 3,000 letters on each page, and a scan.
void MakeRecognizedDocument(const VObj::CUnicodeString& folder, int pageCount) {
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    Bench::CScan scan;
    const auto image =
        services
            ->FromRows(*services->MakeInfo(Bench::CScan::Size, 300, 300), static_cast<Image::IGrayImageFetcher&>(scan))
            ->ConvertTo(Image::EColorType::BlackAndWhite);
    std::vector<Tests::CSampleLine> lines;
    for (int i = 0; i < 50; ++i) {
        lines.push_back({u"Every line of this page has sixty letters and some blanks more", 300, 300 + 60 * i});
    }
    const auto document = VObj::Make<CBatch>();
    document->Create(folder);
    for (int i = 0; i < pageCount; ++i) {
        CPageCreateData data;
        data.preparedImage.imageDocument = MakeImageDocument(image);
        data.preparedImage.facts.format = GetImageFormat(*data.preparedImage.imageDocument->GetImageDocument());
        CBatchLock lock(*document);
        const auto page = document->Pages().CreatePage({}, data);
        lock.Unlock();
        const CBatchPagesLock held(*page);
        CLayoutSupport().SetRecognized(Tests::AddBlock(*page, 1), true);
        page->GetTextStorage()->SetRecognizedText(Tests::IdOf(1), Tests::Recognized(lines),
                                                  Synthesis::TParagraphExtraction::SingleLines);
    }
    document->Close();
}

void Pack(const VObj::CUnicodeString& folder, const VObj::CUnicodeString& package) {
    const auto document = VObj::Make<CBatch>();
    document->Open(folder);
    Host::Pack(*document, document->GetPages().GetAllPages(), package);
    document->Close();
}

void Unpack(const VObj::CUnicodeString& package, const VObj::CUnicodeString& folder) {
    const auto document = VObj::Make<CBatch>();
    document->Create(folder);
    Host::Unpack(*document, package);
    document->Close();
}

/// The most that a process of its own takes for the work, in KB.
template <class Work>
double MeasureMemory(Work&& work) {
    const pid_t child = fork();
    if (child == 0) {
        work();
        _exit(EXIT_SUCCESS);
    }
    int status = 0;
    rusage usage{};
    wait4(child, &status, 0, &usage);
    VObj::Verify(status == 0);
    return static_cast<double>(usage.ru_maxrss);
}

const Bench::CSubject portable("portable", [] {
    const Bench::CFolder folder(u"/tmp");
    const VObj::CUnicodeString few = folder / u"few";
    const VObj::CUnicodeString many = folder / u"many";
    MakeRecognizedDocument(few, FewPages);
    MakeRecognizedDocument(many, ManyPages);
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
    Bench::Report("Memory for 1,000 packed pages, against 10", {memory(many, u"m"), memory(few, u"f")}, 1.5);
    constexpr int rounds = 3;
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
