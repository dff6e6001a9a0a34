#pragma once

#include <Ocr/IRecognizerText.h>

#include <VObj/Archive/Archive.h>

namespace Ocr {

class CRecognizerText final : public IRecognizerText {
public:
    /// Version 0, a bool: recognised, the id, the text.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        bool isRecognized = status == ERecognitionStatus::Recognized;
        archive.Serialize(isRecognized, textId, text);
        status = isRecognized ? ERecognitionStatus::Recognized : ERecognitionStatus::NotRecognized;
    }
};

}  // namespace Ocr
