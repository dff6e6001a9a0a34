#include "OcrExport/Page/ParagraphReading.h"

#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/LetterSpacing.h"

#include <TextLayout/ITextVariantsStorage.h>

#include <algorithm>
#include <cmath>

namespace OcrExport {

using TextLayout::Blanks;
using TextLayout::CPlacedText;
using TextLayout::CRecognizedChar;
using VObj::CRect;

namespace {

/// Of two middle values the lesser one.
template <class T>
T Median(VObj::CArray<T> values) {
    const auto middle = values.begin() + (std::ssize(values) - 1) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

/// How high a character is seen upright, in parts of its font's size; 0 for one that tells nothing.
double GetHeightOf(char16_t unit) {
    constexpr VObj::CUnicodeStringView small = u"acemnorsuvwxz";
    constexpr VObj::CUnicodeStringView tall = u"bdfhklABCDEFGHIKLMNOPRSTUVWXYZ0123456789";
    constexpr double smallHeight = 0.48;
    constexpr double tallHeight = 0.71;
    return tall.find(unit) != tall.npos ? tallHeight : small.find(unit) != small.npos ? smallHeight : 0;
}

/// Lines on a page that is not quite straight rise or fall; so each word stands on a baseline of its own.
class CLineMeasure {
public:
    CLineMeasure(const CLine& measured, bool isUpright, bool hasFileFonts) : line(measured) {
        const auto heightOf = [&](const CRect& rect) {
            return isUpright ? rect.bottom - rect.top : rect.right - rect.left;
        };
        constexpr double frame = 1.2;
        constexpr double depth = 0.25;
        VObj::CArray<double> sizes;
        for (std::size_t i = 0; i < line.text.size(); ++i) {
            const double part = hasFileFonts ? frame : GetHeightOf(line.text[i]);
            if (part > 0 && !line.chars[i].rect.IsEmpty()) {
                sizes.push_back(heightOf(line.chars[i].rect) / part);
                feet.push_back(line.chars[i].rect);
                feet.back().bottom -= hasFileFonts ? std::lround(depth * sizes.back()) : 0;
            }
        }
        // Other scripts fill their lines.
        size = sizes.empty() ? 0.9 * heightOf(line.rect) : Median(std::move(sizes));
    }

    double GetSize() const { return size; }
    /// From the nearest characters that stand on it.
    int32_t GetBaseline(const CRect& word) const {
        VObj::CArray<int32_t> bottoms;
        for (const CRect& foot : feet) {
            if (foot.left < word.right && word.left < foot.right) {
                bottoms.push_back(foot.bottom);
            }
        }
        if (bottoms.empty()) {
            const auto distance = [&](const CRect& foot) { return std::abs(foot.left - word.left); };
            const auto nearest = std::ranges::min_element(feet, {}, distance);
            return nearest != feet.end() ? nearest->bottom : word.bottom - static_cast<int32_t>(size / 5);
        }
        return Median(std::move(bottoms));
    }

private:
    const CLine& line;
    double size = 0;
    VObj::CArray<CRect> feet;
};

/// The size of text that was never synthesised: that of its letters, in half points.
int32_t GetSize(const CParagraph& read) {
    VObj::CArray<int32_t> sizes;
    std::ranges::transform(read.lines, std::back_inserter(sizes), &CLine::size);
    constexpr int32_t halfPoint = 10;
    return std::max((Median(std::move(sizes)) + halfPoint / 2) / halfPoint * halfPoint, 4 * halfPoint);
}

bool IsBullet(VObj::CUnicodeStringView word) {
    return word.size() == 1 && !TextLayout::IsLetter(word[0]) && !TextLayout::IsDigit(word[0]);
}

/// Files take bullets from fonts of signs, which say nothing of the text behind them: they look like that.
void GiveBulletFontOfText(TextLayout::CParagraph& paragraph) {
    const int32_t length = TextLayout::GetMarkerLength(paragraph.text);
    if (length == 0 || length >= paragraph.GetLength() ||
        !IsBullet(VObj::CUnicodeStringView(paragraph.text).substr(0, paragraph.text.find_first_of(Blanks)))) {
        return;
    }
    const auto others = paragraph.params.Part(length, paragraph.GetLength());
    TextLayout::CCharParams looks = paragraph.params.At(0);
    looks.fontName = others.At(0).fontName;
    looks.size = others.At(0).size;
    paragraph.params = {};
    paragraph.params.Append(length, looks);
    paragraph.params.Append(others);
}

}  // namespace

CParagraph CParagraphReader::Read(const TextLayout::CParagraph& source, const CBlock& block, const CRect& room,
                                  const Export::CTextPosition& place) const {
    CParagraph read;
    read.format = source.format;
    if (!source.text.empty()) {
        TakeStyle(source.params.At(0).style, read);
        if (!IsSynthesised(source.params.At(0)) && IsRightToLeft(source.text)) {
            read.format.alignment = TextLayout::EAlignment::Right;
        }
    }
    CPlacedText visible = FindVisible(PlaceText(source, room));
    GiveBulletFontOfText(visible.paragraph);
    if (!block.IsSideways() && !IsRightToLeft(visible.paragraph.text)) {
        SpaceLetters(visible, block.hasFileFonts, resolution);
    }
    const VObj::CUnicodeString& text = visible.paragraph.text;
    VObj::CArray<std::pair<int32_t, int32_t>> places;
    for (int32_t from = 0; from < visible.paragraph.GetLength();) {
        const auto end =
            static_cast<int32_t>(std::find_if(text.begin() + from, text.end(), TextLayout::IsLineEnd) - text.begin());
        if (CLine line = ReadLine(visible, from, end, block); !line.words.empty()) {
            line.breaksWord = BreaksWord(visible.paragraph, end);
            read.lines.push_back(std::move(line));
            places.emplace_back(from, end);
        }
        from = end + 1;
    }
    if (!read.lines.empty()) {
        const CLooks looks(GetSize(read), rules);
        read.runs = MakeRuns(visible.paragraph, looks, rules, FindChanges(source, block, place));
        read.breaksWord = text.ends_with(LineHyphen);
        for (std::size_t i = 0; i < read.lines.size(); ++i) {
            const auto params = visible.paragraph.params.Part(places[i].first, places[i].second);
            for (const auto& run : params.GetRuns()) {
                const auto letters =
                    VObj::CUnicodeStringView(read.lines[i].text)
                        .substr(static_cast<std::size_t>(run.begin), static_cast<std::size_t>(run.end - run.begin));
                read.lines[i].params.Append(run.end - run.begin, looks.GetShown(run.value, letters));
            }
        }
    }
    return read;
}

CPlacedText CParagraphReader::FindVisible(CPlacedText source) const {
    VObj::CArray<CRect> pictures;
    for (std::size_t i = 0; !rules.keepsSmallPictures && i < source.chars.size(); ++i) {
        if (source.paragraph.text[i] == TextLayout::SmallPicture) {
            pictures.push_back(source.chars[i].rect);
        }
    }
    const auto isGone = [&](const CRect& rect) {
        return IsHidden(rect) || std::ranges::find(pictures, rect) != pictures.end();
    };
    return hiddenTexts.empty() && pictures.empty() ? source : RemoveHidden(source, isGone);
}

/// None for what has no place in a text, and where something is hidden: nobody knows where old texts stood.
VObj::CArray<CParagraphChange> CParagraphReader::FindChanges(const TextLayout::CParagraph& source, const CBlock& block,
                                                             Export::CTextPosition from) const {
    VObj::CArray<CParagraphChange> found;
    if (changes.source == nullptr || from.paragraph < 0 || IsHidden(block.rect)) {
        return found;
    }
    from.page = changes.page;
    from.character = 0;
    Export::CTextPosition to = from;
    to.character = source.GetLength();
    for (const Export::CTrackedChange& change : changes.source->GetTrackedChanges(from, to)) {
        const auto isHere = [&](Export::CTextPosition position) {
            position.character = 0;
            return position == from;
        };
        if (isHere(change.begin) || isHere(change.end)) {
            const int32_t begin = isHere(change.begin) ? std::clamp(change.begin.character, 0, to.character) : 0;
            const int32_t end = isHere(change.end) ? change.end.character : to.character;
            CParagraphChange& own = found.emplace_back();
            own = {begin, std::clamp(end, begin, to.character), isHere(change.begin) ? change.text : u""};
            std::ranges::replace_if(own.oldText, TextLayout::IsLineEnd, u' ');
        }
    }
    std::ranges::stable_sort(found, {}, &CParagraphChange::begin);
    return found;
}

void CParagraphReader::TakeStyle(const VObj::CGuid& id, CParagraph& read) const {
    const auto ofCharacters = styles != nullptr ? styles->FindCharacterStyle(id) : std::nullopt;
    const auto style = ofCharacters ? styles->FindParagraphStyle(ofCharacters->paragraphStyle) : std::nullopt;
    if (style) {
        read.style = style->id;
        read.role = style->role;
        read.level = style->level;
    }
}

CLine CParagraphReader::ReadLine(const CPlacedText& source, int32_t from, int32_t to, const CBlock& block) const {
    CLine line;
    line.text = source.paragraph.text.substr(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from));
    line.chars.assign(source.chars.begin() + from, source.chars.begin() + to);
    if (line.text.ends_with(LineHyphen) && IsSynthesised(source.paragraph.params.At(to - 1))) {
        line.text.back() = u'-';
    }
    for (const CRecognizedChar& character : line.chars) {
        Unite(line.rect, character.rect);
    }
    AddWords(line, block);
    for (CWord& word : line.words) {
        TakeKnowledge(source.paragraph, from, line, word);
    }
    return line;
}

void CParagraphReader::AddWords(CLine& line, const CBlock& block) const {
    using DocumentProcessing::ETurn;
    const bool isUpright = block.turn != ETurn::Clockwise && block.turn != ETurn::CounterClockwise;
    const CLineMeasure measure(line, isUpright, block.hasFileFonts);
    line.size = static_cast<int32_t>(std::lround(measure.GetSize() * 1440 / resolution));
    for (std::size_t at = line.text.find_first_not_of(Blanks); at != line.text.npos;) {
        const std::size_t end = std::min(line.text.find_first_of(Blanks, at), line.text.size());
        CWord& word = line.words.emplace_back();
        word.begin = static_cast<int32_t>(at);
        word.end = static_cast<int32_t>(end);
        int32_t confidence = 0;
        for (std::size_t i = at; i < end; ++i) {
            Unite(word.rect, line.chars[i].rect);
            confidence += line.chars[i].confidence;
        }
        word.confidence = confidence / (word.end - word.begin);
        word.baseline = measure.GetBaseline(word.rect);
        at = line.text.find_first_not_of(Blanks, end);
    }
    if (line.words.size() > 1 && IsBullet(line.GetText(line.words[0]))) {
        line.words[0].baseline = line.words[1].baseline;
    }
}

/// What recognition knows of a word of a line, which begins there in the paragraph.
void CParagraphReader::TakeKnowledge(const TextLayout::CParagraph& source, int32_t lineStart, CLine& line,
                                     CWord& word) const {
    const TextLayout::CRecognizedPlace place = source.places.At(lineStart + word.begin);
    const auto* const known = place.text != nullptr ? place.text->FindWord(place.position) : nullptr;
    if (known != nullptr) {
        word.language = place.text->languages[static_cast<std::size_t>(known->language)];
    }
    for (int32_t i = lineStart + word.begin; i < lineStart + word.end; i = source.params.GetRun(i).end) {
        word.isDoubtful = word.isDoubtful || source.params.GetRun(i).value.isSuspicious;
    }
    if (readings == nullptr || place.text == nullptr) {
        return;
    }
    const TextLayout::CReadings& others = readings->GetReadings(place.text->id);
    const auto take = [&](const VObj::CArray<TextLayout::CReading>& from, int32_t end,
                          VObj::CArray<TextLayout::CReading>& to) {
        using TextLayout::CReading;
        for (auto reading = std::ranges::lower_bound(from, place.position, {}, &CReading::position);
             reading != from.end() && reading->position < end; ++reading) {
            to.push_back({reading->position - place.position + word.begin, reading->text, reading->quality});
        }
    };
    take(others.ofWords, place.position + 1, line.readings.ofWords);
    take(others.ofChars, place.position + word.end - word.begin, line.readings.ofChars);
}

}  // namespace OcrExport
