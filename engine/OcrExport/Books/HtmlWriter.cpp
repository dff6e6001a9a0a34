#include "OcrExport/Books/HtmlWriter.h"

#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/Columns.h"
#include "OcrExport/Page/Notes.h"

#include <VObj/Files/SystemCalls.h>

#include <cctype>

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

/// The name as a part of an address, where "#", "?" and "%" would mean something else.
std::string EscapeName(VObj::CUnicodeStringView name) {
    constexpr std::string_view plainMarks = "-._~";
    std::string escaped;
    for (const char letter : VObj::SystemCalls::NativePath(name)) {
        const auto byte = static_cast<unsigned char>(letter);
        if (byte < 128 && (std::isalnum(byte) != 0 || plainMarks.find(letter) != plainMarks.npos)) {
            escaped += letter;
        } else {
            escaped += "%" + MakeHex(byte);
        }
    }
    return escaped;
}

bool HasSheet(const Export::CHtmlParams& params) {
    return params.attributes.Has(THtmlExportOptions::AllowCss) && params.version == THtmlExportVersion::Ver40;
}

CHtmlRules GetMarkupRules(const Export::CHtmlParams& params) {
    using EStyling = CHtmlRules::EStyling;
    using ESizes = CHtmlRules::ESizes;
    CHtmlRules rules;
    rules.styling = params.layout == THtmlExportPageFormat::PlainText ? EStyling::None
                    : params.version == THtmlExportVersion::Ver50     ? EStyling::Attributes
                    : HasSheet(params)                                ? EStyling::Sheet
                                                                      : EStyling::Elements;
    const bool hasSteps = params.fontSizes == THtmlExportFontSizeMode::Standart ||
                          (params.fontSizes == THtmlExportFontSizeMode::Auto && rules.styling == EStyling::Elements);
    rules.fonts = hasSteps ? ESizes::Steps : ESizes::Points;
    if (params.attributes.Has(THtmlExportOptions::RestrtictedFontMode)) {
        rules.fonts = std::nullopt;
    }
    rules.hasStructure = params.attributes.Has(THtmlExportOptions::UseDocumentStructure);
    // Parts begin with headings, and links lead there.
    rules.hasHeadings = rules.hasStructure || params.partition != THtmlExportPartitionMode::None ||
                        params.attributes.Has(THtmlExportOptions::WriteNavigationReferences);
    rules.pictures = params.pictures;
    return rules;
}

}  // namespace

CReadingRules CHtmlWriter::GetReadingRules(const Params& params) {
    const auto has = [&](THtmlExportOptions attribute) { return params.attributes.Has(attribute); };
    CReadingRules rules;
    rules.keepsLines = has(THtmlExportOptions::KeepLines);
    rules.keepsPictures = rules.showsCodes = params.pictures.has_value();
    rules.keepsRunningTitles = has(THtmlExportOptions::KeepRunningTitles);
    rules.keepsColors = has(THtmlExportOptions::KeepTextAndBackgroundColor);
    rules.colorsCells = true;
    rules.findsLinks = params.writesLinks;
    rules.params.Set(TextLayout::ECharParam::FontName, !has(THtmlExportOptions::RestrtictedFontMode));
    rules.params.Set(TextLayout::ECharParam::Size, !has(THtmlExportOptions::RestrtictedFontMode));
    return rules;
}

CHtmlWriter::CHtmlWriter(const Params& htmlParams, const CWriterTools& writerTools)
    : params(htmlParams),
      tools(writerTools),
      markup(GetMarkupRules(params), *this),
      flow(*this, !Has(THtmlExportOptions::SeparatePages)),
      firstPart(tools.file) {}

void CHtmlWriter::FindTitle(const CPage& page) {
    ForEachText(page.blocks, [&](const CBlock& block) {
        for (const CParagraph& paragraph : block.paragraphs) {
            const bool isOne = paragraph.role == TextLayout::EStyleRole::Heading;
            if (!block.isRunningTitle && (firstLine.empty() || (isOne && !isHeading))) {
                firstLine = isOne ? paragraph.GetText() : paragraph.lines.front().text;
                isHeading = isOne;
            }
        }
    });
}

void CHtmlWriter::AddPage(const CPage& page) {
    FindTitle(page);
    if (pageCount++ > 0 && Has(THtmlExportOptions::SeparatePages)) {
        flow.Finish();
        markup.Add("<hr/>\n");
    }
    const bool hasStyles = params.version == THtmlExportVersion::Ver50 || HasSheet(params);
    if (params.layout == THtmlExportPageFormat::ExactCopy && hasStyles) {
        AddExactPage(page);
    } else if (params.layout == THtmlExportPageFormat::PageLayout ||
               params.layout == THtmlExportPageFormat::ExactCopy) {
        AddColumnsPage(page);
    } else {
        AddFlowingPage(page);
    }
    if (partIndex == 0) {
        partLength += markup.GetLength();
        firstPart.Write(markup.Take());
    }
}

std::string CHtmlWriter::BeginHeading(int32_t level, VObj::CUnicodeString text) {
    if (BeginsPart(level)) {
        ClosePart();
    }
    const auto number = static_cast<int32_t>(headings.size()) + 1;
    headings.push_back({level, partIndex, number, std::move(text)});
    return Markup("heading", number);
}

std::string CHtmlWriter::KeepPicture(const CPackedPicture& picture) {
    const std::string name = Markup("picture", ++pictureCount, ".", picture.type);
    tools.sideFolder.Write(VObj::FromUtf8(name), picture.GetText());
    return (partIndex == 0 ? EscapeName(tools.sideFolder.GetName()) + "/" : "") + name;
}

void CHtmlWriter::AddFlowingPage(const CPage& page) {
    if (Has(THtmlExportOptions::UseDocumentStructure)) {
        CPage content = page;
        AttachNotes(content);
        flow.AddPage(content);
    } else {
        flow.AddPage(page);
    }
}

// Pages that keep their looks

/// Bands and columns of the page become a table without borders.
void CHtmlWriter::AddColumnsPage(const CPage& page) {
    for (const CBand& band : FindBands(page)) {
        const bool hasColumns = band.columns.size() > 1;
        markup.Add(hasColumns ? "<table width='100%' border='0' cellspacing='0' cellpadding='6'><tr>\n" : "");
        const int32_t width = std::max(band.columns.back().right - band.columns.front().left, 1);
        for (const CBand::CColumn& column : band.columns) {
            markup.Add(hasColumns
                           ? Markup("<td valign='top' width='", (column.right - column.left) * 100 / width, "%'>\n")
                           : "");
            for (const CBlock* const block : column.blocks) {
                markup.AddBlock(page, *block);
            }
            markup.Add(hasColumns ? "</td>\n" : "");
        }
        markup.Add(hasColumns ? "</tr></table>\n" : "");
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
    markup.Add(Markup("<div style='position:relative;overflow:hidden;background-color:#FFFFFF",
                      size({0, 0, page.size.width, page.size.height}), "'>\n"));
    for (const CBlock* const next : GetFromBelow(page)) {
        const CBlock& block = *next;
        if (block.content == EContent::Picture) {
            markup.AddPicture(page, block, Markup(" style='", place(block.rect), "'"));
        } else if (block.content == EContent::Separator) {
            markup.Add(
                Markup("<div style='", place(block.rect), size(block.rect), ";background-color:#000000'></div>\n"));
        }
        AddExactLines(page, block);
        for (const CTableCell& cell : block.cells) {
            markup.Add(Markup("<div style='", place(cell.content.rect), size(cell.content.rect),
                              cell.ground != Kavari::NoColor ? ";background-color:#" + MakeColor(cell.ground) : "",
                              block.hasLines ? ";border:1px solid #000000'></div>\n" : "'></div>\n"));
            AddExactLines(page, cell.content);
        }
    }
    markup.Add("</div>\n");
}

void CHtmlWriter::AddExactLines(const CPage& page, const CBlock& block) {
    for (const CParagraph& paragraph : block.paragraphs) {
        for (const CLine& line : paragraph.lines) {
            // The letters' depth and height, above and below the line, in parts of their size.
            const int32_t baseline = line.words.front().baseline;
            const double top = page.ToPoints(baseline) - line.size / 20.0 * 0.91;
            markup.Add(Markup("<div style='position:absolute;white-space:nowrap;line-height:1.15;left:",
                              page.ToPoints(line.rect.left), "pt;top:", top, "pt'>"));
            for (const auto& run : line.params.GetRuns()) {
                const auto begin = static_cast<std::size_t>(run.begin);
                markup.Add(
                    markup.MakeRun({line.text.substr(begin, static_cast<std::size_t>(run.end) - begin), run.value}));
            }
            markup.Add("</div>\n");
        }
    }
}

// Parts

bool CHtmlWriter::BeginsPart(int32_t headingLevel) const {
    constexpr std::size_t leastSmartPart = 10 * 1024;
    const std::size_t length = partLength + markup.GetLength();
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
    const std::string part = markup.TakeWhole();
    if (partIndex == 0) {
        firstPart.Write(part);
    } else {
        VObj::CMemoryFile content;
        CEncodedFile file(content, params.encoding, params.codePage, true, nullptr, EMissing::Reference);
        file.Write(VObj::FromUtf8(MakeHead() + part + "</body>\n</html>\n"));
        tools.sideFolder.Write(VObj::FromUtf8(GetPartPath(partIndex, false)),
                               {reinterpret_cast<const char*>(content.Bytes().data()), content.Bytes().size()});
    }
    partLength = 0;
    ++partIndex;
}

std::string CHtmlWriter::GetPartPath(int32_t index, bool fromFirst) const {
    return (fromFirst ? EscapeName(tools.sideFolder.GetName()) + "/" : "") + Markup("part", index + 1, ".html");
}

std::string CHtmlWriter::MakeHead() const {
    const Export::CDocumentInformation& information = params.information;
    const auto meta = [](std::string_view name, VObj::CUnicodeStringView content) {
        return content.empty() ? std::string() : Markup("<meta name='", name, "' content='", content, "'/>\n");
    };
    std::string head = GetDocumentType(params.version);
    head += Markup("<html>\n<head>\n<meta http-equiv='Content-Type' content='text/html; charset=",
                   GetCharset(params.encoding, params.codePage), "'/>\n<title>",
                   VObj::CUnicodeStringView(information.title.empty() ? firstLine : information.title), "</title>\n",
                   meta("author", information.author), meta("description", information.subject),
                   meta("keywords", information.keywords), meta("generator", information.producer));
    const std::string sheet = markup.MakeSheet();
    head += sheet.empty() ? "" : "<style type='text/css'>\n" + sheet + "</style>\n";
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
