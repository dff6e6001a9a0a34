#pragma once

#include <Image/IRegion.h>

#include <VObj/Base/Enum.h>

namespace Kavari {

/// Nobody knows any more what the 32 bits said.
enum class TOldPageStoredBit : int32_t {};
VOBJ_ENUM_NAMES(TOldPageStoredBit, 32, "");

/// What page processing keeps with a page ("Kavari.DocumentPageStoredData").
class CDocumentPageStoredData final : public virtual VObj::IObject {
public:
    /// The region of the page within its image; null while it is not known. It is not to be changed.
    const VObj::CPtr<Image::IRegion>& GetObject() const noexcept { return region; }
    /// Keeps a copy; null removes the region.
    void SetObject(const Image::IRegion* newRegion);

    /// Bits that only older versions wrote.
    const VObj::COptional<VObj::CEnumSet<TOldPageStoredBit>>& GetSet() const noexcept { return set; }
    void ResetSet() noexcept { set.reset(); }

    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::COptional<VObj::CEnumSet<TOldPageStoredBit>> set;
    VObj::CPtr<Image::IRegion> region;
};

}  // namespace Kavari
