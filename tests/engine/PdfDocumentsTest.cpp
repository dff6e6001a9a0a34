#include "engine/PdfSamples.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/PeakMemory.h"

#include <Brisca/IPdfDocumentsCache.h>
#include <PdfService/IPageTypeDetector.h>
#include <PdfService/IPdfServices.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Errors/ImageErrors.h>
#include <VObj/Files/File.h>
#include <VObj/Modules/ClassRegistry.h>

namespace PdfService {
namespace {

VObj::CPtr<IPdfServices> GetServices() {
    return VObj::CreateObject<IPdfServices>(u"PdfService.IPdfServices");
}

/// Gives passwords one after the other, and the last one for ever.
class CPasswords final : public IPdfProcessingCallback {
public:
    explicit CPasswords(VObj::CArray<VObj::CUnicodeString> known) : passwords(std::move(known)) {}

    VObj::COptional<VObj::CUnicodeString> GetPassword() override {
        const std::size_t next = std::min(requests++, passwords.size() - 1);
        return passwords.empty() ? std::nullopt : VObj::COptional<VObj::CUnicodeString>(passwords[next]);
    }
    bool ReportWarning(int32_t severity, VObj::CUnicodeStringView text) override {
        EXPECT_EQ(severity, 2);
        warning = text;
        return false;
    }

    std::size_t requests = 0;
    VObj::CUnicodeString warning;

private:
    const VObj::CArray<VObj::CUnicodeString> passwords;
};

struct COpened {
    explicit COpened(const std::string& bytes, const VObj::CPtr<IPdfProcessingCallback>& callback = nullptr)
        : file(VObj::CBytes(bytes.begin(), bytes.end()), u"file.pdf"),
          document(GetServices()->OpenDocument(file, callback)) {}

    VObj::CMemoryFile file;
    VObj::CPtr<IPdfDocument> document;
};

TEST(PdfDocuments, TellWhatTheFileSaysOfItself) {
    const COpened opened(
        Tests::MakePdf({{"BT /F 12 Tf (text) Tj ET"}, {""}},
                       "/Collection << >> /Names << /EmbeddedFiles << /Names [(b.txt) 4 0 R] >> >> "
                       "/AcroForm << /Fields [6 0 R 7 0 R] >>",
                       {"<< /Title (A title) /Author <FEFF0416> /Pages (3) /ModDate (D:2024) >>",
                        "<< /Type /Filespec /F (b.txt) /UF (b.txt) /Desc (About b) /EF << /F 5 0 R >> >>",
                        "<< /Length 5 >>\nstream\nbytes\nendstream",
                        "<< /FT /Sig /T (signature) /V << /Type /Sig >> /Subtype /Widget /Rect [0 0 9 9] >>",
                        "<< /FT /Tx /T (name) /Subtype /Widget /Rect [0 0 9 9] >>"},
                       "/Info 3 0 R /ID [<AA01> <BB02>]"));
    ASSERT_TRUE(opened.document);
    IPdfDocument& document = *opened.document;
    EXPECT_EQ(document.GetPath(), u"file.pdf");
    EXPECT_EQ(document.GetPageCount(), 2);
    EXPECT_FALSE(document.IsProtected());
    EXPECT_TRUE(document.IsPortfolio());

    const CPdfInformation information = document.GetInformation();
    EXPECT_EQ(information.title, u"A title");
    EXPECT_EQ(information.author, u"\u0416");
    EXPECT_EQ(information.modificationDate, u"D:2024");
    EXPECT_EQ(information.others, (VObj::CMap<VObj::CUnicodeString, VObj::CUnicodeString>{{u"Pages", u"3"}}));
    EXPECT_EQ(document.GetFontNames(), (VObj::CArray<VObj::CUnicodeString>{u"Helvetica"}));
    EXPECT_EQ(document.GetIdentifiers().original, (VObj::CBytes{0xAA, 1}));
    EXPECT_EQ(document.GetIdentifiers().current, (VObj::CBytes{0xBB, 2}));

    const auto files = document.GetEmbeddedFiles();
    ASSERT_EQ(files.size(), 1);
    EXPECT_EQ(files[0]->GetName(), u"b.txt");
    EXPECT_EQ(files[0]->GetDescription(), u"About b");
    EXPECT_EQ(files[0]->GetData()->ReadToEnd<std::string>(), "bytes");

    const auto fields = document.GetFormFields();
    ASSERT_EQ(fields.size(), 2);
    EXPECT_EQ(fields[0].kind, EPdfFieldKind::Signature);
    EXPECT_TRUE(fields[0].isSigned);
    EXPECT_EQ(fields[1].kind, EPdfFieldKind::Text);
    EXPECT_EQ(fields[1].name, u"name");
}

TEST(PdfDocuments, FilesAttachedToAPageAreFound) {
    const COpened opened(Tests::MakePdf(
        {{"", "/MediaBox [0 0 9 9] /Rotate -90 /Annots [3 0 R 6 0 R]"}}, {},
        {"<< /Subtype /FileAttachment /Rect [0 0 9 9] /FS 4 0 R >>", "<< /Type /Filespec /F (a) /EF << /F 5 0 R >> >>",
         "<< /Length 1 >>\nstream\na\nendstream", "<< /Subtype /Link /Rect [0 0 9 9] >>"}));
    const VObj::CPtr<IPdfPage> page = opened.document->GetPage(0);
    EXPECT_EQ(page->GetRotation(), 270);
    const auto files = page->GetAttachedFiles();
    ASSERT_EQ(files.size(), 1);
    EXPECT_EQ(files[0]->GetData()->ReadToEnd<std::string>(), "a");
}

TEST(PdfDocuments, ProtectedFilesOpenWithTheirPasswordOnly) {
    const std::string file = Tests::MakeProtectedPdf();
    const auto right = VObj::Make<CPasswords>(VObj::CArray<VObj::CUnicodeString>{u"wrong", u"Gr\u00F6\u00DFe"});
    const COpened opened(file, right);
    ASSERT_TRUE(opened.document);
    EXPECT_TRUE(opened.document->IsProtected());
    EXPECT_EQ(right->requests, 2);

    const auto wrong = VObj::Make<CPasswords>(VObj::CArray<VObj::CUnicodeString>{u"wrong"});
    EXPECT_FALSE(COpened(file, wrong).document);
    EXPECT_EQ(wrong->requests, 2) << "it is repeated for ever";
    EXPECT_FALSE(COpened(file).document);
}

TEST(PdfDocuments, AWarningNamesTheDamagedFile) {
    const auto callback = VObj::Make<CPasswords>(VObj::CArray<VObj::CUnicodeString>());
    std::string file = Tests::MakePdf({{""}});
    file.replace(file.find("startxref"), 12, "startxref\n99");
    EXPECT_TRUE(COpened(file, callback).document);
    EXPECT_NE(callback->warning.find(u"file.pdf"), VObj::CUnicodeString::npos);
}

TEST(PdfDocuments, PageTypesAreToldFromTheOperators) {
    const std::string whole = "q 144 0 0 72 0 0 cm /I Do Q ";
    const std::string glyphNumbers =
        "/Subtype /Type0 /DescendantFonts [<< /CIDSystemInfo << /Ordering (Identity) >> >>]";
    struct CCase {
        Tests::CSamplePage page;
        EPdfPageType type;
        int32_t rotation;
    };
    const CCase cases[] = {
        {{""}, EPdfPageType::Unknown, -1},
        {{"0 0 9 9 re f"}, EPdfPageType::Drawing, -1},
        {{"q 20 0 0 20 0 0 cm /I Do Q"}, EPdfPageType::Drawing, -1},
        {{whole}, EPdfPageType::Scan, -1},
        {{"BT /F 9 Tf (text) Tj ET " + whole}, EPdfPageType::ScanWithText, 0},
        {{whole + "BT 3 Tr /F 9 Tf (text) Tj ET"}, EPdfPageType::ScanWithText, 0},
        {{whole + "BT /F 9 Tf (text) Tj ET"}, EPdfPageType::Text, 0},
        {{"BT /F 9 Tf (text) Tj ET", "/MediaBox [0 0 144 72]", glyphNumbers}, EPdfPageType::UnreadableText, 0},
        // Text that runs up, on a page that is turned clockwise, runs to the right.
        {{"BT /F 9 Tf 0 1 -1 0 9 9 Tm (text) Tj ET"}, EPdfPageType::Text, 270},
        {{"BT /F 9 Tf 0 1 -1 0 9 9 Tm (text) Tj ET", "/MediaBox [0 0 144 72] /Rotate 90"}, EPdfPageType::Text, 0},
    };
    const auto detector = VObj::CreateObject<IPageTypeDetector>(u"PdfService.IPageTypeDetector");
    for (const CCase& test : cases) {
        SCOPED_TRACE(test.page.content);
        const COpened opened(Tests::MakePdf({test.page}));
        const VObj::CPtr<IPdfPage> page = opened.document->GetPage(0);
        EXPECT_EQ(detector->Classify(*page), test.type);
        EXPECT_EQ(detector->GetRotation(*page), test.rotation);
    }
}

TEST(PdfDocuments, ASmallFileCannotTakeAllMemory) {
    const COpened modest(Tests::MakePackedPdf(1000));
    EXPECT_EQ(modest.document->GetPage(0)->GetRotation(), 0);

    const int64_t before = Tests::GetPeakMemory();
    VObj::Swallow<VObj::CCheckException>([] {
        const COpened opened(Tests::MakePackedPdf(100'000'000));
        if (opened.document) {
            opened.document->GetPage(0)->GetRotation();
        }
    });
    EXPECT_LT(Tests::GetPeakMemory() - before, 100 << 20);
}

/// Each would keep the PDF library busy for ever, or fill all memory.
TEST(PdfDocuments, BranchesThatMeetAgainAreReadOnce) {
    constexpr int depth = 40;  // and so 2^40 ways
    const auto reference = [](int number) { return ' ' + std::to_string(number) + " 0 R "; };
    Tests::CPdfWriter file;
    file.Add("<< /Pages 2 0 R /Outlines 4 0 R /Names << /EmbeddedFiles 7 0 R /Dests 7 0 R >> >>");
    file.Add("<< /Type /Pages /Count 1 /Kids [3 0 R] >>");
    file.Add("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] >>");
    file.Add("<< /First 5 0 R >>");
    file.Add("<< /Title (a) /First 6 0 R /Next 5 0 R /Dest (x) >>");
    file.Add("<< /Title (b) /First 5 0 R /Next 6 0 R /Dest (file) >>");
    for (int i = 7; i < 7 + depth; ++i) {
        file.Add("<< /Kids [" + reference(i + 1) + reference(i + 1) + "] >>");
    }
    file.Add("<< /Names [(file) << /EF << /F" + reference(8 + depth) + ">> /D [3 0 R /Fit] >>] >>");
    file.AddStream("", "bytes");
    const COpened opened(file.Write(""));
    EXPECT_EQ(opened.document->GetEmbeddedFiles().size(), 1);
    const auto outline = opened.document->GetAuxData()->GetDocumentOutline();
    ASSERT_EQ(outline->GetCount(), 1);
    EXPECT_EQ(outline->GetAt(0)->GetPageIndex(), -1);
    ASSERT_EQ(outline->GetAt(0)->GetCount(), 1);
    EXPECT_EQ(outline->GetAt(0)->GetAt(0)->GetPageIndex(), 0);

    std::string kids;
    for (int i = 0; i < 20'000; ++i) {
        kids += reference(3);
    }
    Tests::CPdfWriter crowded;
    crowded.Add("<< /Pages 2 0 R >>");
    crowded.Add("<< /Type /Pages /Kids [" + kids + "] >>");
    crowded.Add("<< /Type /Page /MediaBox [0 0 9 9] >>");
    EXPECT_FALSE(COpened(crowded.Write("")).document);

    // One node inside the other, more than the stack has room for.
    Tests::CPdfWriter deep;
    deep.Add("<< /Pages 2 0 R >>");
    for (int i = 2; i < 30'000; ++i) {
        deep.Add("<< /Type /Pages /Count 1 /Kids [" + reference(i + 1) + "] >>");
    }
    deep.Add("<< /Type /Page /MediaBox [0 0 9 9] >>");
    EXPECT_FALSE(COpened(deep.Write("")).document);
}

TEST(PdfDocuments, OutlinesSurviveBeingStored) {
    const COpened opened(Tests::MakePdf(
        {{""}, {""}}, "/Outlines 3 0 R",
        {"<< /First 4 0 R /Last 6 0 R >>",
         "<< /Title (One) /Parent 3 0 R /Next 6 0 R /First 5 0 R /Last 5 0 R /Dest [13 0 R /Fit] /F 3 /C [1 0 0.5] >>",
         "<< /Title (Below) /Parent 4 0 R >>", "<< /Title (Two) /Parent 3 0 R /Dest [10 0 R /Fit] >>"}));
    const auto auxData = VObj::As<AuxInfo::IDocumentAuxData>(VObj::DuplicateObject(*opened.document->GetAuxData()));
    const auto outline = auxData->GetDocumentOutline();
    ASSERT_EQ(outline->GetCount(), 2);
    const auto first = outline->GetAt(0);
    EXPECT_EQ(first->GetTitle(), u"One");
    EXPECT_EQ(first->GetPageIndex(), 1);
    EXPECT_TRUE(first->IsBold() && first->IsItalic());
    EXPECT_EQ(first->GetColor(), 0x8000FFu);
    ASSERT_EQ(first->GetCount(), 1);
    EXPECT_EQ(first->GetAt(0)->GetTitle(), u"Below");
    EXPECT_EQ(first->GetAt(0)->GetPageIndex(), -1);
    EXPECT_EQ(outline->GetAt(1)->GetTitle(), u"Two");
    EXPECT_EQ(outline->GetAt(1)->GetCount(), 0);

    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*auxData), [](VObj::CArchive& archive) {
        const auto loaded = VObj::CreateObject<AuxInfo::IDocumentAuxData>(u"Brisca.DocumentAuxData");
        loaded->Serialize(archive);
        const auto items = loaded->GetDocumentOutline();
        for (int32_t i = 0; i < items->GetCount(); ++i) {
            items->GetAt(i)->GetCount();
        }
    });
}

TEST(PdfDocuments, PartsOfPagesArePutIntoTheAuxDataAndNotStoredWithIt) {
    const auto auxData = VObj::CreateObject<AuxInfo::IDocumentAuxData>(u"Brisca.DocumentAuxData");
    const VObj::CBytes empty = VObj::StoredBytes(*auxData);
    const auto part = auxData->MakePageAuxData(7, 300, nullptr);
    EXPECT_FALSE(auxData->HasPage(7));
    auxData->SetPage(7, part);
    EXPECT_EQ(auxData->FindPage(7), part);
    EXPECT_EQ(VObj::StoredBytes(*auxData), empty);
    auxData->ReleasePage(7);
    EXPECT_FALSE(auxData->HasPage(7));
    EXPECT_EQ(VObj::As<AuxInfo::IPageAuxData>(VObj::DuplicateObject(*part))->GetPageIndex(), 7);
    EXPECT_TRUE(part->MakeText(300)->GetElements().empty());
}

TEST(PdfDocuments, TheCacheReadsAFileAgainWhenItChanged) {
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"a.pdf";
    const auto write = [&](const std::string& bytes) {
        VObj::CFile(path, VObj::EOpen::Create).Write(bytes.data(), bytes.size());
    };
    const auto cache = VObj::CreateObject<Brisca::IPdfDocumentsCache>(u"Brisca.BriscaPdfDocumentsCache");
    write(Tests::MakePdf({{""}}));
    const auto first = cache->GetDocumentAuxData(path, {});
    EXPECT_EQ(cache->GetDocumentAuxData(path, {}), first);
    cache->ReleaseFile(path);
    EXPECT_TRUE(cache->IsEmpty());
    write(Tests::MakeProtectedPdf());
    EXPECT_RAISES(cache->GetDocumentAuxData(path, u"wrong"), VObj::ERR_IMAGE_PASSWORD_NEEDED);
    EXPECT_TRUE(cache->GetDocumentAuxData(path, u"Gr\u00F6\u00DFe"));
    write("%PDF-1.7 nothing");
    EXPECT_RAISES(cache->GetDocumentAuxData(path, {}), VObj::ERR_IMAGE_NOT_READABLE);
}

}  // namespace
}  // namespace PdfService
