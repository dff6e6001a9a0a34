#pragma once

#include <VObj/Errors/Messages.h>

/// What image files and changes fail with, for callers in all modules to recognise.
namespace VObj {

/// %0 is the file.
extern VOBJ_API const TError<1> ERR_IMAGE_NOT_READABLE;
/// A warning. %0 is the file.
extern VOBJ_API const TError<1> ERR_IMAGE_PARTLY_DAMAGED;
/// %0 is the file.
extern VOBJ_API const TError<1> ERR_IMAGE_TOO_LARGE;
/// %0 is the file.
extern VOBJ_API const TError<1> ERR_IMAGE_PASSWORD_NEEDED;
extern VOBJ_API const TError<0> ERR_IMAGE_CHANGE_NOT_AVAILABLE;

}  // namespace VObj
