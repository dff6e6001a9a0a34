#pragma once

#include <Image/IImage.h>
#include <Image/IRegion.h>
#include <Kavari/Array.h>
#include <Kavari/OptionEnums.h>

/// What document analysis has seen on a page besides the blocks of its layout: lines, letters, marks. The objects are
/// made by analysis or loaded, and never change afterwards; places are those of the page's image.
namespace Kavari {

using CExtractedObjectTypes = VObj::CEnumSet<TExtractedObjectType>;

/// How a connected shape looks, in numbers that the component that analyses pages knows the meaning of.
class IRasterProperties : public virtual VObj::IObject {
public:
    virtual int32_t GetValueA() const = 0;
    virtual int32_t GetValueB() const = 0;
    virtual int32_t GetValueC() const = 0;
    virtual int32_t GetValueD() const = 0;
    virtual int16_t GetShortValueA() const = 0;
    virtual int16_t GetShortValueB() const = 0;
};

class IExtractedObject : public virtual VObj::IObject {
public:
    /// Null only where older documents have none.
    virtual VObj::CPtr<const Image::IRegion> GetRegion() const = 0;
};

class IFace : public IExtractedObject {};
class IInvertedZone : public IExtractedObject {};

/// Another kind of object that has a shape of its own.
class IRasterObject : public IExtractedObject {
public:
    /// Null when nothing is known of the shape.
    virtual const IRasterProperties* GetRaster() const = 0;
};

class IBlackSeparator : public IRasterObject {
public:
    virtual bool IsVertical() const = 0;
};

class IRasterComponent : public IRasterObject {
public:
    virtual bool IsVertical() const = 0;
};

class IDottedSeparator : public IExtractedObject {
public:
    virtual bool IsVertical() const = 0;
    virtual const IArray<IRasterComponent>& GetSegments() const = 0;
};

class IWhiteSeparator : public IExtractedObject {
public:
    virtual bool IsVertical() const = 0;
    virtual bool IsSecondary() const = 0;
};

/// What they mean is known to the component that analyses pages.
enum class TWordFragmentAttribute : int32_t {};
VOBJ_ENUM_NAMES(TWordFragmentAttribute, 10, "");

class IWordFragment : public IRasterObject {
public:
    virtual bool IsVertical() const = 0;
    virtual const VObj::CEnumSet<TWordFragmentAttribute>& GetData() const = 0;
};

class ICheckmark : public IRasterObject {
public:
    /// 1 square, 3 round.
    virtual int32_t GetKind() const = 0;
};

class IAnchor : public IRasterObject {
public:
    /// From 0 to 3.
    virtual int32_t GetKind() const = 0;
    /// From 0 to 4.
    virtual int32_t GetValue() const = 0;
    virtual const int32_t& GetData() const = 0;
};

/// The objects of a page by kind. Asking for a kind that nobody has looked for is an internal error.
class IExtractedObjects : public virtual VObj::IObject {
public:
    /// What was looked for, whether there was any or not.
    virtual const CExtractedObjectTypes& GetExtractedKinds() const = 0;

    virtual const IArray<IBlackSeparator>& GetHorzBlackSeparators() const = 0;
    virtual const IArray<IBlackSeparator>& GetVertBlackSeparators() const = 0;
    virtual const IArray<IDottedSeparator>& GetHorzDottedSeparators() const = 0;
    virtual const IArray<IDottedSeparator>& GetVertDottedSeparators() const = 0;
    virtual const IArray<IWhiteSeparator>& GetHorzWhiteSeparators() const = 0;
    virtual const IArray<IWhiteSeparator>& GetVertWhiteSeparators() const = 0;
    virtual const IArray<IInvertedZone>& GetInvertedZones() const = 0;
    virtual const IArray<IRasterComponent>& GetRasterComponents() const = 0;
    virtual const IArray<IWordFragment>& GetHorzWordFragments() const = 0;
    virtual const IArray<IWordFragment>& GetVertWordFragments() const = 0;
    /// Those of the shapes that were looked for.
    virtual const IArray<ICheckmark>& GetCheckmarks() const = 0;
    virtual const IArray<IAnchor>& GetAnchors() const = 0;
    virtual const IArray<IFace>& GetFaces() const = 0;

    /// That of the image on which the objects were found, in dots per inch; -1 before.
    virtual int32_t GetResolution() const = 0;
    virtual const VObj::CRect& GetPageRect() const = 0;
};

/// "Kavari.PageObjects"
class IPageObjects : public virtual VObj::IObject {
public:
    /// Whether the page was analysed with its objects kept. Otherwise asking for anything else is an internal error.
    virtual bool HasObjects() const = 0;
    virtual const IExtractedObjects* GetExtractedObjects() const = 0;
    /// Tells of the image on which they were found.
    virtual const Image::IImageInfo* GetImageInfo() const = 0;
};

}  // namespace Kavari
