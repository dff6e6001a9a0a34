#pragma once

#include "Imaging/Pix.h"

#include <Image/IRegion.h>

namespace Image {

/// Takes the print of an empty form off a filled one, so that the entries alone stay. Each region of the page is
/// compared with that of the form which has the same number, or with the same place where there is none; without any
/// regions the whole page is. Null when nothing was alike.
CPix RemoveForm(const PIX* page, const VObj::CArray<VObj::CPtr<IRegion>>& regions, const PIX* form,
                const VObj::CArray<VObj::CPtr<IRegion>>& formRegions);

}  // namespace Image
