#include "OcrExport/Word/WordWriter.h"

#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Notes.h"
#include "OcrExport/Page/PageColors.h"
#include "Text/Colors.h"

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

/// How doubtful letters are marked.
Kavari::CBlockColor GetGroundOfDoubts(const Export::CWordParams& params) {
    const bool isWanted = params.attributes.Has(TRtfExportOptions::HighlightErrorsBackground);
    return isWanted ? Kavari::CBlockColor{params.errorBackgroundColor.value} : Kavari::NoColor;
}

bool IsSideways(const CBlock& block) {
    using DocumentProcessing::ETurn;
    return block.content == EContent::Text && (block.turn == ETurn::Clockwise || block.turn == ETurn::CounterClockwise);
}

/// An upright line is no part of the text's flow.
bool StandsBesideText(const CBlock& block) {
    return block.content == EContent::Separator &&
           block.rect.bottom - block.rect.top > block.rect.right - block.rect.left;
}

}  // namespace

CReadingRules CWordWriter::GetReadingRules(const Params& params) {
    const auto has = [&](TRtfExportOptions attribute) { return params.attributes.Has(attribute); };
    CReadingRules rules;
    rules.keepsLines = has(TRtfExportOptions::KeepLines) || params.layout == TRtfExportPageFormat::PageLayout;
    rules.keepsPictures = params.pictures.has_value();
    rules.keepsRunningTitles = has(TRtfExportOptions::KeepRunningTitles);
    // What the filter lets through is kept, too: letters need the lines above signatures and under letterheads.
    rules.filtersSeparators = has(TRtfExportOptions::FilterSeparators);
    rules.keepsSeparators = (rules.filtersSeparators || has(TRtfExportOptions::KeepSeparators)) &&
                            params.layout != TRtfExportPageFormat::PlainText;
    rules.keepsColors = has(TRtfExportOptions::KeepTextAndBackgroundColor);
    rules.colorsCells = true;
    rules.keepsSoftHyphens = !has(TRtfExportOptions::RemoveSoftHyphens);
    rules.findsLinks = params.writesLinks;
    rules.takesAsidesLast = has(TRtfExportOptions::UseLogicalPageContentOrder);
    rules.params = GetWrittenParams(params);
    rules.allowedFonts = Fonts::GetAllowedFonts(params.fonts);
    if (has(TRtfExportOptions::HighlightErrorsText)) {
        rules.doubtfulText = {params.errorTextColor.value};
    }
    rules.doubtfulBackground = GetGroundOfDoubts(params);
    if (params.hyperlinksColor) {
        rules.linkColor = {params.hyperlinksColor->value};
    }
    return rules;
}

CWordWriter::CWordWriter(const Params& wordParams, const CWriterTools& writerTools)
    : params(wordParams), tools(writerTools), flow(*this, !wordParams.keepsPageBreaks), fitter(params.fonts) {}

void CWordWriter::AddPage(const CPage& page) {
    languages.Add(page);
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
    for (CParagraph line : titles.lines) {
        CParagraphLooks looks;
        looks.tabs = {{"center", textWidth / 2}, {"right", textWidth}};
        // What stands at the right may begin left of the middle.
        const auto gap = std::ranges::find(line.runs, u"\t\t", &CRun::text);
        if (gap != line.runs.end()) {
            gap->text = u"\t";
            looks.tabs.erase(looks.tabs.begin());
        }
        AddParagraph(line, looks);
    }
}

void CWordWriter::EnterSection(CSectionLooks looks) {
    textWidth = std::max(looks.paper.width - looks.margins.left - looks.margins.right, 0);
    if (looks.beginsPage && HasPlaces(params)) {
        ++countedPage;
        const int32_t number = std::max(looks.header.pageNumber, looks.footer.pageNumber);
        if (number == countedPage) {
            looks.header.pageNumber = looks.footer.pageNumber = -1;  // programs count on by themselves
        }
        countedPage = number >= 0 ? number : countedPage;
    }
    BeginSection(looks);
    section = std::move(looks);
}

void CWordWriter::EnterNextSection() {
    if (nextSection) {
        EnterSection(*std::exchange(nextSection, std::nullopt));
    }
}

// Text that flows

void CWordWriter::AddFlowingPage(const CPage& page) {
    CSectionLooks looks{page.paper, FitMargins(params.margins, page.paper), {}, true};
    const auto toPixels = [&](int32_t twips) { return static_cast<int32_t>(int64_t{twips} * page.resolution / 1440); };
    const int32_t textLeft = toPixels(looks.margins.left);
    const int32_t textRight = page.size.width - toPixels(looks.margins.right);
    looks.header = ReadTitles(page, true, textLeft, textRight, tools.pageCount);
    looks.footer = ReadTitles(page, false, textLeft, textRight, tools.pageCount);
    // Scans of one book differ by a few pixels.
    constexpr int32_t tolerated = 300;
    const auto hasTitles = [](const CSectionLooks& own) {
        return !own.header.lines.empty() || !own.footer.lines.empty();
    };
    const bool isNew = !section || std::abs(section->paper.width - page.paper.width) > tolerated ||
                       std::abs(section->paper.height - page.paper.height) > tolerated;
    if (isNew) {
        flow.Finish();
        nextSection = std::nullopt;
        EnterSection(std::move(looks));
    } else {
        if (params.keepsPageBreaks) {
            flow.Finish();
            EnterNextSection();
        }
        if (!hasTitles(*section) && hasTitles(looks) && !nextSection) {
            looks.beginsPage = params.keepsPageBreaks;
            nextSection = std::move(looks);
        } else if (params.keepsPageBreaks) {
            AddBreak(EBreak::Page);
        }
    }
    CPage content = WithoutTitles(page);
    if (Has(TRtfExportOptions::UseDocumentStructure)) {
        AttachNotes(content);
    }
    flow.AddPage(content);
}

void CWordWriter::TakeParagraph(const CParagraph& paragraph, const CFlowPlace&) {
    EnterNextSection();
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
    EnterNextSection();
    AddNonText(page, block, textWidth, {});
}

/// The looks' indent is where the text begins behind the marker, which gets the room that it needs in its font. The
/// other lines begin below the text if the marker hangs, or else below the marker.
void CWordWriter::AddItem(CParagraph item, CParagraphLooks looks, int32_t markerWidth, bool isHanging) {
    const VObj::CUnicodeString text = item.GetText();
    const auto markerLength = static_cast<std::size_t>(looks.item->markerLength);
    const int32_t needed =
        fitter.FindWidth(VObj::CUnicodeStringView(text).substr(0, markerLength), item.runs.front().params);
    const int32_t marker = std::max(looks.indent - std::max(markerWidth, needed), 0);
    looks.indent = std::max(looks.indent, marker + needed);
    if (isHanging) {
        looks.firstLineIndent = marker - looks.indent;
    } else {
        looks.firstLineIndent = 0;
        looks.tabs = {{"left", std::exchange(looks.indent, marker)}};
    }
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
    looks.alignment = GetAlignmentByText(paragraph);
    looks.isJustified = paragraph.format.justification != TextLayout::EJustification::None;
    looks.indent = std::max(toTwips(paragraph.format.indent), 0);
    looks.firstLineIndent = toTwips(paragraph.format.firstLineIndent);
    if (paragraph.role == TextLayout::EStyleRole::Heading && Has(TRtfExportOptions::UseDocumentStructure)) {
        looks.headingLevel = std::clamp(paragraph.level, 1, 9);
    }
    const bool isNamed = Has(TRtfExportOptions::WriteStyles) && tools.styles != nullptr &&
                         paragraph.style != tools.styles->GetDefaultStyleId();
    looks.style = isNamed ? paragraph.style : VObj::CGuid();
    looks.ground = FindGround(std::span(&paragraph, 1), GetGroundOfDoubts(params));
    return looks;
}

/// Where a page's letters are narrower than those of the font, they become so, too. Texts would else take more lines.
CParagraph CWordWriter::Condense(const CPage& page, CParagraph paragraph, VObj::COptional<int32_t> room) {
    const double scale = Has(TRtfExportOptions::KeepCharacterSpacing) ? fitter.FindScale(page, paragraph, room) : 1;
    for (CRun& run : paragraph.runs) {
        run.params.scaling = static_cast<int32_t>(run.params.scaling * scale);
    }
    return paragraph;
}

// Columns

/// Where its first line begins, with the room above the letters.
static int32_t GetTop(const CPage& page, const CBlock& block) {
    return block.paragraphs.empty() ? page.ToTwips(block.rect.top) : Measure(page, block.paragraphs.front()).top;
}

/// Where the highest line of a band begins; 0 for one without blocks.
static int32_t GetTop(const CPage& page, const CBand& band) {
    VObj::CArray<int32_t> tops;
    for (const CBand::CColumn& column : band.columns) {
        if (!column.blocks.empty()) {
            tops.push_back(GetTop(page, *column.blocks.front()));
        }
    }
    return tops.empty() ? 0 : std::max(std::ranges::min(tops), 0);
}

/// None for a single one.
static VObj::CArray<CSectionLooks::CColumn> MeasureColumns(const CPage& page, const CBand& band) {
    VObj::CArray<CSectionLooks::CColumn> columns;
    for (std::size_t i = 0; i < band.columns.size() && band.columns.size() > 1; ++i) {
        const CBand::CColumn& column = band.columns[i];
        const int32_t next = i + 1 < band.columns.size() ? band.columns[i + 1].left : column.right;
        columns.push_back({page.ToTwips(column.right - column.left), page.ToTwips(std::max(next - column.right, 0))});
    }
    return columns;
}

/// Whether a picture stands beside texts of its column, which then run around it.
static bool HasTextBeside(const CBlock& block, const CBand::CColumn& column) {
    const CRect& rect = block.rect;
    const int32_t height = (rect.bottom - rect.top) / 4;
    const int32_t width = (rect.right - rect.left) / 4;
    return block.content == EContent::Picture && std::ranges::any_of(column.blocks, [&](const CBlock* other) {
               return other->content == EContent::Text && other->rect.top < rect.bottom - height &&
                      other->rect.bottom > rect.top + height &&
                      (other->rect.right < rect.left + width || other->rect.left > rect.right - width);
           });
}

/// Whether a picture behind a text that ends there is so low that it could come onto a page of its own.
static bool IsAtEnd(const CPage& page, const CBlock& block, int32_t textBottom) {
    constexpr int32_t usualMargin = 360;
    const CRect rect = page.ToTwips(block.rect);
    return block.content == EContent::Picture &&
           std::max(rect.top, textBottom) + rect.bottom - rect.top > page.paper.height - usualMargin;
}

/// Whether blocks that stand side by side in one column, as where a heading runs over several that it doesn't end,
/// would make it much longer than it is on the page.
static bool IsLonger(const CPage& page, const CBand::CColumn& column) {
    int32_t bottom = 0;
    int32_t written = 0;
    for (const CBlock* const block : column.blocks) {
        if (block->content != EContent::Separator && !HasTextBeside(*block, column)) {
            bottom = std::max(bottom, block->rect.bottom);
            written = std::max(written, block->rect.top) + block->rect.bottom - block->rect.top;
        }
    }
    return written - bottom > page.resolution / 2;
}

/// As little as printers can, so that what became a little longer still has room.
static int32_t GetLowestMargin(const CPage& page) {
    constexpr int32_t usual = 360;
    int32_t lowest = 0;
    std::ranges::for_each(page.blocks, [&](const CBlock& block) { lowest = std::max(lowest, block.rect.bottom); });
    return std::clamp((page.paper.height - page.ToTwips(lowest)) / 2, 0, usual);
}

/// The outer columns of all bands reach to the edges of the page's text, and each a little further than its letters: a
/// font that is a little wider than the page's must not break the lines.
static void WidenColumns(const CPage& wholePage, VObj::CArray<CBand>& bands) {
    constexpr int32_t part = 50;
    int32_t left = wholePage.size.width;
    int32_t right = 0;
    for (const CBlock& block : wholePage.blocks) {
        left = std::min(left, block.rect.left);
        right = std::max(right, block.rect.right);
    }
    right += (right - left) / part + wholePage.resolution / 25;
    for (CBand& band : bands) {
        band.columns.front().left = left;
        band.columns.back().right = right;
        for (std::size_t i = 1; i < band.columns.size(); ++i) {
            CBand::CColumn& column = band.columns[i - 1];
            const int32_t gap = band.columns[i].left - column.right;
            column.right +=
                std::max(std::min((column.right - column.left) / part + wholePage.resolution / 12, gap / 3), 0);
        }
    }
}

/// The lines around a page can't be far from its text's edges; so these are moved.
static void KeepNear(const CPage& page, const CRect& frame, VObj::CArray<CBand>& bands) {
    const int32_t most = CFrame::MostDistance * page.resolution / 1440;
    for (CBand& band : bands) {
        band.columns.front().left = std::clamp(band.columns.front().left, frame.left, frame.left + most);
        band.columns.back().right = std::clamp(band.columns.back().right, frame.right - most, frame.right);
    }
}

static void PutIntoFrame(const CPage& page, const CRect& frame, CSectionLooks& looks) {
    const CRect lines{page.ToTwips(frame.left), page.ToTwips(frame.top), looks.paper.width - page.ToTwips(frame.right),
                      looks.paper.height - page.ToTwips(frame.bottom)};
    CRect& margins = looks.margins;
    margins.top = std::clamp(margins.top, lines.top, lines.top + CFrame::MostDistance);
    margins.bottom = std::max(lines.bottom, 0);
    looks.frame = {
        FindFrameStroke(page, frame),
        {std::max(margins.left - lines.left, 0), margins.top - lines.top, std::max(margins.right - lines.right, 0), 0}};
}

/// Scans of one paper lie a little more to the left or to the right, but their texts have the same edges.
void CWordWriter::KeepEdges(const CPage& page, VObj::CArray<CBand>& bands) {
    constexpr int32_t tolerated = 90;
    const auto keep = [&](int32_t& known, int32_t edge) {
        const int32_t own = page.ToTwips(edge);
        known = std::abs(own - known) <= tolerated ? known : own;
        return static_cast<int32_t>(std::lround(double(known) * page.resolution / 1440));
    };
    const int32_t left = keep(textLeft, bands.front().columns.front().left);
    const int32_t right = keep(textRight, bands.front().columns.back().right);
    for (CBand& band : bands) {
        band.columns.front().left = left;
        band.columns.back().right = right;
    }
}

/// Each band of the page is a section of its own. What stands sideways has no part in them, nor have upright lines.
/// Where blocks stand as no columns do, all keep their places.
void CWordWriter::AddColumns(const CPage& writtenPage) {
    CPage wholePage = writtenPage;
    const CRect frame = TakeFrames(wholePage);
    WriteBlanks(wholePage);
    std::erase_if(wholePage.blocks, [](const CBlock& block) { return IsSideways(block) || StandsBesideText(block); });
    CPage page = WithoutTitles(wholePage);
    if (Has(TRtfExportOptions::UseDocumentStructure)) {
        AttachNotes(page);
    }
    JoinBlocks(page);
    VObj::CArray<CBand> bands = FindBands(page);
    const auto isLonger = [&](const CBand& band) {
        return std::ranges::any_of(band.columns, [&](const auto& column) { return IsLonger(page, column); });
    };
    if (std::ranges::any_of(bands, isLonger)) {
        AddPlaces(writtenPage);
        return;
    }
    if (bands.empty()) {
        bands = {{0, page.size.height, {{0, page.size.width, {}}}}};
    } else {
        WidenColumns(wholePage, bands);
    }
    KeepEdges(page, bands);
    if (!frame.IsEmpty()) {
        KeepNear(page, frame, bands);
    }
    const int32_t left = bands.front().columns.front().left;
    const int32_t right = bands.front().columns.back().right;
    header = Repeat(header, ReadTitles(wholePage, true, left, right, tools.pageCount));
    footer = Repeat(footer, ReadTitles(wholePage, false, left, right, tools.pageCount));
    int32_t bottom = GetTop(page, bands.front());
    CSectionLooks looks{page.paper, {}, {}, true, header, footer};
    looks.margins = {std::max(page.ToTwips(left), 0), bottom, std::max(page.paper.width - page.ToTwips(right), 0),
                     GetLowestMargin(wholePage)};
    if (!frame.IsEmpty()) {
        PutIntoFrame(page, frame, looks);
        bottom = looks.margins.top;
    }
    for (const CBand& band : bands) {
        looks.columns = MeasureColumns(page, band);
        if (!looks.columns.empty() && !looks.beginsPage) {
            // Programs differ in what they make of the room above a section's columns.
            AddGap(GetTop(page, band), bottom);
        }
        EnterSection(looks);
        if (std::exchange(looks.beginsPage, false)) {
            for (const CBlock& block : writtenPage.blocks) {
                if (IsSideways(block)) {
                    AddSidewaysText(writtenPage, block);
                }
            }
            if (looks.frame) {
                AddGap(GetTop(page, band), bottom);
            }
        }
        AddBand(page, band, bottom);
    }
}

void CWordWriter::AddBand(const CPage& page, const CBand& band, int32_t& bottom) {
    const int32_t top = bottom;
    for (const CBand::CColumn& column : band.columns) {
        textWidth = page.ToTwips(column.right - column.left);
        if (&column != &band.columns.front()) {
            AddBreak(EBreak::Column);
        }
        int32_t columnBottom = top;
        if (band.columns.size() > 1 && &column == &band.columns.front()) {
            // Some programs would move the other columns down, too.
            AddGap(GetTop(page, *column.blocks.front()), columnBottom);
        }
        for (const CBlock* const block : column.blocks) {
            AddColumnBlock(page, *block, column, columnBottom);
        }
        bottom = std::max(bottom, columnBottom);
    }
}

/// A blank line up to a height, which becomes the bottom.
void CWordWriter::AddGap(int32_t top, int32_t& bottom) {
    constexpr int32_t least = 40;
    if (top - bottom >= least) {
        CParagraphLooks looks;
        looks.lineDistance = top - bottom;
        CParagraph line;
        line.runs = {{u" ", {}}};  // programs may drop an empty line before a section
        AddParagraph(line, looks);
        bottom = top;
    }
}

/// Whether a single line has enough of it for letters of any font.
static bool HasRoomBehind(const CPage& page, const CParagraph& paragraph, const CBand::CColumn& column) {
    const CRect& line = paragraph.lines.front().rect;
    const int32_t room =
        page.ToTwips(column.right - column.left) - FindIndent(page, paragraph, column.left, column.right);
    return paragraph.lines.size() == 1 && 4 * page.ToTwips(line.right - line.left) < 3 * room;
}

/// The paragraphs of a box have the same indents: programs would else give each a box of its own.
void CWordWriter::AddBoxedText(const CPage& page, const CBlock& block, const CBand::CColumn& column, int32_t& bottom) {
    const CRect frame = page.ToTwips(block.frame);
    const CRect columnEdges = page.ToTwips({column.left, 0, column.right, 0});
    CRect text;
    for (const CParagraph& paragraph : block.paragraphs) {
        Unite(text, page.ToTwips(Measure(page, paragraph).rect));
    }
    const auto limit = [](int32_t distance) { return std::clamp(distance, 0, CFrame::MostDistance); };
    CRect& distances = box.emplace().frame.distances;
    box->frame.stroke = FindFrameStroke(page, block.frame);
    if (!block.paragraphs.empty()) {
        const CMeasures last = Measure(page, block.paragraphs.back());
        const auto lineCount = static_cast<int32_t>(block.paragraphs.back().lines.size());
        distances = {limit(text.left - frame.left), limit(GetTop(page, block) - frame.top), 0,
                     limit(frame.bottom - last.top - lineCount * last.lineDistance)};
        distances.right = std::min(distances.left, limit(frame.right - text.right));
    }
    box->indent = std::max(frame.left + distances.left - columnEdges.left, 0);
    box->endIndent = std::max(columnEdges.right - frame.right + distances.right, 0);
    if (block.paragraphs.empty()) {
        AddGap(frame.top, bottom);
        CParagraphLooks looks;
        looks.lineDistance = frame.bottom - frame.top;
        looks.indent = box->indent;
        looks.endIndent = box->endIndent;
        looks.frame = box->frame;
        AddParagraph({}, looks);
        bottom += looks.lineDistance;
    }
    bottom += distances.top;
    for (const CParagraph& paragraph : block.paragraphs) {
        AddColumnParagraph(page, Condense(page, paragraph), column, bottom);
    }
    bottom += distances.bottom;
    box = std::nullopt;
}

/// `bottom` is where the last line ended, and then where this block does. What was set too low makes the next distance
/// shorter, so that a page stays one.
void CWordWriter::AddColumnBlock(const CPage& page, const CBlock& block, const CBand::CColumn& column,
                                 int32_t& bottom) {
    if (!block.frame.IsEmpty()) {
        AddBoxedText(page, block, column, bottom);
        return;
    }
    for (const CParagraph& paragraph : block.paragraphs) {
        AddColumnParagraph(page, HasRoomBehind(page, paragraph, column) ? paragraph : Condense(page, paragraph), column,
                           bottom);
    }
    CPosition position{std::nullopt, std::max(page.ToTwips(block.rect.left - column.left), 0),
                       std::max(page.ToTwips(column.right - block.rect.right), 0)};
    if (HasTextBeside(block, column) || IsAtEnd(page, block, bottom)) {
        position.place = page.ToTwips(block.rect);
        position.isInText = true;
        AddNonText(page, block, 0, position);
    } else if (block.content != EContent::Text && !StandsBesideText(block)) {
        AddGap(page.ToTwips(block.rect.top), bottom);
        AddNonText(page, block, textWidth, position);
        bottom += page.ToTwips(block.rect.bottom - block.rect.top);
    }
}

static VObj::CArray<CTabStop> MakeTabs(const CPage& page, CParagraph& paragraph, int32_t left, int32_t right) {
    const VObj::COptional<CTabStop> dotted = ReplaceDots(page, paragraph, left);
    return dotted ? VObj::CArray<CTabStop>{*dotted} : AddTabs(page, paragraph, left, right);
}

/// Where the ground behind a line ends: with its column, with a narrow box, or with the letters if it is a marker's.
static int32_t FindGroundEnd(const CPage& page, Kavari::CBlockColor ground, const CRect& line,
                             const CBand::CColumn& column) {
    const CPageColors colors(page);
    const int32_t y = (line.top + line.bottom) / 2;
    const auto isGround = [&](int32_t x) {
        const Kavari::CBlockColor seen = colors.Get(x, y);
        return TextLayout::GetDistance(seen, ground) < TextLayout::GetDistance(seen, Kavari::WhiteColor);
    };
    const int32_t beside = line.right + (line.bottom - line.top) / 3;
    // Columns are a little wider than their texts.
    const int32_t end = std::max(column.right - (column.right - column.left) / 50 - page.resolution / 8, beside + 1);
    int32_t x = beside;
    while (x < end && isGround(x)) {
        ++x;
    }
    return x == end ? column.right : x == beside ? line.right : x;
}

/// A paragraph keeps its ground where that fills the column or a box. Answers how far before the column's end it ends.
static int32_t FitGround(const CPage& page, const CParagraph& paragraph, const CBand::CColumn& column,
                         CParagraphLooks& looks) {
    if (looks.ground == Kavari::NoColor) {
        return 0;
    }
    const CRect& line = paragraph.lines.front().rect;
    const int32_t end = FindGroundEnd(page, looks.ground, line, column);
    const bool isInBox = looks.alignment == TextLayout::EAlignment::Left && !IsRightToLeft(paragraph) &&
                         end - Measure(page, paragraph).rect.right > line.bottom - line.top;
    const int32_t beside = page.ToTwips(column.right - end);
    looks.ground = beside == 0 || isInBox ? looks.ground : Kavari::NoColor;
    return beside;
}

/// What lies between the cells of a table and the ones below them, other than both; black where that is nearly so.
static Kavari::CBlockColor FindLineColor(const CPage& page, const CBlock& table) {
    constexpr int32_t leastContrast = 12;
    constexpr int32_t darkest = 50;
    const CPageColors colors(page);
    const int32_t reach = page.resolution / 30;
    TextLayout::CColorCounts lines;
    for (const CTableCell& cell : table.cells) {
        const CRect& rect = cell.content.rect;
        const int32_t inside = (rect.right - rect.left) / 8;
        for (const int32_t x : {rect.left + inside, rect.right - inside}) {
            const Kavari::CBlockColor above = colors.Get(x, rect.bottom - reach);
            const Kavari::CBlockColor below = colors.Get(x, rect.bottom + reach);
            int32_t most = leastContrast;
            VObj::COptional<Kavari::CBlockColor> line;
            for (int32_t y = rect.bottom - reach; y < rect.bottom + reach; ++y) {
                const Kavari::CBlockColor seen = colors.Get(x, y);
                const int32_t contrast =
                    std::min(TextLayout::GetDistance(seen, above), TextLayout::GetDistance(seen, below));
                line = contrast > most ? VObj::COptional(seen) : line;
                most = std::max(most, contrast);
            }
            if (line) {
                lines.Add(*line);
            }
        }
    }
    const Kavari::CBlockColor usual = lines.Get();
    return usual.Luminance() > darkest ? usual : Kavari::BlackColor;
}

/// To a whole millimetre: lines of a scan that begin below each other do so nearly. Texts get no less room.
static int32_t RoundIndent(int32_t twips) {
    constexpr int32_t millimetre = 57;
    return twips / millimetre * millimetre;
}

namespace {

/// The edges of a column as lines meet them: those that run to the left begin at the right one.
struct CLineRoom {
    const CPage& page;
    const CBand::CColumn& column;
    bool isRightToLeft = false;

    int32_t GetWidth() const { return page.ToTwips(column.right - column.left); }
    /// How far inside the column something begins.
    int32_t GetStart(const CRect& rect) const {
        return page.ToTwips(isRightToLeft ? column.right - rect.right : rect.left - column.left);
    }
    /// How far before the column's end it ends.
    int32_t GetRest(const CRect& rect) const {
        return GetWidth() - GetStart(rect) - page.ToTwips(rect.right - rect.left);
    }
};

/// `rect` is that of the paragraph.
void FitIndents(const CLineRoom& room, const CParagraph& paragraph, const CRect& rect, CParagraphLooks& looks) {
    using TextLayout::EAlignment;
    const int32_t width = room.GetWidth();
    const int32_t start = room.GetStart(rect);
    const int32_t end = room.GetRest(rect);
    const int32_t besideGround = FitGround(room.page, paragraph, room.column, looks);
    if (looks.ground != Kavari::NoColor && besideGround == 0 && start > width / 10 &&
        std::abs(start - end) < width / 25) {
        looks.alignment = EAlignment::Center;  // an indent would have no ground
        looks.indent = looks.firstLineIndent = 0;
    }
    if (looks.alignment == EAlignment::Left) {
        const int32_t first = room.GetStart(paragraph.lines.front().rect);
        const int32_t others = paragraph.lines.size() > 1 ? room.GetStart(paragraph.lines[1].rect) : first;
        // What is less than half a letter wide comes from the scan, too.
        const auto round = [&](int32_t indent) {
            return std::abs(indent) < looks.lineDistance / 3 ? 0 : RoundIndent(indent);
        };
        looks.indent = std::max(round(others), 0);
        looks.firstLineIndent = std::max(round(first - others), -looks.indent);
        // Lines that end far from the edge do so in the middle of a text, too.
        looks.endIndent = looks.ground != Kavari::NoColor                  ? besideGround
                          : paragraph.lines.size() > 1 && end > width / 10 ? end - width / 50
                                                                           : 0;
    } else if (looks.alignment == EAlignment::Right) {
        looks.endIndent = end > width / 5 ? end : 0;
    } else if (std::abs(start - end) > width / 25) {
        looks.indent = std::max(start - end, 0);
        looks.endIndent = std::max(end - start, 0);
    }
}

}  // namespace

/// Gives a paragraph's lines a distance in hundredths of its font's own, if all its letters have one size. A line that
/// stands alone has just that of the font.
int32_t CWordWriter::FitLines(const CParagraph& paragraph, CMeasures& measures) {
    const TextLayout::CCharParams& looks = paragraph.runs.front().params;
    const bool isEven = std::ranges::all_of(paragraph.runs, [&](const CRun& run) {
        return run.params.size == looks.size && run.params.fontName == looks.fontName;
    });
    const int32_t usual = isEven ? fitter.FindLineHeight(looks) : 0;
    constexpr int32_t least = 85;  // programs would cut the letters of closer lines
    constexpr int32_t nearly = 2;
    int32_t share = usual == 0 ? 0 : paragraph.lines.size() == 1 ? 100 : 100 * measures.lineDistance / usual;
    if (share < least) {
        return 0;
    }
    share = std::abs(share - 100) <= nearly ? 100 : share;
    const int32_t distance = usual * share / 100;
    measures.top = std::max(measures.top + measures.lineDistance - distance, 0);
    measures.lineDistance = distance;
    return share;
}

void CWordWriter::AddColumnParagraph(const CPage& page, CParagraph paragraph, const CBand::CColumn& column,
                                     int32_t& bottom) {
    VObj::CArray<CTabStop> tabs = MakeTabs(page, paragraph, column.left, column.right);
    CMeasures measures = Measure(page, paragraph);
    const int32_t lineShare = FitLines(paragraph, measures);
    const CLineRoom room{page, column, IsRightToLeft(paragraph)};
    CParagraphLooks looks = GetLooks(paragraph);
    looks.tabs = std::move(tabs);
    looks.spaceBefore = std::max(measures.top - bottom, 0);
    looks.lineDistance = measures.lineDistance;
    looks.lineShare = lineShare;
    bottom += looks.spaceBefore + looks.lineDistance * static_cast<int32_t>(paragraph.lines.size());
    FitIndents(room, paragraph, measures.rect, looks);
    if (box) {
        looks.frame = box->frame;
        looks.indent = box->indent;
        looks.endIndent = box->endIndent;
        looks.firstLineIndent = std::max(looks.firstLineIndent, 0);
    }
    looks.item = Has(TRtfExportOptions::UseDocumentStructure) ? lists.Next(paragraph) : std::nullopt;
    if (!looks.item) {
        AddParagraph(paragraph, looks);
        return;
    }
    const CLine& line = paragraph.lines.front();
    const auto textBegin = std::min(static_cast<std::size_t>(looks.item->markerLength), line.chars.size() - 1);
    const int32_t marker = box ? box->indent : std::max(RoundIndent(room.GetStart(line.rect)), 0);
    const int32_t text = std::max(RoundIndent(room.GetStart(line.chars[textBegin].rect)), marker + 1);
    const bool isHanging =
        !box && (paragraph.lines.size() == 1 || 2 * room.GetStart(paragraph.lines[1].rect) > marker + text);
    // The texts of a list begin below each other.
    constexpr int32_t nearly = 120;
    const int32_t usual = itemIndents.try_emplace(looks.item->list, text).first->second;
    looks.indent = std::abs(usual - text) < nearly ? std::max(usual, marker + 1) : text;
    const int32_t markerWidth = looks.indent - marker;
    AddItem(paragraph, std::move(looks), markerWidth, isHanging);
}

// An exact copy

void CWordWriter::AddPlaces(const CPage& page) {
    constexpr int32_t margin = 360;
    EnterSection({page.paper, {margin, margin, margin, margin}, {}, true});
    for (const CBlock* const block : GetFromBelow(page)) {
        if (IsSideways(*block)) {
            AddSidewaysText(page, *block);
            continue;
        }
        if (block->content != EContent::Text) {
            AddNonText(page, *block, 0, {page.ToTwips(block->rect)});
        }
        for (const CParagraph& own : DivideBesideBlocks(page, *block)) {
            CParagraph paragraph = Condense(page, own);
            const CMeasures measures = Measure(page, paragraph);
            VObj::CArray<CTabStop> tabs = MakeTabs(page, paragraph, measures.rect.left, measures.rect.right);
            CParagraphLooks looks = GetLooks(paragraph);
            looks.tabs = std::move(tabs);
            const CRect& first = paragraph.lines.front().rect;
            looks.indent = 0;
            looks.firstLineIndent = std::max(page.ToTwips(IsRightToLeft(paragraph) ? measures.rect.right - first.right
                                                                                   : first.left - measures.rect.left),
                                             0);
            CRect place = page.ToTwips(measures.rect);
            place.top = measures.top;
            Widen(place, paragraph);
            looks.lineDistance = measures.lineDistance;
            looks.place = place;
            AddParagraph(paragraph, looks);
        }
    }
}

/// Only the cells of tables can hold one in every program.
void CWordWriter::AddSidewaysText(const CPage& page, const CBlock& block) {
    CBlock table;
    table.content = EContent::Table;
    table.rect = block.rect;
    table.columns = {block.rect.left, block.rect.right};
    table.rows = {block.rect.top, block.rect.bottom};
    table.cells = {{{0, 0, 1, 1}, block}};
    // Cells keep a little room around their texts.
    constexpr int32_t edge = 120;
    CRect place = page.ToTwips(block.rect);
    place = {place.left - edge, place.top - edge, place.right + edge, place.bottom + edge};
    CTableLooks looks{{place}, {place.right - place.left}, {place.bottom - place.top}};
    looks.padding = edge;
    looks.hasLines = false;
    AddTable(page, table, looks);
}

CTableLooks CWordWriter::GetLooks(const CPage& page, const CBlock& table, const CPosition& position) const {
    constexpr int32_t usualDistance = 240;
    CTableLooks looks{position};
    looks.hasLines = table.hasLines;
    looks.widths = GetColumnWidths(page, table);
    looks.emptyLineDistance = usualDistance;
    for (std::size_t i = 1; i < table.rows.size(); ++i) {
        looks.heights.push_back(std::max(page.ToTwips(table.rows[i] - table.rows[i - 1]), 1));
        looks.emptyLineDistance = std::min(looks.emptyLineDistance, looks.heights.back());
    }
    looks.padding = FindPadding(page, table);
    looks.textEdges = CTextEdges(table);
    const auto hasLine = [](const CTableCell& cell) {
        return std::ranges::find(cell.borders, true) != cell.borders.end();
    };
    if (Has(TRtfExportOptions::KeepTextAndBackgroundColor) && std::ranges::any_of(table.cells, hasLine)) {
        looks.lineColor = FindLineColor(page, table);
    }
    return looks;
}

void CWordWriter::AddNonText(const CPage& page, const CBlock& block, int32_t width, CPosition position) {
    const CRect rect = page.ToTwips(block.rect);
    const CSize own{std::max(rect.right - rect.left, 1), std::max(rect.bottom - rect.top, 1)};
    const double scale = width > 0 && own.width > width ? double(width) / own.width : 1;
    const auto scaled = [&](int32_t length) { return std::max(static_cast<int32_t>(std::lround(length * scale)), 1); };
    if (width > 0) {
        position.left = std::clamp(width - scaled(own.width), 0, position.left);
    }
    switch (block.content) {
        case EContent::Table: {
            CTableLooks looks = GetLooks(page, block, position);
            std::ranges::transform(looks.widths, looks.widths.begin(), scaled);
            AddTable(page, block, looks);
            break;
        }
        case EContent::Picture:
            if (page.picture != nullptr && params.pictures) {
                AddPicture(PackPicture(page, block.onPicture, *params.pictures),
                           {scaled(own.width), scaled(own.height)}, position);
            }
            break;
        case EContent::Separator:
            if (position.place || !StandsBesideText(block)) {
                AddSeparator({scaled(own.width), own.height}, position, FindStroke(page, block.rect));
            }
            break;
        default:
            break;
    }
}

/// Where places count, texts stand in their cells as on the page.
void CWordWriter::AddCellContent(const CPage& page, const CTableLooks& looks, const CTableCell& cell, int32_t width) {
    const CBlock& content = cell.content;
    if (content.content == EContent::Picture) {
        AddNonText(page, content, width, {});
    } else if (content.paragraphs.empty()) {
        CParagraphLooks empty;
        empty.lineDistance = IsPlain() ? 0 : looks.emptyLineDistance;
        AddParagraph({}, empty);
    } else if (HasPlaces(params) && !IsSideways(content)) {
        const int32_t padding = looks.padding * page.resolution / 1440;
        const int32_t shift = looks.textEdges.FindShift(page, cell);
        const CBand::CColumn column{content.rect.left + padding + shift, content.rect.right - padding + shift, {}};
        int32_t bottom = page.ToTwips(content.rect.top);
        for (const CParagraph& paragraph : content.paragraphs) {
            const int32_t room = width - 2 * looks.padding - FindIndent(page, paragraph, column.left, column.right);
            AddColumnParagraph(page, Condense(page, paragraph, room), column, bottom);
        }
    } else {
        for (const CParagraph& paragraph : content.paragraphs) {
            CParagraphLooks own = GetLooks(paragraph);
            own.indent = own.firstLineIndent = 0;
            AddParagraph(paragraph, own);
        }
    }
}

}  // namespace OcrExport
