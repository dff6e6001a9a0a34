#pragma once

#include "OcrExport/FormatWriter.h"
#include "OcrExport/SheetRows.h"

#include <Export/SheetParams.h>

struct lxw_format;
struct lxw_workbook;
struct lxw_worksheet;

namespace OcrExport {

/// Spreadsheets as ISO/IEC 29500 describes them. What is finished waits on the disk, so that memory holds a page.
class CXlsxWriter final : public IFormatWriter {
public:
    using Params = Export::CSheetParams;
    static CReadingRules GetReadingRules(const Params& params);

    CXlsxWriter(const Params& sheetParams, const CWriterTools& writerTools);
    ~CXlsxWriter() override;

    void AddPage(const CPage& page) override;
    void Finish() override;

private:
    struct CSheetPicture {
        uint32_t row = 0;
        uint16_t column = 0;
        std::string path;
        /// As the library counts pixels, 96 an inch.
        double width = 1;
        double height = 1;
    };

    const Params params;
    const CWriterTools tools;
    /// Holds the unfinished file and its pictures.
    const VObj::CUnicodeString folder;
    lxw_workbook* book = nullptr;
    lxw_worksheet* sheet = nullptr;
    int32_t sheetCount = 0;
    int32_t pictureCount = 0;
    uint32_t rowCount = 0;
    bool wasCut = false;
    std::size_t widestTable = 0;
    VObj::CArray<CSheetPicture> pictures;
    /// By all that they say.
    std::map<std::string, lxw_format*> formats;

    bool Has(Kavari::TExcelExportOptions attribute) const { return params.attributes.Has(attribute); }
    /// Each page has a grid of its own where layouts are kept.
    bool HasSheetForEachPage() const {
        return Has(Kavari::TExcelExportOptions::WritePagesToWorksheets) ||
               Has(Kavari::TExcelExportOptions::RetainLayout);
    }
    std::string GetPath(std::string_view name) const;
    void BeginSheet(const CPage& page);
    void CloseSheet();
    void AddRunningTitles(const CPage& page);
    void AddRow(const CPage& page, const CSheetRow& row);
    void AddCell(const CPage& page, const CSheetCell& cell, uint16_t column);
    void AddText(const CSheetCell& cell, uint16_t column);
    void AddPicture(const CPage& page, const CSheetCell& cell, uint16_t column);
    lxw_format* GetFormat(const CSheetCell& cell, const TextLayout::CCharParams* looks,
                          const std::string& numberFormat);
    void MergeRange(const CSheetCell& cell, uint16_t column);
    void SetProperties();
};

}  // namespace OcrExport
