#include "NamedArchives/TreeBuilder.h"

namespace Kavari {

CNamedValue& CTreeBuilder::Begin(VObj::CUnicodeStringView name) {
    Check(open.size() <= DeepestTree);
    // Only the innermost list grows, so the pointers to the open values stay good.
    open.push_back(&Current().items.emplace_back(name));
    return Current();
}

CNamedValue CTreeBuilder::TakeRoot() {
    Check(document.items.size() == 1);
    return std::move(document.items.front());
}

}  // namespace Kavari
