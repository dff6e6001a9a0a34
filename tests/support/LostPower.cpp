#include "support/LostPower.h"

namespace Tests {

using VObj::SystemCalls::CChange;
using EKind = CChange::EKind;

static constexpr std::size_t SectorSize = 512;

constinit CLostPower* CLostPower::current = nullptr;

CLostPower::CLostPower(const CTestFolder& changedFolder, int seed, int cutsAfterEach, CCheck checkLeft)
    : path(changedFolder.Path() + u'/'),
      cutsPerChange(cutsAfterEach),
      check(std::move(checkLeft)),
      random(static_cast<unsigned>(seed)) {
    current = this;
    VObj::SystemCalls::SetWitness(Witness);
}

CLostPower::~CLostPower() {
    VObj::SystemCalls::SetWitness(nullptr);
    current = nullptr;
}

void CLostPower::Witness(const CChange& change) {
    if (!VObj::FileSystem::CanonicalizePath(change.path).starts_with(current->path)) {
        return;
    }
    current->Apply(change);
    VObj::SystemCalls::SetWitness(nullptr);
    for (int i = 0; i < current->cutsPerChange && !testing::Test::HasFailure(); ++i, ++current->cuts) {
        const CTestFolder folder(VObj::FileSystem::GetVirtualRootDir());
        current->Leave(folder);
        VObj::SystemCalls::SetSystemStart(1);
        EXPECT_NO_THROW(current->check(folder));
        VObj::SystemCalls::SetSystemStart(0);
    }
    VObj::SystemCalls::SetWitness(Witness);
}

void CLostPower::CFile::Write(VObj::CBytes& content, std::size_t position, std::span<const uint8_t> bytes) const {
    for (std::size_t i = content.size(); i < position + bytes.size(); ++i) {
        content.push_back(i < remains.size() ? remains[i] : 0);
    }
    std::ranges::copy(bytes, content.begin() + static_cast<std::ptrdiff_t>(position));
}

void CLostPower::CFile::Sync() {
    for (const CWrite& write : later) {
        const auto position = static_cast<std::size_t>(write.position);
        if (write.bytes.empty() || position > synced.size()) {
            synced.resize(position);
        }
        Write(synced, position, write.bytes);
    }
    later.clear();
}

void CLostPower::Apply(const CChange& change) {
    const CPlace place = PlaceOf(change.path);
    const auto* const bytes = static_cast<const uint8_t*>(change.bytes);
    switch (change.kind) {
        case EKind::Create:
            if (!names.contains(place)) {
                Rename({{place, MakeFile(place)}});
            }
            break;
        case EKind::MakeFolder:
            Rename({{place, std::make_shared<CFile>()}});
            names.at(place)->folder = ++folders;
            break;
        case EKind::Write:
            names.at(place)->later.push_back({change.position, {bytes, bytes + change.count}});
            break;
        case EKind::SetLength:
            names.at(place)->later.push_back({change.position, {}});
            break;
        case EKind::Sync:
            names.at(place)->Sync();
            break;
        case EKind::SyncAll:
            for (const auto& [changed, file] : names) {
                file->Sync();
            }
            [[fallthrough]];
        case EKind::SyncFolder:  // with all that was done before, as journals do
            syncedNames = names;
            laterNames.clear();
            break;
        case EKind::Rename: {
            const CPlace newPlace = PlaceOf(change.newPath);
            const auto file = names.at(place);
            const bool isEmptyFile = file->folder == 0 && file->synced.empty() && file->later.empty();
            Rename({{place, nullptr}, {newPlace, isEmptyFile ? MakeFile(newPlace) : file}});
            break;
        }
        case EKind::Unlink:
            deleted[place] = names.at(place);
            Rename({{place, nullptr}});
            break;
    }
}

CLostPower::CPlace CLostPower::PlaceOf(VObj::CUnicodeStringView changedPath) const {
    const VObj::CUnicodeString whole = VObj::FileSystem::CanonicalizePath(changedPath);
    CPlace place{0, whole.substr(path.size())};
    for (std::size_t end = 0; (end = place.second.find(u'/')) != whole.npos;) {
        place = {names.at({place.first, place.second.substr(0, end)})->folder, place.second.substr(end + 1)};
    }
    return place;
}

/// A new file in the place on the disk of an older one of its name.
std::shared_ptr<CLostPower::CFile> CLostPower::MakeFile(const CPlace& place) const {
    const auto file = std::make_shared<CFile>();
    if (deleted.contains(place)) {
        CFile old = *deleted.at(place);
        old.Sync();
        file->remains = std::move(old.synced);
    }
    return file;
}

void CLostPower::Rename(CNames changed) {
    for (const auto& [place, file] : changed) {
        names[place] = file;
    }
    std::erase_if(names, [](const auto& entry) { return entry.second == nullptr; });
    laterNames.push_back(std::move(changed));
}

void CLostPower::Leave(const CTestFolder& folder) {
    survivors = static_cast<int>(random() % 3) * 50;
    CNames left = syncedNames;
    for (const CNames& changed : laterNames) {
        if (Flip(survivors)) {
            for (const auto& [place, file] : changed) {
                left[place] = file;
            }
        }
    }
    Restore(left, 0, folder.Path());
}

void CLostPower::Restore(const CNames& left, int folder, const VObj::CUnicodeString& restoredPath) {
    for (auto entry = left.lower_bound({folder, {}}); entry != left.end() && entry->first.first == folder; ++entry) {
        const auto& [place, file] = *entry;
        const VObj::CUnicodeString filePath = VObj::FileSystem::MergePath(restoredPath, place.second);
        if (file != nullptr && file->folder != 0) {
            VObj::FileSystem::MakeDir(filePath);
            Restore(left, file->folder, filePath);
        } else if (file != nullptr) {
            Restore(*file, filePath);
        }
    }
}

void CLostPower::Restore(const CFile& file, const VObj::CUnicodeString& restoredPath) {
    VObj::CBytes content = file.synced;
    for (const CWrite& write : file.later) {
        const auto start = static_cast<std::size_t>(write.position);
        if (write.bytes.empty() && Flip(survivors)) {
            content.resize(start);
        }
        const bool isTorn = Flip(30);
        const bool isThere = Flip(survivors);
        for (std::size_t from = 0, to = 0; from < write.bytes.size(); from = to) {
            to = std::min(write.bytes.size(), from + SectorSize - (start + from) % SectorSize);
            if (isTorn ? Flip(survivors) : isThere) {
                file.Write(content, start + from, std::span(write.bytes).subspan(from, to - from));
            }
        }
    }
    VObj::CFile(restoredPath, VObj::EOpen::CreateNew).Write(content.data(), content.size());
}

}  // namespace Tests
