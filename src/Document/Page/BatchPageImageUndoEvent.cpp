#include "Document/Page/BatchPageImageUndoEvent.h"

namespace Kavari {

bool CBatchPageImageUndoEvent::TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) {
    const auto* const other = dynamic_cast<const CBatchPageImageUndoEvent*>(&following);
    if (!isAllowed || other == nullptr || other->page != page) {
        return false;
    }
    merged = VObj::CPtr<IUndoEvent>(this);
    return true;
}

}  // namespace Kavari
