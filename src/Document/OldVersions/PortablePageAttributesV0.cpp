/// The form that is read:
///
///     recognition, change of the image, edit, export    events
///     creation                                          version 0, kind as a small value, path in UTF-8, index in the
///                                                       file as a small value, `CNumberPair`, event
///     change of the layout, mark                        events
///     synthesis, errors, warnings                       as in a page's record
///     label                                             text
///     characters, suspicious ones                       int32 each

#include "Document/OldVersions/PortablePageAttributesV0.h"

#include "Foundation/Serialization/ArchiveTools.h"
#include "Foundation/Tools/ValuePairs.h"

namespace Kavari {

/// What the host said of the image, unless there is no such kind today.
template <class T>
static VObj::COptional<T> KnownValue(int32_t number) {
    return number >= 0 && number < VObj::EnumInfo<T>::Count ? VObj::COptional<T>(static_cast<T>(number)) : std::nullopt;
}

static CBatchPageCreateEvent LoadFirstCreateEvent(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    CBatchPageCreateEvent created;
    SerializeSmallEnum(archive, created.creationKind);
    // There were no SVG files yet.
    archive.Check(created.creationKind <= TPageCreationKind::ImageDocument);
    SerializeUtf8String(archive, created.sourceFilePath);
    created.sourceFileIndex = archive.ReadSmallValue();
    const auto image = archive.Load<CNumberPair>();
    created.sourceImageParams = {KnownValue<TImageContentType>(image.first),
                                 KnownValue<TImageContentForm>(image.second)};
    archive.Serialize(created.event);
    return created;
}

bool ReadPortablePageAttributesV0(VObj::CArchive& archive, CBatchPageAttributes& record) {
    VObj::Verify(archive.IsLoading());
    const int64_t start = archive.Position();
    CBatchPageAttributes loaded = record;
    const bool isRead = VObj::Swallow<VObj::CException>([&] {
        loaded.recognitionEvent = {};
        archive.Serialize(loaded.recognitionEvent.event, loaded.imageChangeEvent, loaded.editEvent, loaded.exportEvent);
        loaded.createEvent = LoadFirstCreateEvent(archive);
        archive.Serialize(loaded.layoutChangeEvent, loaded.markEvent, loaded.synthesisEvent);
        archive.Serialize(loaded.errors, loaded.warnings, loaded.label, loaded.charCount, loaded.suspiciousCharCount);
    });
    if (!isRead || archive.Remaining() != 0) {
        archive.Seek(start);
        return false;
    }
    record = std::move(loaded);
    return true;
}

}  // namespace Kavari
