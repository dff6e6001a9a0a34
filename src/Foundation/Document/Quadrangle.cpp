/// The stored form:
///
///     version   0
///     points    {x int32, y int32} of the first, the second, the fourth and the third point

#include "Foundation/Document/Quadrangle.h"

namespace Kavari {

void CQuadrangle::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(first, second, fourth, third);
}

VObj::CUnicodeString CQuadrangle::UnicodeStr() const {
    VObj::CUnicodeString text;
    for (const VObj::CPoint& point : {first, second, fourth, third}) {
        text += text.empty() ? u"[[" : u", [";
        text += VObj::UnicodeStr(point.x) + u", " + VObj::UnicodeStr(point.y) + u"]";
    }
    return text + u"]";
}

}  // namespace Kavari
