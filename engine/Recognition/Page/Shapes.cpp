#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

VObj::CArray<VObj::CRect> FindShapes(PIX* binary, int32_t neighbours) {
    const CBoxes found(pixConnCompBB(binary, neighbours));
    if (found == nullptr) {
        VObj::GenerateCheck(VObj::ERR_RECOGNITION_FAILED);
    }
    VObj::CArray<VObj::CRect> shapes;
    for (l_int32 i = 0; i < boxaGetCount(found.get()); ++i) {
        BOX box{};
        boxaGetBoxGeometry(found.get(), i, &box.x, &box.y, &box.w, &box.h);
        shapes.push_back(ToRect(box));
    }
    return shapes;
}

VObj::CRect FindInked(PIX* binary, const VObj::CRect& place) {
    const CPix part = Cut(binary, place);
    BOX* found = nullptr;
    if (part == nullptr || pixClipToForeground(part.get(), nullptr, &found) != 0 || found == nullptr) {
        return {};
    }
    const VObj::CRect rect = ToRect(*found);
    boxDestroy(&found);
    return Moved(rect, std::max(place.left, 0), std::max(place.top, 0));
}

static int32_t CountLettersUpTo(int32_t tallest, PIX* binary, int32_t resolution) {
    return static_cast<int32_t>(std::ranges::count_if(FindShapes(binary), [=](const VObj::CRect& shape) {
        return Height(shape) >= LeastLetterHeight(resolution) && Height(shape) <= tallest &&
               Width(shape) <= 2 * tallest;
    }));
}

int32_t CountLetters(PIX* binary, int32_t resolution) {
    return CountLettersUpTo(resolution / 2, binary, resolution);
}

int32_t CountSignLetters(PIX* binary, int32_t resolution) {
    return CountLettersUpTo(4 * resolution, binary, resolution);
}

/// The widest room tells how far apart two shapes of a row may be.
template <class WidestRoom>
static VObj::CArray<CShapeRow> JoinRows(VObj::CArray<VObj::CRect> shapes, WidestRoom&& widestRoom) {
    struct CRow {
        CShapeRow row;
        VObj::CRect last;
    };
    VObj::CArray<CRow> rows;
    VObj::CArray<std::size_t> open;  // those that may go on
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    for (const VObj::CRect& shape : shapes) {
        std::erase_if(open, [&](std::size_t row) {  // only shapes too large for it reach so far
            return shape.left - rows[row].last.right >= 5 * Height(rows[row].last);
        });
        const auto goesOn = [&](std::size_t row) {
            const CRow& each = rows[row];
            const int32_t smaller = std::min(Height(each.last), Height(shape));
            const int32_t larger = std::max(Height(each.last), Height(shape));
            return smaller * 5 > larger * 2 && Height(Common(each.last, shape)) * 3 > smaller * 2 &&
                   shape.left - each.last.right < widestRoom(each.last, shape);
        };
        const auto found = std::ranges::find_if(open, goesOn);
        if (found == open.end()) {
            open.push_back(rows.size());
            rows.push_back({{shape, 1}, shape});
        } else {
            CRow& row = rows[*found];
            row = {{Joined(row.row.rect, shape), row.row.count + 1}, shape};
        }
    }
    VObj::CArray<CShapeRow> found;
    std::ranges::transform(rows, std::back_inserter(found), &CRow::row);
    std::ranges::sort(found, {}, [](const CShapeRow& row) { return row.rect.top; });
    return found;
}

VObj::CArray<CShapeRow> FindRows(VObj::CArray<VObj::CRect> shapes) {
    return JoinRows(std::move(shapes), [](const VObj::CRect& left, const VObj::CRect& right) {
        return 2 * std::max(Height(left), Height(right));
    });
}

int32_t CountInWords(VObj::CArray<VObj::CRect> shapes) {
    constexpr int32_t shortest = 3;
    const auto shorterSide = [](const VObj::CRect& shape) { return std::min(Width(shape), Height(shape)); };
    const auto widestRoom = [&](const VObj::CRect& left, const VObj::CRect& right) {
        return (std::max(shorterSide(left), shorterSide(right)) + 1) / 2;
    };
    int32_t count = 0;
    for (const CShapeRow& word : JoinRows(std::move(shapes), widestRoom)) {
        count += word.count >= shortest ? word.count : 0;
    }
    return count;
}

std::ptrdiff_t CountAlike(const VObj::CArray<VObj::CRect>& shapes, int32_t height) {
    return std::ranges::count_if(shapes, [=](const VObj::CRect& shape) {
        return Height(shape) * 2 > height && Height(shape) < height * 2 && Width(shape) < height * 3;
    });
}

int32_t MeasureLetters(VObj::CArray<VObj::CRect> shapes) {
    std::erase_if(shapes, [](const VObj::CRect& shape) {
        return Width(shape) > 4 * Height(shape) || Height(shape) > 4 * Width(shape);
    });
    std::ranges::sort(shapes, {}, Height);
    int64_t all = 0;
    for (const VObj::CRect& shape : shapes) {
        all += Area(shape);
    }
    int64_t below = 0;
    const auto middle =
        std::ranges::find_if(shapes, [&](const VObj::CRect& shape) { return (below += Area(shape)) * 2 >= all; });
    return middle == shapes.end() ? 0 : Height(*middle);
}

int32_t MeasureUsualLetters(VObj::CArray<VObj::CRect> shapes, int32_t least) {
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Height(shape) < least; });
    const auto middle = shapes.begin() + std::ssize(shapes) / 2;
    std::ranges::nth_element(shapes, middle, {}, Height);
    return middle == shapes.end() ? 0 : Height(*middle);
}

namespace {

/// Calls with steps that add up to one less than the length, each at most as long as all before it and one more. So
/// what holds for a pixel comes to hold for as many in a row.
template <class Function>
void Grow(int32_t length, Function&& grow) {
    for (int32_t done = 1; done < length;) {
        const int32_t step = std::min(done, length - done);
        grow(static_cast<std::size_t>(step));
        done += step;
    }
}

/// The same for all pixels of a brick, on a picture with so much room beside its rows that they can be taken for one.
template <class Function>
void GrowBrick(VObj::CSize brick, std::size_t rowLength, Function&& grow) {
    Grow(brick.width, grow);
    Grow(brick.height, [&](std::size_t step) { grow(step * rowLength); });
}

/// Two words as one, from some bit on.
l_uint32 GetWord(l_uint32 left, l_uint32 right, std::size_t bit) {
    return static_cast<l_uint32>((uint64_t{left} << 32 | right) << bit >> 32);
}

}  // namespace

VObj::CInterval FindWidestGap(PIX* binary, const VObj::CRect& place) {
    const CPix pixels = Cut(binary, place);
    if (pixels == nullptr) {
        return {};
    }
    const int32_t left = std::max(place.left, 0);
    const CNumbers columns(pixCountPixelsByColumn(pixels.get()));
    VObj::CInterval widest;
    int32_t begin = 0;
    for (int32_t x = 0; x < pixGetWidth(pixels.get()); ++x) {
        l_int32 black = 0;
        numaGetIValue(columns.get(), x, &black);
        begin = black > 0 ? x + 1 : begin;
        if (x + 1 - begin > widest.end - widest.begin) {
            widest = {begin, x + 1};
        }
    }
    return {left + widest.begin, left + widest.end};
}

CPix CutShape(PIX* binary, const VObj::CRect& shape) {
    return Checked(pixSelectBySize(Cut(binary, shape).get(), Width(shape), Height(shape), 8, L_SELECT_IF_BOTH,
                                   L_SELECT_IF_GTE, nullptr));
}

CPix FindBricks(PIX* binary, int32_t width, int32_t height) {
    // The words before and after those with pixels are always there, and white.
    const CPix found = Checked(pixAddBorderGeneral(binary, 0, width, 1, height, 0));
    const auto rowWords = static_cast<std::size_t>(pixGetWpl(found.get()));
    const std::span words(pixGetData(found.get()), rowWords * static_cast<std::size_t>(pixGetHeight(found.get())));
    GrowBrick({width, height}, 32 * rowWords, [&](std::size_t apart) {
        for (std::size_t i = 0, other = apart / 32; other + 1 < words.size(); ++i, ++other) {
            words[i] &= GetWord(words[other], words[other + 1], apart % 32);
        }
    });
    GrowBrick({width, height}, 32 * rowWords, [&](std::size_t apart) {
        for (std::size_t i = words.size() - 1, other = i - apart / 32; other > 0; --i, --other) {
            words[i] |= GetWord(words[other - 1], words[other], 32 - apart % 32);
        }
    });
    return Checked(pixRemoveBorderGeneral(found.get(), 0, width, 1, height));
}

CPix CloseGray(PIX* gray, int32_t width, int32_t height) {
    width |= 1;
    height |= 1;
    CPix closed = Checked(pixEndianByteSwapNew(gray));  // now its rows are plain bytes
    const auto getRow = [&](int32_t y) { return reinterpret_cast<uint8_t*>(GetRow(closed.get(), y)); };
    const VObj::CSize size{pixGetWidth(gray), pixGetHeight(gray)};
    // With so much room around them that rows can be taken for one.
    const auto rowLength = static_cast<std::size_t>(size.width + width);
    VObj::CBytes levels(rowLength * static_cast<std::size_t>(size.height + height), 0);
    const auto getLevels = [&](int32_t x, int32_t y) {
        return levels.begin() + static_cast<std::ptrdiff_t>(rowLength) * y + x;
    };
    for (int32_t y = 0; y < size.height; ++y) {
        std::copy_n(getRow(y), size.width, getLevels(width / 2, y + height / 2));
    }
    GrowBrick({width, height}, rowLength, [&](std::size_t apart) {
        for (std::size_t i = 0; i + apart < levels.size(); ++i) {
            levels[i] = std::max(levels[i], levels[i + apart]);
        }
    });
    for (int32_t y = 0; y < size.height; ++y) {
        std::fill_n(getLevels(size.width, y), width, 255);
    }
    std::fill(getLevels(0, size.height), levels.end(), 255);
    GrowBrick({width, height}, rowLength, [&](std::size_t apart) {
        for (std::size_t i = levels.size(); i-- > apart;) {
            levels[i] = std::min(levels[i], levels[i - apart]);
        }
    });
    for (int32_t y = 0; y < size.height; ++y) {
        std::copy_n(getLevels(width / 2, y + height / 2), size.width, getRow(y));
    }
    pixEndianByteSwap(closed.get());
    return closed;
}

VObj::CRect WithoutText(PIX* dark, VObj::CRect area) {
    const auto isText = [&](int32_t y) {
        return GetBlackShare(Cut(dark, {area.left, y, area.right, y + 1}).get()) < 0.75f;
    };
    while (Height(area) > 1 && isText(area.top)) {
        ++area.top;
    }
    while (Height(area) > 1 && isText(area.bottom - 1)) {
        --area.bottom;
    }
    return area;
}

}  // namespace Recognition
