#pragma once

#include "Foundation/Tools/PairTable.h"

#include <Barcodes/Params.h>
#include <Lorvane/Params.h>
#include <Recognizer/Params.h>

/// What the options for recognition are called in the parameters of the recogniser and of page analysis. Whoever
/// translates between the two, in whichever direction, reads these tables.
namespace Kavari {

/// The switches that the recogniser takes as they are.
constexpr auto OcrAttributePairs = [] {
    using enum TOcrOptions;
    using EFlag = Recognizer::TRecognizerFlag;
    return PairTable<TOcrOptions, EFlag>({
        {AutodetectFax, EFlag::AutodetectFax},
        {SaveCharacterRecognitionVariants, EFlag::SaveCharacterVariants},
        {SaveWordRecognitionVariants, EFlag::SaveWordVariants},
        {SaveCharactersRegions, EFlag::SaveCharactersRegions},
        {OneWordPerLine, EFlag::OneWordPerLine},
        {OneLinePerBlock, EFlag::OneLinePerBlock},
        {ProhibitSuperscript, EFlag::ProhibitSuperscript},
        {ProhibitSubscript, EFlag::ProhibitSubscript},
        {ProhibitItalic, EFlag::ProhibitItalic},
        {ProhibitHyphenation, EFlag::ProhibitHyphenation},
        {ProhibitInterblockHyphenation, EFlag::ProhibitInterblockHyphenation},
        {IndependentBlockTypeDetection, EFlag::IndependentBlockTypeDetection},
        {UseOnlyPdfText, EFlag::UseOnlyPdfText},
        {IgnorePdfData, EFlag::IgnorePdfData},
        {DoNotUseBuiltInPatterns, EFlag::DoNotUseBuiltInPatterns},
        {AlwaysTrustPdfText, EFlag::AlwaysTrustPdfText},
        {PullAndRecognize, EFlag::PullAndRecognize},
        {ProhibitSmallCaps, EFlag::ProhibitSmallCaps},
        {AdvancedUrlRecognition, EFlag::AdvancedUrlRecognition},
        {DisableTrashStatusClassifier, EFlag::DisableTrashStatusClassifier},
        {DisableBitmapCacheTraining, EFlag::DisableBitmapCacheTraining},
        {DisableSpellingCacheTraining, EFlag::DisableSpellingCacheTraining},
        {DisableSecondPassOverPage, EFlag::DisableSecondPassOverPage},
    });
}();

constexpr auto TextTypePairs = [] {
    using enum TTextType;
    using EType = Recognizer::TRecognizerTextType;
    return PairTable<TTextType, EType>({
        {Normal, EType::Normal},
        {Typewriter, EType::Typewriter},
        {Fax, EType::Fax},
        {Matrix, EType::Matrix},
        {Index, EType::Index},
        {Ocr_A, EType::OcrA},
        {Ocr_B, EType::OcrB},
        {Micr_E13B, EType::MicrE13B},
        {Micr_CMC7, EType::MicrCmc7},
        {Gothic, EType::Gothic},
        {Receipt, EType::Receipt},
        {HandWritten, EType::HandWritten},
    });
}();

constexpr auto OcrSpeedPairs = PairTable<TOcrSpeedQualityMode, Recognizer::TRecognizerSpeed>({
    {TOcrSpeedQualityMode::Accurate, Recognizer::TRecognizerSpeed::Accurate},
    {TOcrSpeedQualityMode::Normal, Recognizer::TRecognizerSpeed::Normal},
    {TOcrSpeedQualityMode::Normal, Recognizer::TRecognizerSpeed::Middle},
    {TOcrSpeedQualityMode::Fast, Recognizer::TRecognizerSpeed::Fast},
});

/// For parameters; the blocks of both sides have the same numbers.
constexpr auto FieldMarkingPairs = [] {
    using enum TFieldMarkingType;
    using EMarking = Recognizer::TRecognizerFieldMarking;
    return PairTable<TFieldMarkingType, EMarking>({
        {SimpleText, EMarking::SimpleText},
        {UnderlinedText, EMarking::UnderlinedText},
        {TextInFrame, EMarking::TextInFrame},
        {GrayBoxes, EMarking::GrayBoxes},
        {CharBoxSeries, EMarking::CharBoxSeries},
        {SimpleComb, EMarking::SimpleComb},
        {CombInFrame, EMarking::CombInFrame},
        {PartitionedFrame, EMarking::PartitionedFrame},
    });
}();

constexpr auto HandwritingPairs = PairTable<THandwritingRecognizer, Recognizer::THandwritingMethod>({
    {THandwritingRecognizer::Auto, Recognizer::THandwritingMethod::Auto},
    {THandwritingRecognizer::Legacy, Recognizer::THandwritingMethod::Legacy},
    {THandwritingRecognizer::Modern, Recognizer::THandwritingMethod::Modern},
});

constexpr auto OrientationModePairs = PairTable<TOrientationDetectionMode, Lorvane::TOrientationSearch>({
    {TOrientationDetectionMode::Normal, Lorvane::TOrientationSearch::Normal},
    {TOrientationDetectionMode::Fast, Lorvane::TOrientationSearch::Fast},
    {TOrientationDetectionMode::Thorough, Lorvane::TOrientationSearch::Thorough},
});

// Scripts have the same numbers on both sides but for the unknown one. Any other number is an internal error.

inline int32_t ToComponentTextGraphics(TTextGraphicsType type) {
    VObj::Verify(VObj::CEnumSet<TTextGraphicsType>::All().Has(type));
    return type != TTextGraphicsType::Unknown ? static_cast<int32_t>(type) : Lorvane::UnknownTextGraphics;
}
inline TTextGraphicsType ToTextGraphicsType(int32_t type) {
    VObj::Verify(type >= Lorvane::UnknownTextGraphics && type <= static_cast<int32_t>(TTextGraphicsType::Universal));
    return type != Lorvane::UnknownTextGraphics ? static_cast<TTextGraphicsType>(type) : TTextGraphicsType::Unknown;
}

constexpr auto BarcodeTypePairs = [] {
    using enum TBarcodeType;
    using EKind = Barcodes::TBarcodeKind;
    return PairTable<TBarcodeType, EKind>({
        {NotFound, EKind::NotFound},
        {Code39, EKind::Code39},
        {Interleaved25, EKind::Interleaved25},
        {EAN13, EKind::EAN13},
        {Code128, EKind::Code128},
        {EAN8, EKind::EAN8},
        {PDF417, EKind::PDF417},
        {Codabar, EKind::Codabar},
        {UPCE, EKind::UPCE},
        {Industrial25, EKind::Industrial25},
        {IATA25, EKind::IATA25},
        {Matrix25, EKind::Matrix25},
        {Code93, EKind::Code93},
        {Postnet, EKind::Postnet},
        {UCC128, EKind::UCC128},
        {Patch, EKind::Patch},
        {Aztec, EKind::Aztec},
        {DataMatrix, EKind::DataMatrix},
        {QRCode, EKind::QRCode},
        {UPCA, EKind::UPCA},
        {MaxiCode, EKind::MaxiCode},
        {Code32, EKind::Code32},
        {FullAscii, EKind::FullAscii},
        {Royal, EKind::Royal},
        {KIX, EKind::KIX},
        {Intelligent, EKind::Intelligent},
        {AustraliaPost, EKind::AustraliaPost},
        {JapanPost, EKind::JapanPost},
    });
}();

constexpr auto BarcodeSupplementPairs = PairTable<TBarcodeSupplementType, Barcodes::TBarcodeKind>({
    {TBarcodeSupplementType::NotFound, Barcodes::TBarcodeKind::NoSupplement},
    {TBarcodeSupplementType::TwoDigit, Barcodes::TBarcodeKind::TwoDigitSupplement},
    {TBarcodeSupplementType::FiveDigit, Barcodes::TBarcodeKind::FiveDigitSupplement},
});

/// An unknown orientation has no counterpart.
constexpr auto BarcodeOrientationPairs = PairTable<TBarcodeOrientation, Barcodes::TBarcodeDirection>({
    {TBarcodeOrientation::LeftToRight, Barcodes::TBarcodeDirection::LeftToRight},
    {TBarcodeOrientation::DownToTop, Barcodes::TBarcodeDirection::DownToTop},
    {TBarcodeOrientation::RightToLeft, Barcodes::TBarcodeDirection::RightToLeft},
    {TBarcodeOrientation::TopToDown, Barcodes::TBarcodeDirection::TopToDown},
});

}  // namespace Kavari
