#pragma once

#include <Kavari/IDocumentCharRecognizer.h>
#include <Ocr/IRecognizerSession.h>

namespace Kavari {

class CBatch;

class CBatchCharRecognizer final : public IDocumentCharRecognizer {
public:
    explicit CBatchCharRecognizer(CBatch& owningDocument) noexcept : document(owningDocument) {}

    VObj::CArray<VObj::CUnicodeString> RecognizeCharacters(const Image::IImage& image,
                                                           const VObj::CArray<VObj::CUnicodeString>& languages,
                                                           int32_t resolution, bool onlyLikely) override;

private:
    CBatch& document;
    /// Null until it is needed.
    VObj::CPtr<Ocr::IRecognizerSession> session;

    Recognizer::CRecognizerParams MakeParams(const VObj::CArray<VObj::CUnicodeString>& languages) const;
};

}  // namespace Kavari
