#pragma once

#include <VObj/Errors/Exceptions.h>

#include <langinfo.h>
#include <locale.h>

namespace Kavari {

/// For a scope, this thread writes and reads numbers with a point. Some libraries do it as the host has set it for its
/// user, many of whom have a comma there, and then misread files or write damaged ones.
class CPointInNumbers {
public:
    CPointInNumbers() {
        if (*nl_langinfo(RADIXCHAR) == '.') {
            return;
        }
        const locale_t copy = duplocale(uselocale(nullptr));
        own = copy != nullptr ? newlocale(LC_NUMERIC_MASK, "C", copy) : nullptr;
        if (own == nullptr) {
            throw VObj::CMemoryException();
        }
        previous = uselocale(own);
    }
    CPointInNumbers(const CPointInNumbers&) = delete;
    CPointInNumbers& operator=(const CPointInNumbers&) = delete;
    ~CPointInNumbers() {
        if (own != nullptr) {
            uselocale(previous);
            freelocale(own);
        }
    }

private:
    locale_t own = nullptr;
    locale_t previous = nullptr;
};

}  // namespace Kavari
