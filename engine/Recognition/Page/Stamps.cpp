#include "Recognition/Page/Stamps.h"

#include "Recognition/Page/CleanPage.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <array>

namespace Recognition {

namespace {

/// A coloured page as it would look on white paper.
class CWhitePage {
public:
    explicit CWhitePage(const Image::CPixels& pixels) : colors(pixels) {
        constexpr int32_t step = 8;
        std::array<std::array<int32_t, 256>, 3> counts{};
        int32_t all = 0;
        for (int32_t y = 0; y < colors.size.height; y += step) {
            for (int32_t x = 0; x < colors.size.width; x += step, ++all) {
                for (std::size_t i = 0; i < counts.size(); ++i) {
                    ++counts[i][colors.Row(y)[x] >> (24 - 8 * i) & 0xFF];
                }
            }
        }
        for (std::size_t i = 0; i < counts.size(); ++i) {
            int32_t paper = 0;
            for (int32_t rest = all / 2; paper < 255 && rest >= counts[i][static_cast<std::size_t>(paper)];) {
                rest -= counts[i][static_cast<std::size_t>(paper++)];
            }
            for (int32_t level = 0; level < 256; ++level) {
                levels[i][static_cast<std::size_t>(level)] =
                    static_cast<uint8_t>(std::min(level * 255 / std::max(paper, 1), 255));
            }
        }
    }

    /// Its brightest and its darkest channel.
    struct CPixel {
        int32_t bright = 0;
        int32_t dark = 0;
        /// How far it is from grey.
        int32_t GetTint() const { return bright - dark; }
    };
    CPixel Get(int32_t x, int32_t y) const {
        const l_uint32 pixel = colors.Row(y)[x];
        const auto [dark, bright] =
            std::minmax({levels[0][pixel >> 24], levels[1][pixel >> 16 & 0xFF], levels[2][pixel >> 8 & 0xFF]});
        return {bright, dark};
    }
    VObj::CSize GetSize() const { return colors.size; }

private:
    const Image::CPixels colors;
    std::array<std::array<uint8_t, 256>, 3> levels{};
};

/// Shaded paper and the edges of black letters have less tint.
constexpr int32_t SureTint = 60;

/// Between black letters and other ink.
constexpr int32_t LeastContrast = 35;

/// On most pages hardly any pixel has a colour.
bool HasColors(const CWhitePage& page, int32_t resolution) {
    constexpr int32_t step = 4;
    int32_t count = 0;
    for (int32_t y = 0; y < page.GetSize().height; y += step) {
        for (int32_t x = 0; x < page.GetSize().width; x += step) {
            count += page.Get(x, y).GetTint() >= SureTint ? 1 : 0;
        }
    }
    return count * step * step > resolution * resolution / 100;
}

/// A part of the page in its brightest channel: coloured ink is light there, and black ink black. Of each so many
/// pixels, both ways, one is taken.
CPix GetBright(const CWhitePage& page, const VObj::CRect& part, int32_t step) {
    CPix bright = Checked(pixCreate(Width(part) / step, Height(part) / step, 8));
    for (int32_t y = 0; y < Height(part) / step; ++y) {
        l_uint32* const row = GetRow(bright.get(), y);
        for (int32_t x = 0; x < Width(part) / step; ++x) {
            SET_DATA_BYTE(row, x, page.Get(part.left + x * step, part.top + y * step).bright);
        }
    }
    return bright;
}

/// Coloured ink, also where it is pale, if it is surely coloured elsewhere.
CPix FindColoredInk(const CWhitePage& page, int32_t step) {
    constexpr int32_t leastTint = 25;
    const int32_t width = page.GetSize().width / step;
    const int32_t height = page.GetSize().height / step;
    const CPix sure = Checked(pixCreate(width, height, 1));
    const CPix colored = Checked(pixCreate(width, height, 1));
    for (int32_t y = 0; y < height; ++y) {
        l_uint32* const sureRow = GetRow(sure.get(), y);
        l_uint32* const coloredRow = GetRow(colored.get(), y);
        for (int32_t x = 0; x < width; ++x) {
            const CWhitePage::CPixel pixel = page.Get(x * step, y * step);
            const int32_t tint = pixel.GetTint();
            if (tint >= leastTint && tint * 3 >= 255 - pixel.dark) {
                SET_DATA_BIT(coloredRow, x);
                if (tint >= SureTint) {
                    SET_DATA_BIT(sureRow, x);
                }
            }
        }
    }
    return Checked(pixSeedfillBinary(nullptr, sure.get(), colored.get(), 8));
}

/// The level that some part of the masked pixels doesn't reach.
int32_t GetLevel(PIX* gray, PIX* mask, float rank) {
    const CNumbers levels(pixGetGrayHistogramMasked(gray, mask, 0, 0, 1));
    l_float32 level = 0;
    return levels && numaHistogramGetValFromRank(levels.get(), rank, &level) == 0 ? static_cast<int32_t>(level) : 0;
}

/// The page small enough to find stamps quickly.
struct CInks {
    int32_t step = 1;  // how many of the page's pixels became one, each way
    int32_t inch = 1;
    CPix bright;
    int32_t paper = 255;
    int32_t print = 0;  // the level of black letters
    /// Lines of ink that is lighter than print, or coloured.
    CPix strokes;
    CPix colored;
    CPix letters;
    VObj::CArray<VObj::CRect> markedWords;
};

/// The grounds of words that somebody has marked. Unlike other strokes, they leave no paper between the letters.
VObj::CArray<VObj::CRect> FindMarkedWords(PIX* strokes, PIX* letters, int32_t inch) {
    const int32_t lowest = std::max(inch / 8, 3);
    const CPix all = Checked(pixOr(nullptr, strokes, letters));
    VObj::CArray<VObj::CRect> words = FindShapes(FindBricks(all.get(), lowest, lowest).get());
    std::erase_if(words, [&](const VObj::CRect& word) {
        return Height(word) * 3 > inch || Width(word) < 2 * Height(word) || CountBlack(strokes, word) * 3 < Area(word);
    });
    for (VObj::CRect& word : words) {
        word = Common(Widened(word, 3, 3), BoundsOf(strokes));  // with its blurred edge
    }
    return words;
}

/// Without strokes if there is no black print, or nothing else.
CInks DivideInks(const CWhitePage* colors, const Image::CPixels& gray, int32_t resolution) {
    constexpr int32_t usual = 150;
    CInks inks;
    inks.step = std::max(resolution / usual, 1);
    inks.inch = resolution / inks.step;
    const VObj::CRect whole{0, 0, gray.size.width, gray.size.height};
    const float scale = 1.0f / static_cast<float>(inks.step);
    inks.bright = colors != nullptr ? GetBright(*colors, whole, inks.step)
                                    : CPix(pixScaleBySampling(CPixView(gray), scale, scale));
    inks.paper = MeasurePaper(inks.bright.get());
    inks.letters = Checked(pixThresholdToBinary(inks.bright.get(), inks.paper * 3 / 4));
    inks.print = GetLevel(inks.bright.get(), inks.letters.get(), 0.1f);
    const int32_t lightestPrint = inks.print + LeastContrast;
    if (lightestPrint * 5 > inks.paper * 3) {
        return inks;
    }
    // The edges of black letters are as light, but thin.
    const CPix black = Checked(pixThresholdToBinary(inks.bright.get(), lightestPrint));
    CPix strokes = Checked(pixSubtract(nullptr, inks.letters.get(), black.get()));
    strokes = FindBricks(strokes.get(), 3, 3);
    if (colors != nullptr) {
        inks.colored = FindColoredInk(*colors, inks.step);
        pixOr(strokes.get(), strokes.get(), inks.colored.get());
        inks.markedWords = FindMarkedWords(strokes.get(), inks.letters.get(), inks.inch);
    }
    const int32_t thickest = std::max(inks.inch / 8, 3);
    const CPix grounds = FindBricks(strokes.get(), thickest, thickest);
    pixSubtract(strokes.get(), strokes.get(), Checked(pixDilateBrick(nullptr, grounds.get(), 5, 5)).get());
    pixSubtract(inks.letters.get(), inks.letters.get(), strokes.get());
    // What is left of pale letters has no black.
    const CPix dark = Checked(pixThresholdToBinary(inks.bright.get(), inks.print + (inks.paper - inks.print) * 3 / 10));
    pixAnd(dark.get(), dark.get(), inks.letters.get());
    pixSeedfillBinary(inks.letters.get(), dark.get(), inks.letters.get(), 8);
    inks.strokes = std::move(strokes);
    return inks;
}

/// Strokes that are close to each other: the frame of a stamp with its letters, or a signature. Marked words are each
/// by themselves, as coloured print may stand right beside them.
VObj::CArray<VObj::CRect> FindMarks(const CInks& inks) {
    const int32_t reach = std::max(inks.inch / 30, 1);
    const int32_t largest = inks.inch * 4;
    const int32_t gap = 2 * reach + 1;
    const CPix strokes = Checked(pixCopy(nullptr, inks.strokes.get()));
    for (const VObj::CRect& word : inks.markedWords) {
        Fill(strokes.get(), word, PIX_CLR);
    }
    VObj::CArray<VObj::CRect> marks = FindShapes(Checked(pixCloseSafeBrick(nullptr, strokes.get(), gap, gap)).get());
    for (std::size_t count = 0; count != marks.size();) {
        count = marks.size();
        const CPix places = Checked(pixCreateTemplate(inks.strokes.get()));
        for (const VObj::CRect& mark : marks) {
            if (std::max(Width(mark), Height(mark)) <= largest) {
                Fill(places.get(), Widened(mark, reach, reach), PIX_SET);
            }
        }
        marks = FindShapes(places.get());
        std::ranges::transform(marks, marks.begin(),
                               [=](const VObj::CRect& place) { return Widened(place, -reach, -reach); });
    }
    std::ranges::copy(inks.markedWords, std::back_inserter(marks));
    std::erase_if(marks, [&](const VObj::CRect& mark) {
        const int32_t size = std::max(Width(mark), Height(mark));
        return size < inks.inch / 4 || size > largest;
    });
    return marks;
}

/// Whether paper is around the mark, not a picture or a coloured ground.
bool IsOnPaper(const CInks& inks, const VObj::CRect& mark) {
    const VObj::CRect around = Widened(mark, inks.inch / 10, inks.inch / 10);
    return CountBlack(inks.strokes.get(), around) * 2 <= Area(around) &&
           GetLevel(Cut(inks.bright.get(), mark).get(), nullptr, 0.5f) * 5 >= inks.paper * 4;
}

/// Dark coloured ink, as that of a headline, is in part hard to tell from black. What seem to be letters below it are
/// as light as the mark then.
bool AreLettersDarker(const CInks& inks, const VObj::CRect& mark) {
    constexpr float most = 0.2f;  // without the light edges
    const CPix bright = Cut(inks.bright.get(), mark);
    return GetLevel(bright.get(), Cut(inks.letters.get(), mark).get(), most) + LeastContrast <=
           GetLevel(bright.get(), Cut(inks.strokes.get(), mark).get(), most);
}

/// What is black, as the letters and the line to sign on, cuts a stroke. Straight lines are strokes of their own, as
/// those of tables go around letters; level ones may stand below a word.
VObj::CArray<VObj::CRect> FindStrokes(PIX* ink, int32_t inch) {
    const int32_t cut = std::max(inch / 30, 1);
    const int32_t straight = inch / 4;
    const CPix upright = FindBricks(ink, 1, straight);
    const CPix rest = Checked(pixSubtract(nullptr, ink, upright.get()));
    pixSubtract(rest.get(), rest.get(), FindBricks(ink, straight, 1).get());
    VObj::CArray<VObj::CRect> strokes = FindShapes(Checked(pixCloseSafeBrick(nullptr, rest.get(), cut, cut)).get());
    std::ranges::copy(FindShapes(upright.get()), std::back_inserter(strokes));
    return strokes;
}

/// Whether a stroke of the mark goes through a black letter and on above or below it, as nothing does that was printed
/// together with it.
bool LiesOverLetters(const CInks& inks, const VObj::CRect& mark) {
    const VObj::CArray<VObj::CRect> strokes = FindStrokes(Cut(inks.strokes.get(), mark).get(), inks.inch);
    const VObj::CArray<VObj::CRect> letters = FindShapes(Cut(inks.letters.get(), mark).get());
    return std::ranges::any_of(letters, [&](const VObj::CRect& letter) {
        if (Height(letter) < inks.inch / 25 || Height(letter) > inks.inch / 4 || Width(letter) > inks.inch / 2) {
            return false;
        }
        return std::ranges::any_of(strokes, [&](const VObj::CRect& stroke) {
            const VObj::CRect common = Common(letter, stroke);
            return !common.IsEmpty() && std::max(Width(stroke), Height(stroke)) > inks.inch / 8 &&
                   std::max(letter.top - stroke.top, stroke.bottom - letter.bottom) * 2 > Height(letter) &&
                   CountBlack(inks.strokes.get(), Moved(common, mark.left, mark.top)) * 25 > Area(letter);
        });
    });
}

/// Where a scanner blurs them, the thin parts of black letters are as light as a mark. But they lie close to what is
/// black of these, and the strokes of a mark mostly elsewhere.
bool ArePartsOfLetters(const CInks& inks, const VObj::CRect& mark) {
    const int32_t close = 2 * std::max(inks.inch / 75, 1) + 1;
    const CPix beside = Checked(pixDilateBrick(nullptr, Cut(inks.letters.get(), mark).get(), close, close));
    pixAnd(beside.get(), beside.get(), Cut(inks.strokes.get(), mark).get());
    return CountBlack(beside.get(), BoundsOf(beside.get())) * 10 > CountBlack(inks.strokes.get(), mark) * 3;
}

/// Whether a word fills the inside of a thin box from one side to the other.
bool IsFilledWithWord(const CInks& inks, const VObj::CRect& inside) {
    const VObj::CRect word = FindInked(inks.letters.get(), inside);
    const int32_t room = std::max(Height(inside) * 2 / 5, inks.inch / 25);  // a 1 has some on its sides
    return !word.IsEmpty() && Height(inside) * 3 < inks.inch && 3 * Height(word) > Height(inside) &&
           std::max(word.left - inside.left, inside.right - word.right) < room;
}

/// Whether there are only thin lines, each close around a word.
bool AreBoxesOnWords(const CInks& inks, PIX* lines, const VObj::CRect& place) {
    const int32_t thickest = std::max(inks.inch / 30, 2);
    const CPix rest = Checked(pixCopy(nullptr, lines));
    const CPix holes = Checked(pixHolesByFilling(lines, 4));
    const VObj::CArray<VObj::CRect> insides = FindShapes(holes.get(), 4);
    for (const VObj::CRect& inside : insides) {
        Fill(rest.get(), Widened(inside, thickest, thickest), PIX_CLR);
    }
    const auto isFilled = [&](const VObj::CRect& inside) {
        const bool isBetweenBoxes = Height(inside) <= thickest;
        return isBetweenBoxes || (GetBlackShare(Cut(holes.get(), inside).get()) > 0.8f &&
                                  IsFilledWithWord(inks, Moved(inside, place.left, place.top)));
    };
    return !insides.empty() && GetBlackShare(rest.get()) <= 0.05f && std::ranges::all_of(insides, isFilled);
}

/// Coloured boxes, as some programs draw them around links. Those below each other may touch.
VObj::CArray<VObj::CRect> FindBoxesOnWords(const CInks& inks) {
    const int32_t cut = std::max(inks.inch / 30, 1) | 1;  // by letters that reach over a line
    const CPix closed = Checked(pixCloseSafeBrick(nullptr, inks.colored.get(), cut, cut));
    VObj::CArray<VObj::CRect> boxes = FindShapes(closed.get());
    std::erase_if(boxes, [&](const VObj::CRect& box) {
        return Height(box) * 12 < inks.inch || !AreBoxesOnWords(inks, CutShape(closed.get(), box).get(), box);
    });
    return boxes;
}

/// Shows a place as through glass of the mark's colour, where the mark is as light as the paper.
void TakeOff(PIX* gray, const CWhitePage* colors, const CInks& inks, const VObj::CRect& mark) {
    const CPix strokes = Cut(inks.strokes.get(), mark);
    const int32_t level = GetLevel(Cut(inks.bright.get(), mark).get(), strokes.get(), 0.2f);
    const VObj::CRect place = Common(Enlarged(mark, inks.step), BoundsOf(gray));
    const CPix part = Cut(gray, place);
    const CPix bright = colors != nullptr ? GetBright(*colors, place, 1) : Checked(pixCopy(nullptr, part.get()));
    const int32_t paper = GetLevel(part.get(), nullptr, 0.8f);
    const CNumbers lighter(numaCreate(256));
    for (int32_t i = 0; i < 256; ++i) {
        numaAddNumber(lighter.get(), static_cast<float>(std::min(i * paper / std::max(level, 1), paper)));
    }
    pixTRCMap(bright.get(), nullptr, lighter.get());
    const CPix mask = Checked(pixExpandReplicate(strokes.get(), inks.step));
    const int32_t edge = colors != nullptr ? 3 : 5;  // what is told by its lightness alone was found without its rim
    const CPix withEdges = Checked(pixDilateBrick(nullptr, mask.get(), edge, edge));
    pixCombineMasked(part.get(), bright.get(), withEdges.get());
    pixRasterop(gray, place.left, place.top, Width(place), Height(place), PIX_SRC, part.get(), 0, 0);
}

}  // namespace

CUnstampedPage WithoutStamps(const Image::CPixels& picture, const Image::CPixels& gray, int32_t resolution) {
    constexpr int32_t least = 8;  // pixels of a letter
    if (std::min(gray.size.width, gray.size.height) < least * std::max(resolution / 100, 1)) {
        return {};
    }
    VObj::COptional<CWhitePage> colors;
    if (picture.type == Image::EColorType::Color) {
        colors.emplace(picture);
        if (!HasColors(*colors, resolution)) {
            colors.reset();
        }
    }
    const CWhitePage* const page = colors ? &*colors : nullptr;
    const CInks inks = DivideInks(page, gray, resolution);
    CUnstampedPage cleaned;
    const auto takeOff = [&](const VObj::CRect& mark) {
        cleaned.pix = cleaned.pix ? std::move(cleaned.pix) : Checked(pixCopy(nullptr, CPixView(gray)));
        TakeOff(cleaned.pix.get(), page, inks, mark);
    };
    for (const VObj::CRect& box : inks.colored ? FindBoxesOnWords(inks) : VObj::CArray<VObj::CRect>()) {
        takeOff(box);
        Fill(inks.strokes.get(), box, PIX_CLR);
    }
    for (const VObj::CRect& mark : inks.strokes ? FindMarks(inks) : VObj::CArray<VObj::CRect>()) {
        if (!IsOnPaper(inks, mark)) {
            continue;
        }
        if (AreLettersDarker(inks, mark) && !ArePartsOfLetters(inks, mark) && LiesOverLetters(inks, mark)) {
            takeOff(mark);
            cleaned.stamps.push_back(Enlarged(mark, inks.step));
        } else if (inks.colored && CountBlack(inks.colored.get(), mark) * 2 > CountBlack(inks.strokes.get(), mark)) {
            cleaned.others.push_back(Enlarged(mark, inks.step));
        }
    }
    return cleaned;
}

}  // namespace Recognition
