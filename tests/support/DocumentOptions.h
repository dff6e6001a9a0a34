#pragma once

#include "Library/DefaultOptions.h"

namespace Tests {

/// The default document options of this test program, at their built-in values.
inline Kavari::IDocumentOptions& ResetDefaultDocumentOptions() {
    auto& defaults = const_cast<Kavari::IDocumentOptions&>(Kavari::DefaultDocumentOptions());
    dynamic_cast<Kavari::IInternalOptionsReset&>(defaults).Reset();
    return defaults;
}

}  // namespace Tests
