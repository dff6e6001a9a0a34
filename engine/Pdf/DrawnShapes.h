#pragma once

#include "Drawings/Places.h"

#include <qpdf/QPDFMatrix.hh>
#include <qpdf/QPDFObjectHandle.hh>

#include <algorithm>
#include <array>
#include <string>
#include <vector>

namespace PdfService {

using Drawings::CDrawnShape;
using Drawings::CPlace;

/// Takes the operators that build a path, and tells what painting it shows.
class CPathReader {
public:
    /// False for an operator that has nothing to do with it. The matrix leads to the page.
    bool Add(const std::string& name, const std::array<double, 6>& numbers, const QPDFMatrix& matrix);
    /// Draws the last side of a shape, which some operators leave to those that paint it.
    void Close();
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
        bool isCircle = false;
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
        /// Of the edges that are neither level nor upright; a curve has no end.
        double longestSlant = 0;
        double length = 0;
        /// Twice what it goes round, less than 0 if it does so clockwise.
        double area = 0;
    };
    std::vector<CPart> parts;

    void Begin(CPoint point);
    void GoTo(CPoint point, bool isCurve);
    void Curve(CPoint first, CPoint second, CPoint end);
    static bool IsRound(const CPart& part);
    bool IsCircle(const CPart& part, bool isFilled) const;
    static CSeen Describe(const CPart& part, const CPaint& paint);
};

}  // namespace PdfService
