#include "Pdf/PageContent.h"

#include "Pdf/ContentState.h"
#include "Pdf/FontTables.h"
#include "Pdf/SeenTexts.h"
#include "Pdf/Unpacked.h"

#include <qpdf/BufferInputSource.hh>
#include <qpdf/QPDFFormFieldObjectHelper.hh>
#include <qpdf/QPDFTokenizer.hh>

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <stdexcept>
#include <utility>

namespace PdfService {

namespace {

constexpr std::size_t MostBytes = 64 << 20;
constexpr std::size_t MostOperators = 2'000'000;
constexpr std::size_t MostSavedStates = 1000;
constexpr int32_t MostNestedForms = 8;
/// Points that a picture may leave free at the page's edges.
constexpr double Tolerance = 1.5;

class CContentReader {
public:
    CContentReader(const QPDFPageObjectHelper& shownPage, EMarks shownMarks, ETexts seenTextKinds = ETexts::AllSeen)
        : page(shownPage),
          marks(shownMarks),
          texts(seenTextKinds),
          turns(GetQuarterTurns(page)),
          box(GetVisibleBox(page)) {}

    /// Notes where texts and forms are shown, too, and what is drawn, unless these are null.
    CPageContent Read(CShownStreams* shownStreams, std::optional<std::vector<CDrawnShape>>* drawnShapes) {
        streams = shownStreams;
        shapes = drawnShapes;
        VObj::CBytes text;
        for (const QPDFObjectHandle& part : page.getPageContents()) {
            const VObj::CBytes& operators = GetOperators(part);
            text.insert(text.end(), operators.begin(), operators.end());
            text.push_back('\n');
        }
        CScope scope{.resources = page.getAttribute("/Resources", false), .stream = Note({}, text)};
        scope.state.clip = box;
        ReadOperators(text, std::move(scope));
        for (QPDFAnnotationObjectHelper& mark : page.getAnnotations(marks == EMarks::All ? "" : "/Widget")) {
            const std::string type = mark.getSubtype();
            const bool isVisible =
                type != "/Link" && type != "/Popup" && (mark.getFlags() & (an_hidden | an_no_view)) == 0;
            result.hasOthers |= isVisible;
            result.isInColors |= isVisible;
            if (isVisible && type == "/Widget") {
                NoteTickBox(mark);
            }
            if (isVisible && (type != "/Widget" || !HoldsText(mark)) && HasPicture(mark.getAppearanceStream("/N"))) {
                CPaintState state;
                state.clip = box;
                NoteShape(state, CDrawnShape::EKind::Picture, mark.getRect());
            } else if (isVisible && shapes != nullptr && *shapes && IsSealed(mark)) {
                NoteDrawnSeal(mark);
            }
        }
        if (result.hasOthers || hasLayers || result.visibleText != 0 || result.drawings != 0) {
            result.picture.reset();
        }
        ForgetHiddenBegins();
        return result;
    }

private:
    /// The operators of one stream are read in one of these.
    struct CScope {
        QPDFObjectHandle resources;
        int32_t depth = 0;
        CPaintState state{};
        std::vector<CPaintState> saved{};
        /// That of the line.
        QPDFMatrix textMatrix{};
        CPathReader path{};
        /// Once the path is painted.
        bool pathClips = false;
        /// Null when nobody wants to know.
        CShownStream* stream = nullptr;
        /// Where the operator that is read begins and ends.
        std::size_t begin = 0;
        std::size_t end = 0;
        /// Whether the next text begins where the last one has ended.
        bool textGoesOn = false;
        /// About, of all texts since one began at a place of its own, before its matrix.
        double textWidth = 0;
    };

    QPDFPageObjectHelper page;
    const EMarks marks;
    const ETexts texts;
    const int32_t turns;
    const CBox box;
    std::map<QPDFObjGen, VObj::CBytes> contents;
    std::map<QPDFObjGen, std::shared_ptr<const CCodeWidths>> codeWidths;
    std::size_t byteCount = 0;
    std::size_t operatorCount = 0;
    /// Parts that may be switched off.
    bool hasLayers = false;
    CPageContent result;
    /// Where those of the result stand there. Hostile files have one for each text.
    std::map<CTextLook, int32_t> looks;
    CShownStreams* streams = nullptr;
    std::optional<std::vector<CDrawnShape>>* shapes = nullptr;
    std::size_t letterCount = 0;
    std::size_t sealCount = 0;
    /// A part of the page's operators, and what its letters are said to stand for.
    struct CMarkedPart {
        CShownStream* stream = nullptr;
        std::size_t begin = 0;
        std::size_t end = 0;
        std::string text;
        /// Before it.
        std::size_t letterCount = 0;
    };
    std::deque<CMarkedPart> markedParts;
    CSeenTexts seenTexts;
    /// For each of the result's begins.
    std::vector<bool> areBeginsHidden;

    static void NotePaint(const CScope& scope) {
        if (scope.stream != nullptr) {
            scope.stream->paints = true;
        }
    }
    CShownStream* Note(QPDFObjGen id, const VObj::CBytes& operators) const {
        if (streams == nullptr) {
            return nullptr;
        }
        const auto [known, isNew] = streams->try_emplace(id);
        if (isNew) {
            known->second.operators = operators;
        }
        return &known->second;
    }
    static CShownPiece& NotePiece(const CScope& scope, const std::string& name) {
        CShownPiece& piece = scope.stream->pieces[scope.begin];
        piece.end = scope.end;
        piece.name = name;
        return piece;
    }
    /// Notes a text that one sees, so far.
    void NoteText(const CScope& scope, const std::string& name, CSeenTexts::CText text, bool isSeen) {
        if (scope.stream != nullptr) {
            text.piece = &NotePiece(scope, name);
            text.piece->goesOn = scope.textGoesOn;
            text.piece->seenCount += isSeen ? 1 : 0;
        }
        if (isSeen && !Clips(scope.state)) {
            seenTexts.Add(text);
        }
    }
    void Hide(const std::vector<CSeenTexts::CText>& hidden) {
        for (const CSeenTexts::CText& text : hidden) {
            result.visibleText -= text.length;
            result.hiddenText += text.length;
            if (text.piece != nullptr) {
                --text.piece->seenCount;
            }
            if (text.begin) {
                areBeginsHidden[*text.begin] = true;
            }
        }
    }
    /// Unless nothing else is left.
    void ForgetHiddenBegins() {
        if (std::ranges::find(areBeginsHidden, false) == areBeginsHidden.end()) {
            return;
        }
        std::size_t kept = 0;
        for (std::size_t i = 0; i < areBeginsHidden.size(); ++i) {
            if (!areBeginsHidden[i]) {
                result.textBegins[kept] = result.textBegins[i];
                result.textLooks[kept++] = result.textLooks[i];
            }
        }
        result.textBegins.resize(kept);
        result.textLooks.resize(kept);
    }

    /// Unpacked once, however often they are shown: a stream may take long to unpack to nothing.
    VObj::CBytes& GetOperators(QPDFObjectHandle stream) {
        const auto [known, isNew] = contents.try_emplace(stream.getObjGen());
        VObj::CBytes& text = known->second;
        const std::size_t left = MostBytes - byteCount;
        if ((isNew && !Unpack(stream, left, text)) || text.size() > left) {
            throw std::runtime_error("the page's content is damaged");
        }
        byteCount += text.size();
        return text;
    }

    void ReadOperators(VObj::CBytes& text, CScope scope) {
        Buffer buffer(text.data(), text.size());
        const auto input = std::make_shared<BufferInputSource>("content", &buffer);
        QPDFTokenizer tokenizer;
        tokenizer.allowEOF();
        COperands operands;
        bool isBegun = false;
        for (;;) {
            const QPDFTokenizer::Token token = tokenizer.readToken(input, "content", true);
            if (token.getType() == QPDFTokenizer::tt_eof) {
                return;
            }
            if (!std::exchange(isBegun, true)) {
                scope.begin = static_cast<std::size_t>(input->getLastOffset());
            }
            if (token.getType() != QPDFTokenizer::tt_word) {
                operands.Add(token);
                continue;
            }
            scope.end = static_cast<std::size_t>(input->tell());
            isBegun = false;
            if (++operatorCount > MostOperators) {
                throw std::runtime_error("the page has too many operators");
            }
            const std::string& name = token.getValue();
            if (name == "ID") {
                tokenizer.expectInlineImage(input);
                const CBox place = scope.state.matrix.transformRectangle({0, 0, 1, 1});
                result.drawings += CountArea(place) ? 1 : 0;
                Cover(scope.state, place, {});
                NoteShape(scope.state, CDrawnShape::EKind::Picture, place);
                result.isInColors = true;  // nobody looked
                NotePaint(scope);
            } else if (!ChangeState(scope, name, operands) &&
                       !ChangeColor(scope.state, scope.resources, name, operands) &&
                       !ChangeText(scope, name, operands)) {
                Paint(scope, name, operands);
            }
            operands = {};
        }
    }

    // Each answers whether the operator was one of its own.

    bool ChangeState(CScope& scope, const std::string& name, const COperands& operands) {
        CPaintState& state = scope.state;
        if (name == "q") {
            if (scope.saved.size() == MostSavedStates) {
                throw std::runtime_error("states are nested too deep");
            }
            scope.saved.push_back(state);
        } else if (name == "Q") {
            if (!scope.saved.empty()) {
                state = scope.saved.back();
                scope.saved.pop_back();
            }
        } else if (name == "cm") {
            state.matrix.concat(operands.GetMatrix());
        } else if (name == "gs") {
            const QPDFObjectHandle known = FindResource(scope.resources, "/ExtGState", operands.name);
            state.isOpaque &= HidesGround(known);
            state.lineWidth = GetLineWidth(known).value_or(state.lineWidth);
        } else if (name == "w") {
            state.lineWidth = operands[0];
        } else if (name == "W" || name == "W*") {
            scope.pathClips = true;
        } else {
            return scope.path.Add(name, {operands[0], operands[1], operands[2], operands[3], operands[4], operands[5]},
                                  state.matrix);
        }
        return true;
    }
    void Clip(CPaintState& state, const CBox& bounds, CDrawnShape::EKind kind) {
        state.clip = Common(state.clip, bounds);
        NoteShape(state, kind, state.clip);
    }
    /// Places to fill in may name pictures that they don't show, as those of the whole form.
    static bool HoldsText(QPDFAnnotationObjectHelper& mark) {
        QPDFFormFieldObjectHelper field(mark.getObjectHandle());
        return field.isText() || field.isChoice() || field.isCheckbox() || field.isRadioButton();
    }
    /// Whether a mark shows one, as stamps and signatures do, and buttons with a logo.
    static bool HasPicture(QPDFObjectHandle appearance, int32_t depth = 0) {
        constexpr int32_t deepest = 4;
        if (!appearance.isStream() || depth == deepest) {
            return false;
        }
        if (appearance.getDict().getKey("/Subtype").isNameAndEquals("/Image")) {
            return true;
        }
        QPDFObjectHandle resources = appearance.getDict().getKey("/Resources");
        QPDFObjectHandle shown = resources.isDictionary() ? resources.getKey("/XObject") : resources;
        const auto parts = shown.isDictionary() ? shown.getDictAsMap() : std::map<std::string, QPDFObjectHandle>();
        constexpr std::size_t most = 8;  // a signature has its texts and layers beside it
        return parts.size() <= most &&
               std::ranges::any_of(parts, [=](const auto& part) { return HasPicture(part.second, depth + 1); });
    }
    /// Whether a mark may be a stamp or the seal of who signed the file.
    static bool IsSealed(QPDFAnnotationObjectHelper& mark) {
        return mark.getSubtype() == "/Stamp" ||
               QPDFFormFieldObjectHelper(mark.getObjectHandle()).getFieldType() == "/Sig";
    }
    /// As it is shown in its place; nothing without both.
    static std::optional<CPaintState> PlaceAppearance(const CBox& place, QPDFObjectHandle appearance) {
        QPDFObjectHandle bounds = appearance.isStream() ? appearance.getDict().getKey("/BBox") : appearance;
        if (!bounds.isRectangle()) {
            return std::nullopt;
        }
        QPDFObjectHandle own = appearance.getDict().getKey("/Matrix");
        const CBox drawn = (own.isMatrix() ? QPDFMatrix(own.getArrayAsMatrix()) : QPDFMatrix())
                               .transformRectangle(bounds.getArrayAsRectangle());
        if (!HasArea(drawn) || !HasArea(place)) {
            return std::nullopt;
        }
        CPaintState state;
        state.clip = place;
        state.matrix.translate(place.llx, place.lly);
        state.matrix.scale((place.urx - place.llx) / (drawn.urx - drawn.llx),
                           (place.ury - place.lly) / (drawn.ury - drawn.lly));
        state.matrix.translate(-drawn.llx, -drawn.lly);
        return state;
    }
    /// As a picture, if it is drawn with all of its letters. What has texts tells them.
    void NoteDrawnSeal(QPDFAnnotationObjectHelper& mark) {
        constexpr std::size_t mostOperators = 100'000;
        constexpr std::size_t most = 10;
        QPDFObjectHandle appearance = mark.getAppearanceStream("/N");
        const std::optional<CPaintState> state = PlaceAppearance(mark.getRect(), appearance);
        if (!state || ++sealCount > most) {
            return;
        }
        std::optional<std::vector<CDrawnShape>> parts(std::in_place);
        CContentReader reader(page, marks);
        reader.shapes = &parts;
        reader.operatorCount = MostOperators - mostOperators;
        try {
            reader.Show({.resources = QPDFObjectHandle::newNull(), .state = *state}, appearance);
        } catch (const std::runtime_error&) {
            return;  // too much, or damaged
        }
        std::optional<CPlace> whole;
        for (const CDrawnShape& part : parts.value_or(std::vector<CDrawnShape>())) {
            if (part.kind == CDrawnShape::EKind::Drawing) {
                whole = whole ? Joined(*whole, part.place) : part.place;
            }
        }
        if (whole && reader.letterCount == 0) {
            (*shapes)->push_back({CDrawnShape::EKind::Picture, *whole});
        }
    }
    void NoteTickBox(QPDFAnnotationObjectHelper& mark) {
        constexpr std::size_t most = 1000;
        QPDFFormFieldObjectHelper field(mark.getObjectHandle());
        if (result.tickBoxes.size() < most && (field.isCheckbox() || field.isRadioButton())) {
            result.tickBoxes.push_back({GetShownPlace(mark.getRect()), IsTicked(mark, field), IsRound(mark, field)});
        }
    }
    /// As buttons of which only one can be chosen are, unless they have another sign than a point.
    static bool IsRound(QPDFAnnotationObjectHelper& mark, QPDFFormFieldObjectHelper& field) {
        QPDFObjectHandle looks = mark.getObjectHandle().getKey("/MK");
        QPDFObjectHandle sign = looks.isDictionary() ? looks.getKey("/CA") : looks;
        return field.isRadioButton() && (!sign.isString() || sign.getStringValue() == "l");
    }
    /// A mark that doesn't tell its state looks as its field's value, if it can.
    static bool IsTicked(QPDFAnnotationObjectHelper& mark, QPDFFormFieldObjectHelper& field) {
        const std::string state = mark.getAppearanceState();
        QPDFObjectHandle value = field.getInheritableFieldValue("/V");
        if (!state.empty() || !value.isName()) {
            return !state.empty() && state != "/Off";
        }
        QPDFObjectHandle looks = mark.getAppearanceDictionary();
        QPDFObjectHandle states = looks.isDictionary() ? looks.getKey("/N") : looks;
        return value.getName() != "/Off" && states.isDictionary() && states.hasKey(value.getName());
    }
    /// What can be seen of it.
    void NoteShape(const CPaintState& state, CDrawnShape::EKind kind, const CBox& place, bool isCircle = false) {
        constexpr std::size_t most = 100'000;
        const CBox seen = Common(place, state.clip);
        if (shapes == nullptr || !*shapes || !HasArea(seen)) {
            return;
        }
        if ((*shapes)->size() == most) {
            shapes->reset();
        } else {
            (*shapes)->push_back({kind, GetShownPlace(seen), isCircle});
        }
    }

    bool ChangeText(CScope& scope, const std::string& name, const COperands& operands) {
        if (name == "BT") {
            scope.textMatrix = QPDFMatrix();
            scope.textGoesOn = false;
        } else if (name == "Tm") {
            scope.textMatrix = operands.GetMatrix();
            scope.textGoesOn = false;
        } else if (name == "TL") {
            scope.state.lineStep = operands[0];
        } else if (name == "Td" || name == "TD") {
            scope.textMatrix.translate(operands[0], operands[1]);
            scope.state.lineStep = name == "TD" ? -operands[1] : scope.state.lineStep;
            scope.textGoesOn = false;
        } else if (name == "T*") {
            BeginLine(scope);
        } else if (name == "Tr") {
            scope.state.textMode = static_cast<int32_t>(std::clamp(operands[0], 0.0, 7.0));
        } else if (name == "Tf") {
            QPDFObjectHandle font = FindResource(scope.resources, "/Font", operands.name);
            ChangeFont(scope.state, font, operands[0]);
            scope.state.codeWidths = GetCodeWidths(font);
        } else if (IsOneOf(name, {"Tj", "TJ", "'", "\""})) {
            if (name == "'" || name == "\"") {
                BeginLine(scope);
            }
            ShowText(scope, name, operands);
            scope.textGoesOn = true;
        } else {
            return false;
        }
        return true;
    }

    static void BeginLine(CScope& scope) {
        scope.textMatrix.translate(0, -scope.state.lineStep);
        scope.textGoesOn = false;
    }

    static QPDFMatrix GetTextMatrix(const CScope& scope) {
        QPDFMatrix matrix = scope.state.matrix;
        matrix.concat(scope.textMatrix);
        return matrix;
    }
    /// Against all edges of the page. Scans may stand a little askew, and with them what was recognised, which is
    /// hidden behind them; stamps are turned by as little.
    static bool IsAskew(const QPDFMatrix& matrix, bool isHidden) {
        const double little = isHidden ? 0.17 : 0.07;  // 10 degrees and 4
        return std::min(std::abs(matrix.a), std::abs(matrix.b)) > little * std::hypot(matrix.a, matrix.b);
    }

    /// Whether a picture leaves no corners of its place free. Its edges may lean by a tenth of a point.
    static bool FillsItsBox(const QPDFMatrix& matrix) {
        return std::min(std::abs(matrix.b) + std::abs(matrix.c), std::abs(matrix.a) + std::abs(matrix.d)) < 0.1;
    }

    /// Read once: a page may name its fonts for each word.
    std::shared_ptr<const CCodeWidths> GetCodeWidths(QPDFObjectHandle font) {
        if (!font.isIndirect()) {
            return nullptr;
        }
        const auto [known, isNew] = codeWidths.try_emplace(font.getObjGen());
        if (isNew) {
            known->second = std::make_shared<const CCodeWidths>(ReadWidths(font));
        }
        return known->second;
    }
    /// From where its line began.
    static CBox MeasureText(CScope& scope, const QPDFMatrix& matrix, const std::string& name,
                            const COperands& operands) {
        const CPaintState& state = scope.state;
        const double moved = name == "TJ" ? operands.sum / 1000 : 0;
        scope.textWidth =
            (scope.textGoesOn ? scope.textWidth : 0) + MeasureLetters(state, operands.text) - state.fontSize * moved;
        return matrix.transformRectangle({0, 0, scope.textWidth, 0.7 * state.fontSize});
    }
    /// Whether what comes later is seen only through the letters of this text.
    static bool Clips(const CPaintState& state) { return state.textMode >= 4; }
    static bool IsWhite(const CPaintState& state) {
        const bool isFilled = state.textMode % 4 != 1;
        const bool isStroked = state.textMode % 4 == 1 || state.textMode % 4 == 2;
        return !state.isFontDrawn && (!isFilled || state.isAreaWhite) && (!isStroked || state.isLineWhite);
    }

    void ShowText(CScope& scope, const std::string& name, const COperands& operands) {
        const CPaintState& state = scope.state;
        const std::size_t length = operands.text.size();
        const QPDFMatrix matrix = GetTextMatrix(scope);
        CSeenTexts::CText text{.place = MeasureText(scope, matrix, name, operands), .length = length};
        const bool isWhite = IsWhite(state);
        const bool isInvisible = state.textMode == 3 || (isWhite && !seenTexts.IsOnColor(text.place));
        const bool isHidden = isInvisible || state.textMode == 7;
        (isHidden ? result.hiddenText : result.visibleText) += length;
        result.unreadableText += state.isReadable ? 0 : length;
        letterCount += length / static_cast<std::size_t>(state.bytesOfLetter);
        result.isInColors |= !isHidden && state.isInColors;
        const bool isAskew = IsAskew(matrix, isHidden);
        if (isAskew) {
            result.hasAskewText = true;
            if (!isHidden) {
                NoteAskewText(state, matrix, length);
            }
        }
        const bool isLevel = std::abs(matrix.a) >= std::abs(matrix.b);
        const std::size_t direction = isLevel ? (matrix.a >= 0 ? 0 : 2) : (matrix.b >= 0 ? 3 : 1);
        result.textDirections[direction] += length;
        if (!isHidden && !scope.textGoesOn) {
            text.begin = result.textBegins.size();
            areBeginsHidden.push_back(false);
            result.textBegins.push_back(GetShownPlace(matrix.e, matrix.f));
            result.textLooks.push_back(NoteLook(GetLook(state, matrix)));
        }
        NoteText(scope, name, text, !isInvisible && (texts == ETexts::AllSeen || !isAskew));
        constexpr std::size_t mostOfSign = 2;  // a white number may stand on a dot
        if (!isHidden && !isWhite && length <= mostOfSign) {
            Cover(state, text.place, {});
        }
        scope.state.isClipBox &= !Clips(state);
    }

    /// Small letters that lie so are the names of what a chart shows; large ones are a watermark. Letters are about
    /// half as wide as high.
    void NoteAskewText(const CPaintState& state, const QPDFMatrix& matrix, std::size_t length) {
        constexpr double largest = 16;
        const double size = std::abs(state.fontSize) * std::hypot(matrix.c, matrix.d);
        if (size < largest) {
            const double width = state.fontSize * static_cast<double>(length) / (2 * state.bytesOfLetter);
            NoteShape(state, CDrawnShape::EKind::Drawing, matrix.transformRectangle({0, 0, width, state.fontSize}));
        }
    }

    /// Letters are made bold by lines around them, and leaning by a matrix.
    static CTextLook GetLook(const CPaintState& state, const QPDFMatrix& matrix) {
        constexpr double leastLine = 0.01;  // of the size
        constexpr double leastSlant = 0.1;
        const double height = std::hypot(matrix.c, matrix.d);
        const bool hasLines = state.textMode == 2 || state.textMode == 6;
        CTextLook look = state.look;
        look.size *= look.name.empty() ? 0 : height;
        look.isBold |= hasLines && state.isLineWhite == state.isAreaWhite &&
                       state.lineWidth * GetScale(state.matrix) > leastLine * std::abs(state.fontSize) * height;
        look.isItalic |=
            matrix.a * matrix.c + matrix.b * matrix.d > leastSlant * std::hypot(matrix.a, matrix.b) * height;
        return look;
    }
    /// Returns its index among all; -1 if it says nothing.
    int32_t NoteLook(CTextLook look) {
        if (look == CTextLook()) {
            return -1;
        }
        const auto [known, isNew] = looks.try_emplace(look, static_cast<int32_t>(result.looks.size()));
        if (isNew) {
            result.looks.push_back(std::move(look));
        }
        return known->second;
    }
    static double GetScale(const QPDFMatrix& matrix) {
        return std::sqrt(std::abs(matrix.a * matrix.d - matrix.b * matrix.c));
    }

    /// From the upper left corner of the page as it is shown.
    std::array<float, 2> GetShownPlace(double x, double y) const {
        const std::array<double, 4> edges = {x - box.llx, box.ury - y, box.urx - x, y - box.lly};
        const auto edge = [&](int32_t index) {
            return static_cast<float>(edges[static_cast<std::size_t>((index + 4 - turns) % 4)]);
        };
        return {edge(0), edge(1)};
    }
    CPlace GetShownPlace(const CBox& place) const {
        const auto [x, y] = GetShownPlace(place.llx, place.lly);
        const auto [otherX, otherY] = GetShownPlace(place.urx, place.ury);
        return {std::min(x, otherX), std::min(y, otherY), std::max(x, otherX), std::max(y, otherY)};
    }

    struct CCover {
        bool isWhite = false;
        /// Whether all of its place is painted.
        bool isWhole = false;
    };
    /// Layers may be switched off.
    void Cover(const CPaintState& state, const CBox& place, const CCover& cover) {
        constexpr double thickestLine = 3;
        const CBox seen = Common(place, state.clip);
        if (std::min(seen.urx - seen.llx, seen.ury - seen.lly) > thickestLine) {
            const bool hidesAll = cover.isWhole && state.isOpaque && state.isClipBox && !hasLayers;
            Hide(seenTexts.Paint({seen, cover.isWhite, hidesAll}));
        }
    }

    void NotePath(const CScope& scope, const std::string& name) {
        const CPaintState& state = scope.state;
        if (name == "sh") {
            Cover(state, state.clip, {});
            return NoteShape(state, CDrawnShape::EKind::Area, state.clip);
        }
        const bool isFilled = name[0] != 'S' && name[0] != 's';
        const bool isStroked = name[0] != 'f' && name[0] != 'F';
        const bool isWhite = (!isFilled || state.isAreaWhite) && (!isStroked || state.isLineWhite);
        const double lineWidth = state.lineWidth * GetScale(state.matrix);
        if (isFilled && !scope.path.IsEmpty()) {
            Cover(state, scope.path.GetBounds(), {state.isAreaWhite, scope.path.IsBox() && !state.hasAreaPattern});
        } else if (!scope.path.IsEmpty()) {
            const CBox lines = scope.path.GetBounds();
            const double edge = lineWidth / 2;
            Cover(state, {lines.llx - edge, lines.lly - edge, lines.urx + edge, lines.ury + edge}, {state.isLineWhite});
        }
        for (const CPathReader::CSeen& seen :
             scope.path.Paint({isFilled && !state.isAreaWhite, isStroked, isWhite, lineWidth})) {
            NoteShape(state, seen.kind, seen.place, seen.isCircle);
        }
    }

    void BeginPart(const CScope& scope, const COperands& operands) {
        if (markedParts.size() == MostSavedStates) {
            markedParts.pop_front();  // some programs begin parts and never end them
        }
        std::string text = operands.actualText;
        if (QPDFObjectHandle known = FindResource(scope.resources, "/Properties", operands.name);
            text.empty() && known.isDictionary() && known.getKey("/ActualText").isString()) {
            text = known.getKey("/ActualText").getStringValue();
        }
        markedParts.push_back({scope.stream, scope.begin, scope.end, std::move(text), letterCount});
    }
    void EndPart() {
        if (markedParts.empty()) {
            return;
        }
        const CMarkedPart part = std::move(markedParts.back());
        markedParts.pop_back();
        if (!part.text.empty() && !MayStandFor(letterCount - part.letterCount, part.text)) {
            result.hasFalseText = true;
            if (part.stream != nullptr && texts == ETexts::NoneAskew) {
                CShownPiece& piece = part.stream->pieces[part.begin];
                piece.end = part.end;
                piece.name = "BDC";
            }
        }
    }
    /// A letter may stand for some that are cast in one piece, and many dots for a blank.
    static bool MayStandFor(std::size_t letters, const std::string& text) {
        constexpr std::size_t mostInOne = 3;
        const std::string read = QPDFObjectHandle::newString(text).getUTF8Value();
        const auto count = static_cast<std::size_t>(
            std::ranges::count_if(read, [](char byte) { return (static_cast<unsigned char>(byte) & 0xC0) != 0x80; }));
        return count <= mostInOne || (count <= mostInOne * letters && letters <= 2 * count);
    }

    void Paint(CScope& scope, const std::string& name, const COperands& operands) {
        const bool closesPath = IsOneOf(name, {"f", "F", "f*", "b", "b*", "s"});
        const bool paintsPath = closesPath || IsOneOf(name, {"B", "B*", "S"});
        if (closesPath) {
            scope.path.Close();
        }
        if (paintsPath || name == "sh") {
            ++result.drawings;
            result.isInColors |= scope.state.isInColors || name == "sh";
            NotePaint(scope);
            NotePath(scope, name);
        } else if (name == "BDC" || name == "BMC") {
            hasLayers |= operands.isLayer;
            BeginPart(scope, operands);
        } else if (name == "EMC") {
            EndPart();
        } else if (name == "Do") {
            Show(scope, FindResource(scope.resources, "/XObject", operands.name));
        }
        if (!paintsPath && name != "n") {
            return;  // some files say how to draw a line when its path is already there
        }
        if (std::exchange(scope.pathClips, false) && !scope.path.IsEmpty()) {
            const CBox bounds = scope.path.GetBounds();
            scope.state.isClipped |= !scope.path.IsBox() || !Covers(bounds);
            scope.state.isClipBox &= scope.path.IsBox();
            Clip(scope.state, bounds, CDrawnShape::EKind::Ground);
        }
        scope.path.Clear();
    }

    /// A picture, or a form: a content of its own.
    void Show(const CScope& scope, QPDFObjectHandle object) {
        if (!object.isStream()) {
            return;
        }
        QPDFObjectHandle dictionary = object.getDict();
        hasLayers |= dictionary.hasKey("/OC");
        if (dictionary.getKey("/Subtype").isNameAndEquals("/Image")) {
            NotePaint(scope);
            ShowPicture(object, scope.state);
            return;
        }
        if (scope.depth == MostNestedForms) {
            throw std::runtime_error("forms are nested too deep");
        }
        CScope inner{.resources = dictionary.getKey("/Resources"), .depth = scope.depth + 1, .state = scope.state};
        if (!inner.resources.isDictionary()) {
            inner.resources = scope.resources;
        }
        if (dictionary.getKey("/Matrix").isMatrix()) {
            inner.state.matrix.concat(QPDFMatrix(dictionary.getKey("/Matrix").getArrayAsMatrix()));
        }
        if (dictionary.getKey("/BBox").isRectangle()) {
            const CBox bounds = inner.state.matrix.transformRectangle(dictionary.getKey("/BBox").getArrayAsRectangle());
            inner.state.isClipped |= !Covers(bounds);
            Clip(inner.state, bounds, CDrawnShape::EKind::Form);
        }
        VObj::CBytes& operators = GetOperators(object);
        if (scope.stream != nullptr) {
            NotePiece(scope, "Do").form = object;
            inner.stream = Note(object.getObjGen(), operators);
        }
        ReadOperators(operators, std::move(inner));
    }

    void ShowPicture(QPDFObjectHandle image, const CPaintState& state) {
        const CBox place = state.matrix.transformRectangle({0, 0, 1, 1});
        if (!CountArea(place)) {
            return;
        }
        NoteShape(state, CDrawnShape::EKind::Picture, place);
        QPDFObjectHandle dictionary = image.getDict();
        QPDFObjectHandle mask = dictionary.getKey("/ImageMask");
        const bool isMask = mask.isBool() && mask.getBoolValue();
        QPDFObjectHandle ownMask = dictionary.getKey("/SMaskInData");  // within a JPEG 2000 file
        const bool hasHoles = dictionary.hasKey("/SMask") || dictionary.hasKey("/Mask") ||
                              (ownMask.isInteger() && ownMask.getIntValue() != 0);
        Cover(state, place, {.isWhole = !isMask && !hasHoles && FillsItsBox(state.matrix)});
        const bool isWhole = Covers(place) && !state.isClipped && state.isOpaque && !hasHoles;
        std::optional<CPagePicture> picture =
            isWhole ? FindPicturePlace(image, state.matrix, box, turns) : std::nullopt;
        const bool isInColors = isMask ? state.isInColors : CountColors(dictionary.getKey("/ColorSpace")) != 1;
        if (picture && !isMask) {
            // Nothing that came before can be seen any longer.
            Hide(seenTexts.PaintPage());
            result.hiddenText += std::exchange(result.visibleText, 0);
            result.drawings = 0;
            result.hasOthers = false;
            result.isInColors = isInColors;
        } else {
            result.isInColors |= isInColors;
            if (!isMask || !state.isBlack || result.picture) {
                picture.reset();
            }
        }
        result.hasOthers |= !picture;
        result.picture = std::move(picture);
    }

    /// False when the picture lies beside the page.
    bool CountArea(const CBox& place) {
        const double width = std::min(place.urx, box.urx) - std::max(place.llx, box.llx);
        const double height = std::min(place.ury, box.ury) - std::max(place.lly, box.lly);
        if (!(width > 0 && height > 0)) {
            return false;
        }
        const double area = (box.urx - box.llx) * (box.ury - box.lly);
        result.pictureShare = std::min(1.0, result.pictureShare + width * height / area);
        return true;
    }

    bool Covers(const CBox& place) const {
        return place.llx <= box.llx + Tolerance && place.lly <= box.lly + Tolerance &&
               place.urx >= box.urx - Tolerance && place.ury >= box.ury - Tolerance;
    }
};

}  // namespace

CPageContent ReadPageContent(QPDFPageObjectHelper page, EMarks marks) {
    return CContentReader(page, marks).Read(nullptr, nullptr);
}

CPageContent ReadPageContent(QPDFPageObjectHelper page, std::optional<std::vector<CDrawnShape>>& shapes) {
    shapes.emplace();
    return CContentReader(page, EMarks::All).Read(nullptr, &shapes);
}

CShownStreams ReadShownStreams(QPDFPageObjectHelper page, ETexts texts) {
    CShownStreams streams;
    CContentReader(page, EMarks::OnlyFields, texts).Read(&streams, nullptr);
    return streams;
}

}  // namespace PdfService
