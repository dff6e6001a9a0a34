#include "Recognition/Texts/TextReader.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/LetterPlaces.h"
#include "Recognition/Texts/Punctuation.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/WordCorrection.h"
#include "Recognition/Texts/WordLook.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <limits>
#include <ranges>

namespace Recognition {

namespace {

using tesseract::PageIteratorLevel;
using tesseract::RIL_BLOCK;
using tesseract::RIL_SYMBOL;
using tesseract::RIL_TEXTLINE;
using tesseract::RIL_WORD;

constexpr VObj::CUnicodeStringView Inches = u"\u2033";

/// Of those like x, as they are in most of the line. Its rectangle would not tell: one large initial makes it tall.
float GetSmallLetterHeight(const CReadPlace& place) {
    float height = 0;
    float descenders = 0;  // negative
    float ascenders = 0;
    place.RowAttributes(&height, &descenders, &ascenders);
    return height - ascenders + descenders;
}

int32_t GetBaseline(const CReadPlace& place) {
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

CTextReader::CTextReader(const Recognizer::CRecognizerParams& parameters, const CModelLanguages& languagesByModel,
                         PIX* binary, const CSigns& signsOfPage, CDictionary knownWords, bool areMarksWide,
                         bool areLinesUpright)
    : params(parameters),
      languages(languagesByModel),
      ink(binary),
      signs(signsOfPage),
      dictionary(std::move(knownWords)),
      hasWideMarks(areMarksWide),
      runsDownwards(areLinesUpright),
      doubtLevel(GetDoubtLevel(parameters.suspiciousHighlightLevel)) {}

/// The engine may take the dots in a line of large letters for a line of their own, above the others. A line that is
/// higher has words, also where a stamp or a slope lets the next one reach over it.
static bool AreDotsOfNextLine(const CReadPlace& place) {
    const VObj::CRect dots = GetRect(place, RIL_TEXTLINE);
    CReadPlace next = place;
    return next.Next(RIL_TEXTLINE) && CoversMost(GetRect(next, RIL_TEXTLINE), dots) &&
           static_cast<float>(Height(dots)) < 0.7f * GetSmallLetterHeight(next);
}

/// The median, which gaps between columns don't change.
static float MeasureBlank(const CReadPlace& place) {
    VObj::CArray<int32_t> blanks;
    CReadPlace word = place;
    int32_t end = GetRect(word, RIL_WORD).right;
    while (word.Next(RIL_WORD) && !word.IsAtBeginningOf(RIL_TEXTLINE)) {
        const VObj::CRect rect = GetRect(word, RIL_WORD);
        if (rect.left > end) {
            blanks.push_back(rect.left - end);
        }
        end = rect.right;
    }
    return static_cast<float>(TextLayout::MedianOf(std::move(blanks)));
}

/// The next word of the line; nothing behind the last one.
static VObj::COptional<CReadPlace> FindNext(const CReadPlace& place) {
    VObj::COptional<CReadPlace> next(place);
    const bool isLast = !next->Next(RIL_WORD) || next->IsAtBeginningOf(RIL_TEXTLINE);
    return isLast ? std::nullopt : std::move(next);
}

static VObj::COptional<int32_t> FindNextBegin(const CReadPlace& place) {
    const VObj::COptional<CReadPlace> next = FindNext(place);
    return next ? VObj::COptional<int32_t>(GetRect(*next, RIL_WORD).left) : std::nullopt;
}

static bool BeginsWithBullet(const TextLayout::CRecognizedText& text) {
    const auto begin = static_cast<std::size_t>(text.lines.back().begin);
    const VObj::CUnicodeStringView line = VObj::CUnicodeStringView(text.text).substr(begin);
    return line.starts_with(u'\u2022') || line.starts_with(u'\u25E6');
}

void CTextReader::AddBlock(CReadPlace& place, TextLayout::CRecognizedText& text) const {
    bool isLineOpen = false;
    bool isLeftOut = false;
    CSpacing spacing;
    do {
        if (place.IsAtBeginningOf(RIL_TEXTLINE)) {
            isLineOpen = false;
            isLeftOut = !runsDownwards && AreDotsOfNextLine(place);
            spacing = {MeasureBlank(place), MeasurePitch(ink, GetRect(place, RIL_TEXTLINE))};
        }
        if (!isLeftOut && !place.Empty(RIL_WORD)) {
            if (!std::exchange(isLineOpen, true)) {
                text.AddLine(GetRect(place, RIL_TEXTLINE));
                AddBulletBetween(0, text.lines.back().rect.left, place, text);
                AddMarkBefore(place, text);
                AddBlankBetween(0, GetRect(place, RIL_WORD).left, place, text);
                AddLostBoxes(0, GetRect(place, RIL_WORD).left, place, text);
                AddArrowsBetween(0, GetRect(place, RIL_WORD).left, place, text);
                AddPicturesBetween(0, GetRect(place, RIL_WORD).left, place, text);
            }
            AddWord(place, spacing, text);
            AddLeader(place, text);
            const int32_t end = GetRect(place, RIL_WORD).right;
            const VObj::COptional<int32_t> next = FindNextBegin(place);
            AddBlankBetween(end, next.value_or(INT32_MAX), place, text);
            AddLostBoxes(end, next.value_or(INT32_MAX), place, text);
            AddArrowsBetween(end, next.value_or(INT32_MAX), place, text);
            AddPicturesBetween(end, next.value_or(end), place, text);
            if (BeginsWithBullet(text)) {  // several items may stand in one line
                AddBulletBetween(end, next.value_or(end), place, text);
            }
        }
    } while (place.Next(RIL_WORD) && !place.IsAtBeginningOf(RIL_BLOCK));
    MakeApostrophesAlike(text.text);
    text.text = InWantedCase(std::move(text.text));  // which corrections may have left
}

/// Whether another word begins with a letter, which is not the first one.
static bool IsCutBefore(const CReadWord& word, std::size_t letter, const CSpacing& spacing) {
    return IsBox(word.letters[letter]) || IsBox(word.letters[letter - 1]) ||
           (letter == 1 && word.letters[0].text == Inches) || IsBlankLost(word, letter, spacing);
}

static bool IsEastAsian(char16_t letter) {
    return TextLayout::IsWithoutBlanks(letter) || (letter >= u'\uAC00' && letter < u'\uD7B0');
}

/// Whether the engine has seen a blank before a word. It divides Chinese and Korean lines into more words than there
/// are, and only its text of the whole line tells which of them are one.
static bool HasBlankBefore(const CReadPlace& place) {
    const VObj::CUnicodeString line = TakeText(place.ResultIterator::GetUTF8Text(RIL_TEXTLINE));
    CReadPlace word = place;
    word.RestartRow();
    std::size_t end = 0;
    std::size_t begin = 0;
    for (bool isReached = false; !isReached; word.Next(RIL_WORD)) {
        isReached = word.Cmp(place) >= 0;
        const VObj::CUnicodeString text = TakeText(word.GetUTF8Text(RIL_WORD));
        begin = line.find(text, end);
        if (begin == VObj::CUnicodeString::npos) {
            return true;
        }
        end = begin + text.size();
    }
    return begin > 0 && line[begin - 1] == u' ';
}

/// Whether a word goes on with the number before it, behind a point. But a line may begin with its number.
static bool IsRestOfNumber(const CReadWord& word, const TextLayout::CRecognizedText& text) {
    const std::size_t end = text.text.size();
    const auto begin = static_cast<std::size_t>(text.lines.back().begin);
    const bool isNumberOfLine = word.nextBegin && std::all_of(text.text.begin() + static_cast<std::ptrdiff_t>(begin),
                                                              text.text.end() - 1, TextLayout::IsDigit);
    return end - begin > 1 && text.text[end - 1] == u'.' && TextLayout::IsDigit(text.text[end - 2]) &&
           TextLayout::IsDigit(word.letters[0].text[0]) && !isNumberOfLine;
}

/// Whether a word goes on with the thousands that the text before it has begun, as in "1,1 16.9" and "2, 860,647": much
/// room is beside a "1" and behind a comma. What follows must tell that the comma isn't the one of decimals or of a
/// list.
static bool IsRestOfThousands(const CReadWord& word, const TextLayout::CRecognizedText& text) {
    constexpr std::ptrdiff_t ofThousands = 3;
    const auto comma = std::find_if_not(text.text.rbegin(), text.text.rend(), TextLayout::IsDigit);
    const auto mark = std::ranges::find_if_not(word.letters, IsFigure);
    const std::ptrdiff_t count = mark - word.letters.begin();
    if (comma == text.text.rend() || *comma != u',' || comma + 1 == text.text.rend() ||
        !TextLayout::IsDigit(comma[1]) || count == 0 || comma - text.text.rbegin() + count != ofThousands ||
        mark == word.letters.end()) {
        return false;
    }
    const std::ptrdiff_t behind = std::find_if_not(mark + 1, word.letters.end(), IsFigure) - mark - 1;
    const int32_t gap = word.letters[0].found.rect.left - text.chars.back().rect.right;
    return ((mark->text == u"." && behind > 0) || (mark->text == u"," && behind == ofThousands)) &&
           gap * 5 < 3 * Height(word.letters[0].found.rect);
}

/// Whether a name and a domain stand around an "@".
static bool IsMailAddress(VObj::CUnicodeStringView text) {
    const std::size_t sign = text.find(u'@');
    const std::size_t point = sign != text.npos ? text.find(u'.', sign) : text.npos;
    return point != text.npos && sign > 0 && TextLayout::IsLetter(text[sign + 1]) && point + 1 < text.size() &&
           TextLayout::IsLetter(text[point + 1]);
}

static bool IsWebAddress(VObj::CUnicodeStringView text) {
    return text.starts_with(u"www.") || text.find(u"://") != text.npos || text == u"http:" || text == u"https:";
}

/// Whether a word begins with what files' names end with, as the "txt" of "readme.txt".
static bool BeginsWithFileType(VObj::CUnicodeStringView word) {
    constexpr VObj::CUnicodeStringView types[] = {u"bat",  u"bib", u"cfg", u"conf", u"cpp",  u"csv",  u"dll",  u"doc",
                                                  u"docx", u"exe", u"gif", u"htm",  u"html", u"ini",  u"jpeg", u"jpg",
                                                  u"json", u"lib", u"odt", u"org",  u"pdf",  u"php",  u"png",  u"sh",
                                                  u"sty",  u"sys", u"tex", u"txt",  u"xls",  u"xlsx", u"xml",  u"zip"};
    const auto end = std::ranges::find_if_not(word, TextLayout::IsLetter);
    const VObj::CUnicodeStringView type = word.substr(0, static_cast<std::size_t>(end - word.begin()));
    return std::ranges::find(types, type) != std::end(types);
}

/// Whether a word goes on with the address or the file's name before it, which has no blanks. Typewritten letters stand
/// further apart than those of the text around them, so the engine sees some.
static bool IsRestOfAddress(const CReadWord& word, const CReadPlace& place, const TextLayout::CRecognizedText& text) {
    const std::size_t blank = text.text.rfind(u' ');
    const std::size_t begin = std::max(static_cast<std::size_t>(text.lines.back().begin),
                                       blank != VObj::CUnicodeString::npos ? blank + 1 : 0);
    const VObj::CUnicodeString before = text.text.substr(begin);
    VObj::CUnicodeString own;
    std::ranges::for_each(word.letters, [&](const CReadLetter& letter) { own += letter.text; });
    VObj::CUnicodeString whole = before + own;
    const int32_t room = (word.rect.right - text.chars[begin].rect.left) / static_cast<int32_t>(whole.size());
    const int32_t gap = word.letters[0].found.rect.left - text.chars.back().rect.right;
    if (whole.ends_with(u'@')) {
        const VObj::COptional<CReadPlace> next = FindNext(place);
        whole += next ? TakeText(next->GetUTF8Text(RIL_WORD)) : VObj::CUnicodeString();
    }
    const bool isBesideSign =
        before.back() == u'@' || own.front() == u'@' || own.starts_with(u"//") || own.front() == u':';
    const bool isBehindPoint = before.back() == u'.' && TextLayout::IsSmallLetter(own.front()) &&
                               (IsWebAddress(before) || before.find(u'@') != before.npos);
    const bool isAddress = IsMailAddress(whole) || IsWebAddress(whole);
    return (isAddress && (isBesideSign || isBehindPoint ? gap < room : gap * 3 < room)) ||
           (before.back() == u'.' && BeginsWithFileType(own) && gap < room);
}

/// Whether a word goes on with the letters before it, and dictionaries have both as one: the engine sees a blank
/// between an "R" and a "W" that touch each other, and in spread words.
static bool IsRestOfKnownWord(const CReadWord& word, const TextLayout::CRecognizedText& text, const CSpacing& spacing,
                              const CDictionary& dictionary) {
    constexpr std::size_t fewest = 7;  // many shorter ones may also be two, as "of all"
    const auto isLetter = [](const CReadLetter& letter) { return TextLayout::IsLetter(letter.text[0]); };
    VObj::CUnicodeString rest;
    for (const CReadLetter& letter : word.letters | std::views::take_while(isLetter)) {
        rest += letter.text;
    }
    const auto begin = std::find_if_not(text.text.rbegin(), text.text.rend(), TextLayout::IsLetter).base();
    const VObj::CUnicodeString before(begin, text.text.end());
    const bool isLetterAlone = rest.size() < 2;  // an apostrophe may be lost before it
    if (isLetterAlone || before.empty() || before.size() + rest.size() < fewest || !dictionary(before + rest)) {
        return false;
    }
    const float room = MeasureRoomBefore(word, text.chars.back().rect);
    const bool areWords = dictionary(before) && dictionary(rest);
    const bool areCapitals = !TextLayout::IsSmallLetter(before.back()) && !TextLayout::IsSmallLetter(rest[0]);
    return areWords ? areCapitals && room < 0.1f * word.smallLetterHeight : room < spacing.blank;
}

/// The engine takes the sign of inches for an opening quotation mark, as behind "3½". But it stands closer to the
/// number before it than to the word behind.
static void TellInches(CReadWord& word, const TextLayout::CRecognizedText& text) {
    constexpr VObj::CUnicodeStringView fractions = u"\u00BC\u00BD\u00BE";
    const char16_t last = text.words.empty() ? u' ' : text.text.back();
    if (!word.letters[0].IsOneOf(u"\u201C") || !(TextLayout::IsDigit(last) || fractions.find(last) != fractions.npos)) {
        return;
    }
    const VObj::CRect& mark = word.letters[0].found.rect;
    const int32_t next = word.letters.size() > 1 ? word.letters[1].found.rect.left : word.nextBegin.value_or(INT32_MAX);
    if (mark.left - text.chars.back().rect.right < next - mark.right) {
        word.letters[0].text = Inches;
    }
}

/// The sign that a text ends with, and that was taken out of the page before; null without any. It has left a gap,
/// behind which a word may begin.
static const CShiftedMark* FindMarkAtEnd(const TextLayout::CRecognizedText& text, const VObj::CRect& word,
                                         const VObj::CArray<CShiftedMark>& marks) {
    const VObj::CRect end = !text.chars.empty() ? text.chars.back().rect : VObj::CRect();
    const auto mark = std::ranges::find_if(marks, [&](const CShiftedMark& each) {
        return each.rect.top == end.top && each.rect.right == end.right && word.left - end.right < Height(end);
    });
    return mark != marks.end() ? &*mark : nullptr;
}

/// Whether no blank stands between the last word of a text and the next one.
bool CTextReader::BelongsToLastWord(const CReadWord& word, const CReadPlace& place, const CSpacing& spacing,
                                    const TextLayout::CRecognizedText& text) const {
    if (text.words.empty() || text.words.back().begin < text.lines.back().begin) {
        return false;
    }
    const char16_t last = text.text.back();
    const CReadLetter& first = word.letters[0];
    // Behind a comma, only figures go on with a typewritten word.
    const bool mayBeTypewritten = last != u',' || TextLayout::IsDigit(first.text[0]);
    const VObj::CRect& end = text.chars.back().rect;
    const CShiftedMark* const mark = FindMarkAtEnd(text, word.rect, signs.marks);
    // Tills leave much room behind a point, but less than a blank has.
    const bool isNear = (first.found.rect.left - end.right) * 2 < Height(first.found.rect);
    const bool isDashed =
        (last == u'\u2014' || last == u'_') && (first.found.rect.left - end.right) * 2 < word.smallLetterHeight;
    // A blank is wider than the room beside a slash, as in "Plaintiff/Respondent".
    const bool isBehindSlash =
        last == u'/' && static_cast<float>(first.found.rect.left - end.right) < 0.4f * word.smallLetterHeight;
    return isDashed || isBehindSlash || first.text == Inches ||
           (mayBeTypewritten && IsInTypewrittenWord(word, end, spacing)) ||
           (first.IsOneOf(u".,;:!?)") && (last == u'_' || mark != nullptr)) ||
           (mark != nullptr && mark->isLowered && (word.rect.left - end.right) * 3 < Height(end)) ||
           ((hasWideMarks || isNear) && IsRestOfNumber(word, text)) || IsRestOfThousands(word, text) ||
           IsRestOfAddress(word, place, text) || IsRestOfKnownWord(word, text, spacing, dictionary) ||
           (TextLayout::IsWithoutBlanks(last) && TextLayout::IsWithoutBlanks(first.text[0])) ||
           ((IsEastAsian(last) || IsEastAsian(first.text[0])) && !HasBlankBefore(place));
}

/// Whether nothing but single marks follows in the line.
static bool IsLastBeforeMarks(const CReadPlace& place) {
    VObj::COptional<CReadPlace> next = FindNext(place);
    while (next) {
        const VObj::CUnicodeString text = TakeText(next->GetUTF8Text(RIL_WORD));
        if (text.size() != 1 || IsLetterOrDigit(text[0])) {
            return false;
        }
        next = FindNext(*next);
    }
    return true;
}

/// Whether a mark is small, with no other point above or below it, as a colon has.
static bool IsOnePoint(const CReadWord& word) {
    const auto height = static_cast<int32_t>(word.smallLetterHeight);
    const VObj::CRect inked = FindInked(
        word.ink, {word.rect.left, word.baseline - height * 5 / 4, word.rect.right, word.baseline + height / 2});
    return !IsLonger(std::max(Width(inked), Height(inked)), word, 0.5f);
}

/// Whether a word is only a speck: the engine takes single ones beside a text for bars, and dust for bullets, quotation
/// marks and points, which no blank stands before.
static bool IsSpeck(const CReadWord& word, bool isFirst, bool isLast, bool isTypewritten) {
    constexpr VObj::CUnicodeStringView signs = u"*\"'^~`\u00A5\u00B0\u00B7\u00BD\u2018\u2019\u201C\u201D\u2022";
    if (word.letters.size() != 1) {
        return false;
    }
    const VObj::CRect inked = FindInked(word.ink, word.rect);
    // No sign is as small as that but a point, which may stand between words.
    const bool isDust = (isFirst || isLast) && word.letters[0].IsOneOf(signs) &&
                        !IsLonger(std::max(Width(inked), Height(inked)), word, 0.2f);
    const bool isLonePoint = isLast && !isFirst && !isTypewritten &&
                             word.letters[0].IsOneOf(u".,:;'*\u00B0\u2018\u2019") && IsOnePoint(word);
    return isDust || isLonePoint || (word.letters[0].text == u"|" && !IsLonger(Height(inked), word, 0.5f));
}

/// Whether a word is a dot that divides others.
static bool IsDot(const CReadWord& word) {
    return word.letters.size() == 1 && word.letters[0].text == u"\u00B7";
}

/// The engine may place an "I" that is only a stroke right beside it.
static void FindStroke(CReadWord& word) {
    const CPix pixels = Cut(word.ink, word.rect);
    if (pixels != nullptr && GetBlackShare(pixels.get()) == 0 && word.letters.size() == 1 &&
        word.letters[0].IsOneOf(u"I|l1")) {
        word.rect = Widened(word.rect, static_cast<int32_t>(word.smallLetterHeight / 4), 0);
        word.letters[0].found.rect = word.rect;
    }
}

void CTextReader::AddWord(const CReadPlace& place, const CSpacing& spacing, TextLayout::CRecognizedText& text) const {
    CReadWord word = ReadWord(place);
    const bool isFirst = place.IsAtBeginningOf(RIL_TEXTLINE);
    const bool isLast = !word.letters.empty() && IsLastBeforeMarks(place);
    if (word.letters.empty() ||
        (IsSpeck(word, isFirst, isLast, spacing.pitch > 0) && FindMarkAtEnd(text, word.rect, signs.marks) == nullptr)) {
        return;
    }
    if (const VObj::COptional<CReadLetter> box = TakeUnreadBox(word, signs.boxes)) {
        AddSeenWord({*box}, place, text);
    }
    FindStroke(word);
    if (const CPix pixels = Cut(ink, word.rect)) {
        if (GetBlackShare(pixels.get()) == 0) {
            return;  // in the gap behind a bullet the engine may see a dash that isn't there
        }
        word.look.stem = MeasureStem(pixels.get());
    }
    CorrectWord(word, spacing.pitch > 0);
    const bool areOthers = text.text.find_first_of(u"\u00B7\u2022") != text.text.npos;
    if (IsDot(word) && !areOthers && (isLast || (isFirst && signs.bullets.empty()))) {
        return;  // it divides nothing: a speck
    }
    RestoreBoxes(word, signs.boxes);
    RestoreKnownWord(word, dictionary);
    if (!runsDownwards) {
        StandOnLine(word);
    }
    RestoreMarks(word, signs.marks);
    if (word.letters.back().found.rect.left >= word.rect.right) {
        AddSignBehindMarks(word);
    }
    AddInitial(place, word, text);
    TellInches(word, text);
    word.look.slant = MeasureSlant(word);
    word.look.feet = MeasureFeet(word);
    const bool isJoined =
        params.flags.Has(Recognizer::TRecognizerFlag::OneWordPerLine) || BelongsToLastWord(word, place, spacing, text);
    for (std::size_t begin = 0, end = 0; begin < word.letters.size(); begin = end) {
        do {
            ++end;
        } while (end < word.letters.size() && !IsCutBefore(word, end, spacing));
        text.AddWord(GetLanguage(place), !isJoined || begin > 0);
        text.words.back().look = word.look;
        AddLetters(std::span(word.letters).subspan(begin, end - begin), text);
        text.wordConfidences.emplace_back(text.words.back().begin, static_cast<int32_t>(place.Confidence(RIL_WORD)));
    }
    if (word.isKnown) {
        text.knownWords.push_back(text.words.back().begin);
    }
}

const VObj::CUnicodeString& CTextReader::GetLanguage(const CReadPlace& place) const {
    const char* const model = place.WordRecognitionLanguage();
    const auto found = languages.find(VObj::CString(model != nullptr ? model : ""));
    return found != languages.end() ? found->second : languages.begin()->second;
}

/// To the last word.
void CTextReader::AddLetters(std::span<CReadLetter> letters, TextLayout::CRecognizedText& text) const {
    const VObj::CRect& first = letters[0].found.rect;
    const bool isDash = Width(first) > 2 * Height(first);
    const bool isStar = first.bottom < MiddleOf(text.lines.back().rect).y;  // before a note
    if (letters.size() == 1 && !IsBox(letters[0]) && !isDash && !isStar &&
        text.words.back().begin == text.lines.back().begin && IsBullet(text.words.back().look)) {
        letters[0] = {u"\u2022", {letters[0].found.rect, letters[0].found.confidence, false}, {}};
    }
    VObj::CUnicodeString word;
    for (const CReadLetter& letter : letters) {
        const int32_t position = text.AddChar(letter.text, letter.found);
        word += letter.text;
        if (params.flags.Has(Recognizer::TRecognizerFlag::SaveCharacterVariants)) {
            for (const TextLayout::CReading& other : letter.others) {
                text.AddCharReading(position, other.text, other.quality);
            }
        }
    }
    if (params.flags.Has(Recognizer::TRecognizerFlag::SaveWordVariants)) {
        VObj::CArray<TextLayout::CReading> others;
        std::size_t start = 0;
        for (const CReadLetter& letter : letters) {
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

/// One that the engine didn't read, in the language of a word beside it.
void CTextReader::AddSeenWord(VObj::CArray<CReadLetter> letters, const CReadPlace& place,
                              TextLayout::CRecognizedText& text) const {
    text.AddWord(GetLanguage(place));
    AddLetters(letters, text);
}

/// Whether all there is are two points, one right above the other.
static bool IsColon(const VObj::CArray<VObj::CRect>& shapes) {
    constexpr int32_t least = 3;
    const auto isPoint = [](const VObj::CRect& shape) {
        return std::min(Width(shape), Height(shape)) >= least && std::abs(Width(shape) - Height(shape)) <= 1;
    };
    if (shapes.size() != 2 || !std::ranges::all_of(shapes, isPoint)) {
        return false;
    }
    const int32_t width = Width(shapes.front());
    const int32_t step = std::abs(shapes.front().top - shapes.back().top);
    return std::abs(shapes.front().left - shapes.back().left) <= 1 && std::abs(width - Width(shapes.back())) <= 1 &&
           step > 2 * width && step < 5 * width;
}

/// The engine leaves out a dash, a colon or a bullet that stands alone, as in the cells of what is or isn't sold.
/// Answers whether there is one.
bool CTextReader::AddLoneSign(TextLayout::CRecognizedText& text) const {
    const VObj::CArray<VObj::CRect> shapes = FindShapes(ink);
    if (IsColon(shapes)) {
        const VObj::CRect sign = FrameOf(shapes);
        text.AddLine(sign);
        text.AddWord(languages.begin()->second);
        text.AddChar(u":", {sign, SeenConfidence, false});
        return true;
    }
    if (shapes.size() != 1) {
        return false;
    }
    const VObj::CRect& sign = shapes.front();
    const int32_t width = Width(sign);
    const int32_t height = Height(sign);
    constexpr int32_t least = 6;
    const bool isInCell = width >= least - 1 && width * 3 < pixGetWidth(ink) * 2 && sign.top > width / 2 &&
                          sign.bottom + width / 2 < pixGetHeight(ink);
    const float ownInk = isInCell ? GetBlackShare(Cut(ink, sign).get()) : 0;
    // Of a dash in small print a scan leaves hardly more than a speck, but in the cell's middle.
    const bool isInMiddle =
        std::abs(sign.top + sign.bottom - pixGetHeight(ink)) * 8 < pixGetHeight(ink) && height * 12 < pixGetHeight(ink);
    const bool isLong = width >= least && width >= 2 * height;
    const bool isDash = (isLong && ownInk > (width > 4 * height ? 0.55f : 0.75f)) ||  // thin ones lie askew
                        (isInMiddle && width * 3 >= height * 5 && ownInk > 0.5f);
    const bool isBullet = width >= least && std::abs(width - height) * 6 <= width && ownInk > 0.7f;
    if (isDash || isBullet) {
        text.AddLine(sign);
        text.AddWord(languages.begin()->second);
        const VObj::CUnicodeString bullet = ownInk > 0.9f ? u"\u25A0" : u"\u2022";
        text.AddChar(isBullet ? bullet : width > 4 * height ? u"\u2013" : u"-", {sign, SeenConfidence, false});
    }
    return isDash || isBullet;
}

void CTextReader::TellStars(TextLayout::CRecognizedText& text) const {
    constexpr std::ptrdiff_t fewest = 3;
    constexpr std::ptrdiff_t most = 5;
    constexpr std::ptrdiff_t mostLetters = 4 * most;
    constexpr int32_t least = 6;
    const auto letterCount = std::ranges::count_if(text.text, [](char16_t letter) { return letter > u' '; });
    const auto isOfOtherScript = [](char16_t letter) { return letter >= u'\u0590' && TextLayout::IsLetter(letter); };
    if (letterCount > mostLetters || std::ranges::any_of(text.text, isOfOtherScript)) {
        return;
    }
    VObj::CArray<VObj::CRect> stars = FindShapes(ink);
    std::erase_if(stars, [](const VObj::CRect& shape) { return std::max(Width(shape), Height(shape)) < least; });
    if (std::ssize(stars) < fewest || std::ssize(stars) > most || letterCount == std::ssize(stars)) {
        return;
    }
    std::ranges::sort(stars, {}, &VObj::CRect::left);
    const int32_t close = std::max(Height(stars.front()) / 4, 2);
    const auto isStar = [&](const VObj::CRect& shape) {
        const CPix middle = Cut(ink, Widened(shape, -Width(shape) / 3, -Height(shape) / 3));
        return std::abs(Width(shape) - Height(shape)) <= close && GetBlackShare(Cut(ink, shape).get()) < 0.7f &&
               GetBlackShare(middle.get()) > 0.6f && std::abs(Height(shape) - Height(stars.front())) <= close &&
               std::abs(MiddleOf(shape).y - MiddleOf(stars.front()).y) <= close;
    };
    const auto areClose = [](const VObj::CRect& star, const VObj::CRect& next) {
        return (next.left - star.right) * 2 < Width(star);
    };
    if (std::ranges::all_of(stars, isStar) && std::ranges::adjacent_find(stars, areClose) == stars.end()) {
        text = {};
        text.AddLine(FrameOf(stars));
        // They are much smaller than their font, so that the blanks between them would seem to be wide.
        const int32_t room = stars[1].left - stars[0].right;
        const int32_t own = std::max(room - Height(stars.front()) / 2, 0) / 2;
        for (const VObj::CRect& star : stars) {
            text.AddWord(languages.begin()->second);
            text.AddChar(u"*", {Widened(star, own, 0), SeenConfidence, false});
        }
    }
}

/// The one that stands before the first word of a line.
void CTextReader::AddMarkBefore(const CReadPlace& place, TextLayout::CRecognizedText& text) const {
    if (const CShiftedMark* const mark = FindMarkBefore(GetRect(place, RIL_WORD), GetBaseline(place), signs.marks)) {
        AddSeenWord(GetLetters(*mark), place, text);
    }
}

/// Whether a sign stands in a line, between two places.
static bool StandsBetween(int32_t begin, int32_t end, const VObj::CRect& line, const VObj::CRect& sign) {
    const int32_t middle = MiddleOf(sign).y;
    return sign.left >= begin && sign.right <= end && middle > line.top && middle < line.bottom;
}

/// The one between two places of a line, which begins with it if it stands before all words.
void CTextReader::AddBulletBetween(int32_t begin, int32_t end, const CReadPlace& place,
                                   TextLayout::CRecognizedText& text) const {
    VObj::CRect& line = text.lines.back().rect;
    const auto nearestFirst = signs.bullets | std::views::reverse;
    const auto bullet = std::ranges::find_if(
        nearestFirst, [&](const CSeenBullet& each) { return StandsBetween(begin, end, line, each.rect); });
    if (bullet != nearestFirst.end()) {
        const int32_t width = Width(bullet->rect);
        const VObj::CUnicodeString dash = width > Height(line)           ? u"\u2014"
                                          : width * 5 > 2 * Height(line) ? u"\u2013"
                                                                         : u"-";
        const VObj::CUnicodeString round = bullet->isRing ? u"\u25E6" : u"\u2022";
        line = Joined(line, bullet->rect);
        AddSeenWord({MakeSeenLetter(width > 2 * Height(bullet->rect) ? dash : round, bullet->rect)}, place, text);
    }
}

/// The room behind them is a part of them, as far as it is wider than a blank.
void CTextReader::AddPicturesBetween(int32_t begin, int32_t end, const CReadPlace& place,
                                     TextLayout::CRecognizedText& text) const {
    VObj::CRect& line = text.lines.back().rect;
    const int32_t blank = Height(GetRect(place, RIL_TEXTLINE)) / 4;
    for (const VObj::CRect& picture : signs.pictures) {
        if (StandsBetween(begin, end, line, picture)) {
            int32_t next = end;
            for (const VObj::CRect& other : signs.pictures) {
                next = other.left > picture.right && StandsBetween(begin, end, line, other) ? std::min(next, other.left)
                                                                                            : next;
            }
            const VObj::CRect whole{picture.left, picture.top, std::max(picture.right, next - blank), picture.bottom};
            line = Joined(line, whole);
            AddSeenWord({MakeSeenLetter({&TextLayout::SmallPicture, 1}, whole)}, place, text);
        }
    }
}

void CTextReader::AddPictures(const VObj::CArray<VObj::CRect>& pictures, TextLayout::CRecognizedText& text) const {
    for (const VObj::CRect& picture : pictures) {
        text.AddLine(picture);
        text.AddWord(languages.begin()->second);
        text.AddChar({&TextLayout::SmallPicture, 1}, {picture, SeenConfidence, false});
    }
}

/// To the word that it begins, or as a word of its own, such as "A".
void CTextReader::AddInitial(const CReadPlace& place, CReadWord& word, TextLayout::CRecognizedText& text) const {
    const CInitial* const initial = FindInitialBefore(word.rect, signs.initials);
    if (initial == nullptr) {
        return;
    }
    VObj::CUnicodeString whole(1, initial->letter);
    std::ranges::for_each(word.letters, [&](const CReadLetter& letter) { whole += letter.text; });
    CReadLetter letter = GetLetter(*initial);
    if (word.isKnown && dictionary(whole.substr(0, 1)) && !dictionary(whole)) {
        AddSeenWord({std::move(letter)}, place, text);
    } else {
        word.letters.insert(word.letters.begin(), std::move(letter));
    }
}

/// The one that begins close behind a word, and before the next one.
void CTextReader::AddLeader(const CReadPlace& place, TextLayout::CRecognizedText& text) const {
    if (signs.leaders.empty()) {
        return;
    }
    const VObj::CRect title = GetRect(place, RIL_WORD);
    const int32_t end = FindNextBegin(place).value_or(INT32_MAX);
    const VObj::CRect line = text.lines.back().rect;
    const auto leader = std::ranges::find_if(signs.leaders, [&](const CLeader& each) {
        const VObj::CRect& dot = each.front();
        return dot.left >= title.right && dot.left < end && dot.left - title.right < 3 * Height(line) &&
               dot.top > line.top && dot.bottom < line.bottom + Height(line) / 2;
    });
    if (leader != signs.leaders.end() && !text.words.empty()) {
        text.AddWord(text.languages[static_cast<std::size_t>(text.words.back().language)]);
        for (const VObj::CRect& dot : *leader) {
            text.AddChar(u".", {dot, SeenConfidence, false});
        }
    }
}

/// The line to write on that stands close beside a word, between two places of its line.
void CTextReader::AddBlankBetween(int32_t begin, int32_t end, const CReadPlace& place,
                                  TextLayout::CRecognizedText& text) const {
    if (signs.blanks.empty()) {
        return;
    }
    const VObj::CRect word = GetRect(place, RIL_WORD);
    const int32_t height = Height(text.lines.back().rect);
    const int32_t baseline = GetBaseline(place);
    const auto blank = std::ranges::find_if(signs.blanks, [&](const VObj::CRect& line) {
        return line.left >= begin && line.right <= end &&
               std::max(line.left - word.right, word.left - line.right) < height &&
               line.bottom > baseline - height / 8 && line.top < baseline + height / 2;
    });
    if (blank != signs.blanks.end()) {
        AddBlank(*blank, place, text);
    }
}

/// The boxes to tick between two places of a line, where the engine has seen nothing.
void CTextReader::AddLostBoxes(int32_t begin, int32_t end, const CReadPlace& place,
                               TextLayout::CRecognizedText& text) const {
    const VObj::CRect line = text.lines.back().rect;
    for (const CTickBox& box : signs.boxes) {
        if (StandsBetween(begin, end, line, box.rect)) {
            AddSeenWord({GetLetter(box)}, place, text);
        }
    }
}

void CTextReader::AddArrowsBetween(int32_t begin, int32_t end, const CReadPlace& place,
                                   TextLayout::CRecognizedText& text) const {
    const VObj::CRect line = text.lines.back().rect;
    for (const CReadLetter& arrow : signs.arrows) {
        if (StandsBetween(begin, end, line, arrow.found.rect)) {
            AddSeenWord({arrow}, place, text);
        }
    }
}

/// How wide an underscore is in the font of the last word: as wide as its letters are together.
static int32_t MeasureUnderscore(const TextLayout::CRecognizedText& text, int32_t smallLetterHeight) {
    constexpr int32_t fewest = 3;
    const TextLayout::CRecognizedWord* const last = text.words.empty() ? nullptr : &text.words.back();
    if (last == nullptr || last->end - last->begin < fewest ||
        text.text[static_cast<std::size_t>(last->begin)] == u'_') {  // another line to write on is no letter's height
        return smallLetterHeight;
    }
    const int32_t left = text.chars[static_cast<std::size_t>(last->begin)].rect.left;
    const int32_t right = text.chars[static_cast<std::size_t>(last->end) - 1].rect.right;
    return std::min((right - left) / (last->end - last->begin), GetHeight(text, *last) * 4 / 5);
}

/// As many underscores as the line is long.
void CTextReader::AddBlank(const VObj::CRect& blank, const CReadPlace& place, TextLayout::CRecognizedText& text) const {
    const int32_t own = MeasureUnderscore(text, static_cast<int32_t>(GetSmallLetterHeight(place)));
    const int32_t count = std::max(Width(blank) / std::max(own, Height(blank)), 2);
    text.AddWord(GetLanguage(place));
    for (int32_t i = 0; i < count; ++i) {
        const VObj::CRect rect{blank.left + Width(blank) * i / count, blank.top,
                               blank.left + Width(blank) * (i + 1) / count, blank.bottom};
        text.AddChar(u"_", {rect, SeenConfidence, false});
    }
}

CReadWord CTextReader::ReadWord(const CReadPlace& place) const {
    CReadWord word;
    word.letters = ReadLetters(place);
    word.rect = GetRect(place, RIL_WORD);
    if (runsDownwards) {  // the engine tells wrong places then, but the letters are equally high
        const auto count = static_cast<int32_t>(word.letters.size());
        for (int32_t i = 0; i < count; ++i) {
            VObj::CRect& letter = word.letters[static_cast<std::size_t>(i)].found.rect;
            letter = word.rect;
            letter.top += Height(word.rect) * i / count;
            letter.bottom = word.rect.top + Height(word.rect) * (i + 1) / count;
        }
    }
    word.ink = ink;
    word.isKnown = place.WordIsFromDictionary();
    word.isAloneInLine = place.IsAtBeginningOf(RIL_TEXTLINE) && !FindNext(place);
    if (const VObj::COptional<CReadPlace> next = FindNext(place)) {
        word.nextBegin = GetRect(*next, RIL_WORD).left;
        const VObj::CUnicodeString text = TakeText(next->GetUTF8Text(RIL_WORD));
        word.isBeforeSmallLetter = !text.empty() && TextLayout::IsSmallLetter(text[0]);
    }
    word.baseline = GetBaseline(place);
    word.smallLetterHeight = GetSmallLetterHeight(place);
    return word;
}

VObj::CArray<CReadLetter> CTextReader::ReadLetters(const CReadPlace& place) const {
    VObj::CArray<CReadLetter> letters;
    CReadPlace symbol(place);
    do {
        CReadLetter letter;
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
        if (!VObj::Trim(own).empty()) {  // it may see a blank in a stroke beside a text
            std::ranges::stable_sort(letter.others, std::ranges::greater(), &TextLayout::CReading::quality);
            letters.push_back(std::move(letter));
        }
    } while (symbol.Next(RIL_SYMBOL) && !symbol.IsAtBeginningOf(RIL_WORD));
    return letters;
}

VObj::CUnicodeString CTextReader::InWantedCase(VObj::CUnicodeString letters) const {
    if (params.caseRecognitionMode == Kavari::TCaseRecognitionMode::SmallCase) {
        return TextLayout::ToSmallLetters(letters);
    }
    if (params.caseRecognitionMode == Kavari::TCaseRecognitionMode::CapitalCase) {
        std::ranges::transform(letters, letters.begin(), TextLayout::ToCapital);
    }
    return letters;
}

}  // namespace Recognition
