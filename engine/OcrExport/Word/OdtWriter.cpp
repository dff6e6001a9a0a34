#include "OcrExport/Word/OdtWriter.h"

#include "OcrExport/Files/Dates.h"
#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Initials.h"
#include "OcrExport/Word/OdtMarkup.h"
#include "OcrExport/Word/SmallPictures.h"

namespace OcrExport {

using DocumentProcessing::ETurn;
using VObj::CRect;
using VObj::CSize;

static constexpr std::string_view ThinProperties = " fo:margin-top='0pt' fo:margin-bottom='0pt' fo:line-height='1pt'";

COdtWriter::COdtWriter(const Params& wordParams, const CWriterTools& writerTools)
    : CWordWriter(wordParams, writerTools), zip(writerTools.file) {
    zip.AddPlain("mimetype", "application/vnd.oasis.opendocument.text");
}

std::string COdtWriter::GetStyle(std::string_view family, std::string_view properties, std::string_view attributes) {
    const std::string style = Markup(" style:family='", family, "'", attributes, ">", properties, "</style:style>");
    const auto known = looksStyles.try_emplace(style, static_cast<int32_t>(looksStyles.size()) + 1).first;
    return Markup("a", known->second);
}

// Sections

COdtWriter::CPageStyle COdtWriter::MakePageStyle(const CSectionLooks& looks) {
    CRect margins = looks.margins;
    // The room of running titles is a part of the text's, and ends where that begins, or needs just their lines.
    const auto style = [](std::string_view kind, const CRunningTitles& titles, int32_t margin) {
        constexpr int32_t spare = 60;
        const int32_t height = margin - titles.distance;
        const int32_t separator = titles.separator ? titles.separator->distance + spare : 0;
        const int32_t above = titles.isAbove ? 0 : std::max(height - GetHeight(titles) - separator - spare, 0);
        return titles.IsEmpty()
                   ? std::string()
                   : Markup("<style:", kind, "-style><style:header-footer-properties ",
                            height > 0 ? "svg:height" : "fo:min-height", "='", InPoints(std::max(height, 0)),
                            "' fo:margin='0pt' fo:margin-top='", InPoints(above), "'/></style:", kind, "-style>");
    };
    const std::string header = style("header", looks.header, margins.top);
    const std::string footer = style("footer", looks.footer, margins.bottom);
    if (looks.frame) {  // the margins end outside the lines
        const CRect& inside = looks.frame->distances;
        const int32_t line = looks.frame->stroke.GetWholeWidth();
        margins = {std::max(margins.left - inside.left - line, 0), std::max(margins.top - inside.top - line, 0),
                   std::max(margins.right - inside.right - line, 0),
                   std::max(margins.bottom - inside.bottom - line, 0)};
    }
    const std::string page =
        Markup("<style:page-layout-properties fo:page-width='", InPoints(looks.paper.width), "' fo:page-height='",
               InPoints(looks.paper.height), "' style:print-orientation='",
               looks.paper.width > looks.paper.height ? "landscape" : "portrait", "' fo:margin-left='",
               InPoints(margins.left), "' fo:margin-right='", InPoints(margins.right), "' fo:margin-top='",
               InPoints(header.empty() ? margins.top : looks.header.distance), "' fo:margin-bottom='",
               InPoints(footer.empty() ? margins.bottom : looks.footer.distance), "'", MakeFrameLines(looks.frame),
               "/>", header, footer);
    std::string titles;
    const auto add = [&](std::string_view element, const CRunningTitles& running) {
        titles += Markup("<style:", element, ">", MakeTitles(looks, running), "</style:", element, ">");
    };
    for (const bool isAbove : {true, false}) {
        const auto find = [&](bool areEven) {
            const CSectionLooks::CPageLooks pages = looks.alternates ? looks.GetPages(areEven) : looks.GetFirstPage();
            return isAbove ? pages.header : pages.footer;
        };
        if (!(isAbove ? header : footer).empty()) {
            add(isAbove ? "header" : "footer", find(false));
            if (looks.alternates) {
                add(isAbove ? "header-left" : "footer-left", find(true));
            }
        }
    }
    return {page, std::move(titles)};
}

int32_t COdtWriter::AddPageStyle(const CPageStyle& style) {
    pageStyles.push_back(style);
    return static_cast<int32_t>(pageStyles.size());
}

void COdtWriter::BeginSection(const CSectionLooks& looks) {
    CloseSection();
    if (looks.beginsPage) {
        if (looks.canGrow) {
            pageStyle = AddPageStyle({});
        } else {
            const CPageStyle style = MakePageStyle(looks);
            const auto known = finishedPageStyles.find(style);
            pageStyle = known != finishedPageStyles.end() ? known->second : AddPageStyle(style);
            finishedPageStyles.emplace(style, pageStyle);
        }
        nextMaster = Markup(" style:master-page-name='Page", pageStyle, "'");
        const int32_t number = std::max(looks.header.pageNumber, looks.footer.pageNumber);
        nextBreak = number > 0 ? Markup(" style:page-number='", number, "'") : "";
    }
    if (!looks.columns.empty()) {
        if (!nextMaster.empty()) {
            AddThinParagraph("");
        }
        std::string columns = Markup(
            "<style:section-properties text:dont-balance-text-columns='true'><style:columns "
            "fo:column-count='",
            looks.columns.size(), "'>");
        int32_t before = 0;
        for (const CSectionLooks::CColumn& column : looks.columns) {
            const int32_t after = column.gap / 2;
            columns += Markup("<style:column style:rel-width='", before + column.width + after, "*' fo:start-indent='",
                              InPoints(before), "' fo:end-indent='", InPoints(after), "'/>");
            before = column.gap - after;
        }
        // Notes at the page's end would keep all that follows the columns off the page.
        columns += "</style:columns><text:notes-configuration text:note-class='footnote'/></style:section-properties>";
        text += Markup("<text:section text:style-name='", GetStyle("section", columns), "' text:name='Section",
                       ++sectionCount, "'>");
        isInColumns = true;
    }
}

std::string COdtWriter::WriteApart(const std::function<void()>& add) {
    std::string outer = std::exchange(text, {});
    std::string outerMaster = std::exchange(nextMaster, {});
    std::string outerBreak = std::exchange(nextBreak, "");
    const std::size_t outerEnd = std::exchange(lastEnd, std::string::npos);
    add();
    lastEnd = outerEnd;
    nextBreak = std::move(outerBreak);
    nextMaster = std::move(outerMaster);
    return std::exchange(text, std::move(outer));
}

std::string COdtWriter::MakeTitles(const CSectionLooks& looks, const CRunningTitles& running) {
    const std::string others = std::exchange(frames, {});
    std::string written = WriteApart([&] {
        AddTitleLines(looks, running);
        if (!frames.empty()) {
            AddThinParagraph(std::exchange(frames, {}));
        }
    });
    frames = others;
    return written;
}

/// A page without a paragraph would be none.
void COdtWriter::CloseSection() {
    if (!frames.empty() || !nextMaster.empty()) {
        AddThinParagraph(std::exchange(frames, {}));
    }
    if (std::exchange(isInColumns, false)) {
        text += "</text:section>";
    }
    nextBreak = "";
    body << std::exchange(text, {});
    lastEnd = std::string::npos;
    if (const auto& looks = GetSection(); looks && looks->canGrow) {
        CPageStyle style = MakePageStyle(*looks);
        if (looks->overleaf && !looks->alternates) {
            const CPageStyle otherStyle = MakePageStyle(looks->GetOverleaf());
            style.next = otherStyle != style ? AddPageStyle(otherStyle) : 0;
        }
        pageStyles[static_cast<std::size_t>(pageStyle) - 1] = std::move(style);
    }
}

/// What a paragraph ends with whose last word may go on overleaf.
constexpr std::string_view HyphenEnd = "-</text:span>";

void COdtWriter::AddBreak(EBreak kind) {
    // Memory holds no more than a page.
    const std::size_t length =
        lastEnd == std::string::npos ? text.size() : lastEnd - std::min(lastEnd, HyphenEnd.size());
    body << std::string_view(text).substr(0, length);
    text.erase(0, length);
    lastEnd -= lastEnd == std::string::npos ? 0 : length;
    isPageFull = kind == EBreak::FullPage;
    nextBreak = isPageFull ? "" : kind == EBreak::Column ? " fo:break-before='column'" : " fo:break-before='page'";
}

void COdtWriter::AddThinParagraph(std::string_view content) {
    const std::string properties = Markup("<style:paragraph-properties", ThinProperties, std::exchange(nextBreak, ""),
                                          "/><style:text-properties fo:font-size='1pt'/>");
    text += Markup("<text:p text:style-name='", GetStyle("paragraph", properties, std::exchange(nextMaster, {})), "'>",
                   content, "</text:p>");
}

// Paragraphs

/// A paragraph that the end of a page has cut stays one. Answers whether that is so.
bool COdtWriter::GoOn(const CParagraph& paragraph) {
    // A line or a picture between the halves keeps them apart.
    const auto beginsOther = [&] {
        std::size_t at = text.find('<', lastEnd);
        while (at != std::string::npos && text[at + 1] == '/') {
            at = text.find('<', at + 1);
        }
        return at != std::string::npos;
    };
    if (!std::exchange(isPageFull, false) || !paragraph.format.goesOn || lastEnd == std::string::npos ||
        beginsOther()) {
        return false;
    }
    std::string written;
    if (!std::string_view(text).substr(0, lastEnd).ends_with(HyphenEnd)) {
        written = " ";
    } else if (breaksWord) {
        text.erase(lastEnd - HyphenEnd.size(), 1);
        --lastEnd;
    }
    for (const CRun& run : paragraph.runs) {
        written += MakeRun(run);
    }
    text.insert(lastEnd, written);
    lastEnd += written.size();
    breaksWord = paragraph.breaksWord;
    return true;
}

void COdtWriter::AddParagraph(const CParagraph& paragraph, const CParagraphLooks& looks) {
    if (GoOn(paragraph)) {
        return;
    }
    if (!looks.place && isInColumns && !frames.empty()) {  // whose text runs around them
        AddThinParagraph(std::exchange(frames, {}));
    }
    const bool isRightToLeft = IsRightToLeft(paragraph);
    std::string attributes = GetParent(looks);
    std::string properties = MakeParagraphProperties(looks, isRightToLeft) + MakeGround(looks.ground);
    properties += looks.isRoom                                 ? " fo:keep-with-next='always'"
                  : looks.headingLevel > 0 && looks.endsColumn ? " fo:keep-with-next='auto'"
                                                               : "";
    if (!looks.place) {
        attributes += std::exchange(nextMaster, {});
        properties += std::exchange(nextBreak, "");
    }
    std::string tabs;
    for (const CTabStop& tab : looks.tabs) {  // counted from the indent
        tabs += Markup("<style:tab-stop style:type='", tab.kind,
                       tab.hasDots ? "' style:leader-style='dotted' style:leader-text='." : "", "' style:position='",
                       InPoints(tab.position - looks.indent), "'/>");
    }
    tabs = tabs.empty() ? "" : "<style:tab-stops>" + tabs + "</style:tab-stops>";
    tabs += looks.initialLines > 0 ? Markup("<style:drop-cap style:lines='", looks.initialLines, "' style:length='",
                                            paragraph.runs.front().text.size(), "'/>")
                                   : "";
    const std::string style = GetStyle(
        "paragraph", Markup("<style:paragraph-properties", properties, ">", tabs, "</style:paragraph-properties>"),
        attributes);
    const bool isHeading = looks.headingLevel > 0;
    std::string written = isHeading ? Markup("<text:h text:outline-level='", looks.headingLevel, "'") : "<text:p";
    written += Markup(" text:style-name='", style, "'>");
    // The lines beside an initial say how large it is.
    for (const CRun& run : (looks.initialLines > 0 ? WithSmallInitial(paragraph) : paragraph).runs) {
        written += MakeRun(run);
    }
    written += isHeading ? "</text:h>" : "</text:p>";
    if (looks.item) {
        written = AddToList(*looks.item, std::move(written));
    }
    constexpr std::string_view frameEnd = "</draw:text-box></draw:frame>";
    if (looks.place && looks.place == lastPlace && frames.ends_with(frameEnd)) {
        frames.insert(frames.size() - frameEnd.size(), written);
    } else if (looks.place) {
        lastPlace = looks.place;
        frames += MakeFrame(*looks.place, Markup("<draw:text-box>", written, "</draw:text-box>"));
    } else {
        text += written;
        breaksWord = paragraph.breaksWord;
        lastEnd = paragraph.isAside ? std::string::npos : text.rfind(isHeading ? "</text:h>" : "</text:p>");
    }
}

/// Each item is a list that continues the one of the first item.
std::string COdtWriter::AddToList(const CListItem& item, std::string written) {
    const std::string begin = Markup("<text:list text:style-name='List", item.list,
                                     item.isFirst ? "' xml:id='list" : "' text:continue-list='list", item.list, "'>");
    for (int32_t level = 0; level <= item.level; ++level) {
        written = Markup(level < item.level ? "<text:list>" : begin, "<text:list-item>", written,
                         "</text:list-item></text:list>");
    }
    return written;
}

std::string COdtWriter::MakeNote(const CNote& note) {
    const std::string content = WriteApart([&] {
        for (const CParagraph& paragraph : note.paragraphs) {
            AddParagraph(paragraph, GetNoteLooks(paragraph));
        }
    });
    const VObj::CUnicodeStringView mark = note.mark;
    ++noteCount;
    return Markup("<text:note text:id='note", noteCount, "' text:note-class='footnote'><text:note-citation",
                  IsNumbered(note) ? "" : Markup(" text:label='", mark, "'"), ">", mark,
                  "</text:note-citation><text:note-body>", content, "</text:note-body></text:note>");
}

std::string COdtWriter::GetParent(const CParagraphLooks& looks) {
    if (looks.headingLevel > 0) {
        return Markup(" style:parent-style-name='Heading_20_", looks.headingLevel, "'");
    }
    if (looks.style.IsNull()) {
        return "";
    }
    return Markup(" style:parent-style-name='Style", GetStyleNumber(looks.style), "'");
}

std::string COdtWriter::MakeRun(const CRun& run) {
    if (run.note != nullptr) {
        return MakeNote(*run.note);
    }
    if (run.picture != nullptr) {
        return MakePicture(AddPictureFile(run.picture->packed), run.picture->size);
    }
    const std::string properties = MakeTextProperties(GetLooks(run));
    std::string written = MakeOdtText(run.text);
    if (run.counted != ECounted::Nothing) {
        const std::string_view element = run.counted == ECounted::Page ? "text:page-number" : "text:page-count";
        written = Markup("<", element, ">", written, "</", element, ">");
    }
    if (!properties.empty()) {
        written =
            Markup("<text:span text:style-name='", GetStyle("text", Markup("<style:text-properties", properties, "/>")),
                   "'>", written, "</text:span>");
    }
    return run.link.empty() ? written
                            : Markup("<text:a xlink:type='simple' xlink:href='", VObj::CUnicodeStringView(run.link),
                                     "'>", written, "</text:a>");
}

// What has a place

/// Counted from the page's corner, whatever the frame holds on to.
std::string COdtWriter::MakeFrame(const CRect& place, std::string_view content, std::string_view looks,
                                  std::string_view textSide, bool isBehindText, std::string_view from) {
    const std::string style = GetStyle(
        "graphic",
        Markup("<style:graphic-properties style:wrap='", textSide, "' fo:margin='", textSide != "run-through" ? 4.5 : 0,
               "pt' style:run-through='", isBehindText ? "background" : "foreground",
               "' style:vertical-pos='from-top' style:vertical-rel='", from,
               "' style:horizontal-pos='from-left' style:horizontal-rel='page' fo:padding='0pt'", looks, "/>"),
        " style:parent-style-name='Frame'");
    constexpr int32_t least = 20;
    ++frameCount;
    return Markup("<draw:frame draw:name='Frame", frameCount, "' draw:style-name='", style,
                  "' text:anchor-type='paragraph' draw:z-index='", frameCount, "' svg:x='", InPoints(place.left),
                  "' svg:y='", InPoints(place.top), "' svg:width='",
                  InPoints(std::max(place.right - place.left, least)), "' svg:height='",
                  InPoints(std::max(place.bottom - place.top, 1)), "'>", content, "</draw:frame>");
}

std::string COdtWriter::AddPictureFile(const CPackedPicture& picture) {
    const std::string name = Markup("Pictures/picture", pictureNames.size() + 1, ".", picture.type);
    zip.AddPlain(name, picture.GetText());
    pictureNames.push_back(name);
    return Markup("<draw:image xlink:href='", name,
                  "' xlink:type='simple' xlink:show='embed' xlink:actuate='onLoad'/>");
}

std::string COdtWriter::MakePicture(std::string_view image, CSize size) {
    return Markup("<draw:frame draw:name='Frame", ++frameCount, "' text:anchor-type='as-char' svg:width='",
                  InPoints(size.width), "' svg:height='", InPoints(size.height), "'>", image, "</draw:frame>");
}

void COdtWriter::AddPicture(const CPackedPicture& picture, CSize size, const CPosition& position) {
    const std::string image = AddPictureFile(picture);
    if (position.isInText) {
        AddThinParagraph(MakeFrame(*position.place, image, Bare, position.left > position.right ? "left" : "right"));
        return;
    }
    if (position.isBehindText) {
        AddThinParagraph(MakeFrame(*position.place, image, Bare, "run-through", true));
        return;
    }
    if (position.place) {
        frames += MakeFrame(*position.place, image);
        return;
    }
    const std::string properties =
        Markup("<style:paragraph-properties fo:margin-top='0pt' fo:margin-bottom='0pt' fo:margin-left='",
               InPoints(position.left), "'", std::exchange(nextBreak, ""), "/>");
    text += Markup("<text:p text:style-name='", GetStyle("paragraph", properties, std::exchange(nextMaster, {})), "'>",
                   MakePicture(image, size), "</text:p>");
}

void COdtWriter::AddSeparator(CSize size, const CPosition& position, const CStroke& stroke) {
    if (position.place) {
        const bool isUpright = size.height > size.width;
        frames += MakeFrame(*position.place, "<draw:text-box><text:p/></draw:text-box>",
                            Markup(Bare, " fo:border-", isUpright ? "left" : "top", "='", MakeStroke(stroke), "'"));
    } else {
        const std::string properties =
            Markup("<style:paragraph-properties", ThinProperties, " fo:margin-left='", InPoints(position.left),
                   "' fo:margin-right='", InPoints(position.right), "' fo:border-top='", MakeStroke(stroke), "'",
                   std::exchange(nextBreak, ""), "/><style:text-properties fo:font-size='1pt'/>");
        text += Markup("<text:p text:style-name='", GetStyle("paragraph", properties, std::exchange(nextMaster, {})),
                       "'/>");
    }
}

void COdtWriter::AddBox(const CRect& place, const VObj::COptional<CStroke>& line, Kavari::CBlockColor ground) {
    const std::string border = line ? MakeStroke(*line) : "none";
    AddThinParagraph(MakeFrame(place, "<draw:text-box><text:p/></draw:text-box>",
                               Markup(" fo:border='", border, "'", MakeGround(ground)), "run-through", true,
                               "paragraph"));
}

void COdtWriter::AddTable(const CPage& page, const CBlock& table, const CTableLooks& looks) {
    if (!looks.place && (!nextMaster.empty() || !nextBreak.empty())) {
        AddThinParagraph("");
    }
    const std::string written = WriteApart([&] { WriteTable(page, table, looks); });
    if (looks.place) {
        frames += MakeFrame(*looks.place, Markup("<draw:text-box>", written, "<text:p/></draw:text-box>"));
    } else {
        text += written;
    }
}

std::string COdtWriter::GetCellStyle(const CTableCell& cell, const CTableLooks& looks) {
    const ETurn turn = cell.content.turn;
    std::string borders;
    for (std::size_t i = 0; i < cell.borders.size(); ++i) {
        const VObj::COptional<CStroke> line = looks.FindLine(cell, i);
        borders += Markup(" fo:border-", CellSides[i], "='", line ? MakeStroke(*line) : "none", "'");
    }
    return GetStyle("table-cell", Markup("<style:table-cell-properties", MakeGround(cell.ground), borders,
                                         " fo:padding-left='", InPoints(looks.padding), "' fo:padding-right='",
                                         InPoints(looks.padding), "' fo:padding-top='0pt' fo:padding-bottom='0pt'",
                                         turn == ETurn::Clockwise          ? " loext:writing-mode='bt-lr'"
                                         : turn == ETurn::CounterClockwise ? " style:writing-mode='tb-rl'"
                                                                           : "",
                                         "/>"));
}

void COdtWriter::WriteTable(const CPage& page, const CBlock& table, const CTableLooks& looks) {
    const CTableGrid grid(table);
    const int32_t width = looks.GetWidth(0, grid.GetColumnCount());
    text += Markup(
        "<table:table table:style-name='",
        GetStyle("table", Markup("<style:table-properties style:width='", InPoints(width), "' fo:margin-left='",
                                 InPoints(looks.left), "' table:align='left' table:border-model='collapsing'/>")),
        "'>");
    for (const int32_t columnWidth : looks.widths) {
        text += Markup("<table:table-column table:style-name='",
                       GetStyle("table-column", Markup("<style:table-column-properties style:column-width='",
                                                       InPoints(columnWidth), "'/>")),
                       "'/>");
    }
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        text += row == 0 && looks.headRowCount > 0 ? "<table:table-header-rows>" : "";
        text += Markup("<table:table-row table:style-name='",
                       GetStyle("table-row", Markup("<style:table-row-properties style:min-row-height='",
                                                    InPoints(looks.heights[static_cast<std::size_t>(row)]), "'/>")),
                       "'>");
        grid.ForEachCell(row, [&](const CTableCell& cell, int32_t column, int32_t span, bool beginsHere) {
            if (beginsHere) {
                const int32_t rows = cell.GetRowCount();
                text += Markup("<table:table-cell table:style-name='", GetCellStyle(cell, looks), "'",
                               span > 1 ? Markup(" table:number-columns-spanned='", span, "'") : "",
                               rows > 1 ? Markup(" table:number-rows-spanned='", rows, "'") : "", ">");
                AddCellContent(page, looks, cell, looks.GetWidth(column, span));
                text += "</table:table-cell>";
            }
            for (int32_t i = beginsHere ? 1 : 0; i < span; ++i) {
                text += "<table:covered-table-cell/>";
            }
        });
        text += "</table:table-row>";
        text += row + 1 == looks.headRowCount ? "</table:table-header-rows>" : "";
    }
    text += "</table:table>";
}

// The file

void COdtWriter::FinishFile() {
    CloseSection();
    CZipText head;
    head << Markup(XmlHead, "<office:document-content", OdfNamespaces, "><office:automatic-styles>",
                   MakeAutomaticStyles(), MakeListStyles(), "</office:automatic-styles><office:body><office:text>");
    body << "</office:text></office:body></office:document-content>";
    body.Prepend(head);
    zip.Add("content.xml", body);
    zip.AddText("styles.xml", MakeStyleSheet());

    const Export::CDocumentInformation& information = GetParams().information;
    const auto date = [](std::string_view element, const VObj::COptional<VObj::CUnicodeString>& value) {
        return value ? Markup("<", element, ">", MakeIsoDate(*value), "</", element, ">") : "";
    };
    zip.AddText(
        "meta.xml",
        Markup(XmlHead, "<office:document-meta", OdfNamespaces, "><office:meta>",
               MakeOptional("meta:generator", information.producer), MakeOptional("dc:title", information.title),
               MakeOptional("dc:subject", information.subject), MakeOptional("dc:creator", information.author),
               MakeOptional("meta:keyword", information.keywords), date("meta:creation-date", information.creationDate),
               date("dc:date", information.modificationDate), "</office:meta></office:document-meta>"));
    std::string manifest =
        Markup(XmlHead,
               "<manifest:manifest xmlns:manifest='urn:oasis:names:tc:opendocument:xmlns:manifest:1.0' "
               "manifest:version='1.2'><manifest:file-entry manifest:full-path='/' "
               "manifest:media-type='application/vnd.oasis.opendocument.text'/>");
    for (const char* const name : {"content.xml", "styles.xml", "meta.xml"}) {
        manifest += Markup("<manifest:file-entry manifest:full-path='", name, "' manifest:media-type='text/xml'/>");
    }
    for (const std::string& name : pictureNames) {
        manifest += Markup("<manifest:file-entry manifest:full-path='", name, "' manifest:media-type='image/",
                           name.substr(name.rfind('.') + 1), "'/>");
    }
    zip.AddText("META-INF/manifest.xml", manifest + "</manifest:manifest>");
    zip.Finish();
}

}  // namespace OcrExport
