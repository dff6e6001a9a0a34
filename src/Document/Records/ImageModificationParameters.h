/*
 * Ties the kinds of picture changes that have details to plain records, and each record to one
 * description of its fields. Describe hands the fields to a form in stored order, and the form
 * decides whether that stores, loads or prints them. So a field that is moved or gets another
 * width here changes the stored form, and a new name changes the text. The static Kind lets a
 * history find the list of records that belongs to a change. Regions and modifications are held by
 * pointers to const objects, which copies of a record share.
 */
#pragma once

#include <Image/IImageModification.h>
#include <Image/IRegion.h>
#include <Kavari/Color.h>
#include <Kavari/ImageOperations.h>
#include <Kavari/OptionEnums.h>
#include <Kavari/Quadrangle.h>

#include <VObj/Archive/Archive.h>

#include <cmath>

/// The kinds of changes to the image of a page, and for those that need more than a name, what else is known of them.
///
/// Each record describes itself once, in the order in which it is stored, to a form that stores it, loads it or writes
/// it as text (ImageModifications.cpp). `Field` names a field for the text, `Lead` is one that the text begins with,
/// and `Hidden` one that it leaves out. `KeepsLayout` says whether layout and text still fit the picture, where whoever
/// made the change doesn't know better.
namespace Kavari {

/// The names are also shown. There is no 29.
VOBJ_ENUM(TImageModificationKind, 44, CorrectOrientation, Invert, FlipHorizontalAxis, FlipVerticalAxis,
          RemoveGeometricalDistortions, Deskew, ShadowsHighlights, RemoveMotionBlur, ReduceISONoise,
          DiscardToBlackAndWhite, CorrectPerspective, CorrectResolution, Crop, Split, CorrectBrightnessContrast,
          AdjustLevels, CorrectColority, StretchedTwice, DiscardToBlackAndWhiteOnPageLoad, Preprocess, RemoveColorMarks,
          StraightenTextLines, BackgroundWhiten, EnhanceLocalContrast, Despeckle, RemoveScannerShadow,
          OverrideImageSize, PaintRegion, ImageDocumentPreprocess, CorrectInversion = 30, RemoveNoise,
          BinarizeWithDithering, SmoothTexture, EqualizeBrightness, SmoothImage, RemoveColorObjects, ModifyRegions,
          Erase, CorrectOrientationByExif, TemplateFilterFixedForms, VariableFilterFixedForms, PdfResolutionDecreased,
          Rotate);

// Orientation and resolution store this as a small value, so the order of the names is part of the
// stored form. For a crop, which stores a bool, the text form picks one of the two.
VOBJ_ENUM(TModificationCause, 2, Manual, Auto);
// A split stores this at full width, so the existing values have to keep their numbers. Whatever
// isn't Manual counts as automatic in HasActiveAutoSplit.
enum class TSplitKind : int32_t { Manual, DualPage, BusinessCards };
VOBJ_ENUM_NAMES(TSplitKind, 3, "Manual, Auto DualPage, Auto VKS");

// These overloads have to stand before TSharedImageObject. Its template calls them with types of
// the namespace Image, so a later declaration in this namespace would not be found when the
// template is instantiated.
inline bool IsEqual(const Image::IRegion& a, const Image::IRegion& b) {
    return a.IsEqual(b);
}
bool IsEqual(const Image::IImageModification& a, const Image::IImageModification& b);
inline VObj::CPtr<const Image::IRegion> CopyOf(const Image::IRegion& region) {
    return region.Copy();
}
VObj::CPtr<const Image::IImageModification> CopyOf(const Image::IImageModification& modification);

/// An object of the image component, or none. It never changes, so that copies can share it.
template <class Interface>
struct TSharedImageObject {
    // Null stands for no object. Loading assigns a newly created object here directly; an object
    // that belongs to a caller goes through the constructor below and is copied.
    VObj::CPtr<const Interface> object;

    TSharedImageObject() = default;
    /// A copy of the object as it is now; null for none.
    TSharedImageObject(const Interface* copied) : object(copied != nullptr ? CopyOf(*copied) : nullptr) {}

    // Copies of a record share the pointer, so the first test settles them without a look at the
    // object, and it also makes two nulls equal. A null and an object are unequal; two distinct
    // objects are compared by their content.
    friend bool operator==(const TSharedImageObject& a, const TSharedImageObject& b) {
        return a.object == b.object || (a.object && b.object && IsEqual(*a.object, *b.object));
    }
};
using CSharedRegion = TSharedImageObject<Image::IRegion>;
using CSharedModification = TSharedImageObject<Image::IImageModification>;

/// A number that can be stored: neither infinite nor undefined.
struct CFiniteNumber {
    double value = 0;

    // Implicit, so that a plain double can be given to a field. A NaN is unequal to itself: a
    // record that held one would differ from its own copy, and IsPrefixOf would find identical
    // histories different.
    CFiniteNumber(double number = 0) : value(number) { VObj::Verify(std::isfinite(number)); }

    void Serialize(VObj::CArchive& archive) {
        archive.Serialize(value);
        // Loading writes into the value past the constructor, so the test is repeated here. A
        // stored infinity or NaN makes the load fail.
        archive.Check(std::isfinite(value));
    }
    friend bool operator==(const CFiniteNumber&, const CFiniteNumber&) = default;
};

/// How a number or an enumeration is stored.
enum class EWidth { Full, Small };

// AddCorrectOrientation makes these with the cause Auto, and GetTotalRotation adds up the active
// ones.
struct COrientationParameters {
    static constexpr auto Kind = TImageModificationKind::CorrectOrientation;
    TOrientationCorrection rotation{};
    TModificationCause cause{};

    // An inactive change is taken to leave the picture as it was, so the layout still fits.
    // Deskew, perspective, resolution, crop, split and image size follow the same rule, while
    // changes of brightness, colour or noise answer true in both cases.
    static constexpr bool KeepsLayout(bool isActive) { return !isActive; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        // The empty name makes the text show the value alone. The cause is stored after the
        // rotation, yet the text begins with it.
        form.Field(u"", rotation, EWidth::Small);
        form.Lead(cause, EWidth::Small);
    }
    // IsPrefixOf compares records with this, so a field that is added to the record takes part in
    // the comparison of histories by itself.
    friend bool operator==(const COrientationParameters&, const COrientationParameters&) = default;
};

struct CDeskewParameters {
    static constexpr auto Kind = TImageModificationKind::Deskew;
    // A fraction, so that GetTotalDeskewAngle sums the angles without the rounding of binary
    // decimals.
    VObj::rational angle;
    VObj::CEnumSet<TSkewSearchMode> modes;

    static constexpr bool KeepsLayout(bool isActive) { return !isActive; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        // The archive gets the fraction itself. Only the text turns it into a decimal number, so
        // that 5/2 reads 2.5.
        form.Decimal(u"Angle", angle);
        form.Hidden(modes);
    }
    friend bool operator==(const CDeskewParameters&, const CDeskewParameters&) = default;
};

struct CMotionBlurParameters {
    static constexpr auto Kind = TImageModificationKind::RemoveMotionBlur;
    CSharedRegion region;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        // Version 1 means that the region is a bool and its data. In version 0 a small value and
        // perhaps a name stood before the data, which CArchiveForm still reads. It has to know the
        // version for that, so this call comes before Object.
        form.Version(1);
        form.Object(region);
    }
    friend bool operator==(const CMotionBlurParameters&, const CMotionBlurParameters&) = default;
};

struct CISONoiseParameters {
    static constexpr auto Kind = TImageModificationKind::ReduceISONoise;
    int32_t radius = 0;
    CFiniteNumber threshold;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        form.Field(u"Radius", radius);
        form.Field(u"Threshold", threshold);
    }
    friend bool operator==(const CISONoiseParameters&, const CISONoiseParameters&) = default;
};

struct CPerspectiveParameters {
    static constexpr auto Kind = TImageModificationKind::CorrectPerspective;
    /// From the top left one clockwise.
    CQuadrangle corners;

    static constexpr bool KeepsLayout(bool isActive) { return !isActive; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        form.Field(u"TopLeft", corners.first);
        form.Field(u"TopRight", corners.second);
        // The archive goes row by row, while the quadrangle runs clockwise, so the fourth corner
        // is stored before the third. Corners A, B, C, D, counted from the top left, are stored as
        // A, B, D, C.
        form.Field(u"BottomLeft", corners.fourth);
        form.Field(u"BottomRight", corners.third);
    }
    friend bool operator==(const CPerspectiveParameters&, const CPerspectiveParameters&) = default;
};

struct CResolutionParameters {
    static constexpr auto Kind = TImageModificationKind::CorrectResolution;
    int32_t resolution = 0;
    TModificationCause cause{};

    // BreaksLayout passes over this kind whatever the flag of the entry says, so a corrected
    // resolution alone doesn't make an existing layout unfit there.
    static constexpr bool KeepsLayout(bool isActive) { return !isActive; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        form.Field(u"Resolution", resolution);
        form.Lead(cause, EWidth::Small);
    }
    friend bool operator==(const CResolutionParameters&, const CResolutionParameters&) = default;
};

struct CCropParameters {
    static constexpr auto Kind = TImageModificationKind::Crop;
    /// From the top left one clockwise.
    CQuadrangle corners;
    // Takes the place of a TModificationCause: stored as a bool, but shown as Manual or Auto.
    bool isManual = false;

    static constexpr bool KeepsLayout(bool isActive) { return !isActive; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        // The quadrangle is stored in its own form, not corner by corner as for the perspective.
        form.Field(u"Quad", corners);
        form.Lead(isManual);
    }
    friend bool operator==(const CCropParameters&, const CCropParameters&) = default;
};

struct CSplitParameters {
    static constexpr auto Kind = TImageModificationKind::Split;
    // GetLastSplitRect answers the one of the last active split.
    VObj::CRect rect;
    TSplitKind splitKind{};

    static constexpr bool KeepsLayout(bool isActive) { return !isActive; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        form.Field(u"Rect", rect);
        // At full width, unlike the causes of orientation and resolution. Read as a small value,
        // it would no longer match what is stored.
        form.Lead(splitKind);
    }
    friend bool operator==(const CSplitParameters&, const CSplitParameters&) = default;
};

struct CBrightnessContrastParameters {
    static constexpr auto Kind = TImageModificationKind::CorrectBrightnessContrast;
    int32_t brightness = 0;
    int32_t contrast = 0;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        // Both numbers are small values in the archive, unlike the radius or the levels. The width
        // is not stored with them, so changing it without a new version would make existing
        // records unreadable.
        form.Field(u"Brightness", brightness, EWidth::Small);
        form.Field(u"Contrast", contrast, EWidth::Small);
    }
    friend bool operator==(const CBrightnessContrastParameters&, const CBrightnessContrastParameters&) = default;
};

struct CLevelsParameters {
    static constexpr auto Kind = TImageModificationKind::AdjustLevels;
    int32_t inputBlackPoint = 0;
    int32_t inputWhitePoint = 0;
    // The only value of this record that can have a fraction, and so the one that needs the test
    // for finite numbers.
    CFiniteNumber mediumPoint;
    int32_t outputBlackPoint = 0;
    int32_t outputWhitePoint = 0;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        form.Field(u"InputBlackPoint", inputBlackPoint);
        form.Field(u"InputWhitePoint", inputWhitePoint);
        form.Field(u"MediumPoint", mediumPoint);
        form.Field(u"OutputBlackPoint", outputBlackPoint);
        form.Field(u"OutputWhitePoint", outputWhitePoint);
    }
    friend bool operator==(const CLevelsParameters&, const CLevelsParameters&) = default;
};

struct CColorMarksParameters {
    static constexpr auto Kind = TImageModificationKind::RemoveColorMarks;
    VObj::CEnumSet<TImagePreprocessColorName> colorNames;
    // The order counts: the same hues in another order make an unequal record, and the text lists
    // them as they lie here.
    VObj::CArray<int32_t> hues;
    CColor backgroundColor;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        form.Field(u"ColorNamesToRemove", colorNames);
        form.Field(u"ColorHuesToRemove", hues);
        form.Field(u"BackgroundColor", backgroundColor);
    }
    friend bool operator==(const CColorMarksParameters&, const CColorMarksParameters&) = default;
};

struct CDespeckleParameters {
    static constexpr auto Kind = TImageModificationKind::Despeckle;
    CSharedRegion region;
    int32_t garbageSize = 0;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(1);
        // Stored before the size, but shown after it, since the text form keeps the region apart
        // and ends with it.
        form.Object(region);
        form.Field(u"GarbageSize", garbageSize);
    }
    friend bool operator==(const CDespeckleParameters&, const CDespeckleParameters&) = default;
};

struct CImageSizeParameters {
    static constexpr auto Kind = TImageModificationKind::OverrideImageSize;
    VObj::CSize size;

    static constexpr bool KeepsLayout(bool isActive) { return !isActive; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        form.Field(u"NewSize (pixels)", size);
    }
    friend bool operator==(const CImageSizeParameters&, const CImageSizeParameters&) = default;
};

struct CPaintParameters {
    static constexpr auto Kind = TImageModificationKind::PaintRegion;
    CSharedRegion region;
    CColor color;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(1);
        // Without a region this is the single bool false in the archive and the word null in the
        // text.
        form.Object(region);
        form.Field(u"Color", color);
    }
    friend bool operator==(const CPaintParameters&, const CPaintParameters&) = default;
};

struct CNoiseParameters {
    static constexpr auto Kind = TImageModificationKind::RemoveNoise;
    TNoiseMode mode{};
    bool hasLargeCharacters = false;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        form.Field(u"NoiseMode", mode);
        form.Field(u"HasLargeCharacters", hasLargeCharacters);
    }
    friend bool operator==(const CNoiseParameters&, const CNoiseParameters&) = default;
};

struct CDitheringParameters {
    static constexpr auto Kind = TImageModificationKind::BinarizeWithDithering;
    TDitheringMethod method{};

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        form.Field(u"DitheringMethod", method);
    }
    friend bool operator==(const CDitheringParameters&, const CDitheringParameters&) = default;
};

struct CEqualizeParameters {
    static constexpr auto Kind = TImageModificationKind::EqualizeBrightness;
    bool hasWhiteBackground = false;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        form.Field(u"HasWhiteBackground", hasWhiteBackground);
    }
    friend bool operator==(const CEqualizeParameters&, const CEqualizeParameters&) = default;
};

struct CSmoothParameters {
    static constexpr auto Kind = TImageModificationKind::SmoothImage;
    CSharedRegion region;
    int32_t areaSize = 0;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(1);
        form.Object(region);
        form.Field(u"AreaSize", areaSize);
    }
    friend bool operator==(const CSmoothParameters&, const CSmoothParameters&) = default;
};

struct CColorObjectsParameters {
    static constexpr auto Kind = TImageModificationKind::RemoveColorObjects;
    CSharedRegion region;
    TColorObjectsFilter filter{};
    TColorObjectsMode mode{};

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(1);
        // Goes through WriteObject and ReadObject, which take no account of the version of the
        // record. Object would write a bool here instead and so change the stored form.
        form.NamedObject(region);
        form.Field(u"Filter", filter);
        form.Field(u"Mode", mode);
    }
    friend bool operator==(const CColorObjectsParameters&, const CColorObjectsParameters&) = default;
};

struct CModifyRegionsParameters {
    static constexpr auto Kind = TImageModificationKind::ModifyRegions;
    // Can be null. Two distinct objects are compared by serialization, which makes this comparison
    // dearer than one of plain fields.
    CSharedModification modification;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(1);
        // The settings of the modification don't reach the text, which has a fixed phrase in their
        // place.
        form.Object(modification);
    }
    friend bool operator==(const CModifyRegionsParameters&, const CModifyRegionsParameters&) = default;
};

struct CEraseParameters {
    static constexpr auto Kind = TImageModificationKind::Erase;
    VObj::CRect rect;

    static constexpr bool KeepsLayout(bool) { return true; }
    template <class Form>
    void Describe(Form& form) {
        // Unlike the other records here, this one stores no version, only the rectangle. With a
        // version in front, loading would take the first bytes of the rectangles already stored
        // for it.
        form.Field(u"Rect", rect);
    }
    friend bool operator==(const CEraseParameters&, const CEraseParameters&) = default;
};

// Histories have a list of these from version 5 on. For an older archive CContent::Serialize
// leaves the list empty.
struct CRotateParameters {
    static constexpr auto Kind = TImageModificationKind::Rotate;
    /// In degrees.
    VObj::rational angle;

    /// The stored flag says the opposite of what a rotation does to the layout: ask the expert.
    bool KeepsLayout(bool) const { return angle != 0; }
    template <class Form>
    void Describe(Form& form) {
        form.Version(0);
        // Passed as a Field and not as a Decimal, so the text shows the angle as TValueText writes
        // a fraction, without a conversion to double.
        form.Field(u"Angle", angle);
    }
    friend bool operator==(const CRotateParameters&, const CRotateParameters&) = default;
};

}  // namespace Kavari
