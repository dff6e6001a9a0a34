/// An image document in an archive:
///
///     version                  2; left out where the caller knows it
///     image                    as "Image.ImageSerializationTools" stores it
///     source, modifications    not in version 1, which ends here
///     second modifications     not in version 1: bool, whether they follow
///     the caller's value       not in version 1: int32
///     a bool                   version 2 of records that have their version
///     nine converters          since version 3 of records that don't: objects or none
///
/// One in a folder is the picture, and beside it "emulator.pledat" with source, modifications and the caller's value.
/// That file may be missing.
///
/// Modifications:
///
///     version                  3
///     flipped vertically       bool
///     flipped horizontally     bool, since version 2
///     rotation in degrees      int32
///     inverted                 bool
///     split                    bool, since version 3
///
/// Source:
///
///     version                  6
///     resolution               since version 4: 2 * int32
///     how it was made          object or none; in version 3 an "Image.CreateDocumentMode" without its name
///     image description        up to version 3, which has the resolution; then a small value
///     file format              small value
///     file name                text
///     a bool                   in versions 1 to 3, and since version 5
///     index in the file        int32, version 6

#include "Document/OldVersions/PLEImageDocument.h"

#include "Document/Storage/FolderDocumentStorage.h"
#include "Layout/OldVersions/OldObjects.h"

#include <Image/ICoordinatesConverter.h>

#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari::OldVersions::PLE {

using Image::ICreateDocumentMode;

void CImageModificationInfo::Serialize(VObj::CArchive& archive) {
    VObj::Verify(archive.IsLoading());
    const int32_t version = archive.SerializeVersion(3);
    archive.Serialize(isFlippedVertically);
    if (version >= 2) {
        archive.Serialize(isFlippedHorizontally);
    }
    archive.Serialize(rotationAngle, isInverted);
    if (version >= 3) {
        archive.Serialize(isSplit);
    }
}

void CSourceImageInfo::Serialize(VObj::CArchive& archive) {
    VObj::Verify(archive.IsLoading());
    const int32_t version = archive.SerializeVersion(6);
    if (version >= 4) {
        archive.Serialize(resolution);
    }
    createMode = version == 3 ? VObj::As<ICreateDocumentMode>(ReadObjectOf(archive, u"Image.CreateDocumentMode"))
                              : ReadObjectAs<ICreateDocumentMode>(archive);
    if (version <= 3) {
        const auto description = VObj::CreateObject<Image::IImageInfo>(u"Image.ImageInfo");
        archive.Serialize(*description);
        resolution = {description->GetHorizontalResolution(), description->GetVerticalResolution()};
        archive.ReadSmallValue();
    }
    fileFormat = archive.ReadSmallValue();
    archive.Serialize(fileName);
    if (version != 0 && version != 4) {
        archive.Load<bool>();
    }
    if (version >= 6) {
        archive.Serialize(indexInFile);
    }
}

VObj::CSize CSourceImageInfo::GetResolution() const {
    constexpr uint32_t overridesResolution = 0x20000;
    const bool isOverridden = createMode && (createMode->flags & overridesResolution) != 0;
    return {resolution.width < 1 && isOverridden ? createMode->resolution.width : resolution.width,
            resolution.height < 1 && isOverridden ? createMode->resolution.height : resolution.height};
}

void CImageDocumentEmulator::LoadBody(VObj::CArchive& archive, int32_t version) {
    image = VObj::CreateObject<Image::IImageSerializationTools>(u"Image.ImageSerializationTools")->LoadImage(archive);
    if (version == 1) {
        return;
    }
    archive.Serialize(source, modifications);
    if (archive.Load<bool>()) {
        archive.Serialize(secondModifications.emplace());
    }
    archive.Serialize(passThroughValue);
}

CImageDocumentEmulator CImageDocumentEmulator::Load(VObj::CArchive& archive, VObj::COptional<int32_t> version) {
    VObj::Verify(archive.IsLoading());
    CImageDocumentEmulator loaded;
    if (!version) {
        const int32_t ownVersion = archive.SerializeVersion(2);
        loaded.LoadBody(archive, ownVersion);
        if (ownVersion >= 2) {
            archive.Load<bool>();
        }
        return loaded;
    }
    loaded.LoadBody(archive, *version);
    for (int left = *version >= 3 ? 9 : 0; left > 0; --left) {
        ReadObjectAs<Image::ICoordinatesConverter>(archive);
    }
    return loaded;
}

CImageDocumentEmulator CImageDocumentEmulator::LoadFromFolder(VObj::CUnicodeStringView folder) {
    VObj::Verify(!folder.empty());
    const auto document = GetDocumentSaver()->Load(OpenFolderDocumentStorage(folder));
    CImageDocumentEmulator loaded;
    loaded.image = document->GetImage();
    if (const auto& report = document->GetReport(); report.steps.Has(ImageDocument::EPreprocessing::CorrectSkew)) {
        loaded.skewAngle = report.skewAngle;
    }
    const VObj::CUnicodeString path = VObj::FileSystem::MergePath(folder, u"emulator.pledat");
    if (VObj::FileSystem::AccessFile(path)) {
        VObj::CFile file(path, VObj::EOpen::Read);
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        archive.Serialize(loaded.source, loaded.modifications, loaded.passThroughValue);
    }
    return loaded;
}

}  // namespace Kavari::OldVersions::PLE
