#include "OcrExport/Word/WordWriter.h"

#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Grounds.h"
#include "OcrExport/Page/Notes.h"
#include "OcrExport/Word/SmallPictures.h"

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

Kavari::CBlockColor CWordWriter::GetGroundOfDoubts(const Params& params) {
    const bool isWanted = params.attributes.Has(TRtfExportOptions::HighlightErrorsBackground);
    return isWanted ? Kavari::CBlockColor{params.errorBackgroundColor.value} : Kavari::NoColor;
}

CReadingRules CWordWriter::GetReadingRules(const Params& params) {
    const auto has = [&](TRtfExportOptions attribute) { return params.attributes.Has(attribute); };
    CReadingRules rules;
    rules.keepsLines = has(TRtfExportOptions::KeepLines) || params.layout == TRtfExportPageFormat::PageLayout;
    rules.keepsPictures = rules.keepsSmallPictures = rules.showsCodes = params.pictures.has_value();
    rules.keepsRunningTitles = has(TRtfExportOptions::KeepRunningTitles);
    // What the filter lets through is kept, too: letters need the lines above signatures and under letterheads.
    rules.filtersSeparators = has(TRtfExportOptions::FilterSeparators);
    rules.keepsBlanks = params.layout == TRtfExportPageFormat::Columns;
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

void CWordWriter::AddPage(const CPage& readPage) {
    VObj::COptional<CPage> changed;
    if (params.pictures && HasSmallPictures(readPage)) {
        TakeSmallPictures(changed.emplace(readPage), *params.pictures);
    }
    const CPage& page = changed ? *changed : readPage;
    languages.Add(page);
    fitter.LearnWidths(page);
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
    FinishTable();
    if (!section) {
        constexpr CSize a4{11909, 16834};
        EnterSection({a4, params.margins, {}, true});
    }
    FinishFile();
}

int32_t CWordWriter::GetStyleNumber(const VObj::CGuid& id) {
    const auto known = std::ranges::find(namedStyles, id);
    const auto number = static_cast<int32_t>(known - namedStyles.begin()) + 1;
    if (known == namedStyles.end()) {
        namedStyles.push_back(id);
    }
    return number;
}

VObj::CUnicodeString CWordWriter::GetStyleName(const VObj::CGuid& id) {
    VObj::CUnicodeString name = tools.GetStyleName(id);
    return name.empty() ? u"Style" + VObj::UnicodeStr(GetStyleNumber(id)) : name;
}

TextLayout::CCharParams CWordWriter::GetLooks(const CRun& run) const {
    TextLayout::CCharParams looks = run.params;
    if (IsPlain()) {
        looks.fontName.clear();
        looks.size = 0;
    }
    return looks;
}

void CWordWriter::AddTitleLines(const CSectionLooks& sectionLooks, const CRunningTitles& titles) {
    const int32_t width =
        std::max(sectionLooks.paper.width - sectionLooks.margins.left - sectionLooks.margins.right, 0);
    const auto addSeparator = [&] {
        const CTitleSeparator& separator = *titles.separator;
        AddSeparator({width, 0}, {std::nullopt, separator.left, separator.right}, separator.stroke);
    };
    if (!titles.stripes.empty()) {
        AddStripes(titles.stripes);
    }
    for (const CTitlePicture& picture : titles.pictures) {
        CPosition position{picture.place};
        position.isBehindText = true;
        AddPicture(*picture.packed,
                   {picture.place.right - picture.place.left, picture.place.bottom - picture.place.top}, position);
    }
    for (const CTitleTable& table : titles.tables) {
        const CBlock& block = table->blocks.front();
        AddNonText(*table, block, 0, {table->ToTwips(block.rect)});
    }
    if (titles.separator && !titles.isAbove) {
        addSeparator();
    }
    const auto isPlaced = [](const CTitleLine& line) { return line.place.has_value(); };
    const auto first = static_cast<std::size_t>(std::ranges::count_if(titles.lines, isPlaced));
    for (std::size_t i = 0; i < titles.lines.size(); ++i) {
        CTitleLine line = titles.lines[i];
        CParagraphLooks looks;
        looks.place = line.place;
        if (const CParagraph* const text = &line; line.place) {
            // Behind a number that is counted, the ground of letters would end too early.
            looks.ground = FindGround(std::span(text, 1), GetGroundOfDoubts(params));
            std::ranges::for_each(line.runs, [](CRun& run) { run.params.backgroundColor = Kavari::NoColor; });
        }
        looks.indent = -line.before;
        looks.endIndent = -line.behind;
        looks.tabs = line.tabs;
        if (titles.separator && (titles.isAbove ? i + 1 == titles.lines.size() : i == first)) {
            (titles.isAbove ? looks.spaceAfter : looks.spaceBefore) = titles.separator->distance;
        }
        // Close lines keep their distance, or they would take room from the text.
        int32_t size = 0;
        for (const CRun& run : line.runs) {  // what is larger than its line would be cut
            size = std::max(size, run.text.find_first_not_of(u" \t") != run.text.npos ? run.params.size : 0);
        }
        const bool areClose = titles.lineDistance > 0 && titles.lineDistance < size * 6 / 5;
        looks.lineDistance = line.place ? size : areClose ? std::max(titles.lineDistance, size) : 0;
        AddParagraph(line, looks);
    }
    if (titles.separator && titles.isAbove) {
        addSeparator();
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
    looks.firstNumber = countedPage;
    if (section && (!section->header.lines.empty() || !section->footer.lines.empty())) {
        canAlternate = canAlternate.value_or(section->alternates);
    }
    BeginSection(looks);
    section = std::move(looks);
}

void CWordWriter::EnterNextSection() {
    if (nextSection) {
        EnterSection(*std::exchange(nextSection, std::nullopt));
    }
}

void CWordWriter::TakeNotes(CPage& page) {
    if (!Has(TRtfExportOptions::UseDocumentStructure)) {
        return;
    }
    AttachNotes(page);
    bool isFirst = true;
    ForEachText(page.blocks, [&](const CBlock& block) {
        for (const CParagraph& paragraph : block.paragraphs) {
            for (const CRun& run : paragraph.runs) {
                if (run.note == nullptr || !IsNumbered(*run.note)) {
                    continue;
                }
                const int32_t number = VObj::Value<int32_t>(run.note->mark).value_or(0);
                if (lastNote == 0 || number == lastNote + 1 || (isFirst && number == 1)) {
                    TakeNumber(*run.note, std::exchange(isFirst, false));
                } else {
                    notesOutOfOrder.push_back(run.note);
                }
            }
        }
    });
}

void CWordWriter::TakeNumber(const CNote& note, bool isFirstOfPage) {
    const int32_t number = VObj::Value<int32_t>(note.mark).value_or(0);
    noteNumbering.first = lastNote == 0 ? number : noteNumbering.first;
    noteNumbering.isByPage = noteNumbering.isByPage || (isFirstOfPage && lastNote > 0 && number == 1);
    lastNote = number;
}

// Text that flows

void CWordWriter::AddFlowingPage(const CPage& writtenPage) {
    CPage page = writtenPage;
    ReleaseInnerTitles(page);
    TakeTitleSeparators(page);
    CSectionLooks looks{page.paper, FitMargins(params.margins, page.paper), {}, true};
    const int32_t textLeft = page.ToPixels(looks.margins.left);
    const int32_t textRight = page.size.width - page.ToPixels(looks.margins.right);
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
    CPage content = WithoutTitles(std::move(page));
    TakeNotes(content);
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
/// other lines begin below the text, or else so much further out than the marker.
void CWordWriter::AddItem(CParagraph item, CParagraphLooks looks, int32_t markerWidth,
                          const VObj::COptional<int32_t>& further) {
    const VObj::CUnicodeString text = item.GetText();
    const auto markerLength = static_cast<std::size_t>(looks.item->markerLength);
    const int32_t needed =
        fitter.FindWidth(VObj::CUnicodeStringView(text).substr(0, markerLength), item.runs.front().params);
    const int32_t marker = std::max(looks.indent - std::max(markerWidth, needed), 0);
    looks.indent = std::max(looks.indent, marker + needed);
    if (further) {
        looks.tabs = {{"left", std::exchange(looks.indent, std::max(marker - *further, 0))}};
    }
    looks.firstLineIndent = marker - looks.indent;
    RemoveBeginning(item.runs, looks.item->markerLength);
    AddParagraph(item, looks);
}

/// Null for the usual one.
VObj::CGuid CWordWriter::FindStyle(const CParagraph& paragraph) const {
    const bool isNamed = !IsPlain() && Has(TRtfExportOptions::WriteStyles) && tools.styles != nullptr &&
                         paragraph.style != tools.styles->GetDefaultStyleId();
    return isNamed ? paragraph.style : VObj::CGuid();
}

CParagraphLooks CWordWriter::GetNoteLooks(const CParagraph& paragraph) const {
    CParagraphLooks looks;
    looks.style = FindStyle(paragraph);
    return looks;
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
    looks.style = FindStyle(paragraph);
    looks.ground = FindGround(std::span(&paragraph, 1), GetGroundOfDoubts(params));
    return looks;
}

CParagraph CWordWriter::Scale(CParagraph paragraph, double scale) const {
    for (CRun& run : paragraph.runs) {
        run.params.scaling = Has(TRtfExportOptions::KeepCharacterSpacing)
                                 ? static_cast<int32_t>(run.params.scaling * scale)
                                 : run.params.scaling;
    }
    return paragraph;
}

/// Where a page's letters are narrower than those of the font, they become so, too. Texts would else take more lines.
CParagraph CWordWriter::Condense(const CPage& page, const CParagraph& paragraph, VObj::COptional<int32_t> room) {
    // Nobody could read narrower ones, and a cell of another width than on the page is better.
    constexpr double narrowest = 0.33;
    const double scale = std::min(fitter.FindScale(page, paragraph, room), fitter.FindScaleBeforeGaps(page, paragraph));
    return Scale(paragraph, std::max(scale, narrowest));
}

/// Takes the grounds of a page on which all keeps its place. Pictures on them come later, or they would be covered.
static void TakePlacedGrounds(CPage& page, Kavari::CBlockColor ofDoubts) {
    TakeGrounds(page, ofDoubts, true);
    std::ranges::move(page.stripes, std::back_inserter(page.grounds));
    if (page.ground != Kavari::NoColor) {
        page.grounds.insert(page.grounds.begin(), {{0, 0, page.size.width, page.size.height}, page.ground});
    }
    std::erase_if(page.blocks, [&](const CBlock& block) {
        const auto isBehind = [&](const CPageGround& ground) { return Touches(ground.rect, block.rect); };
        const bool isOnGround = block.content == EContent::Picture && std::ranges::any_of(page.grounds, isBehind);
        if (isOnGround) {
            page.logos.push_back(block);
        }
        return isOnGround;
    });
}

void CWordWriter::AddPlaces(const CPage& writtenPage) {
    CPage page = writtenPage;
    if (Has(TRtfExportOptions::KeepTextAndBackgroundColor)) {
        TakePlacedGrounds(page, GetGroundOfDoubts(params));
    }
    if (!params.pictures) {
        page.backdrops.clear();
    }
    constexpr int32_t margin = 360;
    EnterSection({page.paper, {margin, margin, margin, margin}, {}, true});
    for (const CBackdrop& backdrop : page.backdrops) {
        const CRect place = page.ToTwips(backdrop.rect);
        CPosition position{place};
        position.isBehindText = true;
        AddPicture(PackBackdrop(page, backdrop, *params.pictures), {place.right - place.left, place.bottom - place.top},
                   position);
    }
    AddGrounds(page);
    for (const CBlock* const block : GetFromBelow(page)) {
        if (block->IsSideways() || !block->frame.IsEmpty()) {
            AddPlacedText(page, *block);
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

/// Only the cells of tables can hold sideways texts and filled boxes in every program.
void CWordWriter::AddPlacedText(const CPage& page, const CBlock& block) {
    const CRect rect = GetPlace(block);
    CBlock table;
    table.content = EContent::Table;
    table.rect = rect;
    table.columns = {rect.left, rect.right};
    table.rows = {rect.top, rect.bottom};
    table.cells = {{{0, 0, 1, 1}, block, block.ground}};
    // Cells keep a little room around their texts.
    const int32_t edge = block.frame.IsEmpty() ? 120 : 0;
    CRect place = page.ToTwips(rect);
    place = {place.left - edge, place.top - edge, place.right + edge, place.bottom + edge};
    const int32_t usualWidth = place.right - place.left;
    // One in the margin mustn't reach into the text: no table can stand beside it there.
    const int32_t middle = (place.left + place.right) / 2;
    const int32_t textLeft = GetSection()->margins.left;
    const int32_t textRight = GetSection()->paper.width - GetSection()->margins.right;
    place.right = middle < textLeft ? std::min(place.right, textLeft) : place.right;
    place.left = middle > textRight ? std::max(place.left, textRight) : place.left;
    CTableLooks looks{{place}, {place.right - place.left}, {place.bottom - place.top}};
    looks.padding = looks.widths.front() < usualWidth ? 0 : edge;  // what is left of it is the text's
    looks.hasLines = !block.frame.IsEmpty() && block.hasLines;
    AddTable(page, table, looks);
}

void CWordWriter::AddSidewaysTexts(const CPage& page) {
    for (const CBlock& block : page.blocks) {
        if (block.IsSideways()) {
            AddPlacedText(page, block);
        }
    }
}

/// It is a single pixel, made as large as the ground: no format has a plainer way to colour a part of a page.
void CWordWriter::AddGround(const CRect& place, Kavari::CBlockColor color) {
    const Image::CPix pixel = Checked(pixCreate(1, 1, 32));
    pixSetRGBPixel(pixel.get(), 0, 0, color.Red(), color.Green(), color.Blue());
    CPosition position{place};
    position.isBehindText = true;
    AddPicture(PackPng(pixel.get()), {place.right - place.left, place.bottom - place.top}, position);
}

void CWordWriter::AddStripes(const VObj::CArray<CPageGround>& stripes) {
    for (const CPageGround& stripe : stripes) {
        AddGround(stripe.rect, stripe.color);
    }
}

void CWordWriter::AddGrounds(const CPage& page) {
    for (const CPageGround& ground : page.grounds) {
        AddGround(page.ToTwips(ground.rect), ground.color);
    }
    for (const CBlock& logo : page.logos) {
        CPosition position{page.ToTwips(logo.rect)};
        const auto isOnLogo = [&](const CBlock& block) { return IsPlainText(block) && Touches(block.rect, logo.rect); };
        (std::ranges::any_of(page.blocks, isOnLogo) ? position.isBehindText : position.isOverText) = true;
        AddNonText(page, logo, 0, position);
    }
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
            if (&block == lastTable) {
                waitingTable = CWaitingTable{{page, block}, std::move(looks), scale};
            } else {
                AddRoomyTable(page, block, std::move(looks), scale);
            }
            break;
        }
        case EContent::Picture:
            if (page.picture != nullptr && params.pictures) {
                AddPicture(PackPicture(page, block.onPicture, *params.pictures),
                           {scaled(own.width), scaled(own.height)}, position);
            }
            break;
        case EContent::Separator:
            if (block.IsBox()) {
                const int32_t top = block.rect.top;
                const CRect& frame = block.frame;
                const CRect lower{frame.left, frame.bottom - page.resolution / 50, frame.right, frame.bottom};
                AddBox(page.ToTwips(CRect{frame.left, frame.top - top, frame.right, frame.bottom - top}),
                       block.hasLines ? VObj::COptional(FindStroke(page, lower)) : std::nullopt, block.ground);
            } else if (position.place || !block.IsUprightLine()) {
                AddSeparator({scaled(own.width), own.height}, position, FindStroke(page, block.rect));
            }
            break;
        default:
            break;
    }
}

}  // namespace OcrExport
