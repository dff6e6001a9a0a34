#include "Recognition/Layout/Words/LinesToFillIn.h"

#include <algorithm>

namespace Recognition {

/// The word that a line stands close behind, if there is room to write on it.
static VObj::COptional<std::size_t> FindName(const VObj::CRect& line, const CPieces& pieces) {
    constexpr double furthest = 1.5;
    constexpr double highest = -0.25;  // above the foot of the letters
    constexpr double lowest = 0.7;
    constexpr double leastRoom = 1.3;
    VObj::COptional<std::size_t> name;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        const CPiece& word = pieces[i];
        const double depth = IsText(word) ? (line.top - word.baseline) / word.size : highest;
        if (depth <= highest || depth >= leastRoom) {
            continue;
        }
        const double edge = 0.3 * word.size;
        if (word.rect.right > line.left + edge && word.rect.left < line.right - edge) {
            return std::nullopt;
        }
        if (depth < lowest && word.rect.right <= line.left + edge &&
            line.left - word.rect.right < furthest * word.size &&
            (!name || pieces[*name].rect.right < word.rect.right)) {
            name = i;
        }
    }
    return name;
}

/// Whether there is more room between words of a line than between those of a text: it may be a row of a table.
static bool HasGaps(const CPiece& name, const CPieces& pieces) {
    constexpr double widest = 2;
    CPieces line;
    std::ranges::copy_if(pieces, std::back_inserter(line), [&](const CPiece& piece) {
        return IsText(piece) && std::abs(name.baseline - piece.baseline) < SameLine * name.size;
    });
    std::ranges::sort(line, {}, [](const CPiece& word) { return word.rect.left; });
    return std::ranges::adjacent_find(line, [](const CPiece& word, const CPiece& next) {
               return RoomBetween(word, next) > widest;
           }) != line.end();
}

void WidenToLinesToFillIn(CPieces& pieces) {
    const CPieces before = pieces;
    VObj::CArray<std::pair<std::size_t, std::size_t>> found;  // names and their lines
    for (std::size_t i = 0; i < before.size(); ++i) {
        const VObj::CRect& line = before[i].rect;
        const VObj::COptional<std::size_t> name =
            before[i].isRule && Width(line) > Height(line) ? FindName(line, before) : std::nullopt;
        if (name) {
            pieces[*name].rect.right = line.right;
            found.emplace_back(*name, i);
        }
    }
    std::erase_if(found, [&, wider = pieces](const auto& each) {
        const bool isInTable = HasGaps(wider[each.first], wider);
        pieces[each.first].rect = isInTable ? before[each.first].rect : wider[each.first].rect;
        return isInTable;
    });
    for (const auto& [name, line] : found) {
        pieces[name].isToFillIn = pieces[line].isToFillIn = true;
    }
}

CPieces TakeLinesToFillIn(CPieces& pieces) {
    CPieces names;
    std::ranges::copy_if(pieces, std::back_inserter(names),
                         [](const CPiece& piece) { return IsText(piece) && piece.isToFillIn; });
    const auto isBesideName = [&](const CPiece& piece) {
        return IsText(piece) && std::ranges::any_of(names, [&](const CPiece& name) {
                   return std::abs(name.baseline - piece.baseline) < SameLine * name.size;
               });
    };
    CPieces taken;
    std::ranges::copy_if(pieces, std::back_inserter(taken), isBesideName);
    std::erase_if(pieces, isBesideName);
    return taken;
}

}  // namespace Recognition
