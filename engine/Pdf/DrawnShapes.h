#pragma once

#include <qpdf/QPDFMatrix.hh>
#include <qpdf/QPDFObjectHandle.hh>

#include <algorithm>
#include <array>
#include <string>
#include <vector>

namespace PdfService {

/// In points, from the upper left corner of the page as it is shown.
struct CPlace {
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
};
inline CPlace Joined(const CPlace& one, const CPlace& other) {
    return {std::min(one.left, other.left), std::min(one.top, other.top), std::max(one.right, other.right),
            std::max(one.bottom, other.bottom)};
}

/// A thing on a page that is no text.
struct CDrawnShape {
    enum class EKind {
        Picture,  ///< Made of pixels.
        Drawing,  ///< Has curves, slanted lines or bends: a part of a chart, an arrow, a logo.
        Area,     ///< A coloured box: a bar of a chart, but also the ground of a text or a cell.
        Line,     ///< Level or upright: an axis, but also a rule or an edge of a table.
        Outline,  ///< That of a box.
        Ground,   ///< Nothing one sees, but what is drawn together lies inside: a white box, a clip.
        Form,     ///< The same for what was drawn by itself before it came onto the page.
        Relief,   ///< A white drawing: one sees it where something coloured lies behind it.
    };
    EKind kind = EKind::Drawing;
    CPlace place;
};

/// Takes the operators that build a path, and tells what painting it shows.
class CPathReader {
public:
    /// False for an operator that has nothing to do with it. The matrix leads to the page.
    bool Add(const std::string& name, const std::array<double, 6>& numbers, const QPDFMatrix& matrix);
    void Clear() { parts.clear(); }
    bool IsEmpty() const { return parts.empty(); }

    /// On the page before it is turned. There must be a path.
    QPDFObjectHandle::Rectangle GetBounds() const;
    bool IsBox() const;

    struct CPaint {
        bool isFilled = false;
        bool isStroked = false;
        bool isWhite = false;
        /// On the page.
        double lineWidth = 0;
    };
    struct CSeen {
        CDrawnShape::EKind kind;
        QPDFObjectHandle::Rectangle place;
    };
    /// One for each part of the path that can be seen or is a ground.
    std::vector<CSeen> Paint(const CPaint& paint) const;

private:
    /// How far the path runs straight along one side of its frame.
    struct CSide {
        double place = 0;
        double length = 0;
    };
    struct CPoint {
        double x = 0;
        double y = 0;
    };
    struct CPart {
        CPoint first;
        CPoint last;
        CSide left;
        CSide bottom;
        CSide right;
        CSide top;
        bool isDrawn = false;
        bool isSlanted = false;
    };
    std::vector<CPart> parts;

    void Begin(CPoint point);
    void GoTo(CPoint point, bool isCurve);
    void Curve(CPoint first, CPoint second, CPoint end);
    static CSeen Describe(const CPart& part, const CPaint& paint);
};

}  // namespace PdfService
