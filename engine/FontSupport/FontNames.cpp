/*
 * Turns the font names found in PDF files into the names of families, and compares such names.
 * GetFamilyName cuts off what surrounds the family from the outside inwards, then puts spaces
 * between the words that are left. IsSameFamily and HasSmallCapitals work on folded names instead,
 * so spaces and the case of Latin letters do not matter to them. The helpers hold no state, but
 * the order in which they are applied matters.
 */
#include "FontSupport/FontNames.h"

#include <algorithm>

namespace Fonts {

namespace {

/// Names with capitals inside, which are no words of their own.
constexpr VObj::CUnicodeStringView wholeWords[] = {u"AngsanaUPC", u"BatangChe", u"CordiaUPC", u"DejaVu",
                                                   u"FrankRuehl", u"MingLiU",   u"NSimSun",   u"NSimsun",
                                                   u"PMingLiU",   u"SimHei",    u"SimSun"};

// Only the letters of ASCII count, here and in IsSmall; an accented letter is neither capital nor
// small.
constexpr bool IsCapital(char16_t letter) {
    return letter >= u'A' && letter <= u'Z';
}
constexpr bool IsSmall(char16_t letter) {
    return letter >= u'a' && letter <= u'z';
}

/// "TimesNewRomanPSMT" is "TimesNewRoman", and "ArialMS" is "Arial". Some families are only known with their maker.
VObj::CUnicodeStringView WithoutMaker(VObj::CUnicodeStringView name) {
    // These are compared with the end of the name, so "ComicSansMS" keeps its "MS" too.
    constexpr VObj::CUnicodeStringView wholeNames[] = {u"SansMS", u"TrebuchetMS", u"UnicodeMS"};
    if (std::ranges::any_of(wholeNames, [&](auto whole) { return name.ends_with(whole); })) {
        return name;
    }
    // Each mark is tried once, in this order: "TimesNewRomanPSMT" loses "MT" and then "PS". With
    // "PS" first, it would keep it. A name that is nothing but a mark stays, so the result is not
    // empty.
    for (const VObj::CUnicodeStringView maker : {u"MT", u"PS", u"MS"}) {
        if (name.size() > maker.size() && name.ends_with(maker)) {
            name.remove_suffix(maker.size());
        }
    }
    return name;
}

/// "LinuxLibertineOBold" is "LinuxLibertineO".
VObj::CUnicodeStringView WithoutStyle(VObj::CUnicodeStringView name) {
    // The order matters: "BoldItalic" loses "Italic" first and "Bold" after it, and "SemiBold"
    // must come before "Bold", or "Semi" would stay behind.
    for (const VObj::CUnicodeStringView style :
         {u"Regular", u"Italic", u"Oblique", u"SemiBold", u"ExtraBold", u"Bold"}) {
        if (name.size() > style.size() && name.ends_with(style)) {
            name.remove_suffix(style.size());
        }
    }
    return name;
}

/// Whether a word is no part of a family's name: "SemiBold", "MediItal".
bool IsStyle(VObj::CUnicodeStringView word) {
    // Beginnings are enough, so "BoldMT" is a style along with its maker's mark, and "It" covers
    // "Ital" and "Italic".
    constexpr VObj::CUnicodeStringView beginnings[] = {u"Black", u"Bold",  u"Book",  u"Demi", u"Extra", u"Heavy",
                                                       u"It",    u"Light", u"Medi",  u"Norm", u"Obl",   u"Regu",
                                                       u"Roma",  u"Semi",  u"Slant", u"Thin", u"Ultra"};
    return std::ranges::any_of(beginnings, [&](auto beginning) { return word.starts_with(beginning); });
}

/// "MSGothic" and "MS-Gothic" are "MS Gothic", and "EBGaramond08" is "EB Garamond 08".
VObj::CUnicodeString WithSpaces(VObj::CUnicodeStringView name) {
    VObj::CUnicodeString words;
    for (std::size_t i = 0; i < name.size();) {
        const bool isDigit = name[i] >= u'0' && name[i] <= u'9';
        // A capital starts a word after a small letter or before one. In "MSGothic" the S has
        // neither beside it and stays with the M, while the G comes before "o" and gets a space. A
        // digit starts one only after a small letter, so "08" stays together.
        const bool isNewWord =
            i > 0 && ((isDigit && IsSmall(name[i - 1])) ||
                      (IsCapital(name[i]) && (IsSmall(name[i - 1]) || (i + 1 < name.size() && IsSmall(name[i + 1])))));
        // A hyphen has already become a space, which must not be doubled. Since i is above 0,
        // there is a last letter to look at.
        if (isNewWord && words.back() != u' ') {
            words += u' ';
        }
        // A listed word is copied in one step, so its inner capitals are not examined:
        // "DejaVuSans" becomes "DejaVu Sans".
        const auto* const whole =
            std::ranges::find_if(wholeWords, [&](auto word) { return name.substr(i).starts_with(word); });
        const std::size_t length = whole != std::end(wholeWords) ? whole->size() : 1;
        words += name[i] == u'-' ? VObj::CUnicodeStringView(u" ") : name.substr(i, length);
        i += length;
    }
    return words;
}

/// Without spaces and in small letters.
VObj::CUnicodeString Folded(VObj::CUnicodeStringView name) {
    VObj::CUnicodeString folded;
    for (const char16_t letter : name) {
        if (letter != u' ') {
            folded += IsCapital(letter) ? static_cast<char16_t>(letter - u'A' + u'a') : letter;
        }
    }
    return folded;
}

}  // namespace

VObj::CUnicodeString GetFamilyName(VObj::CUnicodeStringView name) {
    constexpr std::size_t prefix = 6;  // of a part of a font
    // PDF files put six letters and a plus sign before the name of an embedded subset.
    if (name.size() > prefix && name[prefix] == u'+') {
        name.remove_prefix(prefix + 1);
    }
    name = VObj::Trim(name.substr(0, name.find(u',')));  // the style follows
    name = name.substr(0, name.find(u"-Identity-"));     // how its letters are encoded
    // A name with spaces is taken to be one that people use, so "Arial Unicode MS" keeps its
    // ending.
    if (name.find(u' ') != name.npos) {
        return VObj::CUnicodeString(name);
    }
    // Styles are cut from the end, one hyphen at a time, until a word is none. "MS-Gothic"
    // therefore stays whole here, and WithSpaces replaces its hyphen.
    for (std::size_t end = name.rfind(u'-'); end != name.npos && IsStyle(name.substr(end + 1));
         end = name.rfind(u'-')) {
        name = name.substr(0, end);
    }
    // The maker goes first because it may hide the style: "ArialBoldMT" becomes "ArialBold" and
    // then "Arial".
    return WithSpaces(WithoutStyle(WithoutMaker(name)));
}

bool IsSameFamily(VObj::CUnicodeStringView a, VObj::CUnicodeStringView b) {
    // Makers are removed before folding, since their marks are recognised in capitals only. A
    // space left behind, as in "Arial MT", disappears in the folding.
    return Folded(WithoutMaker(a)) == Folded(WithoutMaker(b));
}

bool HasSmallCapitals(VObj::CUnicodeStringView fontName) {
    const VObj::CUnicodeString name = Folded(fontName);
    const auto has = [&](VObj::CUnicodeStringView part) { return name.find(part) != name.npos; };
    constexpr VObj::CUnicodeStringView beginnings[] = {u"cmcsc", u"sfcc", u"sfxc", u"sfsc", u"sfoc"};
    // Folding has removed spaces and capitals, so "Small Caps" is found as "smallcap". The mark
    // "-sc" counts only at the end, or "-script" would match as well.
    return has(u"smallcap") || has(u"romancaps") || name.ends_with(u"-sc") ||
           std::ranges::any_of(beginnings, [&](auto beginning) { return name.starts_with(beginning); });
}

}  // namespace Fonts
