#pragma once

#include "OcrExport/Files/PageLayers.h"
#include "OcrExport/Files/Programs.h"
#include "OcrExport/FormatWriter.h"

#include <Export/ScanParams.h>

namespace OcrExport {

/// Small scans with their texts behind them. The programs of the package djvulibre-bin pack the pictures and put the
/// file together.
class CDjvuWriter final : public IFormatWriter {
public:
    using Params = Export::CDjvuParams;
    static CReadingRules GetReadingRules(const Params& params);

    CDjvuWriter(const Params& djvuParams, const CWriterTools& writerTools);

    void AddPage(const CPage& page) override;
    void Finish() override;

private:
    /// What a page consists of: letters in their colours over a ground of one pixel for several.
    struct CParts {
        Image::CPix letters = {};
        /// As `djvumake` is told them.
        VObj::CString colors = "#000000";
        /// The bytes of a picture file; empty for black letters on white paper.
        VObj::CString ground = {};
    };

    const Params params;
    const CWriterTools tools;
    const CPrograms programs;
    int32_t pageCount = 0;

    CParts MakeParts(const CPage& page) const;
    CParts MakeLayeredParts(const CPage& page, const PIX* picture) const;
    CParts MakeWholeParts(const CPage& page, const PIX* picture) const;
    int32_t GetGroundScale(const CPage& page) const;
    void PackGround(const VObj::CString& picture) const;
};

}  // namespace OcrExport
