#pragma once

#include "OcrExport/Page/PageModel.h"

#include <span>

namespace OcrExport {

struct CTabStop {
    /// Which part of the text behind the tab stands there: "left", "center" or "right", as office formats say.
    std::string_view kind;
    /// In twentieths of a point.
    int32_t position = 0;
    /// Whether dots lead to it, as to a price.
    bool hasDots = false;
};

/// How many more letters of some paragraphs are those of a typewriter than of other fonts; negative if fewer are.
std::ptrdiff_t CountTyped(std::span<const CParagraph> paragraphs);

/// Puts tabs between words that stand far apart in a paragraph of one line, as on forms and price lists, and underlined
/// ones into the places to fill in, which are words without letters: what is typed there has the line, too. Positions
/// are counted from the left edge of the room that the paragraph has; other paragraphs only have those of places to fill
/// in. The columns of program text, whose letters are a typewriter's on a page with others, are made of blanks instead.
VObj::CArray<CTabStop> AddTabs(const CPage& page, CParagraph& paragraph, int32_t left, int32_t right);

/// How much wider the blanks make a paragraph that `AddTabs` puts in the place of single ones, in twentieths of a
/// point; 0 where it puts tabs.
int32_t GetRoomOfBlanks(const CPage& page, const CParagraph& paragraph);

/// Whether a paragraph is a line by itself that may have tabs. No item of a list has, nor what reads from the right or
/// was changed.
bool CanHaveGaps(const CParagraph& paragraph);
/// Whether a place to fill in can stand there in the last line of a paragraph: also behind the words of a list's item,
/// and of a text of several lines.
bool CanHaveBlank(const CParagraph& paragraph, std::size_t place);
/// Whether a tab belongs between two words of such a line that follow each other.
bool AreFarApart(const CPage& page, const CParagraph& paragraph, const CWord& word, const CWord& next);
/// Some words that follow each other in a paragraph of one line, as a paragraph of their own.
CParagraph CutOut(const CParagraph& paragraph, std::span<const CWord> words);

/// Texts that stand alone beside each other in one line become that line, so that tabs part them and no columns. So do
/// those that stand at the ends of another text's lines.
void JoinLines(CPage& page);

/// The same, or a tab in the place of dots that lead to a price or a page number, so that these end at the edge in any
/// font. Where the lines of a title hang behind its number, a tab leads to them, which needs no stop: it ends at the
/// paragraph's indent.
VObj::CArray<CTabStop> MakeTabs(const CPage& page, CParagraph& paragraph, int32_t left, int32_t right);

}  // namespace OcrExport
