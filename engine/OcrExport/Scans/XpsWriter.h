#pragma once

#include "OcrExport/Files/PackedPicture.h"
#include "OcrExport/Files/ZipWriter.h"
#include "OcrExport/FormatWriter.h"

#include <Export/ScanParams.h>

namespace OcrExport {

/// Pages that print as they were scanned. Their texts stand below the pictures, in a font that leaves no mark.
class CXpsWriter final : public IFormatWriter {
public:
    using Params = Export::CXpsParams;
    static CReadingRules GetReadingRules(const Params& params);
    static bool HasPlaces(const Params&) { return true; }

    CXpsWriter(const Params& xpsParams, const CWriterTools& tools);

    void AddPage(const CPage& page) override;
    void Finish() override;

private:
    const Params params;
    CZipWriter zip;
    /// What names the pages.
    CZipText document;
    int32_t pageCount = 0;
    bool hasTexts = false;
};

}  // namespace OcrExport
