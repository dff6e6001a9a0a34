#pragma once

#include "support/Files.h"

#include <VObj/Files/MemoryFile.h>
#include <VObj/Files/SystemCalls.h>

#include <functional>
#include <map>
#include <memory>
#include <random>

namespace Tests {

/// Cuts the power after every change that is made to files while this lives: each time it makes a
/// folder with what the disk may hold then and has it checked. What was not synced is there or not,
/// in any order and in pieces, with the remains of a deleted file in between. All changed files lie in
/// one folder, which is empty at first.
class CLostPower {
public:
    using CCheck = std::function<void(const CTestFolder& left)>;

    CLostPower(int seed, int cutsPerChange, CCheck checkLeft);
    CLostPower(const CLostPower&) = delete;
    CLostPower& operator=(const CLostPower&) = delete;
    ~CLostPower();

    int Cuts() const noexcept { return cuts; }

private:
    struct CWrite {
        int64_t position;
        VObj::CBytes bytes;  // none: the position is a new length
    };
    struct CFile {
        VObj::CBytes synced;
        std::vector<CWrite> later;
        /// What its place on the disk held before.
        VObj::CBytes remains;

        void Sync();
        void Write(VObj::CBytes& content, std::size_t position, std::span<const uint8_t> bytes) const;
    };
    using CNames = std::map<VObj::CUnicodeString, std::shared_ptr<CFile>>;

    static CLostPower* current;

    const int cutsPerChange;
    const CCheck check;
    int cuts = 0;
    std::mt19937 random;
    CNames names;
    CNames syncedNames;
    CNames deleted;
    /// Each of them happens as a whole or not at all.
    std::vector<CNames> laterNames;

    static void Witness(const VObj::SystemCalls::CChange& change);
    void Apply(const VObj::SystemCalls::CChange& change);
    std::shared_ptr<CFile> MakeFile(const VObj::CUnicodeString& name) const;
    void Rename(CNames changed);
    void Leave(const CTestFolder& folder);
    bool Flip(int percent) { return static_cast<int>(random() % 100) < percent; }
};

}  // namespace Tests
