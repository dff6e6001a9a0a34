#include "support/AddedFiles.h"
#include "support/Expect.h"

#include "Document/Pages/PageLocks.h"

#include <DocumentProcessing/Blocks.h>
#include <Kavari/IDebugOptions.h>
#include <Kavari/IPortableDocumentManager.h>
#include <TextLayout/IPageData.h>

namespace Kavari {
namespace {

/// Each step answers with what it makes.
TEST(DebugEntryPoints, RunSingleStepsOnDocuments) {
    const Tests::CTestFolder folder;
    const auto document = Tests::CreateDocument(folder / u"document");
    Tests::WriteImageFile(folder / u"a.png", Image::EFileFormat::Png);
    const CDocumentPagesArray pages = document->GetProcessor().AddImageFiles({folder / u"a.png"}, {});
    IDocumentPage& page = *pages.front();
    const auto options = VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass");

    EXPECT_TRUE(options->CreatePdfExportProfilesStorage(u"MinSize"));
    EXPECT_NE(options->GetPageInfoText(page), u"");
    options->StorePageImageDocuments(*document, pages);
    options->SynthesizeDocument(*document, pages, nullptr);
    options->ResetPageSessions(*document);
    options->ReleasePageSession(page);
    options->ResetPdfDocumentsCache(*document);
    for (const auto create :
         {&IDebugOptions::CreateImagePreprocessingObjectsExtractionParams, &IDebugOptions::CreateTableAnalysisParams,
          &IDebugOptions::CreateRecognizerParams, &IDebugOptions::CreateOrientationDetectionParams,
          &IDebugOptions::CreateBarcodeParams, &IDebugOptions::CreateSynthesisParams}) {
        EXPECT_TRUE(((*options).*create)(*document));
    }
    EXPECT_TRUE(options->CreatePageRecognitionParams(page));
    EXPECT_TRUE(options->CreatePageAnalysisParams(*document, 0));
    EXPECT_TRUE(options->CreateFontFactory(*document, pages));
    EXPECT_TRUE(options->CreateDocumentSupplier(*document, pages, false));
    EXPECT_TRUE(options->CreateInjectTextModificator(*document, pages));

    EXPECT_INTERNAL_ERROR(options->CreateTechnologyPageData(page));
    const CBatchPagesLock lock(AsBatchPage(page));
    EXPECT_TRUE(options->CreateTechnologyPageData(page));
    EXPECT_TRUE(options->CreatePageProcessingData(page));
    const auto manager = VObj::CreateObject<IPortableDocumentManager>(u"Kavari.PortableDocumentManager");
    EXPECT_TRUE(VObj::As<TextLayout::IPageData>(options->CreateExportPagePreprocessor(
                                                    manager->CreateExportPageParts(page, TPortableImageMode::Folder)))
                    ->GetLayout());
    VObj::CPtr<VObj::IObject> layout = VObj::CreateObject<DocumentProcessing::ILayout>(u"DocumentProcessing.Layout");
    EXPECT_TRUE(options->RoundTripLayout(layout, page));
    EXPECT_FALSE(layout);
}

}  // namespace
}  // namespace Kavari
