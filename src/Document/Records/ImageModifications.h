#pragma once

#include "Document/Records/ImageModificationParameters.h"
#include "Foundation/Document/RotationAngle.h"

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
/// plain value: copies share what they say, and most pages have the one empty history.
class CBatchPageImageModifications {
public:
    using CEntry = CBatchPageImageModification;

    CBatchPageImageModifications();
    // There is no moving: what was moved from would say nothing at all.
    CBatchPageImageModifications(const CBatchPageImageModifications&) = default;
    CBatchPageImageModifications& operator=(const CBatchPageImageModifications&) = default;
    ~CBatchPageImageModifications() = default;

    const VObj::CArray<CEntry>& GetEntries() const noexcept { return content->entries; }
    /// Those of an entry of that kind.
    template <class Parameters>
    const Parameters& GetParameters(const CEntry& entry) const {
        VObj::Verify(entry.kind == Parameters::Kind);
        return std::get<VObj::CArray<Parameters>>(content->parameters).at(static_cast<std::size_t>(entry.paramIndex));
    }

    // Each of these adds an entry.

    template <class Parameters>
    void Add(Parameters added, bool isActive) {
        const bool keepsLayout = added.KeepsLayout(isActive);
        Add(std::move(added), isActive, keepsLayout);
    }
    template <class Parameters>
    void Add(Parameters added, bool isActive, bool keepsLayout) {
        CContent changed = *content;
        auto& list = std::get<VObj::CArray<Parameters>>(changed.parameters);
        list.push_back(std::move(added));
        changed.entries.push_back(
            {Parameters::Kind, static_cast<int32_t>(std::ssize(list) - 1), isActive, keepsLayout});
        content = std::make_shared<const CContent>(std::move(changed));
    }
    /// For the kinds without parameters.
    void Add(TImageModificationKind kind, bool isActive, bool keepsLayout);
    /// The rotation is that of the document-processing component: -1 not found, 0 none, 1 clockwise, 2
    /// counter-clockwise, 3 upside down. Only what is not active may not have been found.
    void AddCorrectOrientation(int32_t rotation, bool isActive);

    /// Whether both begin with the same `count` changes, flags apart. Both must have that many.
    static bool IsPrefixOf(const CBatchPageImageModifications& older, const CBatchPageImageModifications& newer,
                           std::size_t count);
    friend bool operator==(const CBatchPageImageModifications& a, const CBatchPageImageModifications& b) {
        return a.content == b.content || *a.content == *b.content;
    }

    /// Loading an equal history keeps the one that is there: many records are then in memory once.
    void Serialize(VObj::CArchive& archive);
    /// The entry's parameters as text.
    VObj::CUnicodeString GetParametersText(const CEntry& entry) const;

private:
    template <class... Parameters>
    using TLists = std::tuple<VObj::CArray<Parameters>...>;

    struct CContent {
        VObj::CArray<CEntry> entries;
        /// A list for each kind that has parameters, in the order in which they are stored.
        TLists<CSplitParameters, CCropParameters, CPerspectiveParameters, CResolutionParameters,
               CBrightnessContrastParameters, CLevelsParameters, COrientationParameters, CImageSizeParameters,
               CDespeckleParameters, CPaintParameters, CNoiseParameters, CISONoiseParameters, CMotionBlurParameters,
               CDeskewParameters, CDitheringParameters, CEqualizeParameters, CSmoothParameters, CColorObjectsParameters,
               CColorMarksParameters, CModifyRegionsParameters, CEraseParameters, CRotateParameters>
            parameters;

        void Serialize(VObj::CArchive& archive);
        void CheckEntries(const VObj::CArchive& archive) const;
        friend bool operator==(const CContent&, const CContent&) = default;
    };

    /// Never null.
    std::shared_ptr<const CContent> content;

    /// Calls the function with the list of the kind's parameters; answers whether there is one.
    template <class Function>
    static bool WithParameters(const CContent& content, TImageModificationKind kind, Function&& function);
};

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

    /// Whether layout and text no longer fit the image after this change of a history.
    static bool BreaksLayout(const CHistory& history, const CEntry& change);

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
