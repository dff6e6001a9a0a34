#include "Ocr/LanguageModels.h"

#include <Wendeq/Languages.h>

#include <unistd.h>

#include <algorithm>
#include <cstdlib>

namespace Ocr {

namespace {

constexpr const char* Gothic = "Fraktur";

/// Languages that are not here, as mixtures of others, artificial ones and rare ones, have no model of their own.
constexpr struct {
    const char16_t* language;
    const char* model;
} Models[] = {
    {u"Afrikaans", "afr"},
    {u"Albanian", "sqi"},
    {u"Amharic", "amh"},
    {u"Arabic", "ara"},
    {u"ArmenianEastern", "hye"},
    {u"ArmenianWestern", "hye"},
    {u"Assamese", "asm"},
    {u"Azerbaijani", "aze_cyrl"},
    {u"AzerbaijaniLatin", "aze"},
    {u"Basque", "eus"},
    {u"Belarusian", "bel"},
    {u"Bengali", "ben"},
    {u"Bosnian", "bos"},
    {u"Breton", "bre"},
    {u"Bulgarian", "bul"},
    {u"Burmese", "mya"},
    {u"Catalan", "cat"},
    {u"Cherokee", "chr"},
    {u"Chinese", "chi_sim"},
    {u"ChineseHongKong", "chi_tra"},
    {u"ChineseMacau", "chi_tra"},
    {u"ChinesePRC", "chi_sim"},
    {u"ChineseSingapore", "chi_sim"},
    {u"ChineseTaiwan", "chi_tra"},
    {u"Corsican", "cos"},
    {u"Croatian", "hrv"},
    {u"Czech", "ces"},
    {u"Danish", "dan"},
    {u"Dari", "fas"},
    {u"Divehi", "div"},
    {u"Dutch", "nld"},
    {u"Dzongkha", "dzo"},
    {u"English", "eng"},
    {u"Estonian", "est"},
    {u"Faroese", "fao"},
    {u"Filipino", "fil"},
    {u"Finnish", "fin"},
    {u"French", "fra"},
    {u"Frisian", "fry"},
    {u"Galician", "glg"},
    {u"Georgian", "kat"},
    {u"German", "deu"},
    {u"Greek", "ell"},
    {u"Gujarati", "guj"},
    {u"Hebrew", "heb"},
    {u"Hindi", "hin"},
    {u"Hungarian", "hun"},
    {u"Icelandic", "isl"},
    {u"Indonesian", "ind"},
    {u"Inuktitut", "iku"},
    {u"Irish", "gle"},
    {u"Italian", "ita"},
    {u"Japanese", "jpn"},
    {u"Kannada", "kan"},
    {u"Kazakh", "kaz"},
    {u"Khmer", "khm"},
    {u"Korean", "kor"},
    {u"KoreanHangul", "kor"},
    {u"KoreanJohab", "kor"},
    {u"Kyrgyz", "kir"},
    {u"Lao", "lao"},
    {u"Latin", "lat"},
    {u"Latvian", "lav"},
    {u"LatvianGothic", Gothic},
    {u"Lithuanian", "lit"},
    {u"Luxembourgish", "ltz"},
    {u"Macedonian", "mkd"},
    {u"Malay", "msa"},
    {u"Malayalam", "mal"},
    {u"Maltese", "mlt"},
    {u"Maori", "mri"},
    {u"Marathi", "mar"},
    {u"Mongolian", "mon"},
    {u"Nepali", "nep"},
    {u"NorwegianBokmal", "nor"},
    {u"NorwegianNynorsk", "nor"},
    {u"Occitan", "oci"},
    {u"OldEnglish", Gothic},
    {u"OldFrench", Gothic},
    {u"OldGerman", "frk"},
    {u"OldItalian", "ita_old"},
    {u"OldSpanish", "spa_old"},
    {u"Oriya", "ori"},
    {u"Pashto", "pus"},
    {u"Persian", "fas"},
    {u"Polish", "pol"},
    {u"Portuguese", "por"},
    {u"PortugueseBrazilian", "por"},
    {u"Punjabi", "pan"},
    {u"Quechua", "que"},
    {u"Romanian", "ron"},
    {u"Russian", "rus"},
    {u"Sanskrit", "san"},
    {u"ScottishGaelic", "gla"},
    {u"Serbian", "srp"},
    {u"SerbianLatin", "srp_latn"},
    {u"Sindhi", "snd"},
    {u"Sinhala", "sin"},
    {u"Slovak", "slk"},
    {u"Slovenian", "slv"},
    {u"Spanish", "spa"},
    {u"Swahili", "swa"},
    {u"Swedish", "swe"},
    {u"Syriac", "syr"},
    {u"Tajik", "tgk"},
    {u"Tamil", "tam"},
    {u"Tatar", "tat"},
    {u"Telugu", "tel"},
    {u"Thai", "tha"},
    {u"Tibetan", "bod"},
    {u"Tigrinya", "tir"},
    {u"Turkish", "tur"},
    {u"Ukrainian", "ukr"},
    {u"Urdu", "urd"},
    {u"Uyghur", "uig"},
    {u"Uzbek", "uzb_cyrl"},
    {u"UzbekLatin", "uzb"},
    {u"Vietnamese", "vie"},
    {u"Welsh", "cym"},
    {u"Yiddish", "yid"},
    {u"Yoruba", "yor"},
};

/// "aze_cyrl" comes with "tesseract-ocr-aze-cyrl".
CLanguageModel MakeModel(std::string_view name) {
    VObj::CString package = "tesseract-ocr-" + VObj::CString(name == Gothic ? "script-frak" : name);
    std::ranges::replace(package, '_', '-');
    return {VObj::CString(name), std::move(package)};
}

}  // namespace

CLanguageModels::CLanguageModels() {
    for (const auto& [language, model] : Models) {
        models.emplace(Wendeq::Languages::GetId(language), MakeModel(model));
    }
}

const CLanguageModel* CLanguageModels::FindModel(uint16_t languageId) const {
    const auto found = models.find(languageId);
    return found != models.end() ? &found->second : nullptr;
}

const CLanguageModel& CLanguageModels::GetGothicModel() const {
    return models.at(Wendeq::Languages::GetId(u"LatvianGothic"));
}

bool CLanguageModels::IsInstalled(const CLanguageModel& model) const {
    return access((GetFolder() + "/" + model.name + ".traineddata").c_str(), R_OK) == 0;
}

VObj::CString CLanguageModels::GetFolder() const {
    const char* const chosen = std::getenv("TESSDATA_PREFIX");
    return chosen != nullptr && *chosen != 0 ? chosen : "/usr/share/tesseract-ocr/5/tessdata";
}

}  // namespace Ocr
