/// What a document keeps for its host: the options, in a file of the format that its settings name, and the user
/// properties, in "user.bin" as a property set stores them.
///
/// `Close` writes only what this session has changed, so that it doesn't take back what another one has stored
/// meanwhile. A file that is damaged, or of a newer version, costs what it held, with a warning, and stays until then.

#include "Document/Batch/BatchParts.h"
#include "Foundation/Tools/Hashes.h"
#include "Library/EngineTools.h"
#include "Options/OptionsFileSerializer.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

constexpr int32_t BusyTimeout = 1000;
constexpr VObj::CUnicodeStringView OptionsName = u"options";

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

template <class Load>
void WarnOfDamage(Load&& load) {
    try {
        std::forward<Load>(load)();
    } catch (const VObj::CException& exception) {
        const auto* const check = dynamic_cast<const VObj::CCheckException*>(&exception);
        const bool isOfNewerVersion = check != nullptr && check->Is(VObj::ERR_BAD_ARCHIVE_VERSION);
        if (!IsDamage(exception) && !isOfNewerVersion) {
            throw;
        }
        VObj::Warning(exception);
    }
}

}  // namespace

void CBatch::LoadUserData() {
    const COptionsFileSerializer optionsFiles(place.settings.optionsFileFormat, place.workingFolder);
    WarnOfDamage([&] { optionsFiles.LoadByName(*parts->options, OptionsName); });
    parts->areOptionsChanged = false;

    const VObj::CUnicodeString path = UserPropertiesPath(place);
    if (FileSystem::AccessFile(path)) {
        VObj::CFile file;
        AccessSharedFile([&] { file.Open(path, VObj::EOpen::Read, VObj::EBelongs::ToFolder); });
        WarnOfDamage([&] {
            VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
            parts->userProperties->Serialize(archive);
        });
    }
    parts->storedUserProperties = HashOf(*parts->userProperties);
}

void CBatch::SaveUserData() {
    if (parts->areOptionsChanged) {
        StoreOptions();
    }
    const auto hash = HashOf(*parts->userProperties);
    if (hash != parts->storedUserProperties) {
        StoreUserProperties();
        parts->storedUserProperties = hash;
    }
}

void CBatch::SaveOptions() {
    VObj::Verify(IsOpen());
    parts->areOptionsChanged = true;
    SaveUserData();
}

void CBatch::StoreOptions() {
    const COptionsFileSerializer files(place.settings.optionsFileFormat, place.workingFolder);
    files.SaveByName(*parts->options, OptionsName);
    parts->areOptionsChanged = false;
}

void CBatch::StoreUserProperties() {
    const VObj::CUnicodeString path = UserPropertiesPath(place);
    if (parts->userProperties->HasProperties()) {
        AccessSharedFile([&] {
            VObj::CReplacedFile file(path, VObj::EBelongs::ToFolder);
            VObj::CArchive archive(file.Content(), VObj::CArchive::EDirection::Storing);
            parts->userProperties->Serialize(archive);
            archive.Close();
            file.Commit();
        });
    } else if (FileSystem::AccessFile(path)) {
        AccessSharedFile([&] { FileSystem::Remove(path); });
    }
}

}  // namespace Kavari
