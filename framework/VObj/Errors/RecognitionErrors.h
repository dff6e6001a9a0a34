#pragma once

#include <VObj/Errors/Messages.h>

/// What recognition fails with, for callers in all modules to recognise.
namespace VObj {

/// %0 is the language, %1 the Debian package that brings its model.
extern VOBJ_API const TError<2> ERR_RECOGNIZER_NO_MODEL;
/// %0 is the language.
extern VOBJ_API const TError<1> ERR_RECOGNIZER_UNKNOWN_LANGUAGE;
extern VOBJ_API const TError<0> ERR_RECOGNIZER_NO_LANGUAGE;
extern VOBJ_API const TError<0> ERR_RECOGNITION_FAILED;
/// A line of a script for recognition parameters that names none, or gives it a value that it can't have. %0 is the
/// line's number, from 1 on, %1 the line.
extern VOBJ_API const TError<2> ERR_PARAMS_SCRIPT_LINE;

}  // namespace VObj
