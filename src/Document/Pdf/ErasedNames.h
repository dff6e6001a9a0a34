#pragma once

#include "Document/Pages/PageArrays.h"

#include <set>

namespace Kavari {

/// What is said of a whole document, such as its title, may name what was painted over on one of its pages since.
class CErasedNames {
public:
    /// Those words of the text that the PDF file of any page has where that was painted over, and that can be read on
    /// none of the shown ones.
    CErasedNames(const CBatchPagesArray& shownPages, VObj::CUnicodeStringView text);

    bool IsEmpty() const { return names.empty(); }
    bool AreIn(VObj::CUnicodeStringView text) const;

private:
    std::set<VObj::CUnicodeString> names;
};

}  // namespace Kavari
