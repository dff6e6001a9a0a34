/// The stored form, whose parts are those of a page's record:
///
///     version                             11
///     recognition                         a plain event before version 6
///     image change, edit, export          events
///     creation
///     layout change, mark                 events
///     synthesis
///     errors, warnings
///     label                               string
///     characters, suspicious ones         int32 each
///     source image info, image format     optional, from version 1 on
///     image modifications, image content  from version 1 on
///     source password                     from version 5 on: bool, true when a string follows
///     guid                                optional, from version 8 on
///     stored id, unique id                optional, from version 10 on
///     block types                         optional, from version 11 on
///
/// Version 0 also has an older form (PortablePageAttributesV0.h).

#include "Portable/PortablePageAttributes.h"

#include "Document/OldVersions/PortablePageAttributesV0.h"
#include "Document/Page/PageImageInfo.h"
#include "Document/Page/PageViews.h"

namespace Kavari {

namespace {

class CPortablePageEvent final : public TEventView<IDocumentPageEvent> {
public:
    explicit CPortablePageEvent(CBatchEvent shownEvent) : event(std::move(shownEvent)) {}

private:
    const CBatchEvent event;

    CBatchEvent Event() const override { return event; }
};

class CPortableRecognizeEvent final : public TEventView<IRecognizePageEvent> {
public:
    explicit CPortableRecognizeEvent(CBatchPageRecognitionEvent shownEvent) : event(std::move(shownEvent)) {}

    int32_t GetRecognitionCount() const override { return event.recognitionCount; }
    TFontDetectionMode GetFontDetectionMode() const override { return event.fontDetectionMode; }

private:
    const CBatchPageRecognitionEvent event;

    CBatchEvent Event() const override { return event.event; }
};

class CPortablePageWarningsImpl final : public IDocumentPageWarnings {
public:
    explicit CPortablePageWarningsImpl(CPageWarnings shownWarnings) : warnings(std::move(shownWarnings)) {}

    int32_t GetCount() const override { return static_cast<int32_t>(warnings.size()); }
    IDocumentPageWarning* GetAt(int32_t index) const override {
        VObj::Verify(index >= 0 && index < GetCount());
        return warnings[static_cast<std::size_t>(index)].Get();
    }
    void RemoveAt(int32_t) override { VObj::Verify(false); }
    void RemoveAll() override { VObj::Verify(false); }
    void Add(VObj::CUnicodeStringView) override { VObj::Verify(false); }

private:
    const CPageWarnings warnings;
};

}  // namespace

CPortablePageAttributes::CPortablePageAttributes(const CBatchPageAttributes& pageRecord, bool keepsSourcePassword)
    : record(pageRecord),
      guid(pageRecord.guid),
      storedId(pageRecord.storedId),
      uniqueId(pageRecord.uniqueId),
      blockTypes(pageRecord.blockTypes) {
    if (keepsSourcePassword) {
        sourcePassword = record.sourceImage.password;
    }
    record.sourceImage = {};
}

// What hosts see

VObj::CPtr<IRecognizePageEvent> CPortablePageAttributes::GetRecognizeEvent() const {
    return VObj::Make<CPortableRecognizeEvent>(record.recognitionEvent);
}

VObj::CPtr<IDocumentPageEvent> CPortablePageAttributes::GetLayoutChangeEvent() const {
    return VObj::Make<CPortablePageEvent>(record.layoutChangeEvent);
}

VObj::CPtr<IDocumentPageEvent> CPortablePageAttributes::GetMarkEvent() const {
    return VObj::Make<CPortablePageEvent>(record.markEvent);
}

VObj::CPtr<IDocumentPageEvent> CPortablePageAttributes::GetExportEvent() const {
    return VObj::Make<CPortablePageEvent>(record.exportEvent);
}

VObj::CPtr<ICreatePageEvent> CPortablePageAttributes::GetCreateEvent() const {
    return VObj::Make<CBatchPageCreateEventImpl>(record.createEvent);
}

VObj::CPtr<IDocumentPageEvent> CPortablePageAttributes::GetSynthesisEvent() const {
    return VObj::Make<CPortablePageEvent>(record.synthesisEvent.event);
}

VObj::CPtr<IDocumentPageEvent> CPortablePageAttributes::GetImageChangeEvent() const {
    return VObj::Make<CPortablePageEvent>(record.imageChangeEvent);
}

VObj::CPtr<IDocumentPageEvent> CPortablePageAttributes::GetEditEvent() const {
    return VObj::Make<CPortablePageEvent>(record.editEvent);
}

VObj::CPtr<IDocumentPageWarnings> CPortablePageAttributes::GetWarnings() const {
    return VObj::Make<CPortablePageWarningsImpl>(record.warnings);
}

VObj::CPtr<IDocumentPageImageInfo> CPortablePageAttributes::GetImageInfo() const {
    return VObj::Make<CDocumentPageImageInfoImpl>(record);
}

// To and from pages

void CPortablePageAttributes::ApplyTo(CBatchPageAttributes& target) const {
    target.recognitionEvent = record.recognitionEvent;
    target.imageChangeEvent = record.imageChangeEvent;
    target.editEvent = record.editEvent;
    target.exportEvent = record.exportEvent;
    target.createEvent = record.createEvent;
    target.layoutChangeEvent = record.layoutChangeEvent;
    target.markEvent = record.markEvent;
    target.synthesisEvent = record.synthesisEvent;
    target.errors = record.errors;
    target.warnings = record.warnings;
    target.label = record.label;
    target.charCount = record.charCount;
    target.suspiciousCharCount = record.suspiciousCharCount;
    if (knowsImage) {
        const CBatchPageAuxData auxData = target.picture.auxData;
        target.picture = record.picture;
        target.picture.auxData = auxData;
    }
    target.guid = guid.value_or(target.guid);
    target.blockTypes = blockTypes.value_or(target.blockTypes);
}

/// What an older version lacks is as in a new object.
void CPortablePageAttributes::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(11);
    if (archive.IsLoading()) {
        record = {};
        sourcePassword.reset();
        guid.reset();
        storedId.reset();
        uniqueId = {};
        blockTypes.reset();
        knowsImage = version >= 1;
    }
    if (version == 0 && ReadPortablePageAttributesV0(archive, record)) {
        return;
    }
    if (version >= 6) {
        archive.Serialize(record.recognitionEvent);
    } else {
        archive.Serialize(record.recognitionEvent.event);
    }
    archive.Serialize(record.imageChangeEvent, record.editEvent, record.exportEvent, record.createEvent,
                      record.layoutChangeEvent, record.markEvent, record.synthesisEvent);
    constexpr int32_t lastStorageMode = 4;
    const int32_t storageMode = record.createEvent.storageMode.value_or(0);
    archive.Check(storageMode >= 0 && storageMode <= lastStorageMode);
    archive.Serialize(record.errors, record.warnings, record.label, record.charCount, record.suspiciousCharCount);
    if (version >= 1) {
        SerializeImage(archive);
    }
    if (version >= 5) {
        SerializePassword(archive);
    }
    if (version >= 8) {
        archive.Serialize(guid);
    }
    if (version >= 10) {
        VObj::COptional<CUniquePageId> id = uniqueId.IsNull() ? std::nullopt : VObj::COptional(uniqueId);
        archive.Serialize(storedId, id);
        uniqueId = id.value_or(CUniquePageId());
    }
    if (version >= 11) {
        archive.Serialize(blockTypes);
    }
}

void CPortablePageAttributes::SerializeImage(VObj::CArchive& archive) {
    CPictureFacts& picture = record.picture;
    archive.Serialize(picture.sourceInfo, picture.format, picture.history);
    SerializeImageContent(archive, picture.content);
}

void CPortablePageAttributes::SerializePassword(VObj::CArchive& archive) {
    bool hasPassword = sourcePassword.has_value();
    archive.Serialize(hasPassword);
    if (hasPassword) {
        VObj::CUnicodeString password = sourcePassword.value_or(VObj::CUnicodeString());
        archive.Serialize(password);
        sourcePassword = std::move(password);
    }
}

}  // namespace Kavari
