#include "OcrExport/Page/Backdrops.h"

#include "OcrExport/Page/LettersOnGround.h"
#include "OcrExport/Page/PageColors.h"
#include "Text/Colors.h"

namespace OcrExport {

namespace {

using Kavari::CBlockColor;
using TextLayout::GetDistance;
using VObj::CRect;

/// Places to fill in have no letters.
bool HasOwnGround(const CLine& line, const CWord& word) {
    return word.begin < word.end && line.params.GetRun(word.begin).value.backgroundColor != Kavari::NoColor;
}

/// Looks at the page in steps, and puts together what isn't told yet.
class CBackdropFinder {
public:
    explicit CBackdropFinder(const CPage& ofPage)
        : page(ofPage),
          step(std::max(page.resolution / 50, 1)),
          width(page.size.width / step),
          height(page.size.height / step),
          paper(page.ground != Kavari::NoColor ? page.ground : Kavari::WhiteColor),
          colors(page),
          places(static_cast<std::size_t>(width) * static_cast<std::size_t>(height)),
          isWritten(places.size()) {
        const VObj::CArray<CBlockColor> known = FindKnown();
        const VObj::CArray<CBlockColor> seen = FindSeen();
        for (std::size_t i = 0; i < places.size(); ++i) {
            const int32_t contrast = std::min(GetDistance(seen[i], known[i]), GetDistance(seen[i], paper));
            places[i] = contrast > StrongContrast  ? EPlace::Strong
                        : contrast > LeastContrast ? EPlace::Colored
                                                   : EPlace::Known;
        }
        TakeMarkedWords();
        std::ranges::for_each(page.blocks, [&](const CBlock& block) { TakeBlock(block); });
        std::ranges::for_each(page.logos, [&](const CBlock& block) { TakeBlock(block); });
    }

    VObj::CArray<CBackdrop> Find() {
        VObj::CArray<CPart> parts;
        for (int32_t y = 0; y < height; ++y) {
            for (int32_t x = 0; x < width; ++x) {
                if (At(x, y) == EPlace::Strong) {
                    TakePart(x, y, parts);
                }
            }
        }
        // Small ones belong to a large one, or are left of something else.
        if (std::ranges::none_of(parts, [](const CPart& part) { return part.solid >= LeastOfAll; })) {
            return {};
        }
        VObj::CArray<CBackdrop> found;
        for (CPart& part : parts) {
            CBackdrop own = Measure(std::move(part));
            const auto near =
                std::ranges::find_if(found, [&](const CBackdrop& other) { return Touches(other.rect, own.rect); });
            if (near == found.end()) {
                found.push_back(std::move(own));
            } else {
                std::ranges::copy(own.parts, std::back_inserter(near->parts));
                Unite(near->rect, own.rect);
            }
        }
        return found;
    }

private:
    static constexpr int32_t LeastContrast = 12;
    static constexpr int32_t StrongContrast = 32;
    // In places with others all around.
    static constexpr int32_t LeastSolid = 12;
    static constexpr int32_t LeastOfAll = 64;
    enum class EPlace : uint8_t { Known, Colored, Strong, Done, Taken, Filled };
    /// In steps.
    struct CPart {
        CRect rect;
        VObj::CArray<VObj::CPoint> places;
        int32_t solid = 0;
        /// How many have words on them.
        int32_t written = 0;
        /// What is left of the grounds of tables and words stands along their edges.
        int32_t besideFilled = 0;
    };

    const CPage& page;
    const int32_t step;
    const int32_t width;
    const int32_t height;
    const CBlockColor paper;
    const CPageColors colors;
    VObj::CArray<EPlace> places;
    VObj::CArray<bool> isWritten;

    std::size_t GetIndex(int32_t x, int32_t y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x);
    }
    EPlace& At(int32_t x, int32_t y) { return places[GetIndex(x, y)]; }

    template <class Visit>
    void ForEachPlace(const CRect& rect, const Visit& visit) const {
        for (int32_t y = std::max(rect.top / step, 0); y < std::min((rect.bottom + step - 1) / step, height); ++y) {
            for (int32_t x = std::max(rect.left / step, 0); x < std::min((rect.right + step - 1) / step, width); ++x) {
                visit(GetIndex(x, y), x, y);
            }
        }
    }
    void Take(const CRect& rect, EPlace by) {
        ForEachPlace(rect, [&](std::size_t i, int32_t, int32_t) { places[i] = by; });
    }

    /// The colours that the page is written with so far.
    VObj::CArray<CBlockColor> FindKnown() const {
        VObj::CArray<CBlockColor> known(places.size(), paper);
        const auto put = [&](const CRect& rect, CBlockColor color) {
            if (color != Kavari::NoColor) {
                ForEachPlace(rect, [&](std::size_t i, int32_t, int32_t) { known[i] = color; });
            }
        };
        std::ranges::for_each(page.grounds, [&](const CPageGround& ground) { put(ground.rect, ground.color); });
        std::ranges::for_each(page.stripes, [&](const CPageGround& stripe) { put(stripe.rect, stripe.color); });
        std::ranges::for_each(page.blocks, [&](const CBlock& block) { put(block.frame, block.ground); });
        return known;
    }

    /// Those that it has, without its letters.
    VObj::CArray<CBlockColor> FindSeen() {
        VObj::CArray<CBlockColor> seen(places.size());
        ForEachPlace({0, 0, page.size.width, page.size.height}, [&](std::size_t i, int32_t x, int32_t y) {
            seen[i] = colors.Get(x * step + step / 2, y * step + step / 2);
        });
        ForEachWrittenPlace(page, [&](const CRect& rect, const auto&) {
            const CBlockColor ground = GetGround(rect);
            ForEachPlace(rect, [&](std::size_t i, int32_t, int32_t) {
                seen[i] = ground;
                isWritten[i] = true;
            });
        });
        return seen;
    }

    /// Those with a ground that ends around them.
    void TakeMarkedWords() {
        ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
            for (const CWord& word : line.words) {
                if (HasOwnGround(line, word) && GetDistance(GetGround(word.rect), paper) <= LeastContrast) {
                    Take(word.rect, EPlace::Filled);
                }
            }
        });
    }

    void TakeBlock(const CBlock& block) {
        const auto& [left, top, right, bottom] = block.rect;
        if (block.content == EContent::Picture) {
            Take(block.rect, EPlace::Taken);
        } else if (block.content != EContent::Text) {  // with its soft edges
            Take({left - step, top - step, right + step, bottom + step},
                 block.content == EContent::Table ? EPlace::Filled : EPlace::Taken);
        }
    }

    /// Around a word: bold letters cover most of its place.
    CBlockColor GetGround(const CRect& word) const {
        const CRect around{word.left - step, word.top - step / 2, word.right + step, word.bottom + step / 2};
        TextLayout::CColorCounts counts;
        const auto look = [&](int32_t x, int32_t y) { counts.Add(colors.Get(x, y)); };
        ForEachSample({around.left, around.top, around.right, around.top + 1}, 20, 1, look);
        ForEachSample({around.left, around.bottom, around.right, around.bottom + 1}, 20, 1, look);
        ForEachSample({around.left, around.top, around.left + 1, around.bottom}, 1, 10, look);
        ForEachSample({around.right, around.top, around.right + 1, around.bottom}, 1, 10, look);
        return counts.GetGround();
    }

    /// What belongs together with a place, unless that is thin, as lines and what is left of letters are, or only the
    /// rest of another ground.
    void TakePart(int32_t firstX, int32_t firstY, VObj::CArray<CPart>& parts) {
        CPart part{{}, {{firstX, firstY}}};
        At(firstX, firstY) = EPlace::Done;
        for (std::size_t i = 0; i < part.places.size(); ++i) {
            const VObj::CPoint at = part.places[i];
            Unite(part.rect, {at.x, at.y, at.x + 1, at.y + 1});
            int32_t neighbours = 0;
            bool isBesideFilled = false;
            for (int32_t y = std::max(at.y - 1, 0); y < std::min(at.y + 2, height); ++y) {
                for (int32_t x = std::max(at.x - 1, 0); x < std::min(at.x + 2, width); ++x) {
                    EPlace& place = At(x, y);
                    if (place == EPlace::Colored || place == EPlace::Strong) {
                        place = EPlace::Done;
                        part.places.push_back({x, y});
                    }
                    neighbours += place == EPlace::Done ? 1 : 0;
                    isBesideFilled = isBesideFilled || place == EPlace::Filled;
                }
            }
            part.solid += neighbours == 9 ? 1 : 0;
            part.besideFilled += isBesideFilled ? 1 : 0;
            part.written += isWritten[GetIndex(at.x, at.y)] ? 1 : 0;
        }
        if (part.solid >= LeastSolid && 4 * part.written < 3 * std::ssize(part.places) &&
            8 * part.besideFilled < std::ssize(part.places)) {
            parts.push_back(std::move(part));
        }
    }

    /// With the soft edges around it, in strips from left to right.
    CBackdrop Measure(CPart part) const {
        std::ranges::sort(part.places, {}, [](const VObj::CPoint& at) { return std::pair(at.y, at.x); });
        CBackdrop backdrop;
        int32_t lastX = -1;
        int32_t lastY = -1;
        for (const auto& [x, y] : part.places) {
            const CRect place{std::max((x - 1) * step, 0), std::max((y - 1) * step, 0),
                              std::min((x + 2) * step, page.size.width), std::min((y + 2) * step, page.size.height)};
            const bool isInLastStrip = y == lastY && x == lastX + 1;
            lastX = x;
            lastY = y;
            if (isInLastStrip) {
                backdrop.parts.back().right = place.right;
            } else {
                backdrop.parts.push_back(place);
            }
            Unite(backdrop.rect, place);
        }
        return backdrop;
    }
};

void AddPart(const CRect& part, CBackdrop& backdrop) {
    backdrop.parts.push_back(part);
    Unite(backdrop.rect, part);
}

bool LiesBehind(const CBackdrop& backdrop, const CRect& rect) {
    return std::ranges::any_of(backdrop.parts, [&](const CRect& part) { return Touches(part, rect); });
}

/// A box of one colour that goes on in others is a part of the drawing.
void TakeBox(CBlock& text, CBackdrop& backdrop) {
    if (text.content == EContent::Text && text.ground != Kavari::NoColor && !text.hasLines &&
        LiesBehind(backdrop, text.frame)) {
        AddPart(std::exchange(text.frame, {}), backdrop);
        text.ground = Kavari::NoColor;
        FitToLines(text);
    }
}

/// Whether the letters that have a ground have it from the drawing.
bool StandsOn(const CBackdrop& backdrop, const CBlock& text) {
    int32_t inside = 0;
    int32_t outside = 0;
    for (const CParagraph& paragraph : text.paragraphs) {
        for (const CLine& line : paragraph.lines) {
            for (const CWord& word : line.words) {
                if (HasOwnGround(line, word)) {
                    ++(LiesBehind(backdrop, word.rect) ? inside : outside);
                }
            }
        }
    }
    return inside > outside;
}

}  // namespace

void TakeBackdrops(CPage& page, CBlockColor ofDoubts) {
    const auto& [left, top, right, bottom] = page.pictureRect;
    const bool isScaled = page.picture->GetSize() != VObj::CSize{right - left, bottom - top};
    if (isScaled || std::ranges::none_of(page.blocks, &CBlock::hasFileFonts)) {
        return;
    }
    page.backdrops = CBackdropFinder(page).Find();
    for (CBackdrop& backdrop : page.backdrops) {
        std::erase_if(page.stripes, [&](const CPageGround& stripe) {  // the picture might cover it
            const bool isPart = Touches(stripe.rect, backdrop.rect);
            if (isPart) {
                AddPart(stripe.rect, backdrop);
            }
            return isPart;
        });
        for (CBlock& block : page.blocks) {
            TakeBox(block, backdrop);
            if (StandsOn(backdrop, block)) {
                PutOnDrawing(ofDoubts, block);
            }
        }
    }
}

}  // namespace OcrExport
