#pragma once

#include <qpdf/QPDFPageObjectHelper.hh>

#include <algorithm>

/// The part of a page that one sees, and how it is shown.
namespace PdfService {

using CBox = QPDFObjectHandle::Rectangle;

inline bool HasArea(const CBox& box) {
    return box.urx > box.llx && box.ury > box.lly;
}

inline CBox Common(const CBox& one, const CBox& other) {
    return {std::max(one.llx, other.llx), std::max(one.lly, other.lly), std::min(one.urx, other.urx),
            std::min(one.ury, other.ury)};
}

/// What can be seen of a page before it is turned, in points. A page that doesn't say is a sheet of letter paper.
CBox GetVisibleBox(QPDFPageObjectHelper page);
/// False when the page says that nothing can be seen. The page reader takes its word for it.
bool HasVisibleBox(QPDFPageObjectHelper page);
/// How many points one of the page's units is, nearly always 1.
double GetUserUnit(QPDFPageObjectHelper page);
/// How many quarters the page is turned clockwise to be shown.
int32_t GetQuarterTurns(QPDFPageObjectHelper page);

}  // namespace PdfService
