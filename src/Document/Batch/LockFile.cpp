#include "Document/Batch/LockFile.h"

#include "Library/KavariOptions.h"

#include <VObj/Files/FileSystem.h>

#include <pthread.h>
#include <unistd.h>

#include <mutex>

namespace Kavari {

namespace {

/// Guards the list of held files.
constinit std::mutex heldMutex;

/// The text is the same on all systems that share the document.
VObj::CString DescribeHolder() {
    const auto options = GetKavariOptions();
    return VObj::ToUtf8(u"User: " + options->GetUserName() + u"\r\nWorkstation: " + options->GetWorkstationName() +
                        u"\r\nPID: " + VObj::UnicodeStr(getpid()) + u"\r\n");
}

}  // namespace

constinit CLockFile* CLockFile::firstHeld = nullptr;

void CLockFile::WatchForks() {
    [[maybe_unused]] static const int watching =
        pthread_atfork([] { heldMutex.lock(); }, [] { heldMutex.unlock(); }, &CLockFile::LeaveToParent);
}

void CLockFile::LeaveToParent() noexcept {
    for (CLockFile* held = std::exchange(firstHeld, nullptr); held != nullptr; held = held->nextHeld) {
        held->file.Abandon();
    }
    heldMutex.unlock();
}

bool CLockFile::RemoveIfFree(VObj::CUnicodeStringView path) {
    bool isFree = false;
    VObj::Swallow<VObj::CFileException>([&] { isFree = VObj::FileSystem::IsFree(path); });
    if (isFree) {
        VObj::FileSystem::RemoveIgnoreErrors(path);
    }
    return isFree;
}

bool CLockFile::Create(VObj::CUnicodeStringView path) {
    VObj::Verify(!IsHeld());
    if (!Open(path)) {
        return false;
    }
    // The lock counts, not its text, for which a full disk may have no room.
    VObj::WarnAndContinue([this] {
        const VObj::CString text = DescribeHolder();
        file.Write(text.data(), text.size());
    });
    return true;
}

bool CLockFile::Open(VObj::CUnicodeStringView path) {
    WatchForks();
    const std::lock_guard lock(heldMutex);
    try {
        file.Open(path, VObj::EOpen::Create, VObj::EBelongs::ToFolder);
    } catch (const VObj::CFileException& exception) {
        if (exception.Cause() != VObj::EFileCause::SharingViolation) {
            throw;
        }
        return false;
    }
    nextHeld = std::exchange(firstHeld, this);
    return true;
}

void CLockFile::Release() noexcept {
    if (!IsHeld()) {
        return;
    }
    {
        const std::lock_guard lock(heldMutex);
        CLockFile** place = &firstHeld;
        while (*place != this) {
            place = &(*place)->nextHeld;
        }
        *place = nextHeld;
    }
    if (!VObj::WarnAndContinue([this] { file.Delete(); })) {
        VObj::WarnAndContinue([this] { file.Close(); });
    }
}

}  // namespace Kavari
