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

/// The first picture of an image file that lies in memory.
VObj::CPtr<IImage> ReadImage(VObj::CBytes bytes, VObj::CUnicodeStringView name);

VObj::CPtr<IImageFileWriter> OpenImageFileWriter(EFileFormat format, VObj::CUnicodeStringView path);

}  // namespace Image
