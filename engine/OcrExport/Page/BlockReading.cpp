#include "OcrExport/Page/BlockReading.h"

#include "OcrExport/Page/DrawnLines.h"
#include "OcrExport/Page/ParagraphReading.h"
#include "Text/PlacedText.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace OcrExport {

namespace {

using DocumentProcessing::EBlockKind;
using DocumentProcessing::IBlock;
using VObj::CRect;

/// None for a rectangle. What lies between two parts of a region that stand side by side is taken in.
VObj::CArray<VObj::CPoint> MakeOutline(const Image::IRegion& region) {
    VObj::CArray<CRect> bands;
    for (const CRect& rect : region.GetRects()) {
        if (!bands.empty() && rect.top < bands.back().bottom) {
            Unite(bands.back(), rect);
        } else {
            bands.push_back(rect);
        }
    }
    VObj::CArray<VObj::CPoint> outline;
    if (bands.size() > 1) {
        for (const CRect& band : bands) {
            outline.insert(outline.end(), {{band.right, band.top}, {band.right, band.bottom}});
        }
        for (const CRect& band : std::views::reverse(bands)) {
            outline.insert(outline.end(), {{band.left, band.bottom}, {band.left, band.top}});
        }
    }
    return outline;
}

/// Whether upright lines end at both ends of a level one.
bool JoinsSides(const CRect& line, std::span<const CBlock> blocks) {
    const auto hasSide = [&](int32_t CRect::*end) {
        return std::ranges::any_of(blocks, [&](const CBlock& other) {
            const CRect& side = other.rect;
            const int32_t near = std::min(side.bottom - side.top, line.right - line.left) / 20;
            return other.IsUprightLine() && std::abs(side.bottom - line.bottom) <= near &&
                   std::abs(side.*end - line.*end) <= near;
        });
    };
    return hasSide(&CRect::left) && hasSide(&CRect::right);
}

/// Whether a separator is the lower line of a box, whose text it doesn't underline.
bool EndsBox(const CRect& line, std::span<const CBlock> blocks) {
    return JoinsSides(line, blocks) || std::ranges::any_of(blocks, [&](const CBlock& other) {
               const CRect& rect = other.rect;
               const int32_t near = (rect.right - rect.left) / 50;
               return other.content == EContent::Separator && rect.bottom < line.top &&
                      line.top - rect.bottom < (rect.right - rect.left) / 2 &&
                      std::abs(rect.left - line.left) <= near && std::abs(rect.right - line.right) <= near;
           });
}

/// The words above a separator that underlines them. One without letters above most of it is a place to fill in, and
/// one as thick as strokes never are is a bar, as of a chart.
struct CUnderlined {
    /// As a part of their line, which is empty where there are none.
    VObj::CInterval part;
    /// Whether the separator is longer, as under what was filled in.
    bool isLonger = false;
    /// Whether the separator was seen with their letters.
    bool isKnown = false;
};
CUnderlined FindUnderlined(const CRect& separator, const CLine& line, int32_t resolution) {
    const int32_t height = line.rect.bottom - line.rect.top;
    const int32_t depth = separator.top - line.words.front().baseline;
    VObj::CInterval part;
    int32_t end = 0;
    int32_t underlined = 0;
    for (const CWord& word : line.words) {
        const int32_t common = std::min(word.rect.right, separator.right) - std::max(word.rect.left, separator.left);
        if (common > 0) {
            underlined += common;
            part = {part.end == 0 ? word.begin : part.begin, word.end};
            end = std::max(end, word.rect.right);
        }
    }
    const int32_t thickness = separator.bottom - separator.top;
    const bool isBar = thickness * 4 > height && thickness * 30 > resolution;
    const bool isUnderlined =
        !isBar && depth >= -height / 8 && depth < height / 2 && separator.left >= line.rect.left - height &&
        separator.right <= line.rect.right + height && underlined * 2 > separator.right - separator.left;
    return isUnderlined ? CUnderlined{part, separator.right > end + height, line.params.At(part.begin).isUnderlined}
                        : CUnderlined();
}

/// Whether a line lies between the lines of a text.
bool LiesInText(const CRect& line, const CBlock& block) {
    const auto isAbove = [&](const CParagraph& paragraph) { return paragraph.lines.front().rect.bottom <= line.top; };
    const auto isBelow = [&](const CParagraph& paragraph) { return paragraph.lines.back().rect.top >= line.bottom; };
    return std::ranges::any_of(block.paragraphs, isAbove) && std::ranges::any_of(block.paragraphs, isBelow) &&
           line.left >= block.rect.left && line.right <= block.rect.right;
}

/// Whether an upright line, as between the labels of a page and its texts, goes on far above a table or below it.
bool GoesOnBeyond(const CBlock& table, const CRect& line, int32_t resolution) {
    const int32_t outside = std::max(table.rect.top - line.top, 0) + std::max(line.bottom - table.rect.bottom, 0);
    return !table.hasLines && line.bottom - line.top > line.right - line.left && outside >= resolution;
}

/// Whether a separator belongs to a table, lies in a text or underlines a line of it, which then is so.
bool TakeIntoOther(const CRect& separator, std::span<CBlock> blocks, int32_t resolution) {
    for (CBlock& block : blocks) {
        if (block.content == EContent::Table && Touches(separator, block.rect) &&
            !GoesOnBeyond(block, separator, resolution)) {
            return true;
        }
        if (LiesInText(separator, block)) {
            return true;
        }
        for (CParagraph& paragraph : block.paragraphs) {
            for (const CLine& line : paragraph.lines) {
                const CUnderlined words = FindUnderlined(separator, line, resolution);
                if (words.part.begin < words.part.end && (words.isKnown || !EndsBox(separator, blocks))) {
                    if (words.isLonger) {  // other underlines were seen with their letters
                        Underline(words.part, paragraph);
                    }
                    return true;
                }
            }
        }
    }
    return false;
}

class CPageReader {
public:
    CPageReader(const CPageTexts& pageTexts, const CReadingRules& readingRules,
                const TextLayout::IStyleCollection* documentStyles, VObj::CArray<CRect> hidden, int32_t pageResolution,
                const CPageChanges& textChanges)
        : data(pageTexts),
          rules(readingRules),
          resolution(pageResolution),
          paragraphs({pageTexts.readings.Get(), readingRules, documentStyles, std::move(hidden), pageResolution,
                      textChanges}) {}

    VObj::CArray<CBlock> Read() {
        if (data.layout == nullptr || data.texts == nullptr) {
            return {};
        }
        FindAsides();
        VObj::CArray<CBlock> found;
        Read(data.layout->root->children, found);
        if (rules.filtersSeparators) {
            VObj::CArray<bool> areTaken;
            for (const CBlock& block : found) {
                areTaken.push_back(block.content == EContent::Separator &&
                                   !(rules.keepsBlanks && IsFilledIn(block.rect, found)) &&
                                   TakeIntoOther(block.rect, found, resolution));
            }
            std::size_t place = 0;
            std::erase_if(found, [&](const CBlock&) { return areTaken[place++]; });
        }
        if (rules.takesAsidesLast) {
            std::ranges::stable_partition(found, [](const CBlock& block) { return !block.isAside; });
        }
        return found;
    }

private:
    const CPageTexts& data;
    const CReadingRules& rules;
    const int32_t resolution;
    const CParagraphReader paragraphs;
    VObj::CMap<VObj::CGuid, VObj::CArray<TextLayout::CStructureEntry>> asides;
    /// Of the blocks that were read, wanted or not.
    int32_t blockCount = 0;

    void FindAsides() {
        if (data.structure == nullptr || !data.structure->IsReady()) {
            return;
        }
        for (const TextLayout::CStructureElement& element : data.structure->GetContent().elements) {
            for (const auto& item : element.items) {
                for (const TextLayout::CStructureEntry& entry : item) {
                    asides[entry.text].push_back(entry);
                }
            }
        }
    }

    void Read(const VObj::CArray<VObj::CPtr<IBlock>>& blocks, VObj::CArray<CBlock>& found) {
        for (const VObj::CPtr<IBlock>& block : blocks) {
            if (const auto group = VObj::As<DocumentProcessing::IBlockGroup>(block)) {
                Read(group->children, found);
            } else {
                for (CBlock& part : Divide(Read(*block, {.page = {}, .block = blockCount++}))) {
                    if (IsWanted(part)) {
                        found.push_back(std::move(part));
                    }
                }
            }
        }
    }

    /// Running titles and notes may stand in one block with the text between them. Each becomes a block of its own.
    static VObj::CArray<CBlock> Divide(CBlock block) {
        if (block.content != EContent::Text || block.isRunningTitle) {
            return {std::move(block)};
        }
        VObj::CArray<CParagraph> all = std::exchange(block.paragraphs, {});
        const auto isText = [](const CParagraph& paragraph) {
            return paragraph.role != TextLayout::EStyleRole::RunningTitle;
        };
        const auto begin = std::ranges::find_if(all, isText);
        const auto end = std::find_if(all.rbegin(), std::make_reverse_iterator(begin), isText).base();

        VObj::CArray<CBlock> parts(4, block);
        CBlock& above = parts[0];
        CBlock& text = parts[1];
        CBlock& aside = parts[2];
        CBlock& below = parts[3];
        above.isRunningTitle = below.isRunningTitle = aside.isAside = true;
        for (auto each = all.begin(); each != all.end(); ++each) {
            CBlock& part = each < begin ? above : each >= end ? below : each->isAside ? aside : text;
            part.paragraphs.push_back(std::move(*each));
        }
        for (CBlock& part : parts) {
            if (part.paragraphs.size() < all.size()) {
                FitToLines(part);
            }
        }
        return parts;
    }

    bool IsWanted(const CBlock& block) const {
        switch (block.content) {
            case EContent::Text:
                return !block.paragraphs.empty() && !rules.tablesOnly &&
                       (!block.isRunningTitle || rules.keepsRunningTitles);
            case EContent::Table:
                return !block.cells.empty();
            case EContent::Picture:
                return rules.keepsPictures && !rules.tablesOnly;
            default:
                return rules.keepsSeparators && !rules.tablesOnly;
        }
    }

    static DocumentProcessing::ETurn GetTurn(const IBlock& block) {
        using DocumentProcessing::ETurn;
        const auto* const text = dynamic_cast<const DocumentProcessing::ITextBlock*>(&block);
        return text == nullptr || text->graphic.turn == ETurn::Unknown ? ETurn::None : text->graphic.turn;
    }

    /// For a text on an upright page, of which nobody says it: its letters stand above each other. Those of Chinese and
    /// Japanese texts may, too, but are upright.
    static DocumentProcessing::ETurn FindTurn(const TextLayout::CParagraphs& paragraphs) {
        using DocumentProcessing::ETurn;
        constexpr char16_t firstIdeograph = u'\u2E80';
        int32_t level = 0;
        int32_t upwards = 0;
        int32_t downwards = 0;
        for (const auto& paragraph : paragraphs) {
            for (const auto& run : paragraph->places.GetRuns()) {
                for (int32_t i = 1; run.value.text != nullptr && i < run.end - run.begin; ++i) {
                    const auto at = static_cast<std::size_t>(run.value.position + i);
                    const CRect& last = run.value.text->chars[at - 1].rect;
                    const CRect& next = run.value.text->chars[at].rect;
                    if (!last.IsEmpty() && !next.IsEmpty() && run.value.text->text[at] < firstIdeograph) {
                        const int32_t x = std::abs(next.left + next.right - last.left - last.right);
                        const int32_t y = next.top + next.bottom - last.top - last.bottom;
                        ++(std::abs(y) <= x ? level : y < 0 ? upwards : downwards);
                    }
                }
            }
        }
        constexpr int32_t fewLetters = 4;
        return upwards > std::max(3 * (level + downwards), fewLetters)   ? ETurn::Clockwise
               : downwards > std::max(3 * (level + upwards), fewLetters) ? ETurn::CounterClockwise
                                                                         : ETurn::None;
    }

    CBlock Read(const IBlock& block, const Export::CTextPosition& place) const {
        CBlock read;
        read.id = block.id;
        read.rect = read.onPicture = block.region->GetBoundingRect();
        read.outline = MakeOutline(*block.region);
        read.turn = GetTurn(block);
        switch (block.GetKind()) {
            case EBlockKind::RasterPicture:
            case EBlockKind::VectorPicture:
                read.content = rules.keepsPictures ? EContent::Picture : EContent::Text;
                if (data.labels != nullptr) {
                    ReadElement(*data.labels, block.id, read, place);
                }
                break;
            case EBlockKind::Separator:
                read.content = EContent::Separator;
                break;
            case EBlockKind::Checkmark:
                AddPlainText(dynamic_cast<const DocumentProcessing::ICheckmarkBlock&>(block).state == 1 ? u"☒" : u"☐",
                             read);
                break;
            default:
                ReadElement(*data.texts, block.id, read, place);
        }
        if (read.content == EContent::Table) {
            CompleteCells(block, read);
        }
        return read;
    }

    void ReadElement(TextLayout::ITextStorage& texts, const VObj::CGuid& id, CBlock& read,
                     Export::CTextPosition place) const {
        const VObj::CPtr<TextLayout::IPageElement> element = texts.FindElement(id);
        if (const auto table = VObj::As<TextLayout::ITextTable>(element)) {
            ReadTable(table->GetGrid(), read, place);
        } else if (const auto text = VObj::As<TextLayout::IText>(element)) {
            read.isRunningTitle = text->GetTextKind() == TextLayout::ETextKind::RunningTitle;
            read.hasFileFonts = text->HasFileFonts();
            if (read.turn == DocumentProcessing::ETurn::None) {
                read.turn = FindTurn(text->GetParagraphs());
            }
            const auto entries = asides.find(id);
            for (const auto& paragraph : text->GetParagraphs()) {
                ++place.paragraph;
                if (CParagraph own = paragraphs.Read(*paragraph, read, FindRoom(*paragraph, read), place);
                    !own.lines.empty()) {
                    own.isAside = entries != asides.end() &&
                                  std::ranges::any_of(entries->second,
                                                      [&](const auto& entry) { return entry.Includes(*paragraph); });
                    read.paragraphs.push_back(std::move(own));
                }
            }
        } else if (const auto barcode = VObj::As<TextLayout::ITextBarcode>(element); barcode && !rules.showsCodes) {
            AddPlainText(barcode->GetText(), read);
        } else if (barcode || VObj::As<TextLayout::ITextPicture>(element)) {
            read.content = EContent::Picture;
        }
    }

    void ReadTable(const TextLayout::CTextTableGrid& grid, CBlock& read, Export::CTextPosition place) const {
        read.content = EContent::Table;
        read.columns = grid.columns;
        read.rows = grid.rows;
        for (const TextLayout::CTextTableCell& cell : grid.cells) {
            const auto column = [&](int32_t i) { return grid.columns[static_cast<std::size_t>(i)]; };
            const auto row = [&](int32_t i) { return grid.rows[static_cast<std::size_t>(i)]; };
            CTableCell& own = read.cells.emplace_back(CTableCell{cell.grid, {}});
            own.content.id = cell.content;
            own.content.rect = own.content.onPicture = {column(cell.grid.left), row(cell.grid.top),
                                                        column(cell.grid.right), row(cell.grid.bottom)};
            ++place.cell;
            ReadElement(*data.texts, cell.content, own.content, place);
        }
    }
    /// Which borders cells have, how they are turned, and which of them are pictures, is known to the layout: the
    /// page's texts may have an empty text for a picture.
    static void CompleteCells(const IBlock& block, CBlock& read) {
        const auto* const table = dynamic_cast<const DocumentProcessing::ITableBlock*>(&block);
        if (table == nullptr || table->GetCells().size() != read.cells.size()) {
            return;
        }
        for (std::size_t i = 0; i < read.cells.size(); ++i) {
            read.cells[i].borders = FindBorders(*table, table->GetCells()[i].place);
            read.hasLines =
                read.hasLines && std::ranges::find(read.cells[i].borders, false) == read.cells[i].borders.end();
            const IBlock& content = *table->GetCells()[i].content;
            CBlock& cell = read.cells[i].content;
            if (const DocumentProcessing::ETurn turn = GetTurn(content); turn != DocumentProcessing::ETurn::None) {
                cell.turn = turn;
            }
            const bool isPicture =
                content.GetKind() == EBlockKind::RasterPicture || content.GetKind() == EBlockKind::VectorPicture;
            if (isPicture && cell.paragraphs.empty()) {
                cell.content = EContent::Picture;
            }
        }
        if (!read.hasLines) {
            RemoveUnderlinesFromBorders(read);
        }
    }

    /// Whether a cell ends with underscores, to write on, that take most of its width.
    static bool EndsWithBlank(const CBlock& cell) {
        const CParagraph& last = cell.paragraphs.back();
        if (!last.GetText().ends_with(u"___")) {
            return false;
        }
        const CRect blank = last.lines.back().words.back().rect;
        return (blank.right - blank.left) * 5 > (cell.rect.right - cell.rect.left) * 3;
    }

    /// Underscores at the end of a cell look like a border below it, and so does the line below a link, where no cell
    /// beside it has one.
    static void RemoveUnderlinesFromBorders(CBlock& table) {
        const auto isUnderlined = [&](const CTableCell& cell) {
            const auto hasLine = [&](const CTableCell& other) {
                return &other != &cell && other.grid.bottom == cell.grid.bottom && other.borders[BottomSide];
            };
            return std::ranges::all_of(cell.content.paragraphs.back().runs,
                                       [](const CRun& run) { return run.params.isUnderlined; }) &&
                   std::ranges::none_of(table.cells, hasLine);
        };
        for (CTableCell& cell : table.cells) {
            if (cell.content.paragraphs.empty() || !cell.borders[BottomSide] ||
                (!EndsWithBlank(cell.content) && !isUnderlined(cell))) {
                continue;
            }
            cell.borders[BottomSide] = false;
            for (CTableCell& below : table.cells) {
                if (below.grid.top == cell.grid.bottom && below.grid.left == cell.grid.left) {
                    below.borders[TopSide] = false;
                }
            }
        }
    }

    /// Analysis leaves the kind of lines open that it hasn't seen. Beside merged cells there may be several parts of
    /// one: where some are missing, only the cells on the other side have theirs.
    static std::array<bool, CellSides.size()> FindBorders(const DocumentProcessing::ITableBlock& table,
                                                          const CRect& cell) {
        const auto isRow = [&](int32_t line) {
            return std::ranges::all_of(std::views::iota(cell.left, cell.right),
                                       [&](int32_t column) { return table.GetRowLineKind(line, column) >= 0; });
        };
        const auto isColumn = [&](int32_t line) {
            return std::ranges::all_of(std::views::iota(cell.top, cell.bottom),
                                       [&](int32_t row) { return table.GetColumnLineKind(line, row) >= 0; });
        };
        return {isRow(cell.top), isColumn(cell.left), isRow(cell.bottom), isColumn(cell.right)};
    }

    void AddPlainText(VObj::CUnicodeStringView text, CBlock& read) const {
        TextLayout::CParagraph paragraph;
        paragraph.Append(text, {});
        if (CParagraph own = paragraphs.Read(paragraph, read, read.rect, {});
            !own.lines.empty() && !paragraphs.IsHidden(read.rect)) {
            read.paragraphs.push_back(std::move(own));
        }
    }

    /// A paragraph that somebody has typed stands below the one before it, in letters of the size that it has, or of
    /// the usual one.
    CRect FindRoom(const TextLayout::CParagraph& source, const CBlock& block) const {
        if (source.text.empty() || block.turn > DocumentProcessing::ETurn::None || TextLayout::FindFirstRect(source)) {
            return block.rect;
        }
        constexpr int32_t usualSize = 210;
        const int32_t own = source.params.At(0).size;
        const int32_t size = own > 0 ? own * resolution / 1440
                                     : std::min(usualSize * resolution / 1440, block.rect.bottom - block.rect.top);
        const int32_t top =
            block.paragraphs.empty() ? block.rect.top : block.paragraphs.back().lines.back().rect.bottom;
        const int32_t right = std::min(block.rect.right, block.rect.left + source.GetLength() * size / 2);
        return {block.rect.left, top + size / 4, right, top + size};
    }
};

}  // namespace

VObj::CArray<CBlock> ReadBlocks(const CPageTexts& source, const CReadingRules& rules,
                                const TextLayout::IStyleCollection* styles, int32_t resolution,
                                VObj::CArray<CRect> hidden, const CPageChanges& changes) {
    return CPageReader(source, rules, styles, std::move(hidden), resolution, changes).Read();
}

}  // namespace OcrExport
