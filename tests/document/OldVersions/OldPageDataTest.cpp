#include "Document/Records/ImageModifications.h"
#include "engine/PdfSamples.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"
#include "support/Warnings.h"

#include <AuxInfo/IDocumentAuxData.h>
#include <Kavari/IDocumentPageImageInfo.h>
#include <Kavari/IDocumentPageWarnings.h>

/// Pages as readers of older programs' documents fill them.
namespace {

using namespace Kavari;
using Kind = TImageModificationKind;
using testing::SizeIs;

class OldPageData : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    const VObj::CPtr<CBatchPage> page = Tests::AddPage(*document);

    void SetUp() override { Tests::LockPages({page}); }
    void TearDown() override { Tests::UnlockPages({page}); }
};

TEST_F(OldPageData, BecomesThePagesRecord) {
    COldPageAttributes old;
    old.errors.emplace_back().text = u"not readable";
    old.warnings = {{3, u"too dark"}, {8, u""}, {7, u""}};
    old.sourceFilePath = u"/old/scan.tif";
    old.hasTextLayer = true;
    old.creation = {u"somebody", u"elsewhere", u"session", {5}};
    old.label = u"cover";
    old.imageSize = {20, 30};
    old.resolution = 200;
    old.recognition.time = {7};
    old.charCount = 12;
    static_cast<ZAZariruz::IDocumentPageDataSetter&>(*page).SetPageAttributes(old);
    EXPECT_THAT(page->GetErrors(), SizeIs(1));
    EXPECT_EQ(page->GetWarnings()->GetCount(), 2);
    EXPECT_TRUE(page->GetAttributes().warnings.back()->IsResolutionCorrected());
    EXPECT_EQ(page->GetCreateEvent()->GetSourceFilePath(), u"/old/scan.tif");
    EXPECT_EQ(page->GetCreateEvent()->GetSessionId(), u"session");
    EXPECT_EQ(page->GetTextLayerType(), 1);
    EXPECT_EQ(page->GetLabel(), u"cover");
    EXPECT_EQ(page->GetRecognizeEvent()->GetTime(), VObj::CTime{7});
    EXPECT_EQ(page->GetImageInfo()->GetImageSize(), VObj::CSize({20, 30}));
    EXPECT_EQ(page->GetImageInfo()->GetSourceImageInfo(), nullptr);
    EXPECT_EQ(page->GetCharCount(), 12);

    auto& setter = static_cast<DAVovuvo::IDocumentPageDataSetter&>(*page);
    setter.SetSourceFile(u"/new/scan.tif", 4);
    setter.SetRecognized(TFontDetectionMode::None);
    setter.SetAuxData(u"/no.pdf", {}, 0, {});
    EXPECT_EQ(page->GetCreateEvent()->GetSourceFileIndex(), 4);
    EXPECT_EQ(page->GetTextLayerType(), 1);
    EXPECT_NE(page->GetRecognizeEvent()->GetTime(), VObj::CTime{7});
}

TEST_F(OldPageData, BringsTheHistoryOfItsPicture) {
    COldPageAttributes old;
    COldImageModifications& history = old.imageModifications;
    history.orientations = {{1, true}, {2, false}, {9, false}};
    history.splits = {{{1, 2, 3, 4}, 1}};
    history.deskews = {{{1, 2}, 1}};
    for (int32_t kind = -1; kind < 44; ++kind) {
        history.entries.push_back({kind, 0, true});
    }
    history.entries.push_back({0, 1, true});
    history.entries.push_back({0, 2, true});
    history.entries.push_back({13, -1, true});
    const Tests::CWarnings warnings;
    page->SetPageAttributes(old);
    // Kinds that there never were, or without their parameters, are left out.
    EXPECT_THAT(warnings.texts, SizeIs(11));
    const auto info = page->GetImageInfo();
    EXPECT_EQ(info->GetSplitRect(), VObj::CRect({1, 2, 3, 4}));
    EXPECT_TRUE(info->IsSplit() && info->IsAutoSplit() && info->IsDeskewed() && info->IsInverted());
    EXPECT_TRUE(info->IsFlippedHorizontally() && info->IsFlippedVertically() && info->IsPreprocessed());
    EXPECT_EQ(info->GetDeskewAngle(), VObj::rational(1, 2));
    EXPECT_EQ(info->GetOrientation(), 0);  // there and back
    const auto& entries = page->GetAttributes().picture.history.GetEntries();
    EXPECT_EQ(entries.back().kind, Kind::Rotate);
}

TEST_F(OldPageData, BringsLayoutAndTexts) {
    const auto source = Tests::AddPage(*document);
    Tests::LockPages({source});
    Tests::AddTextBlock(*source, 1, u"old text");
    const auto properties = source->GetShellData();
    static_cast<DAVovuvo::IDocumentPageDataSetter&>(*page).SetPageData({.layout = source->GetLayout().Get(),
                                                                        .texts = source->GetTextStorage().Get(),
                                                                        .layoutProperties = properties.Get()});
    EXPECT_EQ(Tests::TextsOf(*page), "old text");
    EXPECT_EQ(page->GetTextStorage()->GetPage(), page->GetAttributes().storedId);
    EXPECT_EQ(PageDataTypesOf(page->GetAttributes().flags),
              CPageDataTypes({TDocumentPageDataType::Layout, TDocumentPageDataType::TextStorage,
                              TDocumentPageDataType::LayoutProperties}));
    Tests::UnlockPages({source});
}

TEST_F(OldPageData, BringsWhatItsPdfFileSays) {
    const auto scan = Tests::AddPicturePage(*document, nullptr, Tests::MakePicture());
    Tests::LockPages({scan});
    const VObj::CUnicodeString path = folder / u"old.pdf";
    Tests::WriteText(path, Tests::MakePdf({{""}, {""}}));
    auto& setter = static_cast<DAVovuvo::IDocumentPageDataSetter&>(*scan);
    setter.SetAuxData(path, {}, 1, Tests::IdOf(1));
    EXPECT_FALSE(scan->HasAuxData());
    scan->Edit([](CBatchPageAttributes& record) {
        record.picture.sourceInfo =
            CBatchPageSourceImageInfo{.size = {}, .resolution = {300, 300}, .fileFormat = TSourceFileFormat::Pdf};
    });
    {
        const Tests::CWarnings warnings;
        setter.SetAuxData(folder / u"gone.pdf", {}, 1, Tests::IdOf(1));
        EXPECT_THAT(warnings.texts, SizeIs(1));
        EXPECT_FALSE(scan->HasAuxData());
    }
    setter.SetAuxData(path, {}, 1, Tests::IdOf(1));
    EXPECT_EQ(scan->GetAuxDataPageIndex(), 1);
    VObj::FileSystem::Remove(path);
    const auto part = scan->GetSourceAuxData();
    ASSERT_TRUE(part);
    EXPECT_EQ(part->GetPageIndex(), 1);
    scan->SetSourceAuxData(*part);
    EXPECT_TRUE(scan->GetSourceAuxData());
    Tests::UnlockPages({scan});
}

TEST_F(OldPageData, IsToldToDevelopers) {
    page->Edit([](CBatchPageAttributes& record) {
        record.createEvent.event = {};
        record.picture.content = CImageContent{.type = TImageContentType::Receipt, .form = TImageContentForm::Photo};
        record.sourceImage = {.id = Tests::IdOf(1), .pageIndex = 2, .password = u"secret"};
    });
    const std::string text = VObj::ToUtf8(page->GetInfoText());
    EXPECT_EQ(text.find("secret"), std::string::npos);
    EXPECT_TRUE(text.starts_with("PDF : " + VObj::ToUtf8(Tests::IdOf(1).UnicodeStr()) +
                                 ", page : 2\r\nDocumentSynthesis Required\n\n"
                                 "ImageContent:\n  Form: Photo\n  Type: Receipt\n\n"))
        << text;
    EXPECT_TRUE(page->NeedsDeskewNotice());
}

}  // namespace
