#pragma once

#include "OcrExport/Page/WordPlaces.h"
#include "OcrExport/Pdf/PdfObjects.h"

#include <cmath>

namespace OcrExport {

struct CPdfWordPlace : CWordPlace {
    /// The four numbers that turn what is drawn.
    std::string direction;
};

/// The scan that the page's image was made from, perhaps straightened and cropped. Letters have the same size on both.
class CPdfScan {
public:
    /// The page must have a converter that knows the scan's size.
    explicit CPdfScan(const CPage& page) : converter(*page.converter), size(*converter.GetSourceSize()) {
        reach = page.resolution;
        pixelSize = page.ToPoints(1) / Map({0, page.size.height / 2}, {1, 0}, std::max(page.size.width, 1)).GetLength();
    }

    double GetPixelSize() const { return pixelSize; }
    double GetWidth() const { return pixelSize * size.width; }
    double GetHeight() const { return pixelSize * size.height; }

    CPdfWordPlace Find(const CWordRun& run) const {
        // A short word says little of where its line goes.
        const int32_t distance = std::max(run.length, reach);
        const CStep along = Map(run.start, run.along, distance);
        const CStep up = Map(run.start, run.up, distance);
        const CStep direction = Straighten(along);
        const VObj::CPoint start = converter.ToSource(run.start);
        const auto place = [&](double first, double mapped, double written) {  // the middles lie on each other
            return pixelSize * (first + (mapped - along.GetLength() * written) * run.length / 2);
        };
        return {{place(start.x, along.x, direction.x), place(size.height - start.y, along.y, direction.y),
                 pixelSize * along.GetLength() * run.length},
                PdfDirection(direction, Straighten(up))};
    }

private:
    const Image::ICoordinatesConverter& converter;
    const VObj::CSize size;
    int32_t reach = 0;
    double pixelSize = 0;

    /// To the right and up, in pixels.
    struct CStep {
        double x = 0;
        double y = 0;

        double GetLength() const { return std::max(std::hypot(x, y), 1e-6); }
    };
    /// What a pixel in that direction becomes.
    CStep Map(VObj::CPoint start, VObj::CPoint direction, int32_t distance) const {
        const VObj::CPoint from = converter.ToSource(start);
        const VObj::CPoint to =
            converter.ToSource(VObj::CPoint{start.x + distance * direction.x, start.y + distance * direction.y});
        return {(double(to.x) - from.x) / distance, (double(from.y) - to.y) / distance};
    }
    /// Some readers take words apart that are a little askew, so these are written upright. The length is 1.
    static CStep Straighten(const CStep& step) {
        constexpr double little = 0.09;  // 5 degrees
        const auto round = [&](double side) {
            const double part = side / step.GetLength();
            return std::abs(part) < little                    ? 0
                   : std::abs(part) > 1 - little * little / 2 ? std::copysign(1, part)
                                                              : part;
        };
        return {round(step.x), round(step.y)};
    }
    static std::string PdfDirection(const CStep& along, const CStep& up) {
        return PdfText(PdfFactor(along.x), " ", PdfFactor(along.y), " ", PdfFactor(up.x), " ", PdfFactor(up.y));
    }
};

}  // namespace OcrExport
