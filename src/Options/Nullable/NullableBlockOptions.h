/*
 * Describes which options barcode blocks, text blocks, extracted objects and layouts can set or
 * leave unset. Each override record holds the optional values and names, for the templates, the
 * interfaces, the document's getter, the switches and the fields that belong to it. A nullable
 * class is built on the record, a not nullable class on the nullable one, and a combination joins
 * the two. MergeOptions walks the same lists of fields, so a field missing from Fields would not
 * be merged.
 */
#pragma once

#include "Options/Nullable/NullableOptions.h"

#include <Kavari/IBarcodeBlockOptions.h>
#include <Kavari/ILayoutOptions.h>
#include <Kavari/INullableBlockOptions.h>
#include <Kavari/IObjectsExtractionOptions.h>
#include <Kavari/ITextBlockOptions.h>
#include <Kavari/SharedSets.h>

/// What barcode blocks, text blocks and layouts set for themselves; a text block's recognition options stand in
/// NullableOcrOptions.h. The stored form of each is its fields in their order:
///
///     version
///     attributes         COptionalEnumSet
///     each other field   COptional
namespace Kavari {

/// Version 1.
struct CBarcodeBlockOverride {
    using CRecord = CBarcodeBlockOverride;
    using IComplete = IBarcodeBlockOptions;
    using INullable = INullableBarcodeBlockOptions;
    // A pointer to a member function, with which a template can fetch the matching options from a
    // document without knowing their kind.
    static constexpr auto OfDocument = &IDocumentOptions::GetBarcodeBlockOptions;
    static constexpr auto Switches = GetNullableBarcodeBlockOptionsAttributes();

    COptionalEnumSet<TBarcodeBlockOptions> attributes;
    // Unset and empty are two states: in a merge an unset value gives way to the document's, while
    // an empty set is kept as the block's own.
    VObj::COptional<VObj::CEnumSet<TBarcodeOrientation>> allowedOrientation;
    VObj::COptional<uint32_t> textCodePage;
    VObj::COptional<VObj::CEnumSet<TBarcodeType>> allowedTypes;
    VObj::COptional<VObj::CEnumSet<TBarcodeSupplementType>> allowedSupplementTypes;

    // Hands over the fields as the arguments of one call and returns what the visitor returns, so
    // the visitor has to accept any number of them. The attributes are not among them, since they
    // are merged in their own way.
    static auto Fields(auto visit) {
        return visit(KAVARI_OVERRIDDEN(AllowedOrientation, allowedOrientation),
                     KAVARI_OVERRIDDEN(TextCodePage, textCodePage), KAVARI_OVERRIDDEN(AllowedTypes, allowedTypes),
                     KAVARI_OVERRIDDEN(AllowedSupplementTypes, allowedSupplementTypes));
    }
    // A new field has to be added here as well as in Fields, because the stored form doesn't come
    // from that list.
    void Serialize(VObj::CArchive& archive);
    bool Mend() const;
    // Compares member by member, the attributes included, so a new member takes part without
    // further code.
    friend bool operator==(const CRecord&, const CRecord&) = default;
};

/// Version 0.
struct CObjectsExtractionOverride {
    using CRecord = CObjectsExtractionOverride;
    using IComplete = IObjectsExtractionOptions;
    using INullable = INullableObjectsExtractionOptions;
    static constexpr auto OfDocument = &IDocumentOptions::GetObjectsExtractionOptions;
    static constexpr auto Switches = GetNullableObjectsExtractionOptionsAttributes();

    COptionalEnumSet<TObjectsExtractionOptions> attributes;
    // A single choice, unlike the sets of allowed values in the barcode record.
    VObj::COptional<TTextGraphicsType> textGraphicsType;
    VObj::COptional<TObjectsExtractionXInfoMode> xInfoMode;

    static auto Fields(auto visit) {
        return visit(KAVARI_OVERRIDDEN(TextGraphicsType, textGraphicsType), KAVARI_OVERRIDDEN(XInfoMode, xInfoMode));
    }
    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CRecord&, const CRecord&) = default;
};

/// Version 2. Up to version 1 the kind of a business card's field followed.
struct CTextBlockOverride {
    using CRecord = CTextBlockOverride;
    using IComplete = ITextBlockOptions;
    using INullable = INullableTextBlockOptions;
    static constexpr auto OfDocument = &IDocumentOptions::GetTextBlockOptions;
    static constexpr auto Switches = GetNullableTextBlockOptionsAttributes();

    COptionalEnumSet<TTextBlockOptions> attributes;
    VObj::COptional<TSkewCorrectionMode> skewCorrectionMode;
    // An empty set is a value too, and then overrides the document's paragraph types.
    VObj::COptional<VObj::CEnumSet<TAllowedParagraphType>> allowedParagraphTypes;

    // In the order of the stored form, but the merge doesn't depend on it, as each field is set on
    // its own.
    static auto Fields(auto visit) {
        return visit(KAVARI_OVERRIDDEN(SkewCorrectionMode, skewCorrectionMode),
                     KAVARI_OVERRIDDEN(AllowedParagraphTypes, allowedParagraphTypes));
    }
    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CRecord&, const CRecord&) = default;
};

/// No version but that of the attributes.
struct CLayoutOverride {
    using CRecord = CLayoutOverride;
    using IComplete = ILayoutOptions;
    using INullable = INullableLayoutOptions;
    static constexpr auto OfDocument = &IDocumentOptions::GetLayoutOptions;
    // Takes in the whole enumeration, where the block records get their switches from a function
    // for the nullable interface.
    static constexpr auto Switches = VObj::CEnumSet<TLayoutOptions>::All();

    COptionalEnumSet<TLayoutOptions> attributes;

    // The visitor is called without arguments, so a fold over its fields must be one that allows
    // an empty pack, as the comma in the merge does.
    static auto Fields(auto visit) { return visit(); }
    // The attributes are the whole stored form; no version of the record precedes them.
    void Serialize(VObj::CArchive& archive) { archive.Serialize(attributes); }
    friend bool operator==(const CRecord&, const CRecord&) = default;
};

// Adds the accessors of the single fields to what the template makes of the record. Each line
// pairs the name used in the interface with the member of CBarcodeBlockOverride that holds the
// value.
class CNullableBarcodeBlockOptions : public TNullableOptions<CBarcodeBlockOverride> {
public:
    using TNullableOptions::TNullableOptions;

    KAVARI_NULLABLE_FIELD(AllowedOrientation, allowedOrientation)
    KAVARI_NULLABLE_FIELD(TextCodePage, textCodePage)
    KAVARI_NULLABLE_FIELD(AllowedTypes, allowedTypes)
    KAVARI_NULLABLE_FIELD(AllowedSupplementTypes, allowedSupplementTypes)
};

// Stands on the nullable class, not on the record, which is why its lines give just the interface
// name and no member.
class CNotNullableBarcodeBlockOptions : public TNotNullableOptions<CNullableBarcodeBlockOptions> {
public:
    using TNotNullableOptions::TNotNullableOptions;

    KAVARI_NOT_NULLABLE_FIELD(AllowedOrientation)
    KAVARI_NOT_NULLABLE_FIELD(TextCodePage)
    KAVARI_NOT_NULLABLE_FIELD(AllowedTypes)
    KAVARI_NOT_NULLABLE_FIELD(AllowedSupplementTypes)
};

// Its two fields are the ones in CObjectsExtractionOverride::Fields; the lists have to be kept in
// step by hand.
class CNullableObjectsExtractionOptions : public TNullableOptions<CObjectsExtractionOverride> {
public:
    using TNullableOptions::TNullableOptions;

    KAVARI_NULLABLE_FIELD(TextGraphicsType, textGraphicsType)
    KAVARI_NULLABLE_FIELD(XInfoMode, xInfoMode)
};

class CNotNullableObjectsExtractionOptions : public TNotNullableOptions<CNullableObjectsExtractionOptions> {
public:
    using TNotNullableOptions::TNotNullableOptions;

    KAVARI_NOT_NULLABLE_FIELD(TextGraphicsType)
    KAVARI_NOT_NULLABLE_FIELD(XInfoMode)
};

// The attributes need no line here, as they are not among the fields of the record.
class CNullableTextBlockOptions : public TNullableOptions<CTextBlockOverride> {
public:
    using TNullableOptions::TNullableOptions;

    KAVARI_NULLABLE_FIELD(SkewCorrectionMode, skewCorrectionMode)
    KAVARI_NULLABLE_FIELD(AllowedParagraphTypes, allowedParagraphTypes)
};

// Repeats the names of CNullableTextBlockOptions, so a field added there needs its line here too.
class CNotNullableTextBlockOptions : public TNotNullableOptions<CNullableTextBlockOptions> {
public:
    using TNotNullableOptions::TNotNullableOptions;

    KAVARI_NOT_NULLABLE_FIELD(SkewCorrectionMode)
    KAVARI_NOT_NULLABLE_FIELD(AllowedParagraphTypes)
};

using CNullableLayoutOptions = TNullableOptions<CLayoutOverride>;
using CNotNullableLayoutOptions = TNotNullableOptions<CNullableLayoutOptions>;

/// "Kavari.NullableBarcodeBlockOptions"
using CBarcodeBlockOptionsCombination =
    TOptionsCombination<CNullableBarcodeBlockOptions, CNotNullableBarcodeBlockOptions>;
/// "Kavari.NullableObjectsExtractionOptions"
using CObjectsExtractionOptionsCombination =
    TOptionsCombination<CNullableObjectsExtractionOptions, CNotNullableObjectsExtractionOptions>;
/// "Kavari.NullableTextBlockOptions"
using CTextBlockOptionsCombination = TOptionsCombination<CNullableTextBlockOptions, CNotNullableTextBlockOptions>;
/// Only layouts make them.
using CLayoutOptionsCombination = TOptionsCombination<CNullableLayoutOptions, CNotNullableLayoutOptions>;

}  // namespace Kavari
