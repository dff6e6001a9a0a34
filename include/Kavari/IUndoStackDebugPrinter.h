#pragma once

#include <VObj/Base/Object.h>

namespace Kavari {

/// "Kavari.UndoStackDebugPrinter", which test tools bring along: shows what an undo manager holds.
class IUndoStackDebugPrinter : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<VObj::IObject> Print(VObj::IObject& printed) = 0;
};

}  // namespace Kavari
