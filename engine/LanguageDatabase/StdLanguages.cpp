#include "LanguageDatabase/StdLanguages.h"
#include "Ocr/LanguageModels.h"

#include <VObj/Modules/ModuleClasses.h>
#include <Wendeq/Languages.h>

#include <algorithm>

namespace Kavari {

namespace {

/// Languages that stand in one text so often that they have a name together.
constexpr struct {
    const char16_t* name;
    const char16_t* members[2];
} Groups[] = {
    {u"Mixed", {u"Russian", u"English"}},
    {u"Norwegian", {u"NorwegianBokmal", u"NorwegianNynorsk"}},
    {u"ChinesePRC+English", {u"ChinesePRC", u"English"}},
    {u"ChineseTaiwan+English", {u"ChineseTaiwan", u"English"}},
    {u"Japanese+English", {u"Japanese", u"English"}},
    {u"Korean+English", {u"Korean", u"English"}},
};

}  // namespace

bool CanRecognize(uint16_t languageId) {
    const VObj::CPtr<Ocr::CLanguageModels> models = VObj::TSingleton<Ocr::CLanguageModels>::GetInstance();
    const Ocr::CLanguageModel* const model = models->FindModel(languageId);
    return model != nullptr && models->IsInstalled(*model);
}

/// English comes first. A user's language is taken only where the user asks for it.
int32_t CSimpleLanguage::GetKind() const {
    return isUserLanguage ? 0 : name == u"English" ? 1 : 2;
}

/// The variants that are the engine's own have the ids from 0x8000 on.
bool CSimpleLanguage::IsCommon() const {
    return id < 0x8000;
}

bool CGroupLanguage::IsAvailable() const {
    return !languageIds.empty() && std::ranges::all_of(languageIds, CanRecognize);
}

VObj::CArray<VObj::CPtr<IStdLanguage>> MakeBuiltInLanguages() {
    VObj::CArray<VObj::CPtr<IStdLanguage>> languages;
    for (const VObj::CUnicodeString& name : Wendeq::Languages::GetValidNames()) {
        if (name != u"User") {  // an id for languages of the user that resemble no other
            languages.push_back(VObj::Make<CSimpleLanguage>(name, Wendeq::Languages::GetId(name), false));
        }
    }
    for (const auto& [name, members] : Groups) {
        CGroupLanguage::Names memberNames(std::begin(members), std::end(members));
        languages.push_back(VObj::Make<CGroupLanguage>(name, std::move(memberNames), false));
    }
    return languages;
}

}  // namespace Kavari
