/// The folder "auxData" holds a container, "auxInfo.hdr" and "auxInfo.dat". Its stream 0 says where the rest is:
///
///     version         0
///     pages           a CMap from identifiers of PDF files to lists of int32, which say nothing today
///     streams         a CMap from such identifiers to the numbers of their streams
///
/// The stream of a PDF file:
///
///     version         0
///     page records    count as int32; for each an object
///     the file        as "Brisca.DocumentAuxData" stores it
///     the pages       as "Brisca.PageAuxData" stores them, one for each record

#include "Document/OldVersions/OldAuxData.h"

#include "Document/Batch/Batch.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Storage/BatchPageStorageAuxData.h"
#include "Foundation/Serialization/MultiFileFile.h"
#include "Layout/OldVersions/OldObjects.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

using CAuxDataPtr = VObj::CPtr<AuxInfo::IDocumentAuxData>;

struct COldAuxDataTables {
    VObj::CMap<CGuidBasedIdentifier, VObj::CArray<int32_t>> pages;
    VObj::CMap<CGuidBasedIdentifier, int32_t> streams;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(pages, streams);
    }
};

CAuxDataPtr LoadOldAuxData(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    VObj::CArray<int32_t> pageNumbers;
    for (std::size_t left = archive.CheckCount(archive.Load<int32_t>(), 1); left > 0; --left) {
        const auto info = OldVersions::ReadObjectAs<CBatchPageOldAuxDataSerializationInfo>(archive);
        archive.Check(static_cast<bool>(info));
        pageNumbers.push_back(info->pageNumber);
    }
    auto file = VObj::CreateObject<AuxInfo::IDocumentAuxData>(u"Brisca.DocumentAuxData");
    archive.Serialize(*file);
    for (const int32_t number : pageNumbers) {
        auto part = VObj::CreateObject<AuxInfo::IPageAuxData>(u"Brisca.PageAuxData");
        archive.Serialize(*part);
        file->SetPage(number, std::move(part));
    }
    return file;
}

class COldAuxData {
public:
    explicit COldAuxData(VObj::CUnicodeStringView folder) {
        const VObj::CUnicodeString headerPath = FileSystem::MergePath(folder, u"auxInfo.hdr");
        const VObj::CUnicodeString dataPath = FileSystem::MergePath(folder, u"auxInfo.dat");
        if (FileSystem::AccessFile(headerPath) && FileSystem::AccessFile(dataPath)) {
            constexpr int32_t timeout = 10000;
            container.Open(headerPath, dataPath, VObj::EOpen::Read, VeskTools::CBusyFileAccessSettings(timeout));
            VObj::CMemoryFile stream = container.ReadStream(0);
            tables = VObj::CArchive(stream, VObj::CArchive::EDirection::Loading).Load<COldAuxDataTables>();
        }
    }

    /// Null when there is none, or it can't be read.
    CAuxDataPtr Find(const CGuidBasedIdentifier& id) {
        const auto stream = tables.streams.find(id);
        if (id.IsNull() || stream == tables.streams.end()) {
            return nullptr;
        }
        const auto [place, isNew] = files.try_emplace(id);
        if (isNew) {
            areAllRead &= VObj::WarnAndContinue([&] {
                VObj::CMemoryFile file = container.ReadStream(static_cast<uint32_t>(stream->second));
                VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
                place->second = LoadOldAuxData(archive);
            });
        }
        return place->second;
    }
    bool AreAllRead() const noexcept { return areAllRead; }

private:
    CMultiFileFile container;
    COldAuxDataTables tables;
    VObj::CMap<CGuidBasedIdentifier, CAuxDataPtr> files;
    bool areAllRead = true;
};

}  // namespace

void ConvertOldAuxData(CBatch& document) noexcept {
    VObj::WarnAndContinue([&] {
        const VObj::CUnicodeString folder = FileSystem::MergePath(document.GetFolder(), u"auxData");
        if (FileSystem::GetEntryType(folder) != FileSystem::EEntryType::Folder) {
            return;
        }
        bool areAllRead = false;
        {
            COldAuxData old(folder);
            for (const auto& page : MakeBatchPagesArray(document.GetPages().GetAllPages())) {
                const CBatchPageAuxData place = page->GetAttributes().picture.auxData;
                if (const CAuxDataPtr file = old.Find(place.documentId)) {
                    CBatchPagesLock lock(*page);
                    page->SetAuxData(StoreDocumentAuxData(file),
                                     VObj::Make<CBufferedObject>(file->FindPage(place.pageIndex).Get()));
                    lock.Release();  // raises when it can't be stored
                }
            }
            areAllRead = old.AreAllRead();
        }
        if (areAllRead) {
            FileSystem::DelTree(folder);
        }
    });
}

}  // namespace Kavari
