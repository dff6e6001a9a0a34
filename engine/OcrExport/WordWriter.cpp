#include "OcrExport/WordWriter.h"

#include "OcrExport/Columns.h"
#include "OcrExport/Markup.h"
#include "OcrExport/Measures.h"
#include "OcrExport/Notes.h"

#include <cmath>

namespace OcrExport {

namespace {

using Kavari::TRtfExportOptions;
using Kavari::TRtfExportPageFormat;
using VObj::CRect;
using VObj::CSize;

/// On small pages they must leave room for the text.
CRect FitMargins(const CRect& margins, CSize paper) {
    const auto fit = [](int32_t& first, int32_t& second, int32_t length) {
        const int32_t most = length * 3 / 10;
        if (const int64_t both = int64_t{first} + second; both > most) {
            first = static_cast<int32_t>(first * int64_t{most} / both);
            second = most - first;
        }
    };
    CRect fitting = margins;
    fit(fitting.left, fitting.right, paper.width);
    fit(fitting.top, fitting.bottom, paper.height);
    return fitting;
}

/// Attributes that options clear.
TextLayout::CCharParamSet GetWrittenParams(const Export::CWordParams& params) {
    using TextLayout::ECharParam;
    auto written = TextLayout::CCharParamSet::All();
    const bool isPlain = params.layout == TRtfExportPageFormat::PlainText;
    const auto take = [&](ECharParam param, Kavari::TFontFlagSaveMode mode) {
        written.Set(param,
                    mode == Kavari::TFontFlagSaveMode::Save || (mode == Kavari::TFontFlagSaveMode::Auto && !isPlain));
    };
    take(ECharParam::Bold, params.bold);
    take(ECharParam::Italic, params.italic);
    take(ECharParam::Underlined, params.underlined);
    take(ECharParam::StruckOut, params.strikeout);
    take(ECharParam::SmallCapitals, params.smallCaps);
    for (const ECharParam param : {ECharParam::Spacing, ECharParam::Scaling}) {
        written.Set(param, params.attributes.Has(TRtfExportOptions::KeepCharacterSpacing) && !isPlain);
    }
    for (const ECharParam param : {ECharParam::FontName, ECharParam::Size}) {
        written.Set(param, !isPlain);
    }
    return written;
}

}  // namespace

CReadingRules CWordWriter::GetReadingRules(const Params& params) {
    const auto has = [&](TRtfExportOptions attribute) { return params.attributes.Has(attribute); };
    CReadingRules rules;
    rules.keepsLines = has(TRtfExportOptions::KeepLines) || params.layout == TRtfExportPageFormat::PageLayout;
    rules.keepsPictures = params.pictures.has_value();
    rules.keepsRunningTitles = has(TRtfExportOptions::KeepRunningTitles);
    rules.keepsSeparators = has(TRtfExportOptions::KeepSeparators) && params.layout != TRtfExportPageFormat::PlainText;
    rules.filtersSeparators = has(TRtfExportOptions::FilterSeparators);
    rules.keepsColors = has(TRtfExportOptions::KeepTextAndBackgroundColor);
    rules.keepsSoftHyphens = !has(TRtfExportOptions::RemoveSoftHyphens);
    rules.findsLinks = params.writesLinks;
    rules.takesAsidesLast = has(TRtfExportOptions::UseLogicalPageContentOrder);
    rules.params = GetWrittenParams(params);
    if (has(TRtfExportOptions::HighlightErrorsText)) {
        rules.doubtfulText = {params.errorTextColor.value};
    }
    if (has(TRtfExportOptions::HighlightErrorsBackground)) {
        rules.doubtfulBackground = {params.errorBackgroundColor.value};
    }
    if (params.hyperlinksColor) {
        rules.linkColor = {params.hyperlinksColor->value};
    }
    return rules;
}

CWordWriter::CWordWriter(const Params& wordParams, const CWriterTools& writerTools)
    : params(wordParams), tools(writerTools), flow(*this, !wordParams.keepsPageBreaks) {}

void CWordWriter::AddPage(const CPage& page) {
    switch (params.layout) {
        case TRtfExportPageFormat::PageLayout:
            AddPlaces(page);
            break;
        case TRtfExportPageFormat::Columns:
            AddColumns(page);
            break;
        default:
            AddFlowingPage(page);
    }
}

void CWordWriter::Finish() {
    flow.Finish();
    if (!section) {
        constexpr CSize a4{11909, 16834};
        EnterSection({a4, params.margins, {}, true});
    }
    FinishFile();
}

int32_t CWordWriter::GetStyleNumber(const VObj::CGuid& id) {
    return namedStyles.try_emplace(id, static_cast<int32_t>(namedStyles.size()) + 1).first->second;
}

VObj::CUnicodeString CWordWriter::GetStyleName(const VObj::CGuid& id) const {
    VObj::CUnicodeString name = tools.GetStyleName(id);
    return name.empty() ? u"Style" + VObj::UnicodeStr(namedStyles.at(id)) : name;
}

TextLayout::CCharParams CWordWriter::GetLooks(const CRun& run) const {
    TextLayout::CCharParams looks = run.params;
    if (IsPlain()) {
        looks.fontName.clear();
        looks.size = 0;
    }
    return looks;
}

void CWordWriter::AddTitleLines(const CRunningTitles& titles) {
    for (const CParagraph& line : titles.lines) {
        CParagraphLooks looks;
        looks.titleWidth = textWidth;
        AddParagraph(line, looks);
    }
}

void CWordWriter::EnterSection(CSectionLooks looks) {
    textWidth = std::max(looks.paper.width - looks.margins.left - looks.margins.right, 0);
    BeginSection(looks);
    section = std::move(looks);
}

// Text that flows

void CWordWriter::AddFlowingPage(const CPage& page) {
    CSectionLooks looks{page.paper, FitMargins(params.margins, page.paper), {}, true};
    const auto toPixels = [&](int32_t twips) { return static_cast<int32_t>(int64_t{twips} * page.resolution / 1440); };
    const int32_t textLeft = toPixels(looks.margins.left);
    const int32_t textRight = page.size.width - toPixels(looks.margins.right);
    looks.header = ReadTitles(page, true, textLeft, textRight, true);
    looks.footer = ReadTitles(page, false, textLeft, textRight, true);
    // Scans of one book differ by a few pixels.
    constexpr int32_t tolerated = 300;
    const auto hasTitles = [](const CSectionLooks& own) {
        return !own.header.lines.empty() || !own.footer.lines.empty();
    };
    const bool isNew = !section || std::abs(section->paper.width - page.paper.width) > tolerated ||
                       std::abs(section->paper.height - page.paper.height) > tolerated;
    if (isNew) {
        flow.Finish();
        EnterSection(std::move(looks));
    } else {
        if (params.keepsPageBreaks) {
            flow.Finish();
            AddBreak(EBreak::Page);
        }
        if (!hasTitles(*section) && hasTitles(looks) && !nextSection) {
            looks.beginsPage = false;
            nextSection = std::move(looks);
        }
    }
    CPage content = WithoutTitles(page);
    if (Has(TRtfExportOptions::UseDocumentStructure)) {
        AttachNotes(content);
    }
    flow.AddPage(content);
}

void CWordWriter::TakeParagraph(const CParagraph& paragraph, const CFlowPlace&) {
    if (nextSection) {
        EnterSection(*std::exchange(nextSection, std::nullopt));
    }
    CParagraphLooks looks = GetLooks(paragraph);
    if (!IsPlain()) {
        constexpr int32_t usualDistance = 120;
        looks.spaceAfter = usualDistance;
        looks.spaceBefore = looks.headingLevel > 0 ? 2 * usualDistance : 0;
    }
    looks.item = Has(TRtfExportOptions::UseDocumentStructure) ? lists.Next(paragraph) : std::nullopt;
    if (looks.item) {
        constexpr int32_t indent = 360;
        looks.spaceAfter = 0;
        looks.indent = indent * (looks.item->level + 1);
        AddItem(paragraph, std::move(looks), indent);
    } else {
        AddParagraph(paragraph, looks);
    }
}

void CWordWriter::TakeOther(const CPage& page, const CBlock& block) {
    AddNonText(page, block, textWidth, std::nullopt);
}

void CWordWriter::AddItem(CParagraph item, CParagraphLooks looks, int32_t markerWidth) {
    looks.firstLineIndent = -markerWidth;
    RemoveBeginning(item.runs, looks.item->markerLength);
    AddParagraph(item, looks);
}

CParagraphLooks CWordWriter::GetLooks(const CParagraph& paragraph) const {
    CParagraphLooks looks;
    if (IsPlain()) {
        return looks;
    }
    // From hundredths of a point.
    const auto toTwips = [](int32_t length) { return length / 5; };
    looks.alignment = paragraph.format.alignment;
    looks.isJustified = paragraph.format.justification != TextLayout::EJustification::None;
    looks.indent = std::max(toTwips(paragraph.format.indent), 0);
    looks.firstLineIndent = toTwips(paragraph.format.firstLineIndent);
    if (paragraph.role == TextLayout::EStyleRole::Heading && Has(TRtfExportOptions::UseDocumentStructure)) {
        looks.headingLevel = std::clamp(paragraph.level, 1, 9);
    }
    const bool isNamed = Has(TRtfExportOptions::WriteStyles) && tools.styles != nullptr &&
                         paragraph.style != tools.styles->GetDefaultStyleId();
    looks.style = isNamed ? paragraph.style : VObj::CGuid();
    return looks;
}

// Columns

/// Each band of the page is a section of its own.
void CWordWriter::AddColumns(const CPage& wholePage) {
    CPage page = WithoutTitles(wholePage);
    if (Has(TRtfExportOptions::UseDocumentStructure)) {
        AttachNotes(page);
    }
    VObj::CArray<CBand> bands = FindBands(page);
    if (bands.empty()) {
        bands = {{0, page.size.height, {{0, page.size.width, {}}}}};
    }
    int32_t left = page.size.width;
    int32_t right = 0;
    for (const CBand& band : bands) {
        left = std::min(left, band.columns.front().left);
        right = std::max(right, band.columns.back().right);
    }
    const CRunningTitles header = ReadTitles(wholePage, true, left, right, false);
    const CRunningTitles footer = ReadTitles(wholePage, false, left, right, false);
    constexpr int32_t lowestText = 360;
    const CRect margins{std::max(page.ToTwips(left), 0), std::max(page.ToTwips(bands.front().top), 0),
                        std::max(page.paper.width - page.ToTwips(right), 0), lowestText};
    int32_t bottom = bands.front().top;
    bool beginsPage = true;
    for (const CBand& band : bands) {
        CSectionLooks looks{page.paper, margins, {}, std::exchange(beginsPage, false), header, footer};
        for (std::size_t i = 0; i < band.columns.size() && band.columns.size() > 1; ++i) {
            const CBand::CColumn& column = band.columns[i];
            const int32_t next = i + 1 < band.columns.size() ? band.columns[i + 1].left : column.right;
            looks.columns.push_back(
                {page.ToTwips(column.right - column.left), page.ToTwips(std::max(next - column.right, 0))});
        }
        EnterSection(std::move(looks));
        int32_t bandBottom = bottom;
        for (std::size_t i = 0; i < band.columns.size(); ++i) {
            const CBand::CColumn& column = band.columns[i];
            textWidth = page.ToTwips(column.right - column.left);
            if (i > 0) {
                AddBreak(EBreak::Column);
            }
            int32_t columnBottom = bottom;
            for (const CBlock* const block : column.blocks) {
                AddColumnBlock(page, *block, column.left, columnBottom);
            }
            bandBottom = std::max(bandBottom, columnBottom);
        }
        bottom = bandBottom;
    }
}

/// Keeps the distance to what ends at `bottom`, above it.
void CWordWriter::AddColumnBlock(const CPage& page, const CBlock& block, int32_t columnLeft, int32_t& bottom) {
    if (block.content != EContent::Text) {
        AddNonText(page, block, textWidth, std::nullopt);
        bottom = std::max(bottom, block.rect.bottom);
        return;
    }
    for (const CParagraph& paragraph : block.paragraphs) {
        const CMeasures measures = Measure(page, paragraph);
        CParagraphLooks looks = GetLooks(paragraph);
        looks.spaceBefore = std::max(measures.top - page.ToTwips(bottom), 0);
        looks.lineDistance = measures.lineDistance;
        if (looks.alignment == TextLayout::EAlignment::Left) {
            const int32_t first = paragraph.lines.front().rect.left;
            const int32_t others = paragraph.lines.size() > 1 ? paragraph.lines[1].rect.left : first;
            looks.indent = std::max(page.ToTwips(others - columnLeft), 0);
            looks.firstLineIndent = std::max(page.ToTwips(first - others), -looks.indent);
        }
        looks.item = Has(TRtfExportOptions::UseDocumentStructure) ? lists.Next(paragraph) : std::nullopt;
        if (looks.item) {
            const CLine& first = paragraph.lines.front();
            const auto textBegin = std::min(static_cast<std::size_t>(looks.item->markerLength), first.chars.size() - 1);
            const int32_t marker = first.rect.left;
            const int32_t text = std::max(first.chars[textBegin].rect.left, marker + 1);
            looks.indent = std::max(page.ToTwips(text - columnLeft), 1);
            AddItem(paragraph, std::move(looks), page.ToTwips(text - marker));
        } else {
            AddParagraph(paragraph, looks);
        }
        bottom = std::max(bottom, measures.rect.bottom);
    }
}

// An exact copy

void CWordWriter::AddPlaces(const CPage& page) {
    constexpr int32_t margin = 360;
    EnterSection({page.paper, {margin, margin, margin, margin}, {}, true});
    for (const CBlock& block : page.blocks) {
        if (block.content != EContent::Text) {
            AddNonText(page, block, 0, page.ToTwips(block.rect));
        }
        for (const CParagraph& paragraph : block.paragraphs) {
            const CMeasures measures = Measure(page, paragraph);
            CParagraphLooks looks = GetLooks(paragraph);
            CRect place = page.ToTwips(measures.rect);
            place.top = measures.top;
            // A font that is a little wider than the page's must not break its lines.
            place.right += (place.right - place.left) / 20 + 20;
            looks.indent = 0;
            looks.firstLineIndent = std::max(page.ToTwips(paragraph.lines.front().rect.left) - place.left, 0);
            looks.lineDistance = measures.lineDistance;
            looks.place = place;
            AddParagraph(paragraph, looks);
        }
    }
}

void CWordWriter::AddNonText(const CPage& page, const CBlock& block, int32_t width, const CPlace& place) {
    const CRect rect = page.ToTwips(block.rect);
    const CSize own{std::max(rect.right - rect.left, 1), std::max(rect.bottom - rect.top, 1)};
    const double scale = width > 0 && own.width > width ? double(width) / own.width : 1;
    const auto scaled = [&](int32_t length) { return std::max(static_cast<int32_t>(std::lround(length * scale)), 1); };
    switch (block.content) {
        case EContent::Table: {
            CTableLooks looks{place, {}, {}};
            for (std::size_t i = 1; i < block.columns.size(); ++i) {
                looks.widths.push_back(scaled(page.ToTwips(block.columns[i] - block.columns[i - 1])));
            }
            for (std::size_t i = 1; i < block.rows.size(); ++i) {
                looks.heights.push_back(std::max(page.ToTwips(block.rows[i] - block.rows[i - 1]), 1));
            }
            AddTable(page, block, looks);
            break;
        }
        case EContent::Picture:
            if (page.picture != nullptr && params.pictures) {
                AddPicture(PackPicture(page, block.onPicture, *params.pictures),
                           {scaled(own.width), scaled(own.height)}, place);
            }
            break;
        case EContent::Separator:
            // An upright one stands beside text, not in it.
            if (const CSize size{scaled(own.width), own.height}; place || size.height <= size.width) {
                AddSeparator(size, place);
            }
            break;
        default:
            break;
    }
}

bool CWordWriter::AddCellContent(const CPage& page, const CTableCell& cell, int32_t width) {
    for (const CParagraph& paragraph : cell.content.paragraphs) {
        CParagraphLooks looks = GetLooks(paragraph);
        looks.indent = looks.firstLineIndent = 0;
        AddParagraph(paragraph, looks);
    }
    if (cell.content.content == EContent::Picture) {
        AddNonText(page, cell.content, width, std::nullopt);
    }
    return !cell.content.paragraphs.empty() || cell.content.content == EContent::Picture;
}

}  // namespace OcrExport
