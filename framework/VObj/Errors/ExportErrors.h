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
/// In another process. %0 is the page's number, %1 what happened.
extern VOBJ_API const TError<2> ERR_EXPORT_PAGE_FAILED;

}  // namespace VObj
