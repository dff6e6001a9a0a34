#pragma once

#include <VObj/Errors/Messages.h>

/// What fonts fail with, for callers in all modules to recognise; %0 is the font's name.
namespace VObj {

/// Its maker doesn't allow it.
extern VOBJ_API const TError<1> ERR_FONT_NOT_EMBEDDABLE;
extern VOBJ_API const TError<1> ERR_FONT_DAMAGED;

}  // namespace VObj
