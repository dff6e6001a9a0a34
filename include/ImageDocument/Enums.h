#pragma once

#include <VObj/Base/Enum.h>

/// What is done to the picture of a page and known of it. Parameters, reports and stored documents share the numbers.
namespace ImageDocument {

/// The steps from a source image to the picture of a page.
VOBJ_ENUM(EPreprocessing, 22, Invert, CorrectOrientationByExif, WhitenBackground, RemoveMotionBlur,
          DetectBackgroundColor, RemoveColorMarks, Split, CorrectOrientation, CorrectResolution, StretchLowResolution,
          CropByPageBorder, StraightenLines, CorrectPerspective, ShadowsHighlights, CorrectSkew, CorrectColority,
          Binarize, ReduceIsoNoise, CorrectBrightnessContrast, Despeckle, CorrectInversion, RemoveScannerShadow);

/// How an image is turned and mirrored to stand upright. The quarter turns come first, then the mirror. Detection,
/// histories and options count their turns otherwise: convert by name.
VOBJ_ENUM(EPageTurn, 8, None, Clockwise, CounterClockwise, UpsideDown, MirrorLeftRight, MirrorTopBottom,
          ClockwiseThenLeftRight, CounterClockwiseThenLeftRight);

/// What made the image.
VOBJ_ENUM(EContentForm, 7, Photo, Scan, Unused2, ImageWithText, Unused4, Unknown, Drawn);

/// What is on it.
VOBJ_ENUM(EContentType, 12, Document, Receipt, Book, Passport, Id, BusinessCard, DiscountCard, BankCard, NotDocument,
          Unknown, PassportPage, TechnicalDrawing);

/// What tells how far the page is askew.
VOBJ_ENUM(ESkewSearch, 7, BlackSquaresHorizontally, BlackSquaresVertically, HorizontalSeparators, VerticalSeparators,
          HorizontalText, VerticalText, Precise);

}  // namespace ImageDocument
