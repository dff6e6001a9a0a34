#include "Document/Pdf/PdfOutlineExtractor.h"

#include "engine/PdfSamples.h"
#include "support/AddedFiles.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/IDocumentExporter.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IImagePreprocessOptions.h>
#include <Kavari/IIncrementalPdfExporter.h>

namespace Kavari {
namespace {

/// Two pages, each with a bookmark; the second one's lies below the first one's. A file is attached to the whole, and
/// one to the second page.
std::string MakePdfWithBookmarks() {
    return Tests::MakePdf(
        {{"0 0 9 9 re f"},
         {"0 0 9 9 re f", "/MediaBox [0 0 144 72] /Annots [<< /Subtype /FileAttachment /Rect [0 0 9 9] /FS 6 0 R >>]"}},
        "/Outlines 3 0 R /Names << /EmbeddedFiles << /Names [(a.txt) 6 0 R] >> >>",
        {"<< /First 4 0 R /Last 4 0 R >>",
         "<< /Title (One) /Parent 3 0 R /Dest [10 0 R /Fit] /First 5 0 R /Last 5 0 R /C [1 0 0] /F 2 >>",
         "<< /Title (Two) /Parent 4 0 R /Dest [13 0 R /Fit] >>", "<< /Type /Filespec /F (a.txt) /EF << /F 7 0 R >> >>",
         "<< /Length 2 >>\nstream\nhi\nendstream"});
}

class PdfOutline : public testing::Test {
protected:
    PdfOutline() {
        IImagePreprocessOptions& options = *document->GetOptions().GetPreprocessOptions();
        options.SetAttributes(options.GetAttributes().Add(TImagePreprocessOptions::ExtractPdfAttachments));
    }

    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");

    CBatchPagesArray Add(VObj::CUnicodeStringView name, std::string_view content) {
        Tests::WriteText(folder / name, content);
        return MakeBatchPagesArray(
            document->GetProcessor().AddImageFiles({folder / name}, VObj::Make<Tests::CAddingHost>()->GetParams()));
    }
    /// "One>1{Two>0{}}", each with its page.
    static std::string Show(const VObj::CArray<Export::CPdfOutlineNode>& nodes) {
        std::string text;
        for (const auto& node : nodes) {
            text += VObj::ToUtf8(node.caption) + ">" + std::to_string(node.page) + "{" + Show(node.children) + "}";
        }
        return text;
    }
};

TEST_F(PdfOutline, LeadsToTheExportedPages) {
    const auto first = Add(u"a.pdf", MakePdfWithBookmarks());
    const auto second = Add(u"b.pdf", MakePdfWithBookmarks() + "%");
    const auto plain = Add(u"c.pdf", Tests::MakePdf({{"0 0 9 9 re f"}}));
    const CBatchPagesArray exported{plain.at(0), first.at(1), first.at(0), second.at(0), first.at(0)};
    Tests::LockPages(exported);
    CPdfOutlineExtractor extractor(exported, document->GetPdfAttachments(nullptr));
    const auto outline = extractor.GetOutline();
    EXPECT_EQ(Show(outline), "One>4{Two>1{}}One>3{Two>-1{}}");
    EXPECT_EQ(outline.at(0).color, CBlockColor::FromChannels(255, 0, 0));
    EXPECT_TRUE(outline.at(0).isBold);

    ASSERT_EQ(extractor.GetEmbeddedFiles().size(), 2u);
    const auto ofPages = extractor.GetPageEmbeddedFiles();
    ASSERT_EQ(ofPages.size(), 1u);
    const auto data = ofPages.at(1).at(0)->GetData();
    EXPECT_EQ(ofPages.at(1).at(0)->GetName(), u"a.txt");
    EXPECT_EQ(data->GetLength(), 2);
    Tests::UnlockPages(exported);
}

TEST_F(PdfOutline, IsOnceInAFileThatGrows) {
    const auto pages = Add(u"a.pdf", MakePdfWithBookmarks());
    IPdfExportOptions& options = *document->GetOptions().GetExportOptions()->GetPdfOptions();
    options.SetExportMode(TPdfExportMode::ImageOnly);
    options.SetOutlineCreationMode(TPdfExportOutlineCreationMode::WriteSourcePdfFileOutline);
    options.SetAttributes(options.GetAttributes().Add(TPdfExportOptions::WriteSourceAttachments));
    IIncrementalPdfExporter& exporter = document->GetExporter().GetIncrementalPdfExporter();
    exporter.Start(folder / u"grown.pdf");
    exporter.AddPages({pages[0]}, nullptr);
    exporter.AddPages({pages[1], pages[0]}, nullptr);
    exporter.Finish();

    const auto grown = Add(u"grown.pdf", Tests::ReadText(folder / u"grown.pdf"));
    Tests::LockPages(grown);
    CPdfOutlineExtractor extractor(grown, document->GetPdfAttachments(nullptr));
    EXPECT_EQ(Show(extractor.GetOutline()), "One>2{Two>1{}}");
    EXPECT_EQ(extractor.GetEmbeddedFiles().size(), 1u);
    Tests::UnlockPages(grown);
}

}  // namespace
}  // namespace Kavari
