#pragma once

#include <Image/ICoordinatesConverter.h>
#include <Image/IImage.h>
#include <Image/IRegion.h>
#include <ImageDocument/Enums.h>

#include <VObj/Base/Rational.h>

namespace ImageDocument {

class IDocumentStorage;

/// What was done to make the picture.
struct CPreprocessingReport {
    VObj::CEnumSet<EPreprocessing> steps;
    /// By how many degrees the last deskewing turned it, clockwise.
    VObj::rational skewAngle;
    /// What `CorrectOrientation` did; a turn that the camera told is another step.
    EPageTurn turn{};
    /// Whether it is known that the text stands upright, so that nobody needs to look again.
    bool isUpright = false;

    bool IsStretchedTwice() const { return steps.Has(EPreprocessing::StretchLowResolution); }
    /// Version 1, the fields. Version 0 ended with the turn.
    void Serialize(VObj::CArchive& archive) {
        const int32_t version = archive.SerializeVersion(1);
        archive.Serialize(steps, skewAngle, turn);
        if (version >= 1) {
            archive.Serialize(isUpright);
        }
    }
    friend bool operator==(const CPreprocessingReport&, const CPreprocessingReport&) = default;
};

/// Where a document is kept.
class IStorageLink : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IDocumentStorage> GetStorage() const = 0;
    virtual int32_t GetFormat() const = 0;
    /// Makes the document independent of its storage, which it then no longer tells.
    virtual void Forget() = 0;
};

/// The picture of a page with what is known of it. It never changes: every edit gives a new one with an id of its own.
/// So any number of threads may share it.
class IImageDocument : public virtual VObj::IObject {
public:
    virtual const VObj::CGuid& GetId() const = 0;
    virtual Image::EColorType GetColorType() const = 0;
    /// The picture in that type, made at the first call and kept in memory.
    virtual VObj::CPtr<Image::IImage> GetImage(Image::EColorType type) const = 0;
    VObj::CPtr<Image::IImage> GetImage() const { return GetImage(GetColorType()); }

    virtual VObj::CSize GetSize() const = 0;
    /// In both directions, in dots per inch, at least 1.
    virtual int32_t GetResolution() const = 0;
    virtual VObj::CPtr<Image::IRegion> GetWholeRegion() const = 0;

    /// From the source image to the picture; never null.
    virtual VObj::CPtr<Image::ICoordinatesConverter> GetCoordinatesConverter() const = 0;
    /// The part of the source image that the picture shows.
    virtual VObj::CRect GetSourceRect() const = 0;
    /// Whether the picture is the source image as it was.
    virtual bool IsUnchanged() const = 0;

    virtual EContentForm GetContentForm() const = 0;
    virtual EContentType GetContentType() const = 0;
    virtual const CPreprocessingReport& GetReport() const = 0;

    /// Null for a document that is kept nowhere.
    virtual VObj::CPtr<IStorageLink> GetStorageLink() const = 0;
};

/// "ImageDocument.ImageDocumentCreator"
class IImageDocumentCreator : public virtual VObj::IObject {
public:
    /// One document, or several when the image shows several pages. `parameters` are
    /// "ImageDocument.DocumentCreationParams"; null makes one document of the image as it is.
    virtual VObj::CArray<VObj::CPtr<IImageDocument>> Create(const VObj::CPtr<Image::IImage>& image,
                                                            const VObj::IObject* parameters) = 0;
};

/// "ImageDocument.Tools"
class IImageDocumentTools : public virtual VObj::IObject {
public:
    /// The turn that the document's report tells.
    virtual EPageTurn GetTurn(const IImageDocument& document) = 0;
};

/// "ImageDocument.FixedFormsTemplateFilter"
class IFixedFormsTemplateFilter : public virtual VObj::IObject {
public:
    using CRegions = VObj::CArray<VObj::CPtr<Image::IRegion>>;

    /// A filled form without its print: the entries alone. Each region of the document is compared with that of the
    /// empty form that has the same number, or with the same place where there is none; without any regions the whole
    /// page is. Null when nothing was alike.
    virtual VObj::CPtr<IImageDocument> Filter(const IImageDocument& document, const CRegions& regions,
                                              const IImageDocument& formTemplate, const CRegions& templateRegions) = 0;
};
/// "ImageDocument.FixedFormsVariableFilter"; this engine has none and raises ERR_IMAGE_CHANGE_NOT_AVAILABLE.
class IFixedFormsVariableFilter : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IImageDocument> Filter(const IImageDocument& document, const VObj::CArray<VObj::CRect>& rects,
                                              const VObj::IObject* formTemplate) = 0;
};

}  // namespace ImageDocument
