#include "OcrExport/Data/TextWriter.h"

#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/Tables.h"
#include "Text/LineLooks.h"

#include <cmath>
#include <span>

namespace OcrExport {

namespace {

using Kavari::TTextExportOptions;

/// The usual width of a character; never 0.
double MeasureCharWidth(std::span<const CLine* const> lines) {
    VObj::CArray<double> widths;
    for (const CLine* const line : lines) {
        if (!line->text.empty()) {
            widths.push_back(double(line->rect.right - line->rect.left) / static_cast<double>(line->text.size()));
        }
    }
    if (widths.empty()) {
        return 1;
    }
    const auto middle = widths.begin() + std::ssize(widths) / 2;
    std::ranges::nth_element(widths, middle);
    return std::max(*middle, 1.0);
}

/// Whether programs for sheets would run it: formulas can send what stands in other cells anywhere.
bool IsFormula(VObj::CUnicodeStringView text) {
    const bool isSigned = text.starts_with(u'+') || text.starts_with(u'-');
    return text.starts_with(u'=') || text.starts_with(u'@') || (isSigned && text.find_first_of(u"(|!#") != text.npos);
}

/// As RFC 4180 has it. A blank before a formula makes it a text.
VObj::CUnicodeString MakeCsvField(VObj::CUnicodeStringView text, VObj::CUnicodeStringView separator) {
    if (IsFormula(text)) {
        return MakeCsvField(VObj::CUnicodeString(u" ").append(text), separator);
    }
    if (text.find_first_of(u"\"\r\n") == text.npos && (separator.empty() || text.find(separator) == text.npos)) {
        return VObj::CUnicodeString(text);
    }
    VObj::CUnicodeString quoted = u"\"";
    for (const char16_t unit : text) {
        quoted.append(unit == u'"' ? 2 : 1, unit);
    }
    return quoted + u"\"";
}

}  // namespace

CReadingRules CTextWriter::GetReadingRules(const Params& params) {
    const bool isCsv = params.format != Kavari::TTextExportFormat::Text;
    CReadingRules rules;
    rules.keepsLines = !isCsv && !params.attributes.Has(TTextExportOptions::ExportParagraphAsOneLine);
    rules.keepsPictures = false;
    rules.takesLabels = true;
    rules.keepsRunningTitles = params.attributes.Has(TTextExportOptions::KeepRunningTitles);
    rules.tablesOnly = params.format == Kavari::TTextExportFormat::CsvTablesOnly;
    rules.findsLinks = false;
    return rules;
}

CTextWriter::CTextWriter(const Params& textParams, const CWriterTools& tools)
    : params(textParams),
      isCsv(params.format != Kavari::TTextExportFormat::Text),
      file(tools.file, params.encoding, params.codePage, Has(TTextExportOptions::WriteBomCharacter),
           Has(TTextExportOptions::AppendToEnd) ? tools.oldFile : nullptr),
      flow(*this, !Has(TTextExportOptions::UsePageBreaks)) {}

void CTextWriter::AddPage(const CPage& page) {
    if (std::exchange(hasPages, true) && Has(TTextExportOptions::UsePageBreaks)) {
        flow.Finish();
        file.Write(u"\f");
    }
    if (Has(TTextExportOptions::ExactCopy) && !isCsv) {
        AddExactPage(page);
    } else {
        flow.AddPage(page);
    }
}

void CTextWriter::Finish() {
    flow.Finish();
}

void CTextWriter::AddLine(VObj::CUnicodeStringView line) {
    VObj::CUnicodeString clean = CleanText(line);
    clean.erase(clean.find_last_not_of(u' ') + 1);
    AddRow(clean);
}

void CTextWriter::AddRow(const VObj::CUnicodeString& row) {
    file.Write(row + (isCsv ? u"\r\n" : u"\n"));
    hasText = true;
}

void CTextWriter::TakeParagraph(const CParagraph& paragraph, const CFlowPlace& place) {
    const VObj::CUnicodeString text = paragraph.GetText();
    if (isCsv) {
        AddLine(MakeCsvField(text, params.separator));
        return;
    }
    const bool isHeading = params.showsStructure && paragraph.role == TextLayout::EStyleRole::Heading;
    const bool isApart =
        Has(TTextExportOptions::InsertEmptyLineBetweenParagraphs) || isHeading || std::exchange(isBehindHeading, false);
    if (isApart && hasText) {
        AddLine(u"");
    }
    isBehindHeading = isHeading;
    const auto lines = VObj::SplitString(text, u"\n", VObj::EEmptyParts::Keep);
    VObj::CArray<const CLine*> places;
    std::ranges::transform(paragraph.lines, std::back_inserter(places), [](const CLine& line) { return &line; });
    const double width = MeasureCharWidth(places);
    for (std::size_t i = 0; i < lines.size(); ++i) {
        VObj::CUnicodeString indent;
        if (Has(TTextExportOptions::FormatVisually) && i < places.size()) {
            const auto blanks = std::lround((places[i]->rect.left - place.columnLeft) / width);
            indent.assign(static_cast<std::size_t>(std::clamp(blanks, 0L, 100L)), u' ');
        }
        AddLine(indent + lines[i]);
    }
}

VObj::CUnicodeString CTextWriter::MakeCell(const CBlock& content) const {
    VObj::CUnicodeString text = CleanText(VObj::JoinStrings(
        content.paragraphs, isCsv ? u"\n" : u" ", [](const CParagraph& paragraph) { return paragraph.GetText(); }));
    if (isCsv) {
        return MakeCsvField(text, params.separator);
    }
    std::ranges::replace(text, u'\n', u' ');
    return text;
}

/// A cell that spans others leaves them empty. Rows are written as one reads them, unless they go on to a sheet.
void CTextWriter::TakeOther(const CPage&, const CBlock& block) {
    if (block.content != EContent::Table) {
        return;
    }
    if (hasText && Has(TTextExportOptions::InsertEmptyLineBetweenParagraphs) && !isCsv) {
        AddLine(u"");
    }
    const CTableGrid grid(block);
    VObj::CUnicodeString all;
    ForEachLine(std::span(&block, 1), [&](const CLine& line, const CBlock&) { all += line.text; });
    const bool isRightToLeft = !isCsv && TextLayout::IsMostlyRightToLeft(all);
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        VObj::CArray<VObj::CUnicodeString> cells(static_cast<std::size_t>(grid.GetColumnCount()));
        grid.ForEachCell(row, [&](const CTableCell& cell, int32_t column, int32_t span, bool beginsHere) {
            const int32_t place = isRightToLeft ? grid.GetColumnCount() - column - span : column;
            cells[static_cast<std::size_t>(place)] = beginsHere ? MakeCell(cell.content) : u"";
        });
        AddRow(VObj::JoinStrings(cells, params.separator));
    }
}

/// Each word stands in the column where it begins on the page, at least a blank behind the one before it.
static VObj::CUnicodeString MakeExactRow(std::span<const CLine* const> lines, int32_t left, double width) {
    VObj::CUnicodeString row;
    for (const CLine* const line : lines) {
        for (const CWord& word : line->words) {
            const auto column = static_cast<std::size_t>(std::max(std::lround((word.rect.left - left) / width), 0L));
            row.resize(std::max(column, row.empty() ? 0 : row.size() + 1), u' ');
            row += line->GetText(word);
        }
    }
    return row;
}

/// Puts the words into a grid of characters as wide and high as the page's own.
void CTextWriter::AddExactPage(const CPage& page) {
    VObj::CArray<const CLine*> lines;
    ForEachText(page.blocks, [&](const CBlock& block) {
        for (const CParagraph& paragraph : block.paragraphs) {
            std::ranges::transform(paragraph.lines, std::back_inserter(lines), [](const CLine& line) { return &line; });
        }
    });
    if (lines.empty()) {
        return;
    }
    const auto middleOf = [](const CLine* line) { return (line->rect.top + line->rect.bottom) / 2; };
    std::ranges::stable_sort(lines, {}, middleOf);
    const double width = MeasureCharWidth(lines);
    int32_t left = page.size.width;
    VObj::CArray<int32_t> heights;
    for (const CLine* const line : lines) {
        left = std::min(left, line->rect.left);
        heights.push_back(line->rect.bottom - line->rect.top);
    }
    std::ranges::nth_element(heights, heights.begin() + std::ssize(heights) / 2);
    const int32_t height = std::max(heights[heights.size() / 2], 1);

    for (std::size_t first = 0; first < lines.size();) {
        std::size_t end = first + 1;
        while (end < lines.size() && middleOf(lines[end]) - middleOf(lines[first]) < height / 2 + 1) {
            ++end;
        }
        if (first > 0) {
            const int32_t distance = middleOf(lines[first]) - middleOf(lines[first - 1]);
            constexpr int32_t mostEmptyLines = 5;
            // Lines are about half as far apart again as they are high.
            const auto rows = static_cast<int32_t>(std::lround(distance / (1.5 * height)));
            for (int32_t i = 1; i < std::min(rows, mostEmptyLines + 1); ++i) {
                AddLine(u"");
            }
        }
        std::ranges::sort(lines.begin() + static_cast<std::ptrdiff_t>(first),
                          lines.begin() + static_cast<std::ptrdiff_t>(end), {},
                          [](const CLine* line) { return line->rect.left; });
        AddLine(MakeExactRow(std::span(lines).subspan(first, end - first), left, width));
        first = end;
    }
}

}  // namespace OcrExport
