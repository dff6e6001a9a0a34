#include "Document/Storage/FolderDocumentStorage.h"

#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

#include <array>

namespace Kavari {

CFolderOwnerDocumentStorage::~CFolderOwnerDocumentStorage() {
    VObj::WarnAndContinue([this] {
        if (VObj::TempFile::IsTempDir(folder)) {
            VObj::TempFile::DeleteDir(folder);
        }
    });
}

namespace {

/// The component counts the modes in another order.
int32_t FormatOf(int32_t storageMode) {
    constexpr std::array formats{0, 1, 4, 3, 2};
    VObj::Verify(storageMode >= 0 && storageMode < std::ssize(formats));
    return formats[static_cast<std::size_t>(storageMode)];
}

}  // namespace

VObj::CPtr<ImageDocument::IDocumentSaver> GetDocumentSaver() {
    return VObj::CreateObject<ImageDocument::IDocumentSaver>(u"DocumentProcessing.DocumentSaver");
}

VObj::CPtr<ImageDocument::IFolderDocumentStorage> OpenFolderDocumentStorage(VObj::CUnicodeStringView folder) {
    const auto storage =
        VObj::CreateObject<ImageDocument::IFolderDocumentStorage>(u"DocumentProcessing.FolderDocumentStorage");
    storage->SetFolder(folder);
    return storage;
}

void SaveImageDocumentToFolder(const ImageDocument::IImageDocument& document, int32_t storageMode,
                               const VObj::CPtr<ImageDocument::IDocumentStorage>& storage) {
    GetDocumentSaver()->Save(document, storage, FormatOf(storageMode));
}

void SaveNewImageDocument(const ImageDocument::IImageDocument& document, int32_t storageMode,
                          const ImageDocument::IDocumentStorage& storage, const VObj::CBytes& pageBytes) {
    GetDocumentSaver()->SaveNew(document, storage, FormatOf(storageMode), pageBytes);
}

void ReleaseImageDocumentStorage(const VObj::CPtr<ImageDocument::IImageDocument>& document) {
    if (const auto link = document ? document->GetStorageLink() : nullptr) {
        link->Forget();
    }
}

}  // namespace Kavari
