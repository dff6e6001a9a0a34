#pragma once

#include <Kavari/BlockColor.h>

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

#include <algorithm>

/// What recognition has read. Texts are counted in UTF-16 units throughout, and everything that goes with a character
/// has its place. Positions on a page are those of its image.
namespace TextLayout {

/// The form in which a page's texts and a document's styles are stored. Storages say which one theirs is, and pass it
/// to the values that stand in them.
///
///     0  without the looks of words, what somebody formatted by hand, and what synthesis finds out
///     1  without the colours of words
///     2  without what is underlined
///     3  without the feet of letters
///     4  without what is struck out
///     5  without what a network says of the looks of words
constexpr int32_t CurrentTextForm = 6;

struct CRecognizedChar {
    /// Empty for blanks and line ends.
    VObj::CRect rect;
    /// 0 to 100.
    uint8_t confidence = 0;
    /// Whether another reading was nearly as likely.
    bool isDoubtful = false;

    friend auto operator<=>(const CRecognizedChar&, const CRecognizedChar&) = default;
};

/// As the picture shows them, whatever its light and paper made of them; none when nobody has measured them.
struct CWordColors {
    Kavari::CBlockColor ink = Kavari::NoColor;
    Kavari::CBlockColor ground = Kavari::NoColor;

    friend auto operator<=>(const CWordColors&, const CWordColors&) = default;
};

/// What a network says of a word's font, from 1 for no to 100 for yes; all 0 when it wasn't asked.
struct CSeenFont {
    int32_t bold = 0;
    int32_t italic = 0;
    int32_t sans = 0;
    /// Of a typewriter or the like.
    int32_t typed = 0;

    friend auto operator<=>(const CSeenFont&, const CSeenFont&) = default;
};

/// What a word's pixels tell of its font, all 0 when nobody has measured them, of its colours, and whether a line runs
/// below it or through it.
struct CWordLook {
    /// The width of its strokes, in thousandths of the word's height.
    int32_t stem = 0;
    /// In degrees.
    int32_t slant = 0;
    CWordColors colors = {};
    bool isUnderlined = false;
    /// The width of the feet of upright strokes, in hundredths of the strokes: serifs are wider.
    int32_t feet = 0;
    bool isStruckOut = false;
    CSeenFont seen = {};

    friend auto operator<=>(const CWordLook&, const CWordLook&) = default;
};

struct CRecognizedWord {
    int32_t begin = 0;
    int32_t end = 0;
    /// An index into the text's languages.
    int32_t language = 0;
    CWordLook look = {};

    friend auto operator<=>(const CRecognizedWord&, const CRecognizedWord&) = default;
};

struct CRecognizedLine {
    int32_t begin = 0;
    int32_t end = 0;
    VObj::CRect rect;

    friend auto operator<=>(const CRecognizedLine&, const CRecognizedLine&) = default;
};

/// What a page's own file says of a line's letters.
struct CLineFont {
    /// In pixels; 0 where it can't be true.
    double size = 0;
    /// Whether they are bold; nothing where only some are.
    VObj::COptional<bool> isBold;
    /// The same for italics.
    VObj::COptional<bool> isItalic;

    friend auto operator<=>(const CLineFont&, const CLineFont&) = default;
};

/// What else a character or a word may be.
struct CReading {
    /// Where the character or the word begins.
    int32_t position = 0;
    VObj::CUnicodeString text;
    /// 0 to 100.
    uint8_t quality = 0;

    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.Serialize(position, text, quality);
    }
    friend auto operator<=>(const CReading&, const CReading&) = default;
};

/// In the order of their positions; those of one position from the best to the worst.
struct CReadings {
    VObj::CArray<CReading> ofChars;
    VObj::CArray<CReading> ofWords;

    bool IsEmpty() const noexcept { return ofChars.empty() && ofWords.empty(); }
    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.Serialize(ofChars, ofWords);
    }
    friend auto operator<=>(const CReadings&, const CReadings&) = default;
};

/// The text of one block or table cell. The recogniser puts it together from above to below:
///
///     text.AddLine(rect);
///     text.AddWord(u"English");
///     const int32_t position = text.AddChar(u"a", {rect, 97, false});
///     text.AddCharReading(position, u"o", 61);  // if wanted
///     text.AddWordReading(u"on", 40);           // of the last word
///
/// and may then still change rectangles, when the page was turned for reading. In a page's text storage it never
/// changes.
struct CRecognizedText {
    /// That of the block; given by the storage.
    VObj::CGuid id;
    /// A U+000A stands between two lines. What belongs to no word is blank.
    VObj::CUnicodeString text;
    /// One for each unit of the text.
    VObj::CArray<CRecognizedChar> chars;
    VObj::CArray<CRecognizedLine> lines;
    VObj::CArray<CRecognizedWord> words;
    /// By their names in the language database.
    VObj::CArray<VObj::CUnicodeString> languages;
    /// None in a text storage: a page keeps them apart, in its text variants storage, and only if wanted.
    CReadings readings;
    /// Where its lines could stand: as far as other texts of the column go. Empty where nobody knows; none in a text
    /// storage.
    VObj::CRect room;
    /// One for each line, where a file tells them; none in a text storage either.
    VObj::CArray<CLineFont> fonts;
    /// Where the words begin that the recogniser's dictionaries have. None in a text storage either.
    VObj::CArray<int32_t> knownWords;
    /// Where words begin, and how sure the recogniser is of each as a whole, from 0 to 100. None in a text storage.
    VObj::CArray<std::pair<int32_t, int32_t>> wordConfidences;

    void AddLine(const VObj::CRect& rect) {
        if (!lines.empty()) {
            Append(u"\n", {});
        }
        lines.push_back({GetLength(), GetLength(), rect});
    }
    /// A blank stands between two words of a line, unless the writing has none.
    void AddWord(VObj::CUnicodeStringView language, bool isAfterBlank = true) {
        if (isAfterBlank && lines.back().end > lines.back().begin) {
            Append(u" ", {});
            lines.back().end = GetLength();
        }
        const auto known = std::ranges::find(languages, language);
        words.push_back({GetLength(), GetLength(), static_cast<int32_t>(known - languages.begin())});
        if (known == languages.end()) {
            languages.emplace_back(language);
        }
    }
    /// Answers where the character begins.
    int32_t AddChar(VObj::CUnicodeStringView character, const CRecognizedChar& found) {
        const int32_t position = GetLength();
        Append(character, found);
        lines.back().end = words.back().end = GetLength();
        return position;
    }
    void AddCharReading(int32_t position, VObj::CUnicodeStringView reading, uint8_t quality) {
        readings.ofChars.push_back({position, VObj::CUnicodeString(reading), quality});
    }
    void AddWordReading(VObj::CUnicodeStringView reading, uint8_t quality) {
        readings.ofWords.push_back({words.back().begin, VObj::CUnicodeString(reading), quality});
    }

    int32_t GetLength() const noexcept { return static_cast<int32_t>(text.size()); }
    /// The form stands in engine/Text/StoredTexts.cpp; modules of their own have no use for it.
    void Serialize(VObj::CArchive& archive, int32_t form = CurrentTextForm);
    /// The word that a character belongs to; null for a blank.
    const CRecognizedWord* FindWord(int32_t position) const noexcept {
        const auto found = std::ranges::upper_bound(words, position, {}, &CRecognizedWord::end);
        return found != words.end() && found->begin <= position ? &*found : nullptr;
    }

    friend auto operator<=>(const CRecognizedText&, const CRecognizedText&) = default;

private:
    void Append(VObj::CUnicodeStringView characters, const CRecognizedChar& found) {
        text += characters;
        chars.resize(text.size(), found);
    }
};

}  // namespace TextLayout
