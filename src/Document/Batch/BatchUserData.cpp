/// What a document keeps for its host: the options, in a file of the format that its settings name, and the user
/// properties, in "user.bin" as a property set stores them.
///
/// `Close` writes only what this session has changed, so that it doesn't take back what another one has stored
/// meanwhile: of the options each part by itself, and the user properties as a whole. A file that is damaged, or of a
/// newer version, costs what it held, with a warning, and stays until then.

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

VeskTools::CMD5Context::Hash HashOf(const VObj::CBytes& bytes) {
    VeskTools::CMD5Context hash;
    hash.Update(bytes.data(), bytes.size());
    return hash.GetHash();
}

auto HashesOfParts(IDocumentOptions& options) {
    std::array<VeskTools::CMD5Context::Hash, VObj::EnumInfo<TDocumentOptionsPart>::Count> hashes;
    CDocumentOptionsParts::All().ForEach([&](TDocumentOptionsPart part) {
        VObj::CMemoryFile file;
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        options.SerializeBinary({part}, archive);
        archive.Close();
        hashes.at(static_cast<std::size_t>(part)) = HashOf(file.Detach());
    });
    return hashes;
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
    parts->storedOptions = HashesOfParts(*parts->options);

    const VObj::CUnicodeString path = UserPropertiesPath(place);
    if (FileSystem::AccessFile(path)) {
        VObj::CFile file;
        AccessSharedFile([&] { file.Open(path, VObj::EOpen::Read, VObj::EBelongs::ToFolder); });
        WarnOfDamage([&] {
            VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
            parts->userProperties->Serialize(archive);
        });
    }
    parts->storedUserProperties = HashOf(VObj::StoredBytes(*parts->userProperties));
}

void CBatch::SaveUserData() {
    const COptionsFileSerializer files(place.settings.optionsFileFormat, place.workingFolder);
    // Their metadata, patterns, dictionaries and languages don't announce changes.
    if (!files.FindFile(OptionsName) || HashesOfParts(*parts->options) != parts->storedOptions) {
        StoreOptions();
    }
    const auto hash = HashOf(VObj::StoredBytes(*parts->userProperties));
    if (hash != parts->storedUserProperties) {
        StoreUserProperties();
        parts->storedUserProperties = hash;
    }
}

void CBatch::SaveOptions() {
    VObj::Verify(IsOpen());
    StoreOptions();
    SaveUserData();
}

/// What this session has changed goes into the options that are there by now.
void CBatch::StoreOptions() {
    const COptionsFileSerializer files(place.settings.optionsFileFormat, place.workingFolder);
    const auto hashes = HashesOfParts(*parts->options);
    const auto stored = VObj::Make<CDocumentOptions>();
    bool areThere = false;
    VObj::Swallow<VObj::CException>([&] { areThere = files.LoadByName(*stored, OptionsName); });  // `Open` has warned
    CDocumentOptionsParts changed;
    CDocumentOptionsParts::All().ForEach([&](TDocumentOptionsPart part) {
        const auto index = static_cast<std::size_t>(part);
        changed.Set(part, !areThere || hashes.at(index) != parts->storedOptions.at(index));
    });
    parts->options->CopyTo(*stored, changed, COcrOptionsParts::All());
    files.SaveByName(*stored, OptionsName);
    parts->storedOptions = hashes;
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
