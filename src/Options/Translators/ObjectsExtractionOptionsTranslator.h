#pragma once

#include <Kavari/IDocumentDebugOptions.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/INullableBlockOptions.h>
#include <Lorvane/Params.h>
#include <Recognizer/Params.h>

#include <functional>

namespace Kavari {

/// Answers the script that a page seems to be written in; may be empty.
using TextGraphicsTypeCallback = std::function<TTextGraphicsType()>;

/// From the objects extraction options to the search for texts, separators and pictures on an image.
class CObjectsExtractionOptionsTranslator {
public:
    CObjectsExtractionOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptions,
                                        VObj::CPtr<const IDocumentDebugOptions> debugOptions);
    CObjectsExtractionOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptions,
                                        VObj::CPtr<const IDocumentDebugOptions> debugOptions,
                                        const INullableObjectsExtractionOptions& block);

    // The search may do without the image, where the options say so, only if that is allowed.

    Lorvane::CObjectsExtractionParams CreateObjectsExtraction(bool allowOnlyXInfo,
                                                              const Recognizer::CRecognizerParams& recognizer,
                                                              const TextGraphicsTypeCallback& callback) const;
    void FillObjectsExtraction(bool allowOnlyXInfo, const Recognizer::CRecognizerParams& recognizer,
                               const TextGraphicsTypeCallback& callback,
                               Lorvane::CObjectsExtractionParams& params) const;
    void FillObjectsExtraction(bool allowOnlyXInfo, TTextGraphicsType type,
                               Lorvane::CObjectsExtractionParams& params) const;

    /// The script by the options, or else by the languages; the callback is asked only when they have several.
    TTextGraphicsType DetermineTextGraphicsType(const Recognizer::CRecognizerParams& recognizer,
                                                const TextGraphicsTypeCallback& callback) const;

private:
    VObj::CPtr<IDocumentOptions> documentOptions;
    VObj::CPtr<const IDocumentDebugOptions> debugOptions;
    VObj::CPtr<IObjectsExtractionOptions> options;

    bool IsFastMode() const;
    TObjectsExtractionXInfoMode GetXInfoMode(bool allowOnlyXInfo) const;
};

/// For the search that image preprocessing needs.
Lorvane::CPreprocessingExtractionParams CreatePreprocessingObjectsExtraction(const IObjectsExtractionOptions& options);

}  // namespace Kavari
