#pragma once

#include "support/Files.h"

#include <VObj/Files/MemoryFile.h>
#include <VObj/Files/SystemCalls.h>

#include <functional>
#include <map>
#include <memory>
#include <random>

namespace Tests {

/// Cuts the power after every change that is made in a folder while this lives: each time it makes another
/// one with what the disk may hold then and has it checked. What was not synced is there or not, in any
/// order and in pieces, with the remains of a deleted file in between. So are files and folders that were
/// made, renamed or removed, until any folder is synced. The folder is empty at first.
class CLostPower {
public:
    using CCheck = std::function<void(const CTestFolder& left)>;

    CLostPower(const CTestFolder& changedFolder, int seed, int cutsPerChange, CCheck checkLeft);
    CLostPower(const CLostPower&) = delete;
    CLostPower& operator=(const CLostPower&) = delete;
    ~CLostPower();

    int Cuts() const noexcept { return cuts; }

private:
    struct CWrite {
        int64_t position;
        VObj::CBytes bytes;  // none: the position is a new length
    };
    /// Or a folder, which has a number.
    struct CFile {
        int folder = 0;
        VObj::CBytes synced;
        std::vector<CWrite> later;
        /// What its place on the disk held before.
        VObj::CBytes remains;

        void Sync();
        void Write(VObj::CBytes& content, std::size_t position, std::span<const uint8_t> bytes) const;
    };
    /// The number of a folder, 0 for the one that is watched, and a name in it.
    using CPlace = std::pair<int, VObj::CUnicodeString>;
    using CNames = std::map<CPlace, std::shared_ptr<CFile>>;

    static CLostPower* current;

    const VObj::CUnicodeString path;
    const int cutsPerChange;
    const CCheck check;
    int cuts = 0;
    int folders = 0;
    std::mt19937 random;
    /// In percent, of what was not synced when the power was cut last.
    int survivors = 0;
    CNames names;
    CNames syncedNames;
    CNames deleted;
    /// Each of them happens as a whole or not at all.
    std::vector<CNames> laterNames;

    static void Witness(const VObj::SystemCalls::CChange& change);
    void Apply(const VObj::SystemCalls::CChange& change);
    CPlace PlaceOf(VObj::CUnicodeStringView changedPath) const;
    std::shared_ptr<CFile> MakeFile(const CPlace& place) const;
    void Rename(CNames changed);
    void Leave(const CTestFolder& folder);
    void Restore(const CNames& left, int folder, const VObj::CUnicodeString& restoredPath);
    void Restore(const CFile& file, const VObj::CUnicodeString& restoredPath);
    bool Flip(int percent) { return static_cast<int>(random() % 100) < percent; }
};

}  // namespace Tests
