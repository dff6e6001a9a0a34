/*
 * Translates the options for text recognition into the parameters of the recognizer. Flags are set
 * from the attributes first; text types, the user pattern and the languages follow, each in a
 * method of its own that may adjust those flags or add to the parameters. The parameter script
 * runs at the end over the finished structure, so a setting added after it would escape the
 * script. Debug options can force a text type and name the font for training. Further functions
 * make the parameters for detecting text types, from recognizer parameters, and orientation, from
 * options of its own.
 */
#include "Options/Translators/OcrOptionsTranslator.h"

#include "Options/LanguageDatabase/LanguageClassification.h"
#include "Options/Merge/OptionsMerge.h"
#include "Options/Translators/RecognitionValues.h"

#include <DocumentProcessing/ILanguageServices.h>
#include <DocumentProcessing/IParamsScriptInterpreter.h>
#include <Kavari/IDebugOptions.h>
#include <Kavari/ILanguageDatabase.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/IUserDictionaries.h>
#include <Kavari/IUserPatterns.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using Recognizer::CRecognizerParams;
using EFlag = Recognizer::TRecognizerFlag;

VObj::CPtr<IDebugOptions> GetDebugOptions() {
    return VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass");
}

// Either kind of slash at the start will do; an empty path is not absolute.
bool IsAbsolutePath(VObj::CUnicodeStringView path) {
    return path.starts_with(u'/') || path.starts_with(u'\\');
}

/// User dictionaries add to a standard one, so a language without such a dictionary takes none. One that has been
/// deleted since the language was chosen costs its words, not the whole recognition.
void AddUserDictionaryDescriptions(VObj::CArray<CRecognitionLanguage>& languages, const IOcrLanguage& language,
                                   const IUserDictionaries& dictionaries) {
    // With no names to look up, the list of known dictionaries isn't fetched at all.
    if (language.GetDictionaries().empty()) {
        return;
    }
    const VObj::CArray<VObj::CUnicodeString> known = dictionaries.GetDictionaryNames();
    VObj::CArray<CLanguageDictionary> added;
    for (const VObj::CUnicodeString& name : language.GetDictionaries()) {
        if (std::ranges::find(known, name) != known.end()) {
            added.push_back({.kind = TLanguageDictionaryKind::User, .filePath = dictionaries.GetDictionaryPath(name)});
        } else {
            // The missing name is reported as a warning and skipped; the loop goes on with the
            // names that remain.
            VObj::Warning(VObj::CFileException(VObj::EFileCause::FileNotFound, VObj::OsError::FileNotFound, name));
        }
    }
    // All languages that qualify get the same user dictionaries, after their own. Of two languages
    // of which one has a standard dictionary, only that one is extended.
    for (CRecognitionLanguage& recognized : languages) {
        auto& own = recognized.dictionaries;
        if (std::ranges::find(own, TLanguageDictionaryKind::Standard, &CLanguageDictionary::kind) != own.end()) {
            own.insert(own.end(), added.begin(), added.end());
        }
    }
}

}  // namespace

// The options are taken through the member, as the parameter has been moved from; the member
// therefore has to be initialized before `options`.
COcrOptionsTranslator::COcrOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptionsValue)
    : documentOptions(std::move(documentOptionsValue)), options(documentOptions->GetOcrOptions()) {}

// Only the recognition options are merged with the block's. Language database, user patterns and
// user dictionaries still come from the document.
COcrOptionsTranslator::COcrOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptionsValue,
                                             const INullableOcrOptions& block)
    : documentOptions(std::move(documentOptionsValue)),
      options(MergeOptions(*documentOptions->GetOcrOptions(), block)) {}

CRecognizerParams COcrOptionsTranslator::CreateRecognizerParams(bool allowUseOnlyPdfText) const {
    CRecognizerParams params;
    FillRecognizerParams(allowUseOnlyPdfText, params);
    return params;
}

void COcrOptionsTranslator::FillRecognizerParams(bool allowUseOnlyPdfText, CRecognizerParams& params) const {
    const auto attributes = options->GetAttributes();
    for (const auto& [attribute, flag] : OcrAttributePairs.pairs) {
        // Sets the flag either way, so an attribute that is off also clears what `params` held
        // before.
        params.flags.Set(flag, attributes.Has(attribute));
    }
    // The attribute alone is not enough here: the caller has to allow it too.
    params.flags.Set(EFlag::UseOnlyPdfText, allowUseOnlyPdfText && attributes.Has(TOcrOptions::UseOnlyPdfText));
    FillTextTypes(params);
    params.speed = OcrSpeedPairs.ToPeer(options->GetSpeedQualityMode());
    // Has to follow the loop over the attributes, because it takes back a flag when no user
    // pattern is in use.
    FillUserPattern(params);
    FillLanguages(params);
    params.suspiciousHighlightLevel = options->GetSuspiciousHighlightLevel();
    params.caseRecognitionMode = options->GetCaseRecognitionMode();
    params.writingStyle = options->GetWritingStyle();
    params.cellsCount = options->GetCellsCount();
    params.fieldMarking = FieldMarkingPairs.ToPeer(options->GetFieldMarkingType());
    params.handwritingMethod = HandwritingPairs.ToPeer(options->GetHandwritingRecognizer());

    // The script has the last word.
    VObj::CreateObject<DocumentProcessing::IParamsScriptInterpreter>(u"DocumentProcessing.ParamsScriptInterpreter")
        ->Run(options->GetRecognizerParamsScript(), params);
}

void COcrOptionsTranslator::FillTextTypes(CRecognizerParams& params) const {
    params.textTypes = TextTypePairs.ToPeers(options->GetTextTypes());
    // The attribute adds Gothic only if the language includes a historic one; for modern languages
    // it changes nothing.
    if (options->GetAttributes().Has(TOcrOptions::AddGothicTextType) &&
        HasHistoricLanguage(options->GetLanguage(), *documentOptions->GetLanguageDatabase())) {
        params.textTypes.Add(Recognizer::TRecognizerTextType::Gothic);
    }
    // Kept beside the text types, which stay as they are. If nothing is forced, `forcedTextType`
    // is not touched.
    if (const auto forced = GetDebugOptions()->GetForceTextType()) {
        params.forcedTextType = TextTypePairs.ToPeer(static_cast<TTextType>(*forced));
    }
}

void COcrOptionsTranslator::FillUserPattern(CRecognizerParams& params) const {
    const VObj::CUnicodeString& name = options->GetPatternName();
    // A mode that asks for a pattern has no effect without a name, so `ReadWithTraining` with an
    // empty name neither reads a pattern nor trains one.
    const bool isUsed = options->GetPatternMode() != TUserPatternMode::DontUseUserPattern && !name.empty();
    const bool isTrained = isUsed && options->GetPatternMode() == TUserPatternMode::ReadWithTraining;
    params.flags.Set(EFlag::TrainUserPattern, isTrained);
    if (!isUsed) {
        // Without a pattern of the user's there is nothing to read with but the built-in ones.
        params.flags.Remove(EFlag::DoNotUseBuiltInPatterns);
        // Clears a path that reused parameters may still carry.
        params.userPatternPath.clear();
        return;
    }
    // An absolute name is a path already; another name is looked up among the document's user
    // patterns.
    params.userPatternPath = IsAbsolutePath(name) ? name : documentOptions->GetUserPatterns()->GetFilePath(name);
    if (isTrained) {
        const auto debugOptions = GetDebugOptions();
        if (!debugOptions->GetTechFontName().empty()) {
            params.trainingFontName = debugOptions->GetTechFontName();
        }
        // A size of -1 stands for none set and, like an empty font name, leaves the parameter as
        // it was.
        if (debugOptions->GetTechFontSize() != -1) {
            params.trainingFontSize = debugOptions->GetTechFontSize();
        }
    }
}

void COcrOptionsTranslator::FillLanguages(CRecognizerParams& params) const {
    const IOcrLanguage& language = options->GetLanguage();
    const auto attributes = options->GetAttributes();
    // The languages come either by name from the document's database or ready-made from a text
    // language. `AlwaysAddLatinCharacters` matters only to the first way, where the text language
    // is created here.
    if (language.IsLanguageDatabaseLanguage()) {
        const auto textLanguage = documentOptions->GetLanguageDatabase()->CreateTextLanguage(
            language.GetLanguageNames(), attributes.Has(TOcrOptions::AlwaysAddLatinCharacters));
        params.languages = textLanguage->GetLanguages();
    } else {
        params.languages = language.AsTextLanguageLanguage().GetTextLanguage().GetLanguages();
    }
    // Works on the list filled just above, so it cannot come earlier.
    AddUserDictionaryDescriptions(params.languages, language, *documentOptions->GetUserDictionaries());

    const TOcrLanguageDetectionMode mode = options->GetLanguageDetectionMode();
    // `Detect` always turns detection on, `Auto` leaves it to the number and names of the
    // languages, and any other mode keeps it off.
    const bool isDetected =
        mode == TOcrLanguageDetectionMode::Detect ||
        (mode == TOcrLanguageDetectionMode::Auto && NeedsAutoLanguageDetection(options->GetLanguage()));
    // Both flags are written in either case, and the fast one is never set without detection
    // itself.
    params.flags.Set(EFlag::DetectLanguage, isDetected);
    params.flags.Set(EFlag::DetectLanguageFast,
                     isDetected && attributes.Has(TOcrOptions::UseFastLanguageDetectionMode));
}

// Three languages are too few and four are enough, but a list of five with `Receipt` among them is
// not detected automatically.
bool NeedsAutoLanguageDetection(const IOcrLanguage& language) {
    constexpr int32_t ManyLanguages = 4;
    const auto names = language.GetLanguageNames();
    return language.GetLanguageCount() >= ManyLanguages && std::ranges::find(names, u"Receipt") == names.end();
}

// The text types are derived from the recognizer parameters, so those have to be filled before
// they are passed in.
Lorvane::CTextTypeDetectionParams CreateTextTypeDetectionParams(const CRecognizerParams& params) {
    const auto services =
        VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices");
    return {.textTypes = services->GetTextTypes(params)};
}

// Each prohibition is carried over by itself; the translation neither combines them nor checks
// them against the mode.
Lorvane::COrientationDetectionParams CreateOrientationDetectionParams(const IOrientationDetectionOptions& options) {
    using enum TOrientationDetectionOptions;
    const auto attributes = options.GetAttributes();
    return {
        .prohibitClockwise = attributes.Has(ProhibitClockwiseRotation),
        .prohibitCounterClockwise = attributes.Has(ProhibitCounterClockwiseRotation),
        .prohibitUpsideDown = attributes.Has(ProhibitUpsideDownRotation),
        .detectReadingType = attributes.Has(CorrectOrientationDetectTextReadingType),
        .mode = OrientationModePairs.ToPeer(options.GetMode()),
    };
}

}  // namespace Kavari
