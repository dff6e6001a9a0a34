/// A profiles file is a JSON text. What it leaves out keeps the built-in value:
///
///     {
///       "MinSize": {
///         "useMrc": true,
///         "isColorAutomatic": true,
///         "colorKind": "Color",
///         "isDithered": false,
///         "resolutionKind": "Desired",
///         "resolution": 100,
///         "jpegQuality": 30
///       }
///     }

#include "Export/PdfParamsStorage.h"

#include "NamedArchives/JsonArchive.h"

#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>

namespace Export {

static VObj::CUnicodeString ReadText(VObj::CUnicodeStringView path) {
    return VObj::FromUtf8(VObj::CFile(path, VObj::EOpen::Read).ReadToEnd<VObj::CString>());
}

void CPdfProfile::Serialize(Kavari::CArchiveNode& node) {
    node.SerializeValue(u"useMrc", useMrc);
    node.SerializeValue(u"isColorAutomatic", isColorAutomatic);
    node.SerializeValue(u"colorKind", colorKind);
    node.SerializeValue(u"isDithered", isDithered);
    node.SerializeValue(u"resolutionKind", resolutionKind);
    node.SerializeValue(u"resolution", resolution);
    node.SerializeValue(u"jpegQuality", jpegQuality);
}

static Kavari::TPictureColourControlType GetColors(const CPdfProfile& profile) {
    using enum Kavari::TPictureColourControlType;
    if (profile.isColorAutomatic) {
        return Auto;
    }
    switch (profile.colorKind) {
        case EColorKind::Color:
            return SaveColoration;
        case EColorKind::Gray:
            return ColorToGray;
        case EColorKind::BlackAndWhite:
            return profile.isDithered ? ColorToBwDither : ColorToBwBinary;
    }
    VObj::GenerateInternalError();
}

static CResolution GetResolution(const CPdfProfile& profile) {
    switch (profile.resolutionKind) {
        case EResolutionKind::Any:
        case EResolutionKind::Source:
            return {};
        case EResolutionKind::Exact:
            return {Kavari::TResolutionType::Exact, profile.resolution};
        case EResolutionKind::Desired:
            return {Kavari::TResolutionType::Desired, profile.resolution};
        case EResolutionKind::Proportional:
            return {Kavari::TResolutionType::Proportional, profile.resolution};
    }
    VObj::GenerateInternalError();
}

CPdfPictures CPdfProfile::MakePictures() const {
    CPdfPictures made;
    made.useMrc = useMrc;
    made.pictures.processing.colors = GetColors(*this);
    made.pictures.resolution = GetResolution(*this);
    made.pictures.jpegQuality = jpegQuality;
    made.layers.jpegQuality = jpegQuality;
    return made;
}

CPdfParamsStorage::CPdfParamsStorage() {
    // 150 dots per inch and a JPEG quality of 50 suit screen and printer, and are what the other formats begin with.
    // 100 dots are the least at which small text is legible, and a quality of 30 harms little beside text that has a
    // mask of its own; at 80 the eye finds no harm. Splitting images and judging their colours makes files small but
    // takes time, and so does changing a resolution; each may also lose something.
    profiles[u"MaxQuality"] = {
        .useMrc = false, .isColorAutomatic = false, .resolutionKind = EResolutionKind::Source, .jpegQuality = 80};
    profiles[u"MinSize"] = {.resolution = 100, .jpegQuality = 30};
    profiles[u"Balanced"] = {};
    profiles[u"MaxSpeed"] = {.useMrc = false, .isColorAutomatic = false, .resolutionKind = EResolutionKind::Source};
}

void CPdfParamsStorage::Load(VObj::CUnicodeStringView path) {
    if (!VObj::FileSystem::AccessFile(path)) {
        return;
    }
    const Kavari::CNamedValue root = VObj::Make<Kavari::CJsonArchive>()->Read(ReadText(path), u"profiles", path);
    Kavari::CArchiveNode node = Kavari::CArchiveNode::Loading(root);
    auto loaded = profiles;
    for (auto& [name, profile] : loaded) {
        node.SerializeValue(name, profile);
    }
    profiles = std::move(loaded);
}

VObj::CPtr<IPdfPicturesParams> CPdfParamsStorage::FindPictures(VObj::CUnicodeStringView profile) const {
    const auto found = profiles.find(profile);
    if (found == profiles.end()) {
        return nullptr;
    }
    auto params = VObj::Make<IPdfPicturesParams>();
    params->values = found->second.MakePictures();
    return params;
}

}  // namespace Export
