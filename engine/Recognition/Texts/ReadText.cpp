#include "Recognition/Texts/ReadText.h"

#include "Recognition/Page/Pix.h"

#include <algorithm>
#include <iterator>
#include <span>

namespace Recognition {

void AddLine(const TextLayout::CRecognizedText& other, const TextLayout::CRecognizedLine& line,
             TextLayout::CRecognizedText& text) {
    const auto isInLine = [&](int32_t position) { return position >= line.begin && position < line.end; };
    const auto begin = static_cast<std::size_t>(line.begin);
    const auto length = static_cast<std::size_t>(line.end - line.begin);
    if (!text.lines.empty()) {
        text.text += u'\n';
        text.chars.emplace_back();
    }
    const int32_t moved = text.GetLength() - line.begin;
    text.text += other.text.substr(begin, length);
    std::ranges::copy(std::span(other.chars).subspan(begin, length), std::back_inserter(text.chars));
    text.lines.push_back({line.begin + moved, line.end + moved, line.rect});
    for (const TextLayout::CRecognizedWord& word : other.words) {
        if (!isInLine(word.begin)) {
            continue;
        }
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
            if (isInLine(reading.position)) {
                (text.readings.*readings).push_back({reading.position + moved, reading.text, reading.quality});
            }
        }
    }
    for (const int32_t word : other.knownWords) {
        if (isInLine(word)) {
            text.knownWords.push_back(word + moved);
        }
    }
    for (const auto& [word, confidence] : other.wordConfidences) {
        if (isInLine(word)) {
            text.wordConfidences.emplace_back(word + moved, confidence);
        }
    }
}

void AddText(const TextLayout::CRecognizedText& other, TextLayout::CRecognizedText& text) {
    std::ranges::for_each(other.lines, [&](const TextLayout::CRecognizedLine& line) { AddLine(other, line, text); });
}

/// Those from one on.
static void MovePositions(TextLayout::CRecognizedText& text, int32_t first, int32_t step) {
    const auto move = [=](int32_t& position) { position += position >= first ? step : 0; };
    const auto moveBoth = [&](auto& each) {
        move(each.begin);
        move(each.end);
    };
    std::ranges::for_each(text.words, moveBoth);
    std::ranges::for_each(text.lines, moveBoth);
    std::ranges::for_each(text.knownWords, move);
    std::ranges::for_each(text.wordConfidences, move, &std::pair<int32_t, int32_t>::first);
    for (const auto readings : {&TextLayout::CReadings::ofChars, &TextLayout::CReadings::ofWords}) {
        std::ranges::for_each(text.readings.*readings, move, &TextLayout::CReading::position);
    }
}

void ReplaceLetters(VObj::CInterval part, VObj::CUnicodeStringView letters, TextLayout::CRecognizedText& text) {
    const auto getLetter = [&](int32_t position) { return text.text[static_cast<std::size_t>(position)]; };
    for (; part.end - part.begin > 1 && letters.size() > 1 && getLetter(part.begin) == letters.front(); ++part.begin) {
        letters.remove_prefix(1);
    }
    for (; part.end - part.begin > 1 && letters.size() > 1 && getLetter(part.end - 1) == letters.back(); --part.end) {
        letters.remove_suffix(1);
    }
    const auto begin = text.chars.begin() + part.begin;
    const auto end = text.chars.begin() + part.end;
    VObj::CRect place = begin->rect;
    std::for_each(begin, end, [&](const TextLayout::CRecognizedChar& each) { place = Joined(place, each.rect); });
    const auto count = static_cast<int32_t>(letters.size());
    VObj::CArray<TextLayout::CRecognizedChar> chars(letters.size(), {place, begin->confidence, true});
    for (int32_t i = 0; i < count; ++i) {
        VObj::CRect& own = chars[static_cast<std::size_t>(i)].rect;
        own.left = place.left + Width(place) * i / count;
        own.right = place.left + Width(place) * (i + 1) / count;
    }
    text.text.replace(static_cast<std::size_t>(part.begin), static_cast<std::size_t>(part.end - part.begin), letters);
    text.chars.insert(text.chars.erase(begin, end), chars.begin(), chars.end());
    std::erase_if(text.readings.ofChars, [&](const TextLayout::CReading& reading) {
        return reading.position >= part.begin && reading.position < part.end;
    });
    MovePositions(text, part.end, count - (part.end - part.begin));
}

void EraseLetter(int32_t position, TextLayout::CRecognizedText& text) {
    text.text.erase(static_cast<std::size_t>(position), 1);
    text.chars.erase(text.chars.begin() + position);
    std::erase_if(text.readings.ofChars,
                  [=](const TextLayout::CReading& reading) { return reading.position == position; });
    MovePositions(text, position + 1, -1);
    std::erase_if(text.words, [](const TextLayout::CRecognizedWord& word) { return word.begin == word.end; });
}

void DivideWord(int32_t position, TextLayout::CRecognizedText& text) {
    text.text.insert(static_cast<std::size_t>(position), 1, u' ');
    text.chars.insert(text.chars.begin() + position, TextLayout::CRecognizedChar());
    MovePositions(text, position, 1);
    const auto first = std::ranges::find_if(text.words, [=](const TextLayout::CRecognizedWord& word) {
        return word.begin < position && position < word.end;
    });
    if (first != text.words.end()) {
        TextLayout::CRecognizedWord second = *first;
        second.begin = position + 1;
        first->end = position;
        text.words.insert(first + 1, second);
    }
}

VObj::CInterval FindBetweenMarks(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedWord& word,
                                 VObj::CUnicodeStringView marks) {
    const auto isMark = [=](char16_t unit) { return marks.find(unit) != marks.npos; };
    const auto begin = text.text.begin() + word.begin;
    const auto end = text.text.begin() + word.end;
    const auto first = std::find_if_not(begin, end, isMark);
    const auto last = std::find_if_not(std::reverse_iterator(end), std::reverse_iterator(first), isMark).base();
    return {static_cast<int32_t>(first - text.text.begin()), static_cast<int32_t>(last - text.text.begin())};
}

double GetConfidence(const TextLayout::CRecognizedText& text) {
    double sum = 0;
    for (const TextLayout::CRecognizedChar& letter : text.chars) {
        sum += letter.confidence;
    }
    return sum / static_cast<double>(std::max(text.chars.size(), std::size_t{1}));
}

double RateUpright(const TextLayout::CRecognizedText& text) {
    constexpr int32_t shortest = 3;
    constexpr double ofKnown = 20;
    int32_t known = 0;
    for (const TextLayout::CRecognizedWord& word : text.words) {
        if (word.end - word.begin >= shortest && std::ranges::binary_search(text.knownWords, word.begin)) {
            known += word.end - word.begin;
        }
    }
    return GetConfidence(text) + ofKnown * known / std::max(text.GetLength(), 1);
}

VObj::CArray<int32_t> GetSureWords(const TextLayout::CRecognizedText& text) {
    constexpr int32_t sure = 97;
    VObj::CArray<int32_t> lengths;
    for (const TextLayout::CRecognizedWord& word : text.words) {
        int32_t length = 0;  // without brackets and the like
        int32_t confidence = 0;
        for (auto i = static_cast<std::size_t>(word.begin); i < static_cast<std::size_t>(word.end); ++i) {
            if (IsLetterOrDigit(text.text[i])) {
                ++length;
                confidence += text.chars[i].confidence;
            }
        }
        if (confidence >= sure * length) {
            lengths.push_back(length);
        }
    }
    return lengths;
}

}  // namespace Recognition
