#pragma once

#include "Recognition/Page/StraightPage.h"

#include <DocumentProcessing/Blocks.h>

namespace Recognition {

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

}  // namespace Recognition
