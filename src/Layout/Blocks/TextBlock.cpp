/// The kind's part of a text block's stored form:
///
///     version 8
///     common part, see BlockImpl.cpp
///     children                                   since version 1
///     graphic parameters
///     field marking type, orientation            int32 each
///     text block flag, optional text block flag  since version 3: a byte, an optional byte
///     legacy flag                                a byte
///     recognition, text block and objects extraction options
///     recognised text                            an object: a buffered one since version 2, before that also the text
///     text graphics type                         int32, since version 6
///     text block mode                            int32, since version 8

#include "Layout/Blocks/TextBlock.h"

namespace Kavari {

void CTextBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts texts) {
    CBlockNotificationScope scope(GetIfLoading(archive));
    const int32_t version = archive.SerializeVersion(Version);
    SerializeCommon(archive);
    if (version >= 1) {
        SerializeChildren(archive, texts);
    }
    graphicParams->Serialize(archive);
    fields.SerializeSome(archive, version, &F::fieldMarkingType, &F::orientationTriState, &F::textBlockFlag,
                         &F::optionalTextBlockFlag, &F::legacyFlag);
    ocrOptions->Serialize(archive);
    textBlockOptions->Serialize(archive);
    extractionOptions->Serialize(archive);
    SerializeRecognizerText(archive, version, texts);
    fields.SerializeSome(archive, version, &F::textGraphicsType, &F::textBlockMode);
    scope.Close();
}

void CTextBlock::SerializeRecognizerText(VObj::CArchive& archive, int32_t version, EStoredTexts texts) {
    if (archive.IsStoring() && texts == EStoredTexts::LeftOut) {
        archive.Store(CRecognizerTextHolder());
    } else if (version >= 2) {
        fields.SerializeSome(archive, version, &F::recognizerText);
    } else {
        const auto object = archive.Load<VObj::CPtr<VObj::IObject>>();
        const auto text = VObj::As<Ocr::IRecognizerText>(object);
        const auto buffered = VObj::As<const CBufferedObject>(object);
        archive.Check(text || buffered);
        fields.Set(&F::recognizerText, text ? CRecognizerTextHolder(text.Get()) : CRecognizerTextHolder(buffered));
    }
}

void CTextBlock::SetRecognizerText(const Ocr::IRecognizerText* text) {
    const CRecognizerTextHolder given(text);
    if (fields->recognizerText.HasMadeLive(text)) {
        fields.Set(&F::recognizerText, given);
    } else {
        fields.Replace(&F::recognizerText, given);
    }
}

}  // namespace Kavari
