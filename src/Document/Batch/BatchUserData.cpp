/// What a document keeps for its host: the options and, in "user.bin", the user properties as a property set stores
/// them. A session writes only what it has changed, so it doesn't take back what another one has stored meanwhile.

#include "Document/Batch/BatchParts.h"
#include "Document/Batch/FolderRights.h"
#include "Foundation/Tools/Hashes.h"
#include "Tools/EngineTools.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

constexpr int32_t BusyTimeout = 1000;

VObj::CUnicodeString UserPropertiesPath(const CBatchPlace& place) {
    return FileSystem::MergePath(place.workingFolder, u"user.bin");
}

VeskTools::CMD5Context::Hash HashOf(const IPropertySet& properties) {
    const VObj::CBytes bytes = VObj::StoredBytes(properties);
    VeskTools::CMD5Context hash;
    hash.Update(bytes.data(), bytes.size());
    return hash.GetHash();
}

template <class Access>
void AccessSharedFile(Access&& access) {
    CEngineSharedFileCallback callback;
    VeskTools::CBusyFileAccessSettings settings(BusyTimeout, &callback);
    VeskTools::AccessBusyFile(settings, std::forward<Access>(access));
}

}  // namespace

/// A damaged file costs what it held, but stays.
void CBatch::LoadUserData() {
    const VObj::CUnicodeString path = UserPropertiesPath(place);
    if (FileSystem::AccessFile(path)) {
        VObj::CFile file;
        AccessSharedFile([&] { file.Open(path, VObj::EOpen::Read); });
        VObj::WarnAndContinue([&] {
            VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
            parts->userProperties->Serialize(archive);
        });
    }
    parts->storedUserProperties = HashOf(*parts->userProperties);
}

void CBatch::SaveUserData() {
    const auto hash = HashOf(*parts->userProperties);
    if (hash == parts->storedUserProperties) {
        return;
    }
    const VObj::CUnicodeString path = UserPropertiesPath(place);
    const bool isThere = FileSystem::AccessFile(path);
    if (parts->userProperties->HasProperties()) {
        AccessSharedFile([&] {
            VObj::CReplacedFile file(path);
            VObj::CArchive archive(file.Content(), VObj::CArchive::EDirection::Storing);
            parts->userProperties->Serialize(archive);
            archive.Close();
            file.Commit();
        });
        if (!isThere) {
            TakeRightsOfFolder(path);
        }
    } else if (isThere) {
        AccessSharedFile([&] { FileSystem::Remove(path); });
    }
    parts->storedUserProperties = hash;
}

}  // namespace Kavari
