#include "OcrExport/Page/RunningTitles.h"

#include "OcrExport/Page/PageColors.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <functional>
#include <span>

namespace OcrExport {

namespace {

/// A part of a line, which ends where a wide gap or much larger letters begin: "Chapter 1          My book" are two.
struct CTitlePiece {
    const CParagraph* paragraph = nullptr;
    const CLine* line = nullptr;
    int32_t begin = 0;
    int32_t end = 0;
    VObj::CRect rect;
};

void AddPieces(const CParagraph& paragraph, const CLine& line, VObj::CArray<CTitlePiece>& pieces) {
    const int32_t widestBlank = line.rect.bottom - line.rect.top;
    VObj::CRect last;
    int32_t lastSize = 0;
    for (const CWord& word : line.words) {
        for (int32_t begin = word.begin, end = word.end; begin < word.end; begin = end) {
            const auto& run = line.params.GetRun(begin);
            const int32_t size = run.value.size;
            end = std::min(run.end, word.end);
            VObj::CRect rect = word.rect;
            if (end - begin < word.end - word.begin) {  // hardly any room is left beside some large numbers
                rect = {};
                std::for_each(line.chars.begin() + begin, line.chars.begin() + end,
                              [&](const TextLayout::CRecognizedChar& letter) { Unite(rect, letter.rect); });
            }
            const bool isOtherSize = 2 * std::min(size, lastSize) < std::max(size, lastSize);
            if (last.IsEmpty() || isOtherSize ||
                std::max(rect.left - last.right, last.left - rect.right) > widestBlank) {
                pieces.push_back({&paragraph, &line, begin, end, {}});
            }
            pieces.back().end = end;
            Unite(pieces.back().rect, rect);
            last = rect;
            lastSize = size;
        }
    }
}

bool IsAbove(const CPage& page, const CBlock& block) {
    return block.rect.top + block.rect.bottom < page.size.height;
}

VObj::CArray<CTitlePiece> FindPieces(const CPage& page, bool isAbove) {
    VObj::CArray<CTitlePiece> pieces;
    for (const CBlock& block : page.blocks) {
        if (block.isRunningTitle && IsAbove(page, block) == isAbove) {
            for (const CParagraph& paragraph : block.paragraphs) {
                std::ranges::for_each(paragraph.lines, [&](const CLine& line) { AddPieces(paragraph, line, pieces); });
            }
        }
    }
    std::ranges::stable_sort(pieces, {}, [](const CTitlePiece& piece) { return piece.rect.top + piece.rect.bottom; });
    return pieces;
}

/// Where a part of a title stands. What somebody makes longer grows away from the nearest edge of the text.
CTabStop MakeStop(const CPage& page, const VObj::CRect& rect, int32_t textLeft, int32_t textRight) {
    const int32_t middle = (rect.left + rect.right) / 2;
    const int32_t offset = middle - (textLeft + textRight) / 2;
    if (std::abs(offset) < (textRight - textLeft) / 12) {
        return {"center", page.ToTwips(middle - textLeft)};
    }
    return offset < 0 ? CTabStop{"left", page.ToTwips(rect.left - textLeft)}
                      : CTabStop{"right", page.ToTwips(rect.right - textLeft)};
}

struct CNumber {
    int32_t begin = 0;
    int32_t end = 0;
    int32_t value = 0;
    ECounted counted = ECounted::Nothing;
};

constexpr VObj::CUnicodeStringView digits = u"0123456789";

/// How much of a page's number is the sign of its chapter, as in "5-15" and "ES-6".
std::size_t GetLengthOfChapter(VObj::CUnicodeStringView text) {
    constexpr std::size_t longest = 3;
    const std::size_t hyphen = std::min(text.find(u'-'), text.size());
    const VObj::CUnicodeStringView sign = text.substr(0, hyphen);
    const bool isSign =
        !sign.empty() && sign.size() <= longest &&
        (std::ranges::all_of(sign, TextLayout::IsDigit) || std::ranges::all_of(sign, TextLayout::IsCapital));
    return isSign && hyphen + 1 < text.size() && text.find_first_not_of(digits, hyphen + 1) == text.npos ? hyphen + 1
                                                                                                         : 0;
}

/// Those that stand alone: no parts of dates, prices or names, nor of addresses, as in "Depot, 1 High Street".
VObj::CArray<CNumber> FindNumbers(VObj::CUnicodeStringView text) {
    const auto isPart = [](char16_t unit) {
        return unit == u'.' || unit == u',' || unit == u':' || TextLayout::IsLetter(unit);
    };
    VObj::CArray<CNumber> numbers;
    for (std::size_t begin = text.find_first_of(digits, GetLengthOfChapter(text)); begin != text.npos;) {
        const std::size_t end = std::min(text.find_first_not_of(digits, begin), text.size());
        const auto value = VObj::Value<int32_t>(text.substr(begin, end - begin));
        const bool isAlone = (begin == 0 || !isPart(text[begin - 1])) && (end == text.size() || !isPart(text[end]));
        const bool isOfHouse = begin != 0 && end + 1 < text.size() && text[end] == u' ' &&
                               TextLayout::IsLetter(text[end + 1]) && !TextLayout::IsSmallLetter(text[end + 1]);
        if (value && isAlone && !isOfHouse && text[begin] != u'0') {
            numbers.push_back({static_cast<int32_t>(begin), static_cast<int32_t>(end), *value});
        }
        begin = text.find_first_of(digits, end);
    }
    return numbers;
}

VObj::CUnicodeStringView GetText(const CTitlePiece& piece) {
    return VObj::CUnicodeStringView(piece.line->text)
        .substr(static_cast<std::size_t>(piece.begin), static_cast<std::size_t>(piece.end - piece.begin));
}

/// How much nearer titles below the text come to the paper's edge, so that the text may become a little longer.
int32_t GetRoomForText(const CPage& page, int32_t distance) {
    constexpr int32_t enough = 240;
    int32_t textBottom = 0;
    int32_t titlesTop = page.size.height;
    for (const CBlock& block : page.blocks) {
        if (!block.isRunningTitle && !block.IsSideways()) {
            textBottom = std::max(textBottom, block.rect.bottom);
        } else if (block.isRunningTitle && !IsAbove(page, block)) {
            titlesTop = std::min(titlesTop, block.rect.top);
        }
    }
    return std::clamp(enough - page.ToTwips(titlesTop - textBottom), 0, std::min(distance / 2, enough));
}

/// The number that its titles give a page: the one that it has in its document, or else the only one without words, as
/// parts of books have; -1 for none.
int32_t FindPageNumber(const CPage& page) {
    constexpr int32_t most = 1000;  // larger ones are those of years and invoices
    VObj::CArray<int32_t> lone;
    for (const bool isAbove : {true, false}) {
        for (const CTitlePiece& piece : FindPieces(page, isAbove)) {
            const VObj::CUnicodeStringView text = GetText(piece);
            const VObj::CArray<CNumber> numbers = FindNumbers(text);
            if (std::ranges::find(numbers, page.number, &CNumber::value) != numbers.end()) {
                return page.number;
            }
            if (numbers.size() == 1 &&
                std::ranges::none_of(text.substr(GetLengthOfChapter(text)), TextLayout::IsLetter)) {
                lone.push_back(numbers.front().value);
            }
        }
    }
    return lone.size() == 1 && lone.front() < most ? lone.front() : -1;
}

/// Behind the page's number that of all pages may stand, as in "3 of 7".
VObj::CArray<CNumber> FindCounted(VObj::CUnicodeStringView text, int32_t pageNumber, int32_t pageCount) {
    constexpr int32_t widestGap = 5;
    VObj::CArray<CNumber> numbers = FindNumbers(text);
    const std::size_t count = numbers.size();
    if (count >= 2 && numbers[count - 1].value == pageCount && numbers[count - 2].value == pageNumber &&
        numbers[count - 1].begin - numbers[count - 2].end <= widestGap) {
        numbers[count - 1].counted = ECounted::AllPages;
        numbers[count - 2].counted = ECounted::Page;
    } else if (const auto own = std::ranges::find(numbers.rbegin(), numbers.rend(), pageNumber, &CNumber::value);
               own != numbers.rend()) {
        own->counted = ECounted::Page;
    }
    std::erase_if(numbers, [](const CNumber& number) { return number.counted == ECounted::Nothing; });
    return numbers;
}

/// Adds letters that look alike, those from `begin` on in their title, divided where something is counted.
void AddRuns(VObj::CUnicodeStringView text, int32_t begin, const TextLayout::CCharParams& looks,
             const VObj::CArray<CNumber>& counted, VObj::CArray<CRun>& runs) {
    const int32_t end = begin + static_cast<int32_t>(text.size());
    int32_t written = begin;
    const auto add = [&](int32_t to, ECounted kind) {
        if (to > written) {
            runs.push_back({VObj::CUnicodeString(text.substr(static_cast<std::size_t>(written - begin),
                                                             static_cast<std::size_t>(to - written))),
                            looks});
            runs.back().counted = kind;
            written = to;
        }
    };
    for (const CNumber& number : counted) {
        if (number.begin >= begin && number.end <= end) {
            add(number.begin, ECounted::Nothing);
            add(number.end, number.counted);
        }
    }
    add(end, ECounted::Nothing);
}

/// Small pictures are runs of their own, as what is counted.
void DivideAtPictures(VObj::CUnicodeStringView text, VObj::CArray<CNumber>& parts) {
    for (std::size_t i = text.find(TextLayout::SmallPicture); i != text.npos;
         i = text.find(TextLayout::SmallPicture, i + 1)) {
        parts.push_back({static_cast<int32_t>(i), static_cast<int32_t>(i) + 1});
    }
    std::ranges::sort(parts, {}, &CNumber::begin);
}

/// Gives them those of the paragraph that they come from.
void AddPictures(const CTitlePiece& part, std::span<CRun> runs) {
    VObj::CArray<std::shared_ptr<const CSmallPicture>> pictures;
    for (const CRun& run : part.paragraph->runs) {
        if (run.picture != nullptr) {
            pictures.push_back(run.picture);
        }
    }
    std::ptrdiff_t next =
        std::count(part.line->text.begin(), part.line->text.begin() + part.begin, TextLayout::SmallPicture);
    for (const CLine* line = part.paragraph->lines.data(); line != part.line; ++line) {
        next += std::ranges::count(line->text, TextLayout::SmallPicture);
    }
    for (CRun& run : runs) {
        if (run.text.starts_with(TextLayout::SmallPicture) && next < std::ssize(pictures)) {
            run.picture = pictures[static_cast<std::size_t>(next++)];
        }
    }
}

/// Without what scans confuse.
VObj::CUnicodeString GetSurelyRead(const CRunningTitles& titles) {
    VObj::CUnicodeString read;
    for (const CParagraph& line : titles.lines) {
        for (const char16_t unit : line.GetText()) {
            if (TextLayout::IsDigit(unit) || TextLayout::IsLetter(unit)) {
                read += unit == u'0' ? u'o' : unit == u'1' || unit == u'I' ? u'l' : unit == u'O' ? u'o' : unit;
            }
        }
    }
    return read;
}

/// Scans read a letter of a long title in several ways, but titles that differ in a number are others.
bool AreAlike(VObj::CUnicodeStringView text, VObj::CUnicodeStringView other) {
    constexpr std::size_t lettersForOne = 20;
    const auto canBeDigit = [](char16_t unit) { return unit <= u'9' || unit == u'o' || unit == u'l'; };
    std::size_t different = 0;
    for (std::size_t i = 0; i < text.size() && text.size() == other.size(); ++i) {
        const bool areNumbers = canBeDigit(text[i]) && canBeDigit(other[i]);
        different += text[i] == other[i] ? 0 : areNumbers ? text.size() : 1;
    }
    return text.size() == other.size() && different <= text.size() / lettersForOne;
}

/// What stands side by side is one line, from left to right.
VObj::CArray<VObj::CArray<CTitlePiece>> DivideIntoRows(const VObj::CArray<CTitlePiece>& pieces) {
    VObj::CArray<VObj::CArray<CTitlePiece>> rows;
    for (const CTitlePiece& piece : pieces) {
        const auto isBelow = [&](const CTitlePiece& other) {
            return piece.rect.left < other.rect.right && other.rect.left < piece.rect.right;
        };
        const auto isLower = [&](const VObj::CRect& first) {  // large letters may reach down from their line
            return piece.rect.top + piece.rect.bottom >= 2 * first.bottom &&
                   2 * piece.rect.top >= first.top + first.bottom;
        };
        if (rows.empty() || isLower(rows.back().front().rect) || std::ranges::any_of(rows.back(), isBelow)) {
            rows.emplace_back();
        }
        rows.back().push_back(piece);
    }
    for (VObj::CArray<CTitlePiece>& row : rows) {
        std::ranges::stable_sort(row, {}, [](const CTitlePiece& part) { return part.rect.left; });
    }
    return rows;
}

int32_t GetLetterSize(const CTitlePiece& piece) {
    return piece.line->params.GetRun(piece.begin).value.size;
}

int32_t GetBaseline(const CTitlePiece& piece) {
    return std::ranges::find_if(piece.line->words, [&](const CWord& word) { return word.end > piece.begin; })->baseline;
}

/// Where programs have to begin a line so that its letters stand where they do on the page: those of the largest part
/// say how high it is. In twentieths of a point.
int32_t GetTop(const CPage& page, const VObj::CArray<CTitlePiece>& row) {
    constexpr int32_t ascent = 9;  // tenths of a letter's size
    const CTitlePiece& largest = std::ranges::max(row, {}, GetLetterSize);
    return std::max(page.ToTwips(GetBaseline(largest)) - GetLetterSize(largest) * ascent / 10, 0);
}

/// Takes those that stand beside several lines below each other, as large numbers of pages do, or beside one that ends
/// higher: no line has a place for them.
VObj::CArray<CTitlePiece> TakeHighPieces(const CPage& page, VObj::CArray<CTitlePiece>& pieces) {
    const auto isHigh = [&page, others = pieces](const CTitlePiece& piece) {
        constexpr std::ptrdiff_t fewest = 2;
        const auto isBeside = [&](const CTitlePiece& other) {
            const int32_t middle = (other.rect.top + other.rect.bottom) / 2;
            return 3 * (other.rect.bottom - other.rect.top) < 2 * (piece.rect.bottom - piece.rect.top) &&
                   middle > piece.rect.top && middle < piece.rect.bottom;
        };
        VObj::CArray<CTitlePiece> beside;
        std::ranges::copy_if(others, std::back_inserter(beside), isBeside);
        const auto endsHigher = [&](const CTitlePiece& other) {
            return 2 * page.ToTwips(GetBaseline(piece) - GetBaseline(other)) > GetLetterSize(other);
        };
        return std::ssize(beside) >= fewest ? beside.back().rect.top >= beside.front().rect.bottom
                                            : std::ranges::any_of(beside, endsHigher);
    };
    const auto high = std::ranges::stable_partition(pieces, std::not_fn(isHigh));
    VObj::CArray<CTitlePiece> taken(high.begin(), high.end());
    pieces.erase(high.begin(), high.end());
    return taken;
}

/// Where a part stands on the page, with room for a wider font.
VObj::CRect FindPlace(const CPage& page, const CTitlePiece& piece) {
    const VObj::CRect place = page.ToTwips(piece.rect);
    const int32_t size = GetLetterSize(piece);
    const int32_t width = std::max(place.right - place.left, (piece.end - piece.begin) * size * 3 / 5);
    return {place.left, place.top, place.left + width, place.bottom};
}

bool HaveAlikeStripes(const CRunningTitles& titles, const CRunningTitles& others) {
    return std::ranges::equal(titles.stripes, others.stripes, [](const CPageGround& own, const CPageGround& other) {
        constexpr int32_t near = 120;
        constexpr int32_t nearColor = 24;
        const auto& [left, top, right, bottom] = own.rect;
        return std::abs(left - other.rect.left) < near && std::abs(top - other.rect.top) < near &&
               std::abs(right - other.rect.right) < near && std::abs(bottom - other.rect.bottom) < near &&
               TextLayout::GetDistance(own.color, other.color) < nearColor;
    });
}

VObj::CArray<int32_t> FindShades(const CPageColors& colors, const VObj::CRect& rect) {
    constexpr int32_t columns = 8;
    constexpr int32_t rows = 4;
    constexpr int32_t samples = 6;
    VObj::CArray<int32_t> shades;
    for (int32_t i = 0; i < columns * rows; ++i) {
        const int32_t width = rect.right - rect.left;
        const int32_t height = rect.bottom - rect.top;
        const int32_t column = i % columns;
        const int32_t row = i / columns;
        int32_t light = 0;
        ForEachSample({rect.left + width * column / columns, rect.top + height * row / rows,
                       rect.left + width * (column + 1) / columns, rect.top + height * (row + 1) / rows},
                      samples, samples, [&](int32_t x, int32_t y) { light += colors.Get(x, y).Luminance(); });
        shades.push_back(light / (samples * samples));
    }
    return shades;
}

bool HaveAlikePictures(const CRunningTitles& titles, const CRunningTitles& others) {
    return std::ranges::equal(
        titles.pictures, others.pictures, [](const CTitlePicture& own, const CTitlePicture& other) {
            constexpr int32_t near = 120;
            constexpr int32_t nearShade = 24;
            int32_t difference = 0;
            for (std::size_t i = 0; i < own.shades.size(); ++i) {
                difference += std::abs(own.shades[i] - other.shades[i]);
            }
            return std::abs(own.place.left - other.place.left) < near &&
                   std::abs(own.place.top - other.place.top) < near && difference < nearShade * std::ssize(own.shades);
        });
}

bool HaveAlikeTables(const CRunningTitles& titles, const CRunningTitles& others) {
    const auto getText = [](const CTitleTable& table) {
        VObj::CUnicodeString text;
        for (const CTableCell& cell : table->blocks.front().cells) {
            for (const CParagraph& paragraph : cell.content.paragraphs) {
                for (const CRun& run : paragraph.runs) {
                    text += run.counted == ECounted::Page ? u"#" : run.text;
                }
            }
            text += u'\n';
        }
        return text;
    };
    return std::ranges::equal(titles.tables, others.tables, {}, getText, getText);
}

/// Whether their parts stand in the same places, as they don't on the two sides of a sheet.
bool StandAlike(const CRunningTitles& titles, const CRunningTitles& others) {
    constexpr int32_t tolerated = 300;
    if (!HaveAlikeStripes(titles, others) || !HaveAlikePictures(titles, others) || !HaveAlikeTables(titles, others)) {
        return false;
    }
    const auto isNear = [](const CTabStop& tab, const CTabStop& other) {
        return std::abs(tab.position - other.position) < tolerated;
    };
    return std::ranges::equal(titles.lines, others.lines, [&](const CTitleLine& line, const CTitleLine& other) {
        return line.place.has_value() == other.place.has_value() &&
               (!line.place || std::abs(line.place->left - other.place->left) < tolerated) &&
               std::ranges::equal(line.tabs, other.tabs, isNear);
    });
}

VObj::COptional<CTitleSeparator> FindSeparator(const CPage& page, const VObj::CRect& titles, bool isAbove,
                                               int32_t textLeft, int32_t textRight) {
    const auto getDistance = [&](const VObj::CRect& rect) {
        return isAbove ? rect.top - titles.bottom : titles.top - rect.bottom;
    };
    const CBlock* innermost = nullptr;
    for (const CBlock& block : page.blocks) {
        if (block.isRunningTitle && block.content == EContent::Separator && IsAbove(page, block) == isAbove &&
            (innermost == nullptr || getDistance(block.rect) > getDistance(innermost->rect))) {
            innermost = &block;
        }
    }
    if (innermost == nullptr) {
        return std::nullopt;
    }
    const VObj::CRect& rect = innermost->rect;
    return CTitleSeparator{page.ToTwips(rect.left - textLeft), page.ToTwips(textRight - rect.right),
                           page.ToTwips(std::max(getDistance(rect), 0)), FindStroke(page, rect)};
}

/// Programs count only where all pages are counted, too, as in "3 of 7": a single number may be that of an edition.
void CountInTable(CBlock& table, int32_t pageNumber, int32_t pageCount) {
    for (CTableCell& cell : table.cells) {
        for (CParagraph& paragraph : cell.content.paragraphs) {
            VObj::CArray<CRun> runs;
            for (CRun& run : paragraph.runs) {
                const VObj::CArray<CNumber> counted = FindCounted(run.text, pageNumber, pageCount);
                if (counted.size() == 2) {
                    AddRuns(run.text, 0, run.params, counted, runs);
                } else {
                    runs.push_back(std::move(run));
                }
            }
            paragraph.runs = std::move(runs);
        }
    }
}

}  // namespace

void TakeTitleTables(CPage& page) {
    const auto isTitle = [](const CTableCell& cell) { return cell.content.isRunningTitle; };
    const auto canBeTitle = [&](const CTableCell& cell) { return isTitle(cell) || cell.content.paragraphs.empty(); };
    for (CBlock& block : page.blocks) {
        block.isRunningTitle =
            block.isRunningTitle || (block.content == EContent::Table && std::ranges::any_of(block.cells, isTitle) &&
                                     std::ranges::all_of(block.cells, canBeTitle));
    }
}

void TakeTitlePictures(CPage& page) {
    if (page.ground != Kavari::NoColor) {  // which would cover them: it belongs to the titles
        return;
    }
    for (const bool isAbove : {true, false}) {
        VObj::CRect titles;
        int32_t text = isAbove ? page.size.height : 0;  // where it begins
        for (const CBlock& block : page.blocks) {
            if (block.isRunningTitle && IsAbove(page, block) == isAbove) {
                Unite(titles, block.rect);
            } else if (!block.isRunningTitle && block.content != EContent::Picture &&
                       block.content != EContent::Separator) {
                text = isAbove ? std::min(text, block.rect.top) : std::max(text, block.rect.bottom);
            }
        }
        for (CBlock& block : page.blocks) {
            const VObj::CRect& rect = block.rect;
            const bool isOutside = isAbove ? rect.bottom <= text : rect.top >= text;
            const bool isBeside = rect.top < titles.bottom && rect.bottom > titles.top;
            block.isRunningTitle = block.isRunningTitle || (block.content == EContent::Picture && isOutside &&
                                                            isBeside && page.picture != nullptr);
        }
    }
}

/// Those that have something further out, or texts of the page beside them.
static void Release(CPage& page, bool countsAsides) {
    for (CBlock& title : page.blocks) {
        const bool isUpper = IsAbove(page, title);
        const int32_t middle = (title.rect.top + title.rect.bottom) / 2;
        const auto isOuter = [&](const CBlock& other) {
            const VObj::CRect& rect = other.rect;
            const bool isBeside = (other.content == EContent::Text || other.content == EContent::Table) &&
                                  !other.isAside && (isUpper ? rect.top < middle : rect.bottom > middle);
            return !other.isRunningTitle && other.content != EContent::Separator && !other.IsSideways() &&
                   (countsAsides || !other.isAside) &&
                   (isBeside || (isUpper ? rect.bottom <= title.rect.top : rect.top >= title.rect.bottom));
        };
        title.isRunningTitle = title.isRunningTitle && std::ranges::none_of(page.blocks, isOuter);
    }
}

void ReleaseInnerTitles(CPage& page) {
    Release(page, false);
    for (CBlock& block : page.blocks) {
        const auto isBeside = [&](const CBlock& title) {
            return title.isRunningTitle && title.rect.top < block.rect.bottom && title.rect.bottom > block.rect.top;
        };
        block.isRunningTitle = block.isRunningTitle || (block.isAside && std::ranges::any_of(page.blocks, isBeside));
    }
    Release(page, true);
}

void TakeTitleSeparators(CPage& page) {
    for (const bool isAbove : {true, false}) {
        VObj::CRect titles;
        for (const CBlock& block : page.blocks) {
            if (block.isRunningTitle && IsAbove(page, block) == isAbove) {
                Unite(titles, block.rect);
            }
        }
        if (titles.IsEmpty()) {
            continue;
        }
        // Inwards, from the titles on.
        const auto getDistance = [&](const CBlock& block) {
            return isAbove ? block.rect.top - titles.bottom : titles.top - block.rect.bottom;
        };
        CBlock* nearest = nullptr;
        int32_t textDistance = page.size.height;
        for (CBlock& block : page.blocks) {
            const bool isSeparator = block.content == EContent::Separator && !block.IsUprightLine();
            if (isSeparator && getDistance(block) < 0) {
                block.isRunningTitle = true;
            } else if (isSeparator && (nearest == nullptr || getDistance(block) < getDistance(*nearest))) {
                nearest = &block;
            } else if (block.content != EContent::Separator && !block.isRunningTitle) {
                textDistance = std::min(textDistance, getDistance(block));
            }
        }
        if (nearest != nullptr && 2 * getDistance(*nearest) < textDistance) {
            nearest->isRunningTitle = true;
        }
    }
}

CRunningTitles ReadTitles(const CPage& page, bool isAbove, int32_t textLeft, int32_t textRight, int32_t pageCount) {
    CRunningTitles titles;
    titles.isAbove = isAbove;
    if (isAbove) {
        if (page.ground != Kavari::NoColor) {  // also behind what goes on overleaf
            titles.stripes.push_back({{0, 0, page.paper.width, page.paper.height}, page.ground});
        }
        std::ranges::transform(page.stripes, std::back_inserter(titles.stripes), [&](const CPageGround& stripe) {
            return CPageGround{page.ToTwips(stripe.rect), stripe.color};
        });
    }
    const CPageColors colors(page);
    if (isAbove) {
        for (const CBackdrop& backdrop : page.backdrops) {
            titles.pictures.push_back({page.ToTwips(backdrop.rect), backdrop, FindShades(colors, backdrop.rect)});
        }
    }
    for (const CBlock& block : page.blocks) {
        if (block.isRunningTitle && block.content == EContent::Picture && IsAbove(page, block) == isAbove) {
            titles.pictures.push_back(
                {page.ToTwips(block.rect), {block.onPicture, {}}, FindShades(colors, block.rect)});
        }
    }
    for (const CBlock& block : page.blocks) {
        if (block.isRunningTitle && block.content == EContent::Table && IsAbove(page, block) == isAbove) {
            CPage own = page;
            own.blocks = {block};
            CountInTable(own.blocks.front(), page.number, pageCount);
            titles.tables.push_back(std::make_shared<const CPage>(std::move(own)));
        }
    }
    VObj::CArray<CTitlePiece> pieces = FindPieces(page, isAbove);
    if (pieces.empty()) {
        return titles;
    }
    VObj::CRect all;
    std::ranges::for_each(pieces, [&](const CTitlePiece& piece) { Unite(all, piece.rect); });
    titles.separator = FindSeparator(page, all, isAbove, textLeft, textRight);
    const int32_t pageNumber = FindPageNumber(page);
    const auto add = [&](const CTitlePiece& part, bool hasTab, CTitleLine& title) {
        const VObj::CUnicodeStringView text = GetText(part);
        const std::size_t firstRun = title.runs.size();
        VObj::CArray<CNumber> counted = FindCounted(text, pageNumber, pageCount);
        titles.pageNumber = counted.empty() ? titles.pageNumber : pageNumber;
        DivideAtPictures(text, counted);
        const auto params = part.line->params.Part(part.begin, part.end);
        for (const auto& run : params.GetRuns()) {
            const auto begin = static_cast<std::size_t>(run.begin);
            if (run.begin == 0 && hasTab) {
                CRun& tab = title.runs.emplace_back(CRun{u"\t", run.value});
                tab.params.isUnderlined = tab.params.isStruckOut = false;
            }
            AddRuns(text.substr(begin, static_cast<std::size_t>(run.end) - begin), run.begin, run.value, counted,
                    title.runs);
        }
        AddPictures(part, std::span(title.runs).subspan(firstRun));
    };
    for (const CTitlePiece& piece : TakeHighPieces(page, pieces)) {
        CTitleLine& title = titles.lines.emplace_back();
        title.place = FindPlace(page, piece);
        add(piece, false, title);
    }
    const VObj::CArray<VObj::CArray<CTitlePiece>> rows = DivideIntoRows(pieces);
    titles.distance = isAbove ? GetTop(page, rows.front()) : page.ToTwips(page.size.height - pieces.back().rect.bottom);
    titles.distance -= isAbove ? 0 : GetRoomForText(page, titles.distance);
    for (const VObj::CArray<CTitlePiece>& row : rows) {
        CTitleLine& title = titles.lines.emplace_back();
        title.before = std::max(page.ToTwips(textLeft - row.front().rect.left), 0);
        constexpr int32_t spare = 60;  // or some programs would put the last word into another line
        const int32_t behind = page.ToTwips(row.back().rect.right - textRight);
        title.behind = behind > 0 ? behind + spare : 0;
        for (const CTitlePiece& part : row) {
            const bool isAtStart = &part == &row.front() && part.rect.left - textLeft < page.resolution / 8;
            if (!isAtStart) {
                title.tabs.push_back(MakeStop(page, part.rect, textLeft, textRight));
            }
            add(part, !isAtStart, title);
        }
    }
    if (const auto gaps = static_cast<int32_t>(rows.size()) - 1; gaps > 0) {
        titles.lineDistance = page.ToTwips(pieces.back().rect.bottom - pieces.front().rect.bottom) / gaps;
    }
    return titles;
}

int32_t GetHeight(const CRunningTitles& titles) {
    int32_t height = 0;
    for (const CTitleLine& line : titles.lines) {
        int32_t size = 0;
        std::ranges::for_each(line.runs, [&](const CRun& run) { size = std::max(size, run.params.size); });
        height += line.place ? 0 : std::max(titles.lineDistance, size * 23 / 20);
    }
    return height;
}

/// So many pages later.
static CRunningTitles CountOn(CRunningTitles titles, int32_t pages) {
    titles.pageNumber += titles.pageNumber >= 0 ? pages : 0;
    for (CTitleLine& line : titles.lines) {
        for (CRun& run : line.runs) {
            run.text = run.counted == ECounted::Page ? VObj::UnicodeStr(titles.pageNumber) : run.text;
        }
    }
    return titles;
}

CRunningTitles& Repeat(CLastTitles& last, CRunningTitles own) {
    for (std::size_t i = 0; i < last.size() && !(own.lines.empty() && own.tables.empty()); ++i) {
        CRunningTitles repeated = CountOn(last[i], static_cast<int32_t>(i) + 1);
        if (StandAlike(repeated, own) && AreAlike(GetSurelyRead(repeated), GetSurelyRead(own))) {
            own = std::move(repeated);
            break;
        }
    }
    last[1] = std::exchange(last[0], std::move(own));
    return last[0];
}

bool AreAlike(const CRunningTitles& titles, const CRunningTitles& others) {
    return StandAlike(titles, others) &&
           std::ranges::equal(titles.lines, others.lines, [](const CParagraph& line, const CParagraph& other) {
               return std::ranges::equal(line.runs, other.runs, [](const CRun& run, const CRun& otherRun) {
                   return run.counted == otherRun.counted &&
                          (run.counted == ECounted::Page || run.text == otherRun.text);
               });
           });
}

CPage WithoutTitles(CPage page) {
    std::erase_if(page.blocks, [](const CBlock& block) { return block.isRunningTitle; });
    return page;
}

}  // namespace OcrExport
