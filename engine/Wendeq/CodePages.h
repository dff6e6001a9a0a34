#pragma once

#include <VObj/Base/Text.h>

/// The code pages that texts may be stored in, by name and number. The numbers are those of
/// `VObj::ToCodePage`, which knows them all; stored files keep them.
///
/// All functions may be called before `main` runs and from any thread.
namespace Wendeq::CodePages {

/// The code page's number, 0 for an unknown name. Names are compared exactly.
VOBJ_API uint32_t GetId(VObj::CUnicodeStringView name);
VOBJ_API bool IsValidId(uint32_t id);
VOBJ_API VObj::CArray<uint32_t> GetValidIds();

}  // namespace Wendeq::CodePages
