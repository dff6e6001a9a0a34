#include "OcrExport/Page/Paper.h"

#include <cmath>
#include <map>

namespace OcrExport {

namespace {

using Kavari::TExportPageOrientation;
using Kavari::TPaperSizeExportMode;
using VObj::CRect;
using VObj::CSize;

/// From the smallest to the largest: A5, Executive, Letter, A4, Legal, A3.
constexpr CSize StandardPapers[] = {{8391, 11909},  {10440, 15120}, {12240, 15840},
                                    {11909, 16834}, {12240, 20160}, {16838, 23811}};

CSize Turn(CSize size) {
    return {size.height, size.width};
}

constexpr int32_t ScanTolerance = 300;  // scans are a little larger or smaller than their paper

/// The nearest one that holds the size, standing as it does; the size itself if none does.
CSize FindStandardPaper(CSize size) {
    const bool isWide = size.width > size.height;
    const CSize upright = isWide ? Turn(size) : size;
    for (const CSize& standard : StandardPapers) {
        if (upright.width <= standard.width + ScanTolerance && upright.height <= standard.height + ScanTolerance) {
            return isWide ? Turn(standard) : standard;
        }
    }
    return size;
}

/// The paper that was scanned, if its size is a usual one; else the size of the scan.
CSize FindScannedPaper(CSize scan) {
    const CSize standard = FindStandardPaper(scan);
    const bool isNear = std::max(standard.width - scan.width, standard.height - scan.height) <= ScanTolerance;
    return isNear ? standard : scan;
}

/// The value that most of them have.
template <class T>
VObj::COptional<T> FindMostFrequent(const VObj::CArray<T>& values) {
    std::map<T, int> counts;
    for (const T& value : values) {
        ++counts[value];
    }
    const auto most = std::ranges::max_element(counts, {}, [](const auto& entry) { return entry.second; });
    return most != counts.end() ? VObj::COptional<T>(most->first) : std::nullopt;
}

CRect GetContentRect(const CPage& page) {
    CRect content;
    std::ranges::for_each(page.blocks, [&](const CBlock& block) { Unite(content, block.rect); });
    return content;
}

class CShift {
public:
    CShift(int32_t shiftX, int32_t shiftY, double fontScale) : x(shiftX), y(shiftY), scale(fontScale) {}

    void Apply(std::span<CBlock> blocks) const {
        for (CBlock& block : blocks) {
            Apply(block.rect);
            Apply(block.frame);
            std::ranges::for_each(block.columns, [&](int32_t& column) { column += x; });
            std::ranges::for_each(block.rows, [&](int32_t& row) { row += y; });
            for (CParagraph& paragraph : block.paragraphs) {
                Apply(paragraph);
            }
            for (CTableCell& cell : block.cells) {
                Apply(std::span(&cell.content, 1));
            }
        }
    }

private:
    const int32_t x;
    const int32_t y;
    const double scale;

    void Apply(CRect& rect) const {
        if (!rect.IsEmpty()) {
            rect = {rect.left + x, rect.top + y, rect.right + x, rect.bottom + y};
        }
    }
    void Apply(CParagraph& paragraph) const {
        for (CRun& run : paragraph.runs) {
            run.params.size = static_cast<int32_t>(std::lround(run.params.size * scale));
        }
        for (CLine& line : paragraph.lines) {
            line.size = static_cast<int32_t>(std::lround(line.size * scale));
            Apply(line.rect);
            std::ranges::for_each(line.chars, [&](auto& character) { Apply(character.rect); });
            for (CWord& word : line.words) {
                Apply(word.rect);
                word.baseline += y;
            }
        }
    }
};

}  // namespace

void MoveBlocks(std::span<CBlock> blocks, int32_t x, int32_t y) {
    CShift(x, y, 1).Apply(blocks);
}

bool IsUsualPaper(CSize size) {
    return std::ranges::find(StandardPapers, size.width > size.height ? Turn(size) : size) != std::end(StandardPapers);
}

CSize GetOwnPaper(CSize pixels, int32_t resolution) {
    const auto toTwips = [&](int32_t length) { return static_cast<int32_t>(int64_t{length} * 1440 / resolution); };
    return {toTwips(pixels.width), toTwips(pixels.height)};
}

bool CPaperChooser::NeedsAllPages(const Export::CPaper& paper) {
    return paper.mode == TPaperSizeExportMode::AutoFixed || paper.mode == TPaperSizeExportMode::MaxImageSize ||
           paper.orientation == TExportPageOrientation::MostFrequent;
}

CPaperChooser::CPaperChooser(const Export::CPaper& wantedPaper, const VObj::CArray<CSize>& all) : paper(wantedPaper) {
    if (paper.mode == TPaperSizeExportMode::UserDefined && paper.size.width > 0 && paper.size.height > 0) {
        common = paper.size;
    } else if (paper.mode == TPaperSizeExportMode::AutoFixed) {
        VObj::CArray<CSize> standards;
        std::ranges::transform(all, std::back_inserter(standards), FindStandardPaper);
        common = FindMostFrequent(standards);
    } else if (paper.mode == TPaperSizeExportMode::MaxImageSize) {
        for (const CSize& size : all) {
            const CSize known = common.value_or(CSize());
            common = CSize{std::max(known.width, size.width), std::max(known.height, size.height)};
        }
    }
    switch (paper.orientation) {
        case TExportPageOrientation::Portrait:
            isWide = false;
            break;
        case TExportPageOrientation::Landscape:
            isWide = true;
            break;
        case TExportPageOrientation::MostFrequent: {
            VObj::CArray<bool> wide;
            std::ranges::transform(all, std::back_inserter(wide), [](CSize size) { return size.width > size.height; });
            isWide = std::ranges::count(wide, true) * 2 > std::ssize(wide);
            break;
        }
        default:
            break;
    }
}

CSize CPaperChooser::Choose(const CPage& page, bool isFilled) const {
    const CSize own = GetOwnPaper(page.size, page.resolution);
    CSize size = common.value_or(isFilled ? own : FindScannedPaper(own));
    if (paper.mode == TPaperSizeExportMode::AutoFlexible) {
        size = FindStandardPaper(own);
    } else if (paper.mode == TPaperSizeExportMode::ShadowRect) {
        if (const CRect content = GetContentRect(page); !content.IsEmpty()) {
            constexpr int32_t margin = 360;
            size = {page.ToTwips(content.right - content.left) + 2 * margin,
                    page.ToTwips(content.bottom - content.top) + 2 * margin};
        }
    }
    // Paper of a given size is turned as the page is, unless somebody says how.
    const bool wantsWide = isWide.value_or(own.width > own.height);
    const bool canTurn = isWide.has_value() || paper.mode == TPaperSizeExportMode::UserDefined;
    if (canTurn && size.width != size.height && wantsWide != (size.width > size.height)) {
        size = Turn(size);
    }
    return Settle(size);
}

CSize CPaperChooser::Settle(CSize size) const {
    return {std::max({size.width, paper.minSize.width, 1}), std::max({size.height, paper.minSize.height, 1})};
}

void FitIntoPaper(CPage& page, CSize paper, bool hasPlaces) {
    page.paper = paper;
    const auto toPixels = [&](int32_t twips) {
        return static_cast<int32_t>(std::lround(double(twips) * page.resolution / 1440));
    };
    const CSize own = GetOwnPaper(page.size, page.resolution);
    const bool isScanOfPaper =
        std::max(std::abs(own.width - paper.width), std::abs(own.height - paper.height)) <= ScanTolerance;
    if (isScanOfPaper) {
        const int32_t x = (toPixels(paper.width) - page.size.width) / 2;
        const int32_t y = (toPixels(paper.height) - page.size.height) / 2;
        CShift(x, y, 1).Apply(page.blocks);
        page.pictureRect = {x, y, x + page.size.width, y + page.size.height};
    } else if (hasPlaces) {
        // What is cut out of a larger page begins where its content does.
        const CRect whole{0, 0, page.size.width, page.size.height};
        const CRect content = GetContentRect(page);
        const auto fits = [&](const CRect& rect) {
            return page.ToTwips(rect.right - rect.left) <= paper.width &&
                   page.ToTwips(rect.bottom - rect.top) <= paper.height;
        };
        const CRect& kept = !fits(whole) && !content.IsEmpty() && fits(content) ? content : whole;
        const double scale = std::min({1.0, double(paper.width) / std::max(page.ToTwips(kept.right - kept.left), 1),
                                       double(paper.height) / std::max(page.ToTwips(kept.bottom - kept.top), 1)});
        page.resolution = std::max(static_cast<int32_t>(std::lround(page.resolution / scale)), 1);
        const int32_t x = (toPixels(paper.width) - (kept.right - kept.left)) / 2 - kept.left;
        const int32_t y = (toPixels(paper.height) - (kept.bottom - kept.top)) / 2 - kept.top;
        CShift(x, y, scale).Apply(page.blocks);
        page.pictureRect = {x, y, x + page.size.width, y + page.size.height};
    }
    page.size = {toPixels(paper.width), toPixels(paper.height)};
}

}  // namespace OcrExport
