/*
 * Describes the stored fields of the synthesis options in one constant table and names the object
 * that supplies their defaults. A row ties an option name to a member of the values struct, and
 * the attributes row also refers to a converter for sets in the TSynthesisOptionsV2 form, which
 * writes its result through the public setters.
 */
#include "Options/SynthesisOptions.h"

#include "Library/DefaultOptions.h"
#include "Options/OldVersions/OldVersions.h"

namespace Kavari {

namespace {

void TakeOldSynthesisAttributes(ISynthesisOptions& options, VObj::CEnumSet<OldVersions::TSynthesisOptionsV2> old) {
    options.SetAttributes(Convert(old));
    // In the old set this was a plain flag, while now it is a three-state property of its own, so
    // it is carried over separately. Without the flag the property is left untouched, not set to
    // No.
    if (old.Has(OldVersions::TSynthesisOptionsV2::UseDetectWordBackgroundColor)) {
        options.SetDetectWordBackgroundColor(TThreeStatePropertyValue::Yes);
    }
}

}  // namespace

const COptionTable& CSynthesisOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes).Old<TakeOldSynthesisAttributes>(3),
        KAVARI_FIELD(PagePoolSize, pagePoolSize),
        KAVARI_FIELD(ParagraphExtractionMode, paragraphExtractionMode).Small(),
        KAVARI_FIELD(FontFormattingDetectionMode, fontFormattingDetectionMode),
        KAVARI_FIELD(MonospaceDetectionMode, monospaceDetectionMode).Small(),
        KAVARI_FIELD(DetectTextColor, detectTextColor).Small(),
        KAVARI_FIELD(AllowGrayTextColor, allowGrayTextColor).Small(),
        KAVARI_FIELD(DetectBackgroundColor, detectBackgroundColor).Small(),
        KAVARI_FIELD(AllowGrayBackgroundColor, allowGrayBackgroundColor).Small(),
        KAVARI_FIELD(CorrectDynamicRange, correctDynamicRange).Small(),
        KAVARI_FIELD(FontDetectionMode, fontDetectionMode),
        KAVARI_FIELD(DetectWordBackgroundColor, detectWordBackgroundColor).Since(3),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 6, .signedVersion = 6, .resetBelow = 6});
    return table;
}

const ISynthesisOptions* CSynthesisOptions::Defaults() const {
    return DefaultDocumentOptions().GetSynthesisOptions();
}

}  // namespace Kavari
