/*
 * Keeps the found objects in lists by kind, with the set of kinds that were looked for, and wraps
 * them in a page-level object that shows either a complete result or none. Filling has a fixed
 * order: `StartFilling` hides and empties the old result, the caller fills the lists and `kinds`,
 * and `Complete` adds the image information and makes it all visible. Readers ask `HasObjects`
 * first and `GetExtractedKinds` before taking a list, because the getters verify both.
 */
#pragma once

#include "Document/PageObjects/ExtractedObjects.h"

#include <Kavari/SharedSets.h>

/// What document analysis has seen on a page besides the blocks of its layout. The kinds of objects are described in
/// ExtractedObjects.h, the stored form in PageObjects.cpp.
namespace Kavari {

/// "Kavari.ExtractedObjects": a list for each kind. Whoever fills it changes the fields themselves; what callers get
/// depends on `kinds`.
class CExtractedObjects final : public IExtractedObjects {
    using Type = TExtractedObjectType;

public:
    int32_t resolution = -1;
    VObj::CRect pageRect;
    // Tells a kind that was looked for and not found from one that was not looked for: the first
    // has an empty list, while the getter of the second fails. Whoever fills a list has to add its
    // kind here too.
    CExtractedObjectTypes kinds;

    // The list pointers are const and made with the object, so none is null. `Clear` and loading
    // change the lists in place.
    const TExtractedObjectsPtr<IBlackSeparator> horzBlackSeparators = MakeList<IBlackSeparator>();
    const TExtractedObjectsPtr<IBlackSeparator> vertBlackSeparators = MakeList<IBlackSeparator>();
    const TExtractedObjectsPtr<IDottedSeparator> horzDottedSeparators = MakeList<IDottedSeparator>();
    const TExtractedObjectsPtr<IDottedSeparator> vertDottedSeparators = MakeList<IDottedSeparator>();
    const TExtractedObjectsPtr<IWhiteSeparator> horzWhiteSeparators = MakeList<IWhiteSeparator>();
    const TExtractedObjectsPtr<IWhiteSeparator> vertWhiteSeparators = MakeList<IWhiteSeparator>();
    const TExtractedObjectsPtr<IInvertedZone> invertedZones = MakeList<IInvertedZone>();
    const TExtractedObjectsPtr<IRasterComponent> rasterComponents = MakeList<IRasterComponent>();
    const TExtractedObjectsPtr<IWordFragment> horzWordFragments = MakeList<IWordFragment>();
    const TExtractedObjectsPtr<IWordFragment> vertWordFragments = MakeList<IWordFragment>();
    const TExtractedObjectsPtr<ICheckmark> checkmarks = MakeList<ICheckmark>();
    const TExtractedObjectsPtr<IAnchor> anchors = MakeList<IAnchor>();
    const TExtractedObjectsPtr<IFace> faces = MakeList<IFace>();

    /// Forgets the objects and what was looked for. Resolution and rectangle stay.
    void Clear();

    const CExtractedObjectTypes& GetExtractedKinds() const override { return kinds; }
    const IArray<IBlackSeparator>& GetHorzBlackSeparators() const override {
        return Get(horzBlackSeparators, Type::HorzBlackSeparators);
    }
    const IArray<IBlackSeparator>& GetVertBlackSeparators() const override {
        return Get(vertBlackSeparators, Type::VertBlackSeparators);
    }
    const IArray<IDottedSeparator>& GetHorzDottedSeparators() const override {
        return Get(horzDottedSeparators, Type::HorzDottedSeparators);
    }
    const IArray<IDottedSeparator>& GetVertDottedSeparators() const override {
        return Get(vertDottedSeparators, Type::VertDottedSeparators);
    }
    const IArray<IWhiteSeparator>& GetHorzWhiteSeparators() const override {
        return Get(horzWhiteSeparators, Type::HorzWhiteSeparators);
    }
    const IArray<IWhiteSeparator>& GetVertWhiteSeparators() const override {
        return Get(vertWhiteSeparators, Type::VertWhiteSeparators);
    }
    const IArray<IInvertedZone>& GetInvertedZones() const override { return Get(invertedZones, Type::InvertedZones); }
    const IArray<IRasterComponent>& GetRasterComponents() const override {
        return Get(rasterComponents, Type::RasterComponents);
    }
    const IArray<IWordFragment>& GetHorzWordFragments() const override {
        return Get(horzWordFragments, Type::HorzWordFragments);
    }
    const IArray<IWordFragment>& GetVertWordFragments() const override {
        return Get(vertWordFragments, Type::VertWordFragments);
    }
    // Checkmarks of all shapes share one list, so a single checkmark kind in `kinds` is enough to
    // open it.
    const IArray<ICheckmark>& GetCheckmarks() const override {
        VObj::Verify(kinds.Intersects(GetCheckmarkExtractedObjectTypes()));
        return *checkmarks;
    }
    const IArray<IAnchor>& GetAnchors() const override { return Get(anchors, Type::Anchors); }
    const IArray<IFace>& GetFaces() const override { return Get(faces, Type::Faces); }
    int32_t GetResolution() const override { return resolution; }
    const VObj::CRect& GetPageRect() const override { return pageRect; }

    void Serialize(VObj::CArchive& archive) override;

private:
    template <class Interface>
    static TExtractedObjectsPtr<Interface> MakeList() {
        return VObj::Make<CExtractedObjectsArray<Interface>>();
    }
    template <class Interface>
    const IArray<Interface>& Get(const TExtractedObjectsPtr<Interface>& list, Type kind) const {
        VObj::Verify(kinds.Has(kind));
        return *list;
    }
    // On loading, the second stored list is sorted by `IsVertical` and replaces what the first one
    // gave; null entries go to the horizontal list.
    void SerializeWhiteSeparators(VObj::CArchive& archive);
};

class CPageObjects final : public IPageObjects {
public:
    bool HasObjects() const override { return hasObjects; }
    const IExtractedObjects* GetExtractedObjects() const override {
        VObj::Verify(hasObjects);
        return objects.Get();
    }
    const Image::IImageInfo* GetImageInfo() const override {
        VObj::Verify(hasObjects);
        return imageInfo.Get();
    }

    /// Clears the objects and gives them to be filled. The page has none until `Complete`, so that a failure on the way
    /// leaves no half of them.
    CExtractedObjects& StartFilling();
    // The information must not be null. That is checked before anything changes, and the flag is
    // set last.
    void Complete(VObj::CPtr<const Image::IImageInfo> info);

    // Loading reads into locals and checks them before it touches the fields, so a stream that
    // fails leaves the page as it was. It puts another objects instance in place, so references
    // from `StartFilling` or the getters must not be kept across it.
    void Serialize(VObj::CArchive& archive) override;

private:
    bool hasObjects = false;
    /// Never null.
    VObj::CPtr<CExtractedObjects> objects = VObj::Make<CExtractedObjects>();
    // Null until the first `Complete`; a page loaded without objects may have none either.
    VObj::CPtr<const Image::IImageInfo> imageInfo;
};

}  // namespace Kavari
