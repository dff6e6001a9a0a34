#pragma once

#include <Image/ICreateDocumentMode.h>
#include <Image/IImage.h>

/// Image documents of the older SDK product, as plain values. They are only read; PLEImageDocument.cpp has their form.
namespace Kavari::OldVersions::PLE {

/// What had been done to the picture of a page.
struct CImageModificationInfo {
    /// In degrees.
    int32_t rotationAngle = 0;
    bool isInverted = false;
    bool isFlippedVertically = false;
    bool isFlippedHorizontally = false;
    bool isSplit = false;

    void Serialize(VObj::CArchive& archive);
};

struct CSourceImageInfo {
    /// In dots per inch; 0 when the file told none.
    VObj::CSize resolution;
    /// Null for none.
    VObj::CPtr<Image::ICreateDocumentMode> createMode;
    VObj::CUnicodeString fileName;
    int32_t fileFormat = 0;
    int32_t indexInFile = 0;

    /// The file's, or what the picture was made with instead.
    VObj::CSize GetResolution() const;
    void Serialize(VObj::CArchive& archive);
};

struct CImageDocumentEmulator {
    /// Never null once it is loaded.
    VObj::CPtr<Image::IImage> image;
    /// By how many degrees the picture was straightened; only folders tell it.
    VObj::COptional<VObj::rational> skewAngle;
    CSourceImageInfo source;
    CImageModificationInfo modifications;
    /// Those that the product's callers want to know of.
    VObj::COptional<CImageModificationInfo> secondModifications;
    int32_t passThroughValue = -1;

    /// A record with its version, or one whose version the caller knows.
    static CImageDocumentEmulator Load(VObj::CArchive& archive, VObj::COptional<int32_t> version);
    static CImageDocumentEmulator LoadFromFolder(VObj::CUnicodeStringView folder);

private:
    void LoadBody(VObj::CArchive& archive, int32_t version);
};

}  // namespace Kavari::OldVersions::PLE
