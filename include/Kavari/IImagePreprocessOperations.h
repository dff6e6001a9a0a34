#pragma once

#include <Kavari/Color.h>
#include <Kavari/NullableOptions.h>
#include <Kavari/OptionEnums.h>

/// What is done to the images of one kind before anything else. Whatever is left unspecified is up to
/// the image component.
namespace Image {
class IImagePreprocessorParams;
}

namespace Kavari {

/// A kind of page images.
struct CImageContent {
    TImageContentType type{};
    TImageContentForm form{};

    friend auto operator<=>(const CImageContent&, const CImageContent&) = default;
};

/// How the resolution of an image is found out. The switches and the page size have no effect.
class IImageCorrectResolutionOptions : public INullableOptionsBase<TImageCorrectResolutionOptions> {
public:
    KAVARI_OPTION(VObj::COptional<VObj::CSize>, PageSizeInMm);
    /// The resolutions that are believed when the image gives them.
    KAVARI_OPTION(VObj::COptional<VObj::CInterval>, TrustedResolutions);
};

/// `FastBinarization` has no effect; the operation `UseFastBinarization` has.
class IImageBinarizationOptions : public INullableOptionsBase<TImageBinarizationOptions> {
public:
    KAVARI_OPTION(VObj::COptional<uint8_t>, BinarizationThreshold);
};

/// Holds nothing: it is always empty, and what is set is ignored.
class IImageOrientationDetectionOptions : public INullableOptionsBase<TImageOrientationDetectionOptions> {
public:
    KAVARI_OPTION(VObj::COptional<int32_t>, OptionalValue);
};

/// The operations, each on, off or unspecified, and their settings. One that belongs to a document's
/// options stands for a kind of images there, and goes on by itself when the options are gone.
class IImagePreprocessOperations : public INullableOptionsBase<TImagePreprocessOperations> {
public:
    virtual IImageCorrectResolutionOptions* GetResolutionOptions() const = 0;
    virtual IImageBinarizationOptions* GetBinarizationOptions() const = 0;
    virtual IImageOrientationDetectionOptions* GetOrientationDetectionOptions() const = 0;

    /// Without any the page stays as it is. It doesn't matter which there are.
    KAVARI_OPTION(VObj::COptional<VObj::CEnumSet<TSkewSearchMode>>, SkewSearchMode);
    KAVARI_OPTION(VObj::COptional<CColor>, BackgroundFillingColor);
    virtual VObj::COptional<int32_t> GetBrightness() const = 0;
    virtual VObj::COptional<int32_t> GetContrast() const = 0;
    virtual void SetBrightnessAndContrast(VObj::COptional<int32_t> brightness, VObj::COptional<int32_t> contrast) = 0;
    KAVARI_OPTION(VObj::COptional<VObj::CEnumSet<TImagePreprocessColorName>>, RemoveColorMarksColors);
    /// The size up to which specks are removed; -1 leaves it to the component, and less is an internal error.
    KAVARI_OPTION(VObj::COptional<int32_t>, GarbageSize);
    KAVARI_OPTION(VObj::COptional<VObj::CSize>, PageSizeInMm);
    virtual VObj::COptional<int32_t> GetXResolution() const = 0;
    virtual VObj::COptional<int32_t> GetYResolution() const = 0;
    virtual void SetResolution(VObj::COptional<int32_t> x, VObj::COptional<int32_t> y) = 0;
    /// Both resolutions; an internal error where they differ.
    virtual VObj::COptional<int32_t> GetResolution() const = 0;
    KAVARI_OPTION(VObj::COptional<TRotationType>, RotationType);
    KAVARI_OPTION(VObj::COptional<TMirrorImageType>, MirrorImageType);
    /// Has no effect.
    KAVARI_OPTION(VObj::COptional<VObj::CEnumSet<TStraightenLinesMode>>, StraightenLinesMode);
    /// Kept without effect. Null is unspecified; the object is shared and must not change.
    KAVARI_OPTION(VObj::CPtr<const Image::IImagePreprocessorParams>, PreprocessParams);

    /// Leaves everything unspecified, as `Clear` does.
    virtual void Reset() = 0;
    /// Switches every operation off; the settings stay.
    virtual void DisableAllOperations() = 0;
    virtual bool IsEqual(const IImagePreprocessOperations& other) const = 0;
    /// Makes the target equal to this object.
    virtual void CopyTo(IImagePreprocessOperations& target) const = 0;
};

/// "Kavari.ImagePreprocessOperationsCreator"
class IImagePreprocessOperationsCreator : public virtual VObj::IObject {
public:
    /// Empty operations that belong to no document's options.
    virtual VObj::CPtr<IImagePreprocessOperations> Create(CImageContent content) = 0;
};

}  // namespace Kavari
