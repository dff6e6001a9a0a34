#pragma once

#include <DocumentProcessing/ILanguageServices.h>
#include <DocumentProcessing/IParamsScriptInterpreter.h>

namespace DocumentProcessing {

class CLanguageServices final : public ILanguageServices {
public:
    /// By the letters of each language's alphabet.
    VObj::CArray<int32_t> GetTextGraphicsTypes(const Recognizer::CRecognizerParams& params) override;
    int32_t ChooseTextGraphicsType(const VObj::CArray<int32_t>& types) override;
    VObj::CEnumSet<Recognizer::TRecognizerTextType> GetTextTypes(const Recognizer::CRecognizerParams& params) override;
};

class CParamsScriptInterpreter final : public IParamsScriptInterpreter {
public:
    void Run(VObj::CUnicodeStringView script, Recognizer::CRecognizerParams& params) override;
};

}  // namespace DocumentProcessing
