#pragma once

#include "OcrExport/Files/WaitingText.h"
#include "OcrExport/Word/WordWriter.h"

#include <map>

namespace OcrExport {

/// Rich text, which every word processor opens.
class CRtfWriter final : public CWordWriter {
public:
    CRtfWriter(const Params& wordParams, const CWriterTools& writerTools);

protected:
    void BeginSection(const CSectionLooks& looks) override;
    void AddBreak(EBreak kind) override;
    void AddParagraph(const CParagraph& paragraph, const CParagraphLooks& looks) override;
    void AddTable(const CPage& page, const CBlock& table, const CTableLooks& looks) override;
    int32_t GetRoomBehindTable() const override { return 20; }
    void AddPicture(const CPackedPicture& picture, VObj::CSize size, const CPosition& position) override;
    void AddSeparator(VObj::CSize size, const CPosition& position, const CStroke& stroke) override;
    void AddBox(const VObj::CRect& place, const VObj::COptional<CStroke>& line, Kavari::CBlockColor ground) override;
    void FinishFile() override;

private:
    CWaitingText body;
    std::size_t bodyLength = 0;
    /// What was written since; goes to the body with each page.
    std::string text;
    /// Sections begin with their looks, which are known when they end.
    struct CSection {
        std::size_t begin = 0;
        std::string looks;
    };
    VObj::CArray<CSection> sections;
    std::size_t sectionBegin = 0;
    /// Their numbers stand in the text, and they themselves at the start of the file.
    std::map<VObj::CUnicodeString, int32_t> fonts;
    std::map<Kavari::CBlockColor, int32_t> colors;
    bool hasHeader = false;
    bool hasFooter = false;
    /// Whether those of pages with even numbers are written by themselves.
    bool hasFacingPages = false;
    bool hasFrames = false;
    bool isInTable = false;
    /// Where the last paragraph's runs end in the text, if the next page may go on with it.
    std::size_t lastEnd = std::string::npos;
    /// Whether the next paragraph is the first one behind `EBreak::FullPage`.
    bool isPageFull = false;
    /// As the last paragraph says.
    bool breaksWord = false;

    bool GoOn(const CParagraph& paragraph);
    void AddRuns(const CParagraph& paragraph);
    std::string MakeRun(const CRun& run);
    std::string MakeNote(const CRun& mark);
    void CloseSection();
    void WriteOut(std::size_t length);
    std::string MakeSection(const CSectionLooks& looks);
    std::string MakeTitles(const CSectionLooks& looks, const CRunningTitles& titles, std::string_view word,
                           bool& hasTitles);
    std::string MakeLists() const;
    std::string MakeLooks(const TextLayout::CCharParams& params);
    std::string MakeStroke(const CStroke& stroke, int32_t distance = 0);
    std::string MakeFrameLines(const VObj::COptional<CFrame>& frame, std::string_view word);
    int32_t GetFont(const VObj::CUnicodeString& name);
    int32_t GetColor(Kavari::CBlockColor color);
    std::string MakeHead();
};

}  // namespace OcrExport
