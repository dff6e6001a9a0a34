#pragma once

#include <VObj/Base/Text.h>

namespace VObj {

/// The folders in which named resources are looked up, in the order added: `name` below `folder`.
/// Adding one twice does nothing.
VOBJ_API void AddResourcePrefix(CUnicodeStringView folder, CUnicodeStringView name);
VOBJ_API CArray<CUnicodeString> GetResourcePrefixes();

}  // namespace VObj
