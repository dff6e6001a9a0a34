#include "Document/Read/BatchCharRecognizer.h"

#include "Document/Batch/Batch.h"
#include "Document/Read/RecognizerSessionHolder.h"
#include "Options/Translators/OcrOptionsTranslator.h"

#include <Kavari/IOcrLanguage.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

VObj::CArray<VObj::CUnicodeString> CBatchCharRecognizer::RecognizeCharacters(
    const Image::IImage& image, const VObj::CArray<VObj::CUnicodeString>& languages, int32_t resolution,
    bool onlyLikely) {
    if (!session) {
        session = VObj::CreateObject<Ocr::IRecognizerSession>(GetRecognizerSessionClassName());
    }
    const uint32_t params = session->GetParamsId(MakeParams(languages));
    const VObj::CRollback release([&] { session->ReleaseParams(params); });
    auto candidates = session->ReadCharacter(image, resolution, params);
    std::ranges::stable_sort(candidates, std::ranges::greater(), &Ocr::CCharacterCandidate::weight);

    const auto info = VObj::CreateObject<Ocr::IRecognizerInfo>(u"TypographicRecognizerInfo");
    VObj::CArray<VObj::CUnicodeString> texts;
    for (const Ocr::CCharacterCandidate& candidate : candidates) {
        if (candidate.isLikely || !onlyLikely) {
            std::ranges::move(info->GetCharacterTexts(candidate.code), std::back_inserter(texts));
        }
    }
    return texts;
}

/// Those of the document, but for what one character can't tell or should not teach.
Recognizer::CRecognizerParams CBatchCharRecognizer::MakeParams(
    const VObj::CArray<VObj::CUnicodeString>& languages) const {
    const auto own = VObj::CreateObject<INullableOcrOptions>(u"Kavari.NullableOcrOptions");
    const auto creator = VObj::CreateObject<IOcrLanguageCreator>(u"Kavari.OcrLanguageCreator");
    own->SetLanguage(creator->CreateFromNames(languages).Get());
    own->SetSpeedQualityMode(TOcrSpeedQualityMode::Normal);
    own->SetPatternMode(TUserPatternMode::DontUseUserPattern);
    own->SetLanguageDetectionMode(TOcrLanguageDetectionMode::DoNotDetect);
    return COcrOptionsTranslator(VObj::CPtr<IDocumentOptions>(&document.GetOptions()), *own)
        .CreateRecognizerParams(false);
}

}  // namespace Kavari
