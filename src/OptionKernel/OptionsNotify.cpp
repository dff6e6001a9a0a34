#include "OptionKernel/OptionsNotify.h"

#include <algorithm>

namespace Kavari {

using VObj::Verify;

COptionsNotify::COptionsNotify(COptionsNotify* notifyParent) : parent(notifyParent) {
    if (parent != nullptr) {
        parent->children.push_back(this);
    }
}

COptionsNotify::~COptionsNotify() {
    VObj::WarnAndContinue([this] { Verify(openChanges == 0); });
    for (COptionsNotify* const child : children) {
        child->parent = nullptr;
    }
    if (parent != nullptr) {
        // The last child goes first as a rule.
        const auto found = std::ranges::find(parent->children.rbegin(), parent->children.rend(), this);
        parent->children.erase(std::next(found).base());
    }
}

// An open change holds its object, since a listener may drop the last other reference.

void COptionsNotify::BeginChange() {
    VObj::CPtr<COptionsNotify> held(this);
    if (openChanges == 0) {
        if (parent != nullptr) {
            parent->BeginChange();
        }
        try {
            SendGenericBeforeChangeNotify();
        } catch (...) {
            if (parent != nullptr) {
                parent->EndChange(false);
            }
            throw;
        }
    }
    ++openChanges;
    held.Detach();
}

void COptionsNotify::EndChange(bool notify) noexcept {
    using CHeld = VObj::CPtr<COptionsNotify>;
    for (CHeld object = CHeld::Adopt(this); object; object = CHeld::Adopt(object->parent)) {
        if (--object->openChanges > 0) {
            break;
        }
        if (notify) {
            VObj::WarnAndContinue([&] { object->SendGenericAfterChangeNotify(); });
        }
    }
}

}  // namespace Kavari
