#pragma once

#include <Image/IImage.h>

namespace Image {

/// Made by name, "Image.ImageInfo", so that other modules can make one that stored data may name.
class IImageInfoData : public virtual ITiffImageInfo {
public:
    struct CData {
        VObj::CSize size;
        int32_t horizontalResolution = 300;
        int32_t verticalResolution = 300;
        VObj::CMap<VObj::CUnicodeString, int32_t> metadata;
        ETiffCompression compression = ETiffCompression::Unknown;
    };
    /// To be called by the maker only.
    virtual void SetData(CData data) = 0;
};

class CImageInfo final : public IImageInfoData {
public:
    VObj::CSize GetSize() const override { return data.size; }
    int32_t GetHorizontalResolution() const override { return data.horizontalResolution; }
    int32_t GetVerticalResolution() const override { return data.verticalResolution; }
    VObj::COptional<int32_t> GetMetadata(VObj::CUnicodeStringView name) const override;
    const VObj::CMap<VObj::CUnicodeString, int32_t>& GetAllMetadata() const override { return data.metadata; }
    ETiffCompression GetCompression() const override { return data.compression; }
    void SetData(CData newData) override { data = std::move(newData); }

    /// Version 0, size, resolutions, metadata, compression as int32.
    void Serialize(VObj::CArchive& archive) override;

private:
    CData data;
};

}  // namespace Image
