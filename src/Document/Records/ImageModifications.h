#pragma once

#include "Document/Records/ImageModificationParameters.h"
#include "Foundation/Document/RotationAngle.h"

#include <cmath>
#include <memory>
#include <tuple>

namespace Kavari {

/// One change to a page's image.
struct CBatchPageImageModification {
    TImageModificationKind kind{};
    /// Which of the parameters of its kind are its own; -1 for a kind without parameters.
    int32_t paramIndex = -1;
    /// It counts as applied to the image.
    bool isActive = false;
    /// After an active change that does not, layout and text no longer fit the image.
    bool keepsLayout = false;

    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CBatchPageImageModification&, const CBatchPageImageModification&) = default;
};

/// What was done to the image of a page since it was added, in order. It only grows, or is replaced as a whole. A
/// plain value, whose copies share regions and modifications.
///
/// Most pages have none: where a record holds a history, null stands for an empty one.
class CBatchPageImageModifications {
public:
    using CEntry = CBatchPageImageModification;

    const VObj::CArray<CEntry>& GetEntries() const noexcept { return entries; }
    /// Those of an entry of that kind.
    template <class Parameters>
    const Parameters& GetParameters(const CEntry& entry) const {
        VObj::Verify(entry.kind == Parameters::Kind);
        return std::get<VObj::CArray<Parameters>>(parameters).at(static_cast<std::size_t>(entry.paramIndex));
    }
    void Clear() { *this = {}; }

    // Each of these adds an entry.

    /// For the kinds without parameters.
    void AddModification(TImageModificationKind kind, bool isActive, bool keepsLayout);
    /// The rotation is that of the document-processing component: -1 not found, 0 none, 1 clockwise, 2
    /// counter-clockwise, 3 upside down. Only what is not active may not have been found.
    void AddCorrectOrientation(int32_t rotation, bool isActive);
    void AddDeskew(const VObj::rational& angle, VObj::CEnumSet<TSkewSearchMode> modes, bool isActive) {
        Add(CDeskewParameters{angle, modes}, isActive, !isActive);
    }
    void AddRemoveMotionBlur(const Image::IRegion* region, bool isActive) {
        Add(CMotionBlurParameters{Copy(region)}, isActive, true);
    }
    void AddReduceISONoise(int32_t radius, double threshold, bool isActive) {
        VObj::Verify(std::isfinite(threshold));
        Add(CISONoiseParameters{radius, threshold}, isActive, true);
    }
    void AddCorrectPerspective(const CQuadrangle& corners, bool keepsLayout) {
        Add(CPerspectiveParameters{corners}, true, keepsLayout);
    }
    void AddCorrectResolution(int32_t resolution, TModificationCause cause, bool isActive, bool keepsLayout) {
        Add(CResolutionParameters{resolution, cause}, isActive, keepsLayout);
    }
    void AddCrop(const CQuadrangle& corners, bool isManual, bool isActive, bool keepsLayout) {
        Add(CCropParameters{corners, isManual}, isActive, keepsLayout);
    }
    void AddSplit(const VObj::CRect& rect, TSplitKind kind, bool isActive) {
        Add(CSplitParameters{rect, kind}, isActive, !isActive);
    }
    void AddCorrectBrightnessContrast(int32_t brightness, int32_t contrast, bool isActive) {
        Add(CBrightnessContrastParameters{brightness, contrast}, isActive, true);
    }
    void AddAdjustLevels(const CLevelsParameters& levels, bool isActive) {
        VObj::Verify(std::isfinite(levels.mediumPoint));
        Add(levels, isActive, true);
    }
    void AddRemoveColorMarks(VObj::CEnumSet<TImagePreprocessColorName> colorNames, VObj::CArray<int32_t> hues,
                             CColor backgroundColor, bool isActive) {
        Add(CColorMarksParameters{colorNames, std::move(hues), backgroundColor}, isActive, true);
    }
    void AddDespeckle(const Image::IRegion* region, int32_t garbageSize, bool isActive) {
        Add(CDespeckleParameters{Copy(region), garbageSize}, isActive, true);
    }
    void AddOverrideImageSize(const VObj::CSize& size, bool isActive) {
        Add(CImageSizeParameters{size}, isActive, !isActive);
    }
    void AddPaintRegion(const Image::IRegion* region, CColor color, bool isActive) {
        Add(CPaintParameters{Copy(region), color}, isActive, true);
    }
    void AddRemoveNoise(TNoiseMode mode, bool hasLargeCharacters, bool isActive) {
        Add(CNoiseParameters{mode, hasLargeCharacters}, isActive, true);
    }
    void AddBinarizeWithDithering(TDitheringMethod method, bool isActive) {
        Add(CDitheringParameters{method}, isActive, true);
    }
    void AddEqualizeBrightness(bool hasWhiteBackground, bool isActive) {
        Add(CEqualizeParameters{hasWhiteBackground}, isActive, true);
    }
    void AddSmoothImage(const Image::IRegion* region, int32_t areaSize, bool isActive) {
        Add(CSmoothParameters{Copy(region), areaSize}, isActive, true);
    }
    void AddRemoveColorObjects(const Image::IRegion* region, TColorObjectsFilter filter, TColorObjectsMode mode,
                               bool isActive) {
        Add(CColorObjectsParameters{Copy(region), filter, mode}, isActive, true);
    }
    void AddModifyRegions(const Image::IImageModification* modification, bool isActive);
    void AddErase(const VObj::CRect& rect, bool isActive) { Add(CEraseParameters{rect}, isActive, true); }
    /// The stored flag says the opposite of what a rotation does to the layout: ask the expert.
    void AddRotate(const VObj::rational& angle) { Add(CRotateParameters{angle}, true, angle != 0); }

    /// Whether both begin with the same `count` changes, flags apart. Both must have that many.
    static bool IsPrefixOf(const CBatchPageImageModifications& older, const CBatchPageImageModifications& newer,
                           std::size_t count);
    friend bool operator==(const CBatchPageImageModifications&, const CBatchPageImageModifications&) = default;

    void Serialize(VObj::CArchive& archive);
    /// The entry's parameters as text.
    VObj::CUnicodeString GetParametersText(const CEntry& entry) const;

private:
    template <class... Parameters>
    using TLists = std::tuple<VObj::CArray<Parameters>...>;

    VObj::CArray<CEntry> entries;
    /// A list for each kind that has parameters, in the order in which they are stored.
    TLists<CSplitParameters, CCropParameters, CPerspectiveParameters, CResolutionParameters,
           CBrightnessContrastParameters, CLevelsParameters, COrientationParameters, CImageSizeParameters,
           CDespeckleParameters, CPaintParameters, CNoiseParameters, CISONoiseParameters, CMotionBlurParameters,
           CDeskewParameters, CDitheringParameters, CEqualizeParameters, CSmoothParameters, CColorObjectsParameters,
           CColorMarksParameters, CModifyRegionsParameters, CEraseParameters, CRotateParameters>
        parameters;

    static CSharedRegion Copy(const Image::IRegion* region) { return {region != nullptr ? region->Copy() : nullptr}; }
    template <class Parameters>
    void Add(Parameters added, bool isActive, bool keepsLayout) {
        auto& list = std::get<VObj::CArray<Parameters>>(parameters);
        list.push_back(std::move(added));
        entries.push_back({Parameters::Kind, static_cast<int32_t>(std::ssize(list) - 1), isActive, keepsLayout});
    }
    /// Calls the function with the list of the kind's parameters; answers whether there is one.
    template <class Function>
    bool WithParameters(TImageModificationKind kind, Function&& function) const;
    void CheckEntries(const VObj::CArchive& archive) const;
};

using CImageModificationsPtr = std::shared_ptr<const CBatchPageImageModifications>;

/// The history that is held, or an empty one for null.
const CBatchPageImageModifications& ImageModificationsOf(const CImageModificationsPtr& held);
/// Loading keeps a history that is equal, and makes an empty one null.
void SerializeImageModifications(VObj::CArchive& archive, CImageModificationsPtr& held);

/// Raises an internal error for a number that is no kind.
VObj::CUnicodeStringView GetImageModificationKindName(TImageModificationKind kind);

/// Answers what a history adds up to. It must outlive the expert. Only changes that are active count, unless it says
/// otherwise.
class CBatchPageImageModificationsExpert {
public:
    using CHistory = CBatchPageImageModifications;
    using CEntry = CBatchPageImageModification;
    using Kind = TImageModificationKind;

    explicit CBatchPageImageModificationsExpert(const CHistory& askedHistory) : history(askedHistory) {}

    /// The first change of the kind; -1 without one.
    int32_t FindModification(Kind kind, bool activeOnly) const;
    /// -1 without one.
    int32_t GetLastActiveIndex() const;
    /// Active or not.
    bool HasModification(Kind kind) const { return FindModification(kind, false) >= 0; }
    bool HasActiveModification(Kind kind) const { return FindModification(kind, true) >= 0; }
    bool HasActiveModifications() const { return GetLastActiveIndex() >= 0; }

    VObj::rational GetTotalDeskewAngle() const;
    CRotationAngle GetTotalRotation() const;
    /// All zeros without a split.
    VObj::CRect GetLastSplitRect() const;
    bool HasActiveAutoSplit() const;
    bool IsFlippedHorizontally() const { return IsOdd(Kind::FlipHorizontalAxis); }
    bool IsFlippedVertically() const { return IsOdd(Kind::FlipVerticalAxis); }
    bool IsInverted() const { return IsOdd(Kind::Invert); }
    /// By the first automatic correction alone.
    bool HasAutoOrientationCorrection(bool activeOnly) const;

    /// All changes, one a line.
    VObj::CUnicodeString GetHistoryText() const;

    // What a newer history adds to an older one. It must begin with the older one.

    static bool HasNewActiveModifications(const CHistory& older, const CHistory& newer);
    /// Changes after which layout and text no longer fit the image. A newer history may be shorter; it adds none then.
    static bool HasNewLayoutBreakingModifications(const CHistory& older, const CHistory& newer);
    /// Those that bend or cut the image. The histories may begin differently.
    static bool HasNewGeometryChanges(const CHistory& older, const CHistory& newer);
    /// Whether a layout that was made for the one picture fits the other, whichever came first. The histories may be
    /// any of the same page.
    static bool FitSameLayout(const CHistory& one, const CHistory& other);

private:
    const CHistory& history;

    bool IsOdd(Kind kind) const;
    template <class Parameters, class Function>
    void ForEachActive(Function&& function) const;
};

}  // namespace Kavari
