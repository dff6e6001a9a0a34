#pragma once

#include <Kavari/IDocumentOperation.h>

namespace Kavari {

class CDocumentOperationWaiter final : public IDocumentOperationWaiter {
public:
    void WaitForCompletion(IDocumentOperation& operation) override;
};

}  // namespace Kavari
