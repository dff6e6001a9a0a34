#pragma once

#include "OcrExport/Files/OfficePackage.h"
#include "OcrExport/Word/WordWriter.h"

#include <map>
#include <set>

namespace OcrExport {

/// Word-processing documents as ISO/IEC 29500 describes them.
class CDocxWriter final : public CWordWriter {
public:
    static constexpr bool ShowsChanges = true;

    CDocxWriter(const Params& wordParams, const CWriterTools& writerTools);

protected:
    void BeginSection(const CSectionLooks& looks) override;
    void AddBreak(EBreak kind) override;
    void AddParagraph(const CParagraph& paragraph, const CParagraphLooks& looks) override;
    void AddTable(const CPage& page, const CBlock& table, const CTableLooks& looks) override;
    int32_t GetRoomBehindTable() const override { return 20; }
    void AddPicture(const CPackedPicture& picture, VObj::CSize size, const CPosition& position) override;
    void AddStripes(const VObj::CArray<CPageGround>& stripes) override;
    void AddSeparator(VObj::CSize size, const CPosition& position, const CStroke& stroke) override;
    void AddBox(const VObj::CRect& place, const VObj::COptional<CStroke>& line, Kavari::CBlockColor ground) override;
    void FinishFile() override;

private:
    const Fonts::CFontNames allowedFonts;
    CZipWriter zip;
    CZipText body;
    /// What follows `body`: the last paragraph outside tables and frames, and what came behind it.
    std::string tail;
    /// Sections that end on the page where the open one begins. Some programs take the titles of all its pages from the
    /// first of these, so it is written when they are known. `place` is where its looks belong in `held`.
    struct CHeldSection {
        std::size_t place = 0;
        CSectionLooks looks;
    };
    VObj::CArray<CHeldSection> heldSections;
    /// Stands between `body` and `tail` while there are any.
    std::string held;
    /// Where the looks of a section can be put into that paragraph, at whose end they stand; npos without one.
    std::size_t sectionPlace = std::string::npos;
    /// Whether `tail` ends with a paragraph that the next page may go on with: no note, and no line between texts.
    bool canGoOn = false;
    int32_t leftMargin = 0;
    /// Stands at the start of the next paragraph that can hold it.
    std::string nextBreak;
    /// Whether the next paragraph is the first one behind `EBreak::FullPage`.
    bool isPageFull = false;
    /// As the last paragraph says.
    bool breaksWord = false;
    /// Whether no page ends between the next paragraph and what follows.
    bool keepsNext = false;
    /// Whether what is written stands outside the flow: in a cell, a running title or a note.
    bool isApart = false;
    /// Whether that is another file of the package, which has no links.
    bool isInOtherPart = false;
    /// The targets of links and pictures, which stand in a file of their own for each part of the package.
    CRelations relations;
    /// Those of running titles by their content, each of which is there once.
    std::map<std::string, int32_t> titlePictures;
    int32_t pictureCount = 0;
    std::string types;
    /// Headers and footers by what they say, and their relations.
    std::map<std::string, int32_t> titles;
    /// Those of the open section, by their pages and whether they stand above the text; 0 before there are any.
    std::map<std::pair<std::string_view, bool>, int32_t> lastTitles;
    /// Whether those of pages with even numbers are written by themselves.
    bool hasFacingPages = false;
    /// Those of the first heading of each level, which the level's style has.
    std::map<int32_t, Kavari::CBlockColor> headingColors;
    /// Those of all texts.
    std::set<VObj::CUnicodeString> fonts;
    std::string notes;
    int32_t noteCount = 0;
    int32_t changeCount = 0;

    bool GoOn(const CParagraph& paragraph, const CParagraphLooks& looks);
    CParagraph AddInitial(CParagraph paragraph, const CParagraphLooks& looks);
    void AddRuns(const CParagraph& paragraph, const CParagraphLooks& looks);
    std::string MakeRun(const CRun& run, const TextLayout::CCharParams& style);
    std::string MakeChangedRun(const CRun& run, const std::string& properties);
    std::string MakeNote(const CRun& mark);
    /// What `add` writes, outside the flow.
    std::string WriteApart(const std::function<void()>& add);
    std::string MakeNoteNumbering() const;
    std::string MakeSection(const CSectionLooks& looks);
    std::string MakeTitles(const CSectionLooks& looks, const CRunningTitles& running, bool isAbove,
                           std::string_view pages, int32_t distance, int32_t textTop = 0);
    std::string MakeNumbering() const;
    std::string MakeStyle(const CParagraphLooks& looks);
    std::string MakeEnd(const CParagraph& paragraph, const CParagraphLooks& looks) const;
    void TakeHeadingColor(const CParagraph& paragraph, const CParagraphLooks& looks);
    TextLayout::CCharParams GetStyleLooks(int32_t headingLevel, const VObj::CGuid& id) const;
    std::string MakeStyleSheet();
    void BeginNext();
    void WriteHeldSections();
    void AddThinParagraph(std::string_view properties, std::string_view indents = "");
    void FinishBreak();
    std::string MakePicture(const CPackedPicture& picture, VObj::CSize size, std::string_view anchor = {},
                            std::string_view wrapping = {});
    int32_t AddPictureFile(const CPackedPicture& picture);
    void CloseSection();
};

}  // namespace OcrExport
