#include "Document/Background/BackgroundProcessesManager.h"
#include "Document/Pages/PageLocks.h"
#include "engine/ExportedPdf.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"
#include "support/Sequences.h"

#include <Kavari/IDocumentExporter.h>
#include <Kavari/IIncrementalPdfExporter.h>
#include <Kavari/ISynthesisOptions.h>

/// Pages are exported again and again while they are edited: in this process, and by workers or as files that grow page
/// by page.
namespace Kavari {
namespace {

using EFormat = TDocumentExportFormat;
using Tests::CChoices;

std::string ReadPdf(VObj::CUnicodeStringView path) {
    const Tests::CReadBack file(path);
    std::string text;
    for (int32_t page = 0; page < file.Get().GetPageCount(); ++page) {
        text += "page " + file.GetText(page) + "\n";
    }
    return text;
}

class CExportCopy final : public Tests::CSequenceCopy {
public:
    explicit CExportCopy(bool worksInStages) : inStages(worksInStages) {
        VObj::FileSystem::MakeDir(out);
        // A file that grows page by page can't tell what comes again on each of them.
        const auto synthesis = document->GetOptions().GetSynthesisOptions();
        synthesis->SetAttributes(synthesis->GetAttributes().Remove(TSynthesisOptions::DetectRunningTitles));
    }

    void AddPage(CChoices& choices) {
        const auto page = Tests::AddPicturePage(*document, nullptr, Tests::MakePicture({600, 400}));
        Write(*page, choices);
    }
    void Edit(CChoices& choices) {
        const CDocumentPagesArray pages = SomePages(choices);
        if (!pages.empty()) {
            Write(*pages.front(), choices);
        }
    }
    CDocumentPagesArray SomePages(CChoices& choices) { return choices.Some(document->GetPages().GetAllPages()); }
    void Export(CDocumentPagesArray pages, EFormat format, TExportPagesSplitKind split, VObj::CUnicodeStringView name) {
        const VObj::CUnicodeString path = out + u"/" + VObj::CUnicodeString(name);
        if (!inStages || format != EFormat::Pdf || split != TExportPagesSplitKind::SingleFile || pages.empty()) {
            document->GetExporter().Export(pages, format, {}, {path, split, nullptr}, inStages, nullptr, nullptr);
            return;
        }
        std::ranges::sort(pages, {}, &IDocumentPage::GetIndex);
        IIncrementalPdfExporter& growing = document->GetExporter().GetIncrementalPdfExporter();
        growing.Start(path);
        for (const auto& page : pages) {
            growing.AddPages({page}, nullptr);
        }
        growing.Finish();
    }
    CBatch& Document() { return *document; }

    std::string GetState() override {
        std::string state;
        for (const auto& entry : VObj::FileSystem::List(out)) {
            const VObj::CUnicodeString path = out + u"/" + entry.name;
            state += "--- " + VObj::ToUtf8(entry.name) + "\n" +
                     (entry.name.ends_with(u".pdf") ? ReadPdf(path) : Tests::ReadText(path)) + "\n";
        }
        return state;
    }
    void Finish() override {
        const CDocumentPagesArray pages = document->GetPages().GetAllPages();
        if (pages.empty()) {
            return;
        }
        for (const auto& [format, name] :
             {std::pair(EFormat::Pdf, u"last.pdf"), std::pair(EFormat::Text, u"last.txt")}) {
            Export(pages, format, TExportPagesSplitKind::SingleFile, name);
        }
        const std::string texts[]{ReadPdf(out + u"/last.pdf"), Tests::ReadText(out + u"/last.txt")};
        for (const auto& page : document->Pages().GetPages()) {
            for (const auto& word : VObj::SplitString(VObj::FromUtf8(Tests::TextsOf(*page)), u"+")) {
                for (const std::string& text : texts) {
                    if (text.find(VObj::ToUtf8(word)) == text.npos) {
                        Tests::Fail("\"" + VObj::ToUtf8(word) + "\" is missing in " + text);
                    }
                }
            }
        }
    }

private:
    const bool inStages;
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString out = folder / u"out";
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");

    static void Write(IDocumentPage& page, CChoices& choices) {
        static constexpr const char16_t* texts[]{u"An apple.", u"One pear.", u"A plum.", u"Two cherries."};
        const CDocumentPageLock lock{VObj::CPtr<IDocumentPage>(&page)};
        const int block = 1 + 2 * choices.Below(4);
        const char16_t* const text = texts[choices.Below(std::size(texts))];
        if (page.GetLayout()->GetBlockById(CGuidBasedIdentifier(Tests::IdOf(block))) == nullptr) {
            Tests::AddTextBlock(page, block, text);
        } else {
            const auto found = Tests::FindText(*page.GetTextStorage(), block);
            found->Replace(0, 0, found->GetParagraphs().front()->text.size(), text);
        }
    }
};

/// Formats whose files tell neither the time nor the document's own ids.
constexpr std::pair<EFormat, const char16_t*> Formats[] = {{EFormat::Pdf, u"a.pdf"},   {EFormat::Pdf, u"a.pdf"},
                                                           {EFormat::Text, u"a.txt"},  {EFormat::Csv, u"a.csv"},
                                                           {EFormat::Html, u"a.html"}, {EFormat::Json, u"a.json"}};

TEST(ExportSequences, MakeTheSameFilesInStages) {
    const VObj::CRollback stopping([] { GetBackgroundProcessesManager()->StopAll(); });
    const std::vector<Tests::COperation<CExportCopy>> operations{
        {"add a page", [](CExportCopy& copy, CChoices& choices) { copy.AddPage(choices); }, 2},
        {"write", [](CExportCopy& copy, CChoices& choices) { copy.Edit(choices); }, 3},
        {"delete pages",
         [](CExportCopy& copy, CChoices& choices) { copy.Document().GetPages().DeletePages(copy.SomePages(choices)); }},
        {"move pages",
         [](CExportCopy& copy, CChoices& choices) {
             copy.Document().GetPages().MovePages(copy.SomePages(choices), nullptr);
         }},
        {"export",
         [](CExportCopy& copy, CChoices& choices) {
             const auto& [format, name] = Formats[choices.Below(std::size(Formats))];
             const CDocumentPagesArray pages = copy.SomePages(choices);
             const auto split =
                 choices.Maybe() ? TExportPagesSplitKind::SingleFile : TExportPagesSplitKind::FilePerPage;
             copy.Export(pages, format, split, name);
         },
         3},
    };
    Tests::ExpectSameBothWays<CExportCopy>(
        operations, [](bool isSecond) { return std::make_unique<CExportCopy>(isSecond); }, {.count = 2, .steps = 15});
}

}  // namespace
}  // namespace Kavari
