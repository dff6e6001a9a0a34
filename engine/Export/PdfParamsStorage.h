#pragma once

#include <Export/IPdfParamsStorage.h>

#include <VObj/Base/Values.h>

namespace Export {

class CPdfPicturesParams final : public IPdfPicturesParams {
public:
    const CPdfPictures& GetPictures() const override { return pictures; }
    void SetPictures(const CPdfPictures& newPictures) override { pictures = newPictures; }

private:
    CPdfPictures pictures;
};

class CPdfParamsStorage final : public IPdfParamsStorage {
public:
    CPdfParamsStorage();

    void Load(VObj::CUnicodeStringView path) override;
    VObj::CPtr<IPdfPicturesParams> FindPictures(VObj::CUnicodeStringView profile) const override;

private:
    VObj::CMap<VObj::CUnicodeString, CPdfPictures> profiles;
};

}  // namespace Export
