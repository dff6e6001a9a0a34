/// The stored forms:
///
///     recognition   version               0
///                   event
///                   font detection mode   int32
///
///     synthesis     version               0
///                   event
///                   hash                  16 bytes
///
///     creation      version               10
///                   kind                  small value
///                   source file           UTF-8 string
///                   index in the file     small value
///                   what the host said    version 0, optional form, optional type; in version 1 two small values,
///                                         0 for none
///                   event
///                   text layer type       int32
///                   storage mode          optional int32, from version 3; not used before version 5

#include "Document/Records/PageEvents.h"

#include "Foundation/Serialization/ArchiveTools.h"
#include "Foundation/Tools/HashStream.h"
#include "OptionKernel/SignatureArchive.h"

#include <Kavari/IDocumentOptions.h>
#include <Kavari/ISynthesisOptions.h>

namespace Kavari {

void CBatchPageRecognitionEvent::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(event, fontDetectionMode);
}

void CDocumentSynthesisEvent::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(event);
    archive.IsLoading() ? archive.Read(hash.data(), hash.size()) : archive.Write(hash.data(), hash.size());
}

namespace {

/// Of the first version, which had no way to leave out a value.
template <class T>
VObj::COptional<T> LoadUnlessZero(VObj::CArchive& archive) {
    T value{};
    SerializeSmallEnum(archive, value);
    return value != T{} ? VObj::COptional<T>(value) : std::nullopt;
}

void SerializeSourceImageParams(VObj::CArchive& archive, int32_t version, CSourceImageParams& params) {
    archive.SerializeVersion(0);
    if (version == 1) {
        params.form = LoadUnlessZero<TImageContentForm>(archive);
        params.type = LoadUnlessZero<TImageContentType>(archive);
    } else {
        archive.Serialize(params.form, params.type);
    }
}

}  // namespace

void CBatchPageCreateEvent::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(10);
    SerializeSmallEnum(archive, creationKind);
    SerializeUtf8String(archive, sourceFilePath);
    archive.SerializeSmallValue(sourceFileIndex);
    SerializeSourceImageParams(archive, version, sourceImageParams);
    archive.Serialize(event, textLayerType);
    if (version >= 3) {
        archive.Serialize(storageMode);
    }
    if (version < 5) {
        storageMode.reset();
    }
}

CPageHash ComputeSynthesisHash(const IDocumentOptions& options) {
    VeskTools::CHashStream<VeskTools::CMD5Context, CSignatureArchive> stream;
    stream.Archive().Store(*options.GetSynthesisOptions());
    return stream.GetHash();
}

}  // namespace Kavari
