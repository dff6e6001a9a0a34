#pragma once

#include <Barcodes/Params.h>
#include <DocumentProcessing/Blocks.h>
#include <Kavari/IBarcodeBlockOptions.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IEmptyPageDetectionOptions.h>
#include <Kavari/INullableBlockOptions.h>
#include <Kavari/ITextBlockOptions.h>
#include <Lorvane/Params.h>

namespace Kavari {

/// From the barcode block options to the search for barcodes.
class CBarcodeBlockOptionsTranslator {
public:
    explicit CBarcodeBlockOptionsTranslator(IBarcodeBlockOptions& documentOptions);
    /// A forced type other than `NotFound` is the only one that is looked for.
    CBarcodeBlockOptionsTranslator(const IBarcodeBlockOptions& documentOptions,
                                   const INullableBarcodeBlockOptions& block,
                                   TBarcodeType forcedType = TBarcodeType::NotFound);

    Barcodes::CBarcodeParameters CreateBarcodeParameters() const;
    /// Kinds that the options do not know stay as they are.
    void FillBarcodeParameters(Barcodes::CBarcodeParameters& params) const;

private:
    VObj::CPtr<IBarcodeBlockOptions> options;
    TBarcodeType forcedType = TBarcodeType::NotFound;
};

/// From the text block options to a text block that is going to be read.
class CTextBlockOptionsTranslator {
public:
    CTextBlockOptionsTranslator(const IDocumentOptions& documentOptions, const INullableTextBlockOptions& block);

    /// What is to be found out of the text becomes unknown; what is unknown is found out.
    void ApplyToTextBlock(DocumentProcessing::ITextBlock& block, bool disableSkewCorrection) const;

private:
    VObj::CPtr<ITextBlockOptions> options;

    void ApplyInversion(DocumentProcessing::ITextBlock& block) const;
    void ApplyOrientation(DocumentProcessing::ITextBlock& block) const;
};

/// The recogniser's parameters are for the letters that are counted.
Lorvane::CEmptyPageDetectionParams CreateEmptyPageDetectionParams(
    const IEmptyPageDetectionOptions& options, VObj::COptional<Recognizer::CRecognizerParams> recognizer);

}  // namespace Kavari
