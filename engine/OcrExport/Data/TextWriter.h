#pragma once

#include "OcrExport/Files/EncodedFile.h"
#include "OcrExport/FormatWriter.h"
#include "OcrExport/Page/Flow.h"

#include <Export/TextParams.h>

namespace OcrExport {

/// Plain text, and the tables of CSV files.
class CTextWriter final : public IFormatWriter, private IFlowReceiver {
public:
    using Params = Export::CTextParams;
    static CReadingRules GetReadingRules(const Params& params);

    CTextWriter(const Params& textParams, const CWriterTools& tools);

    void AddPage(const CPage& page) override;
    void Finish() override;

private:
    const Params params;
    const bool isCsv;
    CEncodedFile file;
    CFlow flow;
    bool hasPages = false;
    bool hasText = false;
    /// Whether the next paragraph stands behind a heading.
    bool isBehindHeading = false;

    void TakeParagraph(const CParagraph& paragraph, const CFlowPlace& place) override;
    void TakeOther(const CPage& page, const CBlock& block) override;

    bool Has(Kavari::TTextExportOptions attribute) const { return params.attributes.Has(attribute); }
    VObj::CUnicodeString MakeCell(const CBlock& content) const;
    void AddLine(VObj::CUnicodeStringView line);
    /// Adds a line as it is: separators may be blanks or control characters.
    void AddRow(const VObj::CUnicodeString& row);
    void AddExactPage(const CPage& page);
};

}  // namespace OcrExport
