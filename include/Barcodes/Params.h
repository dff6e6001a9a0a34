#pragma once

#include <VObj/Archive/Params.h>
#include <VObj/Base/Enum.h>

/// How barcodes are found and read.
namespace Barcodes {

/// What may be looked for: barcodes, the supplements beside them, and what is none of either.
VOBJ_ENUM(TBarcodeKind, 128, Code39, Interleaved25, EAN13, Code128, EAN8, PDF417, Codabar, UPCE, Industrial25, IATA25,
          Matrix25, Code93, Postnet, UCC128, Patch, Aztec, DataMatrix, QRCode, UPCA, MaxiCode, Code32, FullAscii, Royal,
          KIX, Intelligent, AustraliaPost, JapanPost, NoSupplement = 120, TwoDigitSupplement, FiveDigitSupplement,
          NotFound = 127);

VOBJ_ENUM(TBarcodeDirection, 4, LeftToRight, DownToTop, RightToLeft, TopToDown);

/// "BarcodeParameters"
struct CBarcodeParameters {
    bool treatLastSymbolAsChecksum = false;
    bool encodeBinaryDataAsText = false;
    bool printRoyalMailChecksum = false;
    bool fastDetection = false;
    /// 0 leaves it to the barcode.
    uint32_t textCodePage = 0;
    VObj::CEnumSet<TBarcodeDirection> directions = VObj::CEnumSet<TBarcodeDirection>::All();
    VObj::CEnumSet<TBarcodeKind> kinds = VObj::NamedValues<TBarcodeKind>().Remove(TBarcodeKind::NotFound);

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(treatLastSymbolAsChecksum, encodeBinaryDataAsText, printRoyalMailChecksum, fastDetection,
                          textCodePage, directions, kinds);
    }
    friend bool operator==(const CBarcodeParameters&, const CBarcodeParameters&) = default;
};

using IBarcodeParameters = VObj::TParams<CBarcodeParameters>;

}  // namespace Barcodes
