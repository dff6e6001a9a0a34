#include "Document/Records/ImageModifications.h"

#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using CHistoryExpert = CBatchPageImageModificationsExpert;
using CHistory = CBatchPageImageModifications;
using Kind = TImageModificationKind;
using Tests::Bytes;
using Tests::LoadFrom;

constexpr CQuadrangle corners{{1, 1}, {5, 1}, {5, 5}, {1, 5}};

/// One change of each kind that has parameters, in the order in which these are stored, and one without.
CHistory AllKinds() {
    const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    const auto emptyRegion = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    region->SetRects({{1, 2, 3, 4}, {5, 2, 6, 4}});
    const auto modification = VObj::CreateObject<Image::IImageModification>(u"Image.ImageModification");
    modification->values.ground = {0xFF};
    CHistory history;
    history.Add(CSplitParameters{{1, 2, 3, 4}, TSplitKind::DualPage}, true);
    history.Add(CCropParameters{corners, true}, true);
    history.Add(CPerspectiveParameters{corners}, true, true);
    history.Add(CResolutionParameters{300, TModificationCause::Auto}, true);
    history.Add(CBrightnessContrastParameters{5, 6}, true);
    history.Add(CLevelsParameters{1, 2, 0.5, 3, 4}, true);
    history.AddCorrectOrientation(2, false);
    history.Add(CImageSizeParameters{{10, 20}}, true);
    history.Add(CDespeckleParameters{region.Get(), 7}, true);
    history.Add(CPaintParameters{nullptr, {0xFFFFFFFF}}, true);
    history.Add(CNoiseParameters{TNoiseMode::Noise2, true}, true);
    history.Add(CISONoiseParameters{2, 0.5}, true);
    history.Add(CMotionBlurParameters{emptyRegion.Get()}, true);
    history.Add(CDeskewParameters{{3, 2}, {TSkewSearchMode::ByBlackSquaresHorizontally, TSkewSearchMode::Precise}},
                true);
    history.Add(CDitheringParameters{TDitheringMethod::SierraLite}, true);
    history.Add(CEqualizeParameters{true}, true);
    history.Add(CSmoothParameters{nullptr, 9}, true);
    history.Add(CColorObjectsParameters{region.Get(), TColorObjectsFilter::Yellow, TColorObjectsMode::Stamp}, true);
    history.Add(
        CColorMarksParameters{{TImagePreprocessColorName::Orange, TImagePreprocessColorName::Purple}, {10, 20}, {15}},
        true);
    history.Add(CModifyRegionsParameters{modification.Get()}, true);
    history.Add(CEraseParameters{{1, 2, 3, 4}}, true);
    history.Add(CRotateParameters{{90, 1}}, true);
    history.Add(Kind::Invert, true, true);
    return history;
}

TEST(ImageModifications, HistoryAsText) {
    EXPECT_EQ(CHistoryExpert(CHistory()).GetHistoryText(), u"Image history. Items: 0\n");
    const CHistory history = AllKinds();
    const VObj::CUnicodeString text =
        u"Image history. Items: 23\n"
        u"1( + ): Split. Auto DualPage, Rect: [1, 2, 3, 4]\n"
        u"2( + ): Crop. Manual, Quad: [[1, 1], [5, 1], [1, 5], [5, 5]]\n"
        u"3( + ): CorrectPerspective. TopLeft: [1, 1] TopRight: [5, 1] BottomLeft: [1, 5] BottomRight: [5, 5]\n"
        u"4( + ): CorrectResolution. Auto, Resolution: 300\n"
        u"5( + ): CorrectBrightnessContrast. Brightness: 5 Contrast: 6\n"
        u"6( + ): AdjustLevels. InputBlackPoint: 1 InputWhitePoint: 2 MediumPoint: 0.5 OutputBlackPoint: 3"
        u" OutputWhitePoint: 4\n"
        u"7( - ): CorrectOrientation. Auto, RotateCounterClockwise\n"
        u"8( + ): OverrideImageSize. NewSize (pixels): [10, 20]\n"
        u"9( + ): Despeckle. GarbageSize: 7 Region: { [1, 2, 3, 4], [5, 2, 6, 4] }\n"
        u"10( + ): PaintRegion. Color: 4294967295 Region: { null }\n"
        u"11( + ): RemoveNoise. NoiseMode: Noise2 HasLargeCharacters: true\n"
        u"12( + ): ReduceISONoise. Radius: 2 Threshold: 0.5\n"
        u"13( + ): RemoveMotionBlur. Region: {  }\n"
        u"14( + ): Deskew. Angle: 1.5\n"
        u"15( + ): BinarizeWithDithering. DitheringMethod: SierraLite\n"
        u"16( + ): EqualizeBrightness. HasWhiteBackground: true\n"
        u"17( + ): SmoothImage. AreaSize: 9 Region: { null }\n"
        u"18( + ): RemoveColorObjects. Filter: Yellow Mode: Stamp Region: { [1, 2, 3, 4], [5, 2, 6, 4] }\n"
        u"19( + ): RemoveColorMarks. ColorNamesToRemove: { Orange, Purple} ColorHuesToRemove: { 10, 20}"
        u" BackgroundColor: 15\n"
        u"20( + ): ModifyRegions. Options: { Image::IImageModification }\n"
        u"21( + ): Erase. Rect: [1, 2, 3, 4]\n"
        u"22( + ): Rotate. Angle: 90/1\n"
        u"23( + ): Invert.\n";
    EXPECT_EQ(VObj::ToUtf8(CHistoryExpert(history).GetHistoryText()), VObj::ToUtf8(text));
}

TEST(ImageModifications, StoredForm) {
    const std::string rect = "01000000 02000000 03000000 04000000 ";
    const std::string points = "01000000 01000000  05000000 01000000  01000000 05000000  05000000 05000000 ";
    const std::string region = "00 02000000 " + rect + "05000000 02000000 06000000 04000000 ";
    const std::string half = "00000000 0000E03F ";
    const std::string one = "01000000 ";
    const std::string fourEmptyLists = "00000000 00000000 00000000 00000000 ";
    const std::string form = one + "00 " + rect + "01000000 " +                             // split
                             one + "00 00 " + points + "01 " +                              // crop
                             one + "00 " + points +                                         // perspective
                             one + "00 2C010000 01 " +                                      // resolution
                             one + "00 05 06 " +                                            // brightness
                             one + "00 01000000 02000000 " + half + "03000000 04000000 " +  // levels
                             one + "00 03 01 " +                                            // orientation
                             one + "00 0A000000 14000000 " +                                // size
                             one + "01 01 " + region + "07000000 " +                        // despeckle
                             one + "01 00 FFFFFFFF " +                                      // paint
                             one + "00 01000000 01 " +                                      // noise
                             one + "00 02000000 " + half +                                  // ISO noise
                             one + "01 01 00 00000000 " +                                   // motion blur
                             one + "00 03000000 02000000  00 04 81000000 " +                // deskew
                             one + "00 02000000 " +                                         // dithering
                             one + "00 01 " +                                               // equalise
                             one + "01 00 09000000 " +                                      // smooth
                             one + "01 0C 496D6167652E526567696F6E " + region +
                             "03000000 02000000 " +                                               // colour objects
                             one + "00  00 04 42000000  02000000 0A000000 14000000  0F000000 " +  // colour marks
                             one + "01 01 01 FF000000 " + fourEmptyLists +                        // regions
                             one + rect;                                                          // erase
    const std::string rotate = one + "00 5A000000 01000000 ";
    const CHistory history = AllKinds();
    const VObj::CBytes stored = Tests::Stored(history);
    constexpr std::size_t entrySize = 5;
    const std::size_t listsStart = 1 + 4 + 23 * entrySize + 4;  // the index of the last entry is -1
    EXPECT_EQ(VObj::CBytes(stored.begin(), stored.begin() + 10), Bytes("06 17000000  06 0D 00 01 00"));
    EXPECT_EQ(VObj::CBytes(stored.begin() + listsStart, stored.end()), Bytes(form + rotate));

    EXPECT_EQ(LoadFrom<CHistory>(stored), history);
    Tests::ExpectSurvivesDamage(history);
}

TEST(ImageModifications, OldVersions) {
    const auto load = [](const std::string& form) { return LoadFrom<CHistory>(Bytes(form)); };
    const auto empty = [](int lists) {
        std::string text;
        for (int i = 0; i < lists; ++i) {
            text += "00000000 ";
        }
        return text;
    };
    // A kind that is gone, and a region of each old form: named, not named, none.
    const std::string entries = "04000000  00 1D FF FFFFFFFF 01 01  00 18 00 01 01  00 18 01 01 01  00 18 02 01 01 ";
    const std::string noRegion = "00 00000000 ";
    const std::string regions =
        "03000000  00 01 01 78 " + noRegion + "01000000  00 00 " + noRegion + "02000000  00 01 00 03000000 ";
    const CHistory history = load("00 " + entries + empty(8) + regions + empty(12));
    ASSERT_EQ(history.GetEntries().size(), 3);
    for (int32_t i = 0; i < 3; ++i) {
        const auto& despeckled = history.GetParameters<CDespeckleParameters>(history.GetEntries()[i]);
        EXPECT_EQ(despeckled.garbageSize, i + 1);
        EXPECT_EQ(static_cast<bool>(despeckled.region.object), i < 2);
    }
    EXPECT_RAISES(load("06 01000000  06 1D FF FFFFFFFF 01 01 " + empty(22)), VObj::ERR_BAD_ARCHIVE);
    EXPECT_RAISES(load("06 01000000  06 0D 00 01 01 " + empty(22)), VObj::ERR_BAD_ARCHIVE);
}

TEST(ImageModifications, LoadedHistoriesThatAreEqualAreShared) {
    const auto load = [](CHistory& history, const CHistory& stored) {
        VObj::CMemoryFile file(Tests::Stored(stored));
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        archive.Serialize(history);
        return &history.GetEntries();
    };
    CHistory history;
    const auto* const first = load(history, AllKinds());
    EXPECT_EQ(history, AllKinds());
    EXPECT_EQ(load(history, AllKinds()), first);
    const CHistory empty;
    EXPECT_EQ(load(history, empty), &empty.GetEntries());
}

TEST(ImageModifications, CopiesGoOnByThemselves) {
    const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    CHistory history;
    history.Add(CMotionBlurParameters{region.Get()}, true);
    CHistory copy = history;
    copy.Add(Kind::Invert, true, true);
    region->SetRects({{1, 2, 3, 4}});
    EXPECT_EQ(history.GetEntries().size(), 1);
    const CHistory moved = std::move(copy);
    EXPECT_EQ(copy, moved);
    EXPECT_TRUE(copy.GetParameters<CMotionBlurParameters>(copy.GetEntries()[0]).region.object->IsEmpty());
}

TEST(ImageModifications, FlagsAndIndexes) {
    const auto last = [](const CHistory& history) { return history.GetEntries().back(); };
    CHistory history;
    history.Add(CCropParameters{corners, true}, true);
    history.Add(CCropParameters{corners, true}, true);
    EXPECT_EQ(last(history).paramIndex, 1);
    history.Add(CSplitParameters(), false);
    EXPECT_EQ(last(history).paramIndex, 0);
    EXPECT_TRUE(last(history).keepsLayout);
    history.AddCorrectOrientation(-1, false);
    EXPECT_EQ(history.GetParameters<COrientationParameters>(last(history)).rotation,
              TOrientationCorrection::NoCorrection);

    EXPECT_INTERNAL_ERROR(history.AddCorrectOrientation(-1, true));
    EXPECT_INTERNAL_ERROR(history.AddCorrectOrientation(4, true));
    EXPECT_INTERNAL_ERROR(history.Add(Kind::Crop, true, true));
    EXPECT_INTERNAL_ERROR(history.Add(static_cast<Kind>(29), true, true));
    EXPECT_INTERNAL_ERROR(CFiniteNumber(std::numeric_limits<double>::quiet_NaN()));
    EXPECT_EQ(history.GetEntries().size(), 4);
}

TEST(ImageModificationsExpert, AddsUpWhatIsActive) {
    CHistory history;
    const CHistoryExpert expert(history);
    EXPECT_EQ(expert.GetLastActiveIndex(), -1);
    history.AddCorrectOrientation(2, true);
    history.Add(CRotateParameters{{270, 1}}, true);
    history.AddCorrectOrientation(1, false);
    EXPECT_EQ(expert.GetTotalRotation().Degrees(), 180);
    EXPECT_EQ(expert.GetLastActiveIndex(), 1);
    history.Add(CDeskewParameters{{1, 2}, {}}, true);
    history.Add(CDeskewParameters{{1, 3}, {}}, true);
    history.Add(CDeskewParameters{{5, 1}, {}}, false);
    EXPECT_EQ(expert.GetTotalDeskewAngle(), VObj::rational(5, 6));
    history.Add(CSplitParameters{{1, 2, 3, 4}, TSplitKind::Manual}, true);
    EXPECT_FALSE(expert.HasActiveAutoSplit());
    history.Add(CSplitParameters{{5, 6, 7, 8}, TSplitKind::BusinessCards}, true);
    EXPECT_TRUE(expert.HasActiveAutoSplit());
    EXPECT_EQ(expert.GetLastSplitRect(), (VObj::CRect{5, 6, 7, 8}));
    history.Add(Kind::FlipHorizontalAxis, true, true);
    EXPECT_TRUE(expert.IsFlippedHorizontally());
    history.Add(Kind::FlipHorizontalAxis, true, true);
    EXPECT_FALSE(expert.IsFlippedHorizontally() || expert.IsFlippedVertically() || expert.IsInverted());
    history.Add(Kind::Preprocess, false, true);
    EXPECT_TRUE(expert.HasModification(Kind::Preprocess));
    EXPECT_FALSE(expert.HasActiveModification(Kind::Preprocess));

    history = {};
    history.AddCorrectOrientation(1, false);
    history.AddCorrectOrientation(1, true);
    EXPECT_TRUE(expert.HasAutoOrientationCorrection(false));
    EXPECT_FALSE(expert.HasAutoOrientationCorrection(true));
}

TEST(ImageModificationsExpert, ComparesAnOlderAndANewerHistory) {
    CHistory older;
    older.Add(CCropParameters{corners, true}, true);
    const auto with = [&](auto&& add) {
        CHistory newer = older;
        add(newer);
        return newer;
    };
    const struct {
        CHistory newer;
        bool isActive, breaksLayout, changesGeometry;
    } cases[] = {
        {older, false, false, false},
        {with([](CHistory& h) {
             h.Add(CResolutionParameters{300, {}}, true);
         }),
         true, false, false},
        {with([](CHistory& h) {
             h.Add(CCropParameters{corners, true}, true);
         }),
         true, true, true},
        {with([](CHistory& h) {
             h.Add(CCropParameters{corners, true}, false, false);
         }),
         false, false, false},
        {with([](CHistory& h) {
             h.Add(CCropParameters{corners, true}, true, true);
         }),
         true, false, false},
        {with([](CHistory& h) { h.Add(CRotateParameters{90}, true); }), true, true, false},
        {with([](CHistory& h) { h.Add(CRotateParameters{0}, true); }), true, false, false},
    };
    for (const auto& [newer, isActive, breaksLayout, changesGeometry] : cases) {
        SCOPED_TRACE(VObj::ToUtf8(CHistoryExpert(newer).GetHistoryText()));
        EXPECT_EQ(CHistoryExpert::HasNewActiveModifications(older, newer), isActive);
        EXPECT_EQ(CHistoryExpert::HasNewLayoutBreakingModifications(older, newer), breaksLayout);
        EXPECT_EQ(CHistoryExpert::HasNewGeometryChanges(older, newer), changesGeometry);
    }
    EXPECT_INTERNAL_ERROR(CHistoryExpert::HasNewActiveModifications(older, CHistory()));
    EXPECT_FALSE(CHistoryExpert::HasNewLayoutBreakingModifications(older, CHistory()));
    CHistory other;
    other.Add(CCropParameters{corners, false}, true);
    EXPECT_INTERNAL_ERROR(CHistoryExpert::HasNewLayoutBreakingModifications(older, other));
}

}  // namespace
}  // namespace Kavari
