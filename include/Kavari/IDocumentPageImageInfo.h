#pragma once

#include <Kavari/FileFormats.h>
#include <Kavari/IImagePreprocessOperations.h>

#include <VObj/Base/Rational.h>

namespace Kavari {

/// The file that a page was made from.
class IDocumentPageSourceImageInfo : public virtual VObj::IObject {
public:
    virtual VObj::CSize GetResolution() const = 0;
    virtual VObj::CSize GetSize() const = 0;
    virtual TSourceFileFormat GetFileFormat() const = 0;
    virtual bool GetFlagA() const = 0;
    virtual bool GetFlagB() const = 0;
};

/// What a page's record says of its picture, without loading it: what it is like, and what was done to it. Only steps
/// that had an effect count, unless it says otherwise.
class IDocumentPageImageInfo : public virtual VObj::IObject {
public:
    /// Null for a page that was not made from a file.
    virtual VObj::CPtr<IDocumentPageSourceImageInfo> GetSourceImageInfo() const = 0;

    /// The part of the picture that the last split left; empty without one.
    virtual VObj::CRect GetSplitRect() const = 0;
    virtual bool IsSplit() const = 0;
    virtual bool IsAutoSplit() const = 0;
    /// Whether the engine looked for the page's orientation, or, with `activeOnly`, found another one first.
    virtual bool IsOrientationCorrectedAutomatically(bool activeOnly) const = 0;
    virtual bool IsDeskewed() const = 0;
    virtual bool IsResolutionCorrectedAutomatically() const = 0;
    /// The rotation as quarter turns clockwise, from 0 to 3.
    virtual int32_t GetOrientation() const = 0;
    /// In degrees clockwise, all rotations together.
    virtual VObj::rational GetRotationAngle() const = 0;
    virtual VObj::rational GetDeskewAngle() const = 0;
    /// Whether the picture was prepared when the page was added, with an effect or without.
    virtual bool IsPreprocessed() const = 0;
    virtual bool HasCorrections() const = 0;
    virtual bool IsModified() const = 0;

    // Nothing while they are not known.

    virtual VObj::COptional<VObj::CSize> GetImageSize() const = 0;
    virtual VObj::COptional<int32_t> GetImageResolution() const = 0;
    virtual VObj::COptional<CImageContent> GetImageContent() const = 0;
    /// 0 black and white, 1 grey, 2 colour.
    virtual VObj::COptional<int32_t> GetColorType() const = 0;

    virtual bool IsInverted() const = 0;
    virtual bool IsFlippedHorizontally() const = 0;
    virtual bool IsFlippedVertically() const = 0;
    virtual bool HasModifiedRegions() const = 0;
    virtual bool IsDespeckled() const = 0;
    virtual bool IsOrientationCorrectedByExif() const = 0;
    virtual bool IsStretchedTwice() const = 0;
    virtual bool IsPdfResolutionDecreased() const = 0;
};

}  // namespace Kavari
