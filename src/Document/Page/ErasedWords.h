#pragma once

#include "Document/Records/ImageModifications.h"

#include <Kavari/Layout/ILayout.h>
#include <TextLayout/ITextStorage.h>

/// Whoever paints over a name wants it gone, and not only from the picture: texts go into files, too.
namespace Kavari {

/// Parts of a picture that were painted over.
struct CErasedAreas {
    /// Since the picture had the older of two histories.
    VObj::CPtr<Image::IRegion> added;
    /// With what was painted over before that, as far as the layout is still the same.
    VObj::CPtr<Image::IRegion> all;

    bool IsEmpty() const { return added->IsEmpty(); }
};

/// Empty for the histories of different pictures.
CErasedAreas FindErased(const CBatchPageImageModifications& older, const CBatchPageImageModifications& newer);

/// Removes each word of which half a letter or more is painted over by now, and the texts of barcodes that half are,
/// also from what was recognised. The other words stay, with what was corrected in them.
void RemoveErasedWords(ILayout& layout, TextLayout::ITextStorage& texts, const CErasedAreas& erased);

}  // namespace Kavari
