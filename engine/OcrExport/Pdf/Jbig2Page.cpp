#include "OcrExport/Pdf/Jbig2Page.h"

#include "OcrExport/Pdf/Jbig2.h"

#include <algorithm>
#include <bit>
#include <map>

/// The stream has up to four parts: the page, the letters that others are like, the letters' places and differences,
/// and the pixels of whatever is too large to be a letter.
namespace Jbig2 {

namespace {

using Image::CPix;

constexpr int32_t MostPixels = 128;

/// Rows of 128 pixels from the left, the first in the highest bit.
struct CLetter {
    int32_t left = 0;
    int32_t top = 0;
    int32_t width = 0;
    int32_t height = 0;
    std::vector<std::array<uint64_t, 2>> rows;

    bool At(int32_t x, int32_t y) const {
        return x >= 0 && x < MostPixels && y >= 0 && y < height &&
               (rows[static_cast<std::size_t>(y)][static_cast<std::size_t>(x / 64)] >> (63 - x % 64) & 1) != 0;
    }
};

CLetter MakeLetter(PIX* pix, const BOX& box) {
    CLetter letter{box.x, box.y, box.w, box.h, std::vector<std::array<uint64_t, 2>>(static_cast<std::size_t>(box.h))};
    for (int32_t y = 0; y < box.h; ++y) {
        const uint32_t* const row = pixGetData(pix) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(pix);
        for (int32_t i = 0; i < pixGetWpl(pix); ++i) {
            letter.rows[static_cast<std::size_t>(y)][static_cast<std::size_t>(i / 2)] |= uint64_t{row[i]}
                                                                                         << (i % 2 == 0 ? 32 : 0);
        }
    }
    return letter;
}

/// A letter that another one is like, and how far to the right and below it lies then.
struct CLikeness {
    const CLetter* model = nullptr;
    int32_t right = 0;
    int32_t below = 0;
};

std::array<uint64_t, 2> GetRow(const CLetter& letter, int32_t y, int32_t right) {
    if (y < 0 || y >= letter.height) {
        return {};
    }
    const auto [first, second] = letter.rows[static_cast<std::size_t>(y)];
    if (right == 0) {
        return {first, second};
    }
    return right > 0 ? std::array{first >> 1, first << 63 | second >> 1}
                     : std::array{first << 1 | second >> 63, second << 1};
}

/// How many pixels differ, up to a number that is enough. The model is shifted by one pixel at most.
int32_t CountDifferences(const CLetter& letter, const CLikeness& like, int32_t enough) {
    int32_t count = 0;
    for (int32_t y = -1; y <= std::max(letter.height, like.model->height) && count < enough; ++y) {
        const auto own = GetRow(letter, y, 0);
        const auto other = GetRow(*like.model, y - like.below, like.right);
        count += std::popcount(own[0] ^ other[0]) + std::popcount(own[1] ^ other[1]);
    }
    return count;
}

/// The letters that others are described by, in the order in which they are stored.
class CModels {
public:
    /// Answers the model of each letter.
    std::vector<CLikeness> Choose(const std::vector<CLetter>& letters) {
        std::vector<CLikeness> chosen;
        for (const CLetter& letter : letters) {
            chosen.push_back(FindLike(letter));
            if (chosen.back().model == nullptr) {
                chosen.back().model = &letter;
                bySize[{letter.height, letter.width}].push_back(&letter);
            }
        }
        for (const auto& [size, models] : bySize) {
            for (const CLetter* const model : models) {
                numbers.emplace(model, static_cast<uint32_t>(numbers.size()));
            }
        }
        return chosen;
    }

    uint32_t GetCount() const { return static_cast<uint32_t>(numbers.size()); }
    uint32_t GetNumber(const CLetter* model) const { return numbers.at(model); }
    const auto& GetBySize() const { return bySize; }

private:
    std::map<std::pair<int32_t, int32_t>, std::vector<const CLetter*>> bySize;
    std::map<const CLetter*, uint32_t> numbers;

    CLikeness FindLike(const CLetter& letter) const {
        // With more differences a letter is described better by itself.
        int32_t least = std::max(letter.width * letter.height / 14, 1);
        CLikeness found;
        for (int32_t higher = -1; higher <= 1; ++higher) {
            for (int32_t wider = -1; wider <= 1; ++wider) {
                const auto models = bySize.find({letter.height - higher, letter.width - wider});
                if (models == bySize.end()) {
                    continue;
                }
                for (const CLetter* const model : models->second) {
                    for (int32_t place = 0; place < 4; ++place) {
                        const CLikeness like{model, place % 2 * wider, place / 2 * higher};
                        const int32_t differences = CountDifferences(letter, like, least);
                        if (differences < least) {
                            least = differences;
                            found = like;
                        }
                        if ((wider == 0 && higher == 0) || (place == 1 && higher == 0)) {
                            break;
                        }
                    }
                }
            }
        }
        return found;
    }
};

void EncodePixels(const CLetter& letter, CCoder& coder, std::vector<CContext>& contexts) {
    for (int32_t y = 0; y < letter.height; ++y) {
        for (int32_t x = 0; x < letter.width; ++x) {
            uint32_t seen = 0;
            const auto see = [&](int32_t fromX, int32_t toX, int32_t rowAbove) {
                for (int32_t i = fromX; i <= toX; ++i) {
                    // A pixel beyond the letter's edge is white.
                    seen = seen << 1 | (x + i < letter.width && letter.At(x + i, y - rowAbove));
                }
            };
            see(-2, 2, 2);
            see(-3, 3, 1);
            see(-4, -1, 0);
            coder.Encode(letter.At(x, y), contexts[seen]);
        }
    }
}

/// The pixels of a letter, each foretold by those of its model around it.
void EncodeDifferences(const CLetter& letter, const CLikeness& like, CCoder& coder, std::vector<CContext>& contexts) {
    for (int32_t y = 0; y < letter.height; ++y) {
        for (int32_t x = 0; x < letter.width; ++x) {
            uint32_t seen = letter.At(x - 1, y);
            for (int32_t i = -1; i <= 1; ++i) {
                seen = seen << 1 | (x + i < letter.width && letter.At(x + i, y - 1));
            }
            for (int32_t j = -1; j <= 1; ++j) {
                for (int32_t i = -1; i <= 1; ++i) {
                    seen = seen << 1 | like.model->At(x - like.right + i, y - like.below + j);
                }
            }
            coder.Encode(letter.At(x, y), contexts[seen]);
        }
    }
}

std::string MakeSegment(uint32_t number, std::string_view kind, const std::string& data) {
    return Number(number).append(kind) + Number(static_cast<uint32_t>(data.size())) + data;
}

/// "The usual neighbours" of the pixels' template.
constexpr std::string_view Neighbours("\x03\xFF\xFD\xFF\x02\xFE\xFE\xFE", 8);

std::string EncodeModels(const CModels& models) {
    CCoder coder;
    CNumbers heights;
    CNumbers widths;
    CNumbers exported;
    std::vector<CContext> contexts(65536);
    int32_t height = 0;
    int32_t width = 0;
    for (auto size = models.GetBySize().begin(); size != models.GetBySize().end(); ++size) {
        if (size->first.first != height) {
            if (height > 0) {
                widths.EncodeEnd(coder);
            }
            heights.Encode(size->first.first - height, coder);
            height = size->first.first;
            width = 0;
        }
        for (const CLetter* const model : size->second) {
            widths.Encode(model->width - width, coder);
            width = model->width;
            EncodePixels(*model, coder, contexts);
        }
    }
    widths.EncodeEnd(coder);
    exported.Encode(0, coder);
    exported.Encode(static_cast<int32_t>(models.GetCount()), coder);
    return std::string(2, '\0').append(Neighbours) + Number(models.GetCount()) + Number(models.GetCount()) +
           coder.Finish();
}

class CPlacesCoder {
public:
    explicit CPlacesCoder(const CModels& letterModels)
        : models(letterModels),
          idBits(std::bit_width(models.GetCount() - 1)),
          ids(std::size_t{2} << idBits),
          differences(8192) {}

    /// Letters go by strips of eight rows, in which their feet stand.
    std::string Encode(const std::vector<CLetter>& letters, const std::vector<CLikeness>& chosen) {
        std::vector<std::size_t> order(letters.size());
        for (std::size_t i = 0; i < order.size(); ++i) {
            order[i] = i;
        }
        const auto strip = [&](std::size_t i) { return (letters[i].top + letters[i].height - 1) / StripHeight; };
        std::ranges::sort(order, {}, [&](std::size_t i) { return std::pair(strip(i), letters[i].left); });
        stripSteps.Encode(0, coder);
        int32_t lastStrip = 0;
        int32_t lastStart = 0;
        int32_t lastEnd = 0;
        bool isFirst = true;
        for (const std::size_t i : order) {
            const CLetter& letter = letters[i];
            if (isFirst || strip(i) != lastStrip) {
                if (!isFirst) {
                    steps.EncodeEnd(coder);
                }
                stripSteps.Encode(strip(i) - lastStrip, coder);
                starts.Encode(letter.left - lastStart, coder);
                lastStrip = strip(i);
                lastStart = letter.left;
                isFirst = false;
            } else {
                steps.Encode(letter.left - lastEnd, coder);
            }
            lastEnd = letter.left + letter.width - 1;
            rows.Encode((letter.top + letter.height - 1) % StripHeight, coder);
            EncodeLetter(letter, chosen[i]);
        }
        steps.EncodeEnd(coder);
        return coder.Finish();
    }

    static constexpr int32_t StripHeight = 8;

private:
    const CModels& models;
    const int idBits;
    CCoder coder;
    CNumbers stripSteps, starts, steps, rows, isChanged, moreWidth, moreHeight, shiftRight, shiftDown;
    std::vector<CContext> ids;
    std::vector<CContext> differences;

    void EncodeLetter(const CLetter& letter, const CLikeness& like) {
        uint32_t seen = 1;
        for (int i = idBits; i-- > 0;) {
            const bool bit = (models.GetNumber(like.model) >> i & 1) != 0;
            coder.Encode(bit, ids[seen]);
            seen = seen << 1 | bit;
        }
        const int32_t wider = letter.width - like.model->width;
        const int32_t higher = letter.height - like.model->height;
        const bool isSame = wider == 0 && higher == 0 && CountDifferences(letter, like, 1) == 0;
        isChanged.Encode(isSame ? 0 : 1, coder);
        if (isSame) {
            return;
        }
        moreWidth.Encode(wider, coder);
        moreHeight.Encode(higher, coder);
        // Half of what is more counts as shifted.
        shiftRight.Encode(like.right - (wider >> 1), coder);
        shiftDown.Encode(like.below - (higher >> 1), coder);
        EncodeDifferences(letter, like, coder, differences);
    }
};

/// All pixels one after the other, where equal rows take next to nothing.
std::string EncodeRest(PIX* page) {
    CCoder coder;
    std::vector<CContext> contexts(65536);
    const int32_t width = pixGetWidth(page);
    std::vector<uint8_t> above2(static_cast<std::size_t>(width) + 8);
    std::vector<uint8_t> above(above2.size());
    std::vector<uint8_t> row(above2.size());
    bool wasSame = false;
    for (int32_t y = 0; y < pixGetHeight(page); ++y) {
        const uint32_t* const line = pixGetData(page) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(page);
        above2.swap(above);
        above.swap(row);
        for (int32_t x = 0; x < width; ++x) {
            row[static_cast<std::size_t>(x) + 4] = GET_DATA_BIT(line, x);
        }
        const bool isSame = row == above;
        coder.Encode(isSame != wasSame, contexts[0x9B25]);
        wasSame = isSame;
        if (isSame) {
            continue;
        }
        uint32_t seen2 = above2[4] << 1 | above2[5];
        uint32_t seen1 = above[4] << 2 | above[5] << 1 | above[6];
        uint32_t seen = 0;
        for (std::size_t x = 4; x < static_cast<std::size_t>(width) + 4; ++x) {
            seen2 = (seen2 << 1 | above2[x + 2]) & 31;
            seen1 = (seen1 << 1 | above[x + 3]) & 127;
            coder.Encode(row[x] != 0, contexts[seen2 << 11 | seen1 << 4 | seen]);
            seen = (seen << 1 | row[x]) & 15;
        }
    }
    return coder.Finish();
}

}  // namespace

std::string EncodePage(PIX* page) {
    PIXA* found = nullptr;
    const Image::CBoxes boxes(pixConnComp(page, &found, 8));
    const std::unique_ptr<PIXA, void (*)(PIXA*)> pieces(found, [](PIXA* owned) { pixaDestroy(&owned); });
    const CPix rest(pixCopy(nullptr, page));
    if (boxes == nullptr || rest == nullptr) {
        throw VObj::CMemoryException();
    }
    std::vector<CLetter> letters;
    for (int32_t i = 0; i < boxaGetCount(boxes.get()); ++i) {
        const BOX& box = *boxes->box[i];
        if (box.w <= MostPixels && box.h <= MostPixels) {
            PIX* const piece = pieces->pix[i];
            letters.push_back(MakeLetter(piece, box));
            pixRasterop(rest.get(), box.x, box.y, box.w, box.h, PIX_DST & PIX_NOT(PIX_SRC), piece, 0, 0);
        }
    }
    const auto size =
        Number(static_cast<uint32_t>(pixGetWidth(page))) + Number(static_cast<uint32_t>(pixGetHeight(page)));
    const std::string region = size + Number(0) + Number(0) + std::string(1, '\0');
    std::string stream =
        MakeSegment(0, std::string("\x30\0\1", 3), size + Number(0) + Number(0) + std::string(3, '\0'));
    if (!letters.empty()) {
        CModels models;
        const std::vector<CLikeness> chosen = models.Choose(letters);
        stream += MakeSegment(1, std::string("\0\1\1", 3), EncodeModels(models));
        // Differences, strips of eight rows, places of lower left corners.
        const std::string flags("\0\x0E\xFF\xFF\xFF\xFF", 6);
        stream += MakeSegment(2, std::string("\x06\x20\1\1", 4),
                              region + flags + Number(static_cast<uint32_t>(letters.size())) +
                                  CPlacesCoder(models).Encode(letters, chosen));
    }
    int32_t isEmpty = 1;
    pixZero(rest.get(), &isEmpty);
    if (isEmpty == 0) {
        stream +=
            MakeSegment(3, std::string("\x26\0\1", 3), (region + "\x08").append(Neighbours) + EncodeRest(rest.get()));
    }
    return stream;
}

}  // namespace Jbig2
