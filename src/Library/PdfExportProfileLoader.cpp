#include "Library/PdfExportProfileLoader.h"

#include <Kavari/Export/IExportPictureOptions.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

constexpr VObj::CEnumSet<TExportPictureOptions> ProfileAttributes{TExportPictureOptions::AllowLossQuality};

VObj::CUnicodeStringView NameInFile(TPdfExportProfile profile) {
    switch (profile) {
        case TPdfExportProfile::BestQuality:
            return u"MaxQuality";
        case TPdfExportProfile::CompactSize:
            return u"MinSize";
        case TPdfExportProfile::Balanced:
            return u"Balanced";
        case TPdfExportProfile::MaxSpeed:
            return u"MaxSpeed";
    }
    VObj::GenerateInternalError();
}

}  // namespace

CPdfExportProfileLoader::CPdfExportProfileLoader() : folder(VObj::FileSystem::GetBinariesDir()) {}

void CPdfExportProfileLoader::GetProfilesFilePath(VObj::CUnicodeStringView newFolder) {
    const std::lock_guard lock(mutex);
    folder = newFolder;
}

void CPdfExportProfileLoader::ApplyProfile(TPdfExportProfile profile, IExportPictureOptions& options) {
    const Export::CPictureParams pictures = GetPictures(NameInFile(profile)).pictures;
    options.SetResolutionType(pictures.resolution.type);
    options.SetResolution(pictures.resolution.value);
    options.SetJpegQuality(pictures.jpegQuality);
    options.SetColourControlType(pictures.processing.colors);
    options.SetAttributes(ProfileAttributes);
    options.SetProhibitedColorFormats({});
    options.SetProhibitedGrayFormats({});
    options.SetProhibitedBlackAndWhiteFormats({});
}

int32_t CPdfExportProfileLoader::GetProfileValue(TPdfExportProfile profile) {
    return GetPictures(NameInFile(profile)).pictures.resolution.value;
}

bool CPdfExportProfileLoader::MatchesProfile(TPdfExportProfile profile, const IExportPictureOptions& options) {
    const Export::CPictureParams pictures = GetPictures(NameInFile(profile)).pictures;
    return options.GetResolution() == pictures.resolution.value &&
           options.GetResolutionType() == pictures.resolution.type &&
           options.GetJpegQuality() == pictures.jpegQuality &&
           options.GetColourControlType() == pictures.processing.colors &&
           options.GetAttributes() == ProfileAttributes && options.GetProhibitedColorFormats().IsEmpty() &&
           options.GetProhibitedGrayFormats().IsEmpty() && options.GetProhibitedBlackAndWhiteFormats().IsEmpty();
}

Export::CPdfPictures CPdfExportProfileLoader::GetPictures(VObj::CUnicodeStringView profile) {
    const std::lock_guard lock(mutex);
    if (const auto found = readProfiles.find(profile); found != readProfiles.end()) {
        return found->second;
    }
    const auto storage = VObj::CreateObject<Export::IPdfParamsStorage>(u"Export.PdfParamsStorageClass");
    storage->Load(VObj::FileSystem::MergePath(folder, u"DefaultProfiles.peps"));
    const Export::CPdfPictures pictures = storage->FindPictures(profile)->values;
    return readProfiles.emplace(profile, pictures).first->second;
}

void LoadPdfExportProfile(TPdfExportProfile profile, Export::IPdfPicturesParams& params) {
    LoadNamedPdfExportProfile(NameInFile(profile), params);
}

void LoadNamedPdfExportProfile(VObj::CUnicodeStringView profile, Export::IPdfPicturesParams& params) {
    const auto loader = VObj::CreateObject<CPdfExportProfileLoader>(u"Kavari.PdfExportProfileLoader");
    params.values = loader->GetPictures(profile);
}

bool GetPdfExportProfilePicturesFlag(CPdfExportProfileLoader& loader, TPdfExportProfile profile) {
    return loader.GetPictures(NameInFile(profile)).useMrc;
}

}  // namespace Kavari
