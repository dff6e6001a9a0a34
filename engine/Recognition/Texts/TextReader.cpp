#include "Recognition/Texts/TextReader.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Recognition/Texts/WordLook.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <locale.h>

#include <algorithm>
#include <cwctype>
#include <limits>

namespace Recognition {

namespace {

using tesseract::PageIteratorLevel;
using tesseract::RIL_BLOCK;
using tesseract::RIL_SYMBOL;
using tesseract::RIL_TEXTLINE;
using tesseract::RIL_WORD;

/// Of those like x, as they are in most of the line. Its rectangle would not tell: one large initial makes it tall.
float GetSmallLetterHeight(const tesseract::ResultIterator& place) {
    float height = 0;
    float descenders = 0;  // negative
    float ascenders = 0;
    place.RowAttributes(&height, &descenders, &ascenders);
    return height - ascenders + descenders;
}

int32_t GetBaseline(const tesseract::ResultIterator& place) {
    int32_t left = 0;
    int32_t leftEnd = 0;
    int32_t right = 0;
    int32_t rightEnd = 0;
    place.Baseline(RIL_WORD, &left, &leftEnd, &right, &rightEnd);
    return (leftEnd + rightEnd) / 2;
}

VObj::CUnicodeString TakeText(char* made) {
    const std::unique_ptr<char[]> text(made);
    return text ? VObj::FromUtf8(text.get()) : VObj::CUnicodeString();
}

VObj::CRect GetRect(const tesseract::PageIterator& place, PageIteratorLevel level) {
    VObj::CRect rect;
    const bool isThere = place.BoundingBox(level, &rect.left, &rect.top, &rect.right, &rect.bottom);
    return isThere ? rect : VObj::CRect();
}

uint8_t ToPercent(float confidence) {
    return static_cast<uint8_t>(std::clamp(confidence, 0.0f, 100.0f));
}

/// The shapes of a word from left to right; dots and accents belong to what is above or below them.
VObj::CArray<VObj::CRect> FindLetterShapes(PIX* ink, const VObj::CRect& word) {
    VObj::CArray<VObj::CRect> shapes = FindShapes(ink);
    std::erase_if(shapes, [](const VObj::CRect& shape) { return Area(shape) <= 3; });
    std::ranges::sort(shapes);
    VObj::CArray<VObj::CRect> joined;
    for (const VObj::CRect& shape : shapes) {
        const VObj::CRect next = Moved(shape, std::max(word.left, 0), std::max(word.top, 0));
        if (!joined.empty()) {
            VObj::CRect& last = joined.back();
            const int32_t common = std::min(last.right, next.right) - next.left;
            if (common * 2 > std::min(Width(last), Width(next))) {
                last = Joined(last, next);
                continue;
            }
        }
        joined.push_back(next);
    }
    return joined;
}

constexpr const char16_t* EmptyBox = u"\u2610";
constexpr const char16_t* TickedBox = u"\u2612";

bool IsBox(const VObj::CUnicodeString& letter) {
    return letter == EmptyBox || letter == TickedBox;
}

float GetDoubtLevel(Kavari::TSuspiciousHighlightLevel level) {
    switch (level) {
        case Kavari::TSuspiciousHighlightLevel::None:
            return std::numeric_limits<float>::max();
        case Kavari::TSuspiciousHighlightLevel::Scanty:
            return 65;
        case Kavari::TSuspiciousHighlightLevel::Standard:
            return 50;
        case Kavari::TSuspiciousHighlightLevel::Thorough:
            return 35;
    }
    VObj::GenerateInternalError();
}

}  // namespace

struct CTextReader::CLetter {
    VObj::CUnicodeString text;
    TextLayout::CRecognizedChar found;
    /// From the likeliest to the least likely.
    VObj::CArray<TextLayout::CReading> others;
};

/// Whether the engine finds another reading of a letter so likely.
bool CTextReader::IsInDoubt(const CLetter& letter, VObj::CUnicodeStringView reading, uint8_t leastDoubt) {
    return std::ranges::any_of(letter.others, [=](const TextLayout::CReading& other) {
        return other.text == reading && other.quality >= leastDoubt;
    });
}

CTextReader::CTextReader(const Recognizer::CRecognizerParams& parameters, const CModelLanguages& languagesByModel,
                         PIX* binary, const CSigns& signsOfPage)
    : params(parameters),
      languages(languagesByModel),
      ink(binary),
      signs(signsOfPage),
      doubtLevel(GetDoubtLevel(parameters.suspiciousHighlightLevel)) {}

/// The engine may take the dots in a line of large letters for a line of their own, above the others.
static bool AreDotsOfNextLine(const tesseract::ResultIterator& place) {
    tesseract::ResultIterator next = place;
    return next.Next(RIL_TEXTLINE) && CoversMost(GetRect(next, RIL_TEXTLINE), GetRect(place, RIL_TEXTLINE));
}

/// How wide the blanks are in the line that begins there. Wider ones are gaps between columns.
static float MeasureBlank(const tesseract::ResultIterator& place) {
    const float smallLetterHeight = GetSmallLetterHeight(place);
    VObj::CArray<int32_t> blanks;
    tesseract::ResultIterator word = place;
    int32_t end = GetRect(word, RIL_WORD).right;
    while (word.Next(RIL_WORD) && !word.IsAtBeginningOf(RIL_TEXTLINE)) {
        const VObj::CRect rect = GetRect(word, RIL_WORD);
        if (rect.left > end) {
            blanks.push_back(rect.left - end);
        }
        end = rect.right;
    }
    return blanks.empty()
               ? 0.64f * smallLetterHeight
               : std::min(static_cast<float>(TextLayout::MedianOf(std::move(blanks))), 0.7f * smallLetterHeight);
}

void CTextReader::AddBlock(tesseract::ResultIterator& place, TextLayout::CRecognizedText& text) const {
    bool isLineOpen = false;
    bool isLeftOut = false;
    float blank = 0;
    do {
        if (place.IsAtBeginningOf(RIL_TEXTLINE)) {
            isLineOpen = false;
            isLeftOut = AreDotsOfNextLine(place);
            blank = MeasureBlank(place);
        }
        if (!isLeftOut && !place.Empty(RIL_WORD)) {
            if (!std::exchange(isLineOpen, true)) {
                text.AddLine(GetRect(place, RIL_TEXTLINE));
            }
            AddWord(place, blank, text);
            AddLeader(place, text);
        }
    } while (place.Next(RIL_WORD) && !place.IsAtBeginningOf(RIL_BLOCK));
}

void CTextReader::AddWord(const tesseract::ResultIterator& place, float blank,
                          TextLayout::CRecognizedText& text) const {
    VObj::CArray<CLetter> letters = ReadLetters(place);
    if (letters.empty()) {
        return;
    }
    const VObj::CRect rect = GetRect(place, RIL_WORD);
    const CPix pixels = Cut(ink, rect);
    if (pixels != nullptr && GetBlackShare(pixels.get()) == 0) {
        return;  // in the gap behind a bullet the engine may see a dash that isn't there
    }
    const TextLayout::CWordLook look = pixels ? MeasureLook(pixels.get()) : TextLayout::CWordLook();
    auto shapes = pixels ? FindLetterShapes(pixels.get(), rect) : VObj::CArray<VObj::CRect>();
    DropLineInGap(letters, shapes);
    if (letters.size() == 2 && shapes.size() == 1 && IsBullet(look)) {
        letters.pop_back();
    }
    JoinPercentSign(letters, shapes);
    JoinUmlauts(letters, shapes);
    if (shapes.size() + 1 == letters.size()) {
        AddLostInitial(letters[0], text, shapes);
    }
    JoinDoubles(letters, shapes, GetSmallLetterHeight(place));
    AddLostMarks(letters, shapes);
    const bool arePlaced = PlaceLetters(letters, shapes);
    Restore(letters, shapes, place, arePlaced);
    const bool isFirst = text.words.empty() || text.words.back().begin < text.lines.back().begin;
    if (isFirst && letters.size() == 1 && arePlaced &&
        IsRing(shapes[0], Cut(ink, shapes[0]).get(), GetSmallLetterHeight(place), GetBaseline(place))) {
        letters[0].text = u"\u25E6";
    }
    const char* const model = place.WordRecognitionLanguage();
    const auto found = languages.find(VObj::CString(model != nullptr ? model : ""));
    const VObj::CUnicodeString& language = found != languages.end() ? found->second : languages.begin()->second;
    const bool isJoined = params.flags.Has(Recognizer::TRecognizerFlag::OneWordPerLine) ||
                          (!text.text.empty() && TextLayout::IsWithoutBlanks(text.text.back()) &&
                           TextLayout::IsWithoutBlanks(letters[0].text[0]));
    const bool isKnown = place.WordIsFromDictionary();
    const auto isCut = [&](std::size_t next) {
        return IsBox(letters[next].text) || IsBox(letters[next - 1].text) ||
               (arePlaced && IsBlankLost(letters, next, blank, isKnown));
    };
    for (std::size_t begin = 0, end = 0; begin < letters.size(); begin = end) {
        do {
            ++end;
        } while (end < letters.size() && !isCut(end));
        text.AddWord(language, !isJoined || begin > 0);
        text.words.back().look = look;
        AddLetters(std::span(letters).subspan(begin, end - begin), text);
    }
    if (isKnown) {
        text.knownWords.push_back(text.words.back().begin);
    }
}

/// To the last word.
void CTextReader::AddLetters(std::span<CLetter> letters, TextLayout::CRecognizedText& text) const {
    if (letters.size() == 1 && !IsBox(letters[0].text) && text.words.back().begin == text.lines.back().begin &&
        IsBullet(text.words.back().look)) {
        letters[0] = {u"\u2022", {letters[0].found.rect, letters[0].found.confidence, false}, {}};
    }
    VObj::CUnicodeString word;
    for (const CLetter& letter : letters) {
        const int32_t position = text.AddChar(letter.text, letter.found);
        word += letter.text;
        for (const TextLayout::CReading& other : letter.others) {
            text.AddCharReading(position, other.text, other.quality);
        }
    }
    if (params.flags.Has(Recognizer::TRecognizerFlag::SaveWordVariants)) {
        VObj::CArray<TextLayout::CReading> others;
        std::size_t start = 0;
        for (const CLetter& letter : letters) {
            for (const TextLayout::CReading& other : letter.others) {
                others.push_back(
                    {0, VObj::CUnicodeString(word).replace(start, letter.text.size(), other.text), other.quality});
            }
            start += letter.text.size();
        }
        std::ranges::stable_sort(others, std::ranges::greater(), &TextLayout::CReading::quality);
        for (const TextLayout::CReading& other : others) {
            text.AddWordReading(other.text, other.quality);
        }
    }
}

/// The engine leaves out a dash that stands alone, as in the cell of what isn't sold.
void CTextReader::AddDash(TextLayout::CRecognizedText& text) const {
    constexpr uint8_t sure = 95;
    const VObj::CArray<VObj::CRect> shapes = FindShapes(ink);
    if (shapes.size() != 1) {
        return;
    }
    const VObj::CRect& dash = shapes.front();
    const int32_t room = Width(dash) / 2;
    const bool isDash = Width(dash) >= 6 && Width(dash) >= 2 * Height(dash) && Width(dash) * 3 < pixGetWidth(ink) * 2 &&
                        dash.top > room && dash.bottom + room < pixGetHeight(ink) &&
                        GetBlackShare(Cut(ink, dash).get()) > 0.75f;
    if (isDash) {
        text.AddLine(dash);
        text.AddWord(languages.begin()->second);
        text.AddChar(Width(dash) > 4 * Height(dash) ? u"\u2013" : u"-", {dash, sure, false});
    }
}

/// The one that begins close behind a word, and before the next one.
void CTextReader::AddLeader(const tesseract::ResultIterator& place, TextLayout::CRecognizedText& text) const {
    if (signs.leaders.empty()) {
        return;
    }
    const VObj::CRect title = GetRect(place, RIL_WORD);
    tesseract::ResultIterator next(place);
    const bool isLast = !next.Next(RIL_WORD) || next.IsAtBeginningOf(RIL_TEXTLINE);
    const int32_t end = isLast ? INT32_MAX : GetRect(next, RIL_WORD).left;
    const VObj::CRect line = text.lines.back().rect;
    const auto leader = std::ranges::find_if(signs.leaders, [&](const CLeader& each) {
        const VObj::CRect& dot = each.front();
        return dot.left >= title.right && dot.left < end && dot.left - title.right < 3 * Height(line) &&
               dot.top > line.top && dot.bottom < line.bottom + Height(line) / 2;
    });
    if (leader != signs.leaders.end() && !text.words.empty()) {
        constexpr uint8_t sure = 95;
        text.AddWord(text.languages[static_cast<std::size_t>(text.words.back().language)]);
        for (const VObj::CRect& dot : *leader) {
            text.AddChar(u".", {dot, sure, false});
        }
    }
}

VObj::CArray<CTextReader::CLetter> CTextReader::ReadLetters(const tesseract::ResultIterator& place) const {
    VObj::CArray<CLetter> letters;
    tesseract::ResultIterator symbol(place);
    do {
        CLetter letter;
        const VObj::CUnicodeString own = TakeText(symbol.GetUTF8Text(RIL_SYMBOL));
        letter.text = InWantedCase(own);
        letter.found = {GetRect(symbol, RIL_SYMBOL), ToPercent(symbol.Confidence(RIL_SYMBOL)), false};
        tesseract::ChoiceIterator choice(symbol);
        do {
            const char* const text = choice.GetUTF8Text();  // stays the iterator's
            const VObj::CUnicodeString other = text != nullptr ? VObj::FromUtf8(text) : VObj::CUnicodeString();
            if (!other.empty() && other != own) {
                letter.others.push_back({0, InWantedCase(other), ToPercent(choice.Confidence())});
                letter.found.isDoubtful |= choice.Confidence() >= doubtLevel;
            }
        } while (choice.Next());
        if (!own.empty()) {
            std::ranges::stable_sort(letter.others, std::ranges::greater(), &TextLayout::CReading::quality);
            letters.push_back(std::move(letter));
        }
    } while (symbol.Next(RIL_SYMBOL) && !symbol.IsAtBeginningOf(RIL_WORD));
    return letters;
}

/// In a wide gap behind a word the engine may see a line that isn't there.
void CTextReader::DropLineInGap(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes) {
    if (letters.size() > 1 && letters.back().text == u"_" && !shapes.empty() &&
        Height(shapes.back()) * 2 > Width(shapes.back())) {
        letters.pop_back();
    }
}

/// The two rings and the stroke of a "%" may stand apart.
void CTextReader::JoinPercentSign(const VObj::CArray<CLetter>& letters, VObj::CArray<VObj::CRect>& shapes) {
    constexpr std::size_t mostParts = 3;
    if (letters.back().text == u"%" && shapes.size() < letters.size() + mostParts) {
        while (shapes.size() > letters.size()) {
            const VObj::CRect part = shapes.back();
            shapes.pop_back();
            shapes.back() = Joined(shapes.back(), part);
        }
    }
}

/// An "\u00FC" in a word that the engine takes for one of another language is read as "ii". But it is one shape.
void CTextReader::JoinUmlauts(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes) const {
    for (std::size_t i = 1; i < letters.size(); ++i) {
        if (letters[i - 1].text != u"i" || letters[i].text != u"i" || !IsInAlphabets(u'\u00FC')) {
            continue;
        }
        const VObj::CRect both = Joined(letters[i - 1].found.rect, letters[i].found.rect);
        const auto isUmlaut = [&](const VObj::CRect& shape) {
            const CPix pixels = CoversMost(both, shape) ? Cut(ink, shape) : nullptr;
            return pixels != nullptr && AddAccent(u'i', pixels.get()) == u'\u00FC';
        };
        if (std::ranges::any_of(shapes, isUmlaut)) {
            letters[i - 1].text = u"\u00FC";
            letters[i - 1].found.rect = both;
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(i));
        }
    }
}

/// The engine may read a letter before a word and leave its shape out: "A machine" is "Amachine" then.
void CTextReader::AddLostInitial(const CLetter& initial, const TextLayout::CRecognizedText& text,
                                 VObj::CArray<VObj::CRect>& shapes) const {
    const bool isFirst = text.words.empty() || text.words.back().begin < text.lines.back().begin;
    const VObj::CRect& own = initial.found.rect;
    const int32_t farthest = own.left - 2 * Height(text.lines.back().rect);
    const int32_t end = isFirst ? farthest : std::max(text.chars.back().rect.right, farthest);
    const VObj::CRect before = {end + 1, own.top, own.left, own.bottom};
    const CPix pixels = Width(own) <= 2 && end + 1 < own.left ? Cut(ink, before) : nullptr;
    const auto found = pixels ? FindLetterShapes(pixels.get(), before) : VObj::CArray<VObj::CRect>();
    if (found.size() == 1 && found.front().left > before.left) {  // else it is the end of the last letter
        shapes.insert(shapes.begin(), found.front());
    }
}

/// The engine may read a shape that is lower than letters as two, of which it finds each possible at the place of the
/// other: a ring is "eo" then, and a small raised figure "7?".
void CTextReader::JoinDoubles(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes,
                              float smallLetterHeight) {
    constexpr uint8_t leastDoubt = 50;
    for (std::size_t i = 0; letters.size() == shapes.size() + 1 && i < shapes.size(); ++i) {
        const CLetter& first = letters[i];
        const CLetter& second = letters[i + 1];
        if (static_cast<float>(Height(shapes[i])) < 0.85f * smallLetterHeight &&
            (IsInDoubt(first, second.text, leastDoubt) || IsInDoubt(second, first.text, leastDoubt))) {
            const bool isFirstBetter = first.found.confidence > second.found.confidence;
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(isFirstBetter ? i + 1 : i));
        }
    }
}

void CTextReader::AddLostMarks(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes) {
    constexpr uint8_t sure = 95;
    VObj::CUnicodeString word;
    std::ranges::for_each(letters, [&](const CLetter& letter) { word += letter.text[0]; });
    if (shapes.size() > letters.size()) {
        for (const CLostMark& lost : FindLostMarks(word, shapes)) {
            letters.insert(letters.begin() + static_cast<std::ptrdiff_t>(lost.letter),
                           {VObj::CUnicodeString(1, lost.mark), {{}, sure, false}, {}});
        }
    }
}

/// The engine's own rectangles are wrong for one letter in eight. Where a word has as many shapes as letters, the
/// shapes tell the places, from left to right. Answers whether they did.
bool CTextReader::PlaceLetters(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes) {
    VObj::CUnicodeString word;
    std::ranges::for_each(letters, [&](const CLetter& letter) { word += letter.text; });
    const bool runsToLeft = TextLayout::IsMostlyRightToLeft(word);
    for (std::size_t i = 0; shapes.size() == letters.size() && i < shapes.size(); ++i) {
        letters[runsToLeft ? shapes.size() - 1 - i : i].found.rect = shapes[i];
    }
    return shapes.size() == letters.size();
}

/// Whether the engine lost a blank before a letter, as in "Afinished", "I am" and "20 %". Such a gap is about as wide
/// as the other blanks of the line, and much wider than others between the word's letters.
bool CTextReader::IsBlankLost(const VObj::CArray<CLetter>& letters, std::size_t next, float blank, bool isKnown) {
    const char16_t before = letters[next - 1].text[0];
    const char16_t behind = letters[next].text[0];
    const auto isFigure = [](char16_t letter) { return letter >= u'0' && letter <= u'9'; };
    const auto isMark = [](char16_t letter) {
        return TextLayout::IsMark(letter) && letter != u'%' && letter != u'\u20AC' && letter != u'\u00B7';
    };
    const bool isInitial = before == u'.' && behind >= u'A' && behind <= u'Z';  // as in "C. B."
    if (isMark(behind) || (isMark(before) && !isInitial) || TextLayout::IsWithoutBlanks(behind)) {
        return false;
    }
    const auto getGap = [&](std::size_t i) { return letters[i].found.rect.left - letters[i - 1].found.rect.right; };
    const int32_t gap = getGap(next);
    const float leastShare = isFigure(behind) && isFigure(before) ? 1.3f
                             : before == u'1' || behind == u'1'   ? 1.1f  // it leaves much room
                             : isKnown                            ? 0.85f
                                                                  : 0.65f;
    if (static_cast<float>(gap) < leastShare * blank) {
        return false;
    }
    if (letters.size() == 2) {
        return !isKnown;
    }
    VObj::CArray<int32_t> others;
    for (std::size_t i = 1; i < letters.size(); ++i) {
        if (i != next && letters[i - 1].text != u"1" && letters[i].text != u"1") {
            others.push_back(getGap(i));
        }
    }
    const auto usual = others.begin() + std::max<std::ptrdiff_t>(std::ssize(others) - 1, 0) / 3;  // some may be blanks
    std::ranges::nth_element(others, usual);
    return others.empty() || gap * 10 > *usual * 19;
}

/// Corrects what the engine takes for something else again and again.
void CTextReader::Restore(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes,
                          const tesseract::ResultIterator& place, bool arePlaced) const {
    RestoreMinus(letters, shapes);
    RestoreBoxes(letters);
    RestoreFives(letters);
    RestoreDots(letters, GetSmallLetterHeight(place));
    if (arePlaced) {
        const bool isLine = place.IsAtBeginningOf(RIL_TEXTLINE) && place.IsAtFinalElement(RIL_TEXTLINE, RIL_WORD);
        RestoreForms(letters, GetSmallLetterHeight(place),
                     letters.size() > 1 ? EAlone::Nothing
                     : isLine           ? EAlone::Line
                                        : EAlone::Word);
    }
    if (arePlaced) {
        RestoreAccents(letters, GetSmallLetterHeight(place));
        RestoreFigures(letters);
        RestoreZeros(letters);
        RestoreDashes(letters);
    }
    RestoreStems(letters, GetBaseline(place));
}

bool CTextReader::IsInAlphabets(char16_t letter) const {
    return std::ranges::any_of(params.languages, [=](const Kavari::CRecognitionLanguage& language) {
        return language.alphabet.find(letter) != VObj::CUnicodeString::npos;
    });
}

/// Words that the engine takes for those of a language without accents lose them. Words as "Café" keep them in all.
void CTextReader::RestoreAccents(VObj::CArray<CLetter>& letters, float smallLetterHeight) const {
    for (CLetter& letter : letters) {
        const char16_t read = letter.text[0];
        const bool isTall = static_cast<float>(Height(letter.found.rect)) > 1.15f * smallLetterHeight;
        const bool mayHaveAccent = isTall && letter.text.size() == 1 && MayHaveAccent(read) &&
                                   (read != u'i' || Width(letter.found.rect) * 2 > Height(letter.found.rect));
        const CPix pixels = mayHaveAccent ? Cut(ink, letter.found.rect) : nullptr;
        const char16_t accented = pixels != nullptr ? AddAccent(read, pixels.get()) : read;
        if (accented != read && (accented == u'\u00E9' || IsInAlphabets(accented))) {
            letter.text = accented;
        }
    }
}

/// What the engine itself finds nearly as likely, and the form tells: an old-style "1" is no "i" without its dot, as
/// that begins no word, and a raised figure as in "10\u2079" is higher than the ring of degrees, which is as wide as
/// high.
void CTextReader::RestoreFigures(VObj::CArray<CLetter>& letters) {
    constexpr VObj::CUnicodeStringView raised = u"\u2070\u00B9\u00B2\u00B3\u2074\u2075\u2076\u2077\u2078\u2079";
    if (letters[0].text == u"\u0131" && IsInDoubt(letters[0], u"1", 15)) {
        letters[0].text = u"1";
    }
    for (CLetter& letter : letters) {
        const VObj::CRect& rect = letter.found.rect;
        for (char16_t figure = u'0'; letter.text == u"\u00B0" && figure <= u'9'; ++figure) {
            if (Height(rect) * 4 > Width(rect) * 5 && IsInDoubt(letter, VObj::CUnicodeStringView(&figure, 1), 50)) {
                letter.text = raised[figure - u'0'];
            }
        }
    }
}

/// In codes, as "DE02" and "0DX", some zeros are taken for an "O". But that is no narrower than other round capitals.
void CTextReader::RestoreZeros(VObj::CArray<CLetter>& letters) {
    constexpr VObj::CUnicodeStringView round = u"CDGQ";
    const auto isWider = [&](const CLetter& letter, const CLetter& zero) {
        return round.find(letter.text[0]) != round.npos && Width(zero.found.rect) * 8 < Width(letter.found.rect) * 7;
    };
    for (CLetter& letter : letters) {
        if (letter.text == u"O" && Width(letter.found.rect) * 4 <= Height(letter.found.rect) * 3 &&
            std::ranges::any_of(letters, [&](const CLetter& other) { return isWider(other, letter); })) {
            letter.text = u"0";
        }
    }
    // Where a blank was lost, as in "5 of", an "o" is taken for a zero. But it is lower than the figure before.
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        const VObj::CRect& before = letters[i - 1].found.rect;
        const VObj::CRect& own = letters[i].found.rect;
        if (letters[i].text == u"0" && IsInDoubt(letters[i], u"o", 20) && Height(own) * 5 < Height(before) * 4 &&
            TextLayout::IsSmallLetter(letters[i + 1].text[0]) &&
            own.left - before.right > 2 * (letters[i + 1].found.rect.left - own.right)) {
            letters[i].text = u"o";
        }
    }
}

/// Dashes around the number of a page are neither lines below letters nor minus signs.
void CTextReader::RestoreDashes(VObj::CArray<CLetter>& letters) {
    constexpr VObj::CUnicodeStringView dashes = u"-_~\u2212\u2013\u2014";
    const VObj::CRect& figure = letters[letters.size() / 2].found.rect;
    const auto isDash = [&](const CLetter& letter) {
        return dashes.find(letter.text[0]) != dashes.npos && IsDashBeside(letter.found.rect, figure);
    };
    if (letters.size() > 2 && isDash(letters.front()) && isDash(letters.back())) {
        const bool isWide = Width(letters.front().found.rect) * 2 > Height(figure);
        letters.front().text = letters.back().text = isWide ? u"\u2013" : u"-";
    }
}

/// Minus signs are taken for hyphens, but they are nearly as wide as a digit is high.
void CTextReader::RestoreMinus(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes) {
    constexpr VObj::CUnicodeStringView dashes = u"-\u2013\u2014";
    constexpr VObj::CUnicodeStringView beginnings = u"0123456789$\u00A3\u20AC";
    if (letters.size() > 1 && shapes.size() >= letters.size() && dashes.find(letters[0].text[0]) != dashes.npos &&
        beginnings.find(letters[1].text[0]) != beginnings.npos && Width(shapes[0]) * 2 > Height(shapes[1])) {
        letters[0].text = u"\u2212";
    }
}

/// Boxes to tick were shown as rings. One may be read as two letters.
void CTextReader::RestoreBoxes(VObj::CArray<CLetter>& letters) const {
    constexpr uint8_t sure = 95;
    for (const CTickBox& box : signs.boxes) {
        const VObj::CRect place = Widened(box.rect, 2, 2);
        const auto isRing = [&](const CLetter& letter) {
            VObj::CRect rest = letter.found.rect;
            if (Common(place, rest).IsEmpty()) {
                return false;
            }
            if (MiddleOf(rest).x < MiddleOf(place).x) {
                rest.right = place.left;
            } else {
                rest.left = place.right;
            }
            const CPix other = Cut(ink, rest);
            return other == nullptr || GetBlackShare(other.get()) == 0;
        };
        const auto ring = std::ranges::find_if(letters, isRing);
        if (ring != letters.end()) {
            *ring = {box.isTicked ? TickedBox : EmptyBox, {box.rect, sure, false}, {}};
            letters.erase(std::remove_if(ring + 1, letters.end(), isRing), letters.end());
        }
    }
}

/// In numbers some fives are taken for nines, and the engine is in doubt. But a nine has a hole.
void CTextReader::RestoreFives(VObj::CArray<CLetter>& letters) const {
    constexpr uint8_t leastDoubt = 10;
    for (CLetter& letter : letters) {
        const auto five = std::ranges::find(letter.others, u"5", &TextLayout::CReading::text);
        if (letter.text == u"9" && five != letter.others.end() && five->quality >= leastDoubt) {
            const CPix pixels = Cut(ink, letter.found.rect);
            if (pixels == nullptr || CountHoles(pixels.get()) == 0) {
                std::swap(letter.text, five->text);
            }
        }
    }
}

/// Some letters are taken for others that have another form.
void CTextReader::RestoreForms(VObj::CArray<CLetter>& letters, float smallLetterHeight, EAlone alone) const {
    for (CLetter& letter : letters) {
        const VObj::CRect& rect = letter.found.rect;
        const CPix pixels = letter.text.size() == 1 ? Cut(ink, rect) : nullptr;
        if (pixels != nullptr) {
            letter.text = CorrectByForm(letter.text[0], pixels.get(), smallLetterHeight, alone);
        }
    }
}

/// Dots that lead to a number are read as letters, but no letter is so low.
void CTextReader::RestoreDots(VObj::CArray<CLetter>& letters, float smallLetterHeight) {
    constexpr std::ptrdiff_t fewest = 3;
    const auto isDot = [smallLetterHeight](const CLetter& letter) {
        const VObj::CRect& rect = letter.found.rect;
        return !rect.IsEmpty() && static_cast<float>(rect.bottom - rect.top) * 2 <= smallLetterHeight &&
               (letter.text[0] == u'.' || (letter.text[0] >= u'a' && letter.text[0] <= u'z'));
    };
    if (std::ranges::count_if(letters, isDot) >= fewest) {
        for (CLetter& letter : letters) {
            letter.text = isDot(letter) ? VObj::CUnicodeString(u".") : letter.text;
        }
    }
}

/// An "I" without serifs is taken for a bar, and so is an "l". But bars reach far below the line. An "l" that stands
/// alone behind a stroke, as in "mmol/l", is taken for an "I". Where both look the same, an "I" stands before a
/// consonant that begins no word with an "l", and never between a letter and a small one.
void CTextReader::RestoreStems(VObj::CArray<CLetter>& letters, int32_t baseline) {
    constexpr VObj::CUnicodeStringView consonants = u"cdfghknpqrstvwz";
    char16_t last = 0;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        CLetter& letter = letters[i];
        const VObj::CRect& rect = letter.found.rect;
        const bool isLast = i + 1 == letters.size() || TextLayout::IsMark(letters[i + 1].text[0]);
        if (letter.text == u"|" && (rect.bottom - baseline) * 8 < rect.bottom - rect.top) {
            letter.text = TextLayout::IsSmallLetter(last) ? u"l" : u"I";
        }
        const char16_t next = isLast ? u'\0' : letters[i + 1].text[0];
        if (letter.text == u"I" && ((last == u'/' && isLast) ||
                                    (!TextLayout::IsMark(last) && last > u'9' && TextLayout::IsSmallLetter(next)))) {
            letter.text = u"l";
        }
        if (letter.text == u"l" && i == 0 && consonants.find(next) != consonants.npos && IsInDoubt(letter, u"I", 50)) {
            letter.text = u"I";
        }
        last = letter.text.back();
    }
}

VObj::CUnicodeString CTextReader::InWantedCase(VObj::CUnicodeString letter) const {
    if (params.caseRecognitionMode != Kavari::TCaseRecognitionMode::AutoCase) {
        // Lives as long as the module, which is never closed.
        static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
        const bool isSmall = params.caseRecognitionMode == Kavari::TCaseRecognitionMode::SmallCase;
        for (char16_t& unit : letter) {
            unit = static_cast<char16_t>(isSmall ? towlower_l(unit, unicode) : towupper_l(unit, unicode));
        }
    }
    return letter;
}

}  // namespace Recognition
