#include "OcrExport/Page/NamedEntries.h"

#include "OcrExport/Page/Columns.h"
#include "OcrExport/Page/SideBySide.h"

namespace OcrExport {

namespace {

using CTexts = VObj::CArray<CBlock>;

const VObj::CRect& GetFirstLine(const CBlock& text) {
    return text.paragraphs.front().lines.front().rect;
}

bool IsBeside(const VObj::CRect& line, const VObj::CRect& other) {
    const int32_t middle = (line.top + line.bottom) / 2;
    return middle >= other.top && middle <= other.bottom;
}

/// Whether it ends at the right of its column, or with a colon.
bool IsName(const CBlock& text) {
    const CParagraph& paragraph = text.paragraphs.front();
    return paragraph.format.alignment == TextLayout::EAlignment::Right || paragraph.GetText().ends_with(u':');
}

bool HasTextsOnly(const CBand::CColumn& column) {
    return std::ranges::all_of(column.blocks,
                               [](const CBlock* block) { return IsPlainText(*block) && !block->isAside; });
}

/// Each paragraph of a column as a text of its own, from top to bottom.
CTexts Separate(const CBand::CColumn& column) {
    CTexts texts;
    for (const CBlock* const block : column.blocks) {
        for (const CParagraph& paragraph : block->paragraphs) {
            CBlock& text = texts.emplace_back(*block);
            text.paragraphs = {paragraph};
            FitToLines(text);
        }
    }
    std::ranges::stable_sort(texts, {}, [](const CBlock& text) { return text.rect.top; });
    return texts;
}

void Append(CBlock& text, const CBlock& next) {
    if (text.paragraphs.empty()) {
        text = next;
    } else {
        text.paragraphs.push_back(next.paragraphs.front());
        FitToLines(text);
    }
}

/// The left one of two columns as names of what stands in the right one.
class CNamedEntries {
public:
    explicit CNamedEntries(const CBand& band) {
        if (band.columns.size() == 2 && HasTextsOnly(band.columns[0]) && HasTextsOnly(band.columns[1])) {
            names = Separate(band.columns[0]);
            texts = Separate(band.columns[1]);
            areNames = std::ranges::all_of(names, IsName);
            areEntries = (areNames || AreMuchShorter()) && FindEntries();
        }
    }

    /// A table for the entries below each heading, and these; nothing where both columns are texts of their own.
    CTexts MakeTables(Kavari::CBlockColor ofDoubts) const {
        constexpr std::size_t mostLines = 30;
        CTexts made;
        for (auto begin = entries.begin(); areEntries && begin != entries.end();) {
            const auto end = std::ranges::find(begin, entries.end(), true, &CEntry::isHeading);
            VObj::CArray<const CBlock*> parts;
            for (const CEntry& entry : std::span(begin, end)) {
                for (const CBlock* const part : {&entry.name, &entry.text}) {
                    if (!part->paragraphs.empty()) {
                        parts.push_back(part);
                    }
                }
            }
            VObj::COptional<CBlock> table = MakeTableOfTexts(parts, ofDoubts, mostLines);
            if (!parts.empty() && !table) {
                return {};
            }
            if (table) {
                made.push_back(std::move(*table));
            }
            if (end != entries.end()) {
                made.push_back(end->name);
            }
            begin = end == entries.end() ? end : end + 1;
        }
        return made;
    }

private:
    /// One at the top of a page may go on from the last one, without a name.
    struct CEntry {
        int32_t top = 0;
        CBlock name;
        CBlock text;
        /// One that stands between entries, with nothing beside it.
        bool isHeading = false;
    };

    // Their paragraphs, from top to bottom.
    CTexts names;
    CTexts texts;
    VObj::CArray<CEntry> entries;
    bool areNames = false;
    bool areEntries = false;

    /// As years are, or the numbers of lines.
    bool AreMuchShorter() const {
        const auto count = [](const CTexts& all) {
            std::size_t letters = 0;
            std::ranges::for_each(all,
                                  [&](const CBlock& text) { letters += text.paragraphs.front().GetText().size(); });
            return letters;
        };
        const auto measure = [](const CTexts& all) {
            VObj::CRect place;
            std::ranges::for_each(all, [&](const CBlock& text) { Unite(place, text.rect); });
            return place.right - place.left;
        };
        return 4 * count(names) < count(texts) && 2 * measure(names) < measure(texts);
    }

    /// Answers whether each name begins beside a text.
    bool FindEntries() {
        constexpr std::ptrdiff_t fewest = 3;
        for (const CBlock& name : names) {
            const VObj::CRect& line = GetFirstLine(name);
            const bool goesOn = !entries.empty() && !entries.back().isHeading &&
                                line.top - entries.back().name.rect.bottom < (line.bottom - line.top) / 2;
            const auto beginsBeside = [&](const CBlock& text) { return IsBeside(GetFirstLine(text), line); };
            const bool isRemark = name.paragraphs.front().GetText().starts_with(u'(');  // as "(3 years)" below a date
            if (!(goesOn && isRemark) && std::ranges::any_of(texts, beginsBeside)) {
                entries.push_back({line.top, name, {}});
            } else if (goesOn) {
                Append(entries.back().name, name);
            } else if (std::ranges::none_of(texts, [&](const CBlock& text) { return IsBeside(line, text.rect); })) {
                entries.push_back({line.top, name, {}, !areNames});
            } else {
                return false;
            }
        }
        for (const CBlock& text : texts) {
            const VObj::CRect& line = GetFirstLine(text);
            auto next = std::ranges::upper_bound(entries, (line.top + line.bottom) / 2, {}, &CEntry::top);
            if (next == entries.begin() || (next - 1)->isHeading) {
                next = entries.insert(next, {line.top, {}, {}}) + 1;
            }
            Append((next - 1)->text, text);
        }
        return std::ranges::count_if(entries, [](const CEntry& entry) {
                   return !entry.name.paragraphs.empty() && !entry.text.paragraphs.empty();
               }) >= fewest;
    }
};

/// The tables stand where the first block of the band did.
void Replace(CPage& page, const CBand& band, CTexts tables) {
    const auto isInside = [&](const CBlock& block) {
        return std::ranges::any_of(band.columns, [&](const CBand::CColumn& column) {
            return std::ranges::find(column.blocks, &block) != column.blocks.end();
        });
    };
    CTexts blocks;
    for (CBlock& block : page.blocks) {
        if (isInside(block)) {
            std::ranges::move(std::exchange(tables, {}), std::back_inserter(blocks));
        } else {
            blocks.push_back(std::move(block));
        }
    }
    page.blocks = std::move(blocks);
}

}  // namespace

void PutNamedEntriesIntoCells(CPage& page, Kavari::CBlockColor ofDoubts) {
    for (bool isChanged = true; std::exchange(isChanged, false);) {  // as the bands are others then
        for (const CBand& band : FindBands(page)) {
            if (CTexts tables = CNamedEntries(band).MakeTables(ofDoubts); !tables.empty()) {
                Replace(page, band, std::move(tables));
                isChanged = true;
                break;
            }
        }
    }
}

}  // namespace OcrExport
