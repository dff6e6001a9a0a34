#pragma once

#include "OcrExport/EncodedFile.h"
#include "OcrExport/Flow.h"
#include "OcrExport/FormatWriter.h"
#include "OcrExport/WaitingText.h"

#include <Export/BookParams.h>

#include <map>

namespace OcrExport {

/// Pages for browsers. Their syntax is that of XML, too. Pictures, and all parts but the first, lie in the side folder.
class CHtmlWriter final : public IFormatWriter, private IFlowReceiver {
public:
    using Params = Export::CHtmlParams;
    static CReadingRules GetReadingRules(const Params& params);

    CHtmlWriter(const Params& htmlParams, const CWriterTools& writerTools);

    void AddPage(const CPage& page) override;
    void Finish() override;

private:
    /// How looks are written: as classes of a style sheet, beside each text, or as HTML 3.2 did.
    enum class EStyling { Sheet, Attributes, Elements };
    struct CHeading {
        int32_t level = 1;
        int32_t part = 0;
        int32_t number = 0;
        VObj::CUnicodeString text;
    };

    const Params params;
    const CWriterTools tools;
    const EStyling styling;
    CFlow flow;
    CWaitingText firstPart;
    /// What is written of the open part; of the first one only the newest page.
    std::string part;
    int32_t partIndex = 0;
    std::size_t partLength = 0;
    int32_t pageCount = 0;
    int32_t pictureCount = 0;
    VObj::CArray<CHeading> headings;
    /// Classes of the style sheet by what they say.
    std::map<std::string, int32_t> classes;

    void TakeParagraph(const CParagraph& paragraph, const CFlowPlace& place) override;
    void TakeOther(const CPage& page, const CBlock& block) override;

    bool Has(Kavari::THtmlExportOptions attribute) const { return params.attributes.Has(attribute); }
    bool IsPlain() const { return params.layout == Kavari::THtmlExportPageFormat::PlainText; }

    void AddExactPage(const CPage& page);
    void AddColumnsPage(const CPage& page);
    void AddBlock(const CPage& page, const CBlock& block);
    void AddParagraph(const CParagraph& paragraph, bool isInCell);
    void AddTable(const CPage& page, const CBlock& table);
    void AddPicture(const CPage& page, const CBlock& block, std::string_view style);

    std::string MakeRun(const CRun& run);
    std::string MakeLooks(std::string_view style);
    std::string MakeFontSize(int32_t size) const;
    bool BeginsPart(int32_t headingLevel) const;
    void ClosePart();
    std::string MakeHead() const;
    std::string MakeContents() const;
    std::string GetPartPath(int32_t index, bool fromFirst) const;
};

}  // namespace OcrExport
