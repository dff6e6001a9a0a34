/// The stored form of page objects:
///
///     version              2; 0 and 1 are the same
///     has objects          bool
///     extracted objects    object
///     image description    object
///
/// and of extracted objects:
///
///     version              2
///     resolution           int32
///     page rectangle       4 * int32
///     kinds                a set; in version 0 of older kinds
///     lists                one for each kind, in the order of `CExtractedObjects`. After the horizontal white
///                          separators come both these and the vertical ones. Older programs wrote the horizontal ones
///                          twice and take whatever they find in the second place for horizontal, so they lose nothing.
///     faces                since version 2: a list

#include "Document/PageObjects/PageObjects.h"

#include "Options/OldVersions/OldVersions.h"

#include <VObj/Archive/Archive.h>

namespace Kavari {

void CRasterProperties::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(values[0], values[1], values[2], values[3], shortValues[0], shortValues[1]);
}

void CExtractedObjects::Clear() {
    kinds = {};
    const auto clear = [](auto&... lists) { (lists->DeleteAll(), ...); };
    clear(horzBlackSeparators, vertBlackSeparators, horzDottedSeparators, vertDottedSeparators, horzWhiteSeparators,
          vertWhiteSeparators, invertedZones, rasterComponents, horzWordFragments, vertWordFragments, checkmarks,
          anchors, faces);
}

void CExtractedObjects::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(2);
    archive.Serialize(resolution, pageRect);
    if (version == 0) {
        kinds = OldVersions::Convert(archive.Load<VObj::CEnumSet<OldVersions::TExtractedObjectTypeV1>>());
    } else {
        archive.Serialize(kinds);
    }
    archive.Serialize(*horzBlackSeparators, *vertBlackSeparators, *horzDottedSeparators, *vertDottedSeparators);
    SerializeWhiteSeparators(archive);
    archive.Serialize(*invertedZones, *rasterComponents, *horzWordFragments, *vertWordFragments, *checkmarks, *anchors);
    if (version >= 2) {
        archive.Serialize(*faces);
    } else {
        faces->DeleteAll();
    }
}

void CExtractedObjects::SerializeWhiteSeparators(VObj::CArchive& archive) {
    archive.Serialize(*horzWhiteSeparators);
    const auto both = MakeList<IWhiteSeparator>();
    if (archive.IsStoring()) {
        for (const auto& list : {horzWhiteSeparators, vertWhiteSeparators}) {
            both->objects.insert(both->objects.end(), list->objects.begin(), list->objects.end());
        }
        archive.Serialize(*both);
        return;
    }
    archive.Serialize(*both);
    horzWhiteSeparators->DeleteAll();
    vertWhiteSeparators->DeleteAll();
    for (auto& separator : both->objects) {
        const bool isVertical = separator && separator->IsVertical();
        (isVertical ? vertWhiteSeparators : horzWhiteSeparators)->Add(std::move(separator));
    }
}

CExtractedObjects& CPageObjects::StartFilling() {
    hasObjects = false;
    objects->Clear();
    return *objects;
}

void CPageObjects::Complete(VObj::CPtr<const Image::IImageInfo> info) {
    VObj::Verify(static_cast<bool>(info));
    imageInfo = std::move(info);
    hasObjects = true;
}

void CPageObjects::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(2);
    if (archive.IsStoring()) {
        archive.Serialize(hasObjects, objects, imageInfo);
        return;
    }
    const bool hasLoaded = archive.Load<bool>();
    auto loadedObjects = archive.Load<VObj::CPtr<CExtractedObjects>>();
    auto loadedInfo = archive.Load<VObj::CPtr<const Image::IImageInfo>>();
    archive.Check(loadedObjects && (loadedInfo || !hasLoaded));
    hasObjects = hasLoaded;
    objects = std::move(loadedObjects);
    imageInfo = std::move(loadedInfo);
}

}  // namespace Kavari
