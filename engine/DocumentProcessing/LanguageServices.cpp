/*
 * Finds out which script the languages to be read are written in, and turns a text of lines, each
 * with a name and a value, into variables of the recogniser. The script of a language follows from
 * the letters of its alphabet, and several languages give one type only if they agree. Run checks
 * a line before it takes it over, and changes the params only after the last one.
 */
#include "DocumentProcessing/LanguageServices.h"

#include <Lorvane/Params.h>
#include <Ocr/IRecognizerSession.h>
#include <VObj/Errors/Exceptions.h>
#include <VObj/Errors/RecognitionErrors.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace DocumentProcessing {

namespace {

using Kavari::TTextGraphicsType;

constexpr uint16_t VietnameseId = 0x042A;

/// The scripts by their first letters and those behind their last ones, in order.
constexpr struct {
    // Greek must stay first: GetScript takes its begin for the border above the Latin letters.
    char16_t begin;
    char16_t end;
    TTextGraphicsType type;
} Scripts[] = {
    {u'\u0370', u'\u0400', TTextGraphicsType::Greek},    {u'\u0400', u'\u0530', TTextGraphicsType::Cyrillic},
    {u'\u0530', u'\u0590', TTextGraphicsType::Armenian}, {u'\u0590', u'\u0600', TTextGraphicsType::Hebrew},
    {u'\u0600', u'\u0700', TTextGraphicsType::Arabic},   {u'\u0980', u'\u0A00', TTextGraphicsType::Bangla},
    {u'\u0E00', u'\u0E80', TTextGraphicsType::Thai},     {u'\u1000', u'\u10A0', TTextGraphicsType::Burmese},
    {u'\u10A0', u'\u1100', TTextGraphicsType::Georgian}, {u'\u3000', u'\u3400', TTextGraphicsType::Japanese},
    {u'\u3400', u'\uA000', TTextGraphicsType::Chinese},  {u'\uAC00', u'\uD7B0', TTextGraphicsType::Korean},
};

/// An alphabet may have Latin letters beside its own.
TTextGraphicsType GetScript(const Kavari::CRecognitionLanguage& language) {
    // The first letter above the Latin ones decides. U+1E00 to U+1EFF are Latin, too, though they
    // lie higher; without the exception, an alphabet with Vietnamese letters from there would come
    // out as Universal.
    const auto own = std::ranges::find_if(language.alphabet, [](char16_t letter) {
        return letter >= Scripts[0].begin && !(letter >= u'\u1E00' && letter < u'\u1F00');
    });
    if (own == language.alphabet.end()) {
        return language.languageId == VietnameseId ? TTextGraphicsType::Vietnamese : TTextGraphicsType::Latin;
    }
    const auto* const script =
        std::ranges::find_if(Scripts, [&](const auto& each) { return *own >= each.begin && *own < each.end; });
    // U+0905, for instance, lies between Arabic and Bangla, in no range of the table.
    return script != std::end(Scripts) ? script->type : TTextGraphicsType::Universal;
}

/// Whether a variable of the recogniser only changes how it reads. Others make it write or read files, open windows for
/// whoever develops it, or load no model, after which reading ends the process.
bool IsHarmless(std::string_view variable) {
    // A part counts anywhere in the name, so that profile is refused because of file, too.
    constexpr std::string_view others[] = {"file",    "write",  "save",  "dump",        "create",     "show",
                                           "display", "editor", "debug", "interactive", "config_only"};
    return std::ranges::none_of(others,
                                [&](std::string_view part) { return variable.find(part) != std::string_view::npos; });
}

}  // namespace

VObj::CArray<int32_t> CLanguageServices::GetTextGraphicsTypes(const Recognizer::CRecognizerParams& params) {
    VObj::CArray<int32_t> types;
    for (const Kavari::CRecognitionLanguage& language : params.languages) {
        types.push_back(static_cast<int32_t>(GetScript(language)));
    }
    return types;
}

int32_t CLanguageServices::ChooseTextGraphicsType(const VObj::CArray<int32_t>& types) {
    // Without languages there is no first type to compare with, and the answer is the same as for
    // mixed scripts.
    const bool isOne = !types.empty() && std::ranges::count(types, types.front()) == std::ssize(types);
    return isOne ? types.front() : Lorvane::UnknownTextGraphics;
}

VObj::CEnumSet<Recognizer::TRecognizerTextType> CLanguageServices::GetTextTypes(
    const Recognizer::CRecognizerParams& params) {
    return params.forcedTextType ? VObj::CEnumSet<Recognizer::TRecognizerTextType>{*params.forcedTextType}
                                 : params.textTypes;
}

void CParamsScriptInterpreter::Run(VObj::CUnicodeStringView script, Recognizer::CRecognizerParams& params) {
    VObj::CMap<VObj::CString, VObj::CString> variables;
    int32_t number = 0;
    for (const VObj::CUnicodeString& text : VObj::SplitString(script, u"\n", VObj::EEmptyParts::Keep)) {
        // Empty lines are kept by the split and counted, so that the number in the error is that
        // of the line in the script.
        ++number;
        const VObj::CUnicodeStringView line = VObj::Trim(text);
        if (line.empty()) {
            continue;
        }
        // In a line without white space nothing is found, and the minimum makes that the line's
        // size: all of it is the name, and the value is empty.
        const std::size_t nameEnd = std::min(line.find_first_of(VObj::WhiteSpace), line.size());
        VObj::CString name = VObj::ToUtf8(line.substr(0, nameEnd));
        VObj::CString value = VObj::ToUtf8(VObj::Trim(line.substr(nameEnd)));
        // The recogniser is asked only now, since it takes a while to load.
        if (!IsHarmless(name) ||
            !VObj::CreateObject<Ocr::IRecognizerInfo>(u"TypographicRecognizerInfo")->IsVariable(name, value)) {
            VObj::GenerateCheck(VObj::ERR_PARAMS_SCRIPT_LINE, VObj::UnicodeStr(number), line);
        }
        // If a name comes twice, the later line wins.
        variables.insert_or_assign(std::move(name), std::move(value));
    }
    // Replaces all former variables, so a script of blank lines leaves none.
    params.variables = std::move(variables);
}

}  // namespace DocumentProcessing
