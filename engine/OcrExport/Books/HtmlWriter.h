#pragma once

#include "OcrExport/Books/HtmlMarkup.h"
#include "OcrExport/Files/EncodedFile.h"
#include "OcrExport/Files/WaitingText.h"
#include "OcrExport/FormatWriter.h"
#include "OcrExport/Page/Flow.h"

#include <Export/BookParams.h>

namespace OcrExport {

/// Pages for browsers. Their syntax is that of XML, too. Pictures, and all parts but the first, lie in the side folder.
class CHtmlWriter final : public IFormatWriter, private IFlowReceiver, private IHtmlFile {
public:
    using Params = Export::CHtmlParams;
    static CReadingRules GetReadingRules(const Params& params);

    CHtmlWriter(const Params& htmlParams, const CWriterTools& writerTools);

    void AddPage(const CPage& page) override;
    void Finish() override;

private:
    struct CHeading {
        int32_t level = 1;
        int32_t part = 0;
        int32_t number = 0;
        VObj::CUnicodeString text;
    };

    const Params params;
    const CWriterTools tools;
    /// Writes the open part. What is finished of the first one waits.
    CHtmlMarkup markup;
    CFlow flow;
    CWaitingText firstPart;
    int32_t partIndex = 0;
    std::size_t partLength = 0;
    int32_t pageCount = 0;
    int32_t pictureCount = 0;
    VObj::CArray<CHeading> headings;
    /// The first heading, or else the first line: the title of a document that has none.
    VObj::CUnicodeString firstLine;
    bool isHeading = false;

    void TakeParagraph(const CParagraph& paragraph, const CFlowPlace&) override { markup.AddParagraph(paragraph); }
    void TakeOther(const CPage& page, const CBlock& block) override { markup.AddBlock(page, block); }
    std::string BeginHeading(int32_t level, VObj::CUnicodeString text) override;
    std::string KeepPicture(const CPackedPicture& picture) override;

    bool Has(Kavari::THtmlExportOptions attribute) const { return params.attributes.Has(attribute); }

    void FindTitle(const CPage& page);
    void AddFlowingPage(const CPage& page);
    void AddColumnsPage(const CPage& page);
    void AddExactPage(const CPage& page);
    void AddExactLines(const CPage& page, const CBlock& block);

    bool BeginsPart(int32_t headingLevel) const;
    void ClosePart();
    std::string MakeHead() const;
    std::string MakeContents() const;
    std::string GetPartPath(int32_t index, bool fromFirst) const;
};

}  // namespace OcrExport
