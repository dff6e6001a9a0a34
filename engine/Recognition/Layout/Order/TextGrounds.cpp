#include "Recognition/Layout/Order/TextGrounds.h"

#include <algorithm>
#include <iterator>

namespace Recognition {

/// How many lines on a ground go on beside it at the same height, up to a distance in sizes of their letters.
static std::ptrdiff_t CountGoingOn(const VObj::CArray<CRow>& lines, const CPieces& beside, double most) {
    return std::ranges::count_if(lines, [&](const CRow& line) {
        return std::ranges::any_of(beside, [&](const CPiece& word) {
            const int32_t gap =
                std::max(word.rect.left - line.back().rect.right, line.front().rect.left - word.rect.right);
            return std::abs(word.baseline - line.front().baseline) < 2 * SameLine * line.front().size &&
                   gap < most * line.front().size;
        });
    });
}

/// Whether the lines on a ground are those of a larger text or table: most go on beside it, or its edge cuts some as a
/// drawing behind a page does.
static bool GoOnBeside(const VObj::CArray<CRow>& lines, const CPieces& beside) {
    constexpr double anywhere = 1000;
    constexpr double wordGap = 0.6;
    return CountGoingOn(lines, beside, anywhere) * 4 > 3 * std::ssize(lines) ||
           CountGoingOn(lines, beside, wordGap) * 4 > std::ssize(lines);
}

/// A page's number may stand on a dark ground, in larger letters than the title beside it.
static bool IsLargeNumber(const VObj::CArray<CRow>& lines, const CPieces& beside) {
    return lines.size() == 1 && lines.front().size() == 1 && std::ranges::all_of(beside, [&](const CPiece& word) {
               return lines.front().front().size > 1.5 * word.size;
           });
}

VObj::CArray<VObj::CRect> FindTextGrounds(VObj::CArray<VObj::CRect> places, const CPieces& words) {
    constexpr std::size_t fewestLines = 3;
    std::erase_if(places, [&](const VObj::CRect& place) {
        CPieces beside = words;
        const VObj::CArray<CRow> lines = FindRowsOfTexts(TakeFrom(beside, place));
        std::erase_if(beside,
                      [&](const CPiece& word) { return word.rect.top > place.bottom || word.rect.bottom < place.top; });
        return beside.empty() ||
               ((lines.size() < fewestLines || GoOnBeside(lines, beside)) && !IsLargeNumber(lines, beside));
    });
    std::ranges::sort(places, {}, Area);
    return places;
}

CPieces TakeFrom(CPieces& pieces, const VObj::CRect& ground) {
    const auto own =
        std::ranges::stable_partition(pieces, [&](const CPiece& piece) { return !CoversMost(ground, piece.rect); });
    CPieces taken(std::make_move_iterator(own.begin()), std::make_move_iterator(own.end()));
    pieces.erase(own.begin(), own.end());
    return taken;
}

VObj::CArray<CDividedBlock> DivideOnGrounds(CPieces pieces, const VObj::CArray<VObj::CRect>& grounds,
                                            const CDivision& how) {
    std::size_t thingCount = 0;
    for (const CPiece& piece : pieces) {
        thingCount = std::max(thingCount, piece.thing ? *piece.thing + 1 : 0);
    }
    VObj::CArray<VObj::CArray<CDividedBlock>> onGrounds;
    const auto divide = [&](CPieces own) {
        VObj::CArray<CDividedBlock> divided;
        for (CDividedBlock& block : DivideIntoBlocks(std::move(own), how)) {
            if (block.thing && *block.thing >= thingCount) {
                std::ranges::move(onGrounds[*block.thing - thingCount], std::back_inserter(divided));
            } else {
                divided.push_back(std::move(block));
            }
        }
        return divided;
    };
    for (const VObj::CRect& ground : grounds) {
        CPieces own = TakeFrom(pieces, ground);
        if (own.empty()) {
            continue;
        }
        CPiece& thing = pieces.emplace_back();
        thing.rect = ground;
        thing.thing = thingCount + onGrounds.size();
        onGrounds.push_back(divide(std::move(own)));
    }
    return divide(std::move(pieces));
}

}  // namespace Recognition
