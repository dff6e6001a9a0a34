/// What a document keeps for its host: the options, in a file of the format that its settings name, and the user
/// properties, in "user.bin" as a property set stores them.
///
/// `Close` writes only what this session has changed, so that it doesn't take back what another one has stored
/// meanwhile: `CDocumentOptions::CopyChanges` says what counts by itself, and so does each user property. Whoever
/// stores them has the document's lock. A file that is damaged, or of a newer version, costs what it held, with a
/// warning, and stays until then. One of options is then kept beside the new one (`KeepCopyAsDamaged`): people write
/// there, and a typing error damages all of it.

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
#include "Foundation/Damage.h"
#include "Foundation/Messages.h"
#include "Foundation/Tools/HashStream.h"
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

auto HashOf(IDocumentOptions& options) {
    VeskTools::CHashStream<VeskTools::CMD5Context> stream;
    SerializeOptionsForCopy(options, CDocumentOptionsParts::All(), COcrOptionsParts::All(), stream.Archive());
    return stream.GetHash();
}

VObj::CPtr<CDocumentOptions> CopyOf(const CDocumentOptions& options) {
    auto copy = VObj::Make<CDocumentOptions>();
    options.CopyTo(*copy, CDocumentOptionsParts::All(), COcrOptionsParts::All());
    return copy;
}

template <class Access>
void AccessSharedFile(Access&& access) {
    CEngineSharedFileCallback callback;
    VeskTools::CBusyFileAccessSettings settings(BusyTimeout, &callback);
    VeskTools::AccessBusyFile(settings, std::forward<Access>(access));
}

/// Damage is a warning, and so is a newer version. Answers whether all was read.
template <class Load>
bool WarnOfDamage(Load&& load) {
    try {
        std::forward<Load>(load)();
        return true;
    } catch (const VObj::CException& exception) {
        const auto* const check = dynamic_cast<const VObj::CCheckException*>(&exception);
        const bool isOfNewerVersion = check != nullptr && check->Is(VObj::ERR_BAD_ARCHIVE_VERSION);
        if (!IsDamage(exception) && !isOfNewerVersion) {
            throw;
        }
        VObj::Warning(exception);
        return false;
    }
}

/// Null where there are none, or damaged ones.
VObj::CPtr<CDocumentOptions> LoadStoredOptions(const COptionsFileSerializer& files) {
    const auto options = VObj::Make<CDocumentOptions>();
    bool areThere = false;
    WarnOfDamage([&] { areThere = files.LoadByName(*options, OptionsName); });
    return areThere ? options : nullptr;
}

/// Whatever is there can't be read, and is about to be replaced.
void KeepStoredOptions(const COptionsFileSerializer& files) {
    if (const auto found = files.FindFile(OptionsName)) {
        VObj::CFile file;
        AccessSharedFile([&] { file.Open(found->path, VObj::EOpen::Read, VObj::EBelongs::ToFolder); });
        const VObj::CUnicodeString copy = KeepCopyAsDamaged(file);
        VObj::Warning(VObj::CCheckException(ERR_KV_DAMAGED_OPTIONS_KEPT, found->path, copy, {}));
    }
}

/// Without a file there are none.
bool LoadUserProperties(const CBatchPlace& place, CLazyPropertySet& properties) {
    const VObj::CUnicodeString path = UserPropertiesPath(place);
    if (!FileSystem::AccessFile(path)) {
        return true;
    }
    VObj::CFile file;
    AccessSharedFile([&] { file.Open(path, VObj::EOpen::Read, VObj::EBelongs::ToFolder); });
    return WarnOfDamage([&] {
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        properties.Serialize(archive);
    });
}

}  // namespace

void CBatch::LoadUserData() {
    const COptionsFileSerializer optionsFiles(place.settings.optionsFileFormat, place.workingFolder);
    WarnOfDamage([&] { optionsFiles.LoadByName(*parts->options, OptionsName); });
    parts->storedOptions = CopyOf(*parts->options);
    LoadUserProperties(place, *parts->userProperties);
    parts->storedUserProperties.CopyFrom(*parts->userProperties);
}

void CBatch::SaveUserData() {
    const COptionsFileSerializer files(place.settings.optionsFileFormat, place.workingFolder);
    // Their metadata, patterns, dictionaries and languages don't announce changes.
    if (!files.FindFile(OptionsName) || HashOf(*parts->options) != HashOf(*parts->storedOptions)) {
        StoreOptions();
    }
    StoreUserProperties();
}

void CBatch::SaveOptions() {
    CBatchLock lock(*this);
    StoreOptions();
    StoreUserProperties();
    lock.Unlock();
}

/// What this session has changed goes into the options that are there by now.
void CBatch::StoreOptions() {
    const COptionsFileSerializer files(place.settings.optionsFileFormat, place.workingFolder);
    const VObj::CPtr<CDocumentOptions> known = CopyOf(*parts->options);
    const VObj::CPtr<CDocumentOptions> stored = LoadStoredOptions(files);
    if (stored) {
        stored->CopyChanges(*parts->storedOptions, *known);
    } else {
        KeepStoredOptions(files);
    }
    files.SaveByName(stored ? *stored : *known, OptionsName);
    parts->storedOptions = known;
}

void CBatch::FollowStoredMetadata() {
    IDocumentMetadata& own = *parts->options->GetDocumentMetadata();
    IDocumentMetadata& known = *parts->storedOptions->GetDocumentMetadata();
    if (!VObj::IsEqualBySerialization(own, known)) {
        return;
    }
    const COptionsFileSerializer files(place.settings.optionsFileFormat, place.workingFolder);
    if (const VObj::CPtr<CDocumentOptions> stored = LoadStoredOptions(files)) {
        VObj::CopyObject(*stored->GetDocumentMetadata(), own);
        VObj::CopyObject(*stored->GetDocumentMetadata(), known);
    }
}

/// What this session has changed or removed goes into the set that is there by now, or into the one that it knew where
/// that is damaged.
void CBatch::StoreUserProperties() {
    if (VObj::IsEqualBySerialization(*parts->userProperties, parts->storedUserProperties)) {
        return;
    }
    CLazyPropertySet properties;
    if (!LoadUserProperties(place, properties)) {
        properties.CopyFrom(parts->storedUserProperties);
    }
    properties.Repeat(parts->storedUserProperties, *parts->userProperties);
    const VObj::CUnicodeString path = UserPropertiesPath(place);
    if (properties.HasProperties()) {
        AccessSharedFile([&] {
            VObj::CReplacedFile file(path, VObj::EBelongs::ToFolder);
            VObj::CArchive archive(file.Content(), VObj::CArchive::EDirection::Storing);
            properties.Serialize(archive);
            archive.Close();
            file.Commit();
        });
    } else if (FileSystem::AccessFile(path)) {
        AccessSharedFile([&] { FileSystem::Remove(path); });
    }
    parts->storedUserProperties.CopyFrom(*parts->userProperties);
}

}  // namespace Kavari
