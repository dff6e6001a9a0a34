#include "OcrExport/Slides/Slide.h"

#include "OcrExport/Page/Columns.h"
#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Grounds.h"
#include "OcrExport/Page/Measures.h"
#include "OcrExport/Page/Tables.h"
#include "OcrExport/Page/Tabs.h"

namespace OcrExport {

namespace {

using DocumentProcessing::ETurn;
using Kavari::TPptExportOptions;
using VObj::CRect;

/// The place of a shape, given in twentieths of a point.
std::string MakePlace(std::string_view element, const CRect& place, std::string_view attributes = {}) {
    return Markup("<", element, attributes, "><a:off x='", place.left * MeasuresPerTwip, "' y='",
                  place.top * MeasuresPerTwip, "'/><a:ext cx='",
                  std::max(place.right - place.left, 1) * MeasuresPerTwip, "' cy='",
                  std::max(place.bottom - place.top, 1) * MeasuresPerTwip, "'/></", element, ">");
}

std::string MakeFill(Kavari::CBlockColor color) {
    return Markup("<a:srgbClr val='", MakeColor(color), "'/>");
}

/// Upside-down boxes are turned as they are, sideways texts inside their boxes.
std::string_view GetTextTurn(ETurn turn) {
    return turn == ETurn::Clockwise ? " vert='vert270'" : turn == ETurn::CounterClockwise ? " vert='vert'" : "";
}

std::string MakeAlignment(const CParagraph& paragraph, bool keepsLines) {
    using TextLayout::EAlignment;
    const bool isJustified = paragraph.format.justification != TextLayout::EJustification::None && !keepsLines;
    const std::string_view alignment = isJustified                                        ? "just"
                                       : paragraph.format.alignment == EAlignment::Center ? "ctr"
                                       : paragraph.format.alignment == EAlignment::Right  ? "r"
                                                                                          : "l";
    return Markup(" algn='", alignment, IsRightToLeft(paragraph) ? "' rtl='1'" : "'");
}

/// How far the lines of a paragraph begin from the edge of its box, the first one and the others.
std::string MakeIndents(const CPage& page, const CParagraph& paragraph, const CRect& box) {
    if (GetAlignmentByText(paragraph) != TextLayout::EAlignment::Left) {
        return {};
    }
    const bool isRightToLeft = IsRightToLeft(paragraph);
    const auto getStart = [&](const CLine& line) {
        return page.ToTwips(isRightToLeft ? box.right - line.rect.right : line.rect.left - box.left) * MeasuresPerTwip;
    };
    const int64_t first = getStart(paragraph.lines.front());
    const int64_t others = paragraph.lines.size() > 1 ? getStart(paragraph.lines[1]) : first;
    // Some programs forget the tabs of a paragraph that has this attribute.
    const std::string indent = first != others ? Markup(" indent='", first - others, "'") : "";
    return Markup(isRightToLeft ? " marR='" : " marL='", others, "'", indent);
}

/// Programs don't agree whether tabs are counted from an indent, so a text that has some begins at a tab, too.
VObj::CArray<CTabStop> AddTabsFromEdge(const CPage& page, CParagraph& paragraph, int32_t left, int32_t right) {
    VObj::CArray<CTabStop> stops = AddTabs(page, paragraph, left, right);
    const int32_t indent = page.ToTwips(paragraph.lines.front().rect.left - left);
    if (!stops.empty() && indent > 0) {
        stops.insert(stops.begin(), {"left", indent});
        paragraph.runs.front().text.insert(0, 1, u'\t');
    }
    return stops;
}

/// Slides have no narrower letters, only smaller ones.
void Shrink(CParagraph& paragraph, double scale) {
    for (CRun& run : paragraph.runs) {
        run.params.size = static_cast<int32_t>(run.params.size * scale);
    }
}

}  // namespace

/// The colour of the page, and bars and boxes behind texts.
static CPage FindGrounds(CPage page, const Export::CSlideParams& params) {
    if (params.attributes.Has(TPptExportOptions::KeepTextColor)) {
        TakeGrounds(page, Kavari::NoColor);
    }
    return page;
}

CSlide::CSlide(const CPage& slidePage, const Export::CSlideParams& slideParams, CTextFitter& textFitter,
               std::function<std::string(const CPackedPicture&)> picturesKeeper)
    : page(FindGrounds(slidePage, slideParams)),
      params(slideParams),
      fitter(textFitter),
      keepPicture(std::move(picturesKeeper)) {
    relations.Add("slideLayout", "../slideLayouts/slideLayout1.xml");
    if (Has(TPptExportOptions::ImageOnly)) {
        AddWholePicture();
        return;
    }
    const auto addIfPicture = [this](const CBlock& block) {
        if (block.content == EContent::Picture && page.picture != nullptr && params.pictures) {
            AddPicture(PackPicture(page, block.onPicture, *params.pictures), GetPlace(block));
        }
    };
    for (const CBackdrop& backdrop : page.backdrops) {
        if (params.pictures) {
            AddPicture(PackBackdrop(page, backdrop, *params.pictures), backdrop.rect);
        }
    }
    for (const auto* const grounds : {&page.grounds, &page.stripes}) {
        for (const CPageGround& behind : *grounds) {
            AddGround(behind.rect, behind.color);
        }
    }
    for (const CBlock* const block : GetFromBelow(page)) {
        if (block->content == EContent::Text) {
            if (block->ground != Kavari::NoColor) {
                AddGround(block->frame, block->ground);
            }
            AddTexts(*block);
        } else if (block->content == EContent::Table) {
            AddTable(*block);
            for (const CTableCell& cell : block->cells) {  // tables of slides have texts only
                addIfPicture(cell.content);
            }
        } else {
            addIfPicture(*block);
        }
    }
    std::ranges::for_each(page.logos, addIfPicture);
}

// Pictures

/// As the page's texts are put on the slide: in the middle, if there is room.
void CSlide::AddWholePicture() {
    if (page.picture != nullptr) {
        const VObj::CSize size = page.picture->GetSize();
        const int32_t left = (page.size.width - size.width) / 2;
        const int32_t top = (page.size.height - size.height) / 2;
        AddPicture(
            PackPicture(page, {0, 0, size.width, size.height}, params.pictures.value_or(Export::CPictureParams())),
            {left, top, left + size.width, top + size.height});
    }
}

void CSlide::AddPicture(const CPackedPicture& picture, const CRect& place) {
    const int32_t id = relations.Add("image", keepPicture(picture));
    ++shapeCount;
    shapes +=
        Markup("<p:pic><p:nvPicPr><p:cNvPr id='", shapeCount, "' name='Picture ", shapeCount,
               "'/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed='r", id,
               "'/><a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr>", MakePlace("a:xfrm", page.ToTwips(place)),
               "<a:prstGeom prst='rect'><a:avLst/></a:prstGeom></p:spPr></p:pic>");
}

void CSlide::AddGround(const CRect& place, Kavari::CBlockColor color) {
    ++shapeCount;
    shapes += Markup("<p:sp><p:nvSpPr><p:cNvPr id='", shapeCount, "' name='Ground ", shapeCount,
                     "'/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr>", MakePlace("a:xfrm", page.ToTwips(place)),
                     "<a:prstGeom prst='rect'><a:avLst/></a:prstGeom><a:solidFill>", MakeFill(color),
                     "</a:solidFill><a:ln><a:noFill/></a:ln></p:spPr></p:sp>");
}

// Texts

/// The first heading becomes the slide's title, which programs list.
void CSlide::AddTexts(const CBlock& block) {
    const VObj::CArray<CParagraph> paragraphs = DivideBesideBlocks(page, block);
    const bool isDivided = paragraphs.size() > block.paragraphs.size();
    const auto add = [&](std::span<const CParagraph> texts) {
        const std::size_t count = isDivided ? 1 : texts.size();
        for (std::size_t i = 0; i < texts.size(); i += count) {
            AddBox(block, texts.subspan(i, count), false);
        }
    };
    std::span<const CParagraph> rest = paragraphs;
    const auto heading = std::ranges::find(rest, TextLayout::EStyleRole::Heading, &CParagraph::role);
    if (heading != rest.end() && !hasTitle && Has(TPptExportOptions::UsePageStructure)) {
        hasTitle = true;
        const auto index = static_cast<std::size_t>(heading - rest.begin());
        add(rest.first(index));
        AddBox(block, rest.subspan(index, 1), true);
        rest = rest.subspan(index + 1);
    }
    add(rest);
}

void CSlide::AddBox(const CBlock& block, std::span<const CParagraph> paragraphs, bool isTitle) {
    const bool isSideways = !GetTextTurn(block.turn).empty();
    const bool keepsLines = Has(TPptExportOptions::KeepLines);
    CRect letters;
    for (const CParagraph& paragraph : paragraphs) {
        Unite(letters, Measure(page, paragraph).rect);
    }
    CRect place = page.ToTwips(letters);
    place.top = isSideways ? place.top : Measure(page, paragraphs.front()).top;
    std::string texts;
    int32_t bottom = place.top;
    for (const CParagraph& paragraph : paragraphs) {
        const CMeasures measures = Measure(page, paragraph);
        const int32_t before = std::clamp(measures.top - bottom, 0, 31680);
        bottom = measures.top + measures.lineDistance * static_cast<int32_t>(paragraph.lines.size());
        CParagraph fitted = paragraph;
        std::string tabs;
        for (const CTabStop& tab :
             isSideways ? VObj::CArray<CTabStop>() : AddTabsFromEdge(page, fitted, letters.left, letters.right)) {
            tabs += Markup("<a:tab pos='", tab.position * MeasuresPerTwip, "' algn='", tab.kind.substr(0, 1), "'/>");
        }
        Shrink(fitted, isSideways ? 1 : fitter.FindScale(page, paragraph));
        texts += MakeParagraph(
            fitted,
            Markup("<a:pPr", block.turn == ETurn::None && tabs.empty() ? MakeIndents(page, fitted, letters) : "",
                   MakeAlignment(fitted, keepsLines), ">",
                   isSideways ? ""
                              : Markup("<a:lnSpc><a:spcPts val='", std::clamp(measures.lineDistance * 5, 0, 158400),
                                       "'/></a:lnSpc><a:spcBef><a:spcPts val='", before * 5, "'/></a:spcBef>"),
                   tabs.empty() ? "" : "<a:tabLst>" + tabs + "</a:tabLst>", "</a:pPr>"));
    }
    if (!isSideways) {
        const auto countLines = [](const CParagraph& paragraph) { return paragraph.lines.size(); };
        Widen(place, *std::ranges::max_element(paragraphs, {}, countLines));
    }
    const bool hasLongTexts =
        !keepsLines && std::ranges::any_of(paragraphs, [](const CParagraph& own) { return own.lines.size() > 1; });
    const bool wraps = hasLongTexts || Has(TPptExportOptions::WrapTextInBlock);
    ++shapeCount;
    shapes += Markup("<p:sp><p:nvSpPr><p:cNvPr id='", shapeCount, "' name='Text ", shapeCount, "'/>",
                     isTitle ? "<p:cNvSpPr><a:spLocks noGrp='1'/></p:cNvSpPr><p:nvPr><p:ph type='title'/></p:nvPr>"
                             : "<p:cNvSpPr txBox='1'/><p:nvPr/>",
                     "</p:nvSpPr><p:spPr>",
                     MakePlace("a:xfrm", place, block.turn == ETurn::UpsideDown ? " rot='10800000'" : ""),
                     "<a:prstGeom prst='rect'><a:avLst/></a:prstGeom><a:noFill/></p:spPr><p:txBody><a:bodyPr",
                     GetTextTurn(block.turn), " wrap='", wraps ? "square" : "none",
                     "' lIns='0' tIns='0' rIns='0' bIns='0' anchor='t'><a:noAutofit/></a:bodyPr><a:lstStyle/>", texts,
                     "</p:txBody></p:sp>");
}

std::string CSlide::MakeParagraph(const CParagraph& paragraph, std::string_view properties) {
    std::string made = Markup("<a:p>", properties);
    std::ranges::for_each(paragraph.runs, [&](const CRun& run) { made += MakeRun(run); });
    return made + "</a:p>";
}

std::string CSlide::MakeRun(const CRun& run) {
    const std::string properties = MakeRunProperties(run);
    const VObj::CUnicodeStringView text = run.text;
    std::string made;
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t end = std::min(text.find(u'\n', from), text.size());
        made += from > 0 ? Markup("<a:br>", properties, "</a:br>") : "";
        made += end > from ? Markup("<a:r>", properties, "<a:t>", text.substr(from, end - from), "</a:t></a:r>") : "";
        from = end + 1;
    }
    return made;
}

/// The order of the elements is fixed.
std::string CSlide::MakeRunProperties(const CRun& run) {
    const TextLayout::CCharParams& looks = run.params;
    const std::string spacing = looks.spacing != 0 ? Markup(" spc='", looks.spacing * 5, "'") : "";
    std::string properties =
        Markup("<a:rPr sz='", std::clamp(looks.size * 5, 100, 400000), "'", spacing, looks.isBold ? " b='1'" : "",
               looks.isItalic ? " i='1'" : "", looks.isUnderlined ? " u='sng'" : "",
               looks.isStruckOut ? " strike='sngStrike'" : "", looks.isSmallCapitals ? " cap='small'" : "",
               looks.isSubscript     ? " baseline='-25000'"
               : looks.isSuperscript ? " baseline='30000'"
                                     : "",
               ">");
    if (looks.textColor != Kavari::NoColor) {
        properties += Markup("<a:solidFill>", MakeFill(looks.textColor), "</a:solidFill>");
    }
    if (looks.backgroundColor != Kavari::NoColor && looks.backgroundColor != page.ground) {
        properties += Markup("<a:highlight>", MakeFill(looks.backgroundColor), "</a:highlight>");
    }
    for (const char* const script : {"latin", "ea", "cs"}) {
        properties += Markup("<a:", script, " typeface='", VObj::CUnicodeStringView(looks.fontName), "'/>");
    }
    if (!run.link.empty()) {
        const std::string target = Markup(VObj::CUnicodeStringView(run.link));
        properties += Markup("<a:hlinkClick r:id='r", relations.Add("hyperlink", target, true), "'/>");
    }
    return properties + "</a:rPr>";
}

// Tables

/// Every place of the grid has a cell; those that another one covers say so.
void CSlide::AddTable(const CBlock& table) {
    ++shapeCount;
    shapes += Markup("<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id='", shapeCount, "' name='Table ", shapeCount,
                     "'/><p:cNvGraphicFramePr><a:graphicFrameLocks noGrp='1'/></p:cNvGraphicFramePr><p:nvPr/>"
                     "</p:nvGraphicFramePr>",
                     MakePlace("p:xfrm", page.ToTwips(table.rect)),
                     "<a:graphic><a:graphicData uri='http://schemas.openxmlformats.org/drawingml/2006/table'><a:tbl>"
                     "<a:tblPr/><a:tblGrid>");
    for (const int32_t width : GetColumnWidths(page, table)) {
        shapes += Markup("<a:gridCol w='", width * MeasuresPerTwip, "'/>");
    }
    shapes += "</a:tblGrid>";
    const CTableGrid grid(table);
    const int32_t padding = FindPadding(page, table);
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        const auto line = static_cast<std::size_t>(row);
        shapes += Markup("<a:tr h='",
                         std::max(page.ToTwips(table.rows[line + 1] - table.rows[line]), 1) * MeasuresPerTwip, "'>");
        for (int32_t column = 0; column < grid.GetColumnCount(); ++column) {
            AddCell(table, padding, grid.GetCell(column, row), column, row);
        }
        shapes += "</a:tr>";
    }
    shapes += "</a:tbl></a:graphicData></a:graphic></p:graphicFrame>";
}

/// A null cell is a gap.
void CSlide::AddCell(const CBlock& table, int32_t padding, const CTableCell* cell, int32_t column, int32_t row) {
    const CRect own = cell != nullptr ? cell->grid : CRect{column, row, column + 1, row + 1};
    const int32_t columns = own.right - own.left;
    const int32_t rows = own.bottom - own.top;
    const bool isFirst = column == own.left && row == own.top;
    shapes += Markup("<a:tc", column == own.left && columns > 1 ? Markup(" gridSpan='", columns, "'") : "",
                     row == own.top && rows > 1 ? Markup(" rowSpan='", rows, "'") : "",
                     column > own.left ? " hMerge='1'" : "", row > own.top ? " vMerge='1'" : "",
                     "><a:txBody><a:bodyPr/><a:lstStyle/>");
    int32_t above = 0;
    if (cell != nullptr && isFirst && !cell->content.paragraphs.empty()) {
        CRect rect = cell->content.rect;
        above = std::max(Measure(page, cell->content.paragraphs.front()).top - page.ToTwips(rect.top), 0);
        rect.left += page.ToPixels(padding);
        rect.right -= page.ToPixels(padding);
        for (CParagraph paragraph : cell->content.paragraphs) {
            const int32_t room =
                page.ToTwips(rect.right - rect.left) - FindIndent(page, paragraph, rect.left, rect.right);
            Shrink(paragraph, fitter.FindScale(page, paragraph, room));
            shapes +=
                MakeParagraph(paragraph, Markup("<a:pPr", MakeIndents(page, paragraph, rect),
                                                MakeAlignment(paragraph, Has(TPptExportOptions::KeepLines)),
                                                "><a:lnSpc><a:spcPts val='", Measure(page, paragraph).lineDistance * 5,
                                                "'/></a:lnSpc></a:pPr>"));
        }
    } else {
        shapes += "<a:p><a:endParaRPr sz='800'/></a:p>";  // makes hardly a row higher
    }
    shapes += Markup("</a:txBody><a:tcPr marL='", padding * MeasuresPerTwip, "' marR='", padding * MeasuresPerTwip,
                     "' marT='", above * MeasuresPerTwip, "' marB='0'>");
    constexpr std::pair<const char*, std::size_t> sides[] = {{"L", 1}, {"R", 3}, {"T", 0}, {"B", 2}};
    for (const auto& [side, border] : sides) {
        const bool hasLine = table.hasLines || (cell != nullptr && cell->borders[border]);
        shapes += Markup("<a:ln", side, " w='6350'>",
                         hasLine ? "<a:solidFill><a:srgbClr val='000000'/></a:solidFill>" : "<a:noFill/>", "</a:ln",
                         side, ">");
    }
    const bool isColored = cell != nullptr && cell->ground != Kavari::NoColor && cell->ground != page.ground;
    shapes += isColored ? Markup("<a:solidFill>", MakeFill(cell->ground), "</a:solidFill>") : "";
    shapes += "</a:tcPr></a:tc>";
}

}  // namespace OcrExport
