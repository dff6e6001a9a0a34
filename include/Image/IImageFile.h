#pragma once

#include <Image/IImageFileFormat.h>

namespace Image {

/// Asks for the password of a protected file.
class IImagePasswordCallback : public virtual VObj::IObject {
public:
    /// False gives up: it is not asked again then. `attempt` counts from 0; `isRetry` tells that the last password was
    /// wrong.
    virtual bool GetPassword(VObj::CUnicodeString& password, bool isRetry, int32_t attempt) = 0;
    /// Whether there is somebody who may know another password when the first one was wrong.
    virtual bool CanRequestPassword() const { return true; }
};

/// An open image file. It is used by one thread at a time; the images that it gives are not bound to it.
class IImageFile : public virtual VObj::IObject {
public:
    virtual const VObj::CUnicodeString& GetPath() const = 0;
    virtual EFileFormat GetFormat() const = 0;
    virtual int32_t GetPageCount() const = 0;
    /// Cheap: the pixels aren't read. Where the file tells no resolution, the metadata have "hasNoResolution".
    virtual VObj::CPtr<IImageInfo> GetPageInfo(int32_t page) = 0;
    /// The page as it lies in the file: an orientation that the file tells stands in the metadata as "exifOrientation".
    virtual VObj::CPtr<IImage> GetPageImage(int32_t page) = 0;
};

class ITiffImageFile : public virtual IImageFile {
public:
    /// Whether all pages of the file make up one picture.
    virtual bool IsSinglePage() const = 0;
    /// How many rows at a page's end may be missing or damaged; they become white.
    virtual void SetToleratedLines(int32_t count) = 0;
};

class IPdfImageFile : public virtual IImageFile {
public:
    /// Whether all pages come without notes, stamps and the like. What was filled into forms stays.
    virtual void SetWithoutAnnotations(bool areLeftOut) = 0;
    /// As large as fits into the size.
    virtual VObj::CPtr<IImage> RenderToFit(int32_t page, VObj::CSize size) = 0;
    /// How large that image is.
    virtual VObj::CSize GetSizeToFit(int32_t page, VObj::CSize size) = 0;
    virtual VObj::CPtr<IImage> Render(int32_t page, int32_t resolution) = 0;
};

/// "Image.FileOpener", and "Image.PdfFileOpener" for PDF files: what "Image.ImageServices" opens files with.
class IImageFileOpener : public virtual VObj::IObject {
public:
    /// Raises ERR_IMAGE_NOT_READABLE for what is no image. The callback may be null.
    virtual VObj::CPtr<IImageFile> Open(VObj::CUnicodeStringView path,
                                        const VObj::CPtr<IImagePasswordCallback>& callback) = 0;
    /// Lets go of what is kept for the next opening.
    virtual void ReleaseMemory() {}
};

}  // namespace Image
