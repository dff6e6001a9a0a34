#pragma once

#include "support/Files.h"

#include <cstdlib>
#include <optional>

namespace Tests {

/// Gives an environment variable another value for a while.
class CVariable {
public:
    CVariable(const char* variable, VObj::CUnicodeStringView value) : name(variable) {
        if (const char* const old = std::getenv(name)) {
            previous = old;
        }
        setenv(name, VObj::ToUtf8(value).c_str(), 1);
    }
    CVariable(const CVariable&) = delete;
    CVariable& operator=(const CVariable&) = delete;
    ~CVariable() { previous ? setenv(name, previous->c_str(), 1) : unsetenv(name); }

private:
    const char* name;
    std::optional<std::string> previous;
};

/// The user's folders for settings and caches are new and empty while it lives.
struct CUserFolders {
    const CTestFolder folder;
    const CVariable data{"XDG_DATA_HOME", folder / u"data"};
    const CVariable cache{"XDG_CACHE_HOME", folder / u"cache"};
};

}  // namespace Tests
