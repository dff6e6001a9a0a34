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

namespace {

struct CNamedPictures {
    CPdfPictures& pictures;

    void Serialize(Kavari::CArchiveNode& node) {
        node.SerializeValue(u"useMrc", pictures.useMrc);
        node.SerializeValue(u"isColorAutomatic", pictures.isColorAutomatic);
        node.SerializeValue(u"colorKind", pictures.colorKind);
        node.SerializeValue(u"isDithered", pictures.isDithered);
        node.SerializeValue(u"resolutionKind", pictures.resolutionKind);
        node.SerializeValue(u"resolution", pictures.resolution);
        node.SerializeValue(u"jpegQuality", pictures.jpegQuality);
    }
};

VObj::CUnicodeString ReadText(VObj::CUnicodeStringView path) {
    return VObj::FromUtf8(VObj::CFile(path, VObj::EOpen::Read).ReadToEnd<VObj::CString>());
}

}  // namespace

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
    for (auto& [name, pictures] : loaded) {
        CNamedPictures named{pictures};
        node.SerializeValue(name, named);
    }
    profiles = std::move(loaded);
}

VObj::CPtr<IPdfPicturesParams> CPdfParamsStorage::FindPictures(VObj::CUnicodeStringView profile) const {
    const auto found = profiles.find(profile);
    if (found == profiles.end()) {
        return nullptr;
    }
    VObj::CPtr<IPdfPicturesParams> params = VObj::Make<CPdfPicturesParams>();
    params->SetPictures(found->second);
    return params;
}

}  // namespace Export
