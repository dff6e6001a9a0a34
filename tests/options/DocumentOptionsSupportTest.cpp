/*
 * Sets one thread count or one speed preset on a whole set of document options through the support
 * object, then looks at what arrived in the separate groups of options. Each setting is also read
 * back from those groups, which gives an answer only while they agree with each other and
 * std::nullopt otherwise.
 */
#include "Options/DocumentOptionsSupport.h"

#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/IBarcodeBlockOptions.h>
#include <Kavari/IImagePreprocessOptions.h>
#include <Kavari/IObjectsExtractionOptions.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/IPageAnalysisOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

class DocumentOptionsSupport : public testing::Test {
protected:
    IDocumentOptions& options = Tests::ResetDefaultDocumentOptions();
    const VObj::CPtr<IDocumentOptionsSupport> support =
        VObj::CreateObject<IDocumentOptionsSupport>(u"Kavari.DocumentOptionsSupport");
};

TEST_F(DocumentOptionsSupport, GivesOneNumberOfThreadsToAll) {
    IPdfExportOptions& pdf = *options.GetExportOptions()->GetPdfOptions();
    for (const int32_t count : {1, 4}) {
        support->SetThreadsCount(options, count);
        EXPECT_EQ(support->GetThreadsCount(options), count);
        // Page analysis and preprocessing count additional threads, so a total of 4 is kept there
        // as 3 and a total of 1 as 0, while the PDF options keep the total itself.
        EXPECT_EQ(options.GetPageAnalysisOptions()->GetAdditionalThreadsCount(), count - 1);
        EXPECT_EQ(options.GetPreprocessOptions()->GetAdditionalThreadsCount(), count - 1);
        EXPECT_EQ(pdf.GetThreadCount(), count);
    }
    // One group that differs is enough: with 3 here and the others still set for 4, there is no
    // common number to report.
    pdf.SetThreadCount(3);
    EXPECT_EQ(support->GetThreadsCount(options), std::nullopt);

    // The automatic setting also reads back as std::nullopt, so GetThreadsCount alone does not
    // tell it from groups that disagree.
    support->SetThreadsCount(options, IDocumentOptionsSupport::AutomaticThreadsCount);
    EXPECT_EQ(support->GetThreadsCount(options), std::nullopt);
    EXPECT_EQ(options.GetRecognizerThreadsCount(), 0);
    EXPECT_EQ(pdf.GetThreadCount(), 0);
    EXPECT_TRUE(options.GetAttributes().IsEmpty());
    EXPECT_INTERNAL_ERROR(support->SetThreadsCount(options, 0));
    EXPECT_INTERNAL_ERROR(support->SetThreadsCount(options, -2));
}

TEST_F(DocumentOptionsSupport, AppliesSpeedPresetsAndTellsThem) {
    const auto expectApplied = [&](TSpeedPreset preset, TOcrSpeedQualityMode recognition, TSpeedQualityMode analysis,
                                   bool isFast) {
        support->ApplySpeedPreset(options, preset);
        EXPECT_EQ(support->DetectSpeedPreset(options), preset);
        EXPECT_EQ(options.GetOcrOptions()->GetSpeedQualityMode(), recognition);
        EXPECT_EQ(options.GetPageAnalysisOptions()->GetSpeedQualityMode(), analysis);
        EXPECT_EQ(options.GetObjectsExtractionOptions()->GetAttributes().Has(TObjectsExtractionOptions::FastMode),
                  isFast);
    };
    // Normal and Fast share the analysis mode, so only the recognition mode and FastMode tell them
    // apart here. Each call works on the result of the one before, so Fast must take back the
    // analysis mode that Accurate set.
    expectApplied(TSpeedPreset::Normal, TOcrSpeedQualityMode::Normal, TSpeedQualityMode::Fast, false);
    expectApplied(TSpeedPreset::Accurate, TOcrSpeedQualityMode::Accurate, TSpeedQualityMode::Accurate, false);
    expectApplied(TSpeedPreset::Fast, TOcrSpeedQualityMode::Fast, TSpeedQualityMode::Fast, true);
    // The three values checked above still fit Fast, but detection compares the barcode attributes
    // too and finds no preset.
    options.GetBarcodeBlockOptions()->SetAttributes({});
    EXPECT_EQ(support->DetectSpeedPreset(options), std::nullopt);
    EXPECT_INTERNAL_ERROR(support->ApplySpeedPreset(options, TSpeedPreset{3}));
}

}  // namespace
}  // namespace Kavari
