/*
 * Turns an operation's identifier and its untyped parameters into a call of the function that does
 * the work. A constant table pairs identifiers with plain function pointers of one signature,
 * though the functions behind them come in four shapes. The shape decides, at compile time, which
 * `RunWith` overload adapts the call: it casts the parameters where the function takes some, and
 * hands an edit's description to the editor, while a function that takes the editor itself does
 * its own running. `RunImageOperation` makes the editor for one call, finds the row and runs it.
 */
#include "Document/Edits/RunImageOperation.h"

#include "Document/Edits/AreaEdits.h"
#include "Document/Edits/GeometryEdits.h"
#include "Document/Edits/ImagePreprocessor.h"
#include "Document/Edits/PageSplits.h"
#include "Document/Edits/ToneEdits.h"

namespace Kavari {

namespace {

// An operation is an edit, or what the editor is to do otherwise; either may have parameters.

template <class Record>
const Record& ParametersAs(const IImageOperationData* parameters) {
    // Null stops here, before the member call on it. Operations that take no parameters don't come
    // this way, so null is fine for `Invert` but not for `CorrectBrightnessContrast`.
    VObj::Verify(parameters != nullptr);
    return parameters->As<Record>();
}

// For edits without parameters, such as `Invert`. Parameters that the caller passes all the same
// are ignored.
CImageResults RunWith(CImageEdit (*describe)(), CImageEditor& editor, const IImageOperationData*) {
    return editor.Run(describe());
}
// `Record` is deduced from the function's own signature, so the table doesn't have to name it, and
// the cast can't disagree with what the function expects.
template <class Record>
CImageResults RunWith(CImageEdit (*describe)(const Record&), CImageEditor& editor,
                      const IImageOperationData* parameters) {
    // A description may refer to the record instead of copying it, as those in ToneEdits.cpp do.
    // It is therefore run at once, while the caller's parameters still exist.
    return editor.Run(describe(ParametersAs<Record>(parameters)));
}
// For work that has to look at the picture or its history before it can choose an edit, such as
// `CorrectInversion`. Its results go back as they are.
CImageResults RunWith(CImageResults (*work)(CImageEditor&), CImageEditor& editor, const IImageOperationData*) {
    return work(editor);
}
template <class Record>
CImageResults RunWith(CImageResults (*work)(CImageEditor&, const Record&), CImageEditor& editor,
                      const IImageOperationData* parameters) {
    return work(editor, ParametersAs<Record>(parameters));
}

// `PreprocessImage` takes a third argument, which fits none of the `RunWith` overloads. Fixing it
// here gives a function of the shape that the table accepts.
CImageResults PreprocessByOptions(CImageEditor& editor, const CPreprocessImageOperationData& params) {
    return PreprocessImage(editor, params, false);
}

struct COperation {
    TImageOperation id;
    CImageResults (*run)(CImageEditor&, const IImageOperationData*);
};
// The function is a template argument and not a runtime value, so the lambda captures nothing.
// Only such a lambda converts to the plain pointer in `COperation`, and it can be built in a
// constant expression.
template <auto Function>
constexpr COperation Operation(TImageOperation id) {
    return {id, [](CImageEditor& editor, const IImageOperationData* parameters) {
                return RunWith(Function, editor, parameters);
            }};
}

// A new operation needs a row here; the shape of its function selects the rest. The order of the
// rows doesn't matter as long as no identifier occurs twice, for the first match wins.
COperation FindOperation(TImageOperation id) {
    using enum TImageOperation;
    static constexpr COperation operations[] = {
        Operation<ImageEdits::TurnClockwise>(RotateClockwise),
        Operation<ImageEdits::TurnUpsideDown>(RotateUpsideDown),
        Operation<ImageEdits::TurnCounterClockwise>(RotateCounterClockwise),
        Operation<ImageEdits::Rotate>(Rotate),
        Operation<ImageEdits::Invert>(Invert),
        Operation<ImageEdits::FlipHorizontally>(FlipHorizontalAxis),
        Operation<ImageEdits::FlipVertically>(FlipVerticalAxis),
        Operation<ImageEdits::RemoveGeometricalDistortions>(RemoveGeometricalDistortions),
        Operation<ImageEdits::Deskew>(Deskew),
        Operation<ImageEdits::CorrectShadowsHighlights>(ShadowsHighlights),
        Operation<ImageEdits::RemoveMotionBlur>(RemoveMotionBlur),
        Operation<ImageEdits::ReduceIsoNoise>(ReduceIsoNoise),
        Operation<ImageEdits::DiscardToBlackAndWhite>(DiscardToBlackAndWhite),
        Operation<ImageEdits::CorrectPerspective>(CorrectPerspective),
        Operation<ImageEdits::CorrectResolution>(CorrectResolution),
        Operation<ImageEdits::Crop>(Crop),
        Operation<ImageEdits::Split>(Split),
        Operation<ImageEdits::CorrectBrightnessContrast>(CorrectBrightnessContrast),
        Operation<ImageEdits::AdjustLevels>(AdjustLevels),
        Operation<PreprocessByOptions>(Preprocess),
        Operation<ImageEdits::SplitBusinessCards>(SplitBusinessCards),
        Operation<ImageEdits::CorrectColority>(CorrectColority),
        Operation<ImageEdits::CorrectResolutionAutomatically>(CorrectResolutionAutomatically),
        Operation<ImageEdits::SplitDoublePage>(SplitDualPage),
        Operation<ImageEdits::CorrectOrientation>(CorrectOrientation),
        Operation<ImageEdits::CorrectOrientationAndSplitDoublePage>(CorrectOrientationAndSplitDualPage),
        Operation<ImageEdits::WhitenBackground>(BackgroundWhiten),
        Operation<ImageEdits::CropAutomatically>(CropAutomatically),
        Operation<ImageEdits::RemoveColorMarks>(RemoveColorMarks),
        Operation<ImageEdits::StraightenTextLines>(StraightenTextLines),
        Operation<ImageEdits::EnhanceLocalContrast>(EnhanceLocalContrast),
        Operation<ImageEdits::Despeckle>(Despeckle),
        Operation<ImageEdits::RemoveScannerShadow>(RemoveScannerShadow),
        Operation<ImageEdits::Erase>(Erase),
        Operation<ImageEdits::CorrectInversion>(CorrectInversion),
        Operation<ImageEdits::RemoveNoise>(RemoveNoise),
        Operation<ImageEdits::BinarizeWithDithering>(BinarizeWithDithering),
        Operation<ImageEdits::SmoothTexture>(SmoothTexture),
        Operation<ImageEdits::EqualizeBrightness>(EqualizeBrightness),
        Operation<ImageEdits::SmoothImage>(SmoothImage),
        Operation<ImageEdits::RemoveColorObjects>(RemoveColorObjects),
        Operation<ImageEdits::ModifyRegions>(ModifyRegions),
        Operation<ImageEdits::FilterFixedForms>(TemplateFilterFixedForms),
        Operation<ImageEdits::FilterVariableForms>(VariableFilterFixedForms),
    };
    const auto* const found = std::ranges::find(operations, id, &COperation::id);
    // An identifier without a row ends here; otherwise the next line would read past the end of
    // the table.
    VObj::Verify(found != std::end(operations));
    return *found;
}

}  // namespace

VObj::CArray<CPreparedImageInfo> RunImageOperation(IPageProcessingData& page, TImageOperation operation,
                                                   const IImageOperationData* parameters,
                                                   IProcessingCallback* callback) {
    CImageEditor editor(page, callback);
    return FindOperation(operation).run(editor, parameters);
}

}  // namespace Kavari
