#pragma once

#include <Barcodes/Params.h>
#include <DocumentProcessing/TextBlockParams.h>
#include <Kavari/IDocumentOptions.h>
#include <Lorvane/Params.h>
#include <Recognizer/Params.h>

namespace Kavari {

/// From the parameters of the document-processing component back to options. Options without a counterpart among the
/// parameters stay as they are.
class CDPToEngineDocumentOptionsTranslator {
public:
    /// May be null, as any of the parameters.
    VObj::CPtr<IDocumentOptions> base;
    VObj::CPtr<Recognizer::IRecognizerParams> recognizerParams;
    VObj::CPtr<Lorvane::IObjectsExtractionParams> objectsExtractionParams;
    VObj::CPtr<DocumentProcessing::ITextBlockParams> textBlockParams;
    VObj::CPtr<Barcodes::IBarcodeParameters> barcodeParams;

    /// Without any parameters the base itself, and otherwise a copy of it; new options where there is no base.
    VObj::CPtr<IDocumentOptions> CreateDocumentOptions() const;
};

}  // namespace Kavari
