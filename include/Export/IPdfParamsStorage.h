#pragma once

#include <VObj/Base/Enum.h>
#include <VObj/Base/Object.h>

/// The component that writes exported files.
namespace Export {

VOBJ_ENUM(EColorKind, 3, BlackAndWhite, Gray, Color);
/// How a picture's resolution is chosen. `Exact`, `Desired` and `Proportional` go with a number.
VOBJ_ENUM(EResolutionKind, 5, Any, Exact, Desired, Proportional, Source);

/// What becomes of the pictures in a PDF file.
struct CPdfPictures {
    /// Splits page images into a background and a mask of the text.
    bool useMrc = true;
    /// Finds out itself which pictures need no colours.
    bool isColorAutomatic = true;
    EColorKind colorKind = EColorKind::Color;
    /// Shades of black-and-white pictures become patterns.
    bool isDithered = false;
    EResolutionKind resolutionKind = EResolutionKind::Desired;
    int32_t resolution = 150;
    int32_t jpegQuality = 50;
};

/// "Export.PdfPicturesParams"
class IPdfPicturesParams : public virtual VObj::IObject {
public:
    virtual const CPdfPictures& GetPictures() const = 0;
    virtual void SetPictures(const CPdfPictures& pictures) = 0;
};

/// "Export.PdfParamsStorageClass": named profiles, of which "MaxQuality", "MinSize", "Balanced" and "MaxSpeed" are
/// built in.
class IPdfParamsStorage : public virtual VObj::IObject {
public:
    /// Takes what the file says of the profiles; without a file they stay as they are.
    virtual void Load(VObj::CUnicodeStringView path) = 0;
    /// Null for an unknown profile.
    virtual VObj::CPtr<IPdfPicturesParams> FindPictures(VObj::CUnicodeStringView profile) const = 0;
};

}  // namespace Export
