#include "OcrExport/Page/RunningTitles.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace OcrExport {

namespace {

/// A part of a line, which ends where a wide gap begins: "Chapter 1          My book" are two.
struct CTitlePiece {
    const CLine* line = nullptr;
    int32_t begin = 0;
    int32_t end = 0;
    VObj::CRect rect;
};

void AddPieces(const CLine& line, VObj::CArray<CTitlePiece>& pieces) {
    const int32_t widestBlank = 2 * (line.rect.bottom - line.rect.top);
    const VObj::CRect* last = nullptr;
    for (const CWord& word : line.words) {
        if (last == nullptr || std::max(word.rect.left - last->right, last->left - word.rect.right) > widestBlank) {
            pieces.push_back({&line, word.begin, word.end, {}});
        }
        pieces.back().end = word.end;
        Unite(pieces.back().rect, word.rect);
        last = &word.rect;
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
                std::ranges::for_each(paragraph.lines, [&](const CLine& line) { AddPieces(line, pieces); });
            }
        }
    }
    std::ranges::stable_sort(pieces, {}, [](const CTitlePiece& piece) { return piece.rect.top + piece.rect.bottom; });
    return pieces;
}

/// 0, 1 or 2: at the left, in the middle or at the right.
int32_t FindColumn(const VObj::CRect& rect, int32_t textLeft, int32_t textRight) {
    const int32_t width = std::max(textRight - textLeft, 1);
    const int32_t offset = (rect.left + rect.right) / 2 - (textLeft + textRight) / 2;
    const bool isCentered = std::abs(offset) < width / 12;
    return isCentered ? 1 : offset < 0 ? 0 : 2;
}

struct CNumber {
    int32_t begin = 0;
    int32_t end = 0;
    int32_t value = 0;
    ECounted counted = ECounted::Nothing;
};

/// Those that stand alone: no parts of dates, prices or names, nor of addresses, as in "Depot, 1 High Street".
VObj::CArray<CNumber> FindNumbers(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView digits = u"0123456789";
    const auto isPart = [](char16_t unit) {
        return unit == u'.' || unit == u',' || unit == u':' || TextLayout::IsLetter(unit);
    };
    VObj::CArray<CNumber> numbers;
    for (std::size_t begin = text.find_first_of(digits); begin != text.npos;) {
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
            const VObj::CArray<CNumber> numbers = FindNumbers(GetText(piece));
            if (std::ranges::find(numbers, page.number, &CNumber::value) != numbers.end()) {
                return page.number;
            }
            if (numbers.size() == 1 && std::ranges::none_of(GetText(piece), TextLayout::IsLetter)) {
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

}  // namespace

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
    const VObj::CArray<CTitlePiece> pieces = FindPieces(page, isAbove);
    if (pieces.empty()) {
        return titles;
    }
    VObj::CRect all;
    std::ranges::for_each(pieces, [&](const CTitlePiece& piece) { Unite(all, piece.rect); });
    titles.separator = FindSeparator(page, all, isAbove, textLeft, textRight);
    const int32_t pageNumber = FindPageNumber(page);
    titles.distance = page.ToTwips(isAbove ? pieces.front().rect.top : page.size.height - pieces.back().rect.bottom);
    titles.distance -= isAbove ? 0 : GetRoomForText(page, titles.distance);
    for (auto piece = pieces.begin(); piece != pieces.end();) {
        // What stands side by side is one line.
        const auto end = std::find_if(piece, pieces.end(), [&](const CTitlePiece& other) {
            return other.rect.top + other.rect.bottom >= 2 * piece->rect.bottom;
        });
        VObj::CArray<CTitlePiece> row(piece, end);
        std::ranges::stable_sort(row, {}, [](const CTitlePiece& part) { return part.rect.left; });
        CParagraph& title = titles.lines.emplace_back();
        int32_t column = 0;
        for (const CTitlePiece& part : row) {
            const int32_t own = FindColumn(part.rect, textLeft, textRight);
            const VObj::CUnicodeString gap = own > column
                                                 ? VObj::CUnicodeString(static_cast<std::size_t>(own - column), u'\t')
                                             : title.runs.empty() ? u""
                                                                  : u" ";
            column = std::max(own, column);
            const VObj::CUnicodeStringView text = GetText(part);
            const VObj::CArray<CNumber> counted = FindCounted(text, pageNumber, pageCount);
            const auto params = part.line->params.Part(part.begin, part.end);
            for (const auto& run : params.GetRuns()) {
                const auto begin = static_cast<std::size_t>(run.begin);
                if (run.begin == 0 && !gap.empty()) {
                    title.runs.push_back({gap, run.value});
                }
                AddRuns(text.substr(begin, static_cast<std::size_t>(run.end) - begin), run.begin, run.value, counted,
                        title.runs);
            }
            titles.pageNumber = counted.empty() ? titles.pageNumber : pageNumber;
        }
        piece = end;
    }
    if (const auto gaps = static_cast<int32_t>(titles.lines.size()) - 1; gaps > 0) {
        titles.lineDistance = page.ToTwips(pieces.back().rect.bottom - pieces.front().rect.bottom) / gaps;
    }
    return titles;
}

CRunningTitles Repeat(const CRunningTitles& last, CRunningTitles own) {
    CRunningTitles repeated = last;
    for (CParagraph& line : repeated.lines) {
        for (CRun& run : line.runs) {
            run.text = run.counted == ECounted::Page ? VObj::UnicodeStr(last.pageNumber + 1) : run.text;
        }
    }
    repeated.pageNumber += last.pageNumber >= 0 ? 1 : 0;
    return !own.lines.empty() && AreAlike(GetSurelyRead(repeated), GetSurelyRead(own)) ? repeated : own;
}

bool AreAlike(const CRunningTitles& titles, const CRunningTitles& others) {
    return std::ranges::equal(titles.lines, others.lines, [](const CParagraph& line, const CParagraph& other) {
        return std::ranges::equal(line.runs, other.runs, [](const CRun& run, const CRun& otherRun) {
            return run.counted == otherRun.counted && (run.counted == ECounted::Page || run.text == otherRun.text);
        });
    });
}

CPage WithoutTitles(CPage page) {
    std::erase_if(page.blocks, [](const CBlock& block) { return block.isRunningTitle; });
    return page;
}

}  // namespace OcrExport
