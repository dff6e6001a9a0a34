#pragma once

#include "OcrExport/FormatWriter.h"
#include "OcrExport/Sheets/SheetRows.h"

#include <Export/SheetParams.h>

namespace OcrExport {

/// How a cell looks. Those that look alike share one format of the file.
struct CCellLook {
    bool hasLines = false;
    bool wraps = false;
    /// None: as the program likes, which is usually by what the cell has.
    VObj::COptional<TextLayout::EAlignment> alignment;
    /// None: as the program likes.
    VObj::COptional<TextLayout::CCharParams> text;
    /// As in "#,##0.00"; empty for texts.
    std::string numberFormat;

    friend auto operator<=>(const CCellLook&, const CCellLook&) = default;
};

struct CSheetSetup {
    std::string name;
    /// As ISO/IEC 29500 numbers it; 0 leaves it to the printer.
    uint8_t paper = 0;
    bool isWide = false;
    bool fitsWidth = false;
    bool isRightToLeft = false;
    /// As spreadsheets write them: "&C" and the text.
    std::string header;
    std::string footer;
};

/// Makes sheets of pages. The formats only write down what they are told: rows from above to below, and in a row its
/// cells from left to right.
class CSheetWriter : public IFormatWriter {
public:
    using Params = Export::CSheetParams;
    static CReadingRules GetReadingRules(const Params& params);

    void AddPage(const CPage& page) final;
    void Finish() final;

protected:
    struct CLimits {
        int32_t rows = 0;
        int32_t columns = 0;
        /// What users are told when a table has more.
        Export::EExportEvent whenCut;
    };

    const Params params;
    const CWriterTools tools;

    CSheetWriter(const Params& sheetParams, const CWriterTools& writerTools, CLimits formatLimits)
        : params(sheetParams), tools(writerTools), limits(formatLimits) {}

    virtual void BeginSheet(const CSheetSetup& setup) = 0;
    virtual void EndSheet() = 0;
    /// In characters; may come behind the sheet's cells, and again.
    virtual void SetColumnWidth(int32_t column, double width) = 0;
    /// In points; 0 leaves the height to the text.
    virtual void BeginRow(int32_t row, double height) = 0;
    virtual void AddBlank(int32_t row, int32_t column, const CCellLook& look) = 0;
    virtual void AddNumber(int32_t row, int32_t column, double number, const CCellLook& look) = 0;
    virtual void AddText(int32_t row, int32_t column, const VObj::CArray<CRun>& runs, const CCellLook& look) = 0;
    /// Called behind the cell.
    virtual void MergeCells(const VObj::CRect& cells) = 0;
    virtual void AddPicture(const CPage& page, const CSheetCell& cell, int32_t row, int32_t column) = 0;
    virtual void FinishFile() = 0;

    bool Has(Kavari::TExcelExportOptions attribute) const { return params.attributes.Has(attribute); }
    /// At most as much as a cell can have.
    static VObj::CUnicodeString CutText(VObj::CUnicodeStringView text);
    /// Without what no cell shows.
    CCellLook MakeLook(const CSheetCell& cell, const TextLayout::CCharParams* looks, std::string numberFormat) const;

private:
    const CLimits limits;
    int32_t sheetCount = 0;
    int32_t rowCount = 0;
    bool wasCut = false;
    /// Of the sheet so far, in twentieths of a point.
    VObj::CArray<int32_t> columnWidths;

    /// Each page has a grid of its own where layouts are kept.
    bool HasSheetForEachPage() const {
        return Has(Kavari::TExcelExportOptions::WritePagesToWorksheets) ||
               Has(Kavari::TExcelExportOptions::RetainLayout);
    }
    void BeginSheetFor(const CPage& page);
    void SetRunningTitles(const CPage& page, CSheetSetup& setup) const;
    void AddRow(const CPage& page, const CSheetRow& row);
    void AddCell(const CPage& page, const CSheetCell& cell, int32_t column);
    void AddCellText(const CSheetCell& cell, int32_t column);
};

}  // namespace OcrExport
