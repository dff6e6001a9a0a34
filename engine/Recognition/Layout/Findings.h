#pragma once

#include "Recognition/Page/StraightPage.h"

#include <DocumentProcessing/Blocks.h>

/// What is found on a page besides text.
namespace Recognition {

/// Areas that are nowhere as light as the paper and hold no letters. Stained paper and shadows do hold some.
VObj::CArray<VObj::CRect> FindPictures(const CStraightPage& page);

/// Whether so much of the page is dark that it is a photo, or was photographed with much around it.
bool MayBePhoto(const CStraightPage& page);

/// Thin strokes that go on for long and are no straight lines, as those of signatures. The shapes are all of the page.
VObj::CArray<VObj::CRect> FindScribbles(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes);

struct CBarcode {
    VObj::CRect place;
    Barcodes::TBarcodeKind kind{};
    Barcodes::TBarcodeKind supplement = Barcodes::TBarcodeKind::NoSupplement;
    VObj::CUnicodeString text;
    /// How many quarters clockwise set it upright.
    int32_t quarters = 0;
};

/// The barcodes inside a part of the page, of the kinds that are looked for. Never takes one that cannot be read.
VObj::CArray<CBarcode> FindBarcodes(const CStraightPage& page, const VObj::CRect& part,
                                    const Barcodes::CBarcodeParameters& params);

/// Writes what was read into a block without any symbols.
void SetContent(DocumentProcessing::IBarcodeBlock& block, const CBarcode& code);
VObj::CUnicodeString GetText(const DocumentProcessing::IBarcodeBlock& block);

/// The middle of the empty strip between two pages on one picture, whose text is upright, and its ends; an empty
/// interval when there is one page.
VObj::CInterval FindGutter(PIX* binary);

}  // namespace Recognition
