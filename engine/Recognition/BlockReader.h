#pragma once

#include "Recognition/Report.h"
#include "Recognition/SessionPage.h"
#include "Recognition/Texts/TickBoxes.h"

#include <DocumentProcessing/Blocks.h>
#include <TextLayout/IPageData.h>
#include <TextLayout/ITextStorage.h>

#include <set>
#include <span>

namespace Recognition {

/// Reads blocks and puts their texts into the page's text storage. All is read before anything is stored, so an error
/// leaves the page as it was.
class CBlockReader {
public:
    using CBlocks = VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>;

    CBlockReader(CPage& blocksPage, CReport& pageReport) : page(blocksPage), report(pageReport) {}

    void Add(const CBlocks& blocks);
    /// Takes what the page's PDF file has as text, as far as the blocks' parameters want it. It needs no recognition.
    void TakeFileText();
    /// Adds what is written in the page's charts and drawings, if nobody has read it yet. Digital pages have it in
    /// their file, unless that doesn't tell which characters its letters are.
    void AddLabels(TextLayout::IPageData& pageData);
    void Read();
    /// Says why the page was read badly, if it was.
    void GiveTips() const;
    /// Of a table whose reading was stopped nothing is stored.
    void Store(TextLayout::IPageData& pageData, Synthesis::TParagraphExtraction extraction) const;

private:
    /// One text, inside a table or not.
    struct CJob {
        VObj::CPtr<DocumentProcessing::ITextBlock> block;
        bool isCell = false;
        /// The place of the table that it is read with.
        VObj::COptional<VObj::CRect> table;
        uint32_t paramsId = 0;
        /// With other languages, for a text whose words these don't know.
        VObj::COptional<uint32_t> othersId;
        /// That of the page, where it matters.
        int32_t script = -1;
        /// Nothing until it was read. Its places are those on the picture.
        VObj::COptional<TextLayout::CRecognizedText> text;
        /// How each unit of a text from a file looks; empty for one that was recognised.
        VObj::CArray<int32_t> fonts;
        /// The text with pictures of lines that can't be read, if there are any. Why they can't, only their letters
        /// tell.
        VObj::COptional<TextLayout::CRecognizedText> pictured = {};
        /// Whether it stands in a picture anyway.
        bool isLabel = false;
    };
    /// What is stored together: the jobs of a text, of a table's cells or of a picture's labels.
    struct CGroup {
        VObj::CPtr<DocumentProcessing::IBlock> block;
        std::size_t firstJob = 0;
        std::size_t endJob = 0;
    };

    CPage& page;
    CReport& report;
    VObj::CArray<CGroup> groups;
    VObj::CArray<CJob> jobs;
    std::set<VObj::CGuid> ids;

    void AddText(const VObj::CPtr<DocumentProcessing::IBlock>& block, const VObj::COptional<VObj::CRect>& table = {});
    static bool IsPicture(const DocumentProcessing::IBlock& block);
    static CBlocks CollectLeaves(const CBlocks& blocks);
    void AddLabels(const VObj::CPtr<DocumentProcessing::IBlock>& picture, const VObj::CArray<VObj::CRect>& taken);
    void AddLabel(const VObj::CRect& line, int32_t quarters);
    static void StoreLabels(std::span<const CJob> labels, const VObj::CGuid& picture,
                            TextLayout::ITextStorage& storage);
    VObj::CArray<VObj::CRect> ChooseTellingLines(uint32_t paramsId, const CStraightPage& straight) const;
    VObj::COptional<Kavari::CRecognitionLanguage> FindLanguage(const CJob& job) const;
    /// Of several, those that the texts with the same parameters are read in.
    void ChooseLanguages();
    VObj::COptional<TextLayout::CRecognizedText> Read(const CJob& job, const Ocr::CPreparedPixels& pixels,
                                                      const VObj::CArray<VObj::CRect>& lines,
                                                      const Ocr::CProgress& progress) const;
    void ReadJobs();
    const CLetterBoxes* FindLetterBoxes(const CJob& job) const;
    void JoinLettersInBoxes();
    VObj::CArray<CTickBox> FindTickCircles() const;
    void DropRepeatedLines();
    void CompareTexts();
    void ReadWithThreads(int32_t threadCount, const VObj::CArray<CJob*>& open);
    static VObj::CRect GetPlace(const CJob& job, const CStraightPage& straight, const VObj::CRect& part);
    void ReadJob(CJob& job, const Ocr::CProgress& progress) const;
    void KeepIllegibleLines(CJob& job, const Ocr::CPreparedPixels& pixels, const Ocr::CProgress& progress) const;
    void KeepUnreadDrawing(CJob& job, const VObj::CRect& cell) const;
    void ReadAsItStands(CJob& job, int32_t quarters, const Ocr::CProgress& progress) const;
    void ReadApart(CJob& job, int32_t quarters, const Ocr::CProgress& progress) const;
    /// For each job the region of its block, and of the words that stand on its edge and belong to no other.
    VObj::CArray<VObj::CArray<VObj::CRect>> FindFileRegions(const CFileText& file) const;
    static void AddPicturesInLines(const CFileText& file, const VObj::CArray<VObj::CRect>& region,
                                   const VObj::CArray<VObj::CRect>& inCell, CJob& job);
    void AddDrawnSigns(const CFileText& file, const VObj::CArray<VObj::CRect>& region, CJob& job) const;
    static int32_t GetFileLength(const CJob& job);
    bool IsFileConfirmed() const;
    bool IsConfirmed(const CJob& job) const;
    VObj::CRect FindPlace(const CGroup& group) const;
    VObj::CRect FindRoom(const VObj::CRect& own, const VObj::CArray<VObj::CRect>& places,
                         const VObj::CArray<VObj::CRect>& pictures, int32_t pageWidth) const;
    void ReadBarcode(DocumentProcessing::IBarcodeBlock& block) const;
};

}  // namespace Recognition
