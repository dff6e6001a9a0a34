#pragma once

#include "Image/Matrix.h"

#include <Image/ICoordinatesConverter.h>

#include <VObj/Archive/Archive.h>

namespace Image {

/// One change is a chain of one.
class CCompoundCoordinatesConverter final : public ICompoundCoordinatesConverter {
public:
    CCompoundCoordinatesConverter() = default;
    /// A matrix that cannot be inverted is an internal error.
    CCompoundCoordinatesConverter(VObj::CSize size, const CMatrix& fromSource);

    VObj::CPoint ToSource(VObj::CPoint point) const override;
    VObj::CPoint FromSource(VObj::CPoint point) const override;
    VObj::CRect ToSource(const VObj::CRect& rect) const override;
    VObj::CRect FromSource(const VObj::CRect& rect) const override;
    bool KeepsCoordinates() const override;
    VObj::COptional<VObj::CSize> GetSourceSize() const override;

    /// Converters of other classes are an internal error.
    void Append(const ICoordinatesConverter& converter) override;
    bool IsEmpty() const override { return links.empty(); }

    /// Version 0, the changes: size, the matrix row by row.
    void Serialize(VObj::CArchive& archive) override;

private:
    struct CLink {
        VObj::CSize sourceSize;
        CMatrix fromSource{};
        CMatrix toSource{};

        void Serialize(VObj::CArchive& archive);
    };
    VObj::CArray<CLink> links;
    /// All changes in one.
    CMatrix all = Identity;
    CMatrix allBack = Identity;

    void Add(const CLink& link);
};

class CCoordinatesConvertersCreator final : public ICoordinatesConvertersCreator {
public:
    VObj::CPtr<ICoordinatesConverter> CreateIdentity(VObj::CSize sourceSize) override;
    VObj::CPtr<ICoordinatesConverter> CreateProjection(VObj::CSize sourceSize, const CMatrix& fromSource) override;
};

}  // namespace Image
