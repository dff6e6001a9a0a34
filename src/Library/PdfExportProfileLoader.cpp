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

TPictureColourControlType ColourControlType(const Export::CPdfPictures& pictures) {
    if (pictures.isColorAutomatic) {
        return TPictureColourControlType::Auto;
    }
    switch (pictures.colorKind) {
        case Export::EColorKind::Color:
            return TPictureColourControlType::SaveColoration;
        case Export::EColorKind::Gray:
            return TPictureColourControlType::ColorToGray;
        case Export::EColorKind::BlackAndWhite:
            return pictures.isDithered ? TPictureColourControlType::ColorToBwDither
                                       : TPictureColourControlType::ColorToBwBinary;
    }
    VObj::GenerateInternalError();
}

TResolutionType ResolutionType(const Export::CPdfPictures& pictures) {
    switch (pictures.resolutionKind) {
        case Export::EResolutionKind::Any:
        case Export::EResolutionKind::Source:
            return TResolutionType::Source;
        case Export::EResolutionKind::Exact:
            return TResolutionType::Exact;
        case Export::EResolutionKind::Desired:
            return TResolutionType::Desired;
        case Export::EResolutionKind::Proportional:
            return TResolutionType::Proportional;
    }
    VObj::GenerateInternalError();
}

int32_t Resolution(const Export::CPdfPictures& pictures) {
    return ResolutionType(pictures) == TResolutionType::Source ? -1 : pictures.resolution;
}

}  // namespace

CPdfExportProfileLoader::CPdfExportProfileLoader() : folder(VObj::FileSystem::GetBinariesDir()) {}

void CPdfExportProfileLoader::GetProfilesFilePath(VObj::CUnicodeStringView newFolder) {
    const std::lock_guard lock(mutex);
    folder = newFolder;
}

void CPdfExportProfileLoader::ApplyProfile(TPdfExportProfile profile, IExportPictureOptions& options) {
    const Export::CPdfPictures pictures = GetPictures(NameInFile(profile));
    options.SetResolutionType(ResolutionType(pictures));
    options.SetResolution(Resolution(pictures));
    options.SetJpegQuality(pictures.jpegQuality);
    options.SetColourControlType(ColourControlType(pictures));
    options.SetAttributes(ProfileAttributes);
    options.SetProhibitedColorFormats({});
    options.SetProhibitedGrayFormats({});
    options.SetProhibitedBlackAndWhiteFormats({});
}

int32_t CPdfExportProfileLoader::GetProfileValue(TPdfExportProfile profile) {
    return Resolution(GetPictures(NameInFile(profile)));
}

bool CPdfExportProfileLoader::MatchesProfile(TPdfExportProfile profile, const IExportPictureOptions& options) {
    const Export::CPdfPictures pictures = GetPictures(NameInFile(profile));
    return options.GetResolution() == Resolution(pictures) && options.GetResolutionType() == ResolutionType(pictures) &&
           options.GetJpegQuality() == pictures.jpegQuality &&
           options.GetColourControlType() == ColourControlType(pictures) &&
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
    const Export::CPdfPictures pictures = storage->FindPictures(profile)->GetPictures();
    return readProfiles.emplace(profile, pictures).first->second;
}

void LoadPdfExportProfile(TPdfExportProfile profile, Export::IPdfPicturesParams& params) {
    LoadNamedPdfExportProfile(NameInFile(profile), params);
}

void LoadNamedPdfExportProfile(VObj::CUnicodeStringView profile, Export::IPdfPicturesParams& params) {
    const auto loader = VObj::CreateObject<CPdfExportProfileLoader>(u"Kavari.PdfExportProfileLoader");
    params.SetPictures(loader->GetPictures(profile));
}

bool GetPdfExportProfilePicturesFlag(CPdfExportProfileLoader& loader, TPdfExportProfile profile) {
    return loader.GetPictures(NameInFile(profile)).useMrc;
}

}  // namespace Kavari
