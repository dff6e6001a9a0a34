#include "engine/PdfSamples.h"
#include "support/AddedFiles.h"
#include "support/Expect.h"
#include "support/PicturePages.h"
#include "support/Warnings.h"

#include <Kavari/IDocumentMetadata.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IDocumentPageImageInfo.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/IImagePreprocessOptions.h>
#include <Kavari/IPdfAttachments.h>

namespace {

using namespace Kavari;
using Tests::CAddingHost;
using Tests::SourcesOf;

class AddPdf : public testing::Test {
protected:
    AddPdf() {
        Tests::WriteText(path, Tests::MakePdfWithFiles());
        auto options = document->GetOptions().GetPreprocessOptions()->GetAttributes();
        options.Add(TImagePreprocessOptions::ExtractPdfFontNames);
        options.Add(TImagePreprocessOptions::ExtractPdfAttachments);
        document->GetOptions().GetPreprocessOptions()->SetAttributes(options);
    }

    const Tests::CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"a.pdf";
    VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    const VObj::CPtr<CAddingHost> host = VObj::Make<CAddingHost>();

    CDocumentPagesArray Add(VObj::CUnicodeStringView file) {
        return document->GetProcessor().AddImageFiles({VObj::CUnicodeString(file)}, host->GetParams());
    }
    std::string GetAttachments() {
        std::string names;
        const IPdfAttachments& attachments = document->GetPdfAttachments(nullptr);
        for (int32_t i = 0; i < attachments.GetCount(); ++i) {
            names += VObj::ToUtf8(attachments.GetAt(i)->GetName()) + " ";
        }
        return names;
    }
};

TEST_F(AddPdf, ItsPagesKnowWhatTheFileSays) {
    const auto pages = Add(path);
    EXPECT_EQ(SourcesOf(*document), "1:a.pdf[0] 2:a.pdf[1]");
    EXPECT_EQ(document->GetOptions().GetDocumentMetadata()->GetTitle(), u"A title");
    EXPECT_EQ(document->GetPdfFontNames(), (VObj::CArray<VObj::CUnicodeString>{u"Helvetica"}));
    EXPECT_EQ(pages.at(1)->GetAuxDataPageIndex(), 1);
    Add(path);
    EXPECT_EQ(VObj::FileSystem::List(folder / u"document", u"*.source").size(), 1);

    const auto page = VObj::As<CBatchPage>(pages.at(0));
    EXPECT_EQ(page->GetTextLayerType(), 4);
    Tests::LockPages({page});
    const CPreprocessImageOperationData wanted;
    page->ModifyImage(TImageOperation::Preprocess, &wanted);
    EXPECT_EQ(page->GetTextLayerType(), 1);
    Tests::UnlockPages({page});
}

TEST_F(AddPdf, ItsTitleLeavesAloneWhatAnotherSessionHasSaidOfTheDocument) {
    const auto other = Tests::OpenDocument(folder / u"document");
    other->GetOptions().GetDocumentMetadata()->SetTitle(u"Mine");
    other->Close();
    Add(path);
    document->Close();
    document->Open(folder / u"document");
    EXPECT_EQ(document->GetOptions().GetDocumentMetadata()->GetTitle(), u"Mine");
}

TEST_F(AddPdf, AttachmentsAreFoundAgainAndGoWithTheirPages) {
    const auto pages = Add(path);
    EXPECT_EQ(GetAttachments(), "b.txt a ");
    Tests::WriteText(folder / u"mine.txt", "mine");
    IPdfAttachments& attachments = document->GetPdfAttachments(nullptr);
    attachments.AddUserAttachment(folder / u"mine.txt", {}, u"My file");
    EXPECT_THROW(attachments.AddUserAttachment(folder / u"missing", {}, {}), VObj::CFileException);
    EXPECT_EQ(attachments.GetPageAttachments(*pages.at(0)).size(), 1);
    EXPECT_EQ(attachments.GetPageAttachments(*pages.at(1)).size(), 0);
    EXPECT_EQ(attachments.GetSourceAttachments(*pages.at(1)).size(), 1);
    const VObj::CPtr<const IPdfAttachment> embedded(attachments.GetAt(0));
    EXPECT_EQ(embedded->GetFileFormat(), TAttachmentFormat::Pdf);

    document->Close();
    document->Open(folder / u"document");
    EXPECT_EQ(GetAttachments(), "b.txt a mine.txt ");
    embedded->SaveToFile(folder / u"saved");
    EXPECT_EQ(Tests::ReadText(folder / u"saved"), "%PDF-1.7");

    document->GetPages().DeletePages({document->GetPages().FindPage(1)});
    EXPECT_EQ(GetAttachments(), "b.txt mine.txt ");
    document->GetPages().DeletePages({document->GetPages().FindPage(2)});
    EXPECT_EQ(GetAttachments(), "mine.txt ");
    EXPECT_TRUE(document->GetPdfFontNames().empty());
}

TEST_F(AddPdf, AttachmentsAreListedInTheOrderOfTheirPages) {
    std::string expected;
    for (const char16_t name : std::u16string(u"fedcab")) {
        std::string pdf = Tests::MakePdfWithFiles();
        for (std::size_t at = pdf.find("b.txt"); at != pdf.npos; at = pdf.find("b.txt", at + 1)) {
            pdf.at(at) = static_cast<char>(name);
        }
        Tests::WriteText(folder / VObj::CUnicodeString{name}, pdf);
        Add(folder / VObj::CUnicodeString{name});
        expected += std::string(1, static_cast<char>(name)) + ".txt a ";
    }
    EXPECT_EQ(GetAttachments(), expected);
}

TEST_F(AddPdf, AttachmentsAreReadFromWhereverTheFileIsByNow) {
    CDocumentSettings settings = document->GetSettings();
    settings.sourceImageMode = TSourceImageMode::ReferToAll;
    document->SetSettings(settings);
    Add(path);
    EXPECT_EQ(GetAttachments(), "b.txt a ");
    document->CopyReferencedSourceImages();
    VObj::FileSystem::Remove(path);
    document->GetPdfAttachments(nullptr).GetAt(0)->SaveToFile(folder / u"saved");
    EXPECT_EQ(Tests::ReadText(folder / u"saved"), "%PDF-1.7");
}

TEST_F(AddPdf, MessagesOfAttachmentsNameTheFileThatTheUserKnows) {
    const std::string file = Tests::MakePdfWithFiles();
    Tests::WriteText(path, file.substr(0, file.find("startxref")));
    Add(path);
    document->GetPdfAttachments(host.Get());
    EXPECT_THAT(host->messages, testing::HasSubstr("/a.pdf\" is damaged"));
}

TEST_F(AddPdf, AttachmentsCanBeRemovedByAnySession) {
    for (const char* const name : {"one", "two", "three"}) {
        Tests::WriteText(folder / VObj::FromUtf8(name), name);
        document->GetPdfAttachments(nullptr).AddUserAttachment(folder / VObj::FromUtf8(name), {}, {});
    }
    const auto other = Tests::OpenDocument(folder / u"document");
    IPdfAttachments& attachments = other->GetPdfAttachments(nullptr);
    ASSERT_EQ(attachments.GetCount(), 3);
    document->GetPdfAttachments(nullptr).RemoveAt(0);
    attachments.RemoveAt(2);
    document->Synchronize();
    EXPECT_EQ(GetAttachments(), "two ");

    const auto pages = Add(path);
    other->Synchronize();
    EXPECT_EQ(other->GetPdfAttachments(nullptr).GetCount(), 3);
    document->GetPages().DeletePages({pages.at(0)});
    other->Synchronize();
    EXPECT_EQ(other->GetPdfAttachments(nullptr).GetCount(), 2);
}

/// The user may want to replace it while the document is open.
TEST_F(AddPdf, NoCallKeepsTheFileOpen) {
    CDocumentSettings settings = document->GetSettings();
    settings.sourceImageMode = TSourceImageMode::ReferToAll;
    document->SetSettings(settings);
    const auto page = VObj::As<CBatchPage>(Add(path).at(0));
    EXPECT_NO_THROW(VObj::CFile(path, VObj::EOpen::Update));
    document->GetProcessor().CheckPdfDigitalSignature(*page, nullptr, nullptr);
    EXPECT_NO_THROW(VObj::CFile(path, VObj::EOpen::Update));
    Tests::LockPages({page});
    const CPreprocessImageOperationData wanted;
    page->ModifyImage(TImageOperation::Preprocess, &wanted);
    EXPECT_NO_THROW(VObj::CFile(path, VObj::EOpen::Update));
    Tests::UnlockPages({page});
}

TEST_F(AddPdf, AnnotationsCanBeLeftOut) {
    Tests::WriteText(path,
                     Tests::MakePdf({{"",
                                      "/MediaBox [0 0 144 72] /Annots [<< /Subtype /Square /F 4 /Rect [9 9 72 72] "
                                      "/C [1 0 0] /IC [1 0 0] >>]"}}));
    auto options = document->GetOptions().GetPreprocessOptions()->GetAttributes();
    for (const bool areLeftOut : {false, true}) {
        if (areLeftOut) {
            options.Add(TImagePreprocessOptions::RasterizePdfWithoutAnnotations);
        }
        document->GetOptions().GetPreprocessOptions()->SetAttributes(options);
        const auto page = VObj::As<CBatchPage>(Add(path).at(0));
        Tests::LockPages({page});
        const auto image = page->GetImageDocument()->GetImageDocument()->GetImage();
        EXPECT_EQ(image->GetColorType() == Image::EColorType::Color, !areLeftOut);
        Tests::UnlockPages({page});
    }
}

TEST_F(AddPdf, APictureThatWasTurnedIsSetUprightByWhatItShows) {
    Tests::WriteText(path, Tests::MakePdf({{"BT /F 12 Tf 18 TL 60 220 Td "
                                            "(The old clock on the wall had stopped long ago.) Tj T* "
                                            "(Nobody in the village knew how to mend it, and) Tj T* "
                                            "(so the children learned to read the time from) Tj T* "
                                            "(the shadow of the church tower in the square.) Tj ET",
                                            "/MediaBox [0 0 480 300]"}}));
    const auto page = VObj::As<CBatchPage>(Add(path).at(0));
    Tests::LockPages({page});
    page->ModifyImage(TImageOperation::RotateUpsideDown, nullptr);
    const CPreprocessImageOperationData wanted;
    page->ModifyImage(TImageOperation::Preprocess, &wanted);
    EXPECT_EQ(page->GetImageInfo()->GetRotationAngle(), 0);
    Tests::UnlockPages({page});
}

TEST_F(AddPdf, AFileThatIsReplacedSaysNothingOfThePageThatWasShown) {
    CDocumentSettings settings = document->GetSettings();
    settings.sourceImageMode = TSourceImageMode::ReferToAll;
    document->SetSettings(settings);
    for (const bool isReplaced : {true, false}) {
        const VObj::CUnicodeString file = folder / (isReplaced ? u"replaced.pdf" : u"same.pdf");
        Tests::WriteText(file, Tests::MakePdfWithFiles());
        const auto page = VObj::As<CBatchPage>(Add(file).at(0));
        Tests::LockPages({page});
        const VObj::CSize size = Tests::GetPictureSize(*page);
        Tests::UnlockPages({page});
        if (isReplaced) {
            Tests::WriteText(file, Tests::MakePdf({{"BT /F 12 Tf (other) Tj ET", "/MediaBox [0 0 72 72]"}}));
        }
        Tests::LockPages({page});
        const CPreprocessImageOperationData wanted;
        page->ModifyImage(TImageOperation::Preprocess, &wanted);
        EXPECT_EQ(Tests::GetPictureSize(*page), size);
        EXPECT_EQ(page->GetAuxDataPageIndex(), isReplaced ? -1 : 0);
        Tests::UnlockPages({page});
    }
}

TEST_F(AddPdf, ProtectedFilesAskForTheirPassword) {
    const VObj::CUnicodeString secret = folder / u"secret.pdf";
    Tests::WriteText(secret, Tests::MakeProtectedPdf());
    EXPECT_TRUE(Add(secret).empty());
    EXPECT_EQ(host->errors.size(), 1);
    host->password = u"Gr\u00F6\u00DFe";
    const auto page = VObj::As<CBatchPage>(Add(secret).at(0));
    Tests::LockPages({page});
    EXPECT_EQ(Tests::GetPictureSize(*page), (VObj::CSize{600, 300}));
    Tests::UnlockPages({page});
}

TEST_F(AddPdf, DrawingsBecomePages) {
    const VObj::CUnicodeString drawing = folder / u"drawing.SVG";
    constexpr const char* content =
        "<svg xmlns='http://www.w3.org/2000/svg' width='96' height='48'><rect width='48' height='48'/></svg>";
    Tests::WriteText(drawing, content);
    const auto page = VObj::As<CBatchPage>(Add(drawing).at(0));
    EXPECT_EQ(page->GetCreateEvent()->GetCreationKind(), TPageCreationKind::ConvertedSvg);
    EXPECT_EQ(host->imageFormat, Image::EFileFormat::Svg);
    VObj::FileSystem::Remove(drawing);
    Tests::LockPages({page});
    EXPECT_EQ(Tests::GetPictureSize(*page), (VObj::CSize{300, 150}));
    EXPECT_EQ(page->GetAttributes().picture.sourceInfo->fileFormat, TSourceFileFormat::Svg);
    Tests::UnlockPages({page});

    const Tests::CWarnings warnings;
    Tests::WriteText(drawing, content);
    document->GetProcessor().AddImageFilesWithSource({drawing}, u"drawing", VObj::CGuid::Create(), host->GetParams());
    EXPECT_TRUE(warnings.texts.empty());

    Tests::WriteText(drawing, "<svg");
    EXPECT_TRUE(Add(drawing).empty());
    EXPECT_THAT(host->errors.at(0), testing::StartsWith("drawing.SVG: "));
    EXPECT_TRUE(VObj::FileSystem::List(VObj::FileSystem::GetVirtualRootDir(), u"*.pdf").empty());
}

}  // namespace
