#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/OptionalEnumSet.h>

/// Sets of switches and kinds as older versions stored them, and what they mean today. `VN` was written up to
/// version N of its options. Whatever is still known has its old number, so a mask converts a set; the rest is
/// dropped, but for the few values that live on in another field.
///
/// An option class reads such a field with a row `.Old<Take>(N + 1)`, whose function is given the old set.
namespace Kavari::OldVersions {

VOBJ_ENUM(TTextBlockOptionsV1, 3, AutodetectInversion, AutodetectOrientation, FilterRecognizeLanguages);
VOBJ_ENUM(TOcrOptionsV7, 30, AutodetectFax, SaveCharacterRecognitionVariants = 3, SaveWordRecognitionVariants,
          SaveCharactersRegions, OneWordPerLine, OneLinePerBlock, ProhibitSuperscript, ProhibitSubscript,
          ProhibitItalic, ProhibitHyphenation, ProhibitInterblockHyphenation, PreciseNormalizedWeights,
          IndependentBlockTypeDetection, UseOnlyPdfText, IgnorePdfData, DoNotUseBuiltInPatterns = 18,
          AlwaysTrustPdfText, PullAndRecognize, UseBadEncodingDetector, AlwaysAddLatinCharacters, ProhibitSmallCaps,
          CollectOcrLanguagesStatistics, AdvancedUrlRecognition, AddGothicTextType,
          DontIgnoreUseOnlyPdfTextOnPagesWithNoAuxData, UseFastLanguageDetectionMode, DisableTrashStatusClassifier);
/// In the binary form only; the other values are those of TTextType.
VOBJ_ENUM(TTextTypeV1, 13, LegacyHandWritten = 4, HandWritten = 12);
/// In the binary form only; the other values are those of TPageAnalysisOptions. `Fast` is now the
/// speed/quality mode of that name.
VOBJ_ENUM(TPageAnalysisOptionsV0, 21, Fast = 10);
VOBJ_ENUM(TExtractedObjectTypeV1, 12, HorzBlackSeparators, VertBlackSeparators, HorzWhiteSeparators,
          VertWhiteSeparators, HorzDottedSeparators, VertDottedSeparators, InvertedZones, HorzWordFragments,
          VertWordFragments, Checkmarks, Anchors, RasterComponents);
/// `UseDetectWordBackgroundColor` is now the field `DetectWordBackgroundColor`, set to Yes.
VOBJ_ENUM(TSynthesisOptionsV2, 24, SpaceFormatted, FastMode, DetectPreciseTextAndBackgroundColor, DetectRunningTitles,
          DetectFootnotes, DetectTableOfContent, DetectLists, SingleDocumentMode, PdfEditorMode, DetectGarbageBlocks,
          DetectLogicalStructure, ClassifySeparators, DetectHeadlines, DetectOverflowingParagraphs, DetectColumns,
          DetectCaptions, DetectHyperlinks, DetectDocumentLinks, SaveMemory, SaveWordRecognitionVariantRects,
          UsePdfStandardFonts, UseDefaultColorDetectionPolicy, UseDetectWordBackgroundColor, KeepPagesInMemory);
VOBJ_ENUM(TImageContentTypeV5, 10, Unknown, Receipt, BusinessCard, Document, Book, Id, PassportRus, DiscountCard,
          BankCard, NotDocument);

/// The members of an old set that the mask keeps.
template <VObj::CountedEnum T, VObj::CountedEnum Old>
constexpr VObj::CEnumSet<T> Keep(const VObj::CEnumSet<Old>& old, uint32_t mask) {
    return VObj::CEnumSet<T>::FromWords({old.GetWords().front() & mask});
}

constexpr VObj::CEnumSet<TTextBlockOptions> Convert(const VObj::CEnumSet<TTextBlockOptionsV1>& old) {
    return Keep<TTextBlockOptions>(old, 0x4);
}
/// 13 and 21 are dropped though their names are still in use.
constexpr VObj::CEnumSet<TOcrOptions> Convert(const VObj::CEnumSet<TOcrOptionsV7>& old) {
    return Keep<TOcrOptions>(old, 0x3FDDDFF9);
}
constexpr COptionalEnumSet<TOcrOptions> Convert(const COptionalEnumSet<TOcrOptionsV7>& old) {
    return {Convert(old.values & old.specified), Convert(old.specified)};
}
constexpr VObj::CEnumSet<TPageAnalysisOptions> Convert(const VObj::CEnumSet<TPageAnalysisOptionsV0>& old) {
    return Keep<TPageAnalysisOptions>(old, 0x1FF97F);
}
constexpr VObj::CEnumSet<TExtractedObjectType> Convert(const VObj::CEnumSet<TExtractedObjectTypeV1>& old) {
    using Set = VObj::CEnumSet<TExtractedObjectType>;
    const Set checkmarks{TExtractedObjectType::RoundCheckmarks, TExtractedObjectType::SquareCheckmarks};
    return Keep<TExtractedObjectType>(old, 0xDFF) | (old.Has(TExtractedObjectTypeV1::Checkmarks) ? checkmarks : Set());
}
constexpr VObj::CEnumSet<TSynthesisOptions> Convert(const VObj::CEnumSet<TSynthesisOptionsV2>& old) {
    return Keep<TSynthesisOptions>(old, 0xBFFFFF);
}
constexpr VObj::CEnumSet<TImageContentType> Convert(const VObj::CEnumSet<TImageContentTypeV5>& old) {
    return Keep<TImageContentType>(old, 0x3FF);
}

/// Replaces value 4 of the text types, which hosts of older versions still give. Answers whether the types asked for
/// the legacy recogniser for handwriting by it.
constexpr bool TakeLegacyHandwriting(VObj::CEnumSet<TTextType>& types) {
    constexpr auto legacyHandwriting = static_cast<TTextType>(4);
    const bool hasLegacy = types.Has(legacyHandwriting);
    const bool hasModern = types.Has(TTextType::HandWritten);
    if (hasLegacy) {
        types.Remove(legacyHandwriting).Add(TTextType::HandWritten);
    }
    return hasLegacy && !hasModern;
}

struct CTextTypes {
    VObj::CEnumSet<TTextType> textTypes;
    /// Nothing where the old types say nothing of handwriting. A block's own options take `Auto` for nothing too.
    VObj::COptional<THandwritingRecognizer> handwritingRecognizer;
};
/// The recogniser for handwriting was chosen by the text type.
constexpr CTextTypes Convert(const VObj::CEnumSet<TTextTypeV1>& old) {
    CTextTypes types{Keep<TTextType>(old, 0x1FEF), std::nullopt};
    const bool isLegacy = old.Has(TTextTypeV1::LegacyHandWritten);
    const bool isModern = old.Has(TTextTypeV1::HandWritten);
    if (isLegacy || isModern) {
        types.textTypes.Add(TTextType::HandWritten);
        types.handwritingRecognizer = !isModern   ? THandwritingRecognizer::Legacy
                                      : !isLegacy ? THandwritingRecognizer::Modern
                                                  : THandwritingRecognizer::Auto;
    }
    return types;
}

}  // namespace Kavari::OldVersions
