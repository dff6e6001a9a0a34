#include "Recognition/Layout/TextRows.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

using Ocr::CFoundBlock;

bool IsText(const CFoundBlock& block) {
    return block.kind == CFoundBlock::EKind::Text && block.quarters == 0;
}

bool HasRows(const CFoundBlock& block) {
    return IsText(block) || block.kind == CFoundBlock::EKind::Table;
}

/// The digits of tills stand so far apart that a column of them may seem to be a text that stands sideways.
VObj::CArray<VObj::CRect> GetPieces(const CFoundBlock& block, PIX* binary) {
    VObj::CArray<VObj::CRect> lines = block.lines;
    if (!IsText(block)) {
        lines.clear();
        const CPix own = Cut(binary, block.rect);
        for (const CShapeRow& row : own ? FindRows(FindShapes(own.get())) : VObj::CArray<CShapeRow>()) {
            lines.push_back(Moved(row.rect, std::max(block.rect.left, 0), std::max(block.rect.top, 0)));
        }
    }
    const auto isNarrow = [](const VObj::CRect& line) { return Width(line) < 10 * Height(line); };
    return std::ranges::all_of(lines, isNarrow) ? lines : VObj::CArray<VObj::CRect>();
}

}  // namespace

bool StandBeside(const VObj::CRect& a, const VObj::CRect& b) {
    return (std::min(a.bottom, b.bottom) - std::max(a.top, b.top)) * 2 > std::min(Height(a), Height(b));
}

bool IsMostlyOfDigits(VObj::CUnicodeStringView text) {
    const auto isDigit = [](char16_t unit) { return unit >= u'0' && unit <= u'9'; };
    const auto isSign = [](char16_t unit) { return unit > u' '; };
    return std::ranges::count_if(text, isDigit) * 2 >= std::max<std::ptrdiff_t>(std::ranges::count_if(text, isSign), 1);
}

CTextRows::CTextRows(VObj::CArray<CFoundBlock>& foundBlocks, const VObj::CArray<VObj::CRect>& lostLetters, PIX* binary)
    : blocks(foundBlocks) {
    for (const CShapeRow& row : FindRows(lostLetters)) {
        pieces.push_back({row.rect, {}, {}});
    }
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        if (blocks[i].kind == CFoundBlock::EKind::Text || blocks[i].kind == CFoundBlock::EKind::VerticalText) {
            for (const VObj::CRect& line : GetPieces(blocks[i], binary)) {
                pieces.push_back({line, i, {}});
            }
        }
    }
    std::ranges::sort(pieces, {}, [](const CPiece& piece) { return piece.rect.left; });
}

void CTextRows::JoinNumbers(const VObj::CArray<VObj::CRect>& obstacles, const CRead& read) {
    for (CPiece& piece : pieces) {
        FindRowOf(piece, obstacles);
    }
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        if (!IsMostlyInRows(i)) {
            for (CPiece& piece : pieces) {
                piece.row = piece.block == i ? std::nullopt : piece.row;
            }
        }
    }
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        const VObj::CArray<VObj::CRect> ends = GetEnds(i);
        if (!ends.empty() && IsMostlyOfDigits(read(ends))) {
            Join(i);
        }
    }
    KeepLoneNumbers();
}

/// That of the nearest thing at its left.
void CTextRows::FindRowOf(CPiece& piece, const VObj::CArray<VObj::CRect>& obstacles) {
    VObj::CRect nearest;
    const auto isNearest = [&](const VObj::CRect& rect) {
        return rect.right <= piece.rect.left && StandBeside(rect, piece.rect) &&
               (!piece.row || rect.right >= nearest.right);
    };
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        for (std::size_t line = 0; HasRows(blocks[i]) && line < blocks[i].lines.size(); ++line) {
            if (isNearest(blocks[i].lines[line])) {
                nearest = blocks[i].lines[line];
                piece.row = CRow{i, line};
            }
        }
    }
    for (const CPiece& other : pieces) {
        if (other.row && isNearest(other.rect)) {
            nearest = other.rect;
            piece.row = other.row;
        }
    }
    const VObj::CRect gap{nearest.right, piece.rect.top, piece.rect.left, piece.rect.bottom};
    if (std::ranges::any_of(obstacles, [&](const VObj::CRect& rect) { return !Common(rect, gap).IsEmpty(); })) {
        piece.row.reset();
    }
}

bool CTextRows::IsMostlyInRows(std::size_t block) const {
    std::size_t all = 0;
    std::size_t inRows = 0;
    for (const CPiece& piece : pieces) {
        all += piece.block == block ? 1 : 0;
        inRows += piece.block == block && piece.row ? 1 : 0;
    }
    return inRows * 5 >= all * 4;
}

/// What belongs to the lines of a text. None when most lines have nothing: then it only numbers some of them.
VObj::CArray<VObj::CRect> CTextRows::GetEnds(std::size_t text) const {
    VObj::CArray<VObj::CRect> ends;
    std::size_t first = blocks[text].lines.size();
    std::size_t last = 0;
    for (std::size_t i = 0; i < blocks[text].lines.size(); ++i) {
        VObj::COptional<VObj::CRect> end;
        for (const CPiece& piece : pieces) {
            if (piece.row == CRow{text, i}) {
                end = end ? Joined(*end, piece.rect) : piece.rect;
            }
        }
        if (end) {
            ends.push_back(*end);
            first = std::min(first, i);
            last = i;
        }
    }
    return ends.size() >= 2 && ends.size() * 2 > last - first + 1 ? ends : VObj::CArray<VObj::CRect>();
}

void CTextRows::Join(std::size_t text) {
    changed.insert(text);
    for (std::size_t i = 0; i < blocks[text].lines.size(); ++i) {
        VObj::CRect& line = blocks[text].lines[i];
        for (const CPiece& piece : pieces) {
            if (piece.row == CRow{text, i}) {
                line = Joined(line, piece.rect);
                if (piece.block) {
                    joined.emplace(*piece.block, text);
                }
            }
        }
        blocks[text].rect = Joined(blocks[text].rect, line);
    }
}

/// A sum may stand below the others without a word, and the heads of several columns above them.
void CTextRows::KeepLoneNumbers() {
    for (const CPiece& piece : pieces) {
        const bool isLone = !piece.row || IsJoined(piece.row->block);  // or only beside another one
        const auto text = piece.block && isLone ? joined.find(*piece.block) : joined.end();
        if (text != joined.end()) {
            VObj::CArray<VObj::CRect>& lines = blocks[text->second].lines;
            const auto beside =
                std::ranges::find_if(lines, [&](const VObj::CRect& line) { return StandBeside(line, piece.rect); });
            if (beside != lines.end()) {
                *beside = Joined(*beside, piece.rect);
            } else {
                lines.insert(std::ranges::upper_bound(lines, piece.rect.top, {}, &VObj::CRect::top), piece.rect);
            }
            blocks[text->second].rect = Joined(blocks[text->second].rect, piece.rect);
        }
    }
}

}  // namespace Recognition
