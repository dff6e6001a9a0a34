#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// The area of a crop, a perspective or a preprocessing step.
struct CQuadrangle {
    VObj::CPoint first;
    VObj::CPoint second;
    VObj::CPoint third;
    VObj::CPoint fourth;

    /// Version 0, the first, the second, the fourth and the third point.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(first, second, fourth, third);
    }
    /// "[[x, y], [x, y], [x, y], [x, y]]" in the stored order.
    VObj::CUnicodeString UnicodeStr() const {
        VObj::CUnicodeString text;
        for (const VObj::CPoint& point : {first, second, fourth, third}) {
            text += text.empty() ? u"[[" : u", [";
            text += VObj::UnicodeStr(point.x) + u", " + VObj::UnicodeStr(point.y) + u"]";
        }
        return text + u"]";
    }

    friend bool operator==(const CQuadrangle&, const CQuadrangle&) = default;
};

}  // namespace Kavari
