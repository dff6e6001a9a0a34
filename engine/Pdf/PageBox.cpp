#include "Pdf/PageBox.h"

namespace PdfService {

static CBox GetMediaBox(QPDFPageObjectHelper page) {
    const CBox media = page.getMediaBox(false).getArrayAsRectangle();
    return HasArea(media) ? media : CBox{0, 0, 612, 792};
}

static CBox GetCommonBox(QPDFPageObjectHelper page) {
    return Common(page.getCropBox(false).getArrayAsRectangle(), GetMediaBox(page));
}

CBox GetVisibleBox(QPDFPageObjectHelper page) {
    const CBox common = GetCommonBox(page);
    return HasArea(common) ? common : GetMediaBox(page);
}

bool HasVisibleBox(QPDFPageObjectHelper page) {
    return HasArea(GetCommonBox(page));
}

double GetUserUnit(QPDFPageObjectHelper page) {
    QPDFObjectHandle unit = page.getObjectHandle().getKey("/UserUnit");
    return unit.isNumber() && unit.getNumericValue() > 0 ? unit.getNumericValue() : 1;
}

int32_t GetQuarterTurns(QPDFPageObjectHelper page) {
    QPDFObjectHandle rotation = page.getAttribute("/Rotate", false);
    return rotation.isInteger() ? static_cast<int32_t>((rotation.getIntValue() / 90 % 4 + 4) % 4) : 0;
}

}  // namespace PdfService
