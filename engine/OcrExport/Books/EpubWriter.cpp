#include "OcrExport/Books/EpubWriter.h"

#include "OcrExport/Page/Notes.h"

namespace OcrExport {

namespace {

using Kavari::TEbookExportOptions;
using Kavari::TFontMode;

CHtmlRules GetChapterRules(const Export::CBookParams& params) {
    CHtmlRules rules;
    rules.fonts = std::nullopt;
    if (params.fonts == TFontMode::Full) {
        rules.fonts = CHtmlRules::ESizes::Relative;
    }
    rules.namesNotes = rules.countsFromAny = params.version == Kavari::TEpubExportVersion::Ver3;
    rules.pictures = params.pictures;
    return rules;
}

/// The words of a line, each in the room that it has on the page, in whatever font.
std::string DrawWords(const CLine& line, DocumentProcessing::ETurn turn) {
    using DocumentProcessing::ETurn;
    const VObj::CRect& whole = line.rect;
    const auto turned = [](int32_t x, int32_t y, int32_t angle) {
        return Markup(" transform='translate(", x, " ", y, ") rotate(", angle, ")'");
    };
    std::string words = turn == ETurn::Clockwise          ? turned(whole.right, whole.bottom, -90)
                        : turn == ETurn::CounterClockwise ? turned(whole.left, whole.top, 90)
                        : turn == ETurn::UpsideDown       ? turned(whole.right, whole.top, 180)
                                                          : "";
    words += ">";
    for (const CWord& word : line.words) {
        const VObj::CRect& rect = word.rect;
        const bool isSideways = turn == ETurn::Clockwise || turn == ETurn::CounterClockwise;
        const int32_t x = turn == ETurn::Clockwise          ? whole.bottom - rect.bottom
                          : turn == ETurn::CounterClockwise ? rect.top - whole.top
                          : turn == ETurn::UpsideDown       ? whole.right - rect.right
                                                            : rect.left;
        const int32_t y = isSideways || turn == ETurn::UpsideDown ? 0 : word.baseline;
        const int32_t length = isSideways ? rect.bottom - rect.top : rect.right - rect.left;
        words += Markup(word.begin > line.words.front().begin ? " " : "", "<tspan x='", x, "' y='", y, "' textLength='",
                        std::max(length, 1), "'>", line.GetText(word), "</tspan>");
    }
    return words;
}

}  // namespace

CReadingRules GetBookReadingRules(const Export::CBookParams& params) {
    using TextLayout::ECharParam;
    CReadingRules rules;
    rules.keepsPictures = rules.showsCodes = params.pictures.has_value();
    rules.keepsRunningTitles = false;
    rules.keepsColors = false;  // readers choose them, for the night, too
    rules.findsLinks = params.writesLinks;
    for (const ECharParam param : {ECharParam::Bold, ECharParam::Italic, ECharParam::Underlined, ECharParam::StruckOut,
                                   ECharParam::SmallCapitals}) {
        rules.params.Set(param, params.fonts != TFontMode::Plain);
    }
    return rules;
}

CPackedPicture PackWholePage(const CPage& page, const Export::CBookParams& params) {
    return PackPicture(page, {0, 0, page.size.width, page.size.height},
                       params.pictures.value_or(Export::CPictureParams()));
}

CEpubWriter::CEpubWriter(const Params& bookParams, const CWriterTools& writerTools)
    : params(bookParams),
      callback(writerTools.callback),
      book(writerTools.file, params),
      markup(GetChapterRules(params), *this),
      flow(*this, true),
      fonts(params.fonts == TFontMode::Full && !book.IsFixed() ? params.embeddedFonts.Get() : nullptr) {}

void CEpubWriter::AddPage(const CPage& page) {
    const bool isCover = pageCount++ == 0 && params.attributes.Has(TEbookExportOptions::TreatFirstPageAsCover) &&
                         page.picture != nullptr;
    languages.Add(page);
    if (book.IsFixed()) {
        AddFixedPage(page);
    } else if (isCover) {
        AddCover(page);
    } else {
        CPage content = page;
        AttachNotes(content);
        flow.AddPage(content);
    }
}

void CEpubWriter::Finish() {
    flow.Finish();
    FinishChapter();
    if (!book.HasChapters()) {
        AddToChapter("<p></p>\n");
        FinishChapter();
    }
    if (params.authors.empty()) {
        callback.OnEvent(Export::EExportEvent::NoAuthors, {});
    }
    const std::string_view usual = book.IsFixed() ? "body {margin:0}\n" : "img {max-width:100%;height:auto}\n";
    book.Finish(languages.FindCode(), Markup(fonts.Write(book, callback), usual, markup.MakeSheet()));
}

// Chapters

void CEpubWriter::TakeParagraph(const CParagraph& paragraph, const CFlowPlace&) {
    constexpr std::size_t longestChapter = 256 * 1024;  // readers are slow with longer ones
    if (chapterLength > longestChapter) {
        FinishChapter();
    }
    fonts.Add(paragraph);
    markup.AddParagraph(paragraph);
    hasText = hasText || paragraph.role != TextLayout::EStyleRole::Heading;
    AddToChapter(markup.Take());
}

void CEpubWriter::TakeOther(const CPage& page, const CBlock& block) {
    for (const CTableCell& cell : block.cells) {
        std::ranges::for_each(cell.content.paragraphs, [&](const CParagraph& own) { fonts.Add(own); });
    }
    markup.AddBlock(page, block);
    hasText = true;
    AddToChapter(markup.Take());
}

/// Those of the upper two levels begin chapters.
std::string CEpubWriter::BeginHeading(int32_t level, VObj::CUnicodeString text) {
    constexpr int32_t lowestChapter = 2;
    if (level <= lowestChapter && hasText) {
        FinishChapter();
    }
    chapterTitle = chapterTitle.empty() ? text : chapterTitle;
    std::string id = Markup("heading", ++headingCount);
    book.AddHeading(level, GetChapterName() + "#" + id, std::move(text));
    return id;
}

void CEpubWriter::AddToChapter(std::string_view text) {
    if (text.empty()) {
        return;
    }
    if (chapter == nullptr) {
        chapter = std::make_unique<CZipText>();
        *chapter << book.MakeHead(chapterTitle);
    }
    *chapter << text;
    chapterLength += text.size();
}

void CEpubWriter::FinishChapter() {
    AddToChapter(markup.TakeWhole());
    if (chapter != nullptr) {
        *chapter << CEpubPackage::ChapterEnd;
        book.AddChapter(GetChapterName(), *chapter);
        chapter = nullptr;
        ++chapterNumber;
    }
    chapterLength = 0;
    chapterTitle.clear();
    hasText = false;
}

void CEpubWriter::AddCover(const CPage& page) {
    const std::string picture = book.AddPicture(PackWholePage(page, params), true);
    CZipText cover;
    cover << book.MakeHead(u"") << Markup("<p><img src='", picture, "' alt=''/></p>\n") << CEpubPackage::ChapterEnd;
    book.AddChapter("cover.xhtml", cover);
}

// Fixed pages

/// The page's picture, and over it the text, unseen. Without a picture the text is seen.
void CEpubWriter::AddFixedPage(const CPage& page) {
    const bool hasPicture = page.picture != nullptr && params.pictures;
    const std::string name = Markup("page", pageCount, ".xhtml");
    const auto toPixels = [&](int32_t length) { return std::max(length * 96 / page.resolution, 1); };
    const int32_t width = toPixels(page.size.width);
    const int32_t height = toPixels(page.size.height);
    for (const CBlock& block : page.blocks) {
        for (const CParagraph& paragraph : block.paragraphs) {
            if (paragraph.role == TextLayout::EStyleRole::Heading) {
                book.AddHeading(std::clamp(paragraph.level, 1, 6), name, paragraph.GetText());
            }
        }
    }
    CZipText text;
    text << book.MakeHead(VObj::UnicodeStr(page.number),
                          Markup("<meta name='viewport' content='width=", width, ", height=", height, "'/>\n"));
    text << Markup("<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='", width,
                   "' height='", height, "' viewBox='0 0 ", page.size.width, " ", page.size.height, "'>\n");
    if (hasPicture) {
        const bool isCover = pageCount == 1 && params.attributes.Has(TEbookExportOptions::TreatFirstPageAsCover);
        text << Markup("<image width='", page.size.width, "' height='", page.size.height, "' xlink:href='",
                       book.AddPicture(PackWholePage(page, params), isCover), "'/>\n");
    }
    text << MakeFixedText(page, !hasPicture) << "</svg>\n" << CEpubPackage::ChapterEnd;
    book.AddChapter(name, text, true);
}

std::string CEpubWriter::MakeFixedText(const CPage& page, bool isSeen) {
    std::string text = isSeen ? "<g>\n" : "<g fill-opacity='0'>\n";
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock& block) {
        text += Markup("<text font-size='", std::max(line.size * page.resolution / 1440, 1), "'",
                       DrawWords(line, block.turn), "</text>\n");
    });
    return text + "</g>\n";
}

}  // namespace OcrExport
