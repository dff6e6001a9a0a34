#pragma once

#include "Pdf/PageContent.h"

#include <qpdf/QPDFTokenizer.hh>

#include <initializer_list>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

/// What the operators of a page have set for those that paint.
namespace PdfService {

/// Those of the letters of a font, by their codes, in thousandths of its size.
using CCodeWidths = std::map<int64_t, double>;

struct CPaintState {
    QPDFMatrix matrix;
    double lineStep = 0;
    int32_t textMode = 0;
    bool isBlack = true;
    bool isInColors = false;
    bool isOpaque = true;
    bool isClipped = false;
    bool isReadable = true;
    CTextLook look;
    /// Below 0 for letters that run the other way.
    double fontSize = 0;
    /// Letters that are drawings may have colours of their own.
    bool isFontDrawn = false;
    /// How many bytes of a text stand for one letter, as far as one can tell without reading the font.
    int32_t bytesOfLetter = 1;
    /// Null for a font that isn't known.
    std::shared_ptr<const CCodeWidths> codeWidths;
    /// How many parts the colours of areas and of lines have: 1 for grey, 3 for red, green and blue, 0 for any others.
    int32_t areaColors = 1;
    int32_t lineColors = 1;
    bool isAreaWhite = false;
    bool hasAreaPattern = false;
    bool isLineWhite = false;
    double lineWidth = 1;  ///< Before the matrix of what is painted.
    /// What lies outside isn't seen.
    CBox clip{};
    /// Whether all inside is seen.
    bool isClipBox = true;
};

/// What stands before an operator.
struct COperands {
    std::vector<double> numbers;
    std::string name;
    std::string text;
    double sum = 0;  ///< Of all numbers, more than are kept.
    std::string actualText;
    bool isLayer = false;

    double operator[](std::size_t i) const { return i < numbers.size() ? numbers[i] : 0; }
    QPDFMatrix GetMatrix() const { return {(*this)[0], (*this)[1], (*this)[2], (*this)[3], (*this)[4], (*this)[5]}; }
    void Add(const QPDFTokenizer::Token& token);
};

bool IsOneOf(const std::string& value, std::initializer_list<const char*> names);

/// Null when there is none of the name.
QPDFObjectHandle FindResource(QPDFObjectHandle resources, const char* type, const std::string& name);

/// 1 for grey, 3 for red, green and blue, 0 for what the page reader has to convert.
int32_t CountColors(QPDFObjectHandle colorSpace);

/// Whether what is painted in this state hides what lies below.
bool HidesGround(QPDFObjectHandle state);

/// Browsers set it there, others by an operator.
std::optional<double> GetLineWidth(QPDFObjectHandle state);

void ChangeFont(CPaintState& state, QPDFObjectHandle font, double size);
/// The width of a text, without what is moved between its letters. Those whose font doesn't tell theirs are about half
/// as wide as high.
double MeasureLetters(const CPaintState& state, const std::string& text);
/// False when the operator is none that sets a colour.
bool ChangeColor(CPaintState& state, QPDFObjectHandle resources, const std::string& name, const COperands& operands);

}  // namespace PdfService
