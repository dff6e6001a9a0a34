#pragma once

#include "Document/Pages/PageArrays.h"

#include <Export/IExporter.h>

#include <set>

namespace Kavari {

/// What is said of a whole document, such as its title, may name what nobody can read on its pages any more.
class CErasedNames {
public:
    /// Where nobody knows what stood on a scan below bars, or below what the host covers: whether that may be any word.
    /// Titles can be done without; bookmarks would all be gone.
    enum class EUnknown { Nothing, AnyWord };

    /// Those words of the text that can be read on none of the shown pages, and that were painted over, be it in
    /// another form, on any page of the document, as its PDF file tells, or that the host covers. It may be null, and
    /// knows the pages by their places.
    CErasedNames(const CBatchPagesArray& shownPages, VObj::CUnicodeStringView text,
                 Export::IPaintedOverRegionsCallback* covers = nullptr, EUnknown unknown = EUnknown::Nothing);

    bool IsEmpty() const { return names.empty(); }
    bool AreIn(VObj::CUnicodeStringView text) const;

private:
    std::set<VObj::CUnicodeString> names;
};

/// Of bookmarks that name such a word, an ellipsis is left. `forEachTitle` calls a function with the title of each.
template <class Function>
void HideErasedNames(const CBatchPagesArray& shownPages, Export::IPaintedOverRegionsCallback* covers,
                     const Function& forEachTitle) {
    VObj::CUnicodeString all;
    forEachTitle([&](const VObj::CUnicodeString& title) { all.append(title).append(u"\n"); });
    const CErasedNames names(shownPages, all, covers);
    if (!names.IsEmpty()) {
        forEachTitle([&](VObj::CUnicodeString& title) { title = names.AreIn(title) ? u"\u2026" : title; });
    }
}

}  // namespace Kavari
