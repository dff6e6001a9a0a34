/*
 * Gives the library's file work three helpers: waits for busy files go to the user's callback,
 * files get a fingerprint of hash and length, and leftovers are deleted without file errors
 * reaching the caller. They share no state.
 */
#include "Library/EngineTools.h"

#include "Foundation/ForeignCalls.h"
#include "Library/KavariOptions.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>

#include <algorithm>

namespace Kavari {

// Looks the callback up at each wait, so a changed option takes effect at the next one.
bool CEngineSharedFileCallback::OnWait(int32_t milliseconds) {
    return CallForeign([milliseconds] { return GetKavariOptions()->GetWaitCallback()->OnWait(milliseconds); });
}

CFileFingerprint CalculateFileHeadTailHash(VObj::CUnicodeStringView path, int64_t headSize) {
    // WholeFile is -1, the lowest value allowed. With 0 no bytes are hashed and only the length
    // tells files apart.
    VObj::Verify(headSize >= WholeFile);
    VObj::CFile file(path, VObj::EOpen::Read);
    VeskTools::CMD5Context hash;
    const auto add = [&](int64_t count) {
        std::array<uint8_t, 65536> bytes;
        while (count > 0) {
            const auto part = static_cast<std::size_t>(std::min(count, std::ssize(bytes)));
            file.ReadExactly(bytes.data(), part);
            hash.Update(bytes.data(), part);
            count -= static_cast<int64_t>(part);
        }
    };
    const int64_t length = file.GetLength();
    const int64_t head = headSize == WholeFile ? length : std::min(headSize, length);
    // Limited to what the head left over. With a head size of 100, a file of 150 bytes gives 100
    // and 50, and one of 500 gives 100 and 100, the tail starting at 400.
    const int64_t tail = std::min(head, length - head);
    add(head);
    file.Seek(length - tail);
    add(tail);
    return {hash.GetHash(), length};
}

void DeleteFolderIgnoringErrors(VObj::CUnicodeStringView path) {
    try {
        if (VObj::TempFile::IsTempDir(path)) {
            VObj::TempFile::DeleteDir(path);
        } else {
            VObj::FileSystem::DelTree(path);
        }
    } catch (const VObj::CFileException& exception) {
        VObj::Warning(exception);
    }
}

void DeleteFileIgnoringErrors(VObj::CUnicodeStringView path) {
    if (VObj::TempFile::IsTempFile(path)) {
        VObj::Swallow<VObj::CFileException>([&] { VObj::TempFile::Delete(path); });
    } else {
        VObj::FileSystem::RemoveIgnoreErrors(path);
    }
}

}  // namespace Kavari
