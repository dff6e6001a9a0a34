/*
 * Turns found objects of the Lorvane types into page objects. `TranslatePageObjects` empties the
 * target, picks the image whose size and resolution describe the page, lets a short-lived
 * translation fill the lists, and completes the target last. For each object the matching
 * `Translate` overload copies the fields of its kind, while region, exclusion and checkmark shape
 * are dealt with in one place, `TranslateAll`. Regions go through the source's converters before
 * they are compared or stored.
 */
#include "Document/PageObjects/PageObjectsTranslator.h"

#include "Layout/Regions.h"

namespace Kavari {

using VObj::Verify;

namespace {

using EKind = TExtractedObjectType;

// Maps each rectangle on its own and puts the results into a copy, so the region passed in stays
// unchanged.
VObj::CPtr<Image::IRegion> ToPage(const Image::IRegion& region, const Image::ICoordinatesConverter& converter) {
    VObj::CArray<VObj::CRect> rects;
    for (const VObj::CRect& rect : region.GetRects()) {
        rects.push_back(converter.ToSource(rect));
    }
    auto mapped = region.Copy();
    mapped->SetRects(rects);
    return mapped;
}

VObj::CPtr<const IRasterProperties> MakeRaster(const VObj::COptional<Lorvane::CRaster>& raster) {
    if (!raster) {
        return nullptr;
    }
    const auto made = VObj::Make<CRasterProperties>();
    made->values = raster->numbers;
    made->shortValues = raster->smallNumbers;
    return made;
}

class CObjectsTranslation {
public:
    CObjectsTranslation(const Lorvane::IExtractedObjectsSet& objectsSource, CExtractedObjectTypes wantedKinds,
                        const Image::IRegion* excludedRegion, CExtractedObjects& translated)
        : source(objectsSource), wanted(wantedKinds), excluded(excludedRegion), target(translated) {}

    void Run() const {
        const Lorvane::IExtractedObjects& found = *source.objects;
        TranslateKind(EKind::HorzBlackSeparators, found.horizontalBlackSeparators, *target.horzBlackSeparators);
        TranslateKind(EKind::VertBlackSeparators, found.verticalBlackSeparators, *target.vertBlackSeparators);
        TranslateKind(EKind::HorzDottedSeparators, found.horizontalDottedSeparators, *target.horzDottedSeparators);
        TranslateKind(EKind::VertDottedSeparators, found.verticalDottedSeparators, *target.vertDottedSeparators);
        TranslateKind(EKind::HorzWhiteSeparators, found.horizontalWhiteSeparators, *target.horzWhiteSeparators);
        TranslateKind(EKind::VertWhiteSeparators, found.verticalWhiteSeparators, *target.vertWhiteSeparators);
        TranslateKind(EKind::InvertedZones, found.invertedZones, *target.invertedZones);
        TranslateKind(EKind::RasterComponents, found.rasterComponents, *target.rasterComponents);
        TranslateKind(EKind::HorzWordFragments, found.horizontalWordFragments, *target.horzWordFragments);
        TranslateKind(EKind::VertWordFragments, found.verticalWordFragments, *target.vertWordFragments);
        // The checkmark shapes share one list, so it is filled once and not by kind. With only
        // `RoundCheckmarks` wanted, `IsWanted` drops the square ones and only the round kind is
        // marked.
        if (wanted.Intersects(GetCheckmarkExtractedObjectTypes())) {
            TranslateAll(found.checkmarks, *target.checkmarks);
            target.kinds = target.kinds | (wanted & GetCheckmarkExtractedObjectTypes());
        }
        TranslateKind(EKind::Anchors, found.anchors, *target.anchors);
        TranslateKind(EKind::Faces, found.faces, *target.faces);
    }

private:
    const Lorvane::IExtractedObjectsSet& source;
    const CExtractedObjectTypes wanted;
    const Image::IRegion* const excluded;
    CExtractedObjects& target;

    // The kind is marked even when nothing was found, so its getter gives an empty list instead of
    // failing. A kind that was not wanted stays unmarked.
    template <class Peer, class Interface>
    void TranslateKind(EKind kind, const VObj::CArray<Peer>& found, CExtractedObjectsArray<Interface>& list) const {
        if (wanted.Has(kind)) {
            TranslateAll(found, list);
            target.kinds.Add(kind);
        }
    }

    // Also serves the dots of a dotted separator, so the exclusion is tested for each dot by
    // itself. The source order is kept.
    template <class Peer, class Interface>
    void TranslateAll(const VObj::CArray<Peer>& found, CExtractedObjectsArray<Interface>& list) const {
        for (const Peer& object : found) {
            auto translated = Translate(object);
            // Set here because no `Translate` overload does it, and before the exclusion test,
            // which needs the converted coordinates.
            translated->region = GetRegion(object);
            const bool isExcluded =
                excluded != nullptr && !excluded->IsEmpty() && excluded->Includes(*translated->region);
            if (!isExcluded && IsWanted(object)) {
                list.Add(std::move(translated));
            }
        }
    }

    // Overload resolution takes this one for the other types; for `CCheckmark` the overload below
    // is the closer match.
    static bool IsWanted(const Lorvane::CExtractedObject&) { return true; }
    bool IsWanted(const Lorvane::CCheckmark& checkmark) const {
        return wanted.Has(checkmark.shape == Lorvane::CCheckmark::EShape::Round ? EKind::RoundCheckmarks
                                                                                : EKind::SquareCheckmarks);
    }

    // Prefers the object's own region and falls back to its bounds. The converters run in list
    // order, each on the result of the one before, and null entries are skipped: two converters
    // with a null between them map the region twice.
    VObj::CPtr<const Image::IRegion> GetRegion(const Lorvane::CExtractedObject& object) const {
        VObj::CPtr<Image::IRegion> region = object.region ? object.region->Copy() : CreateRegion(object.bounds);
        for (const auto& converter : source.converters) {
            if (converter) {
                region = ToPage(*region, *converter);
            }
        }
        return region;
    }

    // For kinds with a raster and a direction. The region is still null in what it returns.
    template <class Made>
    static VObj::CPtr<Made> MakeLine(const Lorvane::CExtractedObject& object) {
        auto made = VObj::Make<Made>();
        made->raster = MakeRaster(object.raster);
        made->vertical = object.isVertical;
        return made;
    }
    static VObj::CPtr<CBlackSeparator> Translate(const Lorvane::CBlackSeparator& object) {
        return MakeLine<CBlackSeparator>(object);
    }
    static VObj::CPtr<CRasterComponent> Translate(const Lorvane::CRasterComponent& object) {
        return MakeLine<CRasterComponent>(object);
    }
    // Not static, because the dots need the converters and the exclusion too. They are taken even
    // if `RasterComponents` is not wanted, as only checkmarks are chosen by `IsWanted`.
    VObj::CPtr<CDottedSeparator> Translate(const Lorvane::CDottedSeparator& object) const {
        auto made = VObj::Make<CDottedSeparator>();
        made->vertical = object.isVertical;
        TranslateAll(object.dots, *made->dots);
        return made;
    }
    static VObj::CPtr<CWhiteSeparator> Translate(const Lorvane::CWhiteSeparator& object) {
        auto made = VObj::Make<CWhiteSeparator>();
        made->vertical = object.isVertical;
        made->secondary = object.isSecondary;
        return made;
    }
    static VObj::CPtr<CInvertedZone> Translate(const Lorvane::CInvertedZone&) { return VObj::Make<CInvertedZone>(); }
    static VObj::CPtr<CFace> Translate(const Lorvane::CFace&) { return VObj::Make<CFace>(); }
    static VObj::CPtr<CWordFragment> Translate(const Lorvane::CWordFragment& object) {
        constexpr int32_t attributeCount = 10;
        // Bits from 10 up have no attribute to go to, so a value of 1024 or more fails instead of
        // losing them. Below that, bit i becomes the enum value i: 5, binary 101, sets the
        // attributes 0 and 2.
        Verify(object.attributes >> attributeCount == 0);
        auto made = MakeLine<CWordFragment>(object);
        for (int32_t i = 0; i < attributeCount; ++i) {
            made->attributes.Set(static_cast<TWordFragmentAttribute>(i), (object.attributes >> i & 1) != 0);
        }
        return made;
    }
    static VObj::CPtr<CCheckmark> Translate(const Lorvane::CCheckmark& object) {
        auto made = VObj::Make<CCheckmark>();
        made->raster = MakeRaster(object.raster);
        made->kind = object.shape == Lorvane::CCheckmark::EShape::Round ? 3 : 1;
        return made;
    }
    static VObj::CPtr<CAnchor> Translate(const Lorvane::CAnchor& object) {
        constexpr int32_t valueCount = 5;
        // The range has to be checked before the value is moved on by one, since the remainder
        // would hide a wrong one: 7 would become 3. Valid values go from 0 to 1, 3 to 4 and 4 to
        // 0.
        Verify(object.kind >= 0 && object.kind <= 3 && object.value >= 0 && object.value < valueCount);
        auto made = VObj::Make<CAnchor>();
        made->raster = MakeRaster(object.raster);
        made->kind = object.kind;
        // The component's last value is the first here.
        made->value = (object.value + 1) % valueCount;
        made->data = object.data;
        return made;
    }
};

/// That with the most colours.
const Image::IImage& GetBestImage(const Lorvane::IExtractedObjectsSet& source) {
    // Searched from the back, which relies on the images being ordered by rising number of
    // colours. Null entries are skipped, so if the last is null the one before it is taken.
    // Without any image this fails.
    const auto found = std::find_if(source.images.rbegin(), source.images.rend(),
                                    [](const auto& image) { return static_cast<bool>(image); });
    Verify(found != source.images.rend());
    return **found;
}

}  // namespace

void TranslatePageObjects(const Lorvane::IExtractedObjectsSet& source, CExtractedObjectTypes kinds,
                          const Image::IRegion* excluded, IPageObjects& target) {
    // Checked before `StartFilling`, so a target of another class is refused untouched.
    auto* const pageObjects = dynamic_cast<CPageObjects*>(&target);
    Verify(pageObjects != nullptr);
    // Comes before the image is looked up, so a source without images also leaves the target
    // without objects.
    CExtractedObjects& objects = pageObjects->StartFilling();
    const VObj::CPtr<Image::IImageInfo> info = GetBestImage(source).GetInfo();
    // Without found objects the target is still completed: `HasObjects` is true, but no kind is
    // marked.
    if (source.objects) {
        CObjectsTranslation(source, kinds, excluded, objects).Run();
        objects.resolution = info->GetHorizontalResolution();
        objects.pageRect = {0, 0, info->GetSize().width, info->GetSize().height};
    }
    pageObjects->Complete(info);
}

VObj::CPtr<IPageObjects> CDPToEnginePageObjectsTranslator::Translate(const Lorvane::IExtractedObjectsSet& source,
                                                                     CExtractedObjectTypes kinds) {
    // Value 9 asks for checkmarks of every shape. It is replaced by the single checkmark kinds,
    // because `IsWanted` asks for those; the other wanted kinds stay. `TranslatePageObjects` does
    // not do this, so its direct callers have to name the shapes.
    constexpr auto AllCheckmarks = static_cast<EKind>(9);
    if (kinds.Has(AllCheckmarks)) {
        kinds = kinds.Remove(AllCheckmarks) | GetCheckmarkExtractedObjectTypes();
    }
    auto objects = VObj::Make<CPageObjects>();
    TranslatePageObjects(source, kinds, nullptr, *objects);
    return objects;
}

}  // namespace Kavari
