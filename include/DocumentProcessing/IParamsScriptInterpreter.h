#pragma once

#include <Recognizer/Params.h>

namespace DocumentProcessing {

/// "DocumentProcessing.ParamsScriptInterpreter"
class IParamsScriptInterpreter : public virtual VObj::IObject {
public:
    /// Each line of a script has the name of one of the recogniser's own variables, blanks and a value. A line with an
    /// unknown name, a value that doesn't fit, or a variable that makes the recogniser write files or open windows
    /// raises ERR_PARAMS_SCRIPT_LINE; the parameters then stay as they are.
    virtual void Run(VObj::CUnicodeStringView script, Recognizer::CRecognizerParams& params) = 0;
};

}  // namespace DocumentProcessing
