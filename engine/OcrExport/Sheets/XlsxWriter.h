#pragma once

#include "OcrExport/Sheets/SheetWriter.h"

struct lxw_format;
struct lxw_workbook;
struct lxw_worksheet;

namespace OcrExport {

/// Spreadsheets as ISO/IEC 29500 describes them. What is finished waits on the disk, so that memory holds a page.
class CXlsxWriter final : public CSheetWriter {
public:
    CXlsxWriter(const Params& sheetParams, const CWriterTools& writerTools);
    ~CXlsxWriter() override;

private:
    struct CSheetPicture {
        uint32_t row = 0;
        uint16_t column = 0;
        std::string path;
        /// As the library counts pixels, 96 an inch.
        double width = 1;
        double height = 1;
    };

    /// Holds the unfinished file and its pictures.
    const VObj::CUnicodeString folder;
    lxw_workbook* book = nullptr;
    lxw_worksheet* sheet = nullptr;
    int32_t pictureCount = 0;
    VObj::CArray<CSheetPicture> pictures;
    std::map<CCellLook, lxw_format*> formats;

    std::string GetPath(std::string_view name) const;
    void BeginSheet(const CSheetSetup& setup) override;
    void EndSheet() override;
    void SetColumnWidth(int32_t column, double width) override;
    void BeginRow(int32_t row, double height) override;
    void AddBlank(int32_t row, int32_t column, const CCellLook& look) override;
    void AddNumber(int32_t row, int32_t column, double number, const CCellLook& look) override;
    void AddText(int32_t row, int32_t column, const VObj::CArray<CRun>& runs, const CCellLook& look) override;
    void MergeCells(const VObj::CRect& cells) override;
    void AddPicture(const CPage& page, const CSheetCell& cell, int32_t row, int32_t column) override;
    void FinishFile() override;
    lxw_format* GetFormat(const CCellLook& look);
    void SetProperties();
};

}  // namespace OcrExport
