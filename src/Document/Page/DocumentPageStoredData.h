#pragma once

#include <Image/IRegion.h>

namespace Kavari {

/// What page processing keeps with a page ("Kavari.DocumentPageStoredData").
class CDocumentPageStoredData final : public virtual VObj::IObject {
public:
    /// The region of the page within its image; null while it is not known. It is not to be changed.
    const VObj::CPtr<Image::IRegion>& GetObject() const noexcept { return region; }
    /// Keeps a copy; null removes the region.
    void SetObject(const Image::IRegion* newRegion);

    /// Bits that only older versions wrote.
    const VObj::COptional<uint32_t>& GetSet() const noexcept { return set; }
    void ResetSet() noexcept { set.reset(); }

    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::COptional<uint32_t> set;
    VObj::CPtr<Image::IRegion> region;
};

}  // namespace Kavari
