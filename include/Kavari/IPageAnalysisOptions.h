#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

#include <VObj/Base/Rational.h>

namespace Kavari {

class CArchiveNode;

/// What is known of the pages' geometry; 0 where nothing is.
struct CPageDescription {
    VObj::rational xMargin;
    VObj::rational yMargin;
    VObj::rational pageHeight;
    VObj::rational pageWidth;
    VObj::rational heightWidthRatio;

    /// Version 0, the fields.
    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(xMargin, yMargin, pageHeight, pageWidth, heightWidthRatio);
    }
    template <std::same_as<CArchiveNode> Node>
    void Serialize(Node& node) {
        node.SerializeVersion(0);
        node.SerializeValue(u"XMargin", xMargin);
        node.SerializeValue(u"YMargin", yMargin);
        node.SerializeValue(u"PageHeight", pageHeight);
        node.SerializeValue(u"PageWidth", pageWidth);
        node.SerializeValue(u"HeightWidthRatio", heightWidthRatio);
    }
    friend bool operator==(const CPageDescription&, const CPageDescription&) = default;
};

/// How the blocks of a page are found. `DoublePageModel` is for pictures of two pages, and needs the mode `Accurate`,
/// which does nothing else. These have no effect: the switches `FindHandwrittenTexts`, `DetectCellsInversion`,
/// `ProhibitShadowModel`, `ProhibitSolidLayerDetection`, `DetectSeals`, `AnalyzePageWithExtraTables`,
/// `ExtractUncoveredXText`, `EnableTableLogicalSegmentation` and `FavorFinancialReportsTableStructure`,
/// `EuropeanBroadcastVerticalTexts`, and the fields `PaperSizeDetectionMode`, `AdditionalThreadsCount` and
/// `PageDescription`.
class IPageAnalysisOptions : public IOptionsBase<TPageAnalysisOptions> {
public:
    KAVARI_OPTION(TMixedDirectionTextMode, MixedDirectionTextMode);
    KAVARI_OPTION(TAnalysisMode, AnalysisMode);
    KAVARI_OPTION(TPaperSizeDetectionMode, PaperSizeDetectionMode);
    /// The objects found on a page that it keeps. Value 9 of older versions stands for both kinds of
    /// checkmarks.
    KAVARI_OPTION(VObj::CEnumSet<TExtractedObjectType>, ExtractedObjectTypesToTranslate);
    KAVARI_OPTION(TSpeedQualityMode, SpeedQualityMode);
    KAVARI_OPTION(int32_t, AdditionalThreadsCount);
    KAVARI_OPTION(CPageDescription, PageDescription);

    virtual bool IsEqual(const IPageAnalysisOptions& other) const = 0;
};

}  // namespace Kavari
