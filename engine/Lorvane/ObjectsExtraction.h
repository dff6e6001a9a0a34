/*
 * Makes new parameter objects at each call and keeps no state between calls.
 */
#pragma once

#include <Lorvane/Params.h>

namespace Lorvane {

class CObjectsExtraction final : public IObjectsExtraction {
public:
    VObj::CPtr<IPreprocessingExtractionParams> CreatePreprocessingParams() override {
        return VObj::Make<IPreprocessingExtractionParams>();
    }
    // Any field besides the text graphics type keeps its default.
    VObj::CPtr<IObjectsExtractionParams> CreateParams(int32_t textGraphicsType) override {
        return VObj::Make<IObjectsExtractionParams>(CObjectsExtractionParams{.textGraphicsType = textGraphicsType});
    }
};

}  // namespace Lorvane
