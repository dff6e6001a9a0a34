#pragma once

#include <Export/IPdfParamsStorage.h>

#include <VObj/Base/Values.h>

namespace Export {

VOBJ_ENUM(EColorKind, 3, BlackAndWhite, Gray, Color);
/// How a picture's resolution is chosen. `Exact`, `Desired` and `Proportional` go with a number.
VOBJ_ENUM(EResolutionKind, 5, Any, Exact, Desired, Proportional, Source);

/// A profile as its file describes it.
struct CPdfProfile {
    bool useMrc = true;
    bool isColorAutomatic = true;
    EColorKind colorKind = EColorKind::Color;
    bool isDithered = false;
    EResolutionKind resolutionKind = EResolutionKind::Desired;
    int32_t resolution = 150;
    int32_t jpegQuality = 50;

    void Serialize(Kavari::CArchiveNode& node);
    CPdfPictures MakePictures() const;
};

class CPdfParamsStorage final : public IPdfParamsStorage {
public:
    CPdfParamsStorage();

    void Load(VObj::CUnicodeStringView path) override;
    VObj::CPtr<IPdfPicturesParams> FindPictures(VObj::CUnicodeStringView profile) const override;

private:
    VObj::CMap<VObj::CUnicodeString, CPdfProfile> profiles;
};

}  // namespace Export
