/// Pages on their way from one document to another, in one file:
///
///     version          1
///     parts            objects, each "Kavari.BufferedObject"
///     contents         where they lie, see `CContents`
///     place            int64: where the contents begin
///
/// Each part, and the contents, are a checksum and the bytes that it is of.

#include "Host.h"
#include "Progress.h"

#include <Kavari/IPortableDocumentManager.h>

#include <VObj/Archive/Archive.h>
#include <VObj/Files/Checksum.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/MemoryFile.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Host {

using namespace Kavari;
using VObj::CArchive;

static constinit const VObj::TError<0> HasPages{u"HOST_HAS_PAGES",
                                                u"The document has pages. Unpack into a folder of its own."};

namespace {

/// The place of a part in the file; 0 for none.
using CPlace = int64_t;

struct CPackedPage {
    CPlace attributes = 0;
    CPlace imageDocument = 0;
    CPlace ocrData = 0;
    CPlace pageAuxData = 0;
    CPlace propertySet = 0;
    int32_t documentAuxDataIndex = -1;
    int32_t sourceImageIndex = -1;

    void Serialize(CArchive& archive) {
        archive.Serialize(attributes, imageDocument, ocrData, pageAuxData, propertySet, documentAuxDataIndex,
                          sourceImageIndex);
    }
};

struct CContents {
    CPlace options = 0;
    CPlace ocrData = 0;
    VObj::CArray<CPlace> documentAuxData;
    VObj::CArray<CPlace> sourceImages;
    VObj::CArray<CPackedPage> pages;

    void Serialize(CArchive& archive) { archive.Serialize(options, ocrData, documentAuxData, sourceImages, pages); }
};

/// Has the step write into memory, and then writes that. Pages are to come whole or not at all, and most of their data
/// can't tell that something is wrong.
template <class Step>
void WriteChecked(CArchive& archive, const Step& step) {
    VObj::CMemoryFile file;
    CArchive inner(file, CArchive::EDirection::Storing);
    step(inner);
    inner.Close();
    const VObj::CBytes& bytes = file.Bytes();
    archive.Store(VObj::Checksum(bytes));
    archive.Store(bytes);
}
template <class Step>
auto ReadChecked(CArchive& archive, const Step& step) {
    const auto checksum = archive.Load<uint64_t>();
    VObj::CMemoryFile file(archive.Load<VObj::CBytes>(), archive.Name());
    archive.Check(checksum == VObj::Checksum(file.Bytes()));
    CArchive inner(file, CArchive::EDirection::Loading);
    return step(inner);
}

VObj::CPtr<IPortableDocumentManager> GetManager() {
    return VObj::CreateObject<IPortableDocumentManager>(u"Kavari.PortableDocumentManager");
}

/// Writes one page after the other, so that memory for one is enough.
class CPacker {
public:
    explicit CPacker(CArchive& packageArchive) : archive(packageArchive) {}

    void AddDocument(IDocument& document) {
        contents.options = Write(manager->CreatePortableDocumentOptions(document));
        contents.ocrData = Write(manager->CreatePortableDocumentOcrData(document));
    }

    /// Pages that were made from one source share its file. An edited page may have given it up, and so is asked alone.
    void AddPage(IDocumentPage& page) {
        CSource& source = sources[page.GetGuid()];
        CPortableDataFlags flags{TPortableDataFlag::SourcePassword};
        const CSinglePortablePage parts = manager->CreatePortablePageParts(
            page, TPortableImageMode::Folder, flags.Set(TPortableDataFlag::SourceImages, source.image < 0));
        Share(source.documentAuxData, contents.documentAuxData, parts.sources.documentAuxData);
        Share(source.image, contents.sourceImages, parts.sources.sourceImage);
        contents.pages.push_back({.attributes = Write(parts.page.attributes),
                                  .imageDocument = Write(parts.page.imageDocument),
                                  .ocrData = Write(parts.page.ocrData),
                                  .pageAuxData = Write(parts.page.pageAuxData),
                                  .propertySet = Write(parts.page.propertySet),
                                  .documentAuxDataIndex = source.documentAuxData,
                                  .sourceImageIndex = source.image});
    }

    void Finish() {
        const CPlace place = archive.Position();
        WriteChecked(archive, [&](CArchive& inner) { inner.Serialize(contents); });
        archive.Store(place);
    }

private:
    /// Where its parts lie in the contents.
    struct CSource {
        int32_t documentAuxData = -1;
        int32_t image = -1;
    };

    const VObj::CPtr<IPortableDocumentManager> manager = GetManager();
    CArchive& archive;
    CContents contents;
    VObj::CMap<VObj::CGuid, CSource> sources;

    CPlace Write(const CPortablePart& part) {
        const CPlace place = part ? archive.Position() : 0;
        if (part) {
            WriteChecked(archive, [&](CArchive& inner) { inner.WriteObject(part.Get()); });
        }
        return place;
    }

    void Share(int32_t& index, VObj::CArray<CPlace>& places, const CPortablePart& part) {
        if (index < 0 && part) {
            index = static_cast<int32_t>(places.size());
            places.push_back(Write(part));
        }
    }
};

/// Reads each part when it is asked for.
class CUnpacker final : public IPortableDocumentPartsProvider {
public:
    /// Packages of all versions end alike, so that no other file is taken for one of a newer version.
    explicit CUnpacker(const VObj::CUnicodeString& path) : file(path, VObj::EOpen::Read) {
        CPlace place = 0;
        archive.Check(end > static_cast<CPlace>(sizeof(place)));
        archive.Seek(end - static_cast<CPlace>(sizeof(place)));
        archive.Serialize(place);
        Seek(place);
        ReadChecked(archive, [&](CArchive& inner) {
            archive.Seek(0);
            archive.SerializeVersion(1, 1);
            inner.Serialize(contents);
        });
    }

    /// All but the parts that can be asked for.
    CPortableDocument GetDocument() {
        CPortableDocument document;
        document.options = Read(contents.options);
        document.ocrData = Read(contents.ocrData);
        document.documentAuxData.resize(contents.documentAuxData.size());
        document.sourceImages.resize(contents.sourceImages.size());
        for (const CPackedPage& packed : contents.pages) {
            CPortableDocumentPage& page = document.pages.emplace_back();
            page.documentAuxDataIndex = packed.documentAuxDataIndex;
            page.sourceImageIndex = packed.sourceImageIndex;
        }
        return document;
    }

    CPortablePart GetPortablePart(int32_t pageIndex, TPortablePagePartKind kind) override {
        const CPackedPage& page = contents.pages.at(static_cast<std::size_t>(pageIndex));
        switch (kind) {
            case TPortablePagePartKind::Attributes:
                return Read(page.attributes);
            case TPortablePagePartKind::ImageDocument:
                return Read(page.imageDocument);
            case TPortablePagePartKind::OcrData:
                return Read(page.ocrData);
            case TPortablePagePartKind::PageAuxData:
                return Read(page.pageAuxData);
            case TPortablePagePartKind::DocumentAuxData:
                return Read(contents.documentAuxData.at(static_cast<std::size_t>(page.documentAuxDataIndex)));
            case TPortablePagePartKind::SourceImage:
                return Read(contents.sourceImages.at(static_cast<std::size_t>(page.sourceImageIndex)));
            case TPortablePagePartKind::PropertySet:
                return Read(page.propertySet);
        }
        return nullptr;
    }

private:
    VObj::CFile file;
    CArchive archive{file, CArchive::EDirection::Loading};
    const CPlace end = archive.Length();
    CContents contents;

    void Seek(CPlace place) {
        archive.Check(place > 0 && place < end);
        archive.Seek(place);
    }

    CPortablePart Read(CPlace place) {
        if (place == 0) {
            return nullptr;
        }
        Seek(place);
        const auto isPart = [](const VObj::IObject& object) {
            return VObj::GetObjectClassName(object) == u"Kavari.BufferedObject";
        };
        return ReadChecked(archive, [&](CArchive& inner) { return inner.ReadObject(isPart); });
    }
};

/// What killed runs have left of their packages, which may be large. New files of a document are called so, too.
void RemoveLeftovers(const VObj::CUnicodeString& path) {
    const VObj::CUnicodeString folder = VObj::FileSystem::GetDrivePath(VObj::FileSystem::CanonicalizePath(path));
    if (VObj::FileSystem::List(folder, u"header.*").empty()) {
        VObj::FileSystem::RemoveLeftovers(folder);
    }
}

}  // namespace

void Pack(IDocument& document, const CDocumentPagesArray& pages, const VObj::CUnicodeString& path) {
    const CInterruptible interruptible;
    VObj::CReplacedFile file(path);
    RemoveLeftovers(path);
    file.MakePrivate();  // it has the passwords of PDF files
    CArchive archive(file.Content(), CArchive::EDirection::Storing);
    archive.SerializeVersion(1, 1);
    CPacker packer(archive);
    packer.AddDocument(document);
    CDocumentPagesArray held;
    const VObj::CRollback unlocking([&] { document.GetPages().LockAndUnlockPages({}, held); });
    for (const auto& page : pages) {
        CInterruptible::Check();
        document.GetPages().LockAndUnlockPages({page}, held);  // one step takes half the time of two
        held = {page};
        packer.AddPage(*page);
    }
    packer.Finish();
    archive.Close();
    file.Commit();
}

void Unpack(IDocument& document, const VObj::CUnicodeString& path) {
    if (document.GetPages().GetCount() > 0) {
        VObj::GenerateCheck(HasPages);
    }
    const auto package = VObj::Make<CUnpacker>(path);
    GetManager()->ImportDocument(document, package->GetDocument(), package.Get());
}

}  // namespace Host
