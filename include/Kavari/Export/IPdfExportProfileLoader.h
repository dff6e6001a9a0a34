#pragma once

#include <Kavari/ExportEnums.h>

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

namespace Kavari {

class IExportPictureOptions;

/// "Kavari.PdfExportProfileLoader": the picture settings of the PDF export profiles. Everybody gets the
/// same object, which may be used from any thread.
class IPdfExportProfileLoader : public virtual VObj::IObject {
public:
    /// Replaces the folder whose file "DefaultProfiles.peps", if there is one, changes the built-in profiles. Each
    /// profile is read when it is first needed.
    virtual void GetProfilesFilePath(VObj::CUnicodeStringView folder) = 0;
    /// Sets all but the quality of black-and-white pictures.
    virtual void ApplyProfile(TPdfExportProfile profile, IExportPictureOptions& options) = 0;
    /// The profile's resolution; -1 when it has none.
    virtual int32_t GetProfileValue(TPdfExportProfile profile) = 0;
    /// Whether `ApplyProfile` would change nothing.
    virtual bool MatchesProfile(TPdfExportProfile profile, const IExportPictureOptions& options) = 0;
};

}  // namespace Kavari
