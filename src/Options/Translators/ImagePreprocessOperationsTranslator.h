#pragma once

#include "Options/Preprocess/ImagePreprocessOperationsDataHolder.h"
#include "Options/Translators/ImageValues.h"

#include <Kavari/IDocumentOptions.h>

namespace Kavari {

/// Adds one record of operations to the parameters with which the picture of a page is made, for the kinds of images
/// that the record is for. An operation that the record leaves unspecified is up to the component. A value that the
/// component has no counterpart for, and a setting that lacks its value, are left out.
class CImagePreprocessOperationsTranslator {
public:
    /// The arguments outlive the translator.
    CImagePreprocessOperationsTranslator(ImageDocument::CDocumentCreationParams& params,
                                         IDocumentOptions& documentOptions,
                                         const VObj::CArray<CQuadrangle>& splitRegions,
                                         const CImagePreprocessOperationsDataAndContentsHolder& holder,
                                         bool forbidGeometryChanges);

    /// The rotation is the one that sets the source upright, or `Unknown`.
    void Translate(TRotationType sourceRotation);

private:
    ImageDocument::CDocumentCreationParams& params;
    IDocumentOptions& documentOptions;
    const VObj::CArray<CQuadrangle>& splitRegions;
    const CImagePreprocessOperationsData& operations;
    VObj::CArray<CImageComponentContents> contents;
    bool forbidGeometryChanges;

    bool IsSpecified(TImagePreprocessOperations operation) const;
    bool IsExplicitlyOn(TImagePreprocessOperations operation) const;
    /// Unless it is explicitly off.
    bool IsOn(TImagePreprocessOperations operation) const;

    /// For the kinds of images that the record is for.
    template <class T>
    void Give(ImageDocument::TByContent<T>& setting, const T& value) const;
    /// For all types of the forms that the record is for.
    template <class T>
    void GiveByForms(ImageDocument::TByContent<T>& setting, const T& value) const;

    void TranslateSteps();
    void TranslateBinarization();
    void TranslateTextRecognition();
    void TranslateOrientation(TRotationType sourceRotation);
    void TranslateResolution();
    void TranslateSplitting();
    void TranslateGeometry();
    void TranslateColors();
    std::optional<ImageDocument::EPageTurn> GetTurn() const;
};

}  // namespace Kavari
