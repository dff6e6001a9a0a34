#include "Document/Batch/LockFile.h"

#include "Document/Batch/FolderRights.h"
#include "Tools/KavariOptions.h"

#include <VObj/Files/FileSystem.h>

#include <pthread.h>
#include <unistd.h>

#include <mutex>

namespace Kavari {

namespace {

/// What this process holds. A forked process lets go of it before it does anything else.
struct CHeldFiles {
    std::mutex mutex;
    VObj::CArray<VObj::CFile*> files;
};

CHeldFiles& HeldFiles() {
    static auto* const held = [] {
        const auto leaveToParent = [] {
            for (VObj::CFile* const file : HeldFiles().files) {
                file->Abandon();
            }
            HeldFiles().files.clear();
            HeldFiles().mutex.unlock();
        };
        pthread_atfork([] { HeldFiles().mutex.lock(); }, [] { HeldFiles().mutex.unlock(); }, leaveToParent);
        return new CHeldFiles;
    }();
    return *held;
}

/// The text is the same on all systems that share the document.
VObj::CString DescribeHolder() {
    const auto options = GetKavariOptions();
    return VObj::ToUtf8(u"User: " + options->GetUserName() + u"\r\nWorkstation: " + options->GetWorkstationName() +
                        u"\r\nPID: " + VObj::UnicodeStr(getpid()) + u"\r\n");
}

}  // namespace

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
    VObj::CRollback releasing([this] { Release(); });
    const VObj::CString text = DescribeHolder();
    file.Write(text.data(), text.size());
    TakeRightsOfFolder(path);
    releasing.Commit();
    return true;
}

bool CLockFile::Open(VObj::CUnicodeStringView path) {
    const std::lock_guard lock(HeldFiles().mutex);
    try {
        file.Open(path, VObj::EOpen::Create);
    } catch (const VObj::CFileException& exception) {
        if (exception.Cause() != VObj::EFileCause::SharingViolation) {
            throw;
        }
        return false;
    }
    HeldFiles().files.push_back(&file);
    return true;
}

void CLockFile::Release() noexcept {
    if (!IsHeld()) {
        return;
    }
    {
        const std::lock_guard lock(HeldFiles().mutex);
        std::erase(HeldFiles().files, &file);
    }
    if (!VObj::WarnAndContinue([this] { file.Delete(); })) {
        VObj::WarnAndContinue([this] { file.Close(); });
    }
}

}  // namespace Kavari
