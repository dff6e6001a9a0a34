#pragma once

#include "Document/Pages/PageArrays.h"

#include <span>

namespace Kavari {

class CBatch;
struct CPreparedImageInfo;

/// Gives a page, which must be held, what became of its picture. An empty one leaves it the picture that it has. With
/// `wasSplit` that can't be undone.
void ApplyPreparedImage(CBatchPage& page, const CPreparedImageInfo& image, bool wasSplit);

/// Makes a page of each picture, behind the page that they were cut from; of all or none. To be called before that page
/// gets its own part: what fails between the two leaves a picture twice instead of losing it.
CBatchPagesArray CreatePagesFromPreparedImages(CBatch& document, const CBatchPage& page,
                                               std::span<const CPreparedImageInfo> images);

}  // namespace Kavari
