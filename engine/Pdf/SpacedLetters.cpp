#include "Pdf/SpacedLetters.h"

#include "Pdf/FontTables.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>
#include <span>

namespace PdfService {

namespace {

using PdfReader::CFont;
using PdfReader::CLetter;

/// 0 for a code that isn't that of one letter.
char32_t GetLetter(const CCodeTable& table, int64_t code) {
    const auto known = table.find(code);
    if (known == table.end()) {
        return table.empty() && code >= ' ' && code < 0x7F ? static_cast<char32_t>(code) : 0;
    }
    const std::string& units = known->second;
    return units.size() != 2
               ? 0
               : static_cast<char32_t>(static_cast<uint8_t>(units[0]) << 8 | static_cast<uint8_t>(units[1]));
}

/// A word's last letter is as wide as its font has it, but for some files that stretch their letters.
class CRoomFinder {
public:
    CRoomFinder(const CLetterWidths& widths, const VObj::CArray<CFont>& pageFonts,
                const VObj::CArray<CLetter>& letters) {
        for (const CFont& font : pageFonts) {
            const auto known = widths.find({font.name, strnlen(font.name, sizeof(font.name))});
            fonts.push_back({font.size, known != widths.end() ? &known->second : nullptr, {}});
        }
        for (const CLetter& letter : letters) {
            if (const double width = letter.endsWord ? GetWidth(letter.font, letter.code) : 0; width > 0) {
                fonts[static_cast<std::size_t>(letter.font)].units.push_back((letter.right - letter.left) / width);
            }
        }
        hasBlanks = std::ranges::any_of(widths, [](const auto& font) { return font.second.contains(U' '); });
        for (COwnFont& font : fonts) {
            std::ranges::nth_element(font.units, font.units.begin() + std::ssize(font.units) / 2);
        }
    }

    float GetSize(const CLetter& letter) const {
        const auto font = static_cast<std::size_t>(letter.font);
        return font < fonts.size() ? fonts[font].size : 0;
    }
    /// Where a letter ends without the room behind it; nothing if the file doesn't tell.
    std::optional<float> FindEnd(const CLetter& letter) const {
        if (letter.endsWord) {
            return letter.right;
        }
        const double width = GetWidth(letter.font, letter.code);
        const double unit = width > 0 ? GetUnit(letter.font) : 0;
        return unit > 0 ? std::optional(letter.left + static_cast<float>(width * unit)) : std::nullopt;
    }
    /// Whether somebody may have typed a blank that is as wide as this. Some programs, but no others, write none into
    /// their files and only leave room for them.
    bool MayBeBlank(const CLetter& behind, float room) const {
        constexpr float leastBlank = 0.2F;
        constexpr float widestBlank = 0.35F;
        constexpr double nearly = 0.01;
        const float size = GetSize(behind);
        if (!hasBlanks) {
            return room > leastBlank * size && room < widestBlank * size;
        }
        const double blank = GetWidth(behind.font, U' ') * GetUnit(behind.font);
        return blank > 0 && std::abs(room - blank) < nearly * size;
    }

private:
    struct COwnFont {
        float size = 0;
        const std::map<char32_t, double>* widths = nullptr;
        /// What a thousandth of its size is, by each letter that tells.
        std::vector<double> units;
    };
    std::vector<COwnFont> fonts;
    bool hasBlanks = false;

    /// 0 if the file doesn't tell, as below.
    double GetWidth(int32_t index, char32_t letter) const {
        const auto font = static_cast<std::size_t>(index);
        if (font >= fonts.size() || fonts[font].widths == nullptr) {
            return 0;
        }
        const auto known = fonts[font].widths->find(letter);
        return known != fonts[font].widths->end() ? known->second : 0;
    }
    double GetUnit(int32_t index) const {
        const std::vector<double>& units = fonts[static_cast<std::size_t>(index)].units;
        return units.empty() ? 0 : units[units.size() / 2];
    }
};

/// What stands on one line in one font.
struct CLine {
    float size = 0;
    std::span<CLetter> letters;
    /// Behind the letters of which the room is known, in parts of the size.
    VObj::CArray<float> insideWords;
    VObj::CArray<float> behindWords;

    /// Whether the page reader has taken most letters for words.
    bool IsInPieces() const { return behindWords.size() > insideWords.size(); }
};

constexpr float LeastSpacing = 0.03F;

/// 0 for none.
float GetMiddle(VObj::CArray<float> rooms) {
    std::ranges::nth_element(rooms, rooms.begin() + std::ssize(rooms) / 2);
    return rooms.empty() ? 0 : rooms[rooms.size() / 2];
}

/// How far the letters of a word stand apart, in parts of their size; 0 if that isn't known.
float GetSpacing(const CLine& line) {
    constexpr std::size_t fewest = 2;
    constexpr std::size_t fewestPieces = 3;
    const float inside = GetMiddle(line.insideWords);
    if (!line.IsInPieces()) {
        return line.insideWords.size() >= fewest ? inside : 0;
    }
    VObj::CArray<float> rooms = line.insideWords;
    rooms.insert(rooms.end(), line.behindWords.begin(), line.behindWords.end());
    const bool areWords = !line.insideWords.empty() && inside < LeastSpacing;
    return areWords || rooms.size() < fewestPieces || line.letters.size() * 2 > (rooms.size() + 1) * 3
               ? 0
               : GetMiddle(std::move(rooms));
}

/// Lists of letters and numbers have blanks between them, and so has what somebody has typed letter by letter: more
/// than that is between the words of a designer.
bool IsTyped(const CRoomFinder& finder, const CLine& line, float spacing) {
    constexpr float leastBlank = 0.12F;
    return std::ranges::all_of(line.letters.first(line.letters.size() - 1), &CLetter::endsWord) &&
           finder.MayBeBlank(line.letters.front(), spacing * line.size) &&
           std::ranges::none_of(line.behindWords, [&](float room) { return room > 2 * spacing + leastBlank; });
}

bool IsList(const CRoomFinder& finder, const CLine& line, float spacing) {
    const auto isLetter = [](const CLetter& letter) {
        constexpr char32_t firstEastAsian = 0x2E80;
        return letter.code >= U'A' && letter.code < firstEastAsian;
    };
    return IsTyped(finder, line, spacing) || std::ranges::is_sorted(line.letters, {}, &CLetter::code) ||
           std::ranges::count_if(line.letters, isLetter) * 2 <= std::ssize(line.letters);
}

bool IsSpaced(const CRoomFinder& finder, const CLine& line, float spacing) {
    constexpr float widest = 0.6F;  // the letters of a calendar's days stand further apart
    return spacing > LeastSpacing && spacing < widest && !(line.IsInPieces() && IsList(finder, line, spacing));
}

/// Between words there is a blank beside the room of two letters.
void Join(const CRoomFinder& finder, const CLine& line, float spacing) {
    constexpr float mostBeside = 0.1F;  // as beside a "1"
    for (std::size_t i = 0; i + 1 < line.letters.size(); ++i) {
        CLetter& letter = line.letters[i];
        const float next = line.letters[i + 1].left;
        letter.right = std::min(letter.right, finder.FindEnd(letter).value_or(next - spacing * line.size));
        if (letter.endsWord && next - letter.right < (1.5F * spacing + mostBeside) * line.size) {
            letter.endsWord = letter.isBeforeBlank = false;
        }
    }
}

}  // namespace

CLetterWidths ReadLetterWidths(QPDFPageObjectHelper page) {
    CLetterWidths widths;
    for (QPDFObjectHandle font : FindFonts(page)) {
        if (!font.isDictionary() || !font.getKey("/BaseFont").isName()) {
            continue;
        }
        const std::optional<CCodeTable> table = ReadTable(font.getKey("/ToUnicode"));
        if (!table && (IsComposite(font) || font.hasKey("/ToUnicode"))) {
            continue;
        }
        const std::string name = font.getKey("/BaseFont").getName().substr(1);
        const std::size_t prefix = name.find('+');  // of a part of a font
        auto& own = widths[prefix == 6 ? name.substr(prefix + 1) : name];
        const CCodeTable letters = table.value_or(CCodeTable());
        for (const auto& [code, width] : ReadWidths(font)) {
            if (const char32_t letter = GetLetter(letters, code); letter != 0) {
                // Several weights may have one name. A font with small capitals has two widths for a letter.
                constexpr double nearly = 40;
                double& known = own.try_emplace(letter, width).first->second;
                known = std::abs(known - width) < nearly ? std::max(known, width) : 0;
            }
        }
    }
    return widths;
}

void JoinSpacedLetters(const CLetterWidths& widths, const VObj::CArray<CFont>& fonts, VObj::CArray<CLetter>& letters) {
    const CRoomFinder finder(widths, fonts, letters);
    for (std::size_t begin = 0, end = 0; begin < letters.size(); begin = end) {
        CLine line{finder.GetSize(letters[begin]), {}, {}, {}};
        for (end = begin + 1; end < letters.size(); ++end) {
            const CLetter& last = letters[end - 1];
            const CLetter& next = letters[end];
            const float gap = next.left - last.right;
            if (last.endsWord && (next.font != last.font || std::abs(next.bottom - last.bottom) > 0.1F * line.size ||
                                  gap <= 0 || gap > 2 * line.size)) {
                break;
            }
            if (const std::optional<float> own = finder.FindEnd(last)) {
                (last.endsWord ? line.behindWords : line.insideWords).push_back((next.left - *own) / line.size);
            }
        }
        line.letters = std::span(letters).subspan(begin, end - begin);
        if (const float spacing = line.size > 0 ? GetSpacing(line) : 0; IsSpaced(finder, line, spacing)) {
            Join(finder, line, spacing);
        }
    }
}

}  // namespace PdfService
