#include "OcrExport/Word/DocxWriter.h"

#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Languages.h"
#include "OcrExport/Word/DocxMarkup.h"
#include "OcrExport/Word/SmallPictures.h"

namespace OcrExport {

using Kavari::TRtfExportOptions;
using VObj::CSize;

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

std::string CDocxWriter::WriteApart(const std::function<void()>& add) {
    std::string outer = std::exchange(tail, {});
    std::string outerBreak = std::exchange(nextBreak, {});
    const std::size_t outerSectionPlace = sectionPlace;
    const bool wasApart = std::exchange(isApart, true);
    const bool wasInOtherPart = std::exchange(isInOtherPart, true);
    add();
    isInOtherPart = wasInOtherPart;
    isApart = wasApart;
    sectionPlace = outerSectionPlace;
    nextBreak = std::move(outerBreak);
    return std::exchange(tail, std::move(outer));
}

/// Only the last paragraph of a section holds its looks, so all that stands before the next thing can go.
void CDocxWriter::BeginNext() {
    if (!isApart) {
        if (heldSections.empty()) {
            body << tail;
        } else {
            held += tail;
        }
        tail.clear();
        constexpr std::size_t most = 1'000'000;  // a hundred pages know what the others look like
        if (held.size() > most) {
            WriteHeldSections();
        }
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

/// A paragraph that the end of a page has cut stays one, unless there is a break: programs forget how the half behind
/// that looks, and columns differ. Answers whether that is so.
bool CDocxWriter::GoOn(const CParagraph& paragraph, const CParagraphLooks& looks) {
    const bool runsOn = !isApart && std::exchange(isPageFull, false);
    if (!runsOn || !paragraph.format.goesOn || !canGoOn) {
        return false;
    }
    tail.resize(tail.rfind("</w:p>"));
    constexpr std::string_view hyphen = "-</w:t></w:r>";
    if (!tail.ends_with(hyphen)) {
        tail += "<w:r><w:t xml:space='preserve'> </w:t></w:r>";
    } else if (breaksWord) {
        tail.erase(tail.size() - hyphen.size(), 1);
    }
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

/// How the end of a paragraph looks: the markers of lists do as that does, but numbers may be bold alone and stand on
/// the line also beside a raised one, and a line is as high as it is.
std::string CDocxWriter::MakeEnd(const CParagraph& paragraph, const CParagraphLooks& looks) const {
    if (paragraph.runs.empty()) {
        return "";
    }
    const TextLayout::CCharParams style = GetStyleLooks(looks.headingLevel, looks.style);
    TextLayout::CCharParams end = GetLooks(looks.item ? paragraph.runs.front() : paragraph.runs.back());
    end.isSuperscript = end.isSuperscript && !looks.item;
    end.isBold = looks.item && looks.item->numbering != ENumbering::Bullets ? looks.item->isBold : end.isBold;
    return looks.item || (looks.lineShare > 0 && end.size != style.size) ? MakeRunProperties(end, false, {}, style)
                                                                         : "";
}

/// A frame of its own, which the lines run around. Answers with the rest of the paragraph.
CParagraph CDocxWriter::AddInitial(CParagraph paragraph, const CParagraphLooks& looks) {
    FinishBreak();
    BeginNext();
    tail += Markup("<w:p><w:pPr><w:keepNext/><w:framePr w:dropCap='drop' w:lines='", looks.initialLines,
                   "' w:wrap='around' w:vAnchor='text' w:hAnchor='text'/><w:spacing w:before='0' w:after='0' w:line='",
                   looks.initialLines * looks.lineDistance,
                   "' w:lineRule='exact'/><w:textAlignment w:val='baseline'/></w:pPr>",
                   MakeRun(paragraph.runs.front(), GetStyleLooks(0, {})), "</w:p>");
    paragraph.runs.erase(paragraph.runs.begin());
    return paragraph;
}

void CDocxWriter::AddParagraph(const CParagraph& paragraph, const CParagraphLooks& looks) {
    if (looks.initialLines > 0) {
        CParagraphLooks others = looks;
        others.initialLines = 0;
        AddParagraph(AddInitial(paragraph, looks), others);
        return;
    }
    if (looks.place) {
        FinishBreak();
    }
    if (GoOn(paragraph, looks)) {
        return;
    }
    BeginNext();
    TakeHeadingColor(paragraph, looks);
    tail +=
        "<w:p><w:pPr>" + MakeStyle(looks) + (std::exchange(keepsNext, false) || looks.isRoom ? "<w:keepNext/>" : "");
    if (looks.place) {
        tail += MakeFrame(*looks.place);
    }
    if (looks.item) {
        tail += Markup("<w:numPr><w:ilvl w:val='", looks.item->level, "'/><w:numId w:val='", looks.item->list,
                       "'/></w:numPr>");
    }
    tail += MakeFrameLines(looks.frame, "pBdr") + MakeShade(looks.ground);
    tail += MakeTabs(looks.tabs);
    tail += IsRightToLeft(paragraph) ? "<w:bidi/>" : "";
    tail += MakeRoom(looks) + MakeAlignment(looks);
    tail += MakeEnd(paragraph, looks);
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
    if (run.picture != nullptr) {
        std::string picture = MakePicture(run.picture->packed, run.picture->size);
        if (const int32_t halfPoints = run.picture->depth / 10; halfPoints > 0) {
            picture.insert(std::string_view("<w:r>").size(),
                           Markup("<w:rPr><w:position w:val='", -halfPoints, "'/></w:rPr>"));
        }
        return picture;
    }
    const TextLayout::CCharParams looks = GetLooks(run);
    fonts.insert(looks.fontName.empty() ? style.fontName : looks.fontName);
    const std::string properties = MakeRunProperties(looks, IsRightToLeft(run.text), {}, style);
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

/// Some programs write a note's own sign by themselves, and show it twice if it is typed there, but not if it is a
/// symbol.
static std::string MakeSymbols(const CRun& look, VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView usual = u"Times New Roman";
    std::string symbols;
    for (const char16_t letter : text) {
        symbols +=
            Markup("<w:sym w:font='", look.params.fontName.empty() ? usual : look.params.fontName, "' w:char='",
                   MakeHex(static_cast<uint8_t>(letter >> 8)), MakeHex(static_cast<uint8_t>(letter & 0xFF)), "'/>");
    }
    return symbols;
}

std::string CDocxWriter::MakeNote(const CRun& mark) {
    const CNote& note = *mark.note;
    const auto raise = [&](CRun run) {
        run.params.isSuperscript = true;
        std::string properties = MakeRunProperties(GetLooks(run), false);
        // Some programs raise a note's own number only by this style.
        properties.insert(std::string_view("<w:rPr>").size(), "<w:rStyle w:val='FootnoteReference'/>");
        return "<w:r>" + properties;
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
        const CRun& look = beginning.runs.empty() ? mark : beginning.runs.front();
        content.insert(first + 8, Markup(raise(look), sign.empty() ? "<w:footnoteRef/>" : MakeSymbols(look, note.mark),
                                         "</w:r><w:r><w:t xml:space='preserve'> </w:t></w:r>"));
    }
    notes += Markup("<w:footnote w:id='", id, "'>", content, "</w:footnote>");
    return Markup(raise(mark), "<w:footnoteReference w:id='", id, sign.empty() ? "'/>" : "' w:customMarkFollows='1'/>",
                  sign, "</w:r>");
}

void CDocxWriter::AddTable(const CPage& page, const CBlock& table, const CTableLooks& looks) {
    if (looks.place) {
        AddThinParagraph("");  // behind a frame some programs put the table onto the page before
    }
    FinishBreak();
    BeginNext();
    tail += "<w:tbl>" + MakeTableProperties(looks, leftMargin);
    const CTableGrid grid(table);
    const CTableCell nothing{};
    const bool wasApart = std::exchange(isApart, true);
    // Some programs put no more than some forty rows onto a page, unless there are pairs that stay together.
    constexpr int32_t many = 40;
    const bool hasPairs = grid.GetRowCount() > many && looks.headRowCount == 0;
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        keepsNext = hasPairs && row % 2 == 1 && row + 1 < grid.GetRowCount();
        tail += Markup("<w:tr><w:trPr><w:trHeight w:val='", looks.heights[static_cast<std::size_t>(row)],
                       row < looks.headRowCount ? "'/><w:tblHeader/></w:trPr>" : "'/></w:trPr>");
        grid.ForEachCell(row, [&](const CTableCell& cell, int32_t column, int32_t span, bool beginsHere) {
            const int32_t width = looks.GetWidth(column, span);
            tail += "<w:tc>" + MakeCellProperties(cell, looks, width, span,
                                                  {beginsHere, cell.GetRowCount() <= 1 || row + 1 == cell.grid.bottom});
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

static std::string GetPictureName(int32_t number, const CPackedPicture& picture) {
    return Markup("media/picture", number, ".", picture.type);
}

/// Answers its number.
int32_t CDocxWriter::AddPictureFile(const CPackedPicture& picture) {
    int32_t number = pictureCount + 1;
    if (isInOtherPart) {
        number = titlePictures.try_emplace(std::string(picture.GetText()), number).first->second;
    }
    if (number > pictureCount) {
        pictureCount = number;
        zip.AddPlain("word/" + GetPictureName(number, picture), picture.GetText());
    }
    return number;
}

/// A run with a picture: one that stands there like a letter, unless an anchor says where it stands.
std::string CDocxWriter::MakePicture(const CPackedPicture& picture, CSize size, std::string_view anchor,
                                     std::string_view wrapping) {
    const int32_t id = AddPictureFile(picture);
    const int32_t relation = relations.Add("image", GetPictureName(id, picture));
    const std::string extent =
        Markup(" cx='", size.width * MeasuresPerTwip, "' cy='", size.height * MeasuresPerTwip, "'/>");
    const std::string content = Markup(
        "<wp:docPr id='", id, "' name='Picture ", id,
        "'/><a:graphic><a:graphicData uri='http://schemas.openxmlformats.org/drawingml/2006/picture'><pic:pic>"
        "<pic:nvPicPr><pic:cNvPr id='",
        id, "' name='Picture ", id, "'/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill><a:blip r:embed='r", relation,
        "'/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr><a:xfrm><a:off x='0' y='0'/><a:ext", extent,
        "</a:xfrm><a:prstGeom prst='rect'><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData></a:graphic>");
    const bool isInline = anchor.empty();
    return Markup("<w:r><w:drawing>", isInline ? "<wp:inline distT='0' distB='0' distL='0' distR='0'>" : anchor,
                  "<wp:extent", extent, wrapping, content, isInline ? "</wp:inline>" : "</wp:anchor>",
                  "</w:drawing></w:r>");
}

void CDocxWriter::AddPicture(const CPackedPicture& picture, CSize size, const CPosition& position) {
    const CPlace& place = position.place;
    std::string anchor;
    if (place) {
        anchor = Markup(
            "<wp:anchor distT='0' distB='0' distL='57150' distR='57150' simplePos='0' relativeHeight='0' behindDoc='",
            position.isInText || position.isOverText ? 0 : 1,
            "' locked='0' layoutInCell='1' allowOverlap='1'><wp:simplePos x='0' y='0'/><wp:positionH "
            "relativeFrom='page'><wp:posOffset>",
            place->left * MeasuresPerTwip, "</wp:posOffset></wp:positionH><wp:positionV relativeFrom='",
            position.isInText ? "paragraph" : "page", "'><wp:posOffset>",
            (position.isInText ? position.fromText : place->top) * MeasuresPerTwip, "</wp:posOffset></wp:positionV>");
    }
    if (position.isInText) {
        FinishBreak();
    }
    const std::string_view wrapping = !place              ? ""
                                      : position.isInText ? "<wp:wrapSquare wrapText='largest'/>"
                                                          : "<wp:wrapNone/>";
    const std::string run = MakePicture(picture, size, anchor, wrapping);
    constexpr std::string_view end = "</w:p>";
    if (place && nextBreak.empty() && tail.ends_with(Markup("</wp:anchor></w:drawing></w:r>", end))) {
        tail.insert(tail.size() - end.size(), run);  // many paragraphs would move the texts below them down
        return;
    }
    BeginNext();
    tail +=
        Markup("<w:p><w:pPr><w:spacing w:before='0' w:after='0'", place ? " w:line='20' w:lineRule='exact'/>" : "/>");
    tail += !place && position.left > 0 ? Markup("<w:ind w:left='", position.left, "'/>") : "";
    tail += Markup("</w:pPr>", std::exchange(nextBreak, {}), run,
                   "</w:p>");  // no paragraph to end a section: some programs add a page then
}

/// Behind texts. Its place is one on the paper, or begins as high as the paragraph that holds it.
static std::string MakeRectangle(const CRect& place, std::string_view from, std::string_view looks,
                                 std::string_view content = "") {
    return Markup("<w:r><w:pict><v:rect style='position:absolute;margin-left:", InPoints(place.left),
                  ";margin-top:", InPoints(place.top), ";width:", InPoints(place.right - place.left),
                  ";height:", InPoints(place.bottom - place.top),
                  ";z-index:-1;mso-position-horizontal-relative:page;mso-position-vertical-relative:", from, "'", looks,
                  ">", content, "</v:rect></w:pict></w:r>");
}

static std::string MakeFill(Kavari::CBlockColor color) {
    return color != Kavari::NoColor ? Markup(" fillcolor='#", MakeColor(color), "'") : " filled='f'";
}

/// As shapes, since a picture would have to belong to each header that has it.
void CDocxWriter::AddStripes(const VObj::CArray<CPageGround>& stripes) {
    tail += "<w:p><w:pPr><w:spacing w:before='0' w:after='0' w:line='20' w:lineRule='exact'/></w:pPr>";
    for (const auto& [rect, color] : stripes) {
        tail += MakeRectangle(rect, "page", MakeFill(color) + " stroked='f'");
    }
    tail += "</w:p>";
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
    if (!isApart) {  // office programs forget an empty paragraph that ends a section
        sectionPlace = std::string::npos;
    }
}

void CDocxWriter::AddBox(const CRect& place, const VObj::COptional<CStroke>& line, Kavari::CBlockColor ground) {
    constexpr std::string_view kinds[] = {"", "<v:stroke dashstyle='dash'/>", "<v:stroke linestyle='thinThin'/>"};
    const std::string stroke =
        line ? Markup(" strokecolor='#", MakeColor(line->color), "' strokeweight='", InPoints(line->width), "'")
             : " stroked='f'";
    nextBreak += MakeRectangle(place, "text", MakeFill(ground) + stroke,
                               line ? kinds[static_cast<std::size_t>(line->kind)] : "");
    AddThinParagraph("");
    sectionPlace = std::string::npos;
}

void CDocxWriter::FinishFile() {
    CloseSection();
    WriteHeldSections();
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
    std::string entries;
    for (const VObj::CUnicodeString& font : fonts) {
        entries += font.empty() ? "" : MakeFontEntry(font);
    }
    addPart("fontTable", "fonts", entries);
    // Without a version programs take the file for one of 2007.
    addPart("settings", "settings",
            Markup(Has(TRtfExportOptions::WordsAutoHyphenation) ? "<w:autoHyphenation/>" : "",
                   hasFacingPages ? "<w:evenAndOddHeaders/>" : "",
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
