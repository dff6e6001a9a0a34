#pragma once

#include <Ocr/IRecognizerSession.h>

namespace Tests {

/// Sees and reads nothing. Tests derive from it a recogniser that does what they need.
class CBlindRecognizer : public Ocr::IRecognizerSession {
public:
    uint32_t GetParamsId(const Recognizer::CRecognizerParams&) override { return 1; }
    uint32_t ChangeLanguages(uint32_t id, VObj::CArray<Kavari::CRecognitionLanguage>) override { return id; }
    void ReleaseParams(uint32_t) override {}
    void AddWordForms(uint32_t, Morphology::IEnumWordForms&) override {}
    void ClearWordForms(uint32_t) override {}
    Ocr::CDictionary GetDictionary(uint32_t, int32_t) override {
        return [](VObj::CUnicodeStringView) { return false; };
    }
    int32_t GetThreadCount() const override { return 1; }
    VObj::CArray<Ocr::CCharacterCandidate> ReadCharacter(const Image::IImage&, int32_t, uint32_t) override {
        return {};
    }
    VObj::CArray<Ocr::CFoundText> FindTexts(const Ocr::CPreparedPixels&, const VObj::CRect&, uint32_t) override {
        return {};
    }
    VObj::COptional<Ocr::COrientation> DetectOrientation(const Ocr::CPreparedPixels&) override { return {}; }
    VObj::COptional<TextLayout::CRecognizedText> Read(const Ocr::CPreparedPixels&, const VObj::CArray<VObj::CRect>&,
                                                      uint32_t, bool, const Ocr::CProgress&) override {
        return {};
    }
};

}  // namespace Tests
