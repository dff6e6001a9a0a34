#include "Options/PageAnalysisOptions.h"

#include "OptionKernel/DebugOption/DebugOptionParser.h"
#include "Options/OldVersions/OldVersions.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {
namespace {

using Attributes = VObj::CEnumSet<TPageAnalysisOptions>;
using ObjectTypes = VObj::CEnumSet<TExtractedObjectType>;

CPageDescription WithMargin(int32_t margin) {
    CPageDescription description;
    description.xMargin = margin;
    return description;
}

class PageAnalysisOptions : public testing::Test {
protected:
    IPageAnalysisOptions& defaults = *Tests::ResetDefaultDocumentOptions().GetPageAnalysisOptions();
    const VObj::CPtr<CPageAnalysisOptions> options = VObj::Make<CPageAnalysisOptions>();

    /// Loads a record as the version stored it.
    void Load(int32_t version, Attributes attributes, ObjectTypes types) {
        VObj::CMemoryFile file(u"stored");
        VObj::CArchive writer(file, VObj::CArchive::EDirection::Storing);
        writer.SerializeVersion(version);
        writer.Store(attributes);
        writer.Store(TMixedDirectionTextMode::CJKHorizontal);
        writer.Store(TAnalysisMode::TextOnly);
        writer.Store(TPaperSizeDetectionMode::CloseToImageSize);
        writer.Store(types);
        if (version >= 1) {
            writer.Store(TSpeedQualityMode::Accurate);
        }
        if (version >= 5) {
            writer.Store(int32_t{3});
        }
        if (version >= 6 && version < 12) {
            writer.Store(TTableAnalysisMode::Accurate);
        }
        if (version >= 8) {
            writer.Store(WithMargin(3));
        }
        writer.Close();
        VObj::LoadStoredBytes(*options, file.Bytes(), u"stored");
    }
};

TEST_F(PageAnalysisOptions, TakeRecordsOfOlderVersions) {
    defaults.SetAdditionalThreadsCount(7);
    defaults.SetPageDescription(WithMargin(8));
    defaults.SetSpeedQualityMode(TSpeedQualityMode::Accurate);
    const Attributes tables{TPageAnalysisOptions::DetectTables};
    const Attributes barcodes{TPageAnalysisOptions::DetectBarcodes};
    const Attributes both{TPageAnalysisOptions::DetectBarcodes, TPageAnalysisOptions::RecognizeBarcodes};
    const ObjectTypes oldCheckmarks{static_cast<TExtractedObjectType>(9)};
    const ObjectTypes checkmarks{TExtractedObjectType::RoundCheckmarks, TExtractedObjectType::SquareCheckmarks};
    const ObjectTypes faces{TExtractedObjectType::Faces};

    Load(0, Attributes(tables).Add(static_cast<TPageAnalysisOptions>(10)), oldCheckmarks);
    EXPECT_EQ(options->GetAttributes(), tables);
    EXPECT_EQ(options->GetSpeedQualityMode(), TSpeedQualityMode::Fast);
    EXPECT_EQ(options->GetExtractedObjectTypesToTranslate(), checkmarks);
    EXPECT_EQ(options->GetAdditionalThreadsCount(), 7);
    Load(7, barcodes, faces);
    EXPECT_EQ(options->GetAttributes(), both);
    EXPECT_EQ(options->GetSpeedQualityMode(), TSpeedQualityMode::Accurate);
    EXPECT_EQ(options->GetExtractedObjectTypesToTranslate(), faces);
    EXPECT_EQ(options->GetAdditionalThreadsCount(), 3);
    EXPECT_EQ(options->GetPageDescription().xMargin, 8);
    Load(11, barcodes, faces);
    EXPECT_EQ(options->GetAttributes(), barcodes);
    EXPECT_EQ(options->GetPageDescription().xMargin, 3);
    Load(16, tables, faces);
    EXPECT_EQ(options->GetPageDescription().xMargin, 3);
}

/// A text may hold a few items only, which change what is there.
TEST_F(PageAnalysisOptions, KeepWhatAnOlderTextDoesNotMention) {
    options->SetAnalysisMode(TAnalysisMode::TextExtraction);
    CNamedValue tree;
    tree.version = 12;
    tree.Add(u"speedQualityMode", TSpeedQualityMode::Accurate);
    CArchiveNode node = CArchiveNode::Loading(tree);
    options->Serialize(node);
    EXPECT_EQ(options->GetAnalysisMode(), TAnalysisMode::TextExtraction);
    EXPECT_EQ(options->GetSpeedQualityMode(), TSpeedQualityMode::Accurate);
}

TEST_F(PageAnalysisOptions, KeepThePageDescription) {
    CPageDescription description = WithMargin(1);
    description.heightWidthRatio = {1, 2};
    options->SetPageDescription(description);
    EXPECT_FALSE(options->IsDefault());
    CNamedValue tree;
    CArchiveNode writer = CArchiveNode::Storing(tree);
    options->Serialize(writer);
    EXPECT_EQ(tree.Find(u"pageDescription")->Find(u"HeightWidthRatio")->text, u"1/2");
    const auto loaded = VObj::Make<CPageAnalysisOptions>();
    CArchiveNode reader = CArchiveNode::Loading(tree);
    loaded->Serialize(reader);
    EXPECT_TRUE(loaded->IsEqual(*options));
}

TEST_F(PageAnalysisOptions, AcceptBothSpellings) {
    const CDebugOptionParser settings(*options, u"Analysis");
    settings.ApplyKeyValues({{u"Kavari.Analysis.Attributes", u"DetectTextOnPicures, Nonsense"},
                             {u"Kavari.Analysis.ExtractedObjectTypesToTranslate", u"*"}});
    EXPECT_EQ(options->GetAttributes(), Attributes{TPageAnalysisOptions::DetectTextOnPictures});
    EXPECT_EQ(options->GetExtractedObjectTypesToTranslate().Size(), 14);
}

}  // namespace
}  // namespace Kavari
