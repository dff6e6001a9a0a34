#pragma once

#include "Library/LanguageIdSet.h"

#include <Wendeq/CharacterSet.h>

#include <span>

/// What the engine's classes take from the language library, so that all of them take the same. The
/// sets are made on first need and last as long as the process.
namespace Kavari {

/// The default language of recognition and of texts that the engine writes itself: English.
uint16_t GetDefaultLanguageId();

/// Chinese, Japanese and Korean with all their variants.
const CLanguageIdSet& GetEastAsianLanguageIds();
const CLanguageIdSet& GetThaiLanguageIds();

/// The letters by which the alphabet of a language is recognised: Latin, Cyrillic, Greek, Armenian
/// and Hebrew.
std::span<const VObj::CUnicodeString, 5> GetReferenceAlphabets();

/// What may stand for a hyphen at the end of a line.
constexpr Wendeq::CCharacterSet HyphenLikeCharacters{u"-\u00AC\u2010-\u2015\u2212"};

}  // namespace Kavari
