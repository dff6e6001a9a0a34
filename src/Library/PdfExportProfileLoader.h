#pragma once

#include <Export/IPdfParamsStorage.h>
#include <Kavari/Export/IPdfExportProfileLoader.h>

#include <VObj/Base/Values.h>

#include <mutex>

namespace Kavari {

class CPdfExportProfileLoader final : public IPdfExportProfileLoader {
public:
    CPdfExportProfileLoader();

    void GetProfilesFilePath(VObj::CUnicodeStringView newFolder) override;
    void ApplyProfile(TPdfExportProfile profile, IExportPictureOptions& options) override;
    int32_t GetProfileValue(TPdfExportProfile profile) override;
    bool MatchesProfile(TPdfExportProfile profile, const IExportPictureOptions& options) override;

    /// The profile's pictures by its name in the profiles file. Each profile is read once.
    Export::CPdfPictures GetPictures(VObj::CUnicodeStringView profile);

private:
    std::mutex mutex;
    VObj::CUnicodeString folder;
    VObj::CMap<VObj::CUnicodeString, Export::CPdfPictures> readProfiles;
};

// For the export itself, which has more to say about pictures than its options have.

/// Gives the parameters a profile's pictures.
void LoadPdfExportProfile(TPdfExportProfile profile, Export::IPdfPicturesParams& params);
/// The same for a profile's name in the profiles file: "MaxQuality", "MinSize", "Balanced" or "MaxSpeed".
void LoadNamedPdfExportProfile(VObj::CUnicodeStringView profile, Export::IPdfPicturesParams& params);
/// Whether the profile splits page images into layers.
bool GetPdfExportProfilePicturesFlag(CPdfExportProfileLoader& loader, TPdfExportProfile profile);

}  // namespace Kavari
