#pragma once

#include "Brisca/PdfText.h"
#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Nobody knows the names of all fonts. Those whose name says nothing of their kind of face become the usual font of
/// the kind that their letters have, which lie at `places` on the upright page.
void NameFontsByLook(AuxInfo::IPdfTextContent& layer, const VObj::CArray<VObj::CRect>& places, PIX* binary);

}  // namespace Recognition
