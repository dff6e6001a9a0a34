#include "OcrExport/Page/RunningTitles.h"

#include <algorithm>

namespace OcrExport {

namespace {

/// A part of a line, which ends where a wide gap begins: "Chapter 1          My book" are two.
struct CTitlePiece {
    const CLine* line = nullptr;
    int32_t begin = 0;
    int32_t end = 0;
    VObj::CRect rect;
};

void AddPieces(const CLine& line, VObj::CArray<CTitlePiece>& pieces) {
    const int32_t widestBlank = 2 * (line.rect.bottom - line.rect.top);
    const VObj::CRect* last = nullptr;
    for (const CWord& word : line.words) {
        if (last == nullptr || std::max(word.rect.left - last->right, last->left - word.rect.right) > widestBlank) {
            pieces.push_back({&line, word.begin, word.end, {}});
        }
        pieces.back().end = word.end;
        Unite(pieces.back().rect, word.rect);
        last = &word.rect;
    }
}

VObj::CArray<CTitlePiece> FindPieces(const CPage& page, bool isAbove) {
    VObj::CArray<CTitlePiece> pieces;
    for (const CBlock& block : page.blocks) {
        if (block.isRunningTitle && (block.rect.top + block.rect.bottom < page.size.height) == isAbove) {
            for (const CParagraph& paragraph : block.paragraphs) {
                std::ranges::for_each(paragraph.lines, [&](const CLine& line) { AddPieces(line, pieces); });
            }
        }
    }
    std::ranges::stable_sort(pieces, {}, [](const CTitlePiece& piece) { return piece.rect.top + piece.rect.bottom; });
    return pieces;
}

/// 0, 1 or 2: at the left, in the middle or at the right.
int32_t FindColumn(const VObj::CRect& rect, int32_t textLeft, int32_t textRight) {
    const int32_t width = std::max(textRight - textLeft, 1);
    const int32_t offset = (rect.left + rect.right) / 2 - (textLeft + textRight) / 2;
    const bool isCentered = std::abs(offset) < width / 12;
    return isCentered ? 1 : offset < 0 ? 0 : 2;
}

}  // namespace

CRunningTitles ReadTitles(const CPage& page, bool isAbove, int32_t textLeft, int32_t textRight, bool marksNumbers) {
    CRunningTitles titles;
    const VObj::CArray<CTitlePiece> pieces = FindPieces(page, isAbove);
    if (pieces.empty()) {
        return titles;
    }
    titles.distance = page.ToTwips(isAbove ? pieces.front().rect.top : page.size.height - pieces.back().rect.bottom);
    for (auto piece = pieces.begin(); piece != pieces.end();) {
        // What stands side by side is one line.
        const auto end = std::find_if(piece, pieces.end(),
                                      [&](const CTitlePiece& other) { return other.rect.top >= piece->rect.bottom; });
        VObj::CArray<CTitlePiece> row(piece, end);
        std::ranges::stable_sort(row, {}, [](const CTitlePiece& part) { return part.rect.left; });
        CParagraph& title = titles.lines.emplace_back();
        int32_t column = 0;
        for (const CTitlePiece& part : row) {
            const int32_t own = FindColumn(part.rect, textLeft, textRight);
            const VObj::CUnicodeString gap = own > column
                                                 ? VObj::CUnicodeString(static_cast<std::size_t>(own - column), u'\t')
                                             : title.runs.empty() ? u""
                                                                  : u" ";
            column = std::max(own, column);
            const VObj::CUnicodeString text = part.line->text.substr(static_cast<std::size_t>(part.begin),
                                                                     static_cast<std::size_t>(part.end - part.begin));
            const auto number = VObj::Value<int32_t>(text);
            const auto params = part.line->params.Part(part.begin, part.end);
            for (const auto& run : params.GetRuns()) {
                const auto begin = static_cast<std::size_t>(run.begin);
                if (run.begin == 0 && !gap.empty()) {
                    title.runs.push_back({gap, run.value});
                }
                title.runs.push_back({text.substr(begin, static_cast<std::size_t>(run.end) - begin), run.value});
                title.runs.back().isPageNumber = marksNumbers && number && params.GetRuns().size() == 1;
            }
            titles.pageNumber = number.value_or(titles.pageNumber);
        }
        piece = end;
    }
    return titles;
}

CPage WithoutTitles(CPage page) {
    std::erase_if(page.blocks, [](const CBlock& block) { return block.isRunningTitle; });
    return page;
}

}  // namespace OcrExport
