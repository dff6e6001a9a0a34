#include <VObj/Modules/Resources.h>

#include <VObj/Files/FileSystem.h>

#include <algorithm>
#include <mutex>

namespace VObj {

namespace {

struct CResourcePrefixes {
    std::mutex mutex;
    CArray<CUnicodeString> folders;
};

CResourcePrefixes& Prefixes() {
    static auto* const prefixes = new CResourcePrefixes;
    return *prefixes;
}

}  // namespace

void AddResourcePrefix(CUnicodeStringView folder, CUnicodeStringView name) {
    CUnicodeString prefix = FileSystem::MergePath(folder, name);
    const std::lock_guard lock(Prefixes().mutex);
    CArray<CUnicodeString>& folders = Prefixes().folders;
    if (std::ranges::find(folders, prefix) == folders.end()) {
        folders.push_back(std::move(prefix));
    }
}

CArray<CUnicodeString> GetResourcePrefixes() {
    const std::lock_guard lock(Prefixes().mutex);
    return Prefixes().folders;
}

}  // namespace VObj
