#include "Synthesis/SansSigns.h"

#include "Synthesis/LetterFaces.h"

#include <cmath>
#include <map>

namespace Synthesis {

/// How high small letters are against tall ones, which differs between the faces of a document; 0 without any.
static double GetShape(const CLetterFacts& letters) {
    const bool areSeen = letters.heights.small > 0 && letters.heights.tall > 0;
    return areSeen ? letters.heights.small / letters.heights.tall : 0;
}

bool HaveShapeOfSans(const CLetterFacts& letters) {
    return GetShape(letters) > 0.75;
}

namespace {

/// So many letters say no more than half of what many say.
constexpr double Few = 10;

/// How many letters say that they have no serifs, against how many say that they have some.
class CSigns {
public:
    void Add(double sign) {
        balance += sign;
        count += std::abs(sign);
    }
    /// 1 for no serifs, -1 for serifs, and nearly 0 where few letters say so.
    double Get() const { return balance / (count + Few); }

private:
    double balance = 0;
    double count = 0;
};

/// Whether high letters that lean, as titles have them, are those of a sans: no feet were seen, and the letters have
/// its shape.
bool LeanInSans(const CLetterFacts& letters, double scale) {
    constexpr double enoughPixels = 22;
    constexpr int32_t enough = 8;
    return letters.slant >= TextLayout::LeastSlant && letters.count >= enough && letters.face != EFace::Serif &&
           letters.heights.tall > enoughPixels * scale && HaveShapeOfSans(letters);
}

/// What was seen of a paragraph's own letters: above 0 for no serifs, as most have that seem to be typed.
double GetSign(const CLetterFacts& letters, double scale) {
    constexpr int32_t most = 60;  // more letters are not measured better
    constexpr double unsure = 0.2;
    const bool isSlanted = letters.fileSize == 0 && letters.slant >= TextLayout::LeastSlant;
    if (isSlanted) {
        return LeanInSans(letters, scale) ? most : 0;
    }
    const int32_t count = std::min(letters.fileSize != 0 ? letters.count : letters.tellingCount, most);
    const bool areSerifs = letters.face == EFace::Serif;
    const bool areTyped = letters.fileSize == 0 && letters.face == EFace::Monospaced;
    return (areSerifs ? -count : count) * (areTyped || (areSerifs && !TellsFace(letters)) ? unsure : 1);
}

/// Names letters by their height and width, in steps that are hardly seen.
struct CShapeKey {
    int32_t height = 0;
    int32_t width = 0;
    bool isBold = false;

    CShapeKey(int32_t ofHeight, int32_t ofWidth, bool areBold) : height(ofHeight), width(ofWidth), isBold(areBold) {}
    CShapeKey(const CLetterFacts& letters, bool areBold)
        : height(letters.heights.GetTall() > 0 ? std::lround(std::log(letters.heights.GetTall()) * 20) : 0),
          width(letters.width > 0 ? std::lround(std::log(letters.width) * 20) : 0),
          isBold(areBold) {}
    auto operator<=>(const CShapeKey&) const = default;
};

/// What the height of small letters says, which differs least between faces where there are many.
double GetSignOfShape(const CLetterFacts& letters) {
    constexpr double usual = 0.715;  // between those of both
    constexpr double surelyOther = 0.05;
    const double shape = GetShape(letters);
    const double sign = shape > 0 ? std::clamp((shape - usual) / surelyOther, -1.0, 1.0) : 0;
    return sign * letters.count / (letters.count + Few);
}

}  // namespace

/// A page has few faces, and a few letters can't prove another one. So a paragraph's letters don't decide alone: those
/// of its text that are as bold have a say, those as high, wide and bold anywhere, and all of the document, above all
/// if as bold: headings may have a face of their own.
std::vector<char> FindSans(const CDocumentFacts& facts, const VObj::CArray<int32_t>& texts,
                           const std::vector<char>& isBold, const VObj::COptional<EFace>& known) {
    std::map<std::pair<int32_t, bool>, CSigns> ofTexts;
    std::map<CShapeKey, CSigns> ofShapes;
    std::array<CSigns, 2> ofWeights;
    CSigns ofAll;
    if (known && *known != EFace::Monospaced) {
        ofAll.Add(*known == EFace::Sans ? 1 : -1);
    }
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        const CParagraphFacts& own = facts.paragraphs[i];
        const double sign = GetSign(own.letters, facts.pages[static_cast<std::size_t>(own.page)].scale);
        ofTexts[{texts[i], isBold[i]}].Add(sign);
        ofWeights[isBold[i] ? 1 : 0].Add(sign);
        ofAll.Add(sign);
        const CShapeKey shape(own.letters, isBold[i]);
        for (const int32_t height : {-1, 0, 1}) {
            for (const int32_t width : {-1, 0, 1}) {
                ofShapes[{shape.height + height, shape.width + width, shape.isBold}].Add(sign);
            }
        }
    }
    std::vector<char> areSans;
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        const CLetterFacts& letters = facts.paragraphs[i].letters;
        const double ofSame = ofWeights[isBold[i] ? 1 : 0].Get();
        const double sign = 2 * ofTexts[{texts[i], isBold[i]}].Get() +
                            3 * ofShapes[CShapeKey(letters, isBold[i])].Get() + 1.5 * (ofSame + ofAll.Get()) +
                            2 * GetSignOfShape(letters);
        areSans.push_back(sign > 0);
    }
    return areSans;
}

}  // namespace Synthesis
