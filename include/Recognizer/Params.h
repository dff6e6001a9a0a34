#pragma once

#include <Kavari/ITextLanguage.h>
#include <Kavari/OptionEnums.h>

#include <VObj/Archive/Params.h>

/// What the recogniser is told of the texts that it reads.
namespace Recognizer {

/// The recogniser's switches. Stored parameters hold the numbers.
VOBJ_ENUM(TRecognizerFlag, 79, OneWordPerLine = 1, OneLinePerBlock, ProhibitSuperscript, ProhibitSubscript,
          ProhibitItalic, ProhibitHyphenation, DoNotUseBuiltInPatterns = 8, ProhibitInterblockHyphenation,
          AutodetectFax = 13, TrainUserPattern = 16, IgnorePdfData, IndependentBlockTypeDetection = 21,
          SaveCharacterVariants = 24, SaveWordVariants, DetectLanguage = 28, SaveCharactersRegions = 30,
          AdvancedUrlRecognition, DisableSecondPassOverPage = 36, AlwaysTrustPdfText = 58, DisableBitmapCacheTraining,
          DisableSpellingCacheTraining, UseOnlyPdfText = 63, PullAndRecognize = 75, ProhibitSmallCaps,
          DetectLanguageFast, DisableTrashStatusClassifier);

/// How a text was printed or written.
VOBJ_ENUM(TRecognizerTextType, 14, Normal, Typewriter, Matrix, Index, OcrA = 5, OcrB, MicrE13B, MicrCmc7, Gothic = 10,
          Fax, Receipt, HandWritten);

/// The lower, the more time is taken. `Middle` comes from older parameters only.
VOBJ_ENUM(TRecognizerSpeed, 81, Accurate = 32, Normal = 48, Middle = 64, Fast = 80);

VOBJ_ENUM(TRecognizerFieldMarking, 15, SimpleText, UnderlinedText, TextInFrame, GrayBoxes = 10, CharBoxSeries,
          SimpleComb, CombInFrame, PartitionedFrame);

VOBJ_ENUM(THandwritingMethod, 4, Auto = 1, Legacy, Modern);

/// "RecognizerParams". Equal parameters store equal bytes, which is how the recogniser knows them again.
struct CRecognizerParams {
    VObj::CEnumSet<TRecognizerFlag> flags;
    /// The types that a text may be of.
    VObj::CEnumSet<TRecognizerTextType> textTypes{TRecognizerTextType::Normal};
    /// Every text is taken for one of this type.
    VObj::COptional<TRecognizerTextType> forcedTextType;
    TRecognizerSpeed speed = TRecognizerSpeed::Normal;
    /// The user's own pattern; empty for none.
    VObj::CUnicodeString userPatternPath;
    /// What a pattern is trained with; empty and -1 leave it to the recogniser.
    VObj::CUnicodeString trainingFontName;
    int32_t trainingFontSize = -1;
    /// What the text may be written in, with letters and dictionaries.
    VObj::CArray<Kavari::CRecognitionLanguage> languages;
    Kavari::TSuspiciousHighlightLevel suspiciousHighlightLevel = Kavari::TSuspiciousHighlightLevel::Standard;
    Kavari::TCaseRecognitionMode caseRecognitionMode = Kavari::TCaseRecognitionMode::AutoCase;
    /// The id of the language whose hand the writing shows; 0 when it is not known.
    uint16_t writingStyle = 0;
    /// How many cells a field has; -1 when it is not known.
    int32_t cellsCount = -1;
    TRecognizerFieldMarking fieldMarking = TRecognizerFieldMarking::SimpleText;
    THandwritingMethod handwritingMethod = THandwritingMethod::Auto;
    /// The recogniser's own variables, by their names, which go before all else.
    VObj::CMap<VObj::CString, VObj::CString> variables;

    /// Version 1, the fields. Version 0 had no variables.
    void Serialize(VObj::CArchive& archive) {
        const int32_t version = archive.SerializeVersion(1);
        archive.Serialize(flags, textTypes, forcedTextType, speed, userPatternPath, trainingFontName, trainingFontSize,
                          languages, suspiciousHighlightLevel, caseRecognitionMode, writingStyle, cellsCount,
                          fieldMarking, handwritingMethod);
        if (version >= 1) {
            archive.Serialize(variables);
        }
    }
    friend bool operator==(const CRecognizerParams&, const CRecognizerParams&) = default;
};

using IRecognizerParams = VObj::TParams<CRecognizerParams>;

/// Whether the texts can be of none but these types.
inline bool IsOnly(const CRecognizerParams& params, VObj::CEnumSet<TRecognizerTextType> types) {
    return params.forcedTextType ? types.Has(*params.forcedTextType)
                                 : !params.textTypes.IsEmpty() && types.Includes(params.textTypes);
}

}  // namespace Recognizer
