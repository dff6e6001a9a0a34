/// Scans become pages of a document on the disk, are shown and turned, against copying files and the image library
/// alone.

#include "Bench.h"
#include "Document/Batch/Batch.h"
#include "Document/Pages/BatchPages.h"
#include "Scans.h"

#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImageDocumentContainer.h>
#include <Kavari/ImageOperations.h>

#include <VObj/Undo/UndoManager.h>

#include <leptonica/allheaders.h>

#include <cstdio>
#include <filesystem>

namespace {

using namespace Bench;
using namespace Kavari;

// Number of copies that WriteScans makes, and the divisor by which Race turns the time of a round
// into the time of one scan. The two must agree, or the figure is no longer that of one item.
constexpr int PageCount = 100;

// The settings are fetched, changed in one field and set again before Create, so that the document
// has CopyAll from its first page on. Creating it in the opposite order would begin it with the
// default mode.
VObj::CPtr<CBatch> CreateDocument(const VObj::CUnicodeString& folder) {
    auto document = VObj::Make<CBatch>();
    CDocumentSettings settings = document->GetSettings();
    settings.sourceImageMode = TSourceImageMode::CopyAll;
    document->SetSettings(settings);
    document->Create(folder);
    return document;
}

/// Copies that differ in what follows the image, as other scans do in size.
VObj::CArray<VObj::CUnicodeString> WriteCopies(const CFolder& folder, const VObj::CUnicodeString& path, int count) {
    VObj::CFile image(path, VObj::EOpen::Read);
    const auto bytes = image.ReadToEnd<VObj::CBytes>();
    VObj::CArray<VObj::CUnicodeString> paths;
    for (int i = 0; i < count; ++i) {
        paths.push_back(folder / (u"copy" + VObj::UnicodeStr(i) + VObj::FileSystem::GetExt(path)));
        VObj::CFile file(paths.back(), VObj::EOpen::Create);
        file.Write(bytes.data(), bytes.size());
        // Copy i gets i + 1 further bytes: the first is one byte longer than the image, the
        // hundredth 100 bytes. So no two copies have the same size, while the image at their
        // beginning stays the same.
        file.Write(VObj::CBytes(static_cast<std::size_t>(i + 1)).data(), static_cast<std::size_t>(i + 1));
    }
    return paths;
}

VObj::CArray<VObj::CUnicodeString> WriteScans(const CFolder& folder) {
    CScan scan;
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    const auto info = services->MakeInfo(CScan::Size, 300, 300);
    Write(*services->FromRows(*info, static_cast<Image::IRGBImageFetcher&>(scan)), Image::EFileFormat::Jpeg,
          folder / u"scan.jpg");
    // The list holds the copies alone. The scan.jpg they are made from stays in the folder but is
    // not added to a document.
    return WriteCopies(folder, folder / u"scan.jpg", PageCount);
}

void ReadHeader(const std::string& path) {
    l_int32 width = 0;
    // pixReadHeader returns 0 on success and takes null for what the caller does not want. The
    // width is asked for to see that the header really was read.
    VObj::Verify(pixReadHeader(path.c_str(), nullptr, &width, nullptr, nullptr, nullptr, nullptr) == 0 && width > 0);
}

void AddScans(const VObj::CArray<VObj::CUnicodeString>& paths, const CFolder& folder) {
    const auto name = [](VObj::CUnicodeStringView kind, int round) {
        return VObj::CUnicodeString(kind) + VObj::UnicodeStr(round);
    };
    const auto copy = [&](int round) {
        // Each round needs its own folder, copies0 to copies2, because copy_file throws when the
        // target exists.
        const std::filesystem::path target = folder.Native(name(u"copies", round));
        std::filesystem::create_directory(target);
        for (const VObj::CUnicodeString& path : paths) {
            const std::filesystem::path source = VObj::ToUtf8(path);
            std::filesystem::copy_file(source, target / source.filename());
            ReadHeader(target / source.filename());
        }
    };
    // Keeps the documents of all rounds until the function ends, so that releasing them does not
    // count as time of adding.
    std::vector<VObj::CPtr<CBatch>> documents;
    const auto add = [&](int round) {
        documents.push_back(CreateDocument(folder / name(u"document", round)));
        documents.back()->GetProcessor().AddImageFiles(paths, {});
    };
    Report("Add a scan, against copying its file", Race(3, PageCount, add, copy), 1.3);
}

void AddToMany(const CFolder& folder) {
    constexpr int few = 100;
    constexpr int many = 10000;
    const CFolder files;  // in memory: what grows is the document
    const auto creator = VObj::CreateObject<Image::IImagesCreator>(u"Image.ImagesCreator");
    Write(*creator->CreateImage(Image::EColorType::Gray, {9, 9}, 300), Image::EFileFormat::Png, files / u"page.png");
    // 10,100 files: the first 10,000 fill the large document, and the last 100 are new to both
    // documents.
    const auto paths = WriteCopies(files, files / u"page.png", many + few);
    const auto part = [&](int first, int count) {
        return VObj::CArray<VObj::CUnicodeString>(paths.begin() + first, paths.begin() + first + count);
    };
    const auto small = CreateDocument(folder / u"small");
    const auto large = CreateDocument(folder / u"large");
    small->GetProcessor().AddImageFiles(part(0, few), {});
    large->GetProcessor().AddImageFiles(part(0, many), {});
    // One round of 100 pages, with the same files on both sides, so that only the size of the
    // document differs. The large one grows from 10,000 to 10,100 pages, the small one from 100 to
    // 200.
    Report("Add a page, to 10,000 against 100",
           Race(
               1, few, [&](int) { large->GetProcessor().AddImageFiles(part(many, few), {}); },
               [&](int) { small->GetProcessor().AddImageFiles(part(many, few), {}); }),
           1.5);
}

void ShowAndTurn(const VObj::CUnicodeString& scan, const CFolder& folder) {
    const auto document = CreateDocument(folder / u"shown");
    const VObj::CArray<VObj::CUnicodeString> paths(10, scan);
    const auto pages = document->GetProcessor().AddImageFiles(paths, {});
    document->GetPages().LockAndUnlockPages(pages, {});
    // Asks for each image once while the pages are locked, ahead of the timed rounds.
    for (const auto& page : pages) {
        page->GetImageDocument();
    }
    document->GetPages().LockAndUnlockPages({}, pages);
    const auto pageCount = static_cast<int>(pages.size());
    int32_t side = 200;
    const CTimes previews = Race(
        3, pageCount,
        [&](int) {
            // The three rounds ask for sides of 201, 202 and 203, so none can be served with a
            // preview of an earlier round's size.
            ++side;
            for (const auto& page : pages) {
                VObj::Verify(page->GetPreview({side, side}, false).has_value());
            }
        },
        [](int) {});
    // The second work of this race is empty and its time is dropped. The limit of 5,000
    // microseconds takes its place, so a ratio of up to 1 means that a preview keeps within 5 ms.
    Report("A page's preview, against 5 ms", {previews.ours, 5000}, 1);

    const VObj::CPtr<IDocumentPage>& page = pages.front();
    const auto manager = VObj::Make<Undo::CUndoManager>();
    document->GetPages().LockAndUnlockPages({page}, {});
    page->SetUndoManager(manager.Get());
    page->GetImageDocument();
    PIX* pix = pixRead(VObj::ToUtf8(scan).c_str());
    // Undoing the turn brings the page back, so each of the five rounds begins with the same
    // image. The manager must be set at the page before this.
    const auto turn = [&](int) {
        page->ModifyImage(TImageOperation::RotateClockwise, nullptr);
        manager->Undo();
    };
    const auto turnWithLibrary = [&](int) {
        // The 1 means clockwise, as in the other work. The result is a new image and the source
        // stays as it was, so nothing needs to be undone here, but the result must be destroyed
        // each round.
        PIX* turned = pixRotate90(pix, 1);
        // Nothing is lost by an edit.
        VObj::Verify(pixWrite(folder.Native(u"turned.png").c_str(), turned, IFF_PNG) == 0);
        pixDestroy(&turned);
    };
    Report("Turn a page and undo it", Race(5, 1, turn, turnWithLibrary), 1.5);
    pixDestroy(&pix);
    // The manager is local to this function, so the page lets go of it before the function ends.
    page->SetUndoManager(nullptr);
    document->GetPages().LockAndUnlockPages({}, {page});
}

const CSubject adding("adding", [] {
    const CFolder folder(u"/tmp");
    const auto paths = WriteScans(folder);
    AddScans(paths, folder);
    ShowAndTurn(paths.front(), folder);
    AddToMany(folder);
});

}  // namespace
