/// What a document keeps for its host: the options, in a file of the format that its settings name, and the user
/// properties, in "user.bin" as a property set stores them.
///
/// `Close` writes only what this session has changed, so that it doesn't take back what another one has stored
/// meanwhile: each option, dictionary and user property counts by itself, but the host's properties among the options
/// and the user's languages each as a whole. Whoever stores them has the document's lock. A file that is damaged, or of
/// a newer version, costs what it held, with a warning, and stays until then.

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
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
constexpr CDocumentOptionsParts SingleOptions = CDocumentOptionsParts::All() - CDocumentOptions::WholeParts;

VObj::CUnicodeString UserPropertiesPath(const CBatchPlace& place) {
    return FileSystem::MergePath(place.workingFolder, u"user.bin");
}

VeskTools::CMD5Context::Hash HashOf(IDocumentOptions& options, TDocumentOptionsPart part) {
    VeskTools::CHashStream<VeskTools::CMD5Context> stream;
    SerializeOptionsForCopy(options, {part}, COcrOptionsParts::All(), stream.Archive());
    return stream.GetHash();
}

auto HashesOfParts(IDocumentOptions& options) {
    std::array<VeskTools::CMD5Context::Hash, VObj::EnumInfo<TDocumentOptionsPart>::Count> hashes;
    CDocumentOptionsParts::All().ForEach(
        [&](TDocumentOptionsPart part) { hashes.at(static_cast<std::size_t>(part)) = HashOf(options, part); });
    return hashes;
}

VObj::CPtr<CDocumentOptions> CopyOf(const CDocumentOptions& options, CDocumentOptionsParts parts) {
    auto copy = VObj::Make<CDocumentOptions>();
    options.CopyTo(*copy, parts, COcrOptionsParts::All());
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
    parts->storedParts = HashesOfParts(*parts->options);
    parts->storedOptions = CopyOf(*parts->options, SingleOptions);
    LoadUserProperties(place, *parts->userProperties);
    parts->storedUserProperties.CopyFrom(*parts->userProperties);
}

void CBatch::SaveUserData() {
    const COptionsFileSerializer files(place.settings.optionsFileFormat, place.workingFolder);
    // Their metadata, patterns, dictionaries and languages don't announce changes.
    if (!files.FindFile(OptionsName) || HashesOfParts(*parts->options) != parts->storedParts) {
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
    const auto hashes = HashesOfParts(*parts->options);
    VObj::CPtr<CDocumentOptions> stored = LoadStoredOptions(files);
    if (stored) {
        CDocumentOptionsParts changed;
        CDocumentOptions::WholeParts.ForEach([&](TDocumentOptionsPart part) {
            const auto index = static_cast<std::size_t>(part);
            changed.Set(part, hashes.at(index) != parts->storedParts.at(index));
        });
        parts->options->CopyTo(*stored, changed, COcrOptionsParts::All());
        stored->CopyChanges(*parts->storedOptions, *parts->options);
    } else {
        stored = CopyOf(*parts->options, CDocumentOptionsParts::All());
    }
    files.SaveByName(*stored, OptionsName);
    parts->storedParts = hashes;
    parts->storedOptions = CopyOf(*parts->options, SingleOptions);
}

void CBatch::FollowStoredMetadata() {
    constexpr auto part = TDocumentOptionsPart::DocumentMetadata;
    auto& knownHash = parts->storedParts.at(static_cast<std::size_t>(part));
    if (HashOf(*parts->options, part) != knownHash) {
        return;
    }
    const COptionsFileSerializer files(place.settings.optionsFileFormat, place.workingFolder);
    if (const VObj::CPtr<CDocumentOptions> stored = LoadStoredOptions(files)) {
        stored->CopyTo(*parts->options, {part}, COcrOptionsParts::All());
        stored->CopyTo(*parts->storedOptions, {part}, COcrOptionsParts::All());
        knownHash = HashOf(*parts->options, part);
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
