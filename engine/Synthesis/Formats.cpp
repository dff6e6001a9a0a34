#include "Synthesis/Formats.h"

#include <cmath>
#include <numeric>
#include <ranges>

namespace Synthesis {

using TextLayout::CParagraphFormat;
using TextLayout::EAlignment;
using TextLayout::EJustification;

namespace {

/// To half points, counted in hundredths.
int32_t Round(double points) {
    return static_cast<int32_t>(std::lround(points * 2)) * 50;
}

/// Less than half a digit.
double GetTolerance(const CParagraphFacts& paragraph) {
    return 0.2 * paragraph.GetSize();
}

/// From one baseline to the next; 0 for a single line.
double FindLineSpacing(const CParagraphFacts& paragraph) {
    VObj::CArray<double> distances;
    for (std::size_t i = 1; i < paragraph.lines.size(); ++i) {
        distances.push_back(paragraph.lines[i].baseline - paragraph.lines[i - 1].baseline);
    }
    return std::max(TextLayout::MedianOf(std::move(distances)), 0.0);
}

/// Of all lines but the last, how many end at one edge.
std::ptrdiff_t CountFull(const CParagraphFacts& paragraph) {
    const double edge = paragraph.GetRight() - 0.3 * paragraph.GetSize();
    return std::count_if(paragraph.lines.begin(), paragraph.lines.end() - 1,
                         [&](const CLineFacts& line) { return line.right > edge; });
}

/// Whether all lines begin below each other, and only the first one further out, as where the sign of a note hangs.
bool HasHangingLine(const CParagraphFacts& paragraph) {
    const std::span others = std::span(paragraph.lines).subspan(1);
    const auto [first, last] = std::ranges::minmax(others, {}, &CLineFacts::left);
    return paragraph.lines.front().left < first.left && last.left - first.left < GetTolerance(paragraph);
}

/// Whether its lines begin anywhere and all end together, the last one, too.
bool IsSetFromRight(const CParagraphFacts& paragraph) {
    const double em = paragraph.GetSize();
    const auto beginsInside = [&, left = paragraph.GetLeft()](const CLineFacts& line) {
        return line.left - left > 0.4 * em;
    };
    const auto endsInside = [&, right = paragraph.GetRight()](const CLineFacts& line) {
        return right - line.right > 0.5 * em;
    };
    return paragraph.lines.size() > 2 && !HasHangingLine(paragraph) &&
           std::ranges::none_of(paragraph.lines, endsInside) &&
           2 * std::ranges::count_if(paragraph.lines, beginsInside) >= std::ssize(paragraph.lines);
}

/// Whether its lines begin and end anywhere, but have their middles together: no cell needs to tell that it is centred.
bool IsSetFromMiddle(const CParagraphFacts& paragraph) {
    if (paragraph.lines.size() < 3) {
        return false;
    }
    const auto getMiddle = [](const CLineFacts& line) { return (line.left + line.right) / 2; };
    const auto [first, last] = std::ranges::minmax(paragraph.lines | std::views::transform(getMiddle));
    const auto [left, right] = std::ranges::minmax(std::span(paragraph.lines).subspan(1), {}, &CLineFacts::left);
    return last - first < 0.5 * GetTolerance(paragraph) && right.left - left.left > 0.8 * paragraph.GetSize();
}

/// Running text: a word goes on in the next line, or many lines begin and end together, as beside a picture.
bool IsRunning(const CParagraphFacts& paragraph) {
    const VObj::CUnicodeStringView text = paragraph.beginning;
    for (std::size_t begin = 0, end = 0; begin < text.size(); begin = end + 1) {
        end = static_cast<std::size_t>(std::ranges::find_if(text.substr(begin), TextLayout::IsLineEnd) - text.begin());
        if (end + 1 < text.size() && TextLayout::EndsWithHyphen(text.substr(begin, end - begin)) &&
            TextLayout::IsSmallLetter(text[end + 1])) {
            return true;
        }
    }
    if (paragraph.lines.size() < 4) {
        return false;  // some are as long as each other by chance
    }
    const std::span lines = std::span(paragraph.lines).subspan(1);
    const auto beginTogether = [&](const CLineFacts& above, const CLineFacts& line) {
        return std::abs(above.left - line.left) < 0.3 * paragraph.GetSize();
    };
    std::ptrdiff_t alone = 0;  // where the picture ends, one may be
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const bool isBelow = i > 0 && beginTogether(lines[i - 1], lines[i]);
        alone += isBelow || (i + 1 < lines.size() && beginTogether(lines[i], lines[i + 1])) ? 0 : 1;
    }
    return alone * 4 < std::ssize(lines);
}

/// Whether its lines stand in a text as these do, as labels at the left of their values: two lines alone could have a
/// deep indent.
bool IsInTextSetFromRight(const CDocumentFacts& facts, const CPageFacts& page, const CParagraphFacts& paragraph) {
    CParagraphFacts all = paragraph;
    all.lines.clear();
    for (const CParagraphFacts& each : facts.Of(page)) {
        if (each.text == paragraph.text) {
            all.lines.insert(all.lines.end(), each.lines.begin(), each.lines.end());
        }
    }
    return IsSetFromRight(all);
}

double GetEdge(double left, double right, EAlignment edge) {
    return edge == EAlignment::Left ? left : edge == EAlignment::Right ? right : (left + right) / 2;
}

std::pair<long, long> GetTableColumn(const CTextFacts& text) {
    return {std::lround(text.left), std::lround(text.width)};
}

}  // namespace

CPageFormats::CPageFormats(const CDocumentFacts& documentFacts, const CPageFacts& formattedPage)
    : facts(documentFacts), page(formattedPage) {
    int64_t inFlow = 0;
    int64_t inTables = 0;
    for (const CParagraphFacts& paragraph : facts.Of(page)) {
        (IsInTable(facts.TextOf(paragraph).place) ? inTables : inFlow) += TellStretched(paragraph);
    }
    isStretched = inFlow > 1;  // one line may end there by chance
    areCellsStretched = inTables > 1;
    std::map<CTableColumn, VObj::CArray<std::size_t>> columns;
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        if (const CTextFacts& text = facts.TextOf(facts.paragraphs[i]); text.place != ETextPlace::Flow) {
            columns[GetTableColumn(text)].push_back(i);
        }
    }
    for (const auto& [column, texts] : columns) {
        sharedEdges[column] = FindSharedEdge(texts);
    }
}

/// How much the lines speak for being stretched, or against it if negative. One in ten others ends at the edge by
/// chance, but hardly a stretched one ends before it. The longer one of two lines ends where both do, so only the
/// column tells.
int32_t CPageFormats::TellStretched(const CParagraphFacts& paragraph) const {
    constexpr int32_t against = 3;
    if (IsSetFromRight(paragraph)) {
        return 0;
    }
    if (paragraph.lines.size() != 2) {
        const auto full = static_cast<int32_t>(CountFull(paragraph));
        return full - against * (static_cast<int32_t>(paragraph.lines.size()) - 1 - full);
    }
    const CColumn column = FindColumn(paragraph);
    const double room = column.right - paragraph.lines.front().right;
    const bool isInFlow = facts.TextOf(paragraph).place == ETextPlace::Flow;
    return !isInFlow || room > 0.25 * (column.right - column.left) ? 0
           : std::abs(room) < 0.5 * paragraph.GetSize()            ? 1
                                                                   : -against;
}

/// The longer paragraphs above and below tell it, but for those of columns further to one side. What spans several
/// columns lies between the edges of all.
CPageFormats::CColumn CPageFormats::FindColumn(const CParagraphFacts& paragraph) const {
    const CTextFacts& text = facts.TextOf(paragraph);
    if (text.place != ETextPlace::Flow) {
        return text.width > 0 ? CColumn{text.left, text.left + text.width}
                              : CColumn{paragraph.GetLeft(), paragraph.GetRight()};
    }
    const double middle = (paragraph.GetLeft() + paragraph.GetRight()) / 2;
    VObj::CArray<double> lefts;
    VObj::CArray<double> rights;
    CColumn whole{paragraph.GetLeft(), paragraph.GetRight()};
    for (const CParagraphFacts& other : facts.Of(page)) {
        if (other.lines.size() < 3 || facts.TextOf(other).place != ETextPlace::Flow ||
            other.isMirrored != paragraph.isMirrored) {
            continue;
        }
        const CColumn edges{other.GetLeft(), other.GetRight()};
        if (edges.left < paragraph.GetRight() && paragraph.GetLeft() < edges.right) {
            whole = {std::min(whole.left, edges.left), std::max(whole.right, edges.right)};
        }
        const double further =
            std::min(std::abs(paragraph.GetLeft() - edges.left), std::abs(paragraph.GetRight() - edges.right));
        const bool isBeside = paragraph.lines.size() > 2 && further > 1.5 * paragraph.GetSize() &&
                              (paragraph.GetLeft() > edges.left) == (paragraph.GetRight() > edges.right);
        if (edges.left < middle && middle < edges.right && !isBeside) {
            lefts.push_back(edges.left);
            rights.push_back(edges.right);
        }
    }
    if (lefts.empty()) {
        return FindMargins(paragraph, whole);
    }
    const CColumn usual{TextLayout::MedianOf(std::move(lefts)), TextLayout::MedianOf(rights)};
    // Lines that aren't stretched end before the edge, the longest hardly so.
    const double nearly = usual.right + 0.1 * (usual.right - usual.left);
    std::erase_if(rights, [=](double right) { return right > nearly; });
    return {usual.left, std::ranges::max(rights)};
}

/// That of the longer paragraphs in its own text, as of one in a box; that of the paragraph without any.
CPageFormats::CColumn CPageFormats::FindOwnColumn(const CParagraphFacts& paragraph) const {
    CColumn column{paragraph.GetLeft(), paragraph.GetRight()};
    for (const CParagraphFacts& other : facts.Of(page)) {
        if (other.lines.size() > 2 && other.text == paragraph.text) {
            column = {std::min(column.left, other.GetLeft()), std::max(column.right, other.GetRight())};
        }
    }
    return column;
}

/// Where no longer paragraph tells the column of a short one, it stands between the page's margins, which are as wide
/// as each other.
CPageFormats::CColumn CPageFormats::FindMargins(const CParagraphFacts& paragraph, const CColumn& known) const {
    CColumn margins = known;
    for (const CParagraphFacts& other : facts.Of(page)) {
        if (facts.TextOf(other).place != ETextPlace::Turned && other.isMirrored == paragraph.isMirrored) {
            margins = {std::min(margins.left, other.GetLeft()), std::max(margins.right, other.GetRight())};
        }
    }
    return {margins.left, std::max(margins.right, page.width - margins.left)};
}

/// What lies between the paragraph and the one above it in its text beyond the distance of their lines.
double CPageFormats::FindSpaceBefore(std::size_t index, double lineSpacing) const {
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    if (index == page.beginParagraph || facts.paragraphs[index - 1].text != paragraph.text) {
        return 0;
    }
    const CParagraphFacts& above = facts.paragraphs[index - 1];
    const double distance = paragraph.lines.front().baseline - above.lines.back().baseline;
    const double spacing = lineSpacing != 0 ? lineSpacing : FindLineSpacing(above);
    const double usual = spacing != 0 ? spacing : 1.2 * paragraph.GetSize();
    return distance > usual + 0.25 * paragraph.GetSize() ? distance - usual : 0;
}

VObj::COptional<CPageFormats::CSharedEdge> CPageFormats::FindSharedEdge(const VObj::CArray<std::size_t>& texts) const {
    const CTextFacts& column = facts.TextOf(facts.paragraphs[texts.front()]);
    const double end = column.left + column.width;
    double left = end;
    VObj::CArray<const CLineFacts*> lines;
    VObj::CArray<double> tolerances;
    for (const std::size_t index : texts) {
        left = std::min(left, facts.paragraphs[index].GetLeft());
        for (const CLineFacts& line : facts.paragraphs[index].lines) {
            lines.push_back(&line);
            tolerances.push_back(GetTolerance(facts.paragraphs[index]));
        }
    }
    const double tolerance = TextLayout::MedianOf(std::move(tolerances));
    std::ptrdiff_t most = 1;
    double leastSpread = 0;
    VObj::COptional<CSharedEdge> shared;
    // Names all end at the right with the dots behind them, but are set from the left.
    const bool areDotted = std::ranges::any_of(texts, [&](auto index) { return facts.paragraphs[index].isDotted; });
    for (const EAlignment edge : {EAlignment::Left, EAlignment::Center, EAlignment::Right}) {
        if (areDotted && edge != EAlignment::Left) {
            break;
        }
        VObj::CArray<double> places;
        std::ranges::transform(lines, std::back_inserter(places),
                               [=](const CLineFacts* line) { return GetEdge(line->left, line->right, edge); });
        const double usual = TextLayout::MedianOf(places);
        const std::ptrdiff_t count =
            std::ranges::count_if(places, [=](double place) { return std::abs(place - usual) < tolerance; });
        // Texts at the right have no more room there than the longest has at the left, unless most end there and few
        // have their middles together.
        const bool isInside =
            edge == EAlignment::Right && 2 * count < 3 * most && end - usual > left - column.left + 3 * tolerance;
        const double spread = std::accumulate(places.begin(), places.end(), 0.0,
                                              [=](double sum, double place) { return sum + std::abs(place - usual); });
        if (count < most || isInside) {
            continue;
        }
        if (count > most || spread < leastSpread - 0.5 * tolerance) {
            shared = CSharedEdge{edge, usual};
            leastSpread = spread;
        } else if (spread < leastSpread + 0.5 * tolerance) {
            shared.reset();  // neither edge is the better one
            leastSpread = std::min(spread, leastSpread);
        }
        most = count;
    }
    return shared;
}

/// Against the middle and the right edge of its column; lines that begin at the left one are stretched or not. In a
/// cell the longest numbers of a column leave little room beside them.
EAlignment CPageFormats::FindAlignment(const CParagraphFacts& paragraph, const CColumn& column) const {
    const double em = paragraph.GetSize();
    const double middle = (column.left + column.right) / 2;
    const double width = column.right - column.left;
    const auto isInMiddle = [&](const CLineFacts& line) {
        return std::abs((line.left + line.right) / 2 - middle) < std::max(0.6 * em, 0.015 * width);
    };
    const bool isInFlow = facts.TextOf(paragraph).place == ETextPlace::Flow;
    const double leastInside = isInFlow ? 1.5 * em : 0.8 * em;
    const double leastRoom = isInFlow ? 0.3 * width : em;
    const auto isInside = [&](const CLineFacts& line) { return line.left - column.left > leastInside; };
    const auto isAtRight = [&](const CLineFacts& line) {
        return column.right - line.right < 0.5 * em && line.left - column.left > leastRoom;
    };
    const auto shared = sharedEdges.find(GetTableColumn(facts.TextOf(paragraph)));
    const auto isAtSharedEdge = [&](const CLineFacts& line) {
        return std::abs(GetEdge(line.left, line.right, shared->second->edge) - shared->second->place) <
               GetTolerance(paragraph);
    };
    if (!isInFlow && shared != sharedEdges.end() && shared->second &&
        std::ranges::all_of(paragraph.lines, isAtSharedEdge)) {
        return shared->second->edge;
    }
    // The first line of any paragraph may stand inside.
    const std::span proving = std::span(paragraph.lines).subspan(paragraph.lines.size() > 2 ? 1 : 0);
    if (std::ranges::all_of(paragraph.lines, isInMiddle) && std::ranges::any_of(proving, isInside)) {
        return EAlignment::Center;
    }
    // Other edges of its own may keep a text from the middle of its cell, though not far.
    const double away = std::abs((paragraph.GetLeft() + paragraph.GetRight()) / 2 - middle);
    if (!isInFlow && away < 0.1 * width && IsSetFromMiddle(paragraph)) {
        return EAlignment::Center;
    }
    const bool isAmongLabels = isInFlow && paragraph.lines.size() == 2 && IsInTextSetFromRight(facts, page, paragraph);
    const bool isFromRight =
        isAmongLabels || IsSetFromRight(paragraph) || std::ranges::all_of(paragraph.lines, isAtRight);
    return isFromRight && !IsRunning(paragraph) ? EAlignment::Right : EAlignment::Left;
}

/// The edge at which a text above or below it has its own, too, and not the other one, as the lines of an address do:
/// wherever their column ends, they are set from there. What has several lines may be stretched. Titles may only have
/// their middles together.
VObj::COptional<EAlignment> CPageFormats::FindEdgeOfOthers(std::size_t index) const {
    const CParagraphFacts& own = facts.paragraphs[index];
    VObj::COptional<EAlignment> edge;
    for (const std::size_t other : {index + 1, index - 1}) {
        if (other < page.beginParagraph || other >= page.endParagraph || facts.paragraphs[other].text != own.text ||
            facts.TextOf(own).place != ETextPlace::Flow) {
            continue;
        }
        const CParagraphFacts& beside = facts.paragraphs[other];
        const double right = std::abs(beside.GetRight() - own.GetRight());
        const double middle = std::abs(beside.GetLeft() + beside.GetRight() - own.GetLeft() - own.GetRight()) / 2;
        double left = std::abs(beside.GetLeft() - own.GetLeft());
        if (middle > GetTolerance(own)) {  // names in the middle begin with initials, which look like markers
            left = std::min(left, std::abs(beside.textLeft - own.GetLeft()));
        }
        if (left < GetTolerance(own) && right > 0.6 * own.GetSize()) {
            return EAlignment::Left;
        }
        if (right < GetTolerance(own) && left > 0.6 * own.GetSize() && own.lines.size() + beside.lines.size() == 2) {
            edge = EAlignment::Right;
        }
        if (middle < 0.5 * GetTolerance(own) && std::min(left, right) > 0.6 * own.GetSize() &&
            own.lines.size() + beside.lines.size() == 2) {
            edge = EAlignment::Center;
        }
    }
    return edge;
}

void CPageFormats::FindIndents(const CParagraphFacts& paragraph, const CColumn& column,
                               CParagraphFormat& format) const {
    const double em = paragraph.GetSize();
    const auto& lines = paragraph.lines;
    // Some lines end below each other by chance, and of two lines the longer one always ends where both do.
    const bool areOthers = IsInTable(facts.TextOf(paragraph).place) ? areCellsStretched : isStretched;
    const bool isJustified = areOthers && CountFull(paragraph) + 1 == std::ssize(lines) &&
                             (lines.size() > 2 || (lines.size() == 2 && TellStretched(paragraph) > 0));
    format.justification = isJustified ? EJustification::LastLineLeft : EJustification::None;
    double left = lines.front().left;
    if (lines.size() > 1) {
        left = std::ranges::min_element(lines.begin() + 1, lines.end(), {}, &CLineFacts::left)->left;
        const double step = lines.front().left - left;
        // What lies further away belongs to something else.
        format.firstLineIndent = std::abs(step) > 0.4 * em && std::abs(step) < 8 * em ? Round(step) : 0;
    }
    format.indent = left - column.left > 0.6 * em ? Round(left - column.left) : 0;
}

CParagraphFormat CPageFormats::Find(std::size_t index, bool isItem) const {
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    const CColumn column = FindColumn(paragraph);
    const double spacing = FindLineSpacing(paragraph);
    CParagraphFormat format;
    format.lineSpacing = spacing != 0 ? VObj::COptional<int32_t>(Round(spacing)) : std::nullopt;
    format.spaceBefore = Round(FindSpaceBefore(index, spacing));
    const VObj::COptional<EAlignment> edge = isItem ? EAlignment::Left : FindEdgeOfOthers(index);
    format.alignment = edge.value_or(FindAlignment(paragraph, column));
    if (!edge && format.alignment == EAlignment::Left && paragraph.lines.size() == 1 &&
        facts.TextOf(paragraph).place == ETextPlace::Flow &&
        FindAlignment(paragraph, FindOwnColumn(paragraph)) == EAlignment::Center) {
        format.alignment = EAlignment::Center;
    }
    if (format.alignment == EAlignment::Left) {
        FindIndents(paragraph, column, format);
    }
    if (paragraph.isMirrored && format.alignment != EAlignment::Center) {
        format.alignment = format.alignment == EAlignment::Left ? EAlignment::Right : EAlignment::Left;
    }
    return format;
}

}  // namespace Synthesis
