#pragma once

#include "Document/OldVersions/PLEImageDocument.h"

#include <Kavari/IImagePreprocessOptions.h>
#include <Kavari/IOldImageDocumentLoader.h>

/// Image documents of the older SDK product become pages.
namespace Kavari::OldVersions::PLE {

class CImageDocumentLoader final : public IPalomirEngineImageDocumentLoader {
public:
    COldImageDocument LoadFromArchive(VObj::CArchive& archive, VObj::COptional<int32_t> version,
                                      IDocument& document) override;
    COldImageDocument LoadFromFolder(VObj::CUnicodeStringView folder, IDocument& document) override;
    VObj::CUnicodeString GetSourceImageInfo(VObj::CArchive& archive) override;
};

/// How the product was told to make the picture, as options of today. Null gives new options.
VObj::CPtr<IImagePreprocessOptions> BuildPreprocessOptions(const Image::ICreateDocumentMode* mode);

/// Any number of whole turns is none. What is no quarter turn is unknown.
TRotationType RotationTypeFromAngle(int64_t degrees);

}  // namespace Kavari::OldVersions::PLE
