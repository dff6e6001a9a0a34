#pragma once

#include "Pdf/DrawnShapes.h"
#include "Pdf/PicturePlace.h"

#include <VObj/Files/MemoryFile.h>

#include <array>
#include <compare>
#include <map>
#include <optional>
#include <string>
#include <vector>

/// What a page consists of, told from its operators; nothing is drawn for it.
namespace PdfService {

/// A box or button of a form that one ticks.
struct CTickBox {
    CPlace place;
    bool isTicked = false;
    bool isRound = false;
};

/// What the page reader doesn't see of a text's font.
struct CTextLook {
    /// Only of a font whose letters are drawings, as browsers write most of the newer ones.
    std::string name;
    /// In points, if it has a name.
    double size = 0;
    /// Also where the font has no such letters, and its own are painted thicker or leaning.
    bool isBold = false;
    bool isItalic = false;
    /// The font shows small letters so, which its name needn't tell.
    bool hasSmallCapitals = false;

    friend auto operator<=>(const CTextLook&, const CTextLook&) = default;
};

struct CPageContent {
    // Lengths of strings, not numbers of characters.
    std::size_t visibleText = 0;
    std::size_t hiddenText = 0;      ///< In no colour or that of the paper, or covered.
    std::size_t unreadableText = 0;  ///< The part of both whose font doesn't tell its characters.
    bool hasAskewText = false;
    /// Whether the file says that some letters stand for a text that one doesn't see there.
    bool hasFalseText = false;

    std::size_t drawings = 0;
    /// Visible things that are counted nowhere else: marks, fields, pictures that are only a part of the page.
    bool hasOthers = false;
    /// Of the page's area.
    double pictureShare = 0;
    std::optional<CPagePicture> picture;
    /// Whether anything but black, grey and white can be seen.
    bool isInColors = false;
    /// How much text runs to the right, down, to the left and up on the page before it is turned.
    std::array<std::size_t, 4> textDirections{};
    /// Where texts begin that one sees, in the order in which the file writes them: points from the upper left corner
    /// of the page as it is shown.
    std::vector<std::array<float, 2>> textBegins;
    std::vector<CTextLook> looks;
    /// An index into these for each of the texts; -1 for those of which the page reader sees all.
    std::vector<int32_t> textLooks;
    std::vector<CTickBox> tickBoxes;
};

/// Which marks belong to a page: notes, stamps, the fields of forms.
enum class EMarks { All, OnlyFields };

/// Throws when the content is damaged or beyond reason; then only the page reader can tell.
CPageContent ReadPageContent(QPDFPageObjectHelper page, EMarks marks = EMarks::All);
/// The same with all that is drawn, from below to above. A page that draws too much leaves no shapes.
CPageContent ReadPageContent(QPDFPageObjectHelper page, std::optional<std::vector<CDrawnShape>>& shapes);

/// An operator that shows a text or a form, with what stands before it.
struct CShownPiece {
    std::size_t end = 0;
    /// "Tj" or "Do", say.
    std::string name;
    /// The text begins where the one before it has ended.
    bool goesOn = false;
    /// How often it is seen: a stream may be shown several times, and a picture may hide it.
    int32_t seenCount = 0;
    /// Nothing for a text.
    std::optional<QPDFObjectHandle> form;
};
struct CShownStream {
    VObj::CBytes operators;
    /// By where they begin.
    std::map<std::size_t, CShownPiece> pieces;
    /// Whether it paints anything else.
    bool paints = false;
};
/// The page's own operators, all in one, stand under no object, those of forms under theirs.
using CShownStreams = std::map<QPDFObjGen, CShownStream>;

/// Stamps and watermarks may stand askew, across all other texts.
enum class ETexts { AllSeen, NoneAskew };

/// Texts of another kind count as not seen. Without those askew, there are also the operators that begin a false text.
/// Throws as `ReadPageContent` does.
CShownStreams ReadShownStreams(QPDFPageObjectHelper page, ETexts texts = ETexts::AllSeen);

}  // namespace PdfService
