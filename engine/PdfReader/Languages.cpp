#include "Languages.h"

#include <cld2/public/compact_lang_det.h>

#include <algorithm>
#include <iterator>

namespace PdfReader {

namespace {

struct CKnownLanguage {
    CLD2::Language language;
    uint16_t id;
};

/// The engine's ids. Languages that it can't read are left out.
constexpr CKnownLanguage Known[] = {
    {CLD2::ENGLISH, 0x0409},       {CLD2::DANISH, 0x0406},     {CLD2::DUTCH, 0x0413},      {CLD2::FINNISH, 0x040B},
    {CLD2::FRENCH, 0x040C},        {CLD2::GERMAN, 0x0407},     {CLD2::HEBREW, 0x040D},     {CLD2::ITALIAN, 0x0410},
    {CLD2::JAPANESE, 0x0411},      {CLD2::KOREAN, 0x0412},     {CLD2::NORWEGIAN, 0x0414},  {CLD2::POLISH, 0x0415},
    {CLD2::PORTUGUESE, 0x0816},    {CLD2::RUSSIAN, 0x0419},    {CLD2::SPANISH, 0x0C0A},    {CLD2::SWEDISH, 0x041D},
    {CLD2::CHINESE, 0x0804},       {CLD2::CHINESE_T, 0x0404},  {CLD2::CZECH, 0x0405},      {CLD2::GREEK, 0x0408},
    {CLD2::ICELANDIC, 0x040F},     {CLD2::LATVIAN, 0x0426},    {CLD2::LITHUANIAN, 0x0427}, {CLD2::ROMANIAN, 0x0418},
    {CLD2::HUNGARIAN, 0x040E},     {CLD2::ESTONIAN, 0x0425},   {CLD2::BULGARIAN, 0x0402},  {CLD2::CROATIAN, 0x041A},
    {CLD2::SERBIAN, 0x0C1A},       {CLD2::IRISH, 0x083C},      {CLD2::GALICIAN, 0x0456},   {CLD2::TAGALOG, 0x0464},
    {CLD2::TURKISH, 0x041F},       {CLD2::UKRAINIAN, 0x0422},  {CLD2::HINDI, 0x0439},      {CLD2::MACEDONIAN, 0x042F},
    {CLD2::BENGALI, 0x0445},       {CLD2::INDONESIAN, 0x0421}, {CLD2::LATIN, 0x0476},      {CLD2::MALAY, 0x043E},
    {CLD2::MALAYALAM, 0x044C},     {CLD2::WELSH, 0x0452},      {CLD2::NEPALI, 0x0461},     {CLD2::TELUGU, 0x044A},
    {CLD2::ALBANIAN, 0x041C},      {CLD2::TAMIL, 0x0449},      {CLD2::BELARUSIAN, 0x0423}, {CLD2::OCCITAN, 0x0482},
    {CLD2::URDU, 0x0420},          {CLD2::GUJARATI, 0x0447},   {CLD2::THAI, 0x041E},       {CLD2::ARABIC, 0x0401},
    {CLD2::CATALAN, 0x0403},       {CLD2::BASQUE, 0x042D},     {CLD2::KANNADA, 0x044B},    {CLD2::PUNJABI, 0x0446},
    {CLD2::SCOTS_GAELIC, 0x0491},  {CLD2::SWAHILI, 0x0441},    {CLD2::SLOVENIAN, 0x0424},  {CLD2::MARATHI, 0x044E},
    {CLD2::MALTESE, 0x043A},       {CLD2::VIETNAMESE, 0x042A}, {CLD2::FRISIAN, 0x0462},    {CLD2::SLOVAK, 0x041B},
    {CLD2::FAROESE, 0x0438},       {CLD2::UZBEK, 0x0443},      {CLD2::AMHARIC, 0x045E},    {CLD2::AZERBAIJANI, 0x042C},
    {CLD2::GEORGIAN, 0x0437},      {CLD2::PERSIAN, 0x0429},    {CLD2::BOSNIAN, 0x141A},    {CLD2::SINHALESE, 0x045B},
    {CLD2::NORWEGIAN_N, 0x0814},   {CLD2::ARMENIAN, 0x042B},   {CLD2::AFRIKAANS, 0x0436},  {CLD2::KAZAKH, 0x043F},
    {CLD2::LUXEMBOURGISH, 0x046E}, {CLD2::YIDDISH, 0x043D},
};

}  // namespace

std::vector<CLanguage> FindLanguages(const std::string& text) {
    constexpr int most = 3;
    CLD2::Language found[most];
    int percents[most];
    int size = 0;
    bool isReliable = false;
    CLD2::DetectLanguageSummary(text.data(), static_cast<int>(text.size()), true, found, percents, &size, &isReliable);
    std::vector<CLanguage> languages;
    for (int i = 0; i < most; ++i) {
        const auto* const known = std::ranges::find(Known, found[i], &CKnownLanguage::language);
        if (known != std::end(Known) && percents[i] > 0) {
            languages.push_back({known->id, static_cast<int32_t>(int64_t{size} * percents[i] / 100)});
        }
    }
    return languages;
}

}  // namespace PdfReader
