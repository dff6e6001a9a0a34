#pragma once

#include <Recognizer/Params.h>

namespace DocumentProcessing {

/// "DocumentProcessing.ParamsScriptInterpreter"
class IParamsScriptInterpreter : public virtual VObj::IObject {
public:
    /// An empty script changes nothing. There is no language of scripts: any other raises
    /// ERR_PARAMS_SCRIPT_NOT_SUPPORTED.
    virtual void Run(VObj::CUnicodeStringView script, Recognizer::CRecognizerParams& params) = 0;
};

}  // namespace DocumentProcessing
