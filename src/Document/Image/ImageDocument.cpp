/// The stored form:
///
///     version         0
///     is empty        bool; nothing follows for an empty picture
///     base converter  object; null stands for a picture that knows the whole way from its source
///     folder          string
///     picture         only when the folder is empty: as the engine's document saver writes it

#include "Document/Image/ImageDocument.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::Verify;

namespace {

// The chain is a new object, so a caller can append to it without changing a converter that other
// handles share. `GetCoordinatesConverter` depends on this.
VObj::CPtr<Image::ICompoundCoordinatesConverter> MakeChain(const Image::ICoordinatesConverter& first) {
    const auto chain = VObj::CreateObject<Image::ICompoundCoordinatesConverter>(u"Image.CompoundCoordinatesConverter");
    chain->Append(first);
    return chain;
}

/// Without a converter the picture was made from the page's source image itself.
VObj::CPtr<Image::ICompoundCoordinatesConverter> MakeBaseConverter(const ImageDocument::IImageDocument& document,
                                                                   const Image::ICoordinatesConverter* converter) {
    if (converter != nullptr) {
        return MakeChain(*converter);
    }
    // The identity must cover the image where the document's own converter begins, which may
    // differ from the picture in size. If a source of 2000 x 3000 was scaled to 1000 x 1500, the
    // identity gets 2000 x 3000; the picture's own size serves when no source size is known.
    const VObj::COptional<VObj::CSize> size = document.GetCoordinatesConverter()->GetSourceSize();
    const auto creator =
        VObj::CreateObject<Image::ICoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator");
    return MakeChain(*creator->CreateIdentity(size.value_or(document.GetSize())));
}

}  // namespace

// The second initializer reads the member, since the argument has been moved from by then. This
// works because `document` is declared before `baseConverter` in the class; that order must stay.
CImageDocument::CImageDocument(VObj::CPtr<ImageDocument::IImageDocument> imageDocument,
                               const Image::ICoordinatesConverter* converter)
    : document(std::move(imageDocument)), baseConverter(document ? MakeBaseConverter(*document, converter) : nullptr) {}

// Nothing is read yet. With a null converter the base stays null until `Load`, because the
// identity can't be made without the picture.
CImageDocument::CImageDocument(VObj::CUnicodeStringView folder, const Image::ICoordinatesConverter* converter)
    : baseConverter(converter != nullptr ? MakeChain(*converter) : nullptr),
      storage(OpenFolderDocumentStorage(folder)) {}

bool CImageDocument::IsEmpty() const {
    const std::lock_guard lock(guard);
    return HasNothing();
}

bool CImageDocument::IsLoaded() const {
    const std::lock_guard lock(guard);
    return static_cast<bool>(document);
}

// The caller must hold `guard`. It isn't taken here because a `std::mutex` can't be locked twice
// by one thread; the same goes for `HasNothing`.
void CImageDocument::Load() {
    if (document || !storage) {
        return;
    }
    // A folder named by an archive isn't read before `AcceptFolder` has agreed to it.
    Verify(isFolderAccepted);
    VObj::CPtr<ImageDocument::IImageDocument> loaded = GetDocumentSaver()->Load(storage);
    if (!baseConverter) {
        baseConverter = MakeBaseConverter(*loaded, nullptr);
    }
    // Set last: if loading or making the converter throws, the handle still counts as not loaded,
    // and the next request tries again.
    document = std::move(loaded);
}

VObj::CPtr<ImageDocument::IImageDocument> CImageDocument::GetImageDocument() {
    // Held during the load, so threads that ask at the same time wait and then get the same
    // document.
    const std::lock_guard lock(guard);
    Load();
    return document;
}

VObj::CPtr<Image::ICompoundCoordinatesConverter> CImageDocument::GetCoordinatesConverter() {
    const std::lock_guard lock(guard);
    Load();
    if (document && !fullConverter) {
        // The order matters: first from the page's source to where the document's converter
        // begins, then on to the picture. The member is set when both parts are in, so a failure
        // leaves no half chain behind.
        const VObj::CPtr<Image::ICompoundCoordinatesConverter> chain = MakeChain(*baseConverter);
        chain->Append(*document->GetCoordinatesConverter());
        fullConverter = chain;
    }
    return fullConverter;
}

VObj::CPtr<Image::ICompoundCoordinatesConverter> CImageDocument::GetBaseConverter() const {
    const std::lock_guard lock(guard);
    return baseConverter;
}

VObj::CUnicodeString CImageDocument::GetFolder() const {
    const std::lock_guard lock(guard);
    return storage ? storage->GetFolder() : VObj::CUnicodeString();
}

VObj::CPtr<CImageDocument> CImageDocument::KeepInFolder(int32_t storageMode, VObj::CUnicodeStringView parentFolder,
                                                        VObj::CUnicodeStringView name) const {
    const std::lock_guard lock(guard);
    Verify(!HasNothing() && isFolderAccepted);
    auto kept = VObj::Make<CImageDocument>();
    // May still be null when this picture lies in a folder and hasn't been loaded; the new handle
    // then makes its own on loading.
    kept->baseConverter = baseConverter;
    kept->storage = storage;
    if (!storage) {
        const VObj::CUnicodeString prefix = u"Image." + VObj::CUnicodeString(name) + u".";
        // The new handle gets the folder before the picture is saved, so a failed save leaves it
        // with an owner that goes with the exception. This handle stays in memory alone, and a
        // second call saves into another folder.
        kept->storage = VObj::Make<CFolderOwnerDocumentStorage>(VObj::TempFile::NewDirInDir(parentFolder, prefix));
        SaveImageDocumentToFolder(*document, storageMode, kept->storage);
    }
    return kept;
}

void CImageDocument::MakeFolderPermanent() {
    // `GetFolder` takes the lock itself, so it must not be held here.
    const VObj::CUnicodeString folder = GetFolder();
    Verify(VObj::TempFile::IsTempDir(folder));
    VObj::TempFile::MakePermanentDir(folder, folder);
}

void CImageDocument::AcceptFolder(VObj::CUnicodeStringView parentFolder) {
    const std::lock_guard lock(guard);
    // Also covers pictures without a folder, for which the flag is true. Beyond this point
    // `storage` is therefore not null.
    if (isFolderAccepted) {
        return;
    }
    // The path is made canonical before it is compared, so that relative steps in it can't feign
    // another place. `parentFolder` is compared as given.
    const VObj::CUnicodeString folder = FileSystem::CanonicalizePath(storage->GetFolder());
    if (FileSystem::GetEntryType(folder) != FileSystem::EEntryType::Folder ||
        FileSystem::CmpNames(FileSystem::GetDrivePath(folder), parentFolder) != 0) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, folder);
    }
    isFolderAccepted = true;
}

void CImageDocument::Serialize(VObj::CArchive& archive) {
    const std::lock_guard lock(guard);
    archive.SerializeVersion(0);
    bool isEmpty = HasNothing();
    // The locals start with the present state, which is what storing writes; loading overwrites
    // them. The members change only after reading has succeeded.
    VObj::CPtr<Image::ICompoundCoordinatesConverter> converter = baseConverter;
    VObj::CUnicodeString folder = storage ? storage->GetFolder() : VObj::CUnicodeString();
    VObj::CPtr<ImageDocument::IImageDocument> loaded;
    archive.Serialize(isEmpty);
    if (!isEmpty) {
        archive.Serialize(converter, folder);
        if (folder.empty() && archive.IsLoading()) {
            loaded = GetDocumentSaver()->Load(archive);
        } else if (folder.empty()) {
            // A picture that is neither empty nor in a folder lies in memory, so `document` isn't
            // null here.
            GetDocumentSaver()->Store(*document, archive);
        }
    }
    if (archive.IsStoring()) {
        return;
    }
    // The picture is at hand, so a missing converter can be made at once. For a folder this waits
    // until `Load`.
    if (loaded && !converter) {
        converter = MakeBaseConverter(*loaded, nullptr);
    }
    storage = folder.empty() ? nullptr : OpenFolderDocumentStorage(folder);
    // A picture that came within the archive needs no consent; one in a folder can't be loaded
    // until `AcceptFolder` succeeds.
    isFolderAccepted = folder.empty();
    document = std::move(loaded);
    baseConverter = isEmpty ? nullptr : std::move(converter);
    fullConverter = nullptr;
}

}  // namespace Kavari
