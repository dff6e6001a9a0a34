#include "OcrExport/Page/Flow.h"

#include "OcrExport/Page/Columns.h"

#include <TextLayout/Letters.h>

#include <functional>
#include <map>

namespace OcrExport {

namespace {

/// Whether nothing but notes and running titles follows on the page, from this block on.
bool IsBelowFlow(const CPage& page, std::size_t index) {
    return std::all_of(
        page.blocks.begin() + static_cast<std::ptrdiff_t>(index), page.blocks.end(),
        [](const CBlock& block) { return block.content == EContent::Text && (block.isRunningTitle || block.isAside); });
}

/// Whether a table may go on overleaf.
bool IsAtEnd(const CPage& page, std::size_t index) {
    constexpr int32_t usualEnd = 80;  // in hundredths of the page
    return page.blocks[index].rect.bottom >= page.size.height * usualEnd / 100 && IsBelowFlow(page, index + 1);
}

bool GoesOnBehind(const CPage& page, std::size_t index) {
    const auto next = std::find_if(page.blocks.begin() + static_cast<std::ptrdiff_t>(index) + 1, page.blocks.end(),
                                   std::mem_fn(&CBlock::IsInFlow));
    return next != page.blocks.end() && !next->paragraphs.empty() && next->paragraphs.front().format.goesOn;
}

/// What stands alone from edge to edge belongs to a column as wide as the page's content.
std::map<const CBlock*, int32_t> FindColumnLefts(const CPage& page) {
    std::map<const CBlock*, int32_t> lefts;
    int32_t contentLeft = page.size.width;
    for (const CBlock& block : page.blocks) {
        contentLeft = std::min(contentLeft, block.rect.left);
    }
    for (const CBand& band : FindBands(page)) {
        for (const CBand::CColumn& column : band.columns) {
            for (const CBlock* const block : column.blocks) {
                lefts[block] = band.columns.size() > 1 ? column.left : contentLeft;
            }
        }
    }
    return lefts;
}

/// Whether lines of a text stand in the place of a picture.
bool HoldsLines(const CBlock& picture, const CBlock& text, int32_t tolerated) {
    const VObj::CRect& rect = picture.rect;
    const VObj::CRect inside{rect.left + tolerated, rect.top, rect.right - tolerated, rect.bottom - tolerated};
    return std::ranges::any_of(text.paragraphs, [&](const CParagraph& paragraph) {
        return std::ranges::any_of(paragraph.lines, [&](const CLine& line) { return Touches(line.rect, inside); });
    });
}

/// Where a text has room to go on: one beside pictures may be as wide as it likes below them, or where it runs around
/// them, if nothing else stands there.
VObj::CRect FindRoom(const CPage& page, const CBlock& text, const CBlock& below) {
    const int32_t tolerated = page.resolution / 12;
    VObj::CRect room = text.rect;
    for (const CBlock& other : page.blocks) {
        const VObj::CRect& rect = other.rect;
        const bool isBefore = rect.right < text.rect.left + tolerated;
        const bool isBeside = rect.top < text.rect.bottom - tolerated && rect.bottom > text.rect.top + tolerated &&
                              (rect.left > text.rect.right - tolerated || isBefore) &&
                              rect.left < below.rect.right - tolerated && rect.right > below.rect.left + tolerated;
        if (isBeside && (other.content != EContent::Picture || HoldsLines(other, below, tolerated))) {
            return text.rect;
        }
        if (isBeside) {
            room.left = isBefore ? std::min(room.left, below.rect.left) : room.left;
            room.right = isBefore ? room.right : std::max(room.right, below.rect.right);
        }
    }
    return room;
}

}  // namespace

void Join(CParagraph& paragraph, const CParagraph& next) {
    if (paragraph.runs.empty() || next.runs.empty()) {
        paragraph.runs.insert(paragraph.runs.end(), next.runs.begin(), next.runs.end());
        return;
    }
    VObj::CUnicodeString& end = paragraph.runs.back().text;
    if (paragraph.breaksWord && end.ends_with(u'-')) {
        end.pop_back();
    } else if (!end.ends_with(u'-') && !end.ends_with(u' ')) {
        end += u' ';
    }
    for (const CRun& run : next.runs) {
        const CRun& last = paragraph.runs.back();
        if (run.params == last.params && run.link == last.link && run.note == last.note &&
            run.picture == last.picture && run.change == last.change) {
            paragraph.runs.back().text += run.text;
        } else {
            paragraph.runs.push_back(run);
        }
    }
    paragraph.lines.insert(paragraph.lines.end(), next.lines.begin(), next.lines.end());
    paragraph.breaksWord = next.breaksWord;
    paragraph.isCut = paragraph.isCut || next.isCut;
}

/// How far below a paragraph the next one may begin that goes on with it: where a line may have found no room, or as
/// far as the lines of the one or, if that has a single line, of the other are apart.
static int32_t FindLargestGap(const CParagraph& paragraph, const CParagraph& next) {
    const VObj::CArray<CLine>& lines = paragraph.lines.size() > 1 ? paragraph.lines : next.lines;
    const VObj::CRect& last = lines.back().rect;
    const int32_t height = last.bottom - last.top;
    if (lines.size() < 2) {
        return height;
    }
    const int32_t step = last.bottom - lines[lines.size() - 2].rect.bottom;
    return std::max(height, step * 5 / 4 - height);
}

void JoinBlocks(CPage& page) {
    const int32_t tolerated = page.resolution / 12;
    const auto endsInBlank = [](const CParagraph& paragraph) {  // no text goes on behind a place to fill in
        const VObj::CArray<CWord>& words = paragraph.lines.back().words;
        return !words.empty() && words.back().begin == words.back().end;
    };
    const auto goesOn = [&](const CBlock& above, const CBlock& below) {
        if (!above.IsInFlow() || !below.IsInFlow() || above.paragraphs.empty() || below.paragraphs.empty() ||
            !below.paragraphs.front().format.goesOn || endsInBlank(above.paragraphs.back())) {
            return false;
        }
        if (std::abs(below.rect.top - above.rect.bottom) >
            std::max(tolerated, FindLargestGap(above.paragraphs.back(), below.paragraphs.front()))) {
            return false;
        }
        const VObj::CRect room = FindRoom(page, above, below);
        // Its last line may have ended before the edge, where the next word had no room.
        const VObj::CRect& word = below.paragraphs.front().lines.front().words.front().rect;
        const VObj::CRect& last = above.paragraphs.back().lines.back().rect;
        const int32_t right = last.right + word.right - word.left;
        const bool mayBeIndented = above.paragraphs.back().lines.size() == 1;
        const int32_t left = room.left - (mayBeIndented ? 3 * (last.bottom - last.top) : 0);
        return below.rect.left >= left - tolerated && below.rect.right <= std::max(room.right, right) + tolerated;
    };
    VObj::CArray<CBlock> joined;
    for (const CBlock& block : page.blocks) {
        const auto above = std::ranges::find_if(joined.rbegin(), joined.rend(),
                                                [](const CBlock& other) { return other.content != EContent::Picture; });
        if (above == joined.rend() || !goesOn(*above, block)) {
            joined.push_back(block);
            continue;
        }
        CParagraph& last = above->paragraphs.back();
        last.breaksWord = last.breaksWord || TextLayout::EndsWithHyphen(last.GetText());
        Join(last, block.paragraphs.front());
        above->paragraphs.insert(above->paragraphs.end(), block.paragraphs.begin() + 1, block.paragraphs.end());
        FitToLines(*above);
    }
    page.blocks = std::move(joined);
}

/// Answers the table that has become a part of the open one; null for none.
const CBlock* CFlow::GoOnWithTable(const CPage& page) {
    const auto first =
        std::ranges::find_if(page.blocks, [](const CBlock& block) { return !block.isRunningTitle && !block.isAside; });
    return openTable && first != page.blocks.end() && openTable->TakeRows(page, *first) ? &*first : nullptr;
}

void CFlow::TakeOther(const CPage& page, std::size_t index) {
    const CBlock& block = page.blocks[index];
    if (joinsPages && COpenTable::CanWait(block) && IsAtEnd(page, index)) {
        openTable.emplace(page, block);
    } else {
        receiver.TakeOther(page, block);
    }
}

void CFlow::AddPage(const CPage& ownPage) {
    CPage page = ownPage;
    pageTurn.Mark(page);
    if (!joinsPages || page.number != lastPage + 1) {
        Finish();
    }
    lastPage = page.number;
    const auto columnLefts = FindColumnLefts(page);
    const CBlock* const goingOn = GoOnWithTable(page);
    if (goingOn == nullptr && openTable) {
        Finish();
    }
    bool isAboveTable = goingOn != nullptr;
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        const CBlock& block = page.blocks[i];
        const CFlowPlace place{block.isRunningTitle, block.isAside, columnLefts.at(&block)};
        if (&block == goingOn) {
            IsAtEnd(page, i) ? HandOutBelow() : Finish();
            isAboveTable = false;
            continue;
        }
        if ((open || (openTable && !isAboveTable)) && joinsPages && IsBelowFlow(page, i)) {
            std::ranges::transform(block.paragraphs, std::back_inserter(below),
                                   [&](const CParagraph& paragraph) { return std::pair(paragraph, place); });
            continue;
        }
        if (!block.IsInFlow() && !isAboveTable) {
            open.has_value() && GoesOnBehind(page, i) ? HandOutBelow() : Finish();
        }
        if (block.content != EContent::Text) {
            TakeOther(page, i);
        }
        for (const CParagraph& paragraph : block.paragraphs) {
            if (!block.IsInFlow()) {
                receiver.TakeParagraph(paragraph, place);
            } else if (open && paragraph.format.goesOn) {
                HandOutBelow();
                Join(*open, paragraph);
            } else {
                Finish();
                open = paragraph;
                openPlace = place;
            }
        }
    }
}

void CFlow::Finish() {
    if (openTable) {
        const COpenTable whole = *std::exchange(openTable, std::nullopt);
        receiver.TakeOther(whole.GetPage(), whole.Get());
    }
    if (open) {
        receiver.TakeParagraph(*std::exchange(open, std::nullopt), openPlace);
    }
    HandOutBelow();
}

void CFlow::HandOutBelow() {
    for (const auto& [paragraph, place] : std::exchange(below, {})) {
        receiver.TakeParagraph(paragraph, place);
    }
}

}  // namespace OcrExport
