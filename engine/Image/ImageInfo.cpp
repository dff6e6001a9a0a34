#include "Image/ImageInfo.h"

namespace Image {

VObj::COptional<int32_t> CImageInfo::GetMetadata(VObj::CUnicodeStringView name) const {
    const auto found = data.metadata.find(name);
    return found != data.metadata.end() ? VObj::COptional<int32_t>(found->second) : std::nullopt;
}

void CImageInfo::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    CData stored = data;
    auto compression = static_cast<int32_t>(stored.compression);
    archive.Serialize(stored.size, stored.horizontalResolution, stored.verticalResolution, stored.metadata,
                      compression);
    archive.Check(stored.size.width >= 0 && stored.size.height >= 0 && stored.horizontalResolution > 0 &&
                  stored.verticalResolution > 0);
    stored.compression = static_cast<ETiffCompression>(compression);
    data = std::move(stored);
}

}  // namespace Image
