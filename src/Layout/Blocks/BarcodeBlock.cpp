/// The kind's part of a barcode block's stored form:
///
///     version 1
///     common part, see BlockImpl.cpp
///     graphic parameters
///     barcode options
///     barcode type, supplement type    int32 each
///     attributes A and B               16 bits each
///     barcode flag                     a byte, anything but 0 is true
///     text                             see `CBarcodeText`
///     reported value                   a double, since version 1
///     reported region                  an object or none, since version 1

#include "Layout/Blocks/BarcodeBlock.h"

namespace Kavari {

void CBarcodeBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts) {
    CBlockNotificationScope scope(GetIfLoading(archive));
    const int32_t version = archive.SerializeVersion(Version);
    SerializeCommon(archive);
    graphicParams->Serialize(archive);
    barcodeOptions->Serialize(archive);
    fields.SerializeSome(archive, version, &F::barcodeType, &F::supplementType, &F::attributeA, &F::attributeB);
    uint8_t flag = GetBarcodeFlag();
    archive.Serialize(flag);
    SetBarcodeFlag(flag != 0);
    text->Serialize(archive);
    fields.SerializeSome(archive, version, &F::reportedValue, &F::reportedRegion);
    scope.Close();
}

VObj::CUnicodeString CBarcodeBlock::GetSupplementText() const {
    const VObj::CUnicodeString all = GetText();
    const auto getEnd = [&](std::size_t length) { return all.size() > length ? all.substr(all.size() - length) : all; };
    switch (GetSupplementType()) {
        case TBarcodeSupplementType::TwoDigit:
            return getEnd(2);
        case TBarcodeSupplementType::FiveDigit:
            return getEnd(5);
        default:
            return {};
    }
}

}  // namespace Kavari
