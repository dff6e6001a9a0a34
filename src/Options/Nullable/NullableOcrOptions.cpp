/*
 * Loads and stores the recognition options that a block overrides, and sets those that span
 * several fields. Each setter here changes a copy of the record and passes it to `Change`, which
 * mends it before it replaces the old one. Loading takes the same path through `Exchange`, with
 * values of older versions translated as they are read, while storing writes the record directly.
 * The not-nullable face keeps no data of its own and asks `own`.
 */
#include "Options/Nullable/NullableOcrOptions.h"

#include "Options/OldVersions/OldVersions.h"

#include <Wendeq/Languages.h>

namespace Kavari {

namespace {

using ECombined = TCombinedLanguageDetectionMode;

VObj::COptional<COcrLanguageField> CopyOf(const IOcrLanguage* language) {
    return language != nullptr ? VObj::COptional(COcrLanguageField::CloneOf(*language)) : std::nullopt;
}

// The combined mode is kept as two values. `DetectFast` has no counterpart of its own and becomes
// `Detect` plus the switch; the others are cast, so both enumerations must give them the same
// numbers.
void SetDetectionMode(COcrOverride& record, ECombined mode, bool isFast) {
    record.attributes.Specify(TOcrOptions::UseFastLanguageDetectionMode, isFast);
    record.languageDetectionMode = mode == ECombined::DetectFast ? TOcrLanguageDetectionMode::Detect
                                                                 : static_cast<TOcrLanguageDetectionMode>(mode);
}

void SetDetectionMode(COcrOverride& record, VObj::COptional<ECombined> mode) {
    if (mode) {
        // Turns the switch on for every mode but `Detect`. The combined getter looks at it for
        // `Detect` only.
        SetDetectionMode(record, *mode, *mode != ECombined::Detect);
    } else {
        record.attributes.Unspecify(TOcrOptions::UseFastLanguageDetectionMode);
        record.languageDetectionMode.reset();
    }
}

// What older versions stored

/// Only `DetectFast` was fast.
void TakeOldDetectionMode(COcrOverride& record, VObj::COptional<ECombined> old) {
    // Runs after the attributes are read, so a stored mode overrides the switch found there;
    // without one the switch stays as loaded.
    record.languageDetectionMode.reset();
    if (old) {
        SetDetectionMode(record, *old, *old == ECombined::DetectFast);
    }
}

void TakeOldTextTypes(COcrOverride& record, VObj::COptional<VObj::CEnumSet<OldVersions::TTextTypeV1>> old) {
    record.textTypes.reset();
    if (old) {
        const OldVersions::CTextTypes types = Convert(*old);
        record.textTypes = types.textTypes;
        // `Auto` counts as no choice here and leaves the recogniser as it is.
        if (types.handwritingRecognizer.value_or(THandwritingRecognizer::Auto) != THandwritingRecognizer::Auto) {
            record.handwritingRecognizer = types.handwritingRecognizer;
        }
    }
}

}  // namespace

VObj::COptional<COcrLanguageField> COcrOverride::LanguageOf(const INullableOcrOptions& options) {
    const VObj::CPtr<const IOcrLanguage> language(options.GetLanguage());
    return language ? VObj::COptional(COcrLanguageField(language)) : std::nullopt;
}

// The order of the calls is the stored format, for loading and storing alike. When loading, the
// record starts as a copy of the current one, so a part that isn't named keeps its values.
void COcrOverride::Serialize(VObj::CArchive& archive, COcrOptionsParts parts) {
    using enum TOcrOptionsPart;
    const int32_t version = archive.SerializeVersion(9);
    const auto serialize = [&](TOcrOptionsPart part, auto&... fields) {
        if (parts.Has(part)) {
            archive.Serialize(fields...);
        }
    };

    if (version >= 8) {
        serialize(General, attributes);
    } else if (parts.Has(General)) {
        if (version < 2) {
            // Version 1 holds no recogniser, so without this the current one would survive
            // loading. It must come before the text types, which may choose one.
            handwritingRecognizer.reset();
        }
        attributes = Convert(archive.Load<COptionalEnumSet<OldVersions::TOcrOptionsV7>>());
    }
    serialize(General, caseRecognitionMode, fieldMarkingType);
    serialize(SuspiciousHighlightLevel, suspiciousHighlightLevel);
    serialize(PatternName, patternName);
    serialize(PatternMode, patternMode);
    serialize(General, writingStyle, cellsCount);
    // Must come before `Mend`, which would refuse the whole record for the same id.
    ForgetUnknown(writingStyle, Wendeq::Languages::IsValidId, archive);
    if (parts.Has(Language)) {
        SerializeLanguage(archive);
    }
    if (version >= 2) {
        serialize(TextTypes, textTypes);
    } else if (parts.Has(TextTypes)) {
        TakeOldTextTypes(*this, archive.Load<VObj::COptional<VObj::CEnumSet<OldVersions::TTextTypeV1>>>());
    }
    serialize(SpeedQualityMode, speedQualityMode);
    if (version >= 5) {
        serialize(LanguageDetectionMode, languageDetectionMode);
    } else if (parts.Has(LanguageDetectionMode)) {
        // A version 4 record with `DetectFast` ends up as `Detect` with the fast switch on.
        TakeOldDetectionMode(*this, archive.Load<VObj::COptional<ECombined>>());
    }
    serialize(RecognizerParamsScript, recognizerParamsScript);
    if (version >= 2) {
        serialize(General, handwritingRecognizer);
    }
}

void COcrOverride::SerializeLanguage(VObj::CArchive& archive) {
    bool isAbsent = !language;
    archive.Serialize(isAbsent);
    if (archive.IsLoading()) {
        // Makes an empty language for the archive to fill, or drops the current one.
        language = isAbsent ? std::nullopt : VObj::COptional(COcrLanguageField());
    }
    if (!isAbsent) {
        archive.Serialize(*language);
    }
}

// Runs twice on loading, in `Exchange` and again in `Change`, so a mended record must pass
// unchanged.
bool COcrOverride::Mend() {
    if (textTypes && OldVersions::TakeLegacyHandwriting(*textTypes)) {
        handwritingRecognizer = THandwritingRecognizer::Legacy;
    }
    if (speedQualityMode == TOcrSpeedQualityMode::Balanced) {
        speedQualityMode = TOcrSpeedQualityMode::Normal;
    }
    // An unspecified count passes as 0, and -1 is the lowest one allowed: -2 makes loading fail,
    // and is an internal error in a setter.
    return cellsCount.value_or(0) >= -1 && (!writingStyle || Wendeq::Languages::IsValidId(*writingStyle));
}

bool CNullableOcrOptions::IsComplete() const {
    COcrOverride filled = record;
    // Filled in on a copy only, so that an unspecified recogniser doesn't make the options
    // incomplete.
    filled.handwritingRecognizer = THandwritingRecognizer::Auto;
    return TNullableOptions::IsComplete(filled);
}

void CNullableOcrOptions::SetLanguage(const IOcrLanguage* language) {
    Set(&COcrOverride::language, CopyOf(language));
}

VObj::COptional<ECombined> CNullableOcrOptions::GetCombinedLanguageDetectionMode() const {
    const auto mode = record.languageDetectionMode;
    if (!mode) {
        return std::nullopt;
    }
    const bool isFast = record.attributes.Get(TOcrOptions::UseFastLanguageDetectionMode).value_or(false);
    // `Detect` with the switch on gives `DetectFast`; with the switch off or unspecified it stays
    // `Detect`.
    return mode == TOcrLanguageDetectionMode::Detect && isFast ? ECombined::DetectFast : static_cast<ECombined>(*mode);
}

void CNullableOcrOptions::SetCombinedLanguageDetectionMode(VObj::COptional<ECombined> mode) {
    Modify([&](COcrOverride& changed) { SetDetectionMode(changed, mode); });
}

// Both fields change in one step, and the fast switch keeps its value, unlike with the combined
// mode.
void CNullableOcrOptions::SetLanguageAndDetectionMode(const IOcrLanguage* language,
                                                      VObj::COptional<TOcrLanguageDetectionMode> mode) {
    Modify([&](COcrOverride& changed) {
        changed.language = CopyOf(language);
        changed.languageDetectionMode = mode;
    });
}

void CNullableOcrOptions::SetLanguageAndCombinedDetectionMode(const IOcrLanguage* language,
                                                              VObj::COptional<ECombined> mode) {
    Modify([&](COcrOverride& changed) {
        changed.language = CopyOf(language);
        SetDetectionMode(changed, mode);
    });
}

void CNullableOcrOptions::SerializeParts(VObj::CArchive& archive, COcrOptionsParts parts) {
    Exchange(archive, [&](COcrOverride& exchanged) { exchanged.Serialize(archive, parts); });
}

const IOcrLanguage& CNotNullableOcrOptions::GetLanguage() const {
    const IOcrLanguage* const language = own.GetLanguage();
    // The interface returns a reference, so an unspecified language can't be expressed and is an
    // error.
    VObj::Verify(language != nullptr);
    return *language;
}

bool CNotNullableOcrOptions::IsEqual(const IOcrOptions& other) const {
    const auto compared = [](const IOcrOptions& options) {
        return std::tuple(options.GetAttributes(), options.GetTextTypes(), options.GetSuspiciousHighlightLevel(),
                          options.GetCaseRecognitionMode(), options.GetFieldMarkingType(), options.GetPatternName(),
                          options.GetPatternMode(), options.GetWritingStyle(), options.GetCellsCount(),
                          options.GetSpeedQualityMode(), options.GetLanguageDetectionMode());
    };
    // The language is compared last and by its own `IsEqual`, since it comes as an interface.
    return compared(*this) == compared(other) && GetLanguage().IsEqual(other.GetLanguage());
}

}  // namespace Kavari
