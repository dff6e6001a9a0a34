#include "OcrExport/Books/HtmlMarkup.h"

#include "FontSupport/FontFaces.h"
#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Tables.h"

namespace OcrExport {

namespace {

/// The seven sizes of browsers, of which the third is the usual one.
int32_t GetSizeStep(int32_t size) {
    constexpr int32_t steps[] = {160, 200, 240, 270, 360, 480};
    return 1 + static_cast<int32_t>(std::ranges::count_if(steps, [&](int32_t step) { return size >= step; }));
}

std::string MakeWebColor(Kavari::CBlockColor color) {
    return "#" + MakeColor(color);
}

std::string MakeTextLines(VObj::CUnicodeStringView text) {
    std::string lines;
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t end = std::min(text.find(u'\n', from), text.size());
        lines += from > 0 ? "<br/>" : "";
        AppendXml(lines, text.substr(from, end - from));
        from = end + 1;
    }
    return lines;
}

}  // namespace

std::string MakeCssText(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView unsafe = u"\"'\\<>&\t\n";
    VObj::CUnicodeString plain = CleanText(text);
    std::erase_if(plain, [&](char16_t unit) { return unsafe.find(unit) != unsafe.npos; });
    return "\"" + VObj::ToUtf8(plain) + "\"";
}

void CHtmlMarkup::Add(std::string_view markup) {
    EndItems(-1);
    text += markup;
}

std::string CHtmlMarkup::TakeWhole() {
    Add(notes.empty() ? "" : "<hr/>\n");
    text += std::exchange(notes, {});
    return Take();
}

void CHtmlMarkup::AddBlock(const CPage& page, const CBlock& block) {
    switch (block.content) {
        case EContent::Text:
            std::ranges::for_each(block.paragraphs, [&](const CParagraph& paragraph) { AddParagraph(paragraph); });
            break;
        case EContent::Table:
            AddTable(page, block);
            break;
        case EContent::Picture:
            if (page.picture != nullptr && rules.pictures) {
                Add("<p>");
                AddPicture(page, block);
                Add("</p>\n");
            }
            break;
        default:
            Add("<hr/>\n");
    }
}

// Texts

void CHtmlMarkup::AddParagraph(const CParagraph& paragraph) {
    if (rules.hasHeadings && paragraph.role == TextLayout::EStyleRole::Heading) {
        EndItems(-1);
        const int32_t level = std::clamp(paragraph.level, 1, 6);
        VObj::CUnicodeString title = paragraph.GetText();
        std::ranges::replace(title, u'\n', u' ');
        const std::string id = file.BeginHeading(level, std::move(title));
        AddTextElement(paragraph, Markup("h", level), Markup(" id='", id, "'"));
    } else if (const auto item = rules.hasStructure ? lists.Next(paragraph) : std::nullopt;
               item && IsListWritten(*item)) {
        CParagraph own = paragraph;
        RemoveBeginning(own.runs, item->markerLength);
        BeginItem(*item);
        AddTextElement(own, "div", "");
    } else {
        EndItems(-1);
        AddTextElement(paragraph, "p", "");
    }
}

void CHtmlMarkup::AddTextElement(const CParagraph& paragraph, std::string_view name, std::string_view attributes) {
    const bool isRightToLeft = IsRightToLeft(paragraph);
    text += Markup("<", name, attributes, MakeAlignment(paragraph), isRightToLeft ? " dir='rtl'" : "", ">");
    std::ranges::for_each(paragraph.runs, [&](const CRun& run) { text += MakeRun(run); });
    text += Markup("</", name, ">\n");
}

std::string CHtmlMarkup::MakeAlignment(const CParagraph& paragraph) {
    using TextLayout::EAlignment;
    const std::string_view alignment = paragraph.format.justification != TextLayout::EJustification::None ? "justify"
                                       : paragraph.format.alignment == EAlignment::Center                 ? "center"
                                       : paragraph.format.alignment == EAlignment::Right                  ? "right"
                                       : IsRightToLeft(paragraph)                                         ? "left"
                                                                                                          : "";
    return alignment.empty() || rules.styling == EStyling::None ? ""
           : HasStyles()                                        ? MakeLooks(Markup("text-align:", alignment))
                                                                : Markup(" align='", alignment, "'");
}

std::string CHtmlMarkup::MakeRun(const CRun& run) {
    std::string made = MakeTextLines(run.text);
    const TextLayout::CCharParams& looks = run.params;
    const auto enclose = [&](bool isSet, std::string_view name) {
        made = isSet ? Markup("<", name, ">", made, "</", name, ">") : std::move(made);
    };
    if (rules.styling != EStyling::None) {
        enclose(looks.isSubscript, "sub");
        enclose(looks.isSuperscript, "sup");
        enclose(looks.isItalic, "i");
        enclose(looks.isBold, "b");
    }
    if (rules.styling == EStyling::Elements) {
        enclose(looks.isStruckOut, "strike");
        enclose(looks.isUnderlined && run.link.empty(), "u");
        made = MakeFont(looks, made);
    } else if (const std::string style = HasStyles() ? MakeStyle(looks) : ""; !style.empty()) {
        made = Markup("<span", MakeLooks(style), ">", made, "</span>");
    }
    if (run.note != nullptr) {
        return MakeReference(std::move(made), *run.note);
    }
    return run.link.empty() ? made : Markup("<a href='", VObj::CUnicodeStringView(run.link), "'>", made, "</a>");
}

/// What stands in for a font where it isn't installed.
static std::string_view GetFamily(VObj::CUnicodeStringView fontName) {
    switch (Fonts::FindFaceOf(fontName)) {
        case TextLayout::EFace::Monospaced:
            return "monospace";
        case TextLayout::EFace::Sans:
            return "sans-serif";
        default:
            return "serif";
    }
}

std::string CHtmlMarkup::MakeFont(const TextLayout::CCharParams& looks, const std::string& written) const {
    std::string font;
    if (rules.fonts) {
        font =
            Markup(" face='", VObj::CUnicodeStringView(looks.fontName), ", ", GetFamily(looks.fontName),
                   *rules.fonts == CHtmlRules::ESizes::Steps ? Markup("' size='", GetSizeStep(looks.size), "'")
                                                             : Markup("' style='font-size:", looks.size / 20.0, "pt'"));
    }
    if (looks.textColor != Kavari::NoColor) {
        font += Markup(" color='", MakeWebColor(looks.textColor), "'");
    }
    return font.empty() ? written : Markup("<font", font, ">", written, "</font>");
}

std::string CHtmlMarkup::MakeStyle(const TextLayout::CCharParams& looks) const {
    std::string style;
    const auto add = [&](bool isSet, const auto&... parts) {
        style += isSet ? Markup(style.empty() ? "" : ";", parts...) : "";
    };
    if (rules.fonts) {
        constexpr std::string_view steps[] = {"x-small", "small",    "medium",   "large",
                                              "x-large", "xx-large", "xxx-large"};
        constexpr double usualSize = 200;
        add(true, "font-family:", MakeCssText(looks.fontName), ",", GetFamily(looks.fontName));
        add(*rules.fonts == CHtmlRules::ESizes::Steps, "font-size:", steps[GetSizeStep(looks.size) - 1]);
        add(*rules.fonts == CHtmlRules::ESizes::Points, "font-size:", looks.size / 20.0, "pt");
        add(*rules.fonts == CHtmlRules::ESizes::Relative, "font-size:", looks.size / usualSize, "em");
    }
    if (looks.textColor != Kavari::NoColor) {
        add(true, "color:", MakeWebColor(looks.textColor));
    }
    if (looks.backgroundColor != Kavari::NoColor) {
        add(true, "background-color:", MakeWebColor(looks.backgroundColor));
    }
    add(looks.isSmallCapitals, "font-variant:small-caps");
    add(looks.spacing != 0, "letter-spacing:", looks.spacing / 20.0, "pt");
    add(looks.isUnderlined || looks.isStruckOut, "text-decoration:", looks.isUnderlined ? "underline" : "",
        looks.isUnderlined && looks.isStruckOut ? " " : "", looks.isStruckOut ? "line-through" : "");
    return style;
}

/// The attribute that gives an element its looks.
std::string CHtmlMarkup::MakeLooks(std::string_view style) {
    if (rules.styling == EStyling::Attributes) {
        return Markup(" style='", style, "'");
    }
    const auto [known, isNew] = classes.try_emplace(std::string(style), static_cast<int32_t>(classes.size()) + 1);
    return Markup(" class='c", known->second, "'");
}

std::string CHtmlMarkup::MakeSheet() const {
    std::string sheet;
    for (const auto& [style, number] : classes) {
        sheet += Markup(".c", number, " {", style, "}\n");
    }
    return sheet;
}

/// The mark leads to the note, and the note's mark back.
std::string CHtmlMarkup::MakeReference(std::string mark, const CNote& note) {
    const int32_t number = ++noteCount;
    const std::string_view element = rules.namesNotes ? "aside" : "div";
    std::string written =
        Markup("<", element, rules.namesNotes ? " epub:type='footnote'" : "", " id='note", number, "'>\n");
    std::string back = Markup("<a href='#mark", number, "'>", mark, "</a> ");
    for (const CParagraph& paragraph : note.paragraphs) {
        written += Markup("<p>", std::exchange(back, {}));
        std::ranges::for_each(paragraph.runs, [&](const CRun& run) { written += MakeRun(run); });
        written += "</p>\n";
    }
    notes += Markup(written, "</", element, ">\n");
    return Markup("<a id='mark", number, "' href='#note", number, "'", rules.namesNotes ? " epub:type='noteref'" : "",
                  ">", mark, "</a>");
}

// Lists

/// Otherwise its items are paragraphs with their marks.
bool CHtmlMarkup::IsListWritten(const CListItem& item) const {
    return rules.countsFromAny || item.numbering == ENumbering::Bullets || item.number == 1 ||
           std::ranges::any_of(items, [&](const CListItem& open) { return open.list == item.list; });
}

/// Browsers count by themselves and set a point behind the number. Marks that looked otherwise are written out: those
/// who can't show them fall back to their own.
void CHtmlMarkup::BeginItem(const CListItem& item) {
    EndItems(item.level);
    const bool isBullet = item.numbering == ENumbering::Bullets;
    const bool hasUsualMark = isBullet ? item.after == u"\u2022" : item.before.empty() && item.after == u".";
    const std::string mark = HasStyles() && !hasUsualMark
                                 ? Markup(" style='list-style-type:", MakeCssText(item.MakeMarker() + u" "), "'")
                                 : "";
    if (!items.empty() && items.back().level == item.level && items.back().list == item.list) {
        text += "</li>\n";
    } else {
        EndItems(item.level - 1);
        constexpr std::string_view letters[] = {"", "", "a", "A"};
        constexpr std::string_view styles[] = {"", "", "lower-alpha", "upper-alpha"};
        const auto numbering = static_cast<std::size_t>(item.numbering);
        text += isBullet ? "<ul" : "<ol";
        text += !isBullet && item.number != 1 ? Markup(" start='", item.number, "'") : "";
        if (!letters[numbering].empty()) {
            text += HasStyles() ? Markup(" style='list-style-type:", styles[numbering], "'")
                                : Markup(" type='", letters[numbering], "'");
        }
        text += ">\n";
        items.emplace_back();
    }
    items.back() = item;
    text += Markup("<li", mark, ">");
}

/// All that lie deeper than a level, with their lists.
void CHtmlMarkup::EndItems(int32_t level) {
    for (; !items.empty() && items.back().level > level; items.pop_back()) {
        text += items.back().numbering == ENumbering::Bullets ? "</li>\n</ul>\n" : "</li>\n</ol>\n";
    }
}

// Tables and pictures

void CHtmlMarkup::AddTable(const CPage& page, const CBlock& table) {
    Add(HasStyles() ? Markup("<table", MakeLooks("border-collapse:collapse"), ">\n")
                    : Markup("<table border='", table.hasLines ? 1 : 0, "' cellspacing='0' cellpadding='3'>\n"));
    const auto getCellLooks = [&](const CTableCell& cell) {
        const std::string color = cell.ground != Kavari::NoColor ? MakeWebColor(cell.ground) : "";
        std::string borders = table.hasLines ? "border:1px solid;" : "";
        for (std::size_t i = 0; i < cell.borders.size() && !table.hasLines; ++i) {
            borders += cell.borders[i] ? Markup("border-", CellSides[i], ":1px solid;") : "";
        }
        return HasStyles() ? MakeLooks(Markup(borders, "padding:3px;vertical-align:top",
                                              color.empty() ? "" : ";background-color:", color))
                           : " valign='top'" + (color.empty() ? "" : Markup(" bgcolor='", color, "'"));
    };
    const CTableGrid grid(table);
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        text += "<tr>";
        grid.ForEachCell(row, [&](const CTableCell& cell, int32_t, int32_t span, bool beginsHere) {
            if (!beginsHere) {
                return;
            }
            const int32_t rows = cell.GetRowCount();
            text += Markup("<td", getCellLooks(cell), span > 1 ? Markup(" colspan='", span, "'") : "",
                           rows > 1 ? Markup(" rowspan='", rows, "'") : "", ">");
            if (cell.content.content == EContent::Picture) {
                AddPicture(page, cell.content);
            } else {
                for (const CParagraph& paragraph : cell.content.paragraphs) {
                    AddTextElement(paragraph, "div", "");
                }
            }
            text += "</td>";
        });
        text += "</tr>\n";
    }
    text += "</table>\n";
}

void CHtmlMarkup::AddPicture(const CPage& page, const CBlock& block, std::string_view attributes) {
    if (page.picture == nullptr || !rules.pictures) {
        return;
    }
    const std::string path = file.KeepPicture(PackPicture(page, block.onPicture, *rules.pictures));
    // Browsers count 96 pixels an inch.
    const auto toPixels = [&](int32_t length) { return std::max(length * 96 / page.resolution, 1); };
    text += Markup("<img src='", path, "' width='", toPixels(block.rect.right - block.rect.left), "' height='",
                   toPixels(block.rect.bottom - block.rect.top), "' alt=''", attributes, "/>");
}

}  // namespace OcrExport
