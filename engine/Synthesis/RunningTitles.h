#pragma once

#include "Synthesis/DocumentFacts.h"

#include <TextLayout/IDocumentGlobalData.h>

namespace Synthesis {

/// Whether pages are counted so: "12", "- 12 -", "xiv", "A-11", "ES-2" or "3 - 1".
bool IsNumberOfPage(VObj::CUnicodeStringView text);

/// `BesideOthers`: only in one row with a title.
enum class ECanBeTitle : uint8_t { No, BesideOthers, Yes };

/// Finds what stands above or below the text on one page after the other: titles, page numbers, notes of printers.
class CRunningTitles {
public:
    /// Titles that are known already need no other page to be found again.
    CRunningTitles(const CDocumentFacts& documentFacts, std::vector<ECanBeTitle> whichCanBe,
                   VObj::CArray<TextLayout::CRunningTitle> knownTitles);

    bool IsTitle(std::size_t paragraph) const { return isTitle[paragraph] != 0; }
    /// Whether it stands in a table above or below the text, which the pages around have, too.
    bool IsInTitleTable(std::size_t paragraph) const { return isInTitleTable[paragraph] != 0; }
    /// Whether it stands in the page's upper half.
    bool IsAbove(std::size_t paragraph) const;
    /// With the known ones; each once.
    VObj::CArray<TextLayout::CRunningTitle> GetTitles() const;

private:
    struct CCandidate {
        std::size_t index = 0;
        /// From the page's edge inwards.
        int32_t row = 0;
        /// Whether it stands far below all else in smaller letters, as the bank of whoever writes a letter.
        bool isSmallPrint = false;
        /// Whether it is no title, but the text right behind where those can stand.
        bool isText = false;
        TextLayout::CRunningTitle title;
        VObj::CArray<int32_t> numbers;
        /// What it begins with, or another paragraph beside it, if that may be the sign of a note.
        VObj::CUnicodeString sign;
        /// Of neighbouring letters, sorted.
        VObj::CArray<uint32_t> pairs;
    };

    const CDocumentFacts& facts;
    const std::vector<ECanBeTitle> canBeTitle;
    const VObj::CArray<CCandidate> known;
    VObj::CArray<VObj::CArray<CCandidate>> pages;
    std::vector<char> isTitle;
    std::vector<char> isInTitleTable;

    /// The outermost table above or below the text of a page; one without paragraphs is none.
    struct CTable {
        CPlaceFacts place;
        VObj::CArray<std::size_t> paragraphs;
        VObj::CUnicodeString letters;
    };
    CTable FindOuterTable(std::size_t page, bool isUpper) const;
    void FindTables(bool isUpper);
    void TakeOuterRows(const CPageFacts& page, bool isUpper, VObj::CArray<CCandidate>& candidates) const;
    bool IsCounted(const CCandidate& candidate) const;
    bool IsNote(const CPageFacts& page, std::size_t index) const;
    CCandidate Read(std::size_t index, bool isUpper) const;
    void LeaveText(std::size_t page, bool isAbove, std::vector<char>& found) const;
    template <class Function>
    void ForEach(Function&& function) const;
    template <class Function>
    int32_t CountNeighbours(std::size_t page, Function&& isMeant) const;
    VObj::CUnicodeString FindNoteSign(std::size_t index) const;
    static bool GoesOn(const CCandidate& candidate, const CCandidate& other, std::ptrdiff_t distance);
    bool Repeats(std::size_t page, const CCandidate& candidate) const;
    bool IsOutermost(std::size_t page, const CCandidate& candidate, double share) const;
    bool IsNumberAtEdge(std::size_t page, const CCandidate& candidate) const;
    bool StandsWithPageNumber(std::size_t page, const CCandidate& candidate) const;
    bool IsLargeBesideTitle(std::size_t page, const CCandidate& candidate, const std::vector<char>& found) const;
    bool StandsWithTitles(std::size_t page, const CCandidate& candidate, const std::vector<char>& found) const;
};

}  // namespace Synthesis
