#pragma once

#include "Document/Records/PageWarnings.h"

#include <DocumentProcessing/IProcessingSession.h>
#include <Kavari/FileFormats.h>
#include <Kavari/OptionEnums.h>

namespace Kavari {

/// Decides which tips of the engine are worth showing, in one run over one page. Each kind is shown once at most.
class CDocumentProcessingTipsHandler {
public:
    /// The parameters are those of the page; text blocks have their own.
    CDocumentProcessingTipsHandler(TImageContentForm pictureForm, TSourceFileFormat sourceFormat,
                                   bool isUnchangedPicture, Recognizer::CRecognizerParams pageParams)
        : form(pictureForm), format(sourceFormat), isUnchanged(isUnchangedPicture), params(std::move(pageParams)) {}

    /// Nothing for a tip that is not worth showing. The block may be null.
    VObj::COptional<CDocumentProcessingTip> Translate(DocumentProcessing::ETip tip, VObj::CUnicodeStringView text,
                                                      const DocumentProcessing::IBlock* block);

private:
    using ETip = DocumentProcessing::ETip;
    using CTip = VObj::COptional<CDocumentProcessingTip>;

    const TImageContentForm form;
    const TSourceFileFormat format;
    const bool isUnchanged;
    const Recognizer::CRecognizerParams params;
    /// A bit for each number.
    uint32_t reported = 0;

    CTip TranslateResolution(ETip tip, VObj::CUnicodeStringView text) const;
    CTip TranslateBrightness(ETip tip) const;
    CTip TranslateTextType(const DocumentProcessing::ITextBlock* block) const;
    const Recognizer::CRecognizerParams& ParamsOf(const DocumentProcessing::ITextBlock* block) const;
};

}  // namespace Kavari
