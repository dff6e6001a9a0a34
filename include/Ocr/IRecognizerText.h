#pragma once

#include <TextLayout/RecognizedText.h>

#include <VObj/Base/Object.h>

namespace Ocr {

enum class ERecognitionStatus : int32_t {
    NotRecognized = 0,
    /// Also when nothing was found.
    Recognized = 2,
};

/// "RecognizerText": what a block knows of its text. The characters themselves are in the page's text storage.
class IRecognizerText : public virtual VObj::IObject {
public:
    ERecognitionStatus status = ERecognitionStatus::NotRecognized;
    /// Under which the text storage has the text; all zeros for none.
    VObj::CGuid textId;
    /// Empty, except where a host brings texts of its own: they go into the text storage when the page is synthesised.
    TextLayout::CRecognizedText text;
};

}  // namespace Ocr
