/*
 * Checks where the PDF export options take reset values from, what counts as default, how older
 * records load, and how passwords and the outline are stored. The fixture resets the shared
 * defaults before it makes its own options, so a test can change the defaults and watch what
 * ResetToDefaults takes over. Old records come from storing the present object and giving
 * LoadAsOld its bytes, a version and the size of the tail which that version lacked. Derived
 * fixtures refer into the same options object, so changes made through them show up in the
 * options.
 */
#include "Library/KavariOptions.h"
#include "OptionKernel/DebugOption/DebugOptionParser.h"
#include "Options/Export/PdfExportOptions.h"
#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/FakePage.h"
#include "support/OldRecord.h"

#include <Kavari/Export/IExportOptions.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using Tests::LoadAsOld;

class PdfExportOptions : public testing::Test {
protected:
    IPdfExportOptions& defaults = *Tests::ResetDefaultDocumentOptions().GetExportOptions()->GetPdfOptions();
    // Members are initialised in the order of declaration, so the defaults are already reset here.
    // Swapping the two would make the options while an earlier test's defaults were still in
    // place.
    VObj::CPtr<CPdfExportOptions> options = VObj::Make<CPdfExportOptions>();
};

TEST_F(PdfExportOptions, BeginWithTheProfilesPictures) {
    IExportPictureOptions& pictures = *options->GetPictureOptions()->GetPictureOptions();
    pictures.SetBwQuality(7);
    pictures.SetJpegQuality(7);
    // Both qualities start at 7, so what Reset touches can be told from what it leaves: JPEG goes
    // to 50, black and white stays at 7.
    options->Reset();
    EXPECT_EQ(pictures.GetBwQuality(), 7);
    EXPECT_EQ(pictures.GetJpegQuality(), 50);
    EXPECT_TRUE(pictures.GetProhibitedBlackAndWhiteFormats().IsEmpty());

    const auto engineOptions = GetKavariOptions();
    const auto attributes = engineOptions->GetAttributes();
    // The engine options are shared, so the attributes are put back straight after Reset and
    // before the checks. Without the profile, Reset sets the black and white quality too and
    // prohibits JBIG2.
    engineOptions->SetAttributes({TKavariOptions::PdfProfileProhibited});
    options->Reset();
    engineOptions->SetAttributes(attributes);
    EXPECT_EQ(pictures.GetBwQuality(), 50);
    EXPECT_TRUE(pictures.GetProhibitedBlackAndWhiteFormats().Has(TBlackAndWhitePictureFormat::JBIG2));
}

TEST_F(PdfExportOptions, CompareTheThreadCountWithTheBuiltInOne) {
    defaults.SetThreadCount(2);
    // The 2 is taken over from the defaults, yet IsDefault is false, because the thread count is
    // compared with the built-in 1 and not with the changed default. The outline behaves
    // differently, see IsResetWithTheOptions.
    options->ResetToDefaults();
    EXPECT_FALSE(options->IsDefault());
    options->SetThreadCount(1);
    EXPECT_TRUE(options->IsDefault());
}

TEST_F(PdfExportOptions, LoadOldRecords) {
    // With an empty outline a record ends in the thread count, 2 bytes of the outline and the forbidden operations.
    constexpr std::size_t forbiddenSize = 6;
    // 4 bytes of thread count, 2 of the empty outline and 6 of forbidden operations: the last 12
    // bytes of a record.
    constexpr std::size_t newSize = 4 + 2 + forbiddenSize;
    // Offset 31 from the start of the record. It has to follow any change to the fields stored
    // before the PDF/A version.
    constexpr std::size_t pdfAVersionAt = 1 + 10 + 5 * 4;
    // This node goes to the defaults alone; the outline that gets stored is empty. After a load, a
    // count of 0 therefore means the outline was read, and 1 that it was filled from the defaults.
    defaults.GetExternalOutline()->AddNew();
    options->SetThreadCount(3);
    options->SetAttributes({TPdfExportOptions::SaveToPdfA});
    options->SetPdfAVersion(TPdfExportPdfAVersion::Ver4);
    VObj::CBytes stored = VObj::StoredBytes(*options);
    options->SetForbiddenPreprocessings({});

    LoadAsOld(*options, stored, 7, forbiddenSize);
    EXPECT_TRUE(options->GetForbiddenPreprocessings().IsEmpty());
    EXPECT_EQ(options->GetExternalOutline()->GetCount(), 0);
    EXPECT_EQ(options->GetThreadCount(), 3);
    // Version 4 has neither outline nor thread count, so the outline comes from the defaults and
    // the thread count falls back to 1, although the object held 3 before the load.
    LoadAsOld(*options, stored, 4, newSize);
    EXPECT_EQ(options->GetExternalOutline()->GetCount(), 1);
    EXPECT_EQ(options->GetThreadCount(), 1);

    // The oldest version numbers its PDF/A values differently. 3 and 8 both load as Ver2b, but 8
    // also takes SaveToPdfA away, and 9 is refused as a bad archive.
    stored[pdfAVersionAt] = 3;
    LoadAsOld(*options, stored, 0, newSize);
    EXPECT_EQ(options->GetPdfAVersion(), TPdfExportPdfAVersion::Ver2b);
    EXPECT_TRUE(options->GetAttributes().Has(TPdfExportOptions::SaveToPdfA));
    stored[pdfAVersionAt] = 8;
    LoadAsOld(*options, stored, 0, newSize);
    EXPECT_EQ(options->GetPdfAVersion(), TPdfExportPdfAVersion::Ver2b);
    EXPECT_FALSE(options->GetAttributes().Has(TPdfExportOptions::SaveToPdfA));
    stored[pdfAVersionAt] = 9;
    EXPECT_RAISES(LoadAsOld(*options, stored, 0, newSize), VObj::ERR_BAD_ARCHIVE);
}

TEST_F(PdfExportOptions, LoadOldMrcRecords) {
    using enum TPdfMrcExportOptions;
    IPdfMrcExportOptions& mrc = *options->GetPictureOptions()->GetMrcOptions();
    EXPECT_TRUE(mrc.GetAttributes().IsEmpty());
    mrc.SetAttributes({UseBWImageAsTextMask});
    mrc.SetQualityAdjustment(5);
    mrc.SetMrcApplyStrategy(TPdfMrcApplyStrategy::Auto);
    const VObj::CBytes stored = VObj::StoredBytes(mrc);

    // The flag was not stored. Version 3 leaves it so, while loading as version 2 or older has to
    // add it.
    LoadAsOld(mrc, stored, 3, 0);
    EXPECT_FALSE(mrc.GetAttributes().Has(UpscaleAndSmoothingForTextMask));
    LoadAsOld(mrc, stored, 2, 0);
    EXPECT_TRUE(mrc.GetAttributes().Has(UpscaleAndSmoothingForTextMask));
    EXPECT_EQ(mrc.GetMrcApplyStrategy(), TPdfMrcApplyStrategy::Auto);
    // The record ends in the quality adjustment and the strategy, 4 bytes each. Cutting 4 loses
    // the strategy, which becomes Strict; cutting 8 loses the adjustment as well, which becomes 0.
    LoadAsOld(mrc, stored, 1, 4);
    EXPECT_EQ(mrc.GetQualityAdjustment(), 5);
    EXPECT_EQ(mrc.GetMrcApplyStrategy(), TPdfMrcApplyStrategy::Strict);
    LoadAsOld(mrc, stored, 0, 8);
    EXPECT_EQ(mrc.GetQualityAdjustment(), 0);
}

TEST_F(PdfExportOptions, TakeEachColoursOwnResolution) {
    // Three different values, so that a colour which took the resolution of another would be
    // noticed.
    defaults.GetPictureOptions()->GetBwPictureResolutionOptions()->SetResolutionValue(1);
    defaults.GetPictureOptions()->GetGrayPictureResolutionOptions()->SetResolutionValue(2);
    defaults.GetPictureOptions()->GetColorPictureResolutionOptions()->SetResolutionValue(3);
    const IPdfExportPictureOptions& pictures = *options->GetPictureOptions();
    // The same member pointer is applied to the options and to the defaults, which keeps both
    // sides of the comparison on one colour.
    for (const auto getter : {&IPdfExportPictureOptions::GetBwPictureResolutionOptions,
                              &IPdfExportPictureOptions::GetGrayPictureResolutionOptions,
                              &IPdfExportPictureOptions::GetColorPictureResolutionOptions}) {
        (pictures.*getter)()->ResetToDefaults();
        EXPECT_EQ((pictures.*getter)()->GetResolutionValue(),
                  (defaults.GetPictureOptions()->*getter)()->GetResolutionValue());
    }
}

class PdfSecuritySettings : public PdfExportOptions {
protected:
    IPdfSecuritySettings& settings = *options->GetSecuritySettings();
};

TEST_F(PdfSecuritySettings, TellAnEmptyPasswordFromNone) {
    settings.SetUserPassword(u"");
    EXPECT_TRUE(settings.HasUserPassword());
    settings.SetOwnerPassword(u"secret");
    settings.ClearOwnerPassword();
    EXPECT_FALSE(settings.HasOwnerPassword());
    EXPECT_EQ(settings.GetOwnerPassword(), u"");

    defaults.GetSecuritySettings()->SetOwnerPassword(u"Secret");
    // Both passwords are replaced: the owner's comes from the defaults, and the user's, which the
    // defaults lack, goes away. IsDefault is then true because it compares with the changed
    // defaults.
    settings.ResetToDefaults();
    EXPECT_EQ(settings.GetOwnerPassword(), u"Secret");
    EXPECT_FALSE(settings.HasUserPassword());
    EXPECT_TRUE(dynamic_cast<ISerializable&>(settings).IsDefault());
}

TEST_F(PdfSecuritySettings, KeepPasswordsOutOfErrorTexts) {
    CNamedValue tree;
    settings.SetOwnerPassword(u"secret");
    CArchiveNode writer = CArchiveNode::Storing(tree);
    dynamic_cast<ISerializable&>(settings).Serialize(writer);
    for (CNamedValue& item : tree.items) {
        // A copy is needed, as the item is about to hold itself twice. It also restores the item
        // at the end of the round, so that one item at a time is broken.
        const CNamedValue whole = item;
        // A collection where a plain value is expected makes loading fail while the password is
        // still inside the value complained about.
        item.items = {whole, whole};
        item.kind = EValueKind::Collection;
        try {
            CArchiveNode reader = CArchiveNode::Loading(tree);
            dynamic_cast<ISerializable&>(settings).Serialize(reader);
            ADD_FAILURE() << VObj::ToUtf8(item.name) << " was accepted";
        } catch (const VObj::CCheckException& exception) {
            EXPECT_THAT(exception.what(), testing::Not(testing::HasSubstr("secret")));
        }
        item = whole;
    }
}

class PdfExternalOutline : public PdfExportOptions {
protected:
    // The concrete type is needed for IsEqual, which takes another CPdfExternalOutlineNodes.
    CPdfExternalOutlineNodes& outline = dynamic_cast<CPdfExternalOutlineNodes&>(*options->GetExternalOutline());

    std::string Captions() const {
        std::string captions;
        // Top level only, in order and without separators: nodes a, b and c give "abc".
        for (int32_t i = 0; i < outline.GetCount(); ++i) {
            captions += VObj::ToUtf8(outline.GetAt(i)->GetCaption());
        }
        return captions;
    }
};

TEST_F(PdfExternalOutline, FindsItsPagesAfterEachForm) {
    const auto page = VObj::Make<Tests::CFakePage>();
    // The page looked for stands second, so a search that just returned the first page would fail.
    const VObj::CArray<VObj::CPtr<IDocumentPage>> pages{VObj::Make<Tests::CFakePage>(), page};
    outline.AddNew()->SetCaption(u"b");
    outline.AddNew()->SetCaption(u"c");
    outline.InsertNewAtStart()->SetCaption(u"a");
    // Index 1 is "b", since "a" was put in front of it. The child lets both copies prove that
    // nested nodes and their pages are kept.
    IPdfExternalOutlineNode* const child = outline.GetAt(1)->GetChildren()->AddNew();
    EXPECT_EQ(child->FindPage(pages), nullptr);
    child->SetPage(*page);
    child->SetPositionY(-7);
    child->SetBold(true);

    const auto fromBytes = VObj::Make<CPdfExportOptions>();
    VObj::CopyObject(*options, *fromBytes);
    CNamedValue tree;
    CArchiveNode writer = CArchiveNode::Storing(tree);
    options->Serialize(writer);
    const auto fromTree = VObj::Make<CPdfExportOptions>();
    CArchiveNode reader = CArchiveNode::Loading(tree);
    fromTree->Serialize(reader);
    EXPECT_EQ(Captions(), "abc");
    for (const auto& copy : {fromBytes, fromTree}) {
        EXPECT_TRUE(outline.IsEqual(dynamic_cast<CPdfExternalOutlineNodes&>(*copy->GetExternalOutline())));
        EXPECT_EQ(copy->GetExternalOutline()->GetAt(1)->GetChildren()->GetAt(0)->FindPage(pages), page.Get());
    }
    // Three nodes have the indexes 0 to 2, so 3 is the first one out of range.
    EXPECT_INTERNAL_ERROR(outline.GetAt(3));
}

TEST_F(PdfExternalOutline, IsResetWithTheOptions) {
    defaults.GetExternalOutline()->AddNew()->SetCaption(u"default");
    EXPECT_FALSE(options->IsDefault());
    options->ResetToDefaults();
    EXPECT_TRUE(options->IsDefault());
    // Changing the node here must leave the defaults alone, so ResetToDefaults has to copy nodes
    // and not share them.
    outline.GetAt(0)->SetCaption(u"other");
    EXPECT_EQ(defaults.GetExternalOutline()->GetAt(0)->GetCaption(), u"default");
    EXPECT_FALSE(options->IsDefault());
    // Reset empties the outline even though the defaults still have a node; ResetToDefaults would
    // bring that node back.
    options->Reset();
    EXPECT_EQ(outline.GetCount(), 0);
}

TEST_F(PdfExternalOutline, SurvivesDamage) {
    // The inner node gives the stored form a list within a list to be damaged.
    outline.AddNew()->GetChildren()->AddNew()->SetCaption(u"caption");
    Tests::ExpectSurvivesDamage(outline);
}

TEST_F(PdfExternalOutline, HasSoManyLevels) {
    IPdfExternalOutlineNodes* level = &outline;
    for (int32_t i = 0; i < CPdfExternalOutlineNodes::MaxLevels; ++i) {
        // Each round puts one node into the current list and goes down to its children. After
        // MaxLevels rounds the list reached is one too deep to take a node.
        level = level->AddNew()->GetChildren();
    }
    EXPECT_INTERNAL_ERROR(level->AddNew());

    CNamedValue tree(u"options");
    CArchiveNode writer = CArchiveNode::Storing(tree);
    options->Serialize(writer);
    // The deepest outline allowed must still fit into what both writers can nest, so raising
    // MaxLevels is checked against them here.
    for (const VObj::CUnicodeStringView archive : {u"Kavari.XmlArchive", u"Kavari.JsonArchive"}) {
        EXPECT_NO_THROW(VObj::CreateObject<IArchive>(archive)->Write(tree));
    }

    VObj::CBytes stored = VObj::StoredBytes(outline);
    // Loading at exactly MaxLevels has to work; otherwise the refusal below would say nothing
    // about the limit.
    VObj::LoadStoredBytes(outline, stored, u"outline");
    // One more around the outermost: a list with one node, whose own fields are those of any other here.
    constexpr std::ptrdiff_t levelSize = 2 + 33;
    stored.insert(stored.begin(), stored.begin(), stored.begin() + levelSize);
    EXPECT_RAISES(VObj::LoadStoredBytes(outline, stored, u"outline"), VObj::ERR_BAD_ARCHIVE);
}

}  // namespace
}  // namespace Kavari
