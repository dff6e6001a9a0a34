#include "Foundation/Tools/PageRanges.h"

#include <algorithm>

namespace Kavari {

VObj::CUnicodeString FormatPageRanges(VObj::CArray<int32_t> pageNumbers) {
    std::ranges::sort(pageNumbers);
    const auto repeated = std::ranges::unique(pageNumbers);
    pageNumbers.erase(repeated.begin(), repeated.end());
    VObj::CArray<VObj::CUnicodeString> parts;
    for (auto first = pageNumbers.begin(); first != pageNumbers.end();) {
        auto last = first;
        while (last + 1 != pageNumbers.end() && last[1] - *last == 1) {
            ++last;
        }
        constexpr std::ptrdiff_t shortestRange = 3;
        if (last - first + 1 >= shortestRange) {
            parts.push_back(VObj::UnicodeStr(*first) + u"-" + VObj::UnicodeStr(*last));
            first = last + 1;
        } else {
            parts.push_back(VObj::UnicodeStr(*first++));
        }
    }
    return VObj::JoinStrings(parts, u", ");
}

}  // namespace Kavari
