#pragma once

#include <Image/IImageModification.h>

#include <VObj/Archive/Archive.h>

namespace Image {

/// Whatever the image component put there.
class CImageModification final : public IImageModification {
public:
    VObj::CBytes data;

    /// Version 0, the bytes.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(data);
    }
};

}  // namespace Image
