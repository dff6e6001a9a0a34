#include "engine/ExportedPdf.h"
#include "engine/PdfSamples.h"
#include "support/AddedFiles.h"
#include "support/Expect.h"
#include "support/PageTexts.h"

#include "Document/Pages/PageLocks.h"
#include "Document/Pdf/PdfDocumentHolder.h"
#include "Foundation/Messages.h"

#include <Kavari/IDocumentExporter.h>
#include <Kavari/IImageOperationData.h>

#include <VObj/Errors/ExportErrors.h>

namespace Kavari {
namespace {

using testing::HasSubstr;
using testing::Not;

class CInjectHost final : public IProcessingCallback {
public:
    void ProcessMessages() override {}
    bool IsCancelled() override { return callsLeft >= 0 && callsLeft-- == 0; }
    void SetProgress(int32_t) override {}
    void ReportMessage(const CProcessingMessage& message) override { messages += VObj::ToUtf8(message.text) + "\n"; }
    void BeginStage() override {}
    void EndStage() override {}

    /// -1: never stops.
    int callsLeft = -1;
    std::string messages;
};

class TextLayer : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    const VObj::CPtr<CInjectHost> host = VObj::Make<CInjectHost>();
    const VObj::CUnicodeString target = folder / u"target.pdf";
    CInjectTextLayerSettings settings;

    /// Its pages have the text "new".
    CDocumentPagesArray AddFile(VObj::CUnicodeStringView name, const std::string& content,
                                const char16_t* password = u"") {
        const VObj::CUnicodeString path = folder / name;
        Tests::WriteText(path, content);
        const auto adding = VObj::Make<Tests::CAddingHost>();
        adding->password = password;
        const CDocumentPagesArray pages = document->GetProcessor().AddImageFiles({path}, adding->GetParams());
        for (const auto& page : pages) {
            const CDocumentPageLock lock(page);
            Tests::AddTextBlock(*page, 1, u"new");
            AsBatchPage(*page).SetRecognized({});
        }
        return pages;
    }
    TExportResult Inject(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) {
        return document->GetExporter().InjectTextLayer(pages, path, settings, host.Get());
    }
    static bool HasText(VObj::CUnicodeStringView path, const char16_t* password = u"") {
        const auto holder = VObj::Make<CPdfDocumentHolder>();
        VObj::Verify(holder->OpenWithPassword(path, password, nullptr));
        return holder->GetDocument()->GetAuxData()->MakePageAuxData(0, 300, nullptr)->GetTextLayer() != nullptr;
    }
};

const std::string DrawnPage = Tests::MakePdf({{"9 9 99 9 re f"}});

TEST_F(TextLayer, GoesIntoTheFileThatThePagesComeFrom) {
    const auto pages = AddFile(u"scan.pdf", DrawnPage);
    EXPECT_EQ(Inject({}, target), TExportResult::Exported);
    EXPECT_FALSE(VObj::FileSystem::AccessFile(target));

    EXPECT_EQ(Inject(pages, target), TExportResult::Exported) << host->messages;
    EXPECT_TRUE(HasText(target));
    EXPECT_FALSE(HasText(folder / u"scan.pdf"));
    EXPECT_EQ(Inject(pages, folder / u"scan.pdf"), TExportResult::Exported) << host->messages;
    EXPECT_TRUE(HasText(folder / u"scan.pdf"));
    EXPECT_EQ(host->messages, "");

    const auto locked = AddFile(u"locked.pdf", Tests::MakeProtectedPdf(), u"Größe");
    EXPECT_EQ(Inject(locked, target), TExportResult::Exported) << host->messages;
    EXPECT_TRUE(HasText(target, u"Größe"));
    EXPECT_THROW(HasText(target), VObj::CInternalError);

    const auto signedPages = AddFile(
        u"signed.pdf", Tests::MakePdf({{""}}, "/AcroForm << /Fields [3 0 R] >>",
                                      {"<< /FT /Sig /T (s) /V << /Type /Sig >> /Subtype /Widget /Rect [0 0 9 9] >>"}));
    EXPECT_EQ(Inject(signedPages, target), TExportResult::Exported);
    EXPECT_THAT(host->messages, HasSubstr("signature"));

    const auto cutPages = AddFile(u"cut.pdf", DrawnPage.substr(0, DrawnPage.find("startxref")));
    EXPECT_EQ(Inject(cutPages, target), TExportResult::Exported);
    EXPECT_THAT(host->messages, HasSubstr("/cut.pdf\" is damaged"));
}

TEST_F(TextLayer, WarnsOfFilesThatShowWhatWasPaintedOver) {
    const auto pages = AddFile(u"scan.pdf", DrawnPage);
    {
        const CDocumentPageLock lock(pages[0]);
        CEraseImageOperationData bar;
        bar.rect = {50, 50, 90, 90};
        pages[0]->ModifyImage(TImageOperation::Erase, &bar);
    }
    EXPECT_EQ(Inject(pages, target), TExportResult::Exported);
    EXPECT_THAT(host->messages, HasSubstr("painted over on these pages: 1."));
}

TEST_F(TextLayer, LeavesOutWhatThePageShowsAsText) {
    const auto hasNewText = [&](const char16_t* name, const std::string& content) {
        EXPECT_EQ(Inject(AddFile(name, content), target), TExportResult::Exported) << host->messages;
        return Tests::ReadText(target).find("/Invisible") != std::string::npos;  // the font of such texts
    };
    EXPECT_TRUE(hasNewText(u"beside.pdf", Tests::MakePdf({{"BT /F 9 Tf 0 9 Td (old) Tj ET"}})));
    EXPECT_FALSE(hasNewText(u"there.pdf", Tests::MakePdf({{"BT /F 9 Tf 0 65 Td (old) Tj ET"}})));
}

TEST_F(TextLayer, APageWithoutNewTextKeepsTheOldOne) {
    const std::string other = "BT 3 Tr /F 9 Tf 0 9 Td (other) Tj ET";
    const auto pages =
        AddFile(u"three.pdf", Tests::MakePdf({{other}, {other}, {"BT 3 Tr /F 9 Tf 0 9 Td (old) Tj ET"}}));
    EXPECT_EQ(Inject(pages, target), TExportResult::Exported);
    EXPECT_THAT(Tests::Unpack(target), Not(HasSubstr("(old)")));
    {
        const CDocumentPageLock lock(pages[2]);
        AsBatchPage(*pages[2]).DeleteText();
    }
    for (const CDocumentPagesArray& injected : {pages, {pages[1], pages[2]}}) {
        EXPECT_EQ(Inject(injected, target), TExportResult::Exported);
        EXPECT_THAT(Tests::Unpack(target), HasSubstr("(old)"));
    }
}

TEST_F(TextLayer, WhatCannotBeDoneLeavesEverythingAsItWas) {
    const auto first = AddFile(u"first.pdf", DrawnPage);
    const auto second = AddFile(u"second.pdf", Tests::MakePdf({{"0 0 9 9 re f"}}));
    Tests::WriteImageFile(folder / u"image.png", Image::EFileFormat::Png);
    const auto image = document->GetProcessor().AddImageFiles({folder / u"image.png"}, {});
    EXPECT_RAISES(Inject(image, target), ERR_KV_INJECTTEXTPROC_SOURCE_NOT_PDF);
    EXPECT_RAISES(Inject({first[0], second[0]}, target), ERR_KV_INJECTTEXTPROC_PAGES_FROM_DIFFERENT_SOURCES);

    const auto injectToFile = [&](const CDocumentPagesArray& pages, const VObj::CArray<int32_t>& indexes,
                                  const char16_t* source, VObj::CUnicodeStringView path) {
        return document->GetExporter().InjectTextLayerToFile(pages, indexes, folder / source, path, settings,
                                                             host.Get());
    };
    EXPECT_RAISES(injectToFile({first[0], second[0]}, {0, 0}, u"first.pdf", target),
                  ERR_KV_INJECTTEXTPROC_PAGES_NOT_DISTINCT);
    EXPECT_RAISES(injectToFile(first, {1}, u"first.pdf", target), ERR_KV_INJECTTEXTPROC_NO_SUCH_PAGE);
    EXPECT_RAISES(injectToFile(first, {0}, u"image.png", target), ERR_KV_INJECTTEXTPROC_SOURCE_NOT_OPEN);
    for (const char16_t* const source : {u"first.pdf", u"second.pdf"}) {
        EXPECT_RAISES(injectToFile(first, {0}, source, folder / u"first.pdf"),
                      ERR_KV_INJECTTEXTPROC_SAME_FILE_FOR_SAVE);
    }
    settings.pdfAVersion = TPdfExportPdfAVersion::Ver2b;
    EXPECT_RAISES(Inject(first, target), VObj::ERR_EXPORT_NOT_POSSIBLE);
    settings.pdfAVersion.reset();

    TExportResult result = TExportResult::Stopped;
    for (int calls = 0; result == TExportResult::Stopped; ++calls) {
        EXPECT_FALSE(VObj::FileSystem::AccessFile(target));
        host->callsLeft = calls;
        result = Inject(first, target);
    }
    EXPECT_EQ(result, TExportResult::Exported);
    EXPECT_TRUE(HasText(target));
    EXPECT_EQ(VObj::FileSystem::List(folder.Path()).size(), 5u);
}

}  // namespace
}  // namespace Kavari
