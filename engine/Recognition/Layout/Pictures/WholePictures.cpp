#include "Recognition/Layout/Pictures/WholePictures.h"

#include "Recognition/Layout/Pictures/LettersInLine.h"
#include "Recognition/Layout/Pictures/Pictures.h"
#include "Recognition/Layout/Words/JoinedWords.h"
#include "Recognition/Layout/Words/SeenWords.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

/// Whether a letter or word stands right above or below a picture, or is cut by its frame.
static bool Touches(const VObj::CRect& word, const VObj::CRect& picture) {
    const VObj::CRect near = Widened(picture, 0, Height(word) / 8);
    return 2 * Width(Common(near, word)) > std::min(Width(word), Width(picture)) && !Common(near, word).IsEmpty() &&
           !CoversMost(picture, word);
}

/// Whether a line stands beside a sign that is higher, as close to it as letters are to each other, and no other does.
static bool IsNameBeside(const VObj::CRect& line, const VObj::CRect& sign, const CPieces& lines) {
    const VObj::CRect near = Widened(sign, Height(line) / 3, 0);
    const VObj::CRect logo = Widened(Joined(line, sign), 0, Height(line) / 2);
    return 2 * Height(sign) > 3 * Height(line) && !Common(near, line).IsEmpty() && !CoversMost(sign, line) &&
           std::abs(MiddleOf(line).y - MiddleOf(sign).y) * 3 < Height(sign) &&
           std::ranges::none_of(lines, [&](const CPiece& other) {
               return other.rect != line && !CoversMost(sign, other.rect) && !Common(logo, other.rect).IsEmpty();
           });
}

VObj::CArray<VObj::CRect> FindCloseNames(const VObj::CArray<VObj::CRect>& pictures,
                                         const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const int32_t largest = 3 * resolution / 2;
    VObj::CArray<VObj::CRect> names;
    for (const VObj::CRect& picture : pictures) {
        const auto touches = [&](const VObj::CRect& shape) {
            return Height(shape) >= LeastLetterHeight(resolution) && Touches(shape, picture);
        };
        const auto isNear = [&](const VObj::CRect& shape) {
            const int32_t near = Height(shape) / 2;
            return Height(shape) >= LeastLetterHeight(resolution) && !CoversMost(picture, shape) &&
                   !Common(Widened(picture, near, near), shape).IsEmpty();
        };
        const bool isTouched = std::ranges::any_of(shapes, touches);
        if (std::max(Width(picture), Height(picture)) > largest ||
            (!isTouched && std::ranges::none_of(shapes, isNear))) {
            continue;
        }
        VObj::CArray<VObj::CRect> beside = shapes;
        std::erase_if(beside, [&](const VObj::CRect& shape) {
            return CoversMost(picture, shape) || Common(Widened(picture, largest, largest), shape).IsEmpty();
        });
        const CPieces lines = JoinRows(FindSeenWords(std::move(beside), resolution));
        for (const CPiece& line : lines) {
            if ((isTouched && Touches(line.rect, picture)) || HasSidesOf(line.rect, picture) ||
                IsNameBeside(line.rect, picture, lines)) {
                names.push_back(line.rect);
            }
        }
    }
    return names;
}

VObj::CRect WithCutShapes(PIX* binary, const VObj::CRect& picture, const VObj::CArray<VObj::CRect>& shapes,
                          int32_t resolution) {
    const int32_t near = resolution / 50;
    if (std::max(Width(picture), Height(picture)) > 3 * resolution / 2) {
        return picture;
    }
    VObj::CRect whole = picture;
    for (const VObj::CRect& shape : shapes) {
        const auto [thickness, length] = std::minmax({Width(shape), Height(shape)});
        const bool isCut =
            !Common(Widened(picture, near, near), shape).IsEmpty() && !Widened(picture, 1, 1).IncludesRect(shape);
        const bool isLine = thickness * 12 < length;
        if (isCut && thickness > near && !isLine && 2 * length < std::max(Width(picture), Height(picture)) &&
            !StandsInLine(binary, shape, shapes)) {
            whole = Joined(whole, shape);
        }
    }
    return whole;
}

/// What is darker than the paper around a picture, and as small as the points of a drawing. Specks are smaller, and
/// lines longer.
static VObj::CArray<VObj::CRect> FindPoints(const CStraightPage& page, int32_t paper, const VObj::CRect& around) {
    const int32_t smallest = std::max(page.resolution / 60, 2);
    const int32_t largest = page.resolution / 12;
    const CPix gray = Cut(page.pix.gray.get(), around);
    const CPix even = Checked(pixBlockconv(gray.get(), 1, 1));
    const CPix ink = Checked(pixThresholdToBinary(even.get(), paper * 7 / 8));
    VObj::CArray<VObj::CRect> points = FindShapes(ink.get());
    std::erase_if(points, [=](const VObj::CRect& point) {
        const auto [thickness, length] = std::minmax({Width(point), Height(point)});
        return thickness < smallest || length > largest || length > 2 * thickness;
    });
    std::ranges::transform(points, points.begin(), [&](const VObj::CRect& point) {
        return Moved(point, std::max(around.left, 0), std::max(around.top, 0));
    });
    return points;
}

/// Whether several others stand right beside a point, or above and below it.
static bool IsOfDottedLine(const VObj::CRect& point, const VObj::CArray<VObj::CRect>& points) {
    constexpr int32_t soft = 2;
    constexpr std::ptrdiff_t most = 2;  // a ring has as many above each other
    const auto count = [&](int32_t VObj::CPoint::*way) {
        return std::ranges::count_if(points, [&](const VObj::CRect& other) {
            return std::abs(MiddleOf(other).*way - MiddleOf(point).*way) <= soft;
        });
    };
    return std::max(count(&VObj::CPoint::x), count(&VObj::CPoint::y)) > most;
}

void AddPalePoints(const CStraightPage& page, const CPieces& words, VObj::CArray<VObj::CRect>& pictures) {
    const int32_t largest = page.resolution;
    const int32_t near = page.resolution / 10;
    const int32_t paper = MeasurePaper(page.pix.gray.get());
    for (VObj::CRect& picture : pictures) {
        if (std::max(Width(picture), Height(picture)) > largest) {
            continue;
        }
        const int32_t furthest = std::max(Width(picture), Height(picture)) / 2;
        VObj::CArray<VObj::CRect> points = FindPoints(page, paper, Widened(picture, furthest, furthest));
        std::erase_if(points, [&, found = points](const VObj::CRect& point) { return IsOfDottedLine(point, found); });
        std::erase_if(points, [&](const VObj::CRect& point) {  // of a text
            return std::ranges::any_of(words, [&](const CPiece& word) {
                return word.letterCount > 2 && !CoversMost(picture, word.rect) &&
                       !Common(Widened(word.rect, near / 2, near / 4), point).IsEmpty();
            });
        });
        while (std::erase_if(points, [&](const VObj::CRect& point) {
                   const bool isNear = !Common(Widened(picture, near, near), point).IsEmpty();
                   picture = isNear ? Joined(picture, point) : picture;
                   return isNear;
               }) > 0) {
        }
    }
}

/// The left side of the frame around a picture, close to where that begins. Empty without one.
static VObj::CRect FindLeftSide(PIX* binary, const VObj::CRect& picture, int32_t resolution) {
    const VObj::CRect begin{picture.left, picture.top, picture.left + resolution / 4, picture.bottom};
    if (std::min(Width(picture), Height(picture)) < resolution) {
        return {};
    }
    const CPix ink = Cut(binary, begin);
    VObj::CRect side;
    for (const VObj::CRect& line :
         ink ? FindShapes(FindBricks(ink.get(), 1, resolution / 3).get()) : VObj::CArray<VObj::CRect>()) {
        if (Height(line) * 10 > Height(picture) * 9 && (side.IsEmpty() || line.left < side.left - begin.left)) {
            side = Moved(line, begin.left, begin.top);
        }
    }
    return side;
}

VObj::CArray<VObj::CRect> TakeLettersAtFrame(PIX* binary, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution,
                                             VObj::CRect& picture) {
    const int32_t thinnest = resolution / 100;  // the edge of the frame isn't quite straight
    const int32_t highest = resolution / 4;
    constexpr int32_t soft = 2;  // the edge of a line
    const VObj::CRect side = FindLeftSide(binary, picture, resolution);
    const VObj::CRect before{picture.left, picture.top, side.left - soft, picture.bottom};
    if (side.IsEmpty() || Width(before) <= thinnest) {
        return {};
    }
    VObj::CArray<VObj::CRect> letters;
    for (const VObj::CRect& shape : FindShapes(Cut(binary, before).get())) {
        if (std::min(Width(shape), Height(shape)) > thinnest) {
            letters.push_back(Moved(shape, before.left, before.top));
        }
    }
    const auto endsLine = [&](const VObj::CRect& letter) {
        const VObj::CRect line{letter.left - resolution / 6, letter.top, letter.right, letter.bottom};
        return Height(letter) < highest && std::ranges::any_of(shapes, [&](const VObj::CRect& other) {
                   return other.left < picture.left && Height(other) < highest && 2 * Height(other) > Height(letter) &&
                          2 * Height(Common(line, other)) > std::min(Height(letter), Height(other));
               });
    };
    if (letters.empty() || !std::ranges::all_of(letters, endsLine)) {
        return {};
    }
    const auto touchesFrame = [&](const VObj::CRect& letter) {  // else it is a shape already
        return std::ranges::none_of(
            shapes, [&](const VObj::CRect& other) { return Height(other) < highest && CoversMost(other, letter); });
    };
    const auto others = std::ranges::stable_partition(letters, touchesFrame);
    const auto isWhole = [&](const VObj::CRect& letter) {
        return std::ranges::any_of(
            shapes, [&](const VObj::CRect& other) { return other.left >= picture.left && CoversMost(letter, other); });
    };
    const std::ptrdiff_t touching = others.begin() - letters.begin();
    if (touching == 0 || std::ranges::count_if(others, isWhole) > 2 * touching) {  // the numbers of a scale
        return {};
    }
    letters.erase(others.begin(), others.end());
    picture.left = side.left;
    return letters;
}

/// Whether a level picture goes through an upright one from side to side, and each reaches well beyond the other.
static bool CrossEachOther(const VObj::CRect& upright, const VObj::CRect& level) {
    const VObj::CRect both = Common(upright, level);
    return !both.IsEmpty() && Width(both) * 10 >= Width(upright) * 9 && Height(both) * 10 >= Height(level) * 9 &&
           Width(both) * 3 <= Width(level) * 2 && Height(both) * 3 <= Height(upright) * 2;
}

void JoinCrossing(VObj::CArray<VObj::CRect>& pictures, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr std::ptrdiff_t mostLetters = 20;
    const auto mayBeJoined = [&](const VObj::CRect& one, const VObj::CRect& other) {
        const VObj::CRect whole = Joined(one, other);
        return (CrossEachOther(one, other) || CrossEachOther(other, one)) &&
               std::ranges::count_if(shapes, [&](const VObj::CRect& shape) {
                   return Height(shape) >= LeastLetterHeight(resolution) && CoversMost(whole, shape) &&
                          !CoversMost(one, shape) && !CoversMost(other, shape);
               }) <= mostLetters;
    };
    for (auto picture = pictures.begin(); picture != pictures.end();) {
        const auto other = std::find_if(picture + 1, pictures.end(),
                                        [&](const VObj::CRect& each) { return mayBeJoined(*picture, each); });
        if (other == pictures.end()) {
            ++picture;
        } else {
            *picture = Joined(*picture, *other);
            pictures.erase(other);
        }
    }
}

}  // namespace Recognition
