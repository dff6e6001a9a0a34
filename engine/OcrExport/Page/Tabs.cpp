#include "OcrExport/Page/Tabs.h"

#include "FontSupport/FontFaces.h"
#include "OcrExport/Page/Columns.h"
#include "OcrExport/Page/Directions.h"

#include <TextLayout/Letters.h>

#include <cmath>
#include <ranges>

namespace OcrExport {

/// In place of a part of the text that the runs are.
static void Replace(VObj::CArray<CRun>& runs, int32_t begin, int32_t end, VObj::CUnicodeStringView text) {
    int32_t runBegin = 0;
    bool isDone = false;
    for (CRun& run : runs) {
        const auto length = static_cast<int32_t>(run.text.size());
        const int32_t from = std::clamp(begin - runBegin, 0, length);
        const int32_t to = std::clamp(end - runBegin, from, length);
        const bool canHold = run.picture == nullptr || begin < runBegin + length;  // pictures have no other text
        if (!isDone && canHold && begin <= runBegin + length) {
            run.text.replace(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from), text);
            isDone = true;
        } else {
            run.text.erase(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from));
        }
        runBegin += length;
    }
}

/// In the text of a gap, a tab that has a line.
constexpr char16_t LinedTab = u'\u001F';

/// Gives the tabs with lines runs of their own; those between them have none, also behind underlined words.
static void DrawBlanks(VObj::CArray<CRun>& runs) {
    VObj::CArray<CRun> drawn;
    for (const CRun& run : runs) {
        const bool hasLines = run.text.find(LinedTab) != VObj::CUnicodeString::npos;
        for (std::size_t begin = 0; begin < run.text.size();) {
            const std::size_t end = std::min(run.text.find(LinedTab, begin), run.text.size());
            CRun& part = drawn.emplace_back(run);
            part.note = begin == 0 ? run.note : nullptr;
            if (begin == end) {
                part.text = u'\t';
                part.params.isUnderlined = true;
                part.params.isBold = false;
            } else {
                part.text = run.text.substr(begin, end - begin);
                const bool isGap = part.text.find_first_not_of(u"\t ") == VObj::CUnicodeString::npos;
                part.params.isUnderlined = run.params.isUnderlined && !(hasLines && isGap);
            }
            begin = std::max(end, begin + 1);
        }
    }
    runs = std::move(drawn);
}

/// The room behind a word on a coloured ground has that ground only if the next word has it, too.
static void EndGrounds(VObj::CArray<CRun>& runs) {
    for (std::size_t i = runs.size(); i > 1; --i) {
        CRun& run = runs[i - 2];
        const Kavari::CBlockColor ground = run.params.backgroundColor;
        if (ground != Kavari::NoColor && ground != runs[i - 1].params.backgroundColor && run.text.ends_with(u'\t')) {
            CRun room = run;
            room.text = u'\t';
            room.note = nullptr;
            room.params.backgroundColor = Kavari::NoColor;
            run.text.pop_back();
            runs.insert(runs.begin() + static_cast<std::ptrdiff_t>(i) - 1, std::move(room));
        }
    }
}

static void AlignForTabs(CParagraph& paragraph) {
    paragraph.format.alignment = TextLayout::EAlignment::Left;
    paragraph.format.justification = TextLayout::EJustification::None;
}

/// Whether the last piece of a line, which begins there in its text, ends below others in any font: numbers do, and
/// what stands at the edge. The room of a paragraph reaches a little further than its letters.
static bool EndsBelowOthers(const CPage& page, const CLine& line, std::size_t begin, int32_t right) {
    return std::ranges::none_of(line.text.substr(begin), TextLayout::IsLetter) ||
           page.ToTwips(right - line.rect.right) * 2 < line.size * 3;
}

/// Whether the last piece of a line begins where that of a neighbour does, which ends elsewhere: names and their values
/// stand so, whatever these are.
static bool BeginsBelowOthers(const CPage& page, const CLine& line, int32_t begin) {
    const auto own = std::ranges::find(line.words, begin, &CWord::begin);
    if (own == line.words.end()) {
        return false;
    }
    const auto areNear = [&](int32_t one, int32_t other) {
        return page.ToTwips(std::abs(one - other)) * 5 < line.size;
    };
    const auto isBelow = [&](const CLine& other) {
        const auto next = std::ranges::find_if(
            other.words, [&](const CWord& word) { return areNear(word.rect.left, own->rect.left); });
        const int32_t distance = page.ToTwips(std::abs(other.rect.bottom - line.rect.bottom));
        return distance > line.size / 2 && distance < 3 * line.size && !areNear(other.rect.right, line.rect.right) &&
               next != other.words.end() && next != other.words.begin() &&
               page.ToTwips(next->rect.left - std::prev(next)->rect.right) * 2 > line.size;
    };
    return std::ranges::any_of(page.blocks, [&](const CBlock& block) {
        return std::ranges::any_of(block.paragraphs, [&](const CParagraph& paragraph) {
            return paragraph.lines.size() == 1 && isBelow(paragraph.lines.front());
        });
    });
}

std::ptrdiff_t CountTyped(std::span<const CParagraph> paragraphs) {
    std::ptrdiff_t count = 0;
    for (const CParagraph& paragraph : paragraphs) {
        for (const CRun& run : paragraph.runs) {
            const bool isTyped = Fonts::FindFaceOf(run.params.fontName) == TextLayout::EFace::Monospaced;
            count += isTyped ? std::ssize(run.text) : -std::ssize(run.text);
        }
    }
    return count;
}

static bool IsTyped(const CParagraph& paragraph) {
    return CountTyped(std::span(&paragraph, 1)) > 0;
}

/// Few typed blanks stay what they are. In letters as wide as they are high.
constexpr double MostTypedRoom = 1.75;

/// How far it is on average from a letter to the next in a paragraph of one line, in twentieths of a point: the room of
/// each letter of a typewriter. Few letters don't tell it.
static VObj::COptional<double> MeasurePitch(const CPage& page, const CParagraph& paragraph) {
    constexpr int32_t enough = 6;
    const CLine& line = paragraph.lines.front();
    int32_t width = 0;
    int32_t count = 0;
    for (const CWord& word : line.words) {
        if (word.end > word.begin) {
            width += line.chars[static_cast<std::size_t>(word.end) - 1].rect.left -
                     line.chars[static_cast<std::size_t>(word.begin)].rect.left;
            count += word.end - word.begin - 1;
        }
    }
    return count < enough || width <= 0 ? std::nullopt
                                        : VObj::COptional<double>(static_cast<double>(page.ToTwips(width)) / count);
}

/// That of the letters in a paragraph of one line. A typewriter's may be much higher than wide, as on receipts, and no
/// blank is wider for that.
static int32_t GetRoomSize(const CParagraph& paragraph) {
    const int32_t seen = paragraph.lines.front().size;
    return IsTyped(paragraph) ? std::min(seen, paragraph.runs.front().params.size) : seen;
}

/// How many blanks somebody has typed there. Those between columns have to be exact.
static int32_t CountBlanks(const CPage& page, const CParagraph& paragraph, int32_t room) {
    constexpr double usualPitch = 0.6;  // of the letters' size
    const int32_t size = GetRoomSize(paragraph);
    const auto count = [&] {
        const double pitch = MeasurePitch(page, paragraph).value_or(usualPitch * paragraph.runs.front().params.size);
        return static_cast<int32_t>(std::lround(room / pitch));
    };
    return room > MostTypedRoom * size ? count() : std::max(static_cast<int32_t>(room / (0.6 * size) + 0.1), 1);
}

bool CanHaveGaps(const CParagraph& paragraph) {
    return paragraph.lines.size() == 1 && paragraph.format.listLevel.value_or(-1) < 0 && !IsRightToLeft(paragraph) &&
           VObj::JoinStrings(paragraph.runs, u"", [](const CRun& run) { return run.text; }) ==
               paragraph.lines.front().text;
}

/// Whether there is no more room than for one letter, as a typewriter's blank has, or that of words whose letters a
/// designer has set apart.
static bool IsOneLetterApart(const CPage& page, const CParagraph& paragraph, const CWord& word, const CWord& next) {
    constexpr double nearly = 0.25;
    const VObj::COptional<double> pitch = MeasurePitch(page, paragraph);
    const CLine& line = paragraph.lines.front();
    if (!pitch || word.begin == word.end || next.begin == next.end) {
        return false;
    }
    const CRect& last = line.chars[static_cast<std::size_t>(word.end) - 1].rect;
    const CRect& first = line.chars[static_cast<std::size_t>(next.begin)].rect;
    return page.ToTwips(first.left + first.right - last.left - last.right) / 2.0 < (2 + nearly) * *pitch;
}

bool AreFarApart(const CPage& page, const CParagraph& paragraph, const CWord& word, const CWord& next) {
    // The columns of a program's text are made of blanks.
    const bool isTyped = IsTyped(paragraph);
    const double most = !isTyped ? 0.8 : page.isTyped ? MostTypedRoom : 24;
    return page.ToTwips(next.rect.left - word.rect.right) > most * GetRoomSize(paragraph) &&
           (isTyped || !IsOneLetterApart(page, paragraph, word, next));
}

namespace {

/// What stands between two words of a line, or at its ends.
struct CGap {
    int32_t begin = 0;
    int32_t end = 0;
    VObj::CUnicodeString text;
};

}  // namespace

/// Those that get tabs, which are added to the others, or several blanks.
static VObj::CArray<CGap> FindGaps(const CPage& page, const CParagraph& paragraph, int32_t left,
                                   VObj::CArray<CTabStop>& tabs) {
    const CLine& line = paragraph.lines.front();
    const auto isBlank = [](const CWord& word) { return word.begin == word.end; };
    const auto isOnOneLine = [&](const CWord& word, const CWord& next) {
        return (isBlank(word) || isBlank(next)) && next.rect.left <= word.rect.right;
    };
    const bool isTyped = IsTyped(paragraph);
    VObj::CArray<CGap> gaps(1);
    for (std::size_t i = 0; i < line.words.size(); ++i) {
        const CWord& word = line.words[i];
        CGap& gap = gaps.back();
        const int32_t room = i > 0 ? page.ToTwips(word.rect.left - line.words[i - 1].rect.right) : 0;
        if (i > 0 && AreFarApart(page, paragraph, line.words[i - 1], word)) {
            gap.text += u'\t';
            tabs.push_back({"left", page.ToTwips(word.rect.left - left)});
        } else if (i > 0 && !isOnOneLine(line.words[i - 1], word)) {
            gap.text.append(static_cast<std::size_t>(isTyped ? CountBlanks(page, paragraph, room) : 1), u' ');
        }
        if (isBlank(word)) {
            gap.text += LinedTab;
            tabs.push_back({"left", page.ToTwips(word.rect.right - left)});
        } else {
            gap.end = word.begin;
            gaps.push_back({word.end, static_cast<int32_t>(line.text.size()), {}});
        }
    }
    std::erase_if(gaps, [](const CGap& gap) { return gap.text.empty() || gap.text == u" "; });
    return gaps;
}

int32_t GetRoomOfBlanks(const CPage& page, const CParagraph& paragraph) {
    VObj::CArray<CTabStop> tabs;
    std::size_t count = 0;
    for (const CGap& gap : CanHaveGaps(paragraph) ? FindGaps(page, paragraph, 0, tabs) : VObj::CArray<CGap>()) {
        count += gap.text.size() - 1;
    }
    return tabs.empty() && count > 0 ? static_cast<int32_t>(count) * 3 * paragraph.runs.front().params.size / 5 : 0;
}

bool CanHaveBlank(const CParagraph& paragraph, std::size_t place) {
    return CanHaveGaps(paragraph) ||
           (place > 0 && !IsRightToLeft(paragraph) &&
            paragraph.GetText().ends_with(VObj::CUnicodeStringView(paragraph.lines.back().text).substr(place)));
}

/// The places to fill in of a paragraph that has no other tabs: they are in its last line.
static VObj::CArray<CTabStop> AddBlanksToLastLine(const CPage& page, CParagraph& paragraph, int32_t left) {
    VObj::CArray<CTabStop> tabs;
    if (paragraph.lines.empty()) {
        return tabs;
    }
    const CLine& line = paragraph.lines.back();
    for (std::size_t i = line.words.size(); i > 1; --i) {
        const CWord& blank = line.words[i - 1];
        if (blank.begin != blank.end) {
            continue;
        }
        const VObj::CUnicodeString text =
            VObj::JoinStrings(paragraph.runs, u"", [](const CRun& run) { return run.text; });
        const std::size_t place = text.size() + static_cast<std::size_t>(blank.begin) - line.text.size();
        const bool isApart = blank.rect.left > line.words[i - 2].rect.right && text[place - 1] != u' ';
        const auto at = static_cast<int32_t>(place);
        Replace(paragraph.runs, at, at,
                isApart ? VObj::CUnicodeString{u' ', LinedTab} : VObj::CUnicodeString{LinedTab});
        tabs.insert(tabs.begin(), {"left", page.ToTwips(blank.rect.right - left)});
    }
    if (!tabs.empty()) {
        DrawBlanks(paragraph.runs);
    }
    return tabs;
}

VObj::CArray<CTabStop> AddTabs(const CPage& page, CParagraph& paragraph, int32_t left, int32_t right) {
    if (!CanHaveGaps(paragraph)) {
        return AddBlanksToLastLine(page, paragraph, left);
    }
    VObj::CArray<CTabStop> tabs;
    const VObj::CArray<CGap> gaps = FindGaps(page, paragraph, left, tabs);
    for (const CGap& gap : std::views::reverse(gaps)) {
        Replace(paragraph.runs, gap.begin, gap.end, gap.text);
    }
    if (tabs.empty()) {
        return tabs;
    }
    const CLine& line = paragraph.lines.front();
    const auto findTab = [](const CGap& gap) { return gap.text.find_last_of(VObj::CUnicodeString{u'\t', LinedTab}); };
    const auto last = std::ranges::find_if(gaps.rbegin(), gaps.rend(),
                                           [&](const CGap& gap) { return findTab(gap) != VObj::CUnicodeString::npos; });
    if (last->text[findTab(*last)] != LinedTab &&
        EndsBelowOthers(page, line, static_cast<std::size_t>(last->end), right) &&
        !BeginsBelowOthers(page, line, last->end)) {
        tabs.back() = {"right", page.ToTwips(line.rect.right - left)};
    }
    EndGrounds(paragraph.runs);
    DrawBlanks(paragraph.runs);
    AlignForTabs(paragraph);
    return tabs;
}

static bool IsSingleLine(const CParagraph& paragraph) {
    return CanHaveGaps(paragraph) && paragraph.sideBar.IsEmpty();
}

/// The text of a column that is a single line; null for any other column.
static const CBlock* FindSingleLine(const CBand::CColumn& column) {
    const CBlock* const block = column.blocks.size() == 1 ? column.blocks.front() : nullptr;
    return block != nullptr && IsPlainText(*block) && block->paragraphs.size() == 1 &&
                   IsSingleLine(block->paragraphs.front())
               ? block
               : nullptr;
}

static bool AreInOneLine(const CPage& page, const CParagraph& a, const CParagraph& b) {
    const auto getBaseline = [](const CParagraph& text) { return text.lines.front().words.front().baseline; };
    return std::abs(getBaseline(a) - getBaseline(b)) < page.resolution / 25;
}

static bool IsOneLine(const CPage& page, const CBand& band) {
    const CBlock* const first = FindSingleLine(band.columns.front());
    return first != nullptr && band.columns.size() > 1 &&
           std::ranges::all_of(band.columns, [&](const CBand::CColumn& column) {
               const CBlock* const block = FindSingleLine(column);
               return block != nullptr && block->paragraphs.front().role == first->paragraphs.front().role &&
                      AreInOneLine(page, block->paragraphs.front(), first->paragraphs.front());
           });
}

/// What follows in the same line.
static void Append(CParagraph& paragraph, const CParagraph& next) {
    CLine& line = paragraph.lines.front();
    const CLine& added = next.lines.front();
    const auto begin = static_cast<int32_t>(line.text.size()) + 1;
    line.text += u' ' + added.text;
    line.chars.emplace_back();
    line.chars.insert(line.chars.end(), added.chars.begin(), added.chars.end());
    line.params.Append(1, paragraph.runs.back().params);
    line.params.Append(added.params);
    for (CWord word : added.words) {
        word.begin += begin;
        word.end += begin;
        line.words.push_back(std::move(word));
    }
    Unite(line.rect, added.rect);
    paragraph.runs.back().text += u' ';
    paragraph.runs.insert(paragraph.runs.end(), next.runs.begin(), next.runs.end());
}

CParagraph CutOut(const CParagraph& paragraph, std::span<const CWord> words) {
    const CLine& line = paragraph.lines.front();
    const int32_t begin = words.front().begin;
    const int32_t end = words.back().end;
    CParagraph cut = paragraph;
    Replace(cut.runs, end, INT32_MAX, {});
    Replace(cut.runs, 0, begin, {});
    std::erase_if(cut.runs, [](const CRun& run) { return run.text.empty(); });
    CLine& own = cut.lines.front();
    own.text = line.text.substr(static_cast<std::size_t>(begin), static_cast<std::size_t>(end - begin));
    own.chars.assign(line.chars.begin() + begin, line.chars.begin() + end);
    own.params = {};
    for (const CRun& run : cut.runs) {
        own.params.Append(static_cast<int32_t>(run.text.size()), run.params);
    }
    own.words.assign(words.begin(), words.end());
    own.readings = {};
    own.rect = {};
    for (CWord& word : own.words) {
        word.begin -= begin;
        word.end -= begin;
        Unite(own.rect, word.rect);
    }
    return cut;
}

struct CLinePlace {
    CBlock* block = nullptr;
    CParagraph* line = nullptr;
};

/// The line that a text stands at the end of, in a block that reaches around the text; empty without one.
static CLinePlace FindLineBefore(CPage& page, const CBlock& block, const CParagraph& added) {
    for (CBlock& other : page.blocks) {
        if (&other == &block || !IsPlainText(other) || !Touches(other.rect, added.lines.front().rect)) {
            continue;
        }
        for (CParagraph& each : other.paragraphs) {
            if (IsSingleLine(each) && each.lines.front().rect.right < added.lines.front().rect.left &&
                AreInOneLine(page, each, added)) {
                return {&other, &each};
            }
        }
    }
    return {};
}

/// Texts may stand at the end of some lines of another one, as the years in a curriculum vitae do, while its other
/// lines are as long. They become a part of these lines.
static void JoinEndsOfLines(CPage& page) {
    for (CBlock& block : page.blocks) {
        VObj::CArray<CLinePlace> lines;
        if (IsPlainText(block) && std::ranges::all_of(block.paragraphs, IsSingleLine)) {
            std::ranges::transform(block.paragraphs, std::back_inserter(lines),
                                   [&](const CParagraph& each) { return FindLineBefore(page, block, each); });
        }
        if (lines.empty() || std::ranges::find(lines, nullptr, &CLinePlace::block) != lines.end()) {
            continue;
        }
        const VObj::CArray<CParagraph> added = std::exchange(block.paragraphs, {});
        for (std::size_t i = 0; i < lines.size(); ++i) {
            Append(*lines[i].line, added[i]);
            FitToLines(*lines[i].block);
        }
    }
    EraseEmptyTexts(page);
}

void JoinLines(CPage& page) {
    JoinEndsOfLines(page);
    for (const CBand& band : FindBands(page)) {
        if (!IsOneLine(page, band)) {
            continue;
        }
        const auto find = [&](const CBand::CColumn& column) -> CBlock& {
            return page.blocks[static_cast<std::size_t>(column.blocks.front() - page.blocks.data())];
        };
        CBlock& line = find(band.columns.front());
        for (const CBand::CColumn& column : std::span(band.columns).subspan(1)) {
            Append(line.paragraphs.front(), std::exchange(find(column).paragraphs, {}).front());
        }
        FitToLines(line);
    }
    EraseEmptyTexts(page);
}

static VObj::COptional<CTabStop> ReplaceDots(const CPage& page, CParagraph& paragraph, int32_t left, int32_t right) {
    constexpr std::size_t mostLines = 2;  // of a long title
    if (paragraph.lines.empty() || paragraph.lines.size() > mostLines || IsRightToLeft(paragraph) ||
        !TextLayout::FindLeaderToCell(paragraph.lines.back().text)) {
        return std::nullopt;
    }
    for (CRun& run : paragraph.runs) {
        if (const auto leader = TextLayout::FindLeaderToCell(run.text)) {
            run.text.replace(leader->first, leader->second - leader->first, u"\t");
            AlignForTabs(paragraph);
            const int32_t end = std::min(paragraph.lines.back().rect.right, right);
            return CTabStop{"right", page.ToTwips(end - left), true};
        }
    }
    return std::nullopt;
}

/// Puts a tab between the first words of a text and the one that stands where its other lines begin, as in "Table 1."
/// and a long title. Stretched words may stand there, too, but not further apart than others of their line.
static void HangLines(const CPage& page, CParagraph& paragraph) {
    constexpr std::size_t mostBefore = 3;
    if (paragraph.lines.size() < 2 || paragraph.format.listLevel.value_or(-1) >= 0 || IsRightToLeft(paragraph) ||
        paragraph.format.alignment != TextLayout::EAlignment::Left) {
        return;
    }
    const CLine& line = paragraph.lines.front();
    const int32_t others = paragraph.lines[1].rect.left;
    const auto getGap = [&](std::size_t i) {
        return page.ToTwips(line.words[i].rect.left - line.words[i - 1].rect.right);
    };
    for (std::size_t i = 1; i + 1 < line.words.size() && i <= mostBefore; ++i) {
        const auto begin = static_cast<std::size_t>(line.words[i].begin);
        if (std::abs(page.ToTwips(line.words[i].rect.left - others)) * 4 < line.size && getGap(i) * 2 > line.size &&
            getGap(i) * 2 > 3 * getGap(i + 1) && paragraph.GetText().starts_with(line.text.substr(0, begin))) {
            Replace(paragraph.runs, line.words[i - 1].end, line.words[i].begin, u"\t");
            return;
        }
    }
}

VObj::CArray<CTabStop> MakeTabs(const CPage& page, CParagraph& paragraph, int32_t left, int32_t right) {
    const VObj::COptional<CTabStop> dotted = ReplaceDots(page, paragraph, left, right);
    if (!dotted) {
        HangLines(page, paragraph);
    }
    return dotted ? VObj::CArray<CTabStop>{*dotted} : AddTabs(page, paragraph, left, right);
}

}  // namespace OcrExport
