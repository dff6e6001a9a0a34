#pragma once

#include "OptionKernel/FieldKinds.h"

#include <Image/IImagePreprocessorParams.h>
#include <Kavari/IImagePreprocessOperations.h>

/// The values that a view of the preprocessing operations shows. Each of them may be left unspecified.
namespace Kavari {

/// What the records do with their tables of fields, of which `attributes` is the first.
template <class Record>
class TImagePreprocessRecord {
public:
    /// Whether nothing is specified.
    bool IsEmpty() const { return Self().attributes.specified.IsEmpty() && CountSpecified() == 0; }
    /// Whether all fields are specified; a record inside this one may be in part.
    bool IsComplete() const {
        const auto all = decltype(Record::attributes.specified)::All();
        return Self().attributes.specified == all && CountSpecified() == std::ranges::count_if(Settings(), HasValue);
    }
    friend bool operator==(const Record& a, const Record& b) {
        return a.IsEmpty() ? b.IsEmpty() : std::ranges::all_of(Record::Table().fields, [&](const COptionField& field) {
            return field.kind->IsEqual(field, &a, {.options = &b});
        });
    }

    /// Blocks are signed with these bytes, so they must be the same after the way through the named form. That form has
    /// only the switches that are specified.
    void Serialize(VObj::CArchive& archive) {
        Record exchanged = archive.IsStoring() ? Self() : Record();
        exchanged.attributes.values = exchanged.attributes.values & exchanged.attributes.specified;
        exchanged.SerializeFields(archive);
        if (archive.IsLoading()) {
            Self() = std::move(exchanged);
        }
    }
    void Serialize(CArchiveNode& node) { SerializeFields(node); }

    /// Lists whatever is specified, without regard to the host's defaults.
    bool Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output,
                 const Record& = {}) {
        const Record unspecified;
        return ProcessFields(Record::Table(), request, depth, output, &Self(), {.options = &unspecified});
    }

private:
    Record& Self() { return static_cast<Record&>(*this); }
    const Record& Self() const { return static_cast<const Record&>(*this); }
    static std::span<const COptionField> Settings() { return Record::Table().fields.subspan(1); }
    static bool HasValue(const COptionField& field) { return field.get != nullptr; }

    std::ptrdiff_t CountSpecified() const {
        const Record unspecified;
        return std::ranges::count_if(Settings(), [&](const COptionField& field) {
            return !field.kind->IsEqual(field, &Self(), {.options = &unspecified});
        });
    }

    template <class Archive>
    void SerializeFields(Archive& archive) {
        const Record unspecified;
        CRecordVersion version = SerializeVersion(Record::Table(), archive);
        version.newObject = {.options = &unspecified};
        for (const COptionField& field : Record::Table().fields) {
            SerializeField(field, archive, version, {&Self(), &Self()});
        }
    }
};

struct CImageCorrectResolutionOptionsData : TImagePreprocessRecord<CImageCorrectResolutionOptionsData> {
    COptionalEnumSet<TImageCorrectResolutionOptions> attributes;
    VObj::COptional<VObj::CSize> pageSizeInMm;
    VObj::COptional<VObj::CInterval> trusted;

    static const COptionTable& Table();
};

struct CImageBinarizationOptionsData : TImagePreprocessRecord<CImageBinarizationOptionsData> {
    COptionalEnumSet<TImageBinarizationOptions> attributes;
    VObj::COptional<uint8_t> threshold;

    static const COptionTable& Table();
};

/// Parameters of the image component's own, or none. They are shared and don't change; those that store the same
/// are equal.
struct CImagePreprocessorParams {
    VObj::CPtr<const Image::IImagePreprocessorParams> object;

    void Serialize(VObj::CArchive& archive);
    void Serialize(CArchiveNode& node);
    friend bool operator==(const CImagePreprocessorParams& a, const CImagePreprocessorParams& b);
};

struct CImagePreprocessOperationsData : TImagePreprocessRecord<CImagePreprocessOperationsData> {
    COptionalEnumSet<TImagePreprocessOperations> attributes;
    CImageCorrectResolutionOptionsData resolution;
    CImageBinarizationOptionsData binarization;
    VObj::COptional<VObj::CEnumSet<TSkewSearchMode>> skewMode;
    VObj::COptional<CColor> backgroundColor;
    VObj::COptional<int32_t> brightness;
    VObj::COptional<int32_t> contrast;
    VObj::COptional<VObj::CEnumSet<TImagePreprocessColorName>> removeColorMarks;
    VObj::COptional<int32_t> garbageSize;
    VObj::COptional<int32_t> xResolution;
    VObj::COptional<int32_t> yResolution;
    VObj::COptional<VObj::CSize> pageSizeInMm;
    VObj::COptional<TRotationType> rotationType;
    CImagePreprocessorParams preprocessParams;
    VObj::COptional<TMirrorImageType> mirrorType;
    VObj::COptional<VObj::CEnumSet<TStraightenLinesMode>> straightenLinesMode;

    /// Less than -1 is an internal error.
    void SetGarbageSize(const VObj::COptional<int32_t>& size);

    static const COptionTable& Table();
};

}  // namespace Kavari
