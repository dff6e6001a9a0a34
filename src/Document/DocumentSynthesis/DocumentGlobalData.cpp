/// The file "docGDS.dat":
///
///     document version    see `SerializeDocumentVersion`
///     version             int32
///     global data         as the object stores itself
///     pages               from document version 80 on: their count as int32, and the unique id of each in the order of
///                         their numbers

#include "Document/DocumentSynthesis/DocumentGlobalData.h"

#include "Document/Records/DocumentVersion.h"
#include "Foundation/Tools/BusyFiles.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::CArchive;

namespace {

constexpr int32_t FirstVersionWithPages = 80;

VObj::CPtr<TextLayout::IDocumentGlobalData> CreateGlobalData() {
    return VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData");
}

void WaitForGlobalData(const std::function<void()>& access) {
    VeskTools::CBusyFileAccessSettings settings(10'000);
    AccessBusyFile(settings, access);
}

/// Whoever gets here has read the document's header, so there is no other version than those that can be read.
int32_t LoadDocumentVersion(CArchive& archive) {
    try {
        return SerializeDocumentVersion(archive);
    } catch (const VObj::CCheckException&) {
        archive.RaiseBadArchive();
    }
}

}  // namespace

void CDocumentGlobalData::Reset() {
    const auto fresh = CreateGlobalData();
    if (object) {
        VObj::CopyObject(*fresh, *object);
    } else {
        object = fresh;
    }
    pageIds.clear();
}

void CDocumentGlobalData::Assign(const CDocumentGlobalData& other) {
    if (other.object) {
        object = object ? object : CreateGlobalData();
        VObj::CopyObject(*other.object, *object);
        pageIds = other.pageIds;
    } else if (object) {
        Reset();
    }
}

void CDocumentGlobalData::Save(VObj::CUnicodeStringView path) {
    WaitForGlobalData([&] {
        VObj::CReplacedFile file(path, VObj::EBelongs::ToFolder);
        CArchive archive(file.Content(), CArchive::EDirection::Storing);
        SerializeDocumentVersion(archive);
        archive.Store(version);
        archive.Store(*object);
        archive.Store(pageIds);
        archive.Close();
        file.Commit();
    });
    isStored = true;
}

bool CDocumentGlobalData::Load(VObj::CUnicodeStringView path) {
    VObj::CFile file;
    WaitForGlobalData([&] { file.Open(path, VObj::EOpen::Read, VObj::EBelongs::ToFolder); });
    CArchive archive(file, CArchive::EDirection::Loading);
    const int32_t documentVersion = LoadDocumentVersion(archive);
    const auto storedVersion = archive.Load<int32_t>();
    if (object && (isStored ? storedVersion == version : storedVersion < version)) {
        return false;
    }
    const auto loaded = CreateGlobalData();
    archive.Serialize(*loaded);
    CPageIds loadedIds = pageIds;
    if (documentVersion >= FirstVersionWithPages) {
        archive.Serialize(loadedIds);
    }
    if (object) {
        VObj::CopyObject(*loaded, *object);
    } else {
        object = loaded;
    }
    pageIds = std::move(loadedIds);
    version = storedVersion;
    isStored = true;
    return true;
}

}  // namespace Kavari
