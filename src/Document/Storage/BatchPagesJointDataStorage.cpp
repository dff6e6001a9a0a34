/// A container (MultiFileFile.cpp) for each kind of item: STEM.hdr with the table and STEM.dat with the items. A page's
/// id is the number of its stream, which holds what the item's `Serialize` wrote.

#include "Document/Storage/BatchPagesJointDataStorage.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/LoggedFile.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::EOpen;
using VObj::Verify;

/// Opens the container of a kind; false when there is none to be read or changed.
bool CBatchPagesJointDataStorage::Open(CMultiFileDataAccessor& accessor, TStorageInternalDataType type, EOpen mode) {
    const CPageItem& item = GetPageItem(type);
    Verify(kinds.Has(type) && !item.className.empty());
    const VObj::CUnicodeString path = FileSystem::MergePath(folder, item.stem);
    const VObj::CUnicodeString header = path + u".hdr";
    const VObj::CUnicodeString data = path + u".dat";
    if (mode == EOpen::UpdateOrCreate) {
        FileSystem::MakeDir(folder, VObj::EBelongs::ToFolder);
    } else if (!FileSystem::AccessFile(header) || !FileSystem::AccessFile(data)) {
        return false;
    }
    accessor.Open(containers[type], header, data, mode);
    return true;
}

bool CBatchPagesJointDataStorage::Has(TStorageInternalDataType type, CPageId page) {
    CMultiFileDataAccessor container;
    return Open(container, type, EOpen::Read) && container.Has(page.value);
}

VObj::CArray<CPageId> CBatchPagesJointDataStorage::FindPages(TStorageInternalDataType type) {
    CMultiFileDataAccessor container;
    VObj::CArray<CPageId> pages;
    if (Open(container, type, EOpen::Read)) {
        for (const uint32_t id : container.GetIds()) {
            pages.push_back({id});
        }
    }
    return pages;
}

VObj::CPtr<CBufferedObject> CBatchPagesJointDataStorage::Read(TStorageInternalDataType type, CPageId page) {
    CMultiFileDataAccessor container;
    const bool isThere = Open(container, type, EOpen::Read) && container.Has(page.value);
    return isThere ? container.ReadObject(page.value, GetPageItem(type).className) : nullptr;
}

void CBatchPagesJointDataStorage::Write(TStorageInternalDataType type, CPageId page, const CBufferedObject& item) {
    Verify(item.HasObject());
    CMultiFileDataAccessor container;
    Open(container, type, EOpen::UpdateOrCreate);
    container.WriteObject(page.value, item);
    container.Close();
}

void CBatchPagesJointDataStorage::Delete(CPageId page, CStorageInternalDataTypes types) {
    types.ForEach([&](auto type) {
        CMultiFileDataAccessor container;
        if (Open(container, type, EOpen::Update) && container.Has(page.value)) {
            container.Remove(page.value);
            container.Close();
        }
    });
}

void CBatchPagesJointDataStorage::DeleteAll() {
    containers.clear();
    if (!FileSystem::AccessDir(folder)) {
        return;
    }
    kinds.ForEach([this](auto type) {
        const VObj::CUnicodeString path = FileSystem::MergePath(folder, GetPageItem(type).stem);
        if (FileSystem::AccessFile(path + u".hdr")) {
            VObj::CLoggedFile::Remove(path + u".hdr");
        }
        if (FileSystem::AccessFile(path + u".dat")) {
            FileSystem::Remove(path + u".dat");
        }
        for (const auto& damaged : FileSystem::List(folder, FileSystem::GetName(path) + u".*.damaged*")) {
            FileSystem::Remove(FileSystem::MergePath(folder, damaged.name));
        }
    });
    FileSystem::RemoveLeftovers(folder);
    if (FileSystem::List(folder).empty()) {
        FileSystem::DelDir(folder);
    }
}

void CBatchPagesJointDataStorage::Close() {
    for (auto& [type, container] : containers) {
        container.Rest();
    }
    containers.clear();
}

}  // namespace Kavari
