/*
 * Checks how objects extracted from page images become the page objects of the engine. The fixture
 * supplies a source with two images and no objects. Each test adds objects to it, calls the
 * translation with the wanted kinds and, where needed, a region to leave out, and then reads the
 * result from the page. Coordinates, checkmark shapes and the state after a failure are covered
 * too.
 */
#include "Document/PageObjects/PageObjectsTranslator.h"
#include "engine/Images.h"
#include "support/Expect.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using EKind = TExtractedObjectType;
using EShape = Lorvane::CCheckmark::EShape;

struct TranslatedPageObjects : testing::Test {
    const VObj::CPtr<Lorvane::IExtractedObjectsSet> source = VObj::Make<Lorvane::IExtractedObjectsSet>();
    const VObj::CPtr<CPageObjects> page = VObj::Make<CPageObjects>();

    TranslatedPageObjects() {
        source->objects = VObj::Make<Lorvane::IExtractedObjects>();
        // Both images show the same area: 50 pixels at 200 and 100 pixels at 400 are each a
        // quarter of an inch. The differing sizes reveal which image the result is measured by.
        source->images[0] = Tests::MakeSample(Image::EColorType::BlackAndWhite, {50, 40}, 200);
        source->images[1] = Tests::MakeSample(Image::EColorType::Gray, {100, 80}, 400);
    }
    // Gives an object with its bounds set. Everything else keeps its initial value, and the tests
    // change only what they check.
    template <class Object>
    static Object At(const VObj::CRect& bounds) {
        Object object;
        object.bounds = bounds;
        return object;
    }
};

TEST_F(TranslatedPageObjects, AreThoseOfTheWantedKinds) {
    auto line = At<Lorvane::CBlackSeparator>({1, 2, 30, 4});
    // Six different numbers, so that a mix-up shows: the fourth of the first list must come out as
    // GetValueD, the second of the other list as GetShortValueB.
    line.raster = Lorvane::CRaster{{1, 2, 3, 4}, {5, 6}};
    source->objects->horizontalBlackSeparators = {line};
    source->objects->faces = {At<Lorvane::CFace>({0, 0, 9, 9})};
    auto word = At<Lorvane::CWordFragment>({1, 1, 5, 5});
    // The shift binds first, so this is 512 + 1 with bits 0 and 9 set. They must become the
    // attributes 0 and 9, while 8, next to a set bit, stays off.
    word.attributes = 1 << 9 | 1;
    source->objects->verticalWordFragments = {word};
    auto anchor = At<Lorvane::CAnchor>({1, 1, 5, 5});
    anchor.kind = 3;
    anchor.value = 4;
    source->objects->anchors = {anchor};

    TranslatePageObjects(
        *source, {EKind::HorzBlackSeparators, EKind::VertWordFragments, EKind::Anchors, EKind::VertWhiteSeparators},
        nullptr, *page);
    const IExtractedObjects& objects = *page->GetExtractedObjects();
    // Resolution and page rectangle are those of the second image.
    EXPECT_EQ(objects.GetResolution(), 400);
    EXPECT_EQ(objects.GetPageRect(), (VObj::CRect{0, 0, 100, 80}));
    const IBlackSeparator& separator = *objects.GetHorzBlackSeparators().GetAt(0);
    EXPECT_EQ(separator.GetRegion()->GetBoundingRect(), line.bounds);
    EXPECT_EQ(separator.GetRaster()->GetValueD(), 4);
    EXPECT_EQ(separator.GetRaster()->GetShortValueB(), 6);
    const auto& attributes = objects.GetVertWordFragments().GetAt(0)->GetData();
    EXPECT_TRUE(attributes.Has(TWordFragmentAttribute{0}) && attributes.Has(TWordFragmentAttribute{9}));
    EXPECT_FALSE(attributes.Has(TWordFragmentAttribute{8}));
    // For an anchor of kind 3 the value 4 is not passed on.
    EXPECT_EQ(objects.GetAnchors().GetAt(0)->GetValue(), 0);
    // A wanted kind of which the source has no objects gives an empty collection. A kind that was
    // not asked for is an error to read, although the source has a face.
    EXPECT_EQ(objects.GetVertWhiteSeparators().GetCount(), 0);
    EXPECT_INTERNAL_ERROR(objects.GetFaces());
}

TEST_F(TranslatedPageObjects, TellCheckmarksByTheirShapes) {
    auto square = At<Lorvane::CCheckmark>({1, 1, 5, 5});
    auto round = square;
    round.shape = EShape::Round;
    source->objects->checkmarks = {square, round};
    // Both checkmarks are in one source list, so the wanted kind has to pick out the round one by
    // its shape.
    TranslatePageObjects(*source, {EKind::RoundCheckmarks}, nullptr, *page);
    ASSERT_EQ(page->GetExtractedObjects()->GetCheckmarks().GetCount(), 1);
    EXPECT_EQ(page->GetExtractedObjects()->GetCheckmarks().GetAt(0)->GetKind(), 3);

    const auto translator =
        VObj::CreateObject<IDPToEnginePageObjectsTranslator>(u"Kavari.DPToEnginePageObjectsTranslatorClass");
    // The single number 9 yields the whole set of checkmark kinds, and the square one, first in
    // the source, is then first in the result with kind 1.
    const auto both = translator->Translate(*source, {static_cast<EKind>(9)});
    EXPECT_EQ(both->GetExtractedObjects()->GetExtractedKinds(), GetCheckmarkExtractedObjectTypes());
    EXPECT_EQ(both->GetExtractedObjects()->GetCheckmarks().GetAt(0)->GetKind(), 1);
}

TEST_F(TranslatedPageObjects, LieOnThePageOutsideOfWhatIsExcluded) {
    auto dotted = At<Lorvane::CDottedSeparator>({0, 0, 40, 5});
    // One dot at each end, far enough apart for a region to cover one without touching the other.
    dotted.dots = {At<Lorvane::CRasterComponent>({0, 0, 5, 5}), At<Lorvane::CRasterComponent>({35, 0, 40, 5})};
    source->objects->horizontalDottedSeparators = {dotted};
    // The objects were found on an image of half the size.
    const auto creator =
        VObj::CreateObject<Image::ICoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator");
    // The matrix halves page coordinates to get those of the image, so the translation has to
    // double what was found: the dot from 35 to 40 comes to lie from 70 to 80, and the height 5
    // becomes 10.
    source->converters[1] = creator->CreateProjection({100, 80}, {0.5, 0, 0, 0, 0.5, 0, 0, 0, 1});
    const auto excluded = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    // A region without rectangles excludes nothing, and both dots stay.
    TranslatePageObjects(*source, {EKind::HorzDottedSeparators}, excluded.Get(), *page);
    EXPECT_EQ(page->GetExtractedObjects()->GetHorzDottedSeparators().GetAt(0)->GetSegments().GetCount(), 2);

    // On the page the first dot takes up 0 to 10 in both directions and is covered entirely. The
    // second begins at 70 and stays.
    excluded->SetRect({0, 0, 20, 20});
    TranslatePageObjects(*source, {EKind::HorzDottedSeparators}, excluded.Get(), *page);
    const IDottedSeparator& kept = *page->GetExtractedObjects()->GetHorzDottedSeparators().GetAt(0);
    // The separator keeps its full bounds even though one of its dots was dropped.
    EXPECT_EQ(kept.GetRegion()->GetBoundingRect(), (VObj::CRect{0, 0, 80, 10}));
    ASSERT_EQ(kept.GetSegments().GetCount(), 1);
    EXPECT_EQ(kept.GetSegments().GetAt(0)->GetRegion()->GetBoundingRect(), (VObj::CRect{70, 0, 80, 10}));

    // A failure leaves no half of them.
    source->images = {};
    EXPECT_INTERNAL_ERROR(TranslatePageObjects(*source, {}, nullptr, *page));
    // The objects from the successful call before are gone as well, so a failed translation leaves
    // the page empty and not with outdated objects.
    EXPECT_FALSE(page->HasObjects());
}

}  // namespace
}  // namespace Kavari
