/*
 * Reads and writes the override records of blocks, each with its version first and its fields
 * after it, and checks the code page of barcodes.
 */
#include "Options/Nullable/NullableBlockOptions.h"

#include <Wendeq/CodePages.h>

namespace Kavari {

namespace {

bool IsKnownCodePage(uint32_t id) {
    return id == 0 || Wendeq::CodePages::IsValidId(id);
}

}  // namespace

void CBarcodeBlockOverride::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(1);
    archive.Serialize(attributes, allowedOrientation, textCodePage, allowedTypes, allowedSupplementTypes);
    ForgetUnknown(textCodePage, IsKnownCodePage, archive);
}

bool CBarcodeBlockOverride::Mend() const {
    // An unset code page is tested as 0 and so counts as known.
    return IsKnownCodePage(textCodePage.value_or(0));
}

void CObjectsExtractionOverride::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(attributes, textGraphicsType, xInfoMode);
}

void CTextBlockOverride::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(2);
    archive.Serialize(attributes, skewCorrectionMode, allowedParagraphTypes);
    // Older archives hold one more optional number here. It is read and dropped so that whatever
    // follows is read from the right place.
    if (version < 2) {
        archive.Load<VObj::COptional<int32_t>>();
    }
}

}  // namespace Kavari
