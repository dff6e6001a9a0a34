#include "OcrExport/HtmlWriter.h"

#include "OcrExport/OfficeFiles.h"
#include "OcrExport/PackedPicture.h"
#include "OcrExport/Tables.h"

namespace OcrExport {

namespace {

using Kavari::THtmlExportFontSizeMode;
using Kavari::THtmlExportOptions;
using Kavari::THtmlExportPageFormat;
using Kavari::THtmlExportPartitionMode;
using Kavari::THtmlExportVersion;

std::string GetDocumentType(THtmlExportVersion version) {
    switch (version) {
        case THtmlExportVersion::Ver50:
            return "<!DOCTYPE html>\n";
        case THtmlExportVersion::Ver32:
            return "<!DOCTYPE html PUBLIC \"-//W3C//DTD HTML 3.2 Final//EN\" \"http://www.w3.org/TR/REC-html32\">\n";
        default:
            return "<!DOCTYPE html PUBLIC \"-//W3C//DTD HTML 4.01 Transitional//EN\" "
                   "\"http://www.w3.org/TR/html4/loose.dtd\">\n";
    }
}

/// As browsers know the encodings.
std::string GetCharset(Kavari::TExportTextEncodingType encoding, uint32_t codePage) {
    constexpr std::pair<uint32_t, std::string_view> others[] = {
        {932, "shift_jis"}, {936, "gb2312"}, {949, "euc-kr"}, {950, "big5"}, {20866, "koi8-r"}, {21866, "koi8-u"}};
    if (encoding == Kavari::TExportTextEncodingType::Utf16) {
        return "utf-16";
    }
    if (encoding != Kavari::TExportTextEncodingType::Simple || codePage == 0 || codePage == 65001) {
        return "utf-8";
    }
    if (codePage > 28590 && codePage < 28606) {
        return Markup("iso-8859-", codePage - 28590);
    }
    const auto* const other = std::ranges::find(others, codePage, [](const auto& entry) { return entry.first; });
    return other != std::end(others) ? std::string(other->second) : Markup("windows-", codePage);
}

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
    for (const VObj::CUnicodeString& line : VObj::SplitString(text, u"\n", VObj::EEmptyParts::Keep)) {
        lines += Markup(lines.empty() ? "" : "<br/>", VObj::CUnicodeStringView(line));
    }
    return lines;
}

}  // namespace

CReadingRules CHtmlWriter::GetReadingRules(const Params& params) {
    const auto has = [&](THtmlExportOptions attribute) { return params.attributes.Has(attribute); };
    CReadingRules rules;
    rules.keepsLines = has(THtmlExportOptions::KeepLines);
    rules.keepsPictures = params.pictures.has_value();
    rules.keepsRunningTitles = has(THtmlExportOptions::KeepRunningTitles);
    rules.keepsColors = has(THtmlExportOptions::KeepTextAndBackgroundColor);
    rules.params.Set(TextLayout::ECharParam::FontName, !has(THtmlExportOptions::RestrtictedFontMode));
    rules.params.Set(TextLayout::ECharParam::Size, !has(THtmlExportOptions::RestrtictedFontMode));
    return rules;
}

CHtmlWriter::CHtmlWriter(const Params& htmlParams, const CWriterTools& writerTools)
    : params(htmlParams),
      tools(writerTools),
      styling(params.version == THtmlExportVersion::Ver50                                        ? EStyling::Attributes
              : Has(THtmlExportOptions::AllowCss) && params.version != THtmlExportVersion::Ver32 ? EStyling::Sheet
                                                                                                 : EStyling::Elements),
      flow(*this, !Has(THtmlExportOptions::SeparatePages)),
      firstPart(tools.file) {}

void CHtmlWriter::AddPage(const CPage& page) {
    if (pageCount++ > 0 && Has(THtmlExportOptions::SeparatePages)) {
        flow.Finish();
        part += "<hr/>\n";
    }
    if (params.layout == THtmlExportPageFormat::ExactCopy && styling != EStyling::Elements) {
        AddExactPage(page);
    } else if (params.layout == THtmlExportPageFormat::PageLayout ||
               params.layout == THtmlExportPageFormat::ExactCopy) {
        AddColumnsPage(page);
    } else {
        flow.AddPage(page);
    }
    if (partIndex == 0) {
        partLength += part.size();
        firstPart.Write(std::exchange(part, {}));
    }
}

// Text that flows

void CHtmlWriter::TakeParagraph(const CParagraph& paragraph, const CFlowPlace&) {
    AddParagraph(paragraph, false);
}

void CHtmlWriter::TakeOther(const CPage& page, const CBlock& block) {
    AddBlock(page, block);
}

void CHtmlWriter::AddBlock(const CPage& page, const CBlock& block) {
    switch (block.content) {
        case EContent::Text:
            for (const CParagraph& paragraph : block.paragraphs) {
                AddParagraph(paragraph, false);
            }
            break;
        case EContent::Table:
            AddTable(page, block);
            break;
        case EContent::Picture:
            part += "<p>";
            AddPicture(page, block, "");
            part += "</p>\n";
            break;
        default:
            part += "<hr/>\n";
    }
}

void CHtmlWriter::AddParagraph(const CParagraph& paragraph, bool isInCell) {
    const bool isHeading =
        !isInCell && paragraph.role == TextLayout::EStyleRole::Heading && Has(THtmlExportOptions::UseDocumentStructure);
    const std::string name = isHeading ? Markup("h", std::clamp(paragraph.level, 1, 6)) : "p";
    std::string attributes;
    if (isHeading) {
        if (BeginsPart(std::clamp(paragraph.level, 1, 6))) {
            ClosePart();
        }
        VObj::CUnicodeString text = VObj::JoinStrings(paragraph.runs, u"", [](const CRun& run) { return run.text; });
        std::ranges::replace(text, u'\n', u' ');
        const auto number = static_cast<int32_t>(headings.size()) + 1;
        headings.push_back({std::clamp(paragraph.level, 1, 6), partIndex, number, std::move(text)});
        attributes = Markup(" id='heading", number, "'");
    }
    if (!IsPlain()) {
        using TextLayout::EAlignment;
        const std::string_view alignment = paragraph.format.justification != TextLayout::EJustification::None
                                               ? "justify"
                                           : paragraph.format.alignment == EAlignment::Center ? "center"
                                           : paragraph.format.alignment == EAlignment::Right  ? "right"
                                                                                              : "";
        if (!alignment.empty()) {
            attributes += styling == EStyling::Elements ? Markup(" align='", alignment, "'")
                                                        : MakeLooks(Markup("text-align:", alignment));
        }
    }
    if (!paragraph.runs.empty() && IsRightToLeft(paragraph.runs.front().text)) {
        attributes += " dir='rtl'";
    }
    part += Markup("<", name, attributes, ">");
    for (const CRun& run : paragraph.runs) {
        part += MakeRun(run);
    }
    part += Markup("</", name, ">\n");
}

std::string CHtmlWriter::MakeRun(const CRun& run) {
    std::string text = MakeTextLines(run.text);
    const TextLayout::CCharParams& looks = run.params;
    const auto enclose = [&](bool isSet, std::string_view name, std::string_view attributes = "") {
        text = isSet ? Markup("<", name, attributes, ">", text, "</", name, ">") : text;
    };
    if (!IsPlain()) {
        enclose(looks.isSubscript, "sub");
        enclose(looks.isSuperscript, "sup");
        enclose(looks.isStruckOut, styling == EStyling::Attributes ? "s" : "strike");
        enclose(looks.isUnderlined && run.link.empty(), "u");
        enclose(looks.isItalic, "i");
        enclose(looks.isBold, "b");
        const bool hasFonts = !Has(THtmlExportOptions::RestrtictedFontMode);
        if (styling == EStyling::Elements) {
            std::string font =
                hasFonts ? Markup(" face='", looks.fontName, "' size='", GetSizeStep(looks.size), "'") : "";
            font += looks.textColor != Kavari::NoColor ? Markup(" color='", MakeWebColor(looks.textColor), "'") : "";
            enclose(!font.empty(), "font", font);
        } else {
            std::string style;
            if (hasFonts) {
                VObj::CUnicodeString font = looks.fontName;
                std::erase_if(
                    font, [](char16_t unit) { return unit < u' ' || unit == u'"' || unit == u'\\' || unit == u'<'; });
                style = Markup("font-family:", VObj::CUnicodeStringView(u"\"" + font + u"\""), ";",
                               MakeFontSize(looks.size));
            }
            style += looks.textColor != Kavari::NoColor ? Markup(";color:", MakeWebColor(looks.textColor)) : "";
            style += looks.backgroundColor != Kavari::NoColor
                         ? Markup(";background-color:", MakeWebColor(looks.backgroundColor))
                         : "";
            style += looks.isSmallCapitals ? ";font-variant:small-caps" : "";
            enclose(!style.empty(), "span", MakeLooks(style));
        }
    }
    enclose(!run.link.empty(), "a", Markup(" href='", VObj::CUnicodeStringView(run.link), "'"));
    return text;
}

std::string CHtmlWriter::MakeFontSize(int32_t size) const {
    if (params.fontSizes == THtmlExportFontSizeMode::Standart) {
        constexpr std::string_view names[] = {"x-small", "small",    "medium",   "large",
                                              "x-large", "xx-large", "xxx-large"};
        return Markup("font-size:", names[GetSizeStep(size) - 1]);
    }
    return Markup("font-size:", size / 20.0, "pt");
}

/// The attribute that gives an element its looks. Quotation marks in them are written as in any attribute.
std::string CHtmlWriter::MakeLooks(std::string_view style) {
    const std::string_view plain = style.substr(style.starts_with(';') ? 1 : 0);
    if (styling == EStyling::Attributes) {
        return Markup(" style='", plain, "'");
    }
    const auto [known, isNew] = classes.try_emplace(std::string(plain), static_cast<int32_t>(classes.size()) + 1);
    return Markup(" class='c", known->second, "'");
}

void CHtmlWriter::AddTable(const CPage& page, const CBlock& table) {
    part += "<table border='1' cellspacing='0' cellpadding='3'>\n";
    const CTableGrid grid(table);
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        part += "<tr>";
        grid.ForEachCell(row, [&](const CTableCell* cell, int32_t, int32_t span, bool beginsHere) {
            if (!beginsHere) {
                return;
            }
            const int32_t rows = cell != nullptr ? cell->grid.bottom - cell->grid.top : 1;
            part += Markup("<td valign='top'", span > 1 ? Markup(" colspan='", span, "'") : "",
                           rows > 1 ? Markup(" rowspan='", rows, "'") : "", ">");
            if (cell != nullptr && cell->content.content == EContent::Picture) {
                AddPicture(page, cell->content, "");
            } else if (cell != nullptr) {
                for (const CParagraph& paragraph : cell->content.paragraphs) {
                    AddParagraph(paragraph, true);
                }
            }
            part += "</td>";
        });
        part += "</tr>\n";
    }
    part += "</table>\n";
}

void CHtmlWriter::AddPicture(const CPage& page, const CBlock& block, std::string_view style) {
    if (page.picture == nullptr || !params.pictures) {
        return;
    }
    const CPackedPicture picture = PackPicture(page, block.onPicture, *params.pictures);
    const std::string name = Markup("picture", ++pictureCount, ".", picture.type);
    tools.sideFolder.Write(VObj::FromUtf8(name),
                           {reinterpret_cast<const char*>(picture.bytes.data()), picture.bytes.size()});
    // Browsers count 96 pixels an inch.
    const auto toPixels = [&](int32_t length) { return std::max(length * 96 / page.resolution, 1); };
    part +=
        Markup("<img src='", partIndex == 0 ? Markup(VObj::CUnicodeStringView(tools.sideFolder.GetName()), "/") : "",
               name, "' width='", toPixels(block.rect.right - block.rect.left), "' height='",
               toPixels(block.rect.bottom - block.rect.top), "' alt=''", style, "/>");
}

// Pages that keep their looks

/// Bands and columns of the page become a table without borders.
void CHtmlWriter::AddColumnsPage(const CPage& page) {
    for (const CBand& band : FindBands(page)) {
        const bool hasColumns = band.columns.size() > 1;
        part += hasColumns ? "<table width='100%' border='0' cellspacing='0' cellpadding='6'><tr>\n" : "";
        const int32_t width = std::max(band.columns.back().right - band.columns.front().left, 1);
        for (const CBand::CColumn& column : band.columns) {
            part += hasColumns ? Markup("<td valign='top' width='", (column.right - column.left) * 100 / width, "%'>\n")
                               : "";
            for (const CBlock* const block : column.blocks) {
                AddBlock(page, *block);
            }
            part += hasColumns ? "</td>\n" : "";
        }
        part += hasColumns ? "</tr></table>\n" : "";
    }
}

/// Each line at its place. Tables are their lines and the borders around them.
void CHtmlWriter::AddExactPage(const CPage& page) {
    const auto place = [&](const VObj::CRect& rect) {
        return Markup("position:absolute;left:", page.ToPoints(rect.left), "pt;top:", page.ToPoints(rect.top), "pt");
    };
    const auto size = [&](const VObj::CRect& rect) {
        return Markup(";width:", page.ToPoints(rect.right - rect.left),
                      "pt;height:", page.ToPoints(rect.bottom - rect.top), "pt");
    };
    part += Markup("<div style='position:relative;overflow:hidden;background-color:#FFFFFF",
                   size({0, 0, page.size.width, page.size.height}), "'>\n");
    const auto addLines = [&](const CBlock& block) {
        for (const CParagraph& paragraph : block.paragraphs) {
            for (const CLine& line : paragraph.lines) {
                // The letters' depth and height, above and below the line, in parts of their size.
                const int32_t baseline = line.words.front().baseline;
                const double top = page.ToPoints(baseline) - line.size / 20.0 * 0.91;
                part += Markup("<div style='position:absolute;white-space:nowrap;line-height:1.15;left:",
                               page.ToPoints(line.rect.left), "pt;top:", top, "pt'>");
                for (const auto& run : line.params.GetRuns()) {
                    const auto begin = static_cast<std::size_t>(run.begin);
                    part +=
                        MakeRun({line.text.substr(begin, static_cast<std::size_t>(run.end) - begin), run.value, {}});
                }
                part += "</div>\n";
            }
        }
    };
    for (const CBlock& block : page.blocks) {
        if (block.content == EContent::Picture) {
            AddPicture(page, block, Markup(" style='", place(block.rect), "'"));
        } else if (block.content == EContent::Separator) {
            part += Markup("<div style='", place(block.rect), size(block.rect), ";background-color:#000000'></div>\n");
        }
        addLines(block);
        for (const CTableCell& cell : block.cells) {
            part += Markup("<div style='", place(cell.content.rect), size(cell.content.rect),
                           ";border:1px solid #000000'></div>\n");
            addLines(cell.content);
        }
    }
    part += "</div>\n";
}

// Parts

bool CHtmlWriter::BeginsPart(int32_t headingLevel) const {
    constexpr std::size_t leastSmartPart = 10 * 1024;
    const std::size_t length = partLength + part.size();
    switch (params.partition) {
        case THtmlExportPartitionMode::Heading1:
            return headingLevel == 1 && length > 0;
        case THtmlExportPartitionMode::Heading2:
            return headingLevel <= 2 && length > 0;
        case THtmlExportPartitionMode::Smart:
            return length >= leastSmartPart;
        default:
            return false;
    }
}

void CHtmlWriter::ClosePart() {
    if (partIndex == 0) {
        firstPart.Write(part);
    } else {
        VObj::CMemoryFile content;
        CEncodedFile file(content, params.encoding, params.codePage, true, nullptr, EMissing::Reference);
        file.Write(VObj::FromUtf8(MakeHead() + part + "</body>\n</html>\n"));
        tools.sideFolder.Write(VObj::FromUtf8(GetPartPath(partIndex, false)),
                               {reinterpret_cast<const char*>(content.Bytes().data()), content.Bytes().size()});
    }
    part.clear();
    partLength = 0;
    ++partIndex;
}

std::string CHtmlWriter::GetPartPath(int32_t index, bool fromFirst) const {
    const VObj::CUnicodeString folder = tools.sideFolder.GetName();
    return (fromFirst ? VObj::ToUtf8(folder) + "/" : "") + Markup("part", index + 1, ".html");
}

std::string CHtmlWriter::MakeHead() const {
    const Export::CDocumentInformation& information = params.information;
    const auto meta = [](std::string_view name, VObj::CUnicodeStringView content) {
        return content.empty() ? std::string() : Markup("<meta name='", name, "' content='", content, "'/>\n");
    };
    std::string head = GetDocumentType(params.version);
    head += Markup("<html>\n<head>\n<meta http-equiv='Content-Type' content='text/html; charset=",
                   GetCharset(params.encoding, params.codePage), "'/>\n<title>",
                   VObj::CUnicodeStringView(information.title), "</title>\n", meta("author", information.author),
                   meta("description", information.subject), meta("keywords", information.keywords),
                   meta("generator", information.producer));
    if (!classes.empty()) {
        // Names of fonts were made for attributes.
        head += "<style type='text/css'>\n";
        for (const auto& [style, number] : classes) {
            std::string plain = style;
            for (std::size_t at = plain.find("&quot;"); at != plain.npos; at = plain.find("&quot;", at)) {
                plain.replace(at, 6, "\"");
            }
            head += Markup(".c", number, " {", plain, "}\n");
        }
        head += "</style>\n";
    }
    return head + "</head>\n<body>\n";
}

/// For the first part: the headings of all, or the first ones of the others.
std::string CHtmlWriter::MakeContents() const {
    std::string contents;
    int32_t lastPart = 0;
    for (const CHeading& heading : headings) {
        const bool beginsPart = std::exchange(lastPart, heading.part) != heading.part;
        if (beginsPart || Has(THtmlExportOptions::WriteNavigationReferences)) {
            contents += Markup("<li><a href='", heading.part > 0 ? GetPartPath(heading.part, true) : "", "#heading",
                               heading.number, "'>", VObj::CUnicodeStringView(heading.text), "</a></li>\n");
        }
    }
    return contents.empty() ? "" : "<ul>\n" + contents + "</ul>\n";
}

void CHtmlWriter::Finish() {
    flow.Finish();
    ClosePart();
    CEncodedFile file(tools.file, params.encoding, params.codePage, true, nullptr, EMissing::Reference);
    file.Write(VObj::FromUtf8(MakeHead() + MakeContents()));
    firstPart.Read([&](std::string_view piece) { file.Write(VObj::FromUtf8(piece)); });
    file.Write(u"</body>\n</html>\n");
}

}  // namespace OcrExport
