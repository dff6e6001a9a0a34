#include "Synthesis/LetterFaces.h"

#include "Synthesis/SansSigns.h"

#include <Text/LineLooks.h>
#include <TextLayout/Letters.h>

#include <cmath>
#include <map>
#include <numeric>

namespace Synthesis {

namespace {

/// Whether letters that all take the same room are as wide as only those of typewriters: a short title may look even,
/// but no long text other than in capitals.
bool AreTypewritten(const CLetterFacts& letters) {
    constexpr int32_t enough = 10;
    constexpr int32_t many = 40;
    constexpr double wide = 1.6;
    return letters.fileSize == 0 && letters.havePitch && letters.face == EFace::Monospaced && letters.count >= enough &&
           letters.heights.small > 0 && (letters.width > wide * letters.heights.tall || letters.count >= many);
}

}  // namespace

/// Slanted strokes are as wide as if they had serifs, so italic letters don't tell their face. Nor do the arms of a few
/// capitals, which seem to be feet, nor a few feet below small letters that are too high for them, nor a few wide
/// letters among others that take less room.
bool TellsFace(const CLetterFacts& letters) {
    constexpr int32_t enoughFeet = 40;
    constexpr int32_t enoughWide = 8;
    if (!letters.face || letters.fileSize != 0) {
        return letters.face.has_value();
    }
    if (*letters.face == EFace::Monospaced) {
        return letters.havePitch || letters.tellingCount >= enoughWide;
    }
    const bool canHaveFeet =
        letters.tellingCount >= enoughFeet || !(letters.heights.small == 0 || HaveShapeOfSans(letters));
    return letters.slant < TextLayout::LeastSlant && (*letters.face != EFace::Serif || canHaveFeet);
}

namespace {

/// How many letters speak for each face.
using CVotes = std::array<int32_t, 3>;

int32_t Count(const CVotes& votes) {
    return std::accumulate(votes.begin(), votes.end(), 0);
}

EFace FindMost(const CVotes& votes) {
    return static_cast<EFace>(std::ranges::max_element(votes) - votes.begin());
}

/// In steps that are hardly seen.
int32_t GetHeight(const CLetterFacts& letters) {
    return letters.heights.GetTall() > 0 ? static_cast<int32_t>(std::log(letters.heights.GetTall()) * 12) : 0;
}

int32_t GetWidth(const CLetterFacts& letters) {
    return letters.width > 0 ? static_cast<int32_t>(std::log(letters.width) * 25) : 0;
}

/// The text of each paragraph, where all cells of a table are one.
VObj::CArray<int32_t> FindTexts(const CDocumentFacts& facts) {
    VObj::CArray<int32_t> texts;
    const auto isCell = [&](std::size_t i) { return IsInTable(facts.TextOf(facts.paragraphs[i]).place); };
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        const bool isInSameTable =
            i > 0 && isCell(i) && isCell(i - 1) && facts.paragraphs[i].page == facts.paragraphs[i - 1].page;
        texts.push_back(isInSameTable ? texts.back() : facts.paragraphs[i].text);
    }
    return texts;
}

/// Many letters on a scan that each take another room were not typed.
bool AreOfPrint(const CLetterFacts& letters) {
    constexpr int32_t many = 64;
    return letters.fileSize != 0 || (letters.count >= many && !letters.havePitch);
}

/// The face of longer texts that were not typed, if they have many of the letters: typed lines may stand between them,
/// as those of a program do.
VObj::COptional<EFace> FindPrintedFace(const CDocumentFacts& facts) {
    CVotes votes{};
    int32_t typedCount = 0;
    for (const CParagraphFacts& paragraph : facts.paragraphs) {
        const CLetterFacts& letters = paragraph.letters;
        (AreOfPrint(letters) && letters.face ? votes[static_cast<std::size_t>(*letters.face)] : typedCount) +=
            letters.count;
    }
    return 3 * Count(votes) > typedCount ? VObj::COptional(FindMost(votes)) : std::nullopt;
}

/// Whether letters on a scan are those of a typed document, told the face of its longer texts.
bool CanBeTyped(const CLetterFacts& letters, const VObj::COptional<EFace>& printed) {
    return !AreOfPrint(letters) && (letters.havePitch || !printed || letters.face != printed);
}

/// Whether letters of a line are as high as those beside them and have as much room. A few signs or joined letters hide
/// that all typed ones have the same.
bool HaveSameRoom(const CLetterFacts& letters, const CLetterFacts& beside) {
    const auto isNear = [](double one, double other, double same) { return std::abs(one - other) < same * other; };
    return !AreOfPrint(letters) && isNear(letters.heights.step, beside.heights.step, 0.06) &&
           isNear(letters.heights.GetTall(), beside.heights.GetTall(), 0.1);
}

/// Calls `follow` with each paragraph and one beside it on its page, in both directions, also where another one stands
/// between them, as names do between addresses. The cells of a table are left out: commands stand beside what they do
/// there.
void ForEachNeighbour(const CDocumentFacts& facts, const auto& follow) {
    const auto isCell = [&](std::size_t i) { return IsInTable(facts.TextOf(facts.paragraphs[i]).place); };
    const auto visit = [&](std::size_t i, std::size_t beside) {
        if (facts.paragraphs[i].page == facts.paragraphs[beside].page && !isCell(i) && !isCell(beside)) {
            follow(i, beside);
        }
    };
    for (const std::size_t distance : {1, 2}) {
        for (std::size_t i = distance; i < facts.paragraphs.size(); ++i) {
            visit(i, i - distance);
        }
        for (std::size_t i = facts.paragraphs.size(); i-- > distance;) {
            visit(i - distance, i);
        }
    }
}

/// The lines of a program have one face.
void FollowTypedNeighbours(const CDocumentFacts& facts, VObj::CArray<EFace>& faces) {
    ForEachNeighbour(facts, [&](std::size_t i, std::size_t beside) {
        if (faces[beside] == EFace::Monospaced &&
            HaveSameRoom(facts.paragraphs[i].letters, facts.paragraphs[beside].letters)) {
            faces[i] = EFace::Monospaced;
        }
    });
}

}  // namespace

void TakeLostSerifs(CDocumentFacts& facts) {
    constexpr double enough = 5;
    std::map<std::pair<int32_t, int32_t>, double> ofShapes;
    for (const CParagraphFacts& paragraph : facts.paragraphs) {
        const CLetterFacts& letters = paragraph.letters;
        for (const int32_t height : {-1, 0, 1}) {
            for (const int32_t width : {-1, 0, 1}) {
                ofShapes[{GetHeight(letters) + height, GetWidth(letters) + width}] += letters.signsOfLostFeet;
            }
        }
    }
    for (CParagraphFacts& paragraph : facts.paragraphs) {
        CLetterFacts& letters = paragraph.letters;
        if (letters.signsOfLostFeet != 0 && ofShapes[{GetHeight(letters), GetWidth(letters)}] > enough) {
            letters.face = EFace::Serif;
        }
    }
}

void WeighSeenLooks(CDocumentFacts& facts) {
    constexpr double most = 0.25;
    double unsure = 0;
    double all = 0;
    for (const CParagraphFacts& paragraph : facts.paragraphs) {
        unsure += paragraph.letters.seen.unsureOfBold;
        all += paragraph.letters.seen.letterCount;
    }
    for (CParagraphFacts& paragraph : facts.paragraphs) {
        paragraph.letters.seen.tellsBold = unsure <= most * all;
    }
}

/// Tills have narrower letters than other faces that give all the same room. A long text whose letters do tells as much
/// as several lines.
bool IsTyped(const CDocumentFacts& facts) {
    constexpr int32_t longText = 64;
    constexpr double same = 0.06;
    constexpr std::ptrdiff_t enough = 5;
    VObj::CArray<double> steps;
    std::ptrdiff_t evenCount = 0;
    bool isLongEven = false;
    for (const CParagraphFacts& paragraph : facts.paragraphs) {
        const CLetterFacts& letters = paragraph.letters;
        if (letters.fileSize == 0 && letters.heights.step > 0 && letters.count >= enough) {
            steps.push_back(letters.heights.step);
            evenCount += letters.havePitch ? 1 : 0;
            isLongEven |= letters.havePitch && letters.count >= longText;
        }
    }
    const double usual = TextLayout::MedianOf(steps);
    const auto isUsual = [=](double step) { return std::abs(step / usual - 1) < same; };
    const double least = facts.areReceipts ? 0.6 : 0.75;  // the name of a shop may have a font of its own
    return (evenCount >= enough || isLongEven) && evenCount * 4 >= std::ssize(steps) &&
           static_cast<double>(std::ranges::count_if(steps, isUsual)) >= least * static_cast<double>(steps.size());
}

static bool IsReceipt(const CDocumentFacts& facts, const CPageFacts& page) {
    constexpr std::size_t fewestLines = 15;
    constexpr double widest = 42;  // in tall letters, which are a little higher than wide
    double left = HUGE_VAL;
    double right = 0;
    std::size_t lineCount = 0;
    VObj::CArray<double> heights;
    for (const CParagraphFacts& paragraph : facts.Of(page)) {
        if (paragraph.letters.fileSize != 0) {
            return false;
        }
        left = std::min(left, paragraph.GetLeft());
        right = std::max(right, paragraph.GetRight());
        lineCount += paragraph.lines.size();
        heights.insert(heights.end(), static_cast<std::size_t>(paragraph.letters.count),
                       paragraph.letters.heights.GetTall());
    }
    return lineCount >= fewestLines && facts.Of(page).size() * 5 > lineCount * 4 &&
           right - left < widest * TextLayout::MedianOf(std::move(heights));
}

bool AreReceipts(const CDocumentFacts& facts) {
    return std::ranges::all_of(facts.pages, [&](const CPageFacts& page) { return IsReceipt(facts, page); });
}

void TakeTypedFaces(CDocumentFacts& facts) {
    if (IsTyped(facts)) {
        const VObj::COptional<EFace> printed = FindPrintedFace(facts);
        for (CParagraphFacts& paragraph : facts.paragraphs) {
            if (facts.areReceipts || CanBeTyped(paragraph.letters, printed)) {
                paragraph.letters.face = EFace::Monospaced;
            }
        }
    }
    ForEachNeighbour(facts, [&](std::size_t i, std::size_t beside) {
        CLetterFacts& letters = facts.paragraphs[i].letters;
        const CLetterFacts& other = facts.paragraphs[beside].letters;
        if (other.havePitch && other.face == EFace::Monospaced && HaveSameRoom(letters, other)) {
            letters.face = EFace::Monospaced;
            letters.havePitch = true;
        }
    });
}

/// Whether any texts were typed. The letters of a short line may seem to take the same room in any face, above all
/// capitals and those that were spread to fill their line, but seldom as much room as typewriters give them.
static bool HaveTypedTexts(const CDocumentFacts& facts) {
    constexpr double wide = 0.79;
    constexpr double ofNarrow = 1.0 / 3;
    constexpr double enough = 16;
    double count = 0;
    for (const CParagraphFacts& paragraph : facts.paragraphs) {
        const CLetterFacts& letters = paragraph.letters;
        if (letters.havePitch && letters.face == EFace::Monospaced && letters.heights.small > 0) {
            count += letters.count * (letters.heights.step > wide * letters.heights.GetTall() ? 1 : ofNarrow);
        }
    }
    return count >= enough;
}

/// Whether each paragraph was typed. A few letters don't tell it: then it is as most others that are as bold and as
/// high say, or those beside them, all that are as bold, or the document's usual letters. Cells look like the others of
/// their table, if enough of these tell it.
static std::vector<char> FindTyped(const CDocumentFacts& facts, const VObj::CArray<int32_t>& texts,
                                   const std::vector<char>& isBold, const VObj::COptional<EFace>& known) {
    constexpr int32_t enough = 8;
    constexpr int32_t enoughOfAll = 3;
    constexpr int32_t few = 4;
    std::map<std::pair<int32_t, bool>, CVotes> ofTexts;
    std::map<std::pair<int32_t, bool>, CVotes> ofHeights;
    std::array<CVotes, 2> ofAll{};
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        const CLetterFacts& letters = facts.paragraphs[i].letters;
        if (TellsFace(letters)) {
            const auto face = static_cast<std::size_t>(*letters.face);
            const int32_t count = letters.fileSize != 0 ? letters.count : letters.tellingCount;
            ofTexts[{texts[i], isBold[i]}][face] += count;
            for (const int32_t near : {-1, 0, 1}) {
                ofHeights[{GetHeight(letters) + near, isBold[i]}][face] += count;
            }
            ofAll[isBold[i] ? 1 : 0][face] += count;
        }
    }
    const VObj::COptional<EFace> printed = FindPrintedFace(facts);
    const CVotes& plain = ofAll[Count(ofAll[0]) > 0 ? 0 : 1];
    const EFace usual = known ? *known : IsTyped(facts) ? EFace::Monospaced : FindMost(plain);
    if (usual != EFace::Monospaced && !HaveTypedTexts(facts)) {
        return std::vector<char>(facts.paragraphs.size());
    }
    const bool areAllTyped = usual == EFace::Monospaced && !printed;
    std::vector<char> areTyped;
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        const CLetterFacts& letters = facts.paragraphs[i].letters;
        const bool areFigures = std::ranges::none_of(facts.paragraphs[i].beginning, TextLayout::IsLetter);
        const bool canBeTyped = areAllTyped || areFigures || letters.havePitch || letters.count < few;
        const bool isMeasured = AreTypewritten(letters) || (TellsFace(letters) && letters.tellingCount >= 5 * enough);
        // Some letters of typewriters have serifs, and some have none.
        const bool isLikeUsual = usual == EFace::Monospaced && canBeTyped && CanBeTyped(letters, printed);
        if (isLikeUsual || isMeasured || !canBeTyped) {
            areTyped.push_back(isLikeUsual || (isMeasured && letters.face == EFace::Monospaced));
            continue;
        }
        const CVotes& beside = ofTexts[{texts[i], isBold[i]}];
        const CVotes& alike = ofHeights[{GetHeight(letters), isBold[i]}];
        const CVotes& all = ofAll[isBold[i] ? 1 : 0];
        const bool isBesideSure = Count(beside) >= enough;
        const bool isInTable = IsInTable(facts.TextOf(facts.paragraphs[i]).place);
        const EFace found = isInTable && isBesideSure                               ? FindMost(beside)
                            : 2 * std::ranges::max(alike) - Count(alike) >= enough  ? FindMost(alike)
                            : isBesideSure                                          ? FindMost(beside)
                            : 2 * std::ranges::max(all) - Count(all) >= enoughOfAll ? FindMost(all)
                                                                                    : usual;
        areTyped.push_back(found == EFace::Monospaced);
    }
    return areTyped;
}

/// What a network has told, unless a few letters say something else than those around them.
static EFace FindSeenFace(const CSeenLook& seen, EFace usual) {
    constexpr double few = 6;
    std::array<double, 3> votes{};
    std::ranges::transform(seen.faces, votes.begin(), [&](double each) { return seen.letterCount * each; });
    votes[static_cast<std::size_t>(usual)] += few;
    return static_cast<EFace>(std::ranges::max_element(votes) - votes.begin());
}

VObj::CArray<EFace> FindFaces(const CDocumentFacts& facts, const std::vector<char>& isBold,
                              const VObj::COptional<EFace>& known) {
    const VObj::CArray<int32_t> texts = FindTexts(facts);
    const std::vector<char> areTyped = FindTyped(facts, texts, isBold, known);
    const std::vector<char> areSans = FindSans(facts, texts, isBold, known);
    VObj::CArray<EFace> faces;
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        const CLetterFacts& letters = facts.paragraphs[i].letters;
        faces.push_back(letters.fileSize != 0 && letters.face ? *letters.face
                        : areTyped[i]                         ? EFace::Monospaced
                        : areSans[i]                          ? EFace::Sans
                                                              : EFace::Serif);
    }
    FollowTypedNeighbours(facts, faces);
    for (std::size_t i = 0; i < faces.size(); ++i) {
        const CLetterFacts& letters = facts.paragraphs[i].letters;
        if (letters.AreSeen() && faces[i] != EFace::Monospaced) {
            faces[i] = FindSeenFace(letters.seen, faces[i]);
        }
    }
    if (facts.areReceipts) {
        CVotes votes{};
        for (std::size_t i = 0; i < faces.size(); ++i) {
            votes[static_cast<std::size_t>(faces[i])] += facts.paragraphs[i].letters.count;
        }
        std::ranges::fill(faces, IsTyped(facts) ? EFace::Monospaced : FindMost(votes));
    }
    return faces;
}

}  // namespace Synthesis
