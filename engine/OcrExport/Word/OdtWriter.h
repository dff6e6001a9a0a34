#pragma once

#include "OcrExport/Files/ZipWriter.h"
#include "OcrExport/Word/WordWriter.h"

#include <map>

namespace OcrExport {

/// Texts as OpenDocument describes them.
class COdtWriter final : public CWordWriter {
public:
    COdtWriter(const Params& wordParams, const CWriterTools& writerTools);

protected:
    void BeginSection(const CSectionLooks& looks) override;
    void AddBreak(EBreak kind) override;
    void AddParagraph(const CParagraph& paragraph, const CParagraphLooks& looks) override;
    void AddTable(const CPage& page, const CBlock& table, const CTableLooks& looks) override;
    void AddPicture(const CPackedPicture& picture, VObj::CSize size, const CPosition& position) override;
    void AddSeparator(VObj::CSize size, const CPosition& position, const CStroke& stroke) override;
    void AddBox(const VObj::CRect& place, const VObj::COptional<CStroke>& line, Kavari::CBlockColor ground) override;
    void FinishFile() override;

private:
    CZipWriter zip;
    CZipText body;
    /// What was written since; goes to the body with each section.
    std::string text;
    /// What stands at places of the open page. It belongs to the page's one paragraph that flows.
    std::string frames;
    /// That of the last paragraph with one. Those that follow with the same stand below it.
    CPlace lastPlace;
    /// Styles of the content by what they say, and those that pages have.
    std::map<std::string, int32_t> looksStyles;
    struct CPageStyle {
        std::string layout;
        std::string titles;
        /// The number of the one for the next page; 0 for the same.
        int32_t next = 0;
        friend auto operator<=>(const CPageStyle&, const CPageStyle&) = default;
    };
    VObj::CArray<CPageStyle> pageStyles;
    /// Those that no page will change.
    std::map<CPageStyle, int32_t> finishedPageStyles;
    /// The number of the open section's.
    int32_t pageStyle = 0;
    int32_t noteCount = 0;
    /// What the next paragraph's style begins with: another kind of page; and that page's number, or a break.
    std::string nextMaster;
    std::string nextBreak;
    bool isInColumns = false;
    /// Where the letters of the last paragraph end in the text, and whether the next page may go on with them.
    std::size_t lastEnd = std::string::npos;
    bool isPageFull = false;
    bool breaksWord = false;
    int32_t sectionCount = 0;
    int32_t frameCount = 0;
    VObj::CArray<std::string> pictureNames;

    /// The name of an automatic style, which is made when it first comes up.
    std::string GetStyle(std::string_view family, std::string_view properties, std::string_view attributes = "");
    bool GoOn(const CParagraph& paragraph);
    std::string GetParent(const CParagraphLooks& looks);
    std::string MakeRun(const CRun& run);
    std::string MakeNote(const CNote& note);
    std::string AddPictureFile(const CPackedPicture& picture);
    /// One that stands there like a letter.
    std::string MakePicture(std::string_view image, VObj::CSize size);
    /// What `add` writes, outside the flow.
    std::string WriteApart(const std::function<void()>& add);
    std::string MakeTitles(const CSectionLooks& looks, const CRunningTitles& running);
    CPageStyle MakePageStyle(const CSectionLooks& looks);
    int32_t AddPageStyle(const CPageStyle& style);
    std::string GetCellStyle(const CTableCell& cell, const CTableLooks& looks);
    void WriteTable(const CPage& page, const CBlock& table, const CTableLooks& looks);
    std::string MakeListStyles() const;
    std::string MakeAutomaticStyles() const;
    static std::string AddToList(const CListItem& item, std::string written);
    /// The side on which text runs beside it may be "left" or "right".
    std::string MakeFrame(const VObj::CRect& place, std::string_view content, std::string_view looks = Bare,
                          std::string_view textSide = "run-through", bool isBehindText = false,
                          std::string_view from = "page");
    static constexpr std::string_view Bare = " fo:border='none' fo:background-color='transparent'";
    void AddThinParagraph(std::string_view content);
    void CloseSection();
    std::string MakeStyleSheet();
};

}  // namespace OcrExport
