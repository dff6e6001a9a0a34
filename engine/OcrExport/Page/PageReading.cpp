#include "OcrExport/Page/PageReading.h"

#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/FlowingText.h"
#include "OcrExport/Page/Grounds.h"
#include "OcrExport/Page/PictureLabels.h"
#include "OcrExport/Page/ScanPlaces.h"
#include "OcrExport/Page/Tables.h"
#include "Text/PlacedText.h"

#include <DocumentProcessing/IImageDocumentEditor.h>
#include <ImageDocument/Params.h>

#include <VObj/Errors/ExportErrors.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <cmath>
#include <ranges>
#include <set>

namespace OcrExport {

namespace {

using DocumentProcessing::EBlockKind;
using DocumentProcessing::IBlock;
using TextLayout::Blanks;
using TextLayout::CPlacedText;
using TextLayout::CRecognizedChar;
using VObj::CRect;

bool Touches(const CRect& a, const CRect& b) {
    return !a.IsEmpty() && !b.IsEmpty() && a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

/// Of two middle values the lesser one.
template <class T>
T Median(VObj::CArray<T> values) {
    const auto middle = values.begin() + (std::ssize(values) - 1) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

/// How high a character is seen upright, in parts of its font's size; 0 for one that tells nothing.
double GetHeightOf(char16_t unit) {
    constexpr VObj::CUnicodeStringView small = u"acemnorsuvwxz";
    constexpr VObj::CUnicodeStringView tall = u"bdfhklABCDEFGHIKLMNOPRSTUVWXYZ0123456789";
    constexpr double smallHeight = 0.48;
    constexpr double tallHeight = 0.71;
    return tall.find(unit) != tall.npos ? tallHeight : small.find(unit) != small.npos ? smallHeight : 0;
}

/// Lines on a page that is not quite straight rise or fall; so each word stands on a baseline of its own.
class CLineMeasure {
public:
    CLineMeasure(const CLine& measured, bool isUpright, bool hasFileFonts) : line(measured) {
        const auto heightOf = [&](const CRect& rect) {
            return isUpright ? rect.bottom - rect.top : rect.right - rect.left;
        };
        constexpr double frame = 1.2;
        constexpr double depth = 0.25;
        VObj::CArray<double> sizes;
        for (std::size_t i = 0; i < line.text.size(); ++i) {
            const double part = hasFileFonts ? frame : GetHeightOf(line.text[i]);
            if (part > 0 && !line.chars[i].rect.IsEmpty()) {
                sizes.push_back(heightOf(line.chars[i].rect) / part);
                feet.push_back(line.chars[i].rect);
                feet.back().bottom -= hasFileFonts ? std::lround(depth * sizes.back()) : 0;
            }
        }
        // Other scripts fill their lines.
        size = sizes.empty() ? 0.9 * heightOf(line.rect) : Median(std::move(sizes));
    }

    double GetSize() const { return size; }
    /// From the nearest characters that stand on it.
    int32_t GetBaseline(const CRect& word) const {
        VObj::CArray<int32_t> bottoms;
        for (const CRect& foot : feet) {
            if (foot.left < word.right && word.left < foot.right) {
                bottoms.push_back(foot.bottom);
            }
        }
        if (bottoms.empty()) {
            const auto distance = [&](const CRect& foot) { return std::abs(foot.left - word.left); };
            const auto nearest = std::ranges::min_element(feet, {}, distance);
            return nearest != feet.end() ? nearest->bottom : word.bottom - static_cast<int32_t>(size / 5);
        }
        return Median(std::move(bottoms));
    }

private:
    const CLine& line;
    double size = 0;
    VObj::CArray<CRect> feet;
};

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

/// Whether a separator belongs to a table or underlines a line of text.
bool IsPartOfOther(const CBlock& separator, std::span<const CBlock> blocks) {
    const CRect& rect = separator.rect;
    return std::ranges::any_of(blocks, [&](const CBlock& block) {
        if (block.content == EContent::Table) {
            return Touches(rect, block.rect);
        }
        return std::ranges::any_of(block.paragraphs, [&](const CParagraph& paragraph) {
            return std::ranges::any_of(paragraph.lines, [&](const CLine& line) {
                const int32_t height = line.rect.bottom - line.rect.top;
                const int32_t depth = rect.top - line.words.front().baseline;
                int32_t underlined = 0;  // a line without letters above it is a place to fill in
                for (const CWord& word : line.words) {
                    underlined +=
                        std::max(std::min(word.rect.right, rect.right) - std::max(word.rect.left, rect.left), 0);
                }
                return depth >= -height / 8 && depth < height / 2 && rect.left >= line.rect.left - height &&
                       rect.right <= line.rect.right + height && underlined * 2 > rect.right - rect.left;
            });
        });
    });
}

class CPageReader {
public:
    CPageReader(const CPageTexts& pageTexts, const CReadingRules& readingRules,
                const TextLayout::IStyleCollection* documentStyles, VObj::CArray<CRect> hidden, int32_t pageResolution,
                const CPageChanges& textChanges)
        : data(pageTexts),
          rules(readingRules),
          styles(documentStyles),
          hiddenTexts(std::move(hidden)),
          resolution(pageResolution),
          changes(textChanges) {}

    VObj::CArray<CBlock> Read() {
        if (data.layout == nullptr || data.texts == nullptr) {
            return {};
        }
        FindAsides();
        VObj::CArray<CBlock> found;
        Read(data.layout->root->children, found);
        if (rules.filtersSeparators) {
            VObj::CArray<CBlock> wanted;
            for (const CBlock& block : found) {
                if (block.content != EContent::Separator || !IsPartOfOther(block, found)) {
                    wanted.push_back(block);
                }
            }
            found = std::move(wanted);
        }
        if (rules.takesAsidesLast) {
            std::ranges::stable_partition(found, [](const CBlock& block) { return !block.isAside; });
        }
        return found;
    }

private:
    const CPageTexts& data;
    const CReadingRules& rules;
    const TextLayout::IStyleCollection* const styles;
    const VObj::CArray<CRect> hiddenTexts;
    const int32_t resolution;
    const CPageChanges changes;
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
                read.content = EContent::Picture;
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
                if (CParagraph own = ReadParagraph(*paragraph, read, FindRoom(*paragraph, read), place);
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
    }

    /// Analysis leaves the kind of lines open that it hasn't seen.
    static std::array<bool, CellSides.size()> FindBorders(const DocumentProcessing::ITableBlock& table,
                                                          const CRect& cell) {
        return {table.GetRowLineKind(cell.top, cell.left) >= 0, table.GetColumnLineKind(cell.left, cell.top) >= 0,
                table.GetRowLineKind(cell.bottom, cell.left) >= 0, table.GetColumnLineKind(cell.right, cell.top) >= 0};
    }

    void AddPlainText(VObj::CUnicodeStringView text, CBlock& read) const {
        TextLayout::CParagraph paragraph;
        paragraph.Append(text, {});
        if (CParagraph own = ReadParagraph(paragraph, read, read.rect, {});
            !own.lines.empty() && !IsHidden(read.rect)) {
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

    /// What somebody has typed stands in the room.
    CParagraph ReadParagraph(const TextLayout::CParagraph& source, const CBlock& block, const CRect& room,
                             const Export::CTextPosition& place) const {
        CParagraph read;
        read.format = source.format;
        if (!source.text.empty()) {
            TakeStyle(source.params.At(0).style, read);
            if (!IsSynthesised(source.params.At(0)) && IsRightToLeft(source.text)) {
                read.format.alignment = TextLayout::EAlignment::Right;
            }
        }
        const CPlacedText visible = FindVisible(PlaceText(source, room));
        const VObj::CUnicodeString& text = visible.paragraph.text;
        VObj::CArray<std::pair<int32_t, int32_t>> places;
        for (int32_t from = 0; from < visible.paragraph.GetLength();) {
            const auto end = static_cast<int32_t>(std::find_if(text.begin() + from, text.end(), TextLayout::IsLineEnd) -
                                                  text.begin());
            if (CLine line = ReadLine(visible, from, end, block); !line.words.empty()) {
                line.breaksWord = BreaksWord(visible.paragraph, end);
                read.lines.push_back(std::move(line));
                places.emplace_back(from, end);
            }
            from = end + 1;
        }
        if (!read.lines.empty()) {
            const CLooks looks(GetSize(read), rules);
            read.runs = MakeRuns(visible.paragraph, looks, rules, FindChanges(source, block, place));
            read.breaksWord = text.ends_with(LineHyphen);
            for (std::size_t i = 0; i < read.lines.size(); ++i) {
                const auto params = visible.paragraph.params.Part(places[i].first, places[i].second);
                for (const auto& run : params.GetRuns()) {
                    const auto letters =
                        VObj::CUnicodeStringView(read.lines[i].text)
                            .substr(static_cast<std::size_t>(run.begin), static_cast<std::size_t>(run.end - run.begin));
                    read.lines[i].params.Append(run.end - run.begin, looks.GetShown(run.value, letters));
                }
            }
        }
        return read;
    }

    /// None for what has no place in a text, and where something is hidden: nobody knows where old texts stood.
    VObj::CArray<CParagraphChange> FindChanges(const TextLayout::CParagraph& source, const CBlock& block,
                                               Export::CTextPosition from) const {
        VObj::CArray<CParagraphChange> found;
        if (changes.source == nullptr || from.paragraph < 0 || IsHidden(block.rect)) {
            return found;
        }
        from.page = changes.page;
        from.character = 0;
        Export::CTextPosition to = from;
        to.character = source.GetLength();
        for (const Export::CTrackedChange& change : changes.source->GetTrackedChanges(from, to)) {
            const auto isHere = [&](Export::CTextPosition position) {
                position.character = 0;
                return position == from;
            };
            if (isHere(change.begin) || isHere(change.end)) {
                const int32_t begin = isHere(change.begin) ? std::clamp(change.begin.character, 0, to.character) : 0;
                const int32_t end = isHere(change.end) ? change.end.character : to.character;
                CParagraphChange& own = found.emplace_back();
                own = {begin, std::clamp(end, begin, to.character), isHere(change.begin) ? change.text : u""};
                std::ranges::replace_if(own.oldText, TextLayout::IsLineEnd, u' ');
            }
        }
        std::ranges::stable_sort(found, {}, &CParagraphChange::begin);
        return found;
    }

    void TakeStyle(const VObj::CGuid& id, CParagraph& read) const {
        const auto ofCharacters = styles != nullptr ? styles->FindCharacterStyle(id) : std::nullopt;
        const auto style = ofCharacters ? styles->FindParagraphStyle(ofCharacters->paragraphStyle) : std::nullopt;
        if (style) {
            read.style = style->id;
            read.role = style->role;
            read.level = style->level;
        }
    }

    /// The size of text that was never synthesised: that of its letters, in half points.
    static int32_t GetSize(const CParagraph& read) {
        VObj::CArray<int32_t> sizes;
        std::ranges::transform(read.lines, std::back_inserter(sizes), &CLine::size);
        constexpr int32_t halfPoint = 10;
        return std::max((Median(std::move(sizes)) + halfPoint / 2) / halfPoint * halfPoint, 4 * halfPoint);
    }

    CLine ReadLine(const CPlacedText& source, int32_t from, int32_t to, const CBlock& block) const {
        CLine line;
        line.text = source.paragraph.text.substr(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from));
        line.chars.assign(source.chars.begin() + from, source.chars.begin() + to);
        if (line.text.ends_with(LineHyphen) && IsSynthesised(source.paragraph.params.At(to - 1))) {
            line.text.back() = u'-';
        }
        for (const CRecognizedChar& character : line.chars) {
            Unite(line.rect, character.rect);
        }
        AddWords(line, block);
        for (CWord& word : line.words) {
            TakeKnowledge(source.paragraph, from, line, word);
        }
        return line;
    }

    void AddWords(CLine& line, const CBlock& block) const {
        using DocumentProcessing::ETurn;
        const bool isUpright = block.turn != ETurn::Clockwise && block.turn != ETurn::CounterClockwise;
        const CLineMeasure measure(line, isUpright, block.hasFileFonts);
        line.size = static_cast<int32_t>(std::lround(measure.GetSize() * 1440 / resolution));
        for (std::size_t at = line.text.find_first_not_of(Blanks); at != line.text.npos;) {
            const std::size_t end = std::min(line.text.find_first_of(Blanks, at), line.text.size());
            CWord& word = line.words.emplace_back();
            word.begin = static_cast<int32_t>(at);
            word.end = static_cast<int32_t>(end);
            int32_t confidence = 0;
            for (std::size_t i = at; i < end; ++i) {
                Unite(word.rect, line.chars[i].rect);
                confidence += line.chars[i].confidence;
            }
            word.confidence = confidence / (word.end - word.begin);
            word.baseline = measure.GetBaseline(word.rect);
            at = line.text.find_first_not_of(Blanks, end);
        }
    }

    /// What recognition knows of a word of a line, which begins there in the paragraph.
    void TakeKnowledge(const TextLayout::CParagraph& source, int32_t lineStart, CLine& line, CWord& word) const {
        const TextLayout::CRecognizedPlace place = source.places.At(lineStart + word.begin);
        const auto* const known = place.text != nullptr ? place.text->FindWord(place.position) : nullptr;
        if (known != nullptr) {
            word.language = place.text->languages[static_cast<std::size_t>(known->language)];
        }
        for (int32_t i = lineStart + word.begin; i < lineStart + word.end; i = source.params.GetRun(i).end) {
            word.isDoubtful = word.isDoubtful || source.params.GetRun(i).value.isSuspicious;
        }
        if (data.readings == nullptr || place.text == nullptr) {
            return;
        }
        const TextLayout::CReadings& others = data.readings->GetReadings(place.text->id);
        const auto take = [&](const VObj::CArray<TextLayout::CReading>& from, int32_t end,
                              VObj::CArray<TextLayout::CReading>& to) {
            using TextLayout::CReading;
            for (auto reading = std::ranges::lower_bound(from, place.position, {}, &CReading::position);
                 reading != from.end() && reading->position < end; ++reading) {
                to.push_back({reading->position - place.position + word.begin, reading->text, reading->quality});
            }
        };
        take(others.ofWords, place.position + 1, line.readings.ofWords);
        take(others.ofChars, place.position + word.end - word.begin, line.readings.ofChars);
    }

    CPlacedText FindVisible(CPlacedText source) const {
        return hiddenTexts.empty() ? source : RemoveHidden(source, [&](const CRect& rect) { return IsHidden(rect); });
    }
    bool IsHidden(const CRect& rect) const {
        return std::ranges::any_of(hiddenTexts, [&](const CRect& hidden) { return Touches(rect, hidden); });
    }
};

void PaintOver(CPage& page, const Image::CPaintRegions& regions) {
    const CRect whole{0, 0, page.size.width, page.size.height};
    bool isNeeded = false;
    for (const Image::CRegionFill& fill : regions.fills) {
        if (!fill.region->IsEmpty() && !whole.IncludesRect(fill.region->GetBoundingRect())) {
            VObj::GenerateCheck(VObj::ERR_EXPORT_HIDDEN_OUTSIDE_PAGE, VObj::UnicodeStr(page.number));
        }
        isNeeded = isNeeded || !fill.region->IsEmpty();
    }
    if (isNeeded && page.picture != nullptr) {
        const auto editor =
            VObj::CreateObject<ImageDocument::IImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor");
        page.picture = editor->Paint(page.picture, regions);
        VObj::Verify(page.picture != nullptr);
    }
}

}  // namespace

/// The page's picture as it is, where nobody knows how to make another one that its texts lie on.
static VObj::CPtr<ImageDocument::IImageDocument> RecreatePicture(TextLayout::IPageData& data) {
    const auto source = data.GetSourceImageDocument();
    const ImageDocument::CDocumentCreationParams* const params = data.GetImageDocumentCreationParams();
    if (source != nullptr && params != nullptr) {
        const auto made =
            VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
                ->Create(source->GetImage(), VObj::Make<ImageDocument::IDocumentCreationParams>(*params).Get());
        if (made.size() == 1 && made.front()->GetSize() == data.GetImageSize()) {
            return made.front();
        }
    }
    return data.GetImageDocument();
}

CPage ReadPicture(TextLayout::IPageData& data, int32_t number, const CReadingRules& rules, const CHiddenParts& hidden) {
    CPage page;
    page.number = number;
    page.size = data.GetImageSize();
    page.resolution = data.GetImageResolution() > 0 ? data.GetImageResolution() : page.resolution;
    if (page.size.width <= 0 || page.size.height <= 0) {  // A4, where nobody knows better
        page.size = {page.resolution * 827 / 100, page.resolution * 1169 / 100};
    }
    page.picture = rules.recreatesPicture ? RecreatePicture(data) : data.GetImageDocument();
    page.pictureRect = {0, 0, page.size.width, page.size.height};
    page.converter = data.GetCoordinatesConverter();
    PaintOver(page, hidden.regions);
    return page;
}

VObj::CArray<CBlock> ReadBlocks(const CPageTexts& source, const CReadingRules& rules,
                                const TextLayout::IStyleCollection* styles, int32_t resolution,
                                VObj::CArray<CRect> hidden, const CPageChanges& changes) {
    return CPageReader(source, rules, styles, std::move(hidden), resolution, changes).Read();
}

CPage ReadPage(TextLayout::IPageData& data, int32_t number, const CReadingRules& rules,
               const TextLayout::IStyleCollection* styles, const CHiddenParts& hidden, const CPageChanges& changes) {
    CPage page = ReadPicture(data, number, rules, hidden);
    VObj::CArray<CRect> hiddenTexts;
    if (!hidden.keepsText) {
        for (const Image::CRegionFill& fill : hidden.regions.fills) {
            hiddenTexts.insert(hiddenTexts.end(), fill.region->GetRects().begin(), fill.region->GetRects().end());
        }
    }
    const CPageTexts source{data.GetLayout(), data.GetTextStorage(),
                            rules.takesReadings ? data.GetTextVariantsStorage() : nullptr,
                            data.GetPageStructureForRead(), rules.takesLabels ? ReadPictureLabels(data) : nullptr};
    const bool isBound = source.structure == nullptr || source.structure->IsReady();
    if (!isBound) {  // nothing is asked for but what stands on the page
        source.structure->Bind(source.texts,
                               VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData"));
    }
    const VObj::CRollback detaching([&] {
        if (!isBound) {
            source.structure->Detach();
        }
    });
    page.blocks = ReadBlocks(source, rules, styles, page.resolution, std::move(hiddenTexts), changes);
    if (rules.colorsCells) {
        const bool asSeen = rules.keepsColors && rules.backgroundColors == Kavari::TBackgroundColorMode::Color;
        ColorCells(page, asSeen, rules.doubtfulBackground);
    }
    if (rules.usesScanPlaces && page.converter != nullptr) {
        MoveToScan(page, *page.converter);
    }
    return page;
}

}  // namespace OcrExport
