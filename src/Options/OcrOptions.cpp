/*
 * Describes the recognition options in a table of fields and defines the setters that do more than
 * assign. The functions before the table turn values of older records into calls of today's
 * setters. After loading, the text types and the speed mode pass through their setters once more,
 * which replace outdated values. The combined detection mode has no field of its own: it is worked
 * out from the detection mode and the attribute for fast detection.
 */
#include "Options/OcrOptions.h"

#include "Library/DefaultOptions.h"
#include "Options/OldVersions/OldVersions.h"

namespace Kavari {

namespace {

using ECombined = TCombinedLanguageDetectionMode;

// Older texts leave out what was the default.

void TakeOldOcrAttributes(IOcrOptions& options, const VObj::CEnumSet<OldVersions::TOcrOptionsV7>* old) {
    // A null pointer means that the record had no such value, and the default document options
    // supply it.
    options.SetAttributes(old != nullptr ? Convert(*old) : DefaultDocumentOptions().GetOcrOptions()->GetAttributes());
}

/// Only `DetectFast` was fast.
void TakeOldDetectionMode(IOcrOptions& options, const ECombined* old) {
    // The casts between the two enumerations rely on equal numbers for the modes that both have.
    const ECombined mode =
        old != nullptr ? *old
                       : static_cast<ECombined>(DefaultDocumentOptions().GetOcrOptions()->GetLanguageDetectionMode());
    const bool isFast = mode == ECombined::DetectFast;
    // The flag is written in both cases, because it may be set already, as it is by default. An
    // old Detect clears it and an old DetectFast sets it, while both end up with the mode Detect.
    options.SetAttributes(options.GetAttributes().Set(TOcrOptions::UseFastLanguageDetectionMode, isFast));
    options.SetLanguageDetectionMode(isFast ? TOcrLanguageDetectionMode::Detect
                                            : static_cast<TOcrLanguageDetectionMode>(mode));
}

void TakeOldTextTypes(IOcrOptions& options, VObj::CEnumSet<OldVersions::TTextTypeV1> old) {
    const OldVersions::CTextTypes types = Convert(old);
    options.SetTextTypes(types.textTypes);
    // Where the old types say nothing of handwriting, the present recogniser stays. An old set
    // with just LegacyHandWritten gives the type HandWritten and the recogniser Legacy.
    options.SetHandwritingRecognizer(types.handwritingRecognizer.value_or(options.GetHandwritingRecognizer()));
}

// The same limit as in the setter; -1 is also the default.
bool IsCellsCount(const int32_t& count) {
    return count >= -1;
}
bool HasName(const TOcrLanguageDetectionMode& mode) {
    return !VObj::EnumValueToName(mode).empty();
}

}  // namespace

const COptionTable& COcrOptions::Table() const {
    using EPart = TOcrOptionsPart;
    // The number given to Old or OldBinary is the first version with today's form: attributes were
    // stored as TOcrOptionsV7 up to version 7, hence 8. The copy order below names the rows by
    // position, counted from 0, so a row that is added or moved changes it too.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes).Old<TakeOldOcrAttributes>(8).Part(EPart::General),
        KAVARI_FIELD(CaseRecognitionMode, caseRecognitionMode).Counted().Part(EPart::General),
        KAVARI_FIELD(FieldMarkingType, fieldMarkingType).Counted().Part(EPart::General),
        KAVARI_FIELD(WritingStyle, writingStyle).Part(EPart::General),
        KAVARI_FIELD(CellsCount, cellsCount).OnLoad<IsCellsCount>().Part(EPart::General),
        KAVARI_FIELD(HandwritingRecognizer, handwritingRecognizer)
            .SinceBinary(2, EWhenAbsent::Default)
            .Counted()
            .Part(EPart::General),
        KAVARI_FIELD(TextTypes, textTypes).OldBinary<TakeOldTextTypes>(2).Part(EPart::TextTypes),
        KAVARI_FIELD(SuspiciousHighlightLevel, suspiciousHighlightLevel)
            .Counted()
            .Part(EPart::SuspiciousHighlightLevel),
        KAVARI_FIELD(PatternName, patternName).Part(EPart::PatternName),
        KAVARI_FIELD(PatternMode, patternMode).Counted().Part(EPart::PatternMode),
        KAVARI_LANGUAGE_FIELD(language).Part(EPart::Language),
        KAVARI_FIELD(SpeedQualityMode, speedQualityMode).Counted().Part(EPart::SpeedQualityMode),
        KAVARI_FIELD(LanguageDetectionMode, languageDetectionMode)
            .Old<TakeOldDetectionMode>(5)
            .OnLoad<HasName>()
            .Part(EPart::LanguageDetectionMode),
        KAVARI_FIELD(RecognizerParamsScript, recognizerParamsScript).Part(EPart::RecognizerParamsScript),
    };
    // The setter of the text types may change the recogniser for handwriting.
    static constexpr uint8_t copyOrder[] = {0, 1, 2, 3, 4, 6, 5, 7, 8, 9, 10, 11, 12, 13};
    // TextTypes is row 6 and HandwritingRecognizer row 5. With 6 copied before 5, the copied
    // recogniser has the last word over what SetTextTypes chose.
    static constexpr COptionTable table(
        {.fields = fields, .binaryVersion = 10, .signedVersion = 10, .copyOrder = copyOrder});
    return table;
}

const IOcrOptions* COcrOptions::Defaults() const {
    return DefaultDocumentOptions().GetOcrOptions();
}

/// A record may hold what the setters convert.
void COcrOptions::AfterLoad(int32_t, EStoredForm) {
    SetTextTypes(values.textTypes);
    SetSpeedQualityMode(values.speedQualityMode);
}

// TakeLegacyHandwriting changes the set in place, so both branches assign converted types. It
// answers true only if value 4 came without HandWritten: 4 alone gives HandWritten and the
// recogniser Legacy, while 4 together with HandWritten gives HandWritten and leaves the recogniser
// as it is.
void COcrOptions::SetTextTypes(VObj::CEnumSet<TTextType> types) {
    if (!OldVersions::TakeLegacyHandwriting(types)) {
        Assign(values.textTypes, types);
        return;
    }
    // Lives to the end of the method and so spans both changes.
    const COptionsNotifySender change(*this);
    Assign(values.textTypes, types);
    SetHandwritingRecognizer(THandwritingRecognizer::Legacy);
}

void COcrOptions::SetSpeedQualityMode(TOcrSpeedQualityMode mode) {
    // Balanced is kept as Normal, so the getter does not give back what was set in that case.
    Assign(values.speedQualityMode, mode == TOcrSpeedQualityMode::Balanced ? TOcrSpeedQualityMode::Normal : mode);
}

// The attribute counts only with the mode Detect, which it turns into DetectFast. With the default
// values the attribute is set but the mode is Auto, so the answer is Auto.
TCombinedLanguageDetectionMode COcrOptions::GetCombinedLanguageDetectionMode() const {
    const TOcrLanguageDetectionMode mode = values.languageDetectionMode;
    VObj::Verify(HasName(mode));
    return mode == TOcrLanguageDetectionMode::Detect && values.attributes.Has(TOcrOptions::UseFastLanguageDetectionMode)
               ? ECombined::DetectFast
               : static_cast<ECombined>(mode);
}

void COcrOptions::SetCombinedLanguageDetectionMode(TCombinedLanguageDetectionMode mode) {
    VObj::Verify(!VObj::EnumValueToName(mode).empty());
    const COptionsNotifySender change(*this);
    // A copy, so that the held attributes change only through their setter.
    auto attributes = values.attributes;
    SetAttributes(attributes.Set(TOcrOptions::UseFastLanguageDetectionMode, mode != ECombined::Detect));
    // DetectFast has no value in the stored enumeration, so it is kept as Detect with the
    // attribute set. Detect clears the attribute, and the getter can tell the two apart.
    SetLanguageDetectionMode(mode == ECombined::DetectFast ? TOcrLanguageDetectionMode::Detect
                                                           : static_cast<TOcrLanguageDetectionMode>(mode));
}

void COcrOptions::SetLanguageAndDetectionMode(const IOcrLanguage& language, TOcrLanguageDetectionMode mode) {
    const COptionsNotifySender change(*this);
    SetLanguage(language);
    SetLanguageDetectionMode(mode);
}

void COcrOptions::SetLanguageAndCombinedDetectionMode(const IOcrLanguage& language,
                                                      TCombinedLanguageDetectionMode mode) {
    // SetCombinedLanguageDetectionMode checks this as well, but only after the language would have
    // been replaced.
    VObj::Verify(!VObj::EnumValueToName(mode).empty());
    const COptionsNotifySender change(*this);
    SetLanguage(language);
    SetCombinedLanguageDetectionMode(mode);
}

}  // namespace Kavari
