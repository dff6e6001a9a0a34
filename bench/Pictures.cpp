/*
 * Races three steps for each kind of picture: reading its file, reading it and storing a document,
 * and loading that document. ComparePictures draws one scan, writes it in the kind's format as the
 * file "page", and lets both sides start from that file. The order of the races matters, as the
 * second leaves behind the stored document and the file "copy" that the third may read.
 */
#include "Bench.h"
#include "Scans.h"

#include <DocumentProcessing/IDocumentSaver.h>
#include <DocumentProcessing/IImageDocumentEditor.h>

#include <leptonica/allheaders.h>

#include <array>
#include <string>

/// The picture of a page, A4 at 300 dots per inch, read from its file, stored and loaded with its document, against the
/// image library alone. Files lie in memory.
namespace {

using namespace Bench;

// pixRead decodes the whole picture and hands over a PIX that has to be destroyed, or the rounds
// would pile them up. A failed read gives null and stops the bench here, as it would otherwise
// pass for a very quick one.
void ReadWithLibrary(const std::string& path) {
    PIX* pix = pixRead(path.c_str());
    VObj::Verify(pix != nullptr);
    pixDestroy(&pix);
}

struct CKind {
    const char* name;
    Image::EColorType type;
    Image::EFileFormat file;
    int32_t libraryFormat;
};
// Both formats of an entry have to name the same encoding, or the two sides would store different
// things. The Group 4 format of the last entry takes pictures of one bit per pixel, which is what
// its colour type gives.
constexpr CKind Kinds[] = {
    {"colour JPEG", Image::EColorType::Color, Image::EFileFormat::Jpeg, IFF_JFIF_JPEG},
    {"colours", Image::EColorType::Color, Image::EFileFormat::Png, IFF_PNG},
    {"grey", Image::EColorType::Gray, Image::EFileFormat::Png, IFF_PNG},
    {"black and white", Image::EColorType::BlackAndWhite, Image::EFileFormat::Tiff, IFF_TIFF_G4},
};

void ComparePictures(const CKind& kind) {
    constexpr int rounds = 5;
    const CFolder folder;
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    const auto saver = VObj::CreateObject<ImageDocument::IDocumentSaver>(u"DocumentProcessing.DocumentSaver");
    const auto tools =
        VObj::CreateObject<ImageDocument::ILegacyDocumentTools>(u"DocumentProcessing.LegacyDocumentTools");
    const auto storage =
        VObj::CreateObject<ImageDocument::IFolderDocumentStorage>(u"DocumentProcessing.FolderDocumentStorage");
    storage->SetFolder(folder / u"Image");
    CScan scan;
    const auto info = services->MakeInfo(CScan::Size, 300, 300);
    // CScan can be fetched in colour and in grey, so the cast picks the overload. The scan is
    // drawn in colour for all kinds and converted when the file is written.
    const auto colors = services->FromRows(*info, static_cast<Image::IRGBImageFetcher&>(scan));
    const std::string name = kind.name;
    const std::string file = folder.Native(u"page");
    Write(*colors->ConvertTo(kind.type), kind.file, folder / u"page");

    // pixRead always decodes, so this side has to ask for the pixels as well.
    const auto read = [&](int) { services->Open(folder / u"page", nullptr)->GetPageImage(0)->GetPixels(); };
    // Ours also finds out whether the file is whole, and has a small picture then.
    Bench::Report(("Read a page's file, " + name).c_str(),
                  Bench::Race(rounds, 1, read, [&](int) { ReadWithLibrary(file); }), 1.7);

    // Decoded once, outside the timing, to be what the library writes in each round. The round
    // still reads the file anew, so that it pays for reading as our side does.
    PIX* pix = pixRead(file.c_str());
    const bool isPlain = kind.type == Image::EColorType::BlackAndWhite;
    const auto store = [&](int) {
        saver->Save(*tools->Make(services->Open(folder / u"page", nullptr)->GetPageImage(0)), storage, 0);
    };
    const auto storeWithLibrary = [&](int) {
        ReadWithLibrary(file);
        VObj::Verify(pixWrite(folder.Native(u"copy").c_str(), pix, kind.libraryFormat) == 0);
    };
    Bench::Report(("Read it and store its document, " + name).c_str(), Bench::Race(rounds, 1, store, storeWithLibrary),
                  1);
    // For a JPEG the library loads the first file again. For the other kinds it loads "copy",
    // which exists because the store race has run.
    const bool isKept = kind.file == Image::EFileFormat::Jpeg;
    const std::string copy = isKept ? file : folder.Native(u"copy");
    const auto load = [&](int) { saver->Load(storage)->GetImage()->GetPixels(); };
    Bench::Report(("Load the document, " + name).c_str(),
                  Bench::Race(rounds, 1, load, [&](int) { ReadWithLibrary(copy); }), 1.3);
    pixDestroy(&pix);
}

}  // namespace

static Bench::CSubject pictures("pictures", [] {
    for (const CKind& kind : Kinds) {
        ComparePictures(kind);
    }
});
