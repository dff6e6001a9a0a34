#include <VObj/Files/FlushTogether.h>

#include <VObj/Files/SystemCalls.h>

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
    current->places.try_emplace(SystemCalls::FileSystemOf(newFile), newFile);
    return true;
}

void CFlushTogether::Flush() {
    for (; !places.empty(); places.erase(places.begin())) {
        SystemCalls::SyncFileSystemOf(places.begin()->second);
    }
}

}  // namespace VObj
