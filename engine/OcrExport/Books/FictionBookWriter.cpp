#include "OcrExport/Books/FictionBookWriter.h"

#include "OcrExport/Books/EpubWriter.h"
#include "OcrExport/Files/Dates.h"
#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/Notes.h"
#include "OcrExport/Page/Tables.h"

namespace OcrExport {

namespace {

/// In lines, so that no reader has to hold one of megabytes.
std::string MakeBase64(std::string_view bytes) {
    constexpr std::string_view digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    constexpr std::size_t bytesInLine = 57;
    std::string text;
    text.reserve(bytes.size() * 3 / 2);
    for (std::size_t i = 0; i < bytes.size(); i += 3) {
        const auto byte = [&](std::size_t k) { return i + k < bytes.size() ? static_cast<uint8_t>(bytes[i + k]) : 0U; };
        const uint32_t group = byte(0) << 16 | byte(1) << 8 | byte(2);
        text += i % bytesInLine == 0 && i > 0 ? "\n" : "";
        text += digits[group >> 18];
        text += digits[group >> 12 & 63];
        text += i + 1 < bytes.size() ? digits[group >> 6 & 63] : '=';
        text += i + 2 < bytes.size() ? digits[group & 63] : '=';
    }
    return text;
}

std::string MakeElement(std::string_view element, VObj::CUnicodeStringView text) {
    return Markup("<", element, ">", text, "</", element, ">");
}

/// Somebody has a first and a last name, or a nickname.
std::string MakeAuthors(const VObj::CArray<Export::CBookAuthor>& authors) {
    std::string made;
    for (const Export::CBookAuthor& author : authors) {
        const bool hasNames = !author.firstName.empty() && !author.lastName.empty();
        made += "<author>";
        made += hasNames ? Markup(MakeElement("first-name", author.firstName),
                                  MakeOptional("middle-name", author.middleName),
                                  MakeElement("last-name", author.lastName), MakeOptional("nickname", author.nickName))
                         : MakeElement("nickname", author.nickName);
        made += "</author>\n";
    }
    return made.empty() ? "<author><nickname/></author>\n" : made;  // there must be one
}

}  // namespace

CReadingRules CFictionBookWriter::GetReadingRules(const Params& params) {
    return GetBookReadingRules(params);
}

CFictionBookWriter::CFictionBookWriter(const Params& bookParams, const CWriterTools& writerTools)
    : params(bookParams), tools(writerTools), flow(*this, true), body(tools.file), pictures(tools.file) {}

void CFictionBookWriter::AddPage(const CPage& page) {
    const bool isCover = pageCount++ == 0 && page.picture != nullptr &&
                         params.attributes.Has(Kavari::TEbookExportOptions::TreatFirstPageAsCover);
    languages.Add(page);
    if (isCover) {
        cover = AddPicture(PackWholePage(page, params));
        return;
    }
    CPage content = page;
    AttachNotes(content);
    flow.AddPage(content);
}

void CFictionBookWriter::Finish() {
    flow.Finish();
    WriteTexts(false);
    EndSections(1);
    if (sections.front().isEmpty) {
        Write("<section><empty-line/></section>\n");
    }
    if (params.authors.empty()) {
        tools.callback.OnEvent(Export::EExportEvent::NoAuthors, {});
    }
    const auto write = [&](std::string_view text) { tools.file.Write(text.data(), text.size()); };
    write(
        Markup("<?xml version='1.0' encoding='UTF-8'?>\n"
               "<FictionBook xmlns='http://www.gribuser.ru/xml/fictionbook/2.0' "
               "xmlns:l='http://www.w3.org/1999/xlink'>\n",
               MakeDescription(), "<body>\n"));
    body.Read(write);
    write("</body>\n");
    write(notes.empty() ? "" : "<body name='notes'>\n" + notes + "</body>\n");
    pictures.Read(write);
    write("</FictionBook>\n");
}

std::string CFictionBookWriter::MakeDescription() const {
    const Export::CDocumentInformation& information = params.information;
    const std::string authors = MakeAuthors(params.authors);
    const std::string language = languages.FindCode();
    const std::string date = MakeIsoDate(information.modificationDate.value_or(u"")).substr(0, 10);
    return Markup(
        "<description>\n<title-info>\n<genre>nonfiction</genre>\n", authors,
        MakeElement("book-title", information.title),
        information.subject.empty() ? ""
                                    : Markup("<annotation>", MakeElement("p", information.subject), "</annotation>"),
        MakeOptional("keywords", information.keywords), cover.empty() ? "" : "<coverpage>" + cover + "</coverpage>",
        "<lang>", language.empty() ? "und" : language, "</lang>\n</title-info>\n<document-info>\n", authors,
        MakeOptional("program-used", information.producer), "<date value='", date, "'>", date, "</date><id>", id.Get(),
        "</id><version>1.0</version>\n</document-info>\n</description>\n");
}

// Texts

void CFictionBookWriter::TakeParagraph(const CParagraph& paragraph, const CFlowPlace&) {
    if (paragraph.role == TextLayout::EStyleRole::Heading) {
        BeginSection(paragraph);
    } else {
        texts += Markup("<p>", MakeRuns(paragraph), "</p>\n");
        constexpr std::size_t mostInMemory = 256 * 1024;
        if (texts.size() > mostInMemory) {
            WriteTexts(true);
        }
    }
}

void CFictionBookWriter::TakeOther(const CPage& page, const CBlock& block) {
    if (block.content == EContent::Table) {
        texts += MakeTable(page, block);
    } else if (block.content == EContent::Picture && page.picture != nullptr && params.pictures) {
        texts += texts.empty() ? "<empty-line/>\n" : "";  // a section must not begin with one
        texts += AddPicture(PackPicture(page, block.onPicture, *params.pictures)) + "\n";
    }
}

void CFictionBookWriter::BeginSection(const CParagraph& heading) {
    const int32_t level = std::max(heading.level, 1);
    WriteTexts(sections.back().level < level);
    EndSections(level);
    sections.back().hasSections = true;
    sections.back().isEmpty = false;
    Write(Markup("<section>\n<title><p>", MakeRuns(heading), "</p></title>\n"));
    sections.push_back({level});
}

/// Those of that level, and all that lie deeper.
void CFictionBookWriter::EndSections(int32_t level) {
    for (; sections.back().level >= level; sections.pop_back()) {
        Write(sections.back().isEmpty ? "<empty-line/>\n</section>\n" : "</section>\n");
    }
}

void CFictionBookWriter::WriteTexts(bool isAmongSections) {
    if (texts.empty()) {
        return;
    }
    CSection& section = sections.back();
    section.hasSections = section.hasSections || isAmongSections;
    section.isEmpty = false;
    Write(section.hasSections ? "<section>\n" + texts + "</section>\n" : texts);
    texts.clear();
}

void CFictionBookWriter::Write(std::string_view text) {
    id.Add(text);
    body.Write(text);
}

std::string CFictionBookWriter::MakeRuns(const CParagraph& paragraph) {
    std::string made;
    std::ranges::for_each(paragraph.runs, [&](const CRun& run) { made += MakeRun(run); });
    return made;
}

std::string CFictionBookWriter::MakeRun(const CRun& run) {
    std::string made = Markup(VObj::CUnicodeStringView(run.text));
    const auto enclose = [&](bool isSet, std::string_view name) {
        made = isSet ? Markup("<", name, ">", made, "</", name, ">") : std::move(made);
    };
    enclose(run.params.isSubscript, "sub");
    enclose(run.params.isSuperscript, "sup");
    enclose(run.params.isStruckOut, "strikethrough");
    enclose(run.params.isItalic, "emphasis");
    enclose(run.params.isBold, "strong");
    if (run.note != nullptr) {
        return MakeReference(made, *run.note);
    }
    return run.link.empty() ? made : Markup("<a l:href='", VObj::CUnicodeStringView(run.link), "'>", made, "</a>");
}

std::string CFictionBookWriter::MakeReference(const std::string& mark, const CNote& note) {
    const int32_t number = ++noteCount;
    std::string written = Markup("<section id='note", number, "'>\n<title><p>", mark, "</p></title>\n");
    for (const CParagraph& paragraph : note.paragraphs) {
        written += Markup("<p>", MakeRuns(paragraph), "</p>\n");
    }
    notes += written + "</section>\n";
    return Markup("<a l:href='#note", number, "' type='note'>", mark, "</a>");
}

// Tables and pictures

/// Cells have no paragraphs.
std::string CFictionBookWriter::MakeTable(const CPage& page, const CBlock& table) {
    std::string made = "<table>\n";
    const CTableGrid grid(table);
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        made += "<tr>";
        grid.ForEachCell(row, [&](const CTableCell& cell, int32_t, int32_t span, bool beginsHere) {
            if (!beginsHere) {
                return;
            }
            const int32_t rows = cell.GetRowCount();
            made += Markup("<td", span > 1 ? Markup(" colspan='", span, "'") : "",
                           rows > 1 ? Markup(" rowspan='", rows, "'") : "", ">");
            if (cell.content.content == EContent::Picture) {
                made += page.picture != nullptr && params.pictures
                            ? AddPicture(PackPicture(page, cell.content.onPicture, *params.pictures))
                            : "";
            } else {
                for (const CParagraph& paragraph : cell.content.paragraphs) {
                    made += &paragraph != &cell.content.paragraphs.front() ? " " : "";
                    made += MakeRuns(paragraph);
                }
            }
            made += "</td>";
        });
        made += "</tr>\n";
    }
    return made + "</table>\n";
}

std::string CFictionBookWriter::AddPicture(const CPackedPicture& picture) {
    const std::string name = Markup("picture", ++pictureCount, ".", picture.type);
    pictures.Write(Markup("<binary id='", name, "' content-type='image/", picture.type, "'>",
                          MakeBase64(picture.GetText()), "</binary>\n"));
    return Markup("<image l:href='#", name, "'/>");
}

}  // namespace OcrExport
