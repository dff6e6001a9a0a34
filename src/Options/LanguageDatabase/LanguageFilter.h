#pragma once

#include <Kavari/ILanguageDatabase.h>

namespace Kavari {

class IKavariOptions;

/// What the engine options allow of a language database: the languages of their list, and on top of these, where the
/// list says so, languages of the user and groups of languages.
struct CLanguageFilter {
    /// Otherwise everything is shown.
    bool isActive = false;
    bool areUserLanguagesAllowed = true;
    // The places of what is shown, in their order.
    VObj::CArray<int32_t> languages;
    VObj::CArray<int32_t> dictionaries;
};

CLanguageFilter MakeLanguageFilter(const IKavariOptions& options, const ILanguageDatabase& database);

}  // namespace Kavari
