#include "OcrExport/Word/RtfWriter.h"

#include "OcrExport/Files/Dates.h"
#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Initials.h"
#include "OcrExport/Page/OfficeFonts.h"
#include "OcrExport/Word/SmallPictures.h"

namespace OcrExport {

namespace {

using DocumentProcessing::ETurn;
using VObj::CRect;
using VObj::CSize;

/// Headings have the styles up to this one, and named styles those behind it.
constexpr int32_t LastRtfHeading = 9;

constexpr std::string_view RtfParagraphEnd = "\\par\n";

/// One that takes no room.
constexpr std::string_view ThinRtfParagraph = "\\pard\\plain\\sl-20\\slmult0\\fs2\\par\n";

std::string MakeRtfBreak(std::string_view word) {
    return Markup("\\pard\\plain\\sl-20\\slmult0\\fs2", word, RtfParagraphEnd);
}

/// Everything but plain letters is written as numbers, with a mark for readers that don't know them.
std::string MakeRtfText(VObj::CUnicodeStringView text) {
    std::string written;
    for (const char16_t unit : CleanText(text)) {
        if (unit == u'\\' || unit == u'{' || unit == u'}') {
            written += Markup("\\", std::string(1, static_cast<char>(unit)));
        } else if (unit == u'\n') {
            written += "\\line ";
        } else if (unit == u'\t') {
            written += "\\tab ";
        } else if (unit == u'\u00AD') {
            written += "\\-";
        } else if (unit < 0x80) {
            written += static_cast<char>(unit);
        } else {
            written += Markup("\\u", static_cast<int16_t>(unit), "?");
        }
    }
    return written;
}

std::string MakeRtfPlace(const CPlace& place) {
    constexpr int32_t least = 20;
    return !place ? ""
                  : Markup("\\phpg\\pvpg\\posx", std::max(place->left, 1), "\\posy", std::max(place->top, 1), "\\absw",
                           std::max(place->right - place->left, least), "\\dxfrtext0");
}

/// In a paragraph that takes no room, from whose height or the paper's its place counts. What follows says how text
/// runs around it.
std::string BeginRtfShape(const CRect& place, std::string_view from = "page") {
    return Markup("\\pard\\plain\\sl-20\\slmult0\\fs2{\\shp{\\*\\shpinst\\shpleft", place.left, "\\shptop", place.top,
                  "\\shpright", place.right, "\\shpbottom", place.bottom, "\\shpbxpage\\shpby", from);
}

/// Readers take it for the time where they are.
std::string MakeRtfDate(std::string_view word, const VObj::COptional<VObj::CUnicodeString>& pdfDate) {
    if (!pdfDate) {
        return {};
    }
    const std::time_t time = GetTime(*pdfDate);
    std::tm parts{};
    localtime_r(&time, &parts);
    return Markup("{\\", word, "\\yr", parts.tm_year + 1900, "\\mo", parts.tm_mon + 1, "\\dy", parts.tm_mday, "\\hr",
                  parts.tm_hour, "\\min", parts.tm_min, "}");
}

}  // namespace

CRtfWriter::CRtfWriter(const Params& wordParams, const CWriterTools& writerTools)
    : CWordWriter(wordParams, writerTools), body(writerTools.file) {
    GetFont(wordParams.plainTextFont);
}

int32_t CRtfWriter::GetFont(const VObj::CUnicodeString& name) {
    return fonts.try_emplace(name, static_cast<int32_t>(fonts.size())).first->second;
}

int32_t CRtfWriter::GetColor(Kavari::CBlockColor color) {
    return colors.try_emplace(color, static_cast<int32_t>(colors.size()) + 1).first->second;
}

std::string CRtfWriter::MakeStroke(const CStroke& stroke, int32_t distance) {
    constexpr std::string_view kinds[] = {"\\brdrs", "\\brdrdash", "\\brdrdb"};
    constexpr int32_t most = 75;  // more is twice the half
    const std::string_view kind = stroke.width > most ? "\\brdrth" : kinds[static_cast<std::size_t>(stroke.kind)];
    return Markup(kind, "\\brdrw", stroke.width > most ? std::min(stroke.width / 2, most) : stroke.width,
                  distance > 0 ? Markup("\\brsp", distance) : "",
                  stroke.color != Kavari::BlackColor ? Markup("\\brdrcf", GetColor(stroke.color)) : "");
}

std::string CRtfWriter::MakeFrameLines(const VObj::COptional<CFrame>& frame, std::string_view word) {
    std::string lines;
    for (std::size_t i = 0; frame && i < CellSides.size(); ++i) {
        if (!frame->isBar || i == LeftSide) {
            lines += Markup(word, CellSides[i].substr(0, 1), MakeStroke(frame->stroke, frame->GetDistances()[i]));
        }
    }
    return lines;
}

void CRtfWriter::BeginSection(const CSectionLooks&) {
    // Frames hold on to a paragraph outside frames, on the same page.
    text += std::exchange(hasFrames, false) ? ThinRtfParagraph : "";
    CloseSection();
}

void CRtfWriter::CloseSection() {
    WriteOut(text.size());
    if (GetSection()) {
        sections.push_back({sectionBegin, (sections.empty() ? "" : "\\sect") + MakeSection(*GetSection())});
    }
    sectionBegin = bodyLength;
    lastEnd = std::string::npos;
}

/// The first ones of the letters that wait.
void CRtfWriter::WriteOut(std::size_t length) {
    body.Write(std::string_view(text).substr(0, length));
    text.erase(0, length);
    bodyLength += length;
    lastEnd -= lastEnd == std::string::npos ? 0 : length;
}

std::string CRtfWriter::MakeSection(const CSectionLooks& looks) {
    const CRect& margins = looks.margins;
    const CSectionLooks::CPageLooks first = looks.GetFirstPage();
    const CSectionLooks::CPageLooks others = looks.GetOtherPages();
    const bool isDifferent =
        !looks.alternates && (!AreAlike(first.header, others.header) || !AreAlike(first.footer, others.footer));
    const auto getDistance = [](const CRunningTitles& own, const CRunningTitles& other) {
        return own.lines.empty() ? other.distance : own.distance;
    };
    std::string written =
        Markup("\\sectd", looks.beginsPage ? "\\sbkpage" : "\\sbknone", "\\pgwsxn", looks.paper.width, "\\pghsxn",
               looks.paper.height, looks.paper.width > looks.paper.height ? "\\lndscpsxn" : "", "\\marglsxn",
               margins.left, "\\margrsxn", margins.right, "\\margtsxn", others.top, "\\margbsxn", margins.bottom,
               "\\headery", getDistance(others.header, first.header), "\\footery",
               getDistance(others.footer, first.footer), isDifferent ? "\\titlepg" : "");
    const int32_t number = std::max(looks.header.pageNumber, looks.footer.pageNumber);
    written += number >= 0 && looks.beginsPage ? Markup("\\pgnstarts", number, "\\pgnrestart") : "";
    written += MakeFrameLines(looks.frame, "\\pgbrdr");
    if (!looks.columns.empty()) {
        written += Markup("\\cols", looks.columns.size());
        for (std::size_t i = 0; i < looks.columns.size(); ++i) {
            written += Markup("\\colno", i + 1, "\\colw", looks.columns[i].width);
            written += i + 1 < looks.columns.size() ? Markup("\\colsr", looks.columns[i].gap) : "";
        }
    }
    written += "\n";
    if (isDifferent) {
        bool hasTitles = true;
        written += MakeTitles(looks, first.header, "headerf", hasTitles);
        written += MakeTitles(looks, first.footer, "footerf", hasTitles);
    }
    hasFacingPages = hasFacingPages || looks.alternates;
    if (!hasFacingPages) {
        written += MakeTitles(looks, others.header, "header", hasHeader);
        return written + MakeTitles(looks, others.footer, "footer", hasFooter);
    }
    for (const bool areEven : {false, true}) {
        const CSectionLooks::CPageLooks pages = looks.GetPages(areEven);
        written += MakeTitles(looks, pages.header, areEven ? "headerl" : "headerr", hasHeader);
        written += MakeTitles(looks, pages.footer, areEven ? "footerl" : "footerr", hasFooter);
    }
    return written;
}

/// A section without titles would have those of the one before it. If that has none, either, there must not be any:
/// some programs draw the lines around a page around the room for its titles, too.
std::string CRtfWriter::MakeTitles(const CSectionLooks& looks, const CRunningTitles& titles, std::string_view word,
                                   bool& hasTitles) {
    if (titles.IsEmpty() && !hasTitles) {
        return "";
    }
    hasTitles = true;
    std::string outer = std::exchange(text, {});
    AddTitleLines(looks, titles);
    text += titles.IsEmpty() ? "\\pard\\plain\\par" : titles.lines.empty() ? ThinRtfParagraph : "";
    return Markup("{\\", word, " ", std::exchange(text, std::move(outer)), "}\n");
}

/// In a paragraph of its own: tables can't hold one, and the border of a separator would be seen before it.
void CRtfWriter::AddBreak(EBreak kind) {
    constexpr std::size_t endOfRun = 2;
    WriteOut(lastEnd > text.size() ? text.size() : lastEnd - std::min(lastEnd, endOfRun));
    isPageFull = kind == EBreak::FullPage;
    if (isPageFull) {
        return;
    }
    text += MakeRtfBreak(kind == EBreak::Column ? "\\column" : "\\page");
}

/// A paragraph that the end of a page has cut stays one, unless there is a break. Answers whether that is so.
bool CRtfWriter::GoOn(const CParagraph& paragraph) {
    const bool runsOn = std::exchange(isPageFull, false);
    if (!runsOn || !paragraph.format.goesOn || lastEnd > text.size() ||
        text.compare(lastEnd, text.npos, RtfParagraphEnd) != 0) {
        return false;
    }
    text.resize(lastEnd);
    if (!text.ends_with("-}")) {
        text += "{" + MakeLooks(GetLooks(paragraph.runs.front())) + "  }";
    } else if (breaksWord) {
        text.erase(text.size() - 2, 1);
    }
    AddRuns(paragraph);
    return true;
}

void CRtfWriter::AddRuns(const CParagraph& paragraph) {
    for (const CRun& run : paragraph.runs) {
        text += MakeRun(run);
    }
    breaksWord = paragraph.breaksWord;
    lastEnd = isInTable || paragraph.isAside ? std::string::npos : text.size();
    text += isInTable ? "" : RtfParagraphEnd;
}

void CRtfWriter::AddParagraph(const CParagraph& paragraph, const CParagraphLooks& looks) {
    using TextLayout::EAlignment;
    if (GoOn(paragraph)) {
        return;
    }
    hasFrames = hasFrames || looks.place;
    text += isInTable && !text.empty() ? "\\par\n" : "";  // a cell's last paragraph ends with the cell
    text += Markup("\\pard\\plain", isInTable ? "\\intbl" : "", MakeRtfPlace(looks.place));
    if (looks.headingLevel > 0) {
        text += Markup("\\s", looks.headingLevel, "\\outlinelevel", looks.headingLevel - 1,
                       looks.endsColumn ? "" : "\\keepn");
    } else if (!looks.style.IsNull()) {
        text += Markup("\\s", LastRtfHeading + GetStyleNumber(looks.style));
    }
    text += looks.isRoom ? "\\keepn" : "";
    const bool isRightToLeft = IsRightToLeft(paragraph);
    text += MakeFrameLines(looks.frame, "\\brdr");
    text += looks.ground != Kavari::NoColor ? Markup("\\cbpat", GetColor(looks.ground)) : "";
    text += isRightToLeft ? "\\rtlpar" : "";
    text += looks.isJustified                                         ? "\\qj"
            : looks.alignment == EAlignment::Center                   ? "\\qc"
            : (looks.alignment == EAlignment::Right) != isRightToLeft ? "\\qr"
                                                                      : "";
    text += Markup("\\li", looks.indent, "\\lin", looks.indent, "\\ri", looks.endIndent, "\\rin", looks.endIndent,
                   "\\fi", looks.firstLineIndent, "\\sb", looks.spaceBefore, "\\sa", looks.spaceAfter,
                   looks.lineShare > 0      ? Markup("\\sl", looks.lineShare * 240 / 100, "\\slmult1")
                   : looks.lineDistance > 0 ? Markup("\\sl", -looks.lineDistance, "\\slmult0")
                                            : "",
                   " ");
    for (const CTabStop& tab : looks.tabs) {
        text += Markup(tab.kind == "center"  ? "\\tqc"
                       : tab.kind == "right" ? "\\tqr"
                                             : "",
                       tab.hasDots ? "\\tldot" : "", "\\tx", tab.position, " ");
    }
    if (looks.item) {
        // The marker is there once more for readers that know no lists.
        text += Markup("\\ls", looks.item->list, "\\ilvl", looks.item->level, " {\\listtext ",
                       MakeRtfText(looks.item->MakeMarker()), "\\tab}");
    }
    AddRuns(looks.initialLines > 0 ? WithSmallInitial(paragraph) : paragraph);  // few readers run text around one
}

std::string CRtfWriter::MakeLooks(const TextLayout::CCharParams& chars) {
    std::string looks = Markup("\\f", chars.fontName.empty() ? 0 : GetFont(chars.fontName), "\\fs",
                               chars.size <= 0 ? 20 : chars.size / 10);
    const auto add = [&](bool isSet, std::string_view word) { looks += isSet ? word : ""; };
    add(chars.isBold, "\\b");
    add(chars.isItalic, "\\i");
    add(chars.isUnderlined, "\\ul");
    add(chars.isStruckOut, "\\strike");
    add(chars.isSmallCapitals, "\\scaps");
    add(chars.isSubscript, "\\sub");
    add(chars.isSuperscript && !chars.isSubscript, "\\super");
    if (chars.textColor != Kavari::NoColor) {
        looks += Markup("\\cf", GetColor(chars.textColor));
    }
    if (chars.backgroundColor != Kavari::NoColor) {
        looks += Markup("\\chcbpat", GetColor(chars.backgroundColor));
    }
    looks += chars.spacing != 0 ? Markup("\\expndtw", chars.spacing) : "";
    looks += chars.scaling != 1000 ? Markup("\\charscalex", std::clamp(chars.scaling / 10, 1, 600)) : "";
    return looks;
}

std::string CRtfWriter::MakeNote(const CRun& mark) {
    const CNote& note = *mark.note;
    const auto raise = [&](const CRun& run) {
        return Markup("{", MakeLooks(GetLooks(run)), "\\super",
                      IsNumbered(note) ? "\\chftn" : Markup(" ", MakeRtfText(note.mark)), "}");
    };
    std::string outer = std::exchange(text, {});
    const bool wasInTable = std::exchange(isInTable, false);
    for (const CParagraph& paragraph : note.paragraphs) {
        AddParagraph(paragraph, GetNoteLooks(paragraph));
    }
    isInTable = wasInTable;
    std::string content = std::exchange(text, std::move(outer));
    content.erase(content.rfind("\\par"));
    const VObj::CArray<CRun>& beginning = note.paragraphs.front().runs;
    return Markup(raise(mark), "{\\footnote\\pard\\plain", raise(beginning.empty() ? mark : beginning.front()), " ",
                  content, "}");
}

static std::string MakePicture(const CPackedPicture& picture, CSize size) {
    std::string made =
        Markup("{\\pict", picture.type == "jpeg" ? "\\jpegblip" : "\\pngblip", "\\picw", picture.size.width, "\\pich",
               picture.size.height, "\\picwgoal", size.width, "\\pichgoal", size.height, "\n");
    constexpr std::string_view digits = "0123456789abcdef";
    made.reserve(made.size() + 2 * picture.bytes.size() + picture.bytes.size() / 32 + 1);
    for (std::size_t i = 0; i < picture.bytes.size(); ++i) {
        made += digits[picture.bytes[i] >> 4];
        made += digits[picture.bytes[i] & 15];
        made += i % 64 == 63 ? "\n" : "";
    }
    return made + "}";
}

std::string CRtfWriter::MakeRun(const CRun& run) {
    if (run.note != nullptr) {
        return MakeNote(run);
    }
    if (run.picture != nullptr) {
        return MakePicture(run.picture->packed, run.picture->size);
    }
    const std::string written =
        Markup("{", IsRightToLeft(run.text) ? "\\rtlch" : "", MakeLooks(GetLooks(run)), " ",
               run.counted == ECounted::Page ? "\\chpgn "
               : run.counted == ECounted::AllPages
                   ? Markup("{\\field{\\*\\fldinst NUMPAGES}{\\fldrslt ", MakeRtfText(run.text), "}}")
                   : MakeRtfText(run.text),
               "}");
    if (run.link.empty()) {
        return written;
    }
    VObj::CUnicodeString target = run.link;
    std::erase(target, u'"');
    return Markup("{\\field{\\*\\fldinst{HYPERLINK \"", MakeRtfText(target), "\"}}{\\fldrslt ", written, "}}");
}

/// A cell that spans rows is written once in each of them; all but the first say that they continue it.
void CRtfWriter::AddTable(const CPage& page, const CBlock& table, const CTableLooks& looks) {
    const CTableGrid grid(table);
    const CTableCell nothing{};
    const bool wasInTable = std::exchange(isInTable, true);
    if (looks.place) {
        // In a text box: not every reader has tables at places.
        CRect place = *looks.place;
        place.right = place.left + looks.GetWidth(0, grid.GetColumnCount()) + 120;
        text += BeginRtfShape(place) + "\\shpwr3\\shpfblwtxt0";
        for (const char* const property :
             {"shapeType}{\\sv 202", "fLine}{\\sv 0", "fFilled}{\\sv 0", "dxTextLeft}{\\sv 0", "dyTextTop}{\\sv 0"}) {
            text += Markup("{\\sp{\\sn ", property, "}}");
        }
        text += "{\\shptxt ";
    }
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        text += Markup("\\trowd\\ltrrow", row < looks.headRowCount ? "\\trhdr" : "", "\\trgaph", looks.padding,
                       "\\trleft", looks.left, "\\trrh", looks.heights[static_cast<std::size_t>(row)]);
        std::string cells;
        grid.ForEachCell(row, [&](const CTableCell& cell, int32_t column, int32_t span, bool beginsHere) {
            text += cell.GetRowCount() <= 1 ? "" : beginsHere ? "\\clvmgf" : "\\clvmrg";
            for (std::size_t i = 0; i < cell.borders.size(); ++i) {
                if (const VObj::COptional<CStroke> line = looks.FindLine(cell, i)) {
                    text += Markup("\\clbrdr", CellSides[i].substr(0, 1), MakeStroke(*line));
                }
            }
            text += cell.content.turn == ETurn::Clockwise          ? "\\cltxbtlr"
                    : cell.content.turn == ETurn::CounterClockwise ? "\\cltxtbrl"
                                                                   : "";
            text += cell.ground != Kavari::NoColor ? Markup("\\clcbpat", GetColor(cell.ground)) : "";
            text += Markup("\\cellx", looks.left + looks.GetWidth(0, column + span));
            const std::string outer = std::exchange(text, {});
            AddCellContent(page, looks, beginsHere ? cell : nothing, looks.GetWidth(column, span));
            cells += text + "\\cell\n";
            text = outer;
        });
        text += "\n" + cells + "\\row\n";
    }
    isInTable = wasInTable;
    text += ThinRtfParagraph;  // tables that touch become one
    text += looks.place ? "}}}\\par\n" : "";
}

void CRtfWriter::AddPicture(const CPackedPicture& picture, CSize size, const CPosition& position) {
    hasFrames = hasFrames || position.place;
    text += isInTable && !text.empty() ? "\\par\n" : "";
    const bool isShape = position.isInText || position.isBehindText || position.isOverText;
    text += isShape ? BeginRtfShape(*position.place) +
                          (position.isInText ? "\\shpwr2\\shpwrk3"
                                             : Markup("\\shpwr3\\shpfblwtxt", position.isBehindText ? 1 : 0)) +
                          "{\\sp{\\sn shapeType}{\\sv 75}}{\\sp{\\sn pib}{\\sv "
                    : Markup("\\pard\\plain", isInTable ? "\\intbl" : "", MakeRtfPlace(position.place), "\\li",
                             position.left, " ");
    text += MakePicture(picture, size) + (isShape ? "}}}}\\par\n" : isInTable ? "" : "\\par\n");
}

void CRtfWriter::AddSeparator(CSize size, const CPosition& position, const CStroke& stroke) {
    hasFrames = hasFrames || position.place;
    text +=
        Markup("\\pard\\plain", MakeRtfPlace(position.place),
               position.place ? Markup("\\absh-", std::max(size.height, 20))
                              : Markup("\\li", position.left, "\\ri", position.right),
               size.height > size.width ? "\\brdrl" : "\\brdrt", MakeStroke(stroke), "\\sl-20\\slmult0\\fs2\\par\n");
}

void CRtfWriter::AddBox(const CRect& place, const VObj::COptional<CStroke>& line, Kavari::CBlockColor ground) {
    constexpr int32_t measuresPerTwip = 635;
    constexpr int32_t dashes[] = {0, 6, 0};
    const CStroke stroke = line.value_or(CStroke());
    const auto getNumber = [](Kavari::CBlockColor color) {
        return color.Red() + (color.Green() << 8) + (color.Blue() << 16);
    };
    text += BeginRtfShape(place, "para") + "\\shpwr3\\shpfblwtxt1";
    for (const auto& [name, value] :
         {std::pair("shapeType", 1), std::pair("fFilled", ground != Kavari::NoColor ? 1 : 0),
          std::pair("fillColor", getNumber(ground)), std::pair("fLine", line ? 1 : 0),
          std::pair("lineColor", getNumber(stroke.color)), std::pair("lineWidth", stroke.width * measuresPerTwip),
          std::pair("lineStyle", stroke.kind == CStroke::EKind::Double ? 1 : 0),
          std::pair("lineDashing", dashes[static_cast<std::size_t>(stroke.kind)])}) {
        text += Markup("{\\sp{\\sn ", name, "}{\\sv ", value, "}}");
    }
    text += "}}\\par\n";
}

/// Each list has a numbering of its own, so that it begins as it did on the page.
std::string CRtfWriter::MakeLists() const {
    const VObj::CArray<CListItem>& known = GetLists();
    std::string tables;
    std::string overrides;
    for (std::size_t i = 0; i < known.size(); ++i) {
        const CListItem& item = known[i];
        constexpr int32_t formats[] = {23, 0, 4, 3};
        const bool isBullet = item.numbering == ENumbering::Bullets;
        const VObj::CUnicodeString& before = item.before;
        // The text's length goes before it, and the number's place in it is told apart.
        const auto length = static_cast<int32_t>(before.size() + item.after.size()) + (isBullet ? 0 : 1);
        const auto hex = [](int32_t value) { return Markup("\\'0", value); };
        const std::string level =
            Markup("{\\listlevel\\levelnfc", formats[static_cast<int32_t>(item.numbering)],
                   "\\leveljc0\\levelfollow0\\levelstartat", item.number, "{\\leveltext", hex(length),
                   MakeRtfText(before), isBullet ? "" : hex(item.level), MakeRtfText(item.after), ";}{\\levelnumbers",
                   isBullet ? "" : hex(static_cast<int32_t>(before.size()) + 1), ";}}");
        tables += Markup("{\\list\\listtemplateid", i + 1);
        for (int32_t depth = 0; depth <= 8; ++depth) {
            tables += depth == item.level
                          ? level
                          : "{\\listlevel\\levelnfc255\\leveljc0\\levelstartat1{\\leveltext\\'00;}{\\levelnumbers;}}";
        }
        tables += Markup("\\listid", i + 1, "}");
        overrides += Markup("{\\listoverride\\listid", i + 1, "\\listoverridecount0\\ls", i + 1, "}");
    }
    return known.empty() ? "" : Markup("{\\*\\listtable", tables, "}\n{\\*\\listoverridetable", overrides, "}\n");
}

std::string CRtfWriter::MakeHead() {
    std::string head = "{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0";
    const VObj::COptional<CLocale> locale = FindLocale();
    head += locale ? Markup("\\deflang", locale->id) : "";
    head += "{\\fonttbl";
    VObj::CArray<const VObj::CUnicodeString*> names(fonts.size());
    for (const auto& [name, number] : fonts) {
        names[static_cast<std::size_t>(number)] = &name;
    }
    for (std::size_t i = 0; i < names.size(); ++i) {
        VObj::CUnicodeString name = *names[i];
        std::erase(name, u';');
        const VObj::CUnicodeStringView instead = GetFontInstead(name);
        head += Markup("{\\f", i, "\\fnil ", MakeRtfText(name),
                       instead.empty() ? "" : Markup("{\\*\\falt ", MakeRtfText(instead), "}"), ";}");
    }
    head += "}\n{\\colortbl;";
    VObj::CArray<Kavari::CBlockColor> ordered(colors.size());
    for (const auto& [color, number] : colors) {
        ordered[static_cast<std::size_t>(number) - 1] = color;
    }
    for (const Kavari::CBlockColor color : ordered) {
        head += Markup("\\red", color.Red(), "\\green", color.Green(), "\\blue", color.Blue(), ";");
    }
    head += "}\n{\\stylesheet{\\s0 Normal;}";
    for (int32_t level = 1; level <= LastRtfHeading; ++level) {
        head += Markup("{\\s", level, "\\sbasedon0\\outlinelevel", level - 1, " heading ", level, ";}");
    }
    for (const VObj::CGuid& id : GetNamedStyles()) {
        VObj::CUnicodeString name = GetStyleName(id);
        std::erase(name, u';');
        head += Markup("{\\s", LastRtfHeading + GetStyleNumber(id), "\\sbasedon0 ", MakeRtfText(name), ";}");
    }
    head += "}\n" + MakeLists() + "{\\info";
    const Export::CDocumentInformation& information = GetParams().information;
    const auto add = [&](std::string_view word, VObj::CUnicodeStringView value) {
        head += value.empty() ? "" : Markup("{\\", word, " ", MakeRtfText(value), "}");
    };
    add("title", information.title);
    add("subject", information.subject);
    add("author", information.author);
    add("keywords", information.keywords);
    head += MakeRtfDate("creatim", information.creationDate) + MakeRtfDate("revtim", information.modificationDate);
    const CNoteNumbering& numbering = GetNoteNumbering();
    return head + "}\n\\ftnbj" +
           (numbering.isByPage ? "\\ftnrstpg" : Markup("\\ftnrstcont\\ftnstart", numbering.first)) + "\\widowctrl\n" +
           (hasFacingPages ? "\\facingp\n" : "") +
           (Has(Kavari::TRtfExportOptions::WordsAutoHyphenation) ? "\\hyphauto1\n" : "");
}

void CRtfWriter::FinishFile() {
    text += (hasFrames ? std::string(ThinRtfParagraph) : "") + "}\n";
    CloseSection();
    const std::string head = MakeHead();
    VObj::CBaseFile& file = GetTools().file;
    file.Write(head.data(), head.size());
    std::size_t place = 0;
    auto next = sections.begin();
    body.Read([&](std::string_view piece) {
        for (; next != sections.end() && next->begin < place + piece.size(); ++next) {
            const std::size_t before = next->begin - place;
            file.Write(piece.data(), before);
            file.Write(next->looks.data(), next->looks.size());
            piece.remove_prefix(before);
            place += before;
        }
        file.Write(piece.data(), piece.size());
        place += piece.size();
    });
}

}  // namespace OcrExport
