#pragma once

#include "Library/DefaultOptions.h"

#include <Kavari/IImagePreprocessOptions.h>

namespace Tests {

/// The default document options of this test program, at their built-in values.
inline Kavari::IDocumentOptions& ResetDefaultDocumentOptions() {
    auto& defaults = const_cast<Kavari::IDocumentOptions&>(Kavari::DefaultDocumentOptions());
    dynamic_cast<Kavari::IInternalOptionsReset&>(defaults).Reset();
    return defaults;
}

/// Pictures of all kinds are prepared by this operation alone.
inline void PreprocessOnly(Kavari::IImagePreprocessOptions& options, Kavari::TImagePreprocessOperations operation) {
    options.ModifyOperations(
        [operation](Kavari::IImagePreprocessOperations& operations, Kavari::CImageContent) {
            operations.DisableAllOperations();
            auto wanted = operations.GetAttributes();
            wanted.Specify(operation, true);
            operations.SetAttributes(wanted);
        },
        VObj::CEnumSet<Kavari::TImageContentForm>::All(), VObj::CEnumSet<Kavari::TImageContentType>::All());
}

}  // namespace Tests
