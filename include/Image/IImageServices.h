#pragma once

#include <VObj/Base/Object.h>

/// Images and the files that they are kept in.
namespace Image {

/// Hosts know the numbers.
enum class EFileFormat : int32_t {
    Bmp = 1,
    Dcx = 2,
    DjVu = 3,
    Gif = 4,
    Jpeg = 5,
    Jpeg2000 = 6,
    Pcx = 7,
    Pdf = 8,
    Png = 9,
    Tiff = 10,
    Jbig2 = 11,
    Wdp = 12,
    Xps = 13,
};

class IImageFileFormat : public virtual VObj::IObject {
public:
    virtual EFileFormat GetKind() const = 0;
};

class IPdfImageFileFormat : public IImageFileFormat {
public:
    /// How far damaged and unusual files are put up with.
    virtual uint32_t GetCompatibilityFlags() const = 0;
    virtual void SetCompatibilityFlags(uint32_t flags) = 0;
};

class IFormatsRegistry : public virtual VObj::IObject {
public:
    /// Null for a format that the engine does not know.
    virtual VObj::CPtr<IImageFileFormat> FindFormat(EFileFormat kind) = 0;
};

/// "Image.ImageServices", one object for the process.
class IImageServices : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IFormatsRegistry> GetFormats() = 0;
};

}  // namespace Image
