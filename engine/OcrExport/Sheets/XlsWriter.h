#pragma once

#include "OcrExport/Files/WaitingText.h"
#include "OcrExport/Sheets/CompoundFile.h"
#include "OcrExport/Sheets/SheetWriter.h"
#include "OcrExport/Sheets/XlsPictures.h"

namespace OcrExport {

/// The texts of all cells, which stand before the sheets. All but the first 8 KB wait on the disk.
class CXlsTexts {
public:
    struct CFontChange {
        uint16_t position = 0;
        uint16_t font = 0;
    };

    explicit CXlsTexts(const VObj::CBaseFile& target) : waiting(target) {}

    /// Answers its number.
    uint32_t Add(VObj::CUnicodeStringView text, const VObj::CArray<CFontChange>& changes);
    /// As records; nothing may be added afterwards.
    std::size_t Finish();
    void Read(const std::function<void(std::string_view)>& take);

private:
    CWaitingText waiting;
    std::string first;
    std::string record = std::string(8, '\0');
    std::size_t waitingLength = 0;
    uint32_t count = 0;

    std::size_t GetRoom() const;
    void EndRecord();
};

/// Spreadsheets of the years 1997 to 2003. Cells wait on the disk until the beginning of the file is known. Pictures
/// are there only where the page's layout is kept, since they fill cells.
class CXlsWriter final : public CSheetWriter {
public:
    static CReadingRules GetReadingRules(const Params& params);

    CXlsWriter(const Params& sheetParams, const CWriterTools& writerTools);

private:
    /// What stands around its cells.
    struct CSheet {
        CSheetSetup setup;
        std::string head;
        std::string tail;
        std::size_t cellsLength = 0;
        VObj::CArray<double> columnWidths;
        VObj::CArray<VObj::CRect> merged;
        int32_t rowCount = 0;
        int32_t columnCount = 0;
    };

    CWaitingText cells;
    CXlsTexts texts;
    CXlsPictures pictures;
    VObj::CArray<CSheet> sheets;
    /// Records, and by what they say their numbers in the file.
    std::string fonts;
    std::string cellFormats;
    std::string numberFormats;
    std::map<TextLayout::CCharParams, uint16_t> fontNumbers;
    std::map<CCellLook, uint16_t> lookNumbers;
    std::map<std::string, uint16_t> numberFormatNumbers;
    VObj::CArray<Kavari::CBlockColor> colors;

    void BeginSheet(const CSheetSetup& setup) override { sheets.emplace_back().setup = setup; }
    void EndSheet() override;
    void SetColumnWidth(int32_t column, double width) override;
    void BeginRow(int32_t row, double height) override;
    void AddBlank(int32_t row, int32_t column, const CCellLook& look) override;
    void AddNumber(int32_t row, int32_t column, double number, const CCellLook& look) override;
    void AddText(int32_t row, int32_t column, const VObj::CArray<CRun>& runs, const CCellLook& look) override;
    void MergeCells(const VObj::CRect& place) override { sheets.back().merged.push_back(place); }
    void AddPicture(const CPage& page, const CSheetCell& cell, int32_t row, int32_t column) override;
    void FinishFile() override;

    template <class... Fields>
    void AddCell(uint16_t kind, int32_t row, int32_t column, const CCellLook& look, const Fields&... fields);
    uint16_t GetFont(const TextLayout::CCharParams& look);
    uint16_t GetLook(const CCellLook& look);
    uint16_t GetNumberFormat(const std::string& format);
    uint16_t GetColor(Kavari::CBlockColor color);
    std::string MakeBookHead() const;
    void WriteSheets(CCompoundFile& file);
    std::string MakeProperties() const;
};

}  // namespace OcrExport
