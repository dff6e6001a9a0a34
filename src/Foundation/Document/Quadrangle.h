#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// The area of a crop, a perspective or a preprocessing step.
struct CQuadrangle {
    VObj::CPoint first;
    VObj::CPoint second;
    VObj::CPoint third;
    VObj::CPoint fourth;

    void Serialize(VObj::CArchive& archive);
    /// "[[x, y], [x, y], [x, y], [x, y]]" in the stored order.
    VObj::CUnicodeString UnicodeStr() const;

    friend bool operator==(const CQuadrangle&, const CQuadrangle&) = default;
};

}  // namespace Kavari
