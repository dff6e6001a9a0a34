/*
 * Writes the fields of merged options to an archive, one overload for each kind of options. Each
 * overload lists its fields by hand and passes them to Sign, which stores them in the order of the
 * arguments. The options have to be merged before, since complete values are read here.
 */
#include "Options/Merge/OptionsSignature.h"

#include <Kavari/IBarcodeBlockOptions.h>
#include <Kavari/IObjectsExtractionOptions.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/ITextBlockOptions.h>

namespace Kavari {

namespace {

/// Enumerations as numbers, whatever the number.
void Sign(VObj::CArchive& archive, const auto&... values) {
    const auto store = [&](const auto& value) {
        // Sets of enumerators are classes, not enumerations, and take the other branch as they
        // are.
        if constexpr (std::is_enum_v<std::remove_cvref_t<decltype(value)>>) {
            archive.Store(static_cast<int32_t>(value));
        } else {
            archive.Store(value);
        }
    };
    (store(values), ...);
}

}  // namespace

void WriteSignature(VObj::CArchive& archive, const IOcrOptions& merged, ESignedLanguage language) {
    Sign(archive, merged.GetAttributes(), merged.GetTextTypes(), merged.GetSuspiciousHighlightLevel(),
         merged.GetCaseRecognitionMode(), merged.GetFieldMarkingType(), merged.GetPatternName(),
         merged.GetPatternMode(), merged.GetWritingStyle(), merged.GetCellsCount());
    // Nothing is written in place of a language left out, so the two forms differ in length as
    // well.
    if (language == ESignedLanguage::Included) {
        Sign(archive, merged.GetLanguage());
    }
    Sign(archive, merged.GetSpeedQualityMode(), merged.GetLanguageDetectionMode());
}

void WriteSignature(VObj::CArchive& archive, const IBarcodeBlockOptions& merged) {
    Sign(archive, merged.GetAttributes(), merged.GetAllowedOrientation(), merged.GetTextCodePage(),
         merged.GetAllowedTypes(), merged.GetAllowedSupplementTypes());
}

void WriteSignature(VObj::CArchive& archive, const IObjectsExtractionOptions& merged) {
    Sign(archive, merged.GetAttributes(), merged.GetTextGraphicsType(), merged.GetXInfoMode());
}

void WriteSignature(VObj::CArchive& archive, const ITextBlockOptions& merged) {
    // The paragraph types come before the skew correction, the other way round than in
    // CTextBlockOverride::Serialize.
    Sign(archive, merged.GetAttributes(), merged.GetAllowedParagraphTypes(), merged.GetSkewCorrectionMode());
}

}  // namespace Kavari
