#include <VObj/Files/FlushTogether.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <chrono>
#include <utility>

namespace VObj {

static constinit thread_local CFlushTogether* current = nullptr;

CFlushTogether::CFlushTogether() noexcept : outer(std::exchange(current, this)) {}

CFlushTogether::~CFlushTogether() {
    current = outer;
}

bool CFlushTogether::TakesOver(CUnicodeStringView newFile) {
    if (current == nullptr) {
        return false;
    }
    CUnicodeString folder = FileSystem::GetDrivePath(newFile);
    if (current->lastFolder != folder) {
        current->places.try_emplace(SystemCalls::FileSystemOf(newFile), newFile);
        current->lastFolder = std::move(folder);
    }
    constexpr int enoughToBegin = 12;
    if (++current->newFiles % enoughToBegin == 0) {
        current->Begin(newFile);
    }
    return true;
}

/// Has the files so far begin their way while more are made. Whatever fails will fail again in `Flush`.
void CFlushTogether::Begin(CUnicodeStringView newFile) {
    if (!begun.valid() || begun.wait_for(std::chrono::seconds(0)) == std::future_status::ready) {
        begun = std::async([path = CUnicodeString(newFile)] {
            Swallow<CFileException>([&] { SystemCalls::SyncFileSystemOf(path); });
        });
    }
}

void CFlushTogether::Flush() {
    lastFolder.clear();
    for (; !places.empty(); places.erase(places.begin())) {
        SystemCalls::SyncFileSystemOf(places.begin()->second);
    }
}

}  // namespace VObj
