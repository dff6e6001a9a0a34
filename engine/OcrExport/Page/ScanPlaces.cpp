#include "OcrExport/Page/ScanPlaces.h"

#include <cmath>

namespace OcrExport {

namespace {

using VObj::CRect;

class CScanPlaces {
public:
    explicit CScanPlaces(const Image::ICoordinatesConverter& pageConverter) : converter(pageConverter) {}

    void Apply(CPage& page) const {
        const VObj::CPoint start = converter.ToSource(VObj::CPoint{});
        const VObj::CPoint end = converter.ToSource(VObj::CPoint{page.size.width, page.size.height});
        const double scale =
            std::hypot(end.x - start.x, end.y - start.y) / std::hypot(page.size.width, page.size.height);
        page.resolution = std::max(static_cast<int32_t>(std::lround(page.resolution * scale)), 1);
        page.size = converter.GetSourceSize().value_or(page.size);
        Apply(page.blocks);
    }

private:
    const Image::ICoordinatesConverter& converter;

    void Apply(CRect& rect) const {
        if (!rect.IsEmpty()) {
            rect = converter.ToSource(rect);
        }
    }
    /// A rectangle stays one unless the page stood askew.
    void ApplyToOutline(CBlock& block) const {
        const CRect& rect = block.rect;
        const bool wasRectangle = block.outline.empty();
        if (wasRectangle) {
            block.outline = {
                {rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}};
        }
        for (VObj::CPoint& point : block.outline) {
            point = converter.ToSource(point);
        }
        const auto isUpright = [](const VObj::CPoint& from, const VObj::CPoint& to) {
            constexpr int32_t rounding = 2;
            return std::min(std::abs(from.x - to.x), std::abs(from.y - to.y)) <= rounding;
        };
        if (wasRectangle && isUpright(block.outline[0], block.outline[1]) &&
            isUpright(block.outline[1], block.outline[2])) {
            block.outline.clear();
        }
    }
    void Apply(std::span<CBlock> blocks) const {
        for (CBlock& block : blocks) {
            for (int32_t& column : block.columns) {
                column = converter.ToSource(VObj::CPoint{column, block.rect.top}).x;
            }
            for (int32_t& row : block.rows) {
                row = converter.ToSource(VObj::CPoint{block.rect.left, row}).y;
            }
            ApplyToOutline(block);
            Apply(block.rect);
            for (CTableCell& cell : block.cells) {
                Apply(std::span(&cell.content, 1));
            }
            for (CParagraph& paragraph : block.paragraphs) {
                std::ranges::for_each(paragraph.lines, [&](CLine& line) { Apply(line); });
            }
        }
    }
    void Apply(CLine& line) const {
        Apply(line.rect);
        for (TextLayout::CRecognizedChar& character : line.chars) {
            Apply(character.rect);
        }
        for (CWord& word : line.words) {
            word.baseline = converter.ToSource(VObj::CPoint{word.rect.left, word.baseline}).y;
            Apply(word.rect);
        }
    }
};

}  // namespace

void MoveToScan(CPage& page, const Image::ICoordinatesConverter& converter) {
    CScanPlaces(converter).Apply(page);
}

}  // namespace OcrExport
