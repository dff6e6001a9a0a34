#pragma once

#include <Synthesis/Params.h>
#include <TextLayout/ITextStorage.h>

#include <VObj/Modules/ClassRegistry.h>

/// Recognised texts for tests.
namespace Tests {

inline VObj::CGuid IdOf(int number) {
    VObj::CGuid id;
    id.bytes[0] = static_cast<uint8_t>(number);
    return id;
}

/// A line as it could have been read: letters 10 wide and 20 high. Two blanks make a gap of two letters.
struct CSampleLine {
    const char16_t* text;
    int left = 0;
    int top = 0;
    int height = 20;
};

/// A "?" is a doubtful letter.
inline TextLayout::CRecognizedText Recognized(const std::vector<CSampleLine>& lines) {
    TextLayout::CRecognizedText result;
    for (const CSampleLine& line : lines) {
        const VObj::CUnicodeStringView text = line.text;
        const int length = static_cast<int>(text.size());
        result.AddLine({line.left, line.top, line.left + 10 * length, line.top + line.height});
        bool isInWord = false;
        for (int i = 0; i < length; ++i) {
            const char16_t letter = text[static_cast<std::size_t>(i)];
            if (letter != u' ' && !isInWord) {
                result.AddWord(u"English");
            }
            isInWord = letter != u' ';
            if (isInWord) {
                const int left = line.left + 10 * i;
                result.AddChar({&letter, 1}, {{left, line.top, left + 10, line.top + line.height}, 90, letter == u'?'});
            }
        }
    }
    return result;
}

/// A line as it stands in print: letters are as wide and as high as theirs are, and fill it.
struct CPrintedLine {
    const char16_t* text;
    int left = 0;
    int right = 1000;
    int baseline = 0;
    /// Of the font, in pixels.
    int size = 40;
    /// Letters are as high as their font, as the files of digital pages have them.
    bool isDigital = false;
    /// All letters take the same room.
    bool isTyped = false;
};

inline TextLayout::CRecognizedText Printed(const std::vector<CPrintedLine>& lines) {
    const auto isOneOf = [](char16_t letter, VObj::CUnicodeStringView letters) {
        return letters.find(letter) != letters.npos;
    };
    const auto widthOf = [&](char16_t letter, bool isTyped) {
        return isTyped                         ? 0.6
               : isOneOf(letter, u"ijl.,:，")  ? 0.3
               : isOneOf(letter, u"mwMWжшщыю") ? 0.8
               : isOneOf(letter, u" frt")      ? 0.4
               : letter == u'\uFFFC'           ? 3  // the picture of a formula
                                               : 0.5;
    };
    TextLayout::CRecognizedText result;
    for (const CPrintedLine& line : lines) {
        double length = 0;
        for (const char16_t letter : VObj::CUnicodeStringView(line.text)) {
            length += widthOf(letter, line.isTyped);
        }
        result.AddLine({line.left, line.baseline - line.size * 2 / 3, line.right, line.baseline + line.size / 5});
        double left = line.left;
        bool isInWord = false;
        for (const char16_t letter : VObj::CUnicodeStringView(line.text)) {
            const double right = left + widthOf(letter, line.isTyped) * (line.right - line.left) / length;
            if (letter != u' ' && !isInWord) {
                result.AddWord(u"English");
            }
            isInWord = letter != u' ';
            if (isInWord) {
                const int share = line.isDigital ? 90 : isOneOf(letter, u"acemnorsuvwxz") ? 45 : 67;
                const int height = line.size * share / 100;
                const int below = line.isDigital ? line.size / 4 : 0;
                result.AddChar({&letter, 1}, {{static_cast<int>(left) + 1, line.baseline - height,
                                               static_cast<int>(right) - 1, line.baseline + below},
                                              90,
                                              false});
            }
            left = right;
        }
    }
    return result;
}

inline VObj::CPtr<TextLayout::ITextStorage> MakeTextStorage() {
    return VObj::CreateObject<TextLayout::ITextStorage>(u"Text.TextStorage");
}

inline VObj::CPtr<TextLayout::IText> FindText(TextLayout::ITextStorage& storage, int number) {
    return VObj::As<TextLayout::IText>(storage.FindElement(IdOf(number)));
}

/// Paragraphs between bars, lines between slashes; "none" for what is no text.
inline VObj::CString TextOf(TextLayout::ITextStorage& storage, int number) {
    const auto text = FindText(storage, number);
    if (!text) {
        return "none";
    }
    VObj::CUnicodeString joined;
    for (const auto& paragraph : text->GetParagraphs()) {
        joined += (joined.empty() ? u"" : u"|") + paragraph->text;
    }
    std::ranges::replace(joined, u'\n', u'/');
    return VObj::ToUtf8(joined);
}

}  // namespace Tests
