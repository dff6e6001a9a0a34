#pragma once

#include "Imaging/TiffFile.h"

#include <Image/IImageFile.h>

namespace Image {

/// "Image.FileOpener": all image files but PDF.
class CFileOpener final : public IImageFileOpener {
public:
    VObj::CPtr<IImageFile> Open(VObj::CUnicodeStringView path,
                                const VObj::CPtr<IImagePasswordCallback>& callback) override;
};

VObj::CPtr<IImageFileWriter> OpenImageFileWriter(EFileFormat format, VObj::CUnicodeStringView path);

}  // namespace Image
