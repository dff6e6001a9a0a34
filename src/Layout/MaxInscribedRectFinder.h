#pragma once

#include <Image/IRegion.h>

namespace Kavari {

/// Finds a large rectangle inside a region. Tables lay their grids into it, and their stored forms rely on getting the
/// same one again. The last answer is kept for the next question about an equal region.
class CMaxInscribedRectFinder {
public:
    VObj::CRect GetInscribedRect(const Image::IRegion& region);

private:
    VObj::CRect lastRect;
    VObj::CPtr<const Image::IRegion> lastRegion;
};

}  // namespace Kavari
