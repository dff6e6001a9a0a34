#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "engine/PdfSamples.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <TextLayout/IDocumentGlobalData.h>
#include <VObj/Modules/ClassRegistry.h>

/// Documents as readers of older programs' ones fill them.
namespace {

using namespace Kavari;

class OldDocumentData : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    const CBatchPagesArray pages{Tests::AddPage(*document), Tests::AddPage(*document), Tests::AddPage(*document)};

    CBatchPageSourceImageRef SourceOf(std::size_t page) const { return pages[page]->GetAttributes().sourceImage; }
};

TEST_F(OldDocumentData, BringsStylesAndFonts) {
    const auto old = VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData");
    old->SetLegacyValue(7);
    old->SetRunningTitles({{u"chapter"}});
    CBatchDocumentData& data = document->EntireDocumentData().SynthesisData();
    static_cast<ZAZariruz::IDocumentDataSetter&>(*document).SetDocumentGlobalData(*old, false);
    EXPECT_EQ(data.GetGlobalData()->GetLegacyValue(), 7);
    EXPECT_EQ(data.GetGlobalData()->GetRunningTitles().size(), 1u);
    EXPECT_FALSE(data.AreGlobalDataPagesCurrent());

    auto& setter = static_cast<DAVovuvo::IDocumentDataSetter&>(*document);
    setter.SetDocumentGlobalData(*old, true, 8);
    setter.SetPdfFontNames({{pages[0]->GetId(), {u"Arial"}}, {{99}, {u"Courier"}}});
    const auto other = Tests::OpenDocument(folder / u"document");
    EXPECT_EQ(other->EntireDocumentData().SynthesisData().GetGlobalData()->GetLegacyValue(), 8);
    EXPECT_TRUE(other->EntireDocumentData().SynthesisData().AreGlobalDataPagesCurrent());
    EXPECT_EQ(other->GetPdfFontNames(), VObj::CArray<VObj::CUnicodeString>{u"Arial"});
}

TEST_F(OldDocumentData, BringsTheFilesOfPages) {
    const VObj::CUnicodeString pdf = folder / u"old.pdf";
    const VObj::CUnicodeString scan = folder / u"scan.tif";
    Tests::WriteText(pdf, Tests::MakePdf({{""}, {""}}));
    Tests::WriteText(scan, "picture");
    auto& setter = static_cast<ZAZariruz::IDocumentDataSetter&>(*document);
    setter.SetSourceImages({{1, false, pdf, u"secret", 0}, {2, false, pdf, u"secret", 1}, {3, true, scan, {}, 0}});
    const CBatchSourceImagesCollection& images = document->GetSourceImages();
    EXPECT_EQ(SourceOf(0).id, SourceOf(1).id);
    EXPECT_EQ(SourceOf(1).pageIndex, 1);
    EXPECT_EQ(SourceOf(1).password, u"secret");
    EXPECT_TRUE(images.IsPdfSource(SourceOf(0).id));
    EXPECT_FALSE(images.IsReference(SourceOf(0).id));
    EXPECT_TRUE(images.IsReference(SourceOf(2).id));
    EXPECT_INTERNAL_ERROR(setter.SetSourceImages({{9, true, scan, {}, 0}}));

    document->Close();
    VObj::FileSystem::Remove(pdf);
    const auto opened = Tests::OpenDocument(folder / u"document");
    const auto& reference = AsBatchPage(*opened->GetPages().FindPage(2)).GetAttributes().sourceImage;
    EXPECT_TRUE(VObj::FileSystem::AccessFile(opened->GetSourceImages().GetFilePath(reference.id)));
}

}  // namespace
