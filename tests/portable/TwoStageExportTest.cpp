#include "Export/TwoStage/ExportPagePreprocessor.h"
#include "Foundation/Serialization/BufferedObject.h"
#include "engine/ExportedPdf.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/IDocumentExporter.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/IImagePreprocessOptions.h>
#include <PdfService/IPdfServices.h>
#include <VObj/Archive/StoredObjects.h>

namespace {

using namespace Kavari;
using namespace Tests;

class CPreparedPages final : public IPreprocessedPageSource {
public:
    CDocumentPagesArray GetPages() override { return pages; }
    VObj::CPtr<VObj::IObject> GetPreprocessedData(IDocumentPage& page) override { return prepared[page.GetId()]; }

    void Prepare(const VObj::CPtr<CBatchPage>& page) {
        const auto manager = VObj::CreateObject<IPortableDocumentManager>(u"Kavari.PortableDocumentManager");
        const auto preprocessor = VObj::CreateObject<IExportPagePreprocessor>(u"Kavari.ExportPagePreprocessor");
        LockPages({page});
        const CExportPageParts parts = manager->CreateExportPageParts(*page, TPortableImageMode::Stream);
        UnlockPages({page});
        if (!prepared.contains(page->GetId())) {
            pages.push_back(page);
        }
        prepared[page->GetId()] = preprocessor->PreprocessPage(parts, nullptr);
    }

    CDocumentPagesArray pages;
    std::map<CPageId, VObj::CPtr<VObj::IObject>> prepared;
};

int32_t CountPages(VObj::CUnicodeStringView path) {
    return GetImageServices()->Open(path, nullptr)->GetPageCount();
}

TEST(TwoStageExport, PagesAreWrittenWithoutTheirData) {
    const CTestFolder folder;
    const auto document = CreateDocument(folder / u"document");
    const auto source = VObj::Make<CPreparedPages>();
    for (int i = 0; i < 2; ++i) {
        const auto page = AddPicturePage(*document, MakeSample(Image::EColorType::Gray, {700, 400}, 300).Get());
        if (i == 0) {  // nobody has looked at the other one yet
            const CBatchPagesLock lock(*page);
            AddTextBlock(*page, 1, u"first");
        }
        source->Prepare(page);
    }
    document->GetOptions().GetExportOptions()->GetPdfOptions()->SetOutlineCreationMode(
        TPdfExportOutlineCreationMode::UseSourceFileNamesAndPageNumbers);
    const VObj::CUnicodeString path = folder / u"two.pdf";
    document->GetExporter().ExportPreprocessedPdf(path, *source, nullptr);
    EXPECT_EQ(CountPages(path), 2);
    EXPECT_NE(ReadText(path).find("/Outlines"), std::string::npos);

    const auto merger = VObj::CreateObject<IExportPdfFileMerger>(u"Kavari.ExportPdfFileMerger");
    const CPortablePart options = VObj::Make<CBufferedObject>(dynamic_cast<VObj::IObject*>(&document->GetOptions()));
    merger->MergeToPdf(folder / u"four.pdf", {path, path}, options, nullptr);
    EXPECT_EQ(CountPages(folder / u"four.pdf"), 4);

    // What can't be written leaves the file that is there.
    const std::string before = ReadText(path);
    source->prepared[source->pages.back()->GetId()] = options;
    EXPECT_RAISES(document->GetExporter().ExportPreprocessedPdf(path, *source, nullptr), VObj::ERR_BAD_ARCHIVE);
    source->pages.push_back(source->pages.front());
    EXPECT_INTERNAL_ERROR(document->GetExporter().ExportPreprocessedPdf(path, *source, nullptr));
    EXPECT_EQ(ReadText(path), before);
}

/// What was corrected or painted over since doesn't come out as it was.
TEST(TwoStageExport, PagesThatWereChangedSinceArePreparedAnew) {
    const CTestFolder folder;
    const auto document = CreateDocument(folder / u"document");
    const auto page = AddPicturePage(*document, MakeSample(Image::EColorType::Gray, {700, 400}, 300).Get());
    const auto manager = VObj::Make<Undo::CUndoManager>();
    const auto source = VObj::Make<CPreparedPages>();
    IPdfExportOptions& pdf = *document->GetOptions().GetExportOptions()->GetPdfOptions();
    const auto write = [&] {
        document->GetExporter().ExportPreprocessedPdf(folder / u"a.pdf", *source, nullptr);
        return CReadBack(folder / u"a.pdf").GetText();
    };
    const auto writeAfter = [&](const auto& change) {
        source->Prepare(page);
        const CBatchPagesLock lock(*page);
        change();
        return write();
    };
    {
        const CBatchPagesLock lock(*page);
        AddTextBlock(*page, 1, u"Smith");
        AddTextBlock(*page, 4, u"paid");
    }
    source->Prepare(page);
    pdf.SetExportMode(TPdfExportMode::ImageOnly);
    EXPECT_EQ(write(), "Smith paid ");  // as it was prepared
    pdf.SetExportMode(TPdfExportMode::ImageOnText);

    const CBatchPagesLock lock(*page);
    page->SetUndoManager(manager.Get());
    EXPECT_EQ(writeAfter([&] { FindText(*page->GetTextStorage(), 4)->Replace(0, 0, 4, u"owes"); }), "Smith owes ");
    EXPECT_EQ(writeAfter([&] { manager->Undo(); }), "Smith paid ");
    EXPECT_EQ(writeAfter([&] {
                  CEraseImageOperationData bar;
                  bar.rect = {0, 0, 700, 60};
                  page->ModifyImage(TImageOperation::Erase, &bar);
              }),
              "paid ");
    page->SetUndoManager(nullptr);
}

/// The page's scan is black in its upper left corner, and was inverted when the page was added.
TEST(TwoStageExport, PicturesAreMadeAnewWithoutWhatIsForbidden) {
    const CTestFolder folder;
    const auto document = CreateDocument(folder / u"document");
    CDocumentSettings settings = document->GetSettings();
    settings.sourceImageMode = TSourceImageMode::KeepPdfData;
    document->SetSettings(settings);
    PreprocessOnly(*document->GetOptions().GetPreprocessOptions(), TImagePreprocessOperations::Invert);
    IPdfExportOptions& pdf = *document->GetOptions().GetExportOptions()->GetPdfOptions();
    pdf.SetExportMode(TPdfExportMode::ImageOnly);
    pdf.SetForbiddenPreprocessings({TImagePreprocessOperations::Invert});
    auto page = AddPicturePage(*document, MakeSample(Image::EColorType::Gray, {700, 400}, 300).Get());
    LockPages({page});
    const CPreprocessImageOperationData whole;
    page->ModifyImage(TImageOperation::Preprocess, &whole);
    UnlockPages({page});

    const auto isBlack = [&] {
        const auto file = VObj::As<Image::IPdfImageFile>(GetImageServices()->Open(folder / u"a.pdf", nullptr));
        return GetPixel(*file->Render(0, 300)->ConvertTo(Image::EColorType::BlackAndWhite), 20, 20) == 1;
    };
    const auto isBlackWhenExported = [&] {
        const CExportTarget target{folder / u"a.pdf", TExportPagesSplitKind::SingleFile, nullptr};
        EXPECT_EQ(
            document->GetExporter().Export({page}, TDocumentExportFormat::Pdf, {}, target, false, nullptr, nullptr),
            TExportResult::Exported);
        return isBlack();
    };
    const auto isBlackWhenPrepared = [&] {
        const auto source = VObj::Make<CPreparedPages>();
        source->Prepare(page);
        document->GetExporter().ExportPreprocessedPdf(folder / u"a.pdf", *source, nullptr);
        return isBlack();
    };
    EXPECT_FALSE(isBlackWhenExported());
    EXPECT_FALSE(isBlackWhenPrepared());
    pdf.SetAttributes(pdf.GetAttributes().Add(TPdfExportOptions::RecreateImageWithoutForbiddenPreprocessings));
    EXPECT_TRUE(isBlackWhenExported());
    EXPECT_TRUE(isBlackWhenPrepared());

    // What somebody has edited, before or since, is as he wants it.
    LockPages({page});
    page->ModifyImage(TImageOperation::BackgroundWhiten, nullptr);
    UnlockPages({page});
    EXPECT_FALSE(isBlackWhenExported());
    EXPECT_FALSE(isBlackWhenPrepared());
    page = AddPicturePage(*document, MakeSample(Image::EColorType::Gray, {700, 400}, 300).Get());
    LockPages({page});
    page->ModifyImage(TImageOperation::FlipVerticalAxis, nullptr);
    page->ModifyImage(TImageOperation::Preprocess, &whole);
    UnlockPages({page});
    EXPECT_FALSE(isBlackWhenExported());
    EXPECT_FALSE(isBlackWhenPrepared());
}

}  // namespace
