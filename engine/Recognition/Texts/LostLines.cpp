#include "Recognition/Texts/LostLines.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

VObj::CArray<int32_t> DivideAtLostLines(PIX* ink, const TextLayout::CRecognizedText& text, int32_t resolution) {
    constexpr int32_t fewestLetters = 4;
    VObj::CArray<VObj::CRect> lines;
    std::ranges::transform(text.lines, std::back_inserter(lines), &TextLayout::CRecognizedLine::rect);
    std::ranges::sort(lines, {}, &VObj::CRect::top);
    const int32_t height = pixGetHeight(ink);
    lines.push_back({0, height, 0, height});
    const VObj::CArray<VObj::CRect> shapes = FindShapes(ink);
    VObj::CArray<int32_t> cuts;
    int32_t above = 0;  // where the lines above end
    for (const VObj::CRect& line : lines) {
        int32_t count = 0;
        int32_t top = height;
        int32_t bottom = 0;
        for (const VObj::CRect& shape : shapes) {
            const bool isLetter = Height(shape) >= LeastLetterHeight(resolution) && Width(shape) < 3 * Height(shape);
            if (isLetter && shape.top >= above && shape.bottom <= line.top) {
                ++count;
                top = std::min(top, shape.top);
                bottom = std::max(bottom, shape.bottom);
            }
        }
        if (count >= fewestLetters && above > 0) {
            cuts.push_back((above + top) / 2);
        }
        if (count >= fewestLetters && line.top < height) {
            cuts.push_back((bottom + line.top) / 2);
        }
        above = std::max(above, line.bottom);
    }
    return cuts;
}

void AddText(const TextLayout::CRecognizedText& other, TextLayout::CRecognizedText& text) {
    if (!text.lines.empty() && !other.lines.empty()) {
        text.text += u'\n';
        text.chars.emplace_back();
    }
    const int32_t moved = text.GetLength();
    text.text += other.text;
    text.chars.insert(text.chars.end(), other.chars.begin(), other.chars.end());
    for (const TextLayout::CRecognizedLine& line : other.lines) {
        text.lines.push_back({line.begin + moved, line.end + moved, line.rect});
    }
    for (const TextLayout::CRecognizedWord& word : other.words) {
        const VObj::CUnicodeString& language = other.languages[static_cast<std::size_t>(word.language)];
        const auto known = std::ranges::find(text.languages, language);
        const auto index = static_cast<int32_t>(known - text.languages.begin());
        if (known == text.languages.end()) {
            text.languages.push_back(language);
        }
        text.words.push_back({word.begin + moved, word.end + moved, index, word.look});
    }
    for (const auto readings : {&TextLayout::CReadings::ofChars, &TextLayout::CReadings::ofWords}) {
        for (const TextLayout::CReading& reading : other.readings.*readings) {
            (text.readings.*readings).push_back({reading.position + moved, reading.text, reading.quality});
        }
    }
    for (const int32_t word : other.knownWords) {
        text.knownWords.push_back(word + moved);
    }
}

}  // namespace Recognition
