#pragma once

#include <VObj/Base/Api.h>

#include <cstdint>

/// The language that the user's programs speak. The system tells it as that of its messages: by LC_ALL, LC_MESSAGES
/// or LANG, whichever is set first.
namespace VObj {

/// A number for the language, which means something to this process only; -1 when there is none or it isn't known.
VOBJ_API int32_t GetCurrentLanguageCode();
/// The 16-bit identifier that documents and the language library use for it; 0 for an unknown number.
VOBJ_API uint16_t GetSystemLanguageIdFromInterfaceCode(int32_t code);

}  // namespace VObj
