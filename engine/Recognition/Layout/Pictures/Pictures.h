#pragma once

#include "Recognition/Layout/Tables/Tables.h"
#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// What one knows of a scan before its drawings are found.
struct CKnownPlaces {
    /// Made of pixels.
    VObj::CArray<VObj::CRect> photos;
    /// Those of them with nothing like a text, though much in them may look like letters.
    VObj::CArray<VObj::CRect> wordless;
    /// Those of them that lie on a tinted ground, whose edges lead to them.
    VObj::CArray<VObj::CRect> onGrounds;
    /// They belong to drawings.
    VObj::CArray<VObj::CRect> drawn;
    VObj::CArray<CTableGrid> tables;
    /// Signatures and the like are no drawings.
    VObj::CArray<VObj::CRect> scribbles;
    /// They are no labels of drawings.
    VObj::CArray<VObj::CRect> captions;
    /// Found first: uneven places that are pictures by themselves, be they photos or parts of drawings. Charts with the
    /// numbers of a scale, which may seem to be texts, follow.
    VObj::CArray<VObj::CRect> uneven;
    /// Found among the drawings: coloured places that may lie behind texts.
    VObj::CArray<VObj::CRect> boxes;
    /// Found beside the drawings: lines of letters that are larger than most, from their tops to below the line.
    VObj::CArray<VObj::CRect> titles;
    /// Found among the drawings: shapes that are too thick for letters of their height.
    VObj::CArray<VObj::CRect> solid;
    /// Found among the drawings: lines and bars along most of the page, however pale.
    VObj::CArray<VObj::CRect> sides;

    /// Adds pictures in which nothing is to be read as a text.
    void AddWordless(const VObj::CArray<VObj::CRect>& places) {
        for (VObj::CArray<VObj::CRect>* const known : {&photos, &wordless, &uneven}) {
            known->insert(known->end(), places.begin(), places.end());
        }
    }
};

/// Photos, which are darker than the paper and hold no text but a title, codes, and what is as uneven and belongs to a
/// drawing. Tinted boxes, stained paper and shadows do hold text.
CKnownPlaces FindPhotos(const CStraightPage& page);

/// Photos, drawings, logos and signs among the shapes of the page. What seems to be a table and is a chart becomes a
/// drawn place.
VObj::CArray<VObj::CRect> FindPictures(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                       CKnownPlaces& known);

/// Whether a name was made as wide as the sign right above or below it.
bool HasSidesOf(const VObj::CRect& name, const VObj::CRect& sign);

/// Gives signs the large letters of their logos, which are drawn close to them or to each other. All else beside one is
/// a text.
void AddNames(VObj::CArray<VObj::CRect>& signs, VObj::CArray<VObj::CRect> titles);

/// Gives signs the rows beside them whose letters are too small to read, as seals have.
void AddSmallPrint(VObj::CArray<VObj::CRect>& signs, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

/// How much of a place has a few usual colours, from 0 to 1: most of a chart or a sign, where each colour is even.
/// Photos have countless ones, though fewer by night.
float MeasureUsualColors(PIX* gray, const VObj::CRect& place);

/// Whether so much of the page is dark that it is a photo, or was photographed with much around it.
bool MayBePhoto(const CStraightPage& page);

/// The middle of the empty strip between two pages on one picture, whose text is upright, and its ends; an empty
/// interval when there is one page.
VObj::CInterval FindGutter(PIX* binary);

}  // namespace Recognition
