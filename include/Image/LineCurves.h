#pragma once

#include <VObj/Archive/Archive.h>

#include <array>

namespace Image {

/// How the lines of a page bend. A point of the straight page lies `GetShift` lower on the bent one.
struct CLineCurves {
    /// Powers of x from 1 to 4 times powers of y from 0 to 2, both from -1 to 1 over the page.
    static constexpr std::size_t TermCount = 12;
    using CTerms = std::array<double, TermCount>;

    VObj::CSize size;
    /// In pixels.
    CTerms factors{};

    CTerms GetTerms(double x, double y) const {
        const double u = 2 * x / size.width - 1;
        const double v = 2 * y / size.height - 1;
        CTerms terms{};
        double power = 1;
        for (std::size_t i = 0; i < TermCount; i += 3) {
            power *= u;
            terms[i] = power;
            terms[i + 1] = power * v;
            terms[i + 2] = power * v * v;
        }
        return terms;
    }
    double GetShift(double x, double y) const {
        const CTerms terms = GetTerms(x, y);
        double shift = 0;
        for (std::size_t i = 0; i < TermCount; ++i) {
            shift += factors[i] * terms[i];
        }
        return shift;
    }

    void Serialize(VObj::CArchive& archive) {
        archive.Serialize(size);
        for (double& factor : factors) {
            archive.Serialize(factor);
        }
        archive.Check(size.width > 0 && size.height > 0);
    }
};

}  // namespace Image
