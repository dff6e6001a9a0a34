#pragma once

#include "Foundation/Tools/BusyFiles.h"
#include "Foundation/Tools/Hashes.h"

#include <VObj/Base/Object.h>

/// What several parts of the library need when they deal with files.
namespace Kavari {

/// Leaves every wait for a busy file to the wait callback of the engine options. Holds nothing:
/// whoever opens a shared file makes one.
class CEngineSharedFileCallback final : public VeskTools::IBusyFileCallback {
public:
    bool OnWait(int32_t milliseconds) override;
    void OnBeginWaiting() override {}
    void OnEndWaiting() override {}
};

/// Closes the document that it holds, if that is still open. A failure is a warning.
template <class Document>
class CDocumentFilesHolder {
public:
    explicit CDocumentFilesHolder(VObj::CPtr<Document> heldDocument) : document(std::move(heldDocument)) {
        VObj::Verify(static_cast<bool>(document));
    }
    CDocumentFilesHolder(const CDocumentFilesHolder&) = delete;
    CDocumentFilesHolder& operator=(const CDocumentFilesHolder&) = delete;
    ~CDocumentFilesHolder() {
        VObj::WarnAndContinue([this] {
            if (document->IsOpen()) {
                document->Close();
            }
        });
    }

private:
    VObj::CPtr<Document> document;
};

struct CFileFingerprint {
    VeskTools::CMD5Context::Hash hash;
    int64_t length;
};
constexpr int64_t WholeFile = -1;
/// Hashes that many bytes from the file's start and from its end, and none twice; a file of at most
/// twice as many, or with `WholeFile` any, is hashed as a whole.
CFileFingerprint CalculateFileHeadTailHash(VObj::CUnicodeStringView path, int64_t headSize);

// Deletions at the end of some work, of temporary files and folders and of others. A folder that cannot
// be deleted is a warning; a file that cannot be is left alone.

void DeleteFolderIgnoringErrors(VObj::CUnicodeStringView path);
void DeleteFileIgnoringErrors(VObj::CUnicodeStringView path);

}  // namespace Kavari
