#pragma once

#include "OcrExport/Books/BookFonts.h"
#include "OcrExport/Books/HtmlMarkup.h"
#include "OcrExport/Files/Markup.h"
#include "OcrExport/FormatWriter.h"
#include "OcrExport/Page/Flow.h"
#include "OcrExport/Page/Languages.h"

namespace OcrExport {

/// What both formats of books take from a page.
CReadingRules GetBookReadingRules(const Export::CBookParams& params);
/// The picture of the whole page.
CPackedPicture PackWholePage(const CPage& page, const Export::CBookParams& params);

/// Books whose text flows in chapters, or whose pages look as they were scanned, with their text to be found.
class CEpubWriter final : public IFormatWriter, private IFlowReceiver, private IHtmlFile {
public:
    using Params = Export::CBookParams;
    static CReadingRules GetReadingRules(const Params& params) { return GetBookReadingRules(params); }

    CEpubWriter(const Params& bookParams, const CWriterTools& writerTools);

    void AddPage(const CPage& page) override;
    void Finish() override;

private:
    const Params params;
    Export::IExporterCallback& callback;
    CEpubPackage book;
    CHtmlMarkup markup;
    CFlow flow;
    CBookFonts fonts;
    CLanguageFinder languages;
    int32_t pageCount = 0;
    int32_t headingCount = 0;

    /// The open chapter, from its first text on.
    std::unique_ptr<CZipText> chapter;
    int32_t chapterNumber = 1;
    std::size_t chapterLength = 0;
    VObj::CUnicodeString chapterTitle;
    /// Whether it has more than headings.
    bool hasText = false;

    void TakeParagraph(const CParagraph& paragraph, const CFlowPlace& place) override;
    void TakeOther(const CPage& page, const CBlock& block) override;
    std::string BeginHeading(int32_t level, VObj::CUnicodeString text) override;
    std::string KeepPicture(const CPackedPicture& picture) override { return book.AddPicture(picture, false); }

    std::string GetChapterName() const { return Markup("chapter", chapterNumber, ".xhtml"); }
    void AddToChapter(std::string_view text);
    void FinishChapter();
    void AddCover(const CPage& page);
    void AddFixedPage(const CPage& page);
    static std::string MakeFixedText(const CPage& page, bool isSeen);
};

}  // namespace OcrExport
