/*
 * Pairs Kavari's values for image forms, image types, preprocessing operations, page turns and
 * skew searches with those of the image component. The tables are compile-time constants, and code
 * that translates looks values up in them instead of switching over the enumerations. Several
 * values may share a counterpart, so a way there and back need not end at the value it began with.
 * The conversion at the end applies the form and type tables to whole groups of image contents. A
 * value added to one of the enumerations needs a pair here before it can be translated.
 */
#pragma once

#include "Foundation/Tools/PairTable.h"
#include "Options/Preprocess/ImageContents.h"

#include <ImageDocument/Params.h>

/// What the kinds of images and the steps of their preprocessing are called in the image component's parameters and
/// reports.
namespace Kavari {

/// The component doesn't tell screenshots from other drawn images.
constexpr auto ImageFormPairs = PairTable<TImageContentForm, ImageDocument::EContentForm>({
    {TImageContentForm::Unknown, ImageDocument::EContentForm::Unknown},
    {TImageContentForm::Photo, ImageDocument::EContentForm::Photo},
    {TImageContentForm::Scan, ImageDocument::EContentForm::Scan},
    {TImageContentForm::Synthetic, ImageDocument::EContentForm::Drawn},
    {TImageContentForm::ScreenShot, ImageDocument::EContentForm::Drawn},
    {TImageContentForm::ImageWithText, ImageDocument::EContentForm::ImageWithText},
    // From pictures of other versions.
    {TImageContentForm::Synthetic, ImageDocument::EContentForm::Unused2},
    {TImageContentForm::ImageWithText, ImageDocument::EContentForm::Unused4},
});

// The lambda is called on the spot and serves as a scope for `using enum`. Without it, short names
// such as `Book`, `Id` and `Unknown` would spill into the namespace for each file that includes
// this one.
constexpr auto ImageTypePairs = [] {
    using enum TImageContentType;
    using EType = ImageDocument::EContentType;
    // One to one, unlike the forms: no type stands twice on either side, so a type survives the
    // way there and back.
    return PairTable<TImageContentType, EType>({
        {Unknown, EType::Unknown},
        {Receipt, EType::Receipt},
        {BusinessCard, EType::BusinessCard},
        {Document, EType::Document},
        {Book, EType::Book},
        {Id, EType::Id},
        {Passport, EType::Passport},
        {DiscountCard, EType::DiscountCard},
        {BankCard, EType::BankCard},
        {NotDocument, EType::NotDocument},
        {PassportPage, EType::PassportPage},
        {TechnicalDrawing, EType::TechnicalDrawing},
    });
}();

/// All operations that are steps of the component's. Three of them are one step there.
constexpr auto PreprocessingPairs = [] {
    using enum TImagePreprocessOperations;
    using EStep = ImageDocument::EPreprocessing;
    // `CorrectOrientation`, `MirrorImage` and `RotateImage` share a step, so that step alone
    // doesn't tell which of them was asked for. `CorrectOrientationByExif` is not among them and
    // has a step of its own. The other operations are paired one to one.
    return PairTable<TImagePreprocessOperations, EStep>({
        {CorrectOrientation, EStep::CorrectOrientation},
        {MirrorImage, EStep::CorrectOrientation},
        {RotateImage, EStep::CorrectOrientation},
        {CorrectPerspective, EStep::CorrectPerspective},
        {CorrectSkew, EStep::CorrectSkew},
        {CorrectResolution, EStep::CorrectResolution},
        {CorrectColority, EStep::CorrectColority},
        {BackgroundWhitening, EStep::WhitenBackground},
        {StraightenLines, EStep::StraightenLines},
        {Invert, EStep::Invert},
        {StretchLowResolution, EStep::StretchLowResolution},
        {CropByPageBorder, EStep::CropByPageBorder},
        {RemoveMotionBlur, EStep::RemoveMotionBlur},
        {ReduceIsoNoise, EStep::ReduceIsoNoise},
        {RemoveColorMarks, EStep::RemoveColorMarks},
        {CorrectBrightnessContrast, EStep::CorrectBrightnessContrast},
        {Despeckle, EStep::Despeckle},
        {ShadowsHighlights, EStep::ShadowsHighlights},
        {RemoveScannerShadow, EStep::RemoveScannerShadow},
        {CorrectInversion, EStep::CorrectInversion},
        {CorrectOrientationByExif, EStep::CorrectOrientationByExif},
    });
}();

/// An unknown rotation has no counterpart.
constexpr auto PageTurnPairs = PairTable<TRotationType, ImageDocument::EPageTurn>({
    {TRotationType::NoRotation, ImageDocument::EPageTurn::None},
    {TRotationType::Clockwise, ImageDocument::EPageTurn::Clockwise},
    {TRotationType::CounterClockwise, ImageDocument::EPageTurn::CounterClockwise},
    {TRotationType::UpsideDown, ImageDocument::EPageTurn::UpsideDown},
});

/// The component has no search by Fourier transform.
constexpr auto SkewSearchPairs = [] {
    using enum TSkewSearchMode;
    using ESearch = ImageDocument::ESkewSearch;
    // Each mode listed has a search of its own, so these pairs can be read in both directions
    // without loss.
    return PairTable<TSkewSearchMode, ESearch>({
        {ByBlackSquaresHorizontally, ESearch::BlackSquaresHorizontally},
        {ByBlackSquaresVertically, ESearch::BlackSquaresVertically},
        {ByHorizontalSeparators, ESearch::HorizontalSeparators},
        {ByVerticalSeparators, ESearch::VerticalSeparators},
        {ByHorizontalText, ESearch::HorizontalText},
        {ByVerticalText, ESearch::VerticalText},
        {Precise, ESearch::Precise},
    });
}();

/// Forms with the types that they have in common, as the component takes them.
struct CImageComponentContents {
    ImageDocument::CContentForms forms;
    ImageDocument::CContentTypes types;
    // Equal only if both the forms and the types are equal.
    friend bool operator==(const CImageComponentContents&, const CImageComponentContents&) = default;
};
// Yields one entry for each group, in the order of the groups, and an empty array if there are
// none. Groups are not merged, even where two of them come out equal because their values share
// counterparts.
inline VObj::CArray<CImageComponentContents> ConvertImageContents(const CImageContents& contents) {
    VObj::CArray<CImageComponentContents> converted;
    for (const auto& [forms, types] : contents.GetGroups()) {
        // Forms and types are converted apart from each other, but stay together in one entry: the
        // types hold only for the forms of their own group.
        converted.push_back({ImageFormPairs.ToPeers(forms), ImageTypePairs.ToPeers(types)});
    }
    return converted;
}

}  // namespace Kavari
