/// The binary forms. All fields are optional; a set of switches is stored as COptionalEnumSet tells:
///
///     operations              version 5
///         attributes          switches
///         resolution          version 2, attributes (switches), page size, trusted resolutions (interval)
///         binarization        version 0, attributes (switches), threshold (uint8)
///         skew mode           set
///         background colour   uint32
///         brightness, contrast   int32 each
///         colours of marks    set
///         garbage size        int32
///         x, y resolution     int32 each; one for both in version 0
///         page size           size
///         rotation            int32
///         parameters          object
///         mirroring           int32; since version 4
///         line straightening  set; since version 5
///
/// The rows of the tables stand in this order. Those that begin with `Dropped` are read over in older versions.

#include "Options/Preprocess/ImagePreprocessOperationsData.h"

#include "Foundation/Tools/Base64Coder.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

/// Makes the rows of a record, whose members need no getters and setters.
template <class Record>
struct TRecordFields : TOptionFields<Record, Record> {
    template <auto Member>
    static void Set(Record& record, const std::remove_cvref_t<std::invoke_result_t<decltype(Member), Record&>>& value) {
        record.*Member = value;
    }
    template <auto Member, auto Setter = &Set<Member>>
    static constexpr COptionField Row(const char16_t* key, const char16_t* item) {
        return TOptionFields<Record, Record>::template Value<Member, Member, Setter>(key).Item(item);
    }
};

#define KAVARI_RECORD_FIELD(Key, member) CFields::Row<&CRecord::member>(u"" #Key, u"" #member)

/// What versions before 3 kept of the orientation detection.
struct COldOrientation {
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Load<COptionalEnumSet<TImageOrientationDetectionOptions>>();
        archive.Load<VObj::COptional<int32_t>>();
    }
};

void TakeCommonResolution(CImagePreprocessOperationsData& record, VObj::COptional<int32_t> resolution) {
    record.xResolution = resolution;
    record.yResolution = resolution;
}

/// The named form of the parameters: what they store, in Base64.
struct CParamsText {
    VObj::CUnicodeString text;
    void Serialize(CArchiveNode& node) { node.SerializeValue(u"obj", text); }
};

}  // namespace

const COptionTable& CImageCorrectResolutionOptionsData::Table() {
    using CRecord = CImageCorrectResolutionOptionsData;
    using CFields = TRecordFields<CRecord>;
    static constexpr COptionField fields[] = {
        KAVARI_RECORD_FIELD(Attributes, attributes),
        KAVARI_RECORD_FIELD(PageSizeInMm, pageSizeInMm),
        CFields::Dropped<VObj::COptional<VObj::CSize>>(0, 1),
        KAVARI_RECORD_FIELD(TrustedResolutions, trusted),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 2, .namedVersion = 0, .signedVersion = 2});
    return table;
}

const COptionTable& CImageBinarizationOptionsData::Table() {
    using CRecord = CImageBinarizationOptionsData;
    using CFields = TRecordFields<CRecord>;
    static constexpr COptionField fields[] = {
        KAVARI_RECORD_FIELD(Attributes, attributes),
        KAVARI_RECORD_FIELD(BinarizationThreshold, threshold),
    };
    static constexpr COptionTable table({.fields = fields, .signedVersion = 0});
    return table;
}

const COptionTable& CImagePreprocessOperationsData::Table() {
    using CRecord = CImagePreprocessOperationsData;
    using CFields = TRecordFields<CRecord>;
    static constexpr COptionField fields[] = {
        KAVARI_RECORD_FIELD(Attributes, attributes),
        KAVARI_RECORD_FIELD(ResolutionOptions, resolution),
        CFields::Dropped<COldOrientation>(0, 3),
        KAVARI_RECORD_FIELD(BinarizationOptions, binarization),
        KAVARI_RECORD_FIELD(SkewSearchMode, skewMode),
        KAVARI_RECORD_FIELD(BackgroundFillingColor, backgroundColor),
        KAVARI_RECORD_FIELD(Brightness, brightness),
        KAVARI_RECORD_FIELD(Contrast, contrast),
        KAVARI_RECORD_FIELD(RemoveColorMarksColors, removeColorMarks),
        CFields::Row<&CRecord::garbageSize, &CRecord::SetGarbageSize>(u"GarbageSize", u"garbageSize"),
        KAVARI_RECORD_FIELD(XResolution, xResolution).OldBinary<TakeCommonResolution>(1),
        KAVARI_RECORD_FIELD(YResolution, yResolution).SinceBinary(1),
        KAVARI_RECORD_FIELD(PageSizeInMm, pageSizeInMm),
        KAVARI_RECORD_FIELD(RotationType, rotationType),
        KAVARI_RECORD_FIELD(PreprocessParams, preprocessParams).NoKey(),
        KAVARI_RECORD_FIELD(MirrorImageType, mirrorType).Since(4),
        KAVARI_RECORD_FIELD(StraightenLinesMode, straightenLinesMode).Since(5),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 5, .signedVersion = 5});
    return table;
}

void CImagePreprocessOperationsData::SetGarbageSize(const VObj::COptional<int32_t>& size) {
    VObj::Verify(!size || *size >= -1);
    garbageSize = size;
}

void CImagePreprocessorParams::Serialize(VObj::CArchive& archive) {
    VObj::COptional<VObj::CPtr<const Image::IImagePreprocessorParams>> stored;
    if (object) {
        stored = object;
    }
    archive.Serialize(stored);
    object = stored.value_or(nullptr);
}

void CImagePreprocessorParams::Serialize(CArchiveNode& node) {
    const VeskTools::CBase64Coder coder = VeskTools::CBase64Coder::Standard();
    VObj::COptional<CParamsText> stored;
    if (node.IsStoring() && object) {
        stored = {VObj::FromUtf8(coder.Encode(VObj::StoredBytes(*object)))};
    }
    node.SerializeValue(u"", stored);
    if (node.IsStoring()) {
        return;
    }
    object = nullptr;
    if (stored && !stored->text.empty()) {
        const auto bytes = coder.Decode(VObj::ToUtf8(stored->text));
        if (!bytes) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, u"preprocessParams");
        }
        const auto loaded = VObj::CreateObject<Image::IImagePreprocessorParams>(u"Image.ImagePreprocessorParams");
        VObj::LoadStoredBytes(*loaded, *bytes, u"preprocessParams");
        object = loaded;
    }
}

bool operator==(const CImagePreprocessorParams& a, const CImagePreprocessorParams& b) {
    return a.object == b.object || (a.object && b.object && VObj::IsEqualBySerialization(*a.object, *b.object));
}

}  // namespace Kavari
