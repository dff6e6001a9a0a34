#pragma once

#include <Kavari/IDocumentOptions.h>
#include <Kavari/INullableBlockOptions.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/IOrientationDetectionOptions.h>
#include <Lorvane/Params.h>
#include <Recognizer/Params.h>

/// Options become the parameters of the components that do the work.
///
/// Each group of options has a translator, made for one call over the options of a document and, where blocks may have
/// options of their own, those of a block. The values of both sides stand in tables (RecognitionValues.h,
/// ImageValues.h). CDPToEngineDocumentOptionsTranslator leads back. CTechnologyParamsCreator chooses the translators
/// for a page.
///
/// Options that are missing, and values that no table holds, are internal errors; what the components raise passes
/// through.
namespace Kavari {

/// From the OCR options to the recogniser.
class COcrOptionsTranslator {
public:
    explicit COcrOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptions);
    COcrOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptions, const INullableOcrOptions& block);

    /// `UseOnlyPdfText` counts only where it is allowed.
    Recognizer::CRecognizerParams CreateRecognizerParams(bool allowUseOnlyPdfText) const;
    /// Sets whatever the options decide and leaves the rest as it is.
    void FillRecognizerParams(bool allowUseOnlyPdfText, Recognizer::CRecognizerParams& params) const;

private:
    VObj::CPtr<IDocumentOptions> documentOptions;
    VObj::CPtr<IOcrOptions> options;

    void FillTextTypes(Recognizer::CRecognizerParams& params) const;
    void FillUserPattern(Recognizer::CRecognizerParams& params) const;
    void FillLanguages(Recognizer::CRecognizerParams& params) const;
};

/// Whether the recogniser has to find out which of the languages a text is written in: there are many, and "Receipt" is
/// none of them.
bool NeedsAutoLanguageDetection(const IOcrLanguage& language);

/// From the texts that the recogniser reads to those that are told apart.
Lorvane::CTextTypeDetectionParams CreateTextTypeDetectionParams(const Recognizer::CRecognizerParams& params);

Lorvane::COrientationDetectionParams CreateOrientationDetectionParams(const IOrientationDetectionOptions& options);

}  // namespace Kavari
