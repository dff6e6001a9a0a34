#pragma once

#include "Wendeq/CharacterSet.h"

/// What the engine knows of languages. An id is the 16-bit language identifier that systems and
/// documents use: 10 bits for the primary language, above them 6 for its variant. Stored files keep
/// ids, so none is ever removed or given to another language.
///
/// All functions may be called before `main` runs and from any thread.
namespace Wendeq::Languages {

/// The language's id, 0 for an unknown name. Names are compared exactly.
VOBJ_API uint16_t GetId(VObj::CUnicodeStringView name);
VOBJ_API bool IsValidName(VObj::CUnicodeStringView name);
VOBJ_API bool IsValidId(uint16_t id);
/// Every language that has a name.
VOBJ_API VObj::CArray<VObj::CUnicodeString> GetValidNames();
/// Every id that is valid, each once. They include the primary languages.
VOBJ_API VObj::CArray<uint16_t> GetValidIds();
/// The id of the language without its variant.
VOBJ_API uint16_t GetPrimaryLanguage(uint16_t id);

/// The letters that texts in the language are written with; those of the primary language for a
/// variant without its own. An unknown language has none.
VOBJ_API CCharacterSet GetAlphabet(uint16_t id);
/// The characters that stand between words, such as commas and brackets.
VOBJ_API CCharacterSet GetInterwordPunctuators(uint16_t id);

}  // namespace Wendeq::Languages
