#pragma once

#include "support/UserFolders.h"

#include <clocale>

namespace Tests {

/// The process writes numbers with a comma while it lives, as hosts do that have set the locale of a German user.
class CCommaInNumbers {
public:
    CCommaInNumbers() {
        const std::string made = VObj::ToUtf8(folder / u"de_DE.UTF-8");
        EXPECT_EQ(std::system(("localedef -i de_DE -f UTF-8 " + made).c_str()), 0);
        const CVariable path{"LOCPATH", folder.Path()};  // the system leaks it at each look for a locale
        EXPECT_NE(std::setlocale(LC_NUMERIC, "de_DE.UTF-8"), nullptr);
    }
    CCommaInNumbers(const CCommaInNumbers&) = delete;
    CCommaInNumbers& operator=(const CCommaInNumbers&) = delete;
    ~CCommaInNumbers() { std::setlocale(LC_NUMERIC, "C"); }

private:
    const CTestFolder folder;
};

}  // namespace Tests
