#include "OcrExport/RunningTitles.h"

#include <algorithm>

namespace OcrExport {

namespace {

struct CTitlePiece {
    const CLine* line = nullptr;
    VObj::CRect rect;
};

VObj::CArray<CTitlePiece> FindPieces(const CPage& page, bool isAbove) {
    VObj::CArray<CTitlePiece> pieces;
    for (const CBlock& block : page.blocks) {
        if (block.isRunningTitle && (block.rect.top + block.rect.bottom < page.size.height) == isAbove) {
            for (const CParagraph& paragraph : block.paragraphs) {
                for (const CLine& line : paragraph.lines) {
                    pieces.push_back({&line, line.rect});
                }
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
            const auto number = VObj::Value<int32_t>(VObj::Trim(part.line->text));
            for (const auto& run : part.line->params.GetRuns()) {
                const auto begin = static_cast<std::size_t>(run.begin);
                if (run.begin == 0 && !gap.empty()) {
                    title.runs.push_back({gap, run.value});
                }
                title.runs.push_back(
                    {part.line->text.substr(begin, static_cast<std::size_t>(run.end) - begin), run.value});
                title.runs.back().isPageNumber = marksNumbers && number && part.line->params.GetRuns().size() == 1;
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
