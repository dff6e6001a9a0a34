#pragma once

#include <VObj/Errors/Messages.h>

/// What exports fail with, for callers in all modules to recognise.
namespace VObj {

/// A format, a standard or an option that a file can't have. %0 is it, %1 why.
extern VOBJ_API const TError<2> ERR_EXPORT_NOT_POSSIBLE;
/// What must not be seen would be seen. %0 is the page's number.
extern VOBJ_API const TError<1> ERR_EXPORT_HIDDEN_OUTSIDE_PAGE;
/// %0 is the Debian package that brings some.
extern VOBJ_API const TError<1> ERR_EXPORT_NO_FONTS;
/// A program that a format needs. %0 is its name, %1 the Debian package that brings it.
extern VOBJ_API const TError<2> ERR_EXPORT_NO_PROGRAM;
/// %0 is the program, %1 what it says.
extern VOBJ_API const TError<2> ERR_EXPORT_PROGRAM_FAILED;
/// In another process. %0 is the page's number, %1 what happened.
extern VOBJ_API const TError<2> ERR_EXPORT_PAGE_FAILED;

}  // namespace VObj
