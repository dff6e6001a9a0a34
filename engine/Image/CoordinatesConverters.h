#pragma once

#include "Image/Matrix.h"

#include <Image/ICoordinatesConverter.h>

#include <VObj/Archive/Archive.h>

namespace Image {

struct CPlace {
    double x;
    double y;
};

/// One change is a chain of one.
class CCompoundCoordinatesConverter final : public ICompoundCoordinatesConverter {
public:
    CCompoundCoordinatesConverter() = default;
    /// A matrix that cannot be inverted is an internal error.
    CCompoundCoordinatesConverter(VObj::CSize size, const CMatrix& fromSource);
    explicit CCompoundCoordinatesConverter(const CLineCurves& curves);

    VObj::CPoint ToSource(VObj::CPoint point) const override;
    VObj::CPoint FromSource(VObj::CPoint point) const override;
    VObj::CRect ToSource(const VObj::CRect& rect) const override;
    VObj::CRect FromSource(const VObj::CRect& rect) const override;
    bool KeepsCoordinates() const override;
    VObj::COptional<VObj::CSize> GetSourceSize() const override;

    /// Converters of other classes are an internal error.
    void Append(const ICoordinatesConverter& converter) override;
    bool IsEmpty() const override { return links.empty(); }

    /// Version 1, the changes: size, the matrix row by row. Then for each of them the curves, if it straightens lines;
    /// version 0 ends before them.
    void Serialize(VObj::CArchive& archive) override;

private:
    struct CLink {
        VObj::CSize sourceSize;
        CMatrix fromSource{};
        CMatrix toSource{};
        /// Of bent lines that became straight. The matrices change nothing then.
        VObj::COptional<CLineCurves> curves = {};

        void Serialize(VObj::CArchive& archive);
    };
    VObj::CArray<CLink> links;
    /// All changes in one, unless some straighten lines.
    CMatrix all = Identity;
    CMatrix allBack = Identity;
    bool hasCurves = false;

    void Add(const CLink& link);
    CPlace Map(CPlace place) const;
    CPlace MapBack(CPlace place) const;
};

class CCoordinatesConvertersCreator final : public ICoordinatesConvertersCreator {
public:
    VObj::CPtr<ICoordinatesConverter> CreateIdentity(VObj::CSize sourceSize) override;
    VObj::CPtr<ICoordinatesConverter> CreateProjection(VObj::CSize sourceSize, const CMatrix& fromSource) override;
    VObj::CPtr<ICoordinatesConverter> CreateStraightening(const CLineCurves& curves) override;
};

}  // namespace Image
