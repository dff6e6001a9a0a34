/*
 * Answers questions about languages from constant tables: which names and ids exist, which letters
 * a language uses and what stands between its words. Named holds the languages that have a name
 * and a writing, Unnamed further variants that are valid ids, and WrittenLike the ids whose script
 * has to be taken from another row. Searches walk the tables from the front, so the order of rows
 * decides where several would match. Both functions that return character sets go through
 * FindWriting, which settles on one row of Named. Nothing changes at run time, so the functions
 * may be called in whatever order.
 */
#include "Wendeq/Languages.h"

#include <algorithm>
#include <utility>

namespace Wendeq::Languages {

namespace {

/// How a language is written: its letters, and what stands between words besides CommonPunctuators.
struct CWriting {
    // Not explicit, so that a row of Named can give a bare text for its letters, as Filipino does.
    // Rows with punctuators of their own and no shared constant give both texts in braces, as
    // Greek and Spanish do.
    constexpr CWriting(const char16_t* alphabet, const char16_t* punctuation = u"")
        : letters(alphabet), punctuators(punctuation) {}

    // Both texts are in the notation of CCharacterSet and end with a null character. Lookups
    // compare characters exactly, so capitals and small letters have to be listed separately.
    const char16_t* letters;
    const char16_t* punctuators;
};

// The hyphen has to stay in front. There it is followed by "!" and taken as a character, while
// between two others it would join them into a range, as it does for U+2010 to U+2027.
constexpr const char16_t* CommonPunctuators = u"-!\"'(),./:;?[]{}«»\u2010-\u2027‹›";
// The single and the double danda lie in the Devanagari block, but Unicode shares them among the
// scripts of India, so several writings below refer to this one text.
constexpr const char16_t* Danda = u"\u0964\u0965";
// U+30FB counts by itself, since no "-" follows it. The pieces from U+FF01 on leave gaps for the
// full-width digits and letters, which must not separate words.
constexpr const char16_t* EastAsianPunctuators =
    u"\u3001-\u3003\u3008-\u3011\u3014-\u301F\u30FB\uFF01-\uFF0F\uFF1A-\uFF20\uFF3B-\uFF40\uFF5B-\uFF65";

// Scripts that are shared by languages or have no cases, with the unused places between letters.
constexpr CWriting Latin{u"A-Za-z"};
constexpr CWriting Armenian{u"Ա-Ֆա-և", u"՚-՟։֊"};
// Vowel points lie below U+05D0 and are in neither text, so pointed Hebrew contains characters
// that are neither letters nor punctuators here.
constexpr CWriting Hebrew{u"\u05D0-\u05EA\u05EF-\u05F2", u"\u05BE\u05C0\u05C3\u05F3\u05F4"};
// The letters break off at U+065F, before the Arabic digits and the signs U+066A to U+066D, and
// again around U+06D4, the full stop, which is a punctuator.
constexpr CWriting Arabic{u"\u0620-\u065F\u066E-\u06D3\u06D5\u06FA-\u06FC\u06FF",
                          u"\u060C\u061B\u061F\u066A-\u066D\u06D4"};
// The gap after U+0963 holds the two dandas, which are punctuators, and the digits, which belong
// to neither text. The Indic writings from here to Malayalam stop before their digits in the same
// way.
constexpr CWriting Devanagari{u"\u0900-\u0963\u0971-\u097F", Danda};
constexpr CWriting Bengali{u"\u0980-\u09E3\u09F0\u09F1", Danda};
constexpr CWriting Gurmukhi{u"\u0A01-\u0A5E\u0A70-\u0A75", Danda};
constexpr CWriting Gujarati{u"\u0A81-\u0AE3\u0AF9-\u0AFF", Danda};
constexpr CWriting Oriya{u"\u0B01-\u0B63\u0B71", Danda};
constexpr CWriting Tamil{u"\u0B82-\u0BD7", Danda};
constexpr CWriting Telugu{u"\u0C00-\u0C63", Danda};
constexpr CWriting Kannada{u"\u0C80-\u0CE3\u0CF1\u0CF2", Danda};
constexpr CWriting Malayalam{u"\u0D00-\u0D57\u0D5F-\u0D63\u0D7A-\u0D7F", Danda};
constexpr CWriting Sinhala{u"\u0D81-\u0DDF\u0DF2\u0DF3", u"\u0DF4"};
// U+0E2F is cut out of the letters because it is listed as a punctuator; a single range from
// U+0E01 to U+0E3A would put it in both sets.
constexpr CWriting Thai{u"\u0E01-\u0E2E\u0E30-\u0E3A\u0E40-\u0E4E", u"\u0E2F\u0E4F\u0E5A\u0E5B"};
constexpr CWriting Lao{u"\u0E81-\u0ECD\u0EDC-\u0EDF"};
constexpr CWriting Tibetan{u"\u0F00\u0F40-\u0FBC", u"\u0F08-\u0F14\u0F3A-\u0F3D"};
constexpr CWriting Burmese{u"\u1000-\u103F\u1050-\u108F", u"\u104A\u104B"};
constexpr CWriting Ethiopic{u"\u1200-\u135F", u"\u1361-\u1368"};
constexpr CWriting Khmer{u"\u1780-\u17D3", u"\u17D4-\u17DA"};
constexpr CWriting Cherokee{u"\u13A0-\u13FD\uAB70-\uABBF"};
constexpr CWriting Yi{u"\uA000-\uA48C"};
// Whole syllables only: separate jamo and Chinese characters are not letters of this writing.
constexpr CWriting Hangul{u"\uAC00-\uD7A3", EastAsianPunctuators};
constexpr CWriting Ideographs{u"\u3400-\u4DBF\u4E00-\u9FFF", EastAsianPunctuators};
// The katakana skip U+30FB, the middle dot, which EastAsianPunctuators has, and go on at U+30FC,
// the mark for a long vowel, which belongs to words.
constexpr CWriting Japanese{u"\u3005\u3006\u3041-\u3096\u309D\u309E\u30A1-\u30FA\u30FC-\u30FE\u4E00-\u9FFF",
                            EastAsianPunctuators};

struct CLanguage {
    // Must not be 0, which stands for an unknown name in GetId and IsValidName.
    uint16_t id;
    VObj::CUnicodeStringView name;
    CWriting writing;
};

/// The first language of a primary one also tells how its variants are written. Variants from
/// 0x8000 on and the primary language 0x200 are the engine's own.
constexpr CLanguage Named[] = {
    {0x0401, u"Arabic", Arabic},
    {0x0402, u"Bulgarian", u"А-ЪЬЮ-ъьюя"},
    {0x0403, u"Catalan", u"A-Za-z·ÀÇ-ÉÍÏÒÓÚÜàç-éíïòóúü"},
    {0x0004, u"Chinese", Ideographs},
    {0x0404, u"ChineseTaiwan", Ideographs},
    {0x0804, u"ChinesePRC", Ideographs},
    {0x0C04, u"ChineseHongKong", Ideographs},
    {0x1004, u"ChineseSingapore", Ideographs},
    {0x1404, u"ChineseMacau", Ideographs},
    {0x0405, u"Czech", u"A-Za-zÁÉÍÓÚÝáéíóúýČ-ďĚěŇňŘřŠšŤťŮůŽž"},
    {0x0406, u"Danish", u"A-Za-zÅÆØåæø"},
    {0x0407, u"German", u"A-Za-zÄÖÜßäöü"},
    {0x8007, u"OldGerman", u"A-Za-zÄÖÜßäöüſ"},
    {0x0408, u"Greek", {u"ΆΈ-ΊΌΎ-ΡΣ-ώ", u"·"}},
    {0x0409, u"English", Latin},
    {0x8009, u"OldEnglish", u"A-Za-zſ"},
    {0x0C0A, u"Spanish", {u"A-Za-zÁÉÍÑÓÚÜáéíñóúü", u"¡¿"}},
    {0x800A, u"OldSpanish", u"A-Za-zÁÇÉÍÑÓÚÜáçéíñóúüſ"},
    {0x040B, u"Finnish", u"A-Za-zÄÅÖäåöŠšŽž"},
    {0x040C, u"French", u"A-Za-zÀÂÆ-ËÎÏÔÙÛÜàâæ-ëîïôùûüÿŒœŸ"},
    {0x800C, u"OldFrench", u"A-Za-zÀÂÆ-ËÎÏÔÙÛÜàâæ-ëîïôùûüÿŒœŸſ"},
    {0x040D, u"Hebrew", Hebrew},
    {0x040E, u"Hungarian", u"A-PR-VZa-pr-vzÁÉÍÓÖÚÜáéíóöúüŐőŰű"},
    {0x040F, u"Icelandic", u"ABD-PR-VXYabd-pr-vxyÁÆÉÍÐÓÖÚÝÞáæéíðóöúýþ"},
    {0x0410, u"Italian", u"A-Za-zÀÈÉÌÒÓÙàèéìòóù"},
    {0x8010, u"OldItalian", u"A-Za-zÀÈÉÌÒÓÙàèéìòóùſ"},
    {0x0411, u"Japanese", Japanese},
    {0x0412, u"Korean", Hangul},
    {0x0812, u"KoreanJohab", Hangul},
    {0x8012, u"KoreanHangul", Hangul},
    {0x0413, u"Dutch", u"A-Za-zÁÄÉËÍÏÓÖÚÜáäéëíïóöúü"},
    {0x0414, u"NorwegianBokmal", u"A-Za-zÀÅÆÉÒ-ÔØàåæéò-ôø"},
    {0x0814, u"NorwegianNynorsk", u"A-Za-zÀÅÆÉÒ-ÔØàåæéò-ôø"},
    {0x0415, u"Polish", u"A-PR-UWYZa-pr-uwyzÓóĄ-ćĘęŁ-ńŚśŹ-ż"},
    {0x0416, u"PortugueseBrazilian", u"A-Za-zÀ-ÃÇÉÊÍÒ-ÕÚà-ãçéêíò-õú"},
    {0x0816, u"Portuguese", u"A-Za-zÀ-ÃÇÉÊÍÒ-ÕÚà-ãçéêíò-õú"},
    {0x0417, u"Romansh", u"A-Za-zÀÈÉÌÒÙàèéìòù"},
    {0x0418, u"Romanian", u"A-Za-zÂÎâîĂăȘ-ț"},
    {0x0419, u"Russian", u"ЁА-яё"},
    {0x8019, u"RussianOldSpelling", u"ЁІА-яёіѢѣѲѳѴѵ"},
    {0x8419, u"RussianWithAccent", u"ЁА-яё\u0301"},
    {0x041A, u"Croatian", u"A-PR-VZa-pr-vzĆćČčĐđŠšŽž"},
    {0x081A, u"SerbianLatin", u"A-PR-VZa-pr-vzĆćČčĐđŠšŽž"},
    {0x0C1A, u"Serbian", u"ЂЈ-ЋЏ-ИК-Ша-ик-шђј-ћџ"},
    {0x141A, u"Bosnian", u"A-PR-VZa-pr-vzĆćČčĐđŠšŽž"},
    {0x041B, u"Slovak", u"A-Za-zÁÄÉÍÓÔÚÝáäéíóôúýČ-ďĹĺĽľŇňŔŕŠšŤťŽž"},
    {0x041C, u"Albanian", u"A-VX-Za-vx-zÇËçë"},
    {0x041D, u"Swedish", u"A-Za-zÀÄÅÉÖàäåéö"},
    {0x041E, u"Thai", Thai},
    {0x041F, u"Turkish", u"A-PR-VYZa-pr-vyzÇÖÜçöüĞğİıŞş"},
    {0x0420, u"Urdu", Arabic},
    {0x0421, u"Indonesian", Latin},
    {0x0422, u"Ukrainian", u"ʼЄІЇА-ЩЬЮ-щьюяєіїҐґ"},
    {0x0423, u"Belarusian", u"ЁІЎА-ЗЙ-ШЫ-зй-шы-яёіў"},
    {0x0424, u"Slovenian", u"A-PR-VZa-pr-vzČčŠšŽž"},
    {0x0425, u"Estonian", u"A-Za-zÄÕÖÜäõöüŠšŽž"},
    {0x0426, u"Latvian", u"A-PR-VZa-pr-vzĀāČčĒēĢģĪīĶķĻļŅņŠšŪūŽž"},
    {0x8026, u"LatvianGothic", u"A-Za-zſ"},
    {0x0427, u"Lithuanian", u"A-PR-VYZa-pr-vyzĄąČčĖ-ęĮįŠšŪūŲųŽž"},
    {0x0428, u"Tajik", u"ЁА-ХЧШЪЭ-хчшъэ-яёҒғҚқҲҳҶҷӢӣӮӯ"},
    {0x0429, u"Persian", Arabic},
    {0x042A, u"Vietnamese", u"A-EG-IK-VXYa-eg-ik-vxyÀ-ÃÈ-ÊÌÍÒ-ÕÙÚÝà-ãè-êìíò-õùúýĂăĐđĨĩŨũƠơƯưẠ-ỹ"},
    {0x042B, u"ArmenianEastern", Armenian},
    {0x802B, u"ArmenianWestern", Armenian},
    {0x842B, u"ArmenianGrabar", Armenian},
    {0x042C, u"AzerbaijaniLatin", u"A-VX-Za-vx-zÇÖÜçöüĞğİıŞşƏə"},
    {0x082C, u"Azerbaijani", u"ЈА-ХЧШЫа-хчшыјҒғҜҝҮүҸ-һӘәӨө"},
    {0x042D, u"Basque", u"A-Za-zÇÑçñ"},
    {0x042E, u"UpperSorbian", u"A-Za-zÓóĆćČčĚěŁ-ńŘřŠšŽž"},
    {0x082E, u"LowerSorbian", u"A-Za-zÓóĆćČčĚěŁ-ńŔŕŚśŠšŹźŽž"},
    {0x042F, u"Macedonian", u"ЃЅЈ-ЊЌЏ-ИК-Ша-ик-шѓѕј-њќџ"},
    {0x0430, u"Sotho", Latin},
    {0x0431, u"Tsonga", Latin},
    {0x0432, u"Tswana", Latin},
    {0x0433, u"Venda", Latin},
    {0x0434, u"Xhosa", Latin},
    {0x0435, u"Zulu", Latin},
    {0x0436, u"Afrikaans", u"A-Za-zÁÂÈ-ËÎÏÔÖÛáâè-ëîïôöû"},
    {0x0437, u"Georgian", u"ა-ჰᲐ-Ჰ"},
    {0x0438, u"Faroese", u"ABD-PR-VYabd-pr-vyÁÆÍÐÓØÚÝáæíðóøúý"},
    {0x0439, u"Hindi", Devanagari},
    {0x043A, u"Maltese", u"ABD-XZabd-xzÀÈÌÒÙàèìòùĊċĠġĦħŻż"},
    {0x043B, u"Sami", u"A-PR-VZa-pr-vzÁáČčĐđŊŋŠšŦŧŽž"},
    {0x083C, u"Irish", u"A-IL-PR-Ua-il-pr-uÁÉÍÓÚáéíóú"},
    {0x043D, u"Yiddish", Hebrew},
    {0x043E, u"Malay", Latin},
    {0x043F, u"Kazakh", u"ЁІА-яёіҒғҚқҢңҮ-ұҺһӘәӨө"},
    {0x0440, u"Kyrgyz", u"ЁАБГ-УХЧШЪЫЭ-бг-ухчшъыэ-яёҢңҮүӨө"},
    {0x0441, u"Swahili", Latin},
    {0x0442, u"Turkmen", u"ABD-PR-UWYZabd-pr-uwyzÄÇÖÜÝäçöüýŇňŞşŽž"},
    {0x0443, u"UzbekLatin", u"ABD-VX-Zabd-vx-zʼ"},
    {0x0843, u"Uzbek", u"ЁЎА-ХЧШЪЭ-хчшъэ-яёўҒғҚқҲҳ"},
    {0x0444, u"Tatar", u"ЁА-яёҖҗҢңҮүҺһӘәӨө"},
    {0x0445, u"Bengali", Bengali},
    {0x0446, u"Punjabi", Gurmukhi},
    {0x0447, u"Gujarati", Gujarati},
    {0x0448, u"Oriya", Oriya},
    {0x0449, u"Tamil", Tamil},
    {0x044A, u"Telugu", Telugu},
    {0x044B, u"Kannada", Kannada},
    {0x044C, u"Malayalam", Malayalam},
    {0x044D, u"Assamese", Bengali},
    {0x044E, u"Marathi", Devanagari},
    {0x044F, u"Sanskrit", Devanagari},
    {0x0450, u"Mongolian", u"ЁА-яёҮүӨө"},
    {0x0850, u"MongolianTraditional", {u"\u1820-\u1878", u"\u1800-\u180A"}},
    {0x0451, u"Tibetan", Tibetan},
    {0x0C51, u"Dzongkha", Tibetan},
    {0x0452, u"Welsh", u"A-JL-PR-UWYa-jl-pr-uwyÀ-ÂÄÈ-ÏÒ-ÔÖÙ-Ýà-âäè-ïò-ôöù-ýÿŴ-ŸẀ-ẅỲỳ"},
    {0x0453, u"Khmer", Khmer},
    {0x0454, u"Lao", Lao},
    {0x0455, u"Burmese", Burmese},
    {0x0456, u"Galician", u"A-Za-zÁÉÍÏÑÓÚÜáéíïñóúü"},
    {0x0457, u"Konkani", Devanagari},
    {0x0458, u"Manipuri", Bengali},
    {0x0859, u"Sindhi", Arabic},
    {0x045A, u"Syriac", u"\u0710-\u072F\u074D-\u074F"},
    {0x045B, u"Sinhala", Sinhala},
    {0x045C, u"Cherokee", Cherokee},
    {0x045D, u"Inuktitut", u"\u1401-\u167F"},
    {0x085D, u"InuktitutLatin", Latin},
    {0x045E, u"Amharic", Ethiopic},
    {0x085F, u"Tamazight", u"A-NQ-UW-Za-nq-uw-zƐƔɛɣḌḍḤḥṚṛṢṣṬṭ"},
    {0x105F, u"TamazightTifinagh", u"\u2D30-\u2D6F"},
    {0x0460, u"Kashmiri", Arabic},
    {0x0461, u"Nepali", Devanagari},
    {0x0462, u"Frisian", u"A-PR-WYZa-pr-wyzÀ-ÂÄÈ-ËÍÏÓÔÖÚ-Ýà-âäè-ëíïóôöú-ý"},
    {0x0463, u"Pashto", Arabic},
    {0x0464, u"Filipino", u"A-Za-zÑñ"},
    {0x0465, u"Divehi", u"\u0780-\u07B1"},
    {0x0466, u"Bini", Latin},
    {0x0467, u"Fula", u"A-PR-UWYa-pr-uwyÑñŊŋƁƊƳƴɓɗ"},
    {0x0468, u"Hausa", u"A-OR-UWYZa-or-uwyzƁƊƘƙƳƴɓɗʼ"},
    {0x0469, u"Ibibio", Latin},
    {0x046A, u"Yoruba", u"ABD-PR-UWYabd-pr-uwyÀÁÈÉÌÍÒÓÙÚàáèéìíòóùúŃńǸǹḾḿṢṣẸẹỌọ"},
    {0x046B, u"Quechua", u"AHIK-NPQS-UWYahik-npqs-uwyÑñ"},
    {0x046C, u"NorthernSotho", Latin},
    {0x046D, u"Bashkir", u"ЁА-яёҒғҘҙҠҡҢңҪҫҮүҺһӘәӨө"},
    {0x046E, u"Luxembourgish", u"A-Za-zÄÉËäéë"},
    {0x046F, u"Greenlandic", u"A-Za-zÅÆØåæø"},
    {0x0470, u"Igbo", u"ABD-PR-WYZabd-pr-wyzṄṅẸẹỊ-ọỤụ"},
    {0x0471, u"Kanuri", Latin},
    {0x0472, u"Oromo", Latin},
    {0x0473, u"Tigrinya", Ethiopic},
    {0x0474, u"Guarani", u"A-Za-zÃÑÕãñõĨĩŨũẼẽỸỹ"},
    {0x0475, u"Hawaiian", u"AEHIK-PUWaehik-puwĀāĒēĪīŌōŪūʻ"},
    {0x0476, u"Latin", Latin},
    {0x0477, u"Somali", u"B-DF-HJ-NQ-TW-Yb-df-hj-nq-tw-y"},
    {0x0478, u"Yi", Yi},
    {0x0479, u"Papiamento", u"A-Za-zÈÑÒÙÜèñòùü"},
    {0x047A, u"Mapuche", u"A-Za-zÑÜñü"},
    {0x047C, u"Mohawk", Latin},
    {0x047E, u"Breton", u"ABD-PR-Zabd-pr-zÊÑÙêñù"},
    {0x0480, u"Uyghur", Arabic},
    {0x0481, u"Maori", u"AEHIKM-PRTUWaehikm-prtuwĀāĒēĪīŌōŪū"},
    {0x0482, u"Occitan", u"A-Za-zÀÁÇÈÉÍÏÒÓÚÜàáçèéíïòóúü"},
    {0x0483, u"Corsican", u"A-Za-zÀÈÌÒÙàèìòù"},
    {0x0484, u"Alsatian", u"A-Za-zÄÖÜäöü"},
    {0x0485, u"Yakut", u"ЁА-яёҔҕҤҥҮүҺһӨө"},
    {0x0486, u"Kiche", Latin},
    {0x0487, u"Kinyarwanda", Latin},
    {0x0488, u"Wolof", u"A-GI-UW-Ya-gi-uw-yÀÉËÑÓàéëñóŊŋ"},
    {0x048C, u"Dari", Arabic},
    {0x0491, u"ScottishGaelic", u"A-IL-PR-Ua-il-pr-uÀÈÌÒÙàèìòù"},
    {0x0492, u"Kurdish", Arabic},
    {0x0200, u"User", Latin},
};

/// Variants that differ from a named language by the country, the script or the order of sorting.
constexpr uint16_t Unnamed[] = {
    0x0801, 0x0C01, 0x1001, 0x1401, 0x1801, 0x1C01, 0x2001, 0x2401, 0x2801, 0x2C01, 0x3001, 0x3401, 0x3801,
    0x3C01, 0x4001, 0x0803, 0x7804, 0x7C04, 0x0807, 0x0C07, 0x1007, 0x1407, 0x0809, 0x0C09, 0x1009, 0x1409,
    0x1809, 0x1C09, 0x2009, 0x2409, 0x2809, 0x2C09, 0x3009, 0x3409, 0x3809, 0x3C09, 0x4009, 0x4409, 0x4809,
    0x040A, 0x080A, 0x100A, 0x140A, 0x180A, 0x1C0A, 0x200A, 0x240A, 0x280A, 0x2C0A, 0x300A, 0x340A, 0x380A,
    0x3C0A, 0x400A, 0x440A, 0x480A, 0x4C0A, 0x500A, 0x540A, 0x580A, 0x5C0A, 0x080C, 0x0C0C, 0x100C, 0x140C,
    0x180C, 0x1C0C, 0x200C, 0x240C, 0x280C, 0x2C0C, 0x300C, 0x340C, 0x380C, 0x3C0C, 0xE40C, 0x0810, 0x0813,
    0x7814, 0x7C14, 0x0818, 0x0819, 0x101A, 0x181A, 0x1C1A, 0x201A, 0x241A, 0x281A, 0x2C1A, 0x301A, 0x641A,
    0x681A, 0x6C1A, 0x701A, 0x781A, 0x7C1A, 0x081D, 0x0820, 0x7C28, 0x742C, 0x782C, 0x7C2E, 0x0832, 0x083B,
    0x0C3B, 0x103B, 0x143B, 0x183B, 0x1C3B, 0x203B, 0x243B, 0x703B, 0x743B, 0x783B, 0x7C3B, 0x083E, 0x7843,
    0x7C43, 0x0845, 0x0846, 0x0849, 0x0C50, 0x7850, 0x7C50, 0x0851, 0x0459, 0x7C59, 0x7C5C, 0x785D, 0x7C5D,
    0x045F, 0x7C5F, 0x0860, 0x0861, 0x0867, 0x7C67, 0x7C68, 0x086B, 0x0C6B, 0x0873, 0x7C92,
};

/// Those in another script than their language's first variant, and a language in the same one.
constexpr std::pair<uint16_t, uint16_t> WrittenLike[] = {
    {0x1C1A, 0x0C1A}, {0x201A, 0x0C1A}, {0x281A, 0x0C1A}, {0x301A, 0x0C1A}, {0x641A, 0x0C1A}, {0x6C1A, 0x0C1A},
    {0x7C1A, 0x0C1A}, {0x742C, 0x082C}, {0x7843, 0x0843}, {0x0846, 0x0420}, {0x0C50, 0x0850}, {0x7C50, 0x0850},
    {0x0459, 0x0439}, {0x7C5D, 0x085D}, {0x045F, 0x0401}, {0x0860, 0x0439},
};

constexpr uint16_t PrimaryLanguageMask = 0x3FF;

// Keeps the low 10 bits: 0x0409, 0x0809 and 0x8009 all give 0x0009. An id without variant bits,
// such as 0x0200, comes back unchanged.
constexpr uint16_t PrimaryOf(uint16_t id) {
    return id & PrimaryLanguageMask;
}

// Gives the first row that fits, or null. Searches by primary language rely on this: 0x0409 stands
// before 0x8009, so English and not OldEnglish speaks for 0x0009. A new variant therefore goes
// below the row that is to represent its language.
template <class Predicate>
const CLanguage* FindNamed(Predicate predicate) {
    const auto* const found = std::ranges::find_if(Named, predicate);
    return found != std::end(Named) ? found : nullptr;
}

/// The writing of the language itself or of the one that it shares it with; null for none.
const CWriting* FindWriting(uint16_t id) {
    // This table has to be asked first, because the fallback below would choose the wrong script.
    // For example, 0x0846 shares its primary language with Punjabi and would get Gurmukhi, but is
    // sent to 0x0420, Urdu, and so gets Arabic.
    const auto* const like = std::ranges::find(WrittenLike, id, &std::pair<uint16_t, uint16_t>::first);
    const uint16_t written = like != std::end(WrittenLike) ? like->second : id;
    // An exact match comes before the primary language, so that a variant with its own row keeps
    // its own letters: 0x0843 finds the Cyrillic ones of Uzbek, not those of UzbekLatin, which
    // stands above it.
    const CLanguage* language = FindNamed([&](const CLanguage& named) { return named.id == written; });
    if (language == nullptr) {
        // Variants without a row, such as 0x0809, and bare primary ids, such as 0x0009, end up at
        // the first row of their language, here English. The search starts from the id itself and
        // not from its substitute, so the second id of a pair in WrittenLike has to be one in
        // Named. The id need not be valid: 0xFC09 gets English letters too.
        language = FindNamed([&](const CLanguage& named) { return PrimaryOf(named.id) == PrimaryOf(id); });
    }
    // Points into the constant table, so it stays usable as long as the program runs.
    return language != nullptr ? &language->writing : nullptr;
}

}  // namespace

// Compares with the names in Named only; the ids in Unnamed can't be reached by a name.
uint16_t GetId(VObj::CUnicodeStringView name) {
    const CLanguage* const language = FindNamed([&](const CLanguage& named) { return named.name == name; });
    return language != nullptr ? language->id : 0;
}

bool IsValidName(VObj::CUnicodeStringView name) {
    return GetId(name) != 0;
}

// Accepts three kinds of id: a listed variant, a named language, and the bare primary id of a
// named language, such as 0x0009 by way of 0x0409. An entry in Unnamed does not make its primary
// id valid; that takes a row in Named.
bool IsValidId(uint16_t id) {
    return std::ranges::find(Unnamed, id) != std::end(Unnamed) ||
           FindNamed([&](const CLanguage& named) { return named.id == id || PrimaryOf(named.id) == id; }) != nullptr;
}

// Keeps the order of Named, so the names are not sorted.
VObj::CArray<VObj::CUnicodeString> GetValidNames() {
    VObj::CArray<VObj::CUnicodeString> names;
    for (const CLanguage& language : Named) {
        names.emplace_back(language.name);
    }
    return names;
}

// Has to gather the same ids that IsValidId accepts, so a change to the rule there needs one here.
VObj::CArray<uint16_t> GetValidIds() {
    VObj::CArray<uint16_t> ids(std::begin(Unnamed), std::end(Unnamed));
    for (const CLanguage& language : Named) {
        ids.push_back(language.id);
        // Adds many ids repeatedly: 0x0409 and 0x8009 both add 0x0009, and Chinese adds 0x0004
        // twice, since its id is its own primary one.
        ids.push_back(PrimaryOf(language.id));
    }
    // Sorting has to come first, because unique drops only repetitions that are next to each
    // other. It moves the kept ids to the front and returns the leftover tail, which is then
    // erased. Callers get the ids in ascending order.
    std::ranges::sort(ids);
    const auto repeated = std::ranges::unique(ids);
    ids.erase(repeated.begin(), repeated.end());
    return ids;
}

uint16_t GetPrimaryLanguage(uint16_t id) {
    return PrimaryOf(id);
}

// The text turns into a set with an empty second list. An id whose primary language has no row
// gives an empty set, not an error.
CCharacterSet GetAlphabet(uint16_t id) {
    const CWriting* const writing = FindWriting(id);
    return writing != nullptr ? writing->letters : u"";
}

// Joins two lists without building a new text: the common one and that of the writing. Spanish
// thus adds its inverted marks, while an unknown language still gets the common punctuators.
CCharacterSet GetInterwordPunctuators(uint16_t id) {
    const CWriting* const writing = FindWriting(id);
    return {CommonPunctuators, writing != nullptr ? writing->punctuators : u""};
}

}  // namespace Wendeq::Languages
