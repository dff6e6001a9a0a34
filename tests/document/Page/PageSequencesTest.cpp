#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Read/RecognizerSessionHolder.h"
#include "Document/Records/ImageModifications.h"
#include "engine/DrawnPages.h"
#include "support/BlindRecognizer.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"
#include "support/RegisteredClass.h"
#include "support/Sequences.h"

#include <Kavari/IDocumentPageImageInfo.h>
#include <Kavari/IDocumentPageWarnings.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/IPageObjects.h>
#include <Kavari/Layout/ITableBlock.h>
#include <Kavari/Layout/ITextBlock.h>
#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextVariantsStorage.h>

#include <filesystem>
#include <numeric>
#include <set>
#include <sstream>

/// What hosts do with pages gives the same whether they hold them all the time or let go of them after each step, and
/// can be taken back.
namespace Kavari {
namespace {

using CPage = VObj::CPtr<IDocumentPage>;
using Type = TBlockType;

/// Takes what is dark for lines, and reads how long they are.
class CLengthReader final : public Tests::CBlindRecognizer {
public:
    VObj::COptional<TextLayout::CRecognizedText> Read(const Ocr::CPreparedPixels& page,
                                                      const VObj::CArray<VObj::CRect>& lines, uint32_t, bool,
                                                      const Ocr::CProgress&) override {
        VObj::CArray<VObj::CRect> found;
        for (const VObj::CRect& line : lines) {
            std::ranges::copy(FindLines(page.pixels, line), std::back_inserter(found));
        }
        return ReadLines(found);
    }

private:
    static bool IsDark(const Image::CPixels& pixels, int32_t x, int32_t y) {
        const bool isGray = pixels.type == Image::EColorType::Gray;
        const int32_t perWord = isGray ? 4 : 32;
        const uint32_t word = pixels.Row(y)[x / perWord];
        return isGray ? (word >> (24 - x % 4 * 8) & 0xFF) < 128 : (word >> (31 - x % 32) & 1) != 0;
    }
    static VObj::CArray<VObj::CRect> FindLines(const Image::CPixels& pixels, const VObj::CRect& part) {
        constexpr int32_t lineGap = 8;
        VObj::CArray<VObj::CRect> lines;
        for (int32_t y = std::max(part.top, 0); y < std::min(part.bottom, pixels.size.height); ++y) {
            VObj::CRect row{pixels.size.width, y, 0, y + 1};
            for (int32_t x = std::max(part.left, 0); x < std::min(part.right, pixels.size.width); ++x) {
                if (IsDark(pixels, x, y)) {
                    row.left = std::min(row.left, x);
                    row.right = x + 1;
                }
            }
            if (row.right == 0) {
                continue;
            }
            if (lines.empty() || y - lines.back().bottom > lineGap) {
                lines.push_back(row);
            } else {
                VObj::CRect& line = lines.back();
                line = {std::min(line.left, row.left), line.top, std::max(line.right, row.right), y + 1};
            }
        }
        return lines;
    }
    static TextLayout::CRecognizedText ReadLines(const VObj::CArray<VObj::CRect>& lines) {
        TextLayout::CRecognizedText text;
        for (const VObj::CRect& line : lines) {
            const VObj::CUnicodeString length = VObj::UnicodeStr((line.right - line.left) / 10);
            text.AddLine(line);
            for (const VObj::CUnicodeString& word : {VObj::CUnicodeString(u"length"), length}) {
                text.AddWord(u"English");
                for (const char16_t letter : word) {
                    text.AddChar({&letter, 1}, {line, 90, letter == u'3'});
                }
            }
        }
        return text;
    }
};

constexpr VObj::CSize PictureSize{600, 500};

/// A title, a text and a table.
VObj::CPtr<CImageDocument> DrawPage() {
    Tests::CDrawnPage drawn(PictureSize);
    drawn.Write("A title", 40, 50);
    drawn.Write("Some text with\ntwo lines of it", 40, 180);
    for (const int y : {320, 380, 440}) {
        drawn.Fill({40, y, 560, y + 4}, 0);
    }
    for (const int x : {40, 300, 556}) {
        drawn.Fill({x, 320, x + 4, 444}, 0);
    }
    drawn.Write("One", 60, 365);
    drawn.Write("Two", 320, 425);
    return VObj::Make<CImageDocument>(drawn.MakeDocument(), nullptr);
}

VObj::CArray<IBlock*> GetBlocks(IDocumentPage& page) {
    VObj::CArray<IBlock*> blocks = page.GetLayout()->GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags());
    std::erase(blocks, &page.GetLayout()->GetRootContainer());
    return blocks;
}

// What a user sees of a page

std::string Describe(const VObj::CRect& rect) {
    std::ostringstream text;
    text << "(" << rect.left << ", " << rect.top << ", " << rect.right << ", " << rect.bottom << ")";
    return text.str();
}

std::string Describe(const TextLayout::CParagraph& paragraph, const TextLayout::IStyleCollection& styles) {
    const TextLayout::CCharParams look = paragraph.text.empty() ? TextLayout::CCharParams() : paragraph.params.At(0);
    const auto style = styles.FindCharacterStyle(look.style);
    const auto paragraphStyle = style ? styles.FindParagraphStyle(style->paragraphStyle) : std::nullopt;
    std::string text = VObj::ToUtf8(paragraph.text);
    std::ranges::replace(text, '\n', '/');
    return "\"" + text + "\" " + std::to_string(look.size) + (look.isBold ? " bold" : "") +
           (paragraphStyle ? " " + std::to_string(static_cast<int>(paragraphStyle->role)) : "");
}

std::string Describe(TextLayout::IPageElement& element, const TextLayout::IStyleCollection& styles) {
    std::string text = std::to_string(static_cast<int>(element.GetKind()));
    if (const auto* const paragraphs = dynamic_cast<TextLayout::IText*>(&element)) {
        for (const auto& paragraph : paragraphs->GetParagraphs()) {
            text += " " + Describe(*paragraph, styles);
        }
    }
    if (const auto* const table = dynamic_cast<TextLayout::ITextTable*>(&element)) {
        text += " of " + std::to_string(table->GetGrid().cells.size()) + " cells";
    }
    return text;
}

std::string DescribeEvents(IDocumentPage& page) {
    std::string text;
    const auto add = [&](const char* name, const VObj::CPtr<IDocumentPageEvent>& event) {
        text += event->GetTime() == VObj::CTime() ? "" : std::string(" ") + name;
    };
    add("recognised", page.GetRecognizeEvent());
    add("synthesised", page.GetSynthesisEvent());
    add("marked", page.GetMarkEvent());
    return text + (page.IsDocumentSynthesisRequired() ? " needs synthesis" : "") +
           (page.HasSignificantBlocks() ? " has blocks" : "");
}

/// What the block sets for itself.
std::string DescribeOptions(IBlock& block) {
    if (block.GetType() != Type::Text) {
        return "";
    }
    ITextBlock& text = block.AsTextBlock();
    const auto cells = text.GetOcrOptions().GetCellsCount();
    const auto skew = text.GetTextBlockOptions().GetSkewCorrectionMode();
    return (text.GetOcrOptions().GetLanguage() != nullptr ? " in a language of its own" : "") +
           (cells ? " with " + std::to_string(*cells) + " cells" : "") +
           (skew ? " straightened " + VObj::ToUtf8(VObj::EnumValueToName(*skew)) : "");
}

/// The page must be held. Its characters are counted as by a host that hears of changes.
std::string Describe(IDocumentPage& page) {
    page.UpdateStatistics();
    std::ostringstream state;
    const VObj::CSize size = page.GetImageInfo()->GetImageSize().value_or(VObj::CSize());
    state << size.width << " x " << size.height << " turned " << page.GetImageInfo()->GetOrientation()
          << DescribeEvents(page) << " " << page.GetCharCount() << " characters\n"
          << VObj::ToUtf8(CBatchPageImageModificationsExpert(AsBatchPage(page).GetAttributes().picture.history)
                              .GetHistoryText());
    for (const auto& error : page.GetErrors()) {
        state << "  error " << VObj::ToUtf8(error.text) << "\n";
    }
    for (int32_t i = 0; i < page.GetWarnings()->GetCount(); ++i) {
        state << "  warning " << VObj::ToUtf8(page.GetWarnings()->GetAt(i)->GetText()) << "\n";
    }
    const auto styles = page.GetDocument().GetEntireDocumentData().GetSynthesisData()->GetGlobalData()->GetStyles();
    std::set<VObj::CGuid> shown;
    for (IBlock* const block : GetBlocks(page)) {
        state << "  " << VObj::ToUtf8(VObj::EnumValueToName(block->GetType())) << " "
              << Describe(block->GetRegion().GetBoundingRect()) << (block->IsRecognized() ? " recognised" : "")
              << (block->IsOutOfDate() ? " out of date" : "") << DescribeOptions(*block);
        shown.insert(block->GetId().Guid());
        if (const auto text = page.GetTextStorage()->FindElement(block->GetId().Guid())) {
            state << " " << Describe(*text, *styles);
        }
        state << "\n";
    }
    for (const auto& element : page.GetTextStorage()->GetElements()) {
        if (!shown.contains(element->GetId())) {
            state << "  without a block: " << Describe(*element, *styles) << "\n";
        }
    }
    return state.str();
}

/// Whoever has opened the document sees this, also before he holds a page.
std::string Describe(CBatch& document) {
    std::string state;
    for (const auto& page : document.GetPages().GetAllPages()) {
        state += std::to_string(page->GetIndex()) + (page->HasSignificantBlocks() ? ": " : ": empty, ");
        const CDocumentPageLock lock(page);
        state += Describe(*page);
    }
    return state;
}

// What hosts do

/// A document with one page, which others have open, too.
class CPageCopy : public Tests::CSequenceCopy {
public:
    explicit CPageCopy(VObj::CUnicodeStringView usedRecognizer) : recognizer(usedRecognizer) {
        Tests::AddPicturePage(*document, nullptr, DrawPage());
        UseRecognizer(*document);
    }
    CPageCopy(const CPageCopy&) = delete;
    CPageCopy& operator=(const CPageCopy&) = delete;
    ~CPageCopy() override {
        VObj::WarnAndContinue([this] { document->Close(); });
    }

    CBatch& GetDocument() { return *document; }

    /// One step of the user with one page. Some of them he takes back, and perhaps does again.
    void Edit(Tests::CChoices& choices, const std::function<void(const CPage&)>& work) {
        const CPage page = choices.Of(document->GetPages().GetAllPages());
        constexpr std::size_t chance = 8;
        const int fate = choices.Below(chance);
        PerformStep(page, work, fate == 0 ? EFate::TakenBack : fate == 1 ? EFate::DoneAgain : EFate::Stays);
    }

    void Read(const CPage& page, const CPageReadRequest& request = {}) {
        Run(page, document->GetProcessor().CreateRecognizeAnalyzeOperation(request, nullptr));
    }
    CDocumentOperationFlags Run(const CPage& page, const VObj::CPtr<IDocumentOperation>& operation) {
        operation->AddPages({page});
        operation->Start({});
        VObj::CreateObject<IDocumentOperationWaiter>(u"Kavari.DocumentOperationWaiter")->WaitForCompletion(*operation);
        operation->Stop();
        return operation->GetOperationFlags();
    }

    /// After a last reading nothing is left to be read, and all of it is there when the document is opened again.
    void Finish() override {
        document->Close();
        document->Open(folder / u"document");
        UseRecognizer(*document);
        for (const auto& page : document->GetPages().GetAllPages()) {
            Read(page);
            const CDocumentPageLock lock(page);
            for (const IBlock* const block : GetBlocks(*page)) {
                if (block->GetType() == Type::Text && (!block->IsRecognized() || block->IsOutOfDate())) {
                    Tests::Fail("A block is still to be read.\n" + Describe(*page));
                }
            }
        }
        document->GetProcessor().SynthesizePages(document->GetPages().GetAllPages(), nullptr);
        if (!document->IsDocumentSynthesisCurrent()) {
            Tests::Fail("The document still needs a synthesis.");
        }
        const std::string state = Describe(*document);
        document->Close();
        endState = state + DescribeFiles();
        document->Open(folder / u"document");
        Expect(Describe(*document), state, "Opened anew");
    }

protected:
    enum class EFate { Stays, TakenBack, DoneAgain };
    using CWork = std::function<void(const CPage&)>;

    const Tests::CTestFolder folder;
    VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    /// With the files that are left; empty until then.
    std::string endState;

    virtual void PerformStep(const CPage& page, const CWork& work, EFate fate) = 0;

    /// Answers whether there is something to undo.
    static bool PerformStep(const CPage& page, Undo::CUndoManager& history, const CWork& work, EFate fate) {
        const std::string before = Describe(*page);
        CUndoStackGroup group(&history);
        work(page);
        const bool isRecorded = history.GetLastEventInGroup() != nullptr;
        group.Close();
        const std::string after = Describe(*page);
        if (!isRecorded) {
            // Splits can't be undone, nor anything before them.
            if (history.CanUndo()) {
                Expect(after, before, "What has changed can't be undone");
            }
            return false;
        }
        if (fate != EFate::Stays) {
            history.Undo();
            Expect(Describe(*page), before, "Undone");
        }
        if (fate == EFate::DoneAgain) {
            history.Redo();
            Expect(Describe(*page), after, "Done again");
        }
        return fate != EFate::TakenBack;
    }
    static void Expect(const std::string& state, const std::string& expected, const char* what) {
        if (state != expected) {
            Tests::Fail(std::string(what) + ", the page is\n" + state + "and not\n" + expected);
        }
    }
    /// Without those that all pages share: how many there are tells what was stored at any time.
    std::string DescribeFiles() const {
        const std::filesystem::path path(VObj::ToUtf8(folder / u"document"));
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(path)) {
            names.insert(entry.path().lexically_relative(path).string() + "\n");
        }
        std::erase_if(names,
                      [](const std::string& name) { return name.starts_with("data/") || name.starts_with("header."); });
        return std::accumulate(names.begin(), names.end(), std::string());
    }

    void UseRecognizer(CBatch& session) const {
        session.SetRecognizerSessionHolder(
            *VObj::Make<CRecognizerSessionHolder>(CRecognizerSessionParams{.sessionClassName = recognizer}));
    }

private:
    const VObj::CUnicodeString recognizer;
};

/// Locks a page for each step, and looks at it from another opening of the document, which does the next step.
class CFreePage final : public CPageCopy {
public:
    explicit CFreePage(VObj::CUnicodeStringView usedRecognizer) : CPageCopy(usedRecognizer) { UseRecognizer(*other); }
    ~CFreePage() override {
        VObj::WarnAndContinue([this] { other->IsOpen() ? other->Close() : void(); });
    }
    std::string GetState() override {
        if (!endState.empty()) {
            return endState;
        }
        document->Synchronize();
        return Describe(*document);
    }
    void AfterStep() override {
        if (endState.empty()) {
            document->GetOptions().CopyTo(other->GetOptions(), {TDocumentOptionsPart::OcrOptions},
                                          COcrOptionsParts::All());
            std::swap(document, other);
        }
    }
    void Finish() override {
        other->Close();
        CPageCopy::Finish();
    }

private:
    VObj::CPtr<CBatch> other = Tests::OpenDocument(folder / u"document");

    void PerformStep(const CPage& page, const CWork& work, EFate fate) override {
        if (fate == EFate::Stays) {
            work(page);
            return;
        }
        const CDocumentPageLock lock(page);
        const auto history = VObj::Make<Undo::CUndoManager>();
        page->SetUndoManager(history.Get());
        const VObj::CRollback letGo([&] { page->ResetUndoManager(); });
        CPageCopy::PerformStep(page, *history, work, fate);
    }
};

/// Holds all pages with all that they have, and can undo everything.
class CHeldPage final : public CPageCopy {
public:
    explicit CHeldPage(VObj::CUnicodeStringView usedRecognizer) : CPageCopy(usedRecognizer) { HoldNewPages(); }
    ~CHeldPage() override {
        VObj::WarnAndContinue([this] { LetGo(); });
    }
    std::string GetState() override { return endState.empty() ? Describe(*document) : endState; }
    void AfterStep() override {
        if (endState.empty()) {
            HoldNewPages();
        }
    }
    void Finish() override {
        for (const auto& [page, history, states] : held) {
            const std::string last = Describe(*page);
            for (auto state = states.rbegin(); state != states.rend(); ++state) {
                history->Undo();
                Expect(Describe(*page), *state, "Undone at the end");
            }
            if (history->CanUndo()) {
                Tests::Fail("There is more to undo than was done.");
            }
            for (std::size_t i = 0; i < states.size(); ++i) {
                history->Redo();
            }
            Expect(Describe(*page), last, "Done again at the end");
        }
        LetGo();
        CPageCopy::Finish();
    }

private:
    struct CEdits {
        CPage page;
        VObj::CPtr<Undo::CUndoManager> history = VObj::Make<Undo::CUndoManager>();
        /// Before each step.
        std::vector<std::string> states = {};
    };
    std::vector<CEdits> held;

    void PerformStep(const CPage& page, const CWork& work, EFate fate) override {
        CEdits& edits = *std::ranges::find(held, page, &CEdits::page);
        const std::string before = Describe(*page);
        if (CPageCopy::PerformStep(page, *edits.history, work, fate)) {
            edits.states.push_back(before);
        } else if (!edits.history->CanUndo()) {
            edits.states.clear();
        }
    }
    void HoldNewPages() {
        for (const auto& page : document->GetPages().GetAllPages()) {
            if (std::ranges::find(held, page, &CEdits::page) == held.end()) {
                document->GetPages().LockAndUnlockPages({page}, {});
                page->SetUndoManager(held.emplace_back(CEdits{.page = page}).history.Get());
                page->GetPageStructure();
                page->GetTextVariantsStorage();
                page->GetPageObjects();
                page->GetImageDocument();
            }
        }
    }
    void LetGo() {
        for (const auto& [page, history, states] : std::exchange(held, {})) {
            page->ResetUndoManager();
            document->GetPages().LockAndUnlockPages({}, {page});
        }
    }
};

// Operations

VObj::CRect ChoosePlace(Tests::CChoices& choices) {
    const int32_t left = 20 + 40 * choices.Below(8);
    const int32_t top = 20 + 40 * choices.Below(8);
    return {left, top, left + 40 + 40 * choices.Below(6), top + 40 + 40 * choices.Below(4)};
}

IBlock* ChooseBlock(IDocumentPage& page, Tests::CChoices& choices) {
    const VObj::CArray<IBlock*> blocks = GetBlocks(page);
    return blocks.empty() ? nullptr : choices.Of(blocks);
}

/// Null for a block without paragraphs.
VObj::CPtr<TextLayout::IText> ChooseText(IDocumentPage& page, Tests::CChoices& choices) {
    const IBlock* const block = ChooseBlock(page, choices);
    auto text = block != nullptr
                    ? VObj::As<TextLayout::IText>(page.GetTextStorage()->FindElement(block->GetId().Guid()))
                    : nullptr;
    return text && !text->GetParagraphs().empty() ? text : nullptr;
}

/// Not one of a table's cells.
IBlock* ChooseOuterBlock(IDocumentPage& page, Tests::CChoices& choices) {
    IBlockCollection& blocks = page.GetLayout()->GetRootContainer();
    const int32_t index = choices.Below(static_cast<std::size_t>(blocks.GetCount()));
    return index < blocks.GetCount() ? blocks.GetAt(index) : nullptr;
}

CPageReadRequest ChooseRequest(Tests::CChoices& choices) {
    CPageReadRequest request;
    const int kind = choices.Below(8);
    request.mode = kind < 4 ? TPageReadMode::Recognize : static_cast<TPageReadMode>(kind - 4);
    request.analyzesAnew = choices.Below(6) == 0;
    request.recognizesAnew = choices.Below(6) == 0;
    return request;
}

/// Divides a picture into an upper and a lower half.
class CHalves final : public IImageOperationDataProvider {
    bool FillParameters(IDocumentPage& page, IImageOperationData& parameters) override {
        const VObj::CSize size = *page.GetImageInfo()->GetImageSize();
        auto& split = dynamic_cast<CSplitImageOperationData&>(parameters);
        split.rects = {{0, 0, size.width, size.height / 2}, {0, size.height / 2, size.width, size.height}};
        split.newPagePerRect = false;
        return true;
    }
};

using CEdit = std::function<void(CPageCopy&, const CPage&, Tests::CChoices&)>;

/// Under the page's lock, as interfaces want it.
Tests::COperation<CPageCopy> Edit(const char* name, CEdit edit, int share = 1) {
    return {name,
            [edit](CPageCopy& copy, Tests::CChoices& choices) {
                copy.Edit(choices, [&](const CPage& page) {
                    const CDocumentPageLock lock(page);
                    edit(copy, page, choices);
                });
            },
            share};
}

/// Without it: the operation takes it when it needs it.
Tests::COperation<CPageCopy> Work(const char* name, CEdit work, int share = 1) {
    return {name,
            [work](CPageCopy& copy, Tests::CChoices& choices) {
                copy.Edit(choices, [&](const CPage& page) { work(copy, page, choices); });
            },
            share};
}

/// Nobody draws barcodes: one that is not there is looked for again when others have used the page since, which then
/// needs a synthesis.
const std::vector<Tests::COperation<CPageCopy>>& AllOperations() {
    static const auto& operations = *new std::vector<Tests::COperation<CPageCopy>>{
        Work(
            "read",
            [](CPageCopy& copy, const CPage& page, Tests::CChoices& choices) {
                copy.Read(page, ChooseRequest(choices));
            },
            6),
        Work(
            "read one block",
            [](CPageCopy& copy, const CPage& page, Tests::CChoices& choices) {
                CPageReadRequest request;
                {
                    const CDocumentPageLock lock(page);
                    const IBlock* const block = ChooseOuterBlock(*page, choices);
                    if (block == nullptr) {
                        return;
                    }
                    request.blockIds = {block->GetId()};
                }
                copy.Read(page, request);
            },
            2),
        Work("read an area",
             [](CPageCopy& copy, const CPage& page, Tests::CChoices& choices) {
                 CPageReadRequest request;
                 {
                     const CDocumentPageLock lock(page);
                     const auto area =
                         VObj::CreateObject<IBlockFactory>(u"Kavari.BlockFactory")->CreateNewBlock(Type::AutoAnalysis);
                     area->SetRegion({ChoosePlace(choices)});
                     page->GetLayout()->GetRootContainer().Add(*area);
                     request.blockIds = {area->GetId()};
                 }
                 copy.Read(page, request);
             }),
        Work("delete the text",
             [](CPageCopy& copy, const CPage& page, Tests::CChoices&) {
                 copy.GetDocument().GetProcessor().DeleteText({page}, nullptr, nullptr);
             }),
        Work("delete the layout",
             [](CPageCopy& copy, const CPage& page, Tests::CChoices&) {
                 copy.GetDocument().GetProcessor().DeleteLayout({page}, nullptr, nullptr);
             }),
        Work(
            "synthesise",
            [](CPageCopy& copy, const CPage& page, Tests::CChoices&) {
                copy.GetDocument().GetProcessor().SynthesizePages({page}, nullptr);
            },
            2),
        Edit(
            "type",
            [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                if (const auto text = ChooseText(*page, choices)) {
                    const auto length = static_cast<int32_t>(text->GetParagraphs()[0]->text.size());
                    const int32_t from = choices.Below(static_cast<std::size_t>(length));
                    const int32_t to = std::min(length, from + choices.Below(3));
                    text->Replace(0, from, to, choices.Of(std::vector<VObj::CUnicodeString>{u"", u"x", u"typed "}));
                }
            },
            4),
        Edit("format by hand",
             [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                 if (const auto text = ChooseText(*page, choices)) {
                     using enum TextLayout::ECharParam;
                     TextLayout::CCharParams look;
                     look.isBold = choices.Maybe();
                     look.size = 240;
                     const int32_t length = text->GetParagraphs()[0]->GetLength();
                     text->SetCharParams(0, 0, length, look,
                                         choices.Maybe() ? TextLayout::CCharParamSet{Bold, Size}
                                                         : TextLayout::CCharParamSet{Bold});
                 }
             }),
        Edit("type or remove a paragraph",
             [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                 const auto text = ChooseText(*page, choices);
                 if (text && choices.Maybe()) {
                     TextLayout::CParagraph typed;
                     typed.Append(u"A new one", {});
                     text->InsertParagraph(choices.Below(text->GetParagraphs().size()), typed);
                 } else if (text) {
                     text->RemoveParagraphs(0, 1);
                 }
             }),
        Edit(
            "draw a block",
            [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                const auto type = choices.Of(std::vector{Type::Text, Type::Text, Type::Table, Type::RasterPicture,
                                                         Type::AutoAnalysis, Type::Custom});
                const auto block = VObj::CreateObject<IBlockFactory>(u"Kavari.BlockFactory")->CreateNewBlock(type);
                block->SetRegion({ChoosePlace(choices)});
                page->GetLayout()->GetRootContainer().Add(*block);
            },
            3),
        Edit("resize a block",
             [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                 if (IBlock* const block = ChooseOuterBlock(*page, choices)) {
                     block->SetRegion({ChoosePlace(choices)});
                 }
             }),
        Edit("convert a block",
             [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                 IBlock* const block = ChooseOuterBlock(*page, choices);
                 const auto type = choices.Of(std::vector{Type::Text, Type::Table, Type::RasterPicture});
                 if (block != nullptr && block->GetType() != type) {
                     CLayoutSupport().ConvertBlock(*block, type);
                 }
             }),
        Edit(
            "set options of a block",
            [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                IBlock* const block = ChooseBlock(*page, choices);
                if (block == nullptr || block->GetType() != Type::Text) {
                    return;
                }
                ITextBlock& text = block->AsTextBlock();
                switch (choices.Below(4)) {
                    case 0:
                        text.GetOcrOptions().SetCellsCount(choices.Below(3));
                        break;
                    case 1: {
                        const auto creator = VObj::CreateObject<IOcrLanguageCreator>(u"Kavari.OcrLanguageCreator");
                        text.GetOcrOptions().SetLanguage(creator->CreateFromNames({u"German"}).Get());
                        break;
                    }
                    case 2:
                        text.GetTextBlockOptions().SetSkewCorrectionMode(
                            static_cast<TSkewCorrectionMode>(choices.Below(3)));
                        break;
                    default:
                        text.GetOcrOptions().Clear();
                        text.GetTextBlockOptions().Clear();
                }
            },
            2),
        Edit("delete a block",
             [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                 if (const IBlock* const block = ChooseOuterBlock(*page, choices)) {
                     IBlockCollection& blocks = page->GetLayout()->GetRootContainer();
                     blocks.DeleteAt(blocks.IndexOf(block->GetId()));
                 }
             }),
        Edit(
            "draw a line through a table",
            [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                IBlock* const block = ChooseOuterBlock(*page, choices);
                if (block == nullptr || block->GetType() != Type::Table) {
                    return;
                }
                ITableSeparators& lines = choices.Maybe() ? block->AsTableBlock().GetVerticalSeparators()
                                                          : block->AsTableBlock().GetHorizontalSeparators();
                const int32_t first = lines.GetAt(0)->GetPosition();
                const int32_t position = first + 1 + choices.Below(100);
                if (position < lines.GetAt(1)->GetPosition()) {
                    lines.Add(position);
                }
            },
            2),
        Edit("join or divide cells",
             [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                 IBlock* const block = ChooseOuterBlock(*page, choices);
                 if (block == nullptr || block->GetType() != Type::Table) {
                     return;
                 }
                 ITableCells& cells = block->AsTableBlock().GetCells();
                 const VObj::CRect grid{0, 0, block->AsTableBlock().GetVerticalSeparators().GetCount() - 1,
                                        block->AsTableBlock().GetHorizontalSeparators().GetCount() - 1};
                 if (choices.Maybe()) {
                     cells.SplitCells(grid);
                 } else if (const VObj::CRect upper{0, 0, grid.right, 1}; cells.CanMergeCells(upper)) {
                     cells.MergeCells(upper);
                 }
             }),
        Work("take over the blocks of a page",
             [](CPageCopy& copy, const CPage& page, Tests::CChoices& choices) {
                 const CPage source = choices.Of(copy.GetDocument().GetPages().GetAllPages());
                 const CDocumentPageLock lock(source);
                 copy.GetDocument().GetProcessor().LoadBlocks({page}, *source->GetLayout(), nullptr, nullptr);
             }),
        {"let go of the pictures",
         [](CPageCopy& copy, Tests::CChoices&) {
             for (const CPage& page : copy.GetDocument().GetPages().GetAllPages()) {
                 const CDocumentPageLock lock(page);
                 page->ResetImageDocumentToPlaceholder();
             }
         }},
        Edit("edit the picture",
             [](CPageCopy&, const CPage& page, Tests::CChoices& choices) {
                 using enum TImageOperation;
                 page->ModifyImage(choices.Of(std::vector{RotateClockwise, RotateUpsideDown, RotateCounterClockwise,
                                                          Invert, FlipVerticalAxis}),
                                   nullptr);
             }),
        Work("mark",
             [](CPageCopy& copy, const CPage& page, Tests::CChoices& choices) {
                 copy.GetDocument().GetPages().SetPagesMarkEvent({page}, choices.Maybe());
             }),
        Work("reset the text",
             [](CPageCopy& copy, const CPage&, Tests::CChoices&) {
                 if (copy.GetDocument().GetPages().GetCount() == 1) {  // others would have a step of their own
                     copy.GetDocument().GetProcessor().ResetDocumentText();
                 }
             }),
        {"read otherwise",
         [](CPageCopy& copy, Tests::CChoices& choices) {
             copy.GetDocument().GetOptions().GetOcrOptions()->SetSpeedQualityMode(
                 static_cast<TOcrSpeedQualityMode>(choices.Below(4)));
         }},
        Edit("mark what is out of date",
             [](CPageCopy&, const CPage& page, Tests::CChoices&) {
                 page->GetLayout();
                 page->UpdateOutOfDateBlocks();
             }),
        Work("split",
             [](CPageCopy& copy, const CPage& page, Tests::CChoices&) {
                 constexpr int32_t enough = 3;
                 if (copy.GetDocument().GetPages().GetCount() < enough) {
                     copy.Run(page, copy.GetDocument().GetProcessor().CreateProcessImageOperation(
                                        TImageOperation::Split, VObj::Make<CHalves>()));
                 }
             }),
    };
    return operations;
}

class PageSequences : public testing::Test {
protected:
    const Tests::CRegisteredClass reader{VObj::Creatable<CLengthReader>(u"Test.LengthReader")};

    static void Run(VObj::CUnicodeStringView recognizer, int count) {
        Tests::ExpectSameBothWays<CPageCopy>(AllOperations(),
                                             [recognizer](bool isSecond) -> std::unique_ptr<CPageCopy> {
                                                 return isSecond
                                                            ? std::unique_ptr<CPageCopy>(new CFreePage(recognizer))
                                                            : std::unique_ptr<CPageCopy>(new CHeldPage(recognizer));
                                             },
                                             {.count = count});
    }
};

TEST_F(PageSequences, AreTheSameHeldAndFree) {
    Run(u"Test.LengthReader", 3);
}

/// Takes so long that it runs only when somebody asks for many.
TEST_F(PageSequences, AreTheSameWithTheEngineItself) {
    Run(u"RecognizerSession", 0);
}

TEST_F(PageSequences, ReadWhatWasEditedBesideABlockThatWasRead) {
    CFreePage copy(u"Test.LengthReader");
    const CPage page = copy.GetDocument().GetPages().FindPage(1);
    copy.Read(page);
    CPageReadRequest other;
    {
        const CDocumentPageLock lock(page);
        GetBlocks(*page)[0]->SetRegion({{20, 20, 100, 100}});
        other.blockIds = {GetBlocks(*page)[1]->GetId()};
        GetBlocks(*page)[1]->SetRegion({{20, 120, 200, 260}});
    }
    copy.Read(page, other);
    copy.Read(page);
    const std::string read = copy.GetState();
    copy.Read(page, {.recognizesAnew = true});
    EXPECT_EQ(copy.GetState(), read);
}

TEST_F(PageSequences, ReadThePageAfterAnEmptyArea) {
    CFreePage copy(u"Test.LengthReader");
    const CPage page = copy.GetDocument().GetPages().FindPage(1);
    CPageReadRequest area;
    {
        const CDocumentPageLock lock(page);
        IBlock& block = Tests::AddBlock(*page, 1, Type::AutoAnalysis);
        block.SetRegion({{400, 20, 500, 100}});
        area.blockIds = {block.GetId()};
    }
    copy.Read(page, area);
    EXPECT_FALSE(page->HasSignificantBlocks());
    copy.Read(page);
    EXPECT_TRUE(page->HasSignificantBlocks());
}

}  // namespace
}  // namespace Kavari
