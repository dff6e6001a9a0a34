#pragma once

#include "OcrExport/Files/ZipWriter.h"
#include "OcrExport/FormatWriter.h"
#include "OcrExport/Slides/Slide.h"

namespace OcrExport {

/// Presentations as ISO/IEC 29500 describes them: a slide for each page.
class CPptxWriter final : public IFormatWriter {
public:
    using Params = Export::CSlideParams;
    /// Slides have 56 inches at most.
    static constexpr int32_t MostPaper = 80640;
    static CReadingRules GetReadingRules(const Params& params);
    static bool HasPlaces(const Params&) { return true; }

    CPptxWriter(const Params& slideParams, const CWriterTools& writerTools);

    void AddPage(const CPage& page) override;
    void Finish() override;

private:
    const Params params;
    CTextFitter fitter;
    CZipWriter zip;
    /// All slides have it.
    VObj::CSize size;
    int32_t slideCount = 0;
    int32_t pictureCount = 0;

    void AddPart(const std::string& name, std::string_view element, std::string_view attributes,
                 std::string_view content);
    void AddRelations(std::string_view part, const CRelations& relations);
    void AddTemplate();
    std::string KeepPicture(const CPackedPicture& picture);
};

}  // namespace OcrExport
