/// The stored form of what is known of a picture, without a version of its own:
///
///     format        optional: version 0; size, resolution as int32, colour type as int32
///     history       ImageModifications.cpp
///     aux data      version 0; bool, true for none; document id, page index as int32
///     content       optional: version 0, form and type as small values
///     source info   optional: version 6; size, resolution, file format as int32; flag A from version 1, flag B from
///                   version 5, value as uint32 from version 6
///
/// The source image has version 0; bool, true for none; id, page index as int32, password as string.

#include "Document/Records/PictureFacts.h"

#include "Foundation/Serialization/ArchiveTools.h"

namespace Kavari {

namespace {

/// Begins a record that may be empty. On loading, one that is starts anew.
template <class T>
bool SerializeIsEmpty(VObj::CArchive& archive, T& record) {
    archive.SerializeVersion(0);
    bool isEmpty = record.IsEmpty();
    archive.Serialize(isEmpty);
    if (isEmpty && archive.IsLoading()) {
        record = T();
    }
    return isEmpty;
}

}  // namespace

void CBatchPageImageFormat::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(size, resolution, colorType);
}

void CBatchPageSourceImageRef::Serialize(VObj::CArchive& archive) {
    if (!SerializeIsEmpty(archive, *this)) {
        archive.Serialize(id, pageIndex, password);
    }
}

void CBatchPageAuxData::Serialize(VObj::CArchive& archive) {
    if (!SerializeIsEmpty(archive, *this)) {
        archive.Serialize(documentId, pageIndex);
        archive.Check(!IsEmpty());
    }
}

void CBatchPageSourceImageInfo::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(6);
    auto format = static_cast<int32_t>(fileFormat);  // there may be others by now
    archive.Serialize(size, resolution, format);
    fileFormat = static_cast<TSourceFileFormat>(format);
    if (version >= 1) {
        archive.Serialize(flagA);
    }
    if (version >= 5) {
        archive.Serialize(flagB);
    }
    if (version >= 6) {
        archive.Serialize(value);
    }
}

void SerializeImageContent(VObj::CArchive& archive, VObj::COptional<CImageContent>& content) {
    archive.SerializeVersion(0);
    bool isAbsent = !content.has_value();
    archive.Serialize(isAbsent);
    if (isAbsent) {
        content.reset();
        return;
    }
    CImageContent value = content.value_or(CImageContent());
    archive.SerializeVersion(0);
    SerializeSmallEnum(archive, value.form);
    SerializeSmallEnum(archive, value.type);
    content = value;
}

void CPictureFacts::Serialize(VObj::CArchive& archive) {
    archive.Serialize(format, history, auxData);
    SerializeImageContent(archive, content);
    archive.Serialize(sourceInfo);
}

}  // namespace Kavari
