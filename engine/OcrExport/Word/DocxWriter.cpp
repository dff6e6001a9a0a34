#include "OcrExport/Word/DocxWriter.h"

#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Languages.h"
#include "OcrExport/Page/OfficeFonts.h"

namespace OcrExport {

namespace {

using DocumentProcessing::ETurn;
using Kavari::TRtfExportOptions;
using VObj::CRect;
using VObj::CSize;

constexpr std::string_view WordNamespaces =
    " xmlns:w='http://schemas.openxmlformats.org/wordprocessingml/2006/main' "
    "xmlns:r='http://schemas.openxmlformats.org/officeDocument/2006/relationships' "
    "xmlns:wp='http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing' "
    "xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' "
    "xmlns:pic='http://schemas.openxmlformats.org/drawingml/2006/picture'>";
constexpr std::string_view WordType = "application/vnd.openxmlformats-officedocument.wordprocessingml.";

std::string MakeFrame(const CRect& place) {
    return Markup("<w:framePr w:w='", place.right - place.left,
                  "' w:wrap='around' w:vAnchor='page' w:hAnchor='page' w:x='", std::max(place.left, 1), "' w:y='",
                  std::max(place.top, 1), "'/>");
}

std::string MakeBorder(std::string_view side, const CTableLooks& looks, bool isSeen) {
    return Markup("<w:", side, " w:val='", isSeen ? "single" : "none", "' w:sz='4' w:space='0' w:color='",
                  looks.lineColor != Kavari::BlackColor ? MakeColor(looks.lineColor) : "auto", "'/>");
}

std::string MakeBorders(const CTableCell& cell, const CTableLooks& looks) {
    std::string borders;
    for (std::size_t i = 0; i < cell.borders.size(); ++i) {
        borders += cell.borders[i] ? MakeBorder(CellSides[i], looks, true) : "";
    }
    return borders.empty() ? "" : "<w:tcBorders>" + borders + "</w:tcBorders>";
}

std::string MakeStroke(std::string_view side, const CStroke& stroke, int32_t distance = 0) {
    constexpr std::string_view kinds[] = {"single", "dashed", "double"};
    return Markup("<w:", side, " w:val='", kinds[static_cast<std::size_t>(stroke.kind)], "' w:sz='",
                  std::clamp(stroke.width * 2 / 5, 2, 96), "' w:space='", distance / 20, "' w:color='",
                  stroke.color != Kavari::BlackColor ? MakeColor(stroke.color) : "auto", "'/>");
}

std::string MakeFrameLines(const VObj::COptional<CFrame>& frame, std::string_view element,
                           std::string_view attributes = {}) {
    std::string lines;
    for (std::size_t i = 0; frame && i < CellSides.size(); ++i) {
        lines += MakeStroke(CellSides[i], frame->stroke, std::min(frame->GetDistances()[i], CFrame::MostDistance));
    }
    return frame ? Markup("<w:", element, attributes, ">", lines, "</w:", element, ">") : "";
}

std::string MakeAlignment(const CParagraphLooks& looks) {
    using TextLayout::EAlignment;
    return looks.isJustified                       ? "<w:jc w:val='both'/>"
           : looks.alignment == EAlignment::Center ? "<w:jc w:val='center'/>"
           : looks.alignment == EAlignment::Right  ? "<w:jc w:val='right'/>"
                                                   : "";
}

std::string MakeShade(Kavari::CBlockColor ground) {
    return ground != Kavari::NoColor ? Markup("<w:shd w:val='clear' w:color='auto' w:fill='", MakeColor(ground), "'/>")
                                     : "";
}

/// Without what the paragraph's style says already. The order of the elements is fixed.
std::string MakeRunProperties(const TextLayout::CCharParams& params, bool isRightToLeft, std::string_view language = {},
                              const TextLayout::CCharParams& style = {}) {
    std::string properties;
    const auto add = [&](bool isSet, std::string_view element) { properties += isSet ? element : ""; };
    if (!params.fontName.empty() && params.fontName != style.fontName) {
        properties += Markup("<w:rFonts w:ascii='", params.fontName, "' w:hAnsi='", params.fontName, "' w:eastAsia='",
                             params.fontName, "' w:cs='", params.fontName, "'/>");
    }
    add(params.isBold != style.isBold, params.isBold ? "<w:b/><w:bCs/>" : "<w:b w:val='0'/><w:bCs w:val='0'/>");
    add(params.isItalic != style.isItalic, params.isItalic ? "<w:i/><w:iCs/>" : "<w:i w:val='0'/><w:iCs w:val='0'/>");
    add(params.isSmallCapitals, "<w:smallCaps/>");
    add(params.isStruckOut, "<w:strike/>");
    if (params.textColor != style.textColor) {
        properties += Markup("<w:color w:val='",
                             params.textColor != Kavari::NoColor ? MakeColor(params.textColor) : "auto", "'/>");
    }
    if (params.spacing != 0) {
        properties += Markup("<w:spacing w:val='", params.spacing, "'/>");
    }
    if (params.scaling != 1000) {
        properties += Markup("<w:w w:val='", std::clamp(params.scaling / 10, 1, 600), "'/>");
    }
    if (params.size > 0 && params.size != style.size) {
        const int32_t halfPoints = std::max(params.size / 10, 2);
        properties += Markup("<w:sz w:val='", halfPoints, "'/><w:szCs w:val='", halfPoints, "'/>");
    }
    add(params.isUnderlined, "<w:u w:val='single'/>");
    properties += MakeShade(params.backgroundColor);
    add(params.isSubscript, "<w:vertAlign w:val='subscript'/>");
    add(params.isSuperscript && !params.isSubscript, "<w:vertAlign w:val='superscript'/>");
    add(isRightToLeft, "<w:rtl/>");
    add(!language.empty(), Markup("<w:lang w:val='", language, "'/>"));
    return properties.empty() ? "" : "<w:rPr>" + properties + "</w:rPr>";
}

/// For the programs' dictionaries.
std::string MakeLanguage(const VObj::COptional<CLocale>& locale) {
    std::string language;
    for (const char* const script : {"val", "eastAsia", "bidi"}) {
        language += locale ? Markup(" w:", script, "='", locale->language, "-", locale->country, "'") : "";
    }
    return language.empty() ? language : "<w:lang" + language + "/>";
}

/// Line ends, tabs and hyphens that are only seen at a line's end are elements.
std::string MakeRunText(VObj::CUnicodeStringView text, std::string_view element = "w:t") {
    std::string elements;
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t end = std::min(text.find_first_of(u"\n\t\u00AD", from), text.size());
        if (end > from) {
            elements +=
                Markup("<", element, " xml:space='preserve'>", text.substr(from, end - from), "</", element, ">");
        }
        if (end < text.size()) {
            elements += text[end] == u'\n' ? "<w:br/>" : text[end] == u'\t' ? "<w:tab/>" : "<w:softHyphen/>";
        }
        from = end + 1;
    }
    return elements;
}

}  // namespace

CDocxWriter::CDocxWriter(const Params& wordParams, const CWriterTools& writerTools)
    : CWordWriter(wordParams, writerTools),
      allowedFonts(Fonts::GetAllowedFonts(wordParams.fonts)),
      zip(writerTools.file) {
    body << XmlHead << "<w:document" << WordNamespaces << "<w:body>";
    for (const Export::CIntroParagraph& paragraph : wordParams.introPage) {
        tail += "<w:p>";
        for (const Export::CIntroRun& run : paragraph) {
            TextLayout::CCharParams looks;
            looks.fontName = run.fontName;
            looks.size = run.fontSize * 10;
            looks.isBold = run.isBold;
            tail += Markup("<w:r>", MakeRunProperties(looks, false, FindLanguageCode(run.languageId)),
                           MakeRunText(run.text), "</w:r>");
        }
        tail += "</w:p>";
    }
    if (!wordParams.introPage.empty()) {
        nextBreak = "<w:r><w:br w:type='page'/></w:r>";
    }
}

void CDocxWriter::BeginSection(const CSectionLooks& looks) {
    if (GetSection()) {
        CloseSection();
        const std::string last = MakeSection(*GetSection());
        tail.insert(sectionPlace, last);
        BeginNext();
        nextBreak.clear();
    }
    leftMargin = looks.margins.left;
}

std::string CDocxWriter::MakeNoteNumbering() const {
    const CNoteNumbering& numbering = GetNoteNumbering();
    return numbering.isByPage    ? "<w:footnotePr><w:numRestart w:val='eachPage'/></w:footnotePr>"
           : numbering.first > 1 ? Markup("<w:footnotePr><w:numStart w:val='", numbering.first, "'/></w:footnotePr>")
                                 : "";
}

/// Only titles can differ on the first page. Where its text begins higher or lower, blank room below the titles of the
/// others, or its own, makes up for it.
std::string CDocxWriter::MakeSection(const CSectionLooks& looks) {
    const CRect& margins = looks.margins;
    const CSectionLooks::CPageLooks first = looks.GetFirstPage();
    const CSectionLooks::CPageLooks others = looks.GetOtherPages();
    constexpr int32_t nearly = 60;
    const bool isDifferent = std::abs(first.top - others.top) > nearly || !AreAlike(first.header, others.header) ||
                             !AreAlike(first.footer, others.footer);
    const int32_t top = isDifferent ? std::min(first.top, others.top) : others.top;
    const auto getDistance = [](const CRunningTitles& own, const CRunningTitles& other) {
        return own.lines.empty()     ? other.distance
               : other.lines.empty() ? own.distance
                                     : std::min(own.distance, other.distance);
    };
    const int32_t above = getDistance(first.header, others.header);
    const int32_t below = getDistance(first.footer, others.footer);
    std::string allTitles;
    if (isDifferent) {
        allTitles = MakeTitles(looks, first.header, true, "first", above, first.top - top);
        allTitles += MakeTitles(looks, first.footer, false, "first", below);
    }
    const CSectionLooks::CPageLooks& usual = isDifferent ? others : first;
    allTitles += MakeTitles(looks, usual.header, true, "default", above, isDifferent ? others.top - top : 0);
    allTitles += MakeTitles(looks, usual.footer, false, "default", below);
    std::string written = Markup(
        "<w:sectPr>", allTitles, MakeNoteNumbering(), "<w:type w:val='", looks.beginsPage ? "nextPage" : "continuous",
        "'/><w:pgSz w:w='", looks.paper.width, "' w:h='", looks.paper.height, "'",
        looks.paper.width > looks.paper.height ? " w:orient='landscape'" : "", "/><w:pgMar w:top='", top, "' w:right='",
        margins.right, "' w:bottom='", margins.bottom, "' w:left='", margins.left, "' w:header='", above,
        "' w:footer='", below, "' w:gutter='0'/>", MakeFrameLines(looks.frame, "pgBorders", " w:offsetFrom='text'"));
    const int32_t number = std::max(looks.header.pageNumber, looks.footer.pageNumber);
    if (number >= 0 && looks.beginsPage) {
        written += Markup("<w:pgNumType w:start='", number, "'/>");
    }
    if (!looks.columns.empty()) {
        written += Markup("<w:cols w:num='", looks.columns.size(), "' w:equalWidth='0'>");
        for (const CSectionLooks::CColumn& column : looks.columns) {
            written += Markup("<w:col w:w='", column.width, "' w:space='", column.gap, "'/>");
        }
        written += "</w:cols>";
    }
    return written + (isDifferent ? "<w:titlePg/></w:sectPr>" : "</w:sectPr>");
}

std::string CDocxWriter::WriteApart(const std::function<void()>& add) {
    std::string outer = std::exchange(tail, {});
    std::string outerBreak = std::exchange(nextBreak, {});
    const bool wasApart = std::exchange(isApart, true);
    const bool wasInOtherPart = std::exchange(isInOtherPart, true);
    add();
    isInOtherPart = wasInOtherPart;
    isApart = wasApart;
    nextBreak = std::move(outerBreak);
    return std::exchange(tail, std::move(outer));
}

/// A section has the titles of the one before it, unless it names its own: so somebody who changes them does so once.
/// `distance` is the section's, and `room` follows the titles.
std::string CDocxWriter::MakeTitles(const CSectionLooks& looks, const CRunningTitles& running, bool isAbove,
                                    std::string_view pages, int32_t distance, int32_t room) {
    const bool isFirst = pages == "first";
    int32_t noLast = 0;
    int32_t& last = isFirst ? noLast : isAbove ? lastHeader : lastFooter;
    if (running.lines.empty() && last == 0 && room == 0 && !isFirst) {
        return "";
    }
    const std::string_view kind = isAbove ? "header" : "footer";
    const std::string_view element = isAbove ? "w:hdr" : "w:ftr";
    const auto addRoom = [&](int32_t height) {
        tail += Markup("<w:p><w:pPr><w:spacing w:before='0' w:after='0' w:line='", std::max(height, 20),
                       "' w:lineRule='exact'/></w:pPr></w:p>");
    };
    const auto make = [&](const CRunningTitles& lines) {
        const std::string content = WriteApart([&] {
            if (isAbove && !lines.lines.empty() && lines.distance > distance) {
                addRoom(lines.distance - distance);
            }
            AddTitleLines(looks, lines);
            if (room > 0) {
                addRoom(room);
            } else if (lines.lines.empty()) {
                isFirst ? addRoom(0) : void(tail += "<w:p/>");
            }
        });
        return Markup(XmlHead, "<", element, WordNamespaces, content, "</", element, ">");
    };
    // Pages that differ in what programs count have the same titles.
    CRunningTitles uncounted = running;
    for (CParagraph& line : uncounted.lines) {
        std::ranges::for_each(line.runs,
                              [](CRun& run) { run.text = run.counted == ECounted::Nothing ? run.text : u"1"; });
    }
    const auto [known, isNew] = titles.try_emplace(make(uncounted));
    if (isNew) {
        const std::string name = Markup(kind, titles.size(), ".xml");
        known->second = relations.Add(kind, name);
        zip.AddText("word/" + name, make(running));
        types += Markup("<Override PartName='/word/", name, "' ContentType='", WordType, kind, "+xml'/>");
    }
    const bool isOther = std::exchange(last, known->second) != known->second;
    return isOther ? Markup("<w:", kind, "Reference w:type='", pages, "' r:id='r", known->second, "'/>") : "";
}

/// Only the last paragraph of a section holds its looks, so all that stands before the next thing can go.
void CDocxWriter::BeginNext() {
    if (!isApart) {
        body << tail;
        tail.clear();
        sectionPlace = std::string::npos;
        canGoOn = false;
    }
}

/// Frames hold on to a paragraph outside frames, on the same page, and so do the looks of a section.
void CDocxWriter::CloseSection() {
    if (sectionPlace == std::string::npos) {
        AddThinParagraph("");
    }
}

/// One that takes no room.
void CDocxWriter::AddThinParagraph(std::string_view properties, std::string_view indents) {
    BeginNext();
    tail += Markup("<w:p><w:pPr>", properties, "<w:spacing w:before='0' w:after='0' w:line='20' w:lineRule='exact'/>",
                   indents);
    if (!isApart) {
        sectionPlace = tail.size();
    }
    tail += "</w:pPr>" + std::exchange(nextBreak, {}) + "</w:p>";
}

/// For what can't hold one: frames and tables. A border would be seen before the break.
void CDocxWriter::FinishBreak() {
    if (!nextBreak.empty()) {
        AddThinParagraph("");
    }
}

void CDocxWriter::AddBreak(EBreak kind) {
    isPageFull = kind == EBreak::FullPage;
    nextBreak +=
        isPageFull ? "" : Markup("<w:r><w:br w:type='", kind == EBreak::Column ? "column" : "page", "'/></w:r>");
}

/// A paragraph that the end of a column or a page has cut stays one, with the break in it. Answers whether that is so.
bool CDocxWriter::GoOn(const CParagraph& paragraph, const CParagraphLooks& looks) {
    const bool runsOn = !isApart && std::exchange(isPageFull, false);
    if (!paragraph.format.goesOn || (nextBreak.empty() && !runsOn) || !canGoOn) {
        return false;
    }
    tail.resize(tail.rfind("</w:p>"));
    constexpr std::string_view hyphen = "-</w:t></w:r>";
    if (!tail.ends_with(hyphen)) {
        tail += "<w:r><w:t xml:space='preserve'> </w:t></w:r>";
    } else if (runsOn && breaksWord) {
        tail.erase(tail.size() - hyphen.size(), 1);
    }
    tail += std::exchange(nextBreak, {});
    AddRuns(paragraph, looks);
    return true;
}

void CDocxWriter::AddRuns(const CParagraph& paragraph, const CParagraphLooks& looks) {
    const TextLayout::CCharParams style = GetStyleLooks(looks.headingLevel, looks.style);
    for (const CRun& run : paragraph.runs) {
        tail += MakeRun(run, style);
    }
    tail += "</w:p>";
    breaksWord = paragraph.breaksWord;
}

void CDocxWriter::AddParagraph(const CParagraph& paragraph, const CParagraphLooks& looks) {
    if (looks.place) {
        FinishBreak();
    }
    if (GoOn(paragraph, looks)) {
        return;
    }
    BeginNext();
    TakeHeadingColor(paragraph, looks);
    tail += "<w:p><w:pPr>" + MakeStyle(looks);
    if (looks.place) {
        tail += MakeFrame(*looks.place);
    }
    if (looks.item) {
        tail += Markup("<w:numPr><w:ilvl w:val='", looks.item->level, "'/><w:numId w:val='", looks.item->list,
                       "'/></w:numPr>");
    }
    tail += MakeFrameLines(looks.frame, "pBdr") + MakeShade(looks.ground);
    tail += looks.tabs.empty() ? "" : "<w:tabs>";
    for (const CTabStop& tab : looks.tabs) {
        constexpr std::string_view leaders[] = {"", "' w:leader='dot", "' w:leader='underscore"};
        tail += Markup("<w:tab w:val='", tab.kind, leaders[static_cast<std::size_t>(tab.leader)], "' w:pos='",
                       tab.position, "'/>");
    }
    tail += looks.tabs.empty() ? "" : "</w:tabs>";
    tail += IsRightToLeft(paragraph) ? "<w:bidi/>" : "";
    tail += Markup("<w:spacing w:before='", looks.spaceBefore, "' w:after='", looks.spaceAfter, "'");
    tail += looks.lineShare > 0      ? Markup(" w:line='", looks.lineShare * 240 / 100, "' w:lineRule='auto'/>")
            : looks.lineDistance > 0 ? Markup(" w:line='", looks.lineDistance, "' w:lineRule='exact'/>")
                                     : "/>";
    if (looks.indent != 0 || looks.firstLineIndent != 0 || looks.endIndent != 0) {
        tail += Markup("<w:ind w:left='", looks.indent, "' w:right='", looks.endIndent,
                       looks.firstLineIndent < 0 ? "' w:hanging='" : "' w:firstLine='", std::abs(looks.firstLineIndent),
                       "'/>");
    }
    tail += MakeAlignment(looks);
    if (looks.item && !paragraph.runs.empty()) {  // markers look as the end of their paragraph does
        tail += MakeRunProperties(GetLooks(paragraph.runs.front()), false, {},
                                  GetStyleLooks(looks.headingLevel, looks.style));
    }
    if (!isApart && !looks.place) {
        // Programs forget how a paragraph looks that begins with a break and ends its section.
        sectionPlace = nextBreak.empty() ? tail.size() : std::string::npos;
        canGoOn = !paragraph.isAside;
    }
    tail += "</w:pPr>" + std::exchange(nextBreak, {});
    AddRuns(paragraph, looks);
}

std::string CDocxWriter::MakeRun(const CRun& run, const TextLayout::CCharParams& style) {
    if (run.note != nullptr) {
        return MakeNote(run);
    }
    const std::string properties = MakeRunProperties(GetLooks(run), IsRightToLeft(run.text), {}, style);
    const std::string text = run.change != EChange::None ? MakeChangedRun(run, properties)
                                                         : Markup("<w:r>", properties, MakeRunText(run.text), "</w:r>");
    return run.counted != ECounted::Nothing
               ? Markup("<w:fldSimple w:instr='", run.counted == ECounted::Page ? " PAGE " : " NUMPAGES ", "'>", text,
                        "</w:fldSimple>")
           : run.link.empty() || isInOtherPart
               ? text
               : Markup("<w:hyperlink r:id='r", relations.Add("hyperlink", Markup(run.link), true), "'>", text,
                        "</w:hyperlink>");
}

/// Whoever corrects a document is its author.
std::string CDocxWriter::MakeChangedRun(const CRun& run, const std::string& properties) {
    const bool isDeleted = run.change == EChange::Deleted;
    const std::string_view element = isDeleted ? "w:del" : "w:ins";
    return Markup("<", element, " w:id='", ++changeCount, "' w:author='",
                  VObj::CUnicodeStringView(GetParams().information.author), "'><w:r>", properties,
                  MakeRunText(run.text, isDeleted ? "w:delText" : "w:t"), "</w:r></", element, ">");
}

std::string CDocxWriter::MakeNote(const CRun& mark) {
    const CNote& note = *mark.note;
    const auto raise = [&](CRun run) {
        run.params.isSuperscript = true;
        return "<w:r>" + MakeRunProperties(GetLooks(run), false);
    };
    const int32_t id = ++noteCount;
    std::string content = WriteApart([&] {
        for (const CParagraph& paragraph : note.paragraphs) {
            AddParagraph(paragraph, GetNoteLooks(paragraph));
        }
    });
    const std::string sign = IsNumbered(note) ? "" : Markup("<w:t>", VObj::CUnicodeStringView(note.mark), "</w:t>");
    const std::size_t first = content.find("</w:pPr>");
    if (first != content.npos) {
        const CParagraph& beginning = note.paragraphs.front();
        content.insert(first + 8, Markup(raise(beginning.runs.empty() ? mark : beginning.runs.front()),
                                         sign.empty() ? "<w:footnoteRef/>" : sign,
                                         "</w:r><w:r><w:t xml:space='preserve'> </w:t></w:r>"));
    }
    notes += Markup("<w:footnote w:id='", id, "'>", content, "</w:footnote>");
    return Markup(raise(mark), "<w:footnoteReference w:id='", id, sign.empty() ? "'/>" : "' w:customMarkFollows='1'/>",
                  sign, "</w:r>");
}

std::string CDocxWriter::MakeStyle(const CParagraphLooks& looks) {
    if (looks.headingLevel > 0) {
        return Markup("<w:pStyle w:val='Heading", looks.headingLevel, "'/>");
    }
    if (looks.style.IsNull()) {
        return "";
    }
    return Markup("<w:pStyle w:val='Style", GetStyleNumber(looks.style), "'/>");
}

/// Nearly white letters need the ground that they stand on, which a style doesn't give.
void CDocxWriter::TakeHeadingColor(const CParagraph& paragraph, const CParagraphLooks& looks) {
    if (looks.headingLevel > 0 && !paragraph.runs.empty()) {
        constexpr uint8_t nearlyWhite = 50;
        const Kavari::CBlockColor color = GetLooks(paragraph.runs.front()).textColor;
        headingColors.try_emplace(looks.headingLevel, color.Darkness() < nearlyWhite ? Kavari::NoColor : color);
    }
}

/// The face, size, weight and colour of the style that `MakeStyle` names.
TextLayout::CCharParams CDocxWriter::GetStyleLooks(int32_t headingLevel, const VObj::CGuid& id) const {
    using TextLayout::ECharParam;
    using TextLayout::EStyleRole;
    const TextLayout::IStyleCollection* const styles = GetTools().styles;
    TextLayout::CCharParams found;
    if (styles == nullptr || IsPlain() || !Has(TRtfExportOptions::WriteStyles)) {
        return found;
    }
    const bool isNamed = headingLevel == 0 && !id.IsNull();
    auto style = styles->FindParagraphStyle(isNamed ? id : styles->GetDefaultStyleId());
    for (int32_t i = 0; headingLevel > 0 && i < styles->GetCount(); ++i) {
        const TextLayout::CParagraphStyle heading = styles->GetAt(i);
        if (heading.role == EStyleRole::Heading && std::clamp(heading.level, 1, 9) == headingLevel) {
            style = heading;
            break;
        }
    }
    if (style) {
        found.Take(style->params, {ECharParam::FontName, ECharParam::Size, ECharParam::Bold, ECharParam::Italic});
        UseOfficeFont(found, allowedFonts);
        const auto color = headingColors.find(headingLevel);
        found.textColor = color != headingColors.end() ? color->second : Kavari::NoColor;
    }
    return found;
}

/// A cell that spans rows is written once in each of them; all but the first say that they continue it.
void CDocxWriter::AddTable(const CPage& page, const CBlock& table, const CTableLooks& looks) {
    if (looks.place) {
        AddThinParagraph("");  // behind a frame some programs put the table onto the page before
    }
    FinishBreak();
    BeginNext();
    tail += "<w:tbl><w:tblPr>";
    if (looks.place) {
        // Some programs forget the places of low tables, unless they are counted from the margin.
        const int32_t left = looks.place->left - leftMargin;
        tail += Markup("<w:tblpPr w:vertAnchor='page' w:horzAnchor='margin' w:tblpX='", left != 0 ? left : 1,
                       "' w:tblpY='", std::max(looks.place->top, 1), "'/>");
    }
    // Columns are told from left to right. Unless that is said, some programs turn the tables of texts from the right.
    tail += "<w:bidiVisual w:val='off'/><w:tblW w:w='0' w:type='auto'/>";
    tail += looks.left > 0 ? Markup("<w:tblInd w:w='", looks.left, "' w:type='dxa'/>") : "";
    tail += "<w:tblBorders>";
    for (const char* const side : {"top", "left", "bottom", "right", "insideH", "insideV"}) {
        tail += MakeBorder(side, looks, looks.hasLines);
    }
    tail +=
        Markup("</w:tblBorders><w:tblLayout w:type='fixed'/><w:tblCellMar><w:left w:w='", looks.padding,
               "' w:type='dxa'/><w:right w:w='", looks.padding, "' w:type='dxa'/></w:tblCellMar></w:tblPr><w:tblGrid>");
    for (const int32_t width : looks.widths) {
        tail += Markup("<w:gridCol w:w='", width, "'/>");
    }
    tail += "</w:tblGrid>";
    const CTableGrid grid(table);
    const CTableCell nothing{};
    const bool wasApart = std::exchange(isApart, true);
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        tail += Markup("<w:tr><w:trPr><w:trHeight w:val='", looks.heights[static_cast<std::size_t>(row)],
                       row < looks.headRowCount ? "'/><w:tblHeader/></w:trPr>" : "'/></w:trPr>");
        grid.ForEachCell(row, [&](const CTableCell& cell, int32_t column, int32_t span, bool beginsHere) {
            const int32_t width = looks.GetWidth(column, span);
            tail += Markup("<w:tc><w:tcPr><w:tcW w:w='", width, "' w:type='dxa'/>");
            tail += span > 1 ? Markup("<w:gridSpan w:val='", span, "'/>") : "";
            tail += cell.GetRowCount() <= 1 ? ""
                    : beginsHere            ? "<w:vMerge w:val='restart'/>"
                                            : "<w:vMerge w:val='continue'/>";
            tail += looks.hasLines ? "" : MakeBorders(cell, looks);
            tail += MakeShade(cell.ground);
            tail += cell.content.turn == ETurn::Clockwise          ? "<w:textDirection w:val='btLr'/>"
                    : cell.content.turn == ETurn::CounterClockwise ? "<w:textDirection w:val='tbRl'/>"
                                                                   : "";
            tail += "</w:tcPr>";
            AddCellContent(page, looks, beginsHere ? cell : nothing, width);
            tail += "</w:tc>";
        });
        tail += "</w:tr>";
    }
    tail += "</w:tbl>";
    isApart = wasApart;
    AddThinParagraph("");  // tables that touch become one
    // Where that paragraph ends the section, office programs forget the table's place, or move it to the next page when
    // it is the last of a column.
    sectionPlace = std::string::npos;
}

void CDocxWriter::AddPicture(const CPackedPicture& picture, CSize size, const CPosition& position) {
    const CPlace& place = position.place;
    const std::string name = Markup("media/picture", relations.GetCount() + 1, ".", picture.type);
    zip.AddPlain("word/" + name, picture.GetText());
    const int32_t id = relations.Add("image", name);
    const std::string extent =
        Markup(" cx='", size.width * MeasuresPerTwip, "' cy='", size.height * MeasuresPerTwip, "'/>");
    const std::string content = Markup(
        "<wp:docPr id='", id, "' name='Picture ", id,
        "'/><a:graphic><a:graphicData uri='http://schemas.openxmlformats.org/drawingml/2006/picture'><pic:pic>"
        "<pic:nvPicPr><pic:cNvPr id='",
        id, "' name='Picture ", id, "'/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill><a:blip r:embed='r", id,
        "'/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr><a:xfrm><a:off x='0' y='0'/><a:ext", extent,
        "</a:xfrm><a:prstGeom prst='rect'><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData></a:graphic>");
    BeginNext();
    tail +=
        Markup("<w:p><w:pPr><w:spacing w:before='0' w:after='0'", place ? " w:line='20' w:lineRule='exact'/>" : "/>");
    tail += !place && position.left > 0 ? Markup("<w:ind w:left='", position.left, "'/>") : "";
    tail += Markup("</w:pPr>", std::exchange(nextBreak, {}), "<w:r><w:drawing>");
    if (place) {
        tail += Markup(
            "<wp:anchor distT='0' distB='0' distL='57150' distR='57150' simplePos='0' relativeHeight='0' behindDoc='",
            position.isInText ? 0 : 1,
            "' locked='0' layoutInCell='1' allowOverlap='1'><wp:simplePos x='0' y='0'/><wp:positionH "
            "relativeFrom='page'><wp:posOffset>",
            place->left * MeasuresPerTwip,
            "</wp:posOffset></wp:positionH><wp:positionV relativeFrom='page'><wp:posOffset>",
            place->top * MeasuresPerTwip, "</wp:posOffset></wp:positionV><wp:extent", extent,
            position.isInText ? "<wp:wrapSquare wrapText='largest'/>" : "<wp:wrapNone/>", content, "</wp:anchor>");
    } else {
        tail +=
            Markup("<wp:inline distT='0' distB='0' distL='0' distR='0'><wp:extent", extent, content, "</wp:inline>");
    }
    tail += "</w:drawing></w:r></w:p>";  // no paragraph to end a section: some programs add a page then
}

void CDocxWriter::AddSeparator(CSize size, const CPosition& position, const CStroke& stroke) {
    // The border of an empty paragraph.
    const CPlace& place = position.place;
    FinishBreak();
    std::string properties;
    if (place) {
        properties = Markup("<w:framePr w:w='", std::max(size.width, 20), "' w:h='", std::max(size.height, 20),
                            "' w:hRule='exact' w:wrap='around' w:vAnchor='page' w:hAnchor='page' w:x='",
                            std::max(place->left, 1), "' w:y='", std::max(place->top, 1), "'/>");
    }
    const std::string_view side = size.height > size.width ? "left" : "top";
    AddThinParagraph(Markup(properties, "<w:pBdr>", MakeStroke(side, stroke), "</w:pBdr>"),
                     place ? "" : Markup("<w:ind w:left='", position.left, "' w:right='", position.right, "'/>"));
    sectionPlace = place ? std::string::npos : sectionPlace;
}

/// Headings have styles that word processors know, for their tables of contents.
std::string CDocxWriter::MakeStyleSheet() {
    const VObj::CUnicodeString& font = GetParams().plainTextFont;
    const TextLayout::CCharParams usual = GetStyleLooks(0, {});
    const auto makeLooks = [&](int32_t headingLevel, const VObj::CGuid& id) {
        return MakeRunProperties(GetStyleLooks(headingLevel, id), false, {}, usual);
    };
    std::string sheet =
        Markup("<w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii='", font, "' w:hAnsi='", font, "' w:eastAsia='",
               font, "' w:cs='", font, "'/><w:sz w:val='20'/><w:szCs w:val='20'/>", MakeLanguage(FindLocale()),
               "</w:rPr></w:rPrDefault><w:pPrDefault><w:pPr><w:widowControl/></w:pPr></w:pPrDefault></w:docDefaults>"
               "<w:style w:type='paragraph' w:default='1' w:styleId='Normal'><w:name w:val='Normal'/>",
               MakeRunProperties(usual, false), "</w:style>");
    for (int32_t level = 1; level <= 9; ++level) {
        sheet += Markup("<w:style w:type='paragraph' w:styleId='Heading", level, "'><w:name w:val='heading ", level,
                        "'/><w:basedOn w:val='Normal'/><w:pPr><w:keepNext/><w:outlineLvl w:val='", level - 1,
                        "'/></w:pPr>", makeLooks(level, {}), "</w:style>");
    }
    for (const VObj::CGuid& id : GetNamedStyles()) {
        sheet += Markup("<w:style w:type='paragraph' w:customStyle='1' w:styleId='Style", GetStyleNumber(id),
                        "'><w:name w:val='", GetStyleName(id), "'/><w:basedOn w:val='Normal'/>", makeLooks(0, id),
                        "</w:style>");
    }
    return sheet;
}

/// Each list has a numbering of its own, so that it begins as it did on the page.
std::string CDocxWriter::MakeNumbering() const {
    const VObj::CArray<CListItem>& known = GetLists();
    std::string numbering;
    for (std::size_t i = 0; i < known.size(); ++i) {
        const CListItem& item = known[i];
        constexpr std::string_view formats[] = {"bullet", "decimal", "lowerLetter", "upperLetter"};
        const bool isBullet = item.numbering == ENumbering::Bullets;
        numbering += Markup("<w:abstractNum w:abstractNumId='", i, "'><w:lvl w:ilvl='", item.level,
                            "'><w:start w:val='", item.number, "'/><w:numFmt w:val='",
                            formats[static_cast<int32_t>(item.numbering)], "'/><w:lvlText w:val='",
                            VObj::CUnicodeStringView(item.before), isBullet ? "" : Markup("%", item.level + 1),
                            VObj::CUnicodeStringView(item.after), "'/><w:lvlJc w:val='left'/></w:lvl></w:abstractNum>");
    }
    for (std::size_t i = 0; i < known.size(); ++i) {
        numbering += Markup("<w:num w:numId='", i + 1, "'><w:abstractNumId w:val='", i, "'/></w:num>");
    }
    return numbering;
}

void CDocxWriter::FinishFile() {
    CloseSection();
    const std::string last = MakeSection(*GetSection());
    body << tail << last << "</w:body></w:document>";
    zip.Add("word/document.xml", body);
    const auto addPart = [&](std::string_view name, std::string_view element, std::string_view content) {
        relations.Add(name, Markup(name, ".xml"));
        zip.AddText(Markup("word/", name, ".xml"),
                    Markup(XmlHead, "<w:", element, WordNamespaces, content, "</w:", element, ">"));
        types += Markup("<Override PartName='/word/", name, ".xml' ContentType='", WordType, name, "+xml'/>");
    };
    addPart("styles", "styles", MakeStyleSheet());
    // Without a version programs take the file for one of 2007.
    addPart("settings", "settings",
            Markup(Has(TRtfExportOptions::WordsAutoHyphenation) ? "<w:autoHyphenation/>" : "",
                   "<w:compat><w:compatSetting w:name='compatibilityMode' "
                   "w:uri='http://schemas.microsoft.com/office/word' w:val='15'/></w:compat>"));
    if (!GetLists().empty()) {
        addPart("numbering", "numbering", MakeNumbering());
    }
    if (!notes.empty()) {
        const std::string separators =
            "<w:footnote w:type='separator' w:id='-1'><w:p><w:r><w:separator/></w:r></w:p></w:footnote>"
            "<w:footnote w:type='continuationSeparator' w:id='0'><w:p><w:r><w:continuationSeparator/></w:r></w:p>"
            "</w:footnote>";
        addPart("footnotes", "footnotes", separators + notes);
    }
    zip.AddText("word/_rels/document.xml.rels", relations.MakeFile());
    AddOfficeFrame(zip, "word/document.xml", Markup(WordType, "document.main+xml"), types, GetParams().information);
    zip.Finish();
}

}  // namespace OcrExport
