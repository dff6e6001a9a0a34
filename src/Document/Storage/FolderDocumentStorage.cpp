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
    // The component counts the modes in another order.
    constexpr std::array formats{0, 1, 4, 3, 2};
    VObj::Verify(storageMode >= 0 && storageMode < std::ssize(formats));
    GetDocumentSaver()->Save(document, storage, formats[static_cast<std::size_t>(storageMode)]);
}

void ReleaseImageDocumentStorage(const VObj::CPtr<ImageDocument::IImageDocument>& document) {
    if (const auto link = document ? document->GetStorageLink() : nullptr) {
        link->Forget();
    }
}

}  // namespace Kavari
