#include "Synthesis/ParagraphMeasure.h"

#include "Synthesis/WordLooks.h"
#include "Synthesis/WordWidths.h"

#include <TextLayout/Letters.h>

namespace Synthesis {

using namespace TextLayout;
using DocumentProcessing::ETurn;

namespace {

/// To a page number. Prices have dots before them, too, and one inside.
bool HasLeader(VObj::CUnicodeStringView text) {
    const auto leader = FindLeader(text, 3);
    return leader && text.substr(leader->second).find_first_of(u".,") == text.npos;
}

/// By the language of its first word, where letters alone don't tell it.
VObj::CUnicodeStringView FindLanguage(const CParagraph& paragraph) {
    for (const auto& run : paragraph.places.GetRuns()) {
        const CRecognizedWord* const word =
            run.value.text != nullptr ? run.value.text->FindWord(run.value.position) : nullptr;
        if (word != nullptr) {
            return run.value.text->languages[static_cast<std::size_t>(word->language)];
        }
    }
    return {};
}

/// The font of most letters. It is told by its kind of face, which stays when synthesis gives it an allowed name.
void TakeFileFont(const CParagraph& paragraph, CLetterFacts& letters) {
    std::map<std::tuple<int32_t, EFace, bool, bool>, int32_t> counts;
    std::map<VObj::CUnicodeString, int32_t> nameCounts;
    for (const auto& run : paragraph.params.GetRuns()) {
        const CCharParams& font = run.value;
        counts[{font.size, Fonts::FindFaceOf(font.fontName), font.isBold, font.isItalic}] += run.end - run.begin;
        nameCounts[font.fontName] += run.end - run.begin;
    }
    const auto countOf = [](const auto& entry) { return entry.second; };
    const auto most = std::ranges::max_element(counts, {}, countOf);
    const auto [size, face, isBold, isItalic] = most->first;
    if (size > 0) {
        letters.fileSize = size / 20.0;
        letters.fileFont = std::ranges::max_element(nameCounts, {}, countOf)->first;
        letters.isBoldInFile = isBold;
        letters.isItalicInFile = isItalic;
        letters.face = face;
    }
}

/// Of all words, and of those of small letters, which differ least between fonts. These tell the face where worn print
/// hides it: narrow letters are wide then.
void MeasureWordWidths(const CParagraph& paragraph, double scale, CLetterFacts& letters) {
    double usualWidth = 0;
    constexpr int32_t longWord = 5;
    CWordWidths widths;
    ForEachWord(paragraph, [&](const CRecognizedText& text, const CRecognizedWord& word, int32_t, int32_t) {
        const auto begin = static_cast<std::size_t>(word.begin);
        const auto end = static_cast<std::size_t>(word.end);
        const VObj::CUnicodeStringView own = VObj::CUnicodeStringView(text.text).substr(begin, end - begin);
        const double width = scale * (text.chars[end - 1].rect.right - text.chars[begin].rect.left);
        letters.seen.Add(word.look, std::ranges::count_if(own, [](char16_t unit) { return !IsMark(unit); }));
        letters.width += width;
        usualWidth += TextLayout::GetUsualWidth(own);
        if (word.end - word.begin < longWord ||
            !std::ranges::all_of(own, [](char16_t unit) { return unit >= u'a' && unit <= u'z'; })) {
            return;
        }
        letters.wordWidth += width;
        letters.unitWidths[0] += GetUnitWidth(own, EFace::Serif);
        letters.unitWidths[1] += GetUnitWidth(own, EFace::Sans);
        if (word.look.feet != 0) {
            widths.Add(own, width, word.look.feet);
        }
    });
    letters.width = usualWidth > 0 ? std::max(letters.width / usualWidth, 0.0) : 0;
    letters.signsOfBold = widths.FindSignsOfBold();
    const bool isUnsure =
        letters.face == EFace::Sans || (letters.face == EFace::Monospaced && !letters.havePitch && widths.AreOfPrint());
    if (isUnsure && letters.slant < LeastSlant) {
        letters.face = EFace::Sans;
        letters.signsOfLostFeet = widths.FindSignsOfLostFeet();
    }
}

}  // namespace

VObj::CRect CUprightTexts::Turn(const VObj::CRect& rect) const {
    VObj::CRect turned = rect;
    int32_t width = size.width;
    if (turn == ETurn::Clockwise) {
        turned = {size.height - rect.bottom, rect.left, size.height - rect.top, rect.right};
        width = size.height;
    } else if (turn == ETurn::CounterClockwise) {
        turned = {rect.top, size.width - rect.right, rect.bottom, size.width - rect.left};
        width = size.height;
    } else if (turn == ETurn::UpsideDown) {
        turned = {size.width - rect.right, size.height - rect.bottom, size.width - rect.left, size.height - rect.top};
    }
    return isRightToLeft ? VObj::CRect{width - turned.right, turned.top, width - turned.left, turned.bottom} : turned;
}

const CRecognizedText& CUprightTexts::Get(const std::shared_ptr<const CRecognizedText>& text) {
    if (turn <= ETurn::None && !isRightToLeft) {
        return *text;
    }
    const auto [place, isNew] = changed.try_emplace(text);
    if (isNew) {
        place->second = *text;
        for (CRecognizedChar& found : place->second.chars) {
            found.rect = found.rect.IsEmpty() ? found.rect : Turn(found.rect);
        }
    }
    return place->second;
}

VObj::COptional<CParagraphFacts> CParagraphMeasure::Measure(const CParagraph& paragraph, bool hasFileFonts) const {
    constexpr std::size_t keptLength = 80;
    CParagraphFacts facts;
    CLook look;
    const VObj::CUnicodeStringView text = paragraph.text;
    for (std::size_t begin = 0, end = 0; begin <= text.size(); begin = end + 1) {
        end = static_cast<std::size_t>(std::ranges::find_if(text.substr(begin), IsLineEnd) - text.begin());
        AddLine(paragraph.places.Part(static_cast<int32_t>(begin), static_cast<int32_t>(end)), facts, look);
    }
    if (facts.lines.empty()) {
        return std::nullopt;
    }
    facts.textLeft = FindTextLeft(paragraph, facts);
    CLetterFacts& letters = facts.letters;
    letters.count = look.GetLetterCount();
    letters.face = look.FindFace();
    letters.tellingCount = look.CountTellingLetters(letters.face);
    letters.havePitch = look.HavePitch();
    letters.heights = look.GetHeights();
    letters.heights.small *= scale;
    letters.heights.tall *= scale;
    letters.heights.step *= scale;
    letters.stroke = look.GetStroke() * scale;
    letters.strokeSpread = look.GetStrokeSpread();
    letters.slant = look.GetSlant();
    letters.tellingSlantCount = look.CountTellingSlant();
    letters.hardlySlantedCount = look.CountHardlySlanted();
    letters.script = FindScript(text, FindLanguage(paragraph));
    if (hasFileFonts) {
        TakeFileFont(paragraph, letters);
    } else {
        MeasureWordWidths(paragraph, scale, letters);
        letters.tellingCount = look.CountTellingLetters(letters.face);
        // No face has such low ones: worn print left parts of them, where all are wide enough for the tall ones.
        TextLayout::CLetterHeights& heights = letters.heights;
        heights.small = 2 * heights.small < heights.tall && letters.width > 1.15 * heights.tall ? 0 : heights.small;
    }
    facts.beginning = text.substr(0, keptLength);
    facts.ending = {text.size() > 1 ? text[text.size() - 2] : u'\0', text.back()};
    facts.beginsRaised = BeginsRaised(paragraph, facts);
    facts.hasLeader = facts.lines.size() <= 2 && HasLeader(text);
    facts.isDotted = FindLeaderToCell(text).has_value();
    return facts;
}

double CParagraphMeasure::FindTextLeft(const CParagraph& paragraph, const CParagraphFacts& facts) const {
    const int32_t begin = GetMarkerLength(paragraph.text);
    const CRecognizedPlace place =
        begin > 0 && begin < paragraph.places.GetLength() ? paragraph.places.At(begin) : CRecognizedPlace();
    return place.text != nullptr
               ? texts.Get(place.text).chars[static_cast<std::size_t>(place.position)].rect.left * scale
               : facts.lines.front().left;
}

/// A small letter or number above the line, which is the sign of a footnote.
bool CParagraphMeasure::BeginsRaised(const CParagraph& paragraph, const CParagraphFacts& facts) const {
    const VObj::COptional<VObj::CRect> first = FindFirstRect(paragraph);
    const char16_t unit = paragraph.text.front();
    const bool isSign = TextLayout::IsDigit(unit) || (unit >= u'a' && unit <= u'z');
    return isSign && first && first->bottom * scale < facts.lines.front().baseline - 0.2 * facts.GetSize();
}

void CParagraphMeasure::AddLine(const TRuns<CRecognizedPlace>& places, CParagraphFacts& facts, CLook& look) const {
    CLook line;
    VObj::CRect frame;
    int32_t right = 0;
    for (const auto& run : places.GetRuns()) {
        if (run.value.text == nullptr) {
            continue;
        }
        const CRecognizedText& text = texts.Get(run.value.text);
        const int32_t begin = run.value.position;
        const int32_t end = begin + run.end - run.begin;
        look.Add(text, begin, end);
        line.Add(text, begin, end);
        for (int32_t i = begin; i < end; ++i) {
            Unite(frame, text.chars[static_cast<std::size_t>(i)].rect);
        }
        const auto last = static_cast<std::size_t>(end) - 1;
        right = GetRoomEnd(text.text[last], text.chars[last].rect, line.GetHeights().GetSize(EFace::Serif));
    }
    if (!frame.IsEmpty()) {
        const auto& first = places.GetRuns().front();
        const int32_t begin = first.value.position;
        facts.isRow = facts.lines.empty() && first.value.text != nullptr &&
                      CountWordsBehindGap(texts.Get(first.value.text), begin, begin + first.end - first.begin,
                                          line.GetHeights().GetSize(EFace::Serif)) > 0;
        frame.right = std::max(frame.right, right);
        const int32_t baseline = line.GetBaseline() != 0 ? line.GetBaseline() : frame.bottom;
        facts.lines.push_back(
            {frame.left * scale, frame.top * scale, frame.right * scale, frame.bottom * scale, baseline * scale});
    }
}

}  // namespace Synthesis
