/// Recognises the pages of a document, and shows what was read.

#include "Host.h"
#include "Progress.h"

#include <Kavari/IDocument.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IDocumentSynthesisData.h>
#include <Kavari/IEntireDocumentData.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/ITextStyleNameTool.h>
#include <Kavari/Layout/ILayout.h>
#include <TextLayout/ITextStorage.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <map>
#include <set>

#include <unistd.h>

namespace Host {

using namespace Kavari;
using VObj::CPtr;
namespace FileSystem = VObj::FileSystem;

static constinit const VObj::TError<1> NotRead{u"HOST_NOT_READ", u"Pages that could not be read: %0."};

/// Shows in one line how it goes, and afterwards what went wrong.
class CReadingListener final : public IDocumentOperationListener {
public:
    void OnCountsChanged(const CDocumentOperationCounts& changed) override {
        counts = changed;
        if (isatty(STDERR_FILENO) != 0) {
            ShowCounts();
            std::fprintf(stderr, "\r");
        }
    }
    void OnPageStarted(IDocumentPage&) override {}
    void OnPageFinished(IDocumentPage&) override {}
    void OnPageMessage(IDocumentPage& page, const CProcessingMessage& message, int32_t code) override {
        constexpr int32_t aboutLanguages = 2;
        isLanguageWrong = isLanguageWrong || code == aboutLanguages;
        const bool isError = message.kind == EMessageKind::Error;
        messages.emplace(page.GetIndex(), (isError ? "error: " : "note: ") + VObj::ToUtf8(message.text));
        if (isError) {
            failedPages.insert(page.GetIndex());
        }
    }
    void OnPageProcessRect(IDocumentPage&, int32_t, const VObj::CRect&) override {}
    void OnPageProgress(IDocumentPage&, int32_t) override {}

    void ShowResult(IDocument& document) const {
        ShowCounts();
        std::fprintf(stderr, "\n");
        for (const auto& [page, text] : messages) {
            std::fprintf(stderr, "page %d, %s\n", page, text.c_str());
        }
        if (isLanguageWrong) {
            const VObj::CString file = VObj::ToUtf8(FileSystem::MergePath(document.GetPath(), u"options.json"));
            const auto languages = document.GetOptions().GetOcrOptions()->GetLanguage().GetLanguageNames();
            const char* const other = std::ranges::count(languages, u"German") == 0 ? "German" : "French";
            std::fprintf(stderr,
                         "The options of the document say that its pages are in %s. This adds %s:\n"
                         "    ./run options '%s' 'Kavari.Options.OcrOptions.Language.Names[%s]=true'\n"
                         "and this lists all others:\n"
                         "    ./run options '%s' languages\n"
                         "Then recognise the pages again.\n",
                         VObj::ToUtf8(VObj::JoinStrings(languages, u", ")).c_str(), other, file.c_str(), other,
                         file.c_str());
        }
        if (!failedPages.empty()) {
            VObj::GenerateCheck(NotRead, VObj::UnicodeStr(static_cast<int32_t>(failedPages.size())));
        }
    }

private:
    const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
    CDocumentOperationCounts counts;
    std::multimap<int32_t, std::string> messages;
    std::set<int32_t> failedPages;
    bool isLanguageWrong = false;

    void ShowCounts() const {
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
        const double perMinute = 60 * counts.completed / passed.count();
        std::fprintf(stderr, "%d of %d pages", counts.completed, counts.completed + counts.remaining);
        if (counts.completed > 0) {
            std::fprintf(stderr, ", %.0f a minute, %.0f s left  ", perMinute, 60 * counts.remaining / perMinute);
        }
    }
};

static bool IsRead(IDocumentPage& page) {
    return page.GetRecognizeEvent() && !page.GetRecognizeEvent()->GetUserName().empty();
}

void Recognize(IDocument& document, const CDocumentPagesArray& pages) {
    // Most that were read before need nothing: the others don't wait until that is found out.
    CDocumentPagesArray newFirst = pages;
    std::ranges::stable_partition(newFirst, [](const auto& page) { return !IsRead(*page); });
    const CInterruptible interruptible;
    const auto listener = VObj::Make<CReadingListener>();
    const auto operation = document.GetProcessor().CreateRecognizeAnalyzeOperation({}, nullptr);
    operation->AddPages(newFirst);
    const VObj::CRollback stopping([&] { operation->Stop(); });
    operation->Start(
        {.callback = VObj::Make<CHostCallback>(false), .listener = listener, .usesWorkers = pages.size() > 1});
    VObj::CreateObject<IDocumentOperationWaiter>(u"Kavari.DocumentOperationWaiter")->WaitForCompletion(*operation);
    listener->OnCountsChanged(operation->GetCounts());  // some pages may have come back when it was interrupted
    listener->ShowResult(document);
    CInterruptible::Check();
}

/// The texts of a page, in the order in which they are read.
static VObj::CArray<CPtr<TextLayout::IText>> GetTexts(IDocumentPage& page) {
    VObj::CArray<CPtr<TextLayout::IText>> found;
    if (!page.HasSignificantBlocks()) {
        return found;  // perhaps its picture can't even be read
    }
    const auto texts = page.GetTextStorage();
    const auto blocks = page.GetLayout()->GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags());
    for (const IBlock* const block : blocks) {
        if (auto text = VObj::As<TextLayout::IText>(texts->FindElement(block->GetId().Guid()))) {
            found.push_back(std::move(text));
        }
    }
    return found;
}

void Synthesize(IDocument& document, const CDocumentPagesArray& pages) {
    const CInterruptible interruptible;
    const auto callback = VObj::Make<CHostCallback>();
    document.GetProcessor().SynthesizePages(pages, callback.Get());
    CInterruptible::Check();
    callback->Check();
}

static VObj::COptional<TextLayout::CParagraphStyle> FindStyle(IDocument& document,
                                                              const TextLayout::CParagraph& paragraph) {
    if (paragraph.text.empty()) {
        return std::nullopt;
    }
    const auto styles = document.GetEntireDocumentData().GetSynthesisData()->GetGlobalData()->GetStyles();
    const auto style = styles->FindCharacterStyle(paragraph.params.At(0).style);
    return style ? styles->FindParagraphStyle(style->paragraphStyle) : std::nullopt;
}

void ShowStyles(IDocument& document, const CDocumentPagesArray& pages) {
    const auto styles = document.GetEntireDocumentData().GetSynthesisData()->GetGlobalData()->GetStyles();
    if (styles->FindParagraphStyle(styles->GetDefaultStyleId())->params.size == 0) {
        std::fprintf(stderr, "No styles were found yet: \"synthesise\" does that.\n");
        return;
    }
    std::map<VObj::CGuid, int32_t> counts;
    for (const auto& page : pages) {
        for (const auto& text : GetTexts(*page)) {
            for (const auto& paragraph : text->GetParagraphs()) {
                const auto style = FindStyle(document, *paragraph);
                counts[style ? style->id : VObj::CGuid()] += 1;
            }
        }
    }
    const auto names = VObj::CreateObject<ITextStyleNameTool>(u"Kavari.TextStyleNameTool");
    for (int32_t i = 0; i < styles->GetCount(); ++i) {
        const TextLayout::CParagraphStyle style = styles->GetAt(i);
        std::printf("%5d  %s: %s %g%s%s\n", counts[style.id], VObj::ToUtf8(names->GetStyleName(style)).c_str(),
                    VObj::ToUtf8(style.params.fontName).c_str(), style.params.size / 20.0,
                    style.params.isBold ? " bold" : "", style.params.isItalic ? " italic" : "");
    }
}

/// What shows in a plain text that it is a heading or an item.
static VObj::CUnicodeString MarkOf(IDocument& document, const TextLayout::CParagraph& paragraph) {
    const auto style = FindStyle(document, paragraph);
    if (style && style->role == TextLayout::EStyleRole::Heading) {
        return VObj::CUnicodeString(static_cast<std::size_t>(std::max(style->level, 1)), u'#') + u" ";
    }
    return VObj::CUnicodeString(2 * static_cast<std::size_t>(std::max(paragraph.format.listLevel.value_or(0), 0)),
                                u' ');
}

static bool IsPicture(const IBlock* block) {
    return block->GetType() == TBlockType::RasterPicture;
}

static VObj::CArray<VObj::CUnicodeString> GetLines(IDocumentPage& page, const VObj::CGuid& element);

/// Whether most letters are Hebrew or Arabic.
static bool IsRightToLeft(VObj::CUnicodeStringView text) {
    const auto letters = std::ranges::count_if(text, [](char16_t unit) { return unit >= u'A'; });
    return 2 * std::ranges::count_if(text, [](char16_t unit) { return unit >= u'\u0590' && unit < u'\u0900'; }) >
           letters;
}

/// With tabs between the cells, which are told as one reads them.
static VObj::CArray<VObj::CUnicodeString> GetRows(IDocumentPage& page, const TextLayout::CTextTableGrid& grid) {
    VObj::CArray<VObj::CArray<VObj::CUnicodeString>> rows;
    VObj::CUnicodeString all;
    int32_t top = -1;
    for (const TextLayout::CTextTableCell& cell : grid.cells) {
        if (std::exchange(top, cell.grid.top) != cell.grid.top) {
            rows.emplace_back();
        }
        all += rows.back().emplace_back(VObj::JoinStrings(GetLines(page, cell.content), u" "));
    }
    VObj::CArray<VObj::CUnicodeString> lines;
    for (VObj::CArray<VObj::CUnicodeString>& row : rows) {
        if (IsRightToLeft(all)) {
            std::ranges::reverse(row);
        }
        lines.push_back(VObj::JoinStrings(row, u"\t"));
    }
    return lines;
}

/// The lines of a text, a barcode's text, or the rows of a table with tabs between their cells.
static VObj::CArray<VObj::CUnicodeString> GetLines(IDocumentPage& page, const VObj::CGuid& element) {
    VObj::CArray<VObj::CUnicodeString> lines;
    const auto found = page.GetTextStorage()->FindElement(element);
    if (const auto text = VObj::As<TextLayout::IText>(found)) {
        for (const auto& paragraph : text->GetParagraphs()) {
            lines.push_back(MarkOf(page.GetDocument(), *paragraph) + paragraph->text);
            std::ranges::replace(lines.back(), u'\u00AC', u'-');  // a hyphen that only the line's end asked for
        }
    } else if (const auto barcode = VObj::As<TextLayout::ITextBarcode>(found)) {
        lines.push_back(barcode->GetText());
    } else if (const auto table = VObj::As<TextLayout::ITextTable>(found)) {
        lines = GetRows(page, table->GetGrid());
    }
    return lines;
}

void ShowText(IDocumentPage& page) {
    bool isEmpty = true;
    // Cells come with their tables.
    const auto blocks =
        page.GetLayout()->GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags(), [](const IBlock& block) {
            const IBlock* const parent = block.GetParentBlock();
            return parent == nullptr || parent->GetType() != TBlockType::Table;
        });
    // What the page's file writes in pictures that weren't read. Asking it takes long, so that is done once.
    const auto source = std::ranges::any_of(blocks, IsPicture) ? page.GetSourceAuxData() : nullptr;
    const auto labels = source ? source->GetTextLayer() : nullptr;
    for (const IBlock* const block : blocks) {
        VObj::CArray<VObj::CUnicodeString> lines = GetLines(page, block->GetId().Guid());
        if (IsPicture(block) && lines.empty() && labels) {
            lines = labels->GetLinesIn(block->GetRegion());
        }
        for (const VObj::CUnicodeString& line : lines) {
            std::printf("%s\n", VObj::ToUtf8(line).c_str());
        }
        std::printf("%s", lines.empty() ? "" : "\n");
        isEmpty = isEmpty && lines.empty();
    }
    if (isEmpty) {
        std::fprintf(stderr, "Page %d %s.\n", page.GetIndex(), IsRead(page) ? "has no text" : "was not recognised yet");
    }
}

/// A word as it was read, although its paragraph may have been edited.
static void ShowWord(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedWord& word) {
    const auto first = text.chars.begin() + word.begin;
    const auto last = text.chars.begin() + word.end;
    VObj::CRect place = first->rect;
    int32_t confidence = first->confidence;
    for (auto character = first; character != last; ++character) {
        const VObj::CRect& rect = character->rect;
        place = {std::min(place.left, rect.left), std::min(place.top, rect.top), std::max(place.right, rect.right),
                 std::max(place.bottom, rect.bottom)};
        confidence = std::min<int32_t>(confidence, character->confidence);
    }
    const auto begin = static_cast<std::size_t>(word.begin);
    std::printf("%5d %5d %5d %5d  %3d%%  %s\n", place.left, place.top, place.right, place.bottom, confidence,
                VObj::ToUtf8(text.text.substr(begin, static_cast<std::size_t>(word.end) - begin)).c_str());
}

void ShowWords(IDocumentPage& page) {
    const auto texts = page.GetTextStorage();
    for (const auto& text : GetTexts(page)) {
        if (const auto recognized = texts->GetRecognizedText(text->GetId())) {
            for (const TextLayout::CRecognizedWord& word : recognized->words) {
                ShowWord(*recognized, word);
            }
        }
    }
}

void ShowSample() {
    const VObj::CUnicodeString folder =
        FileSystem::MergePath(FileSystem::GetApplicationDataPath(FileSystem::EApplicationData::Kept), u"sample");
    const VObj::CUnicodeString picture =
        FileSystem::MergePath(FileSystem::GetBinariesDir(), u"Kavari.WarmUp/English.png");
    const auto document = VObj::CreateObject<IDocument>(u"Kavari.Document");
    const bool isKept = VObj::Swallow<VObj::CFileException>([&] { document->Create(folder); });
    if (!isKept) {  // nobody can write there, so it goes with this process
        document->Create(FileSystem::MergePath(FileSystem::GetVirtualRootDir(), u"sample"));
    }
    const CDocumentPagesArray pages = document->GetProcessor().AddImageFiles({picture}, {});
    Recognize(*document, pages);
    document->GetPages().LockAndUnlockPages(pages, {});
    ShowText(*pages.front());
    document->GetPages().LockAndUnlockPages({}, pages);
    document->Close();
    std::printf("This was read from %s.\n", VObj::ToUtf8(picture).c_str());
    if (isKept) {
        std::printf("The document lies in %s.\n", VObj::ToUtf8(folder).c_str());
    }
    std::printf(
        "\nTry your own scans next:\n"
        "    ./run document letters add SCAN...\n"
        "    ./run document letters recognise\n"
        "    ./run document letters text\n"
        "\"./run help\" lists all that can be done, also with the options.\n");
}

}  // namespace Host
