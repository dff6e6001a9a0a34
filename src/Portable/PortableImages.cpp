/// The stored form of a picture:
///
///     version      5
///     mode         int32, from version 3 on
///     picture      in the mode `Stream` as the document saver writes it; otherwise the file that it makes of it or,
///                  before version 5, the files of a folder as ArchivedFolder.h tells
///     converter    object or none, from version 4 on
///
/// Version 1 is the picture alone, as a stream. Version 0 had images in a form that nobody has any more.
///
/// A source image:
///
///     version               0
///     file                  buffered object that names the class of the source image
///     page index            int32
///     text layer, creation  int32 each
///     password              string

#include "Portable/PortableImages.h"

#include "Document/Image/ImageLoadData.h"
#include "Document/Image/SourceImageFile.h"
#include "Foundation/Serialization/ArchivedFolder.h"
#include "Foundation/Serialization/BufferedObject.h"

#include <VObj/Errors/Messages.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>

#include <limits>

namespace Kavari {

namespace {

[[noreturn]] void RaiseNothingThere(const char16_t* className) {
    VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, u"<" + VObj::CUnicodeString(className) + u">");
}

/// Their folder is in memory, and only there meanwhile.
VObj::CPtr<ImageDocument::IImageDocument> LoadOldFiles(VObj::CArchive& archive) {
    const auto storage = VObj::Make<CFolderOwnerDocumentStorage>(
        VObj::TempFile::NewDirInDir(VObj::FileSystem::GetVirtualRootDir(), u"Portable."));
    SerializeFolder(storage->GetFolder(), archive, u"*");
    archive.Check(GetDocumentSaver()->Holds(*storage));
    VObj::CPtr<ImageDocument::IImageDocument> document = GetDocumentSaver()->Load(storage);
    ReleaseImageDocumentStorage(document);
    return document;
}

}  // namespace

// Pictures

CPortableImageDocument::CPortableImageDocument(CImageDocument& picture, TPortableImageMode imageMode)
    : document(picture.GetImageDocument()), converter(picture.GetBaseConverter()), mode(imageMode) {}

void CPortableImageDocument::SetImageDocument(VObj::CPtr<ImageDocument::IImageDocument> newDocument,
                                              TPortableImageMode newMode) {
    if (newDocument) {
        document = std::move(newDocument);
    }
    mode = newMode;
}

VObj::CPtr<CImageDocument> CPortableImageDocument::MakePicture() const {
    if (!document) {
        RaiseNothingThere(ClassName);
    }
    return VObj::Make<CImageDocument>(document, converter.Get());
}

void CPortableImageDocument::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(5, 1);
    if (version >= 3) {
        archive.Serialize(mode);
    }
    if (archive.IsStoring()) {
        VObj::Verify(document && mode != TPortableImageMode::None);
    } else {
        archive.Check(mode != TPortableImageMode::None);
    }
    if (version == 1 || mode == TPortableImageMode::Stream) {
        if (archive.IsStoring()) {
            GetDocumentSaver()->Store(*document, archive);
        } else {
            document = GetDocumentSaver()->Load(archive);
        }
    } else if (archive.IsStoring()) {
        GetDocumentSaver()->StoreFile(*document, std::max(static_cast<int32_t>(mode) - 1, 0), archive);
    } else {
        document = version >= 5 ? GetDocumentSaver()->LoadFile(archive) : LoadOldFiles(archive);
    }
    if (version >= 4) {
        archive.Serialize(converter);
    } else {
        converter = nullptr;
    }
}

// Source images

bool CPortableSourceImage::LoadFromFile(VObj::CUnicodeStringView path, int32_t pageIndex, int32_t textLayerType,
                                        TPageCreationKind creationKind, VObj::CUnicodeStringView password) {
    VObj::CFile file(path, VObj::EOpen::Read);
    const int64_t length = file.GetLength();
    if (length > std::numeric_limits<int32_t>::max()) {
        return false;
    }
    auto content = VObj::Make<CBufferedObject>();
    content->ReadDataFromFile(file, static_cast<int32_t>(length), ClassName);
    bytes = std::move(content);
    page = pageIndex;
    textLayer = textLayerType;
    creation = creationKind;
    sourcePassword = password;
    document = nullptr;
    return true;
}

VObj::CUnicodeString CPortableSourceImage::WriteTempFile(VObj::CUnicodeStringView folder) const {
    if (!bytes || !bytes->HasObject()) {
        RaiseNothingThere(ClassName);
    }
    const VObj::CUnicodeString path = VObj::TempFile::NewInDir(folder, {}, u"tmp");
    VObj::CRollback removing([&] { VObj::TempFile::Delete(path); });
    VObj::CFile file(path, VObj::EOpen::Update);
    bytes->WriteDataToFile(file);
    file.Close();
    removing.Commit();
    return path;
}

VObj::CPtr<ImageDocument::IImageDocument> CPortableSourceImage::ExtractToTempFile(const IDocumentOptions& options) {
    VObj::Verify(bytes && bytes->HasObject());
    if (!document) {
        const VObj::CUnicodeString path = WriteTempFile(VObj::FileSystem::GetVirtualRootDir());
        const VObj::CRollback removing([&] { VObj::TempFile::Delete(path); });
        const auto image = OpenSourceImageFile(path, sourcePassword, options)->GetPageImage(std::max(page, 0));
        document = MakeImageDocument(image)->GetImageDocument();
    }
    return document;
}

void CPortableSourceImage::Serialize(VObj::CArchive& archive) {
    VObj::Verify(archive.IsLoading() || (bytes && bytes->HasObject()));
    archive.SerializeVersion(0);
    archive.Serialize(bytes, page, textLayer, creation, sourcePassword);
    if (archive.IsLoading()) {
        archive.Check(bytes && bytes->GetClassName() == ClassName);
        document = nullptr;
    }
}

}  // namespace Kavari
