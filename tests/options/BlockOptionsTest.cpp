/*
 * Checks how block options read older stored forms and how one extraction attribute moves to
 * another options object. The fixture resets the default options before it is used, but after the
 * document member has been created. The first test loads several records into one object in turn,
 * so each load has to replace what the one before it left.
 */
#include "Options/DocumentOptions.h"
#include "Options/OldVersions/OldVersions.h"
#include "support/Bytes.h"
#include "support/DocumentOptions.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {
namespace {

class BlockOptions : public testing::Test {
protected:
    const VObj::CPtr<CDocumentOptions> document = VObj::Make<CDocumentOptions>();

    BlockOptions() { Tests::ResetDefaultDocumentOptions(); }
};

TEST_F(BlockOptions, OfTextsTakeRecordsOfOlderVersions) {
    using Switches = VObj::CEnumSet<TTextBlockOptions>;
    ITextBlockOptions& options = *document->GetTextBlockOptions();
    // Loads into the same options every time and returns the attributes. An attribute left over
    // from an earlier record would show up as a second member of the set.
    const auto load = [&](std::string_view bytes) {
        VObj::LoadStoredBytes(options, Tests::Bytes(bytes), u"stored");
        EXPECT_EQ(options.GetSkewCorrectionMode(), TSkewCorrectionMode::Never);
        return options.GetAttributes();
    };
    EXPECT_EQ(load("01  00 04 05000000  02000000  00 04 01000000  07000000"),
              Switches{TTextBlockOptions::FilterRecognizeLanguages});
    EXPECT_EQ(load("02  00 04 08000000  02000000  00 04 01000000  07000000"),
              Switches{TTextBlockOptions::ForceDetectInversion});
    EXPECT_EQ(load("03  00 04 10000000  02000000  00 04 01000000"),
              Switches{TTextBlockOptions::ForceDetectOrientation});

    // The named form of version 1 has every old attribute set, yet just one is expected to remain.
    // ForceDetectOrientation, left by the last record, must go as well.
    CNamedValue tree;
    tree.version = 1;
    tree.Add(u"attributes", VObj::CEnumSet<OldVersions::TTextBlockOptionsV1>::All());
    tree.Add(u"businessCardFieldType", VObj::CUnicodeString(u"Phone"));
    CArchiveNode node = CArchiveNode::Loading(tree);
    dynamic_cast<ISerializable&>(options).Serialize(node);
    EXPECT_EQ(options.GetAttributes(), Switches{TTextBlockOptions::FilterRecognizeLanguages});
}

TEST_F(BlockOptions, LeaveTextsOnPicturesToThePageAnalysis) {
    using enum TObjectsExtractionOptions;
    const VObj::CEnumSet<TObjectsExtractionOptions> kept{FastMode};
    // Asks the document anew at each call, so it sees changes made after the lambda was created.
    const auto isOnPage = [&] {
        return document->GetPageAnalysisOptions()->GetAttributes().Has(TPageAnalysisOptions::DetectTextOnPictures);
    };
    const auto free = VObj::Make<CObjectsExtractionOptions>();
    // These options belong to no document, so DetectTextOnPictures is dropped and the page
    // analysis of the document stays as it was.
    free->SetAttributes({FastMode, DetectTextOnPictures});
    EXPECT_EQ(free->GetAttributes(), kept);
    EXPECT_FALSE(isOnPage());
    // Here the attribute is dropped from the extraction options too, but it turns up in the page
    // analysis options of the same document.
    document->GetObjectsExtractionOptions()->SetAttributes({FastMode, DetectTextOnPictures});
    EXPECT_EQ(document->GetObjectsExtractionOptions()->GetAttributes(), kept);
    EXPECT_TRUE(isOnPage());
}

}  // namespace
}  // namespace Kavari
