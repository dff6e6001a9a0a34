#include <VObj/Base/InterfaceLanguage.h>

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string>
#include <string_view>

namespace VObj {

namespace {

struct CInterfaceLanguage {
    std::string_view locale;
    uint16_t id;
};

/// A country or a script stands only where it makes another language. The place in the table is the language's number.
constexpr CInterfaceLanguage Languages[] = {
    {"af", 0x0436},    {"am", 0x045E},       {"ar", 0x0401},    {"as", 0x044D},    {"az", 0x042C},
    {"ba", 0x046D},    {"be", 0x0423},       {"bg", 0x0402},    {"bn", 0x0445},    {"bo", 0x0451},
    {"br", 0x047E},    {"bs", 0x141A},       {"ca", 0x0403},    {"co", 0x0483},    {"cs", 0x0405},
    {"cy", 0x0452},    {"da", 0x0406},       {"de", 0x0407},    {"dsb", 0x082E},   {"dv", 0x0465},
    {"dz", 0x0C51},    {"el", 0x0408},       {"en", 0x0409},    {"es", 0x0C0A},    {"et", 0x0425},
    {"eu", 0x042D},    {"fa", 0x0429},       {"ff", 0x0467},    {"fi", 0x040B},    {"fil", 0x0464},
    {"fo", 0x0438},    {"fr", 0x040C},       {"fy", 0x0462},    {"ga", 0x083C},    {"gd", 0x0491},
    {"gl", 0x0456},    {"gu", 0x0447},       {"ha", 0x0468},    {"he", 0x040D},    {"hi", 0x0439},
    {"hr", 0x041A},    {"hsb", 0x042E},      {"hu", 0x040E},    {"hy", 0x042B},    {"id", 0x0421},
    {"ig", 0x0470},    {"is", 0x040F},       {"it", 0x0410},    {"iu", 0x045D},    {"iw", 0x040D},
    {"ja", 0x0411},    {"ka", 0x0437},       {"kk", 0x043F},    {"kl", 0x046F},    {"km", 0x0453},
    {"kn", 0x044B},    {"ko", 0x0412},       {"kok", 0x0457},   {"ks", 0x0460},    {"ku", 0x0492},
    {"ky", 0x0440},    {"lb", 0x046E},       {"lo", 0x0454},    {"lt", 0x0427},    {"lv", 0x0426},
    {"mi", 0x0481},    {"mk", 0x042F},       {"ml", 0x044C},    {"mn", 0x0450},    {"mr", 0x044E},
    {"ms", 0x043E},    {"mt", 0x043A},       {"my", 0x0455},    {"nb", 0x0414},    {"ne", 0x0461},
    {"nl", 0x0413},    {"nn", 0x0814},       {"no", 0x0414},    {"nso", 0x046C},   {"oc", 0x0482},
    {"om", 0x0472},    {"or", 0x0448},       {"pa", 0x0446},    {"pl", 0x0415},    {"ps", 0x0463},
    {"pt", 0x0816},    {"pt_BR", 0x0416},    {"quz", 0x046B},   {"ro", 0x0418},    {"ru", 0x0419},
    {"rw", 0x0487},    {"sa", 0x044F},       {"sah", 0x0485},   {"sd", 0x0859},    {"se", 0x043B},
    {"si", 0x045B},    {"sk", 0x041B},       {"sl", 0x0424},    {"so", 0x0477},    {"sq", 0x041C},
    {"sr", 0x0C1A},    {"sr@latin", 0x081A}, {"st", 0x0430},    {"sv", 0x041D},    {"sw", 0x0441},
    {"ta", 0x0449},    {"te", 0x044A},       {"tg", 0x0428},    {"th", 0x041E},    {"ti", 0x0473},
    {"tk", 0x0442},    {"tn", 0x0432},       {"tr", 0x041F},    {"ts", 0x0431},    {"tt", 0x0444},
    {"ug", 0x0480},    {"uk", 0x0422},       {"ur", 0x0420},    {"uz", 0x0443},    {"uz@cyrillic", 0x0843},
    {"ve", 0x0433},    {"vi", 0x042A},       {"wo", 0x0488},    {"xh", 0x0434},    {"yi", 0x043D},
    {"yo", 0x046A},    {"zh", 0x0804},       {"zh_HK", 0x0C04}, {"zh_MO", 0x1404}, {"zh_SG", 0x1004},
    {"zh_TW", 0x0404}, {"zu", 0x0435},
};

/// Such as "sr_RS.UTF-8@latin"; empty when nothing is set.
std::string_view MessagesLocale() {
    for (const char* const variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* const value = std::getenv(variable);
        if (value != nullptr && *value != '\0') {
            return value;
        }
    }
    return {};
}

int32_t FindLanguage(std::string_view locale) {
    const auto* const found = std::ranges::find(Languages, locale, &CInterfaceLanguage::locale);
    return found != std::end(Languages) ? static_cast<int32_t>(found - Languages) : -1;
}

}  // namespace

int32_t GetCurrentLanguageCode() {
    const std::string_view locale = MessagesLocale();
    const std::string country(locale.substr(0, locale.find_first_of(".@")));
    const std::string language = country.substr(0, country.find('_'));
    const std::string script(locale.substr(std::min(locale.find('@'), locale.size())));
    int32_t code = FindLanguage(country);
    for (const std::string& name : {language + script, language}) {
        code = code >= 0 ? code : FindLanguage(name);
    }
    return code;
}

uint16_t GetSystemLanguageIdFromInterfaceCode(int32_t code) {
    return code >= 0 && code < std::ssize(Languages) ? Languages[code].id : 0;
}

}  // namespace VObj
