#include "OcrExport/Page/Selection.h"

#include "OcrExport/Page/BlockReading.h"
#include "OcrExport/Page/Grounds.h"
#include "OcrExport/Page/Paper.h"

#include <Synthesis/Params.h>

#include <VObj/Modules/ClassRegistry.h>

namespace OcrExport {

namespace {

using DocumentProcessing::IBlock;
using Export::CClipboardItem;
using TextLayout::CTextTableGrid;

VObj::CPtr<IBlock> FindBlock(const VObj::CPtr<IBlock>& block, const VObj::CGuid& id) {
    if (block->id == id) {
        return block;
    }
    VObj::CPtr<IBlock> found;
    if (const auto group = VObj::As<DocumentProcessing::IBlockGroup>(block)) {
        for (std::size_t i = 0; !found && i < group->children.size(); ++i) {
            found = FindBlock(group->children[i], id);
        }
    } else if (const auto table = VObj::As<DocumentProcessing::ITableBlock>(block)) {
        for (std::size_t i = 0; !found && i < table->GetCells().size(); ++i) {
            found = FindBlock(table->GetCells()[i].content, id);
        }
    }
    return found;
}

/// Copies selected elements into a storage and a layout of their own.
class CSelection {
public:
    explicit CSelection(const DocumentProcessing::ILayout& pageLayout) : source(pageLayout) {}

    void Add(const CClipboardItem& item) {
        const auto element = VObj::As<TextLayout::IPageElement>(item.element);
        VObj::Verify(element != nullptr);
        if (element->IsDeleted()) {
            return;
        }
        if (const auto text = VObj::As<TextLayout::IText>(element)) {
            AddText(text->GetId(), Cut(text->GetParagraphs(), item));
        } else if (const auto table = VObj::As<TextLayout::ITextTable>(element)) {
            AddTable(*table, item.cells);
        } else {
            AddWhole(*element);
        }
        const VObj::CPtr<IBlock> block = FindBlock(source.root, element->GetId());
        VObj::Verify(block != nullptr);
        auto& blocks = layout->root->children;
        if (std::ranges::find(blocks, block) == blocks.end()) {
            blocks.push_back(block);
        }
    }

    const VObj::CPtr<DocumentProcessing::ILayout> layout =
        VObj::CreateObject<DocumentProcessing::ILayout>(u"DocumentProcessing.Layout");
    const VObj::CPtr<TextLayout::ITextStorage> texts =
        VObj::CreateObject<TextLayout::ITextStorage>(u"Text.TextStorage");

private:
    const DocumentProcessing::ILayout& source;

    static TextLayout::CParagraphs Cut(const TextLayout::CParagraphs& paragraphs, const CClipboardItem& item) {
        TextLayout::CParagraphs cut;
        VObj::Verify(item.firstParagraph >= 0 && item.firstParagraph <= item.lastParagraph &&
                     item.lastParagraph < std::ssize(paragraphs));
        for (int32_t i = item.firstParagraph; i <= item.lastParagraph; ++i) {
            const TextLayout::CParagraph& whole = *paragraphs[static_cast<std::size_t>(i)];
            const int32_t from = i == item.firstParagraph ? item.firstCharacter : 0;
            const int32_t to = i == item.lastParagraph ? item.lastCharacter : whole.GetLength();
            VObj::Verify(from >= 0 && from <= to && to <= whole.GetLength());
            cut.push_back(std::make_shared<TextLayout::CParagraph>(whole.Part(from, to)));
        }
        return cut;
    }

    /// Several parts of one text follow each other.
    void AddText(const VObj::CGuid& id, const TextLayout::CParagraphs& added) {
        if (!texts->FindElement(id)) {
            texts->SetRecognizedText(id, {}, Synthesis::TParagraphExtraction::SingleLines);
        }
        const auto text = VObj::As<TextLayout::IText>(texts->FindElement(id));
        VObj::Verify(text != nullptr);
        TextLayout::CParagraphs all = text->GetParagraphs();
        std::erase_if(all, [](const auto& paragraph) { return paragraph->text.empty(); });
        all.insert(all.end(), added.begin(), added.end());
        text->SetParagraphs(std::move(all));
    }

    void AddWhole(TextLayout::IPageElement& element) {
        const VObj::CGuid id = element.GetId();
        if (const auto* const text = dynamic_cast<const TextLayout::IText*>(&element)) {
            AddText(id, text->GetParagraphs());
        } else if (const auto* const barcode = dynamic_cast<const TextLayout::ITextBarcode*>(&element)) {
            texts->SetBarcodeText(id, barcode->GetText());
        } else if (const auto* const picture = dynamic_cast<const TextLayout::ITextPicture*>(&element)) {
            texts->GetPicture(id)->SetRegion(*picture->GetRegion());
        }
    }

    /// Of a cell that reaches out of the selection, the part inside stays.
    void AddTable(const TextLayout::ITextTable& table, const VObj::CRect& cells) {
        const CTextTableGrid whole = table.GetGrid();
        VObj::Verify(!cells.IsEmpty() && cells.left >= 0 && cells.top >= 0 && cells.right < std::ssize(whole.columns) &&
                     cells.bottom < std::ssize(whole.rows));
        CTextTableGrid grid;
        grid.columns.assign(whole.columns.begin() + cells.left, whole.columns.begin() + cells.right + 1);
        grid.rows.assign(whole.rows.begin() + cells.top, whole.rows.begin() + cells.bottom + 1);
        for (const TextLayout::CTextTableCell& cell : whole.cells) {
            const VObj::CRect inside{std::max(cell.grid.left, cells.left), std::max(cell.grid.top, cells.top),
                                     std::min(cell.grid.right, cells.right), std::min(cell.grid.bottom, cells.bottom)};
            if (!inside.IsEmpty()) {
                grid.cells.push_back({{inside.left - cells.left, inside.top - cells.top, inside.right - cells.left,
                                       inside.bottom - cells.top},
                                      cell.content});
                AddWhole(*table.GetStorage().FindElement(cell.content));
            }
        }
        texts->SetTable(table.GetId(), std::move(grid));
    }
};

}  // namespace

CPage ReadSelection(const DocumentProcessing::ILayout& layout, const VObj::CArray<CClipboardItem>& items,
                    const CReadingRules& rules) {
    CSelection selection(layout);
    std::ranges::for_each(items, [&](const CClipboardItem& item) { selection.Add(item); });
    CPage page;
    const VObj::CRect rect = layout.root->region->GetBoundingRect();
    page.size = {std::max(rect.right, 1), std::max(rect.bottom, 1)};
    page.paper = GetOwnPaper(page.size, page.resolution);
    page.blocks = ReadBlocks({selection.layout, selection.texts}, rules, nullptr, page.resolution);
    if (rules.colorsCells) {
        ColorCells(page, false, rules.doubtfulBackground);
    }
    return page;
}

}  // namespace OcrExport
