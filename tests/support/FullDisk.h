#pragma once

#include <VObj/Files/SystemCalls.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <map>

namespace Tests {

/// A disk on which nothing is left but what the files in a folder give back: while this lives, bytes can only be
/// written in the place of others, or once files were deleted. For one thread.
class CFullDisk {
public:
    explicit CFullDisk(VObj::CUnicodeStringView folder) {
        left = 0;
        sizes.clear();
        for (const auto& entry : std::filesystem::recursive_directory_iterator(VObj::ToUtf8(folder))) {
            if (entry.is_regular_file()) {
                sizes[entry.path().native()] = static_cast<int64_t>(entry.file_size());
            }
        }
        VObj::SystemCalls::SetWitness(Witness);
        VObj::SystemCalls::SetFaults([](std::size_t& count) {
            const auto wanted = static_cast<int64_t>(count);
            count = static_cast<std::size_t>(std::min(wanted, left));
            left -= static_cast<int64_t>(count);
            return std::cmp_less(count, wanted) ? ENOSPC : 0;
        });
    }
    CFullDisk(const CFullDisk&) = delete;
    CFullDisk& operator=(const CFullDisk&) = delete;
    ~CFullDisk() {
        VObj::SystemCalls::SetFaults(nullptr);
        VObj::SystemCalls::SetWitness(nullptr);
    }

    static int64_t GetBytesLeft() noexcept { return left; }

private:
    inline static int64_t left = 0;
    inline static std::map<std::string, int64_t> sizes;

    static void Resize(const std::string& path, int64_t size) { left += std::exchange(sizes[path], size) - size; }
    static void Witness(const VObj::SystemCalls::CChange& change) {
        using EKind = VObj::SystemCalls::CChange::EKind;
        const std::string path = VObj::SystemCalls::NativePath(change.path);
        const auto count = static_cast<int64_t>(change.count);
        switch (change.kind) {
            case EKind::Write:
                left += count;  // which the fault has taken
                Resize(path, std::max(sizes[path], change.position + count));
                break;
            case EKind::SetLength:
                Resize(path, change.position);
                break;
            case EKind::Unlink:
                Resize(path, 0);
                break;
            case EKind::Rename: {
                const int64_t size = std::exchange(sizes[path], 0);
                const std::string newPath = VObj::SystemCalls::NativePath(change.newPath);
                left += std::exchange(sizes[newPath], size);
                break;
            }
            default:
                break;
        }
    }
};

}  // namespace Tests
