#include "Recognition/Texts/IllegibleLines.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/ReadWord.h"
#include "Recognition/Texts/TextComparison.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

namespace Recognition {

namespace {

/// Of a line or a word.
VObj::CUnicodeStringView GetText(const TextLayout::CRecognizedText& text, const auto& part) {
    return VObj::CUnicodeStringView(text.text).substr(static_cast<std::size_t>(part.begin),
                                                      static_cast<std::size_t>(part.end - part.begin));
}

/// How sure the recogniser is of the words from one place to another, in percent: the longer ones count more, and all
/// beside a word that is sure is sure, too, unless the lines around can't be read. Nothing where it has read none:
/// leaders, boxes and the like are seen.
VObj::COptional<int32_t> MeasureWords(const TextLayout::CRecognizedText& text, int32_t begin, int32_t end,
                                      bool isAmongIllegible) {
    constexpr int32_t sure = 75;
    constexpr int32_t fewestLetters = 3;
    int32_t length = 0;
    int32_t sum = 0;
    for (const auto& [position, confidence] : text.wordConfidences) {
        const TextLayout::CRecognizedWord* const word = text.FindWord(position);
        if (word == nullptr || position < begin || position >= end) {
            continue;
        }
        const VObj::CUnicodeStringView letters = GetText(text, *word);
        const bool isSquare = std::ranges::any_of(letters, TextLayout::IsSquareLetter);
        if (!isAmongIllegible && confidence >= sure &&
            (isSquare || std::ranges::count_if(letters, TextLayout::IsLetter) >= fewestLetters)) {
            return 100;
        }
        length += word->end - word->begin;
        sum += (word->end - word->begin) * confidence;
    }
    return length > 0 ? VObj::COptional<int32_t>(sum / length) : std::nullopt;
}

/// With all of the letters that reach out of it.
VObj::CRect FindWhole(const VObj::CRect& line, PIX* page) {
    const VObj::CRect around = Common(Widened(line, Height(line), Height(line) / 2), BoundsOf(page));
    VObj::CRect whole = line;
    for (const VObj::CRect& shape : FindShapes(Checked(pixConvertTo1(Cut(page, around).get(), 128)).get())) {
        const VObj::CRect letter = Moved(shape, around.left, around.top);
        whole = CoversMost(line, letter) ? Joined(whole, letter) : whole;
    }
    return whole;
}

/// Whether a line is the side of a frame around the others, which was taken for a sign.
bool IsSideOfFrame(const TextLayout::CRecognizedLine& line, PIX* page) {
    const CPix pixels = Cut(page, Common(line.rect, BoundsOf(page)));
    if (line.end - line.begin != 1 || pixels == nullptr || Width(line.rect) < 5 * Height(line.rect)) {
        return false;
    }
    const CNumbers rows(pixCountPixelsByRow(Checked(pixConvertTo1(pixels.get(), 128)).get(), nullptr));
    float most = 0;
    return rows != nullptr && numaGetMax(rows.get(), &most, nullptr) == 0 && 10 * most > 9 * Width(line.rect);
}

/// Nothing when it was stopped.
VObj::COptional<bool> IsIllegible(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedLine& line,
                                  bool isAmongIllegible, PIX* page, const CReadPixels& read) {
    const int32_t legible = isAmongIllegible ? 70 : 60;
    constexpr int32_t hardlyLegible = 25;
    int32_t confidence = MeasureWords(text, line.begin, line.end, isAmongIllegible).value_or(legible);
    const int32_t margin = Height(line.rect) / 6 + 2;
    const CPix pixels = Cut(page, Common(Widened(line.rect, margin, margin), BoundsOf(page)));
    if (confidence >= legible || pixels == nullptr) {
        return false;
    }
    double alike = 0;
    for (const float scale : {1.5f, 0.8f}) {
        const VObj::COptional<TextLayout::CRecognizedText> other =
            read(Checked(pixScale(pixels.get(), scale, scale)).get());
        if (!other) {
            return std::nullopt;
        }
        confidence = std::max(confidence, MeasureWords(*other, 0, other->GetLength(), isAmongIllegible).value_or(0));
        if (confidence >= legible) {
            return false;
        }
        alike = std::max(alike, GetCommonShare(VObj::CUnicodeString(GetText(text, line)), other->text));
    }
    return alike < (confidence < hardlyLegible ? 0.95 : 0.85);
}

/// Whether each line can't be read; nothing when it was stopped. Those beside such a line are mostly of its kind,
/// though one of their words may be legible.
VObj::COptional<VObj::CArray<bool>> FindIllegible(const TextLayout::CRecognizedText& text, PIX* page,
                                                  const CReadPixels& read) {
    VObj::CArray<bool> found(text.lines.size());
    const auto look = [&](std::size_t i, bool isAmongIllegible) {
        const VObj::COptional<bool> isIllegible = IsIllegible(text, text.lines[i], isAmongIllegible, page, read);
        found[i] = isIllegible.value_or(false);
        return isIllegible.has_value();
    };
    for (std::size_t i = 0; i < found.size(); ++i) {
        if (!look(i, false) || (i > 0 && found[i - 1] && !found[i] && !look(i, true))) {
            return std::nullopt;
        }
    }
    for (std::size_t i = found.size(); i > 1; --i) {
        if (found[i - 1] && !found[i - 2] && !look(i - 2, true)) {
            return std::nullopt;
        }
    }
    return found;
}

}  // namespace

bool KeepIllegibleLines(PIX* page, const CReadPixels& read, TextLayout::CRecognizedText& text) {
    const VObj::COptional<VObj::CArray<bool>> illegible = FindIllegible(text, page, read);
    if (!illegible) {
        return false;
    }
    TextLayout::CRecognizedText kept;
    for (std::size_t i = 0; i < illegible->size(); ++i) {
        const TextLayout::CRecognizedLine& line = text.lines[i];
        if (!(*illegible)[i]) {
            AddLine(text, line, kept);
        } else if (IsSideOfFrame(line, page)) {
            continue;
        } else if (const VObj::CRect place = FindWhole(line.rect, page); i > 0 && (*illegible)[i - 1]) {
            kept.lines.back().rect = kept.chars.back().rect = Joined(kept.lines.back().rect, place);
        } else {
            kept.AddLine(place);
            kept.AddWord(text.languages.front());
            kept.AddChar({&TextLayout::SmallPicture, 1}, {place, SeenConfidence, false});
        }
    }
    text = std::move(kept);
    return true;
}

VObj::CRect FindUnreadDrawing(PIX* binary, const VObj::CRect& cell, int32_t resolution) {
    constexpr std::size_t mostParts = 3;  // grain has more
    const int32_t edge = resolution / 40;
    const VObj::CRect inside = Widened(cell, -edge, -edge);
    const CPix ink = Cut(binary, inside);
    VObj::CArray<VObj::CRect> parts = ink ? FindShapes(ink.get()) : VObj::CArray<VObj::CRect>();
    std::erase_if(parts, [&](const VObj::CRect& part) { return std::max(Width(part), Height(part)) < edge; });
    const auto isWhole = [&](const VObj::CRect& part) {  // else it is a line of the table, or reaches beyond it
        return std::min(Width(part), Height(part)) > resolution / 15 &&
               Widened(BoundsOf(ink.get()), -1, -1).IncludesRect(part);
    };
    return parts.empty() || parts.size() > mostParts || !std::ranges::all_of(parts, isWhole)
               ? VObj::CRect()
               : Moved(FrameOf(parts), inside.left, inside.top);
}

}  // namespace Recognition
