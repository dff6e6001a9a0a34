#include "support/LostPower.h"

namespace Tests {

using VObj::SystemCalls::CChange;
using EKind = CChange::EKind;

static constexpr std::size_t SectorSize = 512;

constinit CLostPower* CLostPower::current = nullptr;

CLostPower::CLostPower(int seed, int cutsAfterEach, CCheck checkLeft)
    : cutsPerChange(cutsAfterEach), check(std::move(checkLeft)), random(static_cast<unsigned>(seed)) {
    current = this;
    VObj::SystemCalls::SetWitness(Witness);
}

CLostPower::~CLostPower() {
    VObj::SystemCalls::SetWitness(nullptr);
    current = nullptr;
}

void CLostPower::Witness(const CChange& change) {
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
    const VObj::CUnicodeString name = VObj::FileSystem::GetNameExt(change.path);
    const auto* const bytes = static_cast<const uint8_t*>(change.bytes);
    switch (change.kind) {
        case EKind::Create:
            if (!names.contains(name)) {
                Rename({{name, MakeFile(name)}});
            }
            break;
        case EKind::Write:
            names.at(name)->later.push_back({change.position, {bytes, bytes + change.count}});
            break;
        case EKind::SetLength:
            names.at(name)->later.push_back({change.position, {}});
            break;
        case EKind::Sync:
            names.at(name)->Sync();
            break;
        case EKind::SyncFolder:
            syncedNames = names;
            laterNames.clear();
            break;
        case EKind::SyncAll:
            for (const auto& [changed, file] : names) {
                file->Sync();
            }
            syncedNames = names;
            laterNames.clear();
            break;
        case EKind::Rename:
            if (names.contains(name)) {  // and no folder
                const VObj::CUnicodeString newName = VObj::FileSystem::GetNameExt(change.newPath);
                const bool isEmpty = names[name]->synced.empty() && names[name]->later.empty();
                Rename({{name, nullptr}, {newName, isEmpty ? MakeFile(newName) : names[name]}});
            }
            break;
        case EKind::Unlink:
            deleted[name] = names.at(name);
            Rename({{name, nullptr}});
            break;
    }
}

/// A new file in the place on the disk of an older one of its name.
std::shared_ptr<CLostPower::CFile> CLostPower::MakeFile(const VObj::CUnicodeString& name) const {
    const auto file = std::make_shared<CFile>();
    if (deleted.contains(name)) {
        CFile old = *deleted.at(name);
        old.Sync();
        file->remains = std::move(old.synced);
    }
    return file;
}

void CLostPower::Rename(CNames changed) {
    for (const auto& [name, file] : changed) {
        names[name] = file;
    }
    std::erase_if(names, [](const auto& entry) { return entry.second == nullptr; });
    laterNames.push_back(std::move(changed));
}

void CLostPower::Leave(const CTestFolder& folder) {
    const int survivors = static_cast<int>(random() % 3) * 50;
    CNames left = syncedNames;
    for (const CNames& changed : laterNames) {
        if (Flip(survivors)) {
            for (const auto& [name, file] : changed) {
                left[name] = file;
            }
        }
    }
    for (const auto& [name, file] : left) {
        if (file == nullptr) {
            continue;
        }
        VObj::CBytes content = file->synced;
        for (const CWrite& write : file->later) {
            const auto start = static_cast<std::size_t>(write.position);
            if (write.bytes.empty() && Flip(survivors)) {
                content.resize(start);
            }
            const bool isTorn = Flip(30);
            const bool isThere = Flip(survivors);
            for (std::size_t from = 0, to = 0; from < write.bytes.size(); from = to) {
                to = std::min(write.bytes.size(), from + SectorSize - (start + from) % SectorSize);
                if (isTorn ? Flip(survivors) : isThere) {
                    file->Write(content, start + from, std::span(write.bytes).subspan(from, to - from));
                }
            }
        }
        VObj::CFile restored(folder / name, VObj::EOpen::CreateNew);
        restored.Write(content.data(), content.size());
    }
}

}  // namespace Tests
