#pragma once

#include "Document/Pages/PageArrays.h"
#include "Document/Records/ImageModifications.h"

#include <Kavari/Layout/ILayout.h>
#include <TextLayout/ITextStorage.h>
#include <TextLayout/ITextVariantsStorage.h>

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
/// Where nothing may be taken from the text of the file that the page comes from: everywhere once a picture that was
/// painted over has been turned or cut, since nobody follows the places.
VObj::CPtr<Image::IRegion> FindErasedPlaces(const CBatchPageImageModifications& history);
/// Whether anything was painted over in another colour than the paper's, to hide it and not to clean the picture.
bool IsBlackedOut(const CBatchPageImageModifications& history);

/// What was done to the pictures of these pages, for whoever makes something of them that may be old when it is done.
VObj::CArray<CBatchPageImageModifications> GetHistories(const CBatchPagesArray& pages);
/// Whether anything was painted over on them since.
bool AreErasedSince(const VObj::CArray<CBatchPageImageModifications>& histories, const CBatchPagesArray& pages);

/// Removes each word of which half a letter or more is painted over by now, and what barcodes and checkmarks say that
/// half are, also from what was recognised. The other words stay, with what was corrected in them. What somebody has
/// typed stands between the letters that were read beside it, or else fills its block. The other readings of the texts
/// may be null. Answers whether a text has changed.
bool RemoveErasedWords(ILayout& layout, TextLayout::ITextStorage& texts, TextLayout::ITextVariantsStorage* readings,
                       const CErasedAreas& erased);

}  // namespace Kavari
