#include "Pdf/Icons.h"

#include "Pdf/FontTables.h"
#include "Pdf/GlyphNames.h"
#include "Pdf/SignNames.h"

#include <algorithm>
#include <cstring>

namespace PdfService {

namespace {

/// From "!" to "@", and those behind the capitals, the small letters and the codes without characters.
struct CNameRow {
    int64_t first;
    std::string_view names;
};
constexpr CNameRow NamesOfCharacters[] = {
    {'!',
     "exclam quotedbl numbersign dollar percent ampersand quotesingle parenleft parenright asterisk plus comma hyphen "
     "period slash zero one two three four five six seven eight nine colon semicolon less equal greater question at "},
    {'[', "bracketleft backslash bracketright asciicircum underscore grave "},
    {'{', "braceleft bar braceright asciitilde "},
    {0xA0,
     "nbspace exclamdown cent sterling currency yen brokenbar section dieresis copyright ordfeminine guillemotleft "
     "logicalnot sfthyphen registered macron degree plusminus twosuperior threesuperior acute mu paragraph "
     "periodcentered cedilla onesuperior ordmasculine guillemotright onequarter onehalf threequarters questiondown "
     "Agrave Aacute Acircumflex Atilde Adieresis Aring AE Ccedilla Egrave Eacute Ecircumflex Edieresis Igrave Iacute "
     "Icircumflex Idieresis Eth Ntilde Ograve Oacute Ocircumflex Otilde Odieresis multiply Oslash Ugrave Uacute "
     "Ucircumflex Udieresis Yacute Thorn germandbls agrave aacute acircumflex atilde adieresis aring ae ccedilla "
     "egrave eacute ecircumflex edieresis igrave iacute icircumflex idieresis eth ntilde ograve oacute ocircumflex "
     "otilde odieresis divide oslash ugrave uacute ucircumflex udieresis yacute thorn ydieresis "}};

bool IsNameOf(int64_t code, const std::string& name) {
    for (const auto& [first, names] : NamesOfCharacters) {
        const std::size_t place = names.find(name + ' ');
        if (place != names.npos && (place == 0 || names[place - 1] == ' ')) {
            return code == first + std::count(names.begin(), names.begin() + static_cast<std::ptrdiff_t>(place), ' ');
        }
    }
    return false;
}

/// Other names, as "g12" or "C0", tell nothing.
bool IsWord(const std::string& name) {
    constexpr std::size_t shortest = 3;
    return name.size() >= shortest && std::ranges::all_of(name, [](char letter) {
               return letter == '-' || ((letter | 0x20) >= 'a' && (letter | 0x20) <= 'z');
           });
}

/// As the page reader calls a font: "ABCDEF+Name" is a part of the font "Name".
std::string GetNameOfFont(QPDFObjectHandle font) {
    QPDFObjectHandle name = font.getKey("/BaseFont");
    const std::string whole = name.isName() ? name.getName().substr(1) : std::string();
    return whole.find('+') == 6 ? whole.substr(7) : whole;
}

/// Whether a font has nothing but signs. Some don't name them, or call them as the letters of their codes.
bool IsOfIcons(std::string_view font) {
    constexpr std::string_view families[] = {"MarVoSym", "Awesome", "Wingdings", "Webdings", "Emoji", "Icons"};
    return std::ranges::any_of(families, [=](std::string_view family) { return font.find(family) != font.npos; });
}

bool HasNoCharacter(char32_t code) {
    constexpr std::u32string_view bullets = U"\uF0A7\uF0B7";
    const bool isOfLetters = (code >= 0xF6BE && code < 0xF800) || (code >= 0xF8E5 && code < 0xF8FF);  // of other kinds
    const bool isPrivate = (code >= 0xE000 && code < 0xF900) || code >= 0xF0000;
    return isPrivate && !isOfLetters && bullets.find(code) == bullets.npos;
}

/// A word, from one letter to the one behind it.
struct CWordOfLetters {
    std::size_t begin = 0;
    std::size_t end = 0;
};

std::vector<CWordOfLetters> DivideIntoWords(const VObj::CArray<PdfReader::CLetter>& letters) {
    std::vector<CWordOfLetters> words;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        if (i == 0 || letters[i - 1].endsWord) {
            words.push_back({i, i});
        }
        words.back().end = i + 1;
    }
    return words;
}

}  // namespace

CIcons FindIcons(QPDFPageObjectHelper page) {
    CIcons icons;
    for (QPDFObjectHandle font : FindFonts(page)) {
        if (!font.isDictionary() || IsComposite(font)) {
            continue;
        }
        const std::optional<CCodeTable> table = ReadTable(font.getKey("/ToUnicode"));
        for (const auto& [code, name] : ReadGlyphNames(font)) {
            const bool isKnown = (table && table->contains(code)) || !ReadMistakenSign(name).empty();
            if (code != ' ' && !isKnown && IsWord(name) && !IsNameOf(code, name)) {
                icons[GetNameOfFont(font)].insert(static_cast<char32_t>(code));
            }
        }
    }
    return icons;
}

void MarkIcons(const CIcons& icons, const VObj::CArray<PdfReader::CFont>& fonts,
               VObj::CArray<PdfReader::CLetter>& letters) {
    constexpr char32_t firstSign = 0x2000;
    std::vector<const std::set<char32_t>*> codes;
    std::vector<bool> areOfIcons;
    for (const PdfReader::CFont& font : fonts) {
        const std::string name(font.name, strnlen(font.name, sizeof(font.name)));
        const auto own = icons.find(name);
        codes.push_back(own != icons.end() ? &own->second : nullptr);
        areOfIcons.push_back(IsOfIcons(name));
    }
    std::vector<bool> areIcons;
    std::ranges::transform(letters, std::back_inserter(areIcons), [&](const PdfReader::CLetter& letter) {
        const auto font = static_cast<std::size_t>(letter.font);
        const bool isNamed = font < codes.size() && codes[font] != nullptr && codes[font]->contains(letter.code);
        const bool isOfIcons =
            font < codes.size() && areOfIcons[font] && letter.code != U' ' && letter.code < firstSign;
        return HasNoCharacter(letter.code) || isNamed || isOfIcons;
    });
    std::set<int32_t> fontsOfWords;
    for (const auto& [begin, end] : DivideIntoWords(letters)) {
        constexpr std::size_t most = 3;  // of different ones side by side
        for (std::size_t i = begin; i < end; ++i) {
            for (std::size_t other = begin; areIcons[i] && other < end; ++other) {
                const bool isLetter =
                    !areIcons[other] || (end - begin > most && letters[other].code != letters[i].code);
                if (letters[other].font == letters[i].font && isLetter) {
                    fontsOfWords.insert(letters[i].font);
                }
            }
        }
    }
    for (std::size_t i = 0; i < letters.size(); ++i) {
        if (areIcons[i] && !fontsOfWords.contains(letters[i].font)) {
            letters[i].code = FirstIcon | (letters[i].code & 0xFFFF);
            letters[i].endsWord |= i + 1 == letters.size() || !areIcons[i + 1];
            if (i > 0) {
                letters[i - 1].endsWord |= !areIcons[i - 1];
            }
        }
    }
}

}  // namespace PdfService
